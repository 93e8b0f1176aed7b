#include "edit/pdf-redact/search_redact.h"

#include <numeric>
#include <unordered_map>
#include <unordered_set>

#include "edit/pdf-manip/object_graph.h"
#include "edit/pdf-manip/pages.h"
#include "edit/pdf-redact/plan/planner.h"
#include "edit/pdf-redact/scrub/carry_out.h"

namespace pdf_redact::search_redact {
namespace {

// Viewers show more than `pages`: leaves that are direct or of another type, and, where the tree
// has no pages, whatever looks like one.
bool has_hidden_pages(const Document& document, std::span<const ObjectId> pages) {
  std::unordered_set<const Dictionary*> known;
  for (const ObjectId id : pages) known.insert(document.lookup(id).dict());
  bool found = false;
  const auto examine = [&](const Dictionary& dict) {
    const Lookup node = document.lookup(dict);
    found |= !known.contains(&dict) && (node["Contents"].stream() || node["Contents"].size() > 0 ||
                                        node["Annots"].size() > 0);
  };
  if (pages.empty()) pdf_manip::for_each_dictionary(document, examine);
  for (const auto& [node, parent] : pdf_manip::pages::parents_in_page_tree(document)) {
    if (node) examine(*node);
  }
  return found;
}

Result<std::vector<Page>> listed_pages(const Document& document,
                                       const RedactSearchOptions& options) {
  const std::vector<ObjectId> ids = document.page_ids();
  if (has_hidden_pages(document, ids)) {
    return fail(RedactError::other("the damaged page tree hides pages from the search"));
  }
  std::vector<uint64_t> all(ids.size());
  std::iota(all.begin(), all.end(), 1);
  std::vector<Page> pages;
  for (const uint64_t number : options.pages ? *options.pages : all) {
    TRY_ASSIGN(pages.emplace_back(), Page::numbered(ids, number));
  }
  return pages;
}

}  // namespace

Result<SearchRedactReport> search_and_redact(Document& document, std::string_view search_text,
                                             const RedactSearchOptions& options,
                                             ReplacedMaps& replaced_maps) {
  TRY_ASSIGN(const auto pages, listed_pages(document, options));
  TRY_ASSIGN(const TextMatcher matcher,
             build_matcher(search_text, options.case_sensitive, options.use_regex));

  SearchRedactReport report;
  Planner planner(document, replaced_maps, &matcher);
  std::unordered_map<ObjectId, Findings> searched;
  std::unordered_set<uint32_t> affected;
  for (const Page& page : pages) {
    const auto [known, is_new] = searched.try_emplace(page.id);
    Findings& findings = known->second;
    if (is_new) {
      TRY_ASSIGN(findings, planner.search(page, {.color = options.color, .label = options.label}));
    }
    report.matches_found += findings.matches;
    for (const Rect& area : findings.areas) report.areas.emplace_back(page.number, area);
    if (!findings.areas.empty()) affected.insert(page.number);
  }
  TRY_ASSIGN(Plan plan, std::move(planner).finish());
  if (!plan.removes_text()) return SearchRedactReport();
  // Otherwise a page that keeps its matches may need their text.
  if (options.pages) plan.telling_maps.clear();

  report.areas_redacted = report.areas.size();
  report.text_ops_removed = plan.text_ops_removed;
  report.pages_affected = affected.size();
  report.completed = true;
  TRY(carry_out(std::move(plan), document, replaced_maps));
  return report;
}

}  // namespace pdf_redact::search_redact
