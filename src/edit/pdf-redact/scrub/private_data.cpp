#include "edit/pdf-redact/scrub/private_data.h"

#include <algorithm>
#include <span>

namespace pdf_redact {
namespace {

using Keys = std::span<const std::string_view>;

// clang-format off
// All that an annotation or a field can have (ISO 32000-2, 12.5, 12.7, 13 and 14.11), without /PA:
// the address to which a link led before the page behind it was captured.
constexpr std::string_view kAnnotationKeys[] = {
    "3DA", "3DB", "3DD", "3DI", "3DU", "3DV", "A", "AA", "AF", "AP", "AS", "AnnotStates", "BE",
    "BM", "BS", "Border", "C", "CA", "CL", "CO", "CP", "Cap", "Contents", "CreationDate", "DA",
    "DS", "DV", "Dest", "ExData", "F", "FS", "FT", "Ff", "FixedPrint", "FontFauxing", "GEO",
    "H", "I", "IC", "IRT", "IT", "InkList", "Kids", "L", "LE", "LL", "LLE", "LLO", "Lang",
    "LastModified", "Lock", "M", "MK", "MN", "MaxLen", "Measure", "Movie", "NM", "Name", "OC",
    "Open", "Opt", "OverlayText", "P", "Parent", "Path", "Popup", "Q", "QuadPoints", "RC",
    "RD", "RO", "RT", "RV", "Rect", "Repeat", "RichMediaContent", "RichMediaSettings", "SV",
    "Sound", "State", "StateModel", "StructParent", "Subj", "Subtype", "Sy", "T", "TI", "TM",
    "TU", "Type", "V", "Version", "Vertices", "ca"};

// Those of ISO 32000-2, 7.5.5, without metadata and what belongs to the old file.
constexpr std::string_view kTrailerKeys[] = {"Encrypt", "ID", "Root", "Size"};

// Those of ISO 32000-2, 7.7.2, without /Perms, as the signatures that it names no longer hold, and
// without /SpiderInfo, the addresses of captured web pages. It can also be the root of the page
// tree.
constexpr std::string_view kCatalogKeys[] = {
    "AA", "AF", "AcroForm", "Collection", "Count", "DPartRoot", "DSS", "Dests", "Extensions",
    "Kids", "Lang", "Legal", "MarkInfo", "Metadata", "Names", "NeedsRendering", "OCProperties",
    "OpenAction", "Outlines", "OutputIntents", "PageLabels", "PageLayout", "PageMode", "Pages",
    "Requirements", "StructTreeRoot", "Threads", "Type", "URI", "Version", "ViewerPreferences"};

// Those of ISO 32000-2, 7.7.3.3, without thumbnail and metadata, and the one by which GeoPDF places
// maps.
constexpr std::string_view kPageKeys[] = {
    "AA", "AF", "Annots", "ArtBox", "B", "BleedBox", "BoxColorInfo", "Contents", "CropBox",
    "DPart", "Dur", "Group", "ID", "LGIDict", "LastModified", "MediaBox", "OutputIntents", "PZ",
    "Parent", "PresSteps", "Resources", "Rotate", "SeparationInfo", "StructParents", "Tabs",
    "TemplateInstantiated", "Trans", "TrimBox", "Type", "UserUnit", "VP"};

// Those of ISO 32000-2, 14.12.4, without the part's metadata.
constexpr std::string_view kDocumentPartKeys[] = {
    "AF", "DParts", "End", "Parent", "Start", "Type"};

// Those of ISO 32000-2, 7.8.3, and the one that interactive forms add.
constexpr std::string_view kResourceKeys[] = {
    "ColorSpace", "Encoding", "ExtGState", "Font", "Pattern", "ProcSet", "Properties", "Shading",
    "XObject"};

// Those of ISO 32000-2, 7.3.8.2 and 8.10.2, without metadata, and of ISO 16612-2.
constexpr std::string_view kFormKeys[] = {
    "AF", "BBox", "DL", "DecodeParms", "F", "FDecodeParms", "FFilter", "Filter", "FormType",
    "GTS_Encapsulated", "GTS_Env", "GTS_Scope", "GTS_XID", "Group", "LastModified", "Length",
    "Matrix", "Measure", "Name", "OC", "OPI", "PtData", "Ref", "Resources", "StructParent",
    "StructParents", "Subtype", "Type"};
// clang-format on

// Anything else may have keys that are not known here.
constexpr std::string_view kPrivateKeys[] = {"Info", "Metadata", "PieceInfo"};

static_assert(std::ranges::is_sorted(kAnnotationKeys) && std::ranges::is_sorted(kTrailerKeys) &&
              std::ranges::is_sorted(kCatalogKeys) && std::ranges::is_sorted(kPageKeys) &&
              std::ranges::is_sorted(kDocumentPartKeys) && std::ranges::is_sorted(kResourceKeys) &&
              std::ranges::is_sorted(kFormKeys));

// All that the object can have, if it is what the file names it. A damaged file can name any object
// in the place of another: a font for the resources of a page, or these for a page.
Keys known_keys(const Lookup& object, Keeper kind) {
  const auto keys_if = [&](std::string_view expected_type, Keys keys) {
    const bool has_any = std::ranges::any_of(*object.dict(), [&](const auto& entry) {
      return std::ranges::binary_search(keys, entry.key.view());
    });
    const bool has_type = object["Type"].name().value_or(expected_type) == expected_type;
    return has_any && has_type ? keys : Keys();
  };
  switch (kind) {
    case Keeper::Annotation: return keys_if("Annot", kAnnotationKeys);
    case Keeper::Catalog: return kCatalogKeys;
    case Keeper::DocumentPart: return keys_if("DPart", kDocumentPartKeys);
    case Keeper::Page: return keys_if("Page", kPageKeys);
    case Keeper::Resources: return keys_if("", kResourceKeys);  // without /Type
    case Keeper::Trailer: return kTrailerKeys;
    case Keeper::Stream: return object["Subtype"].name() == "Form" ? Keys(kFormKeys) : Keys();
    case Keeper::StructureElement: return {};
  }
  return {};
}

}  // namespace

void drop(Document& document, const Lookup& from, std::initializer_list<std::string_view> keys) {
  if (!from.dict()) return;
  Dictionary& dict = document.to_change(from);
  for (const std::string_view key : keys) dict.remove(key);
}

void drop_private_data(Document& document, const Lookup& from, Keeper kind) {
  if (!from.dict()) return;
  const Keys known = known_keys(from, kind);
  std::vector<std::string> keys;
  for (const auto& entry : *from.dict()) {
    const std::string_view key = entry.key.view();
    if (known.empty() ? std::ranges::count(kPrivateKeys, key) != 0
                      : !std::ranges::binary_search(known, key)) {
      keys.emplace_back(key);
    }
  }
  if (keys.empty()) return;
  Dictionary& dict = document.to_change(from);
  for (const std::string& key : keys) dict.remove(key);
}

bool is_annotation_or_field(const Lookup& object) {
  return object.dict() && !known_keys(object, Keeper::Annotation).empty();
}

}  // namespace pdf_redact
