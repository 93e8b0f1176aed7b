#pragma once

#include "base/support/bytes.h"
#include "verify/pdf-sign/error.h"

namespace tavorine_sign {

// Whether the owner of `public_key`, a SubjectPublicKeyInfo, signed `message`. Fails if that cannot
// be told: the algorithm is unknown, the key is not of its kind, or something cannot be decoded.
Result<bool> verify_cms_signature(support::Bytes message, support::Bytes signature,
                                  support::Bytes public_key, support::Bytes algorithm_id,
                                  support::Bytes algorithm_parameters);

}  // namespace tavorine_sign
