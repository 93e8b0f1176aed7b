// Matches and reports as JSON values. Every string is valid UTF-8, and keys are in byte order.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <span>

#include "edit/pdf-manip/text_edit/report.h"

namespace pdf_manip::text_edit {

nlohmann::json matches_to_json(std::span<const TextMatch> matches);  // an array
nlohmann::json report_to_json(const TextReplacementReport& report);

}  // namespace pdf_manip::text_edit
