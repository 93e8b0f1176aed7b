/*
 * Turns a kind of text edit error and its detail into the message that the error carries. Three
 * kinds put the detail into a fixed sentence, others have a sentence alone, and the rest pass the
 * detail on.
 */
#include "edit/pdf-manip/text_edit/error.h"

namespace pdf_manip::text_edit {
namespace {

std::string message_of(TextEditErrorKind kind, const std::string& detail) {
  using enum TextEditErrorKind;
  switch (kind) {
    case PermissionDenied: return "document permissions forbid content modification";
    case EmptyQuery: return "search text is empty";
    case StaleMatch: return "stale match id (" + detail + ")";
    case InvalidMatchId: return "invalid match id: " + detail;
    case AlreadyStaged: return "match already staged";
    case Overlap: return "staged edits overlap";
    case ActualText: return "match is covered by /ActualText";
    case UnsupportedFit: return "unsupported fit policy: " + detail;
    case Signed:
      return "document is signed, and an edit would invalidate its signatures "
             "(signature_policy='allow_post_signature_change' allows it)";
    // These have no sentence of their own, so an empty detail would leave the message empty.
    case EditFailed:
    case Document: break;
  }
  return detail;
}

}  // namespace

TextEditError::TextEditError(Kind kind, const std::string& detail)
    : Failure(kind, message_of(kind, detail)) {}

}  // namespace pdf_manip::text_edit
