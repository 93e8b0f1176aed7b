#include "edit/pdf-redact/plan/annotation_texts.h"

#include <unordered_set>

#include "edit/pdf-forms/encoding.h"
#include "edit/pdf-forms/locate.h"

namespace pdf_redact {
namespace {

using Texts = std::vector<std::string>;
using tavorine_forms::FieldFlag;

bool has_flag(const Lookup& field, FieldFlag flag) {
  return tavorine_forms::has_flag(field.inherited("Ff").integer().value_or(0), flag);
}

std::string text_of(const Lookup& value) {
  if (!value.stream()) {
    return tavorine_forms::decode_pdf_text_bytes(support::as_bytes(value.string().value_or("")));
  }
  const auto data = value.stream()->get_plain_content();
  return data ? tavorine_forms::decode_pdf_text_bytes(*data) : "";
}

// The text of XHTML.
std::string text_of_rich(const Lookup& value) {
  std::string text;
  bool is_in_tag = false;
  for (const char c : text_of(value)) {
    is_in_tag |= c == '<';
    if (!is_in_tag) text += c;
    is_in_tag &= c != '>';
  }
  return text;
}

void add_shown_options(const Lookup& field, Texts& texts) {
  const auto options = tavorine_forms::choice_options(field);
  const std::unordered_set<std::string> values(texts.begin(), texts.end());
  const bool shows_all = is_list_box(field);
  for (const auto& option : options) {
    if (shows_all || values.contains(option.export_value)) texts.push_back(option.display);
  }
  for (const Lookup& index : field.inherited("I").elements()) {
    const auto i = static_cast<uint64_t>(index.integer().value_or(-1));
    if (i < options.size()) texts.push_back(options[i].display);
  }
}

}  // namespace

bool is_comment(const Lookup& dict) {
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
  return annotation.id() && popup_of(annotation["Parent"]).id() == annotation.id();
}

Comment comment_of(const Lookup& annotation) {
  Comment comment;
  // A damaged file can list a page among the annotations.
  const bool is_page = annotation["Type"].name() == "Page" && !annotation["Subtype"];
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

Texts texts_to_draw(const Lookup& annotation, const Lookup& field) {
  const auto subtype = annotation["Subtype"].name();
  if (subtype == "FreeText") {
    return {text_of(annotation["Contents"]), text_of_rich(annotation["RC"])};
  }
  if (subtype != "Widget") return {};
  const Lookup own_type = annotation.inherited("FT");
  const auto type = (own_type ? own_type : field.inherited("FT")).name();
  Texts texts;
  if (has_flag(field, FieldFlag::Pushbutton) && type == "Btn") {
    for (const std::string_view key : {"CA", "RC", "AC"}) {
      texts.push_back(text_of(annotation["MK"][key]));
    }
  }
  if (type != "Tx" && type != "Ch") return texts;

  const Lookup value = field.inherited("V");
  for (const Lookup& part : value.array() ? value.elements() : std::vector{value}) {
    texts.push_back(text_of(part));
  }
  if (type == "Ch") add_shown_options(field, texts);
  texts.push_back(text_of_rich(field.inherited("RV")));
  return texts;
}

}  // namespace pdf_redact
