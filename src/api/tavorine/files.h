// Files named by the caller. A failure raises TavorineIoError.
#pragma once

#include <string_view>

#include "base/support/bytes.h"
#include "model/pdf-syntax/data.h"

namespace tavorine_morsane {
class Document;
}

namespace tavorine {

// The path stands in the exception's notes.
[[noreturn]] void raise_io(std::string_view reason, std::string_view path);

// Here it starts the message.
pdf_syntax::PdfData read_input(std::string_view path);

void write_output(std::string_view path, support::Bytes content);
void write_output(std::string_view path, const tavorine_morsane::Document& document);

}  // namespace tavorine
