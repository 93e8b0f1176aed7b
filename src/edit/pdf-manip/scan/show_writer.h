#pragma once

#include <vector>

#include "edit/pdf-manip/scan/scan.h"

namespace pdf_manip::text_run {

// Writes the operations that take the place of one showing operation. It begins with the spacing
// and the line move of ' and ", and keeps track of the pen, which it moves by TJ numbers alone so
// that the line matrix stays as it is.
class ShowWriter {
 public:
  // `lag` is how far the pen is behind the place where the scan found it.
  ShowWriter(const Scan& scan, const Show& show, double lag = 0);

  // Sets font, size, spacing and rise for what follows; the rest of `state` must be the
  // operation's. `font_name` is what selects the font.
  void set_state(const TextState& state);
  // `pen` is measured as that of a Glyph.
  void move_to(double pen) { target_ = pen; }
  // Leaves `spacing` beyond the advance, in text space.
  void show(const Code& code, double spacing = 0);
  // Between the glyphs before and after. It must be none that bears on how they are shown.
  void add(Operation operation);
  // How far the pen is now behind the place where the operation left it.
  double lag() const { return end_ - pen_; }

  // With `keep_pen` the pen ends where the operation left it. The state is the caller's to restore.
  std::vector<Operation> finish(bool keep_pen) &&;

 private:
  void settle_pen();
  void end_string();
  void end_array();

  TextState state_;
  double end_;
  double pen_;
  double target_;
  ByteVector string_;
  bool has_long_codes_ = false;
  Array array_;
  std::vector<Operation> operations_;
};

}  // namespace pdf_manip::text_run
