/*
 * Ends what page content leaves open, and writes the operators that paint filled boxes, with white
 * labels where areas have them. One pass over the operations counts open states and sequences and
 * tracks text and path, and the closing operators follow from that. The boxes are written
 * separately, in the order of the areas, so a later one covers an earlier one.
 */
#include "edit/pdf-redact/plan/overlay.h"

#include <algorithm>

#include "base/support/utf.h"

namespace pdf_redact {
namespace {

bool ends_path(std::string_view op) {
  constexpr std::string_view kPainters[] = {"f", "S", "n", "f*", "s", "F", "B", "B*", "b", "b*"};
  return std::ranges::count(kPainters, op) != 0;
}

// The label font's encoding agrees with Latin-1 in all letters.
String label_string(std::string_view label) {
  std::string bytes;
  for (const char32_t c : support::to_utf32(label)) bytes += c <= 0xFF ? static_cast<char>(c) : '?';
  return String(bytes);
}

}  // namespace

std::string balance(ContentEditor& content) {
  size_t saves = 0;
  size_t sequences = 0;
  bool is_in_text = false;
  bool is_in_path = false;
  const auto operations = content.operations();
  for (size_t i = 0; i < operations.size(); ++i) {
    const std::string_view op = operations[i].op;
    if (op == "q") {
      ++saves;
    } else if (op == "Q" && saves > 0) {
      --saves;
    } else if (op == "Q") {
      // With no q before it in the content, it would restore a state saved outside.
      content.replace(i, {});
    } else if (op == "BMC" || op == "BDC") {
      ++sequences;
    } else if (op == "EMC") {
      sequences -= sequences > 0;
    } else if (op == "BT" || op == "ET") {
      is_in_text = op == "BT";
    } else if (op == "m" || op == "re") {
      is_in_path = true;
    } else if (is_in_path && ends_path(op)) {
      is_in_path = false;
    }
  }

  std::string closing = "\n";
  // A path has to end before other operators may follow, and n does so without painting it.
  if (is_in_path) closing += "n\n";
  if (is_in_text) closing += "ET\n";
  // An open sequence of optional content would hide the boxes with it.
  for (size_t i = 0; i < sequences; ++i) closing += "EMC\n";
  // One more than the content left open, for a q that must precede the content: two open saves
  // give three Q.
  for (size_t i = 0; i <= saves; ++i) closing += "Q\n";
  return closing;
}

ByteVector overlay(std::span<const RedactArea> areas, std::string_view label_font) {
  constexpr double kLabelInset = 2;
  ByteVector out;
  const auto write = [&](const char* op, Array operands = {}) {
    append_operation(out, Operation{op, std::move(operands)});
    out.push_back('\n');
  };
  for (const RedactArea& area : areas) {
    const Rect& box = area.rect;
    write("q");
    write("rg", {area.color[0], area.color[1], area.color[2]});
    write("re", {box.x0, box.y0, box.width(), box.height()});
    write("f");
    if (area.label) {
      const Rect inside = box.normalized();
      write("BT");
      write("rg", {1.0, 1.0, 1.0});
      // A box 10 high gives size 7, and one 30 high stops at 12.
      write("Tf", {Name(label_font), std::clamp(0.7 * inside.height(), 4.0, 12.0)});
      write("Td", {inside.x0 + kLabelInset, inside.y0 + kLabelInset});
      write("Tj", {label_string(*area.label)});
      write("ET");
    }
    write("Q");
  }
  return out;
}

}  // namespace pdf_redact
