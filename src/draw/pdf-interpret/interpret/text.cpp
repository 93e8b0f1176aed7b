/*
 * Shows the strings of the text operators: each code becomes a glyph that is added to the clip,
 * filled or stroked as the rendering mode asks, and then the text matrix moves on. One painter
 * serves a whole operator. It settles paints and scales when it is built, then changes the text
 * state of the context in place, so the next operator goes on where this one stopped. Hidden text
 * takes the same path without drawing, since what follows it must still land in the right place.
 */
#include "draw/pdf-interpret/interpret/text.h"

#include <algorithm>

#include "base/support/log.h"
#include "base/support/work.h"
#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/device.h"
#include "draw/pdf-interpret/font/glyph.h"
#include "draw/pdf-interpret/font/warning_log.h"
#include "draw/pdf-interpret/interpret/path.h"

namespace pdf_interpret {
namespace {

using geometry::Affine;

// Some 100,000 glyphs. Each byte of a string can add a whole outline.
constexpr size_t kMaxClipPoints = 4 << 20;

// Shows the strings of one operator. Only the position changes meanwhile, so paints and scales are
// worked out once.
class TextPainter {
 public:
  // The scales can be kept because showing text changes only the translation of the text matrix.
  // Advances and origins come in thousandths of the font size, hence the division: size 10 with a
  // horizontal scaling of 50 gives factors of 0.005 and 0.01. The rise goes through the text
  // matrix alone, as it is not a multiple of the font size. In hidden content no paint is chosen
  // and nothing is added to the clip.
  TextPainter(Context& context, Device& device, const pdf_syntax::Resources& resources)
      : context_(context), device_(device), resources_(resources), text_(context.get().text_state) {
    const double size = text_.font_size / 1000.0;
    scaled_ = text_.text_matrix * Affine::scale(size * (text_.horizontal_scaling / 100), size);
    rise_ = text_.text_matrix.map_vector({0, text_.rise});
    if (context.is_visible()) choose_paints();
  }

  // Without a font the codes cannot be split, so the string is dropped and the position stays.
  // Otherwise the position moves past each code, drawn or not.
  void show(support::Bytes string) {
    if (!text_.font) {
      LOG_WARN("tried to show text without active font");
      return;
    }
    // Charged before any glyph is built. The fixed part makes an array of empty strings cost
    // something too: 3 bytes cost 250, none cost 100.
    constexpr uint64_t kWorkPerString = 100;
    constexpr uint64_t kWorkPerByte = 50;
    support::spend_work(kWorkPerString + kWorkPerByte * string.size());
    const font::Font& font = *text_.font.font;
    // Helvetica in place of an unknown font is a fair guess only for ASCII.
    const bool is_hidden =
        !context_.is_visible() || (text_.font.is_substitute &&
                                   std::ranges::any_of(string, [](uint8_t c) { return c > 0x7F; }));
    // Needs read_code to report a length of at least one byte and no more than are left. The
    // advance comes after the glyph, because place() reads the current text matrix.
    while (!string.empty()) {
      const font::Character character = font.read_code(string);
      if (!is_hidden) show_glyph(character);
      text_.apply_code_advance(character);
      string = string.subspan(character.length);
    }
    font.warnings().send_new(context_.run().warning_sink());
  }

 private:
  // Turns the rendering mode into the optional paints and flags that show_glyph() tests. An empty
  // paint means that this side is not drawn.
  void choose_paints() {
    using enum TextRenderingMode;
    const TextRenderingMode mode = text_.render_mode;
    const auto is_any_of = [&](auto... modes) { return ((mode == modes) || ...); };
    // Invisible is in this list so that the device still receives the glyph, marked by the mode
    // set below.
    if (is_any_of(Fill, FillStroke, Invisible, FillClip, FillStrokeClip)) {
      fill_paint_ = get_paint(context_, false);
    }
    if (mode == Invisible) fill_mode_ = InvisibleGlyph{};
    if (is_any_of(Stroke, FillStroke, StrokeClip, FillStrokeClip)) {
      stroke_paint_ = get_paint(context_, true);
    }
    // Relies on the order of the enum, where the four clipping modes come last.
    clips_ = mode >= FillClip && device_.draws_graphics();
    // Whatever is painted through it gives it no plain colour.
    if (mode == Clip && !clips_ && text_.is_painted_through) fill_paint_ = *Pattern::placeholder();
    is_type3_ = text_.font && text_.font.font->as_type3();
  }

  // In the modes that do both, the stroke is drawn after the fill and so lies on top of it.
  void show_glyph(const font::Character& character) {
    const font::Glyph glyph(text_.font.font, character, context_, resources_);
    const Affine placement = place(character);
    if (clips_) clip_glyph(glyph, placement);
    if (fill_paint_) draw(glyph, placement, *fill_paint_, fill_mode_);
    if (stroke_paint_) draw(glyph, placement, *stroke_paint_, context_.stroke_props());
  }

  // From glyph space to user space.
  Affine place(const font::Character& character) const {
    // The translation is read anew for each glyph, as it is the one part that moves. The
    // character's own origin is in thousandths, so scaled_ maps it: at size 10, unscaled, 500
    // becomes 5.
    const geometry::Point origin = text_.text_matrix.translation() + rise_ +
                                   scaled_.map_vector({character.origin_x, character.origin_y});
    return {scaled_.a, scaled_.b, scaled_.c, scaled_.d, origin.x, origin.y};
  }

  void draw(const font::Glyph& glyph, const Affine& placement, const Paint& paint,
            const GlyphDrawMode& mode) {
    // Sent with the first glyph that is drawn, so a string that draws nothing sends nothing. Other
    // fonts need it once per operator, Type 3 fonts before every draw.
    if (!is_compositing_sent_) context_.send_compositing(device_);
    // A glyph procedure may leave the device with a soft mask and blend mode of its own.
    is_compositing_sent_ = !is_type3_;
    device_.draw_glyph(glyph, ctm_, placement, paint, mode);
  }

  void clip_glyph(const font::Glyph& glyph, const Affine& placement) {
    if (is_type3_) LOG_WARN("text rendering mode clip not implemented for shape glyphs");
    // Tested before appending, so one outline may carry the path past the limit. Later glyphs are
    // then left out of the clip but are still painted.
    if (text_.clip_path.points().size() > kMaxClipPoints) return;
    geometry::Path outline = glyph.outline();
    if (outline.empty()) outline = glyph.substitute();
    // The placement leads to user space, which is where the clip path is kept; the CTM is not
    // applied here.
    if (!outline.empty()) text_.clip_path.append(outline, placement);
  }

  Context& context_;
  Device& device_;
  const pdf_syntax::Resources& resources_;
  // Refers to the current graphics state, as ctm_ does, so that state must stay where it is while
  // the painter lives.
  TextState& text_;
  // Initialised from context_, which therefore has to be declared above it.
  const Affine& ctm_ = context_.get().ctm;
  Affine scaled_;  // its translation is not used
  geometry::Point rise_;
  std::optional<Paint> fill_paint_;
  GlyphDrawMode fill_mode_ = FillGlyph{};
  std::optional<Paint> stroke_paint_;
  bool clips_ = false;
  bool is_type3_ = false;
  bool is_compositing_sent_ = false;
};

}  // namespace

void show_text_string(Context& context, Device& device, const pdf_syntax::Resources& resources,
                      support::Bytes text) {
  TextPainter(context, device, resources).show(text);
}

// All elements share one painter, so paints are looked up once however many strings there are.
// Numbers move the position even in hidden content, and a positive one moves back: at size 10,
// -250 moves 2.5 forward before horizontal scaling. Operands of other kinds are ignored.
void show_text_array(Context& context, Device& device, const pdf_syntax::Resources& resources,
                     std::span<const pdf_syntax::content::Operand> elements) {
  TextPainter painter(context, device, resources);
  for (const pdf_syntax::content::Operand& element : elements) {
    if (element.is_string()) {
      painter.show(element.bytes);
    } else if (element.is_number()) {
      const auto amount = static_cast<float>(element.number);
      device.text_adjustment(amount);
      context.get().text_state.apply_adjustment(amount);
    }
  }
}

}  // namespace pdf_interpret
