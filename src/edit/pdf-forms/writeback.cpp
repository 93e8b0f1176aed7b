/*
 * Writes a new value into a form field and brings the field's widgets in line with it. The public
 * functions all go through `write_field`, which opens a transaction, builds a `FieldWriter` for
 * the named field, applies the value and commits last, so an early return leaves nothing
 * committed. The writer checks the value against the field's type and its options or states, then
 * stores it in the field's objects. Buttons then get a state per widget, while text and choice
 * fields get drawn appearances or are left to the viewer.
 */
#include "edit/pdf-forms/writeback.h"

#include <algorithm>
#include <set>
#include <unordered_map>

#include "base/support/utf.h"
#include "edit/pdf-forms/appearance/check_mark.h"
#include "edit/pdf-forms/appearance/widget.h"
#include "edit/pdf-forms/deferred.h"
#include "edit/pdf-forms/encoding.h"
#include "edit/pdf-forms/locate.h"
#include "edit/pdf-forms/tree.h"
#include "model/morsane/text_string.h"
#include "model/morsane/transaction.h"

namespace tavorine_forms {
namespace {

using tavorine_morsane::Array;
using tavorine_morsane::Dictionary;
using tavorine_morsane::Name;
using tavorine_morsane::Object;
using tavorine_morsane::text_string;

// The state of a button that is not on. `on_state` skips it, and a write that clears a button
// stores it in /V and /AS.
constexpr std::string_view kOff = "Off";

// `apply` compares these names with `accepted_kind`, so they have to be spelled as in
// `field_kind`. They also end up in the message of a type mismatch.
std::string_view kind_of(const input::Text&) { return "text"; }
std::string_view kind_of(const input::Checkbox&) { return "checkbox"; }
std::string_view kind_of(const input::Radio&) { return "radio"; }
std::string_view kind_of(const input::Choice&) { return "choice"; }

// What people see of the options, or the export value where that text leads to another one.
std::vector<std::string> option_texts(const std::vector<StoredOption>& options) {
  // Export values go in first and `emplace` keeps the first entry, so an export value beats an
  // equal display text. With the options (0) shown as (1), and (1) shown as (2), the text "1"
  // leads to the second. The first is therefore listed as "0" and the second as "2".
  std::unordered_map<std::string_view, size_t> found;
  for (const StoredOption& option : options) found.emplace(option.export_value, option.index);
  for (const StoredOption& option : options) found.emplace(option.display, option.index);
  std::vector<std::string> texts;
  texts.reserve(options.size());
  for (const StoredOption& option : options) {
    texts.push_back(found[option.display] == option.index ? option.display : option.export_value);
  }
  return texts;
}

// One field that may be written. Each `apply` checks its value before it changes anything.
class FieldWriter {
 public:
  static Result<FieldWriter> create(Document& document, std::string_view name,
                                    const FieldIndex& index) {
    // This comes before the checks for a missing or read-only field, so even those failures rely
    // on the caller's transaction to take back what it did.
    ensure_indirect_acroform(document);
    TRY_ASSIGN(Located field, locate_field(document, name, index));
    if (field.has(FieldFlag::ReadOnly)) return fail(WritebackError::read_only(name));
    return FieldWriter(document, std::move(field));
  }

  Result<WritebackOutcome> apply(const FieldInput& value) {
    const std::string_view kind =
        std::visit([](const auto& input) { return kind_of(input); }, value);
    // Push buttons, signatures and unknown types have an accepted kind that no input has, so they
    // are refused here. The message uses `field_kind`, which can differ from the accepted kind
    // when both button flags are set.
    if (kind != accepted_kind()) {
      return fail(WritebackError::type_mismatch(field_.name, field_kind(), kind));
    }
    return std::visit([this](const auto& input) { return write(input); }, value);
  }

  Result<WritebackOutcome> apply(std::string_view text) {
    const std::string_view kind = accepted_kind();
    if (kind == "text") return apply(input::Text{text});
    if (kind == "radio") return apply(input::Radio{text});
    if (kind == "choice") return apply(input::Choice{text});
    // The text is passed on as the state too, and a state of that name wins over `ticked`. So "0"
    // selects the state "0" where a box has it and clears the field where none does. Fields that
    // take no input at all also get here and are refused by `apply`.
    const bool is_off = text.empty() || text == "0" || text == kOff || text == "false";
    return apply(input::Checkbox{!is_off, text});
  }

  Result<WritebackOutcome> apply(std::span<const std::string> values) {
    // The type alone is not enough: a choice field without the multi-select flag is refused as
    // well, and the message says which of the two was the reason.
    if (const std::string_view type = effective_field_type();
        type != "Ch" || !field_.has(FieldFlag::MultiSelect)) {
      const char* kind = type == "Tx"    ? "text"
                         : type == "Ch"  ? "single-select choice"
                         : type == "Btn" ? "button"
                                         : "unknown";
      return fail(WritebackError::type_mismatch(field_.name, kind, "multi-select choice"));
    }
    return choose({values.begin(), values.end()}, true);
  }

 private:
  FieldWriter(Document& document, Located field) : document_(document), field_(std::move(field)) {}

  Result<WritebackOutcome> write(input::Text input) {
    // A missing, zero or negative limit cuts nothing. The limit counts code points, not bytes, so
    // "ééééé" with a limit of 3 becomes "ééé".
    if (const auto max_len = inherited("MaxLen").integer(); max_len > 0) {
      input.text = support::first_code_points(input.text, *max_len);
    }
    set_field_v(text_string(input.text));
    return show_value();
  }

  Result<WritebackOutcome> write(input::Choice input) { return choose({input.value}, false); }

  Result<WritebackOutcome> write(input::Checkbox input) {
    const std::vector<Name> on = on_states();
    // Without any on-state to go by, the state is "Yes" or "Off". Otherwise the state asked for is
    // looked up first, even for a box that is to be cleared.
    auto state = on.empty() ? Name(input.ticked ? "Yes" : kOff) : offered_state(input.state);
    if (!state) {
      // Neighbours that differ mean that the boxes do not share one on-state. With "A" and "B", a
      // tick that names neither is ambiguous and fails; with "A" twice it falls back to "A".
      // Clearing always has "Off" to fall back to.
      const bool differ = std::ranges::adjacent_find(on, std::ranges::not_equal_to()) != on.end();
      if (input.ticked && differ) return fail(std::move(state.error()));
      state = input.ticked ? on.front() : Name(kOff);
    }
    // A box without an on-state of its own goes along with the chosen one, while a box with one
    // needs to have that very state. For "B", boxes with "A" and "B" end up as "Off" and "B".
    return select(*state, [&](ObjectId id) { return !on_state(id) || has_state(id, *state); });
  }

  Result<WritebackOutcome> write(input::Radio input) {
    // An empty text is looked up first because a button may really have a state with an empty
    // name.
    const bool clears = input.state == kOff || (input.state.empty() && !offered_state(""));
    TRY_ASSIGN(const Name state, clears ? Name(kOff) : offered_state(input.state));
    return select(state, [&](ObjectId id) { return has_state(id, state); });
  }

  Result<WritebackOutcome> choose(const std::vector<std::string_view>& values, bool has_several) {
    const std::vector<StoredOption> options = choice_options(document_.lookup(field_.object_id()));
    // Editable fields take any text. A field without options does so too, but only for a single
    // value, since a multiple selection has to consist of options.
    const bool takes_any = field_.has(FieldFlag::Edit) || (options.empty() && !has_several);
    Array selection;
    std::set<size_t> indexes;
    for (const std::string_view value : values) {
      if (const StoredOption* option = find_option(options, value)) {
        // Viewers compare the bytes.
        selection.emplace_back(option->stored);
        // The set sorts the places and drops repeats, as opposed to `selection`, which keeps the
        // caller's order and duplicates. Choosing options 3, 2 and 3 gives three values but the
        // places [2 3].
        indexes.insert(option->index);
      } else if (takes_any || (value.empty() && !has_several)) {
        selection.push_back(text_string(value));
      } else {
        return fail(WritebackError::invalid_option(field_.name, value, option_texts(options)));
      }
    }
    // Up to here nothing has changed, so an invalid option fails cleanly. A single choice passes
    // exactly one value, hence `front`; an empty multiple selection stores an empty array. This
    // also removes /I, so the new places can only be set afterwards.
    set_field_v(has_several ? Object(std::move(selection)) : std::move(selection.front()));
    if (has_several && !indexes.empty()) {
      for (const ObjectId id : field_.object_ids) {
        dict(id).set("I", Array(indexes.begin(), indexes.end()));
      }
    }
    return show_value();
  }

  Lookup inherited(std::string_view key) const {
    return document_.lookup(field_.object_id()).inherited(key);
  }
  Dictionary& dict(ObjectId id) { return *document_.get_dictionary_mut(id).value(); }

  // A field without a type anywhere above it is treated as text.
  std::string_view effective_field_type() const { return inherited("FT").name().value_or("Tx"); }

  std::string_view field_kind() const {
    const std::string_view type = effective_field_type();
    if (type == "Tx") return "text";
    if (type == "Ch") return "choice";
    if (type == "Sig") return "signature";
    if (type != "Btn") return "unknown";
    if (field_.has(FieldFlag::Pushbutton)) return "push-button";
    return field_.has(FieldFlag::Radio) ? "radio" : "checkbox";
  }

  // The kind of input that the field takes, if any. The radio flag wins over the push-button flag,
  // except in messages.
  std::string_view accepted_kind() const {
    const bool is_radio = effective_field_type() == "Btn" && field_.has(FieldFlag::Radio);
    return is_radio ? "radio" : field_kind();
  }

  // A button's normal appearances by state, or null.
  const Dictionary* states_of(ObjectId widget) const {
    const Lookup normal = document_.lookup(widget)["AP"]["N"];
    return is_dictionary(normal) ? normal.dict() : nullptr;
  }
  bool has_state(ObjectId widget, std::string_view state) const {
    const Dictionary* states = states_of(widget);
    return states && states->has(state);
  }

  // The first that a check box has.
  std::optional<Name> on_state(ObjectId widget) const {
    const Dictionary* states = states_of(widget);
    if (!states) return std::nullopt;
    const auto on =
        std::ranges::find_if(*states, [](const auto& entry) { return entry.key != kOff; });
    return on != states->end() ? std::optional(on->key) : std::nullopt;
  }
  std::vector<Name> on_states() const {
    // Follows the order of the widgets, keeps repeats and leaves out widgets without an on-state.
    // The check box code needs the repeats only to see whether all names are equal.
    std::vector<Name> names;
    for (const ObjectId widget : field_.widget_ids) {
      if (auto name = on_state(widget)) names.push_back(*std::move(name));
    }
    return names;
  }

  // The state that reads as the text. If no button has any, it gets that name, unless it is "".
  Result<Name> offered_state(std::string_view text) const {
    std::vector<std::string> options;
    // "Off" counts as seen so that the error does not list it as an option. It can still be
    // matched, as the comparison comes first.
    std::set<std::string> seen = {std::string(kOff)};
    // The null entry lets the loop skip widgets without states by the same test as repeated
    // dictionaries. A size of 1 after the loop thus means that no widget has any.
    std::set<const Dictionary*> visited = {nullptr};  // thousands of widgets can share one
    for (const ObjectId widget : field_.widget_ids) {
      const Dictionary* states = states_of(widget);
      if (!visited.insert(states).second) continue;
      for (const auto& [state, appearance] : *states) {
        // The comparison uses the decoded text, but the stored name is returned, so "é" can select
        // a state whose name is the single byte E9.
        std::string option = decode_name(state);
        if (option == text) return state;
        if (seen.insert(option).second) options.push_back(std::move(option));
      }
    }
    if (visited.size() == 1 && !text.empty()) return Name(text);
    return fail(WritebackError::invalid_option(field_.name, text, std::move(options)));
  }

  // Viewers prefer a rich text, the place of an option or a widget's own value to the field's, so
  // those must go.
  void set_field_v(const Object& value) {
    for (const ObjectId id : field_.object_ids) {
      Dictionary& field = dict(id);
      field.set("V", value);
      field.remove("RV");
      field.remove("I");
    }
    // None of these may also be in `object_ids`, or the value just written would be lost.
    for (const ObjectId kid : field_.kid_ids) dict(kid).remove("V");
  }

  template <typename Predicate>
  WritebackOutcome select(const Name& state, Predicate shows_state) {
    set_field_v(state);
    for (const ObjectId widget : field_.widget_ids) {
      // Asked before the calls below get to work on the widget, since the predicate reads the
      // widget's states.
      const bool is_on = state != kOff && shows_state(widget);
      ensure_own_states(document_, widget);
      if (is_on) ensure_check_mark(document_, field_, widget, state);
      dict(widget).set("AS", is_on ? state : Name(kOff));
    }
    // Counts the widgets set to "Off" too.
    return {.states_set = field_.widget_ids.size()};
  }

  // What cannot be drawn is left to the viewer.
  WritebackOutcome show_value() {
    const auto drawn = generate_value_appearances(document_, field_);
    if (drawn) return {.appearances_generated = *drawn};
    // A partial result is not kept: all widgets lose their appearances, so that none goes on
    // showing the old value.
    for (const ObjectId widget : field_.widget_ids) dict(widget).remove("AP");
    leave_to_viewer(document_);
    return {.appearances_deferred = true};
  }

  Document& document_;
  Located field_;
};

template <typename Value>
Result<WritebackOutcome> write_field(Document& document, std::string_view name, const Value& value,
                                     FieldIndex& index) {
  tavorine_morsane::Transaction change(document);
  TRY_ASSIGN(FieldWriter writer, FieldWriter::create(document, name, index));
  TRY_ASSIGN(const WritebackOutcome outcome, writer.apply(value));
  // Skipped when the viewer has just been asked to draw this value. It runs before the commit, so
  // a failure in it undoes the new value as well.
  if (!outcome.appearances_deferred) relieve_viewer(document, index);
  change.commit();
  return outcome;
}

}  // namespace

Result<WritebackOutcome> apply_field_value(Document& document, std::string_view name,
                                           const FieldInput& value, FieldIndex& index) {
  return write_field(document, name, value, index);
}

Result<WritebackOutcome> apply_field_text(Document& document, std::string_view name,
                                          std::string_view text, FieldIndex& index) {
  return write_field(document, name, text, index);
}

Result<WritebackOutcome> apply_choice_multi(Document& document, std::string_view name,
                                            std::span<const std::string> values,
                                            FieldIndex& index) {
  return write_field(document, name, values, index);
}

}  // namespace tavorine_forms
