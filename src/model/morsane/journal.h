#pragma once

#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <variant>
#include <vector>

#include "model/morsane/object.h"

namespace tavorine_morsane {

// What it takes to undo the changes to a document's objects, and what they may have cut loose.
// Document writes it, each entry before the change itself, while a Transaction is open.
class Journal {
 public:
  using Objects = std::map<ObjectId, Object>;

  Journal() = default;
  // The transactions on a document are not those of its copies.
  Journal(const Journal& other) : released_(other.released_) {}
  Journal(Journal&& other) noexcept : released_(std::move(other.released_)) {}
  Journal& operator=(Journal other) noexcept {
    released_.swap(other.released_);
    return *this;
  }
  ~Journal() = default;

  void before_adding(const Objects& objects, ObjectId id);
  void before_changing(const Objects& objects, ObjectId id);
  // For an array that only grows, so that it need not be copied. It is the object itself, or with a
  // key an entry of the object.
  void before_appending(ObjectId id, std::string_view key, size_t size);
  void remove(Objects& objects, Objects::iterator object);

  // Whatever the changed objects referred to, whether or not they still do.
  const std::unordered_set<ObjectId>& released() const { return released_; }

 private:
  friend class Transaction;

  struct Added {};
  struct Appended {
    std::string key;
    size_t former_size;
  };
  using Removed = Objects::node_type;
  struct Entry {
    ObjectId id;
    std::variant<Added, Object, Appended, Removed> former;
  };

  bool is_covered(ObjectId id) const;
  void write(Entry entry);
  void undo_to(size_t size, Objects& objects) noexcept;

  bool is_open_ = false;
  std::vector<Entry> entries_;
  // Where the entries of the innermost transaction start.
  size_t start_ = 0;
  // The last entry that holds the whole of an object. It may be undone since.
  std::unordered_map<ObjectId, size_t> whole_;
  std::unordered_set<ObjectId> released_;
  // How many objects the document had when it was last rid of loose ones. 0 before the first edit.
  size_t lasting_objects_ = 0;
};

}  // namespace tavorine_morsane
