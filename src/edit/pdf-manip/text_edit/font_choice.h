// Which font shows a replacement, and the fonts that a commit adds for that.
#pragma once

#include <list>
#include <map>
#include <span>
#include <variant>

#include "edit/pdf-manip/fonts/embedded_font.h"
#include "edit/pdf-manip/text_edit/layout.h"
#include "edit/pdf-manip/text_edit/letter_forms.h"
#include "edit/pdf-manip/text_edit/match.h"
#include "edit/pdf-manip/text_edit/page_text.h"

namespace pdf_manip::text_edit {

struct EncodedText {
  std::vector<Line> paragraphs;
  // The match's own, with the font and size that show the codes.
  text_run::TextState state;
  bool is_substituted = false;
};

// Nothing reaches the document before `add_to`, and a failed `encode` leaves nothing behind. The
// codes and names that it hands out live as long as it does.
class FontChoice {
 public:
  FontChoice();

  // In the typeface of the first glyphs if that will do, and otherwise wholly in the fallback. The
  // text stays as it is read, but with the brackets that the order asks for. `around` are the
  // first glyphs and others beside them, whose shapes and blanks it takes over.
  support::Result<EncodedText, Diagnostic> encode(const PageText& page,
                                                  std::span<const GlyphRange> old_glyphs,
                                                  GlyphRange around, std::string_view text,
                                                  const Order& order,
                                                  const ReplaceOptions& options);
  // Its state with a resource name for the font, which may have been set by `gs` or around a form.
  text_run::TextState named(const PageText& page, const text_run::Show& show);
  // The state with another font that shows text of the page.
  text_run::TextState with_font(const PageText& page, uint32_t container, text_run::TextState state,
                                const text_run::Font& font);

  // The standard font, an embedded one or one that the document has, if only as a direct object.
  using Source = std::variant<std::monostate, EmbeddedFont*, ObjectId, const Dictionary*>;
  using Names = std::map<std::string, Source>;
  // What the container's resources are to name besides.
  Names added_names(const PageText& page, uint32_t container) const;

  // To be called once, after the last `encode`.
  pdf_manip::Result<> make_subsets();
  // After that. Adds each font once.
  ObjectId add_to(Document& document, Source source);

 private:
  std::string_view resource_name(const PageText& page, uint32_t container, Source source);
  // The given name if it leads to the font.
  std::string_view resource_name(const PageText& page, uint32_t container, std::string_view name,
                                 const text_run::Font& font);
  EmbeddedFont& embedded(const unicode_font::UnicodeFont& font);
  const text_run::Font& standard_font();

  Document standard_;  // holds just that font's dictionary
  ObjectId standard_id_;
  text_run::FontCache standard_fonts_{standard_, std::make_shared<const PageTree>(standard_)};
  std::list<EmbeddedFont> embedded_;
  std::list<text_run::Code> blanks_;                      // for fonts without one
  std::optional<LetterForms> letter_forms_;               // of the page that came last
  std::map<std::pair<ObjectId, uint32_t>, Names> names_;  // by page and container
  std::map<Source, ObjectId> ids_;
  std::map<const Dictionary*, Dictionary> direct_fonts_;  // as resources change before they do
};

}  // namespace pdf_manip::text_edit
