#include "model/pdf-syntax/xref/id_map.h"

namespace pdf_syntax {

void IdMap::set(int32_t number, const XRefEntry& entry) {
  if (number < 0) return;
  const bool in_use = entry.kind != XRefEntry::Kind::Free;

  if (number >= kDenseNumbers) {
    if (in_use) {
      sparse_.insert_or_assign(number, entry);
    } else {
      sparse_.erase(number);
    }
    return;
  }

  if (static_cast<size_t>(number) >= dense_.size()) {
    if (!in_use) return;
    dense_.resize(number + 1);
  }
  if (dense_[number].kind != XRefEntry::Kind::Free) --dense_count_;
  if (in_use) ++dense_count_;
  dense_[number] = entry;
}

const XRefEntry* IdMap::find_sparse(int32_t number) const {
  const auto found = sparse_.find(number);
  return found == sparse_.end() ? nullptr : &found->second;
}

}  // namespace pdf_syntax
