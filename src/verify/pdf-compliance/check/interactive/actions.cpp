/*
 * Judges the actions of a document at two depths. The shallow rule looks at the first action of
 * the catalog's and the pages' entries, while the deep check also visits form fields, outline
 * items and annotation triggers and follows the successors of each action. One ActionChains object
 * serves the whole deep check, because its set of visited actions keeps shared or cyclic chains
 * from being followed again. Both depths end in check_action_forbidden, which decides by part and
 * level and keeps silent about an action without a readable type.
 */
#include "verify/pdf-compliance/check/interactive/actions.h"

#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/graph.h"
#include "verify/pdf-compliance/check/interactive/fields.h"
#include "verify/pdf-compliance/check/lookup.h"
#include "verify/pdf-compliance/check/resources.h"

namespace pdf_compliance::check {
namespace {

std::string_view action_rule(const Context& ctx) {
  return ctx.part() == 2 || ctx.part() == 3 ? "6.5.1" : "6.6.1";
}

// JavaScript is forbidden below part 4, and the two types of the second test everywhere but in
// level A4e; SetOCGState is thus an error in A4 but not in A4e. The remaining types are forbidden
// in every part.
bool is_forbidden_type(const Context& ctx, std::string_view type) {
  if (type == "JavaScript") return ctx.part() < 4;
  if (type == "SetOCGState" || type == "GoTo3DView") return ctx.level() != PdfALevel::A4e;
  return is_one_of(type, {"Launch", "Sound", "Movie", "ResetForm", "ImportData", "SetState", "NoOp",
                          "NOP", "Hide", "Rendition", "Trans"});
}

void check_action_forbidden(Context& ctx, const Dict& action, std::string_view location) {
  const auto type = ctx.get<Name>(action, "S");
  if (type && is_forbidden_type(ctx, *type)) {
    ctx.error_at(action_rule(ctx), location, "Forbidden action type: {}", type->view());
  }
}

// Judges actions together with those that follow them.
class ActionChains {
 public:
  explicit ActionChains(Context& ctx) : ctx_(ctx) {}

  void check_entry(const Dict& holder, std::string_view key, std::string_view location) {
    // An entry that is not a dictionary is passed over, which matters for OpenAction, since it may
    // also be an array that gives a destination.
    if (const auto action = ctx_.get<Dict>(holder, key)) check_chain(*action, location);
  }

  void check_triggers(const Dict& holder, std::string_view location) {
    for (const auto& [trigger, action] : entries<Dict>(ctx_, holder, "AA")) {
      // The trigger becomes part of the location, as in "catalog AA/WC", and its successors are
      // reported there too.
      check_chain(action, fmt::format("{} AA/{}", location, display_name(trigger)));
    }
  }

 private:
  // The first action is judged wherever it is used, but each link is followed only once: many
  // holders may share one long chain.
  void check_chain(const Dict& first, std::string_view location) {
    // This comes before the visited set is asked, so that an action shared by two holders is
    // reported at both.
    check_action(first, location);
    std::vector<Dict> pending;  // the next is last
    // If the first action was met before, its successors have been scheduled already; nothing is
    // pending and the loop does not run.
    if (visited_.insert(first)) schedule_successors(first, pending);
    while (!pending.empty()) {
      const Dict action = std::move(pending.back());
      pending.pop_back();
      // This also ends cycles: when A leads to B and B back to A, both are judged and the second
      // meeting with A is dropped here.
      if (!visited_.insert(action)) continue;
      check_action(action, location);
      schedule_successors(action, pending);
    }
  }

  void schedule_successors(const Dict& action, std::vector<Dict>& pending) {
    const auto list = ctx_.get<Array>(action, "Next");
    // Next may hold one action or an array of them. The array is remembered as well, so that
    // several actions sharing one array do not expand it again.
    if (list && !visited_.insert(*list)) return;
    const std::vector<Dict> successors = linked_dicts(ctx_, action, "Next");
    // Pushing in reverse makes the first successor the next to be taken. For Next [B C] the vector
    // ends in C, B; B is popped first, and its own successors are judged before C.
    pending.insert(pending.end(), successors.rbegin(), successors.rend());
  }

  void check_action(const Dict& action, std::string_view location) {
    const auto type = ctx_.get<Name>(action, "S");
    // A type that is present but no Name is reported here, because check_action_forbidden would
    // pass it silently. A missing type goes to the last branch and yields nothing.
    if (!type && action.contains_key("S")) {
      ctx_.error_at(action_rule(ctx_), location, "Unknown action type (non-Name /S value)");
    } else if (type == "Named") {
      const auto name = ctx_.get<Name>(action, "N");
      if (name && !is_one_of(*name, {"FirstPage", "NextPage", "PrevPage", "LastPage"})) {
        ctx_.error_at(action_rule(ctx_), location, "Forbidden Named action: {}",
                      display_name(*name));
      }
    } else {
      check_action_forbidden(ctx_, action, location);
    }
  }

  Context& ctx_;
  // Shared by all holders, so one object must live through the whole check; a fresh one for each
  // page would follow shared chains anew.
  VisitedSet visited_;
};

void check_catalog_actions(Context& ctx, ActionChains& chains) {
  const Dict& catalog = ctx.catalog();
  chains.check_entry(catalog, "OpenAction", "catalog OpenAction");
  chains.check_triggers(catalog, "catalog");
  for (const auto& [field, index] : form_fields(ctx)) {
    const std::string location = fmt::format("form field {}", index + 1);
    chains.check_entry(field, "A", location);
    chains.check_triggers(field, location);
  }
  walk_graph(ctx, linked_dicts(ctx, catalog, "Outlines"), {.children = "First", .sibling = "Next"},
             [&](const GraphNode& item) { chains.check_entry(item.dict, "A", "outline item"); });

  const Dict names = ctx.get<Dict>(catalog, "Names").value_or(Dict());
  // Part 4 allows named scripts, just as is_forbidden_type allows JavaScript actions there.
  if (ctx.part() < 4 && has_value(ctx, names, "JavaScript")) {
    ctx.error_at(ctx.part() == 1 ? action_rule(ctx) : "6.6.2.3.1", "catalog Names",
                 "Catalog /Names/JavaScript present (named JavaScript objects forbidden)");
  }
}

void check_page_actions(Context& ctx, ActionChains& chains, const PageView& page) {
  // Part 4 objects only to triggers outside the mouse and focus ones, parts 2 and 3 to any AA
  // dictionary, and part 1 is not judged here. The actions behind the triggers are checked below
  // in every part.
  if (ctx.part() == 4 ? has_automatic_trigger(ctx, page.dict)
                      : ctx.part() > 1 && ctx.get<Dict>(page.dict, "AA")) {
    ctx.error_at("6.1.6.1", page.location, "Page-level /AA present");
  }
  chains.check_triggers(page.dict, page.location);
  size_t number = 0;
  for (const Dict& annotation : page.annotations) {
    const std::string location = fmt::format("{} annot {}", page.location, ++number);
    chains.check_entry(annotation, "A", location);
    chains.check_triggers(annotation, location);
  }
}

}  // namespace

bool has_automatic_trigger(Context& ctx, const Dict& holder) {
  // Only the names of the triggers count, not their actions. An empty or missing AA has none and
  // gives false.
  return std::ranges::any_of(entries<Object>(ctx, holder, "AA"), [](const Entry<Object>& trigger) {
    return !is_one_of(trigger.name, {"E", "X", "D", "U", "Fo", "Bl"});
  });
}

// Looks at single actions only: Next is not followed, and the AA entries of annotations are left
// to check_actions_deep.
void check_forbidden_actions_rule(Context& ctx) {
  const auto check_entry = [&](const Dict& holder, std::string_view key,
                               std::string_view location) {
    if (const auto action = ctx.get<Dict>(holder, key)) {
      check_action_forbidden(ctx, *action, location);
    }
  };
  const auto check_triggers = [&](const Dict& holder, std::string_view location) {
    for (const auto& [trigger, action] : entries<Dict>(ctx, holder, "AA")) {
      check_action_forbidden(ctx, action, location);
    }
  };

  check_entry(ctx.catalog(), "OpenAction", "catalog");
  check_triggers(ctx.catalog(), "catalog AA");
  for (const PageView& page : ctx.pages()) {
    check_triggers(page.dict, page.location);
    for (const Dict& annotation : page.annotations) check_entry(annotation, "A", page.location);
  }
}

void check_actions_deep(Context& ctx) {
  ActionChains chains(ctx);
  // The catalog goes first, so the successors in a chain shared with a page are reported at the
  // catalog.
  check_catalog_actions(ctx, chains);
  for (const PageView& page : ctx.pages()) check_page_actions(ctx, chains, page);
}

}  // namespace pdf_compliance::check
