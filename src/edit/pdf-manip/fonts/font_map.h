// From resource names to fonts. All of this borrows from the document, and holds only until the
// document's resources or fonts are changed. Not for several threads at once.
#pragma once

#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

#include "edit/pdf-manip/error.h"
#include "edit/pdf-manip/fonts/font.h"
#include "edit/pdf-manip/page_tree.h"

namespace pdf_manip::text_run {

// Reads each font of a document once.
class FontCache {
 public:
  // Given a font dictionary, may name what to read in place of its /ToUnicode: a Stream, or Null
  // for none.
  using ToUnicodeOverride = std::function<std::optional<Object>(const Lookup& font)>;

  FontCache(const Document& document, std::shared_ptr<const PageTree> pages,
            ToUnicodeOverride to_unicode = {});
  ~FontCache();

  const Document& document() const { return document_; }
  // The font lives as long as the cache. `dict` belongs to the document, or is nothing.
  const Font& get(const Lookup& dict);
  // Those of the page and of each node above it, the page's last. Some viewers, ours among them,
  // seek there a name that the page lacks.
  std::vector<Lookup> resources_of(ObjectId page) const;

 private:
  class Mirror;

  Mirror& mirror_of(const Dictionary& font);

  const Document& document_;
  std::shared_ptr<const PageTree> pages_;
  ToUnicodeOverride to_unicode_;
  std::vector<std::unique_ptr<Mirror>> mirrors_;
  size_t mirrored_bytes_ = 0;
  bool has_all_fonts_ = false;  // the last of them
  Shapes shapes_;
  std::unordered_map<const Dictionary*, std::unique_ptr<Font>> fonts_;
};

// The fonts, and the other resources, that a content stream can name. Cheap to copy.
class FontMap {
 public:
  // Those of a page, inherited or its own.
  FontMap(std::shared_ptr<FontCache> cache, ObjectId page);
  static Result<FontMap> from_page(const Document& document, uint32_t page_number);
  // Those of a form or a pattern, in front of the ones of the content that draws it.
  static FontMap from_xobject_stream(const Document& document, ObjectId stream, FontMap outer);

  // `category` is "Font", "XObject" and so on.
  Lookup resource(std::string_view category, std::string_view name) const;
  // The same, but without what only some viewers find: resources of outer content or tree nodes.
  Lookup own_resource(std::string_view category, std::string_view name) const {
    return resources_.back()[category][name];
  }
  // An unusable font if the name is unknown.
  const Font& font(std::string_view name) const { return cache_->get(resource("Font", name)); }
  const std::shared_ptr<FontCache>& cache() const { return cache_; }

 private:
  std::shared_ptr<FontCache> cache_;
  std::vector<Lookup> resources_;  // the innermost last
};

}  // namespace pdf_manip::text_run
