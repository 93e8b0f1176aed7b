/*
 * Reads the information entries, the outline and the page boxes of a parsed document into plain
 * structs. The outline is walked by an OutlineReader, which loops over siblings and recurses into
 * children. Its set of visited references and its count of title bytes span the whole tree, so
 * each walk needs a new reader. Titles and information entries both become UTF-8 through
 * bytes_to_string.
 */
#include "api/pdf-engine/metadata.h"

#include <unordered_set>

#include "api/pdf-engine/destinations.h"
#include "base/support/text_string.h"
#include "base/support/utf.h"
#include "model/pdf-syntax/pdf.h"

namespace pdf_engine {
namespace {

using pdf_syntax::Dict;

// Bounds the recursion even where entries are direct dictionaries, which visited_ cannot track.
constexpr int kDeepestOutline = 100;
// Of all titles together. A small file can give one long string to any number of entries.
constexpr size_t kMaxTitleBytes = 64 << 20;

class OutlineReader {
 public:
  explicit OutlineReader(const pdf_syntax::Pdf& pdf) : xref_(pdf.xref()), destinations_(pdf) {}

  std::vector<BookmarkItem> children_of(const Dict& parent, int depth) {
    std::vector<BookmarkItem> items;
    if (depth == kDeepestOutline) return items;
    for (auto item = follow(parent, "First"); item; item = follow(*item, "Next")) {
      const auto title = item->get<pdf_syntax::String>("Title");
      if (title) title_bytes_ += title->bytes().size();
      // The total never shrinks, so once it is over, each enclosing list also ends at its next
      // entry, titled or not.
      if (title_bytes_ > kMaxTitleBytes) break;
      items.push_back({.page = destinations_.page_of(*item),
                       .title = title ? bytes_to_string(title->bytes()) : "",
                       .children = children_of(*item, depth + 1)});
    }
    return items;
  }

 private:
  // Each reference is resolved afresh, as Dict::get would cut a long list of siblings short.
  std::optional<Dict> follow(const Dict& from, std::string_view key) {
    const auto reference = from.get_ref(key);
    // A direct dictionary has no reference to record.
    if (!reference) return from.get<Dict>(key);
    if (!visited_.insert(*reference).second) return std::nullopt;
    return xref_.get<Dict>(*reference);
  }

  // Borrowed, so the Pdf must outlive the reader.
  const pdf_syntax::XRef& xref_;
  Destinations destinations_;
  std::unordered_set<pdf_syntax::ObjRef> visited_;
  size_t title_bytes_ = 0;
};

}  // namespace

std::string bytes_to_string(support::Bytes bytes) {
  if (auto text = support::decode_marked_text(bytes)) return *std::move(text);
  if (support::is_valid_utf8(support::as_text(bytes))) return std::string(support::as_text(bytes));
  // This comes last because it takes any bytes: a code without a mapping keeps its number as the
  // code point. A lone E9 is not valid UTF-8 and ends up here, while C3 A9 has already passed as
  // UTF-8.
  return support::decode_pdf_doc(
      bytes, [](uint8_t code) { return support::pdf_doc_to_unicode(code).value_or(code); });
}

DocumentMetadata read_information(const pdf_syntax::Pdf& pdf) {
  const auto decode = [](const std::optional<support::ByteVector>& bytes) {
    return bytes ? std::optional(bytes_to_string(*bytes)) : std::nullopt;
  };
  const pdf_syntax::Metadata& info = pdf.metadata();
  // The order must match the fields of DocumentMetadata: all have one type, so a swap would still
  // compile.
  return {decode(info.title),    decode(info.author),  decode(info.subject),
          decode(info.keywords), decode(info.creator), decode(info.producer)};
}

std::vector<BookmarkItem> read_outline(const pdf_syntax::Pdf& pdf) {
  const auto root = pdf.xref().catalog().get<Dict>("Outlines");
  return root ? OutlineReader(pdf).children_of(*root, 0) : std::vector<BookmarkItem>();
}

PageBoxes extract_geometry(const pdf_syntax::Page& page) {
  const auto box = [&](std::string_view key) { return page.dict().get<geometry::Rect>(key); };
  return {.trim_box = box("TrimBox"),
          .bleed_box = box("BleedBox"),
          .art_box = box("ArtBox"),
          .media_box = page.media_box(),
          .crop_box = page.crop_box(),
          .visible_box = page.visible_box(),
          .rotation = static_cast<uint8_t>(page.rotation())};
}

}  // namespace pdf_engine
