// What the document paints: the one notion of "used" that all checks share. It follows the content
// of the pages and the appearances of their annotations through forms, tiling patterns, soft masks
// and Type 3 glyphs, however deep they lie. One walk serves all checks. What pages share below
// their own content is walked, and belongs to, the first of them only.
#pragma once

#include "verify/pdf-compliance/check/colour/coverage.h"
#include "verify/pdf-compliance/check/usage/content_use.h"

namespace pdf_compliance::check {

using Showings = std::span<const Showing* const>;

// One content stream, where it is painted.
struct Painted {
  // The dictionary of the stream, or of the page.
  const Dict& dict() const { return stream ? stream->dict() : page->dict; }

  PaintKind kind;
  const PageView* page;
  const Stream* stream;  // null for the page's own content
  // In the resources of its painter: the key of a form, of a pattern, of the graphics state with a
  // soft mask or of a Type 3 font. For an appearance, "N", "R" or "D".
  std::string_view name;
  std::string_view member;  // the state of an appearance, or the name of a glyph
  const Dict* resources;    // in force inside it
  Coverage outer;           // where it is painted
  Coverage cover;           // inside it
  const ContentUse* use;
  bool is_intact;
};

// "page 3" for the page's own content, and otherwise as "page 3/XObject".
std::string location_of(const Painted& content);

// Visits all that the page paints: first its own content, then what that calls for, and then what
// lies deeper.
void for_each_painted(Context& ctx, const PageView& page,
                      support::FunctionRef<void(const Painted& content)> visitor);
// The forms among them. Those that the page itself paints come in the order of their names.
void for_each_painted_form(Context& ctx, const PageView& page,
                           support::FunctionRef<void(const Painted& form)> visitor);

// The text of a page. That of its own content comes first.
Showings showings(Context& ctx, const PageView& page);

struct FontVisit {
  const Dict& font;
  std::string_view name;  // its key in the resources, or "<invalid>" if that is not UTF-8
  const PageView& page;
  Showings showings;     // those with this font on that page
  bool may_be_rendered;  // false if all of them are invisible
};

// Visits each font that text is shown with, once for every page that shows it. The descendant of a
// Type 0 font is not visited on its own. Keep costly results by `identity(visit.font)`.
void for_each_font(Context& ctx, support::FunctionRef<void(const FontVisit& visit)> visitor);

// The names of the graphics states by which it overprints ICCBased CMYK with an OPM of 1.
const std::set<std::string_view>& forbidden_overprints(Context& ctx, const PageView& page);

// Whether anything that the document paints uses that font, glyph, XObject, graphics state, pattern
// or shading, or a colour space with that profile.
bool is_used(Context& ctx, Identity resource);
template <typename T>
bool is_used(Context& ctx, const T& resource) {
  return is_used(ctx, identity(resource));
}

// The first result of `judge(showing)` that holds a value, or null. Each call site judges a showing
// only once, so the result must depend on nothing else.
template <typename Judge>
const auto* first_fault(Context& ctx, Showings list, Judge judge) {
  const typename decltype(judge(*list[0]))::value_type* fault = nullptr;
  for (const Showing* showing : list) {
    if (const auto& result = ctx.memo(showing, [&] { return judge(*showing); })) {
      fault = &*result;
      break;
    }
  }
  return fault;
}

}  // namespace pdf_compliance::check
