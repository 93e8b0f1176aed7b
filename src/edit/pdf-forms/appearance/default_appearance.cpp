/*
 * Reads a default appearance string into a font, a size and a colour, and writes the colour back
 * as an operation. The string is split at white space, and each known operator takes its operands
 * from the tokens before it, so unknown operators need no handling. The string comes from the
 * widget or its field if they have one, otherwise from the form.
 */
#include "edit/pdf-forms/appearance/default_appearance.h"

#include <cmath>
#include <span>

#include "base/support/number_text.h"
#include "base/support/split.h"
#include "base/support/work.h"
#include "edit/pdf-forms/appearance/operation.h"
#include "model/pdf-syntax/object/name.h"

namespace tavorine_forms {
namespace {

using Tokens = std::span<const std::string_view>;

std::optional<float> finite_number(std::string_view token) {
  // Infinity and NaN count as no number here, so that none gets into a DefaultAppearance.
  const auto number = support::parse_float(token);
  return number && std::isfinite(*number) ? number : std::nullopt;
}

void set_font(DefaultAppearance& appearance, Tokens operands) {
  if (operands.size() < 2) return;
  std::string_view name = operands.last(2).front();
  if (name.starts_with('/')) name.remove_prefix(1);
  appearance.font_name = pdf_syntax::Name::from_token(support::as_bytes(name)).to_string();
  // A size that cannot be read becomes 0, which asks for an automatic one.
  appearance.font_size = finite_number(operands.back()).value_or(0);
}

void set_colour(DefaultAppearance& appearance, Tokens operands, std::string_view op, size_t count) {
  if (operands.size() < count) return;
  // Collected aside, so that one bad component leaves the earlier colour as it was.
  std::vector<float> components;
  for (const std::string_view token : operands.last(count)) {
    const auto component = finite_number(token);
    if (!component) return;
    components.push_back(*component);
  }
  appearance.colour_components = std::move(components);
  appearance.colour_operator = op;
}

}  // namespace

void append_colour(std::string& out, const DefaultAppearance& appearance) {
  if (appearance.colour_operator) {
    append_operation(out, appearance.colour_components, *appearance.colour_operator);
  } else {
    append_operation(out, {0}, "g");
  }
}

DefaultAppearance parse_da(std::string_view text) {
  // Thousands of widgets can share one long text.
  constexpr uint64_t kWorkPerByte = 20;
  support::spend_work(kWorkPerByte * text.size());
  std::vector<std::string_view> tokens = support::split(text, " \t\n\f\r");
  std::erase(tokens, "");
  DefaultAppearance appearance;
  for (size_t i = 0; i < tokens.size(); ++i) {
    const std::string_view op = tokens[i];
    // All earlier tokens, not only those since the last operator. In "0 g /Helv 12 Tf" the
    // operands of Tf are the last two, "/Helv" and "12".
    const Tokens operands = Tokens(tokens).first(i);
    if (op == "Tf") set_font(appearance, operands);
    if (op == "g") set_colour(appearance, operands, op, 1);
    if (op == "rg") set_colour(appearance, operands, op, 3);
    if (op == "k") set_colour(appearance, operands, op, 4);
  }
  return appearance;
}

DefaultAppearance default_appearance(const Document& document, const Located& field,
                                     ObjectId widget) {
  const Lookup own = widget_entry(document, field, widget, "DA");
  const Lookup appearance = own.string() ? own : document.lookup_catalog()["AcroForm"]["DA"];
  return parse_da(appearance.text().value_or(""));
}

}  // namespace tavorine_forms
