#pragma once

#include <memory>
#include <mutex>
#include <unordered_map>

#include "base/support/work.h"
#include "draw/pdf-interpret/cache.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret::font {

// A slot for each key. Safe to call from any thread.
template <typename Slot>
class SharedSlots {
 public:
  Slot& operator[](CacheKey key) const {
    const std::scoped_lock lock(mutex_);
    return slots_[key];
  }

 private:
  mutable std::mutex mutex_;
  mutable std::unordered_map<CacheKey, Slot> slots_;
};

// What the fonts of one document have worked out, so that it is done once for those that are alike.
// The fonts own the values. Safe to call from any thread.
template <typename T>
class SharedResults {
 public:
  // `make()` returns a shared_ptr<const T>.
  template <typename Make>
  std::shared_ptr<const T> get(CacheKey key, Make make) const {
    Slot& slot = slots_[key];
    const std::scoped_lock lock(slot.mutex);
    auto value = slot.value.lock();
    if (!value) slot.value = value = make();
    return value;
  }

 private:
  struct Slot {
    std::mutex mutex;
    std::weak_ptr<const T> value;
  };

  SharedSlots<Slot> slots_;
};

// What the fonts of one document have read from streams, so that a stream which many of them name
// is decoded and held once. The fonts own the values. Safe to call from any thread.
template <typename T>
class SharedStreams {
 public:
  // `read(support::Bytes)` returns a shared_ptr<const T>. Null stands for a failure, which is
  // remembered. If the stream is too large to decode, every call tells `sink`.
  template <typename Read>
  std::shared_ptr<const T> get(const pdf_syntax::Stream& stream, const WarningSink& sink,
                               Read read) const {
    Slot& slot = slots_[cache_key(stream)];
    const std::scoped_lock lock(slot.mutex);
    auto value = slot.value.lock();
    if (!value && !slot.is_unusable) {
      if (const auto data = stream.decoded()) {
        support::spend_memory(data->size());
        value = read(*data);
        slot.value = value;
      } else {
        slot.failure = data.error();
      }
      slot.is_unusable = !value;
    }
    if (slot.failure) warn_if_too_large(*slot.failure, sink);
    return value;
  }

 private:
  struct Slot {
    std::mutex mutex;
    std::weak_ptr<const T> value;
    bool is_unusable = false;
    std::optional<pdf_syntax::DecodeFailure> failure;
  };

  SharedSlots<Slot> slots_;
};

}  // namespace pdf_interpret::font
