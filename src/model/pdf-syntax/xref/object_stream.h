// Object streams (ISO 32000-1, 7.5.7): many objects in one compressed container.
#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "base/support/bytes.h"
#include "model/pdf-syntax/segment_list.h"

namespace pdf_syntax {

class Stream;
class XRef;

// The decoded data of one container, and the table of its members. Immutable.
class ObjectStream {
 public:
  struct Member {
    uint32_t number;
    uint64_t position;  // in the data, though it may lie beyond their end
  };

  // Nothing if the stream does not decode, or N, First or any pair of the table does not read.
  static std::optional<ObjectStream> create(const Stream& container);

  support::Bytes data() const { return data_; }
  std::span<const Member> members() const { return members_; }
  size_t memory_size() const { return data_.size() + members().size_bytes(); }
  // The member with this object number, which should be the one at `index`. Null if there is none.
  const Member* find(uint32_t number, uint64_t index) const;

 private:
  ObjectStream(support::ByteVector data, std::vector<Member> members);

  support::ByteVector data_;
  std::vector<Member> members_;
  // Indices into `members_`, sorted by object number.
  std::vector<uint32_t> by_number_;
};

// How much memory the object streams of a file may take before no further one is decoded. They are
// kept for as long as the document, and a few hundred bytes can decode to hundreds of megabytes.
size_t object_stream_budget(size_t file_size);

// The object streams of one document, decoded on first use. Safe to call from any thread.
class ObjectStreamCache {
 public:
  // Null if the container is missing or damaged, is needed in order to read itself, or comes after
  // the budget is spent. The result lives as long as the cache.
  const ObjectStream* get(int32_t number, const XRef& xref) const;

 private:
  size_t slot_of(int32_t number) const;

  mutable std::mutex mutex_;  // guards `slots_`
  mutable std::unordered_map<int32_t, size_t> slots_;
  // Failures are remembered too.
  SegmentList<std::optional<ObjectStream>> streams_;
  mutable std::atomic<size_t> memory_size_ = 0;
};

}  // namespace pdf_syntax
