/*
 * Makes sure that a widget with an on and an off state has something to draw for them.
 * ensure_own_states copies a dictionary of states that is an object of its own, so that later
 * changes stay with this widget. ensure_check_mark adds a missing on state, which draws the off
 * state and a sign over it, and first builds the off state from the widget's frame if that is
 * missing too. Both store their result through set_states.
 */
#include "edit/pdf-forms/appearance/check_mark.h"

#include <algorithm>
#include <utility>

#include "edit/pdf-forms/appearance/default_appearance.h"
#include "edit/pdf-forms/appearance/frame.h"
#include "edit/pdf-forms/appearance/operation.h"
#include "edit/pdf-forms/encoding.h"
#include "fonts/font-data/standard_font.h"

namespace tavorine_forms {
namespace {

using geometry::Affine;
using geometry::Rect;
using tavorine_morsane::Dictionary;
using tavorine_morsane::Stream;

// Where a form draws, before it is fitted into the widget. Empty if it is none.
Rect bounds_of(const Lookup& form) {
  // The form must be an object of its own because the states refer to it by id. One without a
  // /BBox also ends up with empty bounds and counts as missing.
  if (!form.stream() || !form.id()) return {};
  return form["Matrix"].matrix().value_or(Affine()).map_bounds(
      form["BBox"].rect().value_or(Rect()));
}

// The sign that the widget asks for, or else a tick, in the middle of `box`.
std::string mark(const Lookup& widget, const DefaultAppearance& appearance, const Rect& box) {
  using font_data::StandardFont;
  const auto width_of = [](std::string_view sign) {
    const auto glyph = sign.size() == 1
                           ? font_data::built_in_glyph_name(StandardFont::ZapfDingbats,
                                                            static_cast<uint8_t>(sign[0]))
                           : std::nullopt;
    return glyph ? font_data::get_width(StandardFont::ZapfDingbats, *glyph) : std::nullopt;
  };
  std::string_view sign = widget["MK"]["CA"].string().value_or("");
  // A /CA that is absent, longer than one byte or without a glyph in ZapfDingbats gives way to the
  // tick, whose width is known. The code below relies on a width.
  if (!width_of(sign)) sign = "4";

  constexpr double kSize = 0.9;      // of the box
  constexpr double kCentre = 0.346;  // of the signs, above the baseline
  const double size = kSize * std::min(box.width(), box.height());
  const auto [x, y] = box.center();
  std::string out = "q\nBT\n";
  append_colour(out, appearance);
  out += "/ZaDb ";
  append_operation(out, {static_cast<float>(size)}, "Tf");
  // Glyph widths are in thousandths of the size, so dividing by 2000 gives half the sign. At size
  // 9, one 800 units wide starts 3.6 left of the centre, with its baseline 3.1 below it.
  append_operation(out,
                   {static_cast<float>(x - size * *width_of(sign) / 2000),
                    static_cast<float>(y - size * kCentre)},
                   "Td");
  out += "(" + escape_string_bytes(sign) + ") Tj\nET\nQ\n";
  return out;
}

// A copy of what may be shared.
Dictionary copy_of(const Lookup& dict) { return dict.dict() ? *dict.dict() : Dictionary(); }

// Replaces /N in a copy of /AP, which keeps the other entries. The widget must be a dictionary
// that can be changed.
void set_states(Document& document, ObjectId widget, Dictionary states) {
  Dictionary appearances = copy_of(document.lookup(widget)["AP"]);
  appearances.set("N", std::move(states));
  document.get_dictionary_mut(widget).value()->set("AP", std::move(appearances));
}

}  // namespace

void ensure_own_states(Document& document, ObjectId widget) {
  const Lookup normal = document.lookup(widget)["AP"]["N"];
  if (normal.id() && is_dictionary(normal)) set_states(document, widget, copy_of(normal));
}

void ensure_check_mark(Document& document, const Located& field, ObjectId widget,
                       const tavorine_morsane::Name& on) {
  const Lookup box = document.lookup(widget);
  const Lookup normal = box["AP"]["N"];
  // Some producers name a state and leave its drawing to the viewer.
  if (!normal.stream() && !bounds_of(normal[on]).is_empty()) return;
  // A single stream looks the same in every state, so it becomes the off state.
  Lookup off = normal.stream() ? normal : normal["Off"];
  if (bounds_of(off).is_empty()) {
    auto frame = FramedForm::of(box, 0);
    if (!frame) return;
    off = document.lookup(
        document.add_object(Stream(std::move(frame->dict), std::move(frame->content))));
  }
  const Rect bounds = bounds_of(off);
  // The widget has not been changed yet, so giving up leaves its appearance as it was.
  if (bounds.is_empty()) return;

  const Dictionary font{{"Type", "Font"}, {"Subtype", "Type1"}, {"BaseFont", "ZapfDingbats"}};
  const Dictionary resources{{"XObject", Dictionary{{"Off", *off.id()}}},
                             {"Font", Dictionary{{"ZaDb", font}}}};
  // The bounds already include the off form's /Matrix, and Do applies that matrix again when
  // drawing it, so this form needs none of its own.
  Stream ticked(
      {{"Type", "XObject"}, {"Subtype", "Form"}, {"BBox", bounds}, {"Resources", resources}},
      "/Off Do\n" + mark(box, default_appearance(document, field, widget), bounds));

  // Other states of the widget are kept, but a single stream has none to copy.
  Dictionary states = normal.stream() ? Dictionary() : copy_of(normal);
  states.set("Off", *off.id());
  states.set(on, document.add_object(std::move(ticked)));
  set_states(document, widget, std::move(states));
}

}  // namespace tavorine_forms
