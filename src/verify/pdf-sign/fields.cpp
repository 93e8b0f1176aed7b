/*
 * Collects the signature dictionaries of a document. The fields of the form are walked first, each
 * taking over from its parent what it does not state itself. If that yields no signature, all the
 * objects are searched for dictionaries that look like one. A document whose form is missing or
 * has no /Fields array is not searched.
 */
#include "verify/pdf-sign/fields.h"

#include <map>

#include "edit/pdf-forms/field_walk.h"
#include "model/pdf-syntax/object/text_string.h"

namespace tavorine_sign {
namespace {

using namespace pdf_syntax;

// What a field hands down to its kids.
struct Lineage {
  // An index into the list of fields walked so far, which stays good when the list grows.
  std::optional<size_t> parent;
  std::optional<std::string> partial_name;
  bool is_signature;
};

// Builds the name from the root down. A field without /T adds nothing: "Form", an unnamed kid and
// its kid "Sig" give "Form.Sig".
std::string qualified_name(std::span<const Lineage> fields, size_t index) {
  const Lineage& field = fields[index];
  if (!field.parent) return field.partial_name.value_or("");
  const std::string name = qualified_name(fields, *field.parent);
  return field.partial_name ? name + '.' + *field.partial_name : name;
}

std::vector<SignatureInfo> collect_sig_fields(const XRef& xref, const Dict& acroform) {
  std::vector<SignatureInfo> signatures;
  std::vector<Lineage> fields;
  // A signature is a long string: many fields that share one must not each read it.
  std::map<ObjRef, std::optional<Dict>> values;
  const auto value_of = [&](const Dict& field) {
    const auto ref = field.get_ref("V");
    if (!ref) return field.get<Dict>("V");
    // A value that could not be read is remembered as well, so it is not tried again.
    const auto [entry, is_new] = values.try_emplace(*ref);
    if (is_new) entry->second = xref.get<Dict>(*ref);
    return entry->second;
  };

  tavorine_forms::walk_fields(xref, acroform, [&](const tavorine_forms::WalkedField& field) {
    const auto type = field.dict.get<Name>("FT");
    // The field's own /FT wins over the inherited one. A root without /FT is no signature.
    const bool is_signature =
        type ? type == "Sig" : field.parent && fields[*field.parent].is_signature;
    // Fields of other types are added too, because the parent indices count every field walked.
    fields.push_back({field.parent, text_entry(field.dict, "T"), is_signature});
    // A signature field without a /V dictionary is unsigned and gives no entry.
    if (const auto value = is_signature ? value_of(field.dict) : std::nullopt) {
      signatures.push_back(
          {qualified_name(fields, fields.size() - 1), SigDict(*value), field.dict});
    }
  });
  return signatures;
}

std::vector<SignatureInfo> scan_for_signatures(const Pdf& pdf) {
  std::vector<SignatureInfo> signatures;
  for (const auto& [id, object] : pdf.objects(ObjectOrder::Numeric)) {
    const auto* dict = object.get_if<Dict>();
    if (dict && dict->get<Array>("ByteRange") && dict->contains_key("Contents") &&
        dict->get<Name>("SubFilter")) {
      signatures.push_back({"Signature1", SigDict(*dict), *dict});
    }
  }
  return signatures;
}

}  // namespace

std::vector<SignatureInfo> signature_fields(const Pdf& pdf) {
  const auto acroform = pdf.xref().catalog().get<Dict>("AcroForm");
  if (!acroform || !acroform->get<Array>("Fields")) return {};
  std::vector<SignatureInfo> signatures = collect_sig_fields(pdf.xref(), *acroform);
  if (signatures.empty()) return scan_for_signatures(pdf);
  return signatures;
}

}  // namespace tavorine_sign
