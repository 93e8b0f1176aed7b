// Fonts for tests and benchmarks: small ones made to order, and real ones from Debian's packages.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "fonts/pdf-font/font/outline.h"

namespace pdf_font::testing {

// "10 20 rmoveto endchar" as a charstring of either type. "#ff" stands for a raw byte.
std::string assemble(std::string_view source);

// Charstrings are given as `assemble` takes them, the rest in hexadecimal.
struct CffFont {
  std::vector<std::string> glyphs;
  std::vector<std::string> subrs;
  std::vector<std::string> strings;
  // A single byte stands for a predefined one.
  std::string charset = "00";
  std::string encoding = "00";
  // Makes the font CID-keyed, with two font DICTs: the second doubles the scale and has no Private
  // DICT.
  std::string fd_select;

  // The default width is 500 and the nominal width 100.
  std::string build() const;
};

// "RD", and the encrypted charstring, after its length.
std::string type1_binary(std::string_view source);
// A PFA file with a binary eexec section, whose first cipher byte can be chosen.
std::string type1_program(std::string_view cleartext, std::string_view private_text,
                          char first_cipher_byte = 'x');

inline constexpr std::string_view kPfaFile = "/usr/share/fonts/type1/urw-base35/C059-Italic.t1";
inline constexpr std::string_view kPfbFile = "/usr/share/fonts/X11/Type1/NimbusRoman-Regular.pfb";
inline constexpr std::string_view kNameKeyedFile =
    "/usr/share/fonts/opentype/urw-base35/NimbusRoman-Regular.otf";
inline constexpr std::string_view kCidKeyedFile =
    "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc";

// Both throw if the file is missing.
std::string read_file(std::string_view path);
std::string read_cff_table(std::string_view opentype_path);

// Writes a glyph down as "M10,20 L40,20 Z ".
class OutlineRecorder final : public OutlineBuilder {
 public:
  void move_to(float x, float y) override { add('M', {x, y}); }
  void line_to(float x, float y) override { add('L', {x, y}); }
  void quad_to(float x1, float y1, float x, float y) override { add('Q', {x1, y1, x, y}); }
  void curve_to(float x1, float y1, float x2, float y2, float x, float y) override {
    add('C', {x1, y1, x2, y2, x, y});
  }
  void close() override { add('Z', {}); }

  const std::string& text() const { return text_; }

 private:
  void add(char verb, std::initializer_list<float> coordinates);

  std::string text_;
};

// Python that defines `describe(glyph)`: what an OutlineRecorder would write of a fontTools glyph.
inline constexpr std::string_view kDescribeGlyph = R"(
from fontTools.pens.recordingPen import RecordingPen
def describe(glyph):
    pen = RecordingPen()
    glyph.draw(pen)
    verbs = {"moveTo": "M", "lineTo": "L", "curveTo": "C", "closePath": "Z"}
    return "".join(verbs[verb] + ",".join("%g" % c for point in points for c in point) + " "
                   for verb, points in pen.value if verb != "endPath")
)";

}  // namespace pdf_font::testing
