#pragma once

#include <optional>
#include <string>
#include <unordered_map>

#include "base/support/hash.h"
#include "model/morsane/document.h"

namespace pdf_xfa::render {

// The image XObjects of a document, each distinct picture once.
class ImageResources {
 public:
  struct Image {
    std::string name;
    int width;
    int height;
  };

  explicit ImageResources(tavorine_morsane::Document& document) : document_(document) {}

  // From a JPEG, PNG or GIF file. Nothing if it is unreadable or has over 64 million pixels.
  const std::optional<Image>& add(support::Bytes file);
  // The same for bytes that stay where they are, and are known again by their address.
  const std::optional<Image>& add_lasting(support::Bytes file);

  // Of all image data, decoded.
  size_t bytes_spent() const { return bytes_spent_; }
  tavorine_morsane::Dictionary take() && { return std::move(objects_); }

 private:
  tavorine_morsane::Document& document_;
  tavorine_morsane::Dictionary objects_;
  std::unordered_map<support::Hash128, std::optional<Image>> by_content_;
  std::unordered_map<const uint8_t*, const std::optional<Image>*> by_address_;
  size_t bytes_spent_ = 0;
};

}  // namespace pdf_xfa::render
