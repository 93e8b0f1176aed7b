#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "edit/pdf-manip/model.h"
#include "model/pdf-syntax/data.h"

namespace pdf_manip {

// The editable reader passes over object streams that the read side can still make sense of. If
// `document`, loaded from `file`, refers to a member of one, saving it would lose that object: this
// then says so.
std::optional<std::string> describe_lost_object(const Document& document,
                                                const pdf_syntax::PdfData& file,
                                                std::string_view password = {});

}  // namespace pdf_manip
