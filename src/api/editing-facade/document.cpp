/*
 * Holds each document twice: the engine keeps the bytes as opened, and the model takes the edits.
 * Opening checks the size, opens the engine and then builds the model from it. An edit runs inside
 * a Transaction and ends in finish(), which commits it only once the review has returned. Saving
 * first clears out old text, then writes either the whole model or the opened bytes followed by
 * what differs from them.
 */
#include "api/editing-facade/document.h"

#include <cerrno>
#include <filesystem>

#include "api/editing-facade/load_for_editing.h"
#include "model/morsane/incremental_document.h"
#include "model/pdf-syntax/pdf.h"

namespace tavorine::document {
namespace {

using diagnostics::Diagnostic;
using diagnostics::DiagnosticList;
using support::ByteVector;
using support::fail;
using tavorine_morsane::Document;

// Of the cause only its message survives in the facade's error.
constexpr auto kAsTextEdit = [](const auto& cause) { return error::TextEdit{cause.message()}; };

// Both bounds are inclusive: with a limit of 1000, a file of 1000 bytes passes and one of 1001
// fails. The limit is tested before the budget, so a file over both reports the limit. A bound
// that is not set is not tested.
Result<> check_size(uint64_t size, const OpenOptions& options) {
  if (options.limits && size > options.limits->max_file_bytes) {
    return fail(error::ResourceLimitExceeded{error::ResourceLimitKind::FileTooLarge, size,
                                             options.limits->max_file_bytes});
  }
  if (options.memory_budget && size > *options.memory_budget) {
    return fail(error::MemoryBudgetExceeded{size, *options.memory_budget});
  }
  return {};
}

Result<pdf_engine::PdfDocument> open_engine(pdf_syntax::PdfData data, const OpenOptions& options,
                                            const std::shared_ptr<DiagnosticList>& list) {
  using Engine = pdf_engine::PdfDocument;
  // Has to exist before the engine opens the file, because the events read from it below arise
  // during opening.
  const pdf_syntax::leniency::Collector leniencies;
  auto engine = options.limits ? Engine::open_with_password_and_processing_limits(
                                     std::move(data), options.password, *options.limits)
                               : Engine::open_with_password(std::move(data), options.password);
  if (!engine) return fail(error::from_engine(engine.error()));

  if (engine->pdf().xref_rebuilt()) list->append(Diagnostic::xref_rebuilt());
  if (engine->pdf().pages_found_by_brute_force()) list->append(Diagnostic::page_tree_rebuilt());
  for (const auto& event : leniencies.events())
    list->append(Diagnostic::from_leniency_event(event));
  // The lambda holds its own share of the list, since warnings can arrive long after this function
  // has returned.
  engine->set_warning_sink([list](const pdf_interpret::InterpreterWarning& warning) {
    list->append(Diagnostic::from_interpreter_warning(warning));
  });
  return *std::move(engine);
}

// Serves both the model and an incremental file. A document too large to write is reported as
// Unsupported, and any other failure as Io.
template <typename Writable>
Result<ByteVector> serialise(const Writable& document) {
  ByteVector bytes;
  const auto written = document.save_internal(bytes);
  if (written) return bytes;
  if (written.error() == tavorine_morsane::Error::DocumentTooLarge) {
    return fail(error::Unsupported{written.error().message()});
  }
  return fail(error::Io{written.error().message()});
}

}  // namespace

// Copies the bytes, so the caller may release its buffer afterwards. No limit, budget or password
// applies.
Result<PdfDocument> PdfDocument::from_bytes(support::Bytes bytes) {
  return from_data(pdf_syntax::PdfData(support::to_vector(bytes)), {});
}

Result<PdfDocument> PdfDocument::from_data(pdf_syntax::PdfData data, const OpenOptions& options) {
  // Files from open_with() pass here too, so the bytes really read are checked even if the size
  // was unknown or has changed since.
  TRY(check_size(data.bytes().size(), options));
  auto list = std::make_shared<DiagnosticList>();
  TRY_ASSIGN(auto engine, open_engine(std::move(data), options, list));
  // Reads the engine, so it has to come before the engine is moved into the document.
  auto model = load_for_editing(engine, options.password);
  if (!model) return fail(error::InvalidPdf{model.error().message});

  PdfDocument document(std::move(engine), *std::move(model));
  document.diagnostics_ = std::move(list);
  return document;
}

Result<PdfDocument> PdfDocument::open_with(std::string_view path, const OpenOptions& options) {
  // A file that is too large is not even read. If its size is unknown, reading will tell why.
  std::error_code unknown;
  // This overload reports a failure through the error code instead of throwing.
  const uint64_t size = std::filesystem::file_size(path, unknown);
  if (!unknown) TRY(check_size(size, options));

  const auto file = support::read_file(path);
  if (file) return from_data(pdf_syntax::PdfData(file->owner, file->bytes), options);
  if (file.error().code == ENOENT) return fail(error::FileNotFound{std::string(path)});
  return fail(error::Io{file.error().message(), std::string(path)});
}

// Made on first use from the opened bytes. After an edit, finish() puts the report's next revision
// in its place.
const text_edit::DocumentRevision& PdfDocument::current_text_edit_revision() {
  if (!revision_) {
    revision_ = text_edit::DocumentRevision::from_source_bytes(engine_.data().bytes());
  }
  return *revision_;
}

// Built on the first call, then reused by searches, edits and the clean-up before a save.
const std::shared_ptr<const text_edit::Overview>& PdfDocument::overview() {
  if (!overview_) overview_ = std::make_shared<const text_edit::Overview>(model_);
  return overview_;
}

Result<std::vector<text_edit::TextMatch>> PdfDocument::find_text(
    const text_edit::TextQuery& query) {
  // Never read, but it has to live until the search ends, since the limit is tied to its scope.
  const auto limit = engine_.limit_work();
  TRY_ASSIGN(auto session,
             text_edit::begin_text_edit(model_, current_text_edit_revision(), overview())
                 .map_error(kAsTextEdit));
  return session.find_text(query).map_error(kAsTextEdit);
}

Result<text_edit::TextReplacementReport> PdfDocument::replace_text(
    const text_edit::TextQuery& query, std::string_view replacement,
    const text_edit::ReplaceOptions& options, Review review) {
  const auto limit = engine_.limit_work();
  // Opened before the model is touched, so that an early return or a throw leaves it uncommitted
  // and the model goes back to what it was.
  tavorine_morsane::Transaction change(model_);
  return finish(change,
                text_edit::replace_text(model_, current_text_edit_revision(), query, replacement,
                                        options, overview(), form_copies_),
                review);
}

Result<text_edit::TextReplacementReport> PdfDocument::replace_text_matches(
    std::span<const Edit> edits, const text_edit::ReplaceOptions& options, Review review) {
  const auto limit = engine_.limit_work();
  tavorine_morsane::Transaction change(model_);
  TRY_ASSIGN(auto session, text_edit::begin_text_edit(model_, current_text_edit_revision(),
                                                      overview(), form_copies_)
                               .map_error(kAsTextEdit));
  // An edit that cannot be staged returns from inside the loop, before the session commits, and
  // the transaction discards any work on the earlier ones.
  for (const auto& [id, replacement] : edits) {
    TRY(session.stage_replace(id, replacement, options).map_error(kAsTextEdit));
  }
  return finish(change, std::move(session).commit(), review);
}

// The order matters. A failed result returns before the review sees anything. The review may
// throw, so it runs before the revision, the commit and the form copies; a refusal then leaves all
// three alone. The merged copies are what remove_old_text() works from at the next save.
Result<text_edit::TextReplacementReport> PdfDocument::finish(tavorine_morsane::Transaction& change,
                                                             text_edit::CommitResult result,
                                                             Review review) {
  TRY_ASSIGN(auto report, std::move(result).map_error(kAsTextEdit));
  review(report);
  revision_ = report.next_revision;
  change.commit();
  form_copies_.merge(report.form_copies);
  return report;
}

// Objects that nothing has used since an earlier revision may hold it too.
void PdfDocument::remove_old_text() {
  // A search alone already creates a revision, so its presence does not prove an edit; a counter
  // of 0 also means that there is nothing to remove.
  if (!revision_ || revision_->counter == 0) return;
  const auto limit = engine_.limit_work();
  text_edit::remove_replaced_forms(model_, form_copies_, overview()->tree);
}

Result<ByteVector> PdfDocument::to_bytes() {
  remove_old_text();
  return serialise(model_);
}

Result<ByteVector> PdfDocument::to_incremental_bytes() {
  remove_old_text();
  // Only the source can tell: the model was decrypted while it was loaded.
  auto base = Document::load_mem(engine_.data());
  // There are two signs of encryption. A file that opens without a password loads and carries an
  // encryption state, while one that needs a password fails to load with InvalidPassword. Other
  // load failures are Internal, as the engine has already opened these bytes.
  if (base ? base->encryption_state != nullptr
           : base.error() == tavorine_morsane::Error::InvalidPassword) {
    return fail(error::Unsupported{"Incremental save for encrypted PDFs is currently unsupported"});
  }
  if (!base) {
    return fail(error::Internal{"Failed to load original bytes: " + base.error().message()});
  }

  auto file = tavorine_morsane::IncrementalDocument::create_from(engine_.data(), *std::move(base));
  const auto& before = file.previous_document.objects();
  Document& update = file.update_document;
  // Only objects that are new or differ from the opened ones are set: if object 5 alone was
  // edited, object 5 alone is set in the update.
  for (const auto& [id, object] : model_.objects()) {
    const auto old = before.find(id);
    if (old == before.end() || old->second != object) update.set_object(id, object);
  }
  for (const auto& [key, value] : model_.trailer) {
    // These two keys describe one cross-reference section and not the document, so the model's
    // values are not carried over.
    if (key != "Prev" && key != "Size") update.trailer.set(key, value);
  }
  update.version = model_.version;
  // The larger value covers the object numbers of both the opened file and the model.
  update.max_id = std::max(update.max_id, model_.max_id);
  return serialise(file);
}

Result<> PdfDocument::save_with(std::string_view path, const SaveOptions& options) {
  // The bytes are complete before anything is written, so a document that cannot be serialised
  // leaves the target as it was.
  TRY_ASSIGN(const ByteVector bytes, options.incremental ? to_incremental_bytes() : to_bytes());
  const auto written = support::write_file(
      path, bytes, options.overwrite ? support::IfExists::Replace : support::IfExists::Fail);
  if (written) return {};
  return fail(
      error::Io{written.error().code == EEXIST ? "target file exists" : written.error().message(),
                std::string(path)});
}

}  // namespace tavorine::document
