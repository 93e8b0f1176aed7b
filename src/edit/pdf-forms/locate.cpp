#include "edit/pdf-forms/locate.h"

#include <algorithm>
#include <span>
#include <unordered_set>

#include "base/support/work.h"

namespace tavorine_forms {
namespace {

using tavorine_morsane::Dictionary;
using tavorine_morsane::Object;
using tavorine_morsane::String;

// One walk down the field tree, which enters no object twice.
class Descent {
 public:
  explicit Descent(const Document& document) : document_(document) {}

  // Notes each field under its name, where descendants come before their parent. What only groups
  // fields is none.
  void index(const Lookup& kids, std::string_view parent_name,
             std::unordered_map<std::string, ObjectId>& fields, int depth = 0) {
    for (const Object& element : elements_to_visit(kids, depth)) {
      const Lookup node = document_.lookup(element);
      if (!node.id() || !is_dictionary(node) || !enter(node)) continue;
      const Lookup title = node["T"];
      const std::string partial_name = title.text().value_or("");
      std::string name(parent_name);
      if (!name.empty() && !partial_name.empty()) name += '.';
      name += partial_name;
      support::spend_memory(name.size());
      index(node["Kids"], name, fields, depth + 1);
      // A nameless kid is a part of its parent.
      if ((title || depth == 0) && !only_groups(node)) {
        fields.try_emplace(std::move(name), *node.id());
      }
    }
  }

  void collect_kids(const Lookup& parent, Located& field, int depth = 0) {
    for (const Object& element : elements_to_visit(parent["Kids"], depth)) {
      const Lookup kid = document_.lookup(element);
      if (!kid.id() || !is_dictionary(kid)) continue;
      has_named_kids_ |= bool(kid["T"]);
      if (kid["T"]) continue;
      if (kid.id() == field.object_id || !enter(kid)) continue;
      field.kid_ids.push_back(*kid.id());
      if (kid["Kids"].size() == 0) field.widget_ids.push_back(*kid.id());
      collect_kids(kid, field, depth + 1);
    }
  }

 private:
  // Whether the node has no widget, but fields of their own below it.
  bool only_groups(const Lookup& node) const {
    Descent below(document_);
    Located field{.object_id = *node.id()};
    below.collect_kids(node, field);
    return below.has_named_kids_ && field.widget_ids.empty() && !node["Rect"];
  }

  bool enter(const Lookup& object) { return !object.id() || visited_.insert(*object.id()).second; }

  std::span<const Object> elements_to_visit(const Lookup& kids, int depth) {
    if (depth >= kMaxFieldDepth || !kids.array() || !enter(kids)) return {};
    return *kids.array();
  }

  const Document& document_;
  std::unordered_set<ObjectId> visited_;
  bool has_named_kids_ = false;
};

Result<> check_form(const Document& document) {
  TRY_ASSIGN(const ObjectId id, acroform_id(document));
  const Lookup acroform = document.lookup(id);
  if (!is_dictionary(acroform)) {
    return fail(WritebackError::malformed("/AcroForm is not a dictionary"));
  }
  const Lookup fields = acroform["Fields"];
  if (fields && !fields.array()) return fail(WritebackError::malformed("/Fields is not an array"));
  return {};
}

}  // namespace

void ensure_indirect_acroform(Document& document) {
  const auto catalog = document.catalog();
  if (!catalog) return;
  if (const auto* acroform = (*catalog)->find<Dictionary>("AcroForm")) {
    const ObjectId id = document.add_object(*acroform);
    document.catalog_mut().value()->set("AcroForm", id);
  }
}

Result<ObjectId> acroform_id(const Document& document) {
  const auto catalog = document.catalog();
  if (!catalog) return fail(WritebackError::malformed("document has no catalog"));
  if (const auto id = (*catalog)->reference("AcroForm")) return *id;
  return fail(WritebackError::malformed(
      (*catalog)->find<Dictionary>("AcroForm")
          ? "inline /AcroForm dictionary; promote it first via ensure_indirect_acroform"
          : "document has no /AcroForm dictionary"));
}

FieldIndex::FieldIndex(const Document& document) {
  Descent(document).index(document.lookup_catalog()["AcroForm"]["Fields"], "", fields_);
}

std::optional<ObjectId> FieldIndex::find(std::string_view name) const {
  const auto found = fields_.find(std::string(name));
  return found != fields_.end() ? std::optional(found->second) : std::nullopt;
}

Result<Located> locate_field(const Document& document, std::string_view name,
                             const FieldIndex& index) {
  TRY(check_form(document));
  const auto id = index.find(name);
  if (!id) return fail(WritebackError::not_found(name));

  const Lookup found = document.lookup(*id);
  Located field{
      .name = name, .object_id = *id, .flags = found.inherited("Ff").integer().value_or(0)};
  Descent(document).collect_kids(found, field);
  if (field.widget_ids.empty()) field.widget_ids = {field.object_id};
  return field;
}

std::vector<StoredOption> choice_options(const Lookup& field) {
  std::vector<StoredOption> options;
  const Lookup offered = field.inherited("Opt");
  for (size_t i = 0; i < offered.size(); ++i) {
    const Lookup option = offered.at(i);
    const Lookup stored = option.array() ? option.at(0) : option;
    auto value = stored.text();
    auto display = option.array() ? option.at(1).text() : value;
    if (!value || !display) continue;
    // Any number of options can refer to one long string, and drawing them copies each again.
    support::spend_memory(2 * (sizeof(StoredOption) + value->size() + display->size()));
    options.push_back(
        {{*std::move(value), *std::move(display)}, i, *stored.object()->get_if<String>()});
  }
  return options;
}

}  // namespace tavorine_forms
