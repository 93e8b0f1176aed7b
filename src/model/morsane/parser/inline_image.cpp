/*
 * Turns an inline image into a stream object. The entries are read first, because the layout drawn
 * from them decides which byte the data begin with and helps to find where they end. The image is
 * refused if its end cannot be found or if text might be hidden in it.
 */
#include "model/morsane/parser/inline_image.h"

#include "model/pdf-syntax/content/inline_image.h"

namespace tavorine_morsane::parser {
namespace {

using pdf_syntax::content::InlineImageLayout;

// The abbreviated key wins when both are present.
const Object* entry(const Dictionary& dict, std::string_view abbreviation, std::string_view key) {
  const Object* value = dict.find(abbreviation);
  return value ? value : dict.find(key);
}

// A negative number, a real or a missing value counts as unknown.
std::optional<uint64_t> count_of(const Object* value) {
  const auto* count = value ? value->get_if<int64_t>() : nullptr;
  if (!count || *count < 0) return std::nullopt;
  return *count;
}

// A name, or the name that an array starts with; otherwise empty.
std::string_view leading_name(const Object* value) {
  if (const Array* array = value ? value->get_if<Array>() : nullptr) {
    value = array->empty() ? nullptr : &array->front();
  }
  const Name* name = value ? value->get_if<Name>() : nullptr;
  return name ? name->view() : std::string_view();
}

// Unknown width or height stays empty, while a missing bit depth becomes 8. Only a boolean true
// makes a mask; the integer 1 does not.
InlineImageLayout layout_of(const Dictionary& dict) {
  const std::string_view filter = leading_name(entry(dict, "F", "Filter"));
  const Object* mask = entry(dict, "IM", "ImageMask");
  return {.has_filter = !filter.empty(),
          .first_filter = filter,
          .is_mask = mask && *mask == true,
          .width = count_of(entry(dict, "W", "Width")),
          .height = count_of(entry(dict, "H", "Height")),
          .bits_per_component = count_of(entry(dict, "BPC", "BitsPerComponent")).value_or(8),
          .color_space = leading_name(entry(dict, "CS", "ColorSpace"))};
}

// One byte separates "ID" from the data, or CR LF, unless the data are too short without the LF.
void skip_separator(InputSpan& input, const InlineImageLayout& layout) {
  // Has to be tested before the next line consumes the CR.
  const bool is_line_end = input.peek_tag("\r\n");
  if (pdf_syntax::is_white_space(input.peek().value_or('.'))) input.advance();
  if (!is_line_end) return;
  const auto size = pdf_syntax::content::compute_raw_inline_image_size(layout);
  InputSpan after = input;
  after.advance(size.value_or(0));
  // The LF is data if counting from it puts "EI" right after the raw size. With a size of 3,
  // "\nabEI" keeps the LF, while "\nabcEI" drops it. With no known size it is dropped.
  if (!size || !after.peek_tag("EI")) input.advance();
}

}  // namespace

std::optional<Stream> inline_image(InputSpan& input) {
  auto dict = inline_image_entries(input);
  if (!dict) return std::nullopt;
  const InlineImageLayout layout = layout_of(*dict);
  skip_separator(input, layout);
  const auto end = pdf_syntax::content::find_inline_image_end(input.tail(), layout);
  if (!end) return std::nullopt;
  // An editor must not overlook text that others show.
  if (pdf_syntax::content::may_hide_text(input.tail(), *end)) return std::nullopt;
  // Both numbers in `end` count from the current position, so the data are copied before the input
  // moves.
  ByteVector data = support::to_vector(input.tail().first(end->data_size));
  input.advance(end->resume_at);
  return Stream(*std::move(dict), std::move(data));
}

}  // namespace tavorine_morsane::parser
