/*
 * Plans text edits page by page and then writes them to the document in one go, or refuses. For
 * each edit, plan_edit describes the old text, lay_out_changes splits it into columns of changed
 * stretches, lay_out_stretch encodes and lays out a stretch, and apply hands the columns to
 * change_column. The outcome gathers in results_, where a missing applied value means failure, and
 * in fonts_, contents_ and record_. finish comes after the last plan_page and uses the object up:
 * it checks signatures, failures and font subsets before write opens the Transaction.
 */
#include "edit/pdf-manip/text_edit/commit.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <ranges>

#include "base/support/unicode.h"
#include "base/support/words.h"
#include "edit/pdf-manip/text_edit/bold_copies.h"
#include "edit/pdf-manip/text_edit/kept_kinds.h"
#include "edit/pdf-manip/text_edit/kept_signs.h"
#include "edit/pdf-manip/text_edit/placed_stretches.h"
#include "model/morsane/transaction.h"

namespace pdf_manip::text_edit {
namespace {

using text_run::Glyph;
using text_run::Scan;
using text_run::Show;

// Added on each side of the old box, so that rounding alone does not count as overflow.
constexpr double kOverflowTolerance = 0.01;

// Measures through the matrices of the first and last glyph, so the two may differ in scale or
// offset. The start is 0 unless the last glyph lies behind the first; lay_out_stretch reads any
// other start as a run drawn from the right.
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
  // The first glyph advances one way and the last lies the other way: with an advance of 10 and
  // the last at -30, the run starts at -30 and is 40 wide. At a negative font size both are
  // negative in an ordinary run, so their product is positive and the case below applies.
  if (last_start * advance(first) < 0) return {last_start, std::abs(advance(first) - last_start)};
  return {0, std::abs((last_to_first * geometry::Point{advance(last), 0}).x)};
}

// A point that lies so far from the start of one glyph along the line, in the text space of
// another.
double place_of(const Scan& scan, uint32_t glyph, double distance, uint32_t origin) {
  const auto to_text = scan.matrix_at(scan.glyphs[origin]).inverse();
  // A matrix without an inverse gives no place, and 0 stands for the start of the origin glyph.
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
    // With a negative ahead, -12 is farther than 0, since (-12 - 0) * -1 is positive. Widths are
    // compared and not advances, so spacing after a letter does not push the end out.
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
    // The loop above has to read the texts first, as the column is moved away here.
    const auto [old_box, own_box, has_lost_actual_text] =
        change_column(page, std::move(column), change);
    // Compared column by column: a text that leaves the box of its own column overflows even where
    // it lands in that of another.
    applied.overflow |= !old_box.inflated(kOverflowTolerance, kOverflowTolerance).contains(own_box);
    applied.actual_text_updated |= has_lost_actual_text;
    new_box = new_box ? new_box->unite(own_box) : own_box;
  }
  // Needs at least one column, or there is no box to read.
  applied.new_bbox = *new_box;
  return applied;
}

}  // namespace

void Commit::plan_page(const PageText& page, std::span<const Edit> edits) {
  PageChange change(page);
  CoveredLetters letters(page.scan());
  const std::vector<bool> leaves_copy = leave_copies(page, edits);
  for (size_t i = 0; i < edits.size(); ++i) {
    const ReplaceOptions& options = *edits[i].options;
    // One edit that asks for this binds the whole commit, including edits on other pages.
    is_all_or_nothing_ |= options.commit_policy == CommitPolicy::AllOrNothing;
    rejects_signed_ |= options.signature_policy == SignaturePolicy::Reject;
    plan_edit(page, edits[i], leaves_copy[i], letters, change);
  }
  contents_.add(page, change, fonts_);
}

void Commit::plan_edit(const PageText& page, const Edit& edit, bool leaves_copy,
                       CoveredLetters& letters, PageChange& change) {
  const TextMatch match = describe(page, edit.old_text);
  // Edits can come in another order than their results, so the list grows on demand. In the end
  // the orders must leave no gap: finish counts a result that was never filled as failed and may
  // read its first diagnostic.
  if (results_.size() <= edit.order) results_.resize(edit.order + 1);
  TextReplacementResult& result = results_[edit.order];
  result = {.match_id = match.id,
            .old_bbox = match.bbox,
            .old_font_size = match.style.font_size,
            .tags_affected = page.is_tagged(edit.old_text.parts.front())};

  std::string text = with_kinds_of(match.text, with_signs_of(match.text, edit.replacement));
  auto columns = leaves_copy ? fail(describe(Unsupported::MixedStyle))
                             : lay_out_changes(page, edit, text, letters);
  // If the second try fails as well, the diagnostic of the first one is reported. A copy left in
  // sight does not depend on the signs, so that case gets no second try.
  if (!columns && !leaves_copy && text != edit.replacement) {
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

  // The page change is touched from here on, when every stretch has its layout, so a failed edit
  // leaves no half of itself in it.
  result.applied = apply(page, *std::move(columns), change);
  // After a deletion, the rest of the match is still a line.
  if (!text.empty() && result.applied->new_line_count == 0) result.applied->new_line_count = 1;
  if (result.applied->overflow) {
    result.diagnostics.push_back({"overflow", "the replacement leaves the box of the old text"});
  }
  result.diagnostics.insert(result.diagnostics.end(), match.warnings.begin(), match.warnings.end());
  // The size in bytes comes before the text, so that spaces or line breaks within a text cannot
  // pass for the end of its entry.
  record_ += fmt::format("{} {} {}\n", match.id, text.size(), text);
}

support::Result<std::vector<ChangedColumn>, Diagnostic> Commit::lay_out_changes(
    const PageText& page, const Edit& edit, std::string_view new_text, CoveredLetters& letters) {
  const Occurrence& match = edit.old_text;
  const bool may_keep_words = edit.options->fit == FitPolicy::Exact;
  std::vector<ChangedColumn> columns;
  // With FitPolicy::Exact, words that stay the same may keep their glyphs. With other policies a
  // match that needs no places is laid out anew as a whole.
  for (Column& column : needs_places(page, match)
                            ? changed_stretches_by_place(page, match, new_text, may_keep_words)
                        : may_keep_words ? changed_stretches(page, match, new_text)
                                         : whole_match(page, match, new_text)) {
    std::vector<NewText> texts;
    for (const Stretch& stretch : column.changed) {
      TRY_ASSIGN(NewText text, lay_out_stretch(page, stretch, column, *edit.options, letters));
      texts.push_back(std::move(text));
    }
    // The glyphs are moved out after the stretches are laid out, because lay_out_stretch still
    // reads them from the column.
    columns.push_back({std::move(column.glyphs), std::move(texts), column.is_from_right});
  }
  return columns;
}

support::Result<NewText, Diagnostic> Commit::lay_out_stretch(const PageText& page,
                                                             const Stretch& stretch,
                                                             const Column& column,
                                                             const ReplaceOptions& options,
                                                             CoveredLetters& letters) {
  const TextRange range = stretch.old_text.parts.front();
  const std::span further_parts = std::span(stretch.old_text.parts).subspan(1);
  auto obstacle = stretch.obstacle;
  // The first obstacle found is the one reported, beginning with that of the stretch itself. The
  // new text goes in the place of the first part, so the further parts are checked as deletions.
  if (!obstacle) obstacle = obstacle_to_replacing(page, range, stretch.new_text.empty());
  for (const TextRange part : further_parts) {
    if (!obstacle) obstacle = obstacle_to_replacing(page, part, /*is_deletion=*/true);
  }
  if (obstacle) return fail(describe(*obstacle));

  const Scan& scan = page.scan();
  std::vector<GlyphRange> old_glyphs;
  for (const TextRange part : stretch.old_text.parts) old_glyphs.push_back(page.glyphs_of(part));
  const GlyphRange glyphs = old_glyphs.front();
  const Glyph& first = scan.glyphs[glyphs.first];
  const TextMatch old_text = describe(page, stretch.old_text);
  Extent extent = extent_of(scan, glyphs);
  // Must be worked out before extent.start is overwritten below, after which it no longer tells
  // how the run was drawn.
  const bool is_from_right = extent.start != 0 || (column.is_from_right && !further_parts.empty());
  const Order order =
      order_of_replacement(page, range, old_text, is_from_right, stretch.new_text, letters);
  const GlyphRange around =
      column.is_placed ? glyphs : GlyphRange{column.glyphs.front(), column.glyphs.back()};
  TRY_ASSIGN(EncodedText encoded,
             fonts_.encode(page, old_glyphs, around, stretch.new_text, order, options));

  const bool is_in_spaced_line = scan.letter_spacing_of(first) > 0;
  LetterSpacing spacing(scan, glyphs, encoded.is_substituted && !is_in_spaced_line);
  // In a placed column, around is glyphs itself, so this holds there for any stretch.
  const bool is_whole = glyphs.first == around.first && glyphs.last == around.last;
  if (is_whole && is_in_spaced_line && support::is_word_gap(spacing.average(), {}, {})) {
    // What the edit leaves of the line may not tell its spacing to the next search.
    encoded.state.char_spacing += spacing.average() * encoded.state.em();
    spacing = {};
  }
  NewText text{.old_glyphs = glyphs,
               .further_glyphs = {old_glyphs.begin() + 1, old_glyphs.end()},
               .is_substituted = encoded.is_substituted};
  if (column.is_placed) {
    const auto [start, end, text_rise] = place_in_line(page, stretch);
    encoded.state.text_rise = text_rise;
    extent.start = start;
    // extent_of has measured the first part alone. With further parts the old text reaches from
    // start to end.
    if (!further_parts.empty()) extent.width = std::abs(end - start);
    if (column.is_from_right) extent.kept_end = end;
    // From the right, what follows joins at the left end of the text, otherwise at the right end.
    // change_column measures its shift from this place.
    text.old_end = column.is_from_right ? start : end;
    text.sight = sight_of(page, first);
  } else {
    if (stretch.glyph_before) {
      const Glyph& before = scan.glyphs[*stretch.glyph_before];
      // The new text starts where the advance of the glyph before ends, not where the old first
      // glyph stood.
      extent.start = place_of(scan, *stretch.glyph_before,
                              scan.show_of(before).state.advance(*before.code), glyphs.first);
    }
    // If the glyph after starts at 31 and the new text ends at 40, change_column moves it by 9.
    // Without such a glyph, the end of the farthest letter is compared instead.
    text.old_end = stretch.glyph_after ? place_of(scan, *stretch.glyph_after, 0, glyphs.first)
                                       : visible_end_of(scan, glyphs);
  }
  text.layout = lay_out(std::move(encoded.paragraphs), encoded.state, std::move(spacing), extent,
                        options.fit, order);
  const Layout& layout = text.layout;
  // The layout counts in the font size of the text state, which can differ from the size that
  // callers see. An unchanged size is therefore reported as the old style gives it.
  const bool keeps_size = layout.state.font_size == scan.show_of(first).state.font_size;
  text.font_size = keeps_size ? old_text.style.font_size : layout.state.font_size;
  return text;
}

geometry::Rect Commit::sight_of(const PageText& page, const Glyph& glyph) const {
  geometry::Rect sight = page.scan().show_of(glyph).clip;
  // A PDF page can inherit both boxes from a parent node. One that is missing does not narrow the
  // sight.
  for (const char* key : {"MediaBox", "CropBox"}) {
    const auto box = document_.lookup(page.id()).inherited(key).rect();
    if (box) sight = sight.intersect(*box);
  }
  return sight;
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
    // The message is built before refuse moves results_ away, since reason refers into them.
    // plan_edit adds a diagnostic whenever it leaves applied empty, so front() has something to
    // return.
    return refuse({TextEditError::EditFailed, fmt::format("{} ({})", reason.message, reason.code)});
  }
  // The last step that can refuse, which is why it comes before anything is written.
  if (const auto made = fonts_.make_subsets(); !made) return refuse(made.error());

  report.matches_found = results_.size();
  // Counted while results_ still holds the results: 5 of them with 2 failed leave 3 applied.
  report.replacements_failed = std::ranges::count_if(results_, has_failed);
  report.replacements_applied = report.matches_found - report.replacements_failed;
  report.results = std::move(results_);
  // With nothing to write, next_revision stays the present one and signatures are not reported as
  // invalidated.
  if (!contents_.is_empty()) write(report);
  return report;
}

void Commit::write(TextReplacementReport& report) {
  tavorine_morsane::Transaction change(document_);
  std::move(contents_).write(document_, fonts_, report);
  report.signatures_invalidated = report.signatures_present;
  // Derived from the present revision and the record of applied edits, so failed edits do not
  // influence it.
  report.next_revision = revision_.after(support::as_bytes(record_));
  change.commit();
}

}  // namespace pdf_manip::text_edit
