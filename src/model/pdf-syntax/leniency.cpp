#include "model/pdf-syntax/leniency.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace pdf_syntax::leniency {
namespace {

// Empty while collection is off.
thread_local std::optional<std::vector<LeniencyEvent>> COLLECTOR;

}  // namespace

void activate() { COLLECTOR.emplace(); }

void emit(const LeniencyEvent& event) {
  if (COLLECTOR && std::ranges::count(*COLLECTOR, event.code, &LeniencyEvent::code) == 0) {
    COLLECTOR->push_back(event);
  }
}

std::vector<LeniencyEvent> drain() {
  return std::exchange(COLLECTOR, std::nullopt).value_or(std::vector<LeniencyEvent>());
}

}  // namespace pdf_syntax::leniency
