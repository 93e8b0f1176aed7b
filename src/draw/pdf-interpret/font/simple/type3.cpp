#include "draw/pdf-interpret/font/simple/type3.h"

#include <cmath>

#include "draw/pdf-interpret/page_run.h"
#include "fonts/font-data/glyph_names.h"
#include "model/pdf-syntax/content/typed_iter.h"

namespace pdf_interpret::font {
namespace {

using font_data::Encoding;
using pdf_syntax::Dict;

constexpr double kUsualScale = 0.001;

bool is_shape_procedure(support::Bytes content) {
  namespace ops = pdf_syntax::content::ops;
  for (const auto& instruction : pdf_syntax::content::TypedIter(content)) {
    if (std::holds_alternative<ops::ShapeGlyph>(instruction)) return true;
    if (std::holds_alternative<ops::ColorGlyph>(instruction)) return false;
  }
  return false;
}

}  // namespace

std::shared_ptr<const Font> Type3::create(const FontSource& source) {
  const auto widths = read_widths(source.dict, source.dict);
  return widths ? std::make_shared<Type3>(source, *widths) : nullptr;
}

Type3::Type3(const FontSource& source, const WidthTable& widths)
    : SimpleFont(source, widths),
      font_matrix_(source.dict.get<geometry::Affine>("FontMatrix")
                       .value_or(geometry::Affine::scale(kUsualScale))) {
  if (std::abs(font_matrix_.x_scale() - kUsualScale) < kUsualScale / 1000) return;
  const auto box = source.dict.get<geometry::Rect>("FontBBox").value_or(geometry::Rect());
  const double height = std::abs(box.height()) * font_matrix_.y_scale();
  if (box.width() != 0 && std::isnormal(height)) em_size_ = height;
}

const std::optional<Dict>& Type3::resources() const {
  return resources_.get_or_init([&] { return source().dict.get<Dict>("Resources"); });
}

std::shared_ptr<const GlyphProcedure> Type3::procedure(uint8_t code, const PageRun& run) const {
  const auto& stored = procedures_.get(code, [this, code] { return find_procedure(code); });
  if (!stored) return nullptr;
  return run.cache().get_or_insert<GlyphProcedure>(
      Cache::Store::Content, stored->key, run.warning_sink(),
      [&](const WarningSink& sink) -> std::shared_ptr<const GlyphProcedure> {
        auto content = decode_or_warn(stored->stream, sink);
        if (!content) return nullptr;
        const bool is_shape = is_shape_procedure(*content);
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
  return static_cast<float>(font_matrix_.a) * width * 1000;
}

std::optional<std::string> Type3::text_of(uint8_t code) const {
  if (auto text = mapped_text(code)) return text;
  for (const auto& name : {encoding().difference(code), map_code(encoding().base(), code),
                           map_code(Encoding::Standard, code)}) {
    if (auto text = name ? font_data::glyph_name_to_string(*name) : std::nullopt) return text;
  }
  return std::nullopt;
}

}  // namespace pdf_interpret::font
