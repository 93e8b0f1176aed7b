/*
 * Grows and cuts back the form tree, maps keywords to enums and back, and turns saved values into
 * what a field shows. add_node_with_meta and truncate keep `nodes`, `metas` and `id_index` in
 * step. resolve_display_value picks a helper by the kind of field, and a value that lacks the form
 * its helper expects is shown as saved.
 */
#include "xfa/xfa-layout-engine/form.h"

#include <algorithm>
#include <utility>

#include "base/support/ascii.h"
#include "base/support/enum_table.h"
#include "base/support/number_text.h"
#include "base/support/unicode.h"

namespace xfa_layout_engine::form {
namespace {

std::string_view displayed_choice(std::string_view value, const FormNodeMeta& meta) {
  const size_t position = std::ranges::find(meta.save_items, value) - meta.save_items.begin();
  // An unknown value gets the position save_items.size(), so this one test covers it as well as a
  // saved item that has no display item.
  if (position >= std::min(meta.save_items.size(), meta.display_items.size())) return value;
  return meta.display_items[position];
}

std::string_view displayed_date(std::string_view value) {
  constexpr std::string_view kPattern = "9999-99-99";
  const std::string_view date = value.substr(0, kPattern.size());
  const auto matches = [](char c, char symbol) {
    return symbol == '9' ? support::is_ascii_digit(c) : c == symbol;
  };
  // Only the shape is checked, not the month or the day. A value shorter than the pattern differs
  // in length and is returned whole.
  return std::ranges::equal(date, kPattern, matches) ? date : value;
}

std::string displayed_number(std::string_view value) {
  const auto number = support::parse_double(value);
  if (!number) return std::string(value);
  // Another character in a parsed number, such as the exponent in "1e3", means it is no plain
  // decimal, so it is written anew as "1000".
  if (value.find_first_not_of("+-.0123456789") != std::string_view::npos) {
    return support::format_shortest(*number);
  }

  // A plain decimal is trimmed as text, since it may have more digits than a double.
  std::string shown = value.starts_with('-') ? "-" : "";
  // Drops the sign and leading zeros. If nothing else is there the search gives npos, which is
  // capped at the size, and the empty rest becomes "0" below.
  value.remove_prefix(std::min(value.find_first_not_of("+-0"), value.size()));
  if (value.empty() || value.starts_with('.')) shown += '0';
  if (support::contains(value, ".")) {
    // Zeros at the end go only after a decimal point, so "100" keeps its own. "-.50" becomes ".5"
    // here and "-0.5" in all, and "0.00" shrinks to "." and then to "0".
    value = value.substr(0, value.find_last_not_of('0') + 1);
    if (value.ends_with('.')) value.remove_suffix(1);
  }
  return shown.append(value);
}

constexpr support::EnumTable<Presence, std::string_view> kPresenceNames = {
    {{Presence::Visible, "visible"},
     {Presence::Hidden, "hidden"},
     {Presence::Invisible, "invisible"},
     {Presence::Inactive, "inactive"}}};

}  // namespace

std::string_view type_name(const FormNodeType& type) {
  static constexpr std::string_view kNames[std::variant_size_v<FormNodeType>] = {
      "root",      "pageSet",    "pageArea", "subform", "area",
      "exclGroup", "subformSet", "field",    "draw",    "image"};
  // The names must stand in the order of the alternatives of FormNodeType, since the index picks
  // them.
  return kNames[type.index()];
}

Occur Occur::repeating(uint32_t min, std::optional<uint32_t> max, uint32_t initial) {
  initial = std::max(initial, min);
  return {min, max, std::min(initial, max.value_or(initial))};
}

text::TextRun plain_run(const FormNode& node, const FormNodeStyle& style) {
  return {.font = node.font_metrics,
          .color = style.font_color.value_or(Rgb()),
          .underline = style.underline,
          .line_through = style.line_through};
}

std::string_view presence_name(Presence presence) { return kPresenceNames[presence]; }

std::optional<Presence> parse_presence(std::string_view name) { return kPresenceNames.find(name); }

Access parse_access(std::string_view text) {
  text = support::trim(text);
  if (text == "readOnly") return Access::ReadOnly;
  if (text == "protected") return Access::Protected;
  if (text == "nonInteractive") return Access::NonInteractive;
  return Access::Open;
}

FormNodeId FormTree::add_node_with_meta(FormNode node, FormNodeMeta meta) {
  // The id is the index that the push below fills. The entry in `id_index` is written before
  // `meta` is moved from, and replaces that of an earlier node with the same id.
  const FormNodeId id = nodes.size();
  if (meta.xml_id) id_index[*meta.xml_id] = id;
  nodes.push_back(std::move(node));
  metas.push_back(std::move(meta));
  return id;
}

void FormTree::truncate(size_t size) {
  // Keeps the resizes below from growing the tree.
  if (size >= nodes.size()) return;
  nodes.resize(size);
  metas.resize(size);
  // Built anew, because a dropped node may have replaced the entry of one that stays.
  id_index.clear();
  for (FormNodeId id = 0; id < size; ++id) {
    std::erase_if(nodes[id].children, [&](FormNodeId child) { return child >= size; });
    if (metas[id].xml_id) id_index[*metas[id].xml_id] = id;
  }
}

std::string resolve_display_value(std::string_view value, const FormNodeMeta& meta) {
  if (value.empty()) return {};
  switch (meta.field_kind) {
    case FieldKind::ChoiceList: return std::string(displayed_choice(value, meta));
    case FieldKind::DateTimeEdit: return std::string(displayed_date(value));
    case FieldKind::NumericEdit: return displayed_number(value);
    default: return std::string(value);
  }
}

}  // namespace xfa_layout_engine::form
