/*
 * Turns the operand-then-operator bytes of a CFF DICT into plain value structs. Each parse
 * function loops over DictionaryParser::parse_next, which steps over the operands, remembers where
 * they lay and returns the key. The loop then calls the decoder that suits the key, and that
 * decoder works on the remembered bytes, so it must run before the next parse_next. An operand
 * that cannot be decoded costs only its own value, except for CharStrings and FontMatrix in the
 * Top DICT, where it rejects the DICT.
 */
#include "fonts/pdf-font/font/cff/dict.h"

#include <algorithm>

#include "base/support/binary_reader.h"
#include "base/support/checked.h"
#include "base/support/number_text.h"
#include "fonts/pdf-font/font/argstack.h"
#include "fonts/pdf-font/font/bytecode.h"

namespace pdf_font::font::cff {
namespace {

using support::BinaryReader;
using support::Bytes;

// Operators of two bytes are numbered from kEscaped by their second byte, so that they cannot
// collide with those of one byte.
enum class Key : uint16_t {
  Charset = 15,
  Encoding = 16,
  CharStrings = 17,
  Private = 18,
  Subrs = 19,
  DefaultWidthX = 20,
  NominalWidthX = 21,
  FontMatrix = kEscaped + 7,
  Ros = kEscaped + 30,
  FdArray = kEscaped + 36,
  FdSelect = kEscaped + 37,
};

constexpr uint8_t kInt32 = 29;
constexpr uint8_t kReal = 30;
constexpr int kEndOfReal = 15;

bool is_operator(uint8_t byte) { return byte < kInt16 || byte == 31 || byte == 255; }

// Reads up to and including the byte that ends a real number.
Bytes read_real_bytes(BinaryReader& reader) {
  const Bytes rest = reader.tail();
  const auto last = std::ranges::find_if(
      rest, [](uint8_t byte) { return byte >> 4 == kEndOfReal || (byte & 15) == kEndOfReal; });
  // Without an end nibble `last` is the end of `rest`, and the added 1 would reach past it. The
  // minimum then takes what is left, and decode_real finds no end.
  return *reader.read_bytes(std::min<size_t>(last - rest.begin() + 1, rest.size()));
}

// Spells the number out as text, one nibble at a time, and parses that. The bytes 1A 5F become
// "1.5", and 5C 3F becomes "5E-3".
std::optional<double> decode_real(Bytes bytes) {
  constexpr std::string_view kNibbleTexts[] = {"0", "1", "2", "3", "4",  "5", "6", "7",
                                               "8", "9", ".", "E", "E-", "",  "-"};
  std::array<char, 64> text{};
  size_t size = 0;
  for (const uint8_t byte : bytes) {
    for (const int nibble : {byte >> 4, byte & 15}) {
      if (nibble == kEndOfReal) return support::parse_double({text.data(), size});
      const std::string_view part = kNibbleTexts[nibble];
      // The empty text marks the reserved nibble 13. A number that needs more than 64 characters
      // is refused too, not shortened.
      if (part.empty() || part.size() > text.size() - size) return std::nullopt;
      size += part.copy(&text[size], part.size());
    }
  }
  return std::nullopt;
}

std::optional<int32_t> read_integer(uint8_t first, BinaryReader& reader) {
  if (first == kInt16) return reader.read<int16_t>();
  if (first == kInt32) return reader.read<int32_t>();
  return read_short_integer(first, reader);
}

// Clamps to the int32_t range first, so 3e9 becomes 2147483647, while a negative operand such as
// -1 gives nothing.
std::optional<uint32_t> to_offset(double operand) {
  return support::checked_cast<uint32_t>(support::saturate_cast<int32_t>(operand));
}

// Walks the entries of a DICT. Operands are decoded only when they are asked for.
class DictionaryParser {
 public:
  explicit DictionaryParser(Bytes dict) : reader_(dict) {}

  // Nothing at the end of the DICT, or where it is cut off.
  std::optional<Key> parse_next() {
    const Bytes entry = reader_.tail();
    // Operands have to be read through, not searched, because a byte inside one can have the value
    // of an operator.
    while (const auto first = reader_.read<uint8_t>()) {
      if (is_operator(*first)) {
        // The 1 is the operator byte just read. If it is the third of 10 bytes, 7 remain and 10 -
        // 7 - 1 = 2 are operands. This comes before read_operator, which may take a second byte
        // and so upset the count.
        operand_bytes_ = entry.first(entry.size() - reader_.remaining() - 1);
        const auto key = read_operator<Key>(*first, reader_);
        return key ? std::optional(*key) : std::nullopt;
      }
      if (*first == kReal) {
        // Only skipped here, so a malformed real does no harm in an entry nobody asks about.
        read_real_bytes(reader_);
      } else if (!read_integer(*first, reader_)) {
        break;
      }
    }
    return std::nullopt;
  }

  // Those of the current entry, the first 48 at most. Valid until the next call.
  std::optional<std::span<const double>> parse_operands() {
    operands_.clear();
    BinaryReader reader(operand_bytes_);
    while (!reader.at_end() && operands_.size() < operands_.kCapacity) {
      const uint8_t first = *reader.read<uint8_t>();
      const auto value = first == kReal ? decode_real(read_real_bytes(reader))
                                        : std::optional<double>(read_integer(first, reader));
      if (!value || !operands_.push(*value)) return std::nullopt;
    }
    return operands_.values();
  }

  std::optional<uint32_t> parse_offset() {
    const auto operands = parse_operands();
    return operands && operands->size() == 1 ? to_offset(operands->front()) : std::nullopt;
  }

  // The DICT stores the size before the offset, the reverse of PrivateRange: operands 40 and 1000
  // give offset 1000 and size 40.
  std::optional<PrivateRange> parse_private_range() {
    const auto operands = parse_operands();
    if (!operands || operands->size() != 2) return std::nullopt;
    const auto size = to_offset(operands->front());
    const auto offset = to_offset(operands->back());
    if (!size || !offset) return std::nullopt;
    return PrivateRange{*offset, *size};
  }

  double parse_width() {
    const auto operands = parse_operands();
    return operands && !operands->empty() ? operands->front() : 0;
  }

  // Sets `matrix` if there are six operands. False if they cannot be decoded.
  bool parse_matrix(std::optional<FontMatrix>& matrix) {
    const auto operands = parse_operands();
    // A wrong number of operands leaves `matrix` as it was and still counts as success.
    if (operands && operands->size() == 6) std::ranges::copy(*operands, matrix.emplace().begin());
    return operands.has_value();
  }

 private:
  BinaryReader reader_;
  Bytes operand_bytes_;
  ArgumentsStack<double> operands_;
};

}  // namespace

std::optional<TopDictValues> parse_top_dict(Bytes dict) {
  TopDictValues top;
  DictionaryParser parser(dict);
  while (const auto key = parser.parse_next()) {
    switch (*key) {
      // Falling back to 0 selects the predefined ISOAdobe charset, and in the next case
      // StandardEncoding.
      case Key::Charset: top.charset_offset = parser.parse_offset().value_or(0); break;
      case Key::Encoding: top.encoding_offset = parser.parse_offset().value_or(0); break;
      case Key::Private: top.private_range = parser.parse_private_range(); break;
      case Key::Ros: top.has_ros = true; break;
      case Key::FdArray: top.fd_array_offset = parser.parse_offset(); break;
      case Key::FdSelect: top.fd_select_offset = parser.parse_offset(); break;
      case Key::CharStrings: {
        const auto offset = parser.parse_offset();
        if (!offset) return std::nullopt;
        top.char_strings_offset = *offset;
        break;
      }
      case Key::FontMatrix:
        if (!parser.parse_matrix(top.matrix)) return std::nullopt;
        break;
      default: break;
    }
  }
  // 0 also stands for an entry that never came, since the font's header lies at that offset.
  if (top.char_strings_offset == 0) return std::nullopt;
  return top;
}

// Here, unlike in the other DICTs, the first entry of a key holds.
FontDictValues parse_font_dict(Bytes dict) {
  FontDictValues font;
  bool private_settled = false;
  bool matrix_settled = false;
  DictionaryParser parser(dict);
  while (const auto key = parser.parse_next()) {
    if (key == Key::Private && !private_settled) {
      font.private_range = parser.parse_private_range();
      // Settled even if the range could not be decoded, so a later Private entry does not replace
      // a bad first one.
      private_settled = true;
    } else if (key == Key::FontMatrix && !matrix_settled) {
      // An undecodable matrix settles the matter as well, but one with a wrong number of operands
      // leaves it open for a later entry.
      matrix_settled = !parser.parse_matrix(font.matrix) || font.matrix.has_value();
    }
  }
  return font;
}

PrivateDictValues parse_private_dict(Bytes dict) {
  PrivateDictValues values;
  DictionaryParser parser(dict);
  while (const auto key = parser.parse_next()) {
    switch (*key) {
      case Key::Subrs: values.subrs_offset = parser.parse_offset(); break;
      case Key::DefaultWidthX: values.default_width = parser.parse_width(); break;
      case Key::NominalWidthX: values.nominal_width = parser.parse_width(); break;
      default: break;
    }
  }
  return values;
}

}  // namespace pdf_font::font::cff
