// The boxes that are painted over a page's content.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "edit/pdf-redact/area.h"
#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// Prepares content to stand behind a `q` so that what follows starts from the page's initial
// state. Removes each `Q` that has nothing to restore, and returns the operators that close all
// that is left open, that `q` included.
std::string balance(ContentEditor& content);

// `label_font` is the resource name of Helvetica in WinAnsiEncoding.
ByteVector overlay(std::span<const RedactArea> areas, std::string_view label_font);

}  // namespace pdf_redact
