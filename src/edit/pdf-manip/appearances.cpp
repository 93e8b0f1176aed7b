/*
 * Finds the appearance stream that an annotation shows and where it lands on the page, lists its
 * appearance streams, and puts another stream in place of the shown one. The state picks the
 * stream when /N holds several. Changes are made on copies of the dictionaries, which are then
 * stored in the annotation.
 */
#include "edit/pdf-manip/appearances.h"

#include "model/pdf-syntax/appearance_state.h"

namespace pdf_manip {

using geometry::Affine;

std::optional<geometry::Rect> visible_rect(const Lookup& annotation) {
  constexpr int64_t kHiddenFlag = 2;
  // Missing flags count as 0, so such an annotation is visible.
  if ((annotation["F"].integer().value_or(0) & kHiddenFlag) != 0) return std::nullopt;
  const auto rect = annotation["Rect"].rect();
  return rect && !rect->is_empty() ? rect : std::nullopt;
}

std::string_view shown_state(const Lookup& annotation) {
  const Lookup states = annotation["AP"]["N"];
  const auto is_state = [&](std::string_view name) { return states[name].stream() != nullptr; };
  return pdf_syntax::shown_state(annotation["AS"].name(), annotation["V"].name(),
                                 annotation["Parent"]["V"].name(), is_state)
      .value_or("");
}

std::optional<ShownAppearance> shown_appearance(const Lookup& annotation) {
  const Lookup normal = annotation["AP"]["N"];
  const Lookup form = normal.stream() ? normal : normal[shown_state(annotation)];
  const auto rect = visible_rect(annotation);
  const auto bbox = form["BBox"].rect();
  if (!form.stream() || !form.id() || !rect || !bbox) return std::nullopt;

  const geometry::Rect box = form["Matrix"].matrix().value_or(Affine()).map_bounds(*bbox);
  if (box.is_empty()) return std::nullopt;
  // Moves the box to the origin, scales it and moves it to the rectangle. A box of 50 by 10 in a
  // rectangle of 100 by 20 is doubled. The empty box was ruled out above because its size is a
  // divisor here.
  return ShownAppearance{
      *form.id(), Affine::translate(rect->x0, rect->y0) *
                      Affine::scale(rect->width() / box.width(), rect->height() / box.height()) *
                      Affine::translate(-box.x0, -box.y0)};
}

std::vector<ObjectId> appearance_streams(const Lookup& annotation) {
  std::vector<ObjectId> streams;
  const auto add = [&](const Lookup& form) {
    if (form.stream() && form.id()) streams.push_back(*form.id());
  };
  for (const std::string_view key : {"N", "R", "D"}) {
    const Lookup entry = annotation["AP"][key];
    add(entry);
    // The keys of a stream's own dictionary are not states.
    if (entry.stream() || !entry.dict()) continue;
    for (const auto& state : *entry.dict()) add(entry[state.key]);
  }
  return streams;
}

void set_shown_appearance(Document& document, const Lookup& annotation, std::string_view state,
                          ObjectId stream) {
  const Lookup states = annotation["AP"]["N"];
  Object normal = stream;
  // A lone stream is simply replaced. Otherwise only the entry for `state` changes and the other
  // states stay.
  if (!states.stream()) {
    normal = with_entry(states, state, std::move(normal));
    // The value that chose the state may go.
    document.to_change(annotation).set("AS", Name(state));
  }
  Dictionary appearances = with_entry(annotation["AP"], "N", std::move(normal));
  document.to_change(annotation).set("AP", std::move(appearances));
}

Dictionary with_entry(const Lookup& dict, std::string_view key, Object value) {
  // Anything that is not a dictionary counts as an empty one.
  Dictionary copy = dict.dict() ? *dict.dict() : Dictionary();
  copy.set(key, std::move(value));
  return copy;
}

}  // namespace pdf_manip
