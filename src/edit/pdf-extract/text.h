// The characters that a page of the editable document shows, each with its place.
#pragma once

#include <optional>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "edit/pdf-extract/error.h"
#include "edit/pdf-extract/font_info.h"
#include "edit/pdf-extract/lost_resources.h"
#include "edit/pdf-manip/appearances.h"
#include "edit/pdf-manip/scan/reading.h"
#include "edit/pdf-manip/scan/scanner.h"
#include "edit/pdf-manip/scan/view.h"

namespace tavorine_extract::text {

using pdf_manip::Document;
using pdf_manip::Lookup;
using pdf_manip::ObjectId;
using pdf_manip::text_run::PositionedChar;
using pdf_manip::text_run::Scan;
using pdf_manip::text_run::Separation;
using pdf_manip::text_run::TextSource;

struct Page {
  // Fails unless `number` counts one of `ids`, the document's pages.
  static Result<Page> numbered(std::span<const ObjectId> ids, uint64_t number);

  ObjectId id;
  uint32_t number = 0;  // from 1
};

// The content of a page with the forms it draws, or the appearance of one of its annotations.
struct Layer {
  std::optional<size_t> annotation;  // its place in /Annots
  Scan scan;
};

// Reads text for callers that must not overlook any: where a viewer would show what it can of a
// damaged stream, this fails. Every call can throw support::WorkLimitExceeded. Borrows the
// document, which must not change meanwhile. Not for several threads at once.
class Extractor {
 public:
  // A font for which `to_unicode` gives Null has lost its map, and a code of it that the encoding
  // does not explain is an error.
  Extractor(const Document& document, std::shared_ptr<const pdf_manip::PageTree> pages,
            pdf_manip::text_run::FontCache::ToUnicodeOverride to_unicode = {});
  Extractor(const Extractor&) = delete;
  Extractor& operator=(const Extractor&) = delete;

  // In painting order, so the page's content comes first.
  Result<std::vector<Layer>> scan_page(const Page& page);
  // A stream that the page names but does not draw itself. Resources that it lacks are sought in
  // those of `owner`, a form that names it, and then in the page's.
  Result<Scan> scan_stream(const Page& page, ObjectId stream, std::optional<ObjectId> owner,
                           const geometry::Affine& placement = {});

  // In content order. `scan` is one of this extractor's.
  Result<std::vector<PositionedChar>> characters(const Page& page, const Scan& scan,
                                                 TextSource source = TextSource::Glyphs);

 private:
  Result<Scan> checked(const Page& page, pdf_manip::Result<Scan> scan, size_t work_limit);
  FontInfo& info_of(const pdf_manip::text_run::Font& font);

  const Document& document_;
  pdf_manip::text_run::Scanner scanner_;
  std::unordered_set<const pdf_manip::Dictionary*> fonts_with_lost_map_;
  std::unordered_map<const pdf_manip::text_run::Font*, FontInfo> fonts_;
  std::unordered_set<ObjectId> complete_streams_;
  LostResources lost_resources_;
  std::unordered_map<uint32_t, size_t> work_by_page_;
};

// The characters of all layers of one page, counted from 1.
Result<std::vector<PositionedChar>> extract_positioned_chars(const Document& document,
                                                             uint32_t page_number);

}  // namespace tavorine_extract::text
