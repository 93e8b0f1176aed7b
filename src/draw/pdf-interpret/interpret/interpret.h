#pragma once

#include "base/support/bytes.h"

namespace pdf_syntax {
class Resources;
}

namespace pdf_interpret {

class Context;
class Device;

// Runs the operators of one content stream, skipping what cannot be used. Whatever they do, the
// context's states and marked content, and the device's clips and groups, end as they began.
void interpret(support::Bytes content, const pdf_syntax::Resources& resources, Context& context,
               Device& device);

}  // namespace pdf_interpret
