/*
 * Lays out the lines of a field in its box and writes them as marked content that a viewer can
 * replace. The constructor settles the margins and then the font size, given or fitted to the box,
 * and content() picks one of four ways to show the text: a single line, a comb, wrapped paragraphs
 * or a list. Widths stay in thousandths of the font size until scaled() converts them. Text
 * positions are relative in PDF, so the methods that show text keep track of the previous x.
 */
#include "edit/pdf-forms/appearance/text_layout.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/support/checked.h"
#include "base/support/split.h"
#include "base/support/utf.h"
#include "base/support/work.h"
#include "edit/pdf-forms/appearance/operation.h"
#include "edit/pdf-forms/encoding.h"
#include "model/morsane/writer.h"

namespace tavorine_forms {
namespace {

using Layout = TextStyle::Layout;

constexpr float kOverhang = 1;
// These three are fractions of the font size.
constexpr float kLeading = 1.2f;
constexpr float kDescent = 0.22f;
constexpr float kLineBox = 1.35f;
// The bounds of an automatic size.
constexpr float kSmallestSize = 2;
constexpr float kLargestSize = 144;
// The same for several lines.
constexpr float kSmallestLineSize = 4;
constexpr float kLargestLineSize = 12;
constexpr float kSmallTypeSize = 8;
// A lower box has far less of a margin above and below its text.
constexpr float kRoomyHeight = 20;

class TextLayout {
 public:
  // The margin shrinks with the square of the height: with an inset of 2, a box 10 high gets 2 *
  // 0.5 * 0.5 = 0.5, and one of 20 or more the full 2. The inner sizes are at least 1, so that no
  // later division or fitting meets zero or less.
  TextLayout(std::span<const std::string> lines, const TextStyle& style,
             const pdf_manip::TextFont& font, const TextBox& box)
      : lines_(lines),
        style_(style),
        font_(font),
        box_(box),
        inner_width_(std::max(box.width - 2 * box.inset, 1.0f)),
        margin_(box.inset * std::pow(std::min(box.height / kRoomyHeight, 1.0f), 2.0f)),
        inner_height_(std::max(box.height - 2 * margin_, 1.0f)),
        size_(font_size()) {}

  // Gives its buffer away, so it can only be called on a temporary or moved object, and once.
  std::string content() && {
    out_ = "/Tx BMC\nq\n";
    // Some letters reach beyond their width, and many fields are barely as high as their text.
    write({border(), 0, std::max(box_.width - 2 * border(), 1.0f), box_.height}, "re W n");
    // A list opens its text object itself, after its bars. Either way one is open when ET is
    // written.
    if (style_.layout == Layout::List) {
      show_list();
    } else {
      begin_text();
      if (style_.layout == Layout::Paragraphs) {
        show_lines(wrapped_lines(size_), box_.height - margin_);
      } else if (style_.comb_cells > 0) {
        show_comb(lines_.front());
      } else {
        show_single_line(lines_.front());
      }
    }
    out_ += "ET\nQ\nEMC\n";
    support::spend_memory(out_.size());
    return std::move(out_);
  }

 private:
  float font_size() const {
    if (style_.appearance.font_size > 0) return style_.appearance.font_size;
    if (style_.layout == Layout::Paragraphs) return fitting_size();
    if (style_.layout == Layout::List) return std::min(inner_height_, kLargestLineSize);
    uint64_t widest = 0;
    for (const std::string& line : lines_) widest = std::max(widest, font_.width(line));
    float size = inner_height_ / kLineBox;
    // An inner height of 13.5 allows a size of 10, but a line of 5000 thousandths in an inner
    // width of 40 lowers it to 40 * 1000 / 5000 = 8.
    if (widest > 0) size = std::min(size, inner_width_ * 1000 / static_cast<float>(widest));
    return std::clamp(size, kSmallestSize, kLargestSize);
  }

  // The largest at which all paragraphs are in sight. Words are only broken in small type.
  float fitting_size() const {
    uint64_t widest = 0;
    uint64_t sum = 0;
    for (const std::string& paragraph : lines_) {
      for (const std::string_view word : support::split(paragraph, " ")) {
        const uint64_t width = font_.width(word);
        widest = std::max(widest, width);
        sum += width;
      }
    }
    // At any larger one the words would fill more than the box, however they are broken.
    const float area = inner_width_ * inner_height_;
    // The words cover sum / 1000 * size by kLeading * size, which may not exceed the area. For 100
    // by 50 and a sum of 50000 the root is about 9.1, so the search starts at 9. Words without any
    // width give infinity, which the clamp turns into the largest size.
    const float bound = std::sqrt(area * 1000 / (kLeading * static_cast<float>(sum)));
    float size = std::clamp(std::floor(bound), kSmallestLineSize, kLargestLineSize);
    const auto fits = [&] {
      // Tested before the wrapping, which costs far more.
      const bool breaks_words = static_cast<float>(widest) > units_per_line(size);
      if (breaks_words && size > kSmallTypeSize) return false;
      const auto lines = static_cast<float>(wrapped_lines(size).size());
      return lines * kLeading * size <= inner_height_;
    };
    while (size > kSmallestLineSize && !fits()) --size;
    return size;
  }

  // How many thousandths of that font size fit beside each other.
  float units_per_line(float size) const { return inner_width_ * 1000 / size; }
  float scaled(uint64_t thousandths) const {
    return static_cast<float>(thousandths) * size_ / 1000;
  }
  // What no letter may touch at the sides.
  float border() const { return box_.inset - kOverhang; }
  // For a size of 10 in a box 20 high this is 2.2 + 5 = 7.2: the descent, above half of the room
  // that is left.
  float centred_baseline() const { return size_ * kDescent + (box_.height - size_) * 0.5f; }

  void write(std::initializer_list<float> operands, std::string_view op) {
    append_operation(out_, operands, op);
  }
  void show(std::string_view text) {
    out_ += "(" + escape_string_bytes(font_.encode(text)) + ") Tj\n";
  }

  void begin_text() {
    out_ += "BT\n";
    append_colour(out_, style_.appearance);
    support::ByteVector name;
    // Has to be the name under which generate_appearances lists the font in the resources.
    tavorine_morsane::writer::write_object(name, tavorine_morsane::Name(style_.font_name()));
    out_ += support::as_text(name);
    out_ += ' ';
    write({size_}, "Tf");
  }

  // Where the alignment puts the first of something that leaves so much room.
  template <typename T>
  T offset(T room) const {
    // Text that is too wide starts at the left whatever its alignment, so that its beginning is in
    // sight. For whole cells the half is rounded down: a room of 3 puts the first character in
    // cell 1.
    if (style_.alignment == Quadding::Left || room <= 0) return 0;
    return style_.alignment == Quadding::Centre ? room / 2 : room;
  }
  float start_of(std::string_view line) const {
    return box_.inset + offset(inner_width_ - scaled(font_.width(line)));
  }

  void show_single_line(std::string_view line) {
    write({start_of(line), centred_baseline()}, "Td");
    show(line);
  }

  void show_comb(std::string_view line) {
    const float cell = box_.width / static_cast<float>(style_.comb_cells);
    const auto length = static_cast<int64_t>(support::count_code_points(line));
    int64_t i = offset(style_.comb_cells - length);
    float previous_x = 0;
    float y = centred_baseline();
    // Characters beyond the last cell are left out.
    for (; i < style_.comb_cells && !line.empty(); ++i) {
      const std::string_view character = support::first_code_points(line, 1);
      line.remove_prefix(character.size());
      // Centres the character in its cell: with cells of 20, one that is 10 wide in cell 2 starts
      // at 5 + 40 = 45.
      const float x = (cell - scaled(font_.width(character))) * 0.5f + static_cast<float>(i) * cell;
      // Td moves from the start of the previous character, so x is written as a difference, and y
      // only the first time.
      write({x - std::exchange(previous_x, x), std::exchange(y, 0)}, "Td");
      show(character);
    }
  }

  void show_lines(std::span<const std::string> lines, float top) {
    write({size_ * kLeading}, "TL");
    float previous_x = 0;
    for (const std::string& line : lines) {
      const float x = start_of(line);
      const float dx = x - std::exchange(previous_x, x);
      if (&line == lines.data()) {
        // Even in a box lower than its text, the first line is in sight.
        write({dx, std::max(top - size_, size_ * kDescent)}, "Td");
      } else {
        // T* returns to the x of the previous line, so only a difference in alignment needs
        // another move.
        out_ += "T*\n";
        if (dx != 0) write({dx, 0}, "Td");
      }
      show(line);
    }
  }

  // Lines break at spaces, and within a word that is wider than the box.
  std::vector<std::string> wrapped_lines(float size) const {
    // In thousandths of the font size, like the widths that are compared with it.
    const float room = units_per_line(size);
    std::vector<std::string> lines;
    for (const std::string& paragraph : lines_) {
      // Even an empty paragraph takes up a line.
      lines.emplace_back();
      uint64_t line_width = 0;
      std::string_view gap;
      // With a room of 1000, words of 600 and 500 and a space of 250 make 1350, so the second word
      // starts a new line and the space is dropped. The space is held back in `gap` until the next
      // piece is known to fit.
      for (std::string_view word : support::split(paragraph, " ")) {
        const bool is_whole = static_cast<float>(font_.width(word)) <= room;
        // Runs once for an empty word too, which keeps repeated spaces within a line.
        do {
          const std::string_view piece = is_whole ? word : support::first_code_points(word, 1);
          word.remove_prefix(piece.size());
          const uint64_t width = font_.width(piece);
          // A piece goes onto an empty line even if it is wider than the room, or the text would
          // never advance.
          if (!lines.back().empty() &&
              static_cast<float>(line_width + font_.width(gap) + width) > room) {
            lines.emplace_back();
            line_width = 0;
          }
          if (lines.back().empty()) gap = "";
          lines.back().append(gap) += piece;
          line_width += font_.width(gap) + width;
          gap = "";
        } while (!word.empty());
        gap = " ";
      }
    }
    return lines;
  }

  void show_list() {
    const float line_height = size_ * kLeading;
    const float height = box_.height - 2 * border();
    // A box 60 high with a border of 1 and a size of 12 holds 58 / 14.4, so 4 whole lines. At
    // least one is counted if there are any, however low the box.
    const size_t whole_lines = std::min(
        lines_.size(), support::saturate_cast<size_t>(std::max(height / line_height, 1.0f)));
    const size_t last_top = lines_.size() - whole_lines;
    // Keeps the end of the list from leaving empty room: with 10 lines and 4 in sight, the top is
    // at most 6.
    size_t top = std::min(style_.top, last_top);
    const auto mark = style_.marked.lower_bound(top);
    // The first mark from `top` on is the only one to test, since later ones are further down.
    if (!style_.marked.empty() && (mark == style_.marked.end() || *mark - top >= whole_lines)) {
      top = std::min(*style_.marked.begin(), last_top);
    }
    // The one below the last whole line shows that the list goes on.
    const auto shown = lines_.subspan(top, std::min(lines_.size() - top, whole_lines + 1));

    // The bars come before the text, which would otherwise be covered, and outside the text
    // object, where PDF allows no paths.
    for (size_t i = 0; i < shown.size(); ++i) {
      if (!style_.marked.contains(top + i)) continue;
      write({0.6f, 0.75f, 0.9f}, "rg");
      const float y = box_.height - border() - static_cast<float>(i + 1) * line_height;
      write({0, y, box_.width, line_height}, "re f");
    }
    begin_text();
    show_lines(shown, box_.height - border());
  }

  // These refer to the caller's data, which has to outlive this object. Members are initialised in
  // the order of their declaration, and the font size needs the inner sizes, which need the
  // margin.
  const std::span<const std::string> lines_;
  const TextStyle& style_;
  const pdf_manip::TextFont& font_;
  const TextBox box_;
  const float inner_width_;
  const float margin_;  // above and below the text
  const float inner_height_;
  const float size_;
  std::string out_;
};

}  // namespace

std::string lay_out_text(std::span<const std::string> lines, const TextStyle& style,
                         const pdf_manip::TextFont& font, const TextBox& box) {
  return TextLayout(lines, style, font, box).content();
}

}  // namespace tavorine_forms
