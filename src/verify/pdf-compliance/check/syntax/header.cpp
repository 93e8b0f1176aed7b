// The first lines of the file, and the version that the catalog claims.
#include "base/support/ascii.h"
#include "verify/pdf-compliance/check/checks.h"

namespace pdf_compliance::check {
namespace {

using support::is_ascii_digit;

constexpr std::string_view kHeaderRule = "6.1.2";
constexpr std::string_view kSignature = "%PDF-";
constexpr size_t kBinaryCommentWindow = 512;

bool starts_with_binary_comment(std::string_view text) {
  // The parameter type matters: where char is signed, bytes from 128 up would be negative and fail
  // the comparison.
  const auto is_high = [](uint8_t c) { return c >= 128; };
  // The end pointer is one past text[4], so four bytes after the percent sign are tested. The size
  // check keeps them in range.
  return text.size() >= 5 && text[0] == '%' && std::all_of(&text[1], &text[4] + 1, is_high);
}

bool has_binary_comment(std::string_view text) {
  // Tries each position, not just line starts. The comment must lie wholly within the window that
  // the caller has cut.
  for (; !text.empty(); text.remove_prefix(1)) {
    if (starts_with_binary_comment(text)) return true;
  }
  return false;
}

std::string_view version_text(std::string_view after_signature) {
  constexpr std::string_view kBlanks = " \t\v\f";
  const std::string_view line = after_signature.substr(0, after_signature.find_first_of("\r\n"));
  std::string_view text = display_name(line.substr(0, 7));
  // If there are only blanks, the search returns npos and the minimum removes the whole text. In
  // the next line npos + 1 wraps to 0, with the same result.
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

void check_version(Context& ctx, std::string_view text) {
  if (text.size() < 4) return;
  // The character after the minor version must not be a digit: "1.7" and a line end pass, "1.75"
  // and "1,7" do not.
  if (!is_ascii_digit(text[0]) || text[1] != '.' || !is_ascii_digit(text[2]) ||
      is_ascii_digit(text[3])) {
    ctx.error(kHeaderRule, "File header version '{}' does not match %PDF-M.N pattern",
              version_text(text));
  }
  // Any minor version is accepted, so "2.1" passes. A malformed version such as "1.75" gets both
  // findings.
  if (ctx.part() == 4 && text[0] != '2') {
    ctx.error(kHeaderRule, "PDF/A-4 requires %PDF-2.0 header, found '{}'", version_text(text));
  }
}

}  // namespace

void check_file_header(Context& ctx) {
  const std::string_view head = support::as_text(ctx.file()).substr(0, kBinaryCommentWindow);
  if (!head.starts_with(kSignature)) {
    return ctx.error(kHeaderRule, "File does not start with %PDF- header");
  }

  check_version(ctx, head.substr(kSignature.size()));
  if (!has_binary_comment(head)) {
    ctx.error(kHeaderRule,
              "Missing binary comment (% followed by 4+ bytes >= 128) in first 512 bytes");
  }
}

void check_catalog_version_pdfa4(Context& ctx) {
  const auto version = ctx.get<Name>(ctx.catalog(), "Version");
  if (!version) return;
  const std::string_view text = *version;
  // The length is part of the pattern: "2.0" passes, "2.10" does not.
  if (text.size() != 3 || !text.starts_with("2.") || !is_ascii_digit(text[2])) {
    ctx.error("6.1.12", "Catalog Version key '{}' does not match required pattern '2.n'",
              display_name(text));
  }
}

}  // namespace pdf_compliance::check
