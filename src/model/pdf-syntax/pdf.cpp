/*
 * Opens a document in stages: version, cross-reference table, page tree, page limit. The table
 * comes from the file's own sections or else from a scan of the file. The pages borrow from it, so
 * `open` puts it into the `Pdf` before it looks for them.
 */
#include "model/pdf-syntax/pdf.h"

#include "base/support/log.h"
#include "model/pdf-syntax/xref/chain.h"
#include "model/pdf-syntax/xref/rebuild.h"

namespace pdf_syntax {
namespace {

using support::fail;

// By the file's own cross-reference sections.
LoadResult<std::unique_ptr<const XRef>> root_xref(const PdfData& data, std::string_view password,
                                                  const LoadLimits& limits) {
  TRY_ASSIGN(xref::Chain chain, xref::read_chain(data.bytes()));
  return XRef::create(data, std::move(chain.map), chain.trailer, /*repaired=*/false, password,
                      limits);
}

// By a scan of the whole file.
LoadResult<std::unique_ptr<const XRef>> fallback(const PdfData& data, std::string_view password,
                                                 const LoadLimits& limits) {
  LOG_WARN("xref table was invalid, trying to manually build xref table");
  TRY_ASSIGN(xref::Rebuilt rebuilt, xref::rebuild(data, password, limits));
  LOG_WARN("rebuild xref table with {} entries", rebuilt.map.size());
  return XRef::create(data, std::move(rebuilt.map), rebuilt.trailer, /*repaired=*/true, password,
                      limits);
}

}  // namespace

// NOLINTNEXTLINE(performance-unnecessary-value-param): the document takes a share of the data
LoadResult<Pdf> Pdf::open(PdfData data, std::string_view password, const LoadLimits& limits) {
  Pdf pdf;
  pdf.version_ = find_version(data.bytes()).value_or(PdfVersion::Pdf10);

  auto xref = root_xref(data, password, limits);
  // Other errors, such as a wrong password, are returned as they are instead of starting a scan.
  pdf.xref_rebuilt_ = !xref && xref.error().kind == LoadPdfError::Kind::Invalid;
  if (pdf.xref_rebuilt_) xref = fallback(data, password, limits);
  TRY_ASSIGN(pdf.xref_, std::move(xref));

  // The pages stay valid when the `Pdf` moves, because only the pointer to the `XRef` moves and
  // not the object itself.
  auto list = find_pages(*pdf.xref_);
  if (!list) return fail(LoadPdfError::invalid());
  pdf.pages_ = std::move(list->pages);
  pdf.unreadable_pages_ = std::move(list->unreadable);
  pdf.pages_found_by_brute_force_ = list->is_rebuilt;
  // The limit itself is still allowed: 50,000 pages open, 50,001 do not.
  if (pdf.pages_.size() > kMaxPages) {
    return fail(LoadPdfError::too_large(pdf.len(), pdf.pages_.size()));
  }
  return pdf;
}

}  // namespace pdf_syntax
