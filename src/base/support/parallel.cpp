#include "base/support/parallel.h"

#include <pthread.h>
#include <sched.h>
#include <signal.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <new>
#include <system_error>
#include <thread>
#include <vector>

#include "base/support/checked.h"
#include "base/support/thread_data.h"
#include "base/support/work.h"
#include "base/support/work_pool.h"

namespace support {
namespace {

constexpr size_t kWorkerStack = size_t{8} << 20;
constexpr size_t kMaxWorkers = 255;

// All but those that a thread brings upon itself.
sigset_t signals_from_outside() {
  sigset_t signals;
  sigfillset(&signals);
  for (const int fault : {SIGBUS, SIGFPE, SIGILL, SIGSEGV, SIGSYS, SIGTRAP}) {
    sigdelset(&signals, fault);
  }
  return signals;
}

// std::thread cannot choose its stack size. Returns an errno value.
int start_thread(pthread_t& thread, size_t stack_bytes, void* (*run)(void*), void* argument) {
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  pthread_attr_setstacksize(&attributes, stack_bytes);
  // The new thread inherits this mask. A program that waits for a signal has blocked it in all
  // threads that it knows of, and any other would take it.
  const sigset_t blocked = signals_from_outside();
  sigset_t callers;
  pthread_sigmask(SIG_BLOCK, &blocked, &callers);
  const int error = pthread_create(&thread, &attributes, run, argument);
  pthread_sigmask(SIG_SETMASK, &callers, nullptr);
  pthread_attr_destroy(&attributes);
  return error;
}

// One call of parallel_for. Each thread that joins takes indices until none is left.
class Job {
 public:
  Job(size_t count, FunctionRef<void(size_t)> task, size_t most_workers = 0)
      : most_workers(most_workers),
        open_seats(std::min(most_workers, std::max<size_t>(count, 1) - 1)),
        count_(count),
        task_(task) {}

  // How many of the pool may be busy, here and elsewhere, for another to join this call.
  const size_t most_workers;
  // The pool's lock guards these two.
  size_t open_seats;
  size_t busy = 0;

  void work() noexcept {
    const WorkLimit limit(allowance_, is_timed_);
    const WorkPoolShare share(left_for_all_);
    const uint64_t before = work_left();
    try {
      for (size_t i = next_++; i < count_; i = next_++) task_(i);
    } catch (...) {
      next_ = count_;
      if (!failed_.exchange(true)) failure_ = std::current_exception();
    }
    if (std::this_thread::get_id() != caller_) spent_by_others_ += before - work_left();
  }

  bool has_tasks_left() const { return next_ < count_; }

  // On the calling thread, which pays for the work of all.
  void finish() const {
    if (failure_) {
      spend_work(std::min<uint64_t>(spent_by_others_, work_left()));
      std::rethrow_exception(failure_);
    }
    spend_work(spent_by_others_);
  }

 private:
  const size_t count_;
  const FunctionRef<void(size_t)> task_;
  const std::thread::id caller_ = std::this_thread::get_id();
  const uint64_t allowance_ = work_left();
  const bool is_timed_ = work_is_timed();
  std::atomic<int64_t> left_for_all_ = saturate_cast<int64_t>(allowance_);
  std::atomic<uint64_t> spent_by_others_ = 0;
  std::atomic<size_t> next_ = 0;
  std::atomic<bool> failed_ = false;
  std::exception_ptr failure_;
};

class Pool {
 public:
  // Never destroyed, as its workers sleep in it until the process ends. A fork takes no worker
  // along and may catch the mutex held, so the child builds a new pool over the old one.
  static Pool& instance() {
    alignas(Pool) static std::byte storage[sizeof(Pool)];
    static Pool* const pool = [] {
      pthread_atfork(nullptr, nullptr, [] { new (storage) Pool; });
      return new (storage) Pool;
    }();
    return *pool;
  }

  void run(Job& job) {
    std::unique_lock lock(mutex_);
    jobs_.push_back(&job);
    call_worker(job);
    lock.unlock();
    job.work();
    lock.lock();
    std::erase(jobs_, &job);
    // A thread that is still starting when the process ends would crash it.
    job_left_.wait(lock, [&] { return job.busy == 0 && starting_ == 0; });
  }

 private:
  // Each worker that comes calls the next, so a short job starts no more than it has use for. That
  // also makes up for a call that reached nobody, as idle workers count until they have woken. If
  // the system refuses a thread, the job is done with fewer.
  void call_worker(const Job& job) {
    if (idle_ > 0 || workers_ >= job.most_workers) return job_offered_.notify_one();
    pthread_t thread;
    if (start_thread(thread, kWorkerStack, serve, this) != 0) return;
    pthread_detach(thread);
    ++workers_;
    ++starting_;
  }

  static void* serve(void* argument) {
    Pool& pool = *static_cast<Pool*>(argument);
    const bool is_prepared = prepare_thread();
    std::unique_lock lock(pool.mutex_);
    if (--pool.starting_ == 0) pool.job_left_.notify_all();
    if (!is_prepared) {
      --pool.workers_;
      return nullptr;
    }
    for (;;) {
      ++pool.idle_;
      Job* job = nullptr;
      pool.job_offered_.wait(lock, [&] { return (job = pool.open_job()) != nullptr; });
      --pool.idle_;
      pool.help(*job, lock);
    }
  }

  Job* open_job() const {
    const auto found = std::ranges::find_if(
        jobs_, [&](const Job* job) { return job->open_seats > 0 && busy_ < job->most_workers; });
    return found != jobs_.end() ? *found : nullptr;
  }

  void help(Job& job, std::unique_lock<std::mutex>& lock) {
    --job.open_seats;
    if (!job.has_tasks_left()) job.open_seats = 0;
    ++job.busy;
    ++busy_;
    if (const Job* const next = open_job()) call_worker(*next);
    lock.unlock();
    job.work();
    lock.lock();
    --busy_;
    if (--job.busy == 0) job_left_.notify_all();
  }

  std::mutex mutex_;
  std::condition_variable job_offered_;
  std::condition_variable job_left_;
  std::vector<Job*> jobs_;
  size_t workers_ = 0;
  size_t starting_ = 0;
  size_t idle_ = 0;
  size_t busy_ = 0;
};

}  // namespace

size_t processor_count() {
  static const size_t count = []() -> size_t {
#ifdef __linux__
    if (cpu_set_t allowed; sched_getaffinity(0, sizeof allowed, &allowed) == 0) {
      return CPU_COUNT(&allowed);
    }
#endif
    return std::max(1U, std::thread::hardware_concurrency());
  }();
  return count;
}

void parallel_for(size_t count, FunctionRef<void(size_t)> task, size_t threads) {
  Job job(count, task, std::clamp<size_t>(threads, 1, kMaxWorkers + 1) - 1);
  if (job.open_seats > 0) {
    Pool::instance().run(job);
  } else {
    job.work();
  }
  job.finish();
}

void run_with_stack(size_t stack_bytes, FunctionRef<void()> task) {
  const auto only_task = [task](size_t) { task(); };
  Job job(1, only_task);
  const auto work = [](void* argument) -> void* {
    if (!prepare_thread()) return argument;
    static_cast<Job*>(argument)->work();
    return nullptr;
  };
  pthread_t thread;
  if (const int error = start_thread(thread, stack_bytes, work, &job)) {
    // A process that lacks memory gets the same error as one that may have no more threads.
    expect_memory_to_map(2 * stack_bytes);
    throw std::system_error(error, std::generic_category(), "cannot start a thread");
  }
  void* undone = nullptr;
  pthread_join(thread, &undone);
  if (undone) throw std::bad_alloc();
  job.finish();
}

}  // namespace support
