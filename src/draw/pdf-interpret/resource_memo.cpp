/*
 * Turns resource names into built objects and remembers them, so that repeated operators do not
 * parse again. A lookup walks from the innermost resources outwards, and the first dictionary with
 * a usable raw value supplies the object, which goes into a table for its category. Two lifetimes
 * meet here: the tables belong to the memo, while font dictionaries and forms' own resources go
 * through the run's cache, which may serve other pages. What goes into that cache must therefore
 * not depend on a caller.
 */
#include "draw/pdf-interpret/resource_memo.h"

#include "draw/pdf-interpret/font/load.h"
#include "draw/pdf-interpret/optional_content.h"
#include "draw/pdf-interpret/page_run.h"
#include "draw/pdf-interpret/shading/shading.h"
#include "model/pdf-syntax/object/text_string.h"

namespace pdf_interpret {
namespace {

using pdf_syntax::Dict;
using pdf_syntax::Object;
using pdf_syntax::ObjRef;

// A dictionary's text stays in place while its document is open, so the address identifies it.
CacheKey entry_key(const Dict& holder, std::string_view name) {
  // The same name in two dictionaries gives two keys, while one dictionary reached through
  // different parents gives the same key. Categories need no part in it, since each table is used
  // with one category.
  CacheKey key = support::hash128(support::as_bytes(name));
  key.low ^= reinterpret_cast<uintptr_t>(holder.raw_text().data());
  return key;
}

// The resources of a form, without those of any caller.
struct OwnResources {
  explicit OwnResources(const std::optional<Dict>& dict)
      : level(pdf_syntax::Resources::from_parent(dict, {})) {}

  size_t memory_size() const {
    constexpr size_t kDictionaries = 2048;
    constexpr size_t kEntry = 24;
    return kDictionaries +
           kEntry * (level.fonts().size() + level.x_objects().size() + level.ext_g_states().size() +
                     level.color_spaces().size() + level.patterns().size() +
                     level.shadings().size() + level.properties().size());
  }

  pdf_syntax::Resources level;
};

// A font's dictionary lists hundreds of widths, so it is not parsed again for every page.
struct KeptDict {
  // An estimate: a dictionary of ten entries counts as 512 + 240 = 752 bytes, and a failed read as
  // 512.
  size_t memory_size() const { return 512 + 24 * (dict ? dict->size() : 0); }

  std::optional<Dict> dict;
};

XObject::Kind kind_of(const pdf_syntax::Stream& stream) {
  const auto subtype = stream.dict().get<pdf_syntax::Name>("Subtype");
  if (subtype == "Form") return XObject::Kind::Form;
  return subtype == "Image" ? XObject::Kind::Image : XObject::Kind::Other;
}

}  // namespace

template <typename Raw, typename T, typename Build>
const T& ResourceMemo::find(Table<T>& table, const Resources& resources, Category category,
                            std::string_view name, Build build) {
  // A value of the wrong type counts as absent, so the walk goes on to the parent. Once `build`
  // has run, its result is stored even if null or empty: a broken object is not built again and
  // does not fall back to an outer one. A name found nowhere is not stored and is searched for
  // each time.
  for (const Resources* level = &resources; level != nullptr; level = level->parent()) {
    // Noted before the table is consulted, so that a remembered result records the dependence on
    // outer resources just as a fresh one does.
    if (level != &resources) run_.note_dependence();
    const Dict& holder = (level->*category)();
    const CacheKey key = entry_key(holder, name);
    if (const auto known = table.entries.find(key); known != table.entries.end()) {
      return known->second;
    }
    if (const auto raw = resolve<Raw>(holder, name)) {
      // `build` finishes before the entry is inserted, so it may itself use the memo. The returned
      // reference survives later insertions, because an unordered_map does not move its elements
      // when it grows.
      return table.entries.emplace(key, build(*raw)).first->second;
    }
  }
  return table.missing;
}

template <typename Raw>
std::optional<Raw> ResourceMemo::resolve(const Dict& holder, std::string_view name) {
  // The reference itself is wanted, not its target; a value written directly in the dictionary
  // counts as absent.
  if constexpr (std::same_as<Raw, ObjRef>) {
    return holder.get_ref(name);
  } else {
    if constexpr (std::same_as<Raw, Dict>) {
      // Only a referenced dictionary has an object number to be kept under. One written in place
      // is read below. A failed read is kept too, as an empty `dict`, and is not tried again while
      // it stays in the cache.
      if (const auto ref = holder.get_ref(name)) {
        const CacheKey key = support::hash_values(ref->obj_number, ref->gen_number);
        const auto kept = run_.cache().get_or_insert_with<KeptDict>(
            key, [&] { return std::make_shared<const KeptDict>(run_.xref().get<Dict>(*ref)); });
        return kept->dict;
      }
    }
    return resolve_afresh<Raw>(holder, name, run_.xref());
  }
}

const std::optional<ColorSpace>& ResourceMemo::color_space(const Resources& resources,
                                                           std::string_view name) {
  return find<Object>(color_spaces_, resources, &Resources::color_spaces, name,
                      [&](const Object& object) {
                        return ColorSpace::create(object, run_.cache(), run_.warning_sink());
                      });
}

const std::optional<ExtGState>& ResourceMemo::ext_g_state(const Resources& resources,
                                                          std::string_view name) {
  return find<Dict>(ext_g_states_, resources, &Resources::ext_g_states, name,
                    [&](const Dict& dict) { return ExtGState(dict, run_); });
}

const std::shared_ptr<const Pattern>& ResourceMemo::pattern(const Resources& resources,
                                                            std::string_view name) {
  // A tiling cell inherits `resources`, the level where the search began and not the one where the
  // name was found. One pattern entry used from two forms can therefore mean two different
  // patterns, so each set of resources has its own table.
  return find<Object>(patterns_[cache_key(resources)], resources, &Resources::patterns, name,
                      [&](const Object& object) {
                        auto pattern = Pattern::create(object, run_, resources);
                        return pattern ? std::make_shared<Pattern>(*std::move(pattern)) : nullptr;
                      });
}

const std::shared_ptr<const Pattern>& ResourceMemo::shading(const Resources& resources,
                                                            std::string_view name) {
  return find<Object>(shadings_, resources, &Resources::shadings, name, [&](const Object& object) {
    auto shading = Shading::create(object, run_.cache(), run_.warning_sink());
    return shading ? std::make_shared<Pattern>(Pattern::from_shading(std::move(shading))) : nullptr;
  });
}

const std::optional<XObject>& ResourceMemo::x_object(const Resources& resources,
                                                     std::string_view name) {
  return find<pdf_syntax::Stream>(x_objects_, resources, &Resources::x_objects, name,
                                  [](const pdf_syntax::Stream& stream) {
                                    return XObject{kind_of(stream), stream};
                                  });
}

const TextStateFont& ResourceMemo::font(const Resources& resources, std::string_view name) {
  const TextStateFont& found = find<Dict>(fonts_, resources, &Resources::fonts, name,
                                          [&](const Dict& dict) { return resolve_font(dict); });
  // Covers a name that was not found. A font that was found but failed to load is already stored
  // as the fallback by resolve_font.
  return found ? found : fallback_font();
}

TextStateFont ResourceMemo::resolve_font(const Dict& dict) {
  auto loaded = font::load_font(dict, run_.settings(), run_.cache());
  return loaded ? TextStateFont{std::move(loaded)} : fallback_font();
}

const TextStateFont& ResourceMemo::fallback_font() {
  if (!fallback_font_) {
    fallback_font_ = {.font = font::load_fallback_font(run_.settings()), .is_substitute = true};
  }
  return *fallback_font_;
}

bool ResourceMemo::is_on(const Resources& resources, std::string_view name) {
  // Optional content is looked up by the group's reference, so the dictionary is not resolved. An
  // unknown name gives the table's `missing`, which is true: the content is shown.
  return find<ObjRef>(properties_, resources, &Resources::properties, name, [&](ObjRef group) {
    return run_.optional_content().is_on(group, run_.xref());
  });
}

const std::optional<std::string>& ResourceMemo::actual_text(const Resources& resources,
                                                            std::string_view name) {
  return find<Dict>(actual_texts_, resources, &Resources::properties, name,
                    [](const Dict& dict) { return pdf_syntax::text_entry(dict, "ActualText"); });
}

pdf_syntax::Resources ResourceMemo::form_resources(const FormXObject& form,
                                                   const Resources& parent) {
  // Thousands of forms, on as many pages, may share one large dictionary.
  const auto ref = form.dict.get_ref("Resources");
  // Forms that refer to the same resources object share a key. A form whose resources are written
  // in place, or that has none, goes by its own key.
  const CacheKey key = ref ? support::hash_values(ref->obj_number, ref->gen_number) : form.key;
  const auto known = form_resources_.find(key);
  // Copies of one level share their dictionary.
  if (known != form_resources_.end() && &known->second.parent()->dict() == &parent.dict()) {
    // Only the latest parent is remembered for each key. A form drawn from the page and then from
    // another form is joined anew the second time, because its names may resolve differently
    // there.
    return known->second;
  }
  // Built without `parent`, since the cached level may be put in front of a different one next
  // time. Without a Resources entry the level is still made, and names are then found in the
  // parent.
  const auto own = run_.cache().get_or_insert_with<OwnResources>(key, [&] {
    const auto dict = resolve_afresh<Dict>(form.dict, "Resources", run_.xref());
    return std::make_shared<const OwnResources>(dict);
  });
  Resources resources = own->level.in_front_of(parent);
  form_resources_.insert_or_assign(key, resources);
  return resources;
}

}  // namespace pdf_interpret
