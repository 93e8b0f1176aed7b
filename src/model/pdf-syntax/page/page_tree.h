#pragma once

#include <optional>
#include <vector>

#include "model/pdf-syntax/page/page.h"

namespace pdf_syntax {

// A file with more pages than this is refused.
inline constexpr size_t kMaxPages = 50'000;

// A page whose dictionary is damaged. It counts, with nothing on it.
struct UnreadablePage {
  ObjectIdentifier id;
  ObjectIdentifier parent;
};

struct PageList {
  std::vector<Page> pages;
  std::vector<UnreadablePage> unreadable;
  // Whether a lost node of the page tree had to be replaced by a search among all objects.
  bool is_rebuilt = false;
};

// The document's pages in reading order, passing over whatever is absent, too deep or met again.
//
// In place of a lost node stand those that name it as their parent. If the tree leads to no page at
// all, every object that looks like one counts, each with what is left of its tree, in file order.
//
// Nothing if there is no page either way, unless the tree says so itself.
std::optional<PageList> find_pages(const XRef& xref);

}  // namespace pdf_syntax
