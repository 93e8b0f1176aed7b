/*
 * Implements the lookups of Element that need more than a null check, and the two parsers beneath
 * them: length goes through parse_dim, number through parse_finite.
 */
#include "xfa/pdf-xfa/merger/read/element.h"

#include <cmath>

#include "base/support/number_text.h"
#include "base/support/unicode.h"

namespace pdf_xfa::merger {

xml::ChildRange Element::children() const {
  // Static, since the range of a missing element must refer to a node that outlives the call.
  static const xml::Node kChildless;
  return (node_ ? *node_ : kChildless).elements();
}

std::string_view Element::text() const {
  return node_ ? support::trim(node_->text().value_or("")) : std::string_view();
}

std::optional<double> Element::length(std::string_view name) const {
  const OptionalText text = attr(name);
  return text ? parse_dim(*text) : std::nullopt;
}

std::optional<double> Element::number(std::string_view name) const {
  const OptionalText text = attr(name);
  return text ? parse_finite(*text) : std::nullopt;
}

bool Element::is_hidden() const {
  const auto presence = form::parse_presence(attr("presence").value_or(""));
  // A missing or unknown presence counts as visible.
  return presence && presence != form::Presence::Visible;
}

std::optional<double> parse_dim(std::string_view text) {
  const auto measurement = types::Measurement::parse(text);
  if (!measurement) return std::nullopt;
  return measurement->to_points();
}

std::optional<double> parse_finite(std::string_view text) {
  const auto number = support::parse_double(text);
  // An infinity or NaN counts as unreadable, so that the caller's default applies.
  return number && std::isfinite(*number) ? number : std::nullopt;
}

}  // namespace pdf_xfa::merger
