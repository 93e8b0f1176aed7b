// What to look for, and how to replace it.
#pragma once

#include <optional>
#include <string>
#include <variant>

#include "base/geometry/rect.h"
#include "edit/pdf-manip/unicode_font.h"

namespace pdf_manip::text_edit {

// Counted from 1, both included. `last` may lie beyond the document.
struct PageRange {
  uint32_t first = 1;
  uint32_t last = UINT32_MAX;
};

enum class RegionRelation : uint8_t { Intersects, Contained };

struct Region {
  uint32_t page = 1;
  geometry::Rect rect;
  RegionRelation relation = RegionRelation::Intersects;
};

struct TextQuery {
  std::string text;
  bool case_insensitive = false;
  std::optional<PageRange> pages;
  std::optional<Region> region;
  std::optional<size_t> limit;
};

// What shows a replacement that the font of its match cannot.
struct DenyFallback {};
struct InjectStandardFont {};  // Helvetica
struct NamedFont {
  std::string resource_name;
};
using FontFallback =
    std::variant<DenyFallback, InjectStandardFont, NamedFont, unicode_font::UnicodeFont>;

enum class FitPolicy : uint8_t {
  Exact,          // keeps the size, however wide the text gets
  AdjustSpacing,  // not supported
  ShrinkToFit,    // scales size and spacing down to the old width
  Reflow,         // breaks the text into lines of the old width
};

enum class SignaturePolicy : uint8_t { Reject, AllowPostSignatureChange };
enum class CommitPolicy : uint8_t { AllOrNothing, BestEffort };

struct ReplaceOptions {
  FontFallback font_fallback;
  FitPolicy fit = FitPolicy::Exact;
  SignaturePolicy signature_policy = SignaturePolicy::Reject;
  CommitPolicy commit_policy = CommitPolicy::AllOrNothing;
};

}  // namespace pdf_manip::text_edit
