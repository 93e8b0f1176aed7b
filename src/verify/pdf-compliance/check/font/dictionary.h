// What the dictionaries of a font say. A "font" here may also be a descendant CIDFont.
#pragma once

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

inline bool has_subtype(const Dict& font, std::string_view subtype) {
  return font.get<Name>("Subtype") == subtype;
}
// Type1 or MMType1.
bool is_type1(const Dict& font);

// Its BaseFont, or `fallback` if that is no name in UTF-8.
std::string base_name(const Dict& font, std::string_view fallback = {});
// Whether the name starts with a tag such as "ABCDEF+".
bool is_subset_name(std::string_view name);

// Null if it has none.
const Dict* descriptor_of(Context& ctx, const Dict& font);
template <typename T>
std::optional<T> descriptor_entry(Context& ctx, const Dict& font, std::string_view key) {
  const Dict* descriptor = descriptor_of(ctx, font);
  return descriptor ? ctx.get<T>(*descriptor, key) : std::nullopt;
}
bool is_symbolic(Context& ctx, const Dict& font);

// The first of FontFile, FontFile2 and FontFile3 that is a stream.
std::optional<Stream> font_file(Context& ctx, const Dict& font);
inline bool font_has_embedding(Context& ctx, const Dict& font) {
  return font_file(ctx, font).has_value();
}

// Its DescendantFonts, up to the first that is no dictionary.
std::span<const Dict> descendants(Context& ctx, const Dict& font);

}  // namespace pdf_compliance::check
