// Finding text in page content and replacing it in place: the old codes leave the content, the new
// ones take their font and position, and no other glyph moves.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "edit/pdf-manip/text_edit/report.h"

namespace tavorine_morsane {
class Document;
}

namespace pdf_manip::text_edit {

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
  // that one under /ActualText is refused here.
  Result<> stage_replace(const MatchId& id, std::string replacement, ReplaceOptions options);

  // The strictest signature and commit policies among the staged edits hold for all of them.
  CommitResult commit() &&;

 private:
  struct State;

  explicit TextEditSession(std::unique_ptr<State> state);

  friend Result<TextEditSession> begin_text_edit(tavorine_morsane::Document&,
                                                 const DocumentRevision&);
  friend CommitResult replace_text(tavorine_morsane::Document&, const DocumentRevision&,
                                   const TextQuery&, std::string_view, const ReplaceOptions&);

  std::unique_ptr<State> state_;
};

// Fails if the document was encrypted without the permission to modify its contents.
Result<TextEditSession> begin_text_edit(tavorine_morsane::Document& document,
                                        const DocumentRevision& revision);

// Finds, stages and commits in one step. Every match has its result, editable or not.
CommitResult replace_text(tavorine_morsane::Document& document, const DocumentRevision& revision,
                          const TextQuery& query, std::string_view replacement,
                          const ReplaceOptions& options);

}  // namespace pdf_manip::text_edit
