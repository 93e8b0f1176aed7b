#include "edit/pdf-manip/fonts/font_map.h"

#include <algorithm>
#include <ranges>

#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/font/load.h"
#include "draw/pdf-interpret/settings.h"
#include "edit/pdf-manip/object_graph.h"
#include "edit/pdf-manip/page_tree.h"
#include "edit/pdf-manip/reading_copy.h"

namespace pdf_manip::text_run {
namespace {

constexpr int kMaxTreeDepth = 256;

// The subtype as which a font is read, or nothing for any other dictionary. Viewers make a guess
// if it is missing or unknown.
std::optional<std::string_view> subtype_to_read(const Lookup& dict) {
  constexpr std::string_view kSubtypes[] = {"Type0", "Type1",    "MMType1",
                                            "Type3", "TrueType", "OpenType"};
  const std::string_view subtype = dict["Subtype"].name().value_or("");
  if (std::ranges::count(kSubtypes, subtype) != 0) return subtype;
  if (dict["DescendantFonts"]) return "Type0";
  if (subtype.starts_with("CIDFont")) return std::nullopt;
  if (dict["Type"].name() == "Font" || dict["BaseFont"]) return "Type1";
  return std::nullopt;
}

}  // namespace

// The font readers work on the read-side model, so fonts, and nothing else, are written to a file
// in memory for them. That costs one copy of the still compressed programs.
class FontCache::Mirror {
 public:
  // Without a `font`, it holds all those of the document.
  Mirror(const Document& document, const ToUnicodeOverride& to_unicode, const Dictionary* font) {
    Document fonts = with_blank_page();
    // What the glyphs of a Type 3 font draw with is of no interest.
    ObjectCopier copier(document, fonts, [](Dictionary& dict) { dict.remove("Resources"); });
    const auto add = [&](const Dictionary& dict) {
      const Lookup font = document.lookup(dict);
      const auto subtype = subtype_to_read(font);
      if (!subtype) return;
      Object copy = copier.copy(dict);
      copy.get_if<Dictionary>()->set("Subtype", Name(*subtype));
      if (auto map = to_unicode ? to_unicode(font) : std::nullopt) {
        copy.get_if<Dictionary>()->set("ToUnicode", fonts.add_object(copier.copy(*std::move(map))));
      }
      numbers_.emplace(&dict, fonts.add_object(std::move(copy)).number);
    };
    font ? add(*font) : for_each_dictionary(document, add);

    if (!numbers_.empty()) pdf_ = open_copy(fonts);
  }

  size_t size() const { return pdf_ ? pdf_->data().bytes().size() : 0; }

  std::shared_ptr<const pdf_interpret::font::Font> load(const Dictionary* dict) {
    const auto number = numbers_.find(dict);
    if (!pdf_ || number == numbers_.end()) return nullptr;
    const auto copy = pdf_->xref().get<pdf_syntax::Dict>({number->second, 0});
    return copy ? pdf_interpret::font::load_font(*copy, {}, cache_) : nullptr;
  }

 private:
  std::unordered_map<const Dictionary*, int32_t> numbers_;
  std::optional<pdf_syntax::Pdf> pdf_;
  pdf_interpret::Cache cache_;
};

FontCache::FontCache(const Document& document, std::shared_ptr<const PageTree> pages,
                     ToUnicodeOverride to_unicode)
    : document_(document), pages_(std::move(pages)), to_unicode_(std::move(to_unicode)) {}

FontCache::~FontCache() = default;

// A page or two take no longer than their own fonts do. Whoever goes on is likely to want them all,
// which one mirror gives sooner, with what they share in it only once.
FontCache::Mirror& FontCache::mirror_of(const Dictionary& font) {
  constexpr size_t kMaxSingleFonts = 64;
  constexpr size_t kMaxSingleBytes = 32 << 20;
  if (has_all_fonts_) return *mirrors_.back();
  const bool is_single = mirrors_.size() < kMaxSingleFonts && mirrored_bytes_ < kMaxSingleBytes;
  mirrors_.push_back(std::make_unique<Mirror>(document_, to_unicode_, is_single ? &font : nullptr));
  has_all_fonts_ = !is_single;
  mirrored_bytes_ += mirrors_.back()->size();
  return *mirrors_.back();
}

const Font& FontCache::get(const Lookup& dict) {
  auto& font = fonts_[dict.dict()];
  if (!font) {
    font = std::make_unique<Font>(dict.dict() ? mirror_of(*dict.dict()).load(dict.dict()) : nullptr,
                                  dict, shapes_);
  }
  return *font;
}

std::vector<Lookup> FontCache::resources_of(ObjectId page) const {
  std::vector<Lookup> levels = {document_.lookup(page).inherited("Resources")};
  std::optional node = document_.lookup(page).id();
  for (int depth = 0; node && depth < kMaxTreeDepth; ++depth) {
    const Lookup own = document_.lookup(*node)["Resources"];
    if (own.dict() && own.dict() != levels.back().dict()) levels.push_back(own);
    node = pages_->parent_of(*node);
  }
  std::ranges::reverse(levels);
  return levels;
}

FontMap::FontMap(std::shared_ptr<FontCache> cache, ObjectId page)
    : cache_(std::move(cache)), resources_(cache_->resources_of(page)) {}

Result<FontMap> FontMap::from_page(const Document& document, uint32_t page_number) {
  TRY_ASSIGN(const ObjectId page, page_id(document, page_number));
  auto pages = std::make_shared<const PageTree>(document);
  return FontMap(std::make_shared<FontCache>(document, std::move(pages)), page);
}

FontMap FontMap::from_xobject_stream(const Document& document, ObjectId stream, FontMap outer) {
  if (const Lookup own = document.lookup(stream)["Resources"]) outer.resources_.push_back(own);
  return outer;
}

Lookup FontMap::resource(std::string_view category, std::string_view name) const {
  for (const Lookup& resources : std::views::reverse(resources_)) {
    if (const Lookup found = resources[category][name]) return found;
  }
  return {};
}

}  // namespace pdf_manip::text_run
