#include "verify/pdf-compliance/check/font_walk.h"

#include "base/support/utf.h"
#include "verify/pdf-compliance/check/resources.h"

namespace pdf_compliance::check {
namespace {

// The /Font dictionaries that a page reaches, each as often as it is reached.
std::vector<Entries<Dict>> font_lists(Context& ctx, const PageView& page) {
  const auto page_fonts = entries<Dict>(ctx, page.resources, "Font");
  std::vector<Entries<Dict>> lists = {page_fonts};
  const auto add_fonts_of = [&](const Dict& holder) {
    const std::optional<Dict>& resources = own_resources(ctx, holder);
    const auto fonts = resources ? entries<Dict>(ctx, *resources, "Font") : Entries<Dict>();
    if (!fonts.empty()) lists.push_back(fonts);
  };

  for (const auto& [name, form] : form_xobjects(ctx, page.resources)) add_fonts_of(form.dict());
  for (const auto& [name, pattern] : entries<Stream>(ctx, page.resources, "Pattern")) {
    add_fonts_of(pattern.dict());
  }
  for (const Dict& annotation : page.annotations) {
    for (const auto& [key, appearance] : entries<Stream>(ctx, annotation, "AP")) {
      add_fonts_of(appearance.dict());
    }
  }
  for (const auto& [name, font] : page_fonts) {
    if (font.get<Name>("Subtype") == "Type3") add_fonts_of(font);
  }
  return lists;
}

}  // namespace

void for_each_font(Context& ctx, support::FunctionRef<void(const FontVisit& visit)> visitor) {
  for (const PageView& page : ctx.first_pages()) {
    for (const Entries<Dict> fonts : ctx.memo(&page, [&] { return font_lists(ctx, page); })) {
      for (const auto& [name, font] : fonts) {
        visitor({font, support::is_valid_utf8(name) ? name.view() : "<invalid>", page});
      }
    }
  }
}

}  // namespace pdf_compliance::check
