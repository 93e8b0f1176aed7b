// Every boundary of a page is from 3 to 14400 units wide and high.
#include <cmath>

#include "model/pdf-syntax/page/page.h"
#include "verify/pdf-compliance/check/checks.h"

namespace pdf_compliance::check {
namespace {

constexpr std::string_view kBoundaryRule = "6.1.13";

// The corners may come in any order, as only the distances count: [14400 3 0 0] is 14400 wide and
// 3 high. Both limits are themselves allowed, so this box passes.
struct BoxSize {
  explicit BoxSize(const pdf_syntax::Rect& box)
      : width(std::abs(box.x1 - box.x0)), height(std::abs(box.y1 - box.y0)) {}

  bool is_too_small() const { return width < 3 || height < 3; }
  bool is_too_large() const { return width > 14400 || height > 14400; }

  double width;
  double height;
};

// The two tests are independent, since a box can fail both: one of 2 by 20000 units gives two
// errors.
void check_boundary(Context& ctx, const PageView& page, std::string_view key,
                    const pdf_syntax::Rect& box) {
  const BoxSize size(box);
  if (size.is_too_small()) {
    ctx.error_at(kBoundaryRule, page.location, "{} {:.1f}x{:.1f} less than 3 units", key,
                 size.width, size.height);
  }
  if (size.is_too_large()) {
    ctx.error_at(kBoundaryRule, page.location, "{} {:.0f}x{:.0f} exceeds 14400 units", key,
                 size.width, size.height);
  }
}

// False if the page has no such entry of four numbers.
bool check_own_boundary(Context& ctx, const PageView& page, std::string_view key) {
  // Looks at the page's own dictionary only. An inherited box is left to the caller.
  const auto array = ctx.get<Array>(page.dict, key);
  if (!array) return false;
  auto numbers = array->iter<double>();
  const auto x0 = numbers.next(), y0 = numbers.next(), x1 = numbers.next(), y1 = numbers.next();
  // Exactly four numbers are wanted, so a fifth refuses the entry as a missing one does.
  if (!x0 || !y0 || !x1 || !y1 || numbers.next()) return false;
  check_boundary(ctx, page, key, {*x0, *y0, *x1, *y1});
  return true;
}

}  // namespace

// Measures the media box alone; check_all_page_boundaries measures the other boxes as well, and
// words its errors by the key.
void check_page_boundary_sizes(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    const BoxSize size(page.page.media_box());
    if (size.is_too_small()) {
      ctx.error_at(kBoundaryRule, page.location,
                   "Page boundary {:.1f}x{:.1f} is less than minimum 3 units", size.width,
                   size.height);
    }
    if (size.is_too_large()) {
      ctx.error_at(kBoundaryRule, page.location,
                   "Page boundary {:.0f}x{:.0f} exceeds maximum 14400 units", size.width,
                   size.height);
    }
  }
}

void check_all_page_boundaries(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    check_boundary(ctx, page, "MediaBox", page.page.media_box());
    // A crop box that is stated nowhere equals the media box.
    if (!check_own_boundary(ctx, page, "CropBox") &&
        page.page.crop_box() != page.page.media_box()) {
      // Reached by a crop box inherited from the page tree. With a media box of 9 by 9 and an
      // inherited crop box of 2 by 2, the page states neither, yet the crop box is reported.
      check_boundary(ctx, page, "CropBox", page.page.crop_box());
    }
    // These three are not inherited, so a page without its own has nothing to measure and the
    // result can be ignored.
    for (const auto key : {"BleedBox", "TrimBox", "ArtBox"}) check_own_boundary(ctx, page, key);
  }
}

}  // namespace pdf_compliance::check
