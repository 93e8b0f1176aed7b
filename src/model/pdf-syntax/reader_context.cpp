/*
 * Tracks which indirect objects are being resolved, so that cycles and overlong chains stop.
 * `enter` puts a new link in front of the shared chain and leaves the caller's context as it was.
 * Strings and streams are decrypted only inside such an object, which is why `decryptor` asks for
 * a current one.
 */
#include "model/pdf-syntax/reader_context.h"

#include "base/support/log.h"
#include "model/pdf-syntax/crypto/decryptor.h"
#include "model/pdf-syntax/leniency.h"
#include "model/pdf-syntax/object/debug_text.h"
#include "model/pdf-syntax/xref/xref.h"

namespace pdf_syntax {

ReaderContext::ReaderContext(const LoadLimits& limits)
    : data_(std::make_shared<ReaderContextData>(ReaderContextData{.limits = limits})) {}

ReaderContext::ReaderContext(const XRef& xref, bool in_content_stream)
    : data_(std::make_shared<ReaderContextData>(
          ReaderContextData{.xref = &xref, .limits = xref.limits()})),
      in_content_stream_(in_content_stream) {}

bool ReaderContext::chain_contains(ObjectIdentifier id) const {
  // The link of length 0 is the base of the chain and stands for no object.
  for (const auto* link = data_.get(); link && link->chain_length > 0; link = link->parent.get()) {
    if (link->id == id) return true;
  }
  return false;
}

std::optional<ReaderContext> ReaderContext::enter(ObjectIdentifier id, const uint8_t* start) const {
  // Without an `XRef` no reference can be followed, so there is nothing to track.
  if (!xref()) return *this;
  if (chain_contains(id)) {
    LOG_WARN("cycle detected in indirect object: {}", debug_text(id));
    leniency::emit(leniency::INDIRECT_CYCLE);
    return std::nullopt;
  }
  // Tested before the new link is added, so the longest chain has kMaxChainLength + 1 links.
  if (chain_length() > kMaxChainLength) {
    LOG_WARN("indirect object resolution depth exceeds 512 for {}", debug_text(id));
    leniency::emit(leniency::INDIRECT_DEPTH_EXCEEDED);
    return std::nullopt;
  }
  ReaderContext inner = *this;
  // `inner` has its own copy of the pointer, so moving that one away leaves `data_` usable in the
  // same expression.
  inner.data_ = std::make_shared<ReaderContextData>(ReaderContextData{
      data_->xref, data_->limits, data_->chain_length + 1, id, start, std::move(inner.data_)});
  return inner;
}

const Decryptor* ReaderContext::decryptor() const {
  // Content streams and object streams were decrypted as a whole.
  if (in_content_stream_ || in_object_stream_ || !current_object()) return nullptr;
  const Decryptor& decryptor = xref()->decryptor();
  return decryptor.is_encrypted() ? &decryptor : nullptr;
}

bool ReaderContext::read_object(ObjectIdentifier id, ValueReader read) const {
  return xref() && xref()->read_object(id, *this, read);
}

}  // namespace pdf_syntax
