/*
 * Turns a template element into a tree of blueprints, depth first. For each element the reader
 * fills the form node, then its metadata and style, counts the node against the limit, parses its
 * data reference and only then descends. Breaks are not nodes: they wait in a pending state until
 * the next sibling takes them, or leave a container as its trailing break. The image reader and
 * the node count are shared by the whole walk, so limits apply to the template and not to a
 * branch.
 */
#include "xfa/pdf-xfa/merger/blueprint.h"

#include "base/support/unicode.h"
#include "base/support/work.h"
#include "xfa/pdf-xfa/merger/node_count.h"
#include "xfa/pdf-xfa/merger/read/box.h"
#include "xfa/pdf-xfa/merger/read/draw.h"
#include "xfa/pdf-xfa/merger/read/meta.h"
#include "xfa/pdf-xfa/merger/read/style.h"
#include "xfa/pdf-xfa/merger/read/text.h"

namespace pdf_xfa::merger {
namespace {

using form::FormNode;

// The overloads for list items must stand before the vector template. For strings and numbers it
// finds only what is declared ahead of it in this namespace.
size_t size_of(const std::string& text) { return text.size(); }
size_t size_of(const std::optional<std::string>& text) { return text ? text->size() : 0; }
size_t size_of(const form::ContentArea& area) { return area.name.size(); }
// A number owns no further memory; the vector overload already counts its slot.
size_t size_of(double) { return 0; }
size_t size_of(const form::EventScript& script) {
  return script.script.size() + size_of(script.activity) + size_of(script.event_ref) +
         size_of(script.run_at);
}
// Counts the slots and what the items own: three column widths make 24 bytes, with doubles of 8
// bytes.
template <typename T>
size_t size_of(const std::vector<T>& list) {
  size_t size = list.size() * sizeof(T);
  for (const T& item : list) size += size_of(item);
  return size;
}
template <typename... Parts>
size_t total_size(const Parts&... parts) {
  return (size_of(parts) + ...);
}

// A new text member of the node or its metadata must be added here, or copies of it go uncounted.
// The style is left out because copies share it through a pointer.
size_t count_copied_bytes(const FormNode& node, const form::FormNodeMeta& meta) {
  size_t size =
      total_size(node.name, node.column_widths, meta.xml_id, meta.event_scripts, meta.break_target,
                 meta.overflow_leader, meta.overflow_trailer, meta.bind_ref, meta.display_items,
                 meta.save_items, meta.first_item_text);
  if (const auto& caption = node.box_model.caption) {
    size +=
        total_size(caption->text, caption->typeface, caption->font_weight, caption->font_posture);
  }
  if (const auto* field = node.as<form::Field>()) size += size_of(field->value);
  if (const auto* image = node.as<form::Image>()) size += size_of(image->mime_type);
  if (const auto* page = node.as<form::PageArea>()) size += size_of(page->content_areas);
  if (const auto* draw = node.as<form::Draw>()) {
    if (const auto* text = std::get_if<form::Text>(&draw->content)) size += size_of(text->text);
  }
  return size;
}

// What fails this test is still looked at as a possible break. Subform sets are handled before it
// is asked.
bool becomes_node(Element element) {
  const std::string_view tag = element.tag();
  return tag == "field" || tag == "draw" || tag == "pageSet" || tag == "pageArea" ||
         element.is_container();
}

void read_field(Element field, FormNode& node) {
  // The value of an image field is its picture in base64, in the template as in the data.
  const Element image = field["value"]["image"];
  std::string value = image ? std::string(image.text()) : extract_value_text(field);
  // In rich text the blanks at its start move the words.
  if (!field["value"]["exData"]) value = std::string(support::trim(value));
  node.node_type = form::Field{std::move(value)};
  node.font_metrics = parse_font_metrics(field);
  // A hidden field keeps its value but gets no caption.
  if (!field.is_hidden()) node.box_model.caption = parse_caption(field);
}

void read_draw(Element draw, ImageReader& images, FormNode& node) {
  node.layout = types::LayoutStrategy::Positioned;
  // The order decides: a shape wins over an image, and a draw whose image cannot be read falls
  // back to text. Only text needs font metrics.
  if (const Element shape = find_shape(draw)) {
    node.node_type = form::Draw{parse_shape(shape)};
  } else if (auto image = images.read(draw["value"]["image"])) {
    node.node_type = *std::move(image);
  } else {
    node.node_type = form::Draw{form::Text{extract_value_text(draw)}};
    node.font_metrics = parse_font_metrics(draw);
  }
}

// Runs after the box model is parsed, which would otherwise overwrite the minimum height cleared
// here.
void read_container(Element container, FormNode& node) {
  // Designers leave a minimum height behind that no longer fits the content.
  node.box_model.min_h = 0;
  node.layout = area_layout(container);
  node.occur = parse_occur(container);
  if (node.layout == types::LayoutStrategy::Table) {
    node.column_widths = parse_column_widths(container);
  }
}

void read_page_area(Element page_area, FormNode& node) {
  const types::Size page = parse_page_size(page_area);
  node.node_type = form::PageArea{parse_content_areas(page_area, page)};
  node.box_model.width = page.width;
  node.box_model.height = page.height;
  node.layout = types::LayoutStrategy::Positioned;
}

void read_node(Element element, ImageReader& images, FormNode& node) {
  const std::string_view tag = element.tag();
  // An unnamed page set is called "pageSet"; other unnamed elements get an empty name, which also
  // keeps them from repeating.
  node.name = element.attr("name").value_or(tag == "pageSet" ? tag : "");
  if (tag == "template") {
    node.name = "root";
    node.node_type = form::Root{};
  } else if (tag == "pageSet") {
    node.node_type = form::PageSet{};
  } else if (tag == "pageArea") {
    read_page_area(element, node);
  } else {
    // The box model comes first, because the readers below add a caption to it or change its
    // height.
    node.box_model = parse_box_model(element);
    node.column_span = parse_column_span(element);
    if (tag == "field") read_field(element, node);
    if (tag == "draw") read_draw(element, images, node);
    if (element.is_container()) read_container(element, node);
  }
}

form::SharedStyle read_style(Element element, const FormNode& node) {
  auto style = std::make_shared<form::FormNodeStyle>(parse_node_style(element));
  // Copies the insets out of the finished box model, so the node must be read before its style.
  if (node.is<form::Field>()) {
    style->field_inset_top = node.box_model.top_inset;
    style->field_inset_right = node.box_model.right_inset;
    style->field_inset_bottom = node.box_model.bottom_inset;
    style->field_inset_left = node.box_model.left_inset;
  }
  return style;
}

class BlueprintReader {
 public:
  explicit BlueprintReader(const EmbeddedImages& embedded) : images_(embedded) {}

  Result<> read(Element element, Blueprint& blueprint) {
    read_own(element, blueprint);
    // Counted before descending, so an oversized template fails on the way down and not after it
    // has been read in full.
    TRY(nodes_.add());
    read_ref(blueprint);
    if (element.tag() == "field" || element.tag() == "draw") return {};

    PendingBreaks pending;
    TRY(read_children(element, blueprint, pending));
    // A page break still pending here had no later sibling to take it. A pending content area
    // break is dropped.
    if (element.is_container()) blueprint.trailing_break = pending.page;
    return {};
  }

 private:
  // Break elements that wait for the next node.
  struct PendingBreaks {
    std::optional<PageBreak> page;
    bool content_area = false;

    // A later page break replaces an earlier one, while a content area break stays noted until a
    // node takes it. Both can be pending at once.
    void note(Element element) {
      const OptionalText type = element.attr("targetType");
      const bool is_break_before = element.tag() == "breakBefore";
      if (is_break_before && type == "contentArea") content_area = true;
      if (type == "pageArea" &&
          (is_break_before || (element.tag() == "break" && element.attr("before") == "pageArea"))) {
        page = PageBreak{element.attr("target")};
      }
    }
  };

  // Out of line, to keep its large temporaries out of the recursion's frames.
  [[gnu::noinline]] void read_own(Element element, Blueprint& blueprint) {
    FormNode& node = blueprint.node;
    form::FormNodeMeta& meta = blueprint.meta;
    read_node(element, images_, node);
    meta = parse_node_meta(element);
    meta.style = read_style(element, node);
    // Must follow the reading of node and metadata, whose texts it adds up.
    blueprint.copied_bytes = count_copied_bytes(node, meta);

    // An absent maximum counts as 2 and so repeats; a maximum of 1 does not. Without a name or
    // with binding switched off, the data cannot decide the number.
    blueprint.repeats = !node.name.empty() && !meta.bind_none && node.occur.max.value_or(2) > 1;
  }

  [[gnu::noinline]] void read_ref(Blueprint& blueprint) {
    namespace som = xfa_dom_resolver::som;
    const auto& text = blueprint.meta.bind_ref;
    if (!text) return;
    // Paid before parsing: two bytes can make a segment.
    support::spend_memory(text->size() / 2 * sizeof(som::SomSegment));
    // On a parse failure only the parsed form stays absent. The text remains in the metadata,
    // where the binder can tell a bad reference from none.
    if (auto ref = som::parse_som(*text)) blueprint.ref = *std::move(ref);
  }

  // The children of a subform set stand in its place.
  Result<> read_children(Element element, Blueprint& parent, PendingBreaks& pending) {
    const bool is_choice = element.tag() == "subformSet" && element.attr("relation") == "choice";
    const bool is_page_set = element.tag() == "pageSet";
    for (const Element child : element.children()) {
      // Skipped before a page set's other children can be noted as breaks or become nodes.
      if (is_page_set && child.tag() != "pageArea") continue;
      if (child.tag() == "subformSet") {
        // Passes the same parent and pending breaks, so a break before the set goes to the first
        // node inside it.
        TRY(read_children(child, parent, pending));
      } else if (becomes_node(child)) {
        // The reference holds during the recursive read, which appends to this child's own list
        // and not to the parent's.
        Blueprint& added = parent.children.emplace_back();
        TRY(read(child, added));
        // Takes the waiting break and leaves the child's trailing one for the next sibling. If A
        // ends in a break, B gets it as its preceding break. The child must be read first, since
        // that sets its trailing break.
        added.preceding_break = std::exchange(pending.page, added.trailing_break);
        // One that precedes all content is the parent's own. Passed on, it would hide a heading.
        added.follows_content_area_break = pending.content_area && parent.children.size() > 1;
        pending.content_area = false;
      } else {
        pending.note(child);
        // Passes over the check below, so that a break element does not use up the one alternative
        // taken from a choice.
        continue;
      }
      if (is_choice) break;
    }
    return {};
  }

  ImageReader images_;
  NodeCount nodes_;
};

}  // namespace

Result<Blueprint> read_blueprint(Element template_element, const EmbeddedImages& embedded_images) {
  Blueprint root;
  // One reader serves the whole template, and on failure the partly built tree is discarded.
  TRY(BlueprintReader(embedded_images).read(template_element, root));
  return root;
}

}  // namespace pdf_xfa::merger
