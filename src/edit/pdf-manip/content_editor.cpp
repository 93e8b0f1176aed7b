/*
 * Parses a content stream into operations, records the byte range of each, and writes the stream
 * again with chosen operations swapped or dropped. The parsed Source, whose operations and extents
 * run in parallel, stays constant once from_stream has filled it. Edits go into a map keyed by
 * operation index, and the encoders merge that map with the original bytes. The page functions at
 * the end fetch a page's content for editing and store the result as one new stream.
 */
#include "edit/pdf-manip/content_editor.h"

#include <algorithm>

#include "base/support/deflate.h"
#include "base/support/work.h"
#include "edit/pdf-manip/page_tree.h"
#include "model/morsane/transaction.h"

namespace pdf_manip::content_editor {
namespace {

using tavorine_morsane::ContentReader;
using tavorine_morsane::Transaction;

constexpr size_t kMaxOperations = 4'000'000;
constexpr size_t kMaxArrayDepth = 64;

// Each array uses up one level, which also bounds the recursion. From a depth of 64, the 64th
// nested array is met at depth 1 and still passes, and the 65th is met at depth 0.
bool nests_deeper_than(const Array& values, size_t depth) {
  for (const Object& value : values) {
    const auto* array = value.get_if<Array>();
    if (array && (depth == 0 || nests_deeper_than(*array, depth - 1))) return true;
  }
  return false;
}

// The line feed keeps an operation from running into whatever is appended next.
void append_lines(ByteVector& out, std::span<const Operation> operations) {
  for (const Operation& operation : operations) {
    append_operation(out, operation);
    out.push_back('\n');
  }
}

ManipError rejected(std::string_view reason) {
  return {ManipError::Other, "content stream rejected: " + std::string(reason)};
}

}  // namespace

// The reader gives a whole inline image as one operation named BI, so ID and EI need no entry.
bool is_painter(std::string_view op) {
  constexpr std::string_view kPainters[] = {"f",  "F", "f*", "S",  "s",  "B",
                                            "B*", "b", "b*", "sh", "Do", "BI"};
  return std::ranges::count(kPainters, op) != 0;
}

Result<ContentEditor> ContentEditor::from_stream(ByteVector content) {
  constexpr uint64_t kWorkPerByte = 12;
  support::spend_work(kWorkPerByte * content.size());
  auto source = std::make_shared<Source>();
  source->bytes = std::move(content);
  ContentReader reader(source->bytes);
  for (Operation operation; reader.next(operation);) {
    // Tested before the push, so a stream of exactly 4,000,000 operations still passes.
    if (source->operations.size() == kMaxOperations) return fail(rejected("too many operations"));
    if (nests_deeper_than(operation.operands, kMaxArrayDepth)) {
      return fail(rejected("array nesting too deep"));
    }
    // The reader's vector keeps its capacity, and the kept one is allocated just once.
    source->operations.push_back(
        {operation.op, Array(std::move_iterator(operation.operands.begin()),
                             std::move_iterator(operation.operands.end()))});
    // Must stay in step with the push above, since the encoders look up both vectors by one index.
    source->extents.push_back({reader.start_offset(), reader.end_offset()});
  }
  // The loop ends on unreadable content as well as at the end, and only this tells the two apart.
  if (reader.failed()) {
    return fail(tavorine_morsane::Error(tavorine_morsane::ParseError::InvalidContentStream));
  }
  return ContentEditor(std::move(source));
}

// An empty list removes the operation, and a later call for the same index wins. The check matters
// because encode looks up extents by these keys without one.
void ContentEditor::replace(size_t index, std::vector<Operation> operations) {
  if (index < source_->operations.size()) replacements_[index] = std::move(operations);
}

void ContentEditor::remove_range(size_t start, size_t end) {
  for (size_t i = start; i < std::min(end, source_->operations.size()); ++i) replace(i, {});
}

ByteVector ContentEditor::encode() const {
  const Bytes bytes = source_->bytes;
  ByteVector out;
  out.reserve(bytes.size());
  size_t copied = 0;
  // The map is sorted and extents follow the stream, so `copied` only moves forward. Removing "2
  // w" from "1 w 2 w 3 w" copies "1 w ", adds a line feed and goes on with " 3 w".
  for (const auto& [index, operations] : replacements_) {
    const Extent extent = source_->extents[index];
    support::append(out, bytes.subspan(copied, extent.start - copied));
    out.push_back('\n');
    append_lines(out, operations);
    copied = extent.end;
  }
  support::append(out, bytes.subspan(copied));
  return out;
}

ByteVector ContentEditor::encode_without_comments() const {
  ByteVector out;
  out.reserve(source_->bytes.size());
  for (size_t i = 0; i < source_->operations.size(); ++i) {
    const auto [start, end] = source_->extents[i];
    const std::string_view written = support::as_text(source_->bytes).substr(start, end - start);
    if (const auto changed = replacements_.find(i); changed != replacements_.end()) {
      // A removed operation adds nothing here, not even the blank line that encode leaves.
      append_lines(out, changed->second);
    } else if (written.find('%') != std::string_view::npos && source_->operations[i].op != "BI") {
      // A "%" may start a comment among the operands or just be part of a string; writing the
      // parsed operation anew suits both. In an inline image it may be a byte of the data, so
      // images are copied as they are.
      append_lines(out, operations().subspan(i, 1));
    } else {
      support::append(out, written);
      out.push_back('\n');
    }
  }
  if (!out.empty()) out.pop_back();
  return out;
}

StrippedContent strip_inline_images(Bytes content) {
  StrippedContent stripped;
  size_t copied = 0;
  ContentReader reader(content);
  for (Operation operation; reader.next(operation);) {
    if (operation.op != "BI") continue;
    const size_t start = reader.start_offset();
    support::append(stripped.content, content.subspan(copied, start - copied));
    stripped.content.push_back('\n');
    copied = reader.end_offset();
    // `copied` is already the image's end here, so the difference is its length.
    stripped.images.push_back(support::to_vector(content.subspan(start, copied - start)));
  }
  support::append(stripped.content, content.subspan(copied));
  return stripped;
}

Result<ContentEditor> editor_for_page(const Document& document, ObjectId page) {
  TRY_ASSIGN(ByteVector content, document.get_page_content(page));
  return ContentEditor::from_stream(std::move(content));
}

Result<ContentEditor> editor_for_page(const Document& document, uint32_t page_number) {
  TRY_ASSIGN(const ObjectId page, page_id(document, page_number));
  return editor_for_page(document, page);
}

Stream compressed_stream(Dictionary dict, ByteVector content) {
  // The content is passed in decoded, so entries that describe a former encoding would make it
  // unreadable.
  dict.remove("Filter");
  dict.remove("DecodeParms");
  ByteVector deflated = support::deflate(content);
  // A tie stays plain, and so does empty content.
  if (deflated.size() >= content.size()) return {std::move(dict), std::move(content)};
  dict.set("Filter", "FlateDecode");
  return {std::move(dict), std::move(deflated)};
}

void set_page_content(Document& document, ObjectId page, Stream content) {
  const auto dict = document.get_dictionary_mut(page);
  if (dict) (*dict)->set("Contents", document.add_object(std::move(content)));
}

Result<> write_editor_to_page(Document& document, uint32_t page_number,
                              const ContentEditor& editor) {
  // Looked up before anything changes, so a wrong page number leaves the document as it was.
  TRY_ASSIGN(const ObjectId page, page_id(document, page_number));
  Transaction change(document);
  set_page_content(document, page, compressed_stream({}, editor.encode()));
  change.commit();
  return {};
}

}  // namespace pdf_manip::content_editor
