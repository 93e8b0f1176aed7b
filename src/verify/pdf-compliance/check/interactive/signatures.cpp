// Signature values, and the permissions that they certify.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/graph.h"
#include "verify/pdf-compliance/check/interactive/fields.h"
#include "verify/pdf-compliance/check/lookup.h"
#include "verify/pdf-compliance/check/resources.h"

namespace pdf_compliance::check {
namespace {

// The values of the signature fields, in the order of form_fields. A field without a dictionary as
// its value has not been signed and adds nothing, so the callers need no test for it.
std::vector<Dict> signature_values(Context& ctx) {
  std::vector<Dict> values;
  for (const Field& field : form_fields(ctx)) {
    if (ctx.get<Name>(field.dict, "FT") != "Sig") continue;
    if (auto value = ctx.get<Dict>(field.dict, "V")) values.push_back(*std::move(value));
  }
  return values;
}

// A signature covers the revision that it was added with, and not the updates after it.
bool is_end_of_revision(Bytes file, int64_t position) {
  // The cast turns a negative position into a huge one, -1 into 2^64 - 1, which lies beyond the
  // end of any file.
  const auto revision = support::slice(file, 0, static_cast<uint64_t>(position));
  if (!revision) return false;
  std::string_view text = support::as_text(*revision);
  // Takes off one end of line at most, be it LF, CR or CR LF. The LF has to go first, since in CR
  // LF it hides the CR.
  if (text.ends_with('\n')) text.remove_suffix(1);
  if (text.ends_with('\r')) text.remove_suffix(1);
  // The slice is measured untrimmed, so a range that reaches the last byte of the file passes
  // whatever that byte is. A shorter one has to stop right after an end-of-file marker.
  return revision->size() == file.size() || text.ends_with("%%EOF");
}

}  // namespace

void check_signature_restrictions(Context& ctx) {
  for (const Dict& signature : signature_values(ctx)) {
    const auto handler = ctx.get<Name>(signature, "Filter");
    // An absent handler passes without a word, and an unusual one is only a warning.
    if (handler && !is_one_of(*handler, {"Adobe.PPKLite", "Adobe.PPKMS", "Entrust.PPKEF"})) {
      ctx.warning("6.10", "Signature handler '{}' may not be standard", display_name(*handler));
    }
    if (!ctx.get<Array>(signature, "ByteRange")) {
      ctx.error("6.10", "Signature value missing /ByteRange");
    }
  }
}

void check_sig_byterange_coverage(Context& ctx) {
  for (const Dict& signature : signature_values(ctx)) {
    // A missing array becomes an empty one, and is skipped below for not having four numbers. That
    // it is missing is reported by check_signature_restrictions.
    const auto range =
        ctx.get<Array>(signature, "ByteRange").value_or(Array()).to_vector<int64_t>();
    if (range.size() != 4) continue;
    if (range[0] != 0) {
      ctx.error("6.4.3", "Signature ByteRange does not start at 0 (starts at {})", range[0]);
    }
    // The end of the second range. A sum that overflows is clamped to the end of the number range
    // that it ran towards: with a negative offset it can only have run below the minimum, else
    // above the maximum. Neither is a position in a file, so the error follows and shows the
    // clamped number.
    const int64_t end = support::checked_add<int64_t>(range[2], range[3])
                            .value_or(range[2] < 0 ? INT64_MIN : INT64_MAX);
    if (is_end_of_revision(ctx.file(), end)) continue;
    ctx.error("6.4.3", "Signature ByteRange does not cover entire file: b2+l2={} but file_size={}",
              end, ctx.file().size());
  }
}

void check_docmdp_signature_restriction(Context& ctx) {
  const auto permissions = ctx.get<Dict>(ctx.catalog(), "Perms");
  // The restriction depends on the certifying entry; a null one counts as absent, and the digest
  // keys are then allowed.
  if (!permissions || !has_value(ctx, *permissions, "DocMDP")) return;
  for (const Dict& signature : signature_values(ctx)) {
    for (const Dict& reference : linked_dicts(ctx, signature, "Reference")) {
      for (const std::string_view key : {"DigestLocation", "DigestMethod", "DigestValue"}) {
        // The key is forbidden whatever its value, so a null counts here. Each of the three keys
        // gives an error of its own.
        if (!reference.contains_key(key)) continue;
        ctx.error("6.1.12", "Signature Reference dict contains /{} with DocMDP present", key);
      }
    }
  }
}

void check_perms_dict(Context& ctx) {
  for (const auto& [key, value] : entries<Object>(ctx, ctx.catalog(), "Perms")) {
    if (is_one_of(key, {"DocMDP", "UR3"})) continue;
    ctx.error(ctx.part() == 4 ? "6.1.11" : "6.1.12",
              "Catalog /Perms contains invalid key /{} (only /DocMDP allowed)", display_name(key));
  }
}

}  // namespace pdf_compliance::check
