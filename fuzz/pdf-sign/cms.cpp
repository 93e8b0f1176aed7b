/*
 * Parses the input as DER and verifies its signature against the key of the signer certificate
 * that it carries.
 */
#include "verify/pdf-sign/cms.h"

#include "verify/pdf-sign/crypto.h"

void fuzz_one(const uint8_t* data, size_t size) {
  using namespace tavorine_sign;
  const auto cms = CmsSignedData::from_der({data, size});
  if (!cms || !cms->signer_certificate() || !cms->signed_attributes) return;
  (void)verify_cms_signature(*cms, cms->signer_certificate()->spki_der);
}
