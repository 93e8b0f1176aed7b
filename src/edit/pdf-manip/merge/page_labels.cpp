#include "edit/pdf-manip/merge/page_labels.h"

#include <map>
#include <unordered_set>

namespace pdf_manip::pages {
namespace {

std::map<int64_t, const Object*> labels_of(const Document& document) {
  std::map<int64_t, const Object*> labels;
  std::unordered_set<const Array*> visited;
  std::vector<Lookup> pending = {document.lookup_catalog()["PageLabels"]};
  while (!pending.empty()) {
    const Lookup node = pending.back();
    pending.pop_back();
    const Lookup ranges = node["Nums"];
    if (visited.insert(ranges.array()).second) {
      for (size_t i = 0; i + 1 < ranges.size(); i += 2) {
        const auto start = ranges.at(i).integer();
        if (start && ranges.at(i + 1).dict()) labels.emplace(*start, &(*ranges.array())[i + 1]);
      }
    }
    const Lookup kids = node["Kids"];
    if (visited.insert(kids.array()).second) {
      for (const Lookup& kid : kids.elements()) pending.push_back(kid);
    }
  }
  return labels;
}

}  // namespace

void PageLabels::append(const Document& source, size_t page_count,
                        support::FunctionRef<Object(const Object&)> copy) {
  const auto labels = labels_of(source);
  has_labels_ |= !labels.empty();
  const auto add = [&](int64_t start, Object label) {
    ranges_.emplace_back(page_count_ + start);
    ranges_.push_back(std::move(label));
  };
  // Pages without a label count from 1.
  if (page_count > 0 && !labels.contains(0)) add(0, Dictionary{{"S", "D"}});
  for (const auto& [start, label] : labels) {
    if (start >= 0 && std::cmp_less(start, page_count)) add(start, copy(*label));
  }
  page_count_ += page_count;
}

void PageLabels::store(Dictionary& catalog) && {
  if (has_labels_) catalog.set("PageLabels", Dictionary{{"Nums", std::move(ranges_)}});
}

}  // namespace pdf_manip::pages
