/*
 * Splits shown strings into codes and, for Type 0 fonts, maps each code to a CID. The constructor
 * gathers the chain of CMaps with the font's own first; code_length and cid_of search it in that
 * order, so a CMap takes precedence over those it builds on.
 */
#include "verify/pdf-compliance/check/font/code_reader.h"

#include "fonts/pdf-font/cmap/parse.h"
#include "verify/pdf-compliance/check/font/dictionary.h"

namespace pdf_compliance::check {
namespace {

namespace cmap = pdf_font::cmap;

// Also ends a UseCMap chain that leads back to itself. A longer chain is cut off here, not
// rejected.
constexpr size_t kMaxChain = 8;
// Each code is tried against all of them.
constexpr size_t kMaxCodespaceRanges = 256;
constexpr size_t kMaxCodeLength = 4;

cmap::SharedCMap load_cmap(Context& ctx, const Object& source) {
  if (const auto* name = source.get_if<Name>()) {
    return cmap::load(cmap::CMapName::from_bytes(*name));
  }
  const auto* stream = source.get_if<Stream>();
  if (!stream) return nullptr;
  return ctx.memo(identity(*stream), [&] {
    const auto data = ctx.decoded(*stream);
    constexpr size_t kParsedBytesPerByte = 4;
    spend_memory(data ? kParsedBytesPerByte * data->size() : 0);
    const cmap::SharedCMap parsed = data ? cmap::parse_inner(*data) : nullptr;
    // Too many ranges count as an unreadable CMap.
    return parsed && parsed->codespace_ranges().size() <= kMaxCodespaceRanges ? parsed : nullptr;
  });
}

uint32_t to_code(Bytes bytes) { return support::big_endian_value<uint32_t>(bytes); }

}  // namespace

const CodeReader& CodeReader::of(Context& ctx, const Dict& font) {
  return ctx.memo(identity(font), [&] { return CodeReader(ctx, font); });
}

CodeReader::CodeReader(Context& ctx, const Dict& font) : is_composite_(has_subtype(font, "Type0")) {
  if (!is_composite_) return;
  for (auto source = ctx.get(font, "Encoding"); source && cmaps_.size() < kMaxChain;) {
    cmaps_.push_back(load_cmap(ctx, *source));
    if (!cmaps_.back()) {
      // One unreadable link empties the chain, and read() then visits nothing instead of reporting
      // CIDs from half a mapping.
      cmaps_.clear();
      return;
    }
    // A CMap given by name ends the chain, as it has no dictionary here.
    const auto stream = source->as<Stream>();
    source = stream ? ctx.get(stream->dict(), "UseCMap") : std::nullopt;
  }
}

void CodeReader::read(std::string_view text,
                      support::FunctionRef<void(ShownCode code)> visit) const {
  Bytes rest = support::as_bytes(text);
  if (!is_composite_) {
    for (const uint8_t byte : rest) visit({.code = byte});
    return;
  }
  while (!rest.empty() && !cmaps_.empty()) {
    const size_t length = code_length(rest);
    const uint32_t code = to_code(rest.first(length));
    visit({code, cid_of(code, length)});
    rest = rest.subspan(length);
  }
}

// The shortest match wins. With code spaces 00-7F and 8140-9FFC, the bytes 81 40 fail at length 1
// and match at 2. The text must not be empty: the length would be 0 and read() would not advance.
size_t CodeReader::code_length(Bytes text) const {
  constexpr uint64_t kWorkPerCMap = 10;
  constexpr uint64_t kWorkPerRange = 2;
  for (size_t length = 1; length <= std::min(text.size(), kMaxCodeLength); ++length) {
    for (const auto& map : cmaps_) {
      spend_work(kWorkPerCMap + kWorkPerRange * map->codespace_ranges().size());
      if (map->in_codespace(to_code(text.first(length)), length)) return length;
    }
  }
  // The identity CMaps list no code space.
  return std::min<size_t>(text.size(), 2);
}

uint32_t CodeReader::cid_of(uint32_t code, size_t length) const {
  for (const auto& map : cmaps_) {
    if (const auto cid = map->lookup_cid_code(code, length)) return *cid;
  }
  return 0;
}

}  // namespace pdf_compliance::check
