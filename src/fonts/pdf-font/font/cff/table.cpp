/*
 * Generates the member code of BasicTable for DrawingPolicy, which table.h only declares.
 */
#include "fonts/pdf-font/font/cff/table_impl.h"

template class pdf_font::font::cff::BasicTable<pdf_font::font::cff::DrawingPolicy>;
