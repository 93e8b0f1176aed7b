/*
 * Puts an error into words, with a prefix for its kind and, for SOM parse errors, the position.
 */
#include "xfa/xfa-dom-resolver/error.h"

#include <fmt/core.h>

namespace xfa_dom_resolver {

std::string XfaDomError::message() const {
  switch (kind) {
    case Kind::XmlParse: return "XML parse error: " + detail;
    case Kind::SomResolution: return "SOM path resolution failed: " + detail;
    case Kind::SomParse: return fmt::format("SOM parse error at position {}: {}", position, detail);
    case Kind::InvalidNodeType: return "Invalid node type: " + detail;
    case Kind::NodeNotFound: return "Node not found: " + detail;
  }
  // Reached only if `kind` holds none of the enumerators.
  return detail;
}

}  // namespace xfa_dom_resolver
