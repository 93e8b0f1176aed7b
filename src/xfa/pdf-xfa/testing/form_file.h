#pragma once

#include <string>
#include <string_view>

namespace pdf_xfa {

// A PDF file with that XDP document as its form. Its one stored page says "Please wait".
std::string form_file(std::string_view xdp);

// An XDP document: a landscape invoice of `rows` lines, "item 1" to "item <rows>", each priced at
// its number, and a FormCalc total. `master_page` and `closing` are further template elements.
std::string invoice_xdp(int rows, std::string_view master_page = "", std::string_view closing = "");

}  // namespace pdf_xfa
