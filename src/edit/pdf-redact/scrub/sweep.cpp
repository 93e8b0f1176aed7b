#include "edit/pdf-redact/scrub/sweep.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "edit/pdf-manip/scan/drawn_streams.h"
#include "edit/pdf-redact/scrub/deleted.h"
#include "edit/pdf-redact/scrub/metadata.h"
#include "edit/pdf-redact/scrub/private_data.h"
#include "edit/pdf-redact/scrub/structure.h"
#include "model/morsane/transaction.h"

namespace pdf_redact {
namespace {

// Adds the streams that hold the same data as one of these. A redaction that only changes the fonts
// of a form leaves such an original behind, and a later one may clean the copy alone.
void add_originals(const Document& document, std::unordered_set<ObjectId>& superseded) {
  std::unordered_set<const uint8_t*> data;
  for (const ObjectId id : superseded) {
    const Stream* stream = document.lookup(id).stream();
    if (stream && !stream->content().empty()) data.insert(stream->content().data());
  }
  for (const auto& [id, object] : document.objects()) {
    const auto* stream = object.get_if<Stream>();
    if (stream && data.contains(stream->content().data())) superseded.insert(id);
  }
}

// Of the `superseded` content streams, empties those that no page draws any more, but that some
// shared dictionary still names.
void empty_superseded(Document& document, const std::unordered_set<ObjectId>& superseded,
                      const std::shared_ptr<const pdf_manip::PageTree>& pages) {
  std::vector<ObjectId> named;
  std::ranges::copy_if(superseded, std::back_inserter(named),
                       [&](ObjectId id) { return document.lookup(id).stream() != nullptr; });
  if (named.empty()) return;

  const auto drawn = pdf_manip::text_run::drawn_streams(document, pages);
  std::erase_if(named, [&](ObjectId id) { return drawn.contains(id); });
  if (named.empty()) return;
  for (const ObjectId id : named) {
    const auto stream = document.get_stream_mut(id).value();
    stream->set_plain_content({});
    if (stream->dict.has("Resources")) stream->dict.set("Resources", Dictionary());
    drop_private_data(document, document.lookup(id), Keeper::Stream);
  }
  document.remove_unreachable_objects();
}

}  // namespace

void sweep(Document& document, Remainder& left) {
  if (left.is_empty) return;
  const auto pages = std::make_shared<const pdf_manip::PageTree>(document);
  // By their copies, which the transaction may drop.
  add_originals(document, left.superseded);
  tavorine_morsane::Transaction change(document);
  std::unordered_set<ObjectId> cut_pages;
  if (left.has_finds) {
    cut_pages = empty_deleted(document, *pages);
    scrub_document_metadata(document);
  }
  scrub_structure(document, left.items, cut_pages, left.matchers);
  document.remove_unreachable_objects();
  empty_superseded(document, left.superseded, pages);
  change.commit();
  left = {};
}

}  // namespace pdf_redact
