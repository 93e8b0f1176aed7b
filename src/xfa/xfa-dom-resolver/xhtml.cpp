#include "xfa/xfa-dom-resolver/xhtml.h"

#include <algorithm>
#include <utility>

#include "base/support/ascii.h"
#include "base/support/unicode.h"
#include "base/support/work.h"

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
  const std::string_view style = node.attribute("style").value_or("");
  // Any number of texts can stand in one element.
  constexpr uint64_t kWorkPerByte = 4;
  support::spend_work(kWorkPerByte * style.size());
  return support::contains(style, property);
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

// Takes the nodes of a subtree in document order.
class StretchBuilder {
 public:
  explicit StretchBuilder(const xml::Node& top) : blanks_holder_(&top), line_end_holder_(&top) {}

  void visit(const xml::Node& node) {
    if (node.name() == "br") {
      add_break(node);
    } else if (starts_line(node)) {
      start_block(node);
    }
    if (parts_words(node) && blanks_.empty() && !is_at_line_start()) {
      blanks_ = " ";
      blanks_holder_ = node.parent();
    }
    if (node.is_text()) add_text(*node.text(), *node.parent());
  }

  std::vector<Stretch> finish() && {
    const auto is_blank = [](const Stretch& s) { return support::trim(s.text).empty(); };
    if (std::ranges::all_of(stretches_, is_blank)) return {};
    return std::move(stretches_);
  }

 private:
  bool is_at_line_start() const {
    return breaks_pending_ > 0 || stretches_.empty() || stretches_.back().text.ends_with('\n');
  }

  void add_break(const xml::Node& node) {
    ++breaks_pending_;
    has_begun_ = true;
    empty_block_ = nullptr;
    blanks_.clear();
    line_end_holder_ = node.parent();
  }

  void start_block(const xml::Node& node) {
    // The last break of a block ends the line that the next block would end anyway.
    const bool continues_line = empty_block_ != nullptr && node.parent() == empty_block_;
    if (has_begun_ && !continues_line) end_lines(std::max<size_t>(breaks_pending_, 1));
    breaks_pending_ = 0;
    has_begun_ = true;
    empty_block_ = &node;
    blanks_.clear();
    line_end_holder_ = &node;
  }

  void add_text(std::string_view text, const xml::Node& holder) {
    const std::string_view words = support::trim(text);
    const size_t blanks_before = blanks_.size();
    if (has_style(holder, "xfa-spacerun")) {
      blanks_ += leading_blanks(text);
      line_end_holder_ = &holder;
    } else if (!is_at_line_start()) {
      add_blanks(leading_blanks(text), blanks_);
    } else if (!has_style(holder, "xfa-tab-count")) {
      blanks_ += indent_of(text);  // a tab leads to the paragraph's margin, where the line starts
    }
    if (blanks_.size() > blanks_before) blanks_holder_ = &holder;
    if (words.empty()) return;

    end_lines(std::exchange(breaks_pending_, 0));
    add(std::exchange(blanks_, {}), blanks_holder_);
    add(unindented(words), &holder);
    add_blanks(text.substr(words.data() + words.size() - text.data()), blanks_);
    blanks_holder_ = line_end_holder_ = &holder;
    has_begun_ = true;
    empty_block_ = nullptr;
  }

  void end_lines(size_t count) { add(std::string(count, '\n'), line_end_holder_); }

  void add(std::string_view text, const xml::Node* holder) {
    if (text.empty()) return;
    if (stretches_.empty() || stretches_.back().element != holder) {
      stretches_.push_back({"", holder});
    }
    stretches_.back().text += with_line_feeds(text);
  }

  std::vector<Stretch> stretches_;
  std::string blanks_;              // before the next word
  const xml::Node* blanks_holder_;  // of the last of them
  const xml::Node* line_end_holder_;
  const xml::Node* empty_block_ = nullptr;  // the last one, unless a word or a break followed
  bool has_begun_ = false;
  size_t breaks_pending_ = 0;
};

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
  StretchBuilder builder(element);
  for (const xml::Node& node : element.subtree()) builder.visit(node);
  return std::move(builder).finish();
}

std::string plain_text(const xml::Node& element) {
  std::string plain;
  for (const Stretch& stretch : stretches_of(element)) plain += stretch.text;
  return plain;
}

}  // namespace xfa_dom_resolver::xhtml
