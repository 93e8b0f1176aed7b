// Taking glyphs out of content streams without moving those that stay.
#pragma once

#include <set>
#include <unordered_map>
#include <vector>

#include "base/support/functional.h"
#include "edit/pdf-redact/matcher.h"
#include "edit/pdf-redact/plan/area_index.h"

namespace pdf_redact {

// The entries by which a property list or a structure element puts its content into words: all that
// have text, but for names and languages. The keys borrow from the dictionary.
std::vector<std::string_view> description_keys(const Lookup& dict);
// What one of them says, to be searched for matches.
std::string text_of_description(const Lookup& value);

// What a structure element can own (14.7.4).
struct ContentItem {
  // A marked-content sequence of a page or a form.
  static ContentItem sequence(const Lookup& container, int64_t mcid);
  // An annotation or an XObject.
  static ContentItem whole(const Lookup& object);

  friend auto operator<=>(const ContentItem&, const ContentItem&) = default;

  // A stream is known by its key in the parent tree if it has one. Unlike the object's number,
  // that is the same in the copies which an earlier redaction made of it.
  bool is_by_key = false;
  int64_t number = 0;
  std::optional<int64_t> mcid;
};

// Where removed text may be repeated outside the content streams. Borrows from the document.
struct Descriptions {
  std::unordered_map<const Dictionary*, Lookup> property_lists;
  // Those that were looked through, with or without a match. Thousands of sequences can name one.
  std::unordered_map<const Dictionary*, bool> searched_lists;
  std::set<ContentItem> items;
};

// Gives the editor that collects the changes to a container of a scan.
using EditorOf = support::FunctionRef<ContentEditor&(uint32_t container)>;

// Which of a scan's glyphs are to go.
using Choice = std::vector<bool>;

// The operations of a scan that lose anything they draw, by their containers.
using Losses = std::set<std::pair<uint32_t, uint32_t>>;

void remove_text(const Scan& scan, const Choice& chosen, EditorOf editor_of, Losses& losses);

// Removes the inline images that reach into one of the redacted `places`, and adds the others to
// those that are to be blanked.
void remove_images(const Scan& scan, const AreaIndex& places, EditorOf editor_of,
                   std::set<ObjectId>& to_blank, Losses& losses);

// Removes the descriptions that the content itself gives around what was lost, and any other that
// holds a match. Notes those outside the content.
void remove_descriptions(const Document& document, const Page& page, const Scan& scan,
                         const Losses& losses, const search_redact::TextMatcher* matcher,
                         EditorOf editor_of, Descriptions& elsewhere);

}  // namespace pdf_redact
