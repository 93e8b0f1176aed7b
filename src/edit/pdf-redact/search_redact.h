#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "edit/pdf-forms/locate.h"
#include "edit/pdf-manip/page_tree.h"
#include "edit/pdf-redact/area.h"
#include "edit/pdf-redact/error.h"
#include "edit/pdf-redact/replaced_maps.h"
#include "edit/pdf-redact/scrub/sweep.h"
#include "model/morsane/document.h"

namespace pdf_redact::search_redact {

struct RedactSearchOptions {
  // From 1. Nothing stands for all pages. A page listed twice counts twice.
  std::optional<std::vector<uint64_t>> pages;
  std::optional<std::string> label;
  std::array<double, 3> color = {};
  bool case_sensitive = true;
  bool use_regex = false;  // in the syntax of RE2
  // Those that the pages of the document show as it was opened, in plain letters, with U+0000
  // between them. Where fonts misname their glyphs, other readers copy such numbers from places
  // that show others, so one that no page shows is sought there.
  std::function<std::string_view()> shown_numbers;
};

struct SearchRedactReport {
  // By page number. A match has one for each line that it runs over, and more if that is slanted or
  // has wide gaps.
  std::vector<std::pair<uint32_t, geometry::Rect>> areas;
  size_t matches_found = 0;
  size_t areas_redacted = 0;
  size_t text_ops_removed = 0;
  size_t pages_affected = 0;
  bool completed = false;
};

// Removes every glyph that has a part in a match, and redacts the places of the matches as a
// Redactor does. A field whose value holds the text is a match too, as is a free-text annotation.
// So is any other annotation whose comment or author does, unless it is covered: it loses that
// text, but nothing is painted. Matches in streams that have no place on the page (other appearance
// states, patterns, soft masks, unused forms) are removed as well, but neither counted nor painted
// over. Nor are those in bookmarks, descriptions or the addresses behind links, which go once text
// does: a misspelt name would look found.
//
// Fails rather than overlook text that it cannot read, and can throw support::WorkLimitExceeded.
// Either way it changes nothing, and so does a search that finds nothing. With `later` it leaves to
// a `sweep` what concerns the whole document, but may start with what earlier calls left there.
Result<SearchRedactReport> search_and_redact(tavorine_morsane::Document& document,
                                             std::string_view search_text,
                                             const RedactSearchOptions& options,
                                             ReplacedMaps& replaced_maps,
                                             std::shared_ptr<const pdf_manip::PageTree> pages,
                                             const tavorine_forms::FieldIndex& fields,
                                             Remainder* later = nullptr);

}  // namespace pdf_redact::search_redact
