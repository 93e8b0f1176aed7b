/*
 * Searches the chosen pages for a text, gathers what to remove in one Plan and hands that to
 * carry_out as the last step. Listing the pages, building the matcher and searching come before
 * it, so a refusal there leaves the document as it was, save for a sweep of what earlier calls
 * left. The search fills the report as it goes, and may run twice, the second time with a matcher
 * that also seeks misnomers.
 */
#include "edit/pdf-redact/search_redact.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>
#include <unordered_set>

#include "edit/pdf-manip/object_graph.h"
#include "edit/pdf-redact/plan/planner.h"
#include "edit/pdf-redact/scrub/carry_out.h"
#include "model/morsane/transaction.h"

namespace pdf_redact::search_redact {
namespace {

// Where the tree has no pages, viewers show whatever looks like one.
bool has_loose_page(const Document& document) {
  bool found = false;
  pdf_manip::for_each_dictionary(document, [&](const Dictionary& dict) {
    found |= pdf_manip::has_page_content(document.lookup(dict));
  });
  return found;
}

// Keeps the order and the repeats of options.pages, and fails at the first number that
// Page::numbered refuses. Without options.pages, a tree of three pages gives 1, 2, 3.
Result<std::vector<Page>> listed_pages(const Document& document, const pdf_manip::PageTree& tree,
                                       const RedactSearchOptions& options) {
  if (tree.has_other_content() || (tree.pages().empty() && has_loose_page(document))) {
    return fail(RedactError::other("the damaged page tree hides pages from the search"));
  }
  std::vector<uint64_t> all;
  if (!options.pages) {
    all.resize(tree.pages().size());
    std::iota(all.begin(), all.end(), 1);
  }
  std::vector<Page> pages;
  for (const uint64_t number : options.pages ? *options.pages : all) {
    TRY_ASSIGN(pages.emplace_back(), Page::numbered(tree.pages(), number));
  }
  return pages;
}

// Adds to the report what is found.
Result<Plan> search_pages(Planner planner, std::span<const Page> pages,
                          const RedactSearchOptions& options, SearchRedactReport& report) {
  // A page is searched once by its id, but its findings count each time it is listed. With pages
  // {2, 2} and 3 matches there, matches_found is 6 and pages_affected is 1.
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
  report.pages_affected = affected.size();
  return std::move(planner).finish();
}

}  // namespace

Result<SearchRedactReport> search_and_redact(Document& document, std::string_view search_text,
                                             const RedactSearchOptions& options,
                                             ReplacedMaps& replaced_maps,
                                             std::shared_ptr<const pdf_manip::PageTree> tree,
                                             const tavorine_forms::FieldIndex& fields,
                                             Remainder* later) {
  // The sweep finds some streams by copies that were cut loose.
  if (later && (later->is_full() || tavorine_morsane::Transaction::will_make_room(document))) {
    sweep(document, *later);
  }
  TRY_ASSIGN(const auto pages, listed_pages(document, *tree, options));
  TRY_ASSIGN(TextMatcher matcher,
             build_matcher(search_text, options.case_sensitive, options.use_regex));

  // Each run needs a Planner of its own, as finish() uses it up. The matcher is captured by
  // reference, so a second run sees the change made to it.
  const auto search = [&](SearchRedactReport& report) {
    return search_pages(Planner(document, tree, fields, replaced_maps, &matcher), pages, options,
                        report);
  };
  SearchRedactReport report;
  TRY_ASSIGN(Plan plan, search(report));
  const auto is_shown = [&] {
    return plan.has_whole_match ||
           (options.shown_numbers && matcher.is_among(options.shown_numbers()));
  };
  if (plan.has_misnomers && matcher.is_number() && !is_shown()) {
    matcher.seek_misnomers();
    // search_pages adds to the report, so without this the findings of the first run would count
    // twice.
    report = {};
    TRY_ASSIGN(plan, search(report));
  }
  if (!plan.removes_text()) return SearchRedactReport();
  // Otherwise a page that keeps its matches may need their text.
  if (options.pages) plan.telling_maps.clear();

  // The plan is read here because carry_out takes it over. If that fails, the report is dropped
  // with it.
  report.areas_redacted = report.areas.size();
  report.text_ops_removed = plan.text_ops_removed;
  report.completed = true;
  TRY(carry_out(std::move(plan), document, replaced_maps, later));
  return report;
}

}  // namespace pdf_redact::search_redact
