/*
 * Reads colours from template elements and from text into RGB triples. The public functions pick a
 * notation, then pass the text to the triple or the hex reader, and each of these needs all three
 * components. A triple takes its component reader as a parameter, which is the difference between
 * plain and "rgb()" colours.
 */
#include "xfa/pdf-xfa/merger/read/color.h"

#include "base/support/ascii.h"
#include "base/support/checked.h"
#include "base/support/number_text.h"
#include "base/support/split.h"
#include "base/support/unicode.h"

namespace pdf_xfa::merger {
namespace {

using Component = std::optional<uint8_t>;

std::optional<form::Rgb> combine(Component red, Component green, Component blue) {
  // One unreadable component discards the whole colour.
  if (!red || !green || !blue) return std::nullopt;
  return form::Rgb{*red, *green, *blue};
}

Component read_byte(std::string_view text) { return support::parse_integer<uint8_t>(text); }

// Accepts fractions and pulls numbers outside the range to its nearest end, so 300 becomes 255.
Component read_clamped(std::string_view text) {
  const auto number = support::parse_double(text);
  return number ? Component(support::saturate_cast<uint8_t>(*number)) : std::nullopt;
}

// What follows the third component is ignored.
std::optional<form::Rgb> parse_triple(std::string_view text, Component (*read)(std::string_view)) {
  const auto pieces = support::split(text, ",", 4);
  if (pieces.size() < 3) return std::nullopt;
  const auto component = [&](size_t i) { return read(support::trim(pieces[i])); };
  return combine(component(0), component(1), component(2));
}

std::optional<form::Rgb> parse_ascii_hex_color(std::string_view digits) {
  if (digits.size() != 3 && digits.size() != 6) return std::nullopt;
  // One or two digits per component. In "f80" both lookups hit the same digit, so 8 gives 8 * 16 +
  // 8 = 136, the same as "88" in "ff8800".
  const size_t width = digits.size() / 3;
  const auto component = [&](size_t i) -> Component {
    // A single digit serves as both.
    const auto high = support::hex_digit_value(digits[i * width]);
    const auto low = support::hex_digit_value(digits[(i + 1) * width - 1]);
    if (!high || !low) return std::nullopt;
    return *high * 16 + *low;
  };
  return combine(component(0), component(1), component(2));
}

}  // namespace

std::optional<form::Rgb> parse_xfa_color(Element color) {
  const OptionalText value = color.attr("value");
  return value ? parse_triple(*value, read_byte) : std::nullopt;
}

std::optional<form::Rgb> parse_fill_color(Element fill) {
  // A fill without children is white, while a missing fill has no colour at all.
  if (fill && fill.children().empty()) return form::Rgb{255, 255, 255};
  if (const auto color = parse_xfa_color(fill["color"])) return color;
  // Used only if the fill has no readable colour directly below it.
  return parse_xfa_color(fill["solid"]["color"]);
}

std::optional<form::Rgb> parse_plain_color(std::string_view text) {
  text = support::trim(text);
  return text.starts_with('#') ? parse_ascii_hex_color(text.substr(1))
                               : parse_triple(text, read_byte);
}

std::optional<form::Rgb> parse_css_color(std::string_view text) {
  constexpr std::string_view kOpening = "rgb(";
  text = support::trim(text);
  if (!text.starts_with(kOpening)) return parse_plain_color(text);
  // An opening without its closing bracket is no colour.
  if (!text.ends_with(')')) return std::nullopt;
  text.remove_prefix(kOpening.size());
  text.remove_suffix(1);
  return parse_triple(text, read_clamped);
}

}  // namespace pdf_xfa::merger
