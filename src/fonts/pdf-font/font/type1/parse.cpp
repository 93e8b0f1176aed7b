/*
 * Turns a Type 1 font file into a `Parameters` object. `parse_program` tells the plain form from
 * the segmented one by its first two bytes and joins the segments into one text. `parse_text` then
 * goes through the tokens once: names go to `read_key`, and eexec hands the rest of the text to
 * `read_private_section`, which adds glyphs and subroutines to the same object. A matrix, an
 * encoding or a private section that can't be read makes the whole font null.
 */
#include "fonts/pdf-font/font/type1/parse.h"

#include <algorithm>

#include "base/support/binary_reader.h"
#include "base/support/checked.h"
#include "base/support/log.h"
#include "base/support/number_text.h"
#include "base/support/utf.h"
#include "base/support/work.h"
#include "fonts/pdf-font/font/type1/private_section.h"
#include "fonts/pdf-font/font/type1/stream.h"

namespace pdf_font::font::type1 {
namespace {

using support::Bytes;

// Each one is decrypted to the end of the data.
constexpr int kMaxPrivateSections = 8;

// The value is skipped because it may be a name itself: in `/FontName /Encoding def` it would
// otherwise be taken for a key.
constexpr std::string_view kKeysWithUnusedValue[] = {"/FontBBox",  "/FontName",    "/FontType",
                                                     "/PaintType", "/StrokeWidth", "/UniqueID"};

// The contents of a PFB file's segments, in file order. One that is cut off is dropped.
std::optional<support::ByteVector> join_segments(Bytes data) {
  constexpr size_t kMinSize = 18;
  constexpr uint16_t kText = 0x8001;
  constexpr uint16_t kBinary = 0x8002;
  constexpr uint16_t kEnd = 0x8003;
  if (data.size() < kMinSize) return std::nullopt;

  support::ByteVector joined;
  joined.reserve(data.size());
  for (support::BinaryReader reader(data); !reader.at_end();) {
    const auto type = reader.read<uint16_t>();
    if (type == kEnd) break;
    const auto swapped_length = reader.read<uint32_t>();
    // An unknown type or a cut-off header rejects the file, whereas cut-off contents only end the
    // loop and keep the segments before them.
    if ((type != kText && type != kBinary) || !swapped_length) return std::nullopt;
    // Lengths are little-endian but the reader is big-endian: the bytes 10 02 00 00 are read as
    // 0x10020000 and swapped to 0x210, or 528.
    const auto segment = reader.read_bytes(__builtin_bswap32(*swapped_length));
    if (!segment) break;
    support::append(joined, *segment);
  }
  return joined;
}

// Stops behind the first begin or end, so the entries after a begin come back to `parse_text` as
// ordinary tokens.
void skip_dict(Stream& stream) {
  std::string_view token;
  do {
    token = stream.next_token();
  } while (!token.empty() && token != "begin" && token != "end");
}

bool read_font_matrix(Stream& stream, FontMatrix& matrix) {
  // Takes the opening bracket, whatever its kind.
  stream.next_token();
  for (float& value : matrix) {
    const std::string_view token = stream.next_token();
    // If the text ends early, the remaining values become zero; a token that is not a number
    // fails.
    const auto number = token.empty() ? 0.0f : support::parse_float(token);
    if (!number) return false;
    value = *number;
  }
  return true;
}

bool ends_encoding(std::string_view token) {
  return token.empty() || token == "def" || token == "readonly";
}

// dup 65 /A put
bool read_encoding_entry(Stream& stream, CustomEncoding& encoding) {
  // A missing number becomes -1, which fails the range check just as 256 does.
  const auto code = support::checked_cast<uint8_t>(stream.next_int().value_or(-1));
  const std::string_view name = stream.next_token();
  // The emptiness test has to come first, since `substr(1)` throws on an empty view.
  if (!code || name.empty() || !support::is_valid_utf8(name.substr(1))) return false;
  if (!stream.accept("put")) {
    LOG_ERROR("Unexpected token {}", stream.peek_token());
    return false;
  }
  // Copied without its slash, as the text may be gone before the parameters are. A code that comes
  // twice keeps its last name.
  encoding[*code] = name.substr(1);
  return true;
}

bool read_encoding(Stream& stream, std::optional<CustomEncoding>& encoding) {
  const std::string_view first = stream.next_token();
  const std::string_view second = stream.next_token();
  if (second.empty()) return false;
  // An absent encoding stands for StandardEncoding, so clearing an array read earlier is all that
  // case needs.
  encoding.reset();
  if (first == "StandardEncoding" && second == "def") return true;

  // The entries usually follow a loop that fills the array with .notdef.
  encoding.emplace();
  std::string_view token = stream.next_token();
  while (token != "dup" && !ends_encoding(token)) token = stream.next_token();
  for (; token == "dup"; token = stream.next_token()) {
    if (!read_encoding_entry(stream, *encoding)) return false;
  }
  if (!ends_encoding(token)) LOG_ERROR("Unexpected token {}", token);
  return ends_encoding(token);
}

// Only a damaged matrix or encoding returns false. For a key that is not listed nothing is
// consumed, and the scan goes on with its value.
bool read_key(std::string_view key, Stream& stream, Parameters& parameters) {
  if (key == "/FontMatrix") return read_font_matrix(stream, parameters.font_matrix);
  if (key == "/Encoding") return read_encoding(stream, parameters.encoding);
  if (key == "/WeightVector") {
    read_weight_vector(stream, parameters);
  } else if (key == "/FontInfo" || key == "/Metrics") {
    skip_dict(stream);
  } else if (std::ranges::count(kKeysWithUnusedValue, key) != 0) {
    stream.next_token();
  }
  return true;
}

// Nothing tells where ciphertext ends, so the scan goes on through it as if it were text.
std::shared_ptr<const Parameters> parse_text(std::string_view text) {
  constexpr uint64_t kWorkPerByte = 10;
  support::spend_work(kWorkPerByte * text.size());
  auto parameters = std::make_shared<Parameters>();
  int sections = 0;
  Stream stream(text);
  for (auto token = stream.next_token(); !token.empty(); token = stream.next_token()) {
    if (token.starts_with('/')) {
      if (!read_key(token, stream, *parameters)) return nullptr;
    } else if (token == "eexec" && sections < kMaxPrivateSections) {
      // Once the limit is reached, further eexec tokens are passed over and the scan continues.
      ++sections;
      if (!read_private_section(stream.rest(), *parameters)) return nullptr;
    }
  }
  if (parameters->charstrings.names.empty()) return nullptr;
  return parameters;
}

}  // namespace

std::shared_ptr<const Parameters> parse_program(Bytes data) {
  const std::string_view text = support::as_text(data);
  if (text.starts_with("%!")) return parse_text(text);
  if (text.starts_with("\x80\x01")) {
    const auto joined = join_segments(data);
    // The joined text dies on return. The result may outlive it because encoding names are copied
    // and glyph data lies in `private_sections`.
    return joined ? parse_text(support::as_text(*joined)) : nullptr;
  }
  LOG_ERROR("type1 font wasn't recognized!");
  return nullptr;
}

}  // namespace pdf_font::font::type1
