// All that the checks of syntax, limits and resources ask of a content stream, found in one pass.
#pragma once

#include <set>

#include "verify/pdf-compliance/check/context.h"
#include "verify/pdf-compliance/check/limits/extremes.h"
#include "verify/pdf-compliance/check/syntax/written_text.h"

namespace pdf_compliance::check {

struct Operation;
struct Painted;

struct ResourceUse {
  std::string_view category;  // the key of a resource dictionary, as "Font"
  std::string name;

  friend auto operator<=>(const ResourceUse&, const ResourceUse&) = default;
};

// The resource that an operation names, if any.
std::optional<ResourceUse> resource_use(const Operation& operation);

struct ContentSummary {
  size_t size = 0;  // in bytes
  Extremes values;
  HexFault first_hex_fault = HexFault::None;
  bool has_undefined_operator = false;
  int64_t deepest_save = 0;  // the nesting of q

  // Negative if an EMC came that closed nothing.
  int64_t open_marked_content = 0;
  bool has_private_use_actual_text = false;
  // The Lang values of property lists that are no language tags, in order.
  std::vector<std::string> invalid_languages;

  // "LZWDecode" or "Crypt", once for each inline image that uses it.
  std::vector<std::string_view> forbidden_inline_filters;
  std::set<ResourceUse> resources;
};

// Content that is absent is summarised as empty.
const ContentSummary& summary_of(Context& ctx, const PageView& page);
const ContentSummary& summary_of(Context& ctx, const Stream& stream);
const ContentSummary& summary_of(Context& ctx, const Painted& content);

}  // namespace pdf_compliance::check
