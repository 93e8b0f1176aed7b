/*
 * Lists the annotations of a page for Python and adds highlights and free text to one. Reading
 * goes through the engine, which holds the file as it was opened, while adding goes to the
 * editable model, so an annotation that was just added does not appear in the list. An addition
 * passes from builder_for, which turns the type name into a builder, through a page check to a
 * transaction that builds the annotation, attaches it to its page and commits.
 */
#include "api/tavorine/features/annotations.h"

#include <fmt/core.h>

#include "api/tavorine/engine_errors.h"
#include "api/tavorine/repr.h"
#include "base/support/checked.h"
#include "base/support/unicode.h"
#include "edit/pdf-annot/annotation.h"
#include "edit/pdf-annot/builder.h"
#include "edit/pdf-annot/page_attach.h"
#include "model/morsane/transaction.h"
#include "model/pdf-syntax/pdf.h"

namespace tavorine {
namespace {

using pdf_annot::AnnotationBuilder;
using support::debug_quoted;

// In points. The help text of add_annotation promises this size to users, so the two have to
// change together.
constexpr double kFreeTextSize = 12;

std::string repr(const PyAnnotation& self) {
  return fmt::format("Annotation(page={}, type={}, contents={})", self.page,
                     debug_quoted(self.annot_type), debug_optional(self.contents));
}

// Works on the engine's pages and raises the page range error itself, before indexing. With 3
// pages, indices 0 to 2 pass and 3 raises.
std::vector<PyAnnotation> get_annotations(const PyDocument& self, size_t page) {
  const auto pages = self.engine->pdf().pages();
  if (page >= pages.size()) engine_err_to_py(pdf_engine::PageOutOfRange{page, pages.size()});
  std::vector<PyAnnotation> annotations;
  for (const auto& annotation : pdf_annot::Annotation::from_page(pages[page])) {
    // An annotation without a usable rectangle is still listed, with the corners of a default
    // Rect.
    const auto [x0, y0, x1, y1] = annotation.rect().value_or(geometry::Rect());
    annotations.push_back({.page = page,
                           .annot_type = type_name(annotation.annotation_type()),
                           .rect = {x0, y0, x1, y1},
                           .contents = annotation.contents(),
                           .author = annotation.author()});
  }
  return annotations;
}

// Compares the type in lower case, so "FreeText" and "FREE_TEXT" both give free text. Anything but
// the two supported kinds raises before a builder exists, and the message shows the lowercased
// name.
AnnotationBuilder builder_for(std::string_view annot_type, const geometry::Rect& rect,
                              std::optional<std::string_view> content) {
  const std::string type = support::to_lowercase(annot_type);
  if (type == "freetext" || type == "free_text") {
    // Free text is made from its content, so a missing one becomes the empty string. A highlight
    // keeps the difference between no content and empty content.
    return AnnotationBuilder::free_text(rect, content.value_or(""), kFreeTextSize);
  }
  if (type != "highlight") {
    py::raise(py::Exception::Validation,
              fmt::format("unsupported annotation type {}; use 'highlight' or 'freetext'",
                          debug_quoted(type)));
  }
  AnnotationBuilder highlight = AnnotationBuilder::highlight(rect);
  // A highlight marks the area given by its quad points, not by its rectangle, so both are set
  // from the same corners.
  highlight.quad_points_from_rect(rect);
  highlight.contents = content;
  return highlight;
}

// Shared by the page check and the attaching step, so both failures reach Python as a render error
// with the same prefix.
void expect_attached(const pdf_annot::Result<>& result) {
  if (result) return;
  py::raise(py::Exception::Render, "add to page failed: " + result.error().debug_text());
}

// Everything that can be refused without touching the model's objects is checked first; building
// and attaching then happen inside one transaction.
void add_annotation(PyDocument& self, uint64_t page, std::string_view annot_type, Corners rect,
                    std::optional<std::string_view> content) {
  const auto [x0, y0, x1, y1] = rect;
  // Built before the editable model is requested, so that an unsupported type is reported whatever
  // the state of the document.
  AnnotationBuilder builder = builder_for(annot_type, {x0, y0, x1, y1}, content);
  tavorine_morsane::Document& model = self.editable->for_change(*self.engine);

  const auto pages = self.editable->pages()->pages();
  // The check takes page numbers that start at 1, so index 0 is passed as 1. Saturating keeps the
  // largest index from wrapping round to 0. The indexing by page further down relies on this check
  // having passed.
  expect_attached(pdf_annot::check_page_number(support::saturating_add(page, 1), pages.size()));
  // Free text has to be turned with the page to read upright. A highlight has no text to turn, so
  // its rotation is left alone.
  if (builder.kind == pdf_annot::AnnotationKind::FreeText) {
    builder.quarter_turns = static_cast<uint8_t>(self.engine->pdf().pages()[page].rotation());
  }
  // Opened before build, which already puts objects into the model. If building or attaching
  // raises, commit is not reached and the model is not left with an annotation that no page refers
  // to.
  tavorine_morsane::Transaction change(model);
  const auto id = builder.build(model);
  if (!id) py::raise(py::Exception::Render, "annotation build failed: " + id.error().debug_text());
  // Building yields just an object id; the annotation belongs to a page once that id is attached
  // here.
  expect_attached(pdf_annot::add_annotation_to_page(model, pages[page], *id));
  change.commit();
}

}  // namespace

void PyAnnotation::describe(py::Class<PyAnnotation>& c) {
  c.name("Annotation", R"(A PDF annotation (highlight, freetext, etc.).

Attributes
----------
page : int
    The 0-based index of its page.
annot_type : str
    Its type as PDF names it, such as ``"Highlight"`` or ``"FreeText"``.
rect : tuple[float, float, float, float]
    The place that it covers.
contents : str or None
    Its text.
author : str or None
    Who made it.)");
  c.getter<&PyAnnotation::page>("page");
  c.getter<&PyAnnotation::annot_type>("annot_type");
  c.getter<&PyAnnotation::rect>("rect",
                                "Bounding box as (x0, y0, x1, y1) in PDF user-space points.");
  c.getter<&PyAnnotation::contents>("contents");
  c.getter<&PyAnnotation::author>("author");
  c.repr<repr>();
}

void add_annotation_methods(py::Class<PyDocument>& c) {
  c.method<"get_annotations($self, page)", get_annotations>(
      R"(Return all annotations on the given page (0-based).

Those added through this ``Document`` show once it is saved and opened again.

Returns
-------
list[Annotation]

Raises
------
TavorinePageRangeError
    If there is no such page.)");
  c.method<"add_annotation($self, page, annot_type, rect, content=None)", add_annotation>(
      R"(Add an annotation to a page.

Parameters
----------
page : int
    0-based page index.
annot_type : str
    ``"highlight"`` or ``"freetext"`` (also ``"free_text"``), in any case.
rect : tuple[float, float, float, float]
    (x0, y0, x1, y1) in PDF user space: in points, on the page before it is
    cropped or rotated. A match of ``TextEditor.find_text`` is covered by
    ``tuple(match["bbox"])`` on page ``match["page"] - 1``; the positions of
    ``extract_text_blocks`` differ on a cropped or rotated page.
content : str, optional
    The annotation's text. Free text is drawn upright as the page is shown, in
    12-point Helvetica, or smaller in a box that is too low for a line of it,
    and without wrapping. If it has other letters than Latin, Greek and Cyrillic
    ones, it is left to the viewer to draw.

Raises
------
TavorineValidationError
    If the type is not supported.
TavorineRenderError
    If there is no such page, or the rectangle is empty or not finite.
TavorineError
    If the document cannot be edited. One that needed a password to open must
    go through ``decrypt`` first.)");
}

}  // namespace tavorine
