// Questions about the whole document that several families of checks ask.
#pragma once

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

// The OutputIntents of the catalog or of a page dictionary, up to the first that is no dictionary.
std::span<const Dict> output_intents(Context& ctx, const Dict& holder);
// Those of the catalog and, from PDF/A-4 on, of each page. A list that pages share comes once.
std::vector<std::span<const Dict>> output_intent_lists(Context& ctx);
// The same, joined.
std::vector<Dict> all_output_intents(Context& ctx);
// Whether its subtype is GTS_PDFA1.
bool is_pdfa_intent(const Dict& intent);

// The first PDF/A intent of the catalog, or null. From PDF/A-4 on, that of a page takes its place.
const Dict* pdfa_output_intent(Context& ctx);
const Dict* pdfa_output_intent(Context& ctx, const PageView& page);
bool has_output_intent(Context& ctx);
bool has_output_intent(Context& ctx, const PageView& page);

// 1, 3 or 4 if that intent's profile is for gray, RGB or CMYK, and 0 for any other space. Nothing
// without a profile that is long enough to tell.
std::optional<int> output_intent_profile_components(Context& ctx);
std::optional<int> output_intent_profile_components(Context& ctx, const PageView& page);

std::optional<Dict> struct_tree_root(Context& ctx);

// The Group of a page dictionary, or of a form's.
std::optional<Dict> resolve_page_group_dict(Context& ctx, const Dict& holder);
bool has_transparency_group(Context& ctx, const Dict& holder);
// Whether any page has a transparency group.
bool has_transparency(Context& ctx);

}  // namespace pdf_compliance::check
