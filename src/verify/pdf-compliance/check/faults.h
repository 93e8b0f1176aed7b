// Errors that are found once and reported many times. Pages often share their resources, and each
// of them is told what is wrong there; searching again for every page would take quadratic time.
#pragma once

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

class Faults {
 public:
  // `rule` must outlive the validation.
  template <typename... Args>
  void add(std::string_view rule, fmt::format_string<Args...> message, Args&&... args) {
    faults_.push_back({rule, fmt::vformat(message, fmt::make_format_args(args...))});
    spend_memory(sizeof(Fault) + faults_.back().message.size());
  }

  bool empty() const { return faults_.empty(); }
  void report(Context& ctx, std::string_view location) const {
    for (const auto& [rule, message] : faults_) ctx.error_at(rule, location, "{}", message);
  }

 private:
  struct Fault {
    std::string_view rule;
    std::string message;
  };

  std::vector<Fault> faults_;
};

// What `examine(entry, faults)` finds in a list of entries. Each list is examined once for each
// type of `examine`, whose answer must therefore depend on nothing but the entry.
template <typename List, typename Examine>
const Faults& faults_among(Context& ctx, List list, Examine examine) {
  return ctx.memo(list.data(), [&] {
    Faults found;
    for (const auto& entry : list) examine(entry, found);
    return found;
  });
}

template <typename List, typename Examine>
void report_faults(Context& ctx, List list, std::string_view location, Examine examine) {
  if (!list.empty()) faults_among(ctx, list, examine).report(ctx, location);
}

}  // namespace pdf_compliance::check
