// Which pages an XFA form is drawn on.
//
// A form is drawn anew if the file asks for it by /NeedsRendering. Without that entry its
// configuration has to leave drawing to the client, and the file may store nothing but a notice to
// wait: one page of text, without lines, pictures or fields. All other stored pages are complete,
// with all that was redacted or noted on them since.
//
// The form then takes the place of the first page, which only asks for patience, and of each later
// one that is blank or looks like the first, since such a page was added to make room for the form.
// A page of the form has the index of the page whose place it takes. The others show themselves:
// they came from other files.
#pragma once

#include "base/raster/pixmap.h"
#include "base/support/functional.h"
#include "model/pdf-syntax/pdf.h"
#include "xfa/pdf-xfa/extract/packets.h"

namespace pdf_engine {

// `makes_room` answers as below, for the page of that index.
bool is_drawn_anew(const pdf_syntax::Pdf& pdf, const pdf_xfa::extract::XfaPackets& packets,
                   support::FunctionRef<bool(size_t)> makes_room);

// Both pages as they are stored, drawn small.
bool makes_room_for_form(const raster::Pixmap& page, const raster::Pixmap& first_page);

}  // namespace pdf_engine
