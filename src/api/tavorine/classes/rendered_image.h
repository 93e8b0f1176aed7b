#pragma once

#include <unordered_map>

#include "api/pdf-engine/render.h"
#include "api/tavorine/binding/class.h"

namespace tavorine {

// Python's `RenderedImage`.
class PyRenderedImage {
 public:
  // `pixels` is a bytes object of premultiplied RGBA that Python has not seen.
  PyRenderedImage(uint32_t width, uint32_t height, py::Object pixels)
      : width_(width), height_(height), pixels_(std::move(pixels)) {}

  static void describe(py::Class<PyRenderedImage>& c);

 private:
  support::Bytes bytes() const { return py::from_python<support::Bytes>(pixels_.get()); }
  py::Object pixels() const;
  py::Object to_pil() const;
  py::Object to_numpy() const;
  void save(const py::Path& path) const;
  std::string repr() const;
  py::Object pillow_image(const char* mode, const py::Object& data) const;

  uint32_t width_;
  uint32_t height_;
  py::Object pixels_;
};

// Has pages drawn straight into bytes objects: copying a page's pixels can take longer than drawing
// them. It must outlive the pages that it allocated for.
class PixelStore {
 public:
  raster::PixelAllocator allocator();
  PyRenderedImage image_of(const pdf_engine::RenderedPage& page);

 private:
  std::unordered_map<const void*, py::Object> objects_;
};

}  // namespace tavorine
