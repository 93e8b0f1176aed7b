/*
 * Runs short scripts and compares the text that comes back, which is a result or an error message.
 * One test walks a table of scripts, where a row often joins several calls with Concat so that one
 * text checks them together. The other takes its expected dates from Python, so the calendar is
 * held against a second implementation and not only against its own inverse.
 */
#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/fixtures/workspace.h"
#include "xfa/formcalc-interpreter/testing/run.h"

namespace formcalc_interpreter {
namespace {

TEST(Builtins, GiveTheirResults) {
  // Joined results have nothing between them. `1.502-1` is an Avg of 1.5, a Min of 0 as "a" counts
  // as 0, a Count of 2 as null is left out, and a Mod of -1, which has the sign of the dividend.
  // Times are milliseconds counted from 1, so 2:30 pm is 14.5 * 3,600,000 + 1 = 52200001.
  const struct {
    std::string_view script, result;
  } cases[] = {
      {"Abs(null, 1)", "Wrong number of arguments for Abs: expected 1, got 2"},
      {"MAX()", "Wrong number of arguments for Max: expected at least 1, got 0"},
      {"Num2GMTime()", "Wrong number of arguments for Num2Time: expected 1 to 3, got 0"},
      {R"(Concat(Avg(1, null, 2), Min("a", 5), Count(null, "", 0), Mod(-7, 3)))", "1.502-1"},
      {"Concat(Round(-0.5), Round(1.005, 2), Round(1, null), Ceil(1.2), Floor(1.8))", "-11.0121"},
      {"Concat(Floor(4.35 * 100), Ceil(1.1 * 30), Mod(1, 0.1), Mod(-0.5, 0.3))", "435330-0.2"},
      {R"(Concat(Choose(2, "a", "b"), Choose(3, 1), Oneof(3, "3"), Within("b", 1, 10)))", "b10"},

      {"Round(FV(100, 0.01, 12), 2)", "1268.25"},
      {"Round(PV(88.85, 0.01, 12))", "1000"},
      {"Round(NPV(0.1, 110, 121), 6)", "200"},
      {"Concat(Round(Rate(121, 100, 2), 6), Round(CTerm(1, 8, 1)), Round(Term(1, 1, 15)))",
       "0.134"},
      {"Concat(IPmt(1000, 0.12, 110, 2, 1), PPmt(1000, 0.12, 110, 1, 2))", "9201"},
      {"Round(Apr(200000, 1199.10, 360), 5)", "0.06"},
      {"Concat(Apr(9600, 100, 96), Round(Apr(1210, 1000, 1), 6))", "0-2.082645"},
      {"s = 0 foreach n in (12, 60, 360) do s = s + Apr(9, Pmt(9, .005, n), n) endfor Round(s, 8)",
       "0.18"},
      {"PV(100, 0, 12)", "Runtime error: PV requires positive payment, rate, and periods"},

      {R"(s = "Zoé Müller" Concat(Left(s, At(s, " ") - 1), Right(s, 5), Len(s)))", "Zoéüller10"},
      {R"(Concat(Substr("abc", 9, 2), Stuff("abcd", 2, 1, "XY"), Stuff("", 1, 1, "Z")))",
       "caXYcdZ"},
      {R"(Concat(Replace("aaa", "aa", "b"), Replace("aé", "", "-")))", "ba-a-é-"},
      {R"(Concat(Upper("straße"), Lower("ΟΔΟΣ"), Ltrim(" a "), Rtrim(" b ")))", "STRASSEοδοςa  b"},
      {"Concat(Str(3.14159, 6, 2), Str(123456, 4), Str(2.5, 3), Str(-0.4, 3))", "  3.14****  3  0"},
      {R"(Concat(Len(Uuid()), At(Uuid(1), "-"), Uuid() == Uuid()))", "3290"},

      {R"(Encode("a b&é~"))", "a%20b%26%C3%A9~"},
      {R"(Concat(Encode("<'à", "HTML"), Encode("'", "xml")))", "&lt;'à&apos;"},
      {R"(Decode("%41+%zz%+4%C3"))", "A %zz% 4\uFFFD"},
      {R"(Decode("AT&T &amp;amp; &#x42;&#xD800; &", "html"))", "AT&T &amp; B&#xD800; &"},

      {R"(Date2Num("2 January 2020"))", "43831"},
      {R"(Date2Num("02.01.20", "DD.MM.YY") - Date2Num("1/1/99", "M/D/YY"))", "7671"},
      {R"(Concat(Date2Num("Feb 30, 2020"), IsoDate2Num("2020-1-2"), Num2Date(1e19)))", "00"},
      {R"(IsoDate2Num("2020-01T10:00"))", "43830"},
      {R"(Date2Num("96-08-20", "YY-MM-DD"))", "35296"},
      {"Date() > 46000 and Within(Time(), 1, 86400000)", "1"},

      {R"(Time2Num("2:30 pm"))", "52200001"},
      {R"(IsoTime2Num("2020-01-02T01:00:00.5 GMT+02:00"))", "82800501"},
      {R"(Concat(Time2Num("103015"), Time2Num("10:60"), Time2Num("10:30PM")))", "3781500100"},
      {"Concat(Num2Time(1), Num2Time(52200001, TimeFmt(1)), Num2Time(1001, TimeFmt(3)))",
       "12:00:00 AM2:30 PM00:00:01 GMT"},

      {R"(Format("num{Z,ZZ9.99}", 1234567))", "1234,567.00"},
      {R"(Format("num{Z,ZZ9.99}", 5))", "    5.00"},
      {R"(Concat(Format("NUM{$Z,ZZ9.9}", -1234.25), Format("num{99}", -0.4)))", "-$1,234.300"},
      {R"(Format("date{MMM D, YYYY}", "2020-03-05T10:00"))", "Mar 5, 2020"},
      {R"(Format("date{DD}", "2020-03-xx"))", "2020-03-xx"},
      {R"(Format("text{(999) 999-9999}", 12345))", "(123) 45-"},
      {R"(Concat(Format("$Z,ZZ9.99", 1234.5), Format("MMM D, YYYY", "2020-03-05")))",
       "$1,234.50Mar 5, 2020"},
      {R"(Concat(Format("99999", "K1A 0B1"), Format("99999", "12E3"), Format("99999", 123)))",
       "K1A 0B112E300123"},
      {R"(Format("num{ZZ9.99}", "none"))", "none"},
      {R"(Format("9999 9999 9999 9999 9999", "12345678901234567891"))", "1234 5678 9012 3456 7891"},
      {R"(Concat(Format("AAA-99", "abc12"), Format("time{HH}", 7), Format("plain", 8)))",
       "abc-1278"},

      {R"(Concat(UnitType(" 3.5 INCH "), UnitType(12), UnitValue("1in", "points")))", "in72"},
      {"WordNum(1000123.21, 2)",
       "One Million One Hundred Twenty-Three Dollars And Twenty-One Cents"},
      {"WordNum(4.35 * 100, 2)", "Four Hundred Thirty-Five Dollars And Zero Cents"},
      {R"(Concat(WordNum(-0.5), WordNum(-1), WordNum(1e15), WordNum("x")))", "Zero***"},
  };
  // A mismatch prints its script and the loop goes on, so one run shows the other failing rows
  // too.
  for (const auto& c : cases) EXPECT_EQ(run(c.script), c.result) << c.script;
}

// Day 2958464 is 31 December 9999, the last day of the calendar and of Python's `date`, and the
// range stops before it. The step gives 30 dates. It is 3 more than a multiple of 7, so the
// weekday moves on by three each time and all seven names come up.
TEST(Builtins, AgreeWithPythonOnDates) {
  // Day n is n days after 31 December 1899, which makes day 1 the first of January 1900, as in
  // calendar.h. The format spells out the picture of DateFmt(4), `EEEE, MMMM D, YYYY`.
  const std::string expected = fixtures::Workspace().run_python(R"(
from datetime import date, timedelta
for n in range(1, 2958464, 99991):
    day = date(1899, 12, 31) + timedelta(n)
    print(f"{day:%A, %B} {day.day}, {day.year}"))");
  std::string ours;
  // The bounds and the step must stay those of the Python script, or the two texts hold different
  // dates.
  for (int n = 1; n < 2'958'464; n += 99'991) {
    // Python's print ends each date with a newline, so ours needs one too.
    ours += run(fmt::format("Num2Date({}, DateFmt(4))", n)) + "\n";
    // With no picture given, both functions use `MMM D, YYYY`, so this also tests the way back
    // through the abbreviated month names.
    EXPECT_EQ(run(fmt::format("Date2Num(Num2Date({}))", n)), std::to_string(n));
  }
  EXPECT_EQ(ours, expected);
}

}  // namespace
}  // namespace formcalc_interpreter
