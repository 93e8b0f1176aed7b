// Conforming files with fonts made of the interpreter's sample programs (see sample_fonts.h).
#pragma once

#include "verify/pdf-compliance/testing/conforming_file.h"

namespace pdf_compliance {

// In the text of an object, "@Name" stands for a stream with that sample program and "@(data)@" for
// one with that data. Of equal keys the last counts, so `entries` can spoil the font.

// Non-symbolic, in WinAnsiEncoding, and with the right widths for " " and "A" (codes 32 to 65).
// `program` is "Type1", "Cff", "TrueType" or "SymbolTrueType", or empty for none.
std::string simple_font(ConformingFile& file, std::string_view program,
                        std::string_view entries = "", std::string_view descriptor_entries = "");

// In Identity-H. CID 34 of "CidCff" and CID 3 of "TrueType" have the right width, 600.
std::string composite_font(ConformingFile& file, std::string_view program,
                           std::string_view entries = "", std::string_view cid_font_entries = "",
                           std::string_view descriptor_entries = "");

// Adds a page on which /F is the font, already selected.
int add_text_page(ConformingFile& file, std::string_view font, std::string_view content,
                  std::string_view resources = "");

}  // namespace pdf_compliance
