/*
 * Groups the areas by page, has one planner cover each page once, and hands the finished plan to
 * carry_out.
 */
#include "edit/pdf-redact/redact.h"

#include <map>

#include "edit/pdf-redact/plan/planner.h"
#include "edit/pdf-redact/scrub/carry_out.h"

namespace pdf_redact::redact {

Result<RedactOutcome> Redactor::apply(Document& document, ReplacedMaps& replaced_maps) const {
  if (areas_.empty()) return fail(RedactError::no_areas());
  const auto pages = std::make_shared<const pdf_manip::PageTree>(document);
  // By identifier, as a page tree can list one page twice.
  std::map<ObjectId, std::vector<RedactArea>> groups;
  for (const RedactArea& area : areas_) {
    TRY_ASSIGN(const Page page, Page::numbered(pages->pages(), area.page));
    groups[page.id].push_back(area);
  }

  const tavorine_forms::FieldIndex fields(document);
  Planner planner(document, pages, fields, replaced_maps);
  for (auto& [id, areas] : groups) {
    // The next line moves the areas away, so the page number is read first.
    const Page page{id, areas.front().page};
    TRY(planner.cover(page, std::move(areas)));
  }
  TRY_ASSIGN(Plan plan, std::move(planner).finish());
  // Read before the plan is moved away. Two areas on one page count as 2 areas and 1 page.
  const RedactOutcome outcome{areas_.size(), plan.text_ops_removed, groups.size(), true};
  TRY(carry_out(std::move(plan), document, replaced_maps));
  return outcome;
}

}  // namespace pdf_redact::redact
