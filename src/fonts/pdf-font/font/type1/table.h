#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string_view>

#include "base/support/bytes.h"
#include "fonts/pdf-font/font/outline.h"

namespace pdf_font::font::type1 {

struct Parameters;

// A Type 1 font program. It owns its data, which copies share; the names it returns live as long
// as any copy does. Safe to call from any thread. Parsing, and running a glyph's program, can throw
// support::WorkLimitExceeded.
class Table {
 public:
  // Takes PFA text or PFB segments. A damaged program keeps the glyphs before the damage; one
  // without any glyph gives nothing.
  static std::optional<Table> parse(support::Bytes data);

  const FontMatrix& font_matrix() const;

  // The glyph name of a code in the font's own encoding.
  std::optional<std::string_view> code_to_string(uint8_t code) const;

  // False if the program has lost glyphs to damage.
  bool is_complete() const;
  // The names of the charstrings in file order, and a name's last place among them.
  std::span<const std::string_view> glyph_names() const;
  std::optional<uint16_t> charstring_index(std::string_view name) const;

  // The advance in design units.
  std::optional<float> glyph_width(std::string_view name) const;
  // Whether the glyph exists and ran to its end. If not, `sink` may have received a part of it.
  bool outline(std::string_view name, OutlineBuilder& sink) const;

 private:
  explicit Table(std::shared_ptr<const Parameters> parameters)
      : parameters_(std::move(parameters)) {}

  std::shared_ptr<const Parameters> parameters_;
};

}  // namespace pdf_font::font::type1
