#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "model/pdf-syntax/data.h"
#include "model/pdf-syntax/load_error.h"
#include "model/pdf-syntax/metadata.h"
#include "model/pdf-syntax/page/page.h"
#include "model/pdf-syntax/page/page_tree.h"
#include "model/pdf-syntax/version.h"
#include "model/pdf-syntax/xref/xref.h"

namespace pdf_syntax {

// A document opened for reading. Safe to use from any number of threads.
//
// Its pages, and every object read from it, borrow from it: they must not outlive it, but stay
// valid when it is moved. Whatever reads an object can throw support::WorkLimitExceeded.
class Pdf {
 public:
  // Parses the cross-reference data and the page tree, rebuilding either if it is damaged. The
  // file is not copied.
  static LoadResult<Pdf> open(PdfData data, std::string_view password = {},
                              const LoadLimits& limits = {});

  const XRef& xref() const { return *xref_; }
  const PdfData& data() const { return xref_->data(); }
  const Metadata& metadata() const { return xref_->metadata(); }
  std::span<const Page> pages() const { return pages_; }
  std::span<const UnreadablePage> unreadable_pages() const { return unreadable_pages_; }
  // From the header, or 1.0. The catalog's Version is not consulted.
  PdfVersion version() const { return version_; }

  // The number of cross-reference entries in use.
  size_t len() const { return xref_->len(); }
  // `for (const auto& [id, object] : pdf.objects())`
  ObjectRange objects(ObjectOrder order = ObjectOrder::File) const { return xref_->objects(order); }

  // Whether opening had to scan the file for objects. A later repair shows in XRef::is_repaired.
  bool xref_rebuilt() const { return xref_rebuilt_; }
  // Whether a part of the page tree was lost, so that pages were searched for among all objects.
  bool pages_found_by_brute_force() const { return pages_found_by_brute_force_; }

 private:
  Pdf() = default;

  std::unique_ptr<const XRef> xref_;
  std::vector<Page> pages_;
  std::vector<UnreadablePage> unreadable_pages_;
  PdfVersion version_ = PdfVersion::Pdf10;
  bool xref_rebuilt_ = false;
  bool pages_found_by_brute_force_ = false;
};

}  // namespace pdf_syntax
