/*
 * Carries edited text from a page's changed containers into the document, in two phases. For a
 * page, add works from the innermost changed form out to the page, gathers stream copies, resource
 * names and annotations to adjust, and leaves the document alone. Until write runs, copies refer
 * to one another by their index in copies_, where a form stands after those that it draws. That
 * order lets write turn indexes into object ids in one pass, then fix annotations, resources and
 * page contents. Equal copies and compatible page resources are shared across pages through
 * known_copies_ and last_resources_.
 */
#include "edit/pdf-manip/text_edit/new_contents.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <ranges>

#include "base/support/digest.h"
#include "base/support/work.h"
#include "edit/pdf-manip/appearances.h"
#include "model/morsane/writer.h"

namespace pdf_manip::text_edit {
namespace {

using content_editor::ContentEditor;
using geometry::Rect;
using text_run::Container;
using text_run::Scan;

// By which its container draws the form.
std::string name_of(const Scan& scan, const Container& form) {
  // Needs a container with a parent, so never the page itself, which is container 0. The name is
  // the operand of the operation in the parent that draws the form; it is empty if that operand is
  // no name.
  const auto operations = scan.containers[*form.parent].content.operations();
  const auto* name = operations[form.parent_op_index].operand().get_if<Name>();
  return name ? std::string(name->view()) : std::string();
}

// The /BBox with room for what takes the place of text that was wholly seen in it. Browsers draw
// half-transparent text in forms just as large as it.
std::optional<Rect> grown_box(const Lookup& form, const geometry::Affine& matrix,
                              std::span<const PageChange::Place> places) {
  constexpr double kTolerance = 0.01;
  const auto box = form["BBox"].rect();
  const auto to_form = matrix.inverse();
  if (!box || !to_form) return std::nullopt;
  // At each place on a page, and on each page, the same edit is to give the same box.
  const auto rounded = [](double value) { return std::round(value * 100) / 100; };
  // The slack lets text that touches the edge, or passes it by a rounding error, still count as
  // inside.
  const Rect seen = box->inflated(kTolerance, kTolerance);
  Rect grown = *box;
  for (const auto& [_, before, after] : places) {
    const Rect next = to_form->map_bounds(after);
    // Text that the old box already cut off stays cut off, since growing the box for it could
    // reveal what was hidden. A box that is not finite would spoil the union.
    if (!seen.contains(to_form->map_bounds(before)) || !next.is_finite()) continue;
    if (seen.contains(next)) continue;
    // Rounding moves an edge by at most 0.005, less than the tolerance: 200.1267 becomes 200.13,
    // and 200.1249 becomes 200.12.
    grown = grown.unite({rounded(next.x0), rounded(next.y0), rounded(next.x1), rounded(next.y1)});
  }
  // An unchanged box gives nothing, so that the copy keeps the /BBox it has.
  return grown == *box ? std::nullopt : std::optional(grown);
}

Dictionary copy_of(const Lookup& dict) { return dict.dict() ? *dict.dict() : Dictionary(); }

// The annotations of a page, by the form that each shows.
std::multimap<ObjectId, size_t> annotations_by_form(const Lookup& page) {
  constexpr uint64_t kWorkPerAnnotation = 1000;
  std::multimap<ObjectId, size_t> found;
  const std::vector<Lookup> annotations = page["Annots"].elements();
  support::spend_work(kWorkPerAnnotation * annotations.size());
  for (size_t i = 0; i < annotations.size(); ++i) {
    // The index is the position in /Annots, by which write finds the annotation again, so that
    // array must keep its order until then.
    if (const auto shown = shown_appearance(annotations[i])) found.emplace(shown->stream, i);
  }
  return found;
}

// Whether a form drawn with this matrix lies where the annotation does.
bool covers(const Lookup& annotation, const Lookup& form, const geometry::Affine& matrix) {
  constexpr double kTolerance = 1;
  constexpr uint64_t kWorkPerAnnotation = 500;
  support::spend_work(kWorkPerAnnotation);
  const Rect box = matrix.map_bounds(form["BBox"].rect().value_or(Rect()));
  const Rect place = annotation["Rect"].rect().value_or(Rect());
  // Containment both ways means that no edge is off by more than the tolerance. A form from 0 to
  // 100 matches a place from 0.5 to 100.8, but not one from 0 to 102.
  return box.inflated(kTolerance, kTolerance).contains(place) &&
         place.inflated(kTolerance, kTolerance).contains(box);
}

}  // namespace

// Chooses resource names for the copies that a page draws.
class NewContents::FormNames {
 public:
  // Notes the names under which unchanged forms go on being drawn; a copy must not take these
  // over. Starts at 1 because the page has no parent.
  FormNames(const Scan& scan, const std::set<uint32_t>& copied) : scan_(scan) {
    for (uint32_t i = 1; i < scan.containers.size(); ++i) {
      const Container& form = scan.containers[i];
      if (!copied.contains(i)) {
        kept_.emplace(scan.holder_of_resources(*form.parent), name_of(scan, form));
      }
    }
  }

  // The copy takes the name of the original, or a new one if that is still drawn there.
  const std::string& choose(const Container& form, CopyIndex copy) {
    // A form is looked up in the resources of this holder, which need not be the container that
    // draws it, so names must be unique for each holder.
    const uint32_t holder = scan_.holder_of_resources(*form.parent);
    std::string name = name_of(scan_, form);
    auto& names = names_[holder];
    // If two draws of "Fm1" lead to copies 0 and 1, copy 0 takes "Fm1", the try_emplace for copy 1
    // finds it taken, and copy 1 goes on to a new name.
    if (!kept_.contains({holder, name})) {
      const auto named = names.try_emplace(std::move(name), copy).first;
      if (named->second == copy) return named->first;
    }
    // Remembered, so that a copy drawn several times from one holder gets a single new name, and
    // the loop below is skipped from the second time on.
    std::string& new_name = new_names_[{holder, copy}];
    // With two names given out, the first try is "TvX3". Names that the resources already have are
    // passed over, as they would hide an existing form.
    for (size_t number = names.size() + 1; new_name.empty(); ++number) {
      name = fmt::format("TvX{}", number);
      if (scan_.containers[holder].fonts.resource("XObject", name)) continue;
      if (names.try_emplace(name, copy).second) new_name = std::move(name);
    }
    return new_name;
  }

  // Those that the container's resources are to have.
  std::map<std::string, CopyIndex> take(uint32_t container) { return std::move(names_[container]); }

  // By which the page's own resources have to name what they did.
  std::set<std::string> kept_by_page() const {
    std::set<std::string> names;
    for (const auto& [holder, name] : kept_) {
      if (holder == 0) names.insert(name);
    }
    return names;
  }

 private:
  const Scan& scan_;
  // By the container that has the resources.
  std::set<std::pair<uint32_t, std::string>> kept_;
  std::map<uint32_t, std::map<std::string, CopyIndex>> names_;
  std::map<std::pair<uint32_t, CopyIndex>, std::string> new_names_;
};

// Pages with the same old dictionary share one entry unless a name would mean two things. If one
// page maps "Fm1" to a copy while another still draws the original "Fm1", they need separate
// entries; that is why kept names are checked in both directions.
size_t NewContents::add_resources(const Dictionary* old, Names names,
                                  std::set<std::string> kept_forms) {
  const auto agree = [](const auto& known, const auto& others) {
    return std::ranges::all_of(others, [&](const auto& entry) {
      const auto same = known.find(entry.first);
      return same == known.end() || same->second == entry.second;
    });
  };
  const auto name_any = [](const auto& forms, const std::set<std::string>& kept) {
    return std::ranges::any_of(forms,
                               [&](const auto& entry) { return kept.contains(entry.first); });
  };
  // A page without a dictionary never shares. Dictionaries are told apart by address, so the
  // document must stay as it is between calls of add.
  if (const auto last = last_resources_.find(old); old && last != last_resources_.end()) {
    PageResources& known = resources_[last->second];
    if (agree(known.names.fonts, names.fonts) && agree(known.names.forms, names.forms) &&
        !name_any(known.names.forms, kept_forms) && !name_any(names.forms, known.kept_forms)) {
      // Names in both maps have equal values by now, so it does not matter that merge leaves those
      // behind.
      known.names.fonts.merge(names.fonts);
      known.names.forms.merge(names.forms);
      known.kept_forms.merge(kept_forms);
      return last->second;
    }
  }
  resources_.push_back({std::move(names), std::move(kept_forms)});
  // Later pages are compared with this newest entry only, not with older ones for the same
  // dictionary.
  last_resources_[old] = resources_.size() - 1;
  return resources_.size() - 1;
}

// Content is null when the form itself needs no new operations, as when a copy inside it could
// take the original's name. Then only its resources, and perhaps its box, differ.
NewContents::CopyIndex NewContents::add_copy(const Container& form, const ContentEditor* content,
                                             std::span<const PageChange::Place> places,
                                             Names names) {
  constexpr uint64_t kWorkPerByte = 4;
  constexpr uint64_t kWorkPerPlace = 100;
  constexpr size_t kBytesPerCopy = 1024;
  const Lookup original = document_.lookup(form.id);
  const auto box = grown_box(original, form.matrix, places);
  ByteVector written_box;
  if (box) tavorine_morsane::writer::write_object(written_box, *box);
  ByteVector encoded = content ? content->encode() : ByteVector();
  support::spend_work(kWorkPerByte * encoded.size() + kWorkPerPlace * places.size());
  auto digest = support::digest(support::DigestAlgorithm::Sha256, {encoded, written_box});
  // The index is claimed before the copy exists, so nothing else may be put into copies_ until the
  // push_back below. The names are part of the key because equal streams can draw different copies
  // through them.
  const auto [known, is_new] =
      known_copies_.try_emplace({form.id, std::move(digest), names}, copies_.size());
  if (!is_new) return known->second;

  Stream stream = *original.stream();
  if (content) {
    // Only the data is new; the original's dictionary goes along and is adjusted afterwards.
    stream = content_editor::compressed_stream(std::move(stream.dict), std::move(encoded));
  }
  if (box) stream.dict.set("BBox", *box);
  support::spend_memory(kBytesPerCopy + stream.content().size());
  copies_.push_back({form.id, std::move(stream), std::move(names)});
  return known->second;
}

void NewContents::add(const PageText& page, const PageChange& change, FontChoice& fonts) {
  const Scan& scan = page.scan();
  auto contents = change.write(fonts);
  // A page without changes leaves no entry, which keeps is_empty true.
  if (contents.empty()) return;

  std::set<uint32_t> edited;
  std::set<uint32_t> changed;  // with the containers around
  for (const auto& [container, _] : contents) {
    edited.insert(container);
    // Climbs to the page and stops early at a container already noted, as those around it are
    // noted too. An edit in 5, inside 2, gives 0, 2 and 5; another in 7, also inside 2, adds just
    // 7.
    for (std::optional i = container; i && changed.insert(*i).second;) {
      i = scan.containers[*i].parent;
    }
  }
  std::map<uint32_t, std::vector<PageChange::Place>> places;
  for (const PageChange::Place& place : change.places()) places[place.container].push_back(place);

  Page& result = pages_.emplace_back();
  const Lookup page_dict = document_.lookup(page.id());
  // The page is among the changed containers, so more than one means that some form is copied.
  // Otherwise the annotations need not be looked at.
  const auto annotations =
      changed.size() > 1 ? annotations_by_form(page_dict) : std::multimap<ObjectId, size_t>();
  FormNames names(scan, changed);
  // Forms come after what draws them.
  for (const uint32_t i : std::views::reverse(changed)) {
    // The set is sorted, so the page comes last, and is dealt with after the loop.
    if (i == 0) break;
    const Container& form = scan.containers[i];
    const auto content = contents.find(i);
    // Already holds the places from changed forms inside this one, which were handled before it.
    const std::vector<PageChange::Place> places_inside = std::move(places[i]);
    const CopyIndex copy = add_copy(form, content == contents.end() ? nullptr : &content->second,
                                    places_inside, {fonts.added_names(page, i), names.take(i)});
    if (edited.contains(i)) result.copies_with_new_text.push_back(copy);
    const auto [first, last] = annotations.equal_range(form.id);
    for (auto shown = first; shown != last; ++shown) {
      const Lookup annotation = page_dict["Annots"].at(shown->second);
      // The same appearance can be drawn in several spots, so position decides which annotation
      // belongs to this draw.
      if (!covers(annotation, document_.lookup(form.id), form.matrix)) continue;
      result.leftovers.push_back({shown->second, copy, form.matrix});
    }

    const std::string& name = names.choose(form, copy);
    // Under a new name, the parent's drawing operation must change too. This gives the parent
    // content to write when its turn comes, yet does not add it to `edited`, so it is not reported
    // as showing new text.
    if (name != name_of(scan, form)) {
      contents.try_emplace(*form.parent, scan.containers[*form.parent].content)
          .first->second.replace(form.parent_op_index, {{"Do", {Name(name)}}});
    }
    auto& places_around = places[*form.parent];
    // A form around this one clips it as well, so its box may have to grow for the same text.
    places_around.insert(places_around.end(), places_inside.begin(), places_inside.end());
  }
  result.number = page.number();
  result.id = page.id();
  if (Names added{fonts.added_names(page, 0), names.take(0)}; !added.is_empty()) {
    result.resources = add_resources(page_dict.inherited("Resources").dict(), std::move(added),
                                     names.kept_by_page());
  }
  result.shows_new_text = edited.contains(0);
  // Present if text on the page itself changed, or if a form that it draws got a new name.
  if (const auto content = contents.find(0); content != contents.end()) {
    result.content = content_editor::compressed_stream({}, content->second.encode());
  }
}

void NewContents::write(Document& document, FontChoice& fonts, TextReplacementReport& report) && {
  std::vector<ObjectId> copies;
  // Others may share the old ones.
  const auto resources_with = [&](const Names& names, const Lookup& old) {
    // Starts from a full copy, so that entries which the edit does not touch stay usable.
    Dictionary resources = copy_of(old);
    if (!names.fonts.empty()) {
      Dictionary entries = copy_of(old["Font"]);
      for (const auto& [name, font] : names.fonts) entries.set(name, fonts.add_to(document, font));
      resources.set("Font", std::move(entries));
    }
    if (!names.forms.empty()) {
      Dictionary entries = copy_of(old["XObject"]);
      // Valid only once the copy drawn has its id, which the order of copies_ guarantees.
      for (const auto& [name, copy] : names.forms) entries.set(name, copies[copy]);
      resources.set("XObject", std::move(entries));
    }
    return resources;
  };

  for (Copy& copy : copies_) {
    if (!copy.names.is_empty()) {
      const Lookup old = document.lookup(copy.original)["Resources"];
      copy.stream.dict.set("Resources", resources_with(copy.names, old));
    }
    Object made = std::move(copy.stream);
    const auto earlier = earlier_copies_.find(copy.original);
    // The earlier object may be gone from the document, hence the check before the comparison.
    // Since inner copies come first, one that is reused keeps its id, and lets the form around it
    // compare equal as well.
    const bool is_known = earlier != earlier_copies_.end() &&
                          document.objects().contains(earlier->second) &&
                          document.objects().at(earlier->second) == made;
    copies.push_back(is_known ? earlier->second : document.add_object(std::move(made)));
    report.form_copies.emplace(copy.original, copies.back());
  }
  std::set<CopyIndex> reported;
  std::vector<std::optional<ObjectId>> new_resources(resources_.size());
  for (Page& page : pages_) {
    report.pages_modified.push_back(page.number);
    if (page.shows_new_text) report.containers_modified.push_back({TextContainer::Page, page.id});
    // They were gathered from the last container to the first; reversing reports them in container
    // order. A copy shared by several pages is reported once.
    for (const CopyIndex copy : std::views::reverse(page.copies_with_new_text)) {
      if (!reported.insert(copy).second) continue;
      report.containers_modified.push_back({TextContainer::FormXObject, copies[copy]});
    }
    for (const auto& [index, copy, matrix] : page.leftovers) {
      const Lookup annotation = document.lookup(page.id)["Annots"].at(index);
      const Rect box = document.lookup(copies[copy])["BBox"].rect().value_or(Rect());
      set_shown_appearance(document, annotation, std::string(shown_state(annotation)),
                           copies[copy]);
      // The rectangle follows the copy's box, which may have grown, through the matrix by which
      // the page draws the form.
      document.to_change(annotation).set("Rect", matrix.map_bounds(box));
    }
    if (page.resources) {
      auto& resources = new_resources[*page.resources];
      // The first page with this entry makes the object; the others point to it. Their old
      // resources were the same dictionary, so either page's would do as the base.
      if (!resources) {
        const Lookup old = document.lookup(page.id).inherited("Resources");
        resources = document.add_object(resources_with(resources_[*page.resources].names, old));
      }
      // Set on the page itself, which overrides an inherited dictionary without touching it for
      // other pages.
      document.to_change(document.lookup(page.id)).set("Resources", *resources);
    }
    // Resources can change alone, when a copy takes the original's name and the page's operations
    // stay as they were.
    if (!page.content) continue;
    // Has to be asked before the new content is set, while the page still has its old streams.
    if (document.get_page_contents(page.id).size() > 1) {
      report.containers_fused.push_back({TextContainer::Page, page.id});
    }
    content_editor::set_page_content(document, page.id, *std::move(page.content));
  }
}

}  // namespace pdf_manip::text_edit
