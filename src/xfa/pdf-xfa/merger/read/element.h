// What all readers of a template share. None of them fails: what is missing or unreadable is absent
// or takes its default. Lengths are in points, and no number that they give is infinite or NaN.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "xfa/xfa-dom-resolver/xml.h"
#include "xfa/xfa-layout-engine/form.h"

namespace pdf_xfa::merger {

namespace form = xfa_layout_engine::form;
namespace types = xfa_layout_engine::types;
namespace xml = xfa_dom_resolver::xml;

using OptionalText = std::optional<std::string_view>;

// An element that may be missing, so that lookups chain:
// `field["ui"]["textEdit"].attr("multiLine")`. It borrows from the document.
class Element {
 public:
  Element(const xml::Node* node = nullptr) : node_(node) {}
  Element(const xml::Node& node) : node_(&node) {}

  explicit operator bool() const { return node_ != nullptr; }
  const xml::Node& operator*() const { return *node_; }
  const xml::Node* operator->() const { return node_; }

  // The first child element of that name.
  Element operator[](std::string_view name) const { return node_ ? node_->child(name) : nullptr; }
  // The child elements.
  xml::ChildRange children() const;
  std::string_view tag() const { return node_ ? node_->name() : std::string_view(); }
  // The text before the first child that is no text, trimmed.
  std::string_view text() const;

  OptionalText attr(std::string_view name) const {
    return node_ ? node_->attribute(name) : std::nullopt;
  }
  std::optional<std::string> copy_attr(std::string_view name) const {
    return std::optional<std::string>(attr(name));
  }
  std::optional<double> length(std::string_view name) const;
  // A number without a unit, taken as it stands.
  std::optional<double> number(std::string_view name) const;

  // Whether its presence is anything but visible.
  bool is_hidden() const;
  bool is_container() const {
    return tag() == "subform" || tag() == "area" || tag() == "exclGroup";
  }

 private:
  const xml::Node* node_;
};

// A measurement. A bare number is in inches.
std::optional<double> parse_dim(std::string_view text);
std::optional<double> parse_finite(std::string_view text);

// What `word` stands for in a table of keywords.
template <typename T, size_t N>
std::optional<T> look_up(const std::pair<std::string_view, T> (&keywords)[N], OptionalText word) {
  for (const auto& [keyword, meaning] : keywords) {
    if (word == keyword) return meaning;
  }
  return std::nullopt;
}

}  // namespace pdf_xfa::merger
