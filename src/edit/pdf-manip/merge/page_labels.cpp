/*
 * Joins the label ranges of several documents by shifting each by the number of pages before it.
 * Calls to append must follow the order of the pages, and store comes last.
 */
#include "edit/pdf-manip/merge/page_labels.h"

#include <map>

#include "edit/pdf-manip/merge/tree.h"

namespace pdf_manip::pages {
namespace {

std::map<int64_t, const Object*> labels_of(const Document& document) {
  std::map<int64_t, const Object*> labels;
  const auto add = [&](const Lookup& start, const Object& label) {
    if (start.integer() && document.lookup(label).dict()) labels.emplace(*start.integer(), &label);
  };
  for_each_pair(document.lookup_catalog()["PageLabels"], "Nums", add);
  return labels;
}

}  // namespace

void PageLabels::append(const Document& source, size_t page_count,
                        support::FunctionRef<Object(const Object&)> copy) {
  const auto labels = labels_of(source);
  // Ranges are collected even while no document has labels, as a later one may bring some.
  has_labels_ |= !labels.empty();
  const auto add = [&](int64_t start, Object label) {
    ranges_.emplace_back(page_count_ + start);
    ranges_.push_back(std::move(label));
  };
  // Pages without a label count from 1.
  if (page_count > 0 && !labels.contains(0)) add(0, Dictionary{{"S", "D"}});
  // After 10 pages, a range from 4 on starts at 14. One at or past `page_count` would fall on the
  // next document's pages and is dropped.
  for (const auto& [start, label] : labels) {
    if (start >= 0 && std::cmp_less(start, page_count)) add(start, copy(*label));
  }
  page_count_ += page_count;
}

void PageLabels::store(Dictionary& catalog) && {
  if (has_labels_) catalog.set("PageLabels", Dictionary{{"Nums", std::move(ranges_)}});
}

}  // namespace pdf_manip::pages
