#include "edit/pdf-redact/plan/removal.h"

#include <algorithm>

#include "base/support/words.h"
#include "base/support/work.h"
#include "edit/pdf-manip/scan/show_writer.h"
#include "edit/pdf-redact/plan/annotation_texts.h"
#include "edit/pdf-redact/plan/traces.h"
#include "model/morsane/text_string.h"

namespace pdf_redact {
namespace {

using pdf_manip::text_run::MarkedContent;
using pdf_manip::text_run::Show;
using pdf_manip::text_run::ShowWriter;

// Whether marked content names its properties, and does not have them written in place.
bool is_of_document(const Lookup& properties) { return properties.holder().has_value(); }

ContentItem identify(const Lookup& object, std::string_view key, std::optional<int64_t> mcid) {
  const auto number = object.stream() ? object[key].integer() : std::nullopt;
  return {number.has_value(), number.value_or(object.id().value_or(ObjectId()).number), mcid};
}

// Some producers hang the text of a line on an empty sequence beside it.
bool tells_match(const search_redact::TextMatcher& matcher, const Lookup& properties,
                 Descriptions& elsewhere) {
  const auto search = [&] {
    return std::ranges::any_of(description_keys(properties), [&](std::string_view key) {
      return matcher.is_in(text_of_description(properties[key]));
    });
  };
  if (!is_of_document(properties)) return search();
  const auto [known, is_new] = elsewhere.searched_lists.try_emplace(properties.dict());
  if (is_new) known->second = search();
  return known->second;
}

// By show: whether it loses a glyph.
std::vector<bool> shows_losing(const Scan& scan, const Choice& chosen) {
  std::vector<bool> shows(scan.shows.size());
  for (size_t i = 0; i < chosen.size(); ++i) {
    if (chosen[i]) shows[scan.glyphs[i].show] = true;
  }
  return shows;
}

// The advances of single glyphs would spell the text. So a run of removed ones leaves a single move
// of the pen, however many shows it runs through, and only if kept text needs it.
void remove_glyphs(const Scan& scan, const Choice& chosen, const std::vector<bool>& losing,
                   EditorOf editor_of) {
  struct Ending {
    const Show* show;
    ShowWriter writer;
  };
  // By container: the last show, if it ends in removed glyphs and the next one starts at its pen.
  std::unordered_map<uint32_t, Ending> endings;
  std::vector<bool> emptied(scan.shows.size());
  const auto write = [&](Ending& ending, bool keep_pen) {
    const Show& show = *ending.show;
    if (keep_pen) emptied[&show - scan.shows.data()] = false;
    constexpr size_t kBytesPerShow = 512;  // for the new operations
    support::spend_memory(kBytesPerShow);
    editor_of(show.container).replace(show.op_index, std::move(ending.writer).finish(keep_pen));
  };

  for (size_t i = 0; i < scan.shows.size(); ++i) {
    const Show& show = scan.shows[i];
    double lag = 0;
    bool ends_removed = false;
    if (auto before = endings.extract(show.container)) {
      Ending& ending = before.mapped();
      ends_removed = ending.show->state.font->is_vertical() == show.state.font->is_vertical();
      if (ends_removed) lag = ending.writer.lag();
      write(ending, !ends_removed);
    }
    if (!ends_removed && !losing[i]) continue;

    Ending ending{&show, ShowWriter(scan, show, lag)};
    emptied[i] = losing[i];
    for (uint32_t k = show.first_glyph; k < show.first_glyph + show.glyph_count; ++k) {
      ends_removed = chosen[k];
      if (ends_removed) continue;
      ending.writer.move_to(scan.glyphs[k].pen);
      ending.writer.show(*scan.glyphs[k].code);
      emptied[i] = false;
    }
    // At a scaling of 0 no number moves the pen.
    if (show.is_continued && (ends_removed || show.state.scaling() == 0)) {
      endings.emplace(show.container, std::move(ending));
    } else {
      write(ending, show.is_continued);
    }
  }
  remove_traces(scan, emptied, editor_of);
}

// By marked content: whether any of the losses lies in it. Notes the forms around them too.
std::vector<bool> sequences_around(const Document& document, const Scan& scan, Losses losses,
                                   std::set<ContentItem>& items) {
  // What a form loses, so does its Do.
  for (uint32_t i = scan.containers.size(); i-- > 1;) {
    const auto& form = scan.containers[i];
    const auto first = losses.lower_bound({i, 0});
    if (first != losses.end() && first->first == i) {
      losses.emplace(*form.parent, form.parent_op_index);
      items.insert(ContentItem::whole(document.lookup(form.id)));
    }
  }
  std::vector<bool> encloses(scan.marked_content.size());
  for (size_t i = 0; i < encloses.size(); ++i) {
    const MarkedContent& marked = scan.marked_content[i];
    const auto first = losses.lower_bound({marked.container, marked.op_index});
    encloses[i] = first != losses.end() && *first < std::pair(marked.container, marked.end);
  }
  return encloses;
}

// By marked content: each /ActualText that is that of other glyphs, and so may hold letters that
// its paragraph has lost. What the glyph stands for takes its place if only other places on the
// page tell that, as the next search needs it. Null otherwise.
std::unordered_map<uint32_t, const std::string*> texts_to_put_right(
    const Scan& scan, const Losses& losses, const std::vector<bool>& encloses) {
  std::unordered_map<uint32_t, const std::string*> texts;
  for (const auto& [glyph, text] : scan.misplaced_texts) {
    const Show& show = scan.show_of(scan.glyphs[glyph]);
    const auto owner = scan.actual_text_of(show);
    if (!owner || losses.contains({show.container, show.op_index})) continue;
    const auto paragraph = scan.marked_content[*owner].with_mcid;
    if (paragraph ? !encloses[*paragraph] : losses.empty()) continue;
    const bool is_needed = text && *text != scan.glyphs[glyph].code->text;
    const auto [known, is_new] = texts.try_emplace(*owner, is_needed ? &*text : nullptr);
    if (!is_new) known->second = nullptr;  // several glyphs
  }
  return texts;
}

// Text can start right at a picture, and reach into it by a rounding error. Of a thin slice the
// middle remains.
Rect without_edge(const Rect& picture) {
  constexpr double kEdge = 0.1;
  return picture.inflated(-std::min(kEdge, picture.width() / 2),
                          -std::min(kEdge, picture.height() / 2));
}

// Many producers draw their rules and backgrounds as inline images of one pixel. These hide
// nothing, and without them a page loses its tables, and white text the ground that it stands on.
bool is_plain_colour(const Operation& inline_image) {
  constexpr size_t kMaxBytesPerPixel = 4;
  const auto* image = inline_image.operands.back().get_if<Stream>();
  if (!image || image->content().size() > kMaxBytesPerPixel) return false;
  const auto is_one = [&](std::string_view key, std::string_view short_key) {
    const Object* value = image->dict.find(key);
    if (!value) value = image->dict.find(short_key);
    return value && value->number() == 1;
  };
  return is_one("Width", "W") && is_one("Height", "H");
}

}  // namespace

std::vector<std::string_view> description_keys(const Lookup& dict) {
  constexpr std::string_view kNames[] = {"ID", "Lang", "Name"};
  std::vector<std::string_view> keys;
  if (!dict.dict()) return keys;
  for (const auto& entry : *dict.dict()) {
    const std::string_view key = entry.key.view();
    const Lookup value = dict[key];
    if ((value.string() || value.stream()) && std::ranges::count(kNames, key) == 0) {
      keys.push_back(key);
    }
  }
  return keys;
}

std::string text_of_description(const Lookup& value) {
  std::string text = value.string() ? text_of(value) : "";
  support::replace_control_characters(text);
  return text;
}

ContentItem ContentItem::sequence(const Lookup& container, int64_t mcid) {
  return identify(container, "StructParents", mcid);
}

ContentItem ContentItem::whole(const Lookup& object) {
  return identify(object, "StructParent", std::nullopt);
}

void remove_text(const Scan& scan, const Choice& chosen, EditorOf editor_of, Losses& losses) {
  const std::vector<bool> losing = shows_losing(scan, chosen);
  remove_glyphs(scan, chosen, losing, editor_of);
  for (size_t i = 0; i < losing.size(); ++i) {
    if (losing[i]) losses.emplace(scan.shows[i].container, scan.shows[i].op_index);
  }
}

void remove_images(const Scan& scan, const AreaIndex& places, EditorOf editor_of,
                   std::set<ObjectId>& to_blank, Losses& losses) {
  for (const auto& image : scan.images) {
    if (!places.touches(without_edge(image.matrix.map_bounds({0, 0, 1, 1})))) continue;
    const auto& content = scan.containers[image.container].content;
    if (!image.id && is_plain_colour(content.operations()[image.op_index])) continue;
    if (image.id) {
      to_blank.insert(*image.id);
    } else {
      editor_of(image.container).replace(image.op_index, {});
    }
    losses.emplace(image.container, image.op_index);
  }
}

void remove_descriptions(const Document& document, const Page& page, const Scan& scan,
                         const Losses& losses, const search_redact::TextMatcher* matcher,
                         EditorOf editor_of, Descriptions& elsewhere) {
  // Parents come before their children.
  std::vector<bool> encloses = sequences_around(document, scan, losses, elsewhere.items);
  const auto right_texts = texts_to_put_right(scan, losses, encloses);
  for (const auto& entry : right_texts) encloses[entry.first] = true;
  for (size_t i = encloses.size(); i-- > 0;) {
    const MarkedContent& marked = scan.marked_content[i];
    if (!encloses[i] && !(matcher && tells_match(*matcher, marked.properties, elsewhere))) continue;
    if (marked.parent) encloses[*marked.parent] = true;

    const auto& container = scan.containers[marked.container];
    if (is_of_document(marked.properties)) {
      elsewhere.property_lists.emplace(marked.properties.dict(), marked.properties);
    } else if (const auto keys = description_keys(marked.properties); !keys.empty()) {
      Operation operation = container.content.operations()[marked.op_index];
      auto* written = operation.operands.back().get_if<Dictionary>();
      for (const std::string_view key : keys) written->remove(key);
      if (const auto text = right_texts.find(i); text != right_texts.end() && text->second) {
        written->set("ActualText", tavorine_morsane::text_string(*text->second));
      }
      editor_of(marked.container).replace(marked.op_index, {std::move(operation)});
    }

    if (const auto mcid = marked.properties["MCID"].integer()) {
      const ContentItem item = ContentItem::sequence(document.lookup(container.id), *mcid);
      elsewhere.items.insert(item);
      // A form without a key of its own may be using the page's numbers.
      if (!item.is_by_key) {
        elsewhere.items.insert(ContentItem::sequence(document.lookup(page.id), *mcid));
      }
    }
  }
}

}  // namespace pdf_redact
