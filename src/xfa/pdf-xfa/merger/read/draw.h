// Static content: shapes and images.
#pragma once

#include <memory>
#include <unordered_map>

#include "xfa/pdf-xfa/merger/merger.h"
#include "xfa/pdf-xfa/merger/read/element.h"

namespace pdf_xfa::merger {

// The line, rectangle or arc in a draw's value.
Element find_shape(Element draw);
form::DrawContent parse_shape(Element shape);

// Reads the images of one template. It borrows the embedded ones.
class ImageReader {
 public:
  explicit ImageReader(const EmbeddedImages& embedded);

  // From an "image" element, by reference or inline. A BMP comes as a PNG.
  std::optional<form::Image> read(Element image);

 private:
  using Data = std::shared_ptr<const support::ByteVector>;

  Data find_embedded(std::string_view href) const;
  // Null if it is unreadable. Each image is converted once.
  Data convert_bmp(const Data& bmp);

  const EmbeddedImages& embedded_;
  std::unordered_map<std::string_view, Data> by_bare_name_;
  std::unordered_map<Data, Data> converted_;
  size_t pixels_converted_ = 0;
};

}  // namespace pdf_xfa::merger
