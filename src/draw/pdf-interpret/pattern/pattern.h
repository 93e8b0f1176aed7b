// Patterns (ISO 32000-1, 8.7). Copies share what was read from the file and allocate nothing.
#pragma once

#include <memory>
#include <optional>
#include <variant>

#include "base/geometry/affine.h"
#include "base/geometry/path.h"
#include "base/support/hash.h"
#include "draw/pdf-interpret/color/color.h"
#include "draw/pdf-interpret/shading/encode.h"
#include "draw/pdf-interpret/transfer_function.h"

namespace pdf_syntax {
class Resources;
class Stream;
}  // namespace pdf_syntax

namespace pdf_interpret {

class Device;
class PageRun;
struct Shading;

struct ShadingPattern {
  std::shared_ptr<const Shading> shading;  // never null
  geometry::Affine matrix;                 // from shading space; in a Paint, to device space
  float opacity = 1;
  std::optional<ActiveTransferFunction> transfer_function;
  // The operator sh ignores the shading's Background.
  bool paints_background = true;

  // The shading's BBox mapped through `matrix`, to which painting must be clipped.
  std::optional<geometry::Path> clip_path() const;

  EncodedShadingPattern encode(const geometry::Rect& area) const { return {*this, area}; }
};

// Borrows the PageRun that it was made for: it is used only during that run, on its thread.
class TilingPattern {
 public:
  static std::optional<TilingPattern> create(const pdf_syntax::Stream& stream, PageRun& run,
                                             const pdf_syntax::Resources& parent_resources);

  // In pattern space. The box is normalised and not empty; the steps may be negative, never zero.
  const geometry::Rect& bbox() const;
  float x_step() const;
  float y_step() const;
  // From pattern space; in a Paint, to device space.
  const geometry::Affine& matrix() const { return matrix_; }

  // Whether the cell sets its own colours.
  bool is_colored() const;
  // What a drawn tile is painted with. An uncoloured cell has the alpha in its colour instead.
  float opacity() const { return is_colored() ? color_.alpha : 1; }

  // Equal for patterns that draw the same cell, whatever their matrix and `opacity`.
  support::Hash128 cache_key() const;

  // Draws one cell, clipped to its box; `transform` maps pattern space to that of `device`. False,
  // with nothing drawn, if the content cannot be decoded or the cell is already being drawn.
  bool interpret(Device& device, const geometry::Affine& transform) const;

 private:
  friend class Pattern;
  struct Cell;

  TilingPattern(std::shared_ptr<const Cell> cell, const geometry::Affine& matrix)
      : cell_(std::move(cell)), matrix_(matrix) {}

  std::shared_ptr<const Cell> cell_;
  geometry::Affine matrix_;
  Color color_;
};

class Pattern {
 public:
  // A dictionary gives a shading pattern and a stream a tiling pattern; nothing if it is unusable.
  // Nothing is taken from the graphics state: a copy gets that when it is painted with.
  static std::optional<Pattern> create(const pdf_syntax::Object& object, PageRun& run,
                                       const pdf_syntax::Resources& resources);
  // What the operator sh paints with.
  static Pattern from_shading(std::shared_ptr<const Shading> shading) {
    return Pattern(ShadingPattern{.shading = std::move(shading), .paints_background = false});
  }

  // For a device that only needs to know that a glyph has no plain colour.
  static const std::shared_ptr<const Pattern>& placeholder();

  // Exactly one of the two is not null.
  const ShadingPattern* as_shading() const { return std::get_if<ShadingPattern>(&kind_); }
  const TilingPattern* as_tiling() const { return std::get_if<TilingPattern>(&kind_); }

  // Makes `transform` apply after the pattern's matrix.
  void pre_concat_transform(const geometry::Affine& transform);
  // The colour of the side being painted, in the underlying space of its Pattern space. Every
  // pattern takes its alpha; only an uncoloured cell takes the colour itself.
  void set_color(Color color);
  float alpha() const;
  void set_alpha(float alpha);
  // A tiling pattern ignores it.
  void set_transfer_function(const std::optional<ActiveTransferFunction>& function);

 private:
  explicit Pattern(std::variant<ShadingPattern, TilingPattern> kind) : kind_(std::move(kind)) {}

  std::variant<ShadingPattern, TilingPattern> kind_;
};

}  // namespace pdf_interpret
