#include "edit/pdf-manip/text_edit/session.h"

#include <fmt/core.h>

#include <map>
#include <unordered_set>

#include "base/support/binary_text.h"
#include "base/support/work.h"
#include "edit/pdf-manip/object_graph.h"
#include "edit/pdf-manip/scan/scanner.h"
#include "edit/pdf-manip/text_edit/commit.h"
#include "edit/pdf-manip/text_edit/page_search.h"
#include "model/morsane/encryption/state.h"

namespace pdf_manip::text_edit {
namespace {

using text_run::Scanner;

constexpr int64_t kModifyContents = 8;

bool lies_in(const geometry::Rect& box, const Region& region) {
  constexpr double kTolerance = 1e-6;
  const geometry::Rect rect = region.rect.normalized();
  if (region.relation == RegionRelation::Contained) {
    return rect.inflated(kTolerance, kTolerance).contains(box);
  }
  const geometry::Rect common = rect.intersect(box);
  return common.width() > kTolerance && common.height() > kTolerance;
}

Result<> check_fit(const ReplaceOptions& options) {
  if (options.fit != FitPolicy::AdjustSpacing) return {};
  return fail(TextEditError(TextEditError::UnsupportedFit, "AdjustSpacing"));
}

std::string short_text(const DocumentRevision& revision) {
  return fmt::format("{}#{}", support::to_hex(Bytes(revision.digest).first(4)), revision.counter);
}

// The signatures of a file that was merged into this one no longer count: its form is gone.
bool has_signature(const Document& document) {
  if (!document.lookup_catalog()["AcroForm"]["Fields"].array()) return false;
  bool found = false;
  for_each_dictionary(document, [&](const Dictionary& dict) { found |= dict.has("ByteRange"); });
  return found;
}

struct StagedEdit {
  size_t order;
  TextRange range;
  std::string replacement;
  ReplaceOptions options;
};

struct StagedPage {
  PageText text;
  std::map<uint32_t, StagedEdit> edits;  // by the start of their range
};

}  // namespace

Overview::Overview(const Document& document)
    : tree(std::make_shared<const PageTree>(document)), is_signed(has_signature(document)) {
  std::unordered_set<ObjectId> seen;
  for (const ObjectId id : tree->pages()) {
    pages.push_back(seen.insert(id).second ? std::optional(id) : std::nullopt);
  }
}

struct TextEditSession::State {
  State(Document& document, const DocumentRevision& revision,
        std::shared_ptr<const Overview> overview)
      : document(document),
        revision(revision),
        overview(std::move(overview)),
        // What a form shows cannot be edited, so a damaged one need not stop the editing.
        scanner(std::make_shared<text_run::FontCache>(document, this->overview->tree),
                Scanner::UnreadableForms::Skip) {}

  const std::vector<std::optional<ObjectId>>& pages() const { return overview->pages; }

  bool has_page(size_t number) const {
    return number >= 1 && number <= pages().size() && pages()[number - 1];
  }

  Result<PageText> read_page(uint32_t number) {
    auto scan = scanner.scan_page(*pages()[number - 1]);
    if (scan) return PageText(*std::move(scan), number, revision);
    return fail(TextEditError(TextEditError::Document,
                              fmt::format("page {}: {}", number, scan.error().message())));
  }

  // Visits each page that has matches. Only one page's scan is held at a time.
  Result<> search(const TextQuery& query,
                  support::FunctionRef<void(const PageText&, std::span<const TextRange>)> visit) {
    if (query.text.empty()) return fail(TextEditError::EmptyQuery);
    const PageRange wanted = query.pages.value_or(PageRange());
    const size_t last = std::min<size_t>(wanted.last, pages().size());
    size_t remaining = query.limit.value_or(SIZE_MAX);
    for (size_t number = wanted.first; number <= last && remaining > 0; ++number) {
      if (!has_page(number) || (query.region && query.region->page != number)) continue;
      TRY_ASSIGN(const PageText page, read_page(number));
      std::vector<TextRange> ranges;
      search_page(page, query.text, query.case_insensitive, [&](TextRange range) {
        if (query.region && !lies_in(describe(page, range).bbox, *query.region)) return true;
        constexpr size_t kBytesPerMatch = 4000;  // with its description or its report
        support::spend_memory(kBytesPerMatch);
        ranges.push_back(range);
        return --remaining > 0;
      });
      if (!ranges.empty()) visit(page, ranges);
    }
    return {};
  }

  Result<StagedPage*> staged_page(uint32_t number) {
    if (!has_page(number)) {
      return fail(TextEditError(TextEditError::InvalidMatchId, "no such page"));
    }
    if (!staged.contains(number)) {
      TRY_ASSIGN(PageText text, read_page(number));
      staged.emplace(number, StagedPage{std::move(text), {}});
    }
    return &staged.at(number);
  }

  Document& document;
  DocumentRevision revision;
  std::shared_ptr<const Overview> overview;
  Scanner scanner;
  std::map<uint32_t, StagedPage> staged;
  size_t staged_count = 0;
};

TextEditSession::TextEditSession(std::unique_ptr<State> state) : state_(std::move(state)) {}
TextEditSession::TextEditSession(TextEditSession&&) noexcept = default;
TextEditSession::~TextEditSession() = default;

Result<std::vector<TextMatch>> TextEditSession::find_text(const TextQuery& query) {
  std::vector<TextMatch> matches;
  TRY(state_->search(query, [&](const PageText& page, std::span<const TextRange> ranges) {
    for (const TextRange range : ranges) matches.push_back(describe(page, range));
  }));
  return matches;
}

Result<> TextEditSession::stage_replace(const MatchId& id, std::string replacement,
                                        ReplaceOptions options) {
  TRY(check_fit(options));
  TRY_ASSIGN(const auto token, token::MatchToken::decode(id));
  if (token.revision != state_->revision) {
    return fail(
        TextEditError(TextEditError::StaleMatch,
                      fmt::format("found in revision {}, but the document is at {}",
                                  short_text(token.revision), short_text(state_->revision))));
  }
  TRY_ASSIGN(StagedPage* const page, state_->staged_page(token.page));
  const auto range = page->text.locate(token);
  if (!range) return fail(TextEditError(TextEditError::InvalidMatchId, "no such text on the page"));

  if (describe(page->text, *range).actual_text) return fail(TextEditError::ActualText);
  // Staged ranges are disjoint, so only the last one to start before this one's end can overlap it.
  if (const auto next = page->edits.lower_bound(range->end); next != page->edits.begin()) {
    const TextRange other = std::prev(next)->second.range;
    if (other == *range) return fail(TextEditError::AlreadyStaged);
    if (other.end > range->start) return fail(TextEditError::Overlap);
  }
  page->edits.emplace(range->start, StagedEdit{state_->staged_count++, *range,
                                               std::move(replacement), std::move(options)});
  return {};
}

CommitResult TextEditSession::commit() && {
  const std::unique_ptr<State> state = std::move(state_);
  Commit commit(state->document, state->revision, state->overview->is_signed);
  for (const auto& [number, page] : state->staged) {
    std::vector<Edit> edits;
    edits.reserve(page.edits.size());
    for (const auto& [start, edit] : page.edits) {
      edits.push_back({edit.order, edit.range, edit.replacement, &edit.options});
    }
    commit.plan_page(page.text, edits);
  }
  return std::move(commit).finish();
}

Result<TextEditSession> begin_text_edit(Document& document, const DocumentRevision& revision,
                                        std::shared_ptr<const Overview> overview) {
  const auto& encryption = document.encryption_state;
  if (encryption && (encryption->parameters.permissions & kModifyContents) == 0) {
    return fail(TextEditError::PermissionDenied);
  }
  return TextEditSession(
      std::make_unique<TextEditSession::State>(document, revision, std::move(overview)));
}

CommitResult replace_text(Document& document, const DocumentRevision& revision,
                          const TextQuery& query, std::string_view replacement,
                          const ReplaceOptions& options, std::shared_ptr<const Overview> overview) {
  TRY_ASSIGN(const TextEditSession session,
             begin_text_edit(document, revision, std::move(overview)));
  TRY(check_fit(options));
  Commit commit(document, revision, session.state_->overview->is_signed);
  size_t count = 0;
  TRY(session.state_->search(query, [&](const PageText& page, std::span<const TextRange> ranges) {
    std::vector<Edit> edits;
    for (const TextRange range : ranges) edits.push_back({count++, range, replacement, &options});
    commit.plan_page(page, edits);
  }));
  return std::move(commit).finish();
}

}  // namespace pdf_manip::text_edit
