/*
 * Scans a text to its end, or to the first read that fails, and compares a printed form of the
 * objects with the expected one. Decoding happens while printing, so a string can be read well and
 * still print as "?".
 */
#include "fonts/pdf-font/postscript/scanner.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/support/functional.h"

namespace pdf_font::postscript {
namespace {

// "!" marks a read that fails and "?" a decode that does.
std::string scan(std::string_view text) {
  const support::Overloaded describe{
      [](const PsNumber& n) {
        // A real such as 1e2 prints as 100, so the output does not tell it from an integer.
        return std::visit([](auto v) { return fmt::format("{}", v); }, n.value);
      },
      [](const Name& name) { return (name.is_literal ? "/" : "") + name.decode().value_or("?"); },
      [](const String& string) { return "'" + string.decode().value_or("?") + "'"; },
      [](const Array& array) { return fmt::format("[{}]", array.raw); }};
  std::string objects;
  for (Scanner scanner(text); !scanner.at_end();) {
    const auto object = scanner.parse_object();
    if (!object) return objects + "!";
    objects += std::visit(describe, *object) + ";";
  }
  return objects;
}

TEST(PostScriptScanner, ReadsObjects) {
  // 36#zz is 35 * 36 + 35 = 1295. In 9jqo^9jqo the full group gives "Man " with its space, and the
  // four digits left over give "Man".
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"<< /A 1 >> def % note\r/ 12/x", "/A;1;def;/;12;/x;"},
      {"16#1F 36#zz +7 .5 1e2 -2147483648", "31;1295;7;0.5;100;-2147483648;"},
      {"/A#20B /A#2 /A#zz", "/A B;/?;/?;"},
      {"(a(b)\\)\\101\\777\\q\\t\\\n\nc\r\n\nd)", "'a(b))Aq\tc\nd';"},
      {"<4 1 4> <4G> <~9jqo^9jqo~> <~!~> <~uuuuu~>", "'A@';'?';'Man Man';'?';'?';"},
      {"[1 (]) <5D> [2] %]\n]x", "[1 (]) <5D> [2] %]\n];x;"}};
  for (const auto& [text, objects] : cases) EXPECT_EQ(scan(text), objects);

  // The result must be "!" alone, so the first read has to fail.
  for (const char* bad : {"2147483648", "12ab", "1e", "-", "2#102", "37#1", "+16#1F", "(a\\)",
                          "<41", "<~ab~", "[[]", "{", "}", ")", ">"}) {
    EXPECT_EQ(scan(bad), "!") << bad;
  }
}

}  // namespace
}  // namespace pdf_font::postscript
