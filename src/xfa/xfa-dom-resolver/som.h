// Scripting Object Model expressions, such as "$data.order.item[*].price".
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "xfa/xfa-dom-resolver/data_dom.h"
#include "xfa/xfa-dom-resolver/error.h"

namespace xfa_dom_resolver::som {

enum class SomRoot : uint8_t { Xfa, Data, Template, Form, Record, CurrentContainer, Unqualified };

// "name", "#class" or "*".
struct SomSelector {
  enum class Kind : uint8_t { Name, Class, AllChildren };

  Kind kind = Kind::Name;
  std::string text;

  friend bool operator==(const SomSelector&, const SomSelector&) = default;
};

// Nothing, "[2]" or "[*]".
struct SomIndex {
  enum class Kind : uint8_t { None, Specific, All };

  Kind kind = Kind::None;
  size_t position = 0;  // 0 unless Specific

  friend bool operator==(const SomIndex&, const SomIndex&) = default;
};

struct SomSegment {
  SomSelector selector;
  SomIndex index;

  friend bool operator==(const SomSegment&, const SomSegment&) = default;
};

struct SomExpression {
  SomRoot root = SomRoot::Unqualified;
  std::vector<SomSegment> segments;
};

Result<SomExpression> parse_som(std::string_view text);

// The nodes that match, in document order; no match is no error. The search goes downward only,
// from the data root or from `context`, and a class selector matches children of any class.
Result<std::vector<data_dom::DataNodeId>> resolve_data_som(
    const data_dom::DataDom& dom, const SomExpression& expression,
    std::optional<data_dom::DataNodeId> context);

Result<std::vector<data_dom::DataNodeId>> resolve_data_path(
    const data_dom::DataDom& dom, std::string_view path,
    std::optional<data_dom::DataNodeId> context);

}  // namespace xfa_dom_resolver::som
