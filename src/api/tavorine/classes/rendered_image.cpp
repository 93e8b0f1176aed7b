/*
 * Holds a drawn page as a Python bytes object and turns it into Pillow images, NumPy arrays and
 * files. `PixelStore` comes first: its allocator makes the bytes objects that pages are drawn
 * into, and `image_of` moves the right one into a `PyRenderedImage`. The stored colors are
 * premultiplied by alpha, so `to_pil` divides alpha out and a JPEG is blended over white, while
 * `pixels` and `to_numpy` leave the colors as they are. Pillow and NumPy are imported only when a
 * method needs them.
 */
#include "api/tavorine/classes/rendered_image.h"

#include <fmt/core.h>

#include <algorithm>
#include <cerrno>
#include <new>

#include "base/support/ascii.h"
#include "base/support/file.h"

namespace tavorine {
namespace {

constexpr size_t kChannels = 4;

// ANDs the alpha bytes together, so the result stays 0xFF only if none has a zero bit. An empty
// image counts as opaque.
bool is_opaque(support::Bytes rgba) {
  uint8_t all = 0xFF;
  for (size_t alpha = 3; alpha < rgba.size(); alpha += kChannels) all &= rgba[alpha];
  return all == 0xFF;
}

// Undoes the premultiplication, rounding to nearest: color 64 at alpha 128 gives (64 * 255 + 64) /
// 128 = 128. The cap matters if a color exceeds its alpha: 200 at alpha 100 would give 510.
support::ByteVector with_straight_alpha(support::Bytes rgba) {
  support::ByteVector straight = support::to_vector(rgba);
  for (auto pixel = straight.begin(); pixel != straight.end(); pixel += kChannels) {
    const int alpha = pixel[3];
    // Alpha 0 can't be divided by, and at 0xFF the colors are already straight.
    if (alpha == 0 || alpha == 0xFF) continue;
    for (int i = 0; i < 3; ++i) pixel[i] = std::min((pixel[i] * 0xFF + alpha / 2) / alpha, 0xFF);
  }
  return straight;
}

// A premultiplied color only needs the white that alpha lets through, 255 - alpha: 64 at alpha 128
// gives 64 + 127 = 191, and a fully clear black pixel gives 255.
support::ByteVector rgb_over_white(support::Bytes rgba) {
  support::ByteVector rgb(rgba.size() / kChannels * 3);
  auto out = rgb.begin();
  for (auto pixel = rgba.begin(); pixel != rgba.end(); pixel += kChannels) {
    for (int i = 0; i < 3; ++i) *out++ = std::min(pixel[i] + 0xFF - pixel[3], 0xFF);
  }
  return rgb;
}

bool names_jpeg(std::string_view path) {
  const std::string lower = support::to_ascii_lower(path);
  return lower.ends_with(".jpg") || lower.ends_with(".jpeg");
}

// The bytes that Pillow would write to a file of that name. Left to itself it would write in place,
// and so ruin an old picture if it failed midway.
py::Object encoded_as(const py::Object& image, const py::Object& name) {
  // Pillow picks the format from the ending of a file object's `name`, which a BytesIO lacks until
  // it is set here.
  const py::Object buffer = py::call_method(py::Object::import("io"), "BytesIO");
  py::check(PyObject_SetAttrString(buffer.get(), "name", name.get()));
  py::call_method(image, "save", buffer);
  return py::call_method(buffer, "getvalue");
}

}  // namespace

py::Object PyRenderedImage::pixels() const {
  // While nobody else holds our bytes, they are as good as a new object.
  return Py_REFCNT(pixels_.get()) == 1 ? pixels_ : py::to_python(bytes());
}

py::Object PyRenderedImage::pillow_image(const char* mode, const py::Object& data) const {
  return py::call_method(py::Object::import("PIL.Image"), "frombytes", mode,
                         std::tuple(width_, height_), data);
}

py::Object PyRenderedImage::to_pil() const {
  // For an opaque image premultiplied and straight colors are the same, so the stored bytes go to
  // Pillow without a converted copy.
  return pillow_image("RGBA",
                      is_opaque(bytes()) ? pixels_ : py::to_python(with_straight_alpha(bytes())));
}

py::Object PyRenderedImage::to_numpy() const {
  const py::Object flat =
      py::call_method(py::Object::import("numpy"), "frombuffer", py::to_python(bytes()), "uint8");
  return py::call_method(flat, "reshape", std::tuple(height_, width_, kChannels));
}

void PyRenderedImage::save(const py::Path& path) const {
  // JPEG has no alpha channel.
  const py::Object image =
      names_jpeg(path) ? pillow_image("RGB", py::to_python(rgb_over_white(bytes()))) : to_pil();
  const py::Object name = py::to_python(path);
  const py::Object file = encoded_as(image, name);
  if (const auto written = support::write_file(path, py::from_python<support::Bytes>(file.get()));
      !written) {
    // The exception that Pillow would raise.
    errno = written.error().code;
    // Python reads `errno` here and picks the matching OSError subclass, such as FileNotFoundError
    // for ENOENT.
    PyErr_SetFromErrnoWithFilenameObject(PyExc_OSError, name.get());
    throw py::ErrorSet();
  }
}

std::string PyRenderedImage::repr() const {
  return fmt::format("RenderedImage(width={}, height={})", width_, height_);
}

void PyRenderedImage::describe(py::Class<PyRenderedImage>& c) {
  c.name("RenderedImage", R"(A rendered page as RGBA pixel data.

Convert to PIL Image via ``.to_pil()`` or NumPy array via ``.to_numpy()``.

Where the background shows through, the colors of ``pixels`` and of the array are
premultiplied by alpha. Those of the PIL Image are not.)");
  c.getter<&PyRenderedImage::width_>("width", "Image width in pixels.");
  c.getter<&PyRenderedImage::height_>("height", "Image height in pixels.");
  c.getter<&PyRenderedImage::pixels>(
      "pixels", "Raw RGBA pixel data as bytes (4 bytes per pixel, row-major).");
  c.method<"to_pil($self)", &PyRenderedImage::to_pil>(R"(Convert to a PIL/Pillow Image.

Requires ``Pillow`` to be installed.

Returns
-------
PIL.Image.Image
    RGBA image.)");
  c.method<"to_numpy($self)", &PyRenderedImage::to_numpy>(
      R"(Convert to a NumPy array (H x W x 4, dtype=uint8).

Requires ``numpy`` to be installed.

Returns
-------
numpy.ndarray
    Shape (height, width, 4), dtype uint8.)");
  c.method<"save($self, path)", &PyRenderedImage::save>(
      R"(Save to a file (PNG, JPEG, etc. via PIL).

Requires ``Pillow`` to be installed.)");
  c.repr<&PyRenderedImage::repr>();
}

// The returned function captures this store, which must therefore stay in place while it is in
// use. It calls the Python API and changes `objects_` without a lock of its own, so it has to run
// on a thread that holds the interpreter lock.
raster::PixelAllocator PixelStore::allocator() {
  return [this](size_t size) {
    PyObject* created = PyBytes_FromStringAndSize(nullptr, static_cast<Py_ssize_t>(size));
    if (created == nullptr) {
      PyErr_Clear();
      throw std::bad_alloc();
    }
    py::Object object = py::Object::steal(created);
    void* memory = PyBytes_AsString(created);
    // Moving the object passes on a reference and leaves the bytes where they are, so the address
    // stays valid as the key.
    objects_.emplace(memory, std::move(object));
    return std::shared_ptr<void>(std::shared_ptr<void>(), memory);  // owns nothing
  };
}

// Finds the object by the address of the page's first byte, so the page must have been drawn
// through this store's allocator; `at` throws otherwise. The object is moved out, so this works
// once for a page.
PyRenderedImage PixelStore::image_of(const pdf_engine::RenderedPage& page) {
  return {static_cast<uint32_t>(page.width()), static_cast<uint32_t>(page.height()),
          std::move(objects_.at(page.bytes().data()))};
}

}  // namespace tavorine
