#include "verify/pdf-compliance/check/usage/painted.h"

#include <map>
#include <set>
#include <unordered_set>

#include "base/support/utf.h"
#include "verify/pdf-compliance/check/content.h"
#include "verify/pdf-compliance/check/font/dictionary.h"
#include "verify/pdf-compliance/check/font/simple_font.h"

namespace pdf_compliance::check {
namespace {

struct UsedFont {
  Dict font;
  std::string_view name;
  std::vector<const Showing*> showings;
  bool may_be_rendered = false;
};

struct PageUse {
  const ContentUse* own = nullptr;  // null if the page's content cannot be read
  std::vector<PaintedForm> deeper_forms;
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

  const PageUse& of(const PageView& page) const { return pages_[page.number - 1]; }
  bool uses(Identity resource) const { return resources_.contains(resource); }

 private:
  struct Call {
    std::string_view name;
    const Stream* stream;
    const Dict* outer_resources;
    GraphicsState state;
    Coverage outer;
    bool is_form;
  };
  // A stream and the resources in force, where they are painted.
  using Place = std::tuple<Identity, Identity, Coverage>;
  // A content, its resources, the state in which it starts, and its owner where that matters.
  using UseKey = std::tuple<Identity, Identity, GraphicsState, Identity>;

  void walk(const PageView& page) {
    page_ = &pages_.emplace_back();
    fonts_.clear();
    const Coverage cover = page_coverage(ctx_, page);
    if (const auto content = content_of(ctx_, page)) {
      const ContentUse& use = use_of(*content, {page.resources, {}, identity(page.dict), true});
      page_->own = &use;
      add(use, page.resources, cover);
      if (followed_.emplace(&use, cover).second) {
        for (const Entry<Stream>* form : use.forms) {
          judged_.insert(place(form->value, page.resources, cover));
        }
        follow(use, page.resources, nullptr, cover);
      }
    } else if (page.dict.contains_key("Contents")) {
      add_all(page.resources, cover);
    }
    for (const Dict& annotation : page.annotations) {
      for_each_appearance(ctx_, annotation, [&](const Appearance& appearance) {
        pending_.push_back({{}, &appearance.stream, &page.resources, {}, cover, false});
      });
    }
    while (!pending_.empty()) {
      const Call call = pending_.back();
      pending_.pop_back();
      enter(call);
    }
  }

  Place place(const Stream& stream, const Dict& outer_resources, Coverage outer) {
    return {identity(stream), identity(resources_in_force(ctx_, stream.dict(), outer_resources)),
            outer};
  }

  void enter(const Call& call) {
    constexpr uint64_t kWorkPerCall = 500;
    spend_work(kWorkPerCall);
    const Stream& stream = *call.stream;
    const Place where = place(stream, *call.outer_resources, call.outer);
    const Dict& resources = resources_in_force(ctx_, stream.dict(), *call.outer_resources);
    if (call.is_form && judged_.insert(where).second) {
      spend_memory(sizeof(PaintedForm) + 2 * sizeof(Place));
      page_->deeper_forms.push_back({call.name, stream, resources, call.outer});
    }

    const Coverage cover = coverage_inside(ctx_, stream.dict(), call.outer);
    const auto content = content_of(ctx_, stream);
    if (!content) {
      if (entered_.insert({where, {}}).second) add_all(resources, cover);
      return;
    }
    // Few forms rely on the font of their caller; all others are entered once.
    GraphicsState state = call.state;
    state.font = nullptr;
    const ContentUse* use = &use_of(*content, {resources, state, identity(stream), false});
    if (call.state.font && relies_on_font(*use, resources)) state.font = call.state.font;
    if (!entered_.insert({where, state}).second) return;
    resources_.insert(identity(stream));
    spend_memory(sizeof(Place) + sizeof(state));
    if (use->needs_outer_font && state.font) {
      use = &use_of(*content, {resources, state, identity(stream), false});
    }
    add(*use, resources, cover);
    follow(*use, resources, state.font, cover);
  }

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
    std::vector<std::pair<const ContentUse*, const Dict*>> reached = {{&use, &resources}};
    std::unordered_set<const ContentUse*> seen = {&use};
    for (size_t i = 0; i < reached.size(); ++i) {
      const auto [content, outer] = reached[i];
      const auto known = relies_on_font_.find(content);
      if (content->needs_outer_font || (known != relies_on_font_.end() && known->second)) {
        return relies_on_font_[&use] = true;
      }
      if (known != relies_on_font_.end()) continue;
      for (const auto& [form, state, is_form] : content->calls) {
        if (!is_form || state.font) continue;
        const auto inner = content_of(ctx_, form->value);
        if (!inner) continue;
        const Dict& own = resources_in_force(ctx_, form->value.dict(), *outer);
        const ContentUse& next = use_of(*inner, {own, state, identity(form->value), false});
        if (seen.insert(&next).second) reached.emplace_back(&next, &own);
      }
    }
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
              Coverage cover) {
    resources_.insert(use.resources.begin(), use.resources.end());
    for (const auto& [entry, state, is_form] : use.calls) {
      pending_.push_back({entry->name, &entry->value, &resources, state, cover, is_form});
      if (is_form && !state.font) pending_.back().state.font = outer_font;
    }
  }

  void add(const Showing& showing, const Dict& resources, Coverage cover) {
    constexpr size_t kBytesPerShowing = 96;  // in the lists of the page and of the font
    spend_memory(kBytesPerShowing);
    page_->showings.push_back(&showing);
    UsedFont& font = used_font(showing.font, showing.font_name);
    font.showings.push_back(&showing);
    font.may_be_rendered |= showing.is_visible;
    if (showing.is_visible && has_subtype(showing.font, "Type3")) {
      add_glyphs(showing, resources, cover);
    }
  }

  void add_glyphs(const Showing& showing, const Dict& outer_resources, Coverage outer) {
    const Dict& resources = resources_in_force(ctx_, showing.font, outer_resources);
    const Coverage cover = coverage_inside(ctx_, showing.font, outer);
    const auto glyphs = entries<Stream>(ctx_, showing.font, "CharProcs");
    const auto& names = encoding_of(ctx_, showing.font).differences;
    for (const ShownCode& shown : showing.codes) {
      const auto name = names.find(static_cast<uint8_t>(shown.code));
      const auto* glyph = name != names.end() ? find_entry(glyphs, name->second) : nullptr;
      if (!glyph || !glyphs_.emplace(glyph, identity(resources), cover).second) continue;
      spend_memory(sizeof(Place));
      pending_.push_back(
          {glyph->name, &glyph->value, &resources, {.has_actual_text = true}, cover, false});
    }
  }

  // For a content that cannot be read.
  void add_all(const Dict& resources, Coverage cover) {
    for (const auto& [name, font] : entries<Dict>(ctx_, resources, "Font")) {
      used_font(font, name).may_be_rendered = true;
    }
    for (const Entry<Stream>& form : form_xobjects(ctx_, resources)) {
      pending_.push_back({form.name, &form.value, &resources, {}, cover, true});
    }
    for (const std::string_view category : {"Font", "XObject", "ExtGState", "Pattern", "Shading"}) {
      for (const auto& [name, dict] : entries<Dict>(ctx_, resources, category)) {
        resources_.insert(identity(dict));
      }
    }
  }

  UsedFont& used_font(const Dict& font, std::string_view name) {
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
  std::vector<Call> pending_;
  std::set<Place> judged_;
  std::set<std::pair<Place, GraphicsState>> entered_;
  std::set<std::tuple<const Entry<Stream>*, Identity, Coverage>> glyphs_;
  std::set<std::pair<const ContentUse*, Coverage>> followed_;  // the contents of pages
  std::unordered_map<const ContentUse*, bool> relies_on_font_;
  PageUse* page_ = nullptr;
  std::unordered_map<Identity, size_t> fonts_;  // places in `page_->fonts`
};

const PageUse& paint_of(Context& ctx, const PageView& page) { return ctx.shared<Usage>().of(page); }

}  // namespace

void for_each_painted_form(Context& ctx, const PageView& page,
                           support::FunctionRef<void(const PaintedForm& form)> visitor) {
  const PageUse& paint = paint_of(ctx, page);
  if (paint.own && !paint.own->forms.empty()) {
    const Coverage cover = page_coverage(ctx, page);
    for (const Entry<Stream>* form : paint.own->forms) {
      spend_work(kWorkPerVisit);
      visitor({form->name, form->value, resources_in_force(ctx, form->value.dict(), page.resources),
               cover});
    }
  }
  for (const PaintedForm& form : paint.deeper_forms) visitor(form);
}

Showings showings(Context& ctx, const PageView& page) { return paint_of(ctx, page).showings; }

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

bool is_used(Context& ctx, Identity resource) { return ctx.shared<Usage>().uses(resource); }

}  // namespace pdf_compliance::check
