// Data of each thread's own, for processes whose memory is limited. The usual kinds end the process
// when there is no memory for them.
#pragma once

#include <pthread.h>

#include <memory>
#include <new>

namespace support {

// Throws std::bad_alloc unless so much could be allocated now. It goes before a call into a library
// that does not survive running out.
void expect_memory(size_t bytes);
// The same for a library that maps memory of its own, and so can't use what the heap has kept.
// Takes some microseconds.
void expect_memory_to_map(size_t bytes);

// Readies a thread to use `thread_local` variables and to throw exceptions, which takes memory the
// first time. Every thread that runs code of ours starts with it. False if there is none left.
[[nodiscard]] bool prepare_thread() noexcept;

// Replaces a `thread_local` variable that has a destructor. Make it static.
template <typename T>
class PerThread {
 public:
  PerThread() {
    const auto destroy = [](void* value) { delete static_cast<T*>(value); };
    if (pthread_key_create(&key_, destroy) != 0) throw std::bad_alloc();
  }

  // This thread's, made on first use.
  T& get() const {
    if (void* const value = pthread_getspecific(key_)) return *static_cast<T*>(value);
    auto value = std::make_unique<T>();
    if (pthread_setspecific(key_, value.get()) != 0) throw std::bad_alloc();
    return *value.release();
  }

 private:
  pthread_key_t key_;
};

}  // namespace support
