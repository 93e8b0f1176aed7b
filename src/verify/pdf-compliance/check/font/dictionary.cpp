/*
 * Answers questions about font dictionaries for the other font checks. Descriptors and descendants
 * are memoized by the identity of the font, and the pointers and spans returned refer to those
 * memoized values.
 */
#include "verify/pdf-compliance/check/font/dictionary.h"

#include <algorithm>

#include "base/support/ascii.h"
#include "base/support/utf.h"

namespace pdf_compliance::check {

bool is_type1(const Dict& font) {
  return has_subtype(font, "Type1") || has_subtype(font, "MMType1");
}

std::string base_name(const Dict& font, std::string_view fallback) {
  const auto name = font.get<Name>("BaseFont");
  return std::string(name && support::is_valid_utf8(*name) ? name->view() : fallback);
}

bool is_subset_name(std::string_view name) {
  // At least one character must follow the plus: "ABCDEF+A" passes and "ABCDEF+" does not.
  return name.size() > 7 && name[6] == '+' &&
         std::ranges::all_of(name.substr(0, 6), support::is_ascii_upper);
}

const Dict* descriptor_of(Context& ctx, const Dict& font) {
  // Has to stay a reference, since the pointer returned would dangle if it led into a local copy.
  const auto& descriptor =
      ctx.memo(identity(font), [&] { return ctx.get<Dict>(font, "FontDescriptor"); });
  return descriptor ? &*descriptor : nullptr;
}

bool is_symbolic(Context& ctx, const Dict& font) {
  constexpr int64_t kSymbolic = 4;
  // Flags of 6 has the bit and 34 has not; missing Flags count as not symbolic.
  return (descriptor_entry<int64_t>(ctx, font, "Flags").value_or(0) & kSymbolic) != 0;
}

std::optional<Stream> font_file(Context& ctx, const Dict& font) {
  for (const std::string_view key : {"FontFile", "FontFile2", "FontFile3"}) {
    if (auto stream = descriptor_entry<Stream>(ctx, font, key)) return stream;
  }
  return std::nullopt;
}

std::span<const Dict> descendants(Context& ctx, const Dict& font) {
  return ctx.memo(identity(font), [&] {
    return ctx.get<Array>(font, "DescendantFonts").value_or(Array()).to_vector<Dict>();
  });
}

}  // namespace pdf_compliance::check
