/*
 * Loads the first file as the base and lets it grow: the pages of each later file are copied below
 * a page-tree node of their own, and its labels, optional content and attachments follow through
 * the same copier. PageLabels and Attachments collect across all files, starting with the base,
 * and are stored after the last one. The new root of the page tree is likewise filled in at the
 * end, when its kids and the page count are known. Errors in reading or loading a file carry its
 * path.
 */
#include "edit/pdf-manip/merge/merge.h"

#include "base/support/number_text.h"
#include "base/support/work.h"
#include "edit/pdf-manip/merge/attachments.h"
#include "edit/pdf-manip/merge/destinations.h"
#include "edit/pdf-manip/merge/optional_content.h"
#include "edit/pdf-manip/merge/page_labels.h"
#include "edit/pdf-manip/object_graph.h"
#include "model/morsane/shown_pages.h"

namespace pdf_manip::pages {
namespace {

Result<pdf_syntax::PdfData> read(const std::string& path) {
  TRY_ASSIGN(const auto file, support::read_file(path));
  return pdf_syntax::PdfData(file.owner, file.bytes);
}

Result<Document> load(const pdf_syntax::PdfData& file) {
  TRY_ASSIGN(Document document, Document::load_mem(file));
  const auto shown = pdf_syntax::Pdf::open(file);
  name_objects_directly(document);
  // If the read side cannot open the file, match_pages gets a null pointer and has to decide
  // without it.
  TRY(match_pages(document, shown ? &*shown : nullptr));
  return document;
}

// The limits of the other files also cover the copying of their pages.
Result<Document> load_first(const pdf_syntax::PdfData& file) {
  const auto limit = support::WorkLimit::for_file(file.bytes().size());
  return load(file);
}

// The returned function borrows `path` and must not outlive it.
auto naming(const std::string& path) {
  return [&path](ManipError error) {
    error.file = path;
    return error;
  };
}

// Through any of these, one reference would bring the whole of the source along.
void exclude_document_structure(const Document& source, ObjectCopier& copier) {
  for (const auto& [id, object] : source.objects()) {
    const auto* dict = object.get_if<Dictionary>();
    const auto type = dict ? dict->name("Type") : std::nullopt;
    if (type == "Catalog" || type == "Pages" || type == "Page" || type == "StructTreeRoot") {
      copier.substitute(id, Null());
    }
  }
  // The catalog and the root of the page tree are also excluded by their place, in case their
  // /Type is missing or wrong.
  const Lookup catalog = source.lookup_catalog();
  for (const Lookup& node : {catalog, catalog["Pages"]}) {
    if (node.id()) copier.substitute(*node.id(), Null());
  }
}

// The page's dictionary with what it inherits, and without its parent.
Dictionary detached_page(const Lookup& page) {
  Dictionary dict = *page.dict();
  dict.remove("Parent");
  dict.set("Type", "Page");
  // These are the attributes that a page may inherit. The new parent has none of them, so each
  // must stand on the page itself.
  for (const std::string_view key : {"Resources", "MediaBox", "CropBox", "Rotate"}) {
    const Lookup value = page.inherited(key);
    // An indirect value stays a reference, so pages that share one resource dictionary go on
    // sharing a single copy.
    if (value) dict.set(key, value.id() ? Object(*value.id()) : *value.object());
  }
  return dict;
}

// Copies the pages into `base`, below a new node of the page tree that holds no attributes.
ObjectId append_pages(Document& base, const Document& source, std::span<const ObjectId> pages,
                      ObjectId parent, PageLabels& labels, Attachments& attachments) {
  const Destinations destinations(source, pages);
  ObjectCopier copier(source, base, [&](Dictionary& dict) {
    dict.remove("StructParents");
    dict.remove("StructParent");
    destinations.make_explicit(dict);
  });
  // Must come before the substitutions for the pages below: it maps every page to null, and the
  // later entry for an id wins.
  exclude_document_structure(source, copier);

  const ObjectId node = base.add_object(Null());
  std::vector<ObjectId> copies;
  // All pages get their new numbers before the first is copied, so that a link from the first page
  // to the last already finds its target.
  for (const ObjectId page : pages) {
    copies.push_back(base.add_object(Null()));
    copier.substitute(page, copies.back());
  }
  for (size_t i = 0; i < pages.size(); ++i) {
    Object page = copier.copy(detached_page(source.lookup(pages[i])));
    // Set after copying, because `node` is a number of the base, which the copier would take for
    // one of the source.
    page.get_if<Dictionary>()->set("Parent", node);
    base.set_object(copies[i], std::move(page));
  }
  base.set_object(node, Dictionary{{"Type", "Pages"},
                                   {"Parent", parent},
                                   {"Kids", Array(copies.begin(), copies.end())},
                                   {"Count", pages.size()}});
  // The same copier serves here, so a group or file that a page already brought along is not
  // copied a second time.
  labels.append(source, pages.size(), [&](const Object& label) { return copier.copy(label); });
  append_optional_content(base, source, copier);
  attachments.append(source, copier);
  return node;
}

// A version that cannot be parsed counts as 0 and so never raises that of the base.
double version_number(const Document& document) {
  return support::parse_double(document.version).value_or(0);
}

}  // namespace

Result<Document> merge(std::span<const std::string> paths,
                       support::FunctionRef<void(Document&, bool)> before_joining) {
  if (paths.empty()) return fail(ManipError::EmptyPageRange);
  TRY_ASSIGN(Document base,
             read(paths.front()).and_then(load_first).map_error(naming(paths.front())));
  // A single file is returned as loaded, without a call to `before_joining`.
  if (paths.size() == 1) return base;
  before_joining(base, /*keeps_form=*/true);
  TRY_ASSIGN(Dictionary* const catalog, base.catalog_mut());

  // The base's tree moves below a new root, so that no other page inherits from it.
  const ObjectId root = base.add_object(Null());
  Array kids;
  // Counted from the pages found, and written over the /Count of the former root below.
  size_t count = base.page_ids().size();
  PageLabels labels;
  labels.append(base, count, [](const Object& label) { return label; });
  Attachments attachments(base);
  if (count > 0) {
    const ObjectId former_root = *base.lookup_catalog()["Pages"].id();
    TRY_ASSIGN(Dictionary* const node, base.get_dictionary_mut(former_root));
    node->set("Type", "Pages");
    // The former root becomes an inner node, and what it hands down still reaches its own pages. A
    // base without pages leaves its old tree out altogether.
    node->set("Parent", root);
    node->set("Count", count);
    kids.emplace_back(former_root);
  }

  for (const std::string& path : paths.subspan(1)) {
    TRY_ASSIGN(const auto file, read(path).map_error(naming(path)));
    const auto limit = support::WorkLimit::for_file(file.bytes().size());
    TRY_ASSIGN(Document source, load(file).map_error(naming(path)));
    if (const auto found = source.catalog(); !found) {
      return fail(naming(path)(found.error()));
    }
    const std::vector<ObjectId> pages = source.page_ids();
    if (!pages.empty()) {
      before_joining(source, /*keeps_form=*/false);
      kids.emplace_back(append_pages(base, source, pages, root, labels, attachments));
    }
    count += pages.size();
    if (version_number(source) > version_number(base)) base.version = source.version;
  }
  // For files of 3, 0 and 2 pages, /Count is 5 and /Kids has two nodes, since a file without pages
  // adds none.
  base.set_object(root, Dictionary{{"Type", "Pages"}, {"Kids", std::move(kids)}, {"Count", count}});
  catalog->set("Pages", root);
  std::move(labels).store(*catalog);
  std::move(attachments).store();
  return base;
}

}  // namespace pdf_manip::pages
