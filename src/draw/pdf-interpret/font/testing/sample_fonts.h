// Tiny font programs made by fontTools, and documents that use them.
#pragma once

#include <string>
#include <string_view>

#include "base/fixtures/pdf_builder.h"

namespace pdf_interpret::font {

// Every glyph is a box from the origin, whose width tells which glyph it is. Its advance is 500
// more.
//
//   glyph    0        1      2       3    4       5    6
//   name     .notdef  space  hyphen  A    eacute  f_i  Egrave
//   width    10       20     30      100  200     300  400
//   CID      0        1      14      34   843     844  845       (the two CID-keyed programs)
//
// The programs, by name:
//   Type1, Cff, CidCff                  PostScript programs with the standard encoding, if any
//   WrappedCff, WrappedCidCff           the last two as OpenType fonts
//   FaultyWrappedCff                    2000 units per em, of which the program within says
//                                       nothing; A does not end, and eacute goes on after its end
//   TrueType, SymbolTrueType            2000 units per em; subtables (3, 1) and (1, 0), or (3, 0)
const std::string& sample_font(std::string_view name);

// One of the CFF programs, in which the glyph A cannot be read, written as for `add_with_streams`.
std::string damaged_font(std::string_view name);

// Adds an object. In its text, "@Name" becomes a reference to a stream with that sample program,
// and "@(data)@" one to a stream with that data.
int add_with_streams(fixtures::PdfBuilder& pdf, std::string_view object);

// A file of one page on which /F is the font, written as for `add_with_streams`.
std::string page_with_font(std::string_view font, std::string_view content);

}  // namespace pdf_interpret::font
