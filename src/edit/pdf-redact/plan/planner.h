#pragma once

#include <map>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "edit/pdf-forms/locate.h"
#include "edit/pdf-redact/plan/unshown_streams.h"
#include "edit/pdf-redact/replaced_maps.h"

namespace pdf_redact {

struct Findings {
  size_t matches = 0;
  std::vector<Rect> areas;
};

// Makes a Plan, page by page, holding the scan of one page at a time. Each page is given once.
// Borrows its arguments, and only reads them.
class Planner {
 public:
  Planner(const Document& document, std::shared_ptr<const pdf_manip::PageTree> pages,
          const tavorine_forms::FieldIndex& fields, const ReplacedMaps& replaced_maps,
          const search_redact::TextMatcher* matcher = nullptr);

  // Redacts the matches, with areas that look like `style`. Needs the matcher.
  Result<Findings> search(const Page& page, const RedactArea& style);
  Result<> cover(const Page& page, std::vector<RedactArea> areas);

  // Goes on to the streams that those pages name but do not show.
  Result<Plan> finish() &&;

 private:
  using Layer = tavorine_extract::text::Layer;
  // The changed containers of a scan, by index.
  using Editors = std::map<uint32_t, ContentEditor>;

  // Text goes by `cores`, the areas without their padding.
  Result<> plan_page(const Page& page, const std::vector<Layer>& layers, std::vector<Choice> chosen,
                     std::span<const Rect> cores, std::vector<RedactArea> areas);
  void note_telling_maps(const Scan& scan, const Choice& matched);
  // `places` are the areas without their padding, and `boxes` those that are painted over the scan.
  // Returns how many operations lose text.
  size_t edit(const Page& page, const Scan& scan, const Choice& chosen, const AreaIndex& places,
              const AreaIndex& boxes, Editors& editors);
  // `outer` are the masks that the scan lies in.
  Result<> clean_masks(const Page& page, const Scan& scan, const AreaIndex& places,
                       Editors& editors, std::vector<ObjectId> outer = {});
  Result<> draw_variants(const Page& page, const Scan& scan, Editors& editors);
  ResourceGraph::Index variant_of(const Page& page, ObjectId stream, ResourceGraph::Role role,
                                  const ContentEditor& content);
  const std::string& name_of_variant(ResourceGraph::Index variant);
  // Null unless it is a widget of the form.
  const tavorine_forms::FieldParts* field_of(const Lookup& annotation) const;
  void note_matched_annotations(PagePlan& page);

  const Document& document_;
  const tavorine_forms::FieldIndex& fields_;
  const search_redact::TextMatcher* matcher_;
  tavorine_extract::text::Extractor extractor_;
  Plan plan_;
  UnshownStreams unshown_;

  std::unordered_set<const pdf_manip::text_run::Code*> matched_codes_;
  std::unordered_map<ResourceGraph::Index, std::string> variant_names_;
  std::optional<std::set<std::string, std::less<>>> names_in_use_;
  size_t last_name_ = 0;
};

}  // namespace pdf_redact
