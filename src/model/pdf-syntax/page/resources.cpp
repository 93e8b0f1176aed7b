/*
 * Keeps resource dictionaries as a chain of shared levels, each with its seven categories already
 * read, and looks names up along it. The constructor from a dictionary, `from_parent` and
 * `ResourceCache` build their levels through `make_level` and differ in the reader they pass for
 * the categories. A level is filled before a `Resources` wraps it and is not changed afterwards,
 * so copies can share it.
 */
#include "model/pdf-syntax/page/resources.h"

namespace pdf_syntax {

struct Resources::Level {
  // A chain is as long as the page tree is deep, so it is not released by recursion.
  ~Level() {
    // Goes on only while this level is the sole owner of the next. Take a chain A, B, C where A
    // dies: C is copied and has two owners when B goes, so B's own loop stops at once. Then C is
    // down to one owner, and the next round releases it.
    while (parent && parent->level_.use_count() == 1) {
      // Copied, not moved: the old parent then finds its own parent shared, and leaves it alone.
      std::optional<Resources> next = parent->level_->parent;
      parent = std::move(next);
    }
  }

  std::optional<Dict> dict;
  std::optional<Resources> parent;
  Dict ext_g_states;
  Dict fonts;
  Dict color_spaces;
  Dict x_objects;
  Dict patterns;
  Dict shadings;
  Dict properties;
};

Resources::Resources() : level_(std::make_shared<Level>()) {}

Resources::Resources(const Dict& dict)
    : Resources(make_level(dict, std::nullopt,
                           [&](std::string_view key) { return dict.get<Dict>(key); })) {}

// `make_level` does not call the reader without a dictionary, so `dict` may be empty here.
Resources Resources::from_parent(const std::optional<Dict>& dict, Resources parent) {
  return make_level(dict, std::move(parent),
                    [&](std::string_view key) { return dict->get<Dict>(key); });
}

Resources Resources::in_front_of(Resources parent) const {
  // Changes a fresh copy, since other `Resources` may share the old level.
  auto level = std::make_shared<Level>(*level_);
  level->parent = std::move(parent);
  return Resources(std::move(level));
}

Resources Resources::make_level(const std::optional<Dict>& dict, std::optional<Resources> parent,
                                CategoryReader read) {
  static constexpr std::pair<std::string_view, Dict Level::*> kCategories[] = {
      {"ExtGState", &Level::ext_g_states},  {"Font", &Level::fonts},
      {"ColorSpace", &Level::color_spaces}, {"XObject", &Level::x_objects},
      {"Pattern", &Level::patterns},        {"Shading", &Level::shadings},
      {"Properties", &Level::properties},
  };
  auto level = std::make_shared<Level>();
  level->dict = dict;
  level->parent = std::move(parent);
  if (dict) {
    // A missing category, or one that is no dictionary, becomes an empty one, so lookups need no
    // special case.
    for (const auto& [key, category] : kCategories) (*level).*category = read(key).value_or(Dict());
  }
  return Resources(std::move(level));
}

template <typename T>
std::optional<T> Resources::find(Dict Level::*category, std::string_view name) const {
  for (const Resources* resources = this; resources != nullptr; resources = resources->parent()) {
    // A value that does not read as T does not end the search. A plain dictionary under an XObject
    // name, say, does not hide a stream of that name further out.
    if (auto value = (*resources->level_.*category).template get<T>(name)) return value;
  }
  return std::nullopt;
}

std::optional<Dict> Resources::get_ext_g_state(std::string_view name) const {
  return find<Dict>(&Level::ext_g_states, name);
}

std::optional<Dict> Resources::get_font(std::string_view name) const {
  return find<Dict>(&Level::fonts, name);
}

std::optional<Object> Resources::get_color_space(std::string_view name) const {
  return find<Object>(&Level::color_spaces, name);
}

std::optional<Stream> Resources::get_x_object(std::string_view name) const {
  return find<Stream>(&Level::x_objects, name);
}

std::optional<Object> Resources::get_pattern(std::string_view name) const {
  return find<Object>(&Level::patterns, name);
}

std::optional<Object> Resources::get_shading(std::string_view name) const {
  return find<Object>(&Level::shadings, name);
}

const Dict& Resources::ext_g_states() const { return level_->ext_g_states; }
const Dict& Resources::fonts() const { return level_->fonts; }
const Dict& Resources::color_spaces() const { return level_->color_spaces; }
const Dict& Resources::x_objects() const { return level_->x_objects; }
const Dict& Resources::patterns() const { return level_->patterns; }
const Dict& Resources::shadings() const { return level_->shadings; }
const Dict& Resources::properties() const { return level_->properties; }
const std::optional<Dict>& Resources::dict() const { return level_->dict; }
// Points into this level, so it is valid only while some `Resources` keeps the level alive.
const Resources* Resources::parent() const { return level_->parent ? &*level_->parent : nullptr; }

}  // namespace pdf_syntax
