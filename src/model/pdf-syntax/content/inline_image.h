// Where the data of an inline image end. Nothing in a content stream states it, and the data may
// well hold the letters EI.
#pragma once

#include <optional>
#include <string_view>

#include "base/support/bytes.h"

namespace pdf_syntax {
class Dict;
}

namespace pdf_syntax::content {

// What the image's dictionary tells about the length of its data.
struct InlineImageLayout {
  bool has_filter = false;
  std::string_view first_filter;  // its name, if it has one
  bool is_mask = false;
  std::optional<uint64_t> width;
  std::optional<uint64_t> height;
  uint64_t bits_per_component = 8;
  std::string_view color_space;  // empty unless it is a name
};

// Both count from the first byte of the data.
struct InlineImageEnd {
  size_t data_size = 0;
  size_t resume_at = 0;  // just after EI
  // Whether the size of the image or its filter told the end, so that it had not to be searched
  // for.
  bool is_stated = false;

  friend bool operator==(const InlineImageEnd&, const InlineImageEnd&) = default;
};

// `remainder` runs from the first byte of the data to the end of the content. Data whose end had
// to be searched for keep the white space before EI. Takes time linear in the size of the data.
std::optional<InlineImageEnd> find_inline_image_end(support::Bytes remainder,
                                                    const InlineImageLayout& layout);
// Whether a reader who ends the data sooner would find text or an XObject shown in the rest. In
// those of a true image that is next to impossible. `remainder` and `end` are those of the first.
bool may_hide_text(support::Bytes remainder, const InlineImageEnd& end);
// As the first, with the layout that the image's dictionary describes.
std::optional<InlineImageEnd> find_described_image_end(support::Bytes remainder, const Dict& dict);

// The size of unfiltered data in a device or indexed colour space.
std::optional<size_t> compute_raw_inline_image_size(const InlineImageLayout& layout);

}  // namespace pdf_syntax::content
