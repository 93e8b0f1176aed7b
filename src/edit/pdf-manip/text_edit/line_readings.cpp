#include "edit/pdf-manip/text_edit/line_readings.h"

#include <algorithm>
#include <cmath>
#include <numeric>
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
  uint32_t first = 0;
};

// By character.
std::vector<Copy> find_copies(const View& lines) {
  constexpr size_t kNeighbours = 256;  // to look at
  constexpr uint8_t kMostCopies = 8;
  support::WorkTally work;
  std::vector<Copy> copies(lines.page.size());
  for (uint32_t i = 0; i < copies.size(); ++i) copies[i].first = i;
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
      Copy& own = copies[lines.elements[i].first];
      own.number = std::min<uint8_t>(before.number + 1, kMostCopies);
      own.first = before.first;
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
    copies_ = find_copies(lines_);
    is_from_right_.resize(text.characters.size());
    for (const View::Element& element : with_lines_from_right_alone(lines_).elements) {
      is_from_right_[element.first] = element.ch != 0;
    }
  }

  LineReadings read(size_t text_size) const {
    LineReadings lines{.readings = readings(),
                       .are_from_right = std::vector<bool>(text_size),
                       .surplus = std::vector<int32_t>(text_size)};
    const std::vector<int32_t> surplus = surplus_of_lines();
    if (std::ranges::any_of(copies_, [](const Copy& copy) { return copy.number > 0; })) {
      lines.first_copies.resize(text_size);
      std::iota(lines.first_copies.begin(), lines.first_copies.end(), 0);
    }
    for (size_t i = 0; i < text_.characters.size(); ++i) {
      const uint32_t place = text_.origins[i];
      lines.are_from_right[place] = is_from_right_[i];
      lines.surplus[place] = surplus[text_.letters[i]];
      if (!lines.first_copies.empty()) lines.first_copies[place] = text_.origins[copies_[i].first];
    }
    return lines;
  }

 private:
  std::vector<int32_t> surplus_of_lines() const {
    constexpr double kWidestGap = 1;  // in em
    std::vector<int32_t> surplus(text_.characters.size());
    for (size_t start = 0, end = 0; start < lines_.size(); start = end) {
      int32_t sum = 0;
      do {
        const char32_t c = lines_.elements[end].ch;
        sum += support::is_right_to_left(c) - support::is_left_to_right(c);
        ++end;
      } while (end < lines_.size() && lines_.elements[end].separation != Separation::NewLine &&
               !(gap_in_em(lines_[end - 1], lines_[end]) > kWidestGap));
      for (size_t i = start; i < end; ++i) surplus[lines_.elements[i].first] = sum;
    }
    return surplus;
  }

  std::vector<Reading> readings() const {
    std::vector<Reading> readings{read_content(Reading::Form::AsDrawn)};
    const uint8_t last_copy = std::ranges::max(copies_, {}, &Copy::number).number;
    for (uint8_t number = 0; number <= last_copy; ++number) {
      View letters = letters_;
      std::erase_if(letters.elements, [&](const View::Element& element) {
        const Copy& copy = copies_[element.first];
        return copy.number != number && (copy.number > number || !copy.is_last);
      });
      const View lines = with_last_line_first(letters, LineOrder::OfPlaces, text_.starts);
      const View columns = with_last_line_first(letters, LineOrder::OfColumns, text_.starts);
      add_as_read(lines, readings);
      if (!std::ranges::equal(lines.elements, columns.elements, {}, &View::Element::first,
                              &View::Element::first)) {
        add_as_read(columns, readings);
      }
      add_as_seen(with_lines_apart(lines), readings);
    }
    readings.push_back(read_content(Reading::Form::AsSeen));
    return readings;
  }

  void add_as_read(const View& lines, std::vector<Reading>& readings) const {
    constexpr uint64_t kWorkPerLetter = 400;
    support::spend_work(kWorkPerLetter * lines.size());
    for (const View& read : in_reading_order(lines)) {
      readings.push_back(read_view(read, Reading::Form::AsRead));
    }
  }

  void add_as_seen(View lines, std::vector<Reading>& readings) const {
    constexpr uint64_t kWorkPerLetter = 100;
    support::spend_work(kWorkPerLetter * lines.size());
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
  // text go on from one word to another that is no neighbour, or from one copy to the next.
  Reading read_content(Reading::Form form) const {
    constexpr double kWidestBlank = 0.5;  // in em, that needs no look at what stands between
    // Which letter and which word each is of those that are seen in the lines.
    std::vector<int64_t> ranks(text_.characters.size());
    std::vector<int64_t> words(text_.characters.size());
    int64_t rank = 0;
    int64_t word = 0;
    bool follows_blank = false;
    for (const View::Element& element : lines_.elements) {
      const bool is_blank = support::is_whitespace(element.ch);
      rank += !is_blank;
      word += !is_blank && (follows_blank || element.separation != Separation::None);
      follows_blank = is_blank;
      ranks[element.first] = rank;
      words[element.first] = word;
    }
    std::vector<uint32_t> order(text_.origins.size());
    for (uint32_t i = 0; i < order.size(); ++i) order[i] = i;
    std::ranges::sort(order, {}, [&](uint32_t i) { return text_.origins[i]; });

    Reading reading{.form = form};
    std::optional<uint32_t> last;
    std::optional<uint32_t> last_from_right;
    const auto is_of_other_copy = [&](const Copy& a, const Copy& b) {
      return a.number != b.number && (a.number > 0 || !a.is_last) && (b.number > 0 || !b.is_last);
    };
    const auto is_beside = [&](const PositionedChar& a, const PositionedChar& b) {
      return gap_in_em(a, b) < kWidestBlank && text_run::share_a_line(a.box, b.box);
    };
    const auto goes_on = [&](uint32_t i) {
      if (!last) return true;
      if (is_of_other_copy(copies_[*last], copies_[i])) return false;
      const PositionedChar& letter = text_.characters[i];
      const char32_t gap = reading.characters.back();
      if (gap == kLineEnd && std::abs(words[*last] - words[i]) > 1 &&
          text_run::share_a_line(text_.characters[*last].box, letter.box)) {
        return false;
      }
      const bool is_parted =
          support::is_whitespace(gap) || (gap == kLineEnd && form == Reading::Form::AsSeen);
      if (is_parted && std::abs(ranks[*last] - ranks[i]) > 1 &&
          !is_beside(text_.characters[*last], letter)) {
        return false;
      }
      if (!last_from_right || !support::is_right_to_left(letter.ch)) return true;
      const PositionedChar& before = text_.characters[*last_from_right];
      return before.glyph == letter.glyph ||
             (before.box.x0 < letter.box.x0) == (form == Reading::Form::AsSeen);
    };
    for (uint32_t position = 0; position < order.size(); ++position) {
      const uint32_t i = order[position];
      const char32_t character = text_.characters[i].ch;
      // The letters of a glyph are at the same positions in both orders.
      const Separation separation = text_.characters[position].separation;
      if (position > 0) add_gap(separation, character, reading);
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
    if (separation == Separation::NewLine) return reading.add(kLineEnd, Reading::kNowhere);
    if (support::is_whitespace(next) || support::is_whitespace(reading.characters.back())) return;
    if (separation == Separation::Seam) reading.add(kSeam, Reading::kNowhere);
    if (separation == Separation::Gap) reading.add(U' ', Reading::kNowhere);
  }

  const PlacedText& text_;
  View letters_;  // without the points on them
  View lines_;
  std::vector<Copy> copies_;  // by character
  std::vector<bool> is_from_right_;
};

}  // namespace

LineReadings read_lines(const PlacedText& text, size_t text_size) {
  return text.characters.empty() ? LineReadings() : LineReader(text).read(text_size);
}

}  // namespace pdf_manip::text_edit
