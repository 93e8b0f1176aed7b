// Some programs cut the lines of a page into strips, even within a word, and draw each strip from
// top to bottom.
#pragma once

#include <optional>

#include "edit/pdf-redact/page_views.h"

namespace pdf_redact::search_redact {

// With each part of a line after the part that ends where it starts. Nothing if no two parts that
// are drawn apart meet so.
std::optional<View> with_strips_joined(const View& view);

}  // namespace pdf_redact::search_redact
