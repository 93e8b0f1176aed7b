/*
 * Builds the resource levels of pages and tree nodes, keeping what was parsed for a reference so
 * that later pages reuse it.
 */
#include "model/pdf-syntax/page/resource_cache.h"

#include "model/pdf-syntax/xref/xref.h"

namespace pdf_syntax {

Resources ResourceCache::level_of(const Dict& node, Resources parent) const {
  const auto dict = get(node, "Resources", /*holder_is_shared=*/false);
  return Resources::make_level(dict, std::move(parent), [&](std::string_view key) {
    return get(*dict, key, dict->is_indirect_object());
  });
}

std::optional<Dict> ResourceCache::get(const Dict& holder, std::string_view key,
                                       bool holder_is_shared) const {
  const auto ref = holder.get_ref(key);
  // A direct dictionary is kept only if its holder is itself indirect, as its location needs the
  // holder's id.
  if (!ref && !(holder_is_shared && holder.contains_key(key))) return holder.get<Dict>(key);

  const Location location = ref ? Location(*ref, {}) : Location(holder.obj_id().value(), key);
  {
    const std::scoped_lock lock(mutex_);
    if (const auto known = dicts_.find(location); known != dicts_.end()) return known->second;
  }
  // Parsed without the lock, so two threads may both do it. The first result stored wins, even if
  // it is nothing.
  auto dict = ref ? xref_.get<Dict>(*ref) : holder.get<Dict>(key);
  const std::scoped_lock lock(mutex_);
  return dicts_.try_emplace(location, std::move(dict)).first->second;
}

}  // namespace pdf_syntax
