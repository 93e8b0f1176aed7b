/*
 * Extracts character codes from the input for both font kinds and aborts if a stub map built from
 * them fails the check that stubs must pass.
 */
#include "edit/pdf-redact/tounicode.h"

#include <cstdlib>

void fuzz_one(const uint8_t* data, size_t size) {
  using namespace pdf_redact::tounicode;
  const std::string_view map = support::as_text({data, size});
  (void)is_safe_stub_cmap(map);
  for (const FontKind kind : {FontKind::Simple, FontKind::Composite}) {
    const auto codes = extract_tounicode_codes(map, kind, "F");
    if (!codes || codes->codes.empty()) continue;  // a map without codes gets no stub
    if (!is_safe_stub_cmap(build_stub_cmap(*codes))) std::abort();
  }
}
