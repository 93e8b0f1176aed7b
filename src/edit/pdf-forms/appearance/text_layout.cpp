#include "edit/pdf-forms/appearance/text_layout.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/support/number_text.h"
#include "base/support/split.h"
#include "edit/pdf-forms/encoding.h"
#include "model/morsane/writer.h"

namespace tavorine_forms {
namespace {

constexpr float kInset = 2;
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
  TextLayout(std::span<const std::string> lines, const TextStyle& style, float width, float height)
      : lines_(lines),
        style_(style),
        face_(StandardFace::from_font_name(style.font_name())),
        width_(width),
        height_(height),
        inner_width_(std::max(width - 2 * kInset, 1.0f)),
        inner_height_(std::max(height - 2 * kInset, 1.0f)),
        size_(font_size()) {}

  std::string content() && {
    out_ = "/Tx BMC\nq\n";
    write({kInset, kInset, inner_width_, inner_height_}, "re W n");
    out_ += "BT\n";
    select_colour_and_font();
    if (style_.multiline) {
      show_paragraphs();
    } else if (style_.comb_cells > 0) {
      show_comb(lines_.front());
    } else {
      show_single_line(lines_.front());
    }
    out_ += "ET\nQ\nEMC\n";
    return std::move(out_);
  }

 private:
  float font_size() const {
    if (style_.appearance.font_size > 0) return style_.appearance.font_size;
    if (style_.multiline) return std::min(inner_height_, kLargestMultilineSize);
    uint64_t widest = 0;
    for (const std::string& line : lines_) widest = std::max(widest, face_.total_width(line));
    float size = inner_height_ / kLineBox;
    if (widest > 0) size = std::min(size, inner_width_ * 1000 / static_cast<float>(widest));
    return std::clamp(size, kSmallestSize, kLargestSize);
  }

  float scaled(uint64_t thousandths) const {
    return static_cast<float>(thousandths) * size_ / 1000;
  }
  float centred_baseline() const { return size_ * kDescent + (height_ - size_) * 0.5f; }

  void write(const std::vector<float>& operands, std::string_view op) {
    for (const float operand : operands) {
      out_ += support::format_shortest(std::isfinite(operand) ? operand : 0.0f);
      out_ += ' ';
    }
    out_ += op;
    out_ += '\n';
  }

  void show(std::string_view codes) { out_ += "(" + escape_string_bytes(codes) + ") Tj\n"; }

  void select_colour_and_font() {
    const DefaultAppearance& appearance = style_.appearance;
    if (appearance.colour_operator) {
      write(appearance.colour_components, *appearance.colour_operator);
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
    const float text_width = face_.text_width(line, size_);
    float x = kInset;
    if (style_.alignment == Quadding::Centre) x = (inner_width_ - text_width) * 0.5f + kInset;
    if (style_.alignment == Quadding::Right) x = inner_width_ + kInset - text_width;
    write({std::max(x, kInset), centred_baseline()}, "Td");
    show(line);
  }

  void show_comb(std::string_view line) {
    const float cell = width_ / static_cast<float>(style_.comb_cells);
    line = line.substr(0, style_.comb_cells);
    float previous_x = 0;
    for (size_t i = 0; i < line.size(); ++i) {
      const std::string_view code = line.substr(i, 1);
      const float x = (cell - face_.text_width(code, size_)) * 0.5f + static_cast<float>(i) * cell;
      write({x - previous_x, i == 0 ? centred_baseline() : 0}, "Td");
      show(code);
      previous_x = x;
    }
  }

  void show_paragraphs() {
    write({size_ * kLeading}, "TL");
    write({kInset, height_ - kInset - size_}, "Td");
    std::string_view line_break;
    for (const std::string& paragraph : lines_) {
      for (const std::string& line : wrapped(paragraph)) {
        out_ += std::exchange(line_break, "T*\n");
        show(line);
      }
    }
  }

  // Breaks at spaces only, so a word that is too wide runs over the edge.
  std::vector<std::string> wrapped(std::string_view paragraph) const {
    const uint64_t space = face_.glyph_width(' ');
    std::vector<std::string> lines(1);
    uint64_t line_width = 0;
    for (const std::string_view word : support::split(paragraph, " ")) {
      const uint64_t word_width = face_.total_width(word);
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

  const std::span<const std::string> lines_;
  const TextStyle& style_;
  const StandardFace face_;
  const float width_;
  const float height_;
  const float inner_width_;
  const float inner_height_;
  const float size_;
  std::string out_;
};

}  // namespace

std::string lay_out_text(std::span<const std::string> lines, const TextStyle& style, float width,
                         float height) {
  return TextLayout(lines, style, width, height).content();
}

}  // namespace tavorine_forms
