// Which glyphs show the letters of Arabic and like scripts, whose form follows from their place in
// the word.
#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/support/functional.h"
#include "edit/pdf-manip/text_edit/page_text.h"

namespace pdf_manip::text_edit {

// A character of a replacement.
struct Sign {
  char32_t read;
  char32_t drawn;  // what a font is to show for it, such as the other bracket of its pair
  // What shows it, if its form decides that. Null if the font has no such glyph.
  std::optional<const text_run::Code*> code = std::nullopt;
};

// The letters to which one is joined, as they are read. 0 where it is joined to none.
struct Joints {
  friend auto operator<=>(const Joints&, const Joints&) = default;

  char32_t before = 0;
  char32_t after = 0;
  bool is_before_joined = false;  // whether the one before is joined to a further one
};

// What decides on the glyph of a letter.
struct Form {
  friend auto operator<=>(const Form&, const Form&) = default;

  bool is_joined_before = false;
  bool is_joined_after = false;
  // Some fonts have no ligature of lam with alef, but glyphs that fit only each other. This is the
  // other letter of the two.
  char32_t partner = 0;
  bool is_lam_joined = false;  // for an alef: whether that lam is joined to a letter before it
};

// Chooses what shows the letters of a text that takes the place of another one on a page. Ligatures
// replace their letters, and zero-width joiners are left out once they have had their effect. The
// page is read when it is first needed.
class LetterForms {
 public:
  using OldGlyphs = std::span<const GlyphRange>;

  explicit LetterForms(const PageText& page) : scan_(page.scan()), page_id_(page.id()) {}

  ObjectId page_id() const { return page_id_; }

  // In a font of the document, by what the page shows.
  void choose(std::vector<Sign>& text, OldGlyphs old, const text_run::Font& font);
  // In any other font: the characters that Unicode has for joined letters, as far as it has them.
  void choose_shapes(std::vector<Sign>& text, OldGlyphs old,
                     support::FunctionRef<bool(char32_t)> has);

 private:
  struct Letter {
    uint32_t glyph = 0;
    std::optional<uint32_t> before;  // the letters to which it is joined, by their indexes
    std::optional<uint32_t> after;
  };
  // How often the page shows a code so.
  struct Usage {
    std::map<Form, uint32_t> forms;
    std::map<char32_t, uint32_t> before;  // by the letters to which it is joined
    std::map<char32_t, uint32_t> after;
  };
  // Notes in the sign what shows the letters, or gives false.
  using Chooser = support::FunctionRef<bool(std::u32string_view letters, const Joints&, Sign&)>;

  void read_page();
  Joints joints_of(const Letter& letter) const;
  // The letters that stay and are joined to the old text.
  Joints ends_of(OldGlyphs old);
  const text_run::Code* code_for(std::u32string_view letters, const Joints& joints,
                                 const text_run::Font& font) const;
  void replace_letters(std::vector<Sign>& text, OldGlyphs old, Chooser choose);

  const text_run::Scan& scan_;
  ObjectId page_id_;
  std::optional<std::vector<Letter>> letters_;  // in the order of their glyphs
  std::unordered_map<const text_run::Code*, Usage> usages_;
  std::map<std::pair<const text_run::Font*, std::string>, std::vector<const text_run::Code*>>
      shown_;  // the codes of the page, by text
  // By letters and what they are joined to. A font can have thousands of codes for one letter.
  std::map<std::tuple<const text_run::Font*, std::u32string, Joints>, const text_run::Code*>
      chosen_;
};

}  // namespace pdf_manip::text_edit
