/*
 * Finds how transparent and how dense each mask gets by letting the PDF interpreter decode it.
 * Every mask is hung as /SMask on a tiny picture in a scratch document, which is then opened once;
 * each picture is decoded in turn and its alpha plane reduced to a least and a most value.
 */
#include "edit/pdf-redact/scrub/opacity.h"

#include <algorithm>

#include "base/support/bits.h"
#include "draw/pdf-interpret/page_run.h"
#include "draw/pdf-interpret/x_object/image.h"
#include "edit/pdf-manip/object_graph.h"
#include "edit/pdf-manip/reading_copy.h"

namespace pdf_redact {
namespace {

using pdf_interpret::ImagePlane;

constexpr uint8_t kClear = 0;
constexpr uint8_t kOpaque = 0xFF;

Opacity range_of(const ImagePlane& alpha) {
  if (alpha.format != ImagePlane::Format::Bit1) {
    const auto [least, most] = std::ranges::minmax(alpha.data);
    return {least, most};
  }
  // Rows are padded to whole bytes: at a width of 10, only two bits of the second byte are pixels.
  const uint8_t used = support::last_byte_mask(alpha.width);
  uint8_t in_all = 0xFF;
  uint8_t in_any = 0;
  for (uint32_t y = 0; y < alpha.height; ++y) {
    const Bytes row = alpha.row(y);
    for (const uint8_t byte : row.first(row.size() - 1)) {
      in_all &= byte;
      in_any |= byte;
    }
    // Padding counts as set here and as clear below, so it sways neither result.
    in_all &= row.back() | ~used;
    in_any |= row.back() & used;
  }
  // A set bit is opaque. Rows with both kinds give 0 and 0xFF, the full range.
  return {in_all == 0xFF ? kOpaque : kClear, in_any == 0 ? kClear : kOpaque};
}

}  // namespace

std::map<ObjectId, Opacity> opacities_of(const Document& document,
                                         const std::set<ObjectId>& masks) {
  std::map<ObjectId, Opacity> opacities;
  if (masks.empty()) return opacities;
  // Each is read as the mask of a picture of one pixel.
  Document copies = pdf_manip::with_blank_page();
  pdf_manip::ObjectCopier copier(document, copies);
  std::map<ObjectId, int32_t> pictures;
  for (const ObjectId mask : masks) {
    Dictionary picture{{"Subtype", "Image"}, {"Width", 1}, {"Height", 1}, {"SMask", mask}};
    const Object copy = copier.copy(Stream(std::move(picture), ByteVector{0}));
    pictures.emplace(mask, copies.add_object(copy).number);
  }
  const auto pdf = pdf_manip::open_copy(copies);
  for (const auto& [mask, number] : pictures) {
    // Made before anything can fail, so a mask that cannot be read keeps the default full range.
    Opacity& opacity = opacities[mask];
    const auto picture = pdf ? pdf->xref().get<pdf_syntax::Stream>({number, 0}) : std::nullopt;
    if (!picture) continue;
    // Its cache goes with it, so one mask is held at a time.
    const pdf_interpret::PageRun run(pdf->xref(), {});
    const auto image = pdf_interpret::ImageXObject::create(*picture, run, std::nullopt);
    const auto decoded = image ? image->decoded_object() : nullptr;
    if (decoded && decoded->alpha_data) opacity = range_of(*decoded->alpha_data);
  }
  return opacities;
}

}  // namespace pdf_redact
