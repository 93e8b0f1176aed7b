/*
 * Compares the CharSet and CIDSet lists of subset fonts with the glyphs in their programs and with
 * the text on the pages. The checks that take a FontVisit look for glyphs that a list leaves out;
 * the two coverage checks go through the pages and look for shown codes that have no glyph or are
 * not listed. Parsed lists and verdicts are memoised in the context, so a font or showing that
 * many pages share is judged once, though each page gets its own error.
 */
#include "verify/pdf-compliance/check/font/subset.h"

#include <set>

#include "base/support/split.h"
#include "fonts/font-data/glyph_names.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/font/cid_font.h"
#include "verify/pdf-compliance/check/font/dictionary.h"
#include "verify/pdf-compliance/check/font/simple_font.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

using CharSet = std::set<Name, std::less<>>;

// No value means that there is no CharSet, whereas an empty set means one without names. Callers
// treat the two differently outside PDF/A-1.
const std::optional<CharSet>& char_set_of(Context& ctx, const Dict& font) {
  return ctx.memo(identity(font), [&]() -> std::optional<CharSet> {
    const auto text = descriptor_entry<String>(ctx, font, "CharSet");
    if (!text) return std::nullopt;
    CharSet names;
    // The length of 7 is given because the separators end in a NUL, which a plain C string would
    // drop. "/A/B#20C" yields A, then both "B#20C" and "B C".
    for (const std::string_view name : support::split(text->view(), {"/ \t\r\n\f\0", 7})) {
      if (name.empty()) continue;
      // The names are in PDF syntax, but not every producer escapes a "#".
      if (names.emplace(name).second) spend_memory(2 * sizeof(Name));
      names.insert(Name::from_token(support::as_bytes(name)));
    }
    return names;
  });
}

// Accepts the plain form of a name as well, since SimpleFont::glyph may have resolved the code
// through it.
bool lists(const CharSet& names, std::string_view name) {
  return names.contains(Name(name)) || names.contains(Name(font_data::normalized_glyph_name(name)));
}

// The first glyph name of a visible showing for which `is_wrong(code, name)` holds.
template <typename Predicate>
std::optional<std::string> find_name(const SimpleFont& font, const Showing& showing,
                                     Predicate is_wrong) {
  if (!showing.is_visible) return std::nullopt;
  // TextScanner::finish has sorted the codes, so the name that is reported does not depend on the
  // order of drawing.
  for (const ShownCode& shown : showing.codes) {
    const auto name = font.name(shown.code);
    if (name && is_wrong(shown.code, *name)) return std::string(*name);
  }
  return std::nullopt;
}

// PDF/A-1 is content with the glyphs that are shown.
const std::string* unlisted_glyph(Context& ctx, const FontVisit& visit, const CharSet& names) {
  if (ctx.part() == 1) {
    return first_fault(ctx, visit.showings, [&](const Showing& showing) {
      const SimpleFont font(ctx, showing.font);
      return find_name(font, showing, [&](uint8_t code, std::string_view name) {
        // A code without a glyph is no fault of the list; undefined_glyph deals with it.
        return font.glyph(code) && !lists(names, name);
      });
    });
  }
  // The font alone can serve as the key, because `names` is derived from the same font.
  const auto& glyph = ctx.memo(identity(visit.font), [&]() -> std::optional<std::string> {
    const auto program = program_of(ctx, visit.font);
    if (!program) return std::nullopt;
    for (const std::string_view name : program->glyph_names()) {
      if (!names.contains(Name(name))) return std::string(name);
    }
    return std::nullopt;
  });
  return glyph ? &*glyph : nullptr;
}

// The program knows best; CharSet stands in for one that cannot be read.
std::optional<std::string> undefined_glyph(Context& ctx, const Showing& showing) {
  if (!is_type1(showing.font) || !is_subset_name(base_name(showing.font))) return std::nullopt;
  const SimpleFont font(ctx, showing.font);
  const auto& names = char_set_of(ctx, showing.font);
  return find_name(font, showing, [&](uint8_t code, std::string_view name) {
    if (font.can_find_glyphs()) return !font.glyph(code);
    // An empty CharSet proves nothing here; without this test every named code would be reported.
    return names && !names->empty() && !lists(*names, name);
  });
}

// A bitmap with one bit per CID, the highest bit of each byte first.
class CidSet {
 public:
  // Nothing unless the font is a subset and has one.
  static const std::optional<CidSet>& of(Context& ctx, const Dict& cid_font) {
    return ctx.memo(identity(cid_font), [&] {
      const auto stream = descriptor_entry<Stream>(ctx, cid_font, "CIDSet");
      return stream && is_subset_name(base_name(cid_font)) ? std::optional(CidSet(*stream))
                                                           : std::nullopt;
    });
  }

  bool empty() const {
    spend_work(bits_.size());
    // A stream of no bytes counts as empty, just like one of zeros.
    return std::ranges::all_of(bits_, [](uint8_t byte) { return byte == 0; });
  }
  bool contains(uint32_t cid) const {
    // CID 10 is tested in byte 1 with 0x80 >> 2, which is 0x20. CIDs past the end of the data are
    // not in the set.
    return cid / 8 < bits_.size() && (bits_[cid / 8] & 0x80 >> cid % 8) != 0;
  }

 private:
  explicit CidSet(const Stream& stream) {
    // Data that cannot be decoded are taken as they stand, and bytes beyond those needed for
    // kMaxCid are dropped.
    auto data = decode(stream);
    if (!data) data = stream.raw_data().into_vector();
    bits_.assign(data->begin(), data->begin() + std::min<size_t>(data->size(), kMaxCid / 8 + 1));
    spend_memory(bits_.size());
  }

  ByteVector bits_;
};

constexpr uint64_t kWorkPerCid = 4;

// `detail` completes the error message. It views a string literal, so a memoised result stays
// valid.
struct AbsentCid {
  uint32_t cid;
  std::string_view detail;
};

// Finds a CID that has a glyph with an outline but is missing from the set. CIDs listed in the
// widths are tried first, and only then the whole CID range.
std::optional<AbsentCid> unlisted_cid(Context& ctx, const Dict& cid_font, const CidSet& set) {
  const CidFont font(ctx, cid_font);
  if (!font.program()) return std::nullopt;
  const auto is_unlisted = [&](uint32_t cid) {
    spend_work(kWorkPerCid);
    // CID 0 is .notdef and need not be listed. Testing the set first avoids a glyph lookup for the
    // CIDs that it holds.
    const auto glyph = cid == 0 || set.contains(cid) ? std::nullopt : font.glyph(cid);
    return glyph && !font.program()->is_blank(*glyph);
  };
  for (const uint16_t cid : cid_widths(ctx, cid_font).listed) {
    if (is_unlisted(cid)) return AbsentCid{cid, "individually declared in /W array"};
  }
  // Only a charset tells for certain which CIDs a program has (ISO 19005-2, 6.2.11.4.2).
  if (ctx.part() == 1 || !font.program()->is_cid_keyed()) return std::nullopt;
  for (uint32_t cid = 1; cid <= kMaxCid; ++cid) {
    if (is_unlisted(cid)) return AbsentCid{cid, "glyph present in font program"};
  }
  return std::nullopt;
}

std::optional<AbsentCid> absent_cid(Context& ctx, const Showing& showing) {
  if (!showing.is_visible || !has_subtype(showing.font, "Type0")) return std::nullopt;
  for (const Dict& cid_font : descendants(ctx, showing.font)) {
    const CidFont font(ctx, cid_font);
    const auto& set = CidSet::of(ctx, cid_font);
    // An empty set would make every CID absent, so it is passed over. In PDF/A-4 the set counts
    // only when there is no readable program to ask.
    const bool heeds_set = set && !set->empty() && (ctx.part() < 4 || !font.program());
    spend_work(kWorkPerCid * showing.codes.size());
    for (const auto [code, cid] : showing.codes) {
      if (cid == 0) continue;
      if (heeds_set && !set->contains(cid)) return AbsentCid{cid, "CIDSet"};
      if (font.program() && !font.glyph(cid)) return AbsentCid{cid, "the embedded font program"};
    }
  }
  return std::nullopt;
}

}  // namespace

void check_char_set(Context& ctx, const FontVisit& visit) {
  const std::string name = base_name(visit.font, visit.name);
  if (ctx.part() == 4 || !has_subtype(visit.font, "Type1") || !is_subset_name(name)) return;
  const auto& names = char_set_of(ctx, visit.font);
  // PDF/A-1 demands a list with names in it. In later parts a missing one passes, but one that is
  // present gets checked.
  if (ctx.part() == 1 && (!names || names->empty())) {
    ctx.error_at("6.3.5", visit.page.location, "Type1 font subset {} missing or empty /CharSet",
                 name);
  } else if (const std::string* glyph = names ? unlisted_glyph(ctx, visit, *names) : nullptr) {
    // The program can be dereferenced here, since unlisted_glyph finds a name only after reading
    // it.
    ctx.error_at(ctx.part() == 1 ? "6.3.5" : "6.2.11.4.2", visit.page.location,
                 "{} font {}: /CharSet missing '/{}' (glyph present in font program)",
                 program_of(ctx, visit.font)->format_name(), name, *glyph);
  }
}

void check_cid_set(Context& ctx, const FontVisit& visit, const Dict& cid_font) {
  const std::string name = base_name(cid_font);
  if (ctx.part() == 4 || !is_subset_name(name)) return;
  const std::string& location = visit.page.location;
  const auto& set = CidSet::of(ctx, cid_font);
  // The name has already passed as that of a subset, so no value can only mean that the stream is
  // missing.
  if (!set) {
    if (ctx.part() > 1) return;
    return ctx.error_at("6.3.5", location, "Subset CIDFont {} missing required /CIDSet", name);
  }
  if (set->empty()) {
    ctx.error_at("6.3.5", location, "Subset CIDFont {} has empty /CIDSet stream", name);
  }
  // The set's address serves as the key: CidSet::of keeps one set per font, so later visits reuse
  // the verdict of the first.
  if (const auto absent = ctx.memo(&*set, [&] { return unlisted_cid(ctx, cid_font, *set); })) {
    ctx.error_at("6.2.11.4.2", location, "CIDFont {}: CIDSet missing CID {} ({})", name,
                 absent->cid, absent->detail);
  }
}

void check_type1_charset_coverage(Context& ctx) {
  const auto judge = [&](const Showing& showing) { return undefined_glyph(ctx, showing); };
  for (const PageView& page : ctx.pages()) {
    // Stops at the first faulty showing, so a page gets at most one such error.
    if (const std::string* name = first_fault(ctx, showings(ctx, page), judge)) {
      ctx.error_at("6.2.11.4.1", page.location,
                   "Content renders '/{}' which is not defined in the embedded Type1 subset font "
                   "(not in /CharSet)",
                   *name);
    }
  }
}

void check_cidset_content_coverage(Context& ctx) {
  const auto judge = [&](const Showing& showing) { return absent_cid(ctx, showing); };
  for (const PageView& page : ctx.pages()) {
    const AbsentCid* absent = first_fault(ctx, showings(ctx, page), judge);
    if (!absent) continue;
    const auto report = [&](std::string_view rule) {
      ctx.error_at(rule, page.location, "CID 0x{:04X} used in content stream but absent from {}",
                   absent->cid, absent->detail);
    };
    // Parts 2 and 3 report the same CID under two clauses, parts 1 and 4 under one.
    report(ctx.part() == 1 ? "6.3.5" : "6.2.11.4.1");
    if (ctx.part() == 2 || ctx.part() == 3) report("6.2.11.8");
  }
}

}  // namespace pdf_compliance::check
