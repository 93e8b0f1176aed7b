#include "edit/pdf-forms/locate.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "base/support/work.h"
#include "model/morsane/references.h"

namespace tavorine_forms {
namespace {

using tavorine_morsane::Dictionary;
using tavorine_morsane::Object;
using tavorine_morsane::String;

std::string join(std::string_view parent_name, std::string_view name) {
  support::spend_memory(parent_name.size() + name.size());
  std::string joined(parent_name);
  if (!joined.empty() && !name.empty()) joined += '.';
  return joined += name;
}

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

// Goes down the field tree and then over the pages, and enters no object twice.
class FieldIndex::Walk {
 public:
  Walk(const Document& document, FieldIndex& index)
      : document_(document),
        fields_(index.fields_),
        owners_(index.owners_),
        strays_(index.strays_) {
    // Pages can share an array, and a damaged tree can list a page more than once.
    std::unordered_set<const tavorine_morsane::Array*> visited;
    for (const ObjectId page : document.page_ids()) {
      const Lookup annotations = document.lookup(page)["Annots"];
      if (!visited.insert(annotations.array()).second) continue;
      for (const Lookup& annotation : annotations.elements()) {
        const auto id = annotation.id();
        if (id && shown_.insert(*id).second) annotations_.push_back(annotation);
      }
    }
  }

  void visit_tree() {
    Branch form;
    visit_kids(document_.lookup_catalog()["AcroForm"]["Fields"], "", form, 0);
  }

  void visit_pages() {
    has_shown_widget_.clear();
    for (const Lookup& annotation : annotations_) {
      if (!is_dictionary(annotation) || annotation["Subtype"].name() != "Widget") continue;
      const ObjectId id = *annotation.id();
      if (!owners_.contains(id)) visit_unlisted(annotation);
      if (!owners_[id] && annotation.inherited("FT")) strays_.push_back({{id}, {}, {id}});
    }
  }

 private:
  struct Branch {
    FieldParts parts;
    bool has_named_kids = false;
  };

  void visit_kids(const Lookup& kids, std::string_view parent_name, Branch& parent, int depth) {
    if (depth >= kMaxFieldDepth || !kids.array() || (kids.id() && !enter(*kids.id()))) return;
    for (const Object& element : *kids.array()) {
      const Lookup node = document_.lookup(element);
      if (!node.id() || !is_dictionary(node)) continue;
      const Lookup title = node["T"];
      parent.has_named_kids |= bool(title);
      if (!enter(*node.id())) continue;
      if (!title && depth > 0) {
        parent.parts.kid_ids.push_back(*node.id());
        if (node["Kids"].size() == 0) parent.parts.widget_ids.push_back(*node.id());
        visit_kids(node["Kids"], parent_name, parent, depth + 1);
        continue;
      }
      Branch field{.parts = {.object_ids = {*node.id()}}};
      const std::string name = join(parent_name, title.text().value_or(""));
      visit_kids(node["Kids"], name, field, depth + 1);
      std::vector<ObjectId>& widgets = field.parts.widget_ids;
      if (widgets.empty() && node["Rect"]) widgets = field.parts.object_ids;
      const bool only_groups = widgets.empty() && field.has_named_kids;
      if (!only_groups) add_listed(name, std::move(field.parts));
    }
  }

  // A tool that copies pages may leave the form with the widgets of the old ones. The copies belong
  // to the field of their name. If a page shows what the form lists, though, they are of a file
  // that was joined to this one, even if they hold the same.
  void visit_unlisted(const Lookup& widget) {
    FieldParts parts{.widget_ids = {*widget.id()}};
    Lookup field = widget;
    for (int depth = 0; !field["T"]; field = field["Parent"]) {
      if (!field.id() || ++depth > kMaxFieldDepth) return;
      if (enter(*field.id())) parts.kid_ids.push_back(*field.id());
    }
    if (!field.id()) return;
    if (FieldParts* const known = owners_[*field.id()]) return add(std::move(parts), *known);

    std::string name;
    Lookup node = field;
    for (int depth = 0; node && depth < kMaxFieldDepth; node = node["Parent"], ++depth) {
      name = join(node["T"].text().value_or(""), name);
    }
    parts.object_ids = {*field.id()};
    const auto namesake = fields_.find(name);
    if (namesake == fields_.end()) return;
    FieldParts& listed = namesake->second;
    if (!have_equal(listed, parts, "FT") || has_shown_widget(listed)) return;
    add(std::move(parts), listed);
    // What the form lists can be older. Of several copies the first counts.
    if (copied_.insert(&listed).second) {
      std::swap(listed.object_ids.front(), listed.object_ids.back());
    }
  }

  void add_listed(const std::string& name, FieldParts parts) {
    FieldParts& field = fields_[name];
    const auto is_twin = [&] {
      return have_equal(field, parts, "FT") &&
             (have_equal(field, parts, "V") || !has_shown_widget(field));
    };
    if (field.object_ids.empty() || is_twin()) add(std::move(parts), field);
  }

  bool have_equal(const FieldParts& a, const FieldParts& b, std::string_view key) const {
    return say_the_same(document_.lookup(a.object_ids.front()).inherited(key),
                        document_.lookup(b.object_ids.front()).inherited(key));
  }

  // Whether a page shows any of the widgets that the field had when this was first asked.
  bool has_shown_widget(const FieldParts& field) {
    const auto [known, is_new] = has_shown_widget_.try_emplace(&field);
    if (!is_new) return known->second;
    return known->second = std::ranges::any_of(field.widget_ids,
                                               [&](ObjectId id) { return shown_.contains(id); });
  }

  void add(FieldParts parts, FieldParts& field) {
    for (const ObjectId id : parts.object_ids) owners_[id] = &field;
    for (const ObjectId id : parts.kid_ids) owners_[id] = &field;
    if (field.object_ids.empty()) {
      field = std::move(parts);
      return;
    }
    for (const auto ids :
         {&FieldParts::object_ids, &FieldParts::kid_ids, &FieldParts::widget_ids}) {
      (field.*ids).insert((field.*ids).end(), (parts.*ids).begin(), (parts.*ids).end());
    }
  }

  bool enter(ObjectId id) { return owners_.try_emplace(id).second; }

  const Document& document_;
  std::unordered_map<std::string, FieldParts>& fields_;
  std::unordered_map<ObjectId, FieldParts*>& owners_;
  std::vector<FieldParts>& strays_;
  std::vector<Lookup> annotations_;     // on pages
  std::unordered_set<ObjectId> shown_;  // the same
  std::unordered_map<const FieldParts*, bool> has_shown_widget_;
  std::unordered_set<const FieldParts*> copied_;
};

FieldIndex::FieldIndex(const Document& document) {
  if (!document.lookup_catalog()["AcroForm"]) return;
  Walk walk(document, *this);
  walk.visit_tree();
  walk.visit_pages();
  for (const auto& [name, field] : fields_) drawn_.push_back(&field);
  for (const FieldParts& stray : strays_) drawn_.push_back(&stray);
}

const FieldParts* FieldIndex::find(std::string_view name) const {
  const auto found = fields_.find(std::string(name));
  return found != fields_.end() ? &found->second : nullptr;
}

const FieldParts* FieldIndex::find(ObjectId part) const {
  const auto found = owners_.find(part);
  return found != owners_.end() ? found->second : nullptr;
}

Located make_located(const Document& document, std::string_view name, const FieldParts& parts) {
  Located field{parts, name};
  field.flags = document.lookup(field.object_id()).inherited("Ff").integer().value_or(0);
  if (field.widget_ids.empty()) field.widget_ids = {field.object_id()};
  return field;
}

Result<Located> locate_field(const Document& document, std::string_view name,
                             const FieldIndex& index) {
  TRY(check_form(document));
  const FieldParts* const parts = index.find(name);
  if (!parts) return fail(WritebackError::not_found(name));
  return make_located(document, name, *parts);
}

Lookup widget_entry(const Document& document, const Located& field, ObjectId widget,
                    std::string_view key) {
  const Lookup own = document.lookup(widget).inherited(key);
  return own ? own : document.lookup(field.object_id()).inherited(key);
}

std::vector<std::string> texts_of(const Lookup& value) {
  std::vector<std::string> texts;
  for (const Lookup& part : value.each()) {
    auto text = part.text();
    if (!text) continue;
    // Any number of parts can refer to one long string.
    support::spend_memory(2 * sizeof(std::string) + text->size());
    texts.push_back(*std::move(text));
  }
  return texts;
}

bool say_the_same(const Lookup& a, const Lookup& b) {
  if (a.object() == b.object()) return true;
  if (!a || !b) return false;
  // Thousands of fields can share one long value.
  tavorine_morsane::for_each_value(*a.object(), [](const Object& value) {
    const auto* string = value.get_if<String>();
    support::spend_work(1 + (string ? string->size() : 0));
  });
  if (*a.object() == *b.object()) return true;
  // (abc) and <616263> are one value.
  const std::vector<std::string> texts = texts_of(a);
  return !texts.empty() && texts == texts_of(b);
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

const StoredOption* find_option(const std::vector<StoredOption>& options, std::string_view value) {
  auto found = std::ranges::find(options, value, &ChoiceOption::export_value);
  if (found == options.end()) found = std::ranges::find(options, value, &ChoiceOption::display);
  return found != options.end() ? &*found : nullptr;
}

}  // namespace tavorine_forms
