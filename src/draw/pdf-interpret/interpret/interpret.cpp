/*
 * Runs a content stream: `interpret` charges for the work, reads one operator after another and
 * hands each to the matching overload of `Executor`. The executor changes the state in the context
 * and passes paths, text, images and forms on to the device. For a device that wants only glyphs
 * it gathers rulings in place of paths, skips images, shadings and patterns, and reports marked
 * content. It saves the state when it is built, and `finish` must be called at the end to restore
 * that state and close open marked content.
 */
#include "draw/pdf-interpret/interpret/interpret.h"

#include <algorithm>
#include <utility>

#include "base/support/log.h"
#include "base/support/work.h"
#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/device.h"
#include "draw/pdf-interpret/interpret/clipped_text.h"
#include "draw/pdf-interpret/interpret/path.h"
#include "draw/pdf-interpret/interpret/path_rulings.h"
#include "draw/pdf-interpret/interpret/text.h"
#include "draw/pdf-interpret/resource_memo.h"
#include "draw/pdf-interpret/shading/shading.h"
#include "draw/pdf-interpret/x_object/form.h"
#include "draw/pdf-interpret/x_object/image.h"
#include "model/pdf-syntax/content/typed_iter.h"
#include "model/pdf-syntax/object/text_string.h"

namespace pdf_interpret {
namespace {

namespace ops = pdf_syntax::content::ops;
using pdf_syntax::Resources;
using enum FillRule;

// Every q copies the state, so its lists are bounded together with the depth.
constexpr size_t kMaxStateDepth = 65'536;
// Bounds the depth times the points of the text clip that a save would copy. At depth 1000 a clip
// of 8388 points can still be saved, one of 8389 cannot.
constexpr size_t kMaxSavedClipPoints = size_t{1} << 23;
constexpr size_t kMaxComponents = 255;

template <typename Op>
concept Ignored =
    ops::OneOf<Op, ops::BeginCompatibility, ops::EndCompatibility, ops::RenderingIntent,
               ops::FlatnessTolerance, ops::ColorGlyph, ops::ShapeGlyph, ops::MarkedContentPoint,
               ops::MarkedContentPointWithProperties>;

float narrow(double value) { return static_cast<float>(value); }

void set_components(PaintData& side, std::span<const double> components) {
  side.color.components.clear();
  // Components beyond the limit are dropped without a warning. The colour space is not consulted
  // here, so their number need not match it.
  components = components.first(std::min(components.size(), kMaxComponents));
  for (const double component : components) side.color.components.push_back(narrow(component));
}

void set_color(PaintData& side, ColorSpace space, std::initializer_list<double> components) {
  side.color.space = std::move(space);
  set_components(side, components);
}

// False only if no operator in `content` can show text or draw a form.
bool may_show_text(support::Bytes content) {
  // T is in Tj and TJ, D is in Do, and the two quotes are operators themselves. The raw bytes are
  // searched, so a letter in a name or string also gives true, which costs time but loses no text.
  const std::string_view text = support::as_text(content);
  return std::ranges::any_of(std::string_view("TD'\""),
                             [&](char letter) { return text.find(letter) != text.npos; });
}

// Carries out the operators of one content stream: one overload each.
class Executor {
 public:
  Executor(support::Bytes content, const Resources& resources, Context& context, Device& device)
      : content_(content),
        resources_(resources),
        context_(context),
        device_(device),
        memo_(context.run().memo()),
        path_(context.current_path()),
        draws_graphics_(device.draws_graphics()),
        entry_depth_(context.state_depth()),
        entry_marked_depth_(context.ocg_state().depth()) {
    // The entry depth was taken before this save, so the content itself works at `entry_depth_ +
    // 1` or deeper, and the caller's state cannot be changed by it.
    context_.save_state();
  }

  // Closes what the content has left open.
  void finish() {
    while (context_.state_depth() > entry_depth_) context_.restore_state(device_);
    // Sections left open here would otherwise swallow the marked content that the caller goes on
    // with.
    end_marked_content(entry_marked_depth_);
  }

  void operator()(const Ignored auto&) {}
  void operator()(const ops::Fallback&) { LOG_WARN("failed to read an operator"); }

  // Graphics state

  void operator()(ops::SaveState) {
    const size_t depth = context_.state_depth();
    // After one refusal all further saves are refused until the matching restores have come.
    // Otherwise an inner Q would be counted against the wrong q.
    if (refused_saves_ == 0 && depth < kMaxStateDepth &&
        depth * text().clip_path.points().size() <= kMaxSavedClipPoints) {
      constexpr uint64_t kWorkPerSave = 200;
      constexpr uint64_t kWorkPerPoint = 4;
      support::spend_work(kWorkPerSave + kWorkPerPoint * text().clip_path.points().size());
      context_.save_state();
    } else {
      ++refused_saves_;
    }
  }
  void operator()(ops::RestoreState) {
    if (refused_saves_ > 0) {
      // The innermost saves are the refused ones, so they are paid off first: after two refusals,
      // two Q pass before a state is really restored.
      --refused_saves_;
    } else if (context_.state_depth() > entry_depth_ + 1) {
      // The condition above spares the save made by the constructor, so a surplus Q does nothing.
      context_.restore_state(device_);
    }
  }
  void operator()(const ops::Transform& op) { context_.pre_concat_affine(op.matrix); }
  void operator()(ops::LineWidth op) { graphics().line_width = narrow(op.width); }
  void operator()(ops::LineCap op) { graphics().line_cap = convert_line_cap(op.style); }
  void operator()(ops::LineJoin op) { graphics().line_join = convert_line_join(op.style); }
  void operator()(ops::MiterLimit op) { graphics().miter_limit = narrow(op.limit); }
  void operator()(const ops::DashPattern& op) { graphics().set_dash(op.lengths, op.phase); }
  void operator()(ops::SetGraphicsState op) {
    if (const auto& parameters = memo_.ext_g_state(resources_, op.name)) {
      parameters->apply(context_, resources_, device_);
    } else {
      LOG_WARN("failed to get extgstate {}", op.name);
    }
  }

  // Paths. One that is never begun stays empty, since it drops its segments.

  void operator()(ops::MoveTo op) {
    draws_graphics_ ? path_.move_to(op.point) : rulings_.move_to(op.point);
  }
  void operator()(const ops::RectPath& op) {
    // The corners are not sorted: x 10 with width -4 gives x0 10 and x1 6. The subpath thus starts
    // at the corner that the operator names.
    const geometry::Rect rect{op.x, op.y, op.x + op.width, op.y + op.height};
    draws_graphics_ ? path_.add_rect(rect) : rulings_.add_rect(rect);
  }
  void operator()(ops::LineTo op) {
    draws_graphics_ ? path_.line_to(op.point) : rulings_.line_to(op.point);
  }
  void operator()(const ops::CubicTo& op) { curve_to(op.control1, op.control2, op.end); }
  void operator()(const ops::CubicStartTo& op) {
    // The current point doubles as the first control point. For a device that wants only glyphs
    // `path_` does not follow the segments, but `curve_to` then uses nothing but the end.
    curve_to(path_.current_point(), op.control2, op.end);
  }
  void operator()(const ops::CubicEndTo& op) { curve_to(op.control1, op.end, op.end); }
  void operator()(ops::ClosePath) { draws_graphics_ ? path_.close() : rulings_.close(); }
  // Only noted here. The clip is applied by the operator that ends the path, after any painting,
  // and so does not limit that painting.
  void operator()(ops::ClipNonZero) { path_.pending_clip = NonZero; }
  void operator()(ops::ClipEvenOdd) { path_.pending_clip = EvenOdd; }
  void operator()(ops::EndPath) { end_path({}); }
  void operator()(ops::StrokePath) { end_path({.stroke = true}); }
  void operator()(ops::CloseAndStrokePath) { end_path({.close = true, .stroke = true}); }
  void operator()(ops::FillPathNonZero) { end_path({.fill = NonZero}); }
  void operator()(ops::FillPathNonZeroCompatibility) { end_path({.fill = NonZero}); }
  void operator()(ops::FillPathEvenOdd) { end_path({.fill = EvenOdd}); }
  void operator()(ops::FillAndStrokeNonZero) { end_path({.fill = NonZero, .stroke = true}); }
  void operator()(ops::FillAndStrokeEvenOdd) { end_path({.fill = EvenOdd, .stroke = true}); }
  void operator()(ops::CloseFillAndStrokeNonZero) {
    end_path({.close = true, .fill = NonZero, .stroke = true});
  }
  void operator()(ops::CloseFillAndStrokeEvenOdd) {
    end_path({.close = true, .fill = EvenOdd, .stroke = true});
  }

  // Colour

  void operator()(ops::ColorSpaceStroke op) { select_color_space(graphics().stroke, op.name); }
  void operator()(ops::ColorSpaceNonStroke op) { select_color_space(graphics().fill, op.name); }
  void operator()(ops::StrokeColor op) { set_components(graphics().stroke, op.components); }
  void operator()(ops::NonStrokeColor op) { set_components(graphics().fill, op.components); }
  void operator()(const ops::StrokeColorNamed& op) {
    set_components(graphics().stroke, op.components);
    // An operator without a name yields null, which removes the pattern set before.
    graphics().stroke.pattern = find_pattern(op.pattern);
  }
  void operator()(const ops::NonStrokeColorNamed& op) {
    set_components(graphics().fill, op.components);
    graphics().fill.pattern = find_pattern(op.pattern);
  }
  void operator()(ops::StrokeColorDeviceGray op) {
    set_color(graphics().stroke, ColorSpace::device_gray(), {op.gray});
  }
  void operator()(ops::NonStrokeColorDeviceGray op) {
    set_color(graphics().fill, ColorSpace::device_gray(), {op.gray});
  }
  void operator()(const ops::StrokeColorDeviceRgb& op) {
    set_color(graphics().stroke, ColorSpace::device_rgb(), {op.red, op.green, op.blue});
  }
  void operator()(const ops::NonStrokeColorDeviceRgb& op) {
    set_color(graphics().fill, ColorSpace::device_rgb(), {op.red, op.green, op.blue});
  }
  void operator()(const ops::StrokeColorCmyk& op) {
    set_color(graphics().stroke, ColorSpace::device_cmyk(),
              {op.cyan, op.magenta, op.yellow, op.black});
  }
  void operator()(const ops::NonStrokeColorCmyk& op) {
    set_color(graphics().fill, ColorSpace::device_cmyk(),
              {op.cyan, op.magenta, op.yellow, op.black});
  }

  // Shadings, forms and images

  void operator()(ops::Shading op) {
    // Checked before the lookup, so that a shading which will not be seen is not loaded.
    if (!draws_graphics_ || !context_.is_visible()) return;
    if (const auto& shading = memo_.shading(resources_, op.name)) {
      paint_shading(context_, device_, *shading);
    } else {
      LOG_WARN("failed to process shading");
    }
  }
  void operator()(ops::XObject op) {
    if (!context_.is_visible()) return;
    const auto& x_object = memo_.x_object(resources_, op.name);
    if (!x_object) return;
    if (x_object->kind == XObject::Kind::Image) {
      draw_image(x_object->stream, nullptr);
    } else if (x_object->kind == XObject::Kind::Form) {
      // Forms are followed for every kind of device, since they can contain text.
      const auto form = FormXObject::load(x_object->stream, context_.run());
      if (form) draw_form_xobject(resources_, *form, context_, device_);
    }
  }
  // An inline image can refer to colour spaces by name in the resources of the content, so it is
  // given them. An image XObject gets null instead.
  void operator()(ops::InlineImage op) { draw_image(*op.stream, &resources_); }

  // Text

  void operator()(ops::CharacterSpacing op) { text().char_spacing = narrow(op.spacing); }
  void operator()(ops::WordSpacing op) { text().word_spacing = narrow(op.spacing); }
  void operator()(ops::HorizontalScaling op) { text().horizontal_scaling = narrow(op.percent); }
  void operator()(ops::TextLeading op) { text().leading = narrow(op.leading); }
  void operator()(ops::TextRise op) { text().rise = narrow(op.rise); }
  void operator()(const ops::TextFont& op) {
    text().font = memo_.font(resources_, op.name);
    text().font_size = narrow(op.size);
  }
  void operator()(ops::TextRenderingMode op) {
    // Saturated, so that a number out of range cannot overflow the conversion. A mode such as 9 is
    // then reported and treated as Fill.
    const auto mode = support::saturate_cast<int64_t>(op.mode);
    const bool is_known = mode >= 0 && mode <= static_cast<int64_t>(TextRenderingMode::Clip);
    if (!is_known) LOG_WARN("unknown text rendering mode {}", mode);
    text().render_mode = is_known ? static_cast<TextRenderingMode>(mode) : TextRenderingMode::Fill;
  }
  void operator()(ops::BeginText) {
    // Counts as `find_texts_painted_through` does, one for each BT, since `prepare_text` uses the
    // count to index its result.
    ++texts_begun_;
    text().start_line({});
    device_.text_placement(std::nullopt);
  }
  void operator()(ops::EndText) {
    // The glyphs gathered for clipping take effect together, when the text object ends. With none
    // gathered the clip stays as it was, rather than becoming empty.
    if (text().clip_path.empty()) return;
    context_.push_clip_path(text().clip_path, NonZero, device_);
    // Without this the next text object would clip to these glyphs again.
    text().clip_path.clear();
  }
  void operator()(const ops::SetTextMatrix& op) {
    text().start_line(op.matrix);
    device_.text_placement(context_.get().ctm * op.matrix.translation());
  }
  void operator()(ops::NextLine op) { text().next_line(op.offset.x, op.offset.y); }
  void operator()(ops::NextLineAndSetLeading op) {
    // The leading is the downward distance: an offset of 0 -14 sets it to 14, and a later T* moves
    // by -14 again.
    text().leading = narrow(-op.offset.y);
    text().next_line(op.offset.x, op.offset.y);
  }
  void operator()(ops::NextLineUsingLeading) { text().next_line(0, -text().leading); }
  void operator()(ops::ShowText op) {
    prepare_text();
    show_text_string(context_, device_, resources_, op.text);
  }
  void operator()(ops::ShowTexts op) {
    prepare_text();
    show_text_array(context_, device_, resources_, op.elements);
  }
  void operator()(ops::NextLineAndShowText op) {
    (*this)(ops::NextLineUsingLeading{});
    (*this)(ops::ShowText{op.text});
  }
  void operator()(const ops::ShowTextWithParameters& op) {
    // Both spacings stay in the text state and apply to the text that follows as well.
    text().word_spacing = narrow(op.word_spacing);
    text().char_spacing = narrow(op.character_spacing);
    (*this)(ops::NextLineAndShowText{op.text});
  }

  // Marked content

  void operator()(ops::BeginMarkedContent op) {
    if (!draws_graphics_) device_.push_marked_content(op.tag, {});
    // Counted for every device, also where nothing was pushed to it, because the depth is what
    // pairs each EMC with its section.
    context_.ocg_state().begin_marked_content();
  }
  void operator()(const ops::BeginMarkedContentWithProperties& op) {
    if (!draws_graphics_) {
      const bool is_in_place = !op.properties->is_name();
      device_.push_marked_content(op.tag, is_in_place ? op.properties->text() : "");
      if (const auto text = actual_text(*op.properties)) {
        device_.push_actual_text(*text);
        // Must come before the section is begun below: the depth recorded is the number of
        // sections around it, which `end_marked_content` compares with.
        actual_texts_.push_back(context_.ocg_state().depth());
      }
    }
    context_.ocg_state().begin_marked_content(is_on(*op.properties));
  }
  void operator()(ops::EndMarkedContent) {
    const size_t depth = context_.ocg_state().depth();
    // A surplus EMC must not close a section that was opened outside this content.
    if (depth > entry_marked_depth_) end_marked_content(depth - 1);
  }

 private:
  struct Painting {
    bool close = false;
    std::optional<FillRule> fill;
    bool stroke = false;
  };

  GraphicsState& graphics() { return context_.get().graphics_state; }
  TextState& text() { return context_.get().text_state; }

  void curve_to(geometry::Point first, geometry::Point second, geometry::Point end) {
    draws_graphics_ ? path_.curve_to(first, second, end) : rulings_.curve_to(end);
  }

  void end_path(Painting painting) {
    if (!draws_graphics_) return end_rulings(painting);
    if (painting.close) path_.close();
    // Filled before it is stroked, so that the stroke lies on top of the fill.
    if (painting.fill) fill_path_impl(context_, device_, path_.path(), *painting.fill);
    if (painting.stroke) stroke_path_impl(context_, device_, path_.path());
    // The exchange resets the pending rule even if the path is empty, so it cannot leak into the
    // next path. An empty path leaves the clip alone.
    if (const auto rule = std::exchange(path_.pending_clip, {}); rule && !path_.path().empty()) {
      context_.push_clip_path(path_.path(), *rule, device_);
    }
    path_.clear();
  }

  // Does the same for a device that wants only glyphs.
  void end_rulings(Painting painting) {
    const bool clips = std::exchange(path_.pending_clip, {}).has_value();
    // Filling closes open subpaths implicitly, so the closing edge counts for a fill too.
    if (painting.close || painting.fill) rulings_.close();
    State& state = context_.get();
    if ((painting.fill || painting.stroke) && context_.is_visible()) {
      // A stroke reaches half the line width to each side: a width of 2 grows the ruling by 1.
      // This is done in user space, before the matrix is applied.
      const double margin = painting.stroke ? state.graphics_state.line_width / 2 : 0;
      for (const geometry::Rect& ruling : rulings_.all()) {
        const geometry::Rect painted = state.ctm.map_bounds(ruling.inflated(margin, margin));
        const geometry::Rect seen = painted.intersect(state.clip_bounds);
        if (painted.contains(seen)) device_.note_ruling(seen);
      }
    }
    // Comes after the rulings are noted, since the new clip holds only for later painting. A clip
    // that is not a rectangle is left out, so the bounds can be larger than the real clip.
    if (clips && rulings_.is_rect()) {
      state.clip_bounds = state.clip_bounds.intersect(state.ctm.map_bounds(rulings_.all()[0]));
    }
    rulings_.clear();
  }

  void select_color_space(PaintData& side, std::string_view name) {
    // The built-in names are tried first, then the resources. A name found in neither gives
    // DeviceGray, and in each case the colour starts at the initial one of the space.
    auto space = ColorSpace::from_name(name);
    if (!space) space = memo_.color_space(resources_, name);
    side.color.space = std::move(space).value_or(ColorSpace::device_gray());
    side.color.components = side.color.space.initial_color();
  }

  std::shared_ptr<const Pattern> find_pattern(ops::PatternName name) {
    if (!name) return nullptr;
    return draws_graphics_ ? memo_.pattern(resources_, *name) : Pattern::placeholder();
  }

  // Not inlined, to keep the frame of the recursive operator loop small.
  [[gnu::noinline]] void draw_image(const pdf_syntax::Stream& stream, const Resources* resources) {
    // Leaves before the image is created, which spares a device that wants only glyphs that work.
    if (!draws_graphics_) return;
    const auto image =
        ImageXObject::create(stream, context_.run(), graphics().transfer_function, resources);
    if (image) draw_image_xobject(*image, context_, device_);
  }

  void prepare_text() {
    if (!text().font) text().font = memo_.fallback_font();
    if (text().render_mode == TextRenderingMode::Clip && !draws_graphics_) {
      // Scans the whole content a second time, so it is done at most once and only when text is
      // shown purely as a clip.
      if (!painted_through_) painted_through_ = find_texts_painted_through(content_);
      // Text in the third text object reads entry 2. Text shown before any BT has no entry and
      // counts as not painted through.
      text().is_painted_through = texts_begun_ > 0 && (*painted_through_)[texts_begun_ - 1];
    }
  }

  void end_marked_content(size_t depth) {
    // Ending a section that began at depth 2 calls this with 2: a recorded 2 is popped, a recorded
    // 1 belongs to an outer section and stays.
    for (; !actual_texts_.empty() && actual_texts_.back() >= depth; actual_texts_.pop_back()) {
      device_.pop_actual_text();
    }
    if (!draws_graphics_) {
      // Reads the depth that the call below lowers, so it has to run before it.
      for (size_t i = context_.ocg_state().depth(); i > depth; --i) device_.pop_marked_content();
    }
    context_.ocg_state().end_marked_content(depth);
  }

  std::optional<std::string> actual_text(const pdf_syntax::content::Operand& properties) {
    if (properties.is_name()) return memo_.actual_text(resources_, properties.text());
    // A cheap search of the raw text, so that a dictionary without the key is not parsed.
    if (properties.text().find("/ActualText") == std::string_view::npos) return std::nullopt;
    const auto dict = properties.to_dict();
    return dict ? pdf_syntax::text_entry(*dict, "ActualText") : std::nullopt;
  }

  bool is_on(const pdf_syntax::content::Operand& properties) {
    if (properties.is_name()) return memo_.is_on(resources_, properties.text());
    // Tagged files have a dictionary at every run of text: most need not be parsed.
    if (properties.text().find("/OC") == std::string_view::npos) return true;
    const auto dict = properties.to_dict();
    const auto ref = dict ? dict->get_ref("OC") : std::nullopt;
    // Content is hidden only on the word of a referenced group. Without a reference under OC it
    // counts as on.
    return !ref || context_.run().optional_content().is_on(*ref, context_.run().xref());
  }

  const support::Bytes content_;
  const Resources& resources_;
  Context& context_;
  Device& device_;
  ResourceMemo& memo_;
  CurrentPath& path_;
  PathRulings rulings_;  // in place of the path, for a device that wants only glyphs
  const bool draws_graphics_;
  const size_t entry_depth_;
  const size_t entry_marked_depth_;
  std::vector<size_t> actual_texts_;  // the numbers of sections around those that have one
  size_t refused_saves_ = 0;          // each still takes a Q
  size_t texts_begun_ = 0;
  std::optional<std::vector<bool>> painted_through_;  // by text, once it is asked for
};

}  // namespace

void interpret(support::Bytes content, const Resources& resources, Context& context,
               Device& device) {
  context.run().charge(content.size());
  constexpr uint64_t kWorkPerStream = 2000;
  constexpr uint64_t kWorkPerByte = 10;
  constexpr uint64_t kWorkPerOperator = 60;
  // Covers only the start and the letter search below. A stream of 1000 bytes costs 3000 here, and
  // 10,000 more if it goes on to be read.
  support::spend_work(kWorkPerStream + content.size());
  // Returns before an executor exists, so neither the context nor the device sees anything of such
  // a stream.
  if (!device.draws_graphics() && !may_show_text(content)) return;
  support::spend_work(kWorkPerByte * content.size());
  if (!device.draws_graphics()) device.start_content(support::as_text(content));
  support::WorkTally work;

  const size_t limit = context.settings().max_operator_count.value_or(SIZE_MAX);
  size_t count = 0;
  Executor executor(content, resources, context, device);
  for (const auto& instruction : pdf_syntax::content::TypedIter(content)) {
    // With a limit of 100, the first 100 operators run and the next one stops the loop. `finish`
    // still follows, so the state is balanced after an early stop too.
    if (++count > limit) {
      LOG_WARN("content stream operator count exceeds {}, stopping interpretation", limit);
      break;
    }
    work.add(kWorkPerOperator);
    std::visit(executor, instruction);
  }
  executor.finish();
}

}  // namespace pdf_interpret
