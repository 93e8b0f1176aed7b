#include "draw/pdf-interpret/font/simple/encoding.h"

#include "base/support/checked.h"
#include "base/support/log.h"

namespace pdf_interpret::font {
namespace {

using font_data::Encoding;
using pdf_syntax::Name;

Encoding get_encoding_base(const std::optional<Name>& name) {
  if (!name) return Encoding::BuiltIn;
  if (const auto encoding = font_data::predefined_encoding(name->view())) return *encoding;
  LOG_WARN("Unknown font encoding {}", name->as_str());
  return Encoding::Standard;
}

}  // namespace

FontEncoding::FontEncoding(const pdf_syntax::Dict& font) {
  const auto dict = font.get<pdf_syntax::Dict>("Encoding");
  base_ = get_encoding_base(dict ? dict->get<Name>("BaseEncoding") : font.get<Name>("Encoding"));
  if (!dict) return;
  if (const auto differences = dict->get<pdf_syntax::Array>("Differences")) {
    read_differences(*differences);
  }
}

void FontEncoding::read_differences(const pdf_syntax::Array& differences) {
  int64_t code = 0;
  for (const pdf_syntax::Object& element : differences.filter()) {
    if (const auto* number = element.get_if<pdf_syntax::Number>()) code = number->as_i64();
    const auto* name = element.get_if<Name>();
    if (name == nullptr) continue;
    if (std::in_range<uint8_t>(code)) {
      if (places_[code] == 0) {
        names_.emplace_back();
        places_[code] = names_.size();
      }
      names_[places_[code] - 1] = *name;
    }
    code = support::saturating_add(code, 1);
  }
}

std::optional<std::string_view> FontEncoding::difference(uint8_t code) const {
  if (places_[code] == 0) return std::nullopt;
  return names_[places_[code] - 1].view();
}

std::optional<std::string_view> FontEncoding::glyph_name(uint8_t code) const {
  if (const auto name = difference(code)) return name;
  return font_data::map_code(base_, code);
}

}  // namespace pdf_interpret::font
