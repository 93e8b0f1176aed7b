#include "edit/pdf-manip/text_edit/error.h"

namespace pdf_manip::text_edit {

std::string TextEditError::message() const {
  switch (kind_) {
    case PermissionDenied: return "document permissions forbid content modification";
    case EmptyQuery: return "search text is empty";
    case StaleMatch: return "stale match id (" + detail_ + ")";
    case InvalidMatchId: return "invalid match id: " + detail_;
    case AlreadyStaged: return "match already staged";
    case Overlap: return "staged edits overlap";
    case ActualText: return "match is covered by /ActualText";
    case UnsupportedFit: return "unsupported fit policy: " + detail_;
    case Signed: return "document is signed, and an edit would invalidate its signatures";
    case EditFailed:
    case Document: break;
  }
  return detail_;
}

}  // namespace pdf_manip::text_edit
