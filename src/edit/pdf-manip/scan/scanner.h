#pragma once

#include <unordered_map>

#include "edit/pdf-manip/scan/scan.h"

namespace pdf_manip::text_run {

// Whether `Do` runs the object as a content stream.
bool is_form(const Lookup& x_object);

// Follows content streams as a viewer would (ISO 32000-1, 8.3.4 and 9.4.4), into forms where they
// are drawn. Fonts and forms are read once for all its scans, so it holds only while the document
// is not changed. Not for several threads at once.
//
// A scan fails beyond 64 nested forms or some millions of glyphs or operations. A form that draws
// itself is entered once.
class Scanner {
 public:
  enum class UnreadableForms : uint8_t { Fail, Skip };

  explicit Scanner(std::shared_ptr<FontCache> fonts,
                   UnreadableForms unreadable_forms = UnreadableForms::Fail)
      : fonts_(std::move(fonts)), unreadable_forms_(unreadable_forms) {}

  FontMap fonts_of(ObjectId page) const { return {fonts_, page}; }

  Result<Scan> scan_page(ObjectId page);
  // An appearance, a tiling pattern or any other form on its own. Its /Matrix applies first and
  // `placement` second; resources that it lacks are sought in `outer`.
  Result<Scan> scan_form(ObjectId stream, const FontMap& outer,
                         const geometry::Affine& placement = {});
  // Content that is parsed already. `id` only names the root container.
  Result<Scan> scan_content(ObjectId id, content_editor::ContentEditor content, FontMap fonts,
                            const geometry::Affine& ctm = {});

 private:
  class Walk;

  const Result<content_editor::ContentEditor>& form_content(ObjectId stream);

  std::shared_ptr<FontCache> fonts_;
  UnreadableForms unreadable_forms_;
  std::unordered_map<ObjectId, Result<content_editor::ContentEditor>> forms_;
};

}  // namespace pdf_manip::text_run
