#pragma once

#include "fonts/cff-parser/table.h"
#include "fonts/pdf-font/font/type1/table.h"
#include "fonts/sfnt/face.h"
#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

using GlyphId = uint16_t;

// An embedded font program of any format. Lookups never give .notdef: they find nothing instead.
// Widths are rounded thousandths of an em. Belongs to one thread.
class FontProgram {
 public:
  // An OpenType font counts as what its outlines are.
  enum class Format : uint8_t { Type1, Cff, TrueType };

  // The data decide on the format. Null if they are no font.
  static std::shared_ptr<const FontProgram> parse(std::shared_ptr<const ByteVector> data);

  Format format() const { return type1_ ? Format::Type1 : cff_ ? Format::Cff : Format::TrueType; }
  std::string_view format_name() const;
  // Null unless the program is a TrueType or OpenType font.
  const sfnt::Face* face() const { return face_ ? &*face_ : nullptr; }
  size_t memory_size() const { return data_->size(); }

  // These need a Type 1 or a name-keyed CFF program.
  bool has_glyph_names() const { return type1_ || (cff_ && !cff_->is_cid_keyed()); }
  std::vector<std::string_view> glyph_names() const;
  std::optional<std::string_view> built_in_name(uint8_t code) const;
  std::optional<GlyphId> glyph_by_name(std::string_view name) const;

  bool is_cid_keyed() const { return cff_ && cff_->is_cid_keyed(); }
  // Through the charset of a CID-keyed program. In any other, a CID is a glyph's index.
  std::optional<GlyphId> glyph_by_cid(uint32_t cid) const;
  // True for a TrueType glyph without data: a space, or one that subsetting has emptied.
  bool is_blank(GlyphId glyph) const;

  std::optional<int32_t> width(GlyphId glyph) const;
  std::optional<int32_t> notdef_width() const;
  // Whether a declared width is near enough to one of this program's.
  bool agrees(int32_t own, int32_t declared) const;

 private:
  std::optional<int32_t> measure(GlyphId glyph) const;

  std::shared_ptr<const ByteVector> data_;
  std::optional<sfnt::Face> face_;
  std::optional<pdf_font::font::type1::Table> type1_;
  std::optional<cff_parser::cff::Table> cff_;
  // Measuring may mean running a charstring.
  mutable std::unordered_map<GlyphId, std::optional<int32_t>> widths_;
};

// That of a simple font or a CIDFont, parsed once while memory allows. Null if there is none that
// can be read.
std::shared_ptr<const FontProgram> program_of(Context& ctx, const Dict& font);

}  // namespace pdf_compliance::check
