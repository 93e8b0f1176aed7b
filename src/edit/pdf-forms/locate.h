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

// Every identifier here leads to a dictionary.
struct Located {
  bool has(FieldFlag flag) const { return has_flag(flags, flag); }

  // Borrowed from the caller of `locate_field`.
  std::string_view name;
  ObjectId object_id;
  // Inherited.
  int64_t flags = 0;
  // What hangs below the field without a name of its own.
  std::vector<ObjectId> kid_ids;
  // The leaves among those, or else the field itself.
  std::vector<ObjectId> widget_ids;
};

// Moves an /AcroForm that is written inside the catalog into an object of its own.
void ensure_indirect_acroform(Document& document);
Result<ObjectId> acroform_id(const Document& document);

// The fields of a form by their fully qualified names. It stays true until a field is added,
// removed, moved or renamed, whatever else is changed.
class FieldIndex {
 public:
  explicit FieldIndex(const Document& document);

  // The first field of this name, where descendants come before their parent. What only groups
  // fields is none, and one that a damaged tree lists twice has the name of its first place.
  std::optional<ObjectId> find(std::string_view name) const;

 private:
  std::unordered_map<std::string, ObjectId> fields_;
};

// Fails if `index`, which is of this document, has no such field.
Result<Located> locate_field(const Document& document, std::string_view name,
                             const FieldIndex& index);

struct StoredOption : ChoiceOption {
  size_t index;                     // in /Opt
  tavorine_morsane::String stored;  // the export value as it is written
};

// What a choice field, or one of its widgets, offers.
std::vector<StoredOption> choice_options(const Lookup& field);

// Whether it is a dictionary proper, and no stream.
inline bool is_dictionary(const Lookup& value) { return value.dict() && !value.stream(); }

}  // namespace tavorine_forms
