/*
 * Decodes a container stream, reads the table of number and offset pairs at the head of its data,
 * and finds members by object number. The cache gives each container number a slot. On a miss it
 * checks the memory budget and the chain of containers being opened on this thread, decodes
 * without holding the mutex, and then stores the outcome. Refusals over budget or depth return
 * before the slot is filled, so a later call tries again.
 */
#include "model/pdf-syntax/xref/object_stream.h"

#include <algorithm>
#include <numeric>

#include "base/support/log.h"
#include "model/pdf-syntax/filter/decoded.h"
#include "model/pdf-syntax/xref/xref.h"

namespace pdf_syntax {
namespace {

using Member = ObjectStream::Member;

std::optional<std::vector<Member>> parse_object_stream_offsets(Bytes data, size_t count,
                                                               size_t first) {
  // One byte each for number, separator and offset. Ten bytes of data thus admit a count of three
  // at most, and a larger one is refused before memory is reserved for it.
  constexpr size_t kShortestPair = 3;
  if (count > data.size() / kShortestPair) return std::nullopt;

  // One more than a document may have is enough to refuse it.
  count = std::min(count, kMaxXRefEntries + 1);
  std::vector<Member> members;
  members.reserve(count);
  Reader reader(data);
  while (members.size() < count) {
    reader.skip_white_spaces_and_comments();
    const auto number = reader.read_without_context<uint32_t>();
    reader.skip_white_spaces_and_comments();
    const auto offset = reader.read_without_context<size_t>();
    if (!number || !offset) return std::nullopt;
    // With First 20 and offset 5 the member lies at 25. A sum that overflows sticks at the maximum
    // instead of wrapping round to a position inside the data.
    members.push_back({*number, support::saturating_add(first, *offset)});
  }
  return members;
}

// Marks a container as being read on this thread. Its dictionary may refer to members of other
// containers, or of itself, so that reading one can lead to the next.
class Opening {
 public:
  // Openings form a stack linked through the thread's innermost one, so they must end in the
  // reverse order of their creation, as locals do. A copy would restore the wrong link.
  Opening(const XRef& xref, int32_t number) : xref_(&xref), number_(number), outer_(innermost_) {
    innermost_ = this;
  }
  Opening(const Opening&) = delete;
  Opening& operator=(const Opening&) = delete;
  ~Opening() { innermost_ = outer_; }

  bool is_cyclic_or_too_deep() const {
    constexpr int kMaxDepth = 16;
    int depth = 0;
    for (const Opening* outer = outer_; outer != nullptr; outer = outer->outer_) {
      // The same number in another document is no cycle, hence both comparisons. With fifteen
      // outer openings this one goes ahead as the sixteenth; with sixteen it is refused.
      if ((outer->xref_ == xref_ && outer->number_ == number_) || ++depth == kMaxDepth) return true;
    }
    return false;
  }

 private:
  static inline thread_local const Opening* innermost_ = nullptr;

  const XRef* xref_;
  int32_t number_;
  const Opening* outer_;
};

}  // namespace

std::optional<ObjectStream> ObjectStream::create(const Stream& container) {
  const auto count = container.dict().get<size_t>("N");
  const auto first = container.dict().get<size_t>("First");
  if (!count || !first) return std::nullopt;
  auto data = container.decoded();
  if (!data) return std::nullopt;
  auto members = parse_object_stream_offsets(*data, *count, *first);
  if (!members) return std::nullopt;
  return ObjectStream(*std::move(data), *std::move(members));
}

ObjectStream::ObjectStream(ByteVector data, std::vector<Member> members)
    : data_(std::move(data)), members_(std::move(members)), by_number_(members_.size()) {
  std::iota(by_number_.begin(), by_number_.end(), 0);
  // Tables already in order keep the plain sequence of indices. The sort must be stable, since
  // `find` relies on duplicates staying in table order.
  if (!std::ranges::is_sorted(members_, {}, &Member::number)) {
    std::ranges::stable_sort(by_number_, {}, [&](uint32_t i) { return members_[i].number; });
  }
}

const Member* ObjectStream::find(uint32_t number, uint64_t index) const {
  if (index < members_.size() && members_[index].number == number) return &members_[index];

  const auto number_at = [&](uint32_t i) { return members_[i].number; };
  const auto found = std::ranges::equal_range(by_number_, number, {}, number_at);
  // Among duplicates the last in the table wins. For numbers 5, 3, 5 the sorted indices are 1, 0,
  // 2, so a search for 5 with a wrong index finds 0 and 2 and returns member 2.
  return found.empty() ? nullptr : &members_[found.back()];
}

size_t object_stream_budget(size_t file_size) {
  constexpr size_t kPlausibleRatio = 32;
  return filter::kMaxDecodedSize + kPlausibleRatio * file_size;
}

const ObjectStream* ObjectStreamCache::get(int32_t number, const XRef& xref) const {
  const size_t slot = slot_of(number);
  const std::optional<ObjectStream>* known = streams_.get(slot);
  if (known == nullptr) {
    // Tested before decoding, when the size is still unknown, so the container that crosses the
    // budget is kept and later ones are refused.
    if (memory_size_ > object_stream_budget(xref.data().bytes().size())) return nullptr;
    const Opening opening(xref, number);
    if (opening.is_cyclic_or_too_deep()) {
      LOG_WARN("cycle detected in object stream");
      return nullptr;
    }
    // The container gets a chain of its own, so that the outcome does not depend on who asks
    // first. And threads that race each decode it: waiting could deadlock on containers that need
    // each other.
    const auto container = xref.get<Stream>({number, 0});
    auto decoded = container ? ObjectStream::create(*container) : std::nullopt;
    known = &streams_.get_or_init(slot, [&] {
      if (decoded) memory_size_ += decoded->memory_size();
      return std::move(decoded);
    });
  }
  return known->has_value() ? &**known : nullptr;
}

size_t ObjectStreamCache::slot_of(int32_t number) const {
  const std::scoped_lock lock(mutex_);
  // The size is taken before the insertion, so new numbers get slots 0, 1, 2 and so on, however
  // sparse they are. A known number keeps its slot.
  return slots_.try_emplace(number, slots_.size()).first->second;
}

}  // namespace pdf_syntax
