// The paths by which a script names the nodes of its form.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "xfa/pdf-xfa/dynamic/form_index.h"

namespace pdf_xfa::dynamic {

enum class SomProperty : uint8_t { RawValue, Presence, SomExpression };

struct SomPath {
  enum class Start : uint8_t {
    Root,
    Current,
    Nearest,  // the first step searches below the current node, then below each ancestor
  };
  struct Step {
    xfa_dom_resolver::som::SomSegment segment;
    bool descends = false;  // it follows ".."
  };

  Start start = Start::Current;
  std::vector<Step> steps;
  SomProperty property = SomProperty::RawValue;
};

// Nothing for a malformed path, and for one into the data or the template.
std::optional<SomPath> parse_som_path(std::string_view text);

struct PathMatches {
  std::vector<FormIndex::Id> nodes;
  uint64_t visited = 0;
};

// Stops at `max_matches`, and when it has visited more than `max_visits` nodes.
PathMatches find_matches(FormIndex& index, const SomPath& path, FormIndex::Id current,
                         size_t max_matches, uint64_t max_visits);

}  // namespace pdf_xfa::dynamic
