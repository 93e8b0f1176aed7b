#include "edit/pdf-redact/plan/neighbours.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"

namespace pdf_redact {
namespace {

using pdf_manip::text_run::Code;
using pdf_manip::text_run::Glyph;

// In which a line of text runs.
enum class Direction : uint8_t { Level, Upright };

// Nothing for a letter of a slanted line, nor for an invisible one, which tells what a scan shows.
std::optional<Direction> direction_of(const Scan& scan, const Glyph& glyph) {
  constexpr double kMaxSlope = 0.01;
  const auto& show = scan.show_of(glyph);
  if (show.state.is_invisible()) return std::nullopt;
  const geometry::Affine& matrix = show.matrix;
  const bool is_vertical = show.state.font->is_vertical();
  const double x = std::abs(is_vertical ? matrix.c : matrix.a);
  const double y = std::abs(is_vertical ? matrix.d : matrix.b);
  if (y <= kMaxSlope * x) return Direction::Level;
  return x <= kMaxSlope * y ? std::optional(Direction::Upright) : std::nullopt;
}

// Those of what stands in such a line. It starts where the coordinates are lower.
struct Edges {
  explicit Edges(Direction direction)
      : bottom(&Rect::y0), top(&Rect::y1), start(&Rect::x0), end(&Rect::x1) {
    if (direction == Direction::Level) return;
    std::swap(bottom, start);
    std::swap(top, end);
  }

  double height(const Rect& rect) const { return rect.*top - rect.*bottom; }

  double Rect::*bottom;
  double Rect::*top;
  double Rect::*start;
  double Rect::*end;
};

// One that can draw back.
struct Box {
  Direction direction;  // of the match
  Rect core;
  Rect whole;
  Rect* painted;
};

// The middles of the removed letters that have this direction.
AreaIndex removed_letters(const Scan& scan, const Choice& chosen,
                          std::optional<Direction> direction) {
  std::vector<Rect> middles;
  for (size_t i = 0; i < chosen.size(); ++i) {
    const Glyph& glyph = scan.glyphs[i];
    if (!chosen[i] || glyph.code->is_blank || direction_of(scan, glyph) != direction) continue;
    const auto cell = scan.seen_part(scan.cell_in_line(glyph), glyph);
    if (cell) middles.push_back(Rect::spanning(cell->center(), cell->center()));
  }
  return AreaIndex(middles);
}

std::vector<Box> movable_boxes(const Scan& scan, const Choice& chosen, std::span<const Rect> cores,
                               std::span<RedactArea> areas) {
  std::vector<Rect> bounds;
  for (const auto& image : scan.images) bounds.push_back(image.matrix.map_bounds({0, 0, 1, 1}));
  const AreaIndex pictures(bounds);
  const AreaIndex level = removed_letters(scan, chosen, Direction::Level);
  const AreaIndex upright = removed_letters(scan, chosen, Direction::Upright);
  const AreaIndex others = removed_letters(scan, chosen, std::nullopt);

  std::vector<Box> boxes;
  for (size_t i = 0; i < cores.size(); ++i) {
    const Rect& core = cores[i];
    Rect& area = areas[i].rect;
    const bool is_level = level.touches(core);
    // A box over an annotation has neither.
    if (is_level == upright.touches(core) || others.touches(core) || pictures.touches(area)) {
      continue;
    }
    boxes.push_back({is_level ? Direction::Level : Direction::Upright, core, area, &area});
  }
  return boxes;
}

// With the points of Hebrew and Arabic. The marks of Hindi and later scripts are mostly vowel
// signs, without which a word reads as another.
bool is_accent(std::string_view text) {
  constexpr char32_t kFirstOfHindi = 0x900;
  if (support::is_accent(text)) return true;
  const char32_t first = support::pop_code_point(text);
  return first < kFirstOfHindi && support::is_mark(first);
}

bool is_letter(const Code& code) {
  return !code.text.empty() && !code.is_blank && !code.is_invisible && !is_accent(code.text);
}

void draw_back(const Box& box, const Rect& cell, const Rect& ink) {
  constexpr double kMaxShare = 0.25;
  if (!ink.overlaps(box.whole)) return;
  const Edges edges(box.direction);
  const auto [bottom, top, start, end] = edges;
  const Rect& core = box.core;
  const double most = kMaxShare * edges.height(box.whole);
  const double middle = (cell.*bottom + cell.*top) / 2;
  if (middle > core.*top) {
    if (ink.*bottom >= box.whole.*top - most) {
      box.painted->*top = std::min(box.painted->*top, ink.*bottom);
    }
  } else if (middle < core.*bottom) {
    if (ink.*top <= box.whole.*bottom + most) {
      box.painted->*bottom = std::max(box.painted->*bottom, ink.*top);
    }
  } else {
    const double place = (cell.*start + cell.*end) / 2;
    if (place > core.*end) {
      box.painted->*end = std::min(box.painted->*end, std::max(ink.*start, core.*end));
    } else if (place < core.*start) {
      box.painted->*start = std::max(box.painted->*start, std::min(ink.*end, core.*start));
    }
  }
}

}  // namespace

void spare_neighbours(const Scan& scan, const Choice& chosen, std::span<const Rect> cores,
                      std::span<RedactArea> areas) {
  const std::vector<Box> boxes = movable_boxes(scan, chosen, cores, areas);
  if (boxes.empty()) return;
  std::vector<Rect> places;
  double tallest = 0;
  for (const Box& box : boxes) {
    places.push_back(box.whole);
    tallest = std::max(tallest, Edges(box.direction).height(box.core));
  }
  const AreaIndex index(places);
  for (size_t i = 0; i < chosen.size(); ++i) {
    const Glyph& glyph = scan.glyphs[i];
    const auto direction = direction_of(scan, glyph);
    if (chosen[i] || !direction || !is_letter(*glyph.code)) continue;
    const Rect cell = scan.cell_in_line(glyph);
    // A greater one, such as a watermark's, can touch all boxes of the page.
    constexpr double kMaxHeight = 4;
    if (Edges(*direction).height(cell) > kMaxHeight * tallest) continue;

    // Ink hardly ever reaches further out of the cell.
    const double reach = std::max(cell.width(), cell.height()) / 2;
    std::optional<Rect> ink;
    // Where text is heaped up, each letter would visit all boxes.
    constexpr int kMostBoxes = 256;
    int visited = 0;
    index.visit_touching(cell.inflated(reach, reach), [&](size_t place) {
      if (boxes[place].direction == direction) {
        if (!ink) ink = scan.seen_part(scan.ink(glyph), glyph).value_or(Rect());
        if (!ink->is_empty()) draw_back(boxes[place], cell, *ink);
      }
      return ++visited == kMostBoxes;
    });
  }
}

}  // namespace pdf_redact
