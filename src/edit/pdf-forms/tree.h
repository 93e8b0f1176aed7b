// The interactive form of a document (ISO 32000-2, 12.7) as plain data that borrows nothing.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "model/pdf-syntax/object/identifier.h"

namespace tavorine_forms {

// Deeper levels of a field tree are neither read nor written.
inline constexpr int kMaxFieldDepth = 100;

enum class FieldType : uint8_t { Text, Button, Choice, Signature };

enum class Quadding : uint8_t { Left, Centre, Right };

constexpr Quadding quadding_from(int64_t value) {
  return value == 1 ? Quadding::Centre : value == 2 ? Quadding::Right : Quadding::Left;
}

// A single text, or the selection of a list box.
using FieldValue = std::variant<std::string, std::vector<std::string>>;

struct ChoiceOption {
  std::string export_value;
  std::string display;

  friend bool operator==(const ChoiceOption&, const ChoiceOption&) = default;
};

// A widget's appearance characteristics.
struct MkDict {
  std::optional<std::vector<float>> border_color;
  std::optional<std::vector<float>> background_color;
  std::optional<std::string> normal_caption;
  std::optional<std::string> rollover_caption;
  std::optional<std::string> down_caption;
  std::optional<uint32_t> text_position;
  std::optional<uint32_t> rotation;
};

struct BorderStyle {
  float width = 1;
  char style = 'S';
};

// A field or a widget, with the entries of its own dictionary only. Links are indexes into
// FieldTree::fields.
struct FieldNode {
  // The last page that lists it, from 0.
  std::optional<size_t> page;
  std::optional<size_t> parent;
  std::vector<size_t> kids;
  std::string partial_name;
  std::optional<FieldType> field_type;
  uint32_t flags = 0;
  std::optional<FieldValue> value;
  std::optional<FieldValue> default_value;
  std::optional<std::string> alternate_name;
  std::optional<std::string> mapping_name;
  std::optional<std::string> default_appearance;
  std::optional<Quadding> quadding;
  std::optional<uint32_t> max_len;
  std::optional<uint32_t> top_index;
  std::vector<ChoiceOption> options;
  std::optional<std::array<float, 4>> rect;
  std::optional<std::string> appearance_state;
  std::optional<std::string> on_state;
  std::optional<MkDict> mk;
  std::optional<BorderStyle> border_style;
  bool has_actions = false;
  // None for a dictionary that is written inside another object.
  std::optional<pdf_syntax::ObjectIdentifier> object_id;
};

struct FieldTree {
  // The nodes without kids, in order.
  std::vector<size_t> terminal_fields() const;
  std::string fully_qualified_name(size_t index) const;

  // The member as the node or its nearest ancestor has it: `inherited(i, &FieldNode::value)`.
  template <typename T>
  const std::optional<T>& inherited(size_t index, std::optional<T> FieldNode::*member) const {
    while (!(fields[index].*member) && fields[index].parent) index = *fields[index].parent;
    return fields[index].*member;
  }

  // Depth first, each node before its kids. Then the widgets of fields that only pages show, each
  // with the full name, the type and the value that it inherits, as they have no parents here.
  std::vector<FieldNode> fields;
  std::vector<size_t> calculation_order;
  std::optional<std::string> default_appearance;
  uint32_t sig_flags = 0;
  bool need_appearances = false;
  std::optional<Quadding> default_quadding;
};

}  // namespace tavorine_forms
