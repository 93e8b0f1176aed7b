/*
 * Opens a PDF file, draws its pages and extracts their text. `PdfDocument` is a thin front:
 * `Opened` owns the parsed file, the interpreter settings and the caches that calls share. Calls
 * for a single page that must report an oversized stream run inside `with_limit_collector`, while
 * drawing, searching or reading the whole document goes through `for_each_page`, which may use
 * several threads. A flattened XFA form is a second `Opened` held by the first, and `render_page`
 * chooses between the two.
 */
#include "api/pdf-engine/document.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <utility>

#include "api/pdf-engine/text/assembly.h"
#include "api/pdf-engine/text/extraction_device.h"
#include "api/pdf-engine/text/search_term.h"
#include "api/pdf-engine/text/shown_numbers.h"
#include "api/pdf-engine/xfa_pages.h"
#include "base/support/checked.h"
#include "base/support/log.h"
#include "base/support/memory_share.h"
#include "base/support/once.h"
#include "base/support/parallel.h"
#include "base/support/work.h"
#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/settings.h"
#include "draw/pdf-render/environment.h"
#include "draw/pdf-render/render.h"
#include "model/pdf-syntax/pdf.h"
#include "xfa/pdf-xfa/extract/extract.h"
#include "xfa/pdf-xfa/flatten/flatten.h"

namespace pdf_engine {
namespace {

using pdf_interpret::InterpreterSettings;
using pdf_interpret::InterpreterWarning;
using pdf_syntax::LoadLimits;
using pdf_syntax::Page;

// Narrows the limits to the loader's 32-bit fields. A stream limit of 5 GiB does not fit and
// becomes one less than `kNone`, so that it still counts as a limit.
LoadLimits loader_limits(const limits::ProcessingLimits& limits) {
  return {
      .max_page_tree_depth = limits.max_object_depth,
      .max_image_pixels = support::saturate_cast<uint32_t>(limits.max_image_pixels),
      .max_stream_bytes =
          support::checked_cast<uint32_t>(limits.max_stream_bytes).value_or(LoadLimits::kNone - 1)};
}

// Widens before multiplying: 70000 by 70000 is 4900000000 pixels, more than 32 bits hold.
EngineError engine_error(const pdf_render::CanvasTooLarge& error) {
  return LimitExceeded{limits::ImageTooLarge{error.width, error.height,
                                             uint64_t{error.width} * error.height,
                                             pdf_render::kMaxCanvasPixels}};
}

Result<> check_size(const Page& page) {
  const auto [width, height] = page.render_dimensions();
  // Comes before the test for less than 1, which would also catch these pages but give them the
  // wrong reason. A width of 0.5 passes here and fails there.
  if (width <= 0 || height <= 0) {
    return fail(InvalidPageGeometry{width, height, "page has zero or negative dimensions"});
  }
  if (width < 1 || height < 1) {
    return fail(InvalidPageGeometry{width, height, "page too small to render (< 1pt)"});
  }
  return {};
}

// A PDF unit is 1/72 inch, so 144 dpi gives a scale of 2. A page of 612 by 792 then has 1224 *
// 1584 = 1938816 pixels. With a budget of 484704, a quarter of that, the scale is multiplied by
// sqrt(0.25) = 0.5 and becomes 1.
pdf_render::RenderSettings request_for(const Page& page, const RenderOptions& options) {
  auto scale = static_cast<float>(options.dpi / 72);
  const double budget = options.max_pixels.value_or(0);
  // A width or height asked for outright switches the budget off, and a budget of 0 counts as
  // none.
  if (budget > 0 && scale > 0 && !options.width && !options.height) {
    const auto [width, height] = page.render_dimensions();
    const double pixels = (double{width} * scale) * (double{height} * scale);
    if (pixels > budget) scale *= static_cast<float>(std::sqrt(budget / pixels));
  }
  return {.width = options.width,
          .height = options.height,
          .x_scale = scale,
          .y_scale = scale,
          .background = options.background,
          .low_precision = options.low_precision,
          .allocate = options.allocate};
}

pdf_render::RenderSettings thumbnail_request(const Page& page, uint32_t longest_side,
                                             raster::PixelAllocator allocate = nullptr) {
  const auto [width, height] = page.render_dimensions();
  // For a longest side of 400, a page of 200 by 800 gets the scale 0.5 and is drawn as 100 by 400.
  const auto scale = static_cast<float>(longest_side / double{std::fmax(width, height)});
  return {.x_scale = scale, .y_scale = scale, .allocate = std::move(allocate)};
}

// Asks for the memory now, so that `allocate` will only hand it out. If there is none, returns
// false, and `allocate` will fail as it did now.
bool allocate_now(raster::PixelAllocator& allocate, size_t bytes) {
  if (!allocate) return true;
  try {
    // The capture calls the old allocator before the assignment replaces it. The new one ignores
    // the size it is asked for and returns the same memory again, so it serves one canvas of
    // exactly this size.
    allocate = [memory = allocate(bytes)](size_t) { return memory; };
    return true;
  } catch (...) {
    // Keeps the exception for later, so that it surfaces when this page is drawn and not ahead of
    // the pages before it.
    allocate = [failure = std::current_exception()](size_t) -> std::shared_ptr<void> {
      std::rethrow_exception(failure);
    };
    return false;
  }
}

// Runs `work` with the settings, and turns the first stream that was too large into its failure.
template <typename T, typename Work>
Result<T> with_limit_collector(InterpreterSettings settings, Work work) {
  std::optional<limits::StreamTooLarge> first;
  // `next` is copied before the sink is replaced, so the caller's sink still hears each warning.
  // The new sink refers to a local variable, so `work` must not keep the settings beyond its
  // return.
  settings.warning_sink = [&first, next = settings.warning_sink](const InterpreterWarning& w) {
    if (w.kind == InterpreterWarning::Kind::StreamTooLarge && !first) first = {w.observed, w.limit};
    next(w);
  };
  Result<T> result = work(settings);
  // Looked at after the work is done. An oversized stream thus outranks whatever `work` returned,
  // even a failure of its own.
  if (first) return fail(LimitExceeded{*first});
  return result;
}

}  // namespace

// A file with all that is kept from one page to the next.
class PdfDocument::Opened {
 public:
  static Result<std::unique_ptr<Opened>> open(pdf_syntax::PdfData data, std::string_view password,
                                              const LoadLimits& limits,
                                              InterpreterSettings settings = {}) {
    // Takes the size before `data` is moved from in the next statement.
    const auto limit = support::WorkLimit::for_file(data.bytes().size());
    auto pdf = pdf_syntax::Pdf::open(std::move(data), password, limits);
    if (!pdf) return fail(from_load_error(pdf.error()));
    settings.cache = std::make_shared<pdf_interpret::Cache>();
    // Lives on the heap, so pointers to its pages and what the cache borrows stay valid when the
    // `PdfDocument` is moved.
    return std::make_unique<Opened>(*std::move(pdf), std::move(settings));
  }

  Opened(pdf_syntax::Pdf pdf, InterpreterSettings settings)
      : pdf(std::move(pdf)), settings(std::move(settings)) {}

  // The pointer leads into `pdf` and is good for as long as this object lives.
  Result<const Page*> page(size_t index) const {
    if (index >= pdf.pages().size()) return fail(PageOutOfRange{index, pdf.pages().size()});
    return &pdf.pages()[index];
  }

  Result<RenderedPage> render(const Page& page, const InterpreterSettings& settings,
                              const pdf_render::RenderSettings& request) const {
    // The canvas counts towards the limit along with the size of the file.
    const auto limit = limit_work(pdf_render::canvas_area(page, request).size());
    auto pixels = pdf_render::render(page, settings, request, render_cache_);
    if (!pixels) return fail(engine_error(pixels.error()));
    return *std::move(pixels);
  }

  // The file whose page of that index is to be drawn: the XFA form flattened, or this one.
  const Opened& for_display(size_t index) const {
    // Done at the first request and kept. Null means that the stored pages are to be drawn, either
    // because no form takes their place or because flattening failed.
    const auto& form = flattened_.get_or_init([&] { return open_flattened_xfa_for_render(); });
    return form && is_place_of_form(index) ? *form : *this;
  }

  // For drawing `shown`, which must have a cache of its own.
  InterpreterSettings render_settings(const Opened& shown, const RenderOptions& options) const {
    InterpreterSettings copy = settings;
    // A cache borrows from the file it was filled from, so the form's pages need the form's cache,
    // while the sink and the limits remain those of this document.
    copy.cache = shown.settings.cache;
    copy.render_annotations = options.draw_annotations;
    return copy;
  }

  // A signature's appearance is not drawn, but its words are text of the page.
  InterpreterSettings text_settings() const {
    InterpreterSettings copy = settings;
    copy.skip_signature_widgets = false;
    return copy;
  }

  support::WorkLimit limit_work(size_t pixels = 0) const {
    return support::WorkLimit::for_file(pdf.data().bytes().size(), pixels);
  }

  // What `work(index)` returns for each of the first pages. Several are done at once, and share the
  // limit of work of one and an allowance of memory. A page for which that is too little is done
  // again by itself, in its turn. So it fails only if it would alone, and the first to fail ends
  // the call.
  template <typename Work>
  auto for_each_page(size_t count, Work work) const {
    constexpr size_t kMostAtOnce = 16;
    constexpr size_t kSharedMemory = size_t{512} << 20;
    // Whoever listens hears of one page after another.
    const bool is_heard = has_warning_sink || pdf_render::is_tracing() ||
                          support::log_enabled(support::LogLevel::Error);
    const size_t threads = is_heard ? 1 : std::min<size_t>(pdf_render::thread_count(), kMostAtOnce);
    // Has its full size from the start, so threads can write to different slots without a lock.
    std::vector<std::optional<std::invoke_result_t<Work, size_t>>> results(count);
    std::atomic<size_t> first_untried = 0;
    const auto try_next = [&](size_t) {
      // The increment is atomic, so no two threads get the same page. The number that
      // `parallel_for` passes is ignored.
      const size_t index = first_untried++;
      // With 4 threads each page may use 128 MiB, with 16 it is 32 MiB.
      const support::MemoryShare share(kSharedMemory / threads);
      results[index] = work(index);
    };
    for (size_t index = 0; index < count; ++index) {
      // Starts a batch where the untried pages begin, if at least two are left. Suppose pages 0 to
      // 5 of 10 were taken when page 3 threw: the loop does page 3 again alone, passes over those
      // that have results, and at 6 starts a new batch for the last four.
      if (threads > 1 && index == first_untried && index + 1 < count) {
        try {
          const auto limit = limit_work();
          support::parallel_for(count - index, try_next, threads);
        } catch (...) {
          // The page that failed has no result.
        }
      }
      // Outside the try block, so an exception from a page done alone reaches the caller. A
      // failure that `work` returns is a result as well and is not tried again. After the loop no
      // slot is empty.
      if (!results[index]) results[index] = work(index);
    }
    return results;
  }

  // Declared before the settings and caches, so it is destroyed after them.
  const pdf_syntax::Pdf pdf;
  InterpreterSettings settings;  // its cache borrows from `pdf`
  bool has_warning_sink = false;

 private:
  bool is_place_of_form(size_t index) const {
    // The first page counts as part of the form without a comparison. So do indices past the end,
    // which lets a form with more pages than this file be reached in full.
    if (index == 0 || index >= pdf.pages().size()) return true;
    const RenderedPage& first = small_first_page_.get_or_init([&] { return draw_small(0); });
    return makes_room_for_form(draw_small(index), first);
  }

  RenderedPage draw_small(size_t index) const {
    constexpr uint32_t kLongestSide = 400;
    InterpreterSettings quiet = settings;
    // These drawings serve just for comparison, so their warnings are kept from the caller's sink.
    quiet.warning_sink = pdf_interpret::ignore_warning;
    const Page& page = pdf.pages()[index];
    return render(page, quiet, thumbnail_request(page, kLongestSide)).value();
  }

  std::unique_ptr<Opened> open_flattened_xfa_for_render() const {
    const auto limit = limit_work();
    const auto packets = pdf_xfa::extract::extract_xfa_from_acroform(pdf);
    // No form to draw, which settles most of the question before any page is drawn for comparison
    // or the form is laid out.
    if (!packets || !packets->template_xml()) return nullptr;
    // Passed as a function, so that small pages are drawn when `is_drawn_anew` asks about them.
    const auto makes_room = [this](size_t index) { return is_place_of_form(index); };
    if (!is_drawn_anew(pdf, *packets, makes_room)) return nullptr;
    // The new file is opened under the load limits of this one. If flattening or opening fails,
    // the caller gets null and falls back to the stored pages.
    auto bytes = pdf_xfa::flatten_xfa_to_pdf(pdf);
    if (!bytes) {
      const std::string line = "XFA flatten failed: " + bytes.error().debug_text() + "\n";
      std::fputs(line.c_str(), stderr);
      return nullptr;
    }
    // NOLINTNEXTLINE(clang-analyzer-cplusplus.NewDeleteLeaks): it loses track inside the Result.
    return open(pdf_syntax::PdfData(*std::move(bytes)), "", pdf.xref().limits()).value_or(nullptr);
  }

  // Mutable because const calls fill it.
  mutable pdf_render::RenderCache render_cache_;
  support::Once<std::unique_ptr<Opened>> flattened_;
  support::Once<RenderedPage> small_first_page_;  // every later page is compared with it
};

Result<PdfDocument> PdfDocument::open(pdf_syntax::PdfData data) {
  return open_with_password(std::move(data), "");
}

Result<PdfDocument> PdfDocument::open_with_password(pdf_syntax::PdfData data,
                                                    std::string_view password) {
  TRY_ASSIGN(auto opened, Opened::open(std::move(data), password, {}));
  return PdfDocument(std::move(opened));
}

Result<PdfDocument> PdfDocument::open_with_processing_limits(
    pdf_syntax::PdfData data, const limits::ProcessingLimits& limits) {
  return open_with_password_and_processing_limits(std::move(data), "", limits);
}

Result<PdfDocument> PdfDocument::open_with_password_and_processing_limits(
    pdf_syntax::PdfData data, std::string_view password, const limits::ProcessingLimits& limits) {
  // The operator limit belongs to the interpreter, so it travels in the settings and not in the
  // loader's limits.
  TRY_ASSIGN(auto opened, Opened::open(std::move(data), password, loader_limits(limits),
                                       {.max_operator_count = limits.max_operators}));
  return PdfDocument(std::move(opened));
}

PdfDocument::PdfDocument(std::unique_ptr<Opened> opened) : opened_(std::move(opened)) {}
// The moves and the destructor are defined here because `Opened` is incomplete in the header, and
// `unique_ptr` needs the whole type to delete it.
PdfDocument::PdfDocument(PdfDocument&&) noexcept = default;
PdfDocument& PdfDocument::operator=(PdfDocument&&) noexcept = default;
PdfDocument::~PdfDocument() = default;

// Changes settings that the const members read, so it must not run alongside them. The flag is
// never cleared, and from then on `for_each_page` keeps to one thread.
void PdfDocument::set_warning_sink(pdf_interpret::WarningSink sink) {
  opened_->settings.warning_sink = std::move(sink);
  opened_->has_warning_sink = true;
}

const pdf_syntax::Pdf& PdfDocument::pdf() const { return opened_->pdf; }
const pdf_syntax::PdfData& PdfDocument::data() const { return pdf().data(); }
size_t PdfDocument::page_count() const { return pdf().pages().size(); }

support::WorkLimit PdfDocument::limit_work() const { return opened_->limit_work(); }

std::vector<BookmarkItem> PdfDocument::bookmarks() const {
  const auto limit = limit_work();
  return read_outline(pdf());
}

Result<PageBoxes> PdfDocument::page_geometry(size_t index) const {
  TRY_ASSIGN(const Page* page, opened_->page(index));
  return extract_geometry(*page);
}

Result<RenderedPage> PdfDocument::render_page(size_t index, const RenderOptions& options) const {
  // Chosen before the index is checked, so the check is against the file that is drawn. Index 5 is
  // valid for a file of one page if its form has six.
  const Opened& shown = opened_->for_display(index);
  TRY_ASSIGN(const Page* page, shown.page(index));
  TRY(check_size(*page));
  return with_limit_collector<RenderedPage>(
      opened_->render_settings(shown, options), [&](const InterpreterSettings& settings) {
        return shown.render(*page, settings, request_for(*page, options));
      });
}

Result<std::vector<RenderedPage>> PdfDocument::render_all(const RenderOptions& options) const {
  // Passes this same file as the one shown, so the stored pages are drawn even if there is a form.
  const InterpreterSettings settings = opened_->render_settings(*opened_, options);
  // The caller's allocator need not bear other threads, so it is asked for all pages first.
  std::vector<pdf_render::RenderSettings> requests;
  for (const Page& page : pdf().pages()) {
    pdf_render::RenderSettings& request = requests.emplace_back(request_for(page, options));
    const size_t pixels = pdf_render::canvas_area(page, request).size();
    // A canvas over the limit is caught first, so the caller's allocator is not asked for it.
    const bool will_fail = pixels > pdf_render::kMaxCanvasPixels ||
                           !allocate_now(request.allocate, pixels * sizeof(raster::Pixel));
    // The failing request stays in the list as its last. The pages before it are drawn, its own
    // drawing then reports the failure, and no memory is taken for later pages.
    if (will_fail) break;
  }
  std::vector<RenderedPage> pages;
  for (auto& page : opened_->for_each_page(requests.size(), [&](size_t index) {
         return opened_->render(pdf().pages()[index], settings, requests[index]);
       })) {
    TRY_ASSIGN(pages.emplace_back(), *std::move(page));
  }
  return pages;
}

Result<RenderedPage> PdfDocument::thumbnail(size_t index, uint32_t longest_side,
                                            raster::PixelAllocator allocate) const {
  // Without `with_limit_collector`, so a stream over the limit leaves a gap in the picture but
  // does not fail the call.
  TRY_ASSIGN(const Page* page, opened_->page(index));
  return opened_->render(*page, opened_->settings,
                         thumbnail_request(*page, longest_side, std::move(allocate)));
}

Result<std::string> PdfDocument::extract_text(size_t index) const {
  TRY_ASSIGN(const Page* page, opened_->page(index));
  // Declared outside the lambda, so it also covers putting the collected spans together.
  const auto limit = limit_work();
  return with_limit_collector<std::string>(
      opened_->text_settings(), [&](const InterpreterSettings& settings) {
        const auto content = text::collect_content(*page, settings, text::Detail::Position);
        return text::page_text(content.spans, content.rules);
      });
}

Result<std::vector<text::TextBlock>> PdfDocument::extract_text_blocks(size_t index) const {
  TRY_ASSIGN(const Page* page, opened_->page(index));
  const auto limit = limit_work();
  return with_limit_collector<std::vector<text::TextBlock>>(
      opened_->text_settings(), [&](const InterpreterSettings& settings) {
        const auto content = text::collect_content(*page, settings, text::Detail::Appearance);
        return text::group_spans_into_blocks(content.spans, content.rules);
      });
}

std::vector<size_t> PdfDocument::search_text(std::string_view query) const {
  // Needed for pages done one at a time: `for_each_page` takes a limit just for its batches, and
  // the work passed here, unlike `render`, takes none.
  const auto limit = limit_work();
  const text::SearchTerm term(query);
  const InterpreterSettings settings = opened_->text_settings();
  const auto matches = opened_->for_each_page(page_count(), [&](size_t index) {
    return term.is_on(text::collect_content(pdf().pages()[index], settings, text::Detail::Seams));
  });
  std::vector<size_t> found;
  for (size_t index = 0; index < matches.size(); ++index) {
    // Can be dereferenced without a test, as `for_each_page` either fills each slot or throws.
    if (*matches[index]) found.push_back(index);
  }
  return found;
}

std::string PdfDocument::numbers() const {
  const auto limit = limit_work();
  const InterpreterSettings settings = opened_->text_settings();
  const auto pages = opened_->for_each_page(page_count(), [&](size_t index) {
    std::string numbers = text::shown_numbers(
        text::collect_content(pdf().pages()[index], settings, text::Detail::Seams));
    // Counted twice because the text exists twice at the end, once in `pages` and once in `all`.
    support::spend_memory(2 * numbers.size());
    return numbers;
  });
  std::string all;
  for (const auto& numbers : pages) all += *numbers;
  return all;
}

}  // namespace pdf_engine
