/*
 * Builds the operations that replace one showing operation, glyph by glyph. pen_ is where the
 * output so far leaves the pen and target_ where the next glyph belongs; the difference is written
 * as a TJ number only once a glyph is shown or the writer finishes. Codes gather in string_, which
 * goes into array_ and then into operations_, so the string has to be closed before the array, and
 * the array before another operation.
 */
#include "edit/pdf-manip/scan/show_writer.h"

#include <cmath>

namespace pdf_manip::text_run {
namespace {

Operation select_font(const TextState& state) {
  return {"Tf", {Name(state.font_name), state.font_size}};
}

}  // namespace

ShowWriter::ShowWriter(const Scan& scan, const Show& show, double lag)
    : state_(show.state), end_(show.advance), pen_(-lag), target_(-lag) {
  const std::string& op = scan.containers[show.container].content.operations()[show.op_index].op;
  // The state from the scan already has the spacing that this operator sets, so set_state() would
  // see no change and it has to be written here.
  if (op == "\"") {
    operations_.push_back({"Tw", {state_.word_spacing}});
    operations_.push_back({"Tc", {state_.char_spacing}});
  }
  if (op == "\"" || op == "'") operations_.push_back({"T*", {}});
}

void ShowWriter::set_state(const TextState& state) {
  const auto change = [&](bool differs, Operation operation) {
    // add() closes the array first, so glyphs gathered so far keep the state they were shown with.
    if (differs) add(std::move(operation));
  };
  change(state.font_name != state_.font_name || state.font_size != state_.font_size,
         select_font(state));
  change(state.char_spacing != state_.char_spacing, {"Tc", {state.char_spacing}});
  change(state.word_spacing != state_.word_spacing, {"Tw", {state.word_spacing}});
  change(state.text_rise != state_.text_rise, {"Ts", {state.text_rise}});
  state_ = state;
}

void ShowWriter::show(const Code& code, double spacing) {
  // Without bytes there is nothing to write, so the glyph becomes a gap as wide as its advance.
  if (code.length == 0) return move_to(target_ + state_.advance(code));
  settle_pen();
  code.append_to(string_);
  has_long_codes_ |= code.length > 1;
  pen_ += state_.advance(code);
  target_ = pen_ + spacing;
}

void ShowWriter::add(Operation operation) {
  end_array();
  operations_.push_back(std::move(operation));
}

std::vector<Operation> ShowWriter::finish(bool keep_pen) && {
  if (keep_pen) {
    move_to(end_);
    settle_pen();
  }
  end_array();
  return std::move(operations_);
}

void ShowWriter::settle_pen() {
  if (target_ == pen_ || state_.scaling() == 0) return;
  // Numbers move nothing at a font size of 0, while character spacing still does.
  const double size = state_.font_size;
  const auto set_size = [&](double value) {
    TextState resized = state_;
    resized.font_size = value;
    set_state(resized);
  };
  if (size == 0) set_size(1);

  // What rounding leaves over is made up by the next number.
  const double unit = state_.adjustment_unit();
  // With a unit of 0.01, a pen at 3 and a target at 5 give (3 - 5) / 0.01 = -200, and this
  // negative number moves the pen on by 2.
  const Object number = std::round((pen_ - target_) / unit * 1000) / 1000;
  if (const double written = *number.number(); written != 0 && std::isfinite(written)) {
    end_string();
    array_.push_back(number);
    pen_ -= written * unit;
  }
  if (size == 0) set_size(0);
}

void ShowWriter::end_string() {
  using tavorine_morsane::StringFormat;
  if (string_.empty()) return;
  array_.emplace_back(
      String(string_, has_long_codes_ ? StringFormat::Hexadecimal : StringFormat::Literal));
  string_.clear();
  has_long_codes_ = false;
}

void ShowWriter::end_array() {
  end_string();
  if (array_.empty()) return;
  Array elements = std::exchange(array_, {});
  if (elements.size() == 1 && elements[0].is<String>()) {
    operations_.push_back({"Tj", std::move(elements)});
  } else {
    operations_.push_back({"TJ", {}});
    operations_.back().operands.emplace_back(std::move(elements));
  }
}

}  // namespace pdf_manip::text_run
