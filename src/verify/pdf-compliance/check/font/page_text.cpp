/*
 * Collects the text that a page shows, with its font, codes and visibility, from the page content
 * and from the forms, patterns, annotation appearances and Type 3 glyphs it reaches. PageReader
 * works through a list of streams, and each passes through scan, whose results are kept in a table
 * shared by the pages. The resulting PageText only points into that table and is itself kept for
 * each page. The functions at the end answer from it, by page or by font, and treat text that
 * could not be read in full as possibly visible.
 */
#include "verify/pdf-compliance/check/font/page_text.h"

#include <map>
#include <set>

#include "verify/pdf-compliance/check/content.h"
#include "verify/pdf-compliance/check/font/dictionary.h"
#include "verify/pdf-compliance/check/graph.h"
#include "verify/pdf-compliance/check/resources.h"

namespace pdf_compliance::check {
namespace {

struct PageText {
  std::vector<const Showing*> all;
  std::unordered_map<Identity, std::vector<const Showing*>> by_font;
  // False if some content could not be read.
  bool is_complete = true;
};

// A content, its resources, the state in which it starts, and its owner where that matters.
using ScanKey = std::tuple<Identity, Identity, TextState, Identity>;

// A map keeps its elements in place when others are added, which the pointers in PageText and
// added_ rely on.
struct Scans : std::map<ScanKey, TextScan> {};

class PageReader {
 public:
  // Passes over content of more than `max_bytes`.
  PageReader(Context& ctx, const PageView& page, size_t max_bytes)
      : ctx_(ctx), page_(page), max_bytes_(max_bytes), scans_(ctx.shared<Scans>()) {}

  // Reads the page's content and queues the annotation appearances, then empties the queue. It
  // moves the result out, so a reader serves for one call only.
  PageText read() && {
    if (const auto content = content_of(ctx_, page_)) {
      add(*content, {page_.resources, {}, identity(page_.dict), true});
    } else if (page_.dict.contains_key("Contents")) {
      // A page without /Contents is simply empty. One whose /Contents cannot be read makes the
      // result incomplete.
      text_.is_complete = false;
    }
    for (const Dict& annotation : page_.annotations) {
      for_each_appearance(ctx_, annotation, [&](const Appearance& appearance) {
        enqueue(appearance.stream, page_.resources, {});
      });
    }
    // A list instead of recursion keeps deeply nested forms from using up the call stack. The call
    // is copied before pop_back, as add may push new ones.
    while (!pending_.empty()) {
      const Call call = pending_.back();
      pending_.pop_back();
      if (const auto content = content_of(ctx_, *call.stream)) {
        add(*content, {*call.resources, call.state, identity(*call.stream), false});
      } else {
        text_.is_complete = false;
      }
    }
    return std::move(text_);
  }

 private:
  struct Call {
    const Stream* stream;
    const Dict* resources;
    TextState state;
  };

  void enqueue(const Stream& stream, const Dict& outer, TextState state) {
    const Dict& resources = resources_in_force(ctx_, stream.dict(), outer);
    spend_work(500);
    // Queues a stream once for each combination of resources and starting state. This ends the
    // loop when a form paints itself, yet reads it again if it is called with, say, another
    // rendering mode.
    if (called_.emplace(identity(stream), identity(resources), state, nullptr).second) {
      pending_.push_back({&stream, &resources, state});
    }
  }

  const TextScan* scan(const Content& content, const ScanInput& input) {
    // Null means that the content was too long, which add turns into an incomplete result.
    if (content.size() > max_bytes_) return nullptr;
    // The owner is part of the key only where the level needs /ActualText, as the same marked
    // content can then mean different things for different owners. Elsewhere, pages with the same
    // content and resources share one scan.
    const ScanKey key(content.id(), identity(input.resources), input.state,
                      needs_actual_text(ctx_.level()) ? input.owner : nullptr);
    if (const auto found = scans_.find(key); found != scans_.end()) return &found->second;
    spend_memory(sizeof(Scans::value_type));
    return &scans_.emplace(key, scan_text(ctx_, content, input)).first->second;
  }

  void add(const Content& content, const ScanInput& input) {
    // Few forms rely on the font of their caller; all others need one scan only.
    ScanInput without_font = input;
    without_font.state.font = nullptr;
    const TextScan* found = scan(content, without_font);
    if (found && found->needs_outer_font) found = scan(content, input);
    if (!found) {
      text_.is_complete = false;
      return;
    }

    // Calls that differ only in the outer font can lead to the same scan, whose showings must be
    // counted once.
    if (added_.insert(found).second) {
      for (const Showing& showing : found->showings) add(showing, input.resources);
    }
    // Stands outside the test above, because the same scan can pass a different font on to its
    // forms. A form state without a font means that none was set before the call, so the caller's
    // font is filled in.
    for (auto [form, state] : found->painted_forms) {
      if (!state.font) state.font = input.state.font;
      enqueue(*form, input.resources, state);
    }
    // Patterns are queued once for each resource dictionary, whether or not they are painted, and
    // start with a fresh state.
    if (!visited_.insert(input.resources)) return;
    for (const auto& [name, pattern] : entries<Stream>(ctx_, input.resources, "Pattern")) {
      enqueue(pattern, input.resources, {});
    }
  }

  void add(const Showing& showing, const Dict& resources) {
    spend_memory(96);
    text_.all.push_back(&showing);
    text_.by_font[identity(showing.font)].push_back(&showing);
    if (!showing.is_visible || !has_subtype(showing.font, "Type3")) return;

    const Dict& glyph_resources = resources_in_force(ctx_, showing.font, resources);
    // Each visible Type 3 font is followed once for the page, with the resources of its first
    // showing. The cheap scan for text operators spares most fonts the full reading of their
    // glyphs.
    if (!visited_.insert(showing.font) || !shows_text_in_glyphs(showing.font)) return;
    for (const auto& [name, glyph] : entries<Stream>(ctx_, showing.font, "CharProcs")) {
      // Text drawn inside a glyph is marked as having replacement text, so it is not held to need
      // its own.
      enqueue(glyph, glyph_resources, {.has_actual_text = true});
    }
  }

  // Looks for BT, or for Do, since a painted form may contain text. The answer belongs to the font
  // and is kept for all pages.
  bool shows_text_in_glyphs(const Dict& font) {
    return ctx_.memo(identity(font), [&] {
      return std::ranges::any_of(entries<Stream>(ctx_, font, "CharProcs"), [&](const auto& glyph) {
        const auto content = content_of(ctx_, glyph.value);
        spend_work(content ? content->size() : 0);
        return content && std::ranges::any_of(content->operations(), [](const Operation& step) {
                 return step.name == "BT" || step.name == "Do";
               });
      });
    });
  }

  Context& ctx_;
  const PageView& page_;
  size_t max_bytes_;
  Scans& scans_;
  std::vector<Call> pending_;
  std::set<ScanKey> called_;
  std::set<const TextScan*> added_;
  VisitedSet visited_;  // resources and Type 3 fonts
  PageText text_;
};

const PageText& text_of(Context& ctx, const PageView& page) {
  return ctx.memo(&page, [&] { return PageReader(ctx, page, kMaxContentBytes).read(); });
}

}  // namespace

Showings showings(Context& ctx, const PageView& page) { return text_of(ctx, page).all; }

// Reads the page again with the higher limit only if the usual reading was incomplete. The result
// may still lack content that is unreadable or beyond that limit too.
Showings showings_at_any_length(Context& ctx, const PageView& page) {
  if (text_of(ctx, page).is_complete) return showings(ctx, page);
  return ctx.memo(&page, [&] { return PageReader(ctx, page, kMaxDecodedBytes).read().all; });
}

// Finds the font by the identity of its dictionary, not by its resource name, which can differ
// between a page and its forms. A font that shows no text gets an empty list.
Showings showings(Context& ctx, const FontVisit& visit) {
  const auto& by_font = text_of(ctx, visit.page).by_font;
  const auto found = by_font.find(identity(visit.font));
  return found == by_font.end() ? Showings() : found->second;
}

// Errs towards true: with too many pages or incomplete text, a font counts as rendered even if no
// visible use was found.
bool may_be_rendered(Context& ctx, const FontVisit& visit) {
  // The pages beyond the limit may share the font, and are not visited.
  return ctx.pages().size() > kMaxPages || !text_of(ctx, visit.page).is_complete ||
         std::ranges::any_of(showings(ctx, visit), &Showing::is_visible);
}

}  // namespace pdf_compliance::check
