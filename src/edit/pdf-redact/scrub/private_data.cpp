#include "edit/pdf-redact/scrub/private_data.h"

#include <algorithm>
#include <span>

namespace pdf_redact {
namespace {

using Keys = std::span<const std::string_view>;

// clang-format off
// All that an annotation or a field can have (ISO 32000-2, 12.5, 12.7, 13 and 14.11).
constexpr std::string_view kAnnotationKeys[] = {
    "3DA", "3DB", "3DD", "3DI", "3DU", "3DV", "A", "AA", "AF", "AP", "AS", "AnnotStates", "BE",
    "BM", "BS", "Border", "C", "CA", "CL", "CO", "CP", "Cap", "Contents", "CreationDate", "DA",
    "DS", "DV", "Dest", "ExData", "F", "FS", "FT", "Ff", "FixedPrint", "FontFauxing", "GEO",
    "H", "I", "IC", "IRT", "IT", "InkList", "Kids", "L", "LE", "LL", "LLE", "LLO", "Lang",
    "LastModified", "Lock", "M", "MK", "MN", "MaxLen", "Measure", "Movie", "NM", "Name", "OC",
    "Open", "Opt", "OverlayText", "P", "PA", "Parent", "Path", "Popup", "Q", "QuadPoints", "RC",
    "RD", "RO", "RT", "RV", "Rect", "Repeat", "RichMediaContent", "RichMediaSettings", "SV",
    "Sound", "State", "StateModel", "StructParent", "Subj", "Subtype", "Sy", "T", "TI", "TM",
    "TU", "Type", "V", "Version", "Vertices", "ca"};
// clang-format on

// Anything else may have keys that are not known here.
constexpr std::string_view kPrivateKeys[] = {"Info", "Metadata", "PieceInfo", "Thumb"};

static_assert(std::ranges::is_sorted(kAnnotationKeys));

Keys known_keys(Keeper kind) { return kind == Keeper::Annotation ? Keys(kAnnotationKeys) : Keys(); }

}  // namespace

void drop_private_data(Document& document, const Lookup& from, Keeper kind) {
  if (!from.dict()) return;
  const Keys known = known_keys(kind);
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

}  // namespace pdf_redact
