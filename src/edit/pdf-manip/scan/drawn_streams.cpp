/*
 * Finds the streams that run when pages are drawn, by following names from content to resources.
 * The contents and annotation appearances of a page fill a stack of visits. Each stream taken from
 * it is recorded, its names are looked up in its resources, and the forms they lead to are pushed
 * in turn. The names in a stream are kept for all pages, but what they mean is looked up on each.
 */
#include "edit/pdf-manip/scan/drawn_streams.h"

#include <algorithm>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "edit/pdf-manip/appearances.h"
#include "edit/pdf-manip/scan/content_categories.h"
#include "edit/pdf-manip/scan/scanner.h"
#include "model/pdf-syntax/trivia.h"

namespace pdf_manip::text_run {
namespace {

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
    // The operator is not known here, so a name such as /P1 is entered under each category.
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
    // The name comes last: "0.5 /P1 scn" uses the pattern P1, while "1 0 0 scn" sets a plain
    // colour and is passed over.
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

class DrawnStreams {
 public:
  DrawnStreams(const Document& document, const std::shared_ptr<const PageTree>& pages)
      : document_(document) {
    const auto fonts = std::make_shared<FontCache>(document, pages);
    for (const ObjectId page : pages->pages()) visit_page(page, FontMap(fonts, page));
  }

  std::unordered_set<ObjectId> take() && { return std::move(drawn_); }

 private:
  struct Visit {
    ObjectId stream;
    FontMap outer;
    size_t depth = 0;
  };

  void visit_page(ObjectId page, const FontMap& resources) {
    // The streams are recorded one by one but read as one content, as an operator can stand in
    // another stream than its operands.
    for (const ObjectId stream : document_.get_page_contents(page)) drawn_.insert(stream);
    follow(names_used(document_.get_page_content(page)), resources, 0);
    for (const Lookup& annotation : document_.lookup(page)["Annots"].elements()) {
      for (const ObjectId stream : appearance_streams(annotation)) {
        pending_.push_back({stream, resources});
      }
    }

    // Per page, because a form without resources of its own means other things on each.
    std::unordered_set<ObjectId> visited;
    while (!pending_.empty()) {
      const auto [stream, outer, depth] = std::move(pending_.back());
      pending_.pop_back();
      // Forms that draw themselves or each other end here.
      if (!visited.insert(stream).second) continue;
      drawn_.insert(stream);
      // A form that many pages use is parsed once. Its names are still followed on each page,
      // where they can lead elsewhere.
      const auto [names, is_new] = names_.try_emplace(stream);
      if (is_new) {
        names->second = names_used(document_.lookup(stream).stream()->get_plain_content());
      }
      // Forms that the page itself names start at depth 0, so those from 0 to 63 get the resources
      // of what draws them, and those from 64 on get the page's.
      follow(names->second,
             FontMap::from_xobject_stream(document_, stream, depth < kMaxDepth ? outer : resources),
             depth + 1);
    }
  }

  void follow(const Names& names, const FontMap& resources, size_t depth) {
    for (const auto& [category, name] : names) {
      const Lookup used = category->stream_of(resources.resource(category->name, name));
      // Only what has an object id can be visited, as the result is a set of ids.
      if (used.id() && is_form(used)) {
        pending_.push_back({*used.id(), resources, depth});
      }
    }
  }

  const Document& document_;
  std::unordered_set<ObjectId> drawn_;
  std::unordered_map<ObjectId, Names> names_;
  // Empty again after each page, so no visit takes the resources of one page to another.
  std::vector<Visit> pending_;
};

}  // namespace

std::unordered_set<ObjectId> drawn_streams(const Document& document,
                                           const std::shared_ptr<const PageTree>& pages) {
  return DrawnStreams(document, pages).take();
}

}  // namespace pdf_manip::text_run
