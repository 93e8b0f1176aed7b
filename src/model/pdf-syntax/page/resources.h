#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {

// What the names in a content stream stand for: one resource dictionary, and behind it those that
// it inherits from. Immutable and cheap to copy; borrows from the document like any object.
class Resources {
 public:
  // Defines no name and has no parent.
  Resources();
  explicit Resources(const Dict& dict);
  // A level whose failed lookups go on in `parent`.
  static Resources from_parent(const std::optional<Dict>& dict, Resources parent);
  // This level with another parent. Nothing is parsed again.
  Resources in_front_of(Resources parent) const;

  // Each asks the levels from the innermost outwards, passing over values of the wrong type.
  std::optional<Dict> get_ext_g_state(std::string_view name) const;
  std::optional<Dict> get_font(std::string_view name) const;
  std::optional<Object> get_color_space(std::string_view name) const;
  std::optional<Stream> get_x_object(std::string_view name) const;
  std::optional<Object> get_pattern(std::string_view name) const;
  std::optional<Object> get_shading(std::string_view name) const;

  // The dictionaries of this level alone, empty where it has none.
  const Dict& ext_g_states() const;
  const Dict& fonts() const;
  const Dict& color_spaces() const;
  const Dict& x_objects() const;
  const Dict& patterns() const;
  const Dict& shadings() const;
  const Dict& properties() const;

  // The resource dictionary itself. Nothing for the level of a page or node that has none.
  const std::optional<Dict>& dict() const;
  // Null at the outermost level.
  const Resources* parent() const;

 private:
  friend class ResourceCache;
  struct Level;
  // Gives the dictionary under a key such as "Font". Not called for a level without a dictionary.
  using CategoryReader = support::FunctionRef<std::optional<Dict>(std::string_view key)>;

  static Resources make_level(const std::optional<Dict>& dict, std::optional<Resources> parent,
                              CategoryReader read);

  explicit Resources(std::shared_ptr<Level> level) : level_(std::move(level)) {}

  template <typename T>
  std::optional<T> find(Dict Level::*category, std::string_view name) const;

  std::shared_ptr<Level> level_;
};

}  // namespace pdf_syntax
