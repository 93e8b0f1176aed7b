/*
 * Boils a content stream down to the facts that several checks ask for, so that they need not go
 * through its tokens themselves. One pass over the tokens gathers the extremes of the values, and
 * one over the operations gathers resources, nesting, marked content and inline images. The
 * overloads of summary_of find the content of a page, stream or form and remember the result
 * twice: by its holder, and by the content itself, so that holders of the same content share one
 * summary.
 */
#include "verify/pdf-compliance/check/page/content_summary.h"

#include "base/support/ascii.h"
#include "model/pdf-syntax/content/operator_key.h"
#include "model/pdf-syntax/content/ops.h"
#include "verify/pdf-compliance/check/content.h"
#include "verify/pdf-compliance/check/lookup.h"
#include "verify/pdf-compliance/check/structure/text_values.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

using pdf_syntax::content::operator_key;

// Inline images after this many still count as operations, but their filters are not looked at.
constexpr size_t kMaxInlineImages = 200;

// ISO 32000-1, table A.1.
bool is_defined_operator(std::string_view name) {
  // The two operators inside an inline image are accepted by name, so that a stray one is not
  // reported as undefined.
  return pdf_syntax::content::is_known_operator(name) || name == "ID" || name == "EI";
}

void add_token(ContentSummary& summary, const Token& token) {
  Extremes& values = summary.values;
  const std::string_view text = token.text();
  switch (token.kind()) {
    case Token::Kind::Integer:
      // Nine digits always fit.
      if (text.size() > 9) values.add_integer(token.number());
      break;
    case Token::Kind::Real: values.add_real(token.number()); break;
    case Token::Kind::Name: values.add_name(text.size()); break;
    case Token::Kind::HexString:
      // Only the first fault is kept; later strings cannot overwrite it.
      if (summary.first_hex_fault == HexFault::None) {
        summary.first_hex_fault = hex_string_fault(text);
      }
      [[fallthrough]];
    case Token::Kind::LiteralString:
      // Decoding only shortens it.
      if (text.size() > max_string_bytes(2)) values.add_string(token.string().size());
      break;
    default: break;
  }
}

void add_property_list(ContentSummary& summary, std::span<const Token> operands) {
  // Looks at neighbouring tokens instead of parsing the dictionary, so keys in nested dictionaries
  // are found too. Fewer than two operands make no pair.
  for (size_t i = 1; i < operands.size(); ++i) {
    const Token &key = operands[i - 1], &value = operands[i];
    if (!key.is_name() || !value.is_string()) continue;
    if (key.text() == "ActualText") {
      summary.has_private_use_actual_text |= has_private_use_character(value.string());
    } else if (key.text() == "Lang") {
      if (auto text = invalid_language_tag(value.string())) {
        summary.invalid_languages.push_back(*std::move(text));
      }
    }
  }
}

// In lower case.
std::vector<std::string> inline_filters(const Operation& image) {
  std::vector<std::string> filters;
  const Dict dict = image.inline_image().value_or(Dict());
  // Inline images may abbreviate the key, and either form may hold one name or an array of them.
  for (const std::string_view key : {"F", "Filter"}) {
    if (const auto name = dict.get<Name>(key)) filters.push_back(support::to_ascii_lower(*name));
    for (const Name& name : dict.get<Array>(key).value_or(Array()).filter<Name>()) {
      filters.push_back(support::to_ascii_lower(name));
    }
  }
  return filters;
}

void add_inline_image(ContentSummary& summary, const Operation& image) {
  const std::vector<std::string> filters = inline_filters(image);
  // By prefix, because the names of filters may be abbreviated as well: "lzw" matches both LZW and
  // LZWDecode. The names are in lower case already, so the prefix has to be too.
  const auto uses = [&](std::string_view prefix) {
    return std::ranges::any_of(filters, [&](const auto& name) { return name.starts_with(prefix); });
  };
  if (uses("lzw")) summary.forbidden_inline_filters.push_back("LZWDecode");
  if (uses("cr")) summary.forbidden_inline_filters.push_back("Crypt");
}

ContentSummary summarise(const Content& content) {
  ContentSummary summary;
  summary.size = content.size();
  for (const Token& token : content.tokens()) add_token(summary, token);

  int64_t save_depth = 0;
  size_t inline_images = 0;
  for (const Operation& operation : content.operations()) {
    if (auto use = resource_use(operation)) summary.resources.insert(*std::move(use));
    switch (operator_key(operation.name)) {
      case operator_key("q"):
        // Raised before the comparison, so the level just opened counts: q q Q q goes 1, 2, 1, 2
        // and gives 2.
        summary.deepest_save = std::max(summary.deepest_save, ++save_depth);
        break;
      case operator_key("Q"): --save_depth; break;
      case operator_key("DP"): add_property_list(summary, operation.operands); break;
      // Opens a marked sequence like BMC, besides having a property list. DP above marks a single
      // point and must not raise the count.
      case operator_key("BDC"): add_property_list(summary, operation.operands); [[fallthrough]];
      case operator_key("BMC"):
        // Once a surplus EMC has taken the count below zero it can no longer rise, so a later BMC
        // cannot make up for it: EMC BMC ends at -1, where BMC EMC ends balanced.
        if (summary.open_marked_content >= 0) ++summary.open_marked_content;
        break;
      case operator_key("EMC"): --summary.open_marked_content; break;
      case operator_key("BI"):
        if (++inline_images <= kMaxInlineImages) add_inline_image(summary, operation);
        break;
      // Reached only by operators without a case above, which are all defined ones.
      default: summary.has_undefined_operator |= !is_defined_operator(operation.name);
    }
  }
  spend_memory((summary.resources.size() + summary.invalid_languages.size()) * kNodeBytes);
  return summary;
}

// Holders without content share one empty summary under the null key. The result is a pointer, so
// that the holders' own entries refer to the summary instead of copying it.
const ContentSummary* shared_summary(Context& ctx, const std::shared_ptr<const Content>& content) {
  return &ctx.memo(content ? content->id() : nullptr,
                   [&] { return content ? summarise(*content) : ContentSummary(); });
}

}  // namespace

std::optional<ResourceUse> resource_use(const Operation& operation) {
  // Counts the operands from the last one back. In /F1 12 Tf the font comes before the size, hence
  // the 1 for Tf. Without a name in that place no resource is used, as when scn has only numbers.
  const auto named = [&](std::string_view category, size_t back = 0) -> std::optional<ResourceUse> {
    const auto name = operation.name_operand(back);
    if (!name) return std::nullopt;
    return ResourceUse{category, std::string(*name)};
  };
  switch (operator_key(operation.name)) {
    case operator_key("Tf"): return named("Font", 1);
    case operator_key("Do"): return named("XObject");
    case operator_key("gs"): return named("ExtGState");
    case operator_key("sh"): return named("Shading");
    case operator_key("scn"):
    case operator_key("SCN"): return named("Pattern");
    case operator_key("BDC"): return named("Properties");
    case operator_key("cs"):
    case operator_key("CS"):
      // These names stand for the colour spaces themselves and are not looked up in the resources.
      if (is_one_of(operation.name_operand().value_or(""),
                    {"DeviceGray", "DeviceRGB", "DeviceCMYK", "Pattern"})) {
        return std::nullopt;
      }
      return named("ColorSpace");
    default: return std::nullopt;
  }
}

// Both are kept by their holder too, so that asking again never lexes content that was evicted.
const ContentSummary& summary_of(Context& ctx, const PageView& page) {
  // The key is the address of the view, so pass the element of ctx.pages() itself; a copy would
  // count as another page.
  return *ctx.memo(&page, [&] { return shared_summary(ctx, content_of(ctx, page)); });
}

const ContentSummary& summary_of(Context& ctx, const Stream& stream) {
  return *ctx.memo(identity(stream), [&] { return shared_summary(ctx, content_of(ctx, stream)); });
}

const ContentSummary& summary_of(Context& ctx, const Painted& content) {
  // Content without a stream is that of the page itself, so page must be set whenever stream is
  // null.
  return content.stream ? summary_of(ctx, *content.stream) : summary_of(ctx, *content.page);
}

}  // namespace pdf_compliance::check
