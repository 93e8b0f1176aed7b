/*
 * Implements Python's `Document`: opening a PDF from a path or bytes, reading it and saving it.
 * Both ways in end in `open_data`, which raises or wraps the opened engine in a shared pointer.
 * The reading functions go to that unchanging engine, and pages and iterators copy its pointer, so
 * they can outlive the `Document` that made them. Changes go to the separate `editable` model,
 * which `save` asks first and prefers to the original bytes. `describe` ties these functions to
 * their Python names and has other modules add their methods to the same class.
 */
#include "api/tavorine/classes/document.h"

#include <fmt/core.h>

#include "api/tavorine/classes/metadata.h"
#include "api/tavorine/classes/page.h"
#include "api/tavorine/classes/rendered_image.h"
#include "api/tavorine/engine_errors.h"
#include "api/tavorine/features/annotations.h"
#include "api/tavorine/features/encryption.h"
#include "api/tavorine/features/forms.h"
#include "api/tavorine/features/redaction.h"
#include "api/tavorine/features/signatures.h"
#include "api/tavorine/files.h"
#include "api/tavorine/notes.h"

namespace tavorine {
namespace {

using Password = std::optional<std::string_view>;

// Walks the pages from first to last. `next_` is the page to hand out next, and since it holds the
// engine pointer, iteration can go on after Python drops the `Document`.
class PyPageIterator {
 public:
  explicit PyPageIterator(const PyDocument& document) : next_{document.engine, 0} {}

  static void describe(py::Class<PyPageIterator>& c) {
    c.name("PyPageIterator", "");
    c.iterator<&PyPageIterator::next>();
  }

 private:
  std::optional<PyPage> next() {
    // At the end the index stays equal to the page count, so further calls keep returning nothing,
    // and a document without pages ends at once. With two pages the calls give index 0, 1, then
    // none.
    if (next_.index == next_.engine->page_count()) return std::nullopt;
    return PyPage{next_.engine, next_.index++};
  }

  PyPage next_;
};

PyDocument open_data(pdf_syntax::PdfData data, Password password) {
  auto opened = pdf_engine::PdfDocument::open_with_password(std::move(data), password.value_or(""));
  if (!opened) {
    const auto* locked = std::get_if<pdf_engine::Encrypted>(&opened.error());
    py::Notes notes;
    // A note is added only if the lack of a right password is the cause: one text if the caller
    // gave a password, another if not.
    if (locked && locked->needs_password) {
      notes.emplace_back(password ? kPasswordWrong : kPasswordMissing);
    }
    // This must throw: the return below dereferences `opened`, which holds no document here.
    engine_err_to_py(opened.error(), std::move(notes));
  }
  return {std::make_shared<pdf_engine::PdfDocument>(*std::move(opened))};
}

PyDocument open_pdf(const py::Path& path, Password password) {
  return open_data(read_input(path), password);
}

// Converts a source that isn't a `str`. An ordinary conversion failure becomes one parse error
// that names the accepted types, while exceptions outside `Exception`, such as KeyboardInterrupt,
// pass through unchanged.
support::ByteVector source_bytes(const py::Object& source) {
  try {
    return py::from_python<support::ByteVector>(source.get());
  } catch (const py::ErrorSet&) {
    if (!PyErr_ExceptionMatches(PyExc_Exception)) throw;  // an interrupt
    PyErr_Clear();
    py::raise(py::Exception::Parse, "source must be a file path (str) or bytes");
  }
}

PyDocument construct(const py::Object& source, Password password) {
  // Only a `str` counts as a path. Whatever else comes is tried as bytes.
  if (!PyUnicode_Check(source.get())) {
    return open_data(pdf_syntax::PdfData(source_bytes(source)), password);
  }
  return open_pdf(py::from_python<py::Path>(source.get()), password);
}

size_t page_count(const PyDocument& self) { return self.engine->page_count(); }

// Negative indexes count from the end, as in Python lists: with 3 pages, -1 gives page 2 and -3
// page 0, while -4 and 3 raise. The count is made signed first, because negating an unsigned one
// would wrap.
PyPage page_at(const PyDocument& self, int64_t index) {
  const auto count = static_cast<int64_t>(page_count(self));
  if (index < -count || index >= count) {
    py::raise(py::Exception::PageRange,
              fmt::format("page index {} out of range ({} pages)", index, count));
  }
  return {self.engine, static_cast<size_t>(index < 0 ? index + count : index)};
}

PyPageIterator pages(const PyDocument& self) { return PyPageIterator(self); }

PyDocumentInfo metadata(const PyDocument& self) { return {self.engine->info()}; }

std::vector<PyBookmark> bookmarks(const PyDocument& self) {
  return PyBookmark::list(self.engine->bookmarks());
}

std::vector<PyRenderedImage> render_all(const PyDocument& self, double dpi) {
  // The store owns the memory that the pages are drawn into, so it has to stay alive through the
  // loop, where each page's memory passes to its image.
  PixelStore store;
  std::vector<PyRenderedImage> images;
  for (const auto& page :
       or_raise(self.engine->render_all({.dpi = dpi, .allocate = store.allocator()}))) {
    images.push_back(store.image_of(page));
  }
  return images;
}

std::vector<size_t> search(const PyDocument& self, std::string_view query) {
  return self.engine->search_text(query);
}

std::string extract_text(const PyDocument& self, size_t page) {
  return or_raise(self.engine->extract_text(page));
}

void save(const PyDocument& self, const py::Path& path) {
  // A null result means that no model was loaded, so the original bytes are written. Otherwise the
  // model is written, after the sweep that redactions may have put off.
  if (const auto* changed = self.editable->finish_redactions()) return write_output(path, *changed);
  write_output(path, self.engine->data().bytes());
}

std::string repr(const PyDocument& self) {
  return fmt::format("Document(pages={})", page_count(self));
}

}  // namespace

void PyDocument::describe(py::Class<PyDocument>& c) {
  c.name("Document", R"(A PDF document.

Open from a file path or bytes. Supports context manager protocol.

A path is a ``str``; pass ``str(path)`` for a ``pathlib.Path``.

Examples
--------
>>> with Document("invoice.pdf") as doc:
...     print(doc.page_count)
...     image = doc[0].render())");
  c.constructor<"Document(source, password=None)", construct>();
  c.getter<page_count>("page_count", "Number of pages.");
  c.getter<metadata>("metadata", "Document metadata.");
  c.getter<bookmarks>("bookmarks", "Document outline / bookmarks.");
  c.context_manager();
  c.method<"render_all($self, dpi=150.0)", render_all>(R"(Render all pages in parallel.

Several are drawn at once. A page that takes much memory is drawn by itself.

Parameters
----------
dpi : float, optional
    Resolution (default 150).

Returns
-------
list[RenderedImage])");
  c.method<"search($self, query)", search>(R"(Search for text across all pages.

Returns a list of 0-based page indices containing the query.
Capital and small letters count as the same, and a character finds what is
printed in its place: an apostrophe finds "’", "-" each dash, a digit the same
one in Arabic, Persian and full width. Vowel points of Arabic and Hebrew may be
missing in the query, and so may a blank between a Chinese, Japanese or Korean
character and a Latin letter or digit. A query without a letter or digit finds
just itself.)");
  c.method<"extract_text($self, page_num)", extract_text>(
      "Extract all text from a specific page (0-based index).");
  c.method<"save($self, path)", save>(R"(Save the PDF to a file path.

If the document has been mutated (form fill, annotations, redactions,
…) the mutated state is written. Otherwise the original bytes are
copied verbatim.

Any call that could change the document counts, also one that found
nothing to change. The file is then written anew, which breaks its
signatures, and without encryption if it had opened without a password.)");
  add_signature_methods(c);
  add_form_methods(c);
  add_annotation_methods(c);
  add_redact_text(c);
  add_encryption_methods(c);
  c.indexing<page_count, page_at>();
  c.iterable<pages>();
  c.repr<repr>();
}

void add_open_pdf(const py::Object& module) {
  py::add_function<"open_pdf(path, password=None)", open_pdf>(
      module, R"(Open a PDF from a file path, returning a ``Document``.

Equivalent to ``Document(path)`` but reads more naturally in code.

Parameters
----------
path : str
    File-system path to the PDF.
password : str, optional
    Password for encrypted PDFs.

Returns
-------
Document

Raises
------
TavorineParseError
    If the file is not a valid PDF, or has more than 50,000 pages or 500,000
    objects.
TavorineEncryptedError
    If the file needs a password, and it was not given or is wrong.
TavorineIoError
    If the file cannot be read.)");
}

}  // namespace tavorine
