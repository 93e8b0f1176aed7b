#include "edit/pdf-redact/plan/removal.h"

#include <unordered_map>

#include "edit/pdf-manip/scan/show_writer.h"

namespace pdf_redact {
namespace {

using pdf_manip::text_run::MarkedContent;
using pdf_manip::text_run::Show;
using pdf_manip::text_run::ShowWriter;

ContentItem identify(const Lookup& object, std::string_view key, std::optional<int64_t> mcid) {
  const auto number = object.stream() ? object[key].integer() : std::nullopt;
  return {number.has_value(), number.value_or(object.id().value_or(ObjectId()).number), mcid};
}

// The operation without the descriptions written in it, or nothing if it has none.
std::optional<Operation> without_descriptions(Operation operation) {
  auto* properties = operation.operands.back().get_if<Dictionary>();
  bool is_changed = false;
  for (const std::string_view key : kDescriptionKeys) {
    is_changed |= properties && properties->remove(key);
  }
  if (!is_changed) return std::nullopt;
  return operation;
}

}  // namespace

ContentItem ContentItem::sequence(const Lookup& container, int64_t mcid) {
  return identify(container, "StructParents", mcid);
}

ContentItem ContentItem::whole(const Lookup& object) {
  return identify(object, "StructParent", std::nullopt);
}

// The advances of single glyphs would spell the text. So of the removed shows that follow one
// another, only the last leaves a move of the pen, for them all, and only if kept text needs it.
void remove_shows(const Scan& scan, const std::vector<bool>& chosen, EditorOf editor_of) {
  // By container: the last removed show, with the advance of all that led up to it.
  std::unordered_map<uint32_t, Show> owed;
  const auto write = [&](const Show& show, bool keep_pen) {
    editor_of(show.container).replace(show.op_index, ShowWriter(scan, show).finish(keep_pen));
  };
  for (size_t i = 0; i < scan.shows.size(); ++i) {
    const Show& show = scan.shows[i];
    double advance = 0;
    bool is_removed = chosen[i];
    if (const auto before = owed.extract(show.container)) {
      is_removed |= show.glyph_count == 0;
      const Show& last = before.mapped();
      if (is_removed && last.state.font->is_vertical() == show.state.font->is_vertical()) {
        advance = last.advance;
      } else {
        write(last, true);
      }
    }
    if (!is_removed) continue;
    write(show, false);
    if (show.is_continued) owed.emplace(show.container, show).first->second.advance += advance;
  }
}

void remove_descriptions(const Document& document, const Page& page, const Scan& scan,
                         const std::vector<bool>& chosen, EditorOf editor_of,
                         Descriptions& elsewhere) {
  // Parents come before their children.
  std::vector<bool> encloses(scan.marked_content.size());
  for (size_t i = 0; i < scan.shows.size(); ++i) {
    if (chosen[i] && scan.shows[i].marked_content) encloses[*scan.shows[i].marked_content] = true;
  }
  for (size_t i = encloses.size(); i-- > 0;) {
    const MarkedContent& marked = scan.marked_content[i];
    if (!encloses[i]) continue;
    if (marked.parent) encloses[*marked.parent] = true;
    if (!marked.properties.dict()) continue;

    const auto& container = scan.containers[marked.container];
    const Operation& operation = container.content.operations()[marked.op_index];
    if (!operation.operands.back().is<Dictionary>()) {
      elsewhere.property_lists.insert(marked.properties.dict());
    } else if (auto bare = without_descriptions(operation)) {
      editor_of(marked.container).replace(marked.op_index, {*std::move(bare)});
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
