/*
 * Condenses a content stream into one Painting: the device spaces it selects, whether it sets a
 * colour, whether it paints, and which rendering intents are not standard. painting_of fetches the
 * lexed content and memoizes what survey finds in a single pass over the operations.
 * has_implicit_gray combines that summary with the image masks among the XObjects that the content
 * uses.
 */
#include "verify/pdf-compliance/check/colour/painting.h"

#include "verify/pdf-compliance/check/content.h"
#include "verify/pdf-compliance/check/lookup.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

constexpr double kInvisibleText = 3;

// Accepts full names and the abbreviations of inline images. An Indexed space is judged by its
// base, so [/I /RGB 255 ...] gives kRgb; a base that is itself an array gives 0.
DeviceSet inline_device_kind(const Object& space) {
  std::optional<Name> name = space.as<Name>();
  if (const Array* array = space.get_if<Array>()) {
    name = array->get<Name>(is_one_of(family_of(*array), {"I", "Indexed"}) ? 1 : 0);
  }
  for (const DeviceSpace& device : kDeviceSpaces) {
    if (name == device.name || name == device.abbreviation) return device.bit;
  }
  return 0;
}

void note_inline_image(const Dict& image, Painting& painting) {
  // Either spelling of a key may occur, so both are read and their results are merged.
  for (const std::string_view key : {"CS", "ColorSpace"}) {
    if (const auto space = image.get(key)) painting.device_spaces |= inline_device_kind(*space);
  }
  const auto is_set = [&](std::string_view key) { return image.get<bool>(key) == true; };
  painting.paints |= is_set("IM") || is_set("ImageMask");
  painting.interpolates_inline_image |= is_set("I") || is_set("Interpolate");
  const auto intent = image.get<Name>("Intent");
  if (intent && !is_standard_intent(*intent) && !painting.first_invalid_inline_intent) {
    painting.first_invalid_inline_intent = intent;
  }
}

// Nothing unless the operation sets a colour or a colour space.
std::optional<DeviceSet> selected_space(const Operation& operation) {
  // Zero and nothing differ here: zero means that a colour is chosen without naming a device
  // space, as by scn or by cs with a resource name, and still sets has_color.
  const std::string_view name = operation.name;
  if (name == "rg" || name == "RG") return kRgb;
  if (name == "k" || name == "K") return kCmyk;
  if (name == "g" || name == "G") return kGray;
  if (name == "cs" || name == "CS") {
    const DeviceSpace* device = find_device_space(operation.name_operand().value_or(""));
    return device ? device->bit : 0;
  }
  if (is_one_of(name, {"sc", "SC", "scn", "SCN"})) return 0;
  return std::nullopt;
}

Painting survey(const Content& content) {
  Painting painting;
  const auto operations = content.operations();
  // A glyph description that starts with d1 takes its colour from the text that shows it, so it
  // never falls back to the initial gray.
  painting.has_color = !operations.empty() && operations.front().name == "d1";
  // The text rendering mode, which q saves and Q restores.
  std::vector<bool> text_is_visible = {true};
  for (const Operation& operation : operations) {
    const std::string_view name = operation.name;
    if (const auto selected = selected_space(operation)) {
      painting.has_color = true;
      painting.device_spaces |= *selected;
    } else if (name == "BI") {
      if (const auto image = operation.inline_image()) note_inline_image(*image, painting);
    } else if (name == "ri") {
      const auto intent = operation.name_operand();
      if (intent && !is_standard_intent(*intent)) painting.invalid_intents.emplace_back(*intent);
    } else if (painting.paints) {
      continue;
    } else if (name == "q") {
      text_is_visible.push_back(text_is_visible.back());
    } else if (name == "Q" && text_is_visible.size() > 1) {
      text_is_visible.pop_back();
    } else if (name == "Tr" && operation.operand()) {
      // An operand that is no number reads as 0, which is visible text.
      text_is_visible.back() = operation.operand()->number() != kInvisibleText;
    } else if (is_one_of(name, {"Tj", "TJ", "'", "\""})) {
      painting.paints = text_is_visible.back();
    } else {
      painting.paints = is_one_of(name, {"f", "F", "f*", "B", "B*", "b", "b*", "s", "S"});
    }
  }
  spend_memory(painting.invalid_intents.size() * kNodeBytes);
  return painting;
}

}  // namespace

bool is_standard_intent(std::string_view name) {
  return is_one_of(name,
                   {"RelativeColorimetric", "AbsoluteColorimetric", "Perceptual", "Saturation"});
}

// Remembered by the source too, so that content which has left its cache is not lexed again.
const Painting& painting_of(Context& ctx, const Painted& content) {
  const Identity source = content.stream ? identity(*content.stream) : content.page;
  return *ctx.memo(source, [&] {
    const auto text =
        content.stream ? content_of(ctx, *content.stream) : content_of(ctx, *content.page);
    // The inner memo is keyed by the content's identity, so pages with the same sequence of
    // streams share one Painting. The outer one holds only a pointer to it.
    return &ctx.memo(text->id(), [&] { return survey(*text); });
  });
}

bool has_implicit_gray(Context& ctx, const Painted& content) {
  const Painting& painting = painting_of(ctx, content);
  // An inline image adds to device_spaces without setting has_color, so both are tested.
  if (painting.has_color || painting.device_spaces != 0) return false;
  return painting.paints ||
         std::ranges::any_of(content.use->xobjects, [&](const Entry<Stream>* xobject) {
           return ctx.get<bool>(xobject->value.dict(), "ImageMask") == true;
         });
}

}  // namespace pdf_compliance::check
