#include "xfa/xfa-layout-engine/style.h"

namespace xfa_layout_engine::form {

SharedStyle default_style() {
  static const FormNodeStyle kPlain;
  return {SharedStyle(), &kPlain};  // owns nothing, so copies count no references
}

}  // namespace xfa_layout_engine::form
