#pragma once

#include <optional>
#include <string_view>

namespace pdf_compliance {

// The parts of ISO 19005 number the same rule differently, so a check reports under one identifier
// for all of them. This is its clause in the given part, or nothing if that part lacks the rule.
// An identifier that needs no translation is returned as it is.
std::optional<std::string_view> clause_in_part(std::string_view rule, int part);

}  // namespace pdf_compliance
