#include "edit/pdf-manip/text_edit/line_readings.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/support/unicode.h"
#include "base/support/work.h"
#include "edit/pdf-manip/scan/place_views.h"

namespace pdf_manip::text_edit {
namespace {

using text_run::LineOrder;
using text_run::PositionedChar;
using text_run::Separation;
using text_run::View;

// Which of the copies it is that are drawn over each other to look bold.
struct Copy {
  uint8_t number = 0;
  bool is_last = true;
};

// By character.
std::vector<Copy> find_copies(const View& lines) {
  constexpr size_t kNeighbours = 256;  // to look at
  constexpr uint8_t kMostCopies = 8;
  support::WorkTally work;
  std::vector<Copy> copies(lines.page.size());
  const auto is_copy = [](const PositionedChar& letter, const PositionedChar& other) {
    const double reach = std::min(letter.box.height() / 8, letter.box.width() / 2);
    return letter.ch == other.ch && letter.glyph != other.glyph &&
           std::abs(letter.box.x0 - other.box.x0) <= reach &&
           std::abs(letter.box.y0 - other.box.y0) <= reach;
  };
  for (size_t i = 0; i < lines.size(); ++i) {
    const PositionedChar letter = lines[i];
    if (support::is_whitespace(letter.ch)) continue;
    for (size_t k = i; k > 0 && i - k < kNeighbours; --k) {
      work.add(5);
      const PositionedChar other = lines[k - 1];
      if (lines.elements[k].separation == Separation::NewLine ||
          !(letter.box.center().x - other.box.center().x <= letter.box.width())) {
        break;
      }
      if (!is_copy(letter, other)) continue;
      Copy& before = copies[lines.elements[k - 1].first];
      before.is_last = false;
      copies[lines.elements[i].first].number = std::min<uint8_t>(before.number + 1, kMostCopies);
      break;
    }
  }
  return copies;
}

class LineReader {
 public:
  explicit LineReader(const PlacedText& text) : text_(text), letters_{.page = text.characters} {
    for (const View::Element& element : in_content_order(text.characters).elements) {
      if (!text.is_part_of_letter(element.first)) letters_.elements.push_back(element);
    }
    lines_ = with_last_line_first(letters_, LineOrder::OfPlaces);
    is_from_right_.resize(text.characters.size());
    for (const View::Element& element : with_lines_from_right_alone(lines_).elements) {
      is_from_right_[element.first] = element.ch != 0;
    }
  }

  std::vector<Reading> read() const {
    std::vector<Reading> readings{read_content(Reading::Form::AsDrawn)};
    const std::vector<Copy> copies = find_copies(lines_);
    const uint8_t last_copy = std::ranges::max(copies, {}, &Copy::number).number;
    for (uint8_t number = 0; number <= last_copy; ++number) {
      View letters = letters_;
      std::erase_if(letters.elements, [&](const View::Element& element) {
        const Copy& copy = copies[element.first];
        return copy.number != number && (copy.number > number || !copy.is_last);
      });
      add_lines(with_last_line_first(letters, LineOrder::OfPlaces, text_.starts), readings);
    }
    readings.push_back(read_content(Reading::Form::AsSeen));
    return readings;
  }

 private:
  void add_lines(View lines, std::vector<Reading>& readings) const {
    constexpr uint64_t kWorkPerLetter = 500;
    support::spend_work(kWorkPerLetter * lines.size());
    for (const View& read : in_reading_order(lines)) {
      readings.push_back(read_view(read, Reading::Form::AsRead));
    }
    lines = with_lines_apart(lines);
    for (View::Element& element : lines.elements) {
      if (!is_from_right_[element.first]) element.ch = 0;
    }
    Reading seen = read_view(lines, Reading::Form::AsSeen);
    readings.push_back(as_typed(seen));
    readings.push_back(std::move(seen));
  }

  Reading read_view(const View& view, Reading::Form form) const {
    Reading reading{.form = form};
    for (size_t i = 0; i < view.size(); ++i) {
      const auto& [character, _, letter, last] = view.elements[i];
      if (i > 0) add_gap(separation_at(view, i), character, reading);
      if (character == 0) {
        reading.add(0, Reading::kNowhere);
        continue;
      }
      const auto add_points = [&] {
        for (const uint32_t point : text_.points_of(letter)) {
          reading.add(text_.characters[point].ch, text_.origins[point]);
        }
      };
      if (form == Reading::Form::AsSeen) add_points();
      reading.add(character, text_.origins[letter]);
      if (form == Reading::Form::AsRead) add_points();
    }
    return reading;
  }

  // In the order of the content. In lines from the right, the letters from there must stand from
  // left to right if they are to be read as they are seen, and otherwise from the right. Nor does a
  // text go on from one word to another that is no neighbour.
  Reading read_content(Reading::Form form) const {
    constexpr double kWidestBlank = 0.5;  // in em, that needs no look at what stands between
    std::vector<int64_t> ranks(text_.characters.size());  // of what is seen in the lines
    int64_t rank = 0;
    for (const View::Element& element : lines_.elements) {
      rank += !support::is_whitespace(element.ch);
      ranks[element.first] = rank;
    }
    std::vector<uint32_t> order(text_.origins.size());
    for (uint32_t i = 0; i < order.size(); ++i) order[i] = i;
    std::ranges::sort(order, {}, [&](uint32_t i) { return text_.origins[i]; });

    Reading reading{.form = form};
    std::optional<uint32_t> last;
    std::optional<uint32_t> last_from_right;
    const auto goes_on = [&](uint32_t i) {
      const PositionedChar& letter = text_.characters[i];
      if (last && support::is_whitespace(reading.characters.back()) &&
          std::abs(ranks[*last] - ranks[i]) > 1 &&
          !(gap_in_em(text_.characters[*last], letter) < kWidestBlank)) {
        return false;
      }
      if (!last_from_right || !support::is_right_to_left(letter.ch)) return true;
      const PositionedChar& before = text_.characters[*last_from_right];
      return before.glyph == letter.glyph ||
             (before.box.x0 < letter.box.x0) == (form == Reading::Form::AsSeen);
    };
    for (const uint32_t i : order) {
      const auto& [box, page, character, glyph, further, separation, _] = text_.characters[i];
      if (i > 0) add_gap(separation, character, reading);
      if (separation == Separation::NewLine) last_from_right.reset();
      const bool is_letter = !support::is_whitespace(character) && !text_.is_part_of_letter(i);
      if (is_from_right_[i] && is_letter) {
        if (!goes_on(i)) reading.add(0, Reading::kNowhere);
        if (support::is_right_to_left(character)) last_from_right = i;
        last = i;
      }
      reading.add(character, text_.origins[i]);
    }
    return reading;
  }

  // A letter stays where nothing but a digit is beside it, as in "12א".
  static Reading as_typed(const Reading& seen) {
    Reading typed = seen;
    typed.form = Reading::Form::AsTyped;
    const std::u32string& characters = seen.characters;
    for (size_t i = 0; i < characters.size(); ++i) {
      if (!support::is_right_to_left(characters[i])) continue;
      const char32_t before = i > 0 ? characters[i - 1] : 0;
      const char32_t after = i + 1 < characters.size() ? characters[i + 1] : 0;
      if ((!support::is_numeric(before) && !support::is_numeric(after)) ||
          support::is_right_to_left(before) || support::is_right_to_left(after)) {
        typed.characters[i] = 0;
      }
    }
    return typed;
  }

  // That of the text, if the two follow each other there.
  Separation separation_at(const View& view, size_t i) const {
    constexpr double kThinSpace = 0.185;  // in em, which may part words or just letters
    const View::Element& element = view.elements[i];
    if (element.separation == Separation::NewLine) return Separation::NewLine;
    const auto [first, second] = std::minmax({view.elements[i - 1].first, element.first});
    const Separation own = text_.characters[second].separation;
    if (second == first + 1 && own != Separation::NewLine) return own;
    const bool is_narrow =
        element.separation == Separation::Gap && gap_in_em(view[i - 1], view[i]) < kThinSpace;
    return is_narrow ? Separation::Seam : element.separation;
  }

  static void add_gap(Separation separation, char32_t next, Reading& reading) {
    if (separation == Separation::NewLine) reading.add(kLineEnd, Reading::kNowhere);
    if (separation == Separation::Seam) reading.add(kSeam, Reading::kNowhere);
    if (separation == Separation::Gap && !support::is_whitespace(next) &&
        !support::is_whitespace(reading.characters.back())) {
      reading.add(U' ', Reading::kNowhere);
    }
  }

  const PlacedText& text_;
  View letters_;  // without the points on them
  View lines_;
  std::vector<bool> is_from_right_;  // by character, the line that has it
};

}  // namespace

std::vector<Reading> read_lines(const PlacedText& text) {
  return text.characters.empty() ? std::vector<Reading>() : LineReader(text).read();
}

}  // namespace pdf_manip::text_edit
