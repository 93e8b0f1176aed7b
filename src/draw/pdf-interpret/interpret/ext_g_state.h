#pragma once

#include <optional>
#include <vector>

#include "draw/pdf-interpret/state.h"
#include "model/pdf-syntax/object/dict.h"

namespace pdf_interpret {

class Context;
class Device;
class PageRun;

// A graphics state parameter dictionary (ISO 32000-1, 8.4.5), read once for all its uses. An entry
// that is absent or unusable changes nothing.
class ExtGState {
 public:
  ExtGState(const pdf_syntax::Dict& dict, PageRun& run);

  // The operator gs.
  void apply(Context& context, const pdf_syntax::Resources& resources, const Device& device) const;

 private:
  struct Dash {
    std::vector<double> lengths;
    double phase;
  };
  struct SizedFont {
    TextStateFont font;
    float size;
  };

  static std::optional<Dash> read_dash(const pdf_syntax::Dict& dict);
  static std::optional<SizedFont> read_font(const pdf_syntax::Dict& dict, PageRun& run);
  void read_soft_mask(const pdf_syntax::Dict& dict, const PageRun& run);
  void read_transfer_function(const pdf_syntax::Dict& dict, const PageRun& run);

  std::optional<float> line_width_;
  std::optional<double> line_cap_;
  std::optional<double> line_join_;
  std::optional<float> miter_limit_;
  std::optional<float> stroke_alpha_;
  std::optional<float> fill_alpha_;
  std::optional<BlendMode> blend_mode_;
  std::optional<Dash> dash_;
  std::optional<SizedFont> font_;
  // These two can also be set to nothing.
  bool sets_soft_mask_ = false;
  std::optional<pdf_syntax::Dict> soft_mask_;
  bool sets_transfer_function_ = false;
  std::optional<ActiveTransferFunction> transfer_function_;
};

}  // namespace pdf_interpret
