/*
 * Makes text drawable before it is measured or encoded, so that both see the same characters and
 * the widths match what is drawn. Encoding also notes which characters each font is used for, and
 * writing hands these to the document. Text encoded after that would be absent from the fonts
 * written.
 */
#include "xfa/pdf-xfa/render/fonts.h"

#include <fmt/core.h>

#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace pdf_xfa::render {
namespace {

using font_data::StandardFont;
using pdf_manip::TextFont;

std::string drawable(std::string_view text) {
  std::string result;
  // Composing first joins a letter and a separate accent into one character, which a face is more
  // likely to have. Whitespace that can't be shown as it is becomes a space.
  for (const char32_t c : support::to_utf32(support::compose(text))) {
    const bool is_shown = TextFont::has(c) && !support::is_control(c);
    support::append_utf8(result, is_shown ? c : support::is_whitespace(c) ? U' ' : U'?');
  }
  return result;
}

}  // namespace

double measure_width(std::string_view text, StandardFont face) {
  const std::string shown = drawable(text);
  // Font widths count thousandths of an em, so 1500 gives 1.5.
  return static_cast<double>(TextFont::for_text(shown, face)->width(shown)) / 1000;
}

FontResources::Shown FontResources::encode(std::string_view text, StandardFont face) {
  const std::string shown = drawable(text);
  const TextFont font = TextFont::for_text(shown, face).value();
  // The name is made from the number of fonts so far, F0 and then F1. A font that is already known
  // keeps its name.
  Use& use = fonts_.try_emplace(font, fmt::format("F{}", fonts_.size())).first->second;
  for (const char32_t c : support::to_utf32(shown)) use.characters.insert(c);
  return {use.name, font.encode(shown)};
}

tavorine_morsane::Dictionary FontResources::write(tavorine_morsane::Document& document) const {
  tavorine_morsane::Dictionary fonts;
  for (const auto& [font, use] : fonts_) {
    fonts.set(use.name, font.add_to(document, use.characters));
  }
  return fonts;
}

}  // namespace pdf_xfa::render
