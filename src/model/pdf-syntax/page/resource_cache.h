#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <string_view>
#include <utility>

#include "model/pdf-syntax/page/resources.h"

namespace pdf_syntax {

// The resource dictionaries that the pages of one document name by reference. Thousands of pages
// often share a large one, which is thus parsed and kept only once. Safe to call from any thread.
class ResourceCache {
 public:
  explicit ResourceCache(const XRef& xref) : xref_(xref) {}

  const XRef& xref() const { return xref_; }
  // The level that the Resources entry of a page or tree node adds to `parent`.
  Resources level_of(const Dict& node, Resources parent) const;

 private:
  // An indirect dictionary, or the direct one that it holds under a key (a literal).
  using Location = std::pair<ObjectIdentifier, std::string_view>;

  std::optional<Dict> get(const Dict& holder, std::string_view key, bool holder_is_shared) const;

  const XRef& xref_;
  mutable std::mutex mutex_;
  mutable std::map<Location, std::optional<Dict>> dicts_;
};

}  // namespace pdf_syntax
