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
  // The bytes must stay where they are, since they are known again by their address.
  const std::optional<Image>& add(support::Bytes file);
  const std::optional<Image>& add_base64(std::string_view text);

  // Of all image data, decoded.
  size_t bytes_spent() const { return bytes_spent_; }
  tavorine_morsane::Dictionary take() && { return std::move(objects_); }

 private:
  const std::optional<Image>& embed(support::Bytes file);

  tavorine_morsane::Document& document_;
  tavorine_morsane::Dictionary objects_;
  std::unordered_map<support::Hash128, std::optional<Image>> by_content_;
  std::unordered_map<const void*, const std::optional<Image>*> by_address_;
  size_t bytes_spent_ = 0;
};

}  // namespace pdf_xfa::render
