/*
 * Turns the bytes or the name of a CMap into a shared map. `load` fetches the data of a name and
 * hands it to `parse_inner`, which picks the binary or the text reader by the leading magic. A map
 * that names a parent leads back into `load` one level deeper, so the two recurse until the chain
 * ends or reaches `kMaxChainLength`. Names asked of `load_embedded` itself take a path of their
 * own, with one cache slot for each predefined name.
 */
#include "fonts/pdf-font/cmap/parse.h"

#include "base/support/once.h"
#include "fonts/pdf-font/cmap/bcmap/format.h"
#include "fonts/pdf-font/cmap/bcmap/parse.h"
#include "fonts/pdf-font/cmap/text.h"

namespace pdf_font::cmap {
namespace {

// A std::function cannot be compared with a function, so this looks for a stored pointer of
// exactly this type. A lambda that merely calls `load_embedded` is not recognised, and its maps
// are parsed anew on each call.
bool is_built_in(const CMapResolver& resolver) {
  const auto* function = resolver.target<decltype(&load_embedded)>();
  return function != nullptr && *function == load_embedded;
}

SharedCMap load_built_in(CMapName name) {
  if (!name.is_predefined()) return nullptr;
  if (name == kIdentityH) return CMap::identity_h();
  if (name == kIdentityV) return CMap::identity_v();
  // Never destroyed: other threads may still be reading when the process exits.
  static const auto& parsed = *new std::array<support::Once<SharedCMap>, kPredefinedNames.size()>;
  return parsed[name.number()].get_or_init([&] {
    const auto data = load_embedded(name);
    return data ? parse_inner(*data) : nullptr;
  });
}

}  // namespace

SharedCMap parse_inner(support::Bytes data, const CMapResolver& resolver, unsigned depth,
                       SharedCMap parent) {
  // This also ends cycles: a map that names itself as parent fails here once the depth is 16, and
  // the null passes back through the whole chain.
  if (depth >= kMaxChainLength) return nullptr;
  const std::string_view text = support::as_text(data);
  if (text.starts_with(bcmap::kMagic)) return bcmap::parse(data, resolver, depth);
  return parse_text(text, resolver, depth, std::move(parent));
}

SharedCMap load(CMapName name, const CMapResolver& resolver, unsigned depth) {
  if (depth >= kMaxChainLength || !resolver) return nullptr;
  if (is_built_in(resolver)) return load_built_in(name);
  const auto data = resolver(name);
  return data ? parse_inner(*data, resolver, depth) : nullptr;
}

}  // namespace pdf_font::cmap
