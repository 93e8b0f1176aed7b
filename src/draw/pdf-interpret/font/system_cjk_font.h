#pragma once

#include <memory>
#include <span>

#include "base/support/once.h"
#include "draw/pdf-interpret/font/font_data.h"

namespace pdf_interpret::font {

// The system's font for Chinese, Japanese and Korean. Safe to call from any thread.
class SystemCjkFont {
 public:
  // Where the usual systems have it.
  SystemCjkFont();
  // The first of these files that can be opened. The paths must outlive it.
  explicit SystemCjkFont(std::span<const char* const> paths) : paths_(paths) {}

  // Null if there is none. That is remembered, unless the process was short of file descriptors or
  // memory and so could not tell.
  std::shared_ptr<const FontData> get() const;

 private:
  std::span<const char* const> paths_;
  support::Once<std::shared_ptr<const FontData>> font_;
};

}  // namespace pdf_interpret::font
