/*
 * Assembles small CFF and Type 1 fonts in memory from readable charstring source, so that tests
 * can state glyphs as words. Both kinds share assemble; CFF then wraps the charstrings in indexes
 * and dictionaries, while Type 1 encrypts them one by one and encrypts the section that holds them
 * once more. The rest loads font files and records outlines as text.
 */
#include "fonts/pdf-font/testing/fonts.h"

#include <fmt/core.h>

#include <map>
#include <sstream>
#include <stdexcept>

#include "base/fixtures/workspace.h"
#include "base/support/file.h"
#include "base/support/number_text.h"

namespace pdf_font::testing {
namespace {

using fixtures::from_hex;

std::string int32(size_t value) { return from_hex(fmt::format("{:08x}", value)); }

// Holds for -1131 to 1131; beyond that the first byte leaves its range. 500 has a rest of 392 and
// becomes 248 136.
std::string encode_number(int value) {
  if (std::abs(value) <= 107) return {static_cast<char>(value + 139)};
  const int rest = std::abs(value) - 108;
  return {static_cast<char>((value > 0 ? 247 : 251) + rest / 256), static_cast<char>(rest % 256)};
}

std::string index_of(const std::vector<std::string>& objects) {
  std::string head = int32(objects.size()).substr(2);
  if (objects.empty()) return head;
  std::string data;
  head += '\4' + int32(1);
  // Offsets count from 1 and mark where an object ends and the next begins: objects of 3 and 2
  // bytes give 1, 4, 6.
  for (const std::string& object : objects) head += int32((data += object).size() + 1);
  return head + data;
}

std::string charstring_index(std::vector<std::string> sources) {
  for (std::string& source : sources) source = assemble(source);
  return index_of(sources);
}

std::string encrypt(std::string text, uint16_t key) {
  for (char& c : text) {
    c = static_cast<char>(c ^ (key >> 8));
    // The key moves on with the encrypted byte, not the plain one, so that a reader can follow it.
    key = static_cast<uint16_t>((static_cast<uint8_t>(c) + key) * 52845U + 22719);
  }
  return text;
}

}  // namespace

std::string assemble(std::string_view source) {
  // clang-format off
  static const std::map<std::string, std::string> kOperators = {
      {"hstem", "01"}, {"vmoveto", "04"}, {"rlineto", "05"}, {"hlineto", "06"}, {"closepath", "09"},
      {"callsubr", "0a"}, {"return", "0b"}, {"hsbw", "0d"}, {"endchar", "0e"}, {"hintmask", "13"},
      {"rmoveto", "15"}, {"hmoveto", "16"}, {"vhcurveto", "1e"}, {"dotsection", "0c00"},
      {"seac", "0c06"}, {"sbw", "0c07"}, {"div", "0c0c"}, {"callothersubr", "0c10"},
      {"pop", "0c11"}, {"setcurrentpoint", "0c21"}, {"hflex", "0c22"}, {"flex", "0c23"},
      {"hflex1", "0c24"}, {"flex1", "0c25"}};
  // clang-format on
  std::string bytes;
  std::istringstream words{std::string(source)};
  for (std::string word; words >> word;) {
    const auto number = support::parse_integer<int>(word);
    // A word is a number, raw hex after a #, or an operator; at() throws on a name that is not in
    // the map.
    bytes += number ? encode_number(*number)
                    : from_hex(word.starts_with('#') ? word : kOperators.at(word));
  }
  return bytes;
}

std::string CffFont::build() const {
  // The tables come at a fixed offset, behind the Top DICT that points to them.
  constexpr size_t kTablesStart = 200;
  const auto operand = [](size_t value) { return '\x1d' + int32(value); };
  std::string tables;
  const auto place = [&](const std::string& table) {
    // A table of one byte is no table but a value, such as the number of a predefined charset, and
    // becomes the operand itself.
    if (table.size() == 1) return operand(table[0]);
    return operand(kTablesStart + std::exchange(tables, tables + table).size());
  };

  // Three operands of five bytes, each with a one-byte operator, make 18 bytes. The 18 in the last
  // one therefore points just behind the dictionary, where the subroutines are placed.
  const std::string private_dict =
      operand(500) + '\x14' + operand(100) + '\x15' + operand(18) + '\x13';
  const std::string private_entry =
      operand(private_dict.size()) + place(private_dict + charstring_index(subrs)) + '\x12';
  std::string top = place(from_hex(charset)) + '\x0f';
  // With an fd_select, the private entry moves from the Top DICT into the first of two font
  // dictionaries; the second has none.
  if (fd_select.empty()) {
    top += private_entry + place(from_hex(encoding)) + '\x10';
  } else {
    const std::string doubled = from_hex("1ea002ff 8b 8b 1e2c3f 8b 8b 0c07");
    top += from_hex("8b8b8b 0c1e") + place(index_of({private_entry, doubled})) + "\x0c\x24";
    top += place(from_hex(fd_select)) + "\x0c\x25";
  }
  top += place(charstring_index(glyphs)) + '\x11';

  std::string font =
      from_hex("01000404") + index_of({"F"}) + index_of({top}) + index_of(strings) + index_of({});
  // Pads with zeros up to the tables. What comes before must fit in 200 bytes, or it would be cut
  // off and the offsets would be wrong.
  font.resize(kTablesStart);
  return font + tables;
}

std::string type1_binary(std::string_view source) {
  // Four lead bytes go before the code and count in the length: "7 hmoveto return" assembles to 3
  // bytes and is announced as 7.
  const std::string bytes = encrypt("four" + assemble(source), 4330);
  return fmt::format(" {} RD {} ", bytes.size(), bytes);
}

std::string type1_program(std::string_view cleartext, std::string_view private_text,
                          char first_cipher_byte) {
  constexpr uint16_t kKey = 55665;
  // Undoes the first encryption step in advance, so that the ciphertext starts with the wanted
  // byte: for a form feed, 12 ^ 217 = 213, which encrypts to 12 again. With "abc" it makes up the
  // four lead bytes.
  const char first = static_cast<char>(first_cipher_byte ^ (kKey >> 8));
  return fmt::format("%!PS\n{}\ncurrentfile eexec\n{}", cleartext,
                     encrypt(first + ("abc" + std::string(private_text)), kKey));
}

std::string read_file(std::string_view path) {
  const auto content = support::read_file(path);
  if (!content) throw std::runtime_error(fmt::format("{}: {}", path, content.error().message()));
  return std::string(support::as_text(content->bytes));
}

std::string read_cff_table(std::string_view opentype_path) {
  const std::string file = read_file(opentype_path);
  // The first "CFF " in the file must be the tag of the table's directory record, which has the
  // offset at byte 8 and the length at byte 12.
  const auto record = support::as_bytes(file).subspan(file.find("CFF "));
  return file.substr(support::load_big_endian<uint32_t>(&record[8]),
                     support::load_big_endian<uint32_t>(&record[12]));
}

void OutlineRecorder::add(char verb, std::initializer_list<float> coordinates) {
  text_ += verb;
  for (const float coordinate : coordinates) text_ += fmt::format("{:g},", coordinate);
  // A verb without coordinates has no comma to remove, so a closed path reads "Z ".
  if (text_.ends_with(',')) text_.pop_back();
  text_ += ' ';
}

}  // namespace pdf_font::testing
