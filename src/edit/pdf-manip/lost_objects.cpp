/*
 * Compares the cross-reference table with the objects that the model holds, and reports the first
 * absent member of an object stream that is both referred to and readable through a second parse
 * of the file. The check of the table comes first, so a file that lacks no member is not opened
 * again.
 */
#include "edit/pdf-manip/lost_objects.h"

#include <fmt/core.h>

#include <set>

#include "edit/pdf-manip/object_graph.h"
#include "model/pdf-syntax/pdf.h"

namespace pdf_manip {
namespace {

std::set<ObjectId> missing_members(const Document& document) {
  std::set<ObjectId> missing;
  for (const auto& [number, entry] : document.reference_table.entries()) {
    const bool is_member =
        std::holds_alternative<tavorine_morsane::xref_entry::InObjectStream>(entry);
    if (is_member && !document.objects.contains({number})) missing.insert({number});
  }
  return missing;
}

std::set<ObjectId> referred_to(const Document& document, const std::set<ObjectId>& ids) {
  std::set<ObjectId> found;
  const auto note = [&](const Object& value) {
    const auto* id = value.get_if<ObjectId>();
    if (id != nullptr && ids.contains(*id)) found.insert(*id);
  };
  // The trailer is no object of its own, so its references need a pass apart from the reachable
  // objects.
  for (const auto& entry : document.trailer) for_each_value(entry.value, note);
  for (const ObjectId id : reachable_objects(document)) {
    for_each_value(document.objects.at(id), note);
  }
  return found;
}

}  // namespace

std::optional<std::string> describe_lost_object(const Document& document,
                                                const pdf_syntax::PdfData& file,
                                                std::string_view password) {
  const std::set<ObjectId> missing = missing_members(document);
  if (missing.empty()) return std::nullopt;
  const auto pdf = pdf_syntax::Pdf::open(file, password);
  if (!pdf) return std::nullopt;
  for (const ObjectId id : referred_to(document, missing)) {
    // Members of object streams have generation 0. One that reads as null here is not reported,
    // since a dangling reference means null as well.
    const auto object = pdf->xref().get({static_cast<int32_t>(id.number), 0});
    if (object && !object->is_null()) {
      return fmt::format("object {} lies in a damaged object stream", id.number);
    }
  }
  return std::nullopt;
}

}  // namespace pdf_manip
