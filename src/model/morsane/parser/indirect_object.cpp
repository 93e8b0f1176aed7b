/*
 * Reads an object's header and value at the input's position, and finds the data of a stream
 * separately. For a stream the first step yields just the dictionary and where the data start; the
 * data can then be cut out by the declared length or, if that does not hold, by searching for the
 * closing keyword.
 */
#include "model/morsane/parser/indirect_object.h"

#include <algorithm>

namespace tavorine_morsane::parser {

std::optional<IndirectObject> indirect_object(InputSpan& input, Array& scratch) {
  input.skip_white_spaces_and_comments();
  const auto id = object_id(input);
  if (!id || !input.forward_tag("obj")) return std::nullopt;
  input.skip_white_spaces_and_comments();
  auto value = direct_object(input, scratch);
  if (!value) return std::nullopt;
  input.skip_white_spaces_and_comments();

  std::optional<size_t> start_position;
  if (value->is<Dictionary>() && input.forward_tag("stream")) {
    // Blanks between "stream" and the line end would otherwise count as data.
    input.forward_while([](uint8_t c) { return c == ' ' || c == '\t'; });
    input.read_end_of_line();
    start_position = input.position();
  }
  const bool is_terminated = start_position || input.forward_tag("endobj");
  return IndirectObject{*id, *std::move(value), start_position, is_terminated};
}

std::optional<Bytes> declared_stream_data(Bytes file, size_t start, std::optional<int64_t> length) {
  constexpr size_t kLookAhead = 32;
  if (!length || *length < 0) return std::nullopt;
  const auto data = support::slice(file, start, *length);
  if (!data) return std::nullopt;
  const Bytes rest = file.subspan(start + data->size());
  // Only white space may precede "endstream", and the window leaves room for 23 bytes of it.
  InputSpan after(rest.first(std::min(rest.size(), kLookAhead)));
  after.skip_white_spaces();
  return after.peek_tag("endstream") ? data : std::nullopt;
}

std::optional<Bytes> search_stream_data(Bytes file, size_t start) {
  auto end = support::find(file, "endstream", start);
  if (!end) end = support::find(file, "endobj", start);
  if (!end) return std::nullopt;
  std::string_view data = support::as_text(file.subspan(start, *end - start));
  // In this order CR LF, a lone LF and a lone CR each go, but just one line end: "abc\n\n" keeps
  // its first line feed.
  if (data.ends_with('\n')) data.remove_suffix(1);
  if (data.ends_with('\r')) data.remove_suffix(1);
  return support::as_bytes(data);
}

}  // namespace tavorine_morsane::parser
