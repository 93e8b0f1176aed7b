// The operations of Document that concern its encryption.

#include <algorithm>
#include <array>

#include "base/support/digest.h"
#include "model/morsane/encryption/conversion.h"
#include "model/morsane/parser/object_stream.h"
#include "model/pdf-syntax/filter/decoded.h"

namespace tavorine_morsane {
namespace {

using encryption::Conversion;
using encryption::EncryptionState;
using encryption::PasswordAlgorithm;

// The /ID that an encrypted file must have: direct, so that it stays readable, and up to
// revision 4 the one from which the key was derived.
Array file_identifier(const Document& document, const PasswordAlgorithm& parameters) {
  const Lookup stored = document.lookup(document.trailer)["ID"];
  const auto stored_first = stored.at(0).string();
  Object first;
  // A missing identifier differs as well, even from an empty one. A key derived from other bytes
  // would no longer open the file.
  if (parameters.revision <= 4 && stored_first != support::as_text(parameters.file_id)) {
    first = String(parameters.file_id, StringFormat::Hexadecimal);
  } else if (stored_first) {
    first = *stored.at(0).object();
  } else {
    // Reached from revision 5 on only, where the key does not depend on the identifier and random
    // bytes will do.
    std::array<uint8_t, 16> random;
    support::fill_with_random_bytes(random);
    first = String(random, StringFormat::Hexadecimal);
  }
  // A second element that is a string is kept; otherwise the first serves for both.
  return {first, stored.at(1).string() ? *stored.at(1).object() : first};
}

// Those of object streams. What the document already has is newer than any copy there.
Journal::Objects missing_members(const Document& document) {
  Journal::Objects members;
  for (const auto& [id, object] : document.objects()) {
    const auto* stream = object.get_if<Stream>();
    if (!stream || !stream->dict.has_type("ObjStm")) continue;
    // Each stream gets a budget of its own, so a large one doesn't use up what the next may need.
    DecodeBudget budget(pdf_syntax::filter::kMaxDecodedSize);
    auto found = parser::expand_object_stream(
        *stream, budget, [&](uint32_t number) { return !document.objects().contains({number}); });
    // A stream that can't be expanded is skipped and doesn't make the decryption fail.
    if (!found) continue;
    for (auto& [number, value] : *found) members[{number}] = std::move(value);
  }
  return members;
}

// Raises max_id if need be, so that the next new object can't take a number in use.
void cover_objects_with_max_id(Document& document) {
  if (document.objects().empty()) return;
  document.max_id = std::max(document.max_id, document.objects().rbegin()->first.number);
}

}  // namespace

// Deriving the key is the whole test. Nothing is kept, and the document stays encrypted.
Result<> Document::authenticate_password(std::string_view password) const {
  if (!is_encrypted()) return fail(Error(Error::NotEncrypted));
  TRY_ASSIGN(const PasswordAlgorithm parameters, PasswordAlgorithm::try_from(*this));
  TRY(parameters.compute_file_encryption_key(password));
  return {};
}

Result<> Document::encrypt(const EncryptionState& state) {
  if (is_encrypted()) return fail(Error(Error::AlreadyEncrypted));
  Conversion conversion(state, Conversion::Mode::Encrypt);
  // If an object fails here, the document is still as it was, since nothing is stored before
  // `commit`.
  for (auto& [id, object] : objects_) TRY(conversion.add(id, object));
  Array identifier = file_identifier(*this, state.parameters);

  cover_objects_with_max_id(*this);
  // Added after the loop, so the dictionary itself stays unencrypted, as readers need it to get at
  // the key.
  trailer.set("Encrypt", add_object(state.encode()));
  trailer.set("ID", std::move(identifier));
  conversion.commit();
  // Left to the end, because `state` may be the very object that this pointer owns.
  encryption_state.reset();
  return {};
}

Result<> Document::decrypt(std::string_view password) {
  TRY_ASSIGN(EncryptionState state, EncryptionState::decode(*this, password));
  const ObjectId dictionary_id = trailer.reference("Encrypt").value();
  Conversion conversion(state, Conversion::Mode::Decrypt);
  for (auto& [id, object] : objects_) {
    // The encryption dictionary was stored in clear, and decrypting its strings would garble them.
    if (id != dictionary_id) TRY(conversion.add(id, object));
  }
  conversion.commit();

  // Object streams can be expanded only now that their content is decrypted. Their members were
  // encrypted as part of the stream, so they need no conversion of their own.
  objects_.merge(missing_members(*this));
  cover_objects_with_max_id(*this);
  trailer.remove("Encrypt");
  objects_.erase(dictionary_id);
  // The state is moved only here, since the conversion refers to it until its work is done.
  encryption_state = std::make_shared<const EncryptionState>(std::move(state));
  return {};
}

}  // namespace tavorine_morsane
