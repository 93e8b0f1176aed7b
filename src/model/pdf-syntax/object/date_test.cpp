/*
 * Runs a table of texts through the date parser, from complete dates to ones with missing,
 * malformed or out-of-range fields.
 */
#include "model/pdf-syntax/object/date.h"

#include <gtest/gtest.h>

namespace pdf_syntax {
namespace {

TEST(DateTime, NeedsOnlyThePrefixAndTheYear) {
  // In "D:2023051" the single 1 is too short for a day and ends up as the designator, hence an
  // offset of 0. In "D:2023-05-17" the first hyphen already starts the offset, -5 hours.
  const struct {
    std::string_view text;
    std::optional<DateTime> date;
  } cases[] = {
      {"D:2023", DateTime{2023}},
      {"D:20231301", DateTime{2023}},
      {"D:20230230", DateTime{2023, 2, 30}},
      {"D:20230517ab1260", DateTime{2023, 5, 17, 0, 12, 0}},
      {"D:20230517093001Z", DateTime{2023, 5, 17, 9, 30, 1, 0, 0, true}},
      {"D:199812231952-08'30'", DateTime{1998, 12, 23, 19, 52, 0, -8, 30, true}},
      {"D:20230517093000+0530", DateTime{2023, 5, 17, 9, 30, 0, 5, 30, true}},
      {"D:2023051", DateTime{2023, 5, 1, 0, 0, 0, 0, 0, true}},
      {"D:2023-05-17", DateTime{2023, 1, 1, 0, 0, 0, -5, 0, true}},
      {"D:202", std::nullopt},
      {"D:+023", std::nullopt},
      {"20230517", std::nullopt},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(DateTime::from_bytes(support::as_bytes(c.text)), c.date) << c.text;
  }
}

}  // namespace
}  // namespace pdf_syntax
