// Revisions of a document, and the opaque names of matches that are tied to them.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "base/support/bytes.h"
#include "edit/pdf-manip/scan/reading.h"
#include "edit/pdf-manip/text_edit/error.h"

namespace pdf_manip::text_edit {

using MatchId = std::string;

namespace token {

struct DocumentRevision {
  static DocumentRevision from_source_bytes(support::Bytes bytes);
  // The revision after a commit, given a record of its edits.
  DocumentRevision after(support::Bytes edits) const;

  friend bool operator==(const DocumentRevision&, const DocumentRevision&) = default;

  std::array<uint8_t, 32> digest{};  // SHA-256
  uint64_t counter = 0;              // of commits
};

// What a match id says. Anyone can write one, so none of it is to be trusted.
struct MatchToken {
  static Result<MatchToken> decode(std::string_view id);
  MatchId encode() const;

  DocumentRevision revision;
  uint32_t page = 0;
  // As in Occurrence.
  text_run::TextSource source = text_run::TextSource::Glyphs;
  uint8_t reading = 0;
  struct Part {
    // The first and the last glyph, by their place in the page's scan.
    uint32_t first_glyph = 0;
    uint32_t last_glyph = 0;
    // How many characters of those two glyphs lie before and after the part.
    uint32_t head = 0;
    uint32_t tail = 0;
  };
  std::vector<Part> parts;
};

}  // namespace token

using token::DocumentRevision;

}  // namespace pdf_manip::text_edit
