// Names that are shown to people must be UTF-8: those of fonts, colorants and structure types.
#include "base/support/utf.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/object_walk.h"
#include "verify/pdf-compliance/check/structure/elements.h"

namespace pdf_compliance::check {
namespace {

// U+0000 is valid UTF-8, so a zero byte needs a test of its own. A name that is absent is not
// malformed.
bool is_malformed(const std::optional<Name>& name) {
  return name && (name->view().find('\0') != std::string_view::npos ||
                  !support::is_valid_utf8(name->view()));
}

bool has_malformed_colorant(const Array& space) {
  // As written, so that the arrays of references are not loaded.
  const auto first = space.raw_iter<Name>().next();
  // Arrays that start with a reference or with something other than a name are not taken for
  // colour spaces.
  if (!first || !first->direct()) return false;
  // A Separation has its one name at index 1, where DeviceN has an array of them: [/DeviceN [/Red
  // /#FF]] is malformed because of its second colorant, the lone byte FF.
  if (*first->direct() == "Separation") return is_malformed(space.get<Name>(1));
  if (*first->direct() != "DeviceN") return false;
  for (const Name& colorant : space.get<Array>(1).value_or(Array()).filter<Name>()) {
    if (is_malformed(colorant)) return true;
  }
  return false;
}

bool has_malformed_name(Context& ctx, const Object& value) {
  if (const Array* array = value.get_if<Array>()) return has_malformed_colorant(*array);
  const Dict* dict = value.get_if<Dict>();
  return dict && (is_malformed(ctx.get<Name>(*dict, "BaseFont")) ||
                  is_malformed(ctx.get<Name>(*dict, "FontName")));
}

}  // namespace

void check_name_utf8_cached(Context& ctx) {
  // Without the object list nothing is checked, not even the structure types, which do not come
  // from it.
  if (ctx.objects().empty()) return;
  // Gathered over all the sources, so that a document gets one error however many names are
  // malformed.
  bool found = false;
  for (const auto& [id, object] : ctx.objects()) {
    for_each_nested_value(object,
                          [&](const Object& value) { found |= has_malformed_name(ctx, value); });
  }
  for (const StructureElement& element : structure_elements(ctx)) {
    found |= is_malformed(element.type);
  }
  // Both sides of a mapping are names of structure types, so either can be at fault.
  for (const auto& [type, role] : role_map(ctx)) found |= is_malformed(type) || is_malformed(role);
  if (found) ctx.error("6.1.7-names", "Name value is not a valid UTF-8 sequence");
}

}  // namespace pdf_compliance::check
