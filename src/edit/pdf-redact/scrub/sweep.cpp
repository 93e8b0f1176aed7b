#include "edit/pdf-redact/scrub/sweep.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "edit/pdf-extract/content_categories.h"
#include "edit/pdf-manip/scan/scanner.h"
#include "edit/pdf-redact/scrub/deleted.h"
#include "edit/pdf-redact/scrub/metadata.h"
#include "edit/pdf-redact/scrub/private_data.h"
#include "edit/pdf-redact/scrub/structure.h"
#include "model/morsane/transaction.h"
#include "model/pdf-syntax/trivia.h"

namespace pdf_redact {
namespace {

using pdf_manip::text_run::FontCache;
using pdf_manip::text_run::FontMap;
using tavorine_extract::ContentCategory;
using tavorine_extract::kContentCategories;

// Beyond this no viewer draws, and resources are not handed down any further.
constexpr size_t kMaxDepth = 64;

// Resources by category and name.
using Names = std::set<std::pair<const ContentCategory*, std::string>>;

// Viewers read on after damage, so whatever looks like a name there may be drawn.
void add_every_name(std::string_view text, Names& names) {
  for (size_t slash; (slash = text.find('/')) != std::string_view::npos;) {
    text.remove_prefix(slash + 1);
    const auto end =
        std::ranges::find_if_not(text, [](char c) { return pdf_syntax::is_regular(c); });
    for (const ContentCategory& category : kContentCategories) {
      names.emplace(&category, std::string(text.begin(), end));
    }
  }
}

Names names_used(const tavorine_morsane::Result<ByteVector>& content) {
  Names names;
  if (!content) return names;
  tavorine_morsane::ContentReader reader(*content);
  for (Operation operation; reader.next(operation);) {
    const auto* name = operation.operand().get_if<Name>();
    if (!name) continue;
    for (const ContentCategory& category : kContentCategories) {
      if (std::ranges::count(category.operators, operation.op) != 0) {
        names.emplace(&category, name->view());
      }
    }
  }
  if (reader.failed()) {
    add_every_name(support::as_text(*content).substr(reader.end_offset()), names);
  }
  return names;
}

// Finds the content streams that pages run, in any state of their annotations.
class DrawnStreams {
 public:
  DrawnStreams(const Document& document, const std::shared_ptr<const pdf_manip::PageTree>& pages)
      : document_(document) {
    const auto fonts = std::make_shared<FontCache>(document, pages);
    for (const ObjectId page : pages->pages()) visit_page(page, FontMap(fonts, page));
  }

  bool contains(ObjectId stream) const { return drawn_.contains(stream); }

 private:
  struct Visit {
    ObjectId stream;
    FontMap outer;
    size_t depth = 0;
  };

  void visit_page(ObjectId page, const FontMap& resources) {
    for (const ObjectId stream : document_.get_page_contents(page)) drawn_.insert(stream);
    follow(names_used(document_.get_page_content(page)), resources, 0);
    for (const Lookup& annotation : document_.lookup(page)["Annots"].elements()) {
      for (const ObjectId stream : tavorine_extract::appearance_streams(annotation)) {
        pending_.push_back({stream, resources});
      }
    }

    // Per page, because a form without resources of its own means other things on each.
    std::unordered_set<ObjectId> visited;
    while (!pending_.empty()) {
      const auto [stream, outer, depth] = std::move(pending_.back());
      pending_.pop_back();
      if (!visited.insert(stream).second) continue;
      drawn_.insert(stream);
      const auto [names, is_new] = names_.try_emplace(stream);
      if (is_new) {
        names->second = names_used(document_.lookup(stream).stream()->get_plain_content());
      }
      follow(names->second,
             FontMap::from_xobject_stream(document_, stream, depth < kMaxDepth ? outer : resources),
             depth + 1);
    }
  }

  void follow(const Names& names, const FontMap& resources, size_t depth) {
    for (const auto& [category, name] : names) {
      const Lookup used = category->stream_of(resources.resource(category->name, name));
      if (used.id() && pdf_manip::text_run::is_form(used)) {
        pending_.push_back({*used.id(), resources, depth});
      }
    }
  }

  const Document& document_;
  std::unordered_set<ObjectId> drawn_;
  std::unordered_map<ObjectId, Names> names_;
  std::vector<Visit> pending_;
};

// Adds the streams that hold the same data as one of these. A redaction that only changes the fonts
// of a form leaves such an original behind, and a later one may clean the copy alone.
void add_originals(const Document& document, std::unordered_set<ObjectId>& superseded) {
  std::unordered_set<const uint8_t*> data;
  for (const ObjectId id : superseded) {
    const Stream* stream = document.lookup(id).stream();
    if (stream && !stream->content().empty()) data.insert(stream->content().data());
  }
  for (const auto& [id, object] : document.objects()) {
    const auto* stream = object.get_if<Stream>();
    if (stream && data.contains(stream->content().data())) superseded.insert(id);
  }
}

// Of the `superseded` content streams, empties those that no page draws any more, but that some
// shared dictionary still names.
void empty_superseded(Document& document, const std::unordered_set<ObjectId>& superseded,
                      const std::shared_ptr<const pdf_manip::PageTree>& pages) {
  std::vector<ObjectId> named;
  std::ranges::copy_if(superseded, std::back_inserter(named),
                       [&](ObjectId id) { return document.lookup(id).stream() != nullptr; });
  if (named.empty()) return;

  const DrawnStreams drawn(document, pages);
  std::erase_if(named, [&](ObjectId id) { return drawn.contains(id); });
  if (named.empty()) return;
  for (const ObjectId id : named) {
    const auto stream = document.get_stream_mut(id).value();
    stream->set_plain_content({});
    if (stream->dict.has("Resources")) stream->dict.set("Resources", Dictionary());
    drop_private_data(document, document.lookup(id), Keeper::Stream);
  }
  document.remove_unreachable_objects();
}

}  // namespace

void sweep(Document& document, Remainder& left) {
  if (left.is_empty) return;
  const auto pages = std::make_shared<const pdf_manip::PageTree>(document);
  // By their copies, which the transaction may drop.
  add_originals(document, left.superseded);
  tavorine_morsane::Transaction change(document);
  std::unordered_set<ObjectId> cut_pages;
  if (left.has_finds) {
    cut_pages = empty_deleted(document, *pages);
    scrub_document_metadata(document);
  }
  scrub_structure(document, left.items, cut_pages, left.matchers);
  document.remove_unreachable_objects();
  empty_superseded(document, left.superseded, pages);
  change.commit();
  left = {};
}

}  // namespace pdf_redact
