/*
 * Looks up text in page content and hands its replacements to a Commit. A State holds what the
 * calls of a session share, above all the scanner and the pages with staged edits. A search scans
 * page after page and gives the matches of each to a callback, which turns them into descriptions
 * or straight into edits. Staging goes the other way, from a match id back to its place on the
 * page, and keeps that page's text until the commit.
 */
#include "edit/pdf-manip/text_edit/session.h"

#include <fmt/core.h>

#include <map>
#include <unordered_set>

#include "base/support/binary_text.h"
#include "base/support/work.h"
#include "edit/pdf-manip/object_graph.h"
#include "edit/pdf-manip/scan/scanner.h"
#include "edit/pdf-manip/text_edit/commit.h"
#include "edit/pdf-manip/text_edit/occurrence.h"
#include "edit/pdf-manip/text_edit/page_search.h"
#include "model/morsane/encryption/state.h"

namespace pdf_manip::text_edit {
namespace {

using text_run::Scanner;

// Bit 4 of the permission flags in a PDF encryption dictionary, counted from 1.
constexpr int64_t kModifyContents = 8;

// Contained lets a box stick out by the tolerance. Any other relation needs an overlap wider and
// higher than that, so touching is not enough: a region from x 0 to 100 and a box from 100 to 120
// share a width of 0.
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

// The commit goes by page number, so only `order`, which counts across pages, tells in which order
// the edits were staged.
struct StagedEdit {
  size_t order;
  Occurrence old_text;
  std::string replacement;
  ReplaceOptions options;
};

struct StagedPage {
  // The edit that has one of these glyphs.
  const StagedEdit* edit_of(GlyphRange glyphs) const {
    // Ranges of different edits do not meet, so the last one that starts at or before
    // `glyphs.last` decides. With glyphs 3 to 4 staged, a query for 1 to 3 finds that entry, and 4
    // >= 1 tells of an overlap; a query for 0 to 2 finds none that starts early enough.
    const auto next = places.upper_bound(glyphs.last);
    if (next == places.begin()) return nullptr;
    const auto& [last_glyph, edit] = std::prev(next)->second;
    return last_glyph >= glyphs.first ? &edits[edit] : nullptr;
  }

  PageText text;
  std::vector<StagedEdit> edits;
  // By the first glyph of each of their parts: the last one, and the edit.
  std::map<uint32_t, std::pair<uint32_t, size_t>> places;
};

}  // namespace

Overview::Overview(const Document& document)
    : tree(std::make_shared<const PageTree>(document)), is_signed(has_signature(document)) {
  std::unordered_set<ObjectId> seen;
  for (const ObjectId id : tree->pages()) {
    // The empty slot keeps the numbers of later pages right: a tree of A, B, A, C gives A, B,
    // nothing, C, and C is still page 4.
    pages.push_back(seen.insert(id).second ? std::optional(id) : std::nullopt);
  }
}

struct TextEditSession::State {
  // The scanner takes the tree from the member, since the parameter has been moved from by then.
  // This needs `overview` to be declared before `scanner`, and not to be null.
  State(Document& document, const DocumentRevision& revision,
        std::shared_ptr<const Overview> overview, FormCopies earlier_copies)
      : document(document),
        revision(revision),
        overview(std::move(overview)),
        earlier_copies(std::move(earlier_copies)),
        // A damaged form need not stop the editing of what else a page shows.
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
                  support::FunctionRef<void(const PageText&, std::span<const Occurrence>)> visit) {
    if (query.text.empty()) return fail(TextEditError::EmptyQuery);
    const PageRange wanted = query.pages.value_or(PageRange());
    const size_t last = std::min<size_t>(wanted.last, pages().size());
    size_t remaining = query.limit.value_or(SIZE_MAX);
    // A limit of 0 ends the loop before a page is read, which also keeps `--remaining` below from
    // wrapping around.
    for (size_t number = wanted.first; number <= last && remaining > 0; ++number) {
      if (!has_page(number) || (query.region && query.region->page != number)) continue;
      TRY_ASSIGN(const PageText page, read_page(number));
      std::vector<Occurrence> found;
      search_page(page, query.text, query.case_insensitive, [&](Occurrence occurrence) {
        // A match outside the region does not count against the limit, and true lets the search go
        // on.
        if (query.region && !lies_in(describe(page, occurrence).bbox, *query.region)) return true;
        constexpr size_t kBytesPerMatch = 4000;  // with its description or its report
        support::spend_memory(kBytesPerMatch);
        found.push_back(std::move(occurrence));
        return --remaining > 0;
      });
      // The page and its matches go away after this turn, so a callback must copy what it keeps.
      // It may have run for some pages before a later one fails.
      if (!found.empty()) visit(page, found);
    }
    return {};
  }

  // Reads a page when it is first needed and keeps it. The pointer stays valid while other pages
  // are added, as a std::map does not move its elements.
  Result<StagedPage*> staged_page(uint32_t number) {
    if (!has_page(number)) {
      return fail(TextEditError(TextEditError::InvalidMatchId, "no such page"));
    }
    if (!staged.contains(number)) {
      TRY_ASSIGN(PageText text, read_page(number));
      staged.emplace(number, StagedPage{std::move(text), {}, {}});
    }
    return &staged.at(number);
  }

  Document& document;
  DocumentRevision revision;
  std::shared_ptr<const Overview> overview;
  FormCopies earlier_copies;
  Scanner scanner;
  std::map<uint32_t, StagedPage> staged;
  size_t staged_count = 0;
};

TextEditSession::TextEditSession(std::unique_ptr<State> state) : state_(std::move(state)) {}
TextEditSession::TextEditSession(TextEditSession&&) noexcept = default;
TextEditSession::~TextEditSession() = default;

Result<std::vector<TextMatch>> TextEditSession::find_text(const TextQuery& query) {
  std::vector<TextMatch> matches;
  TRY(state_->search(query, [&](const PageText& page, std::span<const Occurrence> found) {
    for (const Occurrence& occurrence : found) matches.push_back(describe(page, occurrence));
  }));
  return matches;
}

// Nothing is staged until the last check has passed, so a refused edit leaves no trace but the
// page's text, which stays loaded.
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
  auto old_text = locate(page->text, token);
  if (!old_text) {
    return fail(TextEditError(TextEditError::InvalidMatchId, "no such text on the page"));
  }

  if (describe(page->text, *old_text).unsupported == Unsupported::ActualText) {
    return fail(TextEditError::ActualText);
  }
  // All parts are checked before one is entered, or a match refused at its second part would leave
  // its first in `places`.
  for (const TextRange part : old_text->parts) {
    const StagedEdit* const other = page->edit_of(page->text.glyphs_of(part));
    if (!other) continue;
    return fail(other->old_text == *old_text ? TextEditError::AlreadyStaged
                                             : TextEditError::Overlap);
  }
  for (const TextRange part : old_text->parts) {
    const auto [first, last] = page->text.glyphs_of(part);
    // edits.size() is the index that the new edit will get, so this must run before push_back.
    page->places.emplace(first, std::pair(last, page->edits.size()));
  }
  page->edits.push_back(
      {state_->staged_count++, *std::move(old_text), std::move(replacement), std::move(options)});
  return {};
}

CommitResult TextEditSession::commit() && {
  // The edits below point to options inside this state, so it must live until the commit is
  // finished. The session is left without one, and no other call on it may follow.
  const std::unique_ptr<State> state = std::move(state_);
  Commit commit(state->document, state->revision, state->overview->is_signed,
                state->earlier_copies);
  for (const auto& [number, page] : state->staged) {
    std::vector<Edit> edits;
    edits.reserve(page.edits.size());
    for (const StagedEdit& edit : page.edits) {
      edits.push_back({edit.order, edit.old_text, edit.replacement, &edit.options});
    }
    commit.plan_page(page.text, edits);
  }
  return std::move(commit).finish();
}

Result<TextEditSession> begin_text_edit(Document& document, const DocumentRevision& revision,
                                        std::shared_ptr<const Overview> overview,
                                        FormCopies earlier_copies) {
  const auto& encryption = document.encryption_state;
  if (encryption && (encryption->parameters.permissions & kModifyContents) == 0) {
    return fail(TextEditError::PermissionDenied);
  }
  return TextEditSession(std::make_unique<TextEditSession::State>(
      document, revision, std::move(overview), std::move(earlier_copies)));
}

CommitResult replace_text(Document& document, const DocumentRevision& revision,
                          const TextQuery& query, std::string_view replacement,
                          const ReplaceOptions& options, std::shared_ptr<const Overview> overview,
                          FormCopies earlier_copies) {
  // The session serves only for its permission check and its search. Nothing is staged in it: each
  // page is planned straight from the search, before the next is read.
  TRY_ASSIGN(const TextEditSession session,
             begin_text_edit(document, revision, std::move(overview), std::move(earlier_copies)));
  TRY(check_fit(options));
  Commit commit(document, revision, session.state_->overview->is_signed,
                session.state_->earlier_copies);
  size_t count = 0;
  // A page that cannot be read ends this before `finish`, whatever was planned for earlier pages.
  TRY(session.state_->search(query, [&](const PageText& page, std::span<const Occurrence> found) {
    std::vector<Edit> edits;
    for (const Occurrence& old : found) edits.push_back({count++, old, replacement, &options});
    commit.plan_page(page, edits);
  }));
  return std::move(commit).finish();
}

}  // namespace pdf_manip::text_edit
