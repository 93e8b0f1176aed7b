/*
 * Derives the leaves and the dotted full names of a field tree from its index links.
 */
#include "edit/pdf-forms/tree.h"

namespace tavorine_forms {

std::vector<size_t> FieldTree::terminal_fields() const {
  std::vector<size_t> terminals;
  for (size_t i = 0; i < fields.size(); ++i) {
    if (fields[i].kids.empty()) terminals.push_back(i);
  }
  return terminals;
}

std::string FieldTree::fully_qualified_name(size_t index) const {
  const FieldNode& node = fields[index];
  std::string name = node.parent ? fully_qualified_name(*node.parent) : "";
  // Unnamed nodes add no dot: a widget without /T below a.b is also a.b.
  if (!name.empty() && !node.partial_name.empty()) name += '.';
  name += node.partial_name;
  return name;
}

}  // namespace tavorine_forms
