#include "edit/pdf-forms/appearance/text_layout.h"

#include <algorithm>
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
constexpr float kLargestMultilineSize = 12;

class TextLayout {
 public:
  TextLayout(std::span<const std::string> lines, const TextStyle& style,
             const pdf_manip::TextFont& font, const TextBox& box)
      : lines_(lines),
        style_(style),
        font_(font),
        box_(box),
        inner_width_(std::max(box.width - 2 * box.inset, 1.0f)),
        inner_height_(std::max(box.height - 2 * box.inset, 1.0f)),
        size_(font_size()) {}

  std::string content() && {
    out_ = "/Tx BMC\nq\n";
    // Some letters reach beyond their width, and many fields are barely as high as their text.
    write({border(), 0, std::max(box_.width - 2 * border(), 1.0f), box_.height}, "re W n");
    if (style_.layout == Layout::List) {
      show_list();
    } else {
      begin_text();
      if (style_.layout == Layout::Paragraphs) {
        show_paragraphs();
      } else if (style_.comb_cells > 0) {
        show_comb(lines_.front());
      } else {
        show_single_line(lines_.front());
      }
    }
    out_ += "ET\nQ\nEMC\n";
    return std::move(out_);
  }

 private:
  float font_size() const {
    if (style_.appearance.font_size > 0) return style_.appearance.font_size;
    if (style_.layout != Layout::SingleLine) return std::min(inner_height_, kLargestMultilineSize);
    uint64_t widest = 0;
    for (const std::string& line : lines_) widest = std::max(widest, font_.width(line));
    float size = inner_height_ / kLineBox;
    if (widest > 0) size = std::min(size, inner_width_ * 1000 / static_cast<float>(widest));
    return std::clamp(size, kSmallestSize, kLargestSize);
  }

  float scaled(uint64_t thousandths) const {
    return static_cast<float>(thousandths) * size_ / 1000;
  }
  // What no letter may touch at the sides.
  float border() const { return box_.inset - kOverhang; }
  float centred_baseline() const { return size_ * kDescent + (box_.height - size_) * 0.5f; }

  void write(std::initializer_list<float> operands, std::string_view op) {
    append_operation(out_, operands, op);
  }
  void show(std::string_view text) {
    out_ += "(" + escape_string_bytes(font_.encode(text)) + ") Tj\n";
  }

  void begin_text() {
    out_ += "BT\n";
    const DefaultAppearance& appearance = style_.appearance;
    if (appearance.colour_operator) {
      append_operation(out_, appearance.colour_components, *appearance.colour_operator);
    } else {
      write({0}, "g");
    }
    support::ByteVector name;
    tavorine_morsane::writer::write_object(name, tavorine_morsane::Name(style_.font_name()));
    out_ += support::as_text(name);
    out_ += ' ';
    write({size_}, "Tf");
  }

  void show_single_line(std::string_view line) {
    const float text_width = scaled(font_.width(line));
    float x = box_.inset;
    if (style_.alignment == Quadding::Centre) x = (inner_width_ - text_width) * 0.5f + box_.inset;
    if (style_.alignment == Quadding::Right) x = inner_width_ + box_.inset - text_width;
    write({std::max(x, box_.inset), centred_baseline()}, "Td");
    show(line);
  }

  void show_comb(std::string_view line) {
    const float cell = box_.width / static_cast<float>(style_.comb_cells);
    float previous_x = 0;
    for (int64_t i = 0; i < style_.comb_cells && !line.empty(); ++i) {
      const std::string_view character = support::first_code_points(line, 1);
      line.remove_prefix(character.size());
      const float x = (cell - scaled(font_.width(character))) * 0.5f + static_cast<float>(i) * cell;
      write({x - previous_x, i == 0 ? centred_baseline() : 0}, "Td");
      show(character);
      previous_x = x;
    }
  }

  void show_lines(std::span<const std::string> lines, float top) {
    write({size_ * kLeading}, "TL");
    write({box_.inset, top - size_}, "Td");
    std::string_view line_break;
    for (const std::string& line : lines) {
      out_ += std::exchange(line_break, "T*\n");
      show(line);
    }
  }

  void show_paragraphs() {
    std::vector<std::string> lines;
    for (const std::string& paragraph : lines_) {
      std::ranges::move(wrapped(paragraph), std::back_inserter(lines));
    }
    show_lines(lines, box_.height - box_.inset);
  }

  // Breaks at spaces only, so a word that is too wide runs over the edge.
  std::vector<std::string> wrapped(std::string_view paragraph) const {
    const uint64_t space = font_.width(" ");
    std::vector<std::string> lines(1);
    uint64_t line_width = 0;
    for (const std::string_view word : support::split(paragraph, " ")) {
      const uint64_t word_width = font_.width(word);
      if (!lines.back().empty()) {
        if (scaled(line_width) + scaled(space) + scaled(word_width) > inner_width_) {
          lines.emplace_back();
          line_width = 0;
        } else {
          lines.back() += ' ';
          line_width += space;
        }
      }
      lines.back() += word;
      line_width += word_width;
    }
    return lines;
  }

  void show_list() {
    const float line_height = size_ * kLeading;
    const float height = box_.height - 2 * border();
    const size_t whole_lines = std::min(
        lines_.size(), support::saturate_cast<size_t>(std::max(height / line_height, 1.0f)));
    const size_t last_top = lines_.size() - whole_lines;
    size_t top = std::min(style_.top, last_top);
    const auto mark = style_.marked.lower_bound(top);
    if (!style_.marked.empty() && (mark == style_.marked.end() || *mark - top >= whole_lines)) {
      top = std::min(*style_.marked.begin(), last_top);
    }
    // The one below the last whole line shows that the list goes on.
    const auto shown = lines_.subspan(top, std::min(lines_.size() - top, whole_lines + 1));

    for (size_t i = 0; i < shown.size(); ++i) {
      if (!style_.marked.contains(top + i)) continue;
      write({0.6f, 0.75f, 0.9f}, "rg");
      const float y = box_.height - border() - static_cast<float>(i + 1) * line_height;
      write({0, y, box_.width, line_height}, "re f");
    }
    begin_text();
    show_lines(shown, box_.height - border());
    support::spend_memory(out_.size());
  }

  const std::span<const std::string> lines_;
  const TextStyle& style_;
  const pdf_manip::TextFont& font_;
  const TextBox box_;
  const float inner_width_;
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
