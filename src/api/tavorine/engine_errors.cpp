/*
 * Turns the engine's typed errors into Python exceptions, with one lambda for each error type that
 * picks the exception class and builds the message. Control does not come back from here, which
 * lets or_raise use the result's value straight after its check.
 */
#include "api/tavorine/engine_errors.h"

#include <fmt/core.h>

#include "base/support/functional.h"

namespace tavorine {

void engine_err_to_py(const pdf_engine::EngineError& error, py::Notes notes) {
  using namespace pdf_engine;
  using enum py::Exception;
  using Raised = std::pair<py::Exception, std::string>;
  // There is no catch-all lambda, so an error type added to the variant stops the visit below from
  // compiling until it gets its own case.
  const support::Overloaded describe{
      [](const InvalidPdf& e) -> Raised {
        return {Parse, "invalid PDF: " + e.text};
      },
      [](const PageOutOfRange& e) -> Raised {
        // The index is put in as the caller gave it, counted from 0: index 3 in a document of 3
        // pages reads "page 3 out of range (3 pages)".
        return {PageRange, fmt::format("page {} out of range ({} pages)", e.index, e.count)};
      },
      [](const RenderError& e) -> Raised {
        return {Render, "render error: " + e.text};
      },
      [](const support::IoError& e) -> Raised {
        return {Io, e.message()};
      },
      [](const pdf_engine::Encrypted& e) -> Raised {
        // Encrypted names both an error type and an exception kind, so both are written in full
        // here.
        return {py::Exception::Encrypted, "PDF is encrypted: " + e.text};
      },
      [](const InvalidPageGeometry& e) -> Raised {
        return {Geometry, "invalid page geometry: " + e.reason};
      },
      [](const XfaFlattenFailed& e) -> Raised {
        return {Render, "XFA flatten failed: " + e.text};
      },
      [](const LimitExceeded& e) -> Raised {
        return {Limit, "processing limit exceeded: " + limits::message(e.limit)};
      }};
  const auto [exception, message] = std::visit(describe, error);
  py::raise(exception, message, std::move(notes));
}

}  // namespace tavorine
