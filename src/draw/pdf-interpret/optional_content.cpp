/*
 * Decides whether optional content is shown. The catalog is read once into a set of the groups
 * that are off, and later questions about a group, a membership dictionary or an XObject are
 * answered from that set. Groups are told apart by their references, never by their contents.
 * Whatever is missing or unknown counts as shown.
 */
#include "draw/pdf-interpret/optional_content.h"

#include "model/pdf-syntax/xref/xref.h"

namespace pdf_interpret {
namespace {

using pdf_syntax::Array;
using pdf_syntax::Dict;
using pdf_syntax::Name;
using pdf_syntax::ObjRef;

// The references among the elements of the array under `key`.
std::vector<ObjRef> groups_in(const Dict& dict, std::string_view key) {
  // Walks the raw elements, because a resolved one would have lost the reference that identifies
  // it. Direct elements are skipped, and a missing array gives an empty list.
  std::vector<ObjRef> groups;
  for (const auto& element : dict.get<Array>(key).value_or(Array()).raw_iter()) {
    if (const auto ref = element.ref()) groups.push_back(*ref);
  }
  return groups;
}

}  // namespace

// The order decides conflicts: the base state comes first, then ON, then OFF, so a group in both
// lists ends up off.
OptionalContent OptionalContent::from_catalog(const Dict& catalog) {
  OptionalContent content;
  const Dict properties = catalog.get<Dict>("OCProperties").value_or(Dict());
  const Dict configuration = properties.get<Dict>("D").value_or(Dict());
  auto& off = content.off_groups_;
  if (configuration.get<Name>("BaseState") == "OFF") {
    for (const ObjRef group : groups_in(properties, "OCGs")) off.insert(group);
  }
  for (const ObjRef group : groups_in(configuration, "ON")) off.erase(group);
  for (const ObjRef group : groups_in(configuration, "OFF")) off.insert(group);
  return content;
}

bool OptionalContent::is_on(ObjRef ref, const pdf_syntax::XRef& xref) const {
  const auto dict = xref.get<Dict>(ref);
  if (dict && dict->get<Name>("Type") == "OCMD") return is_membership_on(*dict);
  return !off_groups_.contains(ref);
}

// A direct dictionary has no reference to look up, so it is read as a membership.
bool OptionalContent::shows(const Dict& x_object, const pdf_syntax::XRef& xref) const {
  const auto dict = x_object.get<Dict>("OC");
  if (!dict) return true;
  const auto ref = x_object.get_ref("OC");
  return ref ? is_on(*ref, xref) : is_membership_on(*dict);
}

bool OptionalContent::is_membership_on(const Dict& membership) const {
  std::vector<ObjRef> groups = groups_in(membership, "OCGs");
  // /OCGs may be a single group instead of an array. A reference that leads to an array was
  // already read above and must not be counted as a group.
  if (const auto single = membership.get_ref("OCGs"); single && !membership.get<Array>("OCGs")) {
    groups.push_back(*single);
  }
  // Has to come before the policies, as AnyOff would hide content that names no group.
  if (groups.empty()) return true;

  const auto off = static_cast<size_t>(
      std::ranges::count_if(groups, [&](ObjRef group) { return off_groups_.contains(group); }));
  const auto policy = membership.get<Name>("P");
  if (policy == "AllOn") return off == 0;
  if (policy == "AnyOff") return off > 0;
  if (policy == "AllOff") return off == groups.size();
  // Any other policy, or none, asks for at least one group that is on. With one of three groups
  // off this shows the content, as AnyOff does, while AllOn and AllOff hide it.
  return off < groups.size();
}

}  // namespace pdf_interpret
