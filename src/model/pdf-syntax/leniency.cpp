/*
 * Links the live collectors of a thread into a stack and adds an event to the top one alone.
 */
#include "model/pdf-syntax/leniency.h"

#include <algorithm>

namespace pdf_syntax::leniency {
namespace {

constinit thread_local Collector* innermost = nullptr;

}  // namespace

Collector::Collector() : outer_(innermost) { innermost = this; }
// Right only if collectors die in reverse order of construction.
Collector::~Collector() { innermost = outer_; }

void emit(const LeniencyEvent& event) {
  if (innermost == nullptr) return;
  auto& events = innermost->events_;
  if (std::ranges::count(events, event.code, &LeniencyEvent::code) == 0) events.push_back(event);
}

}  // namespace pdf_syntax::leniency
