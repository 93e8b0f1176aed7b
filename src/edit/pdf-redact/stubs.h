// The streams that take the place of ToUnicode maps on redacted pages.
#pragma once

#include <unordered_map>

#include "edit/pdf-redact/error.h"
#include "edit/pdf-redact/model.h"
#include "edit/pdf-redact/plan/shown_texts.h"
#include "edit/pdf-redact/replaced_maps.h"

namespace pdf_redact {

// Whether a /ToUnicode value is marked as a stub, and really is one.
bool is_stub(const Lookup& to_unicode);

// What to read in place of a font's stub: the map it replaced, or Null if that is not known.
// Nothing for a font without a stub.
std::optional<Object> map_behind_stub(const Lookup& font, const ReplacedMaps& replaced_maps);

// Those of the font's /ToUnicode. `name` only names the font in an error.
Result<tounicode::TounicodeCodes> codes_of_map(const Lookup& font, std::string_view name);

// Adds the maps that take the place of others. Borrows both arguments.
class StubMaker {
 public:
  StubMaker(Document& document, const ShownTexts& shown_texts)
      : document_(document), shown_texts_(shown_texts) {}

  // A stub, or the texts that the font still needs to be drawn. Nothing if it needs no map any
  // more. `name` only names the font in an error.
  Result<std::optional<ObjectId>> map_for(const Lookup& font, std::string_view name);

  ReplacedMaps replaced_maps() && { return std::move(replaced_maps_); }

 private:
  Document& document_;
  const ShownTexts& shown_texts_;
  std::unordered_map<const Stream*, ObjectId> stubs_;  // by the map that each replaces
  ReplacedMaps replaced_maps_;
};

}  // namespace pdf_redact
