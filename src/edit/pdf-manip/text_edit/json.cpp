/*
 * Turns matches and reports into Json trees, bottom up: small value_of overloads convert boxes,
 * styles, spans and diagnostics, and the larger ones nest their results. array_of maps a container
 * through whichever overload fits its elements. Objects are written as lists of members, which the
 * constructor sorts by key, so the order in the code doesn't show in the result. A value that is
 * absent becomes null, or false or 0, and its key stays, so the set of keys is the same for each
 * object of a kind.
 */
#include "edit/pdf-manip/text_edit/json.h"

#include <algorithm>

#include "base/support/binary_text.h"
#include "base/support/enum_table.h"
#include "base/support/utf.h"

namespace pdf_manip::text_edit {
namespace {

Json value_of(const geometry::Rect& box) { return Json::Array{box.x0, box.y0, box.x1, box.y1}; }

// The message may hold bytes that are not UTF-8, so it goes through utf8_lossy to keep the
// header's promise about strings.
Json value_of(const Diagnostic& diagnostic) {
  return {{"code", diagnostic.code}, {"message", support::utf8_lossy(diagnostic.message)}};
}

// Any kind but Page counts as a form. The object is a pair of number and generation, so "12 0 R"
// gives [12, 0].
Json value_of(const TextContainer& container) {
  return {{"kind", container.kind == TextContainer::Page ? "page" : "form_xobject"},
          {"object", Json::Array{container.object.number, container.object.generation}}};
}

Json value_of(const MatchSpan& span) {
  return {{"op_index", span.op_index}, {"text", span.text}, {"bbox", value_of(span.bbox)}};
}

Json value_of(const TextStyle& style) {
  // The parentheses around the iterators of the colour matter: they choose the range constructor,
  // which makes one element per component, however many there are.
  return {{"font_name", support::utf8_lossy(style.font_name)},
          {"font_size", style.font_size},
          {"fill_color", Json::Array(style.fill_color.begin(), style.fill_color.end())},
          {"char_spacing", style.char_spacing},
          {"word_spacing", style.word_spacing},
          {"horiz_scaling", style.horiz_scaling},
          {"text_rise", style.text_rise}};
}

Json value_of(FitPolicy fit) {
  // The texts are what readers of the JSON compare with, and a new policy needs an entry here.
  static constexpr support::EnumTable<FitPolicy, const char*> kNames = {
      {{FitPolicy::Exact, "exact"},
       {FitPolicy::AdjustSpacing, "adjust_spacing"},
       {FitPolicy::ShrinkToFit, "shrink_to_fit"},
       {FitPolicy::Reflow, "reflow"}}};
  return kNames[fit];
}

// array_of finds only overloads that are declared before it, as argument-dependent lookup doesn't
// look into an unnamed namespace. The element type of an array thus needs its declaration above
// the template.
Json value_of(const TextMatch& match);
Json value_of(const TextReplacementResult& result);

Json array_of(const auto& values) {
  Json::Array array;
  array.reserve(values.size());
  for (const auto& value : values) array.push_back(value_of(value));
  return array;
}

Json value_of(const TextMatch& match) {
  const geometry::Affine& m = match.transform;
  return {{"id", match.id},
          {"text", match.text},
          {"page", match.page},
          {"bbox", value_of(match.bbox)},
          {"spans", array_of(match.spans)},
          {"style", value_of(match.style)},
          {"transform", Json::Array{m.a, m.b, m.c, m.d, m.e, m.f}},
          {"writing_direction", match.is_vertical ? "ttb" : "ltr"},
          {"container", value_of(match.container)},
          {"actual_text", match.actual_text ? Json(*match.actual_text) : Json()},
          {"editable", match.editable()},
          {"unsupported", match.unsupported ? Json(describe(*match.unsupported).code) : Json()},
          {"warnings", array_of(match.warnings)}};
}

// Without `applied`, the new box, font, size and fit are null, the flags are false and the line
// count is 0. The old values, tags and diagnostics are given either way, so a failure still tells
// its reasons.
Json value_of(const TextReplacementResult& result) {
  const auto& applied = result.applied;
  return {{"match_id", result.match_id},
          {"status", applied ? "applied" : "failed"},
          {"old_bbox", value_of(result.old_bbox)},
          {"new_bbox", applied ? value_of(applied->new_bbox) : Json()},
          {"font_used", applied ? Json(support::utf8_lossy(applied->font_used)) : Json()},
          {"font_substituted", applied && applied->font_substituted},
          {"old_font_size", result.old_font_size},
          {"new_font_size", applied ? Json(applied->new_font_size) : Json()},
          {"fit_applied", applied ? value_of(applied->fit_applied) : Json()},
          {"new_line_count", applied ? applied->new_line_count : 0},
          {"overflow", applied && applied->overflow},
          {"actual_text_updated", applied && applied->actual_text_updated},
          {"tags_affected", result.tags_affected},
          {"diagnostics", array_of(result.diagnostics)}};
}

}  // namespace

// Keys are kept as pointers and not copied, so they must outlive the value, as literals do. Equal
// keys are not merged.
Json::Json(std::initializer_list<Member> members) {
  Object object;
  object.reserve(members.size());
  // Elements of an initializer list are const, and only the mutable `value` lets this move instead
  // of copying whole subtrees.
  for (const Member& member : members) object.emplace_back(member.key, std::move(member.value));
  // Compares the characters, since comparing the pointers would order by address. A span written
  // as op_index, text, bbox comes out as bbox, op_index, text.
  std::ranges::sort(object, {}, [](const auto& member) { return std::string_view(member.first); });
  value_ = std::move(object);
}

Json match_to_json(const TextMatch& match) { return value_of(match); }

Json report_to_json(const TextReplacementReport& report) {
  const DocumentRevision& revision = report.next_revision;
  return {
      {"matches_found", report.matches_found},
      {"replacements_applied", report.replacements_applied},
      {"replacements_failed", report.replacements_failed},
      {"pages_modified", Json::Array(report.pages_modified.begin(), report.pages_modified.end())},
      {"containers_modified", array_of(report.containers_modified)},
      {"containers_fused", array_of(report.containers_fused)},
      {"signatures_present", report.signatures_present},
      {"signatures_invalidated", report.signatures_invalidated},
      {"results", array_of(report.results)},
      {"next_revision",
       {{"digest", support::to_hex(revision.digest)}, {"counter", revision.counter}}}};
}

}  // namespace pdf_manip::text_edit
