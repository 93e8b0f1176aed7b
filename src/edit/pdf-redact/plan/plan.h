// All that a redaction will change, but for bookmarks, worked out before the first change is made.
// Borrows from the document, the index of its fields and the matcher.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "edit/pdf-forms/locate.h"
#include "edit/pdf-redact/area.h"
#include "edit/pdf-redact/plan/removal.h"
#include "edit/pdf-redact/plan/resource_graph.h"
#include "edit/pdf-redact/plan/shown_texts.h"

namespace pdf_redact {

struct AnnotationPlan {
  std::optional<ResourceGraph::Index> appearances;
  // What takes the place of the appearance that is shown.
  std::optional<ResourceGraph::Index> shown;
  std::string shown_state;  // if there are several
  // In any of its appearances, or in the text from which viewers make one.
  bool has_match = false;
  // As that text holds a match which the shown appearance lacks, such as the end of a long value.
  bool loses_text = false;
  // As the comment holds a match, or may quote what is redacted there.
  bool loses_comment = false;
  bool loses_author = false;  // but not the comment
  // As it is a link on what is redacted, or to an address that holds a match.
  bool loses_address = false;
};

struct PagePlan {
  ObjectId id;
  std::vector<RedactArea> areas;
  // The new content, if there is any, and the operators that close what it leaves open.
  std::optional<Stream> content;
  std::string closing;
  std::optional<ResourceGraph::Index> resources;
  std::vector<AnnotationPlan> annotations;  // in step with /Annots
};

struct Plan {
  bool removes_text() const { return text_ops_removed + annotation_texts_removed > 0; }

  std::vector<PagePlan> pages;
  ResourceGraph graph;
  std::set<ObjectId> images;  // to be blanked
  Descriptions descriptions;
  ShownTexts shown_texts;
  // Those with a match in a widget, which need not lead to all their parts.
  std::set<const tavorine_forms::FieldParts*> fields;
  // For the maps that give a whole match to one code: what else they tell. A page that loses
  // nothing can share them.
  std::map<ObjectId, tounicode::CodeTexts> telling_maps;
  // Null unless a text was searched. Bookmarks and descriptions are to lose what it matches.
  const search_redact::TextMatcher* matcher = nullptr;
  // Whether an area is covered or a match was counted. Then whatever else may repeat it has to go.
  bool has_finds = false;
  // Whether a font misnames any glyph of the pages, so that other readers copy other texts.
  bool has_misnomers = false;
  // Whether an area covers a match that is no part of a longer number.
  bool has_whole_match = false;
  size_t text_ops_removed = 0;  // those that lose any glyph
  size_t annotation_texts_removed = 0;
};

}  // namespace pdf_redact
