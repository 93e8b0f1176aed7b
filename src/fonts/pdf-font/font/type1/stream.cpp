/*
 * Cuts a Type 1 program into tokens by moving the start of one borrowed view forward, so that a
 * copy of the stream serves as a bookmark for looking ahead.
 */
#include "fonts/pdf-font/font/type1/stream.h"

#include <utility>

#include "base/support/number_text.h"
#include "fonts/pdf-font/postscript/characters.h"

namespace pdf_font::font::type1 {

using postscript::take;

std::optional<int64_t> parse_int(std::string_view text) {
  const size_t mark = text.find('#');
  if (mark == std::string_view::npos) return support::parse_integer<int64_t>(text);
  const auto base = support::parse_integer<int>(text.substr(0, mark));
  // The base has one or two digits: 8#101 has its mark at 1 and gives 65.
  if (mark > 2 || !base || *base < 2 || *base > 36) return std::nullopt;
  return support::parse_integer<int64_t>(text.substr(mark + 1), *base);
}

std::string_view Stream::next_token() {
  postscript::skip_white_space_and_comments(rest_);
  if (rest_.empty()) return {};
  switch (rest_.front()) {
    case '(':
    case '[':
    case ']':
    case '{':
    case '}': return take(rest_, 1);
    case '<': return take(rest_, rest_.starts_with("<<") || rest_.starts_with("<>") ? 2 : 1);
    case '>': return take(rest_, rest_.starts_with(">>") ? 2 : 1);
    default:
      // Taking the first byte untested keeps a slash on its name and gets past a stray closing
      // parenthesis.
      return take(rest_, 1 + postscript::count_leading(rest_.substr(1), postscript::is_regular));
  }
}

bool Stream::accept(std::string_view token) {
  Stream ahead = *this;
  if (ahead.next_token() != token) return false;
  *this = ahead;
  return true;
}

std::optional<std::string_view> Stream::next_binary(int64_t length) {
  // One separator byte goes, even if white space follows it, since that may already be data.
  take(rest_, 1);
  if (length < 0 || std::cmp_greater(length, rest_.size())) return std::nullopt;
  return take(rest_, length);
}

}  // namespace pdf_font::font::type1
