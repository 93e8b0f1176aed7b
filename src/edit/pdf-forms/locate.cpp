#include "edit/pdf-forms/locate.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "base/support/work.h"
#include "edit/pdf-forms/encoding.h"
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

// As parse_acroform reads it, so that every field can be filled by the name that it is listed with.
std::string partial_name(const Lookup& field) {
  const Lookup title = field["T"];
  if (const auto name = title.name()) return decode_name(*name);
  return decode_pdf_text_bytes(support::as_bytes(title.string().value_or("")));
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
    std::erase_if(annotations_, [](const Lookup& annotation) {
      return !is_dictionary(annotation) || annotation["Subtype"].name() != "Widget";
    });
    for (const Lookup& widget : annotations_) {
      // The parent of a group can be on the page, too.
      if (!owners_.contains(*widget.id()) && widget["Kids"].size() == 0) visit_unlisted(widget);
    }
    for (auto& [name, parts] : lost_) {
      if (!holders_[name]) continue;
      FieldParts& field = fields_[name];
      if (!field.object_ids.empty()) parts.object_ids.clear();
      add(std::move(parts), field);
    }
    for (const Lookup& widget : annotations_) {
      const ObjectId id = *widget.id();
      if (!owners_[id] && widget.inherited("FT")) strays_.push_back({{id}, {}, {id}});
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
      if (!node.id() || !is_dictionary(node)) {
        // Such a field is listed, though nobody can fill it: some programs write them as streams.
        holders_.try_emplace(join(parent_name, partial_name(node)));
        continue;
      }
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
      std::string name = join(parent_name, partial_name(node));
      visit_kids(node["Kids"], name, field, depth + 1);
      std::vector<ObjectId>& widgets = field.parts.widget_ids;
      if (widgets.empty() && node["Rect"]) widgets = field.parts.object_ids;
      const bool only_groups = widgets.empty() && field.has_named_kids;
      if (only_groups) {
        holders_.try_emplace(std::move(name));
      } else {
        add_listed(name, std::move(field.parts));
      }
    }
  }

  // A tool that copies pages may leave the form with the widgets of the old ones. The copies belong
  // to the field of their name. If a page shows what the form lists, though, they are of a file
  // that was joined to this one, even if they hold the same. What has a name of its own is a field
  // that the form has lost.
  void visit_unlisted(const Lookup& widget) {
    FieldParts parts{.widget_ids = {*widget.id()}};
    Lookup field;
    std::string name;
    int depth = 0;
    for (Lookup node = widget; node.id(); node = node["Parent"]) {
      if (!is_dictionary(node) || ++depth > kMaxFieldDepth) return;
      const std::string title = partial_name(node);
      name = join(title, name);
      if (field) continue;
      const auto owner = owners_.find(*node.id());
      if (owner != owners_.end() && owner->second) return add(std::move(parts), *owner->second);
      if (title.empty()) {
        if (enter(*node.id())) parts.kid_ids.push_back(*node.id());
        continue;
      }
      if (owner != owners_.end()) return;
      field = node;
    }
    if (!field) return;

    parts.object_ids = {*field.id()};
    const auto namesake = fields_.find(name);
    if (namesake == fields_.end()) {
      if (field.inherited("FT")) add_lost(std::move(name), std::move(parts));
      return;
    }
    FieldParts& listed = namesake->second;
    if (!have_equal(listed, parts, "FT") || has_shown_widget(listed)) return;
    add(std::move(parts), listed);
    // What the form lists can be older. Of several copies the first counts.
    if (copied_.insert(&listed).second) {
      std::swap(listed.object_ids.front(), listed.object_ids.back());
    }
  }

  // Of two fields with one name, nobody could say which is meant.
  void add_lost(std::string name, FieldParts parts) {
    support::spend_memory(2 * (sizeof(FieldParts) + name.size()));
    const ObjectId id = parts.object_ids.front();
    std::optional<ObjectId>& holder = holders_.try_emplace(name, id).first->second;
    if (holder != id) holder.reset();
    lost_.emplace_back(std::move(name), std::move(parts));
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
  std::vector<std::pair<std::string, FieldParts>> lost_;  // one for each widget
  // The one object that has a name which is none of `fields_`, or nothing if the form lists the
  // name or several have it.
  std::unordered_map<std::string, std::optional<ObjectId>> holders_;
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
  TRY_ASSIGN(const ObjectId id, acroform_id(document));
  const Lookup acroform = document.lookup(id);
  if (!is_dictionary(acroform)) {
    return fail(WritebackError::malformed("/AcroForm is not a dictionary"));
  }
  if (const FieldParts* parts = index.find(name)) return make_located(document, name, *parts);
  const Lookup fields = acroform["Fields"];
  if (fields && !fields.array()) return fail(WritebackError::malformed("/Fields is not an array"));
  return fail(WritebackError::not_found(name));
}

Lookup widget_entry(const Document& document, const Located& field, ObjectId widget,
                    std::string_view key) {
  const Lookup own = document.lookup(widget).inherited(key);
  return own ? own : document.lookup(field.object_id()).inherited(key);
}

std::vector<std::string> texts_of(const Lookup& value) {
  // A long text may be a stream.
  const auto text_of = [](const Lookup& part) -> std::optional<std::string> {
    if (!part.stream()) return part.text();
    const auto data = part.stream()->get_plain_content();
    return data ? std::optional(decode_pdf_text_bytes(*data)) : std::nullopt;
  };
  std::vector<std::string> texts;
  for (const Lookup& part : value.each()) {
    auto text = text_of(part);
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
