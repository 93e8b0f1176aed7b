// Walks over everything that a document holds, whether or not the catalog leads to it.
#pragma once

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

using ObjectVisitor = support::FunctionRef<void(const Object& object)>;

// Visits every indirect object by ascending number, also where `Context::objects` has given up.
void for_each_object(Context& ctx, ObjectVisitor visitor);

// Visits the object, then all that is written inside it; references are not followed. A stream is
// visited as its dictionary.
void for_each_nested_value(const Object& object, ObjectVisitor visitor);

}  // namespace pdf_compliance::check
