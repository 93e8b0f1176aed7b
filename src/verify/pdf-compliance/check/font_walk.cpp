#include "verify/pdf-compliance/check/font_walk.h"

#include <unordered_set>

#include "base/support/utf.h"
#include "verify/pdf-compliance/check/resources.h"

namespace pdf_compliance::check {
namespace {

using FontLists = std::vector<Entries<Dict>>;

// Where every form shares the resources of every page, the visits would grow with the cube of the
// document, only to repeat a page's findings word for word.
FontLists without_many_repeats(FontLists lists) {
  constexpr size_t kMaxWithRepeats = 64;
  if (lists.size() <= kMaxWithRepeats) return lists;
  std::unordered_set<const void*> seen;
  std::erase_if(lists, [&](Entries<Dict> fonts) { return !seen.insert(fonts.data()).second; });
  lists.shrink_to_fit();
  return lists;
}

void add_fonts_of(Context& ctx, const Dict& holder, FontLists& lists) {
  const std::optional<Dict>& resources = own_resources(ctx, holder);
  const auto fonts = resources ? entries<Dict>(ctx, *resources, "Font") : Entries<Dict>();
  if (!fonts.empty()) lists.push_back(fonts);
}

// Many pages may share a long list of forms, so each list is searched once.
void add_fonts_of(Context& ctx, Entries<Stream> streams, FontLists& lists) {
  const FontLists& found = ctx.memo(streams.data(), [&] {
    FontLists of_streams;
    for (const auto& [name, stream] : streams) add_fonts_of(ctx, stream.dict(), of_streams);
    return without_many_repeats(std::move(of_streams));
  });
  spend_memory(std::span(found).size_bytes());
  lists.insert(lists.end(), found.begin(), found.end());
}

// The /Font dictionaries that a page reaches, each as often as it is reached unless they are many.
FontLists font_lists(Context& ctx, const PageView& page) {
  const auto page_fonts = entries<Dict>(ctx, page.resources, "Font");
  FontLists lists = {page_fonts};
  add_fonts_of(ctx, form_xobjects(ctx, page.resources), lists);
  add_fonts_of(ctx, entries<Stream>(ctx, page.resources, "Pattern"), lists);
  for (const Dict& annotation : page.annotations) {
    add_fonts_of(ctx, entries<Stream>(ctx, annotation, "AP"), lists);
  }
  for (const auto& [name, font] : page_fonts) {
    if (font.get<Name>("Subtype") == "Type3") add_fonts_of(ctx, font, lists);
  }
  return without_many_repeats(std::move(lists));
}

}  // namespace

void for_each_font(Context& ctx, support::FunctionRef<void(const FontVisit& visit)> visitor) {
  for (const PageView& page : ctx.first_pages()) {
    for (const Entries<Dict> fonts : ctx.memo(&page, [&] { return font_lists(ctx, page); })) {
      for (const auto& [name, font] : fonts) {
        spend_work(50 + name.size());
        visitor({font, support::is_valid_utf8(name) ? name.view() : "<invalid>", page});
      }
    }
  }
}

}  // namespace pdf_compliance::check
