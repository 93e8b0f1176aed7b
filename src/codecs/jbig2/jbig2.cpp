/*
 * Decodes the segments of one page in order and returns the finished page as an image.
 * Dictionaries, tables and intermediate regions go into stores by segment number, from which later
 * segments fetch them, so a segment has to follow those it refers to. Immediate regions end up on
 * the page, either drawn there directly or combined with it from a bitmap of their own. One Budget
 * runs through all steps of a decode, and the first error ends it. The page is inverted only at
 * the end.
 */
#include "codecs/jbig2/jbig2.h"

#include <map>

#include "codecs/jbig2/decode/halftone.h"
#include "codecs/jbig2/decode/symbol.h"
#include "codecs/jbig2/decode/text.h"

namespace tavorine_jbig2 {
namespace {

// The work of setting up for a segment, and of gathering one of its input symbols.
constexpr uint64_t kSegmentCost = 512;
constexpr uint64_t kSymbolCost = 4;

// An intermediate region with its position, which a later refinement needs to line up with it.
struct RegionBitmap {
  Bitmap bitmap;
  int32_t x;
  int32_t y;
};

// Results by the number of their segment.
template <typename T>
class Store {
 public:
  // Passes a failure on and stores nothing. A second segment of the same number replaces the
  // first.
  Result<> keep(const Segment& segment, Result<T> result) {
    if (!result) return fail(result.error());
    results_.insert_or_assign(segment.segment_number, *std::move(result));
    return {};
  }

  const T* find(uint32_t number) const {
    const auto found = results_.find(number);
    // Points into the map, whose entries stay in place while others are added.
    return found == results_.end() ? nullptr : &found->second;
  }

  const T* find_first_referred(const Segment& segment) const {
    return segment.referred_segments.empty() ? nullptr : find(segment.referred_segments[0]);
  }

 private:
  std::map<uint32_t, T> results_;
};

// Builds the page from its segments.
class DecodeContext {
 public:
  DecodeContext(Bitmap& page, bool default_pixel, Budget& budget)
      : page_(page), default_pixel_(default_pixel), budget_(budget) {}

  Result<> decode(const Segment& segment) {
    TRY(budget_.spend(kSegmentCost));
    Reader reader(segment.data);
    using enum SegmentType;
    switch (segment.segment_type) {
      case Tables: return tables_.keep(segment, HuffmanTable::read_custom(reader, budget_));
      case SymbolDictionary: return symbols_.keep(segment, decode_symbols(segment, reader));
      case PatternDictionary: return patterns_.keep(segment, pattern::decode(reader, budget_));
      case IntermediateTextRegion:
      case ImmediateTextRegion:
      case ImmediateLosslessTextRegion: return decode_text(segment, reader);
      case IntermediateHalftoneRegion:
      case ImmediateHalftoneRegion:
      case ImmediateLosslessHalftoneRegion: return decode_halftone(segment, reader);
      case IntermediateGenericRegion:
      case ImmediateGenericRegion:
      case ImmediateLosslessGenericRegion: return decode_generic(segment, reader);
      case IntermediateGenericRefinementRegion:
      case ImmediateGenericRefinementRegion:
      case ImmediateLosslessGenericRefinementRegion: return decode_refinement(segment, reader);
      // Types without a case draw nothing and leave no result.
      default: return {};
    }
  }

 private:
  struct Inputs {
    Symbols symbols;
    Buffer<const HuffmanTable*> tables;
  };

  Result<Inputs> gather_inputs(const Segment& segment) {
    Inputs inputs{Symbols(budget_), Buffer<const HuffmanTable*>(budget_)};
    // The order counts: symbol IDs run through the dictionaries in the order of reference, and
    // custom tables are taken in theirs. With 3 symbols from the first dictionary, those of the
    // second start at ID 3.
    for (const uint32_t number : segment.referred_segments) {
      if (const auto* table = tables_.find(number)) TRY(inputs.tables.push_back(table));
      if (const auto* dictionary = symbols_.find(number)) {
        // Charged for each reference, since a segment can name a large dictionary at little cost
        // to its own size.
        TRY(budget_.spend(dictionary->exported.size(), kSymbolCost));
        for (const auto& symbol : dictionary->exported) TRY(inputs.symbols.push_back(symbol));
      }
    }
    return inputs;
  }

  Result<symbol::SymbolDictionary> decode_symbols(const Segment& segment, Reader& reader) {
    TRY_ASSIGN(Inputs inputs, gather_inputs(segment));
    TRY_ASSIGN(const auto header, symbol::parse(reader));
    const std::span referred(segment.referred_segments);
    const auto* last = referred.empty() ? nullptr : symbols_.find(referred.back());
    // Only the last segment referred to can hand on statistics, and only if it is a dictionary
    // that retained them; otherwise this is null.
    const auto* retained = last != nullptr && last->retained ? &*last->retained : nullptr;
    return symbol::decode(header, std::move(inputs.symbols), inputs.tables, retained, budget_);
  }

  Result<> decode_text(const Segment& segment, Reader& reader) {
    TRY_ASSIGN(const Inputs inputs, gather_inputs(segment));
    // The inputs are gathered first, as parsing the header takes the number of symbols.
    TRY_ASSIGN(const auto header, text::parse(reader, inputs.symbols.size(), budget_));
    return place(segment, header.region, header.default_pixel, [&](Bitmap& target) {
      return text::decode_into(header, inputs.symbols, inputs.tables, target, budget_);
    });
  }

  Result<> decode_halftone(const Segment& segment, Reader& reader) {
    const auto* dictionary = patterns_.find_first_referred(segment);
    if (dictionary == nullptr) return fail(SegmentError::MissingPatternDictionary);
    TRY_ASSIGN(const auto header, halftone::parse(reader));
    return place(segment, header.region, header.default_pixel, [&](Bitmap& target) {
      return halftone::decode_into(header, *dictionary, target, budget_);
    });
  }

  Result<> decode_generic(const Segment& segment, Reader& reader) {
    TRY_ASSIGN(const auto header,
               generic::parse(reader, segment.length_was_unknown && segment.is_immediate()));
    return place(segment, header.region, false,
                 [&](Bitmap& target) { return generic::decode_into(header, target, budget_); });
  }

  Result<> decode_refinement(const Segment& segment, Reader& reader) {
    using generic_refinement::Reference;
    TRY_ASSIGN(const auto header, generic_refinement::parse(reader));
    const RegionBitmap* region = regions_.find_first_referred(segment);
    // A segment that refers to no stored region refines what the page shows so far.
    const Reference reference =
        region != nullptr ? Reference{region->bitmap, region->x, region->y} : Reference{page_};
    // The page cannot be written while it is read.
    if (region == nullptr) page_untouched_ = false;
    return place(segment, header.region, false, [&](Bitmap& target) {
      return generic_refinement::decode_into(header, reference, target, budget_);
    });
  }

  // Has `draw` fill a region's bitmap, and keeps that or puts it on the page.
  template <typename Draw>
  Result<> place(const Segment& segment, const RegionSegmentInfo& region, bool default_pixel,
                 Draw draw) {
    if (segment.is_immediate()) {
      // Read before it is cleared: at most the first immediate region finds the page blank,
      // whether or not it then draws directly.
      const bool is_first = page_untouched_;
      page_untouched_ = false;
      // Saves a second bitmap of the size of the page.
      if (is_first && replaces_blank_page(region, default_pixel)) return draw(page_);
    }
    TRY_ASSIGN(Bitmap bitmap, Bitmap::create(region.width, region.height, budget_, default_pixel));
    TRY(draw(bitmap));
    if (!segment.is_immediate()) {
      return regions_.keep(segment, RegionBitmap{std::move(bitmap), region.x, region.y});
    }
    return page_.combine(bitmap, region.x, region.y, region.combination_operator, budget_);
  }

  // Whether the region starts out as the blank page does, and combining the two gives the region.
  bool replaces_blank_page(const RegionSegmentInfo& region, bool default_pixel) const {
    if (region.x != 0 || region.y != 0 || region.width != page_.width() ||
        region.height != page_.height() || default_pixel != default_pixel_) {
      return false;
    }
    using enum CombinationOperator;
    const CombinationOperator op = region.combination_operator;
    // Combining must give back the region's pixel r: 0 OR r and 0 XOR r do so on a white page, 1
    // AND r and 1 XNOR r on a black one.
    return op == Replace || (default_pixel ? op == And || op == Xnor : op == Or || op == Xor);
  }

  Bitmap& page_;
  bool default_pixel_;
  // Holds until an immediate region is placed or a refinement takes the page as its reference.
  bool page_untouched_ = true;
  Budget& budget_;
  Store<RegionBitmap> regions_;
  Store<symbol::SymbolDictionary> symbols_;
  Store<pattern::PatternDictionary> patterns_;
  Store<HuffmanTable> tables_;
};

Image to_image(Bitmap page) {
  // The page has 1 for black, the image 1 for white. Inverting turns the padding too, so it is
  // cleared afterwards: a row of the 6 pixels 101000 goes from 10100000 over 01011111 to 01011100.
  for (uint8_t& byte : std::span(page.row(0), page.stride() * page.height())) byte = ~byte;
  page.clear_padding();
  // Braces evaluate from left to right, so the size is read before the rows are taken away.
  return {{page.width(), page.height()}, std::move(page).take_rows()};
}

Result<Image> decode_with_segments(std::span<const Segment> segments, Budget& budget) {
  TRY_ASSIGN(const PageInformation info, find_page_information(segments));
  TRY_ASSIGN(Bitmap page, Bitmap::create(info.width, info.height, budget, info.default_pixel));
  DecodeContext context(page, info.default_pixel, budget);
  for (const Segment& segment : segments) {
    const SegmentType type = segment.segment_type;
    // Whatever follows the end of the page is not decoded.
    if (type == SegmentType::EndOfPage || type == SegmentType::EndOfFile) break;
    TRY(context.decode(segment));
  }
  return to_image(std::move(page));
}

}  // namespace

Result<PageSize> read_page_size(Bytes data, Bytes globals) {
  Budget budget;
  TRY_ASSIGN(const auto segments, parse_segments(data, globals, budget));
  TRY_ASSIGN(const PageInformation info, find_page_information(segments));
  return PageSize{info.width, info.height};
}

Result<Image> decode_embedded(Bytes data, Bytes globals, uint64_t work) {
  Budget budget(work);
  // Parsing and decoding draw on the same budget, so `work` bounds their sum.
  TRY_ASSIGN(const auto segments, parse_segments(data, globals, budget));
  return decode_with_segments(segments, budget);
}

}  // namespace tavorine_jbig2
