/*
 * Gathers the fields of the interactive form and checks them and the widgets on the pages.
 * form_fields walks the field tree once per document, and the checks that go by field reuse the
 * kept list. The checks of page widgets start from the annotations instead, so they also see
 * widgets that no form lists. needs_appearance is shared with the annotation checks.
 */
#include "verify/pdf-compliance/check/interactive/fields.h"

#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/graph.h"
#include "verify/pdf-compliance/check/lookup.h"

namespace pdf_compliance::check {

Dict acro_form(Context& ctx) { return ctx.get<Dict>(ctx.catalog(), "AcroForm").value_or(Dict()); }

std::span<const Field> form_fields(Context& ctx) {
  return ctx.memo(nullptr, [&] {
    std::vector<Field> fields;
    std::vector<size_t> siblings_seen;  // by depth, along the current path
    const std::vector<Dict> roots = linked_dicts(ctx, acro_form(ctx), "Fields");
    walk_graph(ctx, roots, {.children = "Kids"}, [&](const GraphNode& node) {
      // Drops the counters of deeper levels, so that the children of the next parent start at 0
      // again. For roots A with children x, y and B with child z, the indices are A 0, x 0, y 1, B
      // 1, z 0. This relies on parents being visited before their children.
      siblings_seen.resize(node.depth + 1);
      fields.push_back({node.dict, siblings_seen.back()++});
    });
    return fields;
  });
}

bool is_widget(Context& ctx, const Dict& dict) {
  return ctx.get<Name>(dict, "Subtype") == "Widget";
}

bool needs_appearance(Context& ctx, const Dict& annotation) {
  // Part 1 asks only widgets for an appearance, whatever their size.
  if (ctx.part() == 1) return is_widget(ctx, annotation);
  const auto subtype = ctx.get<Name>(annotation, "Subtype");
  if (subtype && is_one_of(*subtype, {"Popup", "Link", "Projection"})) return false;
  const auto rect = annotation.get<std::array<double, 4>>("Rect");
  // Only a rectangle without any extent is exempt: [5 5 5 5] is, [0 0 0 9] is not. One that is
  // missing or cannot be read gives no exemption.
  return !rect || (*rect)[0] != (*rect)[2] || (*rect)[1] != (*rect)[3];
}

void check_need_appearances(Context& ctx) {
  // Compares an optional, so a missing entry is not true and passes.
  if (ctx.get<bool>(acro_form(ctx), "NeedAppearances") == true) {
    ctx.error("6.4.1", "AcroForm /NeedAppearances is true; must be false or absent in PDF/A");
  }
  for (const auto& [field, index] : form_fields(ctx)) {
    if (!is_widget(ctx, field) || !needs_appearance(ctx, field)) continue;
    if (ctx.get(field, "AP").value_or(Object()).is<Dict>()) continue;
    ctx.error_at("6.9", "AcroForm",
                 "Widget annotation {} missing required /AP (appearance dictionary)", index);
  }
}

void check_acroform_no_xfa(Context& ctx) {
  if (!acro_form(ctx).contains_key("XFA")) return;
  ctx.error("6.4.2",
            "AcroForm dictionary contains /XFA key, which is prohibited in PDF/A-{} (§6.4.2)",
            ctx.part());
}

void check_widget_no_action(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    for (const Dict& annotation : page.annotations) {
      if (!is_widget(ctx, annotation)) continue;
      if (annotation.contains_key("A")) {
        ctx.error_at("6.4.1", page.location,
                     "Widget annotation contains /A key (forbidden action)");
      }
      // A is refused in every part, but part 4 lets widgets have additional actions.
      if (ctx.part() < 4 && annotation.contains_key("AA")) {
        ctx.error_at(ctx.part() == 1 ? "6.6.2" : "6.4.1", page.location,
                     "Widget annotation contains /AA key (forbidden additional actions)");
      }
    }
  }
}

void check_field_aa_pdfa1(Context& ctx) {
  for (const auto& [field, index] : form_fields(ctx)) {
    // The key alone counts, even with an empty dictionary.
    if (!field.contains_key("AA")) continue;
    ctx.error_at("6.6.2", fmt::format("field {}", index + 1),
                 "Field dictionary contains /AA entry (forbidden additional-actions)");
  }
}

}  // namespace pdf_compliance::check
