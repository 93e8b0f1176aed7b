/*
 * Works out, page by page, what a redaction takes out of a document, without changing the document
 * itself. A search finds its own areas and a cover is given them; both choose glyphs for each
 * layer of the page and hand them to plan_page, which adds one entry to the shared plan. There,
 * edits collect in one map of editors per layer, and changed masks and forms become new variants
 * under new names, from the innermost outwards, until only the layer's own stream is left to
 * change. Finishing comes last, after the pages, as it completes their annotations and moves the
 * plan out.
 */
#include "edit/pdf-redact/plan/planner.h"

#include <algorithm>

#include "base/support/utf.h"
#include "base/support/work.h"
#include "edit/pdf-manip/object_graph.h"
#include "edit/pdf-redact/plan/annotation_texts.h"
#include "edit/pdf-redact/plan/copies.h"
#include "edit/pdf-redact/plan/neighbours.h"
#include "edit/pdf-redact/plan/occurrences.h"
#include "edit/pdf-redact/plan/overlay.h"
#include "edit/pdf-redact/plan/shapes.h"
#include "edit/pdf-redact/stubs.h"

namespace pdf_redact {
namespace {

using pdf_manip::text_run::Code;
using pdf_manip::text_run::Glyph;
using Role = ResourceGraph::Role;

// Added on each side of a match, so a core of 10 by 8 is painted as 12 by 10. Glyphs and images
// still go by the core.
constexpr double kPadding = 1;
constexpr std::string_view kVariantPrefix = "Redacted";

std::vector<Rect> rects_of(std::span<const RedactArea> areas) {
  std::vector<Rect> rects(areas.size());
  std::ranges::transform(areas, rects.begin(), &RedactArea::rect);
  return rects;
}

// A rectangle without size. Testing against it asks whether something reaches the centre, where a
// test against the whole box would also catch what merely grazes its edge.
Rect middle_of(const Rect& rect) { return Rect::spanning(rect.center(), rect.center()); }

// Even what is clipped away.
Choice covered_glyphs(const Scan& scan, const AreaIndex& areas) {
  Choice chosen(scan.glyphs.size());
  for (size_t i = 0; i < chosen.size(); ++i) {
    // The centre of the cell decides, so a glyph of which an area covers only a small part stays.
    chosen[i] = areas.contains(scan.cell_in_line(scan.glyphs[i]).center());
  }
  return chosen;
}

// The end of a long text may be clipped away, as in a spreadsheet, and lie on what stands beside
// it.
std::optional<Rect> seen_cell(const Scan& scan, const Glyph& glyph) {
  return scan.seen_part(scan.cell_in_line(glyph), glyph);
}

// Only adds to the choice and never takes a glyph out of it. A glyph with no seen part is left as
// it was.
void choose_seen_glyphs(const Scan& scan, const AreaIndex& places, Choice& chosen) {
  for (size_t i = 0; i < chosen.size(); ++i) {
    if (chosen[i]) continue;
    const auto cell = seen_cell(scan, scan.glyphs[i]);
    chosen[i] = cell && places.contains(cell->center());
  }
}

// Blanks give no middle, so a link that reaches no more than a removed space beside it does not
// lose its address for that.
void add_middles_of_letters(const Scan& scan, const Choice& chosen, std::vector<Rect>& middles) {
  for (size_t i = 0; i < chosen.size(); ++i) {
    if (!chosen[i] || scan.glyphs[i].code->is_blank) continue;
    if (const auto cell = seen_cell(scan, scan.glyphs[i])) middles.push_back(middle_of(*cell));
  }
}

// The operation must have an operand. If the last one is no name, the result is empty.
std::string_view name_in(const Operation& operation) {
  return operation.operands.back().as_name().value_or(std::string_view());
}

// The dictionary of resources in which a container finds this name.
Lookup resources_naming(const Document& document, const Page& page, const Scan& scan,
                        uint32_t container, std::string_view category, std::string_view name) {
  // Goes outwards from the container to those that draw it, as a form may leave its resources to
  // them. The page's own dictionary is returned without a check for the name, so callers have to
  // deal with a failed lookup.
  for (std::optional i = container; i; i = scan.containers[*i].parent) {
    const Lookup own = document.lookup(scan.containers[*i].id)["Resources"][category];
    if (own[name]) return own;
  }
  return document.lookup(page.id).inherited("Resources")[category];
}

}  // namespace

// The lambda holds `replaced_maps` by reference, so the maps must outlive the extractor.
// `unshown_` is given the extractor and the plan, and so has to stay declared after both.
Planner::Planner(const Document& document, std::shared_ptr<const pdf_manip::PageTree> pages,
                 const tavorine_forms::FieldIndex& fields, const ReplacedMaps& replaced_maps,
                 const search_redact::TextMatcher* matcher)
    : document_(document),
      fields_(fields),
      matcher_(matcher),
      extractor_(
          document, std::move(pages),
          [&replaced_maps](const Lookup& font) { return map_behind_stub(font, replaced_maps); }),
      unshown_(document, matcher, extractor_, plan_) {}

// Goes over the layers first, then over the annotations, whose texts can add further cores, and
// only then plans the page. What is left to say of the annotations is filled in afterwards, since
// plan_page makes their entries.
Result<Findings> Planner::search(const Page& page, const RedactArea& style) {
  TRY_ASSIGN(auto layers, extractor_.scan_page(page));
  for (Layer& layer : layers) unite_clips_of_copies(layer.scan);
  Findings findings;
  std::vector<Choice> chosen;
  std::vector<Rect> cores;
  size_t parts_of_numbers = 0;                  // among the cores
  std::unordered_set<size_t> matched;           // annotations
  std::unordered_map<size_t, size_t> shown_by;  // annotations
  for (const Layer& layer : layers) {
    TRY_ASSIGN(Occurrences found, find_occurrences(*matcher_, extractor_, page, layer.scan));
    findings.matches += found.count;
    plan_.has_misnomers |= found.has_misnomers;
    // The flag holds for the layer as a whole, so all its boxes count as parts of numbers or none
    // does.
    if (found.are_parts_of_numbers) parts_of_numbers += found.boxes.size();
    if (layer.annotation) {
      shown_by[*layer.annotation] = found.count;
      if (std::ranges::count(found.glyphs, true) > 0) matched.insert(*layer.annotation);
    }
    // Comes before the hidden copies are chosen, so that it goes by the glyphs of the matches
    // themselves.
    note_telling_maps(layer.scan, found.glyphs);
    choose_hidden_copies(layer.scan, found.glyphs);
    chosen.push_back(std::move(found.glyphs));
    cores.insert(cores.end(), found.boxes.begin(), found.boxes.end());
  }
  const std::vector<Lookup> annotations = document_.lookup(page.id)["Annots"].elements();
  std::vector<bool> losing_text(annotations.size());
  for (size_t i = 0; i < annotations.size(); ++i) {
    const Lookup& annotation = annotations[i];
    // Some viewers find the field even from a widget that does not name it.
    const auto* field = annotation["Parent"] || annotation["T"] ? nullptr : field_of(annotation);
    const Lookup above = field ? document_.lookup(field->object_ids.front()) : annotation;
    const auto hides_match = [&](const std::string& text) {
      // An annotation that has no layer counts as showing 0. If a value holds 3 matches and the
      // appearance shows 2, then 3 > 2 and the text has to go; with 3 shown it can stay.
      return matcher_->count_in(text) > shown_by[i];
    };
    // Rich text is read too roughly to be counted.
    losing_text[i] = matched.contains(i)
                         ? hides_match(value_of_text_field(annotation, above))
                         : std::ranges::any_of(texts_to_draw(annotation, above), hides_match);
    if (!losing_text[i]) continue;
    ++findings.matches;
    ++plan_.annotation_texts_removed;
    // Without a place that can be painted, the match is still counted and its text still goes, but
    // no area is made for it.
    const auto place = pdf_manip::visible_rect(annotations[i]);
    if (place && is_paintable(*place)) cores.push_back(*place);
  }
  for (size_t i = 0; i < layers.size(); ++i) {
    const auto annotation = layers[i].annotation;
    // The new appearance may not keep part of a value that is removed, so every glyph of this
    // layer goes, whether it matched or not.
    if (annotation && losing_text[*annotation]) chosen[i].assign(chosen[i].size(), true);
  }

  support::spend_memory(4 * sizeof(RedactArea) * cores.size());
  std::vector<RedactArea> areas;
  for (const Rect& core : cores) {
    findings.areas.push_back(core.inflated(kPadding, kPadding));
    areas.push_back({page.number, findings.areas.back(), style.color, style.label});
  }
  TRY(plan_page(page, layers, std::move(chosen), cores, std::move(areas)));
  for (size_t i = 0; i < annotations.size(); ++i) {
    AnnotationPlan& annotation = plan_.pages.back().annotations[i];
    annotation.loses_text = losing_text[i];
    if (annotation.loses_text) unshown_.empty_appearances(annotations[i], matched.contains(i));
    annotation.has_match = annotation.loses_text || matched.contains(i);
    annotation.loses_address |= matcher_->is_in_any_address(addresses_of(annotations[i]));
    // The comment is searched only if nothing has condemned it yet. So an annotation that is
    // already counted for its text does not count again, and one that loses its comment is not
    // searched for its author.
    if (annotation.has_match || annotation.loses_comment) continue;
    const Comment comment = comment_of(annotations[i]);
    annotation.loses_comment = matcher_->is_in_any(comment.texts);
    annotation.loses_author = !annotation.loses_comment && matcher_->is_in_any(comment.authors);
    if (!annotation.loses_comment && !annotation.loses_author) continue;
    ++findings.matches;
    ++plan_.annotation_texts_removed;
  }
  plan_.has_finds |= findings.matches > 0;
  // With 3 cores of which 2 are parts of numbers, 3 > 2 tells that a whole match is there. Places
  // of annotations that lose their text are among the cores too and count as whole.
  plan_.has_whole_match |= cores.size() > parts_of_numbers;
  return findings;
}

Result<> Planner::cover(const Page& page, std::vector<RedactArea> areas) {
  TRY_ASSIGN(const auto layers, extractor_.scan_page(page));
  // The cores are the areas themselves, with no padding. They are copied out here because the
  // areas are moved away below.
  const std::vector<Rect> cores = rects_of(areas);
  const AreaIndex index(cores);
  std::vector<Choice> chosen;
  for (const Layer& layer : layers) chosen.push_back(covered_glyphs(layer.scan, index));
  plan_.has_finds |= !areas.empty();
  return plan_page(page, layers, std::move(chosen), cores, std::move(areas));
}

// Expects one choice per layer, in the order of the layers. `cores` may be empty, as when a search
// finds nothing; the page still gets its entry, and its descriptions are still searched.
Result<> Planner::plan_page(const Page& page, const std::vector<Layer>& layers,
                            std::vector<Choice> chosen, std::span<const Rect> cores,
                            std::vector<RedactArea> areas) {
  const AreaIndex core_index(cores);
  // Built before spare_neighbours is handed the areas and before they move into the plan, so
  // comments are judged by the areas as they came in.
  const AreaIndex area_index(rects_of(areas));
  // Starts with the centres of the cores. The loop appends those of the chosen letters of all
  // layers, so the index of middles can only be built after it.
  std::vector<Rect> middles(cores.size());
  std::ranges::transform(cores, middles.begin(), middle_of);
  for (size_t i = 0; i < layers.size(); ++i) {
    if (!cores.empty()) choose_seen_glyphs(layers[i].scan, core_index, chosen[i]);
    add_middles_of_letters(layers[i].scan, chosen[i], middles);
  }
  const AreaIndex middle_index(middles);
  // What is removed goes by the whole boxes.
  if (matcher_) spare_neighbours(layers[0].scan, chosen[0], cores, areas);

  const Lookup dict = document_.lookup(page.id);
  // This reference stays good only while no other page is added to the plan.
  PagePlan& planned = plan_.pages.emplace_back(PagePlan{.id = page.id, .areas = std::move(areas)});
  planned.resources = plan_.graph.add(dict.inherited("Resources"), Role::Resources, page);
  for (const Lookup& annotation : dict["Annots"].elements()) {
    support::spend_memory(sizeof planned.annotations[0]);
    const auto rect = annotation["Rect"].rect();
    planned.annotations.push_back(
        {.appearances = plan_.graph.add(annotation["AP"], Role::Appearances, page),
         .loses_comment = rect && area_index.touches(*rect),
         // Its edges can touch the lines above and below.
         .loses_address =
             rect && (middle_index.touches(*rect) || core_index.contains(rect->center()))});
  }

  for (size_t i = 0; i < layers.size(); ++i) {
    const auto& [annotation, scan] = layers[i];
    unshown_.note_shown(scan);
    Editors editors;
    if (!planned.areas.empty()) {
      plan_.shown_texts.note(scan, chosen[i]);
      // Masks, edits and variants share one map of editors. Each step takes up the editor that an
      // earlier one began for a container, so no change is lost. The variants must come last, as
      // they take the forms out of the map.
      TRY(clean_masks(page, scan, core_index, editors));
    }
    // Annotations show above the boxes.
    plan_.text_ops_removed +=
        edit(page, scan, chosen[i], core_index, annotation ? AreaIndex({}) : area_index, editors);
    TRY(draw_variants(page, scan, editors));
    // An unchanged appearance needs nothing. A page with areas goes on even if nothing in it
    // changed, because the boxes follow its content and need to know what that leaves open.
    if (editors.empty() && (annotation || planned.areas.empty())) continue;

    // Of the containers only the layer's own, number 0, can be left by now. If it was not changed,
    // this starts from its content as it is.
    ContentEditor& root = editors.try_emplace(0, scan.containers[0].content).first->second;
    if (annotation) {
      AnnotationPlan& changed = planned.annotations[*annotation];
      changed.shown = variant_of(page, scan.containers[0].id, Role::Drawing, root);
      changed.shown_state = pdf_manip::shown_state(dict["Annots"].at(*annotation));
    } else if (!root.operations().empty()) {
      // Has to run before the encoding, since it also removes operators from the content.
      planned.closing = balance(root);
      planned.content =
          pdf_manip::content_editor::compressed_stream({}, root.encode_without_comments());
    }
  }
  return {};
}

// Some producers give the text of a whole word or line to one of its glyphs.
void Planner::note_telling_maps(const Scan& scan, const Choice& matched) {
  for (size_t i = 0; i < matched.size(); ++i) {
    const auto& code = *scan.glyphs[i].code;
    // Each code is looked at once, however many glyphs show it. Only a text of two or more code
    // points that holds a match by itself goes on, such as a code that stands for all of \"total\"
    // when that word is searched.
    if (!matched[i] || !matched_codes_.insert(&code).second ||
        support::count_code_points(code.text) < 2 || !matcher_->is_in_glyph(code.text)) {
      continue;
    }
    const auto& font = *scan.show_of(scan.glyphs[i]).state.font;
    const Lookup map = font.dict()["ToUnicode"];
    // The plan keeps these by the id of the map, so a map without one is passed over.
    if (!map.stream() || !map.id() || plan_.telling_maps.contains(*map.id()) || is_stub(map)) {
      continue;
    }
    // Where its codes cannot be told, the page is going to be refused.
    const auto codes = codes_of_map(font.dict(), "");
    if (!codes) continue;
    auto& texts = plan_.telling_maps[*map.id()];
    for (const tounicode::SourceCode other : codes->codes) {
      ByteVector bytes;
      Code{.value = other.value, .length = other.length}.append_to(bytes);
      add_stated_text(font, font.read_code(bytes), texts);
    }
    // The matched code was read along with the others. It goes here, with any other whose text
    // holds a match, so that what is kept tells none.
    std::erase_if(texts, [&](const auto& entry) { return matcher_->is_in_glyph(entry.second); });
  }
}

// Text comes first and is counted before images and shapes add to the same losses: with 3 text
// operations and 2 images lost, it returns 3. Descriptions come last, as they are judged by the
// losses of all three.
size_t Planner::edit(const Page& page, const Scan& scan, const Choice& chosen,
                     const AreaIndex& places, const AreaIndex& boxes, Editors& editors) {
  const auto editor_of = [&](uint32_t container) -> ContentEditor& {
    return editors.try_emplace(container, scan.containers[container].content).first->second;
  };
  Losses losses;
  remove_text(scan, chosen, editor_of, losses);
  const size_t text_ops = losses.size();
  remove_images(scan, places, editor_of, plan_.images, losses);
  remove_shapes(scan, places, boxes, editor_of, losses);
  remove_descriptions(document_, page, scan, losses, matcher_, editor_of, plan_.descriptions);
  return text_ops;
}

// The same mask may serve elsewhere too, where nothing covers it. So the changed one is chosen by a
// new graphics state under a new name.
Result<> Planner::clean_masks(const Page& page, const Scan& scan, const AreaIndex& places,
                              Editors& editors, std::vector<ObjectId> outer) {
  // Beyond this no viewer draws, nor a mask within itself.
  constexpr size_t kMaxDepth = 64;
  constexpr uint64_t kWorkPerMask = 3000;
  if (outer.size() == kMaxDepth) return {};
  for (const auto& mask : scan.masks) {
    support::spend_work(kWorkPerMask);
    // Skips a mask that is being cleaned further out, which would otherwise lead back to itself
    // until the depth runs out.
    if (std::ranges::count(outer, mask.group) != 0) continue;
    const auto& user = scan.containers[mask.container];
    TRY_ASSIGN(const Scan drawn, extractor_.scan_stream(page, mask.group, user.id, mask.matrix));
    Editors changed;
    outer.push_back(mask.group);
    // Masks inside this one come first. A change in one of them replaces a `gs` in this scan,
    // which makes this mask count as changed as well.
    TRY(clean_masks(page, drawn, places, changed, outer));
    outer.pop_back();
    Choice chosen(drawn.glyphs.size());
    if (matcher_) {
      TRY_ASSIGN(Occurrences found, find_occurrences(*matcher_, extractor_, page, drawn));
      chosen = std::move(found.glyphs);
    }
    // The areas apply inside the mask too, on top of its own matches, as its matrix puts its
    // glyphs in their place on the page.
    choose_seen_glyphs(drawn, places, chosen);
    // The returned count is dropped, so text lost in masks does not add to the plan's
    // `text_ops_removed`.
    edit(page, drawn, chosen, places, AreaIndex({}), changed);
    TRY(draw_variants(page, drawn, changed));
    if (changed.empty()) continue;

    const std::string_view name = name_in(user.content.operations()[mask.op_index]);
    const Lookup states =
        resources_naming(document_, page, scan, mask.container, "ExtGState", name);
    const auto names = plan_.graph.add(states, Role::Entries, page);
    const auto state = plan_.graph.add(states[name], Role::Inner, page);
    const auto soft_mask = plan_.graph.add(states[name]["SMask"], Role::Inner, page);
    if (!names || !state || !soft_mask) {
      return fail(tavorine_extract::ExtractError::unreadable(
          page.number, "it uses a mask that its resources do not name"));
    }
    // Builds the chain from the inside: the new group goes into a new soft mask as `G`, that into
    // a new graphics state as `SMask`, and that into the resources under a new name, which the
    // `gs` then uses. After draw_variants a map that is not empty holds container 0, so `at(0)`
    // finds it.
    const auto group = variant_of(page, mask.group, Role::Drawing, changed.at(0));
    const auto variant =
        plan_.graph.add_variant(*state, "SMask", plan_.graph.add_variant(*soft_mask, "G", group));
    const std::string& new_name = name_of_variant(variant);
    plan_.graph.link(*names, new_name, variant);
    editors.try_emplace(mask.container, user.content)
        .first->second.replace(mask.op_index, {{"gs", {Name(new_name)}}});
  }
  return {};
}

// A form may be drawn elsewhere too, on this page or another, where nothing covers it. So the
// changed one is a new form under a new name, which in turn changes the container that draws it.
Result<> Planner::draw_variants(const Page& page, const Scan& scan, Editors& editors) {
  // Takes the highest index first, as forms come after the containers that draw them. If 5 is
  // drawn by 2 and 2 by 0, then 5 changes 2, 2 changes 0, and the loop ends with only 0 left.
  while (!editors.empty() && editors.rbegin()->first != 0) {
    const auto changed = editors.extract(std::prev(editors.end()));
    const auto& form = scan.containers[changed.key()];
    const auto& parent = scan.containers[*form.parent];
    const Operation& drawing = parent.content.operations()[form.parent_op_index];
    const Lookup x_objects =
        resources_naming(document_, page, scan, *form.parent, "XObject", name_in(drawing));

    const auto variant = variant_of(page, form.id, Role::Form, changed.mapped());
    const std::string& name = name_of_variant(variant);
    const auto names = plan_.graph.add(x_objects, Role::XObjects, page);
    if (!names) {
      return fail(tavorine_extract::ExtractError::unreadable(
          page.number, "it draws a form that its resources do not name"));
    }
    plan_.graph.link(*names, name, variant);
    // Keeps the parent's editor if it has one, so that its own edits and those for several of its
    // forms add up.
    editors.try_emplace(*form.parent, parent.content)
        .first->second.replace(form.parent_op_index, {{"Do", {Name(name)}}});
  }
  return {};
}

ResourceGraph::Index Planner::variant_of(const Page& page, ObjectId stream, Role role,
                                         const ContentEditor& content) {
  const Lookup original = document_.lookup(stream);
  // Whatever describes the original stream as a whole may tell what it has lost, so that is noted
  // with each variant.
  plan_.descriptions.items.insert(ContentItem::whole(original));
  support::ByteVector encoded = content.encode_without_comments();
  constexpr size_t kBytesPerVariant = 1024;
  support::spend_memory(kBytesPerVariant + encoded.size());
  return plan_.graph.add_variant(plan_.graph.add(original, role, page).value(), std::move(encoded));
}

// One name serves wherever the variant is drawn, so it must be new to the whole document.
const std::string& Planner::name_of_variant(ResourceGraph::Index variant) {
  // Walks the whole document, so it is put off until the first variant needs a name and then done
  // once. Only keys with the prefix can clash.
  if (!names_in_use_) {
    names_in_use_.emplace();
    pdf_manip::for_each_dictionary(document_, [&](const Dictionary& dict) {
      for (const auto& [key, value] : dict) {
        if (key.view().starts_with(kVariantPrefix)) names_in_use_->emplace(key.view());
      }
    });
  }
  std::string& name = variant_names_[variant];
  // A variant that has its name keeps it. If the document uses Redacted1 and Redacted2, the first
  // variant becomes Redacted3; the counter never goes back, so no two variants share a name.
  while (name.empty() || names_in_use_->contains(name)) {
    name = std::string(kVariantPrefix) + std::to_string(++last_name_);
  }
  return name;
}

const tavorine_forms::FieldParts* Planner::field_of(const Lookup& annotation) const {
  return annotation.id() ? fields_.find(*annotation.id()) : nullptr;
}

void Planner::note_matched_annotations(PagePlan& page) {
  const Lookup annotations = document_.lookup(page.id)["Annots"];
  for (size_t i = 0; i < page.annotations.size(); ++i) {
    AnnotationPlan& annotation = page.annotations[i];
    // Relies on the unshown streams having been searched. An annotation can match through an
    // appearance that is not shown, and its field and comment then go the same way as for a shown
    // one.
    annotation.has_match |=
        unshown_.had_any_match() &&
        std::ranges::any_of(pdf_manip::appearance_streams(annotations.at(i)),
                            [&](ObjectId id) { return unshown_.had_match(id); });
    const auto* field = annotation.has_match ? field_of(annotations.at(i)) : nullptr;
    if (field) plan_.fields.insert(field);
    annotation.loses_comment |= annotation.has_match;
    if (annotation.loses_comment || annotation.loses_address) {
      plan_.descriptions.items.insert(ContentItem::whole(annotations.at(i)));
    }
  }
}

// The unshown streams come first, because the notes on annotations ask which of them had a match.
// The plan is moved out, so the planner is of no use afterwards.
Result<Plan> Planner::finish() && {
  TRY(unshown_.remove_matches());
  for (PagePlan& page : plan_.pages) note_matched_annotations(page);
  for (const ObjectId image : plan_.images) {
    plan_.descriptions.items.insert(ContentItem::whole(document_.lookup(image)));
  }
  plan_.matcher = matcher_;
  return std::move(plan_);
}

}  // namespace pdf_redact
