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
  if (const auto* stream = value.get_if<Stream>()) {  // as a long text may be written
    const auto data = stream->decoded();
    if (!data) return std::nullopt;
    support::spend_memory(data->size());
    return decode_pdf_text_bytes(*data);
  }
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

// A widget on a page, with what it inherits.
struct ShownWidget {
  ObjectIdentifier id;
  size_t page;
  Dict dict;
  std::string name;  // the full one
  std::optional<FieldType> type;
  std::optional<FieldValue> value;
  // The nearest object with a name, and whether that has or inherits a type, be it an unknown one.
  std::optional<ObjectIdentifier> holder;
  bool is_typed = false;
};

// Nothing if it is no widget or has kids, or if what it is a part of holds streams or goes round in
// a circle.
std::optional<ShownWidget> read_widget(const XRef& xref, ObjectIdentifier id, size_t page) {
  ShownWidget widget{.id = id, .page = page};
  int depth = 0;
  for (std::optional<ObjectIdentifier> next = id; next; ++depth) {
    const Object object = xref.get(*next).value_or(Object());
    if (depth > 0 && object.is_null()) break;
    const auto* dict = object.get_if<Dict>();
    if (!dict || depth == kMaxFieldDepth) return std::nullopt;
    if (depth == 0) {
      const bool is_leaf = dict->get<Array>("Kids").value_or(Array()).empty();
      if (!is_leaf || dict->get<Name>("Subtype") != "Widget") return std::nullopt;
      widget.dict = *dict;
    }
    if (auto name = get_string_value(*dict, "T").value_or(""); !name.empty()) {
      support::spend_memory(name.size() + widget.name.size());
      if (widget.holder) name += '.' + widget.name;
      widget.name = std::move(name);
      if (!widget.holder) widget.holder = next;
    }
    if (!widget.type) widget.type = parse_field_type(*dict);
    if (!widget.value) widget.value = parse_field_value(*dict, "V");
    widget.is_typed |= widget.holder && !dict->get("FT").value_or(Object()).is_null();
    next = dict->get_ref("Parent");
  }
  return widget;
}

using FieldsByName =
    std::map<std::pair<std::optional<FieldType>, std::string>, std::vector<size_t>>;

// The fields that no page shows, each with its widgets from the last to the first.
FieldsByName unshown_fields(const FieldTree& tree) {
  const auto is_shown = [&](size_t node) { return tree.fields[node].page.has_value(); };
  const std::vector<size_t> widgets = tree.terminal_fields();
  FieldsByName fields;
  if (std::ranges::all_of(widgets, is_shown)) return fields;
  for (const size_t widget : widgets | std::views::reverse) {
    std::string name = tree.fully_qualified_name(widget);
    support::spend_memory(name.size());
    fields[{tree.inherited(widget, &FieldNode::field_type), std::move(name)}].push_back(widget);
  }
  std::erase_if(fields,
                [&](const auto& field) { return std::ranges::any_of(field.second, is_shown); });
  return fields;
}

// Adds the fields that only pages show. Nobody could say which of several is meant by one name.
void add_lost(std::vector<ShownWidget> widgets, FieldTree& tree) {
  if (widgets.empty()) return;
  std::unordered_map<std::string, std::optional<ObjectIdentifier>> holders;
  for (size_t node = 0; node < tree.fields.size(); ++node) {
    std::string name = tree.fully_qualified_name(node);
    support::spend_memory(name.size());
    holders.try_emplace(std::move(name));
  }
  for (const ShownWidget& widget : widgets) {
    auto& holder = holders.try_emplace(widget.name, widget.holder).first->second;
    if (holder != widget.holder) holder.reset();
  }
  for (ShownWidget& widget : widgets) {
    if (!holders[widget.name]) continue;
    FieldNode& node = tree.fields.emplace_back(parse_node({widget.dict, widget.id, std::nullopt}));
    node.page = widget.page;
    node.partial_name = std::move(widget.name);
    node.field_type = widget.type;
    node.value = std::move(widget.value);
  }
}

// A tool that copies pages may leave the form with the widgets of the old ones. People see and fill
// in the copies, so these have the values: each that of the next field with its name. What has a
// name of its own is a field that the form has lost.
void read_unlisted(const Pdf& pdf, const NodeIndex& index, FieldTree& tree) {
  FieldsByName copied = unshown_fields(tree);
  std::vector<ShownWidget> lost;
  std::unordered_set<ObjectIdentifier> visited;
  for (size_t page = 0; page < pdf.pages().size(); ++page) {
    const Dict& dict = pdf.pages()[page].dict();
    // Thousands of pages can share an array.
    const auto list = dict.get_ref("Annots");
    if (list && !visited.insert(*list).second) continue;
    for (const auto& element : dict.get<Array>("Annots").value_or(Array()).raw_iter()) {
      const auto id = element.ref();
      if (!id || index.contains(*id) || !visited.insert(*id).second) continue;
      auto widget = read_widget(pdf.xref(), *id, page);
      if (!widget) continue;
      const auto field = copied.find({widget->type, widget->name});
      if (field == copied.end()) {
        if (!widget->is_typed || index.contains(*widget->holder)) continue;
        support::spend_memory(2 * (sizeof(FieldNode) + widget->name.size()));
        lost.push_back(*std::move(widget));
        continue;
      }
      // The first also answers those that are left without one.
      std::vector<size_t>& left = field->second;
      const bool is_first = !tree.fields[left.back()].page;
      for (const size_t node : std::span(left).last(is_first ? left.size() : 1)) {
        tree.fields[node].page = page;
        // Read anew for each, so that the limit of work counts every copy of a long one.
        tree.fields[node].value = read_widget(pdf.xref(), *id, page)->value;
      }
      left.pop_back();
      if (left.empty()) copied.erase(field);
    }
  }
  // No field can be filled if the form is a stream.
  const auto form = pdf.xref().catalog().get("AcroForm");
  if (form && form->is<Dict>()) add_lost(std::move(lost), tree);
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

  tree.calculation_order = listed_nodes(*acroform, "CO", index);
  for (size_t page = 0; page < pdf.pages().size(); ++page) {
    for (const size_t node : listed_nodes(pdf.pages()[page].dict(), "Annots", index)) {
      tree.fields[node].page = page;
    }
  }
  read_unlisted(pdf, index, tree);
  return tree;
}

}  // namespace tavorine_forms
