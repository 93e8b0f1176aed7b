/*
 * Tests the script phase from the outside. Each test builds a small form from template markup and
 * data, runs its scripts and compares the field values, and often the counters of the outcome,
 * with what is expected. Most go through the test form's own runner, while the JavaScript test
 * calls the phase directly to choose the mode and the host. Tables of cases build a new form for
 * each entry, because the scripts write to the form they run in.
 */
#include <gmock/gmock.h>

#include <cstdlib>

#include "xfa/pdf-xfa/testing/test_form.h"

namespace pdf_xfa::dynamic {
namespace {

using testing::ElementsAre;

// The script goes into the XML as it stands, so it must not contain a bare < or &.
std::string on(std::string activity, std::string script,
               std::string type = "application/x-formcalc") {
  return "<event activity='" + activity + "'><script contentType='" + type + "'>" + script +
         "</script></event>";
}

TEST(Scripts, CalculateAnInvoice) {
  // The total comes first, so it is right only after a second pass, which the amounts skip.
  TestForm form(
      "<subform>" + calculated_field("total", "Sum(row[*].amount)") +
          "<subform name='row'><occur max='-1'/><field name='qty'/><field name='price'/>" +
          calculated_field("amount", "qty * price") + "</subform></subform>",
      "<row><qty>2</qty><price>1.5</price></row><row><qty>3</qty></row>"
      "<row><qty>1</qty><price>10</price></row>");
  // The amounts are 2 * 1.5 = 3, then 3 times a missing price, which counts as 0, then 1 * 10 =
  // 10, and 13 in total.
  const auto outcome = form.run_scripts();
  EXPECT_THAT(form.values("amount"), ElementsAre("3", "0", "10"));
  EXPECT_THAT(form.values("total"), ElementsAre("13"));
  // This counts scripts and not runs: the total and three amounts make 4, although the total runs
  // twice.
  EXPECT_EQ(outcome.formcalc_run, 4u);
  EXPECT_EQ(outcome.output_quality, OutputQuality::Exact);
}

TEST(Scripts, ResolvePaths) {
  const std::string content = R"(
      <subform><area name="box"><field name="zip"/></area><field name="who"/><field name="long"/>
        <field name="count"><ui><numericEdit/></ui></field></subform>
      <subform name="s"><occur max="-1"/><subform name="in"><field name="v"/></subform></subform>
      <exclGroup name="g"><field><items><text>no</text></items></field>
        <field><items><text>yes</text></items></field></exclGroup>)";
  const std::string data =
      "<zip>01234</zip><who>Nan</who><long>12345678901234567891</long><count>007</count><g>yes</g>"
      "<s><in><v>1</v></in></s><s><in><v>2</v></in></s>";
  // Values that look like numbers keep their zeros and digits when a path reads them. A node that
  // does not exist, such as s[2], and a path into the data both read as blank and are no error.
  // "#subform[2]" counts subforms whatever their names, so the unnamed one is 0 and the second s
  // is 2. "form.*[*]" finds five nodes: the unnamed subform, two of s, g and out.
  const std::pair<const char*, const char*> cases[] = {
      {"$form.form.zip", "01234"},
      {"xfa.form.form.box.zip.rawValue", "01234"},
      {"who", "Nan"},
      {"long", "12345678901234567891"},
      {"count", "007"},
      {"g", "yes"},
      {"g = \"no\"\n g", "no"},
      {"form..v", "1"},
      {"s[1]..v", "2"},
      {"s[2]..v", ""},
      {"Sum(s[*]..v)", "3"},
      {"Get(\"form.#subform[2].in.#Field\")", "2"},
      {"Nodes(\"form.*[*]\")", "5"},
      {"s[1]..v.somExpression", "$form.root[0].form[0].s[1].in[0].v[0]"},
      {"who.presence = \" Hidden \"\n who.presence", "hidden"},
      {"this.presence", "visible"},
      {"$data.form.zip", ""},
      {"1e-17", "0"},
      {"1e20", "100000000000000000000"}};
  for (const auto& [script, result] : cases) {
    TestForm form(content + calculated_field("out", script), data);
    EXPECT_EQ(form.run_scripts().formcalc_errors, 0u) << script;
    EXPECT_THAT(form.values("out"), ElementsAre(result)) << script;
  }
}

TEST(Scripts, CopyValuesAsTheyAreSpelt) {
  // Each of these could be read as a number, and would lose its plus sign, its last zeros or its
  // exponent if it were converted on the way.
  const std::pair<const char*, const char*> cases[] = {
      {"+49301234567", "+49301234567"}, {"10.00", "10.00"}, {"12E3", "12E3"}, {"-0.50", "-0.50"}};
  for (const auto& [value, copy] : cases) {
    TestForm form("<field name='a'/>" + calculated_field("out", "a"),
                  "<a>" + std::string(value) + "</a>");
    form.run_scripts();
    EXPECT_THAT(form.values("out"), ElementsAre(copy));
  }
  TestForm form("<field name='a'/><field name='b'/>" +
                    calculated_field("out", "Concat(a < b, a == 9.5, a + b)"),
                "<a>9.50</a><b>10.00</b>");
  form.run_scripts();
  // The parts are 1, 1 and 19.5. The comparisons are numeric here: as text, "9.50" would come
  // after "10.00" and would differ from "9.5".
  EXPECT_THAT(form.values("out"), ElementsAre("1119.5"));
}

TEST(Scripts, CompareLongNumbers) {
  // The first two are one double.
  TestForm form(
      "<field name='a'/><field name='b'/><field name='c'/>" +
          calculated_field("out", "Concat(a == b, a < b, b == b, c < a, c < 1 / 3)") +
          calculated_field("text",
                           R"(Concat(a == "12345678901234567891", a == "12345678901234567892"))"),
      "<a>12345678901234567891</a><b>12345678901234567892</b><c>-0.333333333333333</c>");
  form.run_scripts();
  // Only the first comparison is false, so the last digit of a and b is not lost. The last two
  // check a negative number against a large one and against a fraction.
  EXPECT_THAT(form.values("out"), ElementsAre("01111"));
  // Against a quoted number the last digit counts as well, so the first is equal and the second is
  // not.
  EXPECT_THAT(form.values("text"), ElementsAre("10"));
}

TEST(Scripts, RunUntilNothingChanges) {
  std::string chain;
  for (int i = 0; i < 5; ++i) {
    const std::string next = "t" + std::to_string(i + 1);
    // Each field needs the one after it, so t0 to t4 are calculated before their input is ready.
    // Every further pass settles one more of them, from t4 = 11 back to t0 = 15.
    chain += calculated_field("t" + std::to_string(i), next + " + 1");
  }
  TestForm form(calculated_field("own", "Concat(\"No. \", $)") + chain +
                    calculated_field("t5", "10") + calculated_field("odd", "even + 1") +
                    calculated_field("even", "odd + 1"),
                "<own>5</own>");
  // The fields odd and even feed each other and never settle, so this call returns only because
  // the passes are limited.
  form.run_scripts();
  // The script reads the field it writes. Were it run again on its own result, this would be "No.
  // No. 5".
  EXPECT_THAT(form.values("own"), ElementsAre("No. 5"));
  EXPECT_THAT(form.values("t0"), ElementsAre("15"));
}

TEST(Scripts, ReadVariablesAndProperties) {
  const std::string content =
      "<variables><text name='rate'>0.19</text></variables>"
      "<subform name='s'><variables><text name='rate'>0.07</text></variables>" +
      calculated_field("inner", "100 * rate") +
      "</subform><field name='born'/><subform name='row'><occur min='0' max='-1'/>"
      "<field name='v'><value><text>5</text></value></field></subform>";
  // The nearest variable wins: out sees the rate 0.19 of the form, while inner sees 0.07 in its
  // own subform. "kept" is the value from the data, which stays when a script uses a property that
  // cannot be read. No row exists without data, so its default of 5 is not summed or counted, and
  // a missing path adds 0.
  const std::pair<const char*, const char*> cases[] = {
      {"100 * rate", "19"},         {"born.formattedValue", "1990"},
      {"born.age + 126", "kept"},   {"s.instanceManager.count", "kept"},
      {"born.presence", "visible"}, {"Sum(row[*].v, 1)", "1"},
      {"Count(row[*].v)", "0"},     {"none.at.all + 1", "1"}};
  for (const auto& [script, result] : cases) {
    TestForm form(content + calculated_field("out", script), "<born>1990</born><out>kept</out>");
    form.run_scripts();
    EXPECT_THAT(form.values("out"), ElementsAre(result)) << script;
    EXPECT_THAT(form.values("inner"), ElementsAre("7"));
  }
}

TEST(Scripts, AreKeptOrRolledBack) {
  const std::string fields = "<field name='a'/><field name='b'/><field name='c'/><field name='d'/>";
  const std::string write = on("initialize", "a = 9");
  const std::string broken = on("initialize", "1 +");
  // One broken script against one good one is a tie and keeps the 9, two against one roll it back.
  // Reading an unknown property is no failure, or the third case would be two against one as well.
  // Blanking two of the four filled fields is kept, but blanking three is more than half. Scripts
  // of a hidden field run, those inside a hidden subform do not.
  const std::pair<std::string, const char*> cases[] = {
      {write + broken, "9"},
      {write + broken + broken, "1"},
      {write + on("initialize", "a.colour") + on("initialize", "b.colour"), "9"},
      {calculated_field("first", "1 +") + calculated_field("last", "a = 9"), "9"},
      {on("initialize", "a = null\n b = null"), ""},
      {on("initialize", "a = null\n b = null\n c = null"), "1"},
      {on("click", "a = 9"), "1"},
      {"<field presence='hidden'>" + write + "</field>", "9"},
      {"<subform presence='hidden'><field>" + write + "</field></subform>", "1"}};
  for (const auto& [scripts, value] : cases) {
    TestForm form(fields + scripts, "<a>1</a><b>2</b><c>3</c><d>4</d>");
    // The value 1 comes from the data, so it marks the cases in which nothing was written or all
    // was undone, and only there may total_writes be 0.
    EXPECT_EQ(form.run_scripts().total_writes == 0, value == std::string("1")) << scripts;
    EXPECT_THAT(form.values("a"), ElementsAre(value)) << scripts;
  }
}

TEST(Scripts, ShareOneBudget) {
  // All the fields share the name f, so "f[*]" matches as many nodes as there are scripts, and the
  // work of each loop grows with the count.
  const auto errors = [](std::string_view script, size_t count) {
    return TestForm(repeat(calculated_field("f", script), count)).run_scripts().formcalc_errors;
  };
  const std::string_view loop = "for i = 1 upto 9000 do Nodes(\"f[*]\") endfor";
  EXPECT_EQ(errors(loop, 10), 0u);
  // Fewer than ten of the 3000 scripts may get through. The others fail because the budget is
  // already used up, not because of anything in the script itself.
  EXPECT_GT(errors(loop, 3000), 2990u);
  EXPECT_EQ(errors("Space(1000000)", 10), 0u);
  // Long strings draw on the budget too: ten of a million characters fit, 300 do not.
  EXPECT_GT(errors("Space(1000000)", 300), 0u);
  // Five million signs in a row must end as one counted error and not exhaust the stack.
  EXPECT_EQ(errors("1 ;" + std::string(5'000'000, '-'), 1), 1u);
}

TEST(Scripts, NeverRunJavaScript) {
  const std::string javascript = "application/x-javascript";
  TestForm form(calculated_field("f", "1") + on("initialize", "x()", javascript) +
                on("click", "y()", javascript));
  js_runtime::NullRuntime host;
  const auto run = [&](ExecutionMode mode) {
    return apply_dynamic_scripts_with_runtime(form.tree, form.root, mode, host);
  };
  // The three runs share one form, so Strict has to come first: f is still blank only if no script
  // has run.
  EXPECT_EQ(run(ExecutionMode::Strict).error().message(), "unsupported feature: javascript");
  EXPECT_THAT(form.values("f"), ElementsAre(""));

  // The click script is counted as skipped along with the initialize script, and FormCalc still
  // runs beside them.
  EXPECT_EQ(run(ExecutionMode::BestEffort)->js_skipped, 2u);
  EXPECT_THAT(form.values("f"), ElementsAre("1"));

  // The variable is read at each use, so tracing can be on for this run alone. It is unset right
  // after, or later tests in the same process would trace too.
  setenv("XFA_FLATTEN_TRACE", "1", 1);
  const auto sandboxed = run(ExecutionMode::Sandboxed).value();
  unsetenv("XFA_FLATTEN_TRACE");
  // The null host cannot run x(), which counts as a host failure and lowers the quality from
  // Sandboxed to BestEffort. The click script is turned away for its activity and adds no error.
  EXPECT_EQ(sandboxed.metadata.js_runtime_errors, 1u);
  EXPECT_EQ(sandboxed.output_quality, OutputQuality::BestEffort);
  EXPECT_EQ(sandboxed.lifecycle.at(0).outcome, "error");
  EXPECT_EQ(sandboxed.lifecycle.at(1).outcome, "skipped_activity");
  EXPECT_EQ(sandboxed.skipped_activities.click, 1u);
}

}  // namespace
}  // namespace pdf_xfa::dynamic
