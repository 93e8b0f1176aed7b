#pragma once

#include <cstddef>
#include <string>

#include "base/support/result.h"

namespace xfa_dom_resolver {

struct XfaDomError {
  enum class Kind { XmlParse, SomResolution, SomParse, InvalidNodeType, NodeNotFound };

  Kind kind;
  std::string detail;   // the message without the words that name the kind
  size_t position = 0;  // of a SomParse error

  std::string message() const;
};

template <typename T = void>
using Result = support::Result<T, XfaDomError>;
using support::fail;

}  // namespace xfa_dom_resolver
