#include "xfa/pdf-xfa/merger/read/variables.h"

#include "base/support/unicode.h"
#include "xfa/pdf-xfa/merger/size_budget.h"

namespace pdf_xfa::merger {
namespace {

Result<> declare(Element element, OptionalText scope, form::FormTree& tree, SizeBudget& budget) {
  const OptionalText name = element.attr("name");
  if (!name) return {};
  TRY(budget.charge_text(scope.value_or("").size()));
  form::Variable variable{std::optional<std::string>(scope), std::string(*name),
                          element->all_text()};
  if (element.tag() == "text" && !name->empty()) {
    tree.variables.push_back(std::move(variable));
  } else if (element.tag() == "script" && !support::trim(variable.text).empty()) {
    tree.variable_scripts.push_back(std::move(variable));
  }
  return {};
}

Result<> collect(Element container, OptionalText scope, form::FormTree& tree, SizeBudget& budget) {
  for (const Element child : container.children()) {
    if (child.tag() == "variables") {
      for (const Element variable : child.children()) TRY(declare(variable, scope, tree, budget));
    } else if (child.is_container()) {
      const OptionalText name = child.attr("name");
      TRY(collect(child, name == "" ? std::nullopt : name, tree, budget));
    }
  }
  return {};
}

}  // namespace

Result<> collect_variables(Element root_subform, form::FormTree& tree) {
  SizeBudget budget;
  return collect(root_subform, std::nullopt, tree, budget);
}

}  // namespace pdf_xfa::merger
