// What became of the edits of a commit.
#pragma once

#include "edit/pdf-manip/text_edit/form_copies.h"
#include "edit/pdf-manip/text_edit/match.h"
#include "edit/pdf-manip/text_edit/options.h"

namespace pdf_manip::text_edit {

struct AppliedReplacement {
  geometry::Rect new_bbox;
  std::string font_used;  // in the resources
  bool font_substituted = false;
  double new_font_size = 0;
  FitPolicy fit_applied = FitPolicy::Exact;  // what happened, whatever was asked for
  size_t new_line_count = 0;
  bool overflow = false;             // the new box leaves the old one
  bool actual_text_updated = false;  // the old text had an /ActualText, which is gone
};

struct TextReplacementResult {
  MatchId match_id;
  geometry::Rect old_bbox;
  double old_font_size = 0;
  bool tags_affected = false;                 // the match lies in marked content with /MCID
  std::optional<AppliedReplacement> applied;  // nothing if the edit failed
  std::vector<Diagnostic> diagnostics;
};

struct TextReplacementReport {
  size_t matches_found = 0;
  size_t replacements_applied = 0;
  size_t replacements_failed = 0;
  std::vector<uint32_t> pages_modified;  // ascending
  std::vector<TextContainer> containers_modified;
  std::vector<TextContainer> containers_fused;  // whose several streams became one
  FormCopies form_copies;                       // for remove_replaced_forms, before a save
  bool signatures_present = false;
  bool signatures_invalidated = false;
  std::vector<TextReplacementResult> results;  // in the order of staging
  DocumentRevision next_revision;
};

// The document is unchanged.
struct CommitError {
  CommitError(TextEditError error, std::vector<TextReplacementResult> results = {})
      : error(std::move(error)), results(std::move(results)) {}

  std::string message() const { return "commit failed: " + error.message(); }

  TextEditError error;
  // How the edits would have gone.
  std::vector<TextReplacementResult> results;
};

using CommitResult = support::Result<TextReplacementReport, CommitError>;

}  // namespace pdf_manip::text_edit
