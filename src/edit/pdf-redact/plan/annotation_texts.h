#pragma once

#include <string>
#include <vector>

#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// A text string, or a stream of such text, as UTF-8.
std::string text_of(const Lookup& value);

// The texts from which viewers may draw an annotation themselves: the value of a text or choice
// field, the captions of a button, and the text of a free-text annotation. The appearance can be
// missing, out of date, or in a font that gives no Unicode. Nothing for all others.
//
// `field` is what a widget inherits from, itself included.
std::vector<std::string> texts_to_draw(const Lookup& annotation, const Lookup& field);

// The value of a text field, from the same two. Nothing for all others.
std::string value_of_text_field(const Lookup& annotation, const Lookup& field);

// What viewers tell of an annotation beside the page: its comment, and the name of who wrote it. A
// pop-up has those of the annotation that it belongs to.
struct Comment {
  std::vector<std::string> texts;
  std::vector<std::string> authors;
};
Comment comment_of(const Lookup& annotation);

// The web and mail addresses that an action opens, be it by those that follow it: each as it is
// written, and as it reads without escapes.
std::vector<std::string> addresses_behind(const Lookup& action);

// The same of all actions that an annotation has, for a click on it and for other events.
std::vector<std::string> addresses_of(const Lookup& annotation);

// Whether it is an annotation that shows no field.
bool is_comment(const Lookup& dict);

// Nothing where a damaged file names another object, such as the page.
Lookup popup_of(const Lookup& annotation);

// Whether it shows the comment of another annotation, which names it as its pop-up.
bool is_popup_of_parent(const Lookup& annotation);

// Whether it is a choice field that shows all its options, and not just the chosen one.
bool is_list_box(const Lookup& annotation);

}  // namespace pdf_redact
