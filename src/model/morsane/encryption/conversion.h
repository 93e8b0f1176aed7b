#pragma once

#include <optional>
#include <vector>

#include "model/morsane/encryption/state.h"

namespace tavorine_morsane::encryption {

// Encrypts or decrypts objects, all or none: `add` works out their new bytes, and only `commit`
// stores them. The objects must be left alone in between.
class Conversion {
 public:
  enum class Mode { Encrypt, Decrypt };

  Conversion(const EncryptionState& state, Mode mode) : state_(state), mode_(mode) {}

  CryptResult<> add(ObjectId id, Object& object);
  void commit();

 private:
  struct NewString {
    String* target;
    String value;
  };
  struct NewContent {
    Stream* target;
    std::optional<ByteVector> content;  // nothing if it stays as it is
  };

  CryptResult<> walk(Object& object);
  CryptResult<> walk_entries(Dictionary& dict);
  CryptResult<> convert_string(String& string);
  CryptResult<> convert_stream(Stream& stream);
  CryptResult<CryptFilter> filter_of(const Stream& stream) const;
  std::optional<ByteVector> apply(CryptFilter filter, Bytes data) const;

  const EncryptionState& state_;
  Mode mode_;
  ObjectId id_;  // of the object being added
  std::vector<NewString> strings_;
  std::vector<NewContent> streams_;
};

}  // namespace tavorine_morsane::encryption
