#pragma once

#include <span>

#include "base/support/functional.h"
#include "edit/pdf-redact/matcher.h"
#include "edit/pdf-redact/plan/removal.h"

namespace pdf_redact {

using MatchVisitor = support::FunctionRef<void(std::span<const PositionedChar> match)>;

// Visits each match among the characters of a scan, with the glyphs without text that belong to it
// as further characters. Some producers give the text of a whole word or line to one of its glyphs,
// and others draw a vowel sign in parts. Fails, possibly after some visits, where a font's map does
// not tell which glyphs a text belongs to.
Result<> visit_whole_matches(const Scan& scan, std::span<const PositionedChar> characters,
                             std::span<const search_redact::Match> matches, MatchVisitor visit);

}  // namespace pdf_redact
