/*
 * Keeps a font's warnings in order under a mutex and passes them to a sink, either from the first
 * or from the first unsent one.
 */
#include "draw/pdf-interpret/font/warning_log.h"

namespace pdf_interpret::font {

void WarningLog::record(const InterpreterWarning& warning) {
  const std::scoped_lock lock(mutex_);
  warnings_.push_back(warning);
  has_new_ = true;
}

void WarningLog::send(const WarningSink& sink, bool again) {
  std::unique_lock lock(mutex_);
  const std::vector due(warnings_.data() + (again ? 0 : sent_),
                        warnings_.data() + warnings_.size());
  sent_ = warnings_.size();
  has_new_ = false;
  lock.unlock();
  // The sink gets a copy after the unlock, so it can itself record a warning without deadlock.
  for (const InterpreterWarning& warning : due) sink(warning);
}

}  // namespace pdf_interpret::font
