/*
 * Offers the merging of several PDF files as a module function for Python. The paths go to the
 * merge code, which returns either a finished document or an error; the document is written out,
 * and the error becomes an exception with notes on the file concerned.
 */
#include "api/tavorine/features/merge.h"

#include "api/tavorine/binding/exceptions.h"
#include "api/tavorine/binding/function.h"
#include "api/tavorine/files.h"
#include "api/tavorine/notes.h"
#include "edit/pdf-forms/deferred.h"
#include "edit/pdf-manip/merge/merge.h"

namespace tavorine {
namespace {

// The output path is not touched until merging has succeeded, so a bad input leaves a file that is
// already there as it was.
void merge_pdfs(const std::vector<py::Path>& input_paths, const py::Path& output_path) {
  if (input_paths.empty()) py::raise(py::Exception::Validation, "input_paths must not be empty");
  // The merge code takes plain strings, hence the copy of the paths. It is also handed
  // draw_deferred from the form code as a function to call.
  const auto merged =
      pdf_manip::pages::merge(std::vector<std::string>(input_paths.begin(), input_paths.end()),
                              &tavorine_forms::draw_deferred);
  if (!merged) {
    const pdf_manip::ManipError& error = merged.error();
    py::Notes notes;
    // An error that is not tied to one input has an empty file name and gets no file note.
    if (!error.file.empty()) notes.push_back(file_note(error.file));
    // Added after the file note, so the advice to decrypt follows the name of the file it is
    // about.
    if (error == pdf_manip::ManipError::NeedsPassword) notes.emplace_back(kDecryptFirst);
    py::raise(py::Exception::Base, error.message(), std::move(notes));
  }
  write_output(output_path, *merged);
}

}  // namespace

void add_merge_pdfs(const py::Object& module) {
  py::add_function<"merge_pdfs(input_paths, output_path)", merge_pdfs>(
      module, R"(Merge multiple PDF files into a single output file.

Pages keep their annotations, links, layers and labels, and attached files stay
attached: a second ``data.xml`` is named ``data (2).xml``. Bookmarks, the form,
the structure tree and the metadata are those of the first file. The fields of
later files show their values, and can be filled if the first file has a form and
no other field has their name.

Parameters
----------
input_paths : list of str
    The files, in the order in which their pages are to follow each other.
output_path : str
    Where to write the result.

Raises
------
TavorineValidationError
    If ``input_paths`` is empty.
TavorineError
    If an input cannot be read or loaded, needs a password, or has pages that
    its damaged page tree does not reach.
TavorineLimitError
    If the result would have more than 50,000 pages or 500,000 objects.
TavorineIoError
    If the output cannot be written.

Examples
--------
>>> merge_pdfs(["cover.pdf", "report.pdf"], "bound.pdf"))");
}

}  // namespace tavorine
