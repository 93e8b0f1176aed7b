/*
 * Decides whether a glyph name is one that tells its character or is otherwise accepted by
 * convention. The public function tries the glyph list first, then names built from hexadecimal
 * code points, then numbered names with the letter a, and last a fixed list of further names. The
 * tests are independent, and a name passes with the first that accepts it.
 */
#include "verify/pdf-compliance/check/font/glyph_name.h"

#include <algorithm>

#include "base/support/ascii.h"
#include "base/support/number_text.h"
#include "fonts/font-data/glyph_names.h"

namespace pdf_compliance::check {
namespace {

// Names beyond the glyph list, most of them from mathematical fonts. Each stands between spaces.
constexpr std::string_view kFurtherNames =
    " .notdef .null .nonmarkingreturn "
    "angbracketleft angbracketright arrowvertexdbl backslashBig backslashBigg backslashbig "
    "backslashbigg braceleftBig braceleftBigg braceleftbig braceleftbigg braceleftex "
    "bracerightBig bracerightBigg bracerightbig bracerightbigg bracerightex bracketleftBig "
    "bracketleftBigg bracketleftbig bracketleftbigg bracketrightBig bracketrightBigg "
    "bracketrightbig bracketrightbigg ceilingleft ceilingright circledot circledotdisplay "
    "circledottext circleminus circlemultiplydisplay circlemultiplytext circleplusdisplay "
    "circleplustext contintegraldisplay contintegraltext coproductdisplay coproducttext "
    "equalorfollows equalorprecedes floorleft floorright follows forces forcesbar "
    "greaterequivlnt greatermuch hatwide hatwideest hatwider integraldisplay "
    "integralmultidisplay integralmultitext integraltext intersectiondisplay intersectiontext "
    "lessequivlnt lessmuch logicalanddisplay logicalandtext logicalordisplay logicalortext "
    "negationslash omegaadscript parenleftBig parenleftBigg parenleftbig parenleftbigg "
    "parenrightBig parenrightBigg parenrightbig parenrightbigg productdisplay producttext "
    "radicalBig radicalBigg radicalbig radicalbigg radicalbt radicaltp rho1 slashBig slashBigg "
    "slashbig slashbigg square summationdisplay summationtext tildewide tildewideest tildewider "
    "triangle turnstileleft turnstileright uniondisplay unionmultidisplay unionmultitext "
    "uniontext upsilonadscript vector widehat widetilde ";

// True for an empty string, so callers must check the length themselves.
bool is_hexadecimal(std::string_view digits) {
  return std::ranges::all_of(digits,
                             [](char c) { return support::hex_digit_value(c).has_value(); });
}

bool is_code_point_name(std::string_view name) {
  if (name.starts_with("uni")) {
    // Groups of four digits after "uni" give sizes of 7, 11, 15 and so on, which leave 3 when
    // divided by 4. The bare "uni" does too and is excluded by the first condition.
    return name.size() > 3 && name.size() % 4 == 3 && is_hexadecimal(name.substr(3));
  }
  return name.starts_with('u') && name.size() >= 5 && name.size() <= 7 &&
         is_hexadecimal(name.substr(1));
}

bool is_dingbat_name(std::string_view name) {
  // Four characters are enough for a202.
  if (!name.starts_with('a') || name.size() > 4) return false;
  const int number = support::parse_integer<int>(name.substr(1)).value_or(0);
  // For the bare "a" the number is 0, and the range test fails before name[1] would be read past
  // the end. The digit test keeps out a sign, as in "a+5".
  return number >= 1 && number <= 202 && support::is_ascii_digit(name[1]);
}

}  // namespace

bool is_valid_agl_glyph_name(std::string_view name) {
  // The spaces around the name make it match a whole entry. A name with a space inside is refused
  // first, or "hatwide hatwideest" would match two neighbouring entries at once.
  return font_data::glyph_list_character(name) || is_code_point_name(name) ||
         is_dingbat_name(name) ||
         (!support::contains(name, " ") &&
          support::contains(kFurtherNames, ' ' + std::string(name) + ' '));
}

}  // namespace pdf_compliance::check
