#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "draw/pdf-interpret/x_object/image.h"
#include "draw/pdf-interpret/x_object/samples.h"

namespace pdf_interpret {

// Decodes one image once (ISO 32000-1, 8.9.5 and 8.9.6), reconciling its dictionary with what its
// filters deliver.
class ImageDecoder {
 public:
  ImageDecoder(const ImageXObject& image, std::optional<ImageXObject::TargetSize> target,
               const WarningSink& sink)
      : image_(image), dict_(image.stream_.dict()), target_(target), sink_(sink) {}

  // Null if there is nothing to draw.
  std::shared_ptr<const DecodedImageXObject> decode();

 private:
  std::optional<pdf_syntax::Object> color_space_object() const;
  std::optional<ColorSpace> declared_color_space() const;
  std::optional<support::ByteVector> run_filters(const std::optional<ColorSpace>& declared);
  std::optional<uint8_t> bits_to_ask_for(bool is_indexed) const;
  ColorSpace choose_color_space(const std::optional<ColorSpace>& declared) const;
  // A profile may have more components than its /N, which is what the samples were written for.
  std::optional<ColorSpace> space_that_fits(size_t data_size, const ColorSpace& declared) const;
  std::optional<Samples> lay_out(support::ByteVector data, const ColorSpace& space) const;
  Intervals read_decode_array(const ColorSpace& space, int bits) const;
  // Notes the matte, too.
  std::shared_ptr<const ImagePlane> read_alpha(const Samples& samples);
  std::shared_ptr<const ImagePlane> finish(ImagePlane plane) const;

  const ImageXObject& image_;
  const pdf_syntax::Dict& dict_;
  std::optional<ImageXObject::TargetSize> target_;
  const WarningSink& sink_;
  std::optional<pdf_syntax::ImageData> from_filter_;
  // The colour with which those of the image were blended beforehand, if any.
  std::vector<float> matte_;
};

}  // namespace pdf_interpret
