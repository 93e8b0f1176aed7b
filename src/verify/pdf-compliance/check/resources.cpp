#include "verify/pdf-compliance/check/resources.h"

#include <map>

#include "verify/pdf-compliance/check/content.h"

namespace pdf_compliance::check {
namespace {

// A direct dictionary is parsed anew by every lookup, and resources may be large and shared.
struct NestedDicts : std::map<std::pair<Identity, Name>, std::optional<Dict>> {};

const std::optional<Dict>& nested_dict(Context& ctx, const Dict& holder, std::string_view key) {
  const auto [entry, is_new] = ctx.shared<NestedDicts>().try_emplace({identity(holder), Name(key)});
  if (is_new) entry->second = ctx.get<Dict>(holder, key);
  return entry->second;
}

// By content and list of forms, both of which many pages may share.
struct PaintedForms : std::map<std::pair<Identity, Identity>, std::vector<Entry<Stream>>> {};

std::vector<Entry<Stream>> of_subtype(Entries<Stream> xobjects, std::string_view subtype) {
  std::vector<Entry<Stream>> chosen;
  for (const Entry<Stream>& entry : xobjects) {
    if (entry.value.dict().get<Name>("Subtype") == subtype) chosen.push_back(entry);
  }
  return chosen;
}

// Sorted, and each once.
std::vector<std::string> painted_names(const Content& content) {
  std::vector<std::string_view> names;
  for (const Operation& operation : content.operations()) {
    if (operation.name != "Do") continue;
    if (const auto name = operation.name_operand()) names.push_back(*name);
  }
  std::ranges::sort(names);
  return {names.begin(), std::unique(names.begin(), names.end())};
}

std::vector<Appearance> read_appearances(Context& ctx, const Dict& annotation) {
  std::vector<Appearance> found;
  const Dict appearance = ctx.get<Dict>(annotation, "AP").value_or(Dict());
  for (const std::string_view key : {"N", "R", "D"}) {
    if (const auto stream = ctx.get<Stream>(appearance, key)) {
      found.push_back({key, std::nullopt, *stream});
    } else if (const auto states = ctx.get<Dict>(appearance, key)) {
      for (const auto& [state, value] : entries<Stream>(ctx, *states)) {
        found.push_back({key, state, value});
      }
    }
  }
  return found;
}

}  // namespace

template <typename T>
Entries<T> entries(Context& ctx, const Dict& dict) {
  if (dict.empty()) return {};
  return ctx.memo(identity(dict), [&] {
    std::vector<Entry<T>> list;
    for (auto& [name, written] : dict.entries()) {
      if (auto value = read_as<T>(ctx.resolve(written))) {
        list.push_back({std::move(name), *std::move(value)});
      }
    }
    return list;
  });
}

template <typename T>
Entries<T> entries(Context& ctx, const Dict& holder, std::string_view key) {
  if (!holder.contains_key(key)) return {};
  const std::optional<Dict>& dict = nested_dict(ctx, holder, key);
  return dict ? entries<T>(ctx, *dict) : Entries<T>();
}

template Entries<Object> entries(Context&, const Dict&);
template Entries<Object> entries(Context&, const Dict&, std::string_view);
template Entries<Dict> entries(Context&, const Dict&);
template Entries<Dict> entries(Context&, const Dict&, std::string_view);
template Entries<Stream> entries(Context&, const Dict&);
template Entries<Stream> entries(Context&, const Dict&, std::string_view);
template Entries<Array> entries(Context&, const Dict&);
template Entries<Array> entries(Context&, const Dict&, std::string_view);
template Entries<Name> entries(Context&, const Dict&);
template Entries<Name> entries(Context&, const Dict&, std::string_view);

const std::optional<Dict>& own_resources(Context& ctx, const Dict& holder) {
  return nested_dict(ctx, holder, "Resources");
}

const Dict& resources_in_force(Context& ctx, const Dict& holder, const Dict& outer) {
  const std::optional<Dict>& own = own_resources(ctx, holder);
  return own ? *own : outer;
}

Entries<Stream> form_xobjects(Context& ctx, const Dict& resources) {
  const auto xobjects = entries<Stream>(ctx, resources, "XObject");
  return ctx.memo(xobjects.data(), [&] { return of_subtype(xobjects, "Form"); });
}

Entries<Stream> image_xobjects(Context& ctx, const Dict& resources) {
  const auto xobjects = entries<Stream>(ctx, resources, "XObject");
  return ctx.memo(xobjects.data(), [&] { return of_subtype(xobjects, "Image"); });
}

std::vector<Entry<Stream>> painted_forms(Context& ctx, const Content& content,
                                         const Dict& resources) {
  std::vector<Entry<Stream>> painted;
  const auto forms = form_xobjects(ctx, resources);
  if (forms.empty()) return painted;
  for (const std::string& name : ctx.memo(content.id(), [&] { return painted_names(content); })) {
    if (const Stream* form = find(forms, name)) painted.push_back({Name(name), *form});
  }
  return painted;
}

Entries<Stream> painted_forms(Context& ctx, const PageView& page) {
  const auto forms = form_xobjects(ctx, page.resources);
  if (forms.empty()) return {};
  return ctx.memo(&page, [&]() -> Entries<Stream> {
    const auto content = content_of(ctx, page);
    if (!content) return {};
    const auto [entry, is_new] =
        ctx.shared<PaintedForms>().try_emplace({content->id(), forms.data()});
    if (is_new) entry->second = painted_forms(ctx, *content, page.resources);
    return entry->second;
  });
}

std::span<const Appearance> appearances(Context& ctx, const Dict& annotation) {
  return ctx.memo(identity(annotation), [&] { return read_appearances(ctx, annotation); });
}

}  // namespace pdf_compliance::check
