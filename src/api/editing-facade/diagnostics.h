// A record of the damage that a document was read in spite of.
#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "draw/pdf-interpret/warning.h"
#include "model/pdf-syntax/leniency.h"

namespace tavorine::diagnostics {

enum class Category { Font, Image, Limit, Structure, Stream, Other };

struct Diagnostic {
  static Diagnostic from_leniency_event(const pdf_syntax::LeniencyEvent& event);
  static Diagnostic from_interpreter_warning(const pdf_interpret::InterpreterWarning& warning);
  static Diagnostic xref_rebuilt();
  static Diagnostic page_tree_rebuilt();

  std::string_view code;
  Category category;
  std::string message;
  std::optional<std::string> detail;  // for a program to read
  uint8_t severity = 1;               // 0 to 2, in increasing gravity
};

// In the order of their arrival. Safe to call from any thread.
class DiagnosticList {
 public:
  void append(Diagnostic diagnostic) {
    const std::scoped_lock lock(mutex_);
    diagnostics_.push_back(std::move(diagnostic));
  }

 private:
  std::mutex mutex_;
  std::vector<Diagnostic> diagnostics_;
};

}  // namespace tavorine::diagnostics
