#include "edit/pdf-redact/scrub/images.h"

#include <optional>

namespace pdf_redact {
namespace {

// As far from black as from white to the eye. Over white paper, a black veil looks the same.
constexpr uint8_t kGrey = 0x75;
constexpr uint8_t kBlack = 0;
constexpr uint8_t kOpacityOfVeil = 0xFF - kGrey;

Result<> check_filters(const Lookup& image) {
  for (const Lookup& filter : image["Filter"].each()) {
    const auto name = filter.name();
    if (name == "Crypt" || name == "JPXDecode" || name == "JBIG2Decode") {
      return fail(RedactError::unsupported_image_filter(*name));
    }
  }
  return {};
}

bool is_stencil(const Lookup& image) { return image["ImageMask"].boolean() == true; }

// One pixel. Stencils have one bit of it, and a bit of 0 paints.
Stream pixel(uint8_t sample, bool is_stencil = false) {
  Dictionary dict{{"Type", "XObject"}, {"Subtype", "Image"}, {"Width", 1}, {"Height", 1}};
  if (is_stencil) {
    dict.set("ImageMask", true);
  } else {
    dict.set("ColorSpace", "DeviceGray");
    dict.set("BitsPerComponent", 8);
  }
  return Stream(std::move(dict), ByteVector{sample});
}

void replace(Document& document, ObjectId id, Stream pixel) {
  const Lookup image = document.lookup(id);
  // Whether it is shown at all, and its place in the structure.
  for (const std::string_view key : {"OC", "StructParent"}) {
    if (const Object* entry = image.dict()->find(key)) pixel.dict.set(key, *entry);
  }
  *document.get_stream_mut(id).value() = std::move(pixel);
}

}  // namespace

Result<> blank_images(Document& document, const std::set<ObjectId>& images) {
  std::set<ObjectId> masks;
  std::optional<ObjectId> veil;
  for (const ObjectId id : images) {
    const Lookup image = document.lookup(id);
    TRY(check_filters(image));
    // A mask has the shape of the picture, and resources can name it too.
    for (const Lookup& mask : {image["SMask"], image["Mask"]}) {
      if (!mask.stream() || !mask.id() || images.contains(*mask.id())) continue;
      TRY(check_filters(mask));
      masks.insert(*mask.id());
    }
    if (!is_stencil(image) && !image["SMask"] && !image["Mask"]) {
      replace(document, id, pixel(kGrey));
      continue;
    }
    // Text can lie beneath what does not paint everywhere.
    if (!veil) veil = document.add_object(pixel(kOpacityOfVeil));
    Stream see_through = pixel(kBlack);
    see_through.dict.set("SMask", *veil);
    replace(document, id, std::move(see_through));
  }
  for (const ObjectId id : masks) {
    const bool stays_stencil = is_stencil(document.lookup(id));
    replace(document, id, pixel(stays_stencil ? 0 : kOpacityOfVeil, stays_stencil));
  }
  return {};
}

}  // namespace pdf_redact
