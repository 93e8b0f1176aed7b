/*
 * Shows document metadata and the outline to Python. Absent metadata fields stay optional, and
 * only the repr puts a placeholder for a missing title. A bookmark is a pointer into one shared
 * outline tree: `list` builds the tree, and `children` steps down one level when Python asks.
 */
#include "api/tavorine/classes/metadata.h"

#include <fmt/core.h>

#include "base/support/unicode.h"

namespace tavorine {
namespace {

using pdf_engine::BookmarkItem;

std::string info_repr(const PyDocumentInfo& self) {
  return fmt::format("DocumentInfo(title={})",
                     support::debug_quoted(self.title.value_or("<untitled>")));
}

std::vector<PyBookmark> children(const PyBookmark& self) {
  std::vector<PyBookmark> children;
  // The new pointer refers to the child but shares ownership with the parent's, so the whole tree
  // lives while any of its bookmarks does, and no subtree is copied.
  for (const BookmarkItem& child : self.item->children) children.push_back({{self.item, &child}});
  return children;
}

std::string_view bookmark_title(const PyBookmark& self) { return self.item->title; }
std::optional<size_t> bookmark_page(const PyBookmark& self) { return self.item->page; }

std::string bookmark_repr(const PyBookmark& self) {
  return fmt::format("Bookmark({})", support::debug_quoted(self.item->title));
}

}  // namespace

void PyDocumentInfo::describe(py::Class<PyDocumentInfo>& c) {
  c.name("DocumentInfo", "Document metadata (title, author, subject, etc.).");
  c.getter<&PyDocumentInfo::title>("title");
  c.getter<&PyDocumentInfo::author>("author");
  c.getter<&PyDocumentInfo::subject>("subject");
  c.getter<&PyDocumentInfo::keywords>("keywords");
  c.getter<&PyDocumentInfo::creator>("creator");
  c.getter<&PyDocumentInfo::producer>("producer");
  c.repr<info_repr>();
}

void PyBookmark::describe(py::Class<PyBookmark>& c) {
  c.name("Bookmark", "A bookmark (outline item) in the document.");
  c.getter<bookmark_title>("title", "Bookmark title.");
  c.getter<bookmark_page>("page", "Target page index (0-based), or None.");
  c.getter<children>("children", "Child bookmarks.");
  c.repr<bookmark_repr>();
}

std::vector<PyBookmark> PyBookmark::list(std::vector<BookmarkItem> outline) {
  // The top-level items are hung under a root of their own, so that `children` serves them too.
  // Python never gets the root, but the bookmarks keep it alive. An empty outline gives an empty
  // list.
  return children({std::make_shared<BookmarkItem>(BookmarkItem{.children = std::move(outline)})});
}

}  // namespace tavorine
