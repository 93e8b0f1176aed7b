/*
 * Works out new bytes for the strings and streams within an object, then stores them in one go.
 * `add` descends through the object and notes each change with a pointer to its target, and
 * `commit` writes the changes and empties the lists. Errors arise while adding, when no object has
 * been changed yet.
 */
#include "model/morsane/encryption/conversion.h"

#include "model/pdf-syntax/crypto/decryptor.h"

namespace tavorine_morsane::encryption {
namespace {

// /Filter and /DecodeParms are each an array or a single value.
std::span<const Object> list_of(const Dictionary& dict, std::string_view key) {
  const Object* value = dict.find(key);
  if (!value) return {};
  if (const auto* array = value->get_if<Array>()) return *array;
  // The span points into the dictionary, so it must not be used after the entry changes.
  return {value, 1};
}

void remove_from_list(Dictionary& dict, std::string_view key, size_t index) {
  const size_t size = list_of(dict, key).size();
  // /DecodeParms may be shorter than /Filter, and then has nothing to remove.
  if (index >= size) return;
  // The key goes as well when its array has a single element, so that no empty list stays behind.
  // A larger size is possible for an array only, so the lookup below finds one.
  if (size == 1) {
    dict.remove(key);
  } else {
    Array& array = *dict.find<Array>(key);
    array.erase(array.begin() + static_cast<ptrdiff_t>(index));
  }
}

std::optional<size_t> find_crypt(const Dictionary& dict) {
  const auto filters = list_of(dict, "Filter");
  for (size_t i = 0; i < filters.size(); ++i) {
    const auto* name = filters[i].get_if<Name>();
    if (name && *name == "Crypt") return i;
  }
  return std::nullopt;
}

// The parameters of the /Crypt filter at `index`. A lone dictionary is meant for it if it names a
// crypt filter, and otherwise for its neighbour.
const Dictionary* crypt_parameters(const Dictionary& dict, size_t index) {
  if (const auto* lone = dict.find<Dictionary>("DecodeParms")) {
    return lone->has("Name") || list_of(dict, "Filter").size() == 1 ? lone : nullptr;
  }
  const auto parameters = list_of(dict, "DecodeParms");
  return index < parameters.size() ? parameters[index].get_if<Dictionary>() : nullptr;
}

// The parameters go first, since telling whose they are takes the length of /Filter. From /Filter
// [/Crypt /FlateDecode] with /DecodeParms [<</Name/StdCF>> null], index 0 leaves both, and
// [/FlateDecode] still lines up with [null].
void remove_crypt(Dictionary& dict) {
  const auto index = find_crypt(dict);
  if (!index) return;
  if (dict.find<Array>("DecodeParms")) {
    remove_from_list(dict, "DecodeParms", *index);
  } else if (crypt_parameters(dict, *index)) {
    dict.remove("DecodeParms");
  }
  remove_from_list(dict, "Filter", *index);
}

CryptResult<> convert(const EncryptionState& state, Conversion::Mode mode, ObjectId id,
                      Object& object) {
  Conversion conversion(state, mode);
  TRY(conversion.add(id, object));
  conversion.commit();
  return {};
}

}  // namespace

CryptResult<> Conversion::add(ObjectId id, Object& object) {
  // Everything nested in the object is converted under this id, because RC4 and AES-128 derive
  // their key from it.
  id_ = id;
  return walk(object);
}

void Conversion::commit() {
  // Strings go first, since changing a stream's dictionary moves those that it holds.
  for (auto& [target, value] : strings_) *target = std::move(value);
  for (auto& [target, content] : streams_) {
    if (content) target->set_content(*std::move(content));
    // Once the content is clear, a remaining /Crypt would call for decrypting it again. When
    // encrypting, the entry stays, as it tells readers which filter applies.
    if (mode_ == Mode::Decrypt) remove_crypt(target->dict);
  }
  strings_.clear();
  streams_.clear();
}

CryptResult<> Conversion::walk(Object& object) {
  if (auto* string = object.get_if<String>()) return convert_string(*string);
  if (auto* dict = object.get_if<Dictionary>()) return walk_entries(*dict);
  if (auto* stream = object.get_if<Stream>()) return convert_stream(*stream);
  if (auto* array = object.get_if<Array>()) {
    for (Object& element : *array) TRY(walk(element));
  }
  return {};
}

CryptResult<> Conversion::walk_entries(Dictionary& dict) {
  for (auto& [key, value] : dict) {
    // A signature's own bytes are exempt from encryption. /ByteRange tells them from other
    // /Contents, such as the text of an annotation, which is converted.
    const bool is_signature_value = key == "Contents" && dict.has("ByteRange");
    if (!is_signature_value) TRY(walk(value));
  }
  return {};
}

CryptResult<> Conversion::convert_string(String& string) {
  TRY_ASSIGN(const CryptFilter filter, state_.get_string_filter());
  if (filter == CryptFilter::Identity) return {};
  const auto bytes = apply(filter, string.bytes());
  // A string that can't be decrypted keeps its bytes and is no error, unlike a stream.
  if (bytes) strings_.push_back({&string, String(*bytes, string.format)});
  return {};
}

CryptResult<> Conversion::convert_stream(Stream& stream) {
  // Cross-reference streams are not encrypted, as they are needed to find the encryption
  // dictionary in the first place.
  if (stream.dict.has_type("XRef")) return {};
  const PasswordAlgorithm& parameters = state_.parameters;
  NewContent change{&stream, std::nullopt};
  const bool is_metadata = stream.dict.has_type("Metadata");
  // The flag that exempts metadata counts from version 4 on; below that they are encrypted
  // whatever it says. Exempt metadata keep their dictionary's strings as well.
  if (parameters.version < 4 || parameters.encrypt_metadata || !is_metadata) {
    TRY(walk_entries(stream.dict));
    TRY_ASSIGN(const CryptFilter filter, filter_of(stream));
    const bool is_clear = is_metadata && mode_ == Mode::Decrypt &&
                          pdf_syntax::crypto::is_clear_metadata(stream.content());
    if (filter != CryptFilter::Identity && !is_clear) {
      change.content = apply(filter, stream.content());
      // Metadata that were compressed and left in clear stay as they are.
      if (!change.content && !is_metadata) return fail(DecryptionError::InvalidCipherTextLength);
    }
  }
  // Noted even without new content, so that `commit` can still remove a /Crypt filter.
  streams_.push_back(std::move(change));
  return {};
}

CryptResult<CryptFilter> Conversion::filter_of(const Stream& stream) const {
  const auto index = find_crypt(stream.dict);
  if (!index) return state_.get_stream_filter();
  const Dictionary* parameters = crypt_parameters(stream.dict, *index);
  // A /Crypt filter without parameters means the identity, so it shields the stream from the
  // document's default filter.
  if (!parameters || state_.parameters.version < 4) return CryptFilter::Identity;
  return state_.get_filter(parameters->name("Name").value_or(""));
}

std::optional<ByteVector> Conversion::apply(CryptFilter filter, Bytes data) const {
  const ByteVector& key = state_.file_encryption_key;
  // Encrypting yields a value for every filter, so a missing result can come from decrypting only.
  if (mode_ == Mode::Encrypt) return encrypt(filter, key, id_, data);
  return decrypt(filter, key, id_, data);
}

CryptResult<> decrypt_object(const EncryptionState& state, ObjectId id, Object& object) {
  return convert(state, Conversion::Mode::Decrypt, id, object);
}

CryptResult<> encrypt_object(const EncryptionState& state, ObjectId id, Object& object) {
  return convert(state, Conversion::Mode::Encrypt, id, object);
}

}  // namespace tavorine_morsane::encryption
