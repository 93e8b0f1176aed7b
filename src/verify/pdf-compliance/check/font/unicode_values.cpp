// The characters that a ToUnicode CMap must not give.
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/font/unicode_map.h"
#include "verify/pdf-compliance/check/graph.h"
#include "verify/pdf-compliance/check/object_walk.h"
#include "verify/pdf-compliance/check/resources.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

// The length is given because the text starts with NUL, at which a view made from the pointer
// alone would end.
constexpr std::u16string_view kForbidden(u"\0\xFEFF\xFFFE", 3);
// All of C0 but NUL, tab, line feed and carriage return.
constexpr std::u16string_view kControls =
    u"\1\2\3\4\5\6\7\10\13\14\16\17\20\21\22\23\24\25\26\27\30\31\32\33\34\35\36\37";

// The units are a template argument, which gives each set a lambda type of its own; the key handed
// to the memo is only the font and does not tell the sets apart.
template <const std::u16string_view& Units>
std::optional<uint32_t> mapped_value(Context& ctx, const Dict& font) {
  return ctx.memo(identity(font), [&]() -> std::optional<uint32_t> {
    const auto map = unicode_map_of(ctx, font);
    return map ? map->find_any(Units) : std::nullopt;
  });
}

std::optional<uint32_t> unexplained_private_use(Context& ctx, const Showing& showing) {
  // Text with ActualText is already explained, so its map is not even fetched.
  const auto map = showing.has_actual_text ? nullptr : unicode_map_of(ctx, showing.font);
  if (!map) return std::nullopt;
  for (const ShownCode& shown : showing.codes) {
    // Going to UTF-32 joins surrogate pairs, so private-use characters beyond the first plane are
    // found as well: DB80 DC00 becomes U+F0000. A code that is not covered gives an empty text and
    // is passed over.
    for (const char32_t c : support::to_utf32(support::utf16_to_utf8(map->text_of(shown.code)))) {
      if (support::is_private_use(c)) return c;
    }
  }
  return std::nullopt;
}

// Spares the decoding of images, forms, font programs, profiles and the like.
bool may_be_cmap(const Dict& dict) {
  // A /Type settles the matter alone. Only a stream without one is judged by the keys below.
  if (dict.contains_key("Type")) return dict.get<Name>("Type") == "CMap";
  constexpr std::string_view kForeignKeys[] = {"Subtype", "Length1", "N",
                                               "Params",  "BBox",    "Width"};
  return std::ranges::none_of(kForeignKeys, [&](auto key) { return dict.contains_key(key); });
}

// Those that only a UseCMap names, and those of fonts that show nothing.
void check_remaining_cmaps(Context& ctx, VisitedSet& seen) {
  // Page contents, glyph procedures and embedded files need not say what they are.
  for (const PageView& page : ctx.pages()) {
    // Marking a stream as seen is what excludes it from the loop over the candidates at the end.
    for (const Dict& content : linked_dicts(ctx, page.dict, "Contents")) seen.insert(content);
  }
  // Candidates are gathered first and judged later, because the dictionary that marks a stream as
  // an embedded file or glyph procedure may come after the stream in the walk.
  std::vector<Stream> candidates;
  for_each_object(ctx, [&](const Object& object) {
    if (const auto* stream = object.get_if<Stream>(); stream && may_be_cmap(stream->dict())) {
      spend_memory(sizeof(Stream));
      candidates.push_back(*stream);
    }
    const auto* dict = object.get_if<Dict>();
    if (!dict) return;
    for (const std::string_view key : {"EF", "CharProcs"}) {
      for (const auto& [name, stream] : entries<Stream>(ctx, *dict, key)) seen.insert(stream);
    }
  });
  for (const Stream& stream : candidates) {
    // `insert` tells whether the stream is new, so those already judged with a font, those
    // excluded above and repeats are not decoded.
    const auto data = seen.insert(stream) ? decode(stream) : std::nullopt;
    if (!data) continue;
    // A stream that is no CMap has no "beginbf" sections and gives an empty map, in which nothing
    // is found. The map is a temporary and does not enter the shared cache.
    if (const auto value = UnicodeMap(support::as_text(*data)).find_any(kForbidden)) {
      // The first fault ends the check, so the document gets one such error at most.
      return ctx.error("6.2.11.7.2",
                       "ToUnicode CMap (via UseCMap chain) contains forbidden mapping to U+{:04X}",
                       uint32_t{*value});
    }
  }
}

}  // namespace

void check_tounicode_values(Context& ctx) {
  VisitedSet seen;
  const auto judge = [&](const Showing& showing) { return unexplained_private_use(ctx, showing); };
  for_each_font(ctx, [&](const FontVisit& visit) {
    const auto stream = ctx.get<Stream>(visit.font, "ToUnicode");
    if (!stream) return;
    // Marked before it is judged, so that `check_remaining_cmaps` does not report the same stream
    // again. That call must therefore come after all fonts have been visited.
    seen.insert(*stream);
    if (const auto value = mapped_value<kForbidden>(ctx, visit.font)) {
      // A font with a forbidden value is not searched for private-use characters as well.
      return ctx.error_at("6.2.11.7.2", visit.page.location,
                          "Font {} ToUnicode CMap contains forbidden U+{:04X}", visit.name, *value);
    }
    if (!needs_actual_text(ctx.level())) return;
    // Unlike the test above, which searches the whole map, this one considers only codes that are
    // really shown.
    if (const uint32_t* value = first_fault(ctx, visit.showings, judge)) {
      ctx.error_at("6.2.11.7.3", visit.page.location, "Font {} ToUnicode CMap maps to PUA U+{:04X}",
                   visit.name, *value);
    }
  });
  check_remaining_cmaps(ctx, seen);
}

// Looks through all entries of the map, shown or not, and names only the first control character
// found. NUL is left to `check_tounicode_values`, which reports it as an error.
void check_tounicode_c0_forbidden(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    if (const auto value = mapped_value<kControls>(ctx, visit.font)) {
      ctx.warning_at("6.2.10.9", visit.page.location,
                     "Font {} ToUnicode maps to forbidden C0 codepoint U+{:04X}", visit.name,
                     *value);
    }
  });
}

}  // namespace pdf_compliance::check
