#include "codecs/jpeg2000/j2c/block_decoder.h"

#include <cmath>

#include "codecs/jpeg2000/j2c/block_contexts.h"
#include "codecs/jpeg2000/j2c/coding_passes.h"

namespace tavorine_jpeg2000::j2c {
namespace {

// A block is scanned in stripes of four rows, column by column, and one word holds all that is
// known about such a column:
//
//   bits 0 to 17    which are significant, of three columns and six rows (one above, one below)
//   bits 18 to 35   which of those are negative
//   bits 36 and up  for its own four: coded earlier in this bit-plane; refined before
//
// Every row takes three bits. So shifting the word by 3 * row, a coefficient's "place", brings its
// window to the bottom, and a set of coefficients is a mask with bits at their places.
using Column = uint64_t;

constexpr size_t kStripeHeight = 4;
constexpr int kCenterShift = 4;
constexpr int kNegativeShift = 18;
constexpr int kCodedShift = 36;
constexpr int kRefinedShift = 37;
constexpr unsigned kAllPlaces = 0b001'001'001'001;
constexpr Column kRowAbove = Column{0b111} << kNegativeShift | 0b111;
constexpr Column kRowBelow = kRowAbove << 15;

constexpr unsigned insignificant(Column column) { return ~(column >> kCenterShift) & kAllPlaces; }
constexpr unsigned coded(Column column) { return column >> kCodedShift & kAllPlaces; }

// Those with anything significant in their window. Other bits of the result mean nothing.
constexpr unsigned near_significant(Column column) {
  const Column rows = column | column >> 1 | column >> 2;
  return static_cast<unsigned>(rows | rows >> 3 | rows >> 6);
}

struct Stripe {
  Column* columns;  // with a spare one on either side
  float* values;
  size_t width;
  unsigned places;  // of the rows that it has
};

// The passes over one block.
class Passes {
 public:
  Passes(const IntRect& rect, Orientation orientation, const CodeBlockStyle& style, float* values,
         Column* columns, uint32_t* refinements)
      : width_(rect.width()),
        height_(rect.height()),
        style_(style),
        significance_contexts_(kSignificanceContexts[static_cast<size_t>(orientation)].data()),
        values_(values),
        columns_(columns),
        refinements_(refinements) {
    for (uint32_t row = 0; row < kStripeHeight; ++row) row_offsets_[3 * row] = row * width_;
  }

  // With a border of one on all sides.
  static size_t column_count(const IntRect& rect) {
    return (rect.width() + 2) * (support::ceil_div<size_t>(rect.height(), kStripeHeight) + 2);
  }

  void start_segment(std::span<const uint32_t> words) {
    mq_ = MqDecoder(words);
    raw_ = RawDecoder(words);
  }

  // False if the data prove to be damaged.
  bool run(int pass, int bit_plane) {
    const auto weight = static_cast<float>(uint32_t{1} << bit_plane);
    first_values_ = {1.5f * weight, -1.5f * weight};
    corrections_ = {-0.5f * weight, 0.5f * weight};
    const bool is_raw = is_raw_pass(pass, style_);
    bool is_sound = true;
    switch (kind_of_pass(pass)) {
      case PassKind::Significance: is_raw ? propagate(raw_) : propagate(mq_); break;
      case PassKind::Refinement: is_raw ? refine(raw_) : refine(mq_); break;
      case PassKind::Cleanup:
        clean_up();
        is_sound = !style_.segmentation_symbols || read_segmentation_symbol();
    }
    if (style_.reset_contexts) contexts_ = kInitialContexts;
    return is_sound;
  }

 private:
  // Fetches the rows above and below a stripe from its neighbours. Doing so here, for all columns
  // at once, spares each coefficient that becomes significant from telling them.
  Stripe enter_stripe(size_t y) {
    const size_t width = width_, stride = width + 2;
    Column* __restrict columns = columns_ + (y / kStripeHeight + 1) * stride + 1;
    const Column* above = columns - stride;
    const Column* below = columns + stride;
    const Column visible_below = style_.vertically_causal ? 0 : kRowBelow;
    for (size_t x = 0; x < width; ++x) {
      columns[x] |= (above[x] >> 12 & kRowAbove) | (below[x] << 12 & visible_below);
    }
    const size_t missing_rows = kStripeHeight - std::min(kStripeHeight, height_ - y);
    return {columns, values_ + y * width, width, kAllPlaces >> 3 * missing_rows};
  }

  MqContext& significance_context(Column column, int place) {
    return contexts_[significance_contexts_[column >> place & window::kAll]];
  }

  // Decodes the sign of a coefficient that has become significant, and records both.
  template <typename Decoder>
  [[gnu::always_inline]] void add_significant(Decoder& decoder, const Stripe& stripe, size_t x,
                                              Column& column, int place) {
    const Column around = column >> place;
    const SignContext sign = kSignContexts[(around & window::kSides) |
                                           (around >> (kNegativeShift + 1) & window::kSides >> 1)];
    unsigned negative = decoder.decode(contexts_[sign.context]);
    if constexpr (std::is_same_v<Decoder, MqDecoder>) negative ^= sign.flip;

    stripe.values[row_offsets_[place] + x] = first_values_[negative];
    const Column mark = (Column{negative} << kNegativeShift | 1) << place;
    column |= mark * window::kCenter;
    Column* own = stripe.columns + x;
    own[-1] |= mark * window::kRight;
    own[1] |= mark * window::kLeft;
  }

  // D.3.1: the coefficients that are not significant but have a neighbour that is.
  template <typename Decoder>
  [[gnu::noinline]] void propagate(Decoder& shared_decoder) {
    Decoder decoder = shared_decoder;
    for (size_t y = 0; y < height_; y += kStripeHeight) {
      const Stripe stripe = enter_stripe(y);
      for (size_t x = 0; x < stripe.width; ++x) {
        Column column = stripe.columns[x];
        const unsigned open = insignificant(column) & stripe.places;
        unsigned waiting = near_significant(column) & open;
        if (waiting == 0) continue;
        do {
          const int place = std::countr_zero(waiting);
          waiting &= waiting - 1;
          column |= Column{1} << kCodedShift << place;
          if (decoder.decode(significance_context(column, place))) {
            waiting |= open & 8U << place;  // the one below
            add_significant(decoder, stripe, x, column, place);
          }
        } while (waiting != 0);
        stripe.columns[x] = column;
      }
    }
    shared_decoder = decoder;
  }

  // Lists the coefficients that were significant before this bit-plane, each as its offset in the
  // stripe, its context in two bits and its sign in one. Returns their number.
  size_t list_refinements(const Stripe& stripe) {
    uint32_t* next = refinements_;
    for (size_t x = 0; x < stripe.width; ++x) {
      const Column column = stripe.columns[x];
      const unsigned listed = ~(insignificant(column) | coded(column)) & kAllPlaces;
      if (listed == 0) continue;
      stripe.columns[x] = column | Column{listed} << kRefinedShift;
#pragma GCC unroll 4
      for (size_t row = 0; row < kStripeHeight; ++row) {
        const Column around = column >> 3 * row;
        const unsigned was_refined = around >> kRefinedShift & 1;
        const unsigned context = was_refined << 1 | ((around & window::kNeighbors) != 0);
        const unsigned negative = around >> (kNegativeShift + kCenterShift) & 1;
        *next = static_cast<uint32_t>(row * stripe.width + x) << 3 | context << 1 | negative;
        next += listed >> 3 * row & 1;
      }
    }
    return next - refinements_;
  }

  // D.3.3. No decision of this pass bears on another, so that neither the listing nor the decoding
  // has to branch on single coefficients.
  template <typename Decoder>
  [[gnu::noinline]] void refine(Decoder& shared_decoder) {
    // Table D.4: after the first refinement the neighbours no longer matter.
    constexpr uint8_t kContexts[] = {kFirstRefinementContext, kFirstRefinementContext + 1,
                                     kFirstRefinementContext + 2, kFirstRefinementContext + 2};
    Decoder decoder = shared_decoder;
    for (size_t y = 0; y < height_; y += kStripeHeight) {
      const Stripe stripe = enter_stripe(y);
      for (const uint32_t entry : std::span(refinements_, list_refinements(stripe))) {
        const unsigned bit = decoder.decode(contexts_[kContexts[entry >> 1 & 3]]);
        stripe.values[entry >> 3] += corrections_[(bit ^ entry) & 1];
      }
    }
    shared_decoder = decoder;
  }

  // D.3.4: all that the other two passes have left.
  [[gnu::noinline]] void clean_up() {
    MqDecoder decoder = mq_;
    for (size_t y = 0; y < height_; y += kStripeHeight) {
      const Stripe stripe = enter_stripe(y);
      for (size_t x = 0; x < stripe.width; ++x) {
        Column column = stripe.columns[x];
        unsigned waiting = insignificant(column) & ~coded(column) & stripe.places;
        if (column == 0 && waiting == kAllPlaces) {
          // One decision tells whether any becomes significant, and two more which is the first.
          if (!decoder.decode_skewed(contexts_[kRunContext])) continue;
          unsigned row = decoder.decode(contexts_[kUniformContext]) << 1;
          row |= decoder.decode(contexts_[kUniformContext]);
          add_significant(decoder, stripe, x, column, 3 * row);
          waiting &= kAllPlaces << 3 * (row + 1);
        }
        for (; waiting != 0; waiting &= waiting - 1) {
          const int place = std::countr_zero(waiting);
          if (decoder.decode(significance_context(column, place))) {
            add_significant(decoder, stripe, x, column, place);
          }
        }
        stripe.columns[x] = column & ~(Column{kAllPlaces} << kCodedShift);
      }
    }
    mq_ = decoder;
  }

  // D.5.
  bool read_segmentation_symbol() {
    unsigned symbol = 0;
    for (int i = 0; i < 4; ++i) symbol = symbol << 1 | mq_.decode(contexts_[kUniformContext]);
    return symbol == 0b1010;
  }

  BlockContexts contexts_ = kInitialContexts;
  // For the current bit-plane: by sign, and by whether the value moves up.
  std::array<float, 2> first_values_{};
  std::array<float, 2> corrections_{};
  std::array<uint32_t, 10> row_offsets_{};  // by place
  const size_t width_;
  const size_t height_;
  const CodeBlockStyle style_;
  const uint8_t* const significance_contexts_;
  float* const values_;
  Column* const columns_;
  uint32_t* const refinements_;
  MqDecoder mq_;
  RawDecoder raw_;
};

// Annex H: the encoder has shifted the region of interest above all other coefficients.
void undo_region_shift(std::span<float> values, int shift) {
  const float threshold = std::ldexp(1.0f, shift);
  for (float& value : values) {
    if (std::abs(value) >= threshold) value /= threshold;
  }
}

}  // namespace

uint64_t BlockDecoder::work(const CodeBlock& block, const IntRect& rect) {
  // Stands for the borders, an incomplete stripe and the start of each pass.
  constexpr uint64_t kMargin = 4;
  const int planes = planes_above_pass(block.passes - 1) + 1;
  return (rect.width() + kMargin) * (rect.height() + kMargin) * planes;
}

bool BlockDecoder::decode(const CodeBlock& block, std::span<const Chunk> chunks,
                          const IntRect& rect, const Band& band, const TileComponent& component) {
  const CodeBlockStyle& style = component.style->block_style;
  values_.assign(rect.area(), 0);
  columns_.assign(Passes::column_count(rect), 0);
  refinements_.resize(std::max(refinements_.size(), kStripeHeight * rect.width()));
  Passes passes(rect, band.orientation, style, values_.data(), columns_.data(),
                refinements_.data());

  const int top_plane = band.bit_planes - block.zero_planes - 1;
  bool is_sound = true;
  int pass = 0;
  for (uint32_t next = block.first_chunk; next != kNoIndex && is_sound;) {
    const int segment_end = end_of_segment(pass, style);
    int end = pass;
    segment_.clear();
    for (; next != kNoIndex && end < segment_end; next = chunks[next].next) {
      support::append(segment_, chunks[next].data);
      end += chunks[next].passes;
    }
    unstuff(segment_, words_);
    passes.start_segment(words_);
    for (; pass < end && is_sound; ++pass) {
      const int bit_plane = top_plane - planes_above_pass(pass);
      is_sound = bit_plane >= 0 && passes.run(pass, bit_plane);
    }
  }
  if (component.region_shift > 0) undo_region_shift(values_, component.region_shift);
  return is_sound;
}

}  // namespace tavorine_jpeg2000::j2c
