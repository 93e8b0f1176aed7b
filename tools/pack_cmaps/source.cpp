/*
 * Reads the text of a CMap resource line by line into a Source. Each line is split into words, and
 * the open section decides what they mean: inside one, a line is an entry; outside, it can open a
 * section or set a property of the CMap. Other lines outside a section are skipped, but a
 * malformed entry or number throws.
 */
#include "source.h"

#include <fmt/core.h>

#include <stdexcept>

#include "base/support/number_text.h"

namespace pack_cmaps {
namespace {

using Words = std::vector<std::string_view>;

// Brackets only separate here: each word's place says what it is.
void split_words(std::string_view line, Words& words) {
  words.clear();
  size_t start = 0;
  for (size_t i = 0; i <= line.size(); ++i) {
    // One step past the end acts as a comment sign, so the last word is also stored and the loop
    // ends there.
    const char c = i < line.size() ? line[i] : '%';
    if (c > ' ' && c != '%' && c != '<' && c != '>' && c != '(' && c != ')' && c != '/') continue;
    if (i > start) words.push_back(line.substr(start, i - start));
    if (c == '%') break;
    start = i + 1;
  }
}

template <typename T>
T number(std::string_view word, int base) {
  const auto value = support::parse_integer<T>(word, base);
  if (!value) throw std::runtime_error(fmt::format("'{}' is no number in range", word));
  return *value;
}

// `section` is the keyword that opened it, without "begin".
void read_entry(std::string_view section, const Words& words, Source& source) {
  const bool is_codespace = section == "codespacerange";
  // A range has two codes, anything else one, which then serves as both first and last below.
  // Except in codespace ranges, a target follows.
  const size_t codes = section.ends_with("range") ? 2 : 1;
  if (words.size() != codes + (is_codespace ? 0 : 1)) {
    throw std::runtime_error(fmt::format("malformed {} entry at '{}'", section, words.front()));
  }
  // Two hex digits make a byte, so leading zeros count: "0020" is a code of two bytes.
  Entry entry{words[0].size() / 2, number<uint32_t>(words[0], 16),
              number<uint32_t>(words[codes - 1], 16)};
  if (section.starts_with("bf")) {
    // Four hex digits make one 16-bit unit, so "D83DDE00" gives D83D and DE00.
    for (size_t i = 0; i < words.back().size(); i += 4) {
      entry.destination.push_back(number<uint16_t>(words.back().substr(i, 4), 16));
    }
  } else if (!is_codespace) {
    entry.cid = number<uint16_t>(words.back(), 10);
  }
  auto& others = section.starts_with("notdef") ? source.notdefs : source.mappings;
  (is_codespace ? source.codespace : others).push_back(std::move(entry));
}

void read_statement(std::string_view first, std::string_view second, Source& source) {
  if (first == "CMapName") source.name = second;
  if (first == "Registry") source.registry = second;
  if (first == "Ordering") source.ordering = second;
  if (first == "Supplement") source.supplement = number<uint16_t>(second, 10);
  if (first == "WMode") source.is_vertical = second == "1";
  // The name comes before this operator, whereas the keys above come before their values.
  if (second == "usecmap") source.parent = first;
}

}  // namespace

Source read_source(std::string_view text) {
  constexpr std::string_view kBegin = "begin";
  Source source;
  std::string_view section;
  Words words;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    split_words(line, words);
    if (words.empty()) continue;
    if (words[0] == "endcmap") break;
    if (words[0].starts_with("end")) {
      section = {};
    } else if (!section.empty()) {
      read_entry(section, words, source);
    } else if (words.size() == 2 && words[1].starts_with(kBegin)) {
      // "100 begincidrange" opens "cidrange". The count is not used, since a line that starts with
      // "end" closes the section.
      section = words[1].substr(kBegin.size());
    } else if (words.size() >= 2) {
      read_statement(words[0], words[1], source);
    }
  }
  return source;
}

}  // namespace pack_cmaps
