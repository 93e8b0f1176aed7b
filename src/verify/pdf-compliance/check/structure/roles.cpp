// Every structure type in use is a standard one, or the role map leads from it to one.
#include <unordered_set>

#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/lookup.h"
#include "verify/pdf-compliance/check/structure/elements.h"

namespace pdf_compliance::check {
namespace {

// ISO 32000-1, 14.8.4.
bool is_standard_type(std::string_view type) {
  return is_one_of(type,
                   {"Document", "Part",  "Art",   "Sect",      "Div",     "BlockQuote", "Caption",
                    "TOC",      "TOCI",  "Index", "NonStruct", "Private", "H",          "H1",
                    "H2",       "H3",    "H4",    "H5",        "H6",      "P",          "L",
                    "LI",       "Lbl",   "LBody", "Table",     "TR",      "TH",         "TD",
                    "THead",    "TBody", "TFoot", "Span",      "Quote",   "Note",       "Reference",
                    "BibEntry", "Code",  "Link",  "Annot",     "Ruby",    "Warichu",    "RB",
                    "RT",       "RP",    "WT",    "WP",        "Figure",  "Formula",    "Form"});
}

// The type at which the mappings from another one end: a standard type, or one without a role.
// Nothing if they run in a circle.
using ChainEnd = std::optional<std::string_view>;

class RoleChains {
 public:
  explicit RoleChains(Context& ctx) : roles_(role_map(ctx)) {
    std::unordered_set<std::string_view> seen;
    for (const StructureElement& element : structure_elements(ctx)) {
      if (element.type && seen.insert(*element.type).second) {
        used_types.emplace_back(*element.type, follow(*element.type));
      }
    }
  }

  // In the order of their first use.
  std::vector<std::pair<std::string_view, ChainEnd>> used_types;

 private:
  // A type on the current path is entered as circular, which it is if the path returns to it.
  ChainEnd follow(std::string_view type) {
    std::vector<std::string_view> path;
    while (ends_.try_emplace(type).second) {
      path.push_back(type);
      const Name* role = is_standard_type(type) ? nullptr : find(roles_, type);
      if (role) {
        type = *role;
      } else {
        ends_[type] = type;
      }
    }
    const ChainEnd end = ends_[type];
    for (const std::string_view step : path) ends_[step] = end;
    return end;
  }

  Entries<Name> roles_;
  std::unordered_map<std::string_view, ChainEnd> ends_;
};

}  // namespace

void check_role_mapping(Context& ctx) {
  for (const auto& [type, end] : ctx.shared<RoleChains>().used_types) {
    if (!end || is_standard_type(*end)) continue;
    if (*end == type) {
      ctx.error("6.12", "Structure element type '{}' has no role mapping to a standard type",
                display_name(type));
    } else {
      ctx.error("6.12",
                "Structure element type '{}' maps to '{}' which is not a standard structure type "
                "and has no further mapping",
                display_name(type), display_name(*end));
    }
  }
}

void check_rolemap_circular(Context& ctx) {
  for (const auto& [type, end] : ctx.shared<RoleChains>().used_types) {
    if (!end) return ctx.error("6.7.3.4", "RoleMap contains a circular mapping");
  }
}

}  // namespace pdf_compliance::check
