// The size of a node, from its content and its box.
#include "xfa/xfa-layout-engine/layout/measure.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numeric>

#include "base/support/functional.h"
#include "base/support/work.h"

namespace xfa_layout_engine::layout {
namespace {

using namespace form;
using types::BoxModel;
using types::kUnbounded;
using types::LayoutStrategy;
using types::Size;

// The most that the box leaves its content under this offer.
double content_room(const BoxModel& box, Offer offer) {
  // An exact offer is taken as it is. Otherwise the box's own width wins, and without one the wish
  // is cut to max_w and then raised to min_w, so the minimum prevails where the two conflict. With
  // 300 available, a max_w of 200 and a surround of 20, the content gets 180.
  double outer = offer.width;
  if (offer.kind != Offer::Kind::Exact) {
    const double wanted = offer.kind == Offer::Kind::Available ? offer.width : kUnbounded;
    outer = box.width.value_or(std::fmax(std::fmin(wanted, box.max_w), box.min_w));
  }
  return std::fmax(outer - box.surround().width, 0);
}

// No text has more lines than one for each of these bytes, and one more.
bool may_start_white_space(unsigned char byte) { return byte <= ' ' || byte >= 0xC0; }

// Tells into what kind of parts a container may be divided. The overhang is asked first, because a
// positioned box with a fixed height would otherwise be ruled out by the height alone. Expects the
// final size and overhang, which `finish` sets before it calls this.
Shape::Units container_units(const FormNode& node, const Shape& shape) {
  const BoxModel& box = node.box_model;
  if (shape.overhang > 0) return Shape::Units::Slots;
  if (box.height) {
    // A fixed height forbids a division unless the vertical flow has already outgrown it.
    const bool has_grown =
        node.layout == LayoutStrategy::TopToBottom && shape.size.height > *box.height;
    return has_grown ? Shape::Units::Bands : Shape::Units::None;
  }
  switch (node.layout) {
    case LayoutStrategy::Row:
    case LayoutStrategy::RightToLeftRow: return Shape::Units::None;
    case LayoutStrategy::Positioned:
      return box.max_h < kUnbounded ? Shape::Units::None : Shape::Units::Slots;
    default: return Shape::Units::Bands;
  }
}

}  // namespace

size_t Measurer::KeyHash::operator()(const Key& key) const {
  return key.id * 3 + static_cast<size_t>(key.kind) + key.width_bits * 0x9E3779B97F4A7C15;
}

// The deque keeps each shape in place while nested calls to `measure` add more, so the reference
// stays valid for the caller and for `known_`.
Shape& Measurer::new_shape(FormNodeId id) {
  support::spend_memory(sizeof(Shape));
  Shape& shape = shapes_.emplace_back();
  shape.id = id;
  return shape;
}

// A child that repeats appears once for each occurrence. The memory for the ids and for their
// future slots is accounted for before the list is expanded.
std::vector<FormNodeId> Measurer::flowing_children(FormNodeId id) {
  const NodeIds stored = outline_.node(id).children;
  support::spend_memory(stored.size() * sizeof(FormNodeId));
  support::spend_memory(outline_.count_occurrences(stored) * sizeof(Slot));
  return outline_.expand_occur(stored);
}

const Shape& Measurer::measure(FormNodeId id, Offer offer) {
  // With a width of its own, a child has the same content room whatever is available. Dropping the
  // offer lets requests at different widths share one entry in `known_`.
  if (offer.kind == Offer::Kind::Available && outline_.node(id).box_model.width) offer = {};
  const Key key{id, offer.kind, std::bit_cast<uint64_t>(offer.width)};
  if (const auto found = known_.find(key); found != known_.end()) return *found->second;

  Shape& shape = new_shape(id);
  const std::vector<FormNodeId> children = flowing_children(id);
  const bool is_turned = outline_.node(id).box_model.quarter_turns != 0;
  // The offered width applies to the box after turning, so the content is measured without it and
  // `turn` applies it at the end.
  const Offer inner = is_turned ? Offer() : offer;
  // Runs for containers too, which fall through it with a size of zero. If there are children,
  // their arrangement replaces this size.
  Size content = measure_leaf(shape, inner);
  if (!children.empty()) content = measure_container(shape, children, inner);
  finish(shape, content, inner);
  if (is_turned) turn(shape, offer);
  empty_if_invisible(shape);
  known_.emplace(key, &shape);
  return shape;
}

Size Measurer::measure_leaf(Shape& shape, Offer offer) {
  const FormNode& node = outline_.node(shape.id);
  const FormNodeMeta& meta = outline_.meta(shape.id);
  if (const auto* image = node.as<Image>()) {
    shape.content = ImageContent{image->bytes(), image->mime_type};
  } else if (const auto* draw = node.as<Draw>()) {
    const auto* text = std::get_if<Text>(&draw->content);
    if (text != nullptr && !text->text.empty() && node.children.empty()) {
      return measure_text(shape, text->text, offer);
    }
    std::visit(support::Overloaded{[&](const Text& t) { shape.content = TextContent{t.text}; },
                                   [&](const auto& figure) { shape.content = figure; }},
               draw->content);
  } else if (const auto* field = node.as<Field>()) {
    std::string_view value = field->value;
    // The value of an image field is kept raw: it is neither formatted for display nor wrapped as
    // text.
    if (!value.empty() && meta.field_kind != FieldKind::ImageEdit) {
      support::spend_memory(value.size());
      // The shape keeps only a view of the display value, so the string must stay in `texts_`. A
      // deque does not move its strings as it grows; a vector would, and short strings would leave
      // the views dangling.
      value = texts_->values.emplace_back(resolve_display_value(value, meta));
      if (!value.empty() && node.children.empty()) return measure_text(shape, value, offer);
    }
    const text::FontMetrics& font = node.font_metrics;
    shape.content = FieldContent{value, font.font_size, font.family, font.h_align, meta.field_kind};
  }
  return {};
}

Size Measurer::measure_text(Shape& shape, std::string_view text, Offer offer) {
  // An upper bound that can be charged before wrapping: "a b" followed by a line feed and "c" has
  // two such bytes, hence at most three lines.
  const size_t most_lines = 1 + std::ranges::count_if(text, may_start_white_space);
  support::spend_memory(text.size() + most_lines * sizeof(text::TextLine));
  const FormNode& node = outline_.node(shape.id);
  const FormNodeStyle& style = *outline_.meta(shape.id).style;
  const BoxModel& box = node.box_model;
  support::spend_memory((1 + style.rich_text_spans.size()) * sizeof(text::TextRun));
  const auto& runs =
      texts_->runs.emplace_back(styled_runs(text, plain_run(node, style), style.rich_text_spans));

  // What narrows the text beyond the box's own surround.
  const double indents =
      style.margin_left.value_or(0) + style.margin_right.value_or(0) + 2 * style.widget_padding();
  // With 200 of content room, margins of 10 and 5 and a widget padding of 2 on both sides, 181 is
  // left for the lines, plus the slack.
  const double room = std::fmax(content_room(box, offer) - indents, 0) + text::kLineSlack;
  const text::TextLayout& wrapped = texts_->wrapped.emplace_back(
      text::wrap_text(runs, room, style.text_indent.value_or(0), style.line_height));

  const double above = style.space_above.value_or(0);
  const double below = style.space_below.value_or(0);
  shape.content = WrappedText{.lines = wrapped.lines,
                              .runs = runs,
                              .space_above = above,
                              .space_below = below,
                              .is_field = node.is<Field>()};
  shape.units = Shape::Units::Lines;
  // Only the paragraph's share of the frame: `finish` adds the surround of the box to it.
  shape.frame_height = above + below;
  // The parts of a cut text are as high as their lines, which would undo a fixed height.
  shape.intact = box.height.has_value();
  return {std::fmax(wrapped.width + indents, 0), std::fmax(wrapped.height + above + below, 0)};
}

Size Measurer::measure_container(Shape& shape, NodeIds children, Offer offer) {
  const FormNode& node = outline_.node(shape.id);
  const double width = inner_width(shape.id, children, offer);
  if (node.layout == LayoutStrategy::Table) {
    shape.columns = resolve_column_widths(shape.id, children, width);
  }
  const Size content = arrange(shape, children, node.layout, width);
  // `arrange` counts from the corner of the content. The shift makes the slots relative to the
  // outer corner of the box, which `overhang_of` relies on when it compares them with the outer
  // height.
  for (Slot& slot : shape.slots) {
    slot.x += node.box_model.left_inset;
    slot.y += node.box_model.top_inset;
  }
  return content;
}

double Measurer::inner_width(FormNodeId id, NodeIds children, Offer offer) {
  const FormNode& node = outline_.node(id);
  const BoxModel& box = node.box_model;
  if (types::is_row(node.layout)) {
    // A row outgrows what is merely available.
    return content_room(box, offer.kind == Offer::Kind::Exact ? offer : Offer{});
  }
  // The natural width of the children becomes an available width, so that min_w and max_w still
  // apply. The surround is added because `content_room` takes it off again: children 120 wide with
  // a surround of 10 make an offer of 130 and a room of 120, or of 90 under a max_w of 100.
  if (offer.kind == Offer::Kind::Natural && !box.width) {
    offer = {Offer::Kind::Available, natural_width(id, children) + box.surround().width};
  }
  return content_room(box, offer);
}

// The width at which nothing in a flow has to wrap.
double Measurer::natural_width(FormNodeId id, NodeIds children) {
  const LayoutStrategy strategy = outline_.node(id).layout;
  double width = 0;
  if (strategy == LayoutStrategy::Table) {
    const std::vector<double> columns = resolve_column_widths(id, children, kUnbounded);
    width = std::accumulate(columns.begin(), columns.end(), 0.0);
  }
  const bool side_by_side =
      strategy == LayoutStrategy::LeftToRightTB || strategy == LayoutStrategy::RightToLeftTB;
  for (const FormNodeId child : children) {
    // The columns already account for the rows; other children of a table can still widen it.
    if (strategy == LayoutStrategy::Table && is_row(child)) continue;
    const double child_width = measure(child).size.width;
    // Children of 40 and 60 need 100 side by side, but 60 one above the other.
    width = side_by_side ? width + child_width : std::fmax(width, child_width);
  }
  return width;
}

// Turns the content size into the outer size and then derives how the shape may be cut. The order
// matters: size, overhang, units and breaks each build on what precedes them.
void Measurer::finish(Shape& shape, Size content, Offer offer) const {
  const FormNode& node = outline_.node(shape.id);
  const BoxModel& box = node.box_model;
  if (offer.kind == Offer::Kind::Available) {
    content.width = std::fmax(content.width, content_room(box, offer));
  } else if (box.caption) {
    content.width = std::fmax(content.width, box.caption->natural_width);
  }
  shape.size = box.outer_size(content);
  if (offer.kind == Offer::Kind::Exact) shape.size.width = offer.width;
  shape.top_inset = box.top_inset;
  shape.frame_height += box.surround().height;
  // Added to what is there, since `measure_text` may already have marked the shape intact.
  shape.intact |= outline_.meta(shape.id).keep_intact_content_area;
  // Leaves and empty containers end here, so wrapped text keeps the Lines units that
  // `measure_text` gave it.
  if (shape.slots.empty()) return;

  if (node.layout == LayoutStrategy::TopToBottom) {
    // If 130 is needed in a fixed height of 100, the box grows to 130, is not clipped, and gets
    // Bands from `container_units`.
    const double needed = content.height + shape.frame_height;
    // A vertical flow outgrows a fixed height, but not a maximum.
    if (box.height) shape.size.height = std::fmax(*box.height, needed);
    shape.clipped = needed > shape.size.height + kFlowTolerance;
  }
  if (node.layout == LayoutStrategy::Positioned) {
    shape.intact |= !outline_.meta(shape.id).may_be_cut;
    shape.overhang = overhang_of(shape);
  }
  shape.units = container_units(node, shape);
  mark_breaks_and_keeps(shape);
}

double Measurer::overhang_of(const Shape& shape) const {
  // Many a box misses its content by a point or two, which the margin of the page can take.
  constexpr double kLeast = 12;
  double overhang = 0;
  for (const Slot& slot : shape.slots) {
    const Shape& child = *slot.shape;
    // A child of fixed height does not count by itself, only if something inside it hangs out.
    if (outline_.node(child.id).box_model.height && child.overhang == 0) continue;
    // Including the child's own overhang carries it up through nested boxes. In a box 100 high, a
    // child at 80 that is 45 high gives 25; one that is 30 high gives 10, which is below the least
    // and becomes 0.
    const double bottom = slot.y + child.size.height + child.overhang;
    overhang = std::fmax(overhang, bottom - shape.size.height);
  }
  return overhang < kLeast ? 0 : overhang;
}

void Measurer::turn(Shape& shape, Offer offer) const {
  // Only odd quarter turns swap the sides; a half turn keeps them.
  if (outline_.node(shape.id).box_model.quarter_turns % 2 != 0) {
    std::swap(shape.size.width, shape.size.height);
  }
  if (offer.kind == Offer::Kind::Exact) shape.size.width = offer.width;
  shape.units = Shape::Units::None;  // its lines end at the side
}

void Measurer::empty_if_invisible(Shape& shape) const {
  if (outline_.meta(shape.id).presence == Presence::Invisible) {
    // Resets all the rest, slots, bands and units included, so this has to come after every step
    // that fills in the shape. The node still takes up its room.
    shape = {.id = shape.id, .size = shape.size};
  }
}

bool Measurer::breaks_between(FormNodeId id, FormNodeId next) const {
  return outline_.meta(id).break_after_page || outline_.meta(next).break_before_page;
}

void Measurer::mark_breaks_and_keeps(Shape& shape) const {
  for (size_t i = 0; i < shape.bands.size(); ++i) {
    Band& band = shape.bands[i];
    if (i > 0) {
      // Slots follow one another across bands, so the one before a band's first slot is the last
      // of the previous band. Breaks and keeps are decided between these two neighbours.
      const FormNodeId before = shape.slots[band.first_slot - 1].shape->id;
      const FormNodeId first = shape.slots[band.first_slot].shape->id;
      band.break_before = breaks_between(before, first);
      shape.bands[i - 1].keep_with_next = outline_.kept_together(before, first);
    }
    const Shape* child = shape.sole_child(band);
    // A break inside a child that has the band to itself counts as a break of this container as
    // well, which is how it reaches the outer levels. The last one found wins: with breaks at
    // bands 1 and 4, `last_break_band` ends as 4.
    if (band.break_before || (child != nullptr && child->has_break)) {
      shape.has_break = shape.units == Shape::Units::Bands;
      shape.last_break_band = i;
    }
  }
}

}  // namespace xfa_layout_engine::layout
