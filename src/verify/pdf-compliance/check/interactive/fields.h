// The fields of the interactive form as a list.
#pragma once

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

struct Field {
  Dict dict;
  size_t index;  // among the kids of its parent, from 0
};

// Empty if the document has none.
Dict acro_form(Context& ctx);

// Every field and widget below Fields, each once and before its kids.
std::span<const Field> form_fields(Context& ctx);

bool is_widget(Context& ctx, const Dict& dict);

// Whether an annotation has to have an appearance dictionary at the validated level.
bool needs_appearance(Context& ctx, const Dict& annotation);

}  // namespace pdf_compliance::check
