/*
 * Gathers the single substitution subtables that the first 'vert' feature leads to, then looks
 * glyphs up in them. The constructor goes from the feature to its lookups, and add_lookup unwraps
 * extension subtables, so form_of meets one kind of table. Offsets are relative to the table that
 * holds them, and follow turns a bad one into an empty span.
 */
#include "fonts/sfnt/vertical_forms.h"

#include <optional>

#include "fonts/sfnt/fields.h"

namespace sfnt {
namespace {

using support::Bytes;

constexpr uint32_t kVertTag = 0x76657274;
constexpr uint16_t kSingleLookup = 1;
constexpr uint16_t kExtensionLookup = 7;
constexpr size_t kMaxVertSubtables = 16;

// Empty for a null offset or one past the end.
Bytes follow(Bytes table, uint32_t offset) {
  return offset != 0 && offset < table.size() ? table.subspan(offset) : Bytes();
}

Bytes find_feature(Bytes features, uint32_t tag) {
  for (size_t i = 0; i < uint16_at(features, 0); ++i) {
    if (uint32_at(features, 2 + 6 * i) == tag) {
      return follow(features, uint16_at(features, 6 + 6 * i));
    }
  }
  return {};
}

// A coverage table lists glyphs (format 1), or ranges with the index of their first glyph.
std::optional<size_t> coverage_index(Bytes coverage, uint16_t glyph) {
  const bool has_ranges = uint16_at(coverage, 0) == 2;
  const auto record = [&](size_t i) { return 4 + (has_ranges ? 6 : 2) * i; };
  const uint32_t count = uint16_at(coverage, 2);
  // Records are searched by their last glyph. With ranges 10-19 from index 0 and 30-39 from index
  // 10, glyph 32 lands in the second and gets 10 + 32 - 30 = 12, while 25 lies before its first
  // glyph and has no index.
  const uint32_t i = find_range(count, glyph, [&](uint32_t n) {
    return uint16_at(coverage, record(n) + (has_ranges ? 2 : 0));
  });
  const uint16_t first = uint16_at(coverage, record(i));
  if (i == count || glyph < first) return std::nullopt;
  return has_ranges ? uint16_at(coverage, record(i) + 4) + glyph - first : i;
}

}  // namespace

VerticalForms::VerticalForms(Bytes table) {
  const Bytes feature = find_feature(follow(table, uint16_at(table, 6)), kVertTag);
  const Bytes lookups = follow(table, uint16_at(table, 8));
  for (size_t i = 0; i < uint16_at(feature, 2); ++i) {
    const size_t index = uint16_at(feature, 4 + 2 * i);
    if (index < uint16_at(lookups, 0)) {
      add_lookup(follow(lookups, uint16_at(lookups, 2 + 2 * index)));
    }
  }
}

void VerticalForms::add_lookup(Bytes lookup) {
  const uint16_t type = uint16_at(lookup, 0);
  for (size_t i = 0; i < uint16_at(lookup, 4) && i + subtables_.size() < kMaxVertSubtables; ++i) {
    const Bytes subtable = follow(lookup, uint16_at(lookup, 6 + 2 * i));
    if (type == kSingleLookup) {
      subtables_.push_back(subtable);
    } else if (type == kExtensionLookup && uint16_at(subtable, 2) == kSingleLookup) {
      // The 32-bit offset counts from the extension subtable, not from the lookup.
      subtables_.push_back(follow(subtable, uint32_at(subtable, 4)));
    }
  }
}

uint16_t VerticalForms::form_of(uint16_t glyph) const {
  for (const Bytes subtable : subtables_) {
    const auto index = coverage_index(follow(subtable, uint16_at(subtable, 2)), glyph);
    if (!index) continue;
    // Format 1 adds a number to the glyph; format 2 lists the substitutes.
    if (uint16_at(subtable, 0) == 1) return glyph + uint16_at(subtable, 4);
    // An index past the end of the list leaves the glyph as it is.
    return field<uint16_t>(subtable, 6 + 2 * *index).value_or(glyph);
  }
  return glyph;
}

}  // namespace sfnt
