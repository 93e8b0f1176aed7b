/*
 * Finds out what the pages of a document really paint, by following their contents and appearances
 * into forms, patterns, soft masks and glyph procedures. One shared object walks the pages in
 * order, drains a queue of painted streams for each, and stores results per page as well as a set
 * of used resources for the whole document. Scans are cached, and a stream already entered with
 * the same resources, coverage and state is not entered again. The functions at the end merely
 * read these results, so the first of them to be called pays for the walk.
 */
#include "verify/pdf-compliance/check/usage/painted.h"

#include <deque>
#include <map>
#include <set>
#include <unordered_set>

#include "base/support/utf.h"
#include "verify/pdf-compliance/check/content.h"
#include "verify/pdf-compliance/check/font/dictionary.h"
#include "verify/pdf-compliance/check/font/simple_font.h"

namespace pdf_compliance::check {
namespace {

// One for each font dictionary on a page; a font with several names keeps the one met first.
struct UsedFont {
  Dict font;
  std::string_view name;
  std::vector<const Showing*> showings;
  bool may_be_rendered = false;
};

struct PageUse {
  const PageView& page;
  // `own` and `called` are set together, so testing `own` is enough before `called` is
  // dereferenced.
  std::optional<Painted> own;  // none without content
  // Shared by all pages with the same content.
  const std::vector<Painted>* called = nullptr;
  // What is not in `called`: appearances, glyphs and whatever lies further down, listed with the
  // page that reached it first.
  std::vector<Painted> deeper;
  std::vector<const Showing*> showings;
  std::vector<UsedFont> fonts;
  std::set<std::string_view> overprints;
};

class Usage {
 public:
  explicit Usage(Context& ctx) : ctx_(ctx) {
    pages_.reserve(ctx.pages().size());
    for (const PageView& page : ctx.pages()) walk(page);
  }

  // Depends on page numbers that start at 1 and follow the order of the walk.
  const PageUse& of(const PageView& page) const { return pages_[page.number - 1]; }
  bool uses(Identity resource) const { return resources_.contains(resource); }

 private:
  struct Call {
    PaintKind kind;
    std::string_view name;
    std::string_view member;
    const Stream* stream;
    const Dict* outer_resources;
    GraphicsState state;
    Coverage outer;
    // Where it is entered even if another page has it already.
    std::vector<Painted>* called = nullptr;
  };
  // A stream and the resources in force, where they are painted.
  using Place = std::tuple<Identity, Identity, Coverage>;
  // A content, its resources, the state in which it starts, and its owner where that matters.
  using UseKey = std::tuple<Identity, Identity, GraphicsState, Identity>;

  void walk(const PageView& page) {
    page_ = &pages_.emplace_back(PageUse{page});
    // Holds indices into the font list of the current page, so it must not outlast that page.
    fonts_.clear();
    const Coverage cover = page_coverage(ctx_, page);
    if (const auto content = content_of(ctx_, page)) {
      const ContentUse& use = use_of(*content, {page.resources, {}, identity(page.dict), true});
      page_->own = Painted{.kind = PaintKind::Page,
                           .page = &page,
                           .resources = &page.resources,
                           .outer = cover,
                           .cover = cover,
                           .use = &use,
                           .is_intact = content->is_intact()};
      add(use, page.resources, cover);
      // Pages with the same scan and coverage share one list. Only the first of them follows the
      // calls, so text and fonts inside the painted forms are listed with that page alone.
      const auto [called, is_new] = called_.try_emplace({&use, cover});
      page_->called = &called->second;
      if (is_new) follow(use, page.resources, nullptr, cover, &called->second);
    }
    for (const Dict& annotation : page.annotations) {
      for_each_appearance(ctx_, annotation, [&](const Appearance& appearance) {
        pending_.push_back({.kind = PaintKind::Appearance,
                            .name = appearance.key,
                            .member = appearance.state ? appearance.state->view() : "",
                            .stream = &appearance.stream,
                            .outer_resources = &page.resources,
                            .outer = cover});
      });
    }
    // Emptied before the next page begins, because `enter` files its finds under `page_`. Calls
    // run in the order in which they were queued.
    while (!pending_.empty()) {
      const Call call = pending_.front();
      pending_.pop_front();
      enter(call);
    }
  }

  // First lists the stream for the visitors, then decides whether its content must be walked. The
  // two have separate guards, since a place may need listing for a new kind though its content is
  // already done.
  void enter(const Call& call) {
    constexpr uint64_t kWorkPerCall = 500;
    spend_work(kWorkPerCall);
    const Stream& stream = *call.stream;
    const Dict& resources = resources_in_force(ctx_, stream.dict(), *call.outer_resources);
    const Coverage cover = coverage_inside(ctx_, stream.dict(), call.outer);
    const Place place = {identity(stream), identity(resources), call.outer};
    const auto content = content_of(ctx_, stream);

    // Few forms rely on the font of their caller; all others are entered once.
    GraphicsState state = call.state;
    // Without the caller's font, callers that differ only in that font share one scan.
    state.font = nullptr;
    const ContentUse* use = &use_of(*content, {resources, state, identity(stream), false});
    // The insertion comes first in the condition, so that the place is remembered even where
    // `called` forces an entry.
    if (judged_.emplace(place, call.kind).second || call.called) {
      spend_memory(sizeof(Painted) + 2 * sizeof(Place));
      (call.called ? *call.called : page_->deeper)
          .push_back({call.kind, &page_->page, &stream, call.name, call.member, &resources,
                      call.outer, cover, use, content->is_intact()});
    }

    // The font returns to the key only where it matters. A form that selects its own font is
    // entered once for callers with F1 and F2; one that relies on theirs is entered twice.
    if (call.state.font && relies_on_font(*use, resources)) state.font = call.state.font;
    // Also ends recursion: a form that paints itself stops here as soon as its place and state
    // repeat.
    if (!entered_.emplace(place, state).second) return;
    resources_.insert(identity(stream));
    spend_memory(sizeof(Place) + sizeof(state));
    // A second scan is needed only if this content itself shows text in the outer font. If just an
    // inner form does, passing the font to `follow` is enough.
    if (use->needs_outer_font && state.font) {
      use = &use_of(*content, {resources, state, identity(stream), false});
    }
    add(*use, resources, cover);
    follow(*use, resources, state.font, cover);
  }

  // The owner is part of the key only where ActualText matters, as marked content is then looked
  // up by owner. Elsewhere, streams with equal content, resources and state share a scan. The
  // results are referred to by address throughout, which the map allows because insertions do not
  // move its elements.
  const ContentUse& use_of(const Content& content, const UseInput& input) {
    const UseKey key(content.id(), identity(input.resources), input.state,
                     needs_actual_text(ctx_.level()) ? input.owner : nullptr);
    if (const auto found = uses_.find(key); found != uses_.end()) return found->second;
    spend_memory(sizeof(UseKey) + sizeof(ContentUse));
    return uses_.emplace(key, scan_use(ctx_, content, input)).first->second;
  }

  // Whether the content, or a form that it paints, shows text before it chooses a font.
  bool relies_on_font(const ContentUse& use, const Dict& resources) {
    if (const auto known = relies_on_font_.find(&use); known != relies_on_font_.end()) {
      return known->second;
    }
    // A breadth-first search in place of recursion; `seen` keeps forms that paint one another from
    // going round forever.
    std::vector<std::pair<const ContentUse*, const Dict*>> reached = {{&use, &resources}};
    std::unordered_set<const ContentUse*> seen = {&use};
    for (size_t i = 0; i < reached.size(); ++i) {
      // Copied out of the vector, since the additions below may move its elements.
      const auto [content, outer] = reached[i];
      const auto known = relies_on_font_.find(content);
      if (content->needs_outer_font || (known != relies_on_font_.end() && known->second)) {
        // Only the starting content is marked: the others reached may not lead to the one that
        // needs the font.
        return relies_on_font_[&use] = true;
      }
      // Known not to rely on a font, so its forms need no second look.
      if (known != relies_on_font_.end()) continue;
      for (const auto& [kind, form, state] : content->calls) {
        // A form painted after a font was chosen gets that font, and so does not depend on the
        // outer one.
        if (kind != PaintKind::Form || state.font) continue;
        const auto inner = content_of(ctx_, form->value);
        const Dict& own = resources_in_force(ctx_, form->value.dict(), *outer);
        const ContentUse& next = use_of(*inner, {own, state, identity(form->value), false});
        if (seen.insert(&next).second) reached.emplace_back(&next, &own);
      }
    }
    // The search ran out without a hit, so the answer holds for everything reached, not just for
    // the start.
    for (const auto& [content, outer] : reached) relies_on_font_[content] = false;
    return false;
  }

  // What belongs to the page.
  void add(const ContentUse& use, const Dict& resources, Coverage cover) {
    for (const Showing& showing : use.showings) add(showing, resources, cover);
    page_->overprints.insert(use.overprints.begin(), use.overprints.end());
  }

  // What belongs to the document, and the way on to what the content paints.
  void follow(const ContentUse& use, const Dict& resources, const Entry<Dict>* outer_font,
              Coverage cover, std::vector<Painted>* called = nullptr) {
    resources_.insert(use.resources.begin(), use.resources.end());
    const Entry<Stream>* previous = nullptr;
    for (const auto& [kind, entry, state] : use.calls) {
      Call call = {kind, entry->name, {}, &entry->value, &resources, state, cover};
      // Calls of one entry are neighbours after the sort in `finish`. Only the first goes into the
      // shared list, so a form painted in two states is listed there once, yet both states are
      // queued.
      if (entry != previous) call.called = called;
      // Forms alone inherit the outer font; patterns and soft masks start without it.
      if (kind == PaintKind::Form && !state.font) call.state.font = outer_font;
      pending_.push_back(call);
      previous = entry;
    }
  }

  void add(const Showing& showing, const Dict& resources, Coverage cover) {
    constexpr size_t kBytesPerShowing = 96;  // in the lists of the page and of the font
    spend_memory(kBytesPerShowing);
    page_->showings.push_back(&showing);
    UsedFont& font = used_font(showing.font, showing.font_name);
    font.showings.push_back(&showing);
    // One visible showing is enough; invisible ones later do not undo it.
    font.may_be_rendered |= showing.is_visible;
    // A text rendering mode has no effect on them (ISO 32000-1, 9.3.6).
    if (has_subtype(showing.font, "Type3")) add_glyphs(showing, resources, cover);
  }

  // The glyph procedures of a Type 3 font are content streams themselves, so they are queued like
  // forms, with the font's own resources if it has them in force.
  void add_glyphs(const Showing& showing, const Dict& outer_resources, Coverage outer) {
    const Dict& resources = resources_in_force(ctx_, showing.font, outer_resources);
    const Coverage cover = coverage_inside(ctx_, showing.font, outer);
    const auto glyphs = entries<Stream>(ctx_, showing.font, "CharProcs");
    const auto add = [&](const Entry<Stream>& glyph) {
      // Many codes and showings lead to the same glyph; it is queued once for each pair of
      // resources and coverage.
      if (!glyphs_.emplace(&glyph, identity(resources), cover).second) return;
      spend_memory(sizeof(Place));
      pending_.push_back({.kind = PaintKind::Glyph,
                          .name = showing.font_name,
                          .member = glyph.name,
                          .stream = &glyph.value,
                          .outer_resources = &resources,
                          .state = {.has_actual_text = true},
                          .outer = cover});
    };
    const auto& names = encoding_of(ctx_, showing.font).differences;
    // Without differences no code can be traced to a glyph name, so all procedures are taken as
    // painted and the loop below finds nothing.
    if (names.empty()) std::ranges::for_each(glyphs, add);
    for (const ShownCode& shown : showing.codes) {
      // Code 0x41 is looked up in the differences; if they name it "a", the procedure /a is
      // queued. Codes without a name or procedure are skipped.
      const auto name = names.find(static_cast<uint8_t>(shown.code));
      const auto* glyph = name != names.end() ? find_entry(glyphs, name->second) : nullptr;
      if (glyph) add(*glyph);
    }
  }

  UsedFont& used_font(const Dict& font, std::string_view name) {
    // The current size is the index that a new font will get; for a known font it is ignored.
    const auto [entry, is_new] = fonts_.try_emplace(identity(font), page_->fonts.size());
    if (is_new) {
      spend_memory(sizeof(UsedFont) + kDictBytes);
      page_->fonts.push_back({font, support::is_valid_utf8(name) ? name : "<invalid>", {}});
    }
    return page_->fonts[entry->second];
  }

  Context& ctx_;
  std::map<UseKey, ContentUse> uses_;
  std::vector<PageUse> pages_;
  std::unordered_set<Identity> resources_;

  // Of the walk.
  std::deque<Call> pending_;
  // Keeps a stream from being listed twice for the same place and kind.
  std::set<std::pair<Place, PaintKind>> judged_;
  // Keeps a content from being walked twice in the same state.
  std::set<std::pair<Place, GraphicsState>> entered_;
  std::set<std::tuple<const Entry<Stream>*, Identity, Coverage>> glyphs_;
  // What the contents of pages call for.
  std::map<std::pair<const ContentUse*, Coverage>, std::vector<Painted>> called_;
  std::unordered_map<const ContentUse*, bool> relies_on_font_;
  PageUse* page_ = nullptr;
  std::unordered_map<Identity, size_t> fonts_;  // places in `page_->fonts`
};

const PageUse& paint_of(Context& ctx, const PageView& page) { return ctx.shared<Usage>().of(page); }

}  // namespace

// The suffix names the kind of content, so a form is reported at the page's location plus
// "/XObject"; the page's own content gets no suffix.
std::string location_of(const Painted& content) {
  const auto suffix = [&] {
    switch (content.kind) {
      case PaintKind::Page: break;
      case PaintKind::Form: return "/XObject";
      case PaintKind::Pattern: return "/Pattern";
      case PaintKind::SoftMask: return "/SMask";
      case PaintKind::Appearance: return "/Annot/AP";
      case PaintKind::Glyph: return "/CharProc";
    }
    return "";
  };
  return content.page->location + suffix();
}

void for_each_painted(Context& ctx, const PageView& page,
                      support::FunctionRef<void(const Painted& content)> visitor) {
  const PageUse& paint = paint_of(ctx, page);
  if (paint.own) {
    visitor(*paint.own);
    // Copied because the list is shared: its entries name the page that was walked first, and the
    // copy is changed to the page being visited.
    for (Painted content : *paint.called) {
      spend_work(kWorkPerVisit);
      content.page = &page;
      visitor(content);
    }
  }
  for (const Painted& content : paint.deeper) visitor(content);
}

void for_each_painted_form(Context& ctx, const PageView& page,
                           support::FunctionRef<void(const Painted& form)> visitor) {
  for_each_painted(ctx, page, [&](const Painted& content) {
    if (content.kind == PaintKind::Form) visitor(content);
  });
}

Showings showings(Context& ctx, const PageView& page) { return paint_of(ctx, page).showings; }

// Goes page by page, so a font used on three pages is visited three times, each time with the
// showings of that page.
void for_each_font(Context& ctx, support::FunctionRef<void(const FontVisit& visit)> visitor) {
  constexpr uint64_t kWorkPerFont = 50;
  for (const PageView& page : ctx.pages()) {
    for (const auto& [font, name, showings, may_be_rendered] : paint_of(ctx, page).fonts) {
      spend_work(kWorkPerFont + name.size());
      visitor({font, name, page, showings, may_be_rendered});
    }
  }
}

const std::set<std::string_view>& forbidden_overprints(Context& ctx, const PageView& page) {
  return paint_of(ctx, page).overprints;
}

// Answers for the whole document, not for one page: a resource counts once some walked content has
// used it.
bool is_used(Context& ctx, Identity resource) { return ctx.shared<Usage>().uses(resource); }

}  // namespace pdf_compliance::check
