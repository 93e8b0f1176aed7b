// The types, flags and appearances of annotations.
#include <cmath>
#include <limits>

#include "base/support/number_text.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/interactive/actions.h"
#include "verify/pdf-compliance/check/interactive/fields.h"
#include "verify/pdf-compliance/check/lookup.h"

namespace pdf_compliance::check {
namespace {

// Bit values of the F entry, to be combined: 292 is 256 + 32 + 4, which means ToggleNoView, NoView
// and Print together.
constexpr uint32_t kInvisible = 1, kHidden = 2, kPrint = 4, kNoView = 32, kToggleNoView = 256;

constexpr std::string_view kAppearanceRule = "6.5.3";

// Borrows from the page and from locals of for_each_annotation, so a visitor must not keep it, or
// its views, after returning.
struct Annotation {
  const Dict& dict;
  // Needed because subtype reads "unknown" when the entry is missing or no Name, which a check
  // could take for a real type.
  bool has_subtype;
  std::string_view subtype;  // fit for a message
  std::string_view location;
};

void for_each_annotation(Context& ctx, support::FunctionRef<void(const Annotation&)> visitor) {
  for (const PageView& page : ctx.pages()) {
    for (const Dict& dict : page.annotations) {
      const auto subtype = ctx.get<Name>(dict, "Subtype");
      visitor(
          {dict, subtype.has_value(), subtype ? display_name(*subtype) : "unknown", page.location});
    }
  }
}

std::optional<uint32_t> flags_of(Context& ctx, const Annotation& annotation) {
  // The conversion to unsigned keeps the bit pattern, so a negative F such as -1 has all flags
  // set. Without a readable integer there is no value, which callers must tell apart from 0.
  return ctx.get<int32_t>(annotation.dict, "F");
}

// The field type is inherited.
bool is_button(Context& ctx, const Dict& widget) {
  // Bounds the climb, so that a Parent chain that loops comes to an end. The widget itself and at
  // most 50 ancestors are looked at; the nearest FT decides, even if it is not Btn.
  constexpr int kMaxAncestors = 50;
  std::optional<Dict> field = widget;
  for (int i = 0; field && i <= kMaxAncestors; ++i) {
    if (const auto type = ctx.get<Name>(*field, "FT")) return *type == "Btn";
    field = ctx.get<Dict>(*field, "Parent");
  }
  return false;
}

void check_appearance(Context& ctx, const Annotation& annotation) {
  const auto fault = [&](std::string_view text) {
    ctx.error_at(kAppearanceRule, annotation.location, "{} annotation {}", annotation.subtype,
                 text);
  };
  const auto entry = ctx.get(annotation.dict, "AP");
  const Dict* appearances = entry ? entry->get_if<Dict>() : nullptr;
  // Null when AP is missing, is no dictionary or lacks N, so that the tests for Dict and Stream at
  // the end both fail and no second fault is reported for the same gap.
  const Object normal = appearances ? ctx.get(*appearances, "N").value_or(Object()) : Object();

  if (appearances) {
    if (normal.is_null()) fault("/AP missing /N (normal appearance)");
    if (appearances->contains_key("R") || appearances->contains_key("D")) {
      // The presence of the key is enough, even if N is in order.
      fault("/AP has entries other than /N (rollover/down appearances not allowed)");
    }
  } else if (needs_appearance(ctx, annotation.dict)) {
    fault("missing /AP (appearance dict)");
  }

  // A missing opacity counts as 1. Only part 1 insists on full opacity, so 0.5 is a fault there
  // and is ignored from part 2 on.
  const double opacity = ctx.get<double>(annotation.dict, "CA").value_or(1);
  if (ctx.part() == 1 && std::abs(opacity - 1) > std::numeric_limits<double>::epsilon()) {
    fault(fmt::format("/CA is {} (must be 1.0)", support::format_shortest(opacity)));
  }

  // A button has one appearance per state and so needs a dictionary of streams, while other
  // annotations need a single stream. With N << >> a text field is at fault and a button is not.
  if (annotation.subtype != "Widget" || !is_button(ctx, annotation.dict)) {
    if (normal.is<Dict>()) fault("/AP /N must be a stream, not a subdictionary");
  } else if (normal.is<Stream>()) {
    ctx.error_at(kAppearanceRule, annotation.location,
                 "Widget/Btn annotation /AP /N must be a subdictionary, not a stream");
  }
}

// RichMedia is refused only within part 4, outside A4e. FileAttachment is refused here only in
// part 4 outside A4f; for part 1 the caller has its own branch and message.
bool is_forbidden_subtype(const Context& ctx, std::string_view subtype) {
  if (subtype == "3D") return ctx.level() != PdfALevel::A4e;
  if (subtype == "RichMedia") return ctx.part() == 4 && ctx.level() != PdfALevel::A4e;
  if (subtype == "FileAttachment") return ctx.part() == 4 && ctx.level() != PdfALevel::A4f;
  return is_one_of(subtype, {"Sound", "Movie", "Screen"});
}

// ISO 32000-2, table 171.
bool is_defined_subtype(std::string_view subtype) {
  return is_one_of(
      subtype, {"Text",    "Link",     "FreeText",   "Line",        "Square",         "Circle",
                "Polygon", "PolyLine", "Highlight",  "Underline",   "Squiggly",       "StrikeOut",
                "Stamp",   "Caret",    "Ink",        "Popup",       "FileAttachment", "Sound",
                "Movie",   "Screen",   "Widget",     "PrinterMark", "TrapNet",        "Watermark",
                "3D",      "Redact",   "Projection", "RichMedia"});
}

}  // namespace

void check_annotation_flags(Context& ctx) {
  const std::string_view rule = ctx.part() == 1 ? "6.5.3" : "6.3.2";
  for_each_annotation(ctx, [&](const Annotation& annotation) {
    // A popup may lack F or the Print flag, but the flags that hide an annotation are still
    // refused when it has them.
    const bool must_print = annotation.subtype != "Popup";
    const auto flags = flags_of(ctx, annotation);
    if (!flags) {
      if (!must_print) return;
      ctx.error_at(rule, annotation.location, "{} annotation missing required /F key",
                   annotation.subtype);
    } else if (*flags & (kInvisible | kHidden | kNoView | kToggleNoView) ||
               (must_print && !(*flags & kPrint))) {
      // F 292 ends here although Print is set, because NoView and ToggleNoView are set too; the
      // message shows it as 0x124.
      ctx.error_at(rule, annotation.location,
                   "Annotation /F flags {:#x}: Print must be set, "
                   "Hidden/Invisible/NoView/ToggleNoView must be clear",
                   *flags);
    }
  });
}

void check_annotation_appearance(Context& ctx) {
  for_each_annotation(ctx, [&](const Annotation& annotation) {
    if (!is_one_of(annotation.subtype, {"Popup", "Link"})) check_appearance(ctx, annotation);
  });
}

void check_annotation_subtypes_deep(Context& ctx) {
  const std::string_view rule = ctx.part() == 1 ? "6.5.2" : "6.3.1";
  for_each_annotation(ctx, [&](const Annotation& annotation) {
    const auto& [dict, has_subtype, subtype, location] = annotation;
    // Without this, part 4 would report the placeholder "unknown" as an undefined type.
    if (!has_subtype) return;
    // Tested before the list of defined types, since Sound, Movie and Screen are defined and yet
    // forbidden.
    if (is_forbidden_subtype(ctx, subtype)) {
      ctx.error_at(rule, location, "Annotation type {} forbidden in PDF/A-{}", subtype, ctx.part());
    } else if (subtype == "FileAttachment" && ctx.part() == 1) {
      ctx.error_at(rule, location, "FileAttachment annotation forbidden in PDF/A-1");
    } else if (ctx.part() == 4 && !is_defined_subtype(subtype)) {
      ctx.error_at(rule, location,
                   "Annotation type /{} is not defined in ISO 32000-2:2020 (§6.3.1)", subtype);
    }
  });
}

void check_annotation_flags_deep(Context& ctx) {
  const int part = ctx.part();
  for_each_annotation(ctx, [&](const Annotation& annotation) {
    // A missing F counts as no flags here; its absence is the concern of check_annotation_flags.
    const uint32_t flags = flags_of(ctx, annotation).value_or(0);
    if (part > 1 && annotation.subtype == "Widget" && flags & kHidden && flags & kPrint) {
      ctx.error_at("6.3.2", annotation.location,
                   "Widget annotation has both Hidden and Print flags set");
    }
  });
  // Below part 4 the key alone is an error, even with an empty dictionary. In part 4 it depends on
  // the triggers: E is accepted, WC is not.
  if (part == 4 ? has_automatic_trigger(ctx, ctx.catalog()) : ctx.catalog().contains_key("AA")) {
    ctx.error("6.1.6.1", "Document Catalog contains forbidden /AA entry");
  }
}

}  // namespace pdf_compliance::check
