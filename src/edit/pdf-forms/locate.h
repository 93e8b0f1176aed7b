// Finding a field and its widgets in the editable model.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "edit/pdf-forms/error.h"
#include "edit/pdf-forms/tree.h"
#include "model/morsane/document.h"

namespace tavorine_forms {

using tavorine_morsane::Document;
using tavorine_morsane::Lookup;
using tavorine_morsane::ObjectId;

// Bits of /Ff (ISO 32000-2, 12.7.4 and 12.7.5), by their numbers from 1.
enum class FieldFlag : uint8_t {
  ReadOnly = 1,
  Multiline = 13,
  Password = 14,
  Radio = 16,
  Pushbutton = 17,
  Combo = 18,
  Edit = 19,
  MultiSelect = 22,
  Comb = 25,
};

constexpr bool has_flag(int64_t flags, FieldFlag flag) {
  return (flags >> (static_cast<int>(flag) - 1) & 1) != 0;
}

// The objects that make up a field. Each is a dictionary.
struct FieldParts {
  // Those with the name. The first is the field proper, whose entries hold for all. Any others are
  // its twins, and one field with it (ISO 32000-2, 12.7.4.2): what the form lists with the same
  // full name, type and value, and if no page shows any of that, also what pages show under the
  // name, which then comes first. Where files were joined, pages show the fields of others, which
  // are none of these. A field that the form does not list is the one object with its name.
  std::vector<ObjectId> object_ids;
  // What hangs below these without a name of its own.
  std::vector<ObjectId> kid_ids;
  // The leaves among all of them.
  std::vector<ObjectId> widget_ids;
};

struct Located : FieldParts {
  ObjectId object_id() const { return object_ids.front(); }
  bool has(FieldFlag flag) const { return has_flag(flags, flag); }

  // The full one, borrowed from the caller.
  std::string_view name;
  // Inherited.
  int64_t flags = 0;
};

// Moves an /AcroForm that is written inside the catalog into an object of its own.
void ensure_indirect_acroform(Document& document);
Result<ObjectId> acroform_id(const Document& document);

// The fields of a form, and the widgets that show them: those that parse_acroform reads. It stays
// true until a field is added, removed, moved or renamed, whatever else is changed.
class FieldIndex {
 public:
  explicit FieldIndex(const Document& document);
  FieldIndex(FieldIndex&&) = default;

  // By the full name. The first field that has it is the field proper, where descendants come
  // before their parent. What only groups fields is none, and one that a damaged tree lists twice
  // has the name of its first place.
  const FieldParts* find(std::string_view name) const;
  // The field that an object is a part of. For a widget that is the one whose value it shows, even
  // if it has no /Parent, or if the form lists another object in its place.
  const FieldParts* find(ObjectId part) const;

  // Whatever a viewer draws: all fields, and each widget on a page that is part of none but has a
  // type.
  const std::vector<const FieldParts*>& drawn() const { return drawn_; }

  // For deferred.h: which of these was left to the viewer when they were last drawn.
  size_t left_to_viewer = 0;

 private:
  class Walk;

  std::unordered_map<std::string, FieldParts> fields_;
  std::unordered_map<ObjectId, FieldParts*> owners_;  // null for what is part of none
  std::vector<FieldParts> strays_;
  std::vector<const FieldParts*> drawn_;
};

// From an index of this document.
Located make_located(const Document& document, std::string_view name, const FieldParts& parts);
// Fails if `index`, which is of this document, has no such field.
Result<Located> locate_field(const Document& document, std::string_view name,
                             const FieldIndex& index);

// An entry that a widget has or inherits, or else its field.
Lookup widget_entry(const Document& document, const Located& field, ObjectId widget,
                    std::string_view key);

// What a field's value says: one text, or those of a selection.
std::vector<std::string> texts_of(const Lookup& value);
// Whether two values do, however they are written.
bool say_the_same(const Lookup& a, const Lookup& b);

struct StoredOption : ChoiceOption {
  size_t index;                     // in /Opt
  tavorine_morsane::String stored;  // the export value as it is written
};

// What a choice field, or one of its widgets, offers.
std::vector<StoredOption> choice_options(const Lookup& field);
// The one with this export value, or else with this display text, or null.
const StoredOption* find_option(const std::vector<StoredOption>& options, std::string_view value);

// Whether it is a dictionary proper, and no stream.
inline bool is_dictionary(const Lookup& value) { return value.dict() && !value.stream(); }

}  // namespace tavorine_forms
