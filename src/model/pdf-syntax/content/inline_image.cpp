/*
 * Finds the end of an inline image's data by the best evidence at hand. ASCII85 data are followed
 * to their end marker, and unfiltered data are measured from the image's dimensions; confirm_end
 * then demands an EI right behind. Failing that, search_end tries one EI after another until what
 * follows reads as content. may_hide_text works on a finished result and asks whether another
 * reader could have stopped at an earlier EI and met text operators in the rest.
 */
#include "model/pdf-syntax/content/inline_image.h"

#include <algorithm>

#include "base/support/checked.h"
#include "model/pdf-syntax/content/ops.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax::content {
namespace {

// How much of what follows a possible end is looked at, and how many operators settle the matter.
constexpr size_t kLookAhead = 256;
constexpr int kConvincingOperators = 3;

constexpr std::string_view kEndKeyword = "EI";

Bytes look_ahead(Bytes data, size_t from) {
  // `from` must not lie beyond the data, or the subtraction wraps around; callers see to that.
  return data.subspan(from, std::min(data.size() - from, kLookAhead));
}

bool is_text(Bytes bytes) {
  // Zero bytes are refused even though they count as white space in PDF.
  return std::ranges::all_of(
      bytes, [](uint8_t c) { return c < 0x7F && (c >= ' ' || (c != 0 && is_white_space(c))); });
}

enum class Token { Operand, Operator, UnknownOperator, SectionStart, Invalid };

// Containers are not matched up: their brackets count as operands.
Token read_token(Reader& reader) {
  // The double brackets have to be tried first, since a single < opens a hexadecimal string.
  if (reader.forward_tag("<<") || reader.forward_tag(">>") || reader.forward_tag("[") ||
      reader.forward_tag("]")) {
    return Token::Operand;
  }
  if (reader.peek() == '(' || reader.peek() == '<') {
    if (String::skip(reader)) return Token::Operand;
    // Uses up the window, so that reads_as_content can tell a string cut off by the window's edge
    // from a broken one.
    reader.advance(reader.remaining());
    return Token::Invalid;
  }
  const bool is_name = reader.forward_tag("/");
  const Bytes bytes = reader.read_regular();
  const std::string_view word = support::as_text(bytes);
  if (is_name || word == "true" || word == "false" || word == "null") return Token::Operand;
  if (!word.empty() && std::ranges::all_of(bytes, is_number_start)) return Token::Operand;
  // Image data follow the one, and unknown operators may follow the other.
  if (word == "BI" || word == "BX") return Token::SectionStart;
  if (is_known_operator(word)) return Token::Operator;
  // An empty word means that a stray delimiter is next. Nothing has consumed it, so the caller has
  // to stop here.
  return !word.empty() && is_text(bytes) ? Token::UnknownOperator : Token::Invalid;
}

// Whether content, and not more image data, starts at `from`.
bool reads_as_content(Bytes data, size_t from) {
  const Bytes window = look_ahead(data, from);
  const bool is_cut = from + window.size() < data.size();
  Reader reader(window);
  int operators = 0;
  for (;;) {
    reader.skip_white_spaces_and_comments();
    if (reader.at_end()) break;
    const Token token = read_token(reader);
    // A token that touches the edge of a cut window may be only half of one, so it counts neither
    // for nor against.
    if (is_cut && reader.at_end()) break;
    if (token == Token::Invalid) return false;
    if (token == Token::SectionStart) return true;
    // Damaged content has a few, as image data have a few known ones.
    if (token == Token::UnknownOperator) --operators;
    // The count is a balance: known, unknown and three more known operators give 1, 0, 1, 2, 3,
    // and the last settles it.
    if (token == Token::Operator && ++operators == kConvincingOperators) return true;
  }
  // The window ran out before a verdict. A positive balance or pure text will do; the last test
  // lets trailing zero bytes through, but only if the window reaches the true end.
  return operators > 0 || is_text(window) ||
         (!is_cut && std::ranges::all_of(window, is_white_space));
}

bool is_plausible_end(Bytes data, size_t keyword) {
  const size_t after = keyword + kEndKeyword.size();
  return after == data.size() || (is_white_space(data[after]) && reads_as_content(data, after));
}

// Whether whoever looks for an EI that stands alone would take this one.
bool is_likely_end(Bytes data, size_t keyword) {
  return (keyword == 0 || is_white_space(data[keyword - 1])) && is_plausible_end(data, keyword);
}

std::optional<InlineImageEnd> search_end(Bytes data, size_t from) {
  // No white space is asked for before EI, unlike in is_likely_end, so data that run straight into
  // the keyword are found too.
  while (const auto keyword = support::find(data, kEndKeyword, from)) {
    from = *keyword + kEndKeyword.size();
    if (is_plausible_end(data, *keyword)) return InlineImageEnd{*keyword, from};
  }
  return std::nullopt;
}

// Data of that size, if only white space lies between them and EI.
std::optional<InlineImageEnd> confirm_end(Bytes data, size_t size) {
  // Also keeps look_ahead within its precondition.
  if (size > data.size()) return std::nullopt;
  Reader reader(look_ahead(data, size));
  reader.skip_white_spaces();
  if (!reader.forward_tag(kEndKeyword)) return std::nullopt;
  // With size 10, a line feed and EI, the data end at 10 and reading resumes at 13.
  return InlineImageEnd{size, size + reader.position(), true};
}

// The end marker decides. Data that lack it end at an EI that stands alone, so that the marker of a
// later image is not taken for theirs.
std::optional<InlineImageEnd> find_a85_inline_image_end(Bytes data) {
  const std::string_view text = support::as_text(data);
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '~') {
      // The marker belongs to the data, hence the 2. The first tilde decides: if no EI that ends a
      // word follows its marker, the general search takes over from there.
      const auto end = text.substr(i).starts_with("~>") ? confirm_end(data, i + 2) : std::nullopt;
      const bool stands_alone =
          end && (end->resume_at == data.size() || !is_regular(data[end->resume_at]));
      return stands_alone ? end : search_end(data, i);
    }
    if (text.substr(i).starts_with(kEndKeyword) && is_likely_end(data, i)) {
      return InlineImageEnd{i, i + kEndKeyword.size()};
    }
  }
  return std::nullopt;
}

std::optional<unsigned> component_count(std::string_view color_space) {
  // Indexed has one component because a sample is a single index into the palette. Other spaces
  // give no count, and so no size.
  constexpr std::pair<std::string_view, unsigned> kSpaces[] = {
      {"G", 1},   {"DeviceGray", 1}, {"I", 1},    {"Indexed", 1},
      {"RGB", 3}, {"DeviceRGB", 3},  {"CMYK", 4}, {"DeviceCMYK", 4}};
  for (const auto& [name, count] : kSpaces) {
    if (name == color_space) return count;
  }
  return std::nullopt;
}

std::optional<uint64_t> get_count(const Dict& dict, std::string_view abbreviation,
                                  std::string_view key) {
  const auto value = image_entry<double>(dict, abbreviation, key);
  return value ? std::optional(support::saturate_cast<uint64_t>(*value)) : std::nullopt;
}

}  // namespace

std::optional<size_t> compute_raw_inline_image_size(const InlineImageLayout& layout) {
  // A mask has one bit per pixel, whatever the other entries say.
  const auto components = layout.is_mask ? 1 : component_count(layout.color_space);
  if (layout.has_filter || !layout.width || !layout.height || !components) return std::nullopt;
  const uint64_t bits = layout.is_mask ? 1 : layout.bits_per_component;
  const auto row_bits = support::checked_mul(*layout.width, *components, bits);
  if (!row_bits) return std::nullopt;
  // Each row is padded to a whole byte: 10 RGB pixels of 1 bit make 30 bits, so 4 bytes, and 5
  // rows make 20.
  return support::checked_mul(support::ceil_div(*row_bits, 8), *layout.height);
}

std::optional<InlineImageEnd> find_inline_image_end(Bytes remainder,
                                                    const InlineImageLayout& layout) {
  if (layout.first_filter == "A85" || layout.first_filter == "ASCII85Decode") {
    return find_a85_inline_image_end(remainder);
  }
  if (const auto size = compute_raw_inline_image_size(layout)) {
    // If no EI follows at the computed size, the dictionary is not believed and the search starts
    // from the first byte.
    if (const auto end = confirm_end(remainder, *size)) return end;
  }
  return search_end(remainder, 0);
}

bool may_hide_text(Bytes remainder, const InlineImageEnd& end) {
  const Bytes data = remainder.first(end.data_size);
  const auto ends_word = [&](size_t i) { return i >= data.size() || !is_regular(data[i]); };
  size_t from = 0;
  bool may_end = false;
  while (!may_end) {
    const auto keyword = support::find(data, kEndKeyword, from);
    if (!keyword) return false;
    from = *keyword + kEndKeyword.size();
    // A stated end was never weighed against earlier EIs, so those get the full test. A searched
    // end has already passed over implausible ones, so here any EI that ends a word will do.
    may_end = end.is_stated ? is_likely_end(data, *keyword) : ends_word(from);
  }

  // Image data have a few bytes that look like an operator, but hardly any with text after them.
  constexpr size_t kTextAfterOperator = 16;
  const auto ends_operator = [&](size_t i) {
    return ends_word(i) && is_text(data.subspan(i, std::min(data.size() - i, kTextAfterOperator)));
  };
  uint8_t last_mark = 0;  // that is no white space
  for (size_t i = from; i < data.size(); ++i) {
    const std::string_view op =
        support::as_text(data.subspan(i, std::min<size_t>(2, data.size() - i)));
    // `i` is at least 2, since it starts behind an EI, so i - 1 cannot wrap around.
    if ((op == "Tj" || op == "TJ" || op == "Do") && ends_word(i - 1) && ends_operator(i + 2)) {
      return true;
    }
    // The quote operators show a string, so the last byte before them other than white space must
    // close one.
    const bool follows_string = last_mark == ')' || last_mark == '>';
    if ((data[i] == '\'' || data[i] == '"') && follows_string && ends_operator(i + 1)) return true;
    if (!is_white_space(data[i])) last_mark = data[i];
  }
  return false;
}

std::optional<InlineImageEnd> find_described_image_end(Bytes remainder, const Dict& dict) {
  auto first_filter = image_entry<Name>(dict, "F", "Filter");
  const auto filters = image_entry<Array>(dict, "F", "Filter");
  // Of several filters the first is the one to decode first, so it determines how the data end.
  if (!first_filter && filters) first_filter = filters->get<Name>(0);
  const Name color_space = image_entry<Name>(dict, "CS", "ColorSpace").value_or(Name());
  // A filter array whose first element is no name still counts as a filter, so that no raw size is
  // computed. The views borrow from locals that outlive the call.
  return find_inline_image_end(
      remainder, {.has_filter = first_filter || filters,
                  .first_filter = first_filter ? first_filter->view() : "",
                  .is_mask = dict.get<bool>("IM") == true || dict.get<bool>("ImageMask") == true,
                  .width = get_count(dict, "W", "Width"),
                  .height = get_count(dict, "H", "Height"),
                  .bits_per_component = get_count(dict, "BPC", "BitsPerComponent").value_or(8),
                  .color_space = color_space.view()});
}

}  // namespace pdf_syntax::content
