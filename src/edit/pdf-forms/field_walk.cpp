/*
 * Walks a form's field tree by recursion: each dictionary in an array goes to the visitor, and
 * then its own /Kids are searched. All levels share one set of visited references and one running
 * count.
 */
#include "edit/pdf-forms/field_walk.h"

#include <unordered_set>

#include "base/support/work.h"
#include "edit/pdf-forms/tree.h"
#include "model/pdf-syntax/xref/xref.h"

namespace tavorine_forms {
namespace {

using namespace pdf_syntax;

class FieldWalk {
 public:
  FieldWalk(const XRef& xref, support::FunctionRef<void(const WalkedField&)> visit)
      : xref_(xref), visit_(visit) {}

  void walk(const Dict& owner, std::string_view key, std::optional<size_t> parent, int depth) {
    if (depth >= kMaxFieldDepth) return;
    // Taken unresolved, as first_visit needs the reference to recognise a shared array.
    const auto written = owner.get_raw(key);
    const auto kids = written ? first_visit<Array>(*written) : std::nullopt;
    if (!kids) return;
    for (const MaybeRef<Object>& kid : kids->raw_iter()) {
      const auto dict = first_visit<Dict>(kid);
      if (!dict) continue;
      constexpr size_t kBytesPerField = 2048;  // for the caller's record of it
      support::spend_memory(kBytesPerField);
      visit_({*dict, kid.ref(), parent});
      // Passes on this field's own number, before its kids raise the count. If A has the kids B
      // and C, and D follows A, they are 0 to 3, and B and C get parent 0.
      walk(*dict, "Kids", count_++, depth + 1);
    }
  }

 private:
  // Arrays are remembered too: the dictionaries written inside a shared one have no identity, and
  // would multiply at every level.
  template <typename T>
  std::optional<T> first_visit(const MaybeRef<Object>& written) {
    const auto ref = written.ref();
    if (!ref) return written.direct()->as<T>();
    // Entered before it is resolved, so a kid that refers back to an ancestor yields nothing and
    // the cycle ends.
    if (!visited_.insert(*ref).second) return std::nullopt;
    return xref_.get<T>(*ref);
  }

  const XRef& xref_;
  support::FunctionRef<void(const WalkedField&)> visit_;
  std::unordered_set<ObjectIdentifier> visited_;
  size_t count_ = 0;
};

}  // namespace

void walk_fields(const XRef& xref, const Dict& acroform,
                 support::FunctionRef<void(const WalkedField&)> visit) {
  FieldWalk(xref, visit).walk(acroform, "Fields", std::nullopt, 0);
}

}  // namespace tavorine_forms
