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
#include "edit/pdf-manip/text_edit/options.h"
#include "edit/pdf-manip/text_edit/report.h"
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

// The editing facade: one document in both object models, which it keeps in step. Text is edited in
// the editable model; after each commit that changed it, both are opened anew from its bytes. A
// call that fails or throws changes nothing; one that the file keeps busy beyond reason throws
// support::WorkLimitExceeded. Used by one thread at a time.
class PdfDocument {
 public:
  using Edit = std::pair<text_edit::MatchId, std::string>;

  static Result<PdfDocument> from_bytes(support::Bytes bytes);
  static Result<PdfDocument> from_bytes_with(support::ByteVector bytes, const OpenOptions& options);
  static Result<PdfDocument> open_with(std::string_view path, const OpenOptions& options);

  size_t page_count() const { return engine_.page_count(); }
  // Of the document as the last commit left it.
  size_t file_size() const { return engine_.data().bytes().size(); }

  // The identifiers of the matches hold until a replacement is applied.
  Result<std::vector<text_edit::TextMatch>> find_text(const text_edit::TextQuery& query);
  Result<text_edit::TextReplacementReport> replace_text(const text_edit::TextQuery& query,
                                                        std::string_view replacement,
                                                        const text_edit::ReplaceOptions& options);
  // An edit that cannot even be staged fails the call, whatever the commit policy.
  Result<text_edit::TextReplacementReport> replace_text_matches(
      std::span<const Edit> edits, const text_edit::ReplaceOptions& options);

  Result<support::ByteVector> to_bytes() const;
  // The bytes first opened, and after them the objects that have changed since.
  Result<support::ByteVector> to_incremental_bytes() const;
  Result<> save_with(std::string_view path, const SaveOptions& options) const;

 private:
  PdfDocument(pdf_engine::PdfDocument engine, tavorine_morsane::Document model)
      : source_(engine.data()), engine_(std::move(engine)), model_(std::move(model)) {}

  const text_edit::DocumentRevision& current_text_edit_revision();
  Result<text_edit::TextReplacementReport> after_text_edit_commit(
      text_edit::CommitResult result, tavorine_morsane::Transaction& change);

  pdf_syntax::PdfData source_;
  pdf_engine::PdfDocument engine_;
  tavorine_morsane::Document model_;
  std::optional<pdf_engine::limits::ProcessingLimits> limits_;
  std::optional<text_edit::DocumentRevision> revision_;
  std::shared_ptr<diagnostics::DiagnosticList> diagnostics_;  // shared with the engine's sink
};

}  // namespace tavorine::document
