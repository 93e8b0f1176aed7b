#include "xfa/xfa-dom-resolver/xhtml.h"

#include <algorithm>
#include <utility>

#include "base/support/ascii.h"
#include "base/support/unicode.h"

namespace xfa_dom_resolver::xhtml {
namespace {

bool starts_line(const xml::Node& node) {
  static constexpr std::string_view kTags[] = {"p",  "div", "li", "tr", "h1",
                                               "h2", "h3",  "h4", "h5", "h6"};
  return std::ranges::find(kTags, node.name()) != std::end(kTags);
}

// A table cell, or an empty element, which stands for a tab or for the value of a field.
bool parts_words(const xml::Node& node) {
  return node.name() == "td" || node.name() == "th" ||
         (node.is_element() && node.children().empty());
}

bool has_style(const xml::Node& node, std::string_view property) {
  return support::contains(node.attribute("style").value_or(""), property);
}

std::string_view leading_blanks(std::string_view text) {
  return text.substr(0, text.size() - support::trim_start(text).size());
}

// None if a line end is among the blanks before the first word.
std::string_view indent_of(std::string_view text) {
  const std::string_view blanks = leading_blanks(text);
  for (const std::string_view line_end : {"\n", "\r", "\u2028", "\u2029"}) {
    if (support::contains(blanks, line_end)) return {};
  }
  return blanks;
}

// Widens the gap between two words. In XHTML ordinary blanks in a row count as one, but no-break
// spaces each for themselves.
void add_blanks(std::string_view blanks, std::string& gap) {
  for (const char c : blanks) {
    const bool is_ordinary = static_cast<unsigned char>(c) <= ' ';
    if (!is_ordinary || !gap.ends_with(' ')) gap += is_ordinary ? ' ' : c;
  }
}

}  // namespace

bool holds_body(const xml::Node& element) {
  const xml::Node* body = element.child("body");
  return body != nullptr && body->namespace_uri() == "http://www.w3.org/1999/xhtml" &&
         std::ranges::distance(element.elements()) == 1;
}

std::string unindented(std::string_view text) {
  std::string out(indent_of(text));
  text = support::trim(text);
  while (true) {
    const size_t line_end = text.find('\n');
    out += text.substr(0, line_end);
    if (line_end == std::string_view::npos) return out;
    out += '\n';
    text.remove_prefix(text.find_first_not_of(" \t", line_end + 1));
  }
}

std::string plain_text(const xml::Node& element) {
  std::string plain;
  std::string blanks;                      // before the next word
  const xml::Node* empty_block = nullptr;  // the last one, unless a word or a break followed
  bool has_begun = false;
  size_t breaks_pending = 0;
  for (const xml::Node& node : element.subtree()) {
    if (node.name() == "br") {
      ++breaks_pending;
      has_begun = true;
      empty_block = nullptr;
      blanks.clear();
    } else if (starts_line(node)) {
      // The last break of a block ends the line that the next block would end anyway.
      const bool continues_line = empty_block != nullptr && node.parent() == empty_block;
      if (has_begun && !continues_line) plain.append(std::max<size_t>(breaks_pending, 1), '\n');
      breaks_pending = 0;
      has_begun = true;
      empty_block = &node;
      blanks.clear();
    }
    const bool starts_text = breaks_pending > 0 || plain.empty() || plain.back() == '\n';
    if (parts_words(node) && !starts_text && blanks.empty()) blanks = " ";
    if (!node.is_text()) continue;

    const std::string_view text = *node.text();
    const std::string_view words = support::trim(text);
    if (has_style(*node.parent(), "xfa-spacerun")) {
      blanks += leading_blanks(text);
    } else if (!starts_text) {
      add_blanks(leading_blanks(text), blanks);
    } else if (!has_style(*node.parent(), "xfa-tab-count")) {
      blanks += indent_of(text);  // a tab leads to the paragraph's margin, where the line starts
    }
    if (words.empty()) continue;
    plain.append(std::exchange(breaks_pending, 0), '\n');
    plain.append(std::exchange(blanks, {})).append(unindented(words));
    add_blanks(text.substr(words.data() + words.size() - text.data()), blanks);
    has_begun = true;
    empty_block = nullptr;
  }
  return support::trim(plain).empty() ? std::string() : plain;
}

}  // namespace xfa_dom_resolver::xhtml
