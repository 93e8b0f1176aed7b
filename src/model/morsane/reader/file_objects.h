// The objects that a cross-reference table places at offsets of the file.
#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "model/morsane/parser/indirect_object.h"
#include "model/morsane/xref.h"

namespace tavorine_morsane::reader {

// Bounds the work on objects that reach into others, which only damaged or hostile files have. Past
// it, each ends where the next begins, where the limit of work would refuse the file.
class OverlapBudget {
 public:
  explicit OverlapBudget(Bytes file) : left_(2 * file.size()) {}

  bool is_exhausted() const { return left_ == 0; }
  void spend(size_t bytes) { left_ -= std::min(left_, bytes); }

 private:
  size_t left_;
};

struct FileObject {
  // Of the entry that leads here.
  uint32_t number = 0;
  size_t offset = 0;
  // The next offset of the table, or the end of the file.
  size_t limit = 0;
  // Nothing if it is unreadable.
  std::optional<parser::IndirectObject> parsed;
};

// In the order of the entries; of those that share an offset only the last. Many objects are parsed
// on the thread pool.
std::vector<FileObject> parse_file_objects(Bytes file, const Xref& xref, OverlapBudget& budget);

}  // namespace tavorine_morsane::reader
