#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "api/editing-facade/diagnostics.h"
#include "api/editing-facade/error.h"
#include "api/pdf-engine/document.h"
#include "base/support/functional.h"
#include "edit/pdf-manip/text_edit/session.h"
#include "model/morsane/transaction.h"

namespace tavorine::document {

using error::Result;
namespace text_edit = pdf_manip::text_edit;

struct OpenOptions {
  std::optional<uint64_t> memory_budget;  // a larger file is refused
  std::optional<pdf_engine::limits::ProcessingLimits> limits;
  std::string_view password;  // used for opening, and not kept
};

struct SaveOptions {
  bool overwrite = false;
  bool incremental = false;
};

// The editing facade: one document in both object models. Text is found and edited in the editable
// one, while the other keeps the file as it was opened. A call that fails or throws changes
// nothing; one that the file keeps busy beyond reason throws support::WorkLimitExceeded. Used by
// one thread at a time.
class PdfDocument {
 public:
  using Edit = std::pair<text_edit::MatchId, std::string>;
  // Sees what became of the edits, and may throw to take them back.
  using Review = support::FunctionRef<void(const text_edit::TextReplacementReport&)>;

  static Result<PdfDocument> from_bytes(support::Bytes bytes);
  static Result<PdfDocument> from_data(pdf_syntax::PdfData data, const OpenOptions& options);
  static Result<PdfDocument> open_with(std::string_view path, const OpenOptions& options);

  size_t page_count() const { return engine_.page_count(); }
  // Of the file as it was opened.
  size_t file_size() const { return engine_.data().bytes().size(); }

  // The identifiers of the matches hold until a replacement is applied.
  Result<std::vector<text_edit::TextMatch>> find_text(const text_edit::TextQuery& query);
  Result<text_edit::TextReplacementReport> replace_text(
      const text_edit::TextQuery& query, std::string_view replacement,
      const text_edit::ReplaceOptions& options, Review review = [](const auto&) {});
  // An edit that cannot even be staged fails the call, whatever the commit policy.
  Result<text_edit::TextReplacementReport> replace_text_matches(
      std::span<const Edit> edits, const text_edit::ReplaceOptions& options,
      Review review = [](const auto&) {});

  // After an edit these leave out all that nothing refers to, since it may hold the old text.
  Result<support::ByteVector> to_bytes();
  // The bytes first opened, and after them the objects that have changed since.
  Result<support::ByteVector> to_incremental_bytes();
  Result<> save_with(std::string_view path, const SaveOptions& options);

 private:
  PdfDocument(pdf_engine::PdfDocument engine, tavorine_morsane::Document model)
      : engine_(std::move(engine)), model_(std::move(model)) {}

  const text_edit::DocumentRevision& current_text_edit_revision();
  const std::shared_ptr<const text_edit::Overview>& overview();
  Result<text_edit::TextReplacementReport> finish(tavorine_morsane::Transaction& change,
                                                  text_edit::CommitResult result, Review review);
  void remove_old_text();

  pdf_engine::PdfDocument engine_;
  tavorine_morsane::Document model_;
  std::optional<text_edit::DocumentRevision> revision_;
  std::shared_ptr<const text_edit::Overview> overview_;
  text_edit::FormCopies form_copies_;                         // of all edits
  std::shared_ptr<diagnostics::DiagnosticList> diagnostics_;  // shared with the engine's sink
};

}  // namespace tavorine::document
