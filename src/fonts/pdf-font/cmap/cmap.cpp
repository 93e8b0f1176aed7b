/*
 * Builds CMaps and answers lookups in them. The Builder fills range maps for CID, notdef and bf
 * mappings, and finish turns them into an immutable shared CMap. Lookups try the CMap's own maps
 * first and go up the chain of parents only where these have no answer. All bf texts lie in one
 * string of UTF-16 units, which a mapping refers to by offset and length; bf_text counts up the
 * last unit and converts the result to UTF-8.
 */
#include "fonts/pdf-font/cmap/cmap.h"

#include "base/support/checked.h"
#include "base/support/utf.h"

namespace pdf_font::cmap {
namespace {

// These two are paid for at every character shown. Sound CMaps have a handful of ranges, and the
// text of a code may have 512 bytes (ISO 32000-1, 9.10.3).
constexpr size_t kMaxSearchedCodespaceRanges = 256;
constexpr size_t kMaxDestinationUnits = 256;

struct AdobeFamily {
  CidFamily::Kind kind;
  std::string_view ordering;
  std::string_view ucs2_cmap;
};

constexpr AdobeFamily kAdobeFamilies[] = {
    {CidFamily::Japan1, "Japan1", "Adobe-Japan1-UCS2"},
    {CidFamily::GB1, "GB1", "Adobe-GB1-UCS2"},
    {CidFamily::CNS1, "CNS1", "Adobe-CNS1-UCS2"},
    {CidFamily::Korea1, "Korea1", "Adobe-Korea1-UCS2"},
    {CidFamily::Identity, "Identity", ""},
};

SharedCMap identity(WritingMode mode, CMapName name) {
  CMap::Builder builder;
  // A default CharacterCollection is the Identity family with supplement 0.
  builder.metadata() = {CharacterCollection{}, std::string(name.text()), mode};
  builder.add_cid_range(2, 0, 0xFFFF, 0);
  return std::move(builder).finish();
}

// Compares byte by byte, not as one number: with a range of 8140 to 9FFC, code 8230 is outside,
// since its low byte 30 is below 40.
bool contains(const CodespaceRange& range, uint32_t code) {
  for (int byte = 0; byte < range.length; ++byte) {
    const uint32_t mask = 0xFFU << (8 * byte);
    if ((code & mask) < (range.low & mask) || (code & mask) > (range.high & mask)) return false;
  }
  return true;
}

}  // namespace

CidFamily CidFamily::from_registry_ordering(std::string_view registry, std::string_view ordering) {
  for (const AdobeFamily& family : kAdobeFamilies) {
    // The strings stay empty for a known family. The same ordering under another registry becomes
    // Custom and keeps both strings.
    if (registry == "Adobe" && ordering == family.ordering) return {family.kind};
  }
  return {Custom, std::string(registry), std::string(ordering)};
}

std::optional<CMapName> CidFamily::ucs2_cmap() const {
  for (const AdobeFamily& family : kAdobeFamilies) {
    // Identity is in the table only to be recognised by its ordering. Custom is not in it, so both
    // give nullopt.
    if (family.kind == kind && kind != Identity) return CMapName::from_bytes(family.ucs2_cmap);
  }
  return std::nullopt;
}

BfString::BfString(char32_t character) { support::append_utf8(text_, character); }

std::optional<char32_t> BfString::as_char() const {
  std::string_view rest = text_;
  if (rest.empty()) return std::nullopt;
  const char32_t first = support::pop_code_point(rest);
  return rest.empty() ? std::optional(first) : std::nullopt;
}

SharedCMap CMap::identity_h() {
  static const SharedCMap cmap = identity(WritingMode::Horizontal, kIdentityH);
  return cmap;
}

SharedCMap CMap::identity_v() {
  static const SharedCMap cmap = identity(WritingMode::Vertical, kIdentityV);
  return cmap;
}

bool CMap::in_codespace(uint32_t code, size_t length) const {
  // The limit applies to each CMap of the parent chain separately.
  const size_t count = std::min(codespace_ranges_.size(), kMaxSearchedCodespaceRanges);
  for (const CodespaceRange& range : codespace_ranges().first(count)) {
    if (range.length == length && contains(range, code)) return true;
  }
  return usecmap_ && usecmap_->in_codespace(code, length);
}

std::optional<uint32_t> CMap::lookup_cid_code(uint32_t code, size_t length) const {
  if (length < 1 || length > cid_ranges_.size()) return std::nullopt;
  if (const auto match = cid_ranges_[length - 1].find(code)) {
    // A range from 0x20 with CID 1 gives code 0x41 the offset 33 and so CID 34. On overflow the
    // result is nullopt, and nothing further is tried.
    return support::checked_add<uint32_t>(match->value, match->offset);
  }
  if (const auto match = notdef_ranges_[length - 1].find(code)) return match->value;
  // One character takes at most two UTF-16 units, so longer texts are not converted. If the text
  // is not a single character, the parent is still asked.
  if (const auto match = bf_ranges_.find(code); match && match->value.length <= 2) {
    const auto text = bf_text(match->value, match->offset);
    if (const auto character = text ? text->as_char() : std::nullopt) return *character;
  }
  return usecmap_ ? usecmap_->lookup_cid_code(code, length) : std::nullopt;
}

std::optional<BfString> CMap::lookup_bf_string(uint32_t code) const {
  // A mapping found here hides the parent's, even if its own text is empty or invalid.
  if (const auto match = bf_ranges_.find(code)) return bf_text(match->value, match->offset);
  return usecmap_ ? usecmap_->lookup_bf_string(code) : std::nullopt;
}

bool CMap::has_empty_text(uint32_t code) const {
  // Tests the stored length, because lookup_bf_string gives nullopt both for an empty text and for
  // an invalid one.
  if (const auto match = bf_ranges_.find(code)) return match->value.length == 0;
  return usecmap_ && usecmap_->has_empty_text(code);
}

void CMap::for_each_bf_run(
    support::FunctionRef<void(uint32_t first, uint32_t last, std::string_view text)> visit) const {
  bf_ranges_.for_each_run([&](uint32_t first, uint32_t last, const auto& match) {
    if (const auto text = bf_text(match.value, match.offset)) visit(first, last, text->text());
  });
}

std::optional<BfString> CMap::bf_text(Destination destination, uint32_t offset) const {
  const auto units = std::u16string_view(bf_units_).substr(destination.offset, destination.length);
  if (units.empty() || units.size() > kMaxDestinationUnits) return std::nullopt;
  // Only the last unit counts up, without a carry into the one before: 0066 0069 at offset 2 is
  // 0066 006B, and a sum above FFFF has no text.
  const auto last = support::checked_add<uint16_t>(uint32_t{units.back()}, offset);
  if (!last) return std::nullopt;
  // The common case of one unit skips the UTF-16 conversion. A lone surrogate falls through and is
  // refused below.
  if (units.size() == 1 && support::is_scalar_value(*last)) return BfString(char32_t{*last});

  std::u16string text(units);
  text.back() = *last;
  // Checked after counting up, since that can break a surrogate pair: a low surrogate DFFF plus 1
  // is E000.
  if (!support::is_valid_utf16(text)) return std::nullopt;
  return BfString(support::utf16_to_utf8(text));
}

size_t CMap::memory_size() const {
  size_t size = sizeof(CMap) + bf_ranges_.memory_size() + bf_units_.size() * sizeof(char16_t) +
                codespace_ranges_.size() * sizeof(CodespaceRange);
  for (const auto& ranges : cid_ranges_) size += ranges.memory_size();
  for (const auto& ranges : notdef_ranges_) size += ranges.memory_size();
  return size;
}

void CMap::Builder::add_cid_range(size_t length, uint32_t start, uint32_t end, uint32_t cid) {
  // A length outside 1 to 4 makes at() throw; 0 wraps around to a huge index.
  cmap_.cid_ranges_.at(length - 1).add(start, end, cid);
}

void CMap::Builder::add_notdef_range(size_t length, uint32_t start, uint32_t end, uint32_t cid) {
  cmap_.notdef_ranges_.at(length - 1).add(start, end, cid);
}

void CMap::Builder::add_bf_range(uint32_t start, uint32_t end, std::u16string_view destination) {
  std::u16string& units = cmap_.bf_units_;
  // Offsets and lengths are stored in 32 bits, so a mapping that would take the total beyond that
  // is dropped.
  if (!support::checked_add<uint32_t>(units.size(), destination.size())) return;
  cmap_.bf_ranges_.add(
      start, end, {static_cast<uint32_t>(units.size()), static_cast<uint32_t>(destination.size())});
  // Must follow the add above, which takes the old size as the offset: after 5 stored units, a
  // text of 2 is recorded as offset 5, length 2.
  units += destination;
}

// Finishes each range map before the CMap becomes const and shared. The contents are moved out, so
// the Builder is spent afterwards.
SharedCMap CMap::Builder::finish() && {
  for (auto& ranges : cmap_.cid_ranges_) ranges.finish();
  for (auto& ranges : cmap_.notdef_ranges_) ranges.finish();
  cmap_.bf_ranges_.finish();
  return std::make_shared<const CMap>(std::move(cmap_));
}

}  // namespace pdf_font::cmap
