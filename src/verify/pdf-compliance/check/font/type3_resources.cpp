// A glyph procedure may name only the resources of its own font.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/content.h"
#include "verify/pdf-compliance/check/font/dictionary.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

// A name counts as declared if any of these categories has it, whichever operator uses it.
constexpr std::string_view kCategories[] = {"ColorSpace", "Font",    "XObject",
                                            "ExtGState",  "Shading", "Pattern"};
// The operands that `cs` and `CS` take without an entry in the ColorSpace resources.
constexpr std::string_view kPlainSpaces[] = {"DeviceGray", "DeviceRGB", "DeviceCMYK", "Pattern"};

struct UndeclaredUse {
  Name glyph;
  Name resource;
  std::string operator_name;
};

// Operands are counted back from the operator, starting at 0. `Tf` follows a name and a size, as
// in "/F1 12 Tf", so its name is operand 1, while the other operators have theirs last.
std::optional<std::string_view> named_resource(const Operation& operation) {
  if (operation.name == "Tf") return operation.name_operand(1);
  const auto name = operation.name_operand();
  if (operation.name == "Do" || operation.name == "gs" || operation.name == "sh") return name;
  const bool sets_space = operation.name == "cs" || operation.name == "CS";
  return sets_space && name && std::ranges::count(kPlainSpaces, *name) == 0 ? name : std::nullopt;
}

// The first of each glyph.
std::vector<UndeclaredUse> undeclared_uses(Context& ctx, const Dict& font) {
  // A font without resources of its own gets an empty dictionary, so that every resource its
  // glyphs name counts as undeclared.
  const Dict resources = own_resources(ctx, font).value_or(Dict());
  const auto is_declared = [&](std::string_view name) {
    return std::ranges::any_of(kCategories, [&](std::string_view category) {
      return find(entries<Object>(ctx, resources, category), name) != nullptr;
    });
  };
  std::vector<UndeclaredUse> uses;
  for (const auto& [glyph, procedure] : entries<Stream>(ctx, font, "CharProcs")) {
    const auto content = content_of(ctx, procedure);
    if (!content) continue;
    // Charged by the size of the content before the operations are walked, so a large procedure
    // counts against the work limit even if its first operation ends the loop.
    spend_work(kWorkPerContentByte * content->size());
    for (const Operation& operation : content->operations()) {
      if (const auto name = named_resource(operation); name && !is_declared(*name)) {
        uses.push_back({glyph, Name(*name), std::string(operation.name)});
        // One entry for each glyph keeps a procedure that repeats the same name from flooding the
        // report.
        break;
      }
    }
  }
  return uses;
}

}  // namespace

void check_type3_charproc_resources(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    for (const Entry<Dict>& font : entries<Dict>(ctx, page.resources, "Font")) {
      if (!has_subtype(font.value, "Type3") || !is_used(ctx, font.value)) continue;
      // The uses depend on the font alone and are memoized by its identity: a font that three
      // pages list is searched once and reported on each of the three.
      const auto find_uses = [&] { return undeclared_uses(ctx, font.value); };
      for (const UndeclaredUse& use : ctx.memo(identity(font.value), find_uses)) {
        ctx.error_at("6.2.2", page.location,
                     "Type3 font {} CharProc {}: resource /{} used via '{}' not declared in font "
                     "/Resources (inherited from page — §6.2.2 T2)",
                     display_name(font.name), display_name(use.glyph), use.resource.view(),
                     use.operator_name);
      }
    }
  }
}

}  // namespace pdf_compliance::check
