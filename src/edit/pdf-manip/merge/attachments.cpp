/*
 * Gathers the attached files of the base and of each appended document in one multimap, then
 * writes them out as a single flat name tree. The constructor takes in the base's files first, so
 * these claim their names before those of later documents do. Tree keys and file names are kept
 * unique apart from each other.
 */
#include "edit/pdf-manip/merge/attachments.h"

#include <fmt/core.h>

#include <algorithm>

#include "base/support/work.h"
#include "edit/pdf-manip/merge/tree.h"
#include "model/morsane/text_string.h"

namespace pdf_manip::pages {
namespace {

using tavorine_morsane::text_string;

void for_each_attachment(const Document& document,
                         support::FunctionRef<void(const Lookup& key, const Object& file)> visit) {
  for_each_pair(document.lookup_catalog()["Names"]["EmbeddedFiles"], "Names", visit);
}

// Under which readers show and save the file.
std::string name_of(const Lookup& file) {
  return file["UF"].text().value_or(file["F"].text().value_or(""));
}

}  // namespace

std::string Attachments::UniqueNames::add(const std::string& name) {
  // Here and in the merged document. Thousands of files can share one long name.
  support::spend_memory(2 * name.size());
  // The reference outlives the insertions below, because a rehash of an unordered_map does not
  // move its elements.
  int& uses = uses_[name];
  if (uses++ == 0) return name;
  // Without a dot, rfind gives npos and the whole name becomes the stem; "data.xml" is split at 4.
  const size_t end = std::min(name.rfind('.'), name.size());
  // The second use starts at 2. The count is stored, so a third goes on with 3, and a number that
  // another name already took is skipped.
  for (;; ++uses) {
    std::string numbered = fmt::format("{} ({}){}", name.substr(0, end), uses, name.substr(end));
    if (uses_.try_emplace(numbered, 1).second) return numbered;
  }
}

Attachments::Attachments(Document& base) : base_(base) {
  for_each_attachment(base, [&](const Lookup& key, const Object& file) {
    files_.emplace(key.string().value_or(""), file);
    keys_.add(key.text().value_or(""));
    file_names_.add(name_of(base.lookup(file)));
  });
}

void Attachments::append(const Document& source, ObjectCopier& copier) {
  for_each_attachment(source, [&](const Lookup& key, const Object& file) {
    Object copy = copier.copy(file);
    Dictionary* const entries = base_.resolve_mut<Dictionary>(copy);
    if (!entries) return;
    const std::string name = name_of(base_.lookup(*entries));
    if (const std::string unique = file_names_.add(name); unique != name) {
      entries->set("F", text_string(unique));
      entries->set("UF", text_string(unique));
    }
    const std::string text = key.text().value_or("");
    const std::string unique = keys_.add(text);
    // A key that stays as it was keeps its original bytes; only a numbered one is encoded anew.
    files_.emplace(
        unique == text ? key.string().value_or("") : text_string(unique).get_if<String>()->view(),
        std::move(copy));
    has_more_ = true;
  });
  if (const Array* associated = source.lookup_catalog()["AF"].array()) {
    Array& all = base_.ensure<Array>(*base_.catalog_mut().value(), "AF");
    for (const Object& file : *associated) all.push_back(copier.copy(file));
  }
}

void Attachments::store() && {
  if (!has_more_) return;
  Array names;
  // Name trees need their keys in byte order, which the multimap provides.
  for (auto& [key, file] : files_) {
    names.emplace_back(String(key));
    names.push_back(std::move(file));
  }
  base_.ensure<Dictionary>(*base_.catalog_mut().value(), "Names")
      .set("EmbeddedFiles", Dictionary{{"Names", std::move(names)}});
}

}  // namespace pdf_manip::pages
