/*
 * Replays the operators of one content stream against a reduced graphics state and records what
 * they use. Operations run in order through a scanner, which resolves names in the given
 * resources, keeps the stack of saved states, and gathers shown codes, painted streams and
 * overprinting in a single result. Streams that the content paints are not entered here: they are
 * returned as calls with their starting state, for the caller to scan in turn. Entries are kept as
 * pointers, so the resources must outlive the result. Work and memory are charged along the way.
 */
#include "verify/pdf-compliance/check/usage/content_use.h"

#include <map>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "base/support/checked.h"
#include "base/support/hash.h"
#include "model/pdf-syntax/content/operator_key.h"
#include "verify/pdf-compliance/check/colour/icc_profile.h"
#include "verify/pdf-compliance/check/content.h"
#include "verify/pdf-compliance/check/font/actual_text.h"
#include "verify/pdf-compliance/check/lookup.h"

namespace pdf_compliance::check {
namespace {

using pdf_syntax::content::operator_key;

// What an ExtGState changes.
struct StateChange {
  std::optional<Entry<Dict>> font;
  std::optional<Entry<Stream>> mask;
  std::optional<bool> overprints_fills;
  std::optional<bool> overprints_strokes;
  std::optional<int64_t> overprint_mode;
};

// Font and mask are entered under the name of the graphics state itself, since they have no
// resource name of their own. Missing or mistyped parents are replaced by empty ones, so a broken
// chain simply leaves the field unset.
StateChange read_state(Context& ctx, const Entry<Dict>& state) {
  StateChange change;
  const auto& [name, dict] = state;
  if (auto font = ctx.get<Array>(dict, "Font").value_or(Array()).get<Dict>(0)) {
    change.font = Entry<Dict>{name, *std::move(font)};
  }
  if (auto mask = ctx.get<Stream>(ctx.get<Dict>(dict, "SMask").value_or(Dict()), "G")) {
    change.mask = Entry<Stream>{name, *std::move(mask)};
  }
  change.overprints_strokes = ctx.get<bool>(dict, "OP");
  change.overprints_fills = ctx.get<bool>(dict, "op");
  // A lone OP governs fills as well: {OP true} sets both, while {OP true, op false} leaves fills
  // without overprint.
  if (!change.overprints_fills) change.overprints_fills = change.overprints_strokes;
  change.overprint_mode = ctx.get<int64_t>(dict, "OPM");
  return change;
}

// Serves for one content stream: `run` takes the operations in their order, then `finish` hands
// over the result and leaves the scanner spent.
class Scanner {
 public:
  Scanner(Context& ctx, const UseInput& input) : ctx_(ctx), input_(input), state_(input.state) {}

  void run(const Operation& operation) {
    const auto name = [&] { return operation.name_operand().value_or(""); };
    switch (operator_key(operation.name)) {
      case operator_key("Tj"):
      case operator_key("TJ"):
      case operator_key("'"):
      case operator_key("\""): return show(operation);
      case operator_key("Tf"):
        if (const auto font = operation.name_operand(1)) select_font(resource<Dict>("Font", *font));
        return;
      case operator_key("Tr"):
        if (const Token* mode = operation.operand()) {
          // Saturating keeps a huge number in the file from overflowing the int.
          state_.text_mode = support::saturate_cast<int>(mode->number());
        }
        return;

      case operator_key("q"): return saved_.push_back(state_);
      case operator_key("Q"): return restore();
      case operator_key("gs"): return apply_graphics_state(name());

      case operator_key("cs"): state_.fills_cmyk = select_space(name()); return;
      case operator_key("CS"): state_.strokes_cmyk = select_space(name()); return;
      case operator_key("k"): state_.fills_cmyk = select_space("DeviceCMYK"); return;
      case operator_key("K"): state_.strokes_cmyk = select_space("DeviceCMYK"); return;
      // Gray and RGB operators choose a space of fewer than four components, so the CMYK flag is
      // simply cleared.
      case operator_key("g"):
      case operator_key("rg"): state_.fills_cmyk = false; return;
      case operator_key("G"):
      case operator_key("RG"): state_.strokes_cmyk = false; return;
      case operator_key("scn"):
      case operator_key("SCN"):
        // Colour operands without a name leave the state alone; a name selects a pattern.
        if (const auto pattern = operation.name_operand()) select_pattern(*pattern);
        return;

      case operator_key("f"):
      case operator_key("F"):
      case operator_key("f*"): return paint(true, false);
      case operator_key("S"):
      case operator_key("s"): return paint(false, true);
      case operator_key("B"):
      case operator_key("B*"):
      case operator_key("b"):
      case operator_key("b*"): return paint(true, true);
      case operator_key("sh"):
        if (const auto* shading = resource<Dict>("Shading", name())) {
          if (note(*shading, use_.shadings)) use_space_of(shading->value);
        }
        return;
      case operator_key("Do"): return paint_xobject(name());

      case operator_key("BMC"):
      case operator_key("BDC"):
        // The flag is pushed for BMC and at levels that ignore ActualText too, so that each EMC
        // takes back the mark of its own sequence.
        marks_.push_back(state_.has_actual_text);
        if (operation.name == "BDC" && needs_actual_text(ctx_.level())) begin_properties(operation);
        return;
      case operator_key("EMC"):
        // An EMC without an open sequence is ignored.
        if (marks_.empty()) return;
        state_.has_actual_text = marks_.back();
        marks_.pop_back();
        return;
      default: return;
    }
  }

  // Sorting the calls by kind and name brings those of one stream together, and the stable sort
  // keeps their order of painting within that. `follow` in painted.cpp compares neighbours and
  // depends on it.
  ContentUse finish() && {
    for (Showing& showing : use_.showings) std::ranges::sort(showing.codes);
    std::ranges::stable_sort(use_.calls, {}, [](const ContentUse::Call& call) {
      return std::pair(call.kind, call.stream->name.view());
    });
    use_.resources.assign(used_.begin(), used_.end());
    spend_memory(std::span(use_.calls).size_bytes() + kNodeBytes * used_.size());
    return std::move(use_);
  }

 private:
  struct Collector {
    // An index rather than a pointer, because the vector of showings moves its elements as it
    // grows.
    size_t showing = 0;
    std::unordered_set<uint64_t> seen;
  };

  template <typename T>
  const Entry<T>* resource(std::string_view category, std::string_view name) {
    return find_entry(entries<T>(ctx_, input_.resources, category), name);
  }

  // Whether this is the first use of that name.
  template <typename T>
  bool note(const Entry<T>& entry, std::vector<const Entry<T>*>& list) {
    // Entries are told apart by address but resources by identity: one image under two names is
    // listed twice and yet is one used resource.
    if (!named_.insert(&entry).second) return false;
    used_.insert(identity(entry.value));
    list.push_back(&entry);
    return true;
  }

  // Text in a font that the resources lack belongs to no font at all.
  void select_font(const Entry<Dict>* font) {
    // A null font means that none has been chosen yet, so a missing one must be replaced by an
    // empty entry. Otherwise `show` would take the text for text in the caller's font.
    state_.font = font ? font : &ctx_.shared<Entry<Dict>>();
  }

  void restore() {
    // A Q without a matching q leaves the state as it is.
    if (saved_.empty()) return;
    // Marked content nests on its own.
    saved_.back().has_actual_text = state_.has_actual_text;
    state_ = saved_.back();
    saved_.pop_back();
  }

  void apply_graphics_state(std::string_view name) {
    const Entry<Dict>* state = resource<Dict>("ExtGState", name);
    if (!state) return;
    note(*state, use_.states);
    // Must stay a reference to the remembered value: the state and the calls keep pointers to the
    // font and mask inside it, which would dangle if they pointed into a local copy.
    const StateChange& change =
        ctx_.memo(identity(state->value), [&] { return read_state(ctx_, *state); });
    if (change.font) select_font(&*change.font);
    if (change.mask) call(PaintKind::SoftMask, *change.mask, state_);

    state_.overprints_fills = change.overprints_fills.value_or(state_.overprints_fills);
    state_.overprints_strokes = change.overprints_strokes.value_or(state_.overprints_strokes);
    // A dictionary without OPM keeps the mode set before it.
    if (change.overprint_mode) state_.keeps_zero_inks = change.overprint_mode == 1;
    // Testing fills covers OP too, because `read_state` copies OP to fills where op is missing.
    // With {OP true} and then {OPM 1}, the first leaves `overprint` null and the second is
    // recorded; a later {OP false} clears it again. A dictionary that sets none of these leaves
    // the earlier one in charge.
    if (change.overprints_fills || change.overprint_mode) {
      const bool overprints = state_.overprints_fills || state_.overprints_strokes;
      state_.overprint = overprints && state_.keeps_zero_inks ? state : nullptr;
    }
  }

  // Whether the space is ICCBased and has four components. A device space is what its Default says.
  bool select_space(std::string_view name) {
    const auto known = selected_.find(name);
    // The answer per name also spares repeating the side effects below, which need to happen once.
    if (known != selected_.end()) return known->second;
    const DeviceSpace* device = find_device_space(name);
    // A device name is looked up under its default key, so the k operator counts as ICCBased CMYK
    // only if the resources redefine DeviceCMYK that way.
    const auto* space = resource<Array>("ColorSpace", device ? device->default_key : name);
    const bool is_icc_based_cmyk = space && use_space(space->value);
    if (const auto* named = device ? nullptr : resource<Object>("ColorSpace", name)) {
      use_.device_spaces |= device_kind(ctx_, named->value);
    }
    selected_.emplace(name, is_icc_based_cmyk);
    return is_icc_based_cmyk;
  }

  // True only if the space itself is ICCBased with an N of 4. Alternate and base spaces are
  // followed merely to record their profiles, and their answer is dropped: an Indexed space over
  // such a profile still gives false.
  bool use_space(const Array& space, int depth = 0) {
    constexpr int kMaxNesting = 4;
    if (const auto profile = icc_based_profile(ctx_, space)) {
      used_.insert(identity(*profile));
      return ctx_.get<int>(profile->dict(), "N") == 4;
    }
    auto base = alternate_space(ctx_, space);
    if (!base && is_one_of(family_of(space), {"Indexed", "Pattern"})) {
      base = element(ctx_, space, 1);
    }
    const Array* nested = base ? base->get_if<Array>() : nullptr;
    // The limit ends arrays that contain themselves: depths 0 to 4 are examined, five spaces at
    // most.
    if (nested && depth < kMaxNesting) use_space(*nested, depth + 1);
    return false;
  }

  // Of an image or a shading.
  void use_space_of(const Dict& dict) {
    // The entry is either a name or an array, so at most one of these two lookups finds something.
    if (const auto name = ctx_.get<Name>(dict, "ColorSpace")) select_space(*name);
    if (const auto space = ctx_.get<Array>(dict, "ColorSpace")) use_space(*space);
  }

  void select_pattern(std::string_view name) {
    if (const auto* tile = resource<Stream>("Pattern", name)) {
      // A tiling pattern starts from a default state rather than the painter's, so one call for
      // each stream is enough.
      if (used_.insert(identity(tile->value)).second) call(PaintKind::Pattern, *tile, {});
    } else if (const auto* pattern = resource<Dict>("Pattern", name)) {
      if (!note(*pattern, use_.shading_patterns)) return;
      const auto shading = ctx_.get<Dict>(pattern->value, "Shading");
      // Two patterns may share a shading, whose colour space needs recording just once.
      if (shading && used_.insert(identity(*shading)).second) use_space_of(*shading);
    }
  }

  void paint_xobject(std::string_view name) {
    const auto* xobject = resource<Stream>("XObject", name);
    if (!xobject) return;
    const Dict& dict = xobject->value.dict();
    const bool is_new = note(*xobject, use_.xobjects);
    // Forms are called each time, since the state may have changed since the last painting; `call`
    // drops exact repeats. What depends on the dictionary alone is done on first use.
    if (const auto* form = find_entry(form_xobjects(ctx_, input_.resources), name)) {
      call(PaintKind::Form, *form, state_);
    } else {
      if (is_new) {
        use_space_of(dict);
        if (ctx_.get<Name>(dict, "Subtype") == "Image") use_.images.push_back(xobject);
      }
      // A mask is painted in the current fill colour, so it can overprint like a fill. It stands
      // outside the test for first use because that colour may differ now.
      if (ctx_.get<bool>(dict, "ImageMask") == true) paint(true, false);
    }
  }

  void call(PaintKind kind, const Entry<Stream>& stream, const GraphicsState& state) {
    // The same form painted twice in one state gives one call; a change of fill from gray to
    // ICCBased CMYK in between gives two.
    if (called_.emplace(&stream, state).second) use_.calls.push_back({kind, &stream, state});
  }

  // `overprint` is set only while OPM is 1 and something overprints. With op true and OP false, a
  // CMYK fill adds the name of the graphics state, but a CMYK stroke does not.
  void paint(bool fills, bool strokes) {
    if (!state_.overprint) return;
    if ((fills && state_.fills_cmyk && state_.overprints_fills) ||
        (strokes && state_.strokes_cmyk && state_.overprints_strokes)) {
      use_.overprints.insert(state_.overprint->name);
    }
  }

  void begin_properties(const Operation& operation) {
    const auto written = operation.dict_operand();
    const auto* named =
        written ? nullptr : resource<Dict>("Properties", operation.name_operand().value_or(""));
    const Dict* properties = written ? &*written : named ? &named->value : nullptr;
    // Unknown properties change nothing; the mark is already pushed, so the EMC still matches.
    if (!properties) return;
    const auto mcid = properties->get<int64_t>("MCID");
    // Only ever raises the flag, since an inner sequence stays covered by the ActualText around
    // it. The structure is consulted only if the properties have no ActualText themselves.
    state_.has_actual_text |= properties->get<String>("ActualText") ||
                              (mcid && structure_gives_actual_text(ctx_, input_.owner, *mcid));
  }

  void show(const Operation& operation) {
    // Mode 6 becomes 2, fill and stroke; modes 3 and 7 become 3 and paint nothing.
    const int mode = state_.text_mode % 4;  // from 4 on, the text clips too
    paint(mode == 0 || mode == 2, mode == 1 || mode == 2);

    // Null asks for the caller's font, while an empty dictionary stands for a font that was not
    // found and is passed over.
    if (!state_.font) use_.needs_outer_font = true;
    if (!state_.font || state_.font->value.empty()) return;
    const CodeReader& reader = CodeReader::of(ctx_, state_.font->value);
    for (const Token& token : operation.operands) {
      const std::string text = token.string();
      if (text.empty()) continue;
      // Fetched after the test for empty text, so that an empty string creates no showing.
      Collector& collector = current_collector();
      reader.read(text, [&](ShownCode code) {
        constexpr uint64_t kWorkPerCode = 10;
        spend_work(kWorkPerCode);
        // The code fills the upper half of the key and the CID the lower: code 0x41 with CID 5
        // gives 0x4100000005. A code met with two CIDs is therefore kept twice.
        if (collector.seen.insert(uint64_t{code.code} << 32 | code.cid).second) {
          spend_memory(2 * sizeof(code));
          use_.showings[collector.showing].codes.push_back(code);
        }
      });
    }
  }

  Collector& current_collector() {
    // A change of font entry, visibility or ActualText starts a new showing; a return to an
    // earlier combination continues the old one.
    const auto [entry, is_new] =
        collectors_.try_emplace({state_.font, state_.is_text_visible(), state_.has_actual_text});
    if (is_new) {
      spend_memory(sizeof(Showing));
      used_.insert(identity(state_.font->value));
      // Read before the push, so it is the index of the showing about to be added.
      entry->second.showing = use_.showings.size();
      use_.showings.push_back({.font = state_.font->value,
                               .font_name = state_.font->name,
                               .is_visible = state_.is_text_visible(),
                               .has_actual_text = state_.has_actual_text,
                               .is_page_content = input_.is_page_content,
                               .codes = {}});
    }
    return entry->second;
  }

  Context& ctx_;
  const UseInput& input_;
  GraphicsState state_;
  std::vector<GraphicsState> saved_;
  std::vector<bool> marks_;  // `has_actual_text` outside each open sequence
  std::map<std::tuple<const Entry<Dict>*, bool, bool>, Collector> collectors_;
  // Colour spaces, by name.
  std::unordered_map<std::string, bool, support::StringHash, std::equal_to<>> selected_;
  std::unordered_set<Identity> used_;
  std::unordered_set<const void*> named_;  // entries of the resources
  std::set<std::pair<const Entry<Stream>*, GraphicsState>> called_;
  ContentUse use_;
};

}  // namespace

ContentUse scan_use(Context& ctx, const Content& content, const UseInput& input) {
  constexpr uint64_t kWorkPerToken = 40;
  // Charged before the scan, in proportion to the bytes, tokens and operations.
  spend_work(content.size() +
             kWorkPerToken * (content.tokens().size() + content.operations().size()));
  Scanner scanner(ctx, input);
  for (const Operation& operation : content.operations()) scanner.run(operation);
  return std::move(scanner).finish();
}

}  // namespace pdf_compliance::check
