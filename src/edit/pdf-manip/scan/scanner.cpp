/*
 * Runs the operations of a page or form the way a viewer would and notes where glyphs, images,
 * soft masks and marked content lie. A Scanner keeps the parsed forms between scans, while each
 * scan gets a Walk of its own for the changing state. run_container() steps through one content
 * stream, apply() carries out its operations, and Do leads back into run_container() for a form.
 * Whatever is found goes into one Scan, whose records refer to each other by index, so their order
 * must not change during the walk.
 */
#include "edit/pdf-manip/scan/scanner.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "base/support/checked.h"
#include "base/support/work.h"
#include "edit/pdf-manip/scan/misplaced_texts.h"
#include "edit/pdf-manip/scan/path.h"
#include "edit/pdf-manip/scan/spaced_lines.h"
#include "model/pdf-syntax/content/operator_key.h"

namespace pdf_manip::text_run {
namespace {

using content_editor::ContentEditor;
using geometry::Affine;
using geometry::Point;
using geometry::Rect;
using pdf_syntax::content::operator_key;

// The root counts in running_ as well, so with `>` as the test 64 forms may nest below it and the
// 65th fails.
constexpr size_t kMaxFormDepth = 64;
constexpr size_t kMaxContainers = 250'000;
// Beyond this, forms that hold nothing but shapes are left out. A plot can draw each point as one.
constexpr size_t kMaxContainersForShapes = 100'000;
constexpr size_t kMaxSavedStates = 100'000;
constexpr size_t kMaxShows = 2'000'000;
// Operations, array elements and bytes of text together.
constexpr size_t kMaxWork = 12'000'000;

std::string_view name_operand(const Operation& operation, size_t back = 0) {
  const auto* name = operation.operand(back).get_if<Name>();
  return name ? name->view() : std::string_view();
}

// Some viewers show the text even if a stray operand follows it.
const Object& text_operand(const Operation& operation) {
  for (const Object& value : std::views::reverse(operation.operands)) {
    if (value.is<String>() || value.is<Array>()) return value;
  }
  return operation.operand();
}

void read_number(const Operation& operation, double& target, size_t back = 0) {
  target = operation.operand(back).number().value_or(target);
}

std::optional<Affine> matrix_operands(const Operation& operation) {
  double m[6];
  for (size_t i = 0; i < 6; ++i) {
    // Operands are counted from the end, so m[0] is the sixth from last. One that is no number
    // voids the whole matrix: cm then changes nothing and Tm is passed over.
    const auto number = operation.operand(5 - i).number();
    if (!number) return std::nullopt;
    m[i] = *number;
  }
  return Affine{m[0], m[1], m[2], m[3], m[4], m[5]};
}

ManipError too_complex(std::string_view reason) {
  return {ManipError::Other, "content rejected: " + std::string(reason)};
}

}  // namespace

bool is_form(const Lookup& x_object) {
  const auto subtype = x_object["Subtype"].name();
  return x_object.stream() && (subtype ? subtype == "Form" : static_cast<bool>(x_object["BBox"]));
}

class Scanner::Walk {
 public:
  explicit Walk(Scanner& scanner) : scanner_(scanner), document_(scanner.fonts_->document()) {}

  Result<Scan> run(Container root, const Affine& ctm) && {
    state_.ctm = ctm;
    // Text may be shown before any Tf, and show_string() reads its codes through this pointer, so
    // it has to point to a font from the start.
    state_.text.font = &scanner_.fonts_->get({});
    TRY(run_container(std::move(root)));
    if (has_reversed_letters_) scan_.misplaced_texts = find_misplaced_texts(scan_);
    scan_.work = work_;
    scan_.spaced_lines = find_spaced_lines(scan_);
    return std::move(scan_);
  }

 private:
  // What q saves and Q brings back. The text and line matrices are not among it: they lie in
  // Frame, so a Q within a text object leaves the pen where it is.
  struct GraphicsState {
    Affine ctm;
    Rect clip = kEverywhere;  // bounds on the page what is seen
    double line_width = 1;
    TextState text;
  };
  // What belongs to one container alone.
  struct Frame {
    uint32_t container = 0;
    uint32_t op_index = 0;
    uint32_t last_path_end = 0;
    bool is_path_clipping = false;
    // Size of saved_ on entry. restore() does not go below it, so a surplus Q in a form cannot
    // take a state of its caller.
    size_t saved_before = 0;
    std::optional<uint32_t> marked_before;
    Affine text_matrix;
    Affine line_matrix;
    std::optional<uint32_t> pen_left_by;  // a show
    // Where Tm started the text on the page, and where that of the last show.
    std::optional<Point> text_start;
    std::optional<Point> last_start;
    bool is_placed = false;  // whether there was a BT or Tm since that show
  };

  Container& container() { return scan_.containers[frame_.container]; }
  void count_work(size_t steps = 1) {
    constexpr uint64_t kWorkPerStep = 60;
    work_ += steps;
    tally_.add(kWorkPerStep * steps);
  }
  // These counts only grow during a walk, so an equal sum before and after a form means that it
  // left nothing.
  size_t findings() const {
    return scan_.shows.size() + scan_.images.size() + scan_.masks.size() +
           scan_.marked_content.size() + shapes_;
  }

  Result<> run_container(Container entered) {
    const Frame outer = frame_;
    const size_t findings_before = findings();
    // The index is that of the container appended further down, so container() can be used only
    // after that push_back.
    frame_ = {.container = static_cast<uint32_t>(scan_.containers.size()),
              .saved_before = saved_.size(),
              .marked_before = marked_};
    running_.push_back(entered.id);
    entered.matrix = state_.ctm;
    entered.line_width = state_.line_width;
    const Lookup drawn = document_.lookup(entered.id);
    // The CTM already includes the form's Matrix here. BBox is given in the space before that
    // matrix, so mapping it by the CTM puts the box on the page.
    if (const auto box = is_form(drawn) ? drawn["BBox"].rect() : std::nullopt) {
      clip_to(state_.ctm.map_bounds(*box));
    }
    const auto operations = entered.content.operations();
    scan_.containers.push_back(std::move(entered));

    // The index lies in the frame so that records can note it. A form drawn by Do replaces frame_
    // and puts it back when it ends, so the loop goes on after that Do.
    for (; frame_.op_index < operations.size(); ++frame_.op_index) {
      const Operation& operation = operations[frame_.op_index];
      if (operation.op == "Do") {
        TRY(draw_x_object(name_operand(operation)));
      } else {
        apply(operation);
      }
      count_work();
      // The limits hold for the walk as a whole, because forms that each draw the next one twice
      // double the runs with every level. A single long string stops by itself in show_string(),
      // and the failure then comes from here.
      if (work_ > kMaxWork || saved_.size() > kMaxSavedStates || scan_.shows.size() > kMaxShows ||
          scan_.containers.size() > kMaxContainers) {
        return fail(too_complex("too many glyphs or operations"));
      }
    }

    // If nothing was found, the forms within were dropped too, so this container is still the last
    // one and no record holds its index. The root has no parent and stays even if it is empty.
    if (container().parent && findings() == findings_before) scan_.containers.pop_back();
    // Drops the states of any q left without its Q. state_ itself is put back by draw_x_object(),
    // which calls restore() once the outer frame with its lower saved_before is in place again.
    saved_.resize(frame_.saved_before);
    marked_ = frame_.marked_before;
    running_.pop_back();
    frame_ = outer;
    return {};
  }

  Result<> draw_x_object(std::string_view name) {
    const Lookup x_object = container().fonts.resource("XObject", name);
    if (!x_object.stream() || !x_object.id()) return {};
    const ObjectId id = *x_object.id();
    if (x_object["Subtype"].name() == "Image") add_image(id);
    if (!is_form(x_object)) return {};
    // A form that is being run already is not entered again, as that would not end. The parent
    // links lead from the current container up to the one with this id, since running_ holds just
    // that chain.
    if (std::ranges::count(running_, id) != 0) {
      uint32_t form = frame_.container;
      while (scan_.containers[form].id != id) form = *scan_.containers[form].parent;
      scan_.containers[form].draws_itself = true;
      return {};
    }
    if (running_.size() > kMaxFormDepth) return fail(too_complex("forms nested too deep"));

    const auto& content = scanner_.form_content(id);
    if (!content) {
      if (scanner_.unreadable_forms_ == UnreadableForms::Skip) return {};
      return fail(content.error());
    }
    // Do works as if it stood between q and Q. Matrix goes on the right and so applies first:
    // under a CTM that moves by (0, 7), the Matrix [2 0 0 2 5 0] takes the form's origin to (5, 0)
    // and then to (5, 7).
    saved_.push_back(state_);
    state_.ctm = state_.ctm * x_object["Matrix"].matrix().value_or(Affine());
    if (x_object["Group"]["S"].name() == "Transparency") open_group(state_.text);
    TRY(run_container({.id = id,
                       .content = *content,
                       .fonts = FontMap::from_xobject_stream(document_, id, container().fonts),
                       .parent = frame_.container,
                       .parent_op_index = frame_.op_index,
                       .has_resources = static_cast<bool>(x_object["Resources"])}));
    restore();
    return {};
  }

  // The opacity goes from what is painted to the group as a whole (ISO 32000-1, 11.6.6).
  static void open_group(TextState& text) {
    // A ca of 1 set within the form leaves is_in_clear_group as it is, so text there still counts
    // as in a clear group until the state is restored. The stroke opacity has no part in painting
    // a group and is just reset.
    text.is_in_clear_group |= std::exchange(text.has_clear_fill, false);
    text.has_clear_stroke = false;
  }

  // Not inlined, which keeps the frames of the recursion small.
  [[gnu::noinline]] void apply(const Operation& operation) {
    TextState& text = state_.text;
    switch (operator_key(operation.op)) {
      case operator_key("q"): return saved_.push_back(state_);
      case operator_key("Q"): return restore();
      case operator_key("cm"):
        state_.ctm = state_.ctm * matrix_operands(operation).value_or(Affine());
        return;
      case operator_key("w"): return read_number(operation, state_.line_width);
      case operator_key("gs"): return apply_graphics_state(name_operand(operation));
      case operator_key("f"):
      case operator_key("F"):
      case operator_key("f*"):
      case operator_key("S"):
      case operator_key("s"):
      case operator_key("B"):
      case operator_key("B*"):
      case operator_key("b"):
      case operator_key("b*"):
        // Adds 1 until there are too many containers. After that, a form of mere shapes adds no
        // finding and run_container() drops it.
        shapes_ += scan_.containers.size() <= kMaxContainersForShapes;
        [[fallthrough]];
      // Painting ends the path too, hence the fall through. A clip asked for by W takes effect
      // here and not at the W.
      case operator_key("n"): return end_path();
      case operator_key("W"):
      case operator_key("W*"): frame_.is_path_clipping = true; return;

      case operator_key("g"):
      case operator_key("rg"):
      case operator_key("k"):
      case operator_key("sc"):
      case operator_key("scn"): return set_fill_color(operation);
      case operator_key("cs"): return set_fill_space(name_operand(operation));

      case operator_key("Tc"): return read_number(operation, text.char_spacing);
      case operator_key("Tw"): return read_number(operation, text.word_spacing);
      case operator_key("Tz"): return read_number(operation, text.horiz_scaling);
      case operator_key("TL"): return read_number(operation, text.leading);
      case operator_key("Ts"): return read_number(operation, text.text_rise);
      case operator_key("Tr"):
        text.render_mode = support::saturate_cast<int>(operation.operand().number().value_or(0));
        return;
      case operator_key("Tf"):
        text.font_name = name_operand(operation, 1);
        text.font = &container().fonts.font(text.font_name);
        return read_number(operation, text.font_size);

      case operator_key("BT"): return place_line({}, std::nullopt);
      case operator_key("Tm"):
        if (const auto matrix = matrix_operands(operation)) {
          place_line(*matrix, state_.ctm * matrix->translation());
        }
        return;
      case operator_key("Td"):
      case operator_key("TD"): return move_line(operation);
      case operator_key("T*"): return next_line();

      case operator_key("\""):
        read_number(operation, text.word_spacing, 2);
        read_number(operation, text.char_spacing, 1);
        [[fallthrough]];
      case operator_key("'"): next_line(); [[fallthrough]];
      case operator_key("Tj"):
      case operator_key("TJ"): return show(text_operand(operation));

      case operator_key("BI"): return add_image(std::nullopt);
      case operator_key("BMC"): return begin_marked_content(name_operand(operation), {});
      case operator_key("BDC"):
        return begin_marked_content(name_operand(operation, 1), properties(operation.operand()));
      case operator_key("EMC"):
        // An EMC without a mark opened in this container is passed over, so a form cannot close
        // one of its caller.
        if (marked_ == frame_.marked_before) return;
        scan_.marked_content[*marked_].end = frame_.op_index;
        marked_ = scan_.marked_content[*marked_].parent;
        return;
      default: return;
    }
  }

  void restore() {
    if (saved_.size() == frame_.saved_before) return;
    state_ = std::move(saved_.back());
    saved_.pop_back();
  }

  // Some producers write other operations within a path, or go on with it after the W.
  void end_path() {
    // Takes in all operations since the last path ended: in `re W n re f`, the n at index 2 looks
    // at 0 and 1, and the next path starts at 2. These spans do not overlap, so many clips cost no
    // more than one look at each operation.
    const uint32_t start = std::exchange(frame_.last_path_end, frame_.op_index);
    if (!std::exchange(frame_.is_path_clipping, false)) return;
    const auto operations = container().content.operations();
    Rect bounds = kNowhere;
    for (const Operation& operation : operations.subspan(start, frame_.op_index - start)) {
      bounds = bounds.unite(path_bounds(operation, state_.ctm).value_or(kNowhere));
    }
    clip_to(bounds);
  }

  // Viewers take no notice of an empty path.
  void clip_to(const Rect& bounds) {
    if (bounds != kNowhere) state_.clip = state_.clip.intersect(bounds);
  }

  void apply_graphics_state(std::string_view name) {
    const Lookup chosen = container().fonts.resource("ExtGState", name);
    const Lookup group = chosen["SMask"]["G"];
    if (group.stream() && group.id()) {
      support::spend_on_growth(scan_.masks);
      // A soft mask is placed by the CTM in force at gs, not by that of the later painting, so the
      // CTM is kept with it.
      scan_.masks.push_back({frame_.container, frame_.op_index, *group.id(), state_.ctm});
    }
    state_.line_width = chosen["LW"].number().value_or(state_.line_width);
    if (const auto opacity = chosen["ca"].number()) state_.text.has_clear_fill = *opacity == 0;
    if (const auto opacity = chosen["CA"].number()) state_.text.has_clear_stroke = *opacity == 0;
    const Lookup font = chosen["Font"];
    if (!font.at(0).dict()) return;
    state_.text.font = &scanner_.fonts_->get(font.at(0));
    state_.text.font_name = {};
    state_.text.font_size = font.at(1).number().value_or(0);
  }

  void set_fill_color(const Operation& operation) {
    constexpr size_t kMaxComponents = 32;
    auto& color = state_.text.fill_color;
    color.clear();
    for (const Object& component : operation.operands) {
      const auto number = component.number();
      if (number && color.size() < kMaxComponents) color.push_back(static_cast<float>(*number));
    }
  }

  void set_fill_space(std::string_view name) {
    auto& color = state_.text.fill_color;
    color = {0};
    if (name == "DeviceRGB") color = {0, 0, 0};
    if (name == "DeviceCMYK") color = {0, 0, 0, 1};
  }

  void start_line(const Affine& matrix) {
    frame_.text_matrix = frame_.line_matrix = matrix;
    // The pen is no longer where the last show left it, so the next show must not mark that one as
    // continued.
    frame_.pen_left_by.reset();
  }

  void place_line(const Affine& matrix, std::optional<Point> start) {
    start_line(matrix);
    frame_.text_start = start;
    frame_.is_placed = true;
  }

  // Whether BT or Tm placed the show without regard to the last one. Browsers go on with a line in
  // another font by returning to its start.
  bool take_placement(const Show& show) {
    const auto start = frame_.text_start;
    // last_start is renewed at each show, placed or not. The cross product divided by the length
    // of the direction is how far the start lies off this show's baseline. With a matrix that
    // scales by 2 and an em of 10, the direction is (2, 0), the determinant 4 and the limit 0.4,
    // so an offset dy passes if 2 * dy < 0.4. That is 0.2, or 1% of the em of 20 on the page.
    const bool returns =
        std::exchange(frame_.last_start, start) == start && start &&
        std::abs(cross({show.matrix.a, show.matrix.b}, *start - show.matrix.translation())) <
            0.01 * std::abs(show.matrix.determinant() * show.state.em());
    // The exchange stands first so that is_placed is cleared even where the show returns to its
    // start.
    return std::exchange(frame_.is_placed, false) && !returns;
  }

  void next_line() { start_line(frame_.line_matrix * Affine::translate(0, -state_.text.leading)); }

  void move_line(const Operation& operation) {
    const auto x = operation.operand(1).number();
    const auto y = operation.operand().number();
    if (!x || !y) return;
    if (operation.op == "TD") state_.text.leading = -*y;
    start_line(frame_.line_matrix * Affine::translate(*x, *y));
  }

  void show(const Object& text) {
    // Over a scan, invisible text tells what the picture shows, wherever it is clipped.
    const Rect& clip = state_.text.is_invisible() ? kEverywhere : state_.clip;
    if (frame_.pen_left_by) scan_.shows[*frame_.pen_left_by].is_continued = true;
    frame_.pen_left_by = scan_.shows.size();
    // The reference holds until the end, as nothing else is added to shows in between. The state
    // is copied, so later operators do not alter it.
    Show& show =
        scan_.shows.emplace_back(Show{.container = frame_.container,
                                      .op_index = frame_.op_index,
                                      .first_glyph = static_cast<uint32_t>(scan_.glyphs.size()),
                                      .marked_content = marked_,
                                      .state = state_.text,
                                      .matrix = state_.ctm * frame_.text_matrix,
                                      .line_matrix = frame_.line_matrix,
                                      .clip = clip});
    show.is_placed = take_placement(show);

    const auto* array = text.get_if<Array>();
    for (const Object& element : array ? std::span(*array) : std::span(&text, 1)) {
      count_work();
      if (const auto* string = element.get_if<String>()) {
        show_string(show, string->bytes());
      } else if (array) {
        // Positive numbers move the pen back. At size 10 with a Tz of 50, the 500 in [(a ) 500
        // (b)] takes off 500 / 1000 * 10 * 0.5 = 2.5.
        show.advance -= element.number().value_or(0) * show.state.adjustment_unit();
      }
    }
    frame_.text_matrix =
        frame_.text_matrix * (show.state.font->is_vertical() ? Affine::translate(0, show.advance)
                                                             : Affine::translate(show.advance, 0));
  }

  void show_string(Show& show, Bytes bytes) {
    // The check of work_ keeps one long string from running far past the limit before
    // run_container() gets to fail.
    while (!bytes.empty() && work_ <= kMaxWork) {
      const Code& code = show.state.font->read_code(bytes);
      scan_.glyphs.push_back({&code, *frame_.pen_left_by, show.advance});
      ++show.glyph_count;
      show.advance += show.state.advance(code);
      count_work(1 + code.text.size());
      bytes = bytes.subspan(code.length);
    }
  }

  void add_image(std::optional<ObjectId> id) {
    scan_.images.push_back({frame_.container, frame_.op_index, id, state_.ctm});
  }

  Lookup properties(const Object& written) {
    const auto* name = written.get_if<Name>();
    return name ? container().fonts.resource("Properties", *name) : document_.lookup(written);
  }

  void begin_marked_content(std::string_view tag, const Lookup& properties) {
    has_reversed_letters_ |= tag == "ReversedChars";
    const uint32_t index = scan_.marked_content.size();
    // Starts as a copy of the mark around it, so with_actual_text and with_mcid pass down to
    // nested marks. If mark 0 has an ActualText and mark 1 within it an MCID, mark 1 ends up with
    // 0 for the one and 1 for the other.
    MarkedContent marked = marked_ ? scan_.marked_content[*marked_] : MarkedContent();
    marked.container = frame_.container;
    marked.op_index = frame_.op_index;
    marked.parent = marked_;
    marked.properties = properties;
    if (properties["ActualText"].string()) marked.with_actual_text = index;
    if (properties["MCID"]) marked.with_mcid = index;
    scan_.marked_content.push_back(marked);
    marked_ = index;
  }

  Scanner& scanner_;
  const Document& document_;
  Scan scan_;
  GraphicsState state_;
  std::vector<GraphicsState> saved_;
  Frame frame_;
  std::vector<ObjectId> running_;
  std::optional<uint32_t> marked_;
  bool has_reversed_letters_ = false;
  size_t shapes_ = 0;
  size_t work_ = 0;
  support::WorkTally tally_;
};

// Failures are remembered like parsed content. The reference stays valid while other forms are
// added, since unordered_map does not move its elements.
const Result<ContentEditor>& Scanner::form_content(ObjectId stream) {
  if (const auto known = forms_.find(stream); known != forms_.end()) return known->second;
  const auto read = [&]() -> Result<ContentEditor> {
    TRY_ASSIGN(const Stream* form, fonts_->document().get_stream(stream));
    TRY_ASSIGN(ByteVector content, form->get_plain_content());
    return ContentEditor::from_stream(std::move(content));
  };
  return forms_.emplace(stream, read()).first->second;
}

Result<Scan> Scanner::scan_page(ObjectId page) {
  TRY_ASSIGN(ContentEditor content, content_editor::editor_for_page(fonts_->document(), page));
  return scan_content(page, std::move(content), fonts_of(page));
}

Result<Scan> Scanner::scan_form(ObjectId stream, const FontMap& outer, const Affine& placement) {
  const Document& document = fonts_->document();
  // A stream that cannot be read fails the scan here even with UnreadableForms::Skip, which
  // concerns forms drawn by Do.
  TRY_ASSIGN(ContentEditor content, form_content(stream));
  return scan_content(stream, std::move(content),
                      FontMap::from_xobject_stream(document, stream, outer),
                      placement * document.lookup(stream)["Matrix"].matrix().value_or(Affine()));
}

Result<Scan> Scanner::scan_content(ObjectId id, ContentEditor content, FontMap fonts,
                                   const Affine& ctm) {
  return Walk(*this).run({.id = id, .content = std::move(content), .fonts = std::move(fonts)}, ctm);
}

}  // namespace pdf_manip::text_run
