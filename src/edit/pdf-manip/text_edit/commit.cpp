#include "edit/pdf-manip/text_edit/commit.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <ranges>

#include "base/support/unicode.h"
#include "base/support/words.h"
#include "edit/pdf-manip/text_edit/kept_kinds.h"
#include "edit/pdf-manip/text_edit/kept_signs.h"
#include "model/morsane/transaction.h"

namespace pdf_manip::text_edit {
namespace {

using text_run::Glyph;
using text_run::Scan;
using text_run::Show;

constexpr double kOverflowTolerance = 0.01;

Extent extent_of(const Scan& scan, GlyphRange glyphs) {
  const Glyph& first = scan.glyphs[glyphs.first];
  const Glyph& last = scan.glyphs[glyphs.last];
  const auto advance = [&](const Glyph& glyph) {
    const text_run::TextState& state = scan.show_of(glyph).state;
    return state.moves_back_over(*glyph.code) ? state.width(*glyph.code)
                                              : state.advance(*glyph.code);
  };
  const auto to_text = scan.matrix_at(first).inverse();
  if (!to_text) return {};

  const geometry::Affine last_to_first = *to_text * scan.matrix_at(last);
  const double last_start = last_to_first.translation().x;
  if (last_start * advance(first) < 0) return {last_start, std::abs(advance(first) - last_start)};
  return {0, std::abs((last_to_first * geometry::Point{advance(last), 0}).x)};
}

// A point that lies so far from the start of one glyph along the line, in the text space of
// another.
double place_of(const Scan& scan, uint32_t glyph, double distance, uint32_t origin) {
  const auto to_text = scan.matrix_at(scan.glyphs[origin]).inverse();
  if (!to_text) return 0;
  return (*to_text * scan.matrix_at(scan.glyphs[glyph]) * geometry::Point{distance, 0}).x;
}

// Where the letter farthest along the line ends, in the text space of the first glyph. At a
// negative font size the line runs towards negative numbers.
double visible_end_of(const Scan& scan, GlyphRange glyphs) {
  const double ahead = scan.show_of(scan.glyphs[glyphs.first]).state.adjustment_unit();
  double end = 0;
  for (uint32_t i = glyphs.first; i <= glyphs.last; ++i) {
    const Glyph& glyph = scan.glyphs[i];
    // A blank between the letters can be drawn anywhere.
    if (glyph.code->is_blank && i != glyphs.first && i != glyphs.last) continue;
    const double x = place_of(scan, i, scan.show_of(glyph).state.width(*glyph.code), glyphs.first);
    if ((x - end) * ahead > 0) end = x;
  }
  return end;
}

// Carries out what was planned.
AppliedReplacement apply(const PageText& page, std::vector<ChangedColumn> columns,
                         PageChange& change) {
  AppliedReplacement applied;
  std::optional<geometry::Rect> new_box;
  for (ChangedColumn& column : columns) {
    for (const NewText& text : column.texts) {
      // A deletion tells nothing.
      if (applied.new_line_count == 0) {
        applied.font_used = text.layout.state.font_name;
        applied.new_font_size = text.font_size;
        applied.fit_applied = text.layout.fit_applied;
        applied.new_line_count = text.layout.lines.size();
      }
      applied.font_substituted |= text.is_substituted;
    }
    const auto [old_box, own_box, has_lost_actual_text] =
        change_column(page, std::move(column), change);
    applied.overflow |= !old_box.inflated(kOverflowTolerance, kOverflowTolerance).contains(own_box);
    applied.actual_text_updated |= has_lost_actual_text;
    new_box = new_box ? new_box->unite(own_box) : own_box;
  }
  applied.new_bbox = *new_box;
  return applied;
}

}  // namespace

void Commit::plan_page(const PageText& page, std::span<const Edit> edits) {
  PageChange change(page);
  CoveredLetters letters(page.scan());
  for (const Edit& edit : edits) {
    is_all_or_nothing_ |= edit.options->commit_policy == CommitPolicy::AllOrNothing;
    rejects_signed_ |= edit.options->signature_policy == SignaturePolicy::Reject;
    plan_edit(page, edit, letters, change);
  }
  contents_.add(page, change, fonts_);
}

void Commit::plan_edit(const PageText& page, const Edit& edit, CoveredLetters& letters,
                       PageChange& change) {
  const TextMatch match = describe(page, edit.old_text);
  if (results_.size() <= edit.order) results_.resize(edit.order + 1);
  TextReplacementResult& result = results_[edit.order];
  result = {.match_id = match.id,
            .old_bbox = match.bbox,
            .old_font_size = match.style.font_size,
            .tags_affected = page.is_tagged(edit.old_text.parts.front())};

  std::string text = with_kinds_of(match.text, with_signs_of(match.text, edit.replacement));
  auto columns = lay_out_changes(page, edit, text, letters);
  if (!columns && text != edit.replacement) {
    // A fallback font may lack the old signs.
    if (auto typed = lay_out_changes(page, edit, edit.replacement, letters)) {
      columns = std::move(typed);
      text = edit.replacement;
    }
  }
  if (!columns) {
    result.diagnostics.push_back(std::move(columns).error());
    return;
  }

  result.applied = apply(page, *std::move(columns), change);
  // After a deletion, the rest of the match is still a line.
  if (!text.empty() && result.applied->new_line_count == 0) result.applied->new_line_count = 1;
  if (result.applied->overflow) {
    result.diagnostics.push_back({"overflow", "the replacement leaves the box of the old text"});
  }
  result.diagnostics.insert(result.diagnostics.end(), match.warnings.begin(), match.warnings.end());
  record_ += fmt::format("{} {} {}\n", match.id, text.size(), text);
}

support::Result<std::vector<ChangedColumn>, Diagnostic> Commit::lay_out_changes(
    const PageText& page, const Edit& edit, std::string_view new_text, CoveredLetters& letters) {
  const TextRange match = edit.old_text.parts.front();
  if (edit.old_text.parts.size() > 1) return fail(describe(Unsupported::WideGap));
  std::vector<ChangedColumn> columns;
  for (const auto& [glyphs, changed] : edit.options->fit == FitPolicy::Exact
                                           ? changed_stretches(page, match, new_text)
                                           : whole_match(page, match, new_text)) {
    std::vector<NewText> texts;
    for (const Stretch& stretch : changed) {
      TRY_ASSIGN(NewText text, lay_out_stretch(page, stretch, glyphs, *edit.options, letters));
      texts.push_back(std::move(text));
    }
    columns.push_back({glyphs, std::move(texts)});
  }
  return columns;
}

support::Result<NewText, Diagnostic> Commit::lay_out_stretch(const PageText& page,
                                                             const Stretch& stretch,
                                                             GlyphRange column,
                                                             const ReplaceOptions& options,
                                                             CoveredLetters& letters) {
  const TextRange range = stretch.old_text;
  const auto obstacle = stretch.obstacle
                            ? stretch.obstacle
                            : obstacle_to_replacing(page, range, stretch.new_text.empty());
  if (obstacle) return fail(describe(*obstacle));

  const Scan& scan = page.scan();
  const GlyphRange glyphs = page.glyphs_of(range);
  const Glyph& first = scan.glyphs[glyphs.first];
  const TextMatch old_text = describe(page, {{range}});
  const bool is_mirrored = scan.is_mirrored(first);
  Extent extent = extent_of(scan, glyphs);
  // Its label stands on the right. A mirrored line starts there anyway.
  if (!is_mirrored && support::has_right_to_left_letters(old_text.text) &&
      page.is_line_from_right(range)) {
    extent.kept_end = visible_end_of(scan, glyphs);
  }
  const Order order =
      order_of_replacement(page, range, old_text, extent.start != 0, stretch.new_text, letters);
  TRY_ASSIGN(EncodedText encoded,
             fonts_.encode(page, glyphs, column, stretch.new_text, order, options));

  const bool is_in_spaced_line = scan.letter_spacing_of(first) > 0;
  LetterSpacing spacing(scan, glyphs, encoded.is_substituted && !is_in_spaced_line);
  if (is_in_spaced_line && support::is_word_gap(spacing.average(), {}, {})) {
    // What the edit leaves of the line may not tell its spacing to the next search.
    encoded.state.char_spacing += spacing.average() * encoded.state.em();
    spacing = {};
  }
  NewText text{.old_glyphs = glyphs,
               .old_end = stretch.closes_gap_after
                              ? place_of(scan, glyphs.last + 1, 0, glyphs.first)
                              : visible_end_of(scan, glyphs),
               .layout = lay_out(std::move(encoded.paragraphs), encoded.state, std::move(spacing),
                                 extent, options.fit, order),
               .is_substituted = encoded.is_substituted};
  Layout& layout = text.layout;
  if (stretch.closes_gap_before) {
    const Glyph& before = scan.glyphs[glyphs.first - 1];
    layout.place.start = place_of(scan, glyphs.first - 1,
                                  scan.show_of(before).state.advance(*before.code), glyphs.first);
  }
  const bool keeps_left_end = !is_mirrored && !extent.kept_end;
  if (keeps_left_end && page.text(text_run::TextSource::Glyphs).has_right_to_left_letters) {
    make_way_for_label(page, range, old_text, order, letters, layout);
  }
  const bool keeps_size = layout.state.font_size == scan.show_of(first).state.font_size;
  text.font_size = keeps_size ? old_text.style.font_size : layout.state.font_size;
  return text;
}

void Commit::make_way_for_label(const PageText& page, TextRange range, const TextMatch& match,
                                const Order& order, CoveredLetters& letters, Layout& layout) const {
  const auto covered = [&] {
    return letters.right_to_left_surplus(layout.box(match.transform), match.bbox);
  };
  const auto surplus = covered();
  if (!order.follows_letter &&
      (!surplus || *surplus < 0 || (*surplus == 0 && !page.is_line_from_right(range)))) {
    return;
  }

  const Scan& scan = page.scan();
  const GlyphRange glyphs = page.glyphs_of(range);
  geometry::Rect seen = scan.show_of(scan.glyphs[glyphs.first]).clip;
  for (const char* key : {"MediaBox", "CropBox"}) {
    const auto box = document_.lookup(page.id()).inherited(key).rect();
    if (box) seen = seen.intersect(*box);
  }
  const auto starts_in_sight = [&](size_t line) {
    return seen.contains(match.transform * geometry::Point{layout.start_of_line(line), 0});
  };
  layout.place.kept_end = visible_end_of(scan, glyphs);
  const auto lines = std::views::iota(size_t{0}, layout.lines.size());
  if (covered() || !std::ranges::all_of(lines, starts_in_sight)) layout.place.kept_end.reset();
}

CommitResult Commit::finish() && {
  TextReplacementReport report{.signatures_present = is_signed_, .next_revision = revision_};
  const auto refuse = [&](TextEditError error) {
    return fail(CommitError(std::move(error), std::move(results_)));
  };
  const auto has_failed = [](const TextReplacementResult& result) { return !result.applied; };
  if (report.signatures_present && rejects_signed_) return refuse(TextEditError::Signed);
  const auto failure = std::ranges::find_if(results_, has_failed);
  if (is_all_or_nothing_ && failure != results_.end()) {
    const Diagnostic& reason = failure->diagnostics.front();
    return refuse({TextEditError::EditFailed, fmt::format("{} ({})", reason.message, reason.code)});
  }
  if (const auto made = fonts_.make_subsets(); !made) return refuse(made.error());

  report.matches_found = results_.size();
  report.replacements_failed = std::ranges::count_if(results_, has_failed);
  report.replacements_applied = report.matches_found - report.replacements_failed;
  report.results = std::move(results_);
  if (!contents_.is_empty()) write(report);
  return report;
}

void Commit::write(TextReplacementReport& report) {
  tavorine_morsane::Transaction change(document_);
  std::move(contents_).write(document_, fonts_, report);
  report.signatures_invalidated = report.signatures_present;
  report.next_revision = revision_.after(support::as_bytes(record_));
  change.commit();
}

}  // namespace pdf_manip::text_edit
