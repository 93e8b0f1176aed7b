/*
 * Holds a loaded file together with a second document that collects its changes, and writes the
 * old bytes followed by one appended revision. The changes gathered between the two calls go into
 * the update document.
 */
#include "model/morsane/incremental_document.h"

#include "model/morsane/writer/revision.h"

namespace tavorine_morsane {

IncrementalDocument IncrementalDocument::create_from(SharedBytes previous_bytes,
                                                     Document previous_document) {
  Document update = Document::new_from_prev(previous_document);
  // If the file has its catalog in the trailer, it has no such object yet.
  const auto catalog = previous_document.lookup_catalog();
  if (catalog.id() && !previous_document.reference_table.find(catalog.id()->number)) {
    update.set_object(*catalog.id(), *catalog.object());
  }
  // `catalog` borrows from `previous_document`, so it must not be used after these moves.
  return {std::move(previous_bytes), std::move(previous_document), std::move(update)};
}

Result<> IncrementalDocument::save_internal(ByteVector& out) const {
  if (previous_document.encryption_state) {
    return fail(Error(Error::IO, "an encrypted file cannot be updated incrementally"));
  }
  // The revision is built apart from `out`, so a failed write_update returns with `out` untouched.
  writer::RevisionWriter revision;
  TRY(revision.write_update(previous_bytes.bytes(), previous_document.reference_table.kind,
                            update_document));
  revision.append_to(out);
  return {};
}

}  // namespace tavorine_morsane
