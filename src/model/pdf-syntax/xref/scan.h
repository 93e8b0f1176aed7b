// The search of a whole file for its objects, for when its cross-reference data cannot be trusted.
#pragma once

#include <vector>

#include "base/support/bytes.h"
#include "model/pdf-syntax/xref/id_map.h"

namespace pdf_syntax::xref {

struct Scan {
  struct Container {
    int32_t number;
    size_t offset;
  };

  // The last object written under each number. Members of object streams are not among them.
  IdMap map;
  // The object streams, in file order.
  std::vector<Container> containers;
  // The text of each dictionary with a Root key, in file order. Borrowed from the file.
  std::vector<support::Bytes> trailers;
};

// Decodes nothing, and takes linear time on any input. Stops early once the map is too large.
Scan scan_file(support::Bytes file);

}  // namespace pdf_syntax::xref
