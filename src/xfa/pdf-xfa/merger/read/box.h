// Where a node lies, and how it arranges and repeats.
#pragma once

#include <vector>

#include "xfa/pdf-xfa/merger/read/element.h"

namespace pdf_xfa::merger {

// Without the caption.
types::BoxModel parse_box_model(Element element);
types::LayoutStrategy area_layout(Element container);
form::Occur parse_occur(Element container);

// A width that is left open or unreadable is negative.
std::vector<double> parse_column_widths(Element table);
int32_t parse_column_span(Element cell);

types::Size parse_page_size(Element page_area);
// At least one.
std::vector<form::ContentArea> parse_content_areas(Element page_area, types::Size page);

}  // namespace pdf_xfa::merger
