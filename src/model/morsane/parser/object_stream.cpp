/*
 * Unpacks the objects held in an object stream. The decoded data start with a table of number and
 * offset pairs, and /First says where the table ends and the bodies begin. The table is walked
 * once, and each wanted member is parsed at its own offset. A bad pair or body costs only that
 * member, whereas a bad /First or /N fails the whole stream.
 */
#include "model/morsane/parser/object_stream.h"

#include <algorithm>

#include "base/support/log.h"
#include "model/morsane/parser/direct_object.h"

namespace tavorine_morsane::parser {
namespace {

// The members of a sound stream do not overlap. Those of a hostile one could all be the same large
// array, so reading ends when the data have been gone over this many times.
constexpr size_t kMaxPasses = 2;

Result<int64_t> required_integer(const Dictionary& dict, std::string_view key) {
  TRY_ASSIGN(const Object* value, dict.get(key));
  return value->as_integer();
}

// A token that is no number still takes its place in the table.
std::optional<uint32_t> read_table_number(InputSpan& table) {
  // "+12" is read as 12. In "12x" the whole token is consumed and yields nothing, so later pairs
  // stay aligned.
  table.forward_tag("+");
  const auto number = decimal<uint32_t>(table);
  const Bytes rest = table.forward_while([](uint8_t c) { return !pdf_syntax::is_white_space(c); });
  table.skip_white_spaces();
  return rest.empty() ? number : std::nullopt;
}

}  // namespace

Result<std::vector<ObjectStreamMember>> expand_object_stream(
    const Stream& stream, DecodeBudget& budget, support::FunctionRef<bool(uint32_t)> is_wanted) {
  const Result<ByteVector> decoded = decode_within(budget, stream);
  // Checked first, because any other decoding failure falls back to the raw content below.
  if (budget.is_exceeded()) return fail(Error(Error::StreamTooLarge, budget.limit()));
  const Bytes data = decoded ? Bytes(*decoded) : stream.content();
  std::vector<ObjectStreamMember> members;
  // Comes before /First is asked for, so a stream without data has no members instead of an error.
  if (data.empty()) return members;

  TRY_ASSIGN(const int64_t first, required_integer(stream.dict, "First"));
  if (first < 0) {
    return fail(Error(Error::NumericCast, "out of range integral type conversion attempted"));
  }
  if (std::cmp_greater(first, data.size())) return fail(Error(Error::InvalidOffset, first));
  TRY_ASSIGN(const int64_t declared_count, required_integer(stream.dict, "N"));

  constexpr int64_t kMaxReserved = 1024;
  // The declared count is just a hint: a huge /N reserves no more than 1024 places, and a negative
  // one none.
  members.reserve(std::clamp<int64_t>(declared_count, 0, kMaxReserved));
  const Bytes bodies = data.subspan(first);
  InputSpan table(data.first(first));
  Array scratch;
  size_t bytes_read = 0;
  int64_t count = 0;
  // `count` covers pairs that are skipped too, so that it can be compared with /N. With 1000 bytes
  // of data, no further pair is read once more than 2000 bytes have been parsed.
  for (table.skip_white_spaces(); !table.at_end() && bytes_read <= kMaxPasses * data.size();
       ++count) {
    const auto number = read_table_number(table);
    const auto offset = read_table_number(table);
    if (!number || !offset || !is_wanted(*number)) continue;
    if (*offset >= bodies.size()) {
      LOG_WARN("out-of-bounds offset in object stream");
      continue;
    }
    InputSpan input(bodies, *offset);
    input.skip_white_spaces_and_comments();
    if (auto value = direct_object(input, scratch)) members.push_back({*number, *std::move(value)});
    // Failed members are charged as well, which works because `direct_object` leaves the input
    // where it gave up.
    bytes_read += input.position() - *offset;
  }
  if (count != declared_count) {
    LOG_WARN("object stream: the object stream dictionary specifies a wrong number of objects");
  }
  return members;
}

}  // namespace tavorine_morsane::parser
