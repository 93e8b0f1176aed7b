/*
 * Turns a match into an opaque id and back, and numbers the revisions of a document. An id is a
 * fixed prefix and the base64url form of a small JSON text, which decode takes apart by position
 * instead of parsing it as JSON. Both directions therefore depend on one layout: a field added or
 * moved in encode shifts the indices in decode.
 */
#include "edit/pdf-manip/text_edit/token.h"

#include <fmt/core.h>

#include <algorithm>

#include "base/support/binary_text.h"
#include "base/support/digest.h"
#include "base/support/number_text.h"
#include "base/support/split.h"

namespace pdf_manip::text_edit::token {
namespace {

using support::Base64Alphabet;

constexpr std::string_view kPrefix = "tavorine-match-v1.";

DocumentRevision revision_of(std::initializer_list<support::Bytes> pieces, uint64_t counter) {
  DocumentRevision revision{.counter = counter};
  // The counter is kept beside the digest and is not hashed into it.
  std::ranges::copy(support::digest(support::DigestAlgorithm::Sha256, pieces),
                    revision.digest.begin());
  return revision;
}

template <typename T>
bool read_number(std::string_view digits, T& target) {
  const auto value = support::parse_integer<T>(digits);
  // The target is written only on success, so a failed read leaves its default.
  if (value) target = *value;
  return value.has_value();
}

bool read_digest(std::string_view digits, std::span<uint8_t> digest) {
  // Two hex digits make a byte, so 32 bytes need 64 digits. This check also keeps substr below
  // within the text.
  if (digits.size() != 2 * digest.size()) return false;
  for (size_t i = 0; i < digest.size(); ++i) {
    const auto byte = support::parse_integer<uint8_t>(digits.substr(2 * i, 2), 16);
    if (!byte) return false;
    digest[i] = *byte;
  }
  return true;
}

}  // namespace

DocumentRevision DocumentRevision::from_source_bytes(support::Bytes bytes) {
  return revision_of({bytes}, 0);
}

DocumentRevision DocumentRevision::after(support::Bytes edits) const {
  // The old digest goes into the new one, so a revision depends on the source bytes and on the
  // record of each commit since, in their order.
  return revision_of({digest, edits}, counter + 1);
}

MatchId MatchToken::encode() const {
  std::string fields = fmt::format(
      R"({{"digest":"{}","counter":{},"page":{},"source":{},"reading":{},"parts":[)",
      support::to_hex(revision.digest), revision.counter, page, static_cast<int>(source), reading);
  for (const auto& [first_glyph, last_glyph, head, tail] : parts) {
    if (!fields.ends_with('[')) fields += ',';
    fields += fmt::format("{},{},{},{}", first_glyph, last_glyph, head, tail);
  }
  fields += "]}";
  return std::string(kPrefix) + support::to_base64(support::as_bytes(fields), Base64Alphabet::Url);
}

Result<MatchToken> MatchToken::decode(std::string_view id) {
  const auto invalid = [](const char* reason) {
    return fail(TextEditError(TextEditError::InvalidMatchId, reason));
  };
  if (!id.starts_with(kPrefix)) return invalid("unknown prefix");
  const auto bytes = support::from_base64(id.substr(kPrefix.size()), Base64Alphabet::Url);
  if (!bytes) return invalid("not base64url");

  // Only `encode` writes them, so the fields have one order, and one text each.
  const auto fields = support::split(support::as_text(*bytes), ":,[]");
  // The text splits into {"digest", its value, "counter", its value and so on up to "parts" at 10.
  // Field 11 is the empty one between the colon and the bracket, so the first number of the first
  // part is field 12.
  constexpr size_t kFirstPart = 12;
  constexpr size_t kFieldsOfPart = 4;
  MatchToken token;
  uint8_t source = 0;
  // The sizes are tested first, as the reads after them index up to field 9 and cut the two quotes
  // off field 1.
  if (fields.size() <= kFirstPart || fields[1].size() < 2 ||
      !read_digest(fields[1].substr(1, fields[1].size() - 2), token.revision.digest) ||
      !read_number(fields[3], token.revision.counter) || !read_number(fields[5], token.page) ||
      !read_number(fields[7], source) || !read_number(fields[9], token.reading)) {
    return invalid("malformed fields");
  }
  if (source != 0) token.source = text_run::TextSource::ActualText;
  // The closing brace is a field of its own, hence the strict comparison: one part gives 17
  // fields, and 12 + 4 < 17 reads it. Without parts there are 14, and nothing is read.
  for (size_t i = kFirstPart; i + kFieldsOfPart < fields.size(); i += kFieldsOfPart) {
    Part& part = token.parts.emplace_back();
    if (!read_number(fields[i], part.first_glyph) || !read_number(fields[i + 1], part.last_glyph) ||
        !read_number(fields[i + 2], part.head) || !read_number(fields[i + 3], part.tail)) {
      return invalid("malformed fields");
    }
  }
  // Writing the token again catches what the reads let pass: other key names, leading zeros,
  // left-over numbers, or a source that is neither of the two. It proves the form only, not that
  // the page or the glyphs exist.
  if (token.encode() != id) return invalid("malformed fields");
  return token;
}

}  // namespace pdf_manip::text_edit::token
