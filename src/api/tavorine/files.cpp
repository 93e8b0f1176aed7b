/*
 * Moves bytes between files and the PDF model, and turns failures into Python exceptions. Both
 * writers report I/O trouble through raise_io, which keeps the path out of the message.
 */
#include "api/tavorine/files.h"

#include <fmt/core.h>

#include "api/tavorine/binding/exceptions.h"
#include "api/tavorine/notes.h"
#include "base/support/file.h"
#include "model/morsane/document.h"

namespace tavorine {

void raise_io(std::string_view reason, std::string_view path) {
  py::raise(py::Exception::Io, reason, {file_note(path)});
}

pdf_syntax::PdfData read_input(std::string_view path) {
  const auto content = support::read_file(path);
  if (!content) {
    py::raise(py::Exception::Io, fmt::format("{}: {}", path, content.error().message()));
  }
  // The owner travels with the bytes, since it keeps their memory alive.
  return pdf_syntax::PdfData(content->owner, content->bytes);
}

void write_output(std::string_view path, support::Bytes content) {
  const auto written = support::write_file(path, content);
  if (!written) raise_io(written.error().message(), path);
}

void write_output(std::string_view path, const tavorine_morsane::Document& document) {
  const auto written = document.save(path);
  if (written) return;
  // Sorted out first, as a size limit is no I/O error and has its own exception.
  if (written.error() == tavorine_morsane::Error::DocumentTooLarge) {
    py::raise(py::Exception::Limit, "processing limit exceeded: " + written.error().message());
  }
  // Null if no IoError lies behind the failure; the general message then stands in.
  const auto* cause = written.error().cause<support::IoError>();
  raise_io(cause ? cause->message() : "save failed: " + written.error().message(), path);
}

}  // namespace tavorine
