// The CMap of a Type 0 font, and whether its CIDFont is of the same character collection.
#include "fonts/pdf-font/cmap/parse.h"
#include "fonts/pdf-font/postscript/scanner.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/font/cid_font.h"
#include "verify/pdf-compliance/check/font/dictionary.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

namespace ps = pdf_font::postscript;
using pdf_font::cmap::CMapName;

constexpr std::string_view kEmbeddingRule = "6.3.3.3";
constexpr std::string_view kCollectionRule = "6.2.10.3.1";

bool is_identity(std::string_view name) { return name == "Identity-H" || name == "Identity-V"; }

// From PDF/A-2 on, all of ISO 32000-1, Table 118, which lacks the maps from CIDs to Unicode.
bool needs_no_embedding(const Context& ctx, std::string_view name) {
  // PDF/A-1 lets only the two identity maps go without embedding, so 90ms-RKSJ-H is refused there.
  if (ctx.part() == 1) return is_identity(name);
  return CMapName::from_bytes(name).is_predefined() && !name.starts_with("Adobe-");
}

// What the text of an embedded CMap states, even if it is no valid CMap.
struct CMapText {
  std::optional<int32_t> writing_mode;
  std::optional<int32_t> oversized_cid;
};

// Looks at each number together with the object just before it, without regard to the operators
// around them. "/WMode 1 def" gives writing mode 1, and "<8140> 70000" gives the oversized CID
// 70000. The first find of each kind is kept.
CMapText scan_cmap(std::string_view data) {
  CMapText text;
  ps::Scanner scanner(data);
  ps::PsObject previous;
  // Ends at the first object that the scanner cannot supply; what was found before still counts.
  while (const auto object = scanner.parse_object()) {
    if (const auto* number = std::get_if<ps::PsNumber>(&*object)) {
      const int32_t value = number->to_integer();
      const auto* key = std::get_if<ps::Name>(&previous);
      if (key && key->raw == "WMode" && !text.writing_mode) text.writing_mode = value;
      // In both single mappings and ranges, the CID comes right after a code, which is written as
      // a string.
      const bool follows_code = std::holds_alternative<ps::String>(previous);
      if (follows_code && value > int32_t{kMaxCid} && !text.oversized_cid) {
        text.oversized_cid = value;
      }
    }
    previous = *object;
  }
  return text;
}

// Memoized by stream, so fonts that share a CMap scan it once. A stream that cannot be decoded
// gives an empty result, and the callers then report nothing from it.
const CMapText& text_of(Context& ctx, const Stream& cmap) {
  return ctx.memo(identity(cmap), [&] {
    const auto data = ctx.decoded(cmap);
    return data ? scan_cmap(support::as_text(*data)) : CMapText();
  });
}

void check_embedded_cmap(Context& ctx, const FontVisit& visit, const Stream& cmap) {
  if (const auto declared = ctx.get<int64_t>(cmap.dict(), "WMode")) {
    // Silence is no mismatch: both the dictionary and the text must state a writing mode before
    // they are compared.
    if (const auto written = text_of(ctx, cmap).writing_mode; written && *written != *declared) {
      ctx.error(kEmbeddingRule, "Font {} embedded CMap /WMode mismatch: dict={} stream={}",
                visit.name, *declared, *written);
    }
  }
  // UseCMap may be a stream or a name. A stream is judged by its own CMapName, and one without
  // such a name is passed over. The slash in the message marks the case where UseCMap itself is
  // the name.
  const auto parent = ctx.get<Stream>(cmap.dict(), "UseCMap");
  const auto name =
      parent ? ctx.get<Name>(parent->dict(), "CMapName") : ctx.get<Name>(cmap.dict(), "UseCMap");
  if (name && !needs_no_embedding(ctx, *name)) {
    ctx.error(kEmbeddingRule, "Font {} CMap /UseCMap references non-standard CMap {}{}", visit.name,
              parent ? "" : "/", display_name(*name));
  }
}

// Entries that are missing or of the wrong type stay empty, which the comparisons take as nothing
// to disagree with.
struct Collection {
  std::optional<String> registry;
  std::optional<String> ordering;
  std::optional<int64_t> supplement;
};

std::optional<Collection> declared_collection(Context& ctx, const Dict& holder) {
  const auto info = ctx.get<Dict>(holder, "CIDSystemInfo");
  if (!info) return std::nullopt;
  return Collection{ctx.get<String>(*info, "Registry"), ctx.get<String>(*info, "Ordering"),
                    ctx.get<int64_t>(*info, "Supplement")};
}

// Gives an empty collection if Encoding is no stream or its CMap has no CIDSystemInfo, so that
// comparing it reports nothing.
Collection embedded_collection(Context& ctx, const Dict& font) {
  const auto cmap = ctx.get<Stream>(font, "Encoding");
  return cmap ? declared_collection(ctx, cmap->dict()).value_or(Collection()) : Collection();
}

// Without a supplement: that depends on the edition of the CMap, which the file does not name.
Collection predefined_collection(std::string_view name) {
  const auto cmap = pdf_font::cmap::load(CMapName::from_bytes(name));
  if (!cmap || !cmap->metadata().character_collection) return {};
  // Only these four families are turned back into strings. A CMap of another family gives an empty
  // collection and is not compared. For 90ms-RKSJ-H the result is Adobe and Japan1.
  for (const std::string_view ordering : {"Japan1", "GB1", "CNS1", "Korea1"}) {
    if (cmap->metadata().character_collection->family ==
        pdf_font::cmap::CidFamily::from_registry_ordering("Adobe", ordering)) {
      return {String("Adobe"), String(ordering), std::nullopt};
    }
  }
  return {};
}

// Calls `report(key, of_cmap, of_font)` if both have the entry and disagree.
template <typename Report>
void compare(std::string_view key, const std::optional<String>& of_cmap,
             const std::optional<String>& of_font, Report report) {
  // The CMap's value always goes first, so a callback whose message names the font first has to
  // swap them.
  if (of_cmap && of_font && of_cmap != of_font) report(key, of_cmap->view(), of_font->view());
}

void check_compatible(Context& ctx, const FontVisit& visit, const Collection& cmap,
                      const Collection& font) {
  const auto report = [&](auto key, auto of_cmap, auto of_font) {
    ctx.error_at(kCollectionRule, visit.page.location,
                 "CIDSystemInfo {} mismatch: CMap='{}', CIDFont='{}' in font {}", key, of_cmap,
                 of_font, visit.name);
  };
  compare("Ordering", cmap.ordering, font.ordering, report);
  compare("Registry", cmap.registry, font.registry, report);
  // A CIDFont may have a lower supplement than its CMap but not a higher one: 6 against 4 is
  // reported, 4 against 6 is not. An empty optional compares as less than any value, so a font
  // without a supplement fails the test and is not dereferenced below.
  if (ctx.part() >= 2 && cmap.supplement && font.supplement > cmap.supplement) {
    ctx.error_at(kCollectionRule, visit.page.location,
                 "CIDFont Supplement ({}) > CMap Supplement ({}) for font {}", *font.supplement,
                 *cmap.supplement, visit.name);
  }
}

}  // namespace

void check_cmap_embedding(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    if (!has_subtype(visit.font, "Type0")) return;
    // An embedded CMap is checked for consistency whatever its name; only one given by name has to
    // be among those that need no embedding.
    if (const auto cmap = ctx.get<Stream>(visit.font, "Encoding")) {
      return check_embedded_cmap(ctx, visit, *cmap);
    }
    const auto name = ctx.get<Name>(visit.font, "Encoding");
    if (name && !needs_no_embedding(ctx, *name)) {
      ctx.error(kEmbeddingRule, "Type0 font {} uses non-standard CMap {} that must be embedded",
                visit.name, display_name(*name));
    }
  });
}

void check_cidsysteminfo_compat(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    if (!has_subtype(visit.font, "Type0")) return;
    const auto name = ctx.get<Name>(visit.font, "Encoding");
    // A named CMap has no dictionary here to read, so its collection comes from the predefined
    // data instead.
    const Collection cmap =
        name ? predefined_collection(*name) : embedded_collection(ctx, visit.font);
    for (const Dict& cid_font : descendants(ctx, visit.font)) {
      const auto font = declared_collection(ctx, cid_font);
      // A CIDFont without CIDSystemInfo is skipped before either error can arise.
      if (!font) continue;
      if (name && !needs_no_embedding(ctx, *name)) {
        ctx.error_at(kCollectionRule, visit.page.location,
                     "Font {} uses non-embedded CMap '{}'; CIDSystemInfo cannot be verified",
                     visit.name, display_name(*name));
      }
      // A CIDToGIDMap stream exempts the CIDFont from the comparison. The name Identity does not,
      // since only a stream is looked for.
      if (!ctx.get<Stream>(cid_font, "CIDToGIDMap")) check_compatible(ctx, visit, cmap, *font);
    }
  });
}

// Compares embedded CMaps only, and unlike check_cidsysteminfo_compat it neither exempts fonts
// with a CIDToGIDMap stream nor looks at supplements. One mismatch can therefore be reported by
// both checks, in different words.
void check_cidsystem_info_consistency(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    if (!has_subtype(visit.font, "Type0")) return;
    const auto report = [&](auto key, auto of_cmap, auto of_font) {
      ctx.error_at(kCollectionRule, visit.page.location,
                   "Font {0}: CIDFont {1} ({2}) != CMap {1} ({3})", visit.name, key,
                   display_name(of_font), display_name(of_cmap));
    };
    const Collection cmap = embedded_collection(ctx, visit.font);
    for (const Dict& cid_font : descendants(ctx, visit.font)) {
      const Collection font = declared_collection(ctx, cid_font).value_or(Collection());
      compare("Registry", cmap.registry, font.registry, report);
      compare("Ordering", cmap.ordering, font.ordering, report);
    }
  });
}

void check_cid_value_limit(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    for (const Dict& cid_font : descendants(ctx, visit.font)) {
      if (const auto cid = cid_widths(ctx, cid_font).oversized_cid) {
        // Leaves the whole visit, so a font gets at most one error here and its CMap is not
        // scanned once a width array is at fault.
        return ctx.error_at("6.1.13", visit.page.location,
                            "CID value ({}) exceeded 65535 in font {}", *cid, visit.name);
      }
    }
    const auto cmap = ctx.get<Stream>(visit.font, "Encoding");
    if (const auto cid = cmap ? text_of(ctx, *cmap).oversized_cid : std::nullopt) {
      ctx.error_at("6.1.13", visit.page.location, "CMap CID value ({}) exceeds 65535 in font {}",
                   *cid, visit.name);
    }
  });
}

}  // namespace pdf_compliance::check
