// Splits an XDP document, merges its template with its data, and runs the scripts.
#include "xfa/pdf-xfa/dynamic/script_phase.h"
#include "xfa/pdf-xfa/extract/packets.h"
#include "xfa/pdf-xfa/merger/merger.h"

void fuzz_one(const uint8_t* data, size_t size) {
  using namespace pdf_xfa;
  using xfa_dom_resolver::data_dom::DataDom;

  const auto packets = extract::parse_xfa_xml(std::string(support::as_text({data, size})));
  const DataDom dom = DataDom::from_xml(packets.datasets().value_or("")).value_or(DataDom());
  if (auto form = merger::merge(packets.template_xml().value_or(""), dom)) {
    js_runtime::NullRuntime host;
    (void)apply_dynamic_scripts_with_runtime(form->tree, form->root,
                                             dynamic::ExecutionMode::Sandboxed, host);
  }
}
