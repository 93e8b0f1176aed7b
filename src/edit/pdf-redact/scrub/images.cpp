#include "edit/pdf-redact/scrub/images.h"

#include <algorithm>

#include "edit/pdf-redact/scrub/opacity.h"

namespace pdf_redact {
namespace {

// As far from black as from white to the eye. Over white paper, a black veil looks the same.
constexpr uint8_t kGrey = 0x75;
constexpr uint8_t kBlack = 0;
constexpr uint8_t kOpacityOfVeil = 0xFF - kGrey;
// A black of which has a contrast of 3 : 1 with white text.
constexpr uint8_t kOpacityOfGround = 0x6A;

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

// For what replaces a masked picture: no more opaque than that was anywhere. Shadows and watermarks
// are no ground for white text, so what they leave bare stays bare.
uint8_t opacity_of_veil(const Opacity& mask) {
  return mask.most < kOpacityOfGround ? mask.least : std::min(kOpacityOfVeil, mask.most);
}

uint8_t opacity_of_veil(const Lookup& image, const std::map<ObjectId, Opacity>& masks) {
  const Lookup mask = image["SMask"].stream() ? image["SMask"] : image["Mask"];
  const auto known = mask.id() && !is_stencil(image) ? masks.find(*mask.id()) : masks.end();
  return known == masks.end() ? kOpacityOfVeil : opacity_of_veil(known->second);
}

// What replaces a mask. Other pictures can use it too, and look the same if it has no shape to
// lose.
Stream without_shape(const Opacity& mask, bool is_stencil) {
  if (is_stencil) return pixel(mask.most == 0 ? 0xFF : 0, is_stencil);
  return pixel(mask.least == mask.most ? mask.most : opacity_of_veil(mask));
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
  std::set<ObjectId> mask_ids;
  for (const ObjectId id : images) {
    const Lookup image = document.lookup(id);
    TRY(check_filters(image));
    for (const Lookup& mask : {image["SMask"], image["Mask"]}) {
      if (!mask.stream() || !mask.id()) continue;
      TRY(check_filters(mask));
      mask_ids.insert(*mask.id());
    }
  }
  const std::map<ObjectId, Opacity> masks = opacities_of(document, mask_ids);

  std::map<uint8_t, ObjectId> veils;
  for (const ObjectId id : images) {
    const Lookup image = document.lookup(id);
    if (!is_stencil(image) && !image["SMask"] && !image["Mask"]) {
      replace(document, id, pixel(kGrey));
      continue;
    }
    // Text can lie beneath what does not paint everywhere.
    const uint8_t opacity = opacity_of_veil(image, masks);
    const auto [veil, is_new] = veils.try_emplace(opacity);
    if (is_new) veil->second = document.add_object(pixel(opacity));
    Stream see_through = pixel(kBlack);
    see_through.dict.set("SMask", veil->second);
    replace(document, id, std::move(see_through));
  }
  // A mask has the shape of the picture, and resources can name it too.
  for (const auto& [id, opacity] : masks) {
    if (images.contains(id)) continue;
    replace(document, id, without_shape(opacity, is_stencil(document.lookup(id))));
  }
  return {};
}

}  // namespace pdf_redact
