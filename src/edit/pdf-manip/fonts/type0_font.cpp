/*
 * Writes a composite font into a document: the program, its descriptor, the descendant font and
 * the Type0 dictionary on top, whose reference is returned. Codes are two bytes and equal the
 * CIDs, through Identity-H. Objects are added from the inside out, as each one needs the reference
 * of the one it holds. The widths and the ToUnicode map both come from the same list of
 * characters.
 */
#include "edit/pdf-manip/fonts/type0_font.h"

#include <fmt/core.h>

#include "base/support/binary_text.h"
#include "base/support/digest.h"
#include "base/support/utf.h"
#include "edit/pdf-manip/content_editor.h"
#include "edit/pdf-manip/fonts/to_unicode.h"

namespace pdf_manip {
namespace {

using content_editor::compressed_stream;

// "ABCDEF+Name", with a tag that follows from the subset.
Name tagged_name(const Type0Font& font) {
  // The same program gives the same tag. Each of the six letters is a byte modulo 26: 30 leaves 4,
  // which is "E".
  const ByteVector digest = support::digest(support::DigestAlgorithm::Sha256, {font.program});
  std::string name;
  for (const uint8_t byte : Bytes(digest).first(6)) name += static_cast<char>('A' + byte % 26);
  return Name(name + "+" + font.postscript_name);
}

Array widths(const std::vector<Type0Font::Character>& characters) {
  Array widths;
  for (size_t i = 0; i < characters.size(); ++i) {
    // Each gap starts a new run, a first CID followed by the array of its widths. CIDs 5, 6 and 9
    // with widths 500, 600 and 700 give [5 [500 600] 9 [700]]. The first character always starts
    // one, so back() below is an array.
    if (i == 0 || characters[i].cid != characters[i - 1].cid + 1) {
      widths.emplace_back(characters[i].cid);
      widths.emplace_back(Array());
    }
    widths.back().get_if<Array>()->emplace_back(characters[i].width);
  }
  return widths;
}

Stream to_unicode(const std::vector<Type0Font::Character>& characters) {
  const std::string codespaces[] = {"<0000> <FFFF>"};
  const std::string text = to_unicode_cmap(codespaces, characters.size(), [&](size_t i) {
    // UTF-16, so a character above U+FFFF takes two units: U+1F600 becomes D83D DE00.
    const ByteVector units = support::to_utf16be(characters[i].text);
    return fmt::format("<{:04x}> <{}>", characters[i].cid, support::to_hex(units));
  });
  return compressed_stream({}, support::to_vector(text));
}

}  // namespace

// Uses up the font, whose program and descriptor are moved into the document. The name has to come
// first, as its tag is computed from the program.
ObjectId Type0Font::add_to(Document& document) && {
  const Name name = tagged_name(*this);
  descriptor.set("FontName", name);
  Dictionary descendant{{"Type", "Font"},
                        {"Subtype", true_type_glyphs ? "CIDFontType2" : "CIDFontType0"},
                        {"BaseFont", name},
                        {"CIDSystemInfo", Dictionary{{"Registry", String("Adobe")},
                                                     {"Ordering", String("Identity")},
                                                     {"Supplement", 0}}},
                        {"W", widths(characters)}};
  if (true_type_glyphs) {
    // The length before compression, taken while the program is still there.
    Dictionary lengths{{"Length1", program.size()}};
    descriptor.set("FontFile2",
                   document.add_object(compressed_stream(std::move(lengths), std::move(program))));
    ByteVector map;
    // The position in the list is the CID, at two bytes each, so the glyph of CID 3 is in bytes 6
    // and 7.
    for (const uint16_t glyph : *true_type_glyphs) support::append_big_endian(map, glyph);
    descendant.set("CIDToGIDMap", document.add_object(compressed_stream({}, std::move(map))));
  } else {
    // No /CIDToGIDMap here: a CID-keyed CFF program finds its glyphs by CID itself.
    Dictionary kind{{"Subtype", "CIDFontType0C"}};
    descriptor.set("FontFile3",
                   document.add_object(compressed_stream(std::move(kind), std::move(program))));
  }
  // Only now, when the descriptor has its name and its font file, as it is moved away.
  descendant.set("FontDescriptor", document.add_object(std::move(descriptor)));
  return document.add_object(
      Dictionary{{"Type", "Font"},
                 {"Subtype", "Type0"},
                 {"BaseFont", name},
                 {"Encoding", "Identity-H"},
                 {"DescendantFonts", Array{document.add_object(std::move(descendant))}},
                 {"ToUnicode", document.add_object(to_unicode(characters))}});
}

}  // namespace pdf_manip
