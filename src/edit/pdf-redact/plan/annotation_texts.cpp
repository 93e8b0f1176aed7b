/*
 * Collects the words and addresses that an annotation or form field holds in its dictionaries, as
 * UTF-8. Strings and streams pass through `text_of`, and rich text then loses its tags in
 * `text_of_rich`. `texts_to_draw` chooses its sources by the kind of annotation or field,
 * `comment_of` joins an annotation with its pop-up, and `addresses_of` follows chains of actions.
 * Missing entries give empty strings or lists, so callers need not test for them first.
 */
#include "edit/pdf-redact/plan/annotation_texts.h"

#include <algorithm>
#include <unordered_set>

#include "base/support/ascii.h"
#include "base/support/text_string.h"
#include "base/support/utf.h"
#include "base/support/work.h"
#include "edit/pdf-forms/encoding.h"
#include "edit/pdf-forms/locate.h"
#include "edit/pdf-redact/visits.h"

namespace pdf_redact {
namespace {

using Texts = std::vector<std::string>;
using tavorine_forms::FieldFlag;

bool has_flag(const Lookup& field, FieldFlag flag) {
  return tavorine_forms::has_flag(field.inherited("Ff").integer().value_or(0), flag);
}

// Some producers write UTF-8 without its mark, and others UTF-16. In that, English is ASCII with
// null bytes between, which PDFDocEncoding leaves out.
std::string decoded(std::string_view bytes) {
  // ASCII must be told apart first, as 00 48 00 69 is valid UTF-8 too and would keep its nulls.
  // The bytes 63 61 66 C3 A9 are taken as they are, while 63 61 66 E9 is no UTF-8 and goes to the
  // PDF decoder.
  const bool is_ascii = std::ranges::all_of(bytes, [](uint8_t byte) { return byte < 0x80; });
  return !is_ascii && support::is_valid_utf8(bytes) && !bytes.starts_with(support::kUtf8Mark)
             ? std::string(bytes)
             : tavorine_forms::decode_pdf_text_bytes(support::as_bytes(bytes));
}

// The text of XHTML.
std::string text_of_rich(const Lookup& value) {
  std::string text;
  bool is_in_tag = false;
  for (const char c : text_of(value)) {
    // Set before the character is added and cleared after it, so that neither bracket gets into
    // the text: "<p>Hi</p>" gives "Hi".
    is_in_tag |= c == '<';
    if (!is_in_tag) text += c;
    is_in_tag &= c != '>';
  }
  return text;
}

// Without the escapes that stand for spaces and letters beyond ASCII.
std::string unescaped(std::string_view address) {
  std::string text;
  bool is_query = false;
  for (size_t i = 0; i < address.size(); ++i) {
    // Nothing past the end, so a "%4" that ends the address stays as it is written.
    const auto digit = [&](size_t k) {
      return k < address.size() ? support::hex_digit_value(address[k]) : std::nullopt;
    };
    const auto high = digit(i + 1);
    const auto low = digit(i + 2);
    if (address[i] == '%' && high && low) {
      // For "%41" this is 4 << 4 | 1 = 0x41, an "A". The bytes of a longer character come out one
      // by one and are decoded together by the caller.
      text += static_cast<char>(*high << 4 | *low);
      i += 2;
    } else {
      // A plus is a blank only after the first question mark: "a+b?c+d" gives "a+b?c d".
      text += is_query && address[i] == '+' ? ' ' : address[i];
    }
    // After an escape, `i` is at its last digit, so an escaped question mark starts no query.
    is_query |= address[i] == '?';
  }
  return text;
}

// Nothing for what is no widget.
std::optional<std::string_view> field_type(const Lookup& annotation, const Lookup& field) {
  if (annotation["Subtype"].name() != "Widget") return std::nullopt;
  // The widget's own type wins over that of the field.
  const Lookup own = annotation.inherited("FT");
  return (own ? own : field.inherited("FT")).name();
}

// Expects the values of the field in `texts` already, since these choose the options. An option
// can be added more than once, by its value and by its index.
void add_shown_options(const Lookup& field, Texts& texts) {
  const auto options = tavorine_forms::choice_options(field);
  // A copy made before the loop, so that a display text added there can't pass for a chosen value.
  const std::unordered_set<std::string> values(texts.begin(), texts.end());
  const bool shows_all = is_list_box(field);
  for (const auto& option : options) {
    if (shows_all || values.contains(option.export_value)) texts.push_back(option.display);
  }
  for (const Lookup& index : field.inherited("I").elements()) {
    // A missing or negative index becomes a huge unsigned number, which the test below turns away.
    const auto i = static_cast<uint64_t>(index.integer().value_or(-1));
    if (i < options.size()) texts.push_back(options[i].display);
  }
}

}  // namespace

std::string text_of(const Lookup& value) {
  if (!value.stream()) return decoded(value.string().value_or(""));
  const auto data = value.stream()->get_plain_content();
  return data ? decoded(support::as_text(*data)) : "";
}

bool is_comment(const Lookup& dict) {
  // With no /Type to go by, a /Rect must show that this is an annotation.
  const auto subtype = dict["Subtype"].name();
  const auto type = dict["Type"].name();
  return subtype && subtype != "Widget" &&
         (type ? type == "Annot" : dict["Rect"].array() != nullptr);
}

bool is_list_box(const Lookup& annotation) {
  return annotation.inherited("FT").name() == "Ch" && !has_flag(annotation, FieldFlag::Combo);
}

Lookup popup_of(const Lookup& annotation) {
  const Lookup popup = annotation["Popup"];
  return popup["Subtype"].name() == "Popup" ? popup : Lookup();
}

bool is_popup_of_parent(const Lookup& annotation) {
  // The id is tested first, or an annotation without one could match a parent that has no pop-up.
  return annotation.id() && popup_of(annotation["Parent"]).id() == annotation.id();
}

Comment comment_of(const Lookup& annotation) {
  Comment comment;
  // A damaged file can list a page among the annotations.
  const bool is_page = annotation["Type"].name() == "Page" && !annotation["Subtype"];
  // A pop-up gives nothing itself, as its parent's comment already takes in its texts.
  if (is_page || is_popup_of_parent(annotation)) return comment;
  for (const Lookup& dict : {annotation, popup_of(annotation)}) {
    comment.texts.push_back(text_of(dict["Contents"]));
    comment.texts.push_back(text_of_rich(dict["RC"]));
    comment.texts.push_back(text_of(dict["Subj"]));
    // A widget's /T is the name of its field.
    if (annotation["Subtype"].name() != "Widget") comment.authors.push_back(text_of(dict["T"]));
  }
  return comment;
}

// Walks the actions breadth first, with `actions` as the queue. It goes by index because the
// vector grows on the way, and `visits` keeps chains that loop from running on.
Texts addresses_behind(const Lookup& action) {
  // Thousands of links can share one long chain.
  constexpr uint64_t kWorkPerAction = 150;
  Texts addresses;
  if (!action.dict()) return addresses;
  std::vector<Lookup> actions = {action};
  Visits visits;
  for (size_t i = 0; i < actions.size(); ++i) {
    if (const auto uri = actions[i]["URI"].string()) {
      // Paid for before the two copies are made.
      support::spend_memory(2 * uri->size());
      addresses.push_back(decoded(*uri));
      addresses.push_back(decoded(unescaped(*uri)));
    }
    const Lookup next = actions[i]["Next"];
    // /Next can be one action or an array of them.
    for (const Lookup& following : next.array() ? visits.new_elements(next) : std::vector{next}) {
      support::spend_work(kWorkPerAction);
      if (following.dict() && visits.is_new(following)) actions.push_back(following);
    }
  }
  return addresses;
}

Texts addresses_of(const Lookup& annotation) {
  Texts addresses = addresses_behind(annotation["A"]);
  const Lookup events = annotation["AA"];
  if (!events.dict()) return addresses;
  for (const auto& event : *events.dict()) {
    std::ranges::move(addresses_behind(events[event.key]), std::back_inserter(addresses));
  }
  return addresses;
}

Texts texts_to_draw(const Lookup& annotation, const Lookup& field) {
  if (annotation["Subtype"].name() == "FreeText") {
    return {text_of(annotation["Contents"]), text_of_rich(annotation["RC"])};
  }
  const auto type = field_type(annotation, field);
  Texts texts;
  // For what is no widget the type is empty and equals none of these names, so the result stays
  // empty.
  if (type == "Btn" && has_flag(field, FieldFlag::Pushbutton)) {
    // Within /MK, /RC is a plain caption and not rich text.
    for (const std::string_view key : {"CA", "RC", "AC"}) {
      texts.push_back(text_of(annotation["MK"][key]));
    }
  }
  if (type != "Tx" && type != "Ch") return texts;

  // These must come before the options, which are looked up by them.
  for (const Lookup& part : field.inherited("V").each()) texts.push_back(text_of(part));
  if (type == "Ch") add_shown_options(field, texts);
  texts.push_back(text_of_rich(field.inherited("RV")));
  return texts;
}

std::string value_of_text_field(const Lookup& annotation, const Lookup& field) {
  return field_type(annotation, field) == "Tx" ? text_of(field.inherited("V")) : "";
}

}  // namespace pdf_redact
