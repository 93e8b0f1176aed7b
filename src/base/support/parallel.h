// The process-wide pool of worker threads.
#pragma once

#include <cstddef>

#include "base/support/functional.h"

namespace support {

// The processors that this process may run on; at least 1.
size_t processor_count();

// Calls `task(i)` for each i below `count`, in no fixed order, on up to `threads` threads of which
// the caller's is one. Returns when all calls have ended. After a task has thrown no further one
// is started, and the first exception is rethrown here. The tasks count against the caller's
// WorkLimit.
//
// Workers start on first need, have 8 MiB of stack, take no signals, and start afresh in the child
// of a fork. Calls that are made meanwhile, nested ones among them, get the workers that are idle.
void parallel_for(size_t count, FunctionRef<void(size_t)> task, size_t threads = processor_count());

// Runs `task` on a new thread with that much stack and waits for it; what it throws is rethrown
// here. Throws std::system_error if no thread can be started, and std::bad_alloc if memory is
// short.
void run_with_stack(size_t stack_bytes, FunctionRef<void()> task);

}  // namespace support
