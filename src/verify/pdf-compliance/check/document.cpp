/*
 * Answers questions about output intents, the structure tree root and transparency groups. The
 * intent queries build on one another: output_intents reads and memoizes a list, first_pdfa_intent
 * picks an entry of it, and profile_components follows that entry to its ICC profile. Pointers and
 * spans handed out refer to the memoized vectors, so two holders of one array get the same data
 * pointer, and that pointer serves as the identity of a list.
 */
#include "verify/pdf-compliance/check/document.h"

#include <algorithm>
#include <unordered_set>

#include "verify/pdf-compliance/check/colour/icc_profile.h"

namespace pdf_compliance::check {
namespace {

// Keyed by the list's storage and not by the holder, so pages that share an array also share the
// search. Empty lists may share a key, but they all give null.
const Dict* first_pdfa_intent(Context& ctx, const Dict& holder) {
  const auto intents = output_intents(ctx, holder);
  return ctx.memo(intents.data(), [&] {
    const auto found = std::ranges::find_if(intents, is_pdfa_intent);
    return found != intents.end() ? &*found : nullptr;
  });
}

std::optional<int> profile_components(Context& ctx, const Dict* intent) {
  const auto profile = intent ? ctx.get<Stream>(*intent, "DestOutputProfile") : std::nullopt;
  if (!profile) return std::nullopt;
  const std::optional<IccHeader>& header = icc_header(ctx, *profile);
  if (!header || !header->color_space) return std::nullopt;
  const std::string_view space = *header->color_space;
  // ICC signatures fill four characters, hence the blank in "RGB ". A profile with "Lab " gives 0,
  // which differs from the empty result for an unreadable one.
  return space == "GRAY" ? 1 : space == "RGB " ? 3 : space == "CMYK" ? 4 : 0;
}

}  // namespace

std::span<const Dict> output_intents(Context& ctx, const Dict& holder) {
  // The outer memo saves looking up the entry again; the inner one gives all holders of one array
  // the same vector. output_intent_lists compares data pointers and depends on that.
  return ctx.memo(identity(holder), [&]() -> std::span<const Dict> {
    const auto list = ctx.get<Array>(holder, "OutputIntents");
    if (!list) return {};
    return ctx.memo(identity(*list), [&] { return list->to_vector<Dict>(); });
  });
}

std::vector<std::span<const Dict>> output_intent_lists(Context& ctx) {
  std::vector<std::span<const Dict>> lists = {output_intents(ctx, ctx.catalog())};
  if (ctx.part() < 4) return lists;
  // With list A in the catalog and A, B, B on three pages, the result is A, B. The catalog's list
  // always comes first, even if empty.
  std::unordered_set<Identity> seen = {lists.front().data()};
  for (const PageView& page : ctx.pages()) {
    const auto list = output_intents(ctx, page.dict);
    if (!list.empty() && seen.insert(list.data()).second) lists.push_back(list);
  }
  return lists;
}

std::vector<Dict> all_output_intents(Context& ctx) {
  std::vector<Dict> intents;
  for (const auto list : output_intent_lists(ctx)) {
    // Only shared arrays are merged, so an intent named in two separate arrays comes twice.
    intents.insert(intents.end(), list.begin(), list.end());
  }
  return intents;
}

bool is_pdfa_intent(const Dict& intent) { return intent.get<Name>("S") == "GTS_PDFA1"; }

const Dict* pdfa_output_intent(Context& ctx) { return first_pdfa_intent(ctx, ctx.catalog()); }

const Dict* pdfa_output_intent(Context& ctx, const PageView& page) {
  // A page whose intents are all of other subtypes still falls back to the catalog.
  const Dict* own = ctx.part() >= 4 ? first_pdfa_intent(ctx, page.dict) : nullptr;
  return own ? own : pdfa_output_intent(ctx);
}

bool has_output_intent(Context& ctx) { return pdfa_output_intent(ctx) != nullptr; }

bool has_output_intent(Context& ctx, const PageView& page) {
  return pdfa_output_intent(ctx, page) != nullptr;
}

std::optional<int> output_intent_profile_components(Context& ctx) {
  return profile_components(ctx, pdfa_output_intent(ctx));
}

std::optional<int> output_intent_profile_components(Context& ctx, const PageView& page) {
  return profile_components(ctx, pdfa_output_intent(ctx, page));
}

std::optional<Dict> struct_tree_root(Context& ctx) {
  return ctx.get<Dict>(ctx.catalog(), "StructTreeRoot");
}

std::optional<Dict> resolve_page_group_dict(Context& ctx, const Dict& holder) {
  return ctx.get<Dict>(holder, "Group");
}

bool has_transparency_group(Context& ctx, const Dict& holder) {
  const auto group = resolve_page_group_dict(ctx, holder);
  return group && group->get<Name>("S") == "Transparency";
}

bool has_transparency(Context& ctx) {
  return std::ranges::any_of(
      ctx.pages(), [&](const PageView& page) { return has_transparency_group(ctx, page.dict); });
}

}  // namespace pdf_compliance::check
