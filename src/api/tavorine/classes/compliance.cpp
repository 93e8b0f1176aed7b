/*
 * Validates a PDF file against PDF/A and presents the result to Python as a report with a list of
 * issues. validate_pdfa reads the file, sets a work limit from its size, opens the PDF, detects
 * the level and runs the validation, each step needing the one before. The two describe methods
 * register the Python classes, taking stored values straight from members and derived ones from
 * the small functions above them. add_validate_pdfa puts the function itself into the module.
 */
#include "api/tavorine/classes/compliance.h"

#include <fmt/core.h>

#include "api/tavorine/binding/exceptions.h"
#include "api/tavorine/files.h"
#include "api/tavorine/notes.h"
#include "base/support/file.h"
#include "base/support/unicode.h"
#include "base/support/work.h"
#include "model/pdf-syntax/pdf.h"
#include "verify/pdf-compliance/validate.h"

namespace tavorine {
namespace {

using support::debug_quoted;

std::string_view severity(const PyComplianceIssue& self) { return severity_name(self.severity); }

std::string issue_repr(const PyComplianceIssue& self) {
  // The location is left out of this text, though Python can read it as an attribute.
  return fmt::format("ComplianceIssue(severity={}, rule={}, message={})",
                     debug_quoted(severity(self)), debug_quoted(self.rule),
                     debug_quoted(self.message));
}

std::vector<PyComplianceIssue> issue_copies(const PyComplianceReport& self) {
  return py::wrap_each<PyComplianceIssue>(self.issues);
}

std::optional<std::string> pdfa_level(const PyComplianceReport& self) {
  // An empty optional becomes None in Python.
  return self.level ? std::optional(level_name(*self.level)) : std::nullopt;
}

std::string report_repr(const PyComplianceReport& self) {
  // fmt writes a bool in lower case, so a report with two errors and one warning reads
  // "ComplianceReport(compliant=false, errors=2, warnings=1)".
  return fmt::format("ComplianceReport(compliant={}, errors={}, warnings={})", self.is_compliant(),
                     self.error_count(), self.warning_count());
}

PyComplianceReport validate_pdfa(const py::Path& path) {
  const auto content = support::read_file(path);
  // The lines below use the content without another check, so they rely on raise_io not returning.
  if (!content) raise_io(content.error().message(), path);
  // The size is known only once the file has been read, so this limit comes after the read and
  // before the parsing, detection and validation that it is meant for.
  const auto limit = support::WorkLimit::for_file(content->bytes.size());
  const auto pdf = pdf_syntax::Pdf::open(pdf_syntax::PdfData(content->owner, content->bytes));
  if (!pdf) {
    // A file that needs a password is a Parse error too, not an Encrypted one; only the extra note
    // tells the two cases apart by more than the message. Notes appear in a traceback but not in
    // str().
    py::Notes notes = {file_note(path)};
    if (pdf.error().needs_password()) notes.emplace_back(kDecryptFirst);
    py::raise(py::Exception::Parse, "invalid PDF: " + pdf.error().message(), std::move(notes));
  }

  const auto level = pdf_compliance::detect_pdfa_level(*pdf);
  // With no level detected, the file is held to A2b; a detected level is used as it is.
  return {pdf_compliance::validate_pdfa(*pdf, level.value_or(pdf_compliance::PdfALevel::A2b))};
}

}  // namespace

void PyComplianceIssue::describe(py::Class<PyComplianceIssue>& c) {
  c.name("ComplianceIssue", "A single compliance issue found during PDF/A validation.");
  c.getter<&PyComplianceIssue::rule>("rule", "The clause of PDF/A, such as ``\"6.1.2\"``.");
  // Qualified because inside this member function a plain `severity` would find the data member,
  // not the function that gives its name as text.
  c.getter<tavorine::severity>("severity", "``\"error\"``, ``\"warning\"`` or ``\"info\"``.");
  c.getter<&PyComplianceIssue::message>("message", "Human-readable description of the issue.");
  c.getter<&PyComplianceIssue::location>(
      "location", "Location in the document (object number, page, etc.), or ``None``.");
  c.repr<issue_repr>();
}

void PyComplianceReport::describe(py::Class<PyComplianceReport>& c) {
  c.name("ComplianceReport", R"(Result of a PDF/A compliance validation.

Attributes
----------
is_compliant : bool
    Whether no issue is an error.
error_count : int
    How many issues are errors.
warning_count : int
    How many issues are warnings.
issues : list[ComplianceIssue]
    Everything that was found.
pdfa_level : str or None
    The level that the file was held to.)");
  c.getter<&PyComplianceReport::is_compliant>("is_compliant",
                                              "True if no conformance errors were found.");
  c.getter<&PyComplianceReport::error_count>("error_count", "Number of conformance errors.");
  c.getter<&PyComplianceReport::warning_count>("warning_count", "Number of warnings.");
  c.getter<issue_copies>("issues", "All issues found during validation.");
  c.getter<pdfa_level>("pdfa_level", "The detected level, such as ``\"PDF/A-2B\"``, or ``None``.");
  c.repr<report_repr>();
}

void add_validate_pdfa(const py::Object& module) {
  // The text must list the same parameters, in the same order, as the C++ function takes. Here
  // `path` is the one py::Path, so validate_pdfa("a.pdf") and validate_pdfa(path="a.pdf") bind
  // alike, and a TypeError from converting it starts with "argument 'path': ".
  py::add_function<"validate_pdfa(path)", validate_pdfa>(
      module, R"(Validate a PDF file against PDF/A conformance requirements.

Auto-detects the declared PDF/A level from XMP metadata.
Falls back to PDF/A-2B if no level is declared.

Parameters
----------
path : str
    File-system path to the PDF.

Returns
-------
ComplianceReport

Raises
------
TavorineParseError
    If the file is not a valid PDF, needs a password, or has more than 50,000
    pages or 500,000 objects.
TavorineIoError
    If the file cannot be read.

Notes
-----
A compliant report is no certificate. The content of the XMP metadata is not
validated, and some checks are left out for a file of more than 20000 objects. A
file that takes far more work than its size explains is not validated to the
end, and gets an error that says so.

Examples
--------
>>> for issue in validate_pdfa("archive.pdf").issues:
...     print(issue.severity, issue.rule, issue.message))");
}

}  // namespace tavorine
