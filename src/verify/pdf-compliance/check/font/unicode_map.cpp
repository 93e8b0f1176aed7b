/*
 * Turns the text of a ToUnicode CMap into a lookup from codes to UTF-16 text. The constructor cuts
 * the text into sections, `read_section` reads the entries of each, and `add` stores a destination
 * and files its index under the range of codes. Lookups go from `by_code_` to `destinations_` by
 * that index, so entries must never be removed or reordered, and the range map must be finished
 * before the first lookup. `unicode_map_of` builds the maps from font dictionaries and shares them
 * through a bounded cache.
 */
#include "verify/pdf-compliance/check/font/unicode_map.h"

#include "base/support/utf.h"
#include "fonts/pdf-font/postscript/scanner.h"
#include "verify/pdf-compliance/check/bounded_cache.h"

namespace pdf_compliance::check {
namespace {

namespace ps = pdf_font::postscript;

// The limit is 128 MiB (128 × 2^20 bytes), measured by `UnicodeMap::memory_size`.
struct UnicodeMaps : BoundedCache<UnicodeMap> {
  UnicodeMaps() : BoundedCache(size_t{128} << 20) {}
};

// <0041> gives 0x41, and so does <41>: the length of a code is not kept. More than 4 bytes would
// not fit the result and count as no code, which ends the section.
std::optional<uint32_t> read_code(ps::Scanner& scanner) {
  const auto string = scanner.parse_string();
  const auto bytes = string ? string->decode() : std::nullopt;
  if (!bytes || bytes->size() > 4) return std::nullopt;
  return support::big_endian_value<uint32_t>(support::as_bytes(*bytes));
}

}  // namespace

UnicodeMap::UnicodeMap(std::string_view text) {
  constexpr std::string_view kOpening = "beginbf";
  for (size_t start = text.find(kOpening); start != std::string_view::npos;) {
    start += kOpening.size();
    const size_t next = text.find(kOpening, start);
    // For the last section `next` is npos, and `substr` cuts the overlong count down to the end of
    // the text.
    const std::string_view section = text.substr(start, next - start);
    for (const std::string_view kind : {"char", "range"}) {
      // Neither word begins the other, so a section is read once at most. One that starts with
      // anything else is skipped.
      if (section.starts_with(kind)) read_section(section.substr(kind.size()), kind == "range");
    }
    start = next;
  }
  by_code_.finish(pdf_font::cmap::Precedence::LastAdded);
}

void UnicodeMap::read_section(std::string_view text, bool has_ranges) {
  ps::Scanner scanner(text);
  // Ends at the first thing that is not a code, normally the closing "endbfchar" or "endbfrange".
  // Entries read before a damaged one stay in the map.
  while (const auto first = read_code(scanner)) {
    const auto last = has_ranges ? read_code(scanner) : first;
    const auto destination = scanner.parse_object();
    if (!last || !destination) return;
    if (const auto* string = std::get_if<ps::String>(&*destination)) {
      add(*first, *last, string->decode().value_or(""));
    } else if (const auto* array = std::get_if<ps::Array>(&*destination)) {
      ps::Scanner elements(array->raw);
      // With <01> <03> [<0041> <0042>], code 1 gets U+0041, code 2 gets U+0042 and code 3 stays
      // unmapped, as the array runs out. The counter has 64 bits because a 32-bit one would wrap
      // and never pass a `last` of 0xFFFFFFFF.
      for (uint64_t code = *first; code <= *last; ++code) {
        const auto element = elements.parse_string();
        if (!element) break;
        add(code, code, element->decode().value_or(""));
      }
    }
  }
}

void UnicodeMap::add(uint32_t first, uint32_t last, std::string bytes) {
  // Keeps every stored text at one unit or more, which `text_of` and `find_any` need when they
  // call `back()`.
  if (bytes.empty() || last < first) return;
  // Pads to whole UTF-16 units at the front, so that <41> is read as U+0041.
  if (bytes.size() % 2 == 1) bytes.insert(0, 1, '\0');
  spend_memory(2 * sizeof(Destination));
  // The index must be taken before the destination is pushed, while the size still equals its
  // position.
  by_code_.add(first, last, destinations_.size());
  destinations_.push_back({support::utf16be_units(support::as_bytes(bytes)), last - first});
}

std::u16string UnicodeMap::text_of(uint32_t code) const {
  const auto match = by_code_.find(code);
  if (!match) return {};
  std::u16string units = destinations_[match->value].units;
  constexpr uint64_t kWorkPerUnit = 12;
  spend_work(kWorkPerUnit * units.size());
  // For <10> <12> <0041>, code 0x12 has offset 2 and gives U+0043. The sum wraps at 16 bits, and
  // the units before the last stay as they are.
  units.back() += match->offset;
  return units;
}

// Tests ranges by arithmetic, without expanding them: a text ending in 0x41 with an extent of 2
// matches 0x41 to 0x43. The units before the last are the same for the whole range, so a plain
// search covers them. It walks the destinations and not the codes, so entries that later ones
// override are searched too.
std::optional<char16_t> UnicodeMap::find_any(std::u16string_view units) const {
  constexpr uint64_t kWorkPerComparison = 4;  // and one for each unit of the text
  for (const auto& [text, extent] : destinations_) {
    spend_work((kWorkPerComparison + text.size()) * units.size());
    for (const char16_t unit : units) {
      const bool is_in_range =
          unit >= text.back() && static_cast<uint32_t>(unit - text.back()) <= extent;
      if (is_in_range || text.find(unit) != std::u16string::npos) return unit;
    }
  }
  return std::nullopt;
}

size_t UnicodeMap::memory_size() const {
  size_t size = by_code_.memory_size();
  for (const Destination& each : destinations_) size += sizeof(each) + 2 * each.units.size();
  return size;
}

std::shared_ptr<const UnicodeMap> unicode_map_of(Context& ctx, const Dict& font) {
  const auto stream = ctx.get<Stream>(font, "ToUnicode");
  if (!stream) return nullptr;
  const auto read = [&] {
    const auto data = decode(*stream);
    return data ? std::make_shared<const UnicodeMap>(support::as_text(*data)) : nullptr;
  };
  // Keyed by the stream and not the font, so fonts that share a ToUnicode stream share one map.
  return ctx.shared<UnicodeMaps>().get(identity(*stream), read,
                                       [](const UnicodeMap& map) { return map.memory_size(); });
}

}  // namespace pdf_compliance::check
