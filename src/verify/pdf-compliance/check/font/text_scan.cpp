/*
 * Replays the operators of one content stream and collects which codes it shows in which text
 * state. Operators that set the font, visibility or marked content update the current state; text
 * operators add their codes to the showing that belongs to it. Forms and soft masks are not
 * entered but recorded with the state in which they are painted. scan_text runs the operators in
 * stream order, which the state depends on, and then calls finish once to take the result.
 */
#include "verify/pdf-compliance/check/font/text_scan.h"

#include <map>
#include <set>
#include <unordered_set>

#include "verify/pdf-compliance/check/content.h"
#include "verify/pdf-compliance/check/font/actual_text.h"
#include "verify/pdf-compliance/check/resources.h"

namespace pdf_compliance::check {
namespace {

class TextScanner {
 public:
  TextScanner(Context& ctx, const ScanInput& input)
      : ctx_(ctx), input_(input), state_(input.state) {}

  void run(const Operation& operation) {
    const std::string_view name = operation.name;
    if (name == "Tj" || name == "TJ" || name == "'" || name == "\"") {
      show(operation);
    } else if (name == "Tf") {
      if (const auto font = operation.name_operand(1)) select_font(resource<Dict>("Font", *font));
    } else if (name == "Tr") {
      // Mode 3 neither fills nor strokes. Without an operand the mode stays as it was.
      if (const Token* mode = operation.operand()) state_.is_visible = mode->number() != 3;
    } else if (name == "q") {
      saved_.push_back(state_);
    } else if (name == "Q") {
      restore();
    } else if (name == "gs") {
      apply_graphics_state(operation.name_operand().value_or(""));
    } else if (name == "Do") {
      const auto forms = form_xobjects(ctx_, input_.resources);
      if (const Stream* form = find(forms, operation.name_operand().value_or(""))) paint(*form);
    } else if (name == "BMC" || name == "BDC") {
      // BMC pushes an entry too, although it carries no properties, because the closing EMC pops
      // one for either operator.
      marks_.push_back(state_.has_actual_text);
      if (name == "BDC" && needs_actual_text(ctx_.level())) begin_properties(operation);
    } else if (name == "EMC" && !marks_.empty()) {
      state_.has_actual_text = marks_.back();
      marks_.pop_back();
    }
  }

  TextScan finish() && {
    // Codes were added in order of first use; sorting gives them a fixed order.
    for (Showing& showing : scan_.showings) std::ranges::sort(showing.codes);
    spend_memory(std::span(scan_.painted_forms).size_bytes());
    return std::move(scan_);
  }

 private:
  // `showing` is an index and not a pointer, because scan_.showings may move its elements as it
  // grows.
  struct Collector {
    size_t showing = 0;
    std::unordered_set<uint64_t> seen;
  };
  // What an ExtGState means for text.
  struct GraphicsState {
    std::optional<Dict> font;
    std::optional<Stream> mask;
  };

  template <typename T>
  const T* resource(std::string_view category, std::string_view name) {
    return find(entries<T>(ctx_, input_.resources, category), name);
  }

  // Text in a font that the resources lack belongs to no font at all.
  void select_font(const Dict* font) { state_.font = font ? font : &ctx_.shared<Dict>(); }

  void restore() {
    // A Q without a matching q changes nothing.
    if (saved_.empty()) return;
    // Marked content nests on its own.
    saved_.back().has_actual_text = state_.has_actual_text;
    state_ = saved_.back();
    saved_.pop_back();
  }

  void apply_graphics_state(std::string_view name) {
    const Dict* dict = resource<Dict>("ExtGState", name);
    if (!dict) return;
    // state_.font and painted_ keep pointers into this value, so it has to live in the memo and
    // not in a local variable.
    const GraphicsState& state = ctx_.memo(identity(*dict), [&] {
      return GraphicsState{ctx_.get<Array>(*dict, "Font").value_or(Array()).get<Dict>(0),
                           ctx_.get<Stream>(ctx_.get<Dict>(*dict, "SMask").value_or(Dict()), "G")};
    });
    // The font comes first, because paint() records the state that the mask starts from.
    if (state.font) select_font(&*state.font);
    if (state.mask) paint(*state.mask);
  }

  void paint(const Stream& form) {
    // A form painted twice in the same state is recorded once, but again for each different state,
    // since that state may change what its text means.
    if (painted_.emplace(&form, state_).second) scan_.painted_forms.emplace_back(&form, state_);
  }

  void begin_properties(const Operation& operation) {
    const auto written = operation.dict_operand();
    const Dict* properties =
        written ? &*written : resource<Dict>("Properties", operation.name_operand().value_or(""));
    if (!properties) return;
    const auto mcid = properties->get<int64_t>("MCID");
    // The flag is only ever added, so a sequence inside one with ActualText keeps it until the
    // outer one closes.
    state_.has_actual_text |= properties->get<String>("ActualText") ||
                              (mcid && structure_gives_actual_text(ctx_, input_.owner, *mcid));
  }

  void show(const Operation& operation) {
    // A null font means that none has been set so far, so the text depends on the stream that
    // paints this one. An empty dictionary means that the font was selected but not found, and its
    // text is skipped.
    if (!state_.font) scan_.needs_outer_font = true;
    if (!state_.font || state_.font->empty()) return;
    const CodeReader& reader = CodeReader::of(ctx_, *state_.font);
    for (const Token& token : operation.operands) {
      const std::string text = token.string();
      // Operands without text, such as the spacing numbers in a TJ array, are skipped before they
      // can create an empty showing.
      if (text.empty()) continue;
      Collector& collector = current_collector();
      reader.read(text, [&](ShownCode code) {
        spend_work(10);
        // The code fills the upper 32 bits and the CID the lower: code 0x41 with CID 5 becomes
        // 0x4100000005. Repeats add nothing.
        if (collector.seen.insert(uint64_t{code.code} << 32 | code.cid).second) {
          spend_memory(2 * sizeof(code));
          scan_.showings[collector.showing].codes.push_back(code);
        }
      });
    }
  }

  Collector& current_collector() {
    // Text that returns to an earlier state joins the showing already begun for it. References
    // into the map stay valid as it grows.
    const auto [entry, is_new] = collectors_.try_emplace(state_);
    if (is_new) {
      spend_memory(sizeof(Showing));
      entry->second.showing = scan_.showings.size();
      scan_.showings.push_back(
          {*state_.font, state_.is_visible, state_.has_actual_text, input_.is_page_content, {}});
    }
    return entry->second;
  }

  Context& ctx_;
  const ScanInput& input_;
  TextState state_;
  std::vector<TextState> saved_;
  std::vector<bool> marks_;  // `has_actual_text` outside each open sequence
  std::map<TextState, Collector> collectors_;
  std::set<std::pair<const Stream*, TextState>> painted_;
  TextScan scan_;
};

}  // namespace

TextScan scan_text(Context& ctx, const Content& content, const ScanInput& input) {
  // The cost is charged before the scan begins, in proportion to the bytes, tokens and operators.
  spend_work(content.size() + 40 * (content.tokens().size() + content.operations().size()));
  TextScanner scanner(ctx, input);
  for (const Operation& operation : content.operations()) scanner.run(operation);
  return std::move(scanner).finish();
}

}  // namespace pdf_compliance::check
