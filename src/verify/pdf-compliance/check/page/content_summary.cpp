#include "verify/pdf-compliance/check/page/content_summary.h"

#include <array>

#include "base/support/ascii.h"
#include "verify/pdf-compliance/check/content.h"
#include "verify/pdf-compliance/check/lookup.h"
#include "verify/pdf-compliance/check/structure/text_values.h"

namespace pdf_compliance::check {
namespace {

constexpr size_t kMaxInlineImages = 200;

// An operator of up to three bytes as one number, which is quicker to compare. 0 if it is longer.
constexpr uint32_t code_of(std::string_view name) {
  if (name.size() > 3) return 0;
  uint32_t code = 0;
  for (const uint8_t c : name) code = code << 8 | c;
  return code;
}

// ISO 32000-1, table A.1.
constexpr auto kDefinedOperators = [] {
  constexpr std::string_view kNames[] = {
      "w",  "J",  "j",  "M",  "d",  "ri", "i",  "gs",  "q",   "Q",   "cm",  "m",  "l",  "c",  "v",
      "y",  "h",  "re", "S",  "s",  "f",  "F",  "f*",  "B",   "B*",  "b",   "b*", "n",  "W",  "W*",
      "BT", "ET", "Tc", "Tw", "Tz", "TL", "Tf", "Tr",  "Ts",  "Td",  "TD",  "Tm", "T*", "Tj", "TJ",
      "'",  "\"", "d0", "d1", "CS", "cs", "SC", "SCN", "sc",  "scn", "G",   "g",  "RG", "rg", "K",
      "k",  "sh", "BI", "ID", "EI", "Do", "MP", "DP",  "BMC", "BDC", "EMC", "BX", "EX"};
  std::array<uint32_t, std::size(kNames)> codes{};
  std::transform(std::begin(kNames), std::end(kNames), codes.begin(), code_of);
  std::sort(codes.begin(), codes.end());
  return codes;
}();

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
    switch (const uint32_t code = code_of(operation.name)) {
      case code_of("q"): summary.deepest_save = std::max(summary.deepest_save, ++save_depth); break;
      case code_of("Q"): --save_depth; break;
      case code_of("DP"): add_property_list(summary, operation.operands); break;
      case code_of("BDC"): add_property_list(summary, operation.operands); [[fallthrough]];
      case code_of("BMC"):
        if (summary.open_marked_content >= 0) ++summary.open_marked_content;
        break;
      case code_of("EMC"): --summary.open_marked_content; break;
      case code_of("BI"):
        if (++inline_images <= kMaxInlineImages) add_inline_image(summary, operation);
        break;
      default:
        summary.has_undefined_operator |=
            !std::binary_search(kDefinedOperators.begin(), kDefinedOperators.end(), code);
    }
  }
  spend_memory((summary.resources.size() + summary.invalid_languages.size()) * 96);
  return summary;
}

const ContentSummary* shared_summary(Context& ctx, const std::shared_ptr<const Content>& content) {
  return &ctx.memo(content ? content->id() : nullptr,
                   [&] { return content ? summarise(*content) : ContentSummary(); });
}

}  // namespace

std::optional<ResourceUse> resource_use(const Operation& operation) {
  const auto named = [&](std::string_view category, size_t back = 0) -> std::optional<ResourceUse> {
    const auto name = operation.name_operand(back);
    if (!name) return std::nullopt;
    return ResourceUse{category, std::string(*name)};
  };
  switch (code_of(operation.name)) {
    case code_of("Tf"): return named("Font", 1);
    case code_of("Do"): return named("XObject");
    case code_of("gs"): return named("ExtGState");
    case code_of("sh"): return named("Shading");
    case code_of("scn"):
    case code_of("SCN"): return named("Pattern");
    case code_of("BDC"): return named("Properties");
    case code_of("cs"):
    case code_of("CS"):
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
  return *ctx.memo(&page, [&] { return shared_summary(ctx, content_of(ctx, page)); });
}

const ContentSummary& summary_of(Context& ctx, const Stream& stream) {
  return *ctx.memo(identity(stream), [&] { return shared_summary(ctx, content_of(ctx, stream)); });
}

}  // namespace pdf_compliance::check
