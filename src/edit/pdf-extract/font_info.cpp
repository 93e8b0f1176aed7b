/*
 * Works out which characters a search sees for a code of one font. The constructor reads the
 * encoding into two tables for one-byte codes, ligature names and unexplained glyphs. After that,
 * characters() has decode() consult them once for each code and keeps the answer, even if it is
 * that there is none.
 */
#include "edit/pdf-extract/font_info.h"

#include "base/support/utf.h"
#include "fonts/font-data/glyph_names.h"

namespace tavorine_extract::text {

using pdf_manip::Lookup;
using pdf_manip::text_run::Code;

FontInfo::FontInfo(const Lookup& font, bool has_lost_map)
    : has_lost_map_(has_lost_map), has_map_(!has_lost_map && font["ToUnicode"].stream()) {
  const auto subtype = font["Subtype"].name();
  if (subtype == "Type0") return;
  // Only a Type 1 program has an encoding of its own that names its glyphs.
  const Lookup encoding = font["Encoding"];
  const bool names_base = encoding.name() || encoding["BaseEncoding"];
  // All 256 codes start out unexplained here, and read_differences clears those whose glyph name
  // is known.
  if (subtype == "Type3" || (subtype == "TrueType" && !names_base)) is_unexplained_.set();
  read_differences(encoding["Differences"]);
}

void FontInfo::read_differences(const Lookup& differences) {
  // Starts past the table, so names before the first number are skipped. In [1 /ct /longst], /ct
  // gets code 1 and /longst code 2.
  uint64_t code = is_unexplained_.size();
  for (const Lookup& element : differences.elements()) {
    if (const auto first = element.integer()) code = *first;
    const auto name = element.name();
    if (!name || code >= is_unexplained_.size()) continue;
    if (name == "ct") named_ligatures_[code] = U"ct";
    if (name == "st" || name == "longst") named_ligatures_[code] = U"st";
    is_unexplained_[code] = !font_data::glyph_name_to_string(*name);
    ++code;
  }
}

const std::optional<std::u32string>& FontInfo::characters(const Code& code) {
  const auto [known, is_new] = decoded_.try_emplace(&code);
  if (is_new) known->second = decode(code);
  return known->second;
}

std::optional<std::u32string> FontInfo::decode(const Code& code) const {
  const auto named = named_ligatures_.find(code.value);
  // A ligature's name gives way to a map that has text for the code.
  if (named != named_ligatures_.end() && (!has_map_ || code.text.empty())) {
    return std::u32string(named->second);
  }
  const bool is_one_byte = code.length == 1;
  if (has_lost_map_ &&
      (code.text.empty() || !code.is_text_stated || (is_one_byte && is_unexplained_[code.value]))) {
    return std::nullopt;
  }
  // With no text stated, code 0x41 is taken for U+0041.
  if (!code.is_text_stated && is_one_byte && code.value >= ' ') {
    return std::u32string(1, code.value);
  }
  return support::to_utf32(code.text);
}

}  // namespace tavorine_extract::text
