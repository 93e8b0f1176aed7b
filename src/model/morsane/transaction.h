#pragma once

#include <optional>

#include "model/morsane/document.h"

namespace tavorine_morsane {

// Makes a change to a document whole or not at all. Unless it is committed, its end takes back all
// that happened to the document since it began:
//
//   Transaction change(document);
//   TRY(...);
//   change.commit();
//
// It costs as much as the objects that are changed. It sees what is done through the members of
// Document that add, change or remove objects, and any change of another field. So ask the document
// anew for whatever is to be changed. Transactions nest. The outermost one may start by dropping
// what former ones cut loose.
class [[nodiscard]] Transaction {
 public:
  // With a copy of every object, a change may reach them in any way.
  enum class Copies : bool { ChangedObjects, AllObjects };

  explicit Transaction(Document& document, Copies copies = Copies::ChangedObjects);
  Transaction(const Transaction&) = delete;
  Transaction& operator=(const Transaction&) = delete;
  ~Transaction();

  // Whether the next one drops what former ones cut loose, for those who still go by that.
  static bool will_make_room(const Document& document);

  // The last step: the document may be moved from afterwards.
  void commit() noexcept;

 private:
  static void make_room(Document& document);

  Document* document_;  // null once this is committed
  bool is_nested_;
  size_t outer_start_;
  std::string version_;
  Dictionary trailer_;
  uint32_t max_id_;
  std::shared_ptr<const encryption::EncryptionState> encryption_state_;
  std::optional<Journal::Objects> objects_;
};

}  // namespace tavorine_morsane
