#pragma once

#include "verify/pdf-sign/cms.h"
#include "verify/pdf-sign/error.h"

namespace tavorine_sign {

// Whether the owner of `public_key`, a SubjectPublicKeyInfo, signed the attributes of `cms`, which
// must be there. Fails if that cannot be told: the algorithm is unknown, the key is not of its
// kind, or something cannot be decoded.
Result<bool> verify_cms_signature(const CmsSignedData& cms, Bytes public_key);

}  // namespace tavorine_sign
