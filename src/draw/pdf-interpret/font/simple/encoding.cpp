/*
 * Works out which glyph name a one-byte code stands for from a font's /Encoding entry. The
 * constructor settles the base encoding first and then reads /Differences on top of it; lookups
 * ask the differences first and the base second.
 */
#include "draw/pdf-interpret/font/simple/encoding.h"

#include "base/support/log.h"
#include "model/pdf-syntax/differences.h"

namespace pdf_interpret::font {
namespace {

using font_data::Encoding;
using pdf_syntax::Name;

Encoding get_encoding_base(const std::optional<Name>& name) {
  if (!name) return Encoding::BuiltIn;
  if (*name == "StandardEncoding") return Encoding::Standard;
  if (const auto encoding = font_data::predefined_encoding(name->view())) return *encoding;
  LOG_WARN("Unknown font encoding {}", name->as_str());
  return Encoding::BuiltIn;
}

}  // namespace

FontEncoding::FontEncoding(const pdf_syntax::Dict& font) {
  const auto dict = font.get<pdf_syntax::Dict>("Encoding");
  // /Encoding may be a dictionary with the base inside it, or the name of the base itself.
  base_ = get_encoding_base(dict ? dict->get<Name>("BaseEncoding") : font.get<Name>("Encoding"));
  if (!dict) return;
  if (const auto differences = dict->get<pdf_syntax::Array>("Differences")) {
    read_differences(*differences);
  }
}

void FontEncoding::read_differences(const pdf_syntax::Array& differences) {
  pdf_syntax::for_each_difference(differences.filter(), [&](uint8_t code, const Name& name) {
    // Zero marks a code without a difference, so the first one read gets place 1 and lives in
    // names_[0]. A code listed twice keeps its place, and the later name wins.
    if (places_[code] == 0) {
      names_.emplace_back();
      places_[code] = names_.size();
    }
    names_[places_[code] - 1] = name;
  });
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
