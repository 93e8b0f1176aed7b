#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>

#include "edit/pdf-manip/scan/scan.h"

namespace pdf_manip::text_run {

// By glyph: what it stands for where the /ActualTexts are those of others, as
// support/misplaced_texts.h has it. Nothing where only the page tells that. For a page with marked
// content that is tagged /ReversedChars.
std::unordered_map<uint32_t, std::optional<std::string>> find_misplaced_texts(const Scan& scan);

}  // namespace pdf_manip::text_run
