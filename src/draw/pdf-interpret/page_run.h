#pragma once

#include <memory>
#include <vector>

#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/settings.h"

namespace pdf_syntax {
class XRef;
}

namespace pdf_interpret {

class OptionalContent;
class ResourceMemo;

// What the contexts of one page share: that of its content, and those of the soft masks, pattern
// cells and Type 3 glyphs run on its behalf. Used by one thread at a time.
class PageRun {
 public:
  static constexpr size_t kMaxNesting = 64;

  // One level of nested content, open while this lives. False if the content must be skipped.
  class [[nodiscard]] Level {
   public:
    explicit Level(PageRun* run) : run_(run) {}
    Level(const Level&) = delete;
    Level& operator=(const Level&) = delete;
    ~Level() {
      if (run_ != nullptr) run_->running_.pop_back();
    }
    explicit operator bool() const { return run_ != nullptr; }

   private:
    PageRun* run_;
  };

  // `xref` must outlive the run.
  PageRun(const pdf_syntax::XRef& xref, InterpreterSettings settings);
  PageRun(const PageRun&) = delete;
  PageRun& operator=(const PageRun&) = delete;
  ~PageRun();

  const InterpreterSettings& settings() const { return settings_; }
  const WarningSink& warning_sink() const { return settings_.warning_sink; }
  Cache& cache() const { return *settings_.cache; }
  const pdf_syntax::XRef& xref() const { return xref_; }
  ResourceMemo& memo() { return *memo_; }
  const OptionalContent& optional_content();
  // Whether the /OC of an XObject lets it be shown.
  bool shows(const pdf_syntax::Dict& x_object);

  // To be held while nested content runs. Refused if the content with this key is running already,
  // if the nesting is too deep, or once nested content has used up its share of work.
  Level enter(CacheKey key);

  // Called when content is affected by what surrounds it: it looks for a name in the resources that
  // it inherits, or is refused a level. While the count stands still, what is drawn looks the same
  // on any page.
  void note_dependence() { ++dependences_; }
  uint64_t dependences() const { return dependences_; }

  // Counts a content stream that is about to run against that share.
  void charge(size_t content_size);

 private:
  const pdf_syntax::XRef& xref_;
  InterpreterSettings settings_;
  std::unique_ptr<ResourceMemo> memo_;
  std::shared_ptr<const OptionalContent> optional_content_;
  std::vector<CacheKey> running_;
  uint64_t nested_work_ = 0;
  uint64_t dependences_ = 0;
};

}  // namespace pdf_interpret
