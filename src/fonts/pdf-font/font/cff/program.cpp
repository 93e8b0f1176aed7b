/*
 * Finds the tables of a CFF font and answers lookups from them: names, codes and CIDs to glyphs,
 * and glyphs to their matrix and Private DICT. read() takes the parts common to both kinds of
 * font, then branches into a name-keyed or a CID-keyed path, which fills its own members and
 * leaves those of the other kind at their defaults. The lookups rely on this, telling the kinds
 * apart by is_cid_keyed_ or by an empty font_dicts_.
 */
#include "fonts/pdf-font/font/cff/program.h"

#include <algorithm>

#include "base/support/utf.h"
#include "fonts/pdf-font/font/cff/predefined.h"

namespace pdf_font::font::cff {
namespace {

using support::Bytes;

constexpr uint8_t kMajorVersion = 1;
constexpr uint8_t kMinHeaderSize = 4;
// FDSelect numbers font DICTs with one byte.
constexpr uint32_t kMaxFontDicts = 256;

// `subrs` stays absent if the DICT has none (then `has_subrs` is false) or they cannot be read.
struct PrivateDict {
  PrivateData data;
  bool has_subrs = false;
};

// Fails only if the range lies outside the program. Unreadable Subrs are no failure here:
// read_sid_metadata refuses the font for them, while font_dict keeps the DICT without subroutines.
std::optional<PrivateDict> read_private_dict(Bytes program, PrivateRange range) {
  const auto bytes = support::slice(program, range.offset, range.size);
  if (!bytes) return std::nullopt;
  const PrivateDictValues values = parse_private_dict(*bytes);
  PrivateDict dict{{values.default_width, values.nominal_width}, values.subrs_offset.has_value()};
  if (values.subrs_offset) {
    // The Subrs offset counts from the start of the Private DICT: with the DICT at 2000 and an
    // offset of 50, the INDEX is at 2050.
    dict.data.subrs = Index::parse_at(program, uint64_t{range.offset} + *values.subrs_offset);
  }
  return dict;
}

// Gives the matrix that applies `first`, then `second`. The loop multiplies the three pairs of
// `first` by the linear part of `second`, so a translation of 10 under a scale of 0.001 becomes
// 0.01. Only the last pair then takes the translation of `second`.
FontMatrix concatenate(const FontMatrix& first, const FontMatrix& second) {
  FontMatrix product{};
  for (size_t i = 0; i < product.size(); i += 2) {
    product[i] = first[i] * second[0] + first[i + 1] * second[2];
    product[i + 1] = first[i] * second[1] + first[i + 1] * second[3];
  }
  product[4] += second[4];
  product[5] += second[5];
  return product;
}

}  // namespace

bool Program::read(Bytes data) {
  data_ = data;
  support::BinaryReader reader(data);
  if (data.size() < kMinHeaderSize || data[0] != kMajorVersion) return false;
  if (!reader.seek(std::max(data[2], kMinHeaderSize))) return false;

  // Each parse leaves the reader where the next INDEX begins, so these four lines must keep the
  // order of the file.
  const auto names = Index::parse(reader);
  const auto top_dicts = Index::parse(reader);
  const auto strings = Index::parse(reader);
  const auto global_subrs = Index::parse(reader);
  if (!names || !top_dicts || !strings || !global_subrs) return false;
  strings_ = *strings;
  global_subrs_ = *global_subrs;

  const auto top = parse_top_dict(top_dicts->get(0).value_or(Bytes()));
  if (!top) return false;
  matrix_ = top->matrix;
  // An unreadable INDEX becomes an empty one, which the glyph count then refuses. The count must
  // be known before the charset and FDSelect are parsed, as both take it.
  char_strings_ = Index::parse_at(data, top->char_strings_offset).value_or(Index());
  if (number_of_glyphs() == 0) return false;

  const auto charset = CharsetSource::parse(data, top->charset_offset, number_of_glyphs());
  if (!charset) return false;
  charset_source_ = *charset;
  is_cid_keyed_ = top->has_ros;
  return is_cid_keyed_ ? read_cid_metadata(*top) : read_sid_metadata(*top);
}

bool Program::read_sid_metadata(const TopDictValues& top) {
  const auto encoding = Encoding::parse(data_, top.encoding_offset);
  const auto dict = read_private_dict(data_, top.private_range.value_or(PrivateRange()));
  if (!encoding || !dict) return false;
  encoding_ = *encoding;
  private_data_ = dict->data;
  // No Subrs means an empty INDEX. Subrs that are named but unreadable stay absent, and the return
  // below refuses the font.
  if (!dict->has_subrs) private_data_.subrs = Index();
  return private_data_.subrs.has_value();
}

bool Program::read_cid_metadata(const TopDictValues& top) {
  if (charset_source_.predefined || !top.fd_array_offset || !top.fd_select_offset) return false;
  const auto fd_array = Index::parse_at(data_, *top.fd_array_offset);
  const auto fd_select = FdSelect::parse(data_, *top.fd_select_offset, number_of_glyphs());
  if (!fd_array || !fd_select) return false;
  fd_array_ = *fd_array;
  fd_select_ = *fd_select;
  // These slots are still unparsed; font_dict fills one when a glyph first needs it.
  font_dicts_ = std::vector<support::Once<FontDict>>(std::min(fd_array_.size(), kMaxFontDicts));
  return true;
}

const Charset& Program::charset() const {
  return charset_.get_or_init([&] { return Charset(charset_source_); });
}

const Program::SidsByName& Program::own_strings() const {
  return own_strings_.get_or_init([&] {
    SidsByName sids(strings_.size());
    // `sid` is wider than a SID because a uint16_t would wrap after 65535 and the condition would
    // stay true.
    for (uint32_t sid = kStandardStringCount; sid <= UINT16_MAX; ++sid) {
      const auto string = strings_.get(sid - kStandardStringCount);
      // Of equal strings, the first keeps its SID.
      if (!string) break;
      sids.try_emplace(support::as_text(*string), static_cast<uint16_t>(sid));
    }
    return sids;
  });
}

// Null if FDSelect gives the glyph no index or one past the slots. A name-keyed font has no slots,
// so it gets null for each glyph.
const Program::FontDict* Program::font_dict(uint16_t glyph) const {
  const auto index = fd_select_.font_dict_index(glyph);
  if (!index || *index >= font_dicts_.size()) return nullptr;
  return &font_dicts_[*index].get_or_init([&] {
    const FontDictValues values = parse_font_dict(fd_array_.get(*index).value_or(Bytes()));
    FontDict font{values.matrix};
    if (!values.private_range) return font;
    // If the Private DICT cannot be read, only private_data stays absent and the matrix still
    // counts.
    if (auto dict = read_private_dict(data_, *values.private_range)) font.private_data = dict->data;
    return font;
  });
}

std::optional<std::string_view> Program::glyph_name(uint16_t glyph) const {
  const auto sid = is_cid_keyed_ ? std::nullopt : charset().gid_to_sid(glyph);
  if (!sid) return std::nullopt;
  if (*sid < kStandardStringCount) return standard_string(*sid);
  // The font's own strings follow the standard ones, so SID 391 is its string 0.
  const auto string = strings_.get(*sid - kStandardStringCount);
  if (!string || !support::is_valid_utf8(support::as_text(*string))) return std::nullopt;
  return support::as_text(*string);
}

std::optional<uint16_t> Program::glyph_index(uint8_t code) const {
  if (is_cid_keyed_) return std::nullopt;
  const auto glyph = encoding_.code_to_gid(charset(), code);
  // Glyph 0 from the font's own encoding counts as found; only an absent result leads to the
  // fallback.
  return glyph ? glyph : Encoding().code_to_gid(charset(), code);
}

// A standard name gives its standard SID without building the map of own strings, unless the
// caller prefers those. There is no second try if the charset lacks the chosen SID.
std::optional<uint16_t> Program::find_name(std::string_view name, bool prefer_own_strings) const {
  auto sid = find_standard_string(name);
  if (!sid || prefer_own_strings) {
    const SidsByName& own = own_strings();
    if (const auto found = own.find(name); found != own.end()) sid = found->second;
  }
  return sid ? charset().sid_to_gid(*sid) : std::nullopt;
}

std::optional<uint16_t> Program::glyph_index_by_cid(uint16_t cid) const {
  return is_cid_keyed_ ? charset().sid_to_gid(cid) : std::nullopt;
}

std::optional<uint16_t> Program::seac_code_to_glyph_id(uint8_t code) const {
  if (charset_source_.is_expert()) return std::nullopt;
  return charset().sid_to_gid(standard_encoding_sid(code));
}

FontMatrix Program::glyph_matrix(uint16_t glyph) const {
  const FontMatrix top = matrix_.value_or(kDefaultFontMatrix);
  const FontDict* font = font_dict(glyph);
  if (font == nullptr || !font->matrix) return top;
  FontMatrix own = *font->matrix;
  // A font that gives its scale only in the font DICTs must not get the default scale on top.
  if (!matrix_) {
    // This cancels the 0.001 of the default matrix: a scale of 0.002 becomes 2, and concatenating
    // gives 0.002 again.
    for (float& value : own) value *= 1000;
  }
  return concatenate(own, top);
}

const PrivateData* Program::private_data(uint16_t glyph) const {
  if (!is_cid_keyed_) return &private_data_;
  const FontDict* font = font_dict(glyph);
  return font != nullptr && font->private_data ? &*font->private_data : nullptr;
}

}  // namespace pdf_font::font::cff
