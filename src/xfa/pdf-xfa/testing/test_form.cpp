/*
 * Wraps template and data fragments in a fixed envelope, parses the data into a DOM and merges
 * both into one form. TestForm keeps the merge result as its base, so the tree handed to the
 * scripts is the one that the lookups by name read.
 */
#include "xfa/pdf-xfa/testing/test_form.h"

#include <fmt/core.h>

#include <algorithm>

namespace pdf_xfa {

using xfa_layout_engine::form::Field;
using xfa_layout_engine::form::FormNode;

Result<merger::MergedForm> merge_form(std::string_view content, std::string_view data,
                                      const merger::EmbeddedImages& images) {
  // The fragments go in as markup, without escaping, so `content` and `data` must be well-formed
  // XML in themselves.
  const auto dom = xfa_dom_resolver::data_dom::DataDom::from_xml(
      fmt::format("<xfa:datasets><xfa:data><form>{}</form></xfa:data></xfa:datasets>", data));
  return merger::merge(
      fmt::format("<template><subform name='form' layout='tb'>{}</subform></template>", content),
      dom.value(), images);
}

// The CDATA section lets a script hold "<" and "&" as they are, but the script must not contain
// "]]>".
std::string calculated_field(std::string_view name, std::string_view script) {
  return fmt::format(
      "<field name='{}'><calculate><script><![CDATA[{}]]></script></calculate></field>", name,
      script);
}

std::string repeat(std::string_view text, size_t count) {
  std::string repeated;
  while (count-- > 0) repeated += text;
  return repeated;
}

TestForm::TestForm(std::string_view content, std::string_view data,
                   const merger::EmbeddedImages& images)
    : MergedForm(merge_form(content, data, images).value()) {}

dynamic::DynamicScriptOutcome TestForm::run_scripts() {
  js_runtime::NullRuntime host;
  return apply_dynamic_scripts_with_runtime(tree, root, dynamic::ExecutionMode::BestEffort, host)
      .value();
}

std::vector<std::string> TestForm::values(std::string_view name) const {
  std::vector<std::string> found;
  for (const FormNode& node : tree.nodes) {
    // A subform or other node of the same name is passed over.
    if (node.name == name && node.is<Field>()) found.push_back(node.as<Field>()->value);
  }
  return found;
}

size_t TestForm::id(std::string_view name) const {
  // With no match this is the number of nodes, an index that `at` in node() rejects.
  return std::ranges::find(tree.nodes, name, &FormNode::name) - tree.nodes.begin();
}

}  // namespace pdf_xfa
