#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/morsane/journal.h"
#include "model/morsane/lookup.h"
#include "model/morsane/object.h"
#include "model/morsane/xref.h"

namespace tavorine_morsane {

namespace encryption {
struct EncryptionState;
}
namespace reader {
// The objects of a document that is being loaded, to be filled in. Nothing undoes a load.
Journal::Objects& objects_of(Document& document);
}  // namespace reader

// Every object of a PDF file, in memory and free to be changed. A copy is independent of its
// source. Any number of threads may read a document while nobody changes it.
//
// An indirect object stays at its address until it is removed, whatever else is added. Looking up,
// copying and decoding objects can throw support::WorkLimitExceeded, so a change of several steps
// belongs in a Transaction, as does one that can fail halfway; see transaction.h.
class Document {
 public:
  struct Dereferenced {
    std::optional<ObjectId> id;  // of the last reference followed
    const Object* object;
  };

  // Reads a whole file, whose cross-reference sections must be intact. A single object that is
  // misplaced or damaged is taken from pdf-syntax, and left out if that cannot read it either; its
  // number stays unused while something refers to it. An encrypted file is decrypted with the empty
  // password, or else with the one given, and fails with InvalidPassword if neither opens it.
  //
  // Streams share the bytes of `file`. The forms that take borrowed bytes copy them first.
  static Result<Document> load_mem(const SharedBytes& file);
  static Result<Document> load_mem(Bytes file);
  static Result<Document> load_mem_with_password(const SharedBytes& file,
                                                 std::string_view password);
  static Result<Document> load_mem_with_password(Bytes file, std::string_view password);

  // An empty document that collects an incremental update of `previous`.
  static Document new_from_prev(const Document& previous);

  // Every object, reachable or not.
  const Journal::Objects& objects() const { return objects_; }

  // Stores the object under the next free number. To reserve a number, add Null.
  ObjectId add_object(Object object);
  // Stores it under this number, in place of what is there.
  void set_object(ObjectId id, Object object);

  // Reading that gives nothing, instead of an error, for what is missing.
  Lookup lookup(ObjectId id) const;
  Lookup lookup(const Object& object) const { return {*this, &object}; }
  Lookup lookup(const Dictionary& dict) const { return {*this, dict}; }
  Lookup lookup_catalog() const { return lookup(trailer)["Root"]; }

  // These follow chains of references, and never give null. They fail with ObjectNotFound,
  // ReferenceLimit or ObjectType; a stream does not count as a dictionary.
  Result<Dereferenced> dereference(const Object& object) const;
  Result<const Object*> get_object(ObjectId id) const;
  Result<Object*> get_object_mut(ObjectId id);
  Result<const Dictionary*> get_dictionary(ObjectId id) const;
  Result<Dictionary*> get_dictionary_mut(ObjectId id);
  Result<const Stream*> get_stream(ObjectId id) const;
  Result<Stream*> get_stream_mut(ObjectId id);
  Result<const Dictionary*> catalog() const;
  Result<Dictionary*> catalog_mut();

  // The T that a value is or refers to, to be changed; otherwise null.
  template <typename T>
  T* resolve_mut(Object& value) {
    const auto found = dereference(value);
    return found && found->object->is<T>() ? to_change(*found).template get_if<T>() : nullptr;
  }
  template <typename T>
  T* find_mut(Dictionary& dict, std::string_view key) {
    Object* value = dict.find(key);
    return value ? resolve_mut<T>(*value) : nullptr;
  }
  // The same, but an entry that leads to no T becomes an empty one:
  // `document.ensure<Array>(page, "Annots").push_back(id)`.
  template <typename T>
  T& ensure(Dictionary& dict, std::string_view key) {
    T* found = find_mut<T>(dict, key);
    return found ? *found : *dict.set(key, T()).template get_if<T>();  // NOLINT(*UndefReturn)
  }
  // Appends to the array that an entry of the dictionary `holder` is or refers to, or else becomes.
  // However long it is, this takes constant time, in a Transaction too.
  Result<> append(ObjectId holder, std::string_view key, Object value);

  // The dictionary that a lookup found, to be changed: a direct one has no identifier by which to
  // ask for it. The lookup must have gone through an indirect object of this document, or be of its
  // trailer.
  Dictionary& to_change(const Lookup& found);
  // Removes what the trailer does not lead to.
  void remove_unreachable_objects();

  // The dictionary that the trailer's /Encrypt refers to. A loaded document has none.
  Result<const Dictionary*> get_encrypted() const;
  bool is_encrypted() const { return get_encrypted().has_value(); }

  // The pages in order, without the parts of the page tree that are unusable.
  std::vector<ObjectId> page_ids() const;
  // The same by page number, from 1.
  std::map<uint32_t, ObjectId> get_pages() const;
  // What the page's /Contents lists, whether or not those streams exist.
  std::vector<ObjectId> get_page_contents(ObjectId page) const;
  // Their decoded data, with a line feed between two streams.
  Result<ByteVector> get_page_content(ObjectId page) const;

  // Writes every object as it is held, reachable or not, except those that an edit cut loose. The
  // cross-reference data are of the kind of `reference_table`. The errors are IO, or
  // DocumentTooLarge for what could not be opened again. The old file, or `out`, stays as it was.
  Result<> save(std::string_view path) const;
  Result<> save_internal(ByteVector& out) const;  // appends

  // Encrypts every string and stream and adds /Encrypt, as the last step before saving; see
  // encryption/state.h. Neither this nor `decrypt` changes anything if it fails.
  Result<> encrypt(const encryption::EncryptionState& state);
  // These take either password, and are for a document encrypted in memory: a file is decrypted
  // by loading it.
  Result<> decrypt(std::string_view password);
  Result<> authenticate_password(std::string_view password) const;

  std::string version = "1.4";
  // The comment line after the header.
  ByteVector binary_mark = {0xBB, 0xAD, 0xC0, 0xDE};
  Dictionary trailer;
  Xref reference_table;
  // The highest object number in use.
  uint32_t max_id = 0;
  // The offset of the loaded file's newest cross-reference section.
  size_t xref_start = 0;
  // How the document was encrypted, if it has been decrypted.
  std::shared_ptr<const encryption::EncryptionState> encryption_state;
  Journal journal;

 private:
  Result<Dereferenced> find_object(ObjectId id) const;
  Object& to_change(const Dereferenced& found);

  friend class Transaction;
  friend Journal::Objects& reader::objects_of(Document& document);

  Journal::Objects objects_;
};

}  // namespace tavorine_morsane
