#pragma once

#include <memory>
#include <optional>

#include "draw/pdf-interpret/font/resolver.h"
#include "draw/pdf-interpret/warning.h"
#include "fonts/pdf-font/cmap/parse.h"

namespace pdf_interpret {

class Cache;

// Copies share the cache. The callables must bear being called from several threads at once.
struct InterpreterSettings {
  // For each content stream on its own: operators past it are skipped.
  std::optional<size_t> max_operator_count;
  font::FontResolver font_resolver = font::default_font_resolver;
  pdf_font::cmap::CMapResolver cmap_resolver = pdf_font::cmap::load_embedded;
  WarningSink warning_sink = ignore_warning;
  // Of the document being interpreted. Without one, nothing is kept from page to page.
  std::shared_ptr<Cache> cache;
  bool render_annotations = true;
  bool skip_signature_widgets = true;
};

}  // namespace pdf_interpret
