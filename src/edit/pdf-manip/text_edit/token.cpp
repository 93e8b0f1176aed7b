#include "edit/pdf-manip/text_edit/token.h"

#include <fmt/core.h>

#include <algorithm>
#include <nlohmann/json.hpp>

#include "base/support/binary_text.h"
#include "base/support/digest.h"
#include "base/support/number_text.h"

namespace pdf_manip::text_edit::token {
namespace {

using support::Base64Alphabet;

constexpr std::string_view kPrefix = "tavorine-match-v1.";
constexpr size_t kMaxIdLength = 1024;

DocumentRevision revision_of(std::initializer_list<support::Bytes> pieces, uint64_t counter) {
  DocumentRevision revision{.counter = counter};
  std::ranges::copy(support::digest(support::DigestAlgorithm::Sha256, pieces),
                    revision.digest.begin());
  return revision;
}

template <typename T>
bool read_number(const nlohmann::json& fields, const char* key, T& target) {
  const auto value = fields.find(key);
  if (value == fields.end() || !value->is_number_unsigned()) return false;
  target = value->get<T>();
  return target == value->get<uint64_t>();
}

bool read_digest(const nlohmann::json& fields, std::span<uint8_t> digest) {
  const auto value = fields.find("digest");
  const auto* digits = value == fields.end() ? nullptr : value->get_ptr<const std::string*>();
  if (!digits || digits->size() != 2 * digest.size()) return false;
  for (size_t i = 0; i < digest.size(); ++i) {
    const auto byte = support::parse_integer<uint8_t>(digits->substr(2 * i, 2), 16);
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
  return revision_of({digest, edits}, counter + 1);
}

MatchId MatchToken::encode() const {
  const std::string fields = fmt::format(
      R"({{"digest":"{}","counter":{},"page":{},"first":{},"last":{},"head":{},"tail":{}{}}})",
      support::to_hex(revision.digest), revision.counter, page, first_glyph, last_glyph, head, tail,
      is_visual ? R"(,"visual":1)" : "");
  return std::string(kPrefix) + support::to_base64(support::as_bytes(fields), Base64Alphabet::Url);
}

Result<MatchToken> MatchToken::decode(std::string_view id) {
  const auto invalid = [](const char* reason) {
    return fail(TextEditError(TextEditError::InvalidMatchId, reason));
  };
  if (!id.starts_with(kPrefix)) return invalid("unknown prefix");
  if (id.size() > kMaxIdLength) return invalid("too long");
  const auto bytes = support::from_base64(id.substr(kPrefix.size()), Base64Alphabet::Url);
  if (!bytes) return invalid("not base64url");

  const auto fields = nlohmann::json::parse(*bytes, nullptr, /*allow_exceptions=*/false);
  MatchToken token;
  if (!read_digest(fields, token.revision.digest) ||
      !read_number(fields, "counter", token.revision.counter) ||
      !read_number(fields, "page", token.page) ||
      !read_number(fields, "first", token.first_glyph) ||
      !read_number(fields, "last", token.last_glyph) || !read_number(fields, "head", token.head) ||
      !read_number(fields, "tail", token.tail)) {
    return invalid("malformed fields");
  }
  token.is_visual = fields.contains("visual");
  return token;
}

}  // namespace pdf_manip::text_edit::token
