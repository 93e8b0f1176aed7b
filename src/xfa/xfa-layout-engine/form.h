// The form tree: a template merged with its data. Lengths are in points.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <variant>
#include <vector>

#include "base/support/bytes.h"
#include "xfa/xfa-layout-engine/style.h"
#include "xfa/xfa-layout-engine/text.h"
#include "xfa/xfa-layout-engine/types.h"

namespace xfa_layout_engine::form {

// An index into the tree's `nodes` and `metas`. Children are added before their parent.
using FormNodeId = size_t;

// Relative to the page.
struct ContentArea {
  std::string name;
  double x = 0;
  double y = 0;
  double width = types::kDefaultPageSize.width;
  double height = types::kDefaultPageSize.height;
  // Shown at the top and the bottom, unless the content that continues here names its own.
  std::optional<FormNodeId> overflow_leader;
  std::optional<FormNodeId> overflow_trailer;
};

// What a draw shows. A shape whose coordinates are all zero fills the draw's box.

struct Text {
  std::string text;
};
struct Line {
  double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
  bool rising = false;  // slope "/": from bottom left to top right
};
struct Rectangle {
  double x = 0, y = 0, width = 0, height = 0;
  double radius = 0;
};
struct Arc {
  double x = 0, y = 0, width = 0, height = 0;
  double start_angle = 0;  // in degrees, counter-clockwise from three o'clock
  double sweep_angle = 360;
};

using DrawContent = std::variant<Text, Line, Rectangle, Arc>;

// The kinds of node.

struct Root {};
struct PageSet {};
struct PageArea {
  std::vector<ContentArea> content_areas;  // none stands for one that covers the page
};
struct Subform {};
struct Area {};
struct ExclGroup {};
struct SubformSet {};
struct Field {
  std::string value;
};
struct Draw {
  DrawContent content;
};
struct Image {
  std::shared_ptr<const support::ByteVector> data;  // encoded; may be null
  std::string mime_type;

  support::Bytes bytes() const { return data ? support::Bytes(*data) : support::Bytes(); }
};

using FormNodeType =
    std::variant<Root, PageSet, PageArea, Subform, Area, ExclGroup, SubformSet, Field, Draw, Image>;

// "root", "pageSet", "pageArea", "subform" and so on.
std::string_view type_name(const FormNodeType& type);

struct Occur {
  uint32_t min = 1;
  std::optional<uint32_t> max = 1;  // absent: unbounded
  uint32_t initial = 1;

  // With `initial` raised to `min`, then lowered to `max`.
  static Occur repeating(uint32_t min, std::optional<uint32_t> max, uint32_t initial);
};

struct FormNode {
  std::string name;
  FormNodeType node_type = Subform{};
  types::BoxModel box_model;
  std::vector<FormNodeId> children;
  types::LayoutStrategy layout = types::LayoutStrategy::TopToBottom;
  Occur occur;
  text::FontMetrics font_metrics;
  std::vector<double> column_widths;  // of a table; a negative one is sized from its cells
  int32_t column_span = 1;            // of a cell; -1 takes all remaining columns

  template <typename... Kinds>
  bool is() const {
    return (std::holds_alternative<Kinds>(node_type) || ...);
  }
  // Null if the node is of another kind.
  template <typename Kind>
  const Kind* as() const {
    return std::get_if<Kind>(&node_type);
  }
  template <typename Kind>
  Kind* as() {
    return std::get_if<Kind>(&node_type);
  }
};

// The style of the node's text, but for what its spans set. It has no text yet.
text::TextRun plain_run(const FormNode& node, const FormNodeStyle& style);

// What is Invisible leaves its room blank; what is Hidden or Inactive takes none.
enum class Presence : uint8_t { Visible, Hidden, Invisible, Inactive };

inline bool takes_room(Presence presence) {
  return presence == Presence::Visible || presence == Presence::Invisible;
}

// "visible", "hidden", "invisible" and "inactive".
std::string_view presence_name(Presence presence);
std::optional<Presence> parse_presence(std::string_view name);

enum class Access : uint8_t { Open, ReadOnly, Protected, NonInteractive };

// Open for an unknown text.
Access parse_access(std::string_view text);

enum class AnchorType : uint8_t {
  TopLeft,
  TopCenter,
  TopRight,
  MiddleLeft,
  MiddleCenter,
  MiddleRight,
  BottomLeft,
  BottomCenter,
  BottomRight,
};

enum class FieldKind : uint8_t {
  TextEdit,
  CheckButton,
  RadioButton,
  Button,
  ChoiceList,
  Signature,
  DateTimeEdit,
  NumericEdit,
  PasswordEdit,
  ImageEdit,
  Barcode,
};

enum class ScriptLanguage : uint8_t { FormCalc, JavaScript, Other };

struct EventScript {
  std::string script;
  std::optional<std::string> activity;
  std::optional<std::string> event_ref;
  std::optional<std::string> run_at;
  ScriptLanguage language = ScriptLanguage::FormCalc;
};

struct FormNodeMeta {
  std::optional<std::string> xml_id;
  SharedStyle style = default_style();  // never null
  Presence presence = Presence::Visible;
  std::optional<Access> access;
  AnchorType anchor_type = AnchorType::TopLeft;
  bool is_area = false;  // a subform made from an area, whose name a script may leave out
  std::vector<EventScript> event_scripts;  // in document order

  // Pagination.
  bool break_before_page = false;
  bool break_after_page = false;
  // With a fixed height below 50 points, this marks a node that is left out of the flow.
  bool break_before_content_area = false;
  std::optional<std::string> break_target;
  bool keep_next_content_area = false;
  bool keep_previous_content_area = false;
  bool keep_intact_content_area = false;
  bool may_be_cut = false;  // though its content is positioned, which otherwise stays on one page
  // The id or the name of another node.
  std::optional<std::string> overflow_leader;
  std::optional<std::string> overflow_trailer;

  // Binding.
  std::optional<std::string> bind_ref;
  bool bind_none = false;
  std::optional<size_t> data_context;      // the data node under which this one was merged
  bool zero_instance_placeholder = false;  // the hidden stand-in for a subform with no instance
  bool runtime_instantiated = false;       // made at run time, not by the merge

  // Fields and exclusion groups.
  FieldKind field_kind = FieldKind::TextEdit;
  bool multi_line = false;
  bool null_test_error = false;
  bool is_excl_group = false;
  std::vector<std::string> display_items;
  std::vector<std::string> save_items;
  std::optional<std::string> first_item_text;  // the on-value of a group's member
};

// A named text or script from a "variables" element.
struct Variable {
  std::optional<std::string> scope;  // the name of the container that declares it
  std::string name;
  std::string text;
};

// For one thread at a time, or for any number that only read.
struct FormTree {
  std::vector<FormNode> nodes;
  std::vector<FormNodeMeta> metas;                       // parallel to `nodes`
  std::unordered_map<std::string, FormNodeId> id_index;  // the last node with each `xml_id`
  std::vector<Variable> variables;
  std::vector<Variable> variable_scripts;

  // The caller links the new node into its parent's `children`.
  FormNodeId add_node_with_meta(FormNode node, FormNodeMeta meta = {});

  // Drops the nodes from `size` on, and every mention of them in `id_index` and in child lists.
  void truncate(size_t size);
};

// What a field shows for a saved value: a choice's display item, a date without its time, a number
// without needless zeros.
std::string resolve_display_value(std::string_view value, const FormNodeMeta& meta);

}  // namespace xfa_layout_engine::form
