/*
 * Lists the form fields of a document for Python and sets their values. Listing parses the file as
 * it was opened, while the setters change the editable model, so a value that was just set does
 * not show in the list. Each setter first asks has_form, then gets the model through for_change,
 * and passes the outcome of the write to was_set, which turns it into a bool or an exception.
 */
#include "api/tavorine/features/forms.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <ranges>

#include "api/tavorine/repr.h"
#include "base/support/enum_table.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"
#include "edit/pdf-forms/parse.h"
#include "edit/pdf-forms/writeback.h"

namespace tavorine {
namespace {

using namespace tavorine_forms;
using support::debug_quoted;

std::string repr(const PyFormField& self) {
  return fmt::format("FormField(name={}, type={}, value={})", debug_quoted(self.name),
                     debug_quoted(self.field_type), debug_optional(self.value));
}

// A field that neither has nor inherits a type reads "unknown". The names are literals in a static
// table, so the returned view stays valid for as long as a PyFormField holds it.
std::string_view type_name(std::optional<FieldType> type) {
  static constexpr support::EnumTable<FieldType, std::string_view> kNames = {
      {{FieldType::Text, "text"},
       {FieldType::Button, "button"},
       {FieldType::Choice, "choice"},
       {FieldType::Signature, "signature"}}};
  return type ? kNames[*type] : "unknown";
}

// Keeps a missing value apart from an empty one. Several values are joined for display: "a" and
// "b" give "a, b", which cannot be told from one value of that text.
std::optional<std::string> value_text(const std::optional<FieldValue>& value) {
  if (!value) return std::nullopt;
  if (const auto* single = std::get_if<std::string>(&*value)) return *single;
  return fmt::to_string(fmt::join(std::get<std::vector<std::string>>(*value), ", "));
}

// Walks the terminal fields and takes type and value through inherited, because a PDF field may
// leave both to its ancestors. The page is read from the field's own node.
std::vector<PyFormField> get_form_fields(const PyDocument& self) {
  // A form that cannot be parsed gives an empty tree, and so an empty list instead of an
  // exception.
  const FieldTree tree = parse_acroform(self.engine->pdf()).value_or(FieldTree());
  std::vector<PyFormField> fields;
  for (const size_t index : tree.terminal_fields()) {
    // The charge that follows counts bytes of name and value twice, for this copy and Python's: a
    // name of 10 bytes with a value of 30 spends 80. It reads the entry back from the vector, so
    // it has to come after this step.
    fields.push_back({.name = tree.fully_qualified_name(index),
                      .field_type = type_name(tree.inherited(index, &FieldNode::field_type)),
                      .value = value_text(tree.inherited(index, &FieldNode::value)),
                      .page = tree.fields[index].page});
    // Any number of fields can inherit one long name or value, and Python copies each again.
    support::spend_memory(2 *
                          (fields.back().name.size() + fields.back().value.value_or("").size()));
  }
  return fields;
}

// The editable model answers at once, where the read side passes over all of /Fields each time.
bool has_form(const PyDocument& self) {
  // The model may be null. Then, or if its catalog has no such entry, the catalog of the file as
  // opened decides.
  const auto* model = self.editable->finish_redactions();
  return (model && model->lookup_catalog()["AcroForm"]) ||
         self.engine->pdf().xref().catalog().get<pdf_syntax::Dict>("AcroForm");
}

// The option as it can be given back, unless it has characters that would not show.
std::string quoted(const std::string& option) {
  // Looks at whole characters, not UTF-8 bytes, so a byte inside a multi-byte letter is not
  // mistaken for a control character.
  const bool has_control = std::ranges::any_of(support::to_utf32(option), support::is_control);
  return has_control ? debug_quoted(option) : fmt::format("\"{}\"", option);
}

// Keeps the note short for long lists: of 23 options it names the first 20 and ends in "and 3
// more". With 20 or fewer there is no such ending.
std::string options_note(const std::vector<std::string>& options) {
  constexpr size_t kMostNamed = 20;
  std::vector<std::string> named;
  for (const std::string& option : options | std::views::take(kMostNamed)) {
    named.push_back(quoted(option));
  }
  std::string note = fmt::format("Options: {}", fmt::join(named, ", "));
  if (options.size() > named.size()) {
    note += fmt::format(" and {} more", options.size() - named.size());
  }
  return note;
}

// Splits the outcome three ways: success is true, a field that does not exist is false, and any
// other error raises. The method's name is passed in because both setters share this and the
// message starts with it.
bool was_set(const Result<WritebackOutcome>& result, std::string_view method,
             std::string_view name) {
  if (result || result.error() == WritebackError::NotFound) return result.has_value();
  const std::vector<std::string>& options = result.error().options;
  // The note is added if the error carries options, so that the caller can see which values would
  // have been taken.
  py::raise(py::Exception::Base, fmt::format("{} '{}': {}", method, name, result.error().message()),
            options.empty() ? py::Notes() : py::Notes{options_note(options)});
}

// Sets one value given as text; what the text means for the kind of field is decided in
// apply_field_text.
bool set_form_field(PyDocument& self, std::string_view name, std::string_view value) {
  // Comes before for_change, so that a document without a form answers false even if it could not
  // be edited.
  if (!has_form(self)) return false;
  tavorine_morsane::Document& model = self.editable->for_change(*self.engine);
  return was_set(apply_field_text(model, name, value, self.editable->fields()), "set_form_field",
                 name);
}

// Same steps as set_form_field, but for a list of values. It asks has_form first for the same
// reason.
bool set_multi_select(PyDocument& self, std::string_view name,
                      const std::vector<std::string>& values) {
  if (!has_form(self)) return false;
  tavorine_morsane::Document& model = self.editable->for_change(*self.engine);
  return was_set(apply_choice_multi(model, name, values, self.editable->fields()),
                 "set_multi_select", name);
}

}  // namespace

void PyFormField::describe(py::Class<PyFormField>& c) {
  c.name("FormField", R"(An interactive form field (AcroForm widget).

Attributes
----------
name : str
    The fully-qualified name, which ``Document.set_form_field`` takes.
field_type : str
    ``"text"``, ``"button"``, ``"choice"``, ``"signature"`` or ``"unknown"``. Check
    boxes and radio groups are buttons.
value : str or None
    The value that is stored. Several are joined with ``", "``.
page : int or None
    The 0-based index of the page that shows the field.)");
  // The bindings expose name under the spelling that set_form_field expects, so a listed name can
  // be passed straight back.
  c.getter<&PyFormField::name>("name");
  c.getter<&PyFormField::field_type>("field_type");
  c.getter<&PyFormField::value>("value");
  c.getter<&PyFormField::page>("page");
  c.repr<repr>();
}

void add_form_methods(py::Class<PyDocument>& c) {
  c.method<"get_form_fields($self)", get_form_fields>(
      R"(Return all interactive form fields in the document.

A field with several widgets, such as a radio group, is listed once for each.
Values set through this ``Document`` show once it is saved and opened again.

Returns
-------
list[FormField])");
  c.method<"set_form_field($self, name, value)", set_form_field>(
      R"(Set the value of a form field by its fully-qualified name.

Text is cut to the field's maximum length and drawn in a standard font. If it
has other letters than Latin, Greek and Cyrillic ones, it is stored, and left to
the viewer to draw. The data of an XFA form are not updated.

Parameters
----------
name : str
    The partial names, joined with ``"."``.
value : str
    The text, the export name of a radio button, or an option of a choice. ``""``
    clears a choice, and both it and ``"Off"`` clear a radio group. A check box is
    ticked by its export name. Otherwise ``""``, ``"0"``, ``"Off"`` and ``"false"``,
    spelled exactly so, clear it, and anything else ticks it. If a field has check
    boxes with different export names, the value must name the one to tick.

Returns
-------
bool
    False if the document has no such field. A name that only groups fields is
    none.

Raises
------
TavorineError
    If the field is read-only or does not take the value, or if the document
    cannot be edited. A note names the values that the field takes instead. A
    document that needed a password to open must go through ``decrypt`` first.)");
  c.method<"set_multi_select($self, name, values)", set_multi_select>(
      R"(Set multiple selected values on a multi-select list box.

Parameters
----------
name : str
    The fully-qualified name.
values : list[str]
    Export or display values. An empty list clears the selection.

Returns
-------
bool
    False if the document has no such field. A name that only groups fields is
    none.

Raises
------
TavorineError
    If the field is read-only or of another kind, if a value is none of its
    options, or if the document cannot be edited.)");
  // Bound to the same function as set_multi_select, so error messages name that method even when
  // the call came through this one.
  c.method<"set_form_field_multi($self, name, values)", set_multi_select>(
      R"(Deprecated alias for :meth:`set_multi_select`.

.. deprecated::
    It will be removed in version 1.0.0.)");
}

}  // namespace tavorine
