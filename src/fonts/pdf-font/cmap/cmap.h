// Character codes to CIDs and to Unicode text (ISO 32000-2, 9.7.5 and 9.10.3).
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/support/functional.h"
#include "fonts/pdf-font/cmap/name.h"
#include "fonts/pdf-font/cmap/range_map.h"

namespace pdf_font::cmap {

enum class WritingMode : uint8_t { Horizontal, Vertical };

// From the value of WMode.
constexpr std::optional<WritingMode> to_writing_mode(int number) {
  if (number != 0 && number != 1) return std::nullopt;
  return number == 0 ? WritingMode::Horizontal : WritingMode::Vertical;
}

// The registry and ordering of a character collection.
struct CidFamily {
  enum Kind : uint8_t { Japan1, GB1, CNS1, Korea1, Identity, Custom };

  static CidFamily from_registry_ordering(std::string_view registry, std::string_view ordering);

  // The predefined CMap from this family's CIDs to Unicode. Only the four CJK families have one.
  std::optional<CMapName> ucs2_cmap() const;

  friend bool operator==(const CidFamily&, const CidFamily&) = default;

  Kind kind = Identity;
  // Empty unless the kind is Custom.
  std::string registry;
  std::string ordering;
};

struct CharacterCollection {
  CidFamily family;
  int32_t supplement = 0;

  friend bool operator==(const CharacterCollection&, const CharacterCollection&) = default;
};

// What a CMap says of itself. Nothing is inherited from its parent.
struct Metadata {
  std::optional<CharacterCollection> character_collection;
  std::optional<std::string> name;
  std::optional<WritingMode> writing_mode;
};

struct CodespaceRange {
  uint32_t low = 0;
  uint32_t high = 0;
  uint8_t length = 1;  // in bytes, 1 to 4

  friend bool operator==(const CodespaceRange&, const CodespaceRange&) = default;
};

// The text of a code: one character or several.
class BfString {
 public:
  explicit BfString(char32_t character);
  // `text` is valid UTF-8.
  explicit BfString(std::string text) : text_(std::move(text)) {}

  // In UTF-8.
  const std::string& text() const { return text_; }
  // The character, if there is exactly one.
  std::optional<char32_t> as_char() const;

  friend bool operator==(const BfString&, const BfString&) = default;

 private:
  std::string text_;
};

class CMap;
using SharedCMap = std::shared_ptr<const CMap>;

// Immutable, so safe to call from any thread. A code is its 1 to 4 bytes read as a big-endian
// number. Where mappings overlap, the one that starts last holds, and of those the one given last.
class CMap {
 public:
  class Builder;

  // Every two-byte code is its own CID. These do not touch the built-in collection.
  static SharedCMap identity_h();
  static SharedCMap identity_v();

  const Metadata& metadata() const { return metadata_; }
  std::span<const CodespaceRange> codespace_ranges() const { return codespace_ranges_; }
  // The parent, or null.
  const CMap* usecmap() const { return usecmap_.get(); }

  // Whether each byte of the code lies within a code-space range of this CMap or an ancestor.
  bool in_codespace(uint32_t code, size_t length) const;

  // Tries the CID mappings, the notdef mappings, a bf mapping to one character, then the parent.
  std::optional<uint32_t> lookup_cid_code(uint32_t code, size_t length) const;
  // bf mappings match a code whatever its length.
  std::optional<BfString> lookup_bf_string(uint32_t code) const;
  // Whether a bf mapping states that the code has no text. Some producers give the text of several
  // glyphs to one of them.
  bool has_empty_text(uint32_t code) const;
  // Visits the runs of codes to which this CMap, without its parent, gives a text, in ascending
  // order. The last character of `text`, which is that of the first code, counts up with the codes.
  void for_each_bf_run(
      support::FunctionRef<void(uint32_t first, uint32_t last, std::string_view text)> visit) const;
  size_t number_of_bf_runs() const { return bf_ranges_.number_of_runs(); }

  // Roughly the bytes that this CMap holds, without its parent.
  size_t memory_size() const;

 private:
  // A run of `bf_units_`.
  struct Destination {
    uint32_t offset;
    uint32_t length;
  };
  // One map for each code length.
  using PartitionedRanges = std::array<RangeMap<uint32_t>, 4>;

  CMap() = default;

  std::optional<BfString> bf_text(Destination destination, uint32_t offset) const;

  Metadata metadata_;
  std::vector<CodespaceRange> codespace_ranges_;
  PartitionedRanges cid_ranges_;
  PartitionedRanges notdef_ranges_;
  RangeMap<Destination> bf_ranges_;
  std::u16string bf_units_;
  SharedCMap usecmap_;
};

// Collects mappings in any order. Ranges include their end; code lengths are 1 to 4.
class CMap::Builder {
 public:
  Metadata& metadata() { return cmap_.metadata_; }
  void set_usecmap(SharedCMap parent) { cmap_.usecmap_ = std::move(parent); }

  void add_codespace_range(CodespaceRange range) { cmap_.codespace_ranges_.push_back(range); }
  // `cid` belongs to `start`, and the CIDs go on from there.
  void add_cid_range(size_t length, uint32_t start, uint32_t end, uint32_t cid);
  // Every code of the range has `cid`.
  void add_notdef_range(size_t length, uint32_t start, uint32_t end, uint32_t cid);
  // `destination` is the UTF-16 text of `start`; later codes count its last unit up.
  void add_bf_range(uint32_t start, uint32_t end, std::u16string_view destination);

  SharedCMap finish() &&;

 private:
  CMap cmap_;
};

}  // namespace pdf_font::cmap
