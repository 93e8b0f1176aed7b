#pragma once

#include <map>
#include <optional>
#include <unordered_set>
#include <vector>

#include "edit/pdf-redact/plan/resource_graph.h"
#include "edit/pdf-redact/stubs.h"

namespace pdf_redact {

// Copies the parts of a ResourceGraph that lead to new content or to a font that needs a stub. It
// only adds objects. Redacted pages that shared something before share its copy.
class PrivateCopier {
 public:
  enum class Maps : bool { Keep, Strip };

  // Borrows all three.
  PrivateCopier(Document& document, const ResourceGraph& graph, StubMaker& stubs);

  // Nothing if the original will do.
  Result<std::optional<ObjectId>> copy(std::optional<ResourceGraph::Index> node, Maps maps);

  // The streams, old and new, that may hold removed text and that nothing may draw any more.
  // `earlier` are those that earlier redactions left.
  std::unordered_set<ObjectId> superseded_streams(
      const std::unordered_set<ObjectId>& earlier) const;

 private:
  using Copy = std::pair<ResourceGraph::Index, Maps>;

  std::optional<ObjectId> start_copy(Copy copy);
  Result<> finish_copy(Copy copy);

  Document& document_;
  const std::vector<ResourceGraph::Node>& nodes_;
  StubMaker& stubs_;
  std::vector<bool> leads_to_content_;
  std::vector<bool> leads_to_map_;
  std::map<Copy, ObjectId> copies_;
  std::vector<Copy> unfinished_;
};

}  // namespace pdf_redact
