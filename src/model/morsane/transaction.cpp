/*
 * Takes back changes to a document by means of a journal of its objects, copies of its other
 * fields and, on request, a copy of every object. The constructor marks the journal's length; the
 * destructor undoes the entries down to that mark and restores the fields. A commit clears the
 * document pointer, after which the destructor does nothing.
 */
#include "model/morsane/transaction.h"

#include <utility>

#include "model/morsane/references.h"

namespace tavorine_morsane {

// Nobody saves what edits cut loose, so a long series of them must not pile it up.
bool Transaction::will_make_room(const Document& document) {
  const size_t lasting = document.journal.lasting_objects_;
  return lasting > 0 && document.objects_.size() > 2 * lasting;
}

void Transaction::make_room(Document& document) {
  Journal& journal = document.journal;
  // The first transaction sets the baseline and so drops nothing. With a baseline of 4, dropping
  // starts at 9 objects.
  if (journal.lasting_objects_ == 0) journal.lasting_objects_ = document.objects_.size();
  if (!will_make_room(document)) return;
  for (const ObjectId id : loose_objects(document)) document.objects_.erase(id);
  journal.released_.clear();
  journal.lasting_objects_ = document.objects_.size();
}

Transaction::Transaction(Document& document, Copies copies)
    : document_(&document),
      is_nested_(document.journal.is_open_),
      outer_start_(document.journal.start_),
      version_(document.version),
      trailer_(document.trailer),
      max_id_(document.max_id),
      encryption_state_(document.encryption_state) {
  // Comes before the copy and while the journal is closed, so an undo does not bring the dropped
  // objects back.
  if (!is_nested_) make_room(document);
  if (copies == Copies::AllObjects) objects_ = document.objects_;
  document.journal.is_open_ = is_nested_ || !objects_;
  document.journal.start_ = document.journal.entries_.size();
}

Transaction::~Transaction() {
  if (!document_) return;
  Document& document = *document_;
  document.journal.undo_to(document.journal.start_, document.objects_);
  if (objects_) document.objects_ = *std::move(objects_);
  document.version = std::move(version_);
  document.trailer = std::move(trailer_);
  document.max_id = max_id_;
  document.encryption_state = std::move(encryption_state_);
  commit();  // to the former state
}

void Transaction::commit() noexcept {
  Journal& journal = std::exchange(document_, nullptr)->journal;
  journal.start_ = outer_start_;
  journal.is_open_ = is_nested_;
  // The entries stay for the outer transaction, which may still undo them.
  if (is_nested_) return;
  journal.entries_ = std::vector<Journal::Entry>();
  journal.whole_ = std::unordered_map<ObjectId, size_t>();
}

}  // namespace tavorine_morsane
