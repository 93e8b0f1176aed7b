/*
 * Cuts XML text into packets by scanning tags, without building a tree. TagScanner moves one
 * position forward through the text: next yields a tag, and take_element goes on from there to the
 * matching end tag, so a caller that takes each child whole sees siblings next. parse_xfa_xml
 * copies the root's children this way, and find_element returns a view of an element at any depth.
 * Nesting is counted but names are not compared, so a mismatched end tag still closes an element.
 */
#include "xfa/pdf-xfa/extract/packets.h"

#include <utility>

#include "base/support/bytes.h"

namespace pdf_xfa::extract {
namespace {

// The offsets run from the opening bracket to one past the closing one. The name is a view into
// the scanned text and keeps its prefix.
struct Tag {
  enum class Kind { Start, End, Empty };

  Kind kind;
  std::string_view name;
  size_t begin;
  size_t end;
};

// Yields the tags of an XML text, passing over all other markup. It ends at whatever is not
// terminated.
class TagScanner {
 public:
  explicit TagScanner(std::string_view text) : text_(text) {}

  std::optional<Tag> next() {
    while (skip_past("<")) {
      if (skip_other_markup()) continue;
      const size_t begin = position_ - 1;
      const bool closes = rest().starts_with('/');
      if (closes) ++position_;
      const std::string_view name = rest().substr(0, rest().find_first_of(" \t\r\n/>"));
      if (!skip_attributes()) break;

      Tag::Kind kind = Tag::Kind::End;
      // A slash directly before the closing bracket makes the element empty. One that ends a
      // quoted value does not, since the quote then comes last.
      if (!closes) kind = text_[position_ - 2] == '/' ? Tag::Kind::Empty : Tag::Kind::Start;
      return Tag{kind, name, begin, position_};
    }
    return std::nullopt;
  }

  // The element that `start`, the last tag yielded, begins. Scanning goes on after it.
  std::optional<std::string_view> take_element(const Tag& start) {
    for (size_t depth = start.kind == Tag::Kind::Start ? 1 : 0; depth > 0;) {
      const auto tag = next();
      if (!tag) return std::nullopt;
      if (tag->kind == Tag::Kind::Start) ++depth;
      if (tag->kind == Tag::Kind::End) --depth;
    }
    return text_.substr(start.begin, position_ - start.begin);
  }

 private:
  std::string_view rest() const { return text_.substr(position_); }

  bool skip_past(std::string_view mark) {
    const auto found = support::find(support::as_bytes(text_), mark, position_);
    // Without the mark the position goes to the end of the text, so the following next yields
    // nothing.
    position_ = found ? *found + mark.size() : text_.size();
    return found.has_value();
  }

  bool skip_other_markup() {
    // The order matters: a bare "!" placed first would end a comment at the first closing bracket
    // inside it.
    static constexpr std::pair<std::string_view, std::string_view> kBrackets[] = {
        {"!--", "-->"}, {"![CDATA[", "]]>"}, {"!", ">"}, {"?", "?>"}};
    for (const auto& [opening, closing] : kBrackets) {
      if (!rest().starts_with(opening)) continue;
      position_ += opening.size();
      skip_past(closing);
      return true;
    }
    return false;
  }

  // Through the ">" that ends the tag.
  bool skip_attributes() {
    while (position_ < text_.size()) {
      const char c = text_[position_++];
      if (c == '>') return true;
      if (c == '"' || c == '\'') skip_past({&c, 1});
    }
    return false;
  }

  std::string_view text_;
  size_t position_ = 0;
};

// Without a colon rfind gives npos, and adding 1 wraps to 0, so the whole name stays.
std::string_view local_name(std::string_view name) { return name.substr(name.rfind(':') + 1); }

}  // namespace

std::optional<std::string_view> XfaPackets::find(std::string_view name) const {
  for (const Packet& packet : packets) {
    if (packet.name == name) return packet.xml;
  }
  return std::nullopt;
}

std::optional<std::string_view> XfaPackets::datasets() const {
  std::optional<std::string_view> longest;
  for (const Packet& packet : packets) {
    if (packet.name != "datasets") continue;
    if (!longest || packet.xml.size() >= longest->size()) longest = packet.xml;
  }
  return longest;
}

XfaPackets parse_xfa_xml(std::string text) {
  // A real document has about a dozen, and an empty one costs many times its four bytes.
  constexpr size_t kMaxPackets = 65'536;

  XfaPackets result;
  TagScanner scanner(text);
  if (const auto root = scanner.next(); root && root->kind == Tag::Kind::Start) {
    while (result.packets.size() < kMaxPackets) {
      const auto tag = scanner.next();
      // Children are taken whole, so an end tag seen here is the root's.
      if (!tag || tag->kind == Tag::Kind::End) break;
      if (const auto xml = scanner.take_element(*tag)) {
        result.packets.push_back({std::string(local_name(tag->name)), std::string(*xml)});
      }
    }
  }
  // The scanner and its tags view this text, so it is moved only after the packets have been
  // copied out.
  result.full_xml = std::move(text);
  return result;
}

std::optional<std::string_view> find_element(std::string_view text, std::string_view name) {
  TagScanner scanner(text);
  while (const auto tag = scanner.next()) {
    if (tag->kind != Tag::Kind::End && tag->name == name) return scanner.take_element(*tag);
  }
  return std::nullopt;
}

}  // namespace pdf_xfa::extract
