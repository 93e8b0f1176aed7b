#pragma once

#include <atomic>
#include <mutex>
#include <vector>

#include "draw/pdf-interpret/warning.h"

namespace pdf_interpret::font {

// The warnings of one font. Parts of a font load late, where no sink is at hand, and every page
// that uses the font has to hear of them. Safe to call from any thread.
class WarningLog {
 public:
  void record(const InterpreterWarning& warning);
  // A sink that records, for as long as the log lives.
  WarningSink recorder() {
    return [this](const InterpreterWarning& warning) { record(warning); };
  }

  void send_all(const WarningSink& sink) { send(sink, true); }
  // Those that no sink has received. Nearly free when there are none.
  void send_new(const WarningSink& sink) {
    if (has_new_.load(std::memory_order_relaxed)) send(sink, false);
  }

 private:
  void send(const WarningSink& sink, bool again);

  std::atomic<bool> has_new_ = false;
  std::mutex mutex_;
  std::vector<InterpreterWarning> warnings_;
  size_t sent_ = 0;
};

}  // namespace pdf_interpret::font
