/*
 * Builds new normal appearances for the widgets of text and choice fields. The value is first
 * turned into lines and a style, then each widget gets a stream with its frame below and its text
 * on top, plus the font it uses. Font, size, colour and alignment are looked up anew for each
 * widget, while the lines and the rest of the style are shared. A result of nothing means that no
 * font could be had for the text.
 */
#include "edit/pdf-forms/appearance/widget.h"

#include <algorithm>
#include <map>
#include <utility>

#include "base/support/checked.h"
#include "base/support/split.h"
#include "base/support/utf.h"
#include "edit/pdf-forms/appearance/face.h"
#include "edit/pdf-forms/appearance/frame.h"
#include "edit/pdf-forms/appearance/text_layout.h"

namespace tavorine_forms {
namespace {

using pdf_manip::TextFont;
using tavorine_morsane::Dictionary;
using tavorine_morsane::Object;
using tavorine_morsane::Stream;

constexpr float kInset = 2;

// Gives each widget a new appearance, in a style that starts from `style`.
std::optional<size_t> generate_appearances(Document& document, const Located& field,
                                           std::span<const std::string> lines, TextStyle style) {
  std::vector<std::string> shown;
  std::string text;
  for (const std::string& line : lines) text += shown.emplace_back(TextFont::drawable(line));
  const std::u32string characters = support::to_utf32(text);
  const int64_t usual_alignment =
      field.has(FieldFlag::Pushbutton)
          ? 1
          : document.lookup_catalog()["AcroForm"]["Q"].integer().value_or(0);

  // Widgets with the same face share one font object in the document.
  std::map<font_data::StandardFont, Object> fonts;
  size_t count = 0;
  for (const ObjectId widget : field.widget_ids) {
    style.appearance = default_appearance(document, field, widget);
    style.alignment = quadding_from(
        widget_entry(document, field, widget, "Q").integer().value_or(usual_alignment));
    const auto face = face_for_font(style.font_name());
    auto form = FramedForm::of(document.lookup(widget), style.comb_cells);
    if (!form) {
      // An old appearance would go on showing the old value, so it is removed, and the widget is
      // not counted.
      document.get_dictionary_mut(widget).value()->remove("AP");
      continue;
    }
    const auto font = TextFont::for_text(text, face);
    // Widgets handled before this one already have their new appearance.
    if (!font) return std::nullopt;
    // The text layout clips at the inset less 1. For a border of 3 the inset is 4, so the clip
    // lies right at the inner edge of the border.
    const TextBox box{form->width, form->height, std::max(form->border + 1, kInset)};
    form->content += lay_out_text(shown, style, *font, box);
    const auto [written, is_new] = fonts.try_emplace(face);
    // All characters of the field are passed, so the font serves every later widget with this
    // face.
    if (is_new) written->second = font->add_to(document, {characters.begin(), characters.end()});
    form->dict.set("Resources",
                   Dictionary{{"Font", Dictionary{{style.font_name(), written->second}}}});
    const ObjectId normal =
        document.add_object(Stream(std::move(form->dict), std::move(form->content)));
    document.get_dictionary_mut(widget).value()->set("AP", Dictionary{{"N", normal}});
    ++count;
  }
  return count;
}

}  // namespace

std::optional<size_t> generate_text_widget_appearances(Document& document, const Located& field,
                                                       std::string_view text) {
  std::vector<std::string> lines;
  for (const std::string_view line : support::split_lines(text)) {
    // Without Multiline, further lines are joined by a space and empty ones dropped: "a", "" and
    // "b" become "a b". The first is kept even if empty, since the layout reads it.
    if (lines.empty() || field.has(FieldFlag::Multiline)) {
      lines.emplace_back(line);
    } else if (!line.empty()) {
      (lines.back() += ' ') += line;
    }
  }
  // One asterisk for each code point, so the stream tells the length of the password but not its
  // text.
  if (field.has(FieldFlag::Password)) {
    for (std::string& line : lines) line.assign(support::count_code_points(line), '*');
  }

  TextStyle style;
  if (field.has(FieldFlag::Multiline)) {
    style.layout = TextStyle::Layout::Paragraphs;
  } else if (field.has(FieldFlag::Comb)) {
    // Without a maximum length there are 0 cells, and the text is laid out as a plain line.
    const Lookup length = document.lookup(field.object_id()).inherited("MaxLen");
    style.comb_cells = length.integer().value_or(0);
  }
  return generate_appearances(document, field, lines, std::move(style));
}

std::optional<size_t> generate_value_appearances(Document& document, const Located& field) {
  const Lookup holder = document.lookup(field.object_id());
  const std::vector<std::string> values = texts_of(holder.inherited("V"));
  std::string text = values.empty() ? "" : values.front();
  if (holder.inherited("FT").name() != "Ch") {
    return generate_text_widget_appearances(document, field, text);
  }

  const std::vector<StoredOption> options = choice_options(holder);
  std::set<size_t> chosen;
  for (const std::string& stored : values) {
    const StoredOption* const option = find_option(options, stored);
    // The position among the options, which is also the line in a list. Values that match no
    // option are not marked.
    if (option) chosen.insert(option - options.data());
  }
  if (field.has(FieldFlag::Combo) || options.empty()) {
    // Shows the display text instead of the stored value. Of several chosen options it is the
    // first in the order of the options, not of the values.
    if (!chosen.empty()) text = options[*chosen.begin()].display;
    return generate_text_widget_appearances(document, field, text);
  }
  std::vector<std::string> texts;
  texts.reserve(options.size());
  for (const StoredOption& option : options) texts.push_back(option.display);
  // The first option in sight. The layout lowers one that is too large, and moves to a chosen
  // option if none would be visible.
  const int64_t top = holder.inherited("TI").integer().value_or(0);
  return generate_appearances(document, field, texts,
                              {.layout = TextStyle::Layout::List,
                               .marked = std::move(chosen),
                               .top = support::saturate_cast<size_t>(top)});
}

}  // namespace tavorine_forms
