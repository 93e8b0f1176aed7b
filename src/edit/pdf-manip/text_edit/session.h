// Finding text in page content and replacing it in place: the old codes leave the content, the new
// ones take their font and position, and no glyph beyond the match moves.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "edit/pdf-manip/page_tree.h"
#include "edit/pdf-manip/text_edit/report.h"

namespace pdf_manip::text_edit {

// What sessions must know of a whole document, and no edit of its text changes. Made once, it
// serves all of them, so that each costs only what its own pages do.
struct Overview {
  explicit Overview(const Document& document);

  std::shared_ptr<const PageTree> tree;
  // A page that the tree lists twice has one content to edit, so only its first place counts.
  std::vector<std::optional<ObjectId>> pages;
  bool is_signed;
};

// Searches and edits of one revision of a document, which nobody else may change meanwhile. Only
// `commit` changes it. Every call can throw support::WorkLimitExceeded. Not for several threads at
// once.
class TextEditSession {
 public:
  TextEditSession(TextEditSession&&) noexcept;
  ~TextEditSession();

  // In page order, then content order. Matches neither overlap nor cross a line.
  Result<std::vector<TextMatch>> find_text(const TextQuery& query);

  // An empty replacement deletes. Whether the match can be replaced is told by `commit`, except
  // that one which cannot be because of an /ActualText is refused here.
  Result<> stage_replace(const MatchId& id, std::string replacement, ReplaceOptions options);

  // The strictest signature and commit policies among the staged edits hold for all of them.
  CommitResult commit() &&;

 private:
  struct State;

  explicit TextEditSession(std::unique_ptr<State> state);

  friend Result<TextEditSession> begin_text_edit(Document&, const DocumentRevision&,
                                                 std::shared_ptr<const Overview>, FormCopies);
  friend CommitResult replace_text(Document&, const DocumentRevision&, const TextQuery&,
                                   std::string_view, const ReplaceOptions&,
                                   std::shared_ptr<const Overview>, FormCopies);

  std::unique_ptr<State> state_;
};

// Fails if the document was encrypted without the permission to modify its contents. The copies are
// those of earlier edits, which serve again where they can.
Result<TextEditSession> begin_text_edit(Document& document, const DocumentRevision& revision,
                                        std::shared_ptr<const Overview> overview,
                                        FormCopies earlier_copies = {});

// Finds, stages and commits in one step. Every match has its result, editable or not.
CommitResult replace_text(Document& document, const DocumentRevision& revision,
                          const TextQuery& query, std::string_view replacement,
                          const ReplaceOptions& options, std::shared_ptr<const Overview> overview,
                          FormCopies earlier_copies = {});

}  // namespace pdf_manip::text_edit
