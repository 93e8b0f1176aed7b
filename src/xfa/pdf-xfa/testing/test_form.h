// Small merged forms for tests and benchmarks.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "xfa/pdf-xfa/dynamic/script_phase.h"
#include "xfa/pdf-xfa/merger/merger.h"

namespace pdf_xfa {

// `content` lies in the root subform "form", and `data` in the record of that name.
Result<merger::MergedForm> merge_form(std::string_view content, std::string_view data = "",
                                      const merger::EmbeddedImages& images = {});

// A field whose value is `script`'s result.
std::string calculated_field(std::string_view name, std::string_view script);
std::string repeat(std::string_view text, size_t count);

// The same form, which must merge, with lookups by name.
struct TestForm : merger::MergedForm {
  explicit TestForm(std::string_view content, std::string_view data = "",
                    const merger::EmbeddedImages& images = {});

  dynamic::DynamicScriptOutcome run_scripts();

  // Of the fields of that name, in document order.
  std::vector<std::string> values(std::string_view name) const;
  // Of the first node of that name.
  size_t id(std::string_view name) const;
  const xfa_layout_engine::form::FormNode& node(std::string_view name) const {
    return tree.nodes.at(id(name));
  }
  const xfa_layout_engine::form::FormNodeMeta& meta(std::string_view name) const {
    return tree.metas.at(id(name));
  }
};

}  // namespace pdf_xfa
