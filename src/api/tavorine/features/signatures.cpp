/*
 * Gives Python two views of a document's signatures, in one result type. The full one runs the
 * cryptographic validation and wraps each result, while the light one reads the signature fields
 * and fills in names and times without checking anything. Both read the engine's document, the
 * file as it was opened, so changes in the editable model play no part.
 */
#include "api/tavorine/features/signatures.h"

#include <fmt/core.h>

#include "api/tavorine/repr.h"
#include "base/support/enum_table.h"
#include "verify/pdf-sign/fields.h"

namespace tavorine {
namespace {

using support::debug_quoted;

// Turns the status into the text that Python sees. It serves both the getter and repr, so the two
// cannot differ. A new status needs an entry in this table.
std::string_view status_name(const PySignatureResult& self) {
  using enum tavorine_sign::ValidationStatus;
  static constexpr support::EnumTable<tavorine_sign::ValidationStatus, std::string_view> kNames = {
      {{Valid, "valid"}, {Invalid, "invalid"}, {Unknown, "unknown"}}};
  return kNames[self.status];
}

std::string repr(const PySignatureResult& self) {
  return fmt::format("SignatureResult(status={}, field_name={}, signer={})",
                     debug_quoted(status_name(self)), debug_quoted(self.field_name),
                     debug_optional(self.signer));
}

// Runs the validation anew on each call, as no result is kept here.
std::vector<PySignatureResult> validate_signatures(const PyDocument& self) {
  return py::wrap_each<PySignatureResult>(tavorine_sign::validate_signatures(self.engine->pdf()));
}

// The cheap counterpart of validate_signatures: no cryptography is run, and the signer is taken
// from the signature dictionary, not from a verified certificate.
std::vector<PySignatureResult> signatures(const PyDocument& self) {
  std::vector<PySignatureResult> results;
  for (const auto& field : tavorine_sign::signature_fields(self.engine->pdf())) {
    // The inner braces fill the wrapped result and the outer ones the Python type around it.
    // Status and reason are not named, so they keep their defaults; Python is promised "unknown"
    // for the status, which makes that default part of the interface.
    results.push_back({{.field_name = field.name,
                        .signer = field.sig_dict.signer_name(),
                        .signing_time = field.sig_dict.signing_time()}});
  }
  return results;
}

}  // namespace

void PySignatureResult::describe(py::Class<PySignatureResult>& c) {
  c.name("SignatureResult", R"(The validation result for a single digital signature.

``Document.validate_signatures`` returns these after a full cryptographic
validation. Those of ``Document.signatures`` hold metadata only, and their
status is always ``"unknown"``.)");
  // Bound to the function and not to the field, so that Python gets a string instead of an enum
  // value.
  c.getter<status_name>("status", R"(``"valid"``, ``"invalid"`` or ``"unknown"``.)");
  c.getter<&PySignatureResult::reason>("reason",
                                       "Why the status is invalid or unknown, else ``None``.");
  c.getter<&PySignatureResult::field_name>("field_name", "Fully qualified signature field name.");
  c.getter<&PySignatureResult::signer>("signer",
                                       "Signer common name (from the certificate), if available.");
  // Python knows this as timestamp, though the member is called signing_time; renaming either side
  // must keep the string.
  c.getter<&PySignatureResult::signing_time>("timestamp",
                                             "Signing timestamp as a string, if available.");
  c.repr<repr>();
}

void add_signature_methods(py::Class<PyDocument>& c) {
  c.method<"validate_signatures($self)", validate_signatures>(
      R"(Cryptographically validate every digital signature in the document.

``"valid"`` means that the whole file is as it was signed with the key of the
embedded certificate. It does not vouch for the signer's name: no chain,
trust, validity period or revocation is checked.

A signature is ``"unknown"`` if anything was appended after it, a later
signature included, or if its format or algorithm is not supported.

Returns
-------
list[SignatureResult])");
  // Bound to the same function as validate_signatures, so a change there reaches both names.
  c.method<"verify_signatures($self)", validate_signatures>(
      "Alias for :meth:`validate_signatures`.");
  c.method<"signatures($self)", signatures>(
      R"(Lightweight list of signatures present in the document.

Nothing is checked: the status is ``"unknown"``, and the signer is whoever the
signature dictionary names.

Returns
-------
list[SignatureResult])");
}

}  // namespace tavorine
