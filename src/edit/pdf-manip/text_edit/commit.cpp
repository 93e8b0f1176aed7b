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

// Where the letter farthest along the line ends, in the text space of the first glyph. At a
// negative font size the line runs towards negative numbers.
double visible_end_of(const Scan& scan, GlyphRange glyphs) {
  const Glyph& first = scan.glyphs[glyphs.first];
  const double ahead = scan.show_of(first).state.adjustment_unit();
  const auto to_text = scan.matrix_at(first).inverse();
  if (!to_text) return 0;

  double end = 0;
  for (uint32_t i = glyphs.first; i <= glyphs.last; ++i) {
    const Glyph& glyph = scan.glyphs[i];
    // A blank between the letters can be drawn anywhere.
    if (glyph.code->is_blank && i != glyphs.first && i != glyphs.last) continue;
    const geometry::Point own_end{scan.show_of(glyph).state.width(*glyph.code), 0};
    const double x = (*to_text * scan.matrix_at(glyph) * own_end).x;
    if ((x - end) * ahead > 0) end = x;
  }
  return end;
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
  const TextRange range = edit.old_text.parts.front();
  const TextMatch match = describe(page, edit.old_text);
  if (results_.size() <= edit.order) results_.resize(edit.order + 1);
  TextReplacementResult& result = results_[edit.order];
  result = {.match_id = match.id,
            .old_bbox = match.bbox,
            .old_font_size = match.style.font_size,
            .tags_affected = page.is_tagged(range)};

  const Scan& scan = page.scan();
  const GlyphRange glyphs = page.glyphs_of(range);
  const bool is_mirrored = scan.is_mirrored(scan.glyphs[glyphs.first]);
  Extent extent = extent_of(scan, glyphs);
  // Its label stands on the right. A mirrored line starts there anyway.
  if (!is_mirrored && support::has_right_to_left_letters(match.text) &&
      page.is_line_from_right(range)) {
    extent.kept_end = visible_end_of(scan, glyphs);
  }
  Order order;
  const auto encode = [&](std::string_view text) {
    order = order_of_replacement(page, range, match, extent.start != 0, text, letters);
    return fonts_.encode(page, glyphs, text, order, *edit.options);
  };
  std::string text = with_kinds_of(match.text, with_signs_of(match.text, edit.replacement));
  auto encoded = match.unsupported ? fail(describe(*match.unsupported)) : encode(text);
  if (!encoded && !match.unsupported && text != edit.replacement) {
    // A fallback font may lack the old signs.
    if (auto typed = encode(edit.replacement)) {
      encoded = std::move(typed);
      text = edit.replacement;
    }
  }
  if (!encoded) {
    result.diagnostics.push_back(std::move(encoded).error());
    return;
  }

  const bool is_in_spaced_line = scan.letter_spacing_of(scan.glyphs[glyphs.first]) > 0;
  LetterSpacing spacing(scan, glyphs, encoded->is_substituted && !is_in_spaced_line);
  if (is_in_spaced_line && support::is_word_gap(spacing.average(), {}, {})) {
    // What the edit leaves of the line may not tell its spacing to the next search.
    encoded->state.char_spacing += spacing.average() * encoded->state.em();
    spacing = {};
  }
  Layout layout = lay_out(std::move(encoded->paragraphs), encoded->state, std::move(spacing),
                          extent, edit.options->fit, order);
  const bool keeps_left_end = !is_mirrored && !extent.kept_end;
  if (keeps_left_end && page.text(text_run::TextSource::Glyphs).has_right_to_left_letters) {
    make_way_for_label(page, range, match, order, letters, layout);
  }
  const geometry::Rect box = layout.box(match.transform);
  const double size = layout.state.font_size;
  const bool keeps_size = size == scan.show_of(scan.glyphs[glyphs.first]).state.font_size;
  result.applied = AppliedReplacement{
      .new_bbox = box,
      .font_used = std::string(layout.state.font_name),
      .font_substituted = encoded->is_substituted,
      .new_font_size = keeps_size ? result.old_font_size : size,
      .fit_applied = layout.fit_applied,
      .new_line_count = layout.lines.size(),
      .overflow = !match.bbox.inflated(kOverflowTolerance, kOverflowTolerance).contains(box)};
  if (result.applied->overflow) {
    result.diagnostics.push_back({"overflow", "the replacement leaves the box of the old text"});
  }
  result.diagnostics.insert(result.diagnostics.end(), match.warnings.begin(), match.warnings.end());
  record_ += fmt::format("{} {} {}\n", match.id, text.size(), text);
  result.applied->actual_text_updated = change.replace(glyphs, std::move(layout));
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
