/*
 * Turns the W array of a CIDFont into a map of widths, and finds glyphs by CID in the embedded
 * program, going through CIDToGIDMap where it is a stream. Widths are memoized per array; a
 * CidFont is built anew by its user.
 */
#include "verify/pdf-compliance/check/font/cid_font.h"

#include "base/support/checked.h"
#include "verify/pdf-compliance/check/font/dictionary.h"

namespace pdf_compliance::check {
namespace {

using support::saturate_cast;

// Groups take two forms, "first [widths]" and "first last width". [10 [500 600] 20 22 700] gives
// 500 to CID 10, 600 to 11 and 700 to 20 through 22, and lists 10 and 11.
CidWidths read_widths(const Array& array) {
  constexpr size_t kRangeBytes = 24;
  CidWidths widths;
  const auto to_cid = [&](const Number& number) {
    const int64_t cid = number.as_i64();
    if (cid > kMaxCid && !widths.oversized_cid) widths.oversized_cid = cid;
    return saturate_cast<uint32_t>(cid);
  };
  // Every CID has room, even if given more than once; one list named over and over has not.
  size_t room = size_t{16} * kMaxCid;

  auto elements = array.iter();
  while (const auto element = elements.next()) {
    // Skips anything that cannot start a group, so reading resumes at the next number.
    if (!element->is<Number>()) continue;
    uint32_t cid = to_cid(*element->get_if<Number>());
    const Object second = elements.next().value_or(Object());
    if (const auto* last = second.get_if<Number>()) {
      const uint32_t last_cid = to_cid(*last);
      const auto width = elements.next().value_or(Object()).as<double>();
      spend_memory(kRangeBytes);
      if (width) widths.by_cid.add(cid, last_cid, saturate_cast<int32_t>(*width));
    } else if (const auto* list = second.get_if<Array>()) {
      for (const double width : list->iter<double>()) {
        // The limit also keeps the CID within the 16 bits of `listed`.
        if (cid > kMaxCid || room == 0) break;
        --room;
        spend_memory(kRangeBytes);
        if (width != 0) widths.listed.push_back(cid);
        widths.by_cid.add(cid, cid, saturate_cast<int32_t>(width));
        ++cid;
      }
    }
  }
  // Where ranges overlap, the later one wins.
  widths.by_cid.finish(pdf_font::cmap::Precedence::LastAdded);
  return widths;
}

}  // namespace

const CidWidths& cid_widths(Context& ctx, const Dict& cid_font) {
  return *ctx.memo(identity(cid_font), [&] {
    // Fonts may share the array.
    const Array array = ctx.get<Array>(cid_font, "W").value_or(Array());
    return &ctx.memo(identity(array), [&] { return read_widths(array); });
  });
}

CidFont::CidFont(Context& ctx, const Dict& cid_font) : program_(program_of(ctx, cid_font)) {
  if (program_ && program_->format() == FontProgram::Format::Type1) program_ = nullptr;
  if (!has_subtype(cid_font, "CIDFontType2")) return;
  if (const auto map = ctx.get<Stream>(cid_font, "CIDToGIDMap")) {
    cid_to_gid_ = ctx.decoded(*map);
    // Without a readable map the CIDs cannot be tied to glyphs, so the program is given up too.
    if (!cid_to_gid_) program_ = nullptr;
  } else if (const auto name = ctx.get<Name>(cid_font, "CIDToGIDMap"); name && name != "Identity") {
    program_ = nullptr;
  }
}

std::optional<GlyphId> CidFont::glyph(uint32_t cid) const {
  constexpr uint64_t kWorkPerGlyph = 50;
  spend_work(kWorkPerGlyph);
  if (!cid_to_gid_) return program_->glyph_by_cid(cid);
  // Entries are two bytes, high byte first: CID 5 reads bytes 10 and 11. A map that ends earlier
  // gives nothing.
  const auto entry = support::slice(*cid_to_gid_, uint64_t{cid} * 2, 2);
  if (!entry) return std::nullopt;
  return program_->glyph_by_cid(support::load_big_endian<uint16_t>(entry->data()));
}

}  // namespace pdf_compliance::check
