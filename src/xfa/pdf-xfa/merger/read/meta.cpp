/*
 * Collects the properties of a template element that steer its behaviour: anchor, scripts,
 * binding, page breaks, keeps, widget kind and choice items. parse_node_meta fills one
 * FormNodeMeta, partly by itself and partly through helpers that each write their own fields of
 * it. Most helpers walk the direct children in document order, and that order matters for breaks,
 * items and scripts.
 */
#include "xfa/pdf-xfa/merger/read/meta.h"

#include "base/support/ascii.h"
#include "base/support/unicode.h"

namespace pdf_xfa::merger {
namespace {

using form::FormNodeMeta;

form::AnchorType parse_anchor_type(Element element) {
  using enum form::AnchorType;
  static constexpr std::pair<std::string_view, form::AnchorType> kAnchors[] = {
      {"topCenter", TopCenter},       {"topRight", TopRight},       {"middleLeft", MiddleLeft},
      {"middleCenter", MiddleCenter}, {"middleRight", MiddleRight}, {"bottomLeft", BottomLeft},
      {"bottomCenter", BottomCenter}, {"bottomRight", BottomRight}};
  // TopLeft is not in the table: it stands for a missing or unknown anchor.
  return look_up(kAnchors, element.attr("anchorType")).value_or(TopLeft);
}

form::FieldKind parse_field_kind(Element ui) {
  using enum form::FieldKind;
  static constexpr std::pair<std::string_view, form::FieldKind> kWidgets[] = {
      {"button", Button},           {"barcode", Barcode},           {"imageEdit", ImageEdit},
      {"signature", Signature},     {"choiceList", ChoiceList},     {"checkButton", CheckButton},
      {"numericEdit", NumericEdit}, {"dateTimeEdit", DateTimeEdit}, {"passwordEdit", PasswordEdit}};
  for (const Element widget : ui.children()) {
    // Children that are no known widget, such as a picture, are passed over, and the first known
    // one decides. A textEdit is not in the table either and ends at the default below.
    if (const auto kind = look_up(kWidgets, widget.tag())) {
      return kind == CheckButton && widget.attr("shape") == "round" ? RadioButton : *kind;
    }
  }
  return TextEdit;
}

// Blank items keep their place, which pairs them with those of the other list.
std::vector<std::string> item_texts(Element items) {
  std::vector<std::string> texts;
  for (const Element item : items.children()) texts.emplace_back(item.text());
  return texts;
}

void read_items(Element field, FormNodeMeta& meta) {
  Element first, second;
  for (const Element child : field.children()) {
    // Fills `first`, then `second`; further lists are ignored.
    if (child.tag() == "items" && !second) (first ? second : first) = child;
  }
  meta.display_items = item_texts(first);
  meta.save_items = item_texts(second);
  // Taken before the swap below, so it comes from the list that stands first in the document, even
  // if that one holds the saved values.
  if (!meta.display_items.empty() && !meta.display_items[0].empty()) {
    meta.first_item_text = meta.display_items[0];
  }
  // By default the first list is shown and the second saved. With save="1" on the first, as in [0,
  // 5] followed by ["", five], they trade places, and "five" is shown for 5. A single list is
  // never swapped and stays the one to show.
  if (second && first.attr("save") == "1") std::swap(meta.display_items, meta.save_items);
}

bool is_content(std::string_view tag) {
  return tag == "draw" || tag == "field" || tag == "subform" || tag == "exclGroup";
}

// Both in the old notation and in the new one.
bool breaks_page(Element element, std::string_view side, std::string_view tag) {
  return (element.tag() == "break" && element.attr(side) == "pageArea") ||
         (element.tag() == tag && element.attr("targetType") == "pageArea");
}

// A break counts for the element itself if it precedes, or follows, all its content.
void read_breaks(Element element, FormNodeMeta& meta) {
  Element before, after;
  bool content_seen = false;
  for (const Element child : element.children()) {
    if (is_content(child.tag())) {
      content_seen = true;
      // More content follows, so a break found so far was not the last thing in the element.
      after = {};
    }
    if (!before && !content_seen && breaks_page(child, "before", "breakBefore")) before = child;
    if (!after && breaks_page(child, "after", "breakAfter")) after = child;
    // Unlike a page break, this one counts wherever it stands among the children.
    if (child.tag() == "breakBefore" && child.attr("targetType") == "contentArea") {
      meta.break_before_content_area = true;
    }
  }
  meta.break_before_page = static_cast<bool>(before);
  meta.break_after_page = static_cast<bool>(after);
  // One target serves both breaks, and that of the leading break goes first.
  meta.break_target = before.attr("target") ? before.attr("target") : after.attr("target");
}

form::ScriptLanguage parse_language(OptionalText content_type) {
  // A script without a type is FormCalc, whereas one with an unknown type is Other.
  if (!content_type) return form::ScriptLanguage::FormCalc;
  const std::string type = support::to_ascii_lower(support::trim(*content_type));
  if (type.ends_with("/x-formcalc")) return form::ScriptLanguage::FormCalc;
  if (type.ends_with("/x-javascript") || type == "text/javascript" ||
      type == "application/javascript") {
    return form::ScriptLanguage::JavaScript;
  }
  return form::ScriptLanguage::Other;
}

void add_event_script(Element script, OptionalText activity, OptionalText ref, FormNodeMeta& meta) {
  // Also covers an event or calculate without a script child, whose text is empty.
  if (script.text().empty()) return;
  form::EventScript& added = meta.event_scripts.emplace_back();
  added.script = script.text();
  added.activity = activity;
  added.event_ref = ref;
  added.run_at = script.attr("runAt");
  added.language = parse_language(script.attr("contentType"));
}

void read_scripts(Element element, FormNodeMeta& meta) {
  for (const Element child : element.children()) {
    // A calculation has no activity of its own, so it is filed under the name "calculate", in
    // document order with the events.
    if (child.tag() == "calculate") add_event_script(child["script"], "calculate", {}, meta);
    if (child.tag() != "event") continue;
    const OptionalText activity = child.attr("activity");
    const OptionalText ref = child.attr("ref");
    // That event comes after the layout, and scripts run before it.
    if (activity == "ready" && ref == "$layout") continue;
    add_event_script(child["script"], activity, ref, meta);
  }
}

void read_binding(Element bind, FormNodeMeta& meta) {
  meta.bind_none = bind.attr("match") == "none";
  const OptionalText ref = bind.attr("ref");
  // With match="none" a reference is dropped, so bind_ref and bind_none are never both set here.
  if (ref && !meta.bind_none) meta.bind_ref = support::trim(*ref);
}

}  // namespace

FormNodeMeta parse_node_meta(Element element) {
  FormNodeMeta meta;
  meta.xml_id = element.attr("id");
  meta.presence =
      form::parse_presence(element.attr("presence").value_or("")).value_or(form::Presence::Visible);
  // Without the attribute the field keeps the default of FormNodeMeta.
  if (const OptionalText access = element.attr("access")) meta.access = form::parse_access(*access);
  meta.anchor_type = parse_anchor_type(element);
  read_scripts(element, meta);
  read_binding(element["bind"], meta);

  read_breaks(element, meta);
  const Element keep = element["keep"];
  meta.keep_next_content_area = keep.attr("next") == "contentArea";
  meta.keep_previous_content_area = keep.attr("previous") == "contentArea";
  meta.keep_intact_content_area = keep.attr("intact") == "contentArea";
  // Needs an explicit "none"; an element without a keep is not marked as one that may be cut.
  meta.may_be_cut = keep.attr("intact") == "none";
  meta.overflow_leader = element["overflow"].attr("leader");
  meta.overflow_trailer = element["overflow"].attr("trailer");

  const Element ui = element["ui"];
  // If there is no ui or textEdit, the chained lookup gives nothing and the field counts as
  // single-line.
  const OptionalText multi_line = ui["textEdit"].attr("multiLine");
  meta.field_kind = parse_field_kind(ui);
  meta.multi_line = multi_line == "1" || multi_line == "true";
  meta.null_test_error = element["validate"].attr("nullTest") == "error";
  meta.is_excl_group = element.tag() == "exclGroup";
  meta.is_area = element.tag() == "area";
  if (element.tag() == "field") read_items(element, meta);
  return meta;
}

}  // namespace pdf_xfa::merger
