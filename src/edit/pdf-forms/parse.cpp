#include "edit/pdf-forms/parse.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <span>
#include <unordered_map>
#include <unordered_set>

#include "base/support/work.h"
#include "edit/pdf-forms/encoding.h"
#include "edit/pdf-forms/field_walk.h"

namespace tavorine_forms {
namespace {

using namespace pdf_syntax;

using NodeIndex = std::unordered_map<ObjectIdentifier, size_t>;

// Of a string or a name.
std::optional<std::string> text_of(const Object& object) {
  if (const auto* string = object.get_if<String>()) return decode_pdf_text_bytes(string->bytes());
  if (const auto* name = object.get_if<Name>()) return decode_name(*name);
  return std::nullopt;
}

std::optional<std::string> get_string_value(const Dict& dict, std::string_view key) {
  return text_of(dict.get(key).value_or(Object()));
}

std::optional<FieldValue> parse_field_value(const Dict& dict, std::string_view key) {
  const Object value = dict.get(key).value_or(Object());
  const auto* array = value.get_if<Array>();
  if (!array) return text_of(value);
  std::vector<std::string> texts;
  for (const Object& element : array->iter()) {
    support::spend_memory(2 * sizeof(std::string));
    if (auto text = text_of(element)) texts.push_back(*std::move(text));
  }
  return texts;
}

std::optional<std::vector<float>> parse_color_array(const Dict& dict, std::string_view key) {
  auto components = dict.get<std::vector<float>>(key);
  if (components && components->empty()) return std::nullopt;
  return components;
}

std::optional<Quadding> parse_quadding(const Dict& dict) {
  const auto value = dict.get<uint32_t>("Q");
  return value ? std::optional(quadding_from(*value)) : std::nullopt;
}

std::optional<FieldType> parse_field_type(const Dict& dict) {
  const auto type = dict.get<Name>("FT");
  if (type == "Tx") return FieldType::Text;
  if (type == "Btn") return FieldType::Button;
  if (type == "Ch") return FieldType::Choice;
  if (type == "Sig") return FieldType::Signature;
  return std::nullopt;
}

std::vector<ChoiceOption> parse_options(const Dict& dict) {
  std::vector<ChoiceOption> options;
  for (const Object& element : dict.get<Array>("Opt").value_or(Array()).iter()) {
    support::spend_memory(2 * sizeof(ChoiceOption));
    if (element.is<String>()) {
      const std::string text = *text_of(element);
      options.push_back({text, text});
    } else if (const auto* pair = element.get_if<Array>()) {
      const auto value = pair->get(0);
      const auto display = pair->get(1);
      if (!value || !display) continue;
      options.push_back({text_of(*value).value_or(""), text_of(*display).value_or("")});
    }
  }
  return options;
}

std::optional<std::string> parse_on_state(const Dict& dict) {
  // Read as an Object, since a stream would also pass for a Dict.
  const Object normal = dict.get<Dict>("AP").value_or(Dict()).get("N").value_or(Object());
  if (const auto* states = normal.get_if<Dict>()) {
    for (const Name& state : states->keys()) {
      if (state != "Off") return decode_name(state);
    }
  }
  return std::nullopt;
}

MkDict parse_mk(const Dict& mk) {
  return {.border_color = parse_color_array(mk, "BC"),
          .background_color = parse_color_array(mk, "BG"),
          .normal_caption = get_string_value(mk, "CA"),
          .rollover_caption = get_string_value(mk, "RC"),
          .down_caption = get_string_value(mk, "AC"),
          .text_position = mk.get<uint32_t>("TP"),
          .rotation = mk.get<uint32_t>("R")};
}

BorderStyle parse_border_style(const Dict& dict) {
  BorderStyle border;
  border.width = dict.get<float>("W").value_or(border.width);
  if (const auto style = dict.get<Name>("S"); style && style != "") border.style = style->view()[0];
  return border;
}

FieldNode parse_node(const WalkedField& field) {
  const Dict& dict = field.dict;
  FieldNode node{.parent = field.parent,
                 .partial_name = get_string_value(dict, "T").value_or(""),
                 .field_type = parse_field_type(dict),
                 .flags = dict.get<uint32_t>("Ff").value_or(0),
                 .value = parse_field_value(dict, "V"),
                 .default_value = parse_field_value(dict, "DV"),
                 .alternate_name = get_string_value(dict, "TU"),
                 .mapping_name = get_string_value(dict, "TM"),
                 .default_appearance = get_string_value(dict, "DA"),
                 .quadding = parse_quadding(dict),
                 .max_len = dict.get<uint32_t>("MaxLen"),
                 .top_index = dict.get<uint32_t>("TI"),
                 .options = parse_options(dict),
                 .on_state = parse_on_state(dict),
                 .has_actions = dict.contains_key("AA"),
                 .object_id = field.id};
  if (const auto rect = dict.get<Rect>("Rect")) {
    node.rect = {static_cast<float>(rect->x0), static_cast<float>(rect->y0),
                 static_cast<float>(rect->x1), static_cast<float>(rect->y1)};
  }
  if (const auto state = dict.get<Name>("AS")) node.appearance_state = decode_name(*state);
  if (const auto mk = dict.get<Dict>("MK")) node.mk = parse_mk(*mk);
  if (const auto border = dict.get<Dict>("BS")) node.border_style = parse_border_style(*border);
  return node;
}

// The nodes that the array under `key` refers to. None of its objects needs to be read.
std::vector<size_t> listed_nodes(const Dict& dict, std::string_view key, const NodeIndex& index) {
  std::vector<size_t> nodes;
  for (const auto& element : dict.get<Array>(key).value_or(Array()).raw_iter()) {
    if (!element.is_ref()) continue;
    if (const auto found = index.find(*element.ref()); found != index.end()) {
      nodes.push_back(found->second);
    }
  }
  return nodes;
}

// A widget below all that it is a part of, with their names, types and values only.
FieldTree branch_of(const Dict& widget) {
  std::vector<Dict> path = {widget};
  while (path.size() < kMaxFieldDepth) {
    auto parent = path.back().get<Dict>("Parent");
    if (!parent) break;
    path.push_back(*std::move(parent));
  }
  FieldTree branch;
  for (const Dict& dict : path | std::views::reverse) {
    const size_t depth = branch.fields.size();
    branch.fields.push_back({.parent = depth ? std::optional(depth - 1) : std::nullopt,
                             .partial_name = get_string_value(dict, "T").value_or(""),
                             .field_type = parse_field_type(dict),
                             .value = parse_field_value(dict, "V")});
  }
  return branch;
}

// A tool that copies pages may leave the form with the widgets of the old ones. People see and fill
// in the copies, so these have the values: each that of the next field with its name.
void read_copies(const Pdf& pdf, const NodeIndex& index, FieldTree& tree) {
  const auto is_shown = [&](size_t node) { return tree.fields[node].page.has_value(); };
  const std::vector<size_t> widgets = tree.terminal_fields();
  if (std::ranges::all_of(widgets, is_shown)) return;
  // By type and name, with the next one to be answered last.
  std::map<std::pair<std::optional<FieldType>, std::string>, std::vector<size_t>> fields;
  for (const size_t widget : widgets | std::views::reverse) {
    std::string name = tree.fully_qualified_name(widget);
    support::spend_memory(name.size());
    fields[{tree.inherited(widget, &FieldNode::field_type), std::move(name)}].push_back(widget);
  }
  std::erase_if(fields,
                [&](const auto& field) { return std::ranges::any_of(field.second, is_shown); });

  std::unordered_set<ObjectIdentifier> visited;
  for (size_t page = 0; page < pdf.pages().size() && !fields.empty(); ++page) {
    const Dict& dict = pdf.pages()[page].dict();
    // Thousands of pages can share an array.
    const auto list = dict.get_ref("Annots");
    if (list && !visited.insert(*list).second) continue;
    for (const auto& element : dict.get<Array>("Annots").value_or(Array()).raw_iter()) {
      const auto id = element.ref();
      if (!id || index.contains(*id) || !visited.insert(*id).second) continue;
      const auto widget = pdf.xref().get<Dict>(*id);
      if (!widget || widget->get<Name>("Subtype") != "Widget") continue;
      const FieldTree copy = branch_of(*widget);
      const size_t last = copy.fields.size() - 1;
      const auto field = fields.find(
          {copy.inherited(last, &FieldNode::field_type), copy.fully_qualified_name(last)});
      if (field == fields.end()) continue;
      // The first also answers those that are left without one.
      std::vector<size_t>& left = field->second;
      for (const size_t node : std::span(left).last(is_shown(left.back()) ? 1 : left.size())) {
        tree.fields[node].page = page;
        // Read anew for each, so that the limit of work counts every copy of a long one.
        tree.fields[node].value = branch_of(*widget).inherited(last, &FieldNode::value);
      }
      left.pop_back();
      if (left.empty()) fields.erase(field);
    }
  }
}

}  // namespace

std::optional<FieldTree> parse_acroform(const Pdf& pdf) {
  const auto acroform = pdf.xref().catalog().get<Dict>("AcroForm");
  if (!acroform) return std::nullopt;
  FieldTree tree{.default_appearance = get_string_value(*acroform, "DA"),
                 .sig_flags = acroform->get<uint32_t>("SigFlags").value_or(0),
                 .need_appearances = acroform->get<bool>("NeedAppearances").value_or(false),
                 .default_quadding = parse_quadding(*acroform)};

  NodeIndex index;
  walk_fields(pdf.xref(), *acroform, [&](const WalkedField& field) {
    if (field.id) index.emplace(*field.id, tree.fields.size());
    if (field.parent) tree.fields[*field.parent].kids.push_back(tree.fields.size());
    tree.fields.push_back(parse_node(field));
  });
  if (index.empty()) return tree;

  tree.calculation_order = listed_nodes(*acroform, "CO", index);
  for (size_t page = 0; page < pdf.pages().size(); ++page) {
    for (const size_t node : listed_nodes(pdf.pages()[page].dict(), "Annots", index)) {
      tree.fields[node].page = page;
    }
  }
  read_copies(pdf, index, tree);
  return tree;
}

}  // namespace tavorine_forms
