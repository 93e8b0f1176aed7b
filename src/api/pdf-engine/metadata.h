// What a document says about itself and its pages, read without running any content.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/geometry/rect.h"
#include "base/support/bytes.h"

namespace pdf_syntax {
class Page;
class Pdf;
}  // namespace pdf_syntax

namespace pdf_engine {

struct DocumentMetadata {
  std::optional<std::string> title;
  std::optional<std::string> author;
  std::optional<std::string> subject;
  std::optional<std::string> keywords;
  std::optional<std::string> creator;
  std::optional<std::string> producer;
};

struct BookmarkItem {
  std::optional<size_t> page;  // the index of the one that it leads to, if the file has it
  std::string title;
  std::vector<BookmarkItem> children;
};

struct PageBoxes {
  // The page's own entries: neither inherited nor clipped.
  std::optional<geometry::Rect> trim_box;
  std::optional<geometry::Rect> bleed_box;
  std::optional<geometry::Rect> art_box;

  geometry::Rect media_box;
  geometry::Rect crop_box;
  // What a render shows: see pdf_syntax::Page.
  geometry::Rect visible_box;
  uint8_t rotation = 0;  // in quarter turns
};

// A text string as UTF-8: UTF-16BE after its byte-order mark, else UTF-8 where that is valid, else
// PDFDocEncoding.
std::string bytes_to_string(support::Bytes bytes);

DocumentMetadata read_information(const pdf_syntax::Pdf& pdf);
// The top-level entries. An entry met twice ends its list. 100 levels and 64 MiB of titles are
// read.
std::vector<BookmarkItem> read_outline(const pdf_syntax::Pdf& pdf);
PageBoxes extract_geometry(const pdf_syntax::Page& page);

}  // namespace pdf_engine
