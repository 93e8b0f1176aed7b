/*
 * Turns a redaction plan into changes of the document, within one transaction. First the private
 * copies of resources and appearances are made for all pages, then fields, images, pages, text
 * maps and bookmarks are changed in that order. Copies and plans are paired by index, so both
 * lists must keep the same order and length. What is left for the document as a whole gathers in a
 * Remainder, which is swept at once or merged into the caller's after the commit.
 */
#include "edit/pdf-redact/scrub/carry_out.h"

#include <algorithm>

#include "edit/pdf-redact/plan/overlay.h"
#include "edit/pdf-redact/scrub/annotations.h"
#include "edit/pdf-redact/scrub/bookmarks.h"
#include "edit/pdf-redact/scrub/images.h"
#include "edit/pdf-redact/scrub/private_copier.h"
#include "edit/pdf-redact/scrub/structure.h"
#include "model/morsane/helvetica.h"
#include "model/morsane/transaction.h"

namespace pdf_redact {
namespace {

using pdf_manip::with_entry;
using Maps = PrivateCopier::Maps;

// The private copies that a page is to use.
struct PageCopies {
  // An empty id means that the annotation keeps what it has.
  struct Annotation {
    std::optional<ObjectId> appearances;
    std::optional<ObjectId> shown;
  };

  std::optional<ObjectId> resources;
  std::vector<Annotation> annotations;
};

Result<PageCopies> make_copies(const PagePlan& page, PrivateCopier& copier) {
  PageCopies copies;
  // Only a page with areas to redact has the maps stripped from its resources. Appearances keep
  // theirs.
  TRY_ASSIGN(copies.resources,
             copier.copy(page.resources, page.areas.empty() ? Maps::Keep : Maps::Strip));
  for (const AnnotationPlan& annotation : page.annotations) {
    // An entry is added even if neither copy is needed, so that index i here is still annotation i
    // of the plan.
    auto& [appearances, shown] = copies.annotations.emplace_back();
    TRY_ASSIGN(appearances, copier.copy(annotation.appearances, Maps::Keep));
    TRY_ASSIGN(shown, copier.copy(annotation.shown, Maps::Keep));
  }
  return copies;
}

void change_annotation(Document& document, const Lookup& annotation, const AnnotationPlan& plan,
                       const PageCopies::Annotation& copies) {
  // The index may find no dictionary in Annots, and then there is nothing to change.
  if (!annotation.dict()) return;
  // Set before the shown state is, since replacing AP afterwards could undo that.
  if (copies.appearances) document.to_change(annotation).set("AP", *copies.appearances);
  if (copies.shown) {
    pdf_manip::set_shown_appearance(document, annotation, plan.shown_state, *copies.shown);
  }
  if (plan.loses_comment) scrub_annotation(document, annotation, plan.has_match);
  if (plan.loses_author) scrub_author(document, annotation);
  if (plan.loses_address) scrub_address(document, annotation);
}

// Returns the font's resource name.
std::string add_label_font(Document& document, const Lookup& page) {
  const Lookup resources = page.inherited("Resources");
  std::string name = "Helvetica";
  // Takes the first free name: if Helvetica and Helvetica1 are in use, the font becomes
  // Helvetica2.
  for (int i = 1; resources["Font"][name]; ++i) name = "Helvetica" + std::to_string(i);
  Dictionary fonts =
      with_entry(resources["Font"], name, document.add_object(tavorine_morsane::helvetica()));
  // The extended resources are set on the page itself, so that a dictionary inherited from above
  // is not changed for its other pages.
  document.to_change(page).set("Resources", with_entry(resources, "Font", std::move(fonts)));
  return name;
}

void change_page(Document& document, PagePlan& plan, const PageCopies& copies) {
  const Lookup page = document.lookup(plan.id);
  for (size_t i = 0; i < plan.annotations.size(); ++i) {
    change_annotation(document, page["Annots"].at(i), plan.annotations[i], copies.annotations[i]);
  }
  Dictionary& dict = document.to_change(page);
  // Has to precede add_label_font, which extends the resources it finds on the page. In the other
  // order, this would discard the label font.
  if (copies.resources) dict.set("Resources", *copies.resources);

  Array contents;
  const auto append = [&](Stream stream) {
    contents.push_back(document.add_object(std::move(stream)));
  };
  // The content goes between a q and the plan's closing operators, in streams of their own. The
  // overlay is appended after them and so paints on top.
  if (plan.content) {
    append(Stream({}, std::string_view("q\n")));
    append(*std::move(plan.content));
    append(Stream({}, plan.closing));
  }
  if (!plan.areas.empty()) {
    const bool has_labels = std::ranges::any_of(
        plan.areas, [](const RedactArea& area) { return area.label.has_value(); });
    append(Stream({}, overlay(plan.areas, has_labels ? add_label_font(document, page) : "")));
  }
  // An overlay alone becomes a single reference, and content with an overlay an array of four.
  // With neither, the page keeps its Contents.
  if (contents.size() == 1) dict.set("Contents", contents[0]);
  if (contents.size() > 1) dict.set("Contents", std::move(contents));
}

// Adds to `left`, which is new.
Result<ReplacedMaps> change_document(Plan& plan, Document& document, const Remainder& earlier,
                                     Remainder& left) {
  // The plan points into the document, so no dictionary is rearranged until all copies are made.
  for (const auto& entry : plan.descriptions.property_lists) {
    erase_descriptions(document, entry.second);
  }
  StubMaker stubs(document, plan.shown_texts);
  PrivateCopier copier(document, plan.graph, stubs);
  std::vector<PageCopies> copies;
  // A failure here returns before any page is changed.
  for (const PagePlan& page : plan.pages) {
    TRY_ASSIGN(copies.emplace_back(), make_copies(page, copier));
  }
  left.is_empty = false;
  left.superseded = copier.superseded_streams(earlier.superseded);
  for (const tavorine_forms::FieldParts* field : plan.fields) {
    for (const auto* ids : {&field->object_ids, &field->kid_ids}) {
      for (const ObjectId id : *ids) {
        const Lookup part = document.lookup(id);
        // The form can list widgets that no page shows.
        const auto appearances = pdf_manip::appearance_streams(part);
        // Noted as superseded here because these widgets may be in no page's plan.
        left.superseded.insert(appearances.begin(), appearances.end());
        scrub_value(document, part);
      }
    }
  }
  left.items = std::move(plan.descriptions.items);
  left.has_finds = plan.has_finds;

  // Fails on image filters that it does not support. By now fields have changed, and the
  // transaction has to undo that.
  TRY(blank_images(document, plan.images));
  for (size_t i = 0; i < plan.pages.size(); ++i) {
    PagePlan& page = plan.pages[i];
    if (page.content) {
      // Read before change_page, which points the page at new streams. A page without new content
      // keeps its streams, so they are not superseded.
      for (const ObjectId id : document.get_page_contents(page.id)) left.superseded.insert(id);
    }
    change_page(document, page, copies[i]);
  }
  for (const auto& [id, texts] : plan.telling_maps) {
    // The map is rewritten under its own id, so fonts that refer to it need no change. An id
    // without a stream is skipped.
    const auto map = document.get_stream_mut(id);
    if (map) (*map)->set_plain_content(support::to_vector(tounicode::build_cmap(texts)));
  }
  if (plan.matcher) {
    scrub_bookmarks(document, *plan.matcher);
    left.matchers.insert(*plan.matcher);
  }
  return std::move(stubs).replaced_maps();
}

}  // namespace

Result<> carry_out(Plan plan, Document& document, ReplacedMaps& replaced_maps, Remainder* later) {
  tavorine_morsane::Transaction change(document);
  Remainder left;
  Remainder none;
  // Without `later`, an empty Remainder stands in, so the steps below are the same for both cases.
  Remainder& earlier = later ? *later : none;
  TRY_ASSIGN(ReplacedMaps newly_replaced, change_document(plan, document, earlier, left));
  // With `later`, the sweep is left to the caller, who can then do it once for several plans. Here
  // it runs before the commit, so that a throw still undoes everything.
  if (!later) sweep(document, left);
  // Making room can throw, so it is done while the transaction can still be undone. With 10 ids
  // from before and 5 new ones, there is room for 15.
  earlier.superseded.reserve(earlier.superseded.size() + left.superseded.size());
  replaced_maps.reserve(replaced_maps.size() + newly_replaced.size());
  change.commit();
  // Neither can fail, as there is room.
  earlier.merge(left);
  // An id that is already in the caller's maps keeps the map it has there.
  replaced_maps.merge(newly_replaced);
  return {};
}

}  // namespace pdf_redact
