#include "edit/pdf-forms/deferred.h"

#include <algorithm>

#include "base/support/work.h"
#include "edit/pdf-forms/appearance/check_mark.h"
#include "edit/pdf-forms/appearance/widget.h"
#include "model/morsane/transaction.h"

namespace tavorine_forms {
namespace {

using tavorine_morsane::Dictionary;
using tavorine_morsane::Name;

constexpr std::string_view kFlag = "NeedAppearances";

bool has_frame(const Lookup& widget) { return widget["MK"]["BC"] || widget["MK"]["BG"]; }

// The state of a check box or radio button that may lack an appearance: the one that it is in, or
// else the one that it can be put in.
std::optional<Name> on_state(const Lookup& widget) {
  const Lookup states = widget["AP"]["N"];
  if (states.stream()) return std::nullopt;
  if (const auto state = widget["AS"].name(); state && state != "Off") return Name(*state);
  if (!states.dict()) return std::nullopt;
  for (const auto& [state, appearance] : *states.dict()) {
    if (state != "Off") return state;
  }
  return std::nullopt;
}

// Whether /Parent leads from a widget to its field, as it should.
bool is_below(const Lookup& widget, const Located& field) {
  Lookup node = widget;
  for (int depth = 0; node && !node["T"] && depth < kMaxFieldDepth; ++depth) node = node["Parent"];
  return node.id() && std::ranges::count(field.object_ids, *node.id()) > 0;
}

// These draw what one field leaves to the viewer. They return false if our faces lack a character.

bool draw_captions(Document& document, const Located& field) {
  Located button = field;
  for (const ObjectId id : field.widget_ids) {
    const Lookup widget = document.lookup(id);
    const std::string caption = widget["MK"]["CA"].text().value_or("");
    if (widget["AP"]["N"] || (caption.empty() && !has_frame(widget))) continue;
    button.widget_ids = {id};
    if (!generate_text_widget_appearances(document, button, caption)) return false;
  }
  return true;
}

bool draw_value(Document& document, Located field, bool is_outdated) {
  const Lookup holder = document.lookup(field.object_id());
  const Lookup value = holder.inherited("V");
  const std::vector<std::string> texts = texts_of(value);
  const bool has_value = std::ranges::any_of(texts, [](const auto& text) { return !text.empty(); });
  const bool is_list = holder.inherited("FT").name() == "Ch" && !field.has(FieldFlag::Combo);
  // Widgets with a value of their own, as another program may have filled in only some.
  std::vector<ObjectId> differing;
  std::erase_if(field.widget_ids, [&](ObjectId id) {
    const Lookup widget = document.lookup(id);
    const bool has_look = widget["AP"]["N"].stream() != nullptr;
    if (has_look && !is_outdated) return true;
    if (!say_the_same(widget.inherited("V"), value) && is_below(widget, field)) {
      differing.push_back(id);
      return true;
    }
    // Of a stream that cannot be decoded, only the look still shows the text.
    if (has_look && value.stream() && texts.empty()) return true;
    return !has_look && !has_value && !is_list && !has_frame(widget);
  });
  bool is_drawn =
      field.widget_ids.empty() || generate_value_appearances(document, field).has_value();
  for (const ObjectId id : differing) {
    is_drawn &= draw_value(document, make_located(document, "", {{id}, {}, {id}}), is_outdated);
  }
  return is_drawn;
}

bool draw(Document& document, const FieldParts& parts, bool is_outdated) {
  const Located field = make_located(document, "", parts);
  const auto type = document.lookup(field.object_id()).inherited("FT").name().value_or("Tx");
  if (type == "Tx" || type == "Ch") return draw_value(document, field, is_outdated);
  if (type != "Btn") return true;
  if (field.has(FieldFlag::Pushbutton)) return draw_captions(document, field);
  for (const ObjectId widget : field.widget_ids) {
    ensure_own_states(document, widget);
    const auto state = on_state(document.lookup(widget));
    if (state) ensure_check_mark(document, field, widget, *state);
  }
  return true;
}

}  // namespace

void leave_to_viewer(Document& document) {
  const Lookup form = document.lookup_catalog()["AcroForm"];
  // A long form is not copied for nothing.
  if (form[kFlag].boolean() != true) document.to_change(form).set(kFlag, true);
  // Without this font, some viewers draw no ticks.
  if (form["DR"]["Font"]["ZaDb"]) return;
  Dictionary& resources = document.ensure<Dictionary>(document.to_change(form), "DR");
  document.ensure<Dictionary>(resources, "Font")
      .set("ZaDb",
           Dictionary{{"Type", "Font"}, {"Subtype", "Type1"}, {"BaseFont", "ZapfDingbats"}});
}

void relieve_viewer(Document& document, FieldIndex& index) {
  if (document.lookup_catalog()["AcroForm"][kFlag].boolean() != true) return;
  const auto& fields = index.drawn();
  {
    tavorine_morsane::Transaction change(document);
    // Starts where the last attempt ended, as forms are filled field by field.
    size_t& next = index.left_to_viewer;
    size_t count = 0;
    while (count < fields.size() && draw(document, *fields[next], true)) {
      next = (next + 1) % fields.size();
      ++count;
    }
    if (count == fields.size()) {
      document.to_change(document.lookup_catalog()["AcroForm"]).remove(kFlag);
      return change.commit();
    }
  }
  leave_to_viewer(document);
}

void draw_deferred(Document& document, bool keeps_form) {
  FieldIndex index(document);
  if (keeps_form) return relieve_viewer(document, index);
  const Lookup form = document.lookup_catalog()["AcroForm"];
  const bool is_outdated = form[kFlag].boolean() == true;
  // Copied, as a damaged form can list itself among its fields.
  const std::string style(form["DA"].string().value_or(""));
  for (const FieldParts* field : index.drawn()) {
    if (draw(document, *field, is_outdated)) continue;
    for (const ObjectId widget : field->widget_ids) {
      if (document.lookup(widget).inherited("DA")) continue;
      support::spend_memory(style.size());
      document.get_dictionary_mut(widget).value()->set("DA", tavorine_morsane::String(style));
    }
  }
}

}  // namespace tavorine_forms
