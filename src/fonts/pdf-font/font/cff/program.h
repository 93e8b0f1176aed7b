#pragma once

#include <memory>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/support/once.h"
#include "fonts/pdf-font/font/cff/charset.h"
#include "fonts/pdf-font/font/cff/dict.h"
#include "fonts/pdf-font/font/cff/encoding.h"
#include "fonts/pdf-font/font/cff/fd_select.h"
#include "fonts/pdf-font/font/cff/index.h"

namespace pdf_font::font::cff {

// What a Private DICT gives its glyphs.
struct PrivateData {
  double default_width = 0;
  double nominal_width = 0;
  std::optional<Index> subrs;
};

// The structure of a CFF font, behind a BasicTable. It borrows its bytes, and builds
// its lookup tables on first use. Safe to call from any thread. A Policy is one of policy.h.
class Program {
 public:
  // Null if the data is no usable font.
  template <typename Policy>
  static std::shared_ptr<const Program> parse(support::Bytes data) {
    auto program = std::make_shared<Program>();
    if (!program->read(data)) return nullptr;
    if (!Policy::kAcceptsCharsetOvershoot && program->charset_source_.overshoots) return nullptr;
    return program;
  }

  uint16_t number_of_glyphs() const { return static_cast<uint16_t>(char_strings_.size()); }
  bool is_cid_keyed() const { return is_cid_keyed_; }
  const Index& char_strings() const { return char_strings_; }
  const Index& global_subrs() const { return global_subrs_; }

  std::optional<std::string_view> glyph_name(uint16_t glyph) const;
  std::optional<uint16_t> glyph_index(uint8_t code) const;
  std::optional<uint16_t> glyph_index_by_cid(uint16_t cid) const;
  // The glyph that an accented glyph names as a component, by its code in StandardEncoding.
  std::optional<uint16_t> seac_code_to_glyph_id(uint8_t code) const;

  template <typename Policy>
  std::optional<uint16_t> glyph_index_by_name(std::string_view name) const {
    if (is_cid_keyed_) return std::nullopt;
    return find_name(name, Policy::kPrefersOwnStrings);
  }

  FontMatrix glyph_matrix(uint16_t glyph) const;
  // Null if a CID-keyed font does not lead from the glyph to a Private DICT.
  const PrivateData* private_data(uint16_t glyph) const;

 private:
  struct FontDict {
    std::optional<FontMatrix> matrix;
    std::optional<PrivateData> private_data;
  };
  using SidsByName = std::unordered_map<std::string_view, uint16_t>;

  bool read(support::Bytes data);
  bool read_sid_metadata(const TopDictValues& top);
  bool read_cid_metadata(const TopDictValues& top);

  const Charset& charset() const;
  const SidsByName& own_strings() const;
  std::optional<uint16_t> find_name(std::string_view name, bool prefer_own_strings) const;
  const FontDict* font_dict(uint16_t glyph) const;

  support::Bytes data_;
  Index strings_;
  Index global_subrs_;
  Index char_strings_;
  std::optional<FontMatrix> matrix_;
  CharsetSource charset_source_;
  support::Once<Charset> charset_;
  bool is_cid_keyed_ = false;

  // Of a name-keyed font.
  Encoding encoding_;
  PrivateData private_data_;
  support::Once<SidsByName> own_strings_;

  // Of a CID-keyed font.
  FdSelect fd_select_;
  Index fd_array_;
  std::vector<support::Once<FontDict>> font_dicts_;
};

}  // namespace pdf_font::font::cff
