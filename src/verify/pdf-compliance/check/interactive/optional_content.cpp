// Optional content groups and their configurations.
#include "model/pdf-syntax/object/debug_text.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/graph.h"
#include "verify/pdf-compliance/check/lookup.h"

namespace pdf_compliance::check {
namespace {

// PDF/A-1 never gets as far as the checks that cite this rule, as check_optional_content returns
// early for it, so the second number serves parts 2 and 3.
std::string_view layer_rule(const Context& ctx) { return ctx.part() == 4 ? "6.10" : "6.6.4"; }

// Nothing if the name is absent or null. A string and a name with the same bytes give the same
// text, so (Print) and /Print count as duplicates of each other. A value of another type is
// spelled out as debug text, and so counts as present.
std::optional<std::string> name_of(Context& ctx, const Dict& configuration) {
  const Object name = ctx.get(configuration, "Name").value_or(Object());
  if (name.is_null()) return std::nullopt;
  if (const String* string = name.get_if<String>()) return std::string(string->view());
  if (const Name* written = name.get_if<Name>()) return std::string(written->view());
  return pdf_syntax::debug_text(name);
}

// Before PDF/A-4, no state may change by itself.
void check_usage_applications(Context& ctx, const Dict& configuration) {
  // The key alone is enough here, so even an empty /AS is reported below in parts 2 and 3.
  if (ctx.part() == 4 || !configuration.contains_key("AS")) return;
  for (const Dict& usage : linked_dicts(ctx, configuration, "AS")) {
    const auto event = ctx.get<Name>(usage, "Event");
    if (!event || !is_one_of(*event, {"Print", "Export"})) continue;
    // The first forbidden event ends the check, so that a configuration gets one error for its
    // /AS, either this one or the general one below.
    return ctx.error(layer_rule(ctx),
                     "OCProperties /AS entry uses forbidden event '{}' (only 'View' allowed)",
                     event->view());
  }
  ctx.error(layer_rule(ctx), "OCG configuration contains forbidden /AS entry");
}

void check_configurations(Context& ctx, const Dict& properties) {
  // Shared by the default configuration and those in /Configs, so that an entry of /Configs that
  // repeats the default's name is a duplicate too.
  std::unordered_set<std::string> names;
  if (const auto standard = ctx.get<Dict>(properties, "D")) {
    check_usage_applications(ctx, *standard);
    if (const auto name = name_of(ctx, *standard)) {
      names.insert(*name);
    } else {
      ctx.error(layer_rule(ctx), "Default OCG configuration dictionary missing /Name entry");
    }
    if (ctx.get<Name>(*standard, "BaseState") == "Unchanged") {
      ctx.error(layer_rule(ctx), "Default OCG configuration /BaseState must not be /Unchanged");
    }
  }
  const std::vector<Dict> others = linked_dicts(ctx, properties, "Configs");
  for (size_t i = 0; i < others.size(); ++i) {
    check_usage_applications(ctx, others[i]);
    const auto name = name_of(ctx, others[i]);
    if (!name) {
      // The index counts from 0 in the list that linked_dicts returned; the default configuration
      // is not part of it.
      ctx.error(layer_rule(ctx), "OCG configuration {} missing /Name entry", i);
    } else if (!names.insert(*name).second) {
      ctx.error(layer_rule(ctx), "OCG Configs[{}] /Name '{}' is a duplicate (names must be unique)",
                i, *name);
    }
  }
}

}  // namespace

void check_optional_content(Context& ctx) {
  const auto properties = ctx.get<Dict>(ctx.catalog(), "OCProperties");
  if (!properties) return;
  // Optional content as such is the error in PDF/A-1, so its groups and configurations are not
  // looked at.
  if (ctx.part() == 1) {
    return ctx.error("6.1.13-ocprops", "Optional content (OCProperties) forbidden in PDF/A-1");
  }
  const std::vector<Dict> groups = linked_dicts(ctx, *properties, "OCGs");
  for (size_t i = 0; i < groups.size(); ++i) {
    // A null name counts as missing, which contains_key would not notice.
    if (has_value(ctx, groups[i], "Name")) continue;
    ctx.error(layer_rule(ctx), "OCG dictionary {} missing required /Name entry", i);
  }
  check_configurations(ctx, *properties);
}

}  // namespace pdf_compliance::check
