/*
 * Reads an embedded font file and answers questions about its glyphs, names and widths. The first
 * byte of the data selects the parser, and which of type1_, cff_ and face_ that fills decides the
 * branch each later lookup takes. Widths are measured on first request and kept in the program.
 * Callers come in through program_of, which shares one parsed program among the fonts that use the
 * same file.
 */
#include "verify/pdf-compliance/check/font/program.h"

#include <algorithm>
#include <cmath>

#include "base/support/checked.h"
#include "verify/pdf-compliance/check/bounded_cache.h"
#include "verify/pdf-compliance/check/font/dictionary.h"

namespace pdf_compliance::check {
namespace {

constexpr std::string_view kNotdef = ".notdef";

// Holds up to 256 MiB, counted by the length of the font data and not by the size of the parsed
// tables.
struct Programs : BoundedCache<FontProgram> {
  Programs() : BoundedCache(size_t{256} << 20) {}
};

// Turns an advance into thousandths of an em: 1024 units at 2048 per em give 500, as does 500 with
// a Type 1 matrix entry of 0.001. Huge values saturate.
template <typename Advance>
std::optional<int32_t> scaled(std::optional<Advance> advance, double numerator,
                              double denominator = 1) {
  if (!advance) return std::nullopt;
  return support::saturate_cast<int32_t>(std::round(*advance * numerator * 1000 / denominator));
}

}  // namespace

std::shared_ptr<const FontProgram> FontProgram::parse(std::shared_ptr<const ByteVector> data) {
  if (!data || data->empty()) return nullptr;
  auto program = std::make_shared<FontProgram>();
  program->data_ = std::move(data);
  Bytes bytes = *program->data_;

  // Type 1 data start with "%!" as text, or with 0x80 as a segment marker.
  if (bytes[0] == '%' || bytes[0] == 0x80) {
    program->type1_ = pdf_font::font::type1::Table::parse(bytes);
    return program->type1_ ? program : nullptr;
  }
  // A bare CFF table starts with its major version, 1, so it skips the sfnt parser. For an
  // OpenType font, `bytes` is narrowed to its CFF table, while face_ stays set for its cmap.
  if (bytes[0] != 1) {
    program->face_ = sfnt::Face::parse(bytes);
    if (!program->face_) return nullptr;
    bytes = program->face_->table("CFF ");
    if (bytes.empty()) {
      // Zero units per em would later be a divisor in measure().
      const bool is_whole = program->face_->units_per_em() && program->face_->number_of_glyphs();
      return is_whole ? program : nullptr;
    }
  }
  program->cff_ = cff_parser::cff::Table::parse(bytes);
  return program->cff_ ? program : nullptr;
}

std::string_view FontProgram::format_name() const {
  return type1_ ? "Type1" : cff_ ? "CFF" : "TrueType";
}

std::vector<std::string_view> FontProgram::glyph_names() const {
  std::vector<std::string_view> names;
  if (type1_) names.assign(type1_->glyph_names().begin(), type1_->glyph_names().end());
  for (GlyphId glyph = 1; cff_ && glyph < cff_->number_of_glyphs(); ++glyph) {
    if (const auto name = cff_->glyph_name(glyph)) names.push_back(*name);
  }
  constexpr uint64_t kWorkPerName = 100;
  spend_work(kWorkPerName * names.size());
  std::erase(names, kNotdef);
  return names;
}

std::optional<std::string_view> FontProgram::built_in_name(uint8_t code) const {
  if (type1_) return type1_->code_to_string(code);
  const auto glyph = cff_ ? cff_->glyph_index(code) : std::nullopt;
  return glyph ? cff_->glyph_name(*glyph) : std::nullopt;
}

std::optional<GlyphId> FontProgram::glyph_by_name(std::string_view name) const {
  if (name == kNotdef) return std::nullopt;
  if (type1_) return type1_->charstring_index(name);
  const auto glyph = cff_ ? cff_->glyph_index_by_name(name) : std::nullopt;
  return glyph == 0 ? std::nullopt : glyph;
}

std::optional<GlyphId> FontProgram::glyph_by_cid(uint32_t cid) const {
  if (cid == 0 || cid > 0xFFFF || type1_) return std::nullopt;
  if (is_cid_keyed()) return cff_->glyph_index_by_cid(cid);
  // The index must lie below the glyph count: with 100 glyphs, CID 99 is found and CID 100 is not.
  const uint16_t count = cff_ ? cff_->number_of_glyphs() : face_->number_of_glyphs();
  return cid < count ? std::optional<GlyphId>(cid) : std::nullopt;
}

bool FontProgram::is_blank(GlyphId glyph) const {
  if (format() != Format::TrueType) return false;
  constexpr size_t kIndexToLocFormat = 51;  // its low byte
  const Bytes head = face_->table("head");
  const size_t size = head.size() > kIndexToLocFormat && head[kIndexToLocFormat] != 0 ? 4 : 2;
  // Glyph n lies between loca entries n and n + 1, so equal entries mean no data. With 2-byte
  // entries, glyph 3 compares bytes 6-7 with 8-9. A glyph outside the table counts as blank.
  const auto offsets = support::slice(face_->table("loca"), glyph * size, 2 * size);
  return !offsets || std::ranges::equal(offsets->first(size), offsets->last(size));
}

std::optional<int32_t> FontProgram::width(GlyphId glyph) const {
  const auto [entry, is_new] = widths_.try_emplace(glyph);
  // A width that cannot be found is kept too, so a failed measurement is not repeated.
  if (is_new) entry->second = measure(glyph);
  return entry->second;
}

std::optional<int32_t> FontProgram::measure(GlyphId glyph) const {
  if (type1_) {
    return scaled(type1_->glyph_width(type1_->glyph_names()[glyph]), type1_->font_matrix()[0]);
  }
  if (cff_) return scaled(cff_->glyph_width(glyph), cff_->glyph_matrix(glyph)[0]);
  return scaled(face_->glyph_advance(glyph), 1, face_->units_per_em());
}

std::optional<int32_t> FontProgram::notdef_width() const {
  // CFF and TrueType fix .notdef at index 0, but Type 1 has to find it by name, and glyph_by_name
  // would refuse that name.
  const auto glyph = type1_ ? type1_->charstring_index(kNotdef) : std::optional<GlyphId>(0);
  return glyph ? width(*glyph) : std::nullopt;
}

bool FontProgram::agrees(int32_t own, int32_t declared) const {
  // For a TrueType width of 500, a declared 502 agrees and 503 does not; other formats allow a
  // difference of 1. The 64-bit subtraction cannot overflow.
  return std::abs(int64_t{own} - declared) <= (format() == Format::TrueType ? 2 : 1);
}

std::shared_ptr<const FontProgram> program_of(Context& ctx, const Dict& font) {
  const auto file = font_file(ctx, font);
  if (!file) return nullptr;
  return ctx.shared<Programs>().get(
      identity(*file), [&] { return FontProgram::parse(ctx.decoded(*file)); },
      [](const FontProgram& program) { return program.memory_size(); });
}

}  // namespace pdf_compliance::check
