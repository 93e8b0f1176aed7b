#pragma once

#include <memory>
#include <unordered_set>

#include "edit/pdf-manip/model.h"
#include "edit/pdf-manip/page_tree.h"

namespace pdf_manip::text_run {

// The content streams that pages run, in any state of their annotations.
std::unordered_set<ObjectId> drawn_streams(const Document& document,
                                           const std::shared_ptr<const PageTree>& pages);

}  // namespace pdf_manip::text_run
