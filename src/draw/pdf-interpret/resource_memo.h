#pragma once

#include <optional>
#include <string_view>
#include <unordered_map>

#include "draw/pdf-interpret/interpret/ext_g_state.h"
#include "draw/pdf-interpret/x_object/form.h"
#include "model/pdf-syntax/page/resources.h"
#include "model/pdf-syntax/xref/xref.h"

namespace pdf_interpret {

class PageRun;

// Like `dict.get<T>(key)`, but a reference starts a new chain of objects. Resources refer back to
// their users in valid files, and what is kept must not depend on the way it was first reached.
template <typename T>
std::optional<T> resolve_afresh(const pdf_syntax::Dict& dict, std::string_view key,
                                const pdf_syntax::XRef& xref) {
  const auto ref = dict.get_ref(key);
  return ref ? xref.get<T>(*ref) : dict.get<T>(key);
}

struct XObject {
  enum class Kind : uint8_t { Form, Image, Other };

  Kind kind;
  pdf_syntax::Stream stream;
};

// What the names in a page's content streams stand for, each looked up and built once. The results
// live as long as the memo, and are null or empty for a name that is missing or unusable.
class ResourceMemo {
 public:
  using Resources = pdf_syntax::Resources;

  explicit ResourceMemo(PageRun& run) : run_(run) {}

  const std::optional<ColorSpace>& color_space(const Resources& resources, std::string_view name);
  const std::optional<ExtGState>& ext_g_state(const Resources& resources, std::string_view name);
  const std::shared_ptr<const Pattern>& pattern(const Resources& resources, std::string_view name);
  // As the pattern that sh paints with.
  const std::shared_ptr<const Pattern>& shading(const Resources& resources, std::string_view name);
  const std::optional<XObject>& x_object(const Resources& resources, std::string_view name);

  // These give the fallback in place of a font that cannot be had.
  const TextStateFont& font(const Resources& resources, std::string_view name);
  TextStateFont resolve_font(const pdf_syntax::Dict& dict);
  const TextStateFont& fallback_font();

  // Whether the marked content with these named properties is shown.
  bool is_on(const Resources& resources, std::string_view name);
  // What these properties say that the marked content stands for.
  const std::optional<std::string>& actual_text(const Resources& resources, std::string_view name);

  // The form's own resources in front of its caller's.
  Resources form_resources(const FormXObject& form, const Resources& parent);

 private:
  template <typename T>
  struct Table {
    std::unordered_map<CacheKey, T> entries;
    T missing{};
  };
  using Category = const pdf_syntax::Dict& (Resources::*)() const;

  template <typename Raw>
  std::optional<Raw> resolve(const pdf_syntax::Dict& holder, std::string_view name);
  template <typename Raw, typename T, typename Build>
  const T& find(Table<T>& table, const Resources& resources, Category category,
                std::string_view name, Build build);

  PageRun& run_;
  Table<std::optional<ColorSpace>> color_spaces_;
  Table<std::optional<ExtGState>> ext_g_states_;
  // By the key of the resources that the cells inherit.
  std::unordered_map<CacheKey, Table<std::shared_ptr<const Pattern>>> patterns_;
  Table<std::shared_ptr<const Pattern>> shadings_;
  Table<std::optional<XObject>> x_objects_;
  Table<TextStateFont> fonts_;
  std::optional<TextStateFont> fallback_font_;
  Table<bool> properties_{.entries = {}, .missing = true};
  Table<std::optional<std::string>> actual_texts_;
  std::unordered_map<CacheKey, Resources> form_resources_;  // as last drawn
};

}  // namespace pdf_interpret
