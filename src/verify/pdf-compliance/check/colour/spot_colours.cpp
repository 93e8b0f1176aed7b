// Separation and DeviceN colour spaces.
#include <map>
#include <set>

#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/colour/coverage.h"
#include "verify/pdf-compliance/check/colour/fingerprint.h"
#include "verify/pdf-compliance/check/document.h"
#include "verify/pdf-compliance/check/faults.h"
#include "verify/pdf-compliance/check/lookup.h"
#include "verify/pdf-compliance/check/object_walk.h"
#include "verify/pdf-compliance/check/resources.h"

namespace pdf_compliance::check {
namespace {

constexpr std::string_view kSpotColourRule = "6.2.4.4";

// Empty unless the space is a DeviceN that has some.
Dict attributes_of(Context& ctx, const Array& space) {
  // The attributes are the fifth element. An empty dictionary stands for missing ones, so that
  // lookups in the result simply find nothing.
  if (family_of(space) != "DeviceN") return {};
  return element<Dict>(ctx, space, 4).value_or(Dict());
}

// Two definitions of a colorant agree if both hashes are equal, wherever their objects stand in
// the document.
struct Separation {
  Name colorant;
  // Of the alternate space and of the tint transform.
  std::pair<support::Hash128, support::Hash128> definition;
};

void add_if_separation(Context& ctx, const Array& space, std::vector<Separation>& list) {
  const auto colorant = element<Name>(ctx, space, 1);
  if (family_of(space) != "Separation" || !colorant) return;
  const auto print = [&](size_t index) {
    // A missing element is hashed as a null object, so two spaces that both lack it still agree.
    return fingerprint(ctx, element(ctx, space, index).value_or(Object()));
  };
  spend_memory(sizeof(Separation));
  list.push_back({*colorant, {print(2), print(3)}});
}

// Memoized by the address of the entries, so a list reached through several objects is read once.
// An empty list may have no address of its own, which is why the caller skips those.
std::span<const Separation> separations_among(Context& ctx, Entries<Array> spaces) {
  return ctx.memo(spaces.data(), [&] {
    std::vector<Separation> list;
    for (const auto& [name, space] : spaces) {
      add_if_separation(ctx, space, list);
      // Attributes that are an object of their own have their own turn.
      const Dict attributes = attributes_of(ctx, space);
      if (attributes.empty() || attributes.is_indirect_object()) continue;
      // A DeviceN space can define Separation spaces of its own in Colorants. They must agree with
      // the others of the same name, so they join the same list.
      for (const auto& colorant : entries<Array>(ctx, attributes, "Colorants")) {
        add_if_separation(ctx, colorant.value, list);
      }
    }
    return list;
  });
}

// The dictionaries of colour spaces that an object holds.
std::array<Entries<Array>, 2> space_lists(Context& ctx, const Object& object) {
  std::array<Entries<Array>, 2> lists;
  if (const Dict* dict = object.get_if<Dict>()) {
    lists = {entries<Array>(ctx, *dict, "ColorSpace"), entries<Array>(ctx, *dict, "Colorants")};
  }
  const auto holder = read_as<Dict>(object);
  // There is one slot for ColorSpace, so Resources are consulted only if the object itself has no
  // such entries.
  if (lists[0].empty() && holder && holder->contains_key("Resources")) {
    const std::optional<Dict>& resources = own_resources(ctx, *holder);
    if (resources) lists[0] = entries<Array>(ctx, *resources, "ColorSpace");
  }
  return lists;
}

void examine_colorants(Context& ctx, const Entry<Array>& space, Faults& faults) {
  const auto names = element<Array>(ctx, space.value, 1);
  if (family_of(space.value) != "DeviceN" || !names) return;
  const Dict attributes = attributes_of(ctx, space.value);
  const Dict colorants = ctx.get<Dict>(attributes, "Colorants").value_or(Dict());
  // An NChannel space may call its process colours what it likes.
  const Dict process = ctx.get<Dict>(attributes, "Process").value_or(Dict());
  std::set<Name> process_names;
  // Memory is charged only for names that are new to the set, so repeated components cost nothing
  // here.
  for (const Name& name : ctx.get<Array>(process, "Components").value_or(Array()).iter<Name>()) {
    if (process_names.insert(name).second) spend_memory(2 * sizeof(Name));
  }

  // A name passes if Colorants defines it, Process lists it or it is one of the ten fixed names.
  // Without attributes, a space with the names Cyan and Orange is reported for Orange alone.
  for (const Name& name : names->iter<Name>()) {
    if (colorants.contains_key(name) || process_names.contains(name) ||
        is_one_of(name, {"Cyan", "Magenta", "Yellow", "Black", "Red", "Green", "Blue", "White",
                         "All", "None"})) {
      continue;
    }
    faults.add(kSpotColourRule,
               "DeviceN CS '{}' spot colorant '{}' not defined in Colorants dictionary",
               display_name(space.name), display_name(name));
  }
}

}  // namespace

void check_devicen_separation_alternate(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    // With an output intent that applies to the page, this rule has nothing to report, so the
    // coverage is not worked out.
    if (has_output_intent(ctx, page)) continue;
    const Coverage cover = page_coverage(ctx, page);
    for (const auto& [name, space] : entries<Array>(ctx, page.resources, "ColorSpace")) {
      // The answer belongs to the space and not to the page, so it is memoized for pages that
      // share it. Only an alternate written as a name can match; an array gives null.
      const DeviceSpace* device = ctx.memo(identity(space), [&] {
        const auto alternate = alternate_space(ctx, space).value_or(Object()).as<Name>();
        return alternate ? find_device_space(*alternate) : nullptr;
      });
      // Coverage is judged for each page, so the same space may be reported on one page and pass
      // on another.
      if (!device || !cover.uncovered(device->bit)) continue;
      ctx.error_at(kSpotColourRule, page.location,
                   "{} CS '{}' uses device-dependent alternate {} without OutputIntent",
                   family_of(space).view(), display_name(name), device->name);
    }
  }
}

void check_separation_consistency(Context& ctx) {
  struct FirstDefinition {
    const Separation* separation;
    size_t position;
  };
  // Keys and pointers refer to the lists that separations_among keeps in the memo. The registry
  // owns none of them, so those lists must stay in place for the whole walk.
  std::map<std::string_view, FirstDefinition> registry;
  size_t position = 0;
  const auto examine = [&](const Separation& separation) {
    spend_work(kWorkPerNamedLookup + separation.colorant.size());
    // None gets a warning each time and never enters the registry, so its definitions are not
    // compared.
    if (separation.colorant == "None") {
      return ctx.warning("6.2.6", "Separation colorspace uses forbidden colorant name /None");
    }
    // try_emplace keeps the first definition, and later ones are compared with that alone. If
    // objects 3, 7 and 9 define a colorant as A, B and A, the only error is at 7.
    const FirstDefinition& first =
        registry.try_emplace(separation.colorant, &separation, position).first->second;
    if (first.separation->definition == separation.definition) return;
    ctx.error(kSpotColourRule,
              "Separation colorant '{}' has inconsistent definition (first at obj {}, differs at "
              "obj {})",
              display_name(separation.colorant), first.position, position);
  };
  for_each_object(ctx, [&](const Object& object) {
    for (const Entries<Array> spaces : space_lists(ctx, object)) {
      if (!spaces.empty()) std::ranges::for_each(separations_among(ctx, spaces), examine);
    }
    // Counts each visited object from 0, with or without colour spaces, so the numbers in the
    // message are places in the order of the walk. All lists of one object share its number.
    ++position;
  });
}

void check_devicen_colorants(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    report_faults(
        ctx, entries<Array>(ctx, page.resources, "ColorSpace"), page.location,
        [&](const Entry<Array>& space, Faults& faults) { examine_colorants(ctx, space, faults); });
  }
}

}  // namespace pdf_compliance::check
