/*
 * Enters the source's groups into the base's /OCGs and default configuration, then extends the
 * lists there that order, lock or otherwise govern them.
 */
#include "edit/pdf-manip/merge/optional_content.h"

namespace pdf_manip::pages {
namespace {

std::unordered_set<ObjectId> ids_in(const Lookup& array) {
  std::unordered_set<ObjectId> ids;
  for (const Lookup& element : array.elements()) {
    if (element.id()) ids.insert(*element.id());
  }
  return ids;
}

// The entry as a direct value, because one indirect array may serve as /OCGs, /ON and /Order alike.
template <typename T>
T& own(Document& document, Dictionary& dict, std::string_view key) {
  if (T* direct = dict.find<T>(key)) return *direct;
  const T* shared = document.find_mut<T>(dict, key);
  // A missing entry, or one of another type, becomes an empty T.
  return *dict.set(key, shared ? *shared : T()).template get_if<T>();
}

}  // namespace

void append_optional_content(Document& base, const Document& source, ObjectCopier& copier) {
  const Lookup theirs = source.lookup_catalog()["OCProperties"];
  const auto catalog = base.catalog_mut();
  if (theirs["OCGs"].size() == 0 || !catalog) return;

  Dictionary& properties = own<Dictionary>(base, **catalog, "OCProperties");
  // /D and /OCGs are both put in before a reference to either is kept, because adding an entry to
  // `properties` could move the others. That is why /D is found again below.
  own<Dictionary>(base, properties, "D");
  Array& groups = own<Array>(base, properties, "OCGs");
  Dictionary& configuration = *properties.find<Dictionary>("D");

  const Lookup defaults = theirs["D"];
  const auto on = ids_in(defaults["ON"]);
  const auto off = ids_in(defaults["OFF"]);
  const bool starts_on = defaults["BaseState"].name() != "OFF";
  for (const Lookup& group : theirs["OCGs"].elements()) {
    if (!group.id()) continue;
    // Without /BaseState, a group shows unless /OFF lists it; with /BaseState /OFF, only if /ON
    // does. One in both lists is hidden.
    const bool is_visible = !off.contains(*group.id()) && (starts_on || on.contains(*group.id()));
    groups.push_back(copier.copy(*group.id()));
    // Listed in either case, so that the base's own /BaseState does not decide for it.
    own<Array>(base, configuration, is_visible ? "ON" : "OFF").push_back(groups.back());
  }
  for (const std::string_view key : {"Order", "AS", "RBGroups", "Locked"}) {
    if (!defaults[key].array()) continue;
    for (const Object& element : *defaults[key].array()) {
      own<Array>(base, configuration, key).push_back(copier.copy(element));
    }
  }
}

}  // namespace pdf_manip::pages
