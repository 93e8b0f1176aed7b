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

constexpr std::string_view kLineEnds[] = {"\r\n", "\n", "\r", "\u2028", "\u2029"};

// None if a line end is among the blanks before the first word.
std::string_view indent_of(std::string_view text) {
  const std::string_view blanks = leading_blanks(text);
  const bool ends_line =
      std::ranges::any_of(kLineEnds, [&](auto end) { return support::contains(blanks, end); });
  return ends_line ? std::string_view() : blanks;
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

std::string with_line_feeds(std::string_view text) {
  std::string out;
  while (!text.empty()) {
    const auto* end = std::ranges::find_if(kLineEnds, [&](auto e) { return text.starts_with(e); });
    const bool ends_line = end != std::end(kLineEnds);
    out += ends_line ? '\n' : text.front();
    text.remove_prefix(ends_line ? end->size() : 1);
  }
  return out;
}

std::string unindented(std::string_view text) {
  std::string out(indent_of(text));
  const std::string_view words = support::trim(text);
  for (std::string_view rest = words;;) {
    const size_t line_end = rest.find('\n');
    out += rest.substr(0, line_end);
    if (line_end == std::string_view::npos) break;
    out += '\n';
    rest.remove_prefix(rest.find_first_not_of(" \t", line_end + 1));
  }
  std::string_view end = text.substr(words.data() + words.size() - text.data());
  for (; !end.empty(); end.remove_prefix(1)) {
    if (end.starts_with("\u2028") || end.starts_with("\u2029")) out += '\n';
  }
  return out;
}

std::vector<Stretch> stretches_of(const xml::Node& element) {
  std::vector<Stretch> stretches;
  const auto add = [&](std::string_view text, const xml::Node* place) {
    if (text.empty()) return;
    if (stretches.empty() || stretches.back().element != place) stretches.push_back({"", place});
    stretches.back().text += with_line_feeds(text);
  };
  std::string blanks;                        // before the next word
  const xml::Node* blanks_place = &element;  // where the last of them stand
  const xml::Node* line_end_place = &element;
  const xml::Node* empty_block = nullptr;  // the last one, unless a word or a break followed
  bool has_begun = false;
  size_t breaks_pending = 0;
  for (const xml::Node& node : element.subtree()) {
    if (node.name() == "br") {
      ++breaks_pending;
      has_begun = true;
      empty_block = nullptr;
      blanks.clear();
      line_end_place = node.parent();
    } else if (starts_line(node)) {
      // The last break of a block ends the line that the next block would end anyway.
      const bool continues_line = empty_block != nullptr && node.parent() == empty_block;
      if (has_begun && !continues_line) {
        add(std::string(std::max<size_t>(breaks_pending, 1), '\n'), line_end_place);
      }
      breaks_pending = 0;
      has_begun = true;
      empty_block = &node;
      blanks.clear();
      line_end_place = &node;
    }
    const bool starts_text =
        breaks_pending > 0 || stretches.empty() || stretches.back().text.ends_with('\n');
    if (parts_words(node) && !starts_text && blanks.empty()) {
      blanks = " ";
      blanks_place = node.parent();
    }
    if (!node.is_text()) continue;

    const std::string_view text = *node.text();
    const std::string_view words = support::trim(text);
    const size_t blanks_before = blanks.size();
    if (has_style(*node.parent(), "xfa-spacerun")) {
      blanks += leading_blanks(text);
      line_end_place = node.parent();
    } else if (!starts_text) {
      add_blanks(leading_blanks(text), blanks);
    } else if (!has_style(*node.parent(), "xfa-tab-count")) {
      blanks += indent_of(text);  // a tab leads to the paragraph's margin, where the line starts
    }
    if (blanks.size() > blanks_before) blanks_place = node.parent();
    if (words.empty()) continue;
    add(std::string(std::exchange(breaks_pending, 0), '\n'), line_end_place);
    add(std::exchange(blanks, {}), blanks_place);
    add(unindented(words), node.parent());
    add_blanks(text.substr(words.data() + words.size() - text.data()), blanks);
    blanks_place = line_end_place = node.parent();
    has_begun = true;
    empty_block = nullptr;
  }
  const auto is_blank = [](const Stretch& s) { return support::trim(s.text).empty(); };
  if (std::ranges::all_of(stretches, is_blank)) stretches.clear();
  return stretches;
}

std::string plain_text(const xml::Node& element) {
  std::string plain;
  for (const Stretch& stretch : stretches_of(element)) plain += stretch.text;
  return plain;
}

}  // namespace xfa_dom_resolver::xhtml
