#pragma once

#include <memory>
#include <optional>

#include "base/support/functional.h"
#include "model/pdf-syntax/load_limits.h"
#include "model/pdf-syntax/object/identifier.h"

namespace pdf_syntax {

class Decryptor;
class Reader;
class ReaderContext;
class XRef;

// Reads the value at which the reader stands, keeps it, and says whether that worked. It may be
// called again, after a repair; the last call counts.
using ValueReader = support::FunctionRef<bool(Reader&, const ReaderContext&)>;

// What a read needs besides its bytes: the document that resolves references and decrypts, and the
// chain of indirect objects by which the bytes were reached. Dictionaries, arrays and streams keep
// the context they were read with.
//
// A context does not own its XRef, which must outlive it. Copies share what they can, and may be
// used on any thread. One without a document resolves nothing and decrypts nothing.
class ReaderContext {
 public:
  // An object is refused once the chain is longer than this.
  static constexpr size_t kMaxChainLength = 512;

  // Without a document. Making and copying these two costs no allocation and no atomic operation.
  constexpr ReaderContext() = default;
  static ReaderContext content_stream() {
    ReaderContext context;
    context.in_content_stream_ = true;
    return context;
  }
  // Without a document, for the streams that are read before there is one.
  explicit ReaderContext(const LoadLimits& limits);
  // With the document's limits and an empty chain.
  explicit ReaderContext(const XRef& xref, bool in_content_stream = false);

  // Null without a document.
  const XRef* xref() const { return data_ ? data_->xref : nullptr; }
  LoadLimits limits() const { return data_ ? data_->limits : LoadLimits{}; }

  bool in_content_stream() const { return in_content_stream_; }
  bool in_object_stream() const { return in_object_stream_; }
  void set_in_content_stream(bool value) { in_content_stream_ = value; }
  void set_in_object_stream(bool value) { in_object_stream_ = value; }
  // For strings that even an encrypted file stores as they are.
  bool strings_in_clear() const { return strings_in_clear_; }
  void set_strings_in_clear(bool value) { strings_in_clear_ = value; }

  // The indirect object being read: the last of the chain.
  std::optional<ObjectIdentifier> current_object() const {
    return chain_length() > 0 ? std::optional(data_->id) : std::nullopt;
  }
  // Whether the value of the current object begins at this byte.
  bool is_object_start(const uint8_t* byte) const { return data_ && data_->start == byte && byte; }
  size_t chain_length() const { return data_ ? data_->chain_length : 0; }
  bool chain_contains(ObjectIdentifier id) const;

  // This context with `id` added to its chain; `start` is the first byte of the object's value.
  // Gives nothing, and records a leniency event, if the object is on the chain already or the chain
  // is too long. Without a document there is no chain, and the result is a plain copy.
  std::optional<ReaderContext> enter(ObjectIdentifier id, const uint8_t* start = nullptr) const;

  // The indirect object as a T. One step only: a value that is again a reference is not followed.
  template <typename T>
  std::optional<T> resolve(ObjectIdentifier id) const;

  // Null unless the bytes read here are encrypted, with the key of `current_object`.
  const Decryptor* decryptor() const;

 private:
  // One link of the chain. The first holds no object.
  struct ReaderContextData {
    const XRef* xref = nullptr;
    LoadLimits limits;
    uint32_t chain_length = 0;
    ObjectIdentifier id;
    const uint8_t* start = nullptr;
    std::shared_ptr<const ReaderContextData> parent;
  };

  bool read_object(ObjectIdentifier id, ValueReader read) const;

  std::shared_ptr<const ReaderContextData> data_;
  bool in_content_stream_ = false;
  bool in_object_stream_ = false;
  bool strings_in_clear_ = false;
};

template <typename T>
struct Readable;

template <typename T>
std::optional<T> ReaderContext::resolve(ObjectIdentifier id) const {
  std::optional<T> value;
  const bool found = read_object(id, [&](Reader& reader, const ReaderContext& context) {
    value = Readable<T>::read(reader, context);
    return value.has_value();
  });
  if (!found) value.reset();
  return value;
}

}  // namespace pdf_syntax
