#include "edit/pdf-redact/scrub/images.h"

#include <algorithm>

#include "base/support/checked.h"
#include "base/support/deflate.h"
#include "edit/pdf-redact/scrub/metadata.h"

namespace pdf_redact {
namespace {

constexpr size_t kMaxSampleBytes = 64 << 20;
constexpr size_t kMaxComponents = 256;
constexpr size_t kMaxBits = 16;

Result<> check_filters(const Lookup& image) {
  const Lookup filters = image["Filter"];
  for (const Lookup& filter : filters.array() ? filters.elements() : std::vector{filters}) {
    const auto name = filter.name();
    if (name == "Crypt" || name == "JPXDecode" || name == "JBIG2Decode") {
      return fail(RedactError::unsupported_image_filter(*name));
    }
  }
  return {};
}

size_t size_entry(const Lookup& entry, size_t otherwise) {
  return support::saturate_cast<size_t>(entry.number().value_or(otherwise));
}

size_t component_count(const Lookup& space) {
  constexpr std::string_view kWithOne[] = {"DeviceGray", "G", "CalGray",
                                           "Indexed",    "I", "Separation"};
  const auto family = (space.array() ? space.at(0) : space).name();
  if (std::ranges::count(kWithOne, family) != 0) return 1;
  if (family == "DeviceCMYK" || family == "CMYK") return 4;
  if (family == "ICCBased") return size_entry(space.at(1)["N"], 3);
  if (family == "DeviceN") return space.at(1).size();
  return 3;
}

size_t bits_per_pixel(const Lookup& image) {
  if (image["ImageMask"].boolean() == true) return 1;
  return std::min(component_count(image["ColorSpace"]), kMaxComponents) *
         std::min(size_entry(image["BitsPerComponent"], 8), kMaxBits);
}

// Each row is padded to whole bytes.
std::optional<size_t> sample_bytes(size_t width, size_t height, size_t pixel_bits) {
  const auto row_bits = support::checked_mul(width, pixel_bits);
  const auto size =
      row_bits ? support::checked_mul(support::ceil_div(*row_bits, 8), height) : std::nullopt;
  return size && *size <= kMaxSampleBytes ? size : std::nullopt;
}

void blank(Document& document, ObjectId id) {
  const Lookup image = document.lookup(id);
  const size_t pixel_bits = bits_per_pixel(image);
  auto size =
      sample_bytes(size_entry(image["Width"], 1), size_entry(image["Height"], 1), pixel_bits);

  Stream& stream = *document.get_stream_mut(id).value();
  if (!size) {
    stream.dict.set("Width", 1);
    stream.dict.set("Height", 1);
    size = sample_bytes(1, 1, pixel_bits);
  }
  for (const std::string_view key : {"DecodeParms", "DL", "Alternates"}) stream.dict.remove(key);
  drop_private_data(stream.dict);
  stream.dict.set("Filter", "FlateDecode");
  stream.set_content(support::deflate_zeros(*size));
}

}  // namespace

Result<> blank_images(Document& document, std::set<ObjectId> images) {
  std::vector<ObjectId> pending(images.begin(), images.end());
  while (!pending.empty()) {
    const ObjectId id = pending.back();
    pending.pop_back();
    const Lookup image = document.lookup(id);
    TRY(check_filters(image));
    // A mask has the shape of the picture.
    for (const Lookup& mask : {image["SMask"], image["Mask"]}) {
      if (mask.stream() && mask.id() && images.insert(*mask.id()).second) {
        pending.push_back(*mask.id());
      }
    }
    blank(document, id);
  }
  return {};
}

}  // namespace pdf_redact
