// For tables of cases: what a whole validation says of a file that is spoiled in one way.
#pragma once

#include <gmock/gmock.h>

#include "verify/pdf-compliance/testing/conforming_file.h"

namespace pdf_compliance {

// Some finding holds the text `expected`; or, if that is empty, there is none at all.
inline void expect_verdict(const Findings& found, const std::string& expected) {
  if (expected.empty()) {
    EXPECT_THAT(found, testing::IsEmpty());
  } else {
    EXPECT_THAT(found, testing::Contains(testing::HasSubstr(expected)));
  }
}

}  // namespace pdf_compliance
