#pragma once

#include <span>

#include "edit/pdf-manip/text_edit/column_change.h"
#include "edit/pdf-manip/text_edit/covered_letters.h"
#include "edit/pdf-manip/text_edit/new_contents.h"
#include "edit/pdf-manip/text_edit/stretches.h"

namespace pdf_manip::text_edit {

struct Edit {
  size_t order = 0;  // its place among the results
  Occurrence old_text;
  std::string_view replacement;
  const ReplaceOptions* options = nullptr;
};

// Works out the new content of every page first, and then changes the document in one Transaction.
class Commit {
 public:
  // Borrows the copies.
  Commit(Document& document, const DocumentRevision& revision, bool is_signed,
         const FormCopies& earlier_copies)
      : document_(document),
        revision_(revision),
        is_signed_(is_signed),
        contents_(document, earlier_copies) {}

  // Pages come once each and in ascending order, and their edits overlap nowhere. Neither is
  // needed afterwards.
  void plan_page(const PageText& page, std::span<const Edit> edits);

  CommitResult finish() &&;

 private:
  // An edit that leaves a copy of its old text in sight is refused.
  void plan_edit(const PageText& page, const Edit& edit, bool leaves_copy, CoveredLetters& letters,
                 PageChange& change);
  // The new text, where it differs from the old one.
  support::Result<std::vector<ChangedColumn>, Diagnostic> lay_out_changes(const PageText& page,
                                                                          const Edit& edit,
                                                                          std::string_view new_text,
                                                                          CoveredLetters& letters);
  support::Result<NewText, Diagnostic> lay_out_stretch(const PageText& page, const Stretch& stretch,
                                                       const Column& column,
                                                       const ReplaceOptions& options,
                                                       CoveredLetters& letters);
  // What shows of the page where the glyph is drawn.
  geometry::Rect sight_of(const PageText& page, const text_run::Glyph& glyph) const;
  void write(TextReplacementReport& report);

  Document& document_;
  DocumentRevision revision_;
  bool is_signed_;
  FontChoice fonts_;
  std::vector<TextReplacementResult> results_;
  NewContents contents_;
  std::string record_;  // of the applied edits, for the next revision
  bool is_all_or_nothing_ = false;
  bool rejects_signed_ = false;
};

}  // namespace pdf_manip::text_edit
