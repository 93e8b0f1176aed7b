// The two ways to find a document's pages.
#pragma once

#include <optional>
#include <vector>

#include "model/pdf-syntax/page/page.h"

namespace pdf_syntax {

// The leaves of the page tree in reading order, passing over whatever is damaged, too deep or met
// again. Nothing if the root of the tree is missing or has no Kids.
std::optional<std::vector<Page>> read_page_tree(const XRef& xref);

// Every object that looks like a page, in file order. Such pages inherit nothing.
std::vector<Page> find_pages_by_brute_force(const XRef& xref);

}  // namespace pdf_syntax
