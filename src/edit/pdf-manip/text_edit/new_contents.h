#pragma once

#include <set>
#include <tuple>

#include "edit/pdf-manip/text_edit/page_change.h"
#include "edit/pdf-manip/text_edit/report.h"

namespace pdf_manip::text_edit {

// The contents that edits have changed, on their way into the document. A page takes its own. A
// form can be drawn elsewhere too, so the place of an edit gets a copy of it, and so does each form
// around it, up to the page. Equal copies are one object, on whatever pages.
class NewContents {
 public:
  // Uses the copies of earlier edits again where they are equal. Borrows both.
  NewContents(const Document& document, const FormCopies& earlier_copies)
      : document_(document), earlier_copies_(earlier_copies) {}

  bool is_empty() const { return pages_.empty(); }

  // Once for each page, in ascending order.
  void add(const PageText& page, const PageChange& change, FontChoice& fonts);
  // Into the same document. Tells the report what it changes.
  void write(Document& document, FontChoice& fonts, TextReplacementReport& report) &&;

 private:
  using CopyIndex = uint32_t;
  // What resources are to name besides.
  struct Names {
    friend auto operator<=>(const Names&, const Names&) = default;

    bool is_empty() const { return fonts.empty() && forms.empty(); }

    FontChoice::Names fonts;
    std::map<std::string, CopyIndex> forms;
  };
  struct Copy {
    ObjectId original;
    Stream stream;
    Names names;
  };
  // What a flattened page has kept of an annotation, and draws over its own copy of the appearance.
  struct Leftover {
    size_t annotation;
    CopyIndex copy;
    geometry::Affine matrix;
  };
  // Those of pages that had theirs in common, and agree on what is new in them: whole books can
  // name the forms of all pages in one dictionary.
  struct PageResources {
    Names names;
    std::set<std::string> kept_forms;  // by name, what some page goes on to draw
  };
  struct Page {
    uint32_t number = 0;
    ObjectId id;
    std::optional<Stream> content;
    std::optional<size_t> resources;
    bool shows_new_text = false;
    std::vector<CopyIndex> copies_with_new_text;
    std::vector<Leftover> leftovers;
  };
  class FormNames;

  // For a page. Gives their place in the list.
  size_t add_resources(const Dictionary* old, Names names, std::set<std::string> kept_forms);
  // Without new `content` it has the old one.
  CopyIndex add_copy(const text_run::Container& form, const content_editor::ContentEditor* content,
                     std::span<const PageChange::Place> places, Names names);

  const Document& document_;
  const FormCopies& earlier_copies_;
  std::vector<Page> pages_;
  std::vector<PageResources> resources_;
  std::map<const Dictionary*, size_t> last_resources_;  // by what the pages had
  std::vector<Copy> copies_;                            // each after those that it draws
  // By what makes them: the original, a digest of what is new in the stream, and the names.
  std::map<std::tuple<ObjectId, ByteVector, Names>, CopyIndex> known_copies_;
};

}  // namespace pdf_manip::text_edit
