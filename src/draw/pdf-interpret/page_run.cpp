#include "draw/pdf-interpret/page_run.h"

#include <algorithm>

#include "draw/pdf-interpret/optional_content.h"
#include "draw/pdf-interpret/resource_memo.h"
#include "model/pdf-syntax/xref/xref.h"

namespace pdf_interpret {
namespace {

// A depth limit alone leaves exponential work to forms that each draw the next twice. Work is
// counted in bytes of content, so that a few huge operands weigh as much as many operators. This
// allows two million nested streams, or some fifty million operators. Beyond it the page is drawn
// without the rest, where the limit of work would end the call.
constexpr uint64_t kNestedWorkBudget = uint64_t{512} << 20;
constexpr uint64_t kWorkPerLevel = 256;

}  // namespace

PageRun::PageRun(const pdf_syntax::XRef& xref, InterpreterSettings settings)
    : xref_(xref), settings_(std::move(settings)), memo_(std::make_unique<ResourceMemo>(*this)) {
  if (!settings_.cache) settings_.cache = std::make_shared<Cache>();
}

PageRun::~PageRun() = default;

const OptionalContent& PageRun::optional_content() {
  if (!optional_content_) {
    optional_content_ = cache().get_or_insert_with<OptionalContent>({}, [&] {
      return std::make_shared<OptionalContent>(OptionalContent::from_catalog(xref_.catalog()));
    });
  }
  return *optional_content_;
}

bool PageRun::shows(const pdf_syntax::Dict& x_object) {
  return !x_object.contains_key("OC") || optional_content().shows(x_object, xref_);
}

PageRun::Level PageRun::enter(CacheKey key) {
  if (nested_work_ > kNestedWorkBudget || running_.size() >= kMaxNesting ||
      std::ranges::find(running_, key) != running_.end()) {
    note_dependence();
    return Level(nullptr);
  }
  nested_work_ += kWorkPerLevel;
  running_.push_back(key);
  return Level(this);
}

void PageRun::charge(size_t content_size) {
  if (!running_.empty()) nested_work_ += content_size;
}

}  // namespace pdf_interpret
