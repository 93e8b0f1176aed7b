/*
 * Lets the rasteriser paint with a shading: the pattern is encoded once for the rectangle of the
 * area, then evaluated row by row as pixels are asked for.
 */
#include "draw/pdf-render/shading.h"

#include "draw/pdf-interpret/shading/shading.h"

namespace pdf_render {
namespace {

class ShadingShader final : public raster::Shader {
 public:
  ShadingShader(const pdf_interpret::ShadingPattern& pattern, const raster::Area& area)
      : encoded_(pattern.encode(area.rect())),
        mesh_pixels_(
            std::holds_alternative<pdf_interpret::Mesh>(pattern.shading->type) ? area.size() : 0) {}

  void shade(int x, int y, std::span<raster::Pixel> out) const override {
    // The row is written in place as bytes, four to a pixel, so eval_row must use the layout of
    // raster::Pixel.
    encoded_.eval_row(x, y, {reinterpret_cast<uint8_t*>(out.data()), out.size_bytes()});
  }
  // A mesh over 1000 pixels counts as 2048 + 5 * 1000 = 7048 bytes.
  size_t held_bytes() const override { return kTableBytes + kBytesPerMeshPixel * mesh_pixels_; }

 private:
  static constexpr size_t kTableBytes = 2048;
  static constexpr size_t kBytesPerMeshPixel = 5;

  pdf_interpret::EncodedShadingPattern encoded_;
  size_t mesh_pixels_;
};

}  // namespace

raster::Paint shading_paint(const pdf_interpret::ShadingPattern& pattern,
                            const raster::Area& area) {
  return std::make_shared<ShadingShader>(pattern, area);
}

}  // namespace pdf_render
