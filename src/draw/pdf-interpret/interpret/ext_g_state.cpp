/*
 * Reads a graphics state parameter dictionary once and applies it to a context as often as `gs`
 * names it. The constructor turns the entries into optional fields, where an empty one means that
 * `apply` leaves that part of the state as it is. The soft mask and the transfer function can also
 * be switched off, so each has a flag that tells "set to nothing" from "not mentioned". The mask
 * is kept as a dictionary and only built in `apply`, since it depends on the context and resources
 * of that moment.
 */
#include "draw/pdf-interpret/interpret/ext_g_state.h"

#include "base/support/log.h"
#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/device.h"
#include "draw/pdf-interpret/resource_memo.h"

namespace pdf_interpret {
namespace {

using pdf_syntax::Array;
using pdf_syntax::Dict;
using pdf_syntax::Name;

std::optional<BlendMode> convert_blend_mode(std::string_view name) {
  using enum BlendMode;
  static constexpr std::pair<std::string_view, BlendMode> kModes[] = {{"Normal", Normal},
                                                                      {"Multiply", Multiply},
                                                                      {"Screen", Screen},
                                                                      {"Overlay", Overlay},
                                                                      {"Darken", Darken},
                                                                      {"Lighten", Lighten},
                                                                      {"ColorDodge", ColorDodge},
                                                                      {"ColorBurn", ColorBurn},
                                                                      {"HardLight", HardLight},
                                                                      {"SoftLight", SoftLight},
                                                                      {"Difference", Difference},
                                                                      {"Exclusion", Exclusion},
                                                                      {"Hue", Hue},
                                                                      {"Saturation", Saturation},
                                                                      {"Color", BlendMode::Color},
                                                                      {"Luminosity", Luminosity}};
  for (const auto& [known, mode] : kModes) {
    if (known == name) return mode;
  }
  return std::nullopt;
}

// A name, or the first known one of an array.
std::optional<BlendMode> read_blend_mode(const Dict& dict) {
  // An absent entry must stay distinct from an unknown mode: the first keeps the current blend
  // mode, the second resets it to Normal.
  if (!dict.contains_key("BM")) return std::nullopt;
  if (const auto name = dict.get<Name>("BM")) {
    if (const auto mode = convert_blend_mode(*name)) return mode;
  }
  // Reached for an unknown name too. The entry is then no array, so the loop runs over an empty
  // one and the warning follows.
  for (const Name& name : dict.get<Array>("BM").value_or(Array()).iter<Name>()) {
    if (const auto mode = convert_blend_mode(name)) return mode;
  }
  LOG_WARN("unknown blend mode, defaulting to Normal");
  return BlendMode::Normal;
}

// Passes on what was read from the entry `key`.
template <typename T>
std::optional<T> logged(const Dict& dict, std::string_view key, std::optional<T> value) {
  // Warns only if the entry exists, as most dictionaries leave out many of them.
  if (!value && dict.contains_key(key)) LOG_WARN("invalid value in graphics state for {}", key);
  return value;
}

template <typename T>
std::optional<T> read_number(const Dict& dict, std::string_view key) {
  return logged(dict, key, dict.get<T>(key));
}

}  // namespace

ExtGState::ExtGState(const Dict& dict, PageRun& run)
    : line_width_(read_number<float>(dict, "LW")),
      line_cap_(read_number<double>(dict, "LC")),
      line_join_(read_number<double>(dict, "LJ")),
      miter_limit_(read_number<float>(dict, "ML")),
      stroke_alpha_(read_number<float>(dict, "CA")),
      fill_alpha_(read_number<float>(dict, "ca")),
      blend_mode_(read_blend_mode(dict)),
      dash_(logged(dict, "D", read_dash(dict))),
      font_(logged(dict, "Font", read_font(dict, run))) {
  // These two write to several members, so they run in the body, after the members have got their
  // defaults.
  read_soft_mask(dict, run);
  read_transfer_function(dict, run);
}

std::optional<ExtGState::Dash> ExtGState::read_dash(const Dict& dict) {
  // The entry holds the array of lengths and then the phase: [[3 2] 1] gives lengths 3 and 2 with
  // phase 1. The iterator moves on with each read, so the order of the two reads matters.
  auto elements = dict.get<Array>("D").value_or(Array()).flex_iter();
  auto lengths = elements.next<std::vector<double>>();
  const auto phase = elements.next<double>();
  if (!lengths || !phase) return std::nullopt;
  return Dash{*std::move(lengths), *phase};
}

std::optional<ExtGState::SizedFont> ExtGState::read_font(const Dict& dict, PageRun& run) {
  auto elements = dict.get<Array>("Font").value_or(Array()).flex_iter();
  const auto font = elements.next<Dict>();
  const auto size = elements.next<float>();
  if (!font || !size) return std::nullopt;
  // Resolved through the memo of the run. The size is checked first, so an unusable entry resolves
  // no font.
  return SizedFont{run.memo().resolve_font(*font), *size};
}

void ExtGState::read_soft_mask(const Dict& dict, const PageRun& run) {
  if (!dict.contains_key("SMask")) return;
  const auto name = dict.get<Name>("SMask");
  // The name None sets the mask to nothing, and any other name changes nothing. What is not a name
  // is taken as a mask dictionary.
  sets_soft_mask_ = !name || name == "None";
  if (!name) soft_mask_ = resolve_afresh<Dict>(dict, "SMask", run.xref());
}

void ExtGState::read_transfer_function(const Dict& dict, const PageRun& run) {
  // TR2 takes precedence when both entries are there.
  const std::string_view key = dict.get("TR2") ? "TR2" : "TR";
  const auto object = dict.get(key);
  if (!object) return;
  if (!object->is<Name>()) {
    transfer_function_ =
        logged(dict, key, ActiveTransferFunction::create(*object, run.warning_sink()));
  }
  // A name leaves the function empty but still counts as set, so `apply` removes the current one.
  // An object that gives no usable function leaves the flag false, and the current one stays.
  sets_transfer_function_ = object->is<Name>() || transfer_function_;
}

void ExtGState::apply(Context& context, const pdf_syntax::Resources& resources,
                      const Device& device) const {
  GraphicsState& graphics = context.get().graphics_state;
  if (line_width_) graphics.line_width = *line_width_;
  if (line_cap_) graphics.line_cap = convert_line_cap(*line_cap_);
  if (line_join_) graphics.line_join = convert_line_join(*line_join_);
  if (miter_limit_) graphics.miter_limit = *miter_limit_;
  if (stroke_alpha_) graphics.stroke.color.alpha = *stroke_alpha_;
  if (fill_alpha_) graphics.fill.color.alpha = *fill_alpha_;
  if (blend_mode_) graphics.blend_mode = *blend_mode_;
  if (dash_) graphics.set_dash(dash_->lengths, dash_->phase);
  // Copies an empty optional as well, which is how a name in the dictionary takes the transfer
  // function away.
  if (sets_transfer_function_) graphics.transfer_function = transfer_function_;
  // A device that draws no graphics is spared the building of the mask.
  if (sets_soft_mask_ && device.draws_graphics()) {
    graphics.soft_mask =
        soft_mask_ ? SoftMask::create(*soft_mask_, context, resources) : std::nullopt;
  }
  // The font belongs to the text state, the same two fields that the operator Tf sets.
  if (font_) {
    context.get().text_state.font = font_->font;
    context.get().text_state.font_size = font_->size;
  }
}

}  // namespace pdf_interpret
