#include <tuple>

#include "base/support/bytes.h"
#include "xfa/xfa-dom-resolver/som.h"

// The first line is a SOM path, and the rest a datasets packet.
void fuzz_one(const uint8_t* data, size_t size) {
  using namespace xfa_dom_resolver;
  const std::string_view input = support::as_text({data, size});
  const std::string_view path = input.substr(0, input.find('\n'));
  const auto dom =
      data_dom::DataDom::from_xml(input.substr(path.size())).value_or(data_dom::DataDom());
  std::ignore = som::resolve_data_path(dom, path, dom.data_root());
}
