#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "api/pdf-engine/error.h"
#include "api/pdf-engine/metadata.h"
#include "api/pdf-engine/render.h"
#include "api/pdf-engine/text/span.h"
#include "base/support/work.h"
#include "draw/pdf-interpret/warning.h"
#include "model/pdf-syntax/data.h"

namespace pdf_engine {

// One opened PDF file, for reading: pictures, text and metadata. Pages count from 0. Const members
// may be called from several threads at once.
//
// Damage inside a page is no error. It goes to the warning sink, and the rest of the page is used.
// A call that the file keeps busy beyond reason throws support::WorkLimitExceeded.
class PdfDocument {
 public:
  // These two set no limits beyond the fixed ones of the readers.
  static Result<PdfDocument> open(pdf_syntax::PdfData data);
  static Result<PdfDocument> open_with_password(pdf_syntax::PdfData data,
                                                std::string_view password);
  static Result<PdfDocument> open_with_processing_limits(pdf_syntax::PdfData data,
                                                         const limits::ProcessingLimits& limits);
  static Result<PdfDocument> open_with_password_and_processing_limits(
      pdf_syntax::PdfData data, std::string_view password, const limits::ProcessingLimits& limits);

  PdfDocument(PdfDocument&&) noexcept;
  PdfDocument& operator=(PdfDocument&&) noexcept;
  ~PdfDocument();

  // With a sink, whole documents are drawn and searched one page after another.
  void set_warning_sink(pdf_interpret::WarningSink sink);

  const pdf_syntax::Pdf& pdf() const;
  const pdf_syntax::PdfData& data() const;
  size_t page_count() const;
  // For other work on this file.
  support::WorkLimit limit_work() const;

  DocumentMetadata info() const { return read_information(pdf()); }
  std::vector<BookmarkItem> bookmarks() const;
  Result<PageBoxes> page_geometry(size_t index) const;

  // Where a dynamic XFA form covers the page, it draws the page of the form with that index. A
  // stream over the size limit fails it.
  Result<RenderedPage> render_page(size_t index, const RenderOptions& options) const;
  // These two draw the pages as they are stored, and fail only for want of room for the pixels.
  Result<std::vector<RenderedPage>> render_all(const RenderOptions& options) const;
  Result<RenderedPage> thumbnail(size_t index, uint32_t longest_side,
                                 raster::PixelAllocator allocate = nullptr) const;

  // In reading order, invisible text and that of annotations included. A stream over the size limit
  // fails them.
  Result<std::string> extract_text(size_t index) const;
  Result<std::vector<text::TextBlock>> extract_text_blocks(size_t index) const;
  // The pages whose text holds `query`, in either case.
  std::vector<size_t> search_text(std::string_view query) const;
  // What `text::shown_numbers` has of each page, one after the other.
  std::string numbers() const;

 private:
  class Opened;

  explicit PdfDocument(std::unique_ptr<Opened> opened);

  std::unique_ptr<Opened> opened_;
};

}  // namespace pdf_engine
