/*
 * Finds and decodes the content streams that serve as the glyphs of a Type 3 font. A code leads
 * through the encoding to a name, and that to a stream in /CharProcs, which procedure() decodes
 * into the run's cache. The size and the orientation of the text are not stated in such a font, so
 * they are estimated from its widths and from the boxes that its glyphs declare. What is costly to
 * look up is kept after the first use.
 */
#include "draw/pdf-interpret/font/simple/type3.h"

#include <cmath>

#include "draw/pdf-interpret/page_run.h"
#include "fonts/font-data/glyph_names.h"
#include "model/pdf-syntax/content/typed_iter.h"

namespace pdf_interpret::font {
namespace {

using font_data::Encoding;
using pdf_syntax::Dict;
namespace ops = pdf_syntax::content::ops;

constexpr double kUsualScale = 0.001;

// The d1 at the start of a glyph procedure, if it is one of a shape.
std::optional<ops::ShapeGlyph> shape_operator(support::Bytes content) {
  for (const auto& instruction : pdf_syntax::content::TypedIter(content)) {
    if (const auto* shape = std::get_if<ops::ShapeGlyph>(&instruction)) return *shape;
    // A d0 glyph sets its own colours, so a d1 after it no longer counts.
    if (std::holds_alternative<ops::ColorGlyph>(instruction)) break;
  }
  return std::nullopt;
}

}  // namespace

std::shared_ptr<const Font> Type3::create(const FontSource& source) {
  // The font dictionary also serves as the descriptor here, so /MissingWidth is looked for in it.
  const auto widths = read_widths(source.dict, source.dict);
  return widths ? std::make_shared<Type3>(source, *widths) : nullptr;
}

Type3::Type3(const FontSource& source, const WidthTable& widths)
    : SimpleFont(source, widths),
      font_matrix_(source.dict.get<geometry::Affine>("FontMatrix")
                       .value_or(geometry::Affine::scale(kUsualScale))) {}

// The widths must be right for the text to look right, while many producers make up a /FontBBox. So
// the size is that at which Helvetica would be as wide.
double Type3::em_size() const {
  return em_size_.get_or_init([this]() -> double {
    // Within a millionth of 0.001 the matrix is the usual one, and no widths need to be compared.
    if (std::abs(font_matrix_.x_scale() - kUsualScale) < kUsualScale / 1000) return 1;
    constexpr float kCommonWidth = 500;
    double own = 0;
    double usual = 0;
    for (int code = 0; code < 256; ++code) {
      const float width = widths().widths[code].value_or(0);
      if (width == 0) continue;
      const auto name = encoding().glyph_name(code);
      // Both sums are in thousandths of text space. If `a` is 0.01, a width of 500 adds 5000 here,
      // and 500 below if Helvetica lacks the name. Alone, that code would give a size of 10.
      own += std::abs(font_matrix_.a * width) * 1000;
      usual += font_data::get_width(font_data::StandardFont::Helvetica, name.value_or(""))
                   .value_or(kCommonWidth);
    }
    // A few letters of a wide or a narrow face differ by less than this. Pixels differ by far more.
    constexpr double kLargestStretch = 3;
    const double size = own / usual;
    const bool is_usual = size >= 1 / kLargestStretch && size <= kLargestStretch;
    // Without any widths this is 0 / 0, which is not normal and so gives 1. A ratio between a
    // third and 3 also counts as 1.
    return is_usual || !std::isnormal(size) ? 1 : size;
  });
}

bool Type3::is_upside_down() const {
  constexpr int kLettersToAsk = 16;
  double height = 0;  // of their middles above the line
  int asked = 0;
  for (int code = 0; code < 256 && asked < kLettersToAsk; ++code) {
    const auto stored = find_procedure(code);
    if (!stored) continue;
    // No run is at hand here, so this goes past the run's cache and records no warning.
    const auto content = stored->stream.decoded();
    const auto shape = content ? shape_operator(*content) : std::nullopt;
    if (!shape || shape->lower_left.y == shape->upper_right.y) continue;
    // The sum of both edges is twice the middle, but only the sign matters. A box from 0 to 700
    // under a vertical scale of -0.001 adds -0.7, which speaks for upside down.
    height += (font_matrix_ * shape->lower_left).y + (font_matrix_ * shape->upper_right).y;
    ++asked;
  }
  // /FontBBox is asked only if no glyph declares a box with some height, as it is often made up.
  if (asked > 0) return height < 0;
  const auto box = source().dict.get<geometry::Rect>("FontBBox").value_or(geometry::Rect());
  return font_matrix_.map_bounds(box).center().y < 0;
}

const std::optional<Dict>& Type3::resources() const {
  return resources_.get_or_init([&] { return source().dict.get<Dict>("Resources"); });
}

std::shared_ptr<const GlyphProcedure> Type3::procedure(uint8_t code, const PageRun& run) const {
  // There are two layers: this font remembers the stream of each code, and the run's cache holds
  // the decoded content by stream, so codes that share a stream share the content.
  const auto& stored = procedures_.get(code, [this, code] { return find_procedure(code); });
  if (!stored) return nullptr;
  return run.cache().get_or_insert<GlyphProcedure>(
      Cache::Store::Content, stored->key, run.warning_sink(),
      [&](const WarningSink& sink) -> std::shared_ptr<const GlyphProcedure> {
        auto content = decode_or_warn(stored->stream, sink);
        if (!content) return nullptr;
        // This must come before the content is moved away below.
        const bool is_shape = shape_operator(*content).has_value();
        return std::make_shared<GlyphProcedure>(
            GlyphProcedure{stored->key, *std::move(content),
                           stored->stream.dict().get<Dict>("Resources"), is_shape});
      });
}

std::unique_ptr<const Type3::StoredProcedure> Type3::find_procedure(uint8_t code) const {
  const Dict& char_procs = char_procs_.get_or_init(
      [&] { return source().dict.get<Dict>("CharProcs").value_or(Dict()); });
  const auto stream =
      char_procs.get<pdf_syntax::Stream>(encoding().glyph_name(code).value_or("notdef"));
  if (!stream) return nullptr;
  return std::make_unique<StoredProcedure>(StoredProcedure{*stream, cache_key(*stream)});
}

std::optional<float> Type3::glyph_width(uint8_t code) const {
  const float width = widths().widths[code].value_or(widths().missing_width.value_or(0));
  // The matrix takes the width to text space, and 1000 to thousandths of it: 50 under a scale of
  // 0.01 gives 500. A code without a width gets 0, not nothing.
  return static_cast<float>(font_matrix_.a) * width * 1000;
}

std::optional<std::string> Type3::text_of(uint8_t code) const {
  if (auto text = mapped_text(code)) return text;
  for (const auto& name : {encoding().difference(code), map_code(encoding().base(), code),
                           map_code(Encoding::Standard, code)}) {
    // A name that stands for no text, as made-up glyph names may, gives way to the next one.
    if (auto text = name ? font_data::glyph_name_to_string(*name) : std::nullopt) return text;
  }
  return std::nullopt;
}

}  // namespace pdf_interpret::font
