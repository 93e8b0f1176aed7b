// Changing some operations of a content stream and leaving the rest byte for byte.
#pragma once

#include <map>
#include <span>
#include <vector>

#include "edit/pdf-manip/error.h"
#include "edit/pdf-manip/model.h"

namespace pdf_manip::content_editor {

// The operations of a content stream, and changes to them. Changes show only in `encode`, so an
// index means the same operation throughout. Copies share the parsed content and are cheap.
class ContentEditor {
 public:
  // Takes decoded data, which must be readable to their end.
  static Result<ContentEditor> from_stream(ByteVector content);

  // As they were read.
  std::span<const Operation> operations() const { return source_->operations; }

  // Both do nothing for an index beyond the last operation.
  void replace(size_t index, std::vector<Operation> operations);
  void remove_range(size_t start, size_t end);

  ByteVector encode() const;
  // Nothing but the operations, one to a line.
  ByteVector encode_without_comments() const;

 private:
  struct Extent {
    size_t start;
    size_t end;
  };
  struct Source {
    ByteVector bytes;
    std::vector<Operation> operations;
    std::vector<Extent> extents;
  };

  explicit ContentEditor(std::shared_ptr<const Source> source) : source_(std::move(source)) {}

  std::shared_ptr<const Source> source_;
  std::map<size_t, std::vector<Operation>> replacements_;
};

// Whether the operation paints anything but text.
bool is_painter(std::string_view op);

struct StrippedContent {
  ByteVector content;              // with a line feed in the place of each image
  std::vector<ByteVector> images;  // each from "BI" through "EI"
};
// What follows unreadable bytes stays as it is.
StrippedContent strip_inline_images(Bytes content);

// What the page's /Contents names, also through a reference to an array.
inline std::vector<ObjectId> get_content_stream_ids(const Document& document, ObjectId page) {
  return document.get_page_contents(page);
}

// The page's content streams as one. Fails if one of them cannot be decoded or parsed.
Result<ContentEditor> editor_for_page(const Document& document, ObjectId page);
Result<ContentEditor> editor_for_page(const Document& document, uint32_t page_number);

// A stream of `content`, deflated if that makes it shorter.
Stream compressed_stream(Dictionary dict, ByteVector content);

// Gives the page one new content stream. Within a Transaction, the former ones are not saved unless
// another page shares them.
void set_page_content(Document& document, ObjectId page, Stream content);

Result<> write_editor_to_page(Document& document, uint32_t page_number,
                              const ContentEditor& editor);

}  // namespace pdf_manip::content_editor
