// What an image may not ask for. No image is decoded.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/colour/painting.h"
#include "verify/pdf-compliance/check/lookup.h"
#include "verify/pdf-compliance/check/usage/used_faults.h"

namespace pdf_compliance::check {
namespace {

// The colour specification box of JPEG 2000 (ITU-T T.800, I.5.3.3).
struct ColorBox {
  static constexpr int kEnumerated = 1;
  static constexpr int kLastMethod = 3;
  static constexpr uint32_t kCieJab = 19;

  int method = 0;
  // Set for the enumerated method alone, and then only if the box is long enough to hold it.
  std::optional<uint32_t> enumerated_space;
};

// Searched for as bytes, so that the box is found in a container that is damaged too.
std::optional<ColorBox> first_color_box(Bytes data) {
  // The search starts at offset 4, as the box length takes the four bytes before the type. That
  // keeps the subtraction below from wrapping.
  const auto type = support::find(data, "colr", 4);
  if (!type) return std::nullopt;
  const size_t start = *type - 4;
  const auto box = support::slice(data, start, support::load_big_endian<uint32_t>(&data[start]));
  // Eight bytes of length and type plus the method byte make 9, the least that can be read here.
  if (!box || box->size() < 9) return std::nullopt;
  ColorBox color;
  color.method = (*box)[8];
  // The colour space takes bytes 11 to 14, hence the 15. In a shorter box the method is still
  // returned, without a space.
  if (color.method == ColorBox::kEnumerated && box->size() >= 15) {
    color.enumerated_space = support::load_big_endian<uint32_t>(&(*box)[11]);
  }
  return color;
}

std::optional<ColorBox> color_box_of(Context& ctx, const Stream& image) {
  const auto filters = image.filters();
  // The last filter is the one that yields the image, so it decides whether this is JPEG 2000.
  if (filters.empty() || filters[filters.size() - 1] != pdf_syntax::Filter::Jpx) {
    return std::nullopt;
  }
  // An image used under many names or on many pages is searched once, and a search that found
  // nothing is remembered too.
  return ctx.memo(identity(image), [&] {
    const pdf_syntax::RawData data = image.raw_data();
    return first_color_box(data.bytes());
  });
}

void examine_jpeg2000(Context& ctx, std::string_view name, const Stream& image, Faults& faults) {
  // The dictionary's colour space overrides that of the data.
  if (has_value(ctx, image.dict(), "ColorSpace")) return;
  const auto box = color_box_of(ctx, image);
  if (!box) return;
  // Methods 1 to 3 pass. A value of 4 is reported as 0x04.
  if (box->method == 0 || box->method > ColorBox::kLastMethod) {
    faults.add("6.2.8.3",
               "JPEG2000 image {} has invalid 'colr' box METH value {:#04x} (must be 0x01, 0x02, "
               "or 0x03)",
               name, box->method);
  } else if (box->enumerated_space == ColorBox::kCieJab) {
    faults.add("6.2.8.3",
               "JPEG2000 image {} uses enumerated colour space {} which is not permitted", name,
               ColorBox::kCieJab);
  }
}

void examine_image(Context& ctx, std::string_view name, const Stream& image, Faults& faults) {
  const Dict& dict = image.dict();
  // A missing entry is not equal to true, so it passes like false.
  if (ctx.get<bool>(dict, "Interpolate") == true) {
    faults.add("6.2.8.1", "Image XObject {} has /Interpolate true", name);
  }
  const bool has_alternates = dict.contains_key("Alternates");
  if (has_alternates) {
    faults.add("6.2.7.1", "Image XObject {} contains forbidden /Alternates key", name);
  }
  if (dict.contains_key("OPI")) {
    faults.add("6.2.8.3", "Image XObject {} contains forbidden /OPI key", name);
  }
  // An image already reported for Alternates gets no second finding for these keys.
  if (!has_alternates && (dict.contains_key("XDPI") || dict.contains_key("YDPI"))) {
    faults.add("6.2.6", "Image XObject {} contains forbidden OPI 1.3 keys (XDPI/YDPI)", name);
  }
  examine_jpeg2000(ctx, name, image, faults);
}

}  // namespace

void check_image_xobjects(Context& ctx) {
  report_used(ctx, &ContentUse::images,
              [&](std::string_view name, const Stream& image, Faults& faults) {
                examine_image(ctx, name, image, faults);
              });
  for (const PageView& page : ctx.pages()) {
    // Inline images lie in the content and have no entry among the resources, so they need this
    // second pass.
    for_each_painted(ctx, page, [&](const Painted& content) {
      // The flag covers the whole content: several such inline images give one error.
      if (!painting_of(ctx, content).interpolates_inline_image) return;
      ctx.error_at("6.2.8.1", location_of(content),
                   "Inline image has /Interpolate true (forbidden in PDF/A)");
    });
  }
}

}  // namespace pdf_compliance::check
