/*
 * Walks the containers depth first and sorts what their "variables" elements declare into two
 * lists of the tree, texts and scripts. Each entry carries the name of the container that declares
 * it, and those of the root carry none.
 */
#include "xfa/pdf-xfa/merger/read/variables.h"

#include "base/support/unicode.h"
#include "base/support/work.h"

namespace pdf_xfa::merger {
namespace {

void declare(Element element, OptionalText scope, form::FormTree& tree) {
  const OptionalText name = element.attr("name");
  if (!name) return;
  // Each variable holds its own copy of the scope, so a long name is paid for once per variable,
  // before it is copied.
  support::spend_memory(scope.value_or("").size());
  form::Variable variable{std::optional<std::string>(scope), std::string(*name),
                          element->all_text()};
  // A text needs a name that isn't empty, whereas a script needs only the attribute and some
  // content.
  if (element.tag() == "text" && !name->empty()) {
    tree.variables.push_back(std::move(variable));
  } else if (element.tag() == "script" && !support::trim(variable.text).empty()) {
    tree.variable_scripts.push_back(std::move(variable));
  }
}

void collect(Element container, OptionalText scope, form::FormTree& tree) {
  for (const Element child : container.children()) {
    if (child.tag() == "variables") {
      for (const Element variable : child.children()) declare(variable, scope, tree);
    } else if (child.is_container()) {
      const OptionalText name = child.attr("name");
      // The child's name replaces the outer scope and is not joined to it. A nameless container
      // therefore has no scope, even inside a named one.
      collect(child, name == "" ? std::nullopt : name, tree);
    }
  }
}

}  // namespace

void collect_variables(Element root_subform, form::FormTree& tree) {
  collect(root_subform, std::nullopt, tree);
}

}  // namespace pdf_xfa::merger
