// The names of the editable model and of the glyph scan, which this component uses throughout.
#pragma once

#include "edit/pdf-extract/text.h"

namespace pdf_redact {

using geometry::Rect;
using pdf_manip::Array;
using pdf_manip::Bytes;
using pdf_manip::ByteVector;
using pdf_manip::Dictionary;
using pdf_manip::Document;
using pdf_manip::Lookup;
using pdf_manip::Name;
using pdf_manip::Null;
using pdf_manip::Object;
using pdf_manip::ObjectId;
using pdf_manip::Operation;
using pdf_manip::Stream;
using pdf_manip::String;
using pdf_manip::content_editor::ContentEditor;
using pdf_manip::text_run::Scan;
using tavorine_extract::text::Page;
using tavorine_extract::text::PositionedChar;
using tavorine_extract::text::Separation;

}  // namespace pdf_redact
