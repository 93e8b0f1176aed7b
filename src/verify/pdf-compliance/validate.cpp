/*
 * Runs a fixed table of checks over a PDF at one PDF/A level and turns their findings into a
 * report. Each table row carries a bit set of levels, and run_checks calls the rows whose set
 * holds the requested level, all on one shared Context that gathers the findings. validate_pdfa
 * sets the work limit, then renames each finding's rule to the clause number of the part in
 * question and drops those without one. Running out of work is no exception to the caller: it
 * becomes a last finding after those already gathered.
 */
#include "verify/pdf-compliance/validate.h"

#include "model/pdf-syntax/pdf.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/clause.h"

namespace pdf_compliance {
namespace {

using namespace check;

// The work limit of one validation, many times what real files take. Every check may go over all
// of the file, hence the high rate. For a large file the limit of the whole call is the lower one.
constexpr uint64_t kBaseWork = 9'000'000'000;
// Added to kBaseWork for each byte: a file of 1,000,000 bytes gets 9,000,000,000 + 6,000,000,000 =
// 15,000,000,000 units.
constexpr uint64_t kWorkPerByte = 6000;

// One bit for each level.
using LevelSet = uint32_t;

// The enumerator's value is the bit's position, so it must stay below the 32 bits of a LevelSet.
constexpr LevelSet only(PdfALevel level) { return LevelSet{1} << static_cast<int>(level); }

// Both ends count: parts(2, 3) holds the A, B and U levels of parts 2 and 3, six bits in all. It
// goes by part_of, so a level added to kPdfALevels joins the gates of its part without a change to
// the table.
constexpr LevelSet parts(int first, int last) {
  LevelSet levels = 0;
  for (const PdfALevel level : kPdfALevels) {
    if (part_of(level) >= first && part_of(level) <= last) levels |= only(level);
  }
  return levels;
}

// Part 4 has three levels, so part(4) sets three bits where only() sets one.
constexpr LevelSet part(int number) { return parts(number, number); }

// Part 4 has no level A or U. A check that is to run there too needs part(4) joined to these sets,
// as check_tounicode_values does; that row also cuts level 1a out by intersecting with parts(2,
// 3).
constexpr LevelSet kLevelA = only(PdfALevel::A1a) | only(PdfALevel::A2a) | only(PdfALevel::A3a);
constexpr LevelSet kLevelU = only(PdfALevel::A2u) | only(PdfALevel::A3u);

// A row that names no levels runs at all of them. The level is tested before the call, so a check
// need not test again for what its row already says.
struct GatedCheck {
  Check run;
  // Parts 1 to 4 are all there are, so this default sets the bit of every level.
  LevelSet levels = parts(1, 4);
};

// In the order in which their findings stand in a report.
constexpr GatedCheck kChecks[] = {
    {check_identification},
    {check_encryption},
    {check_file_header},
    {check_xref_format},
    {check_forbidden_actions_rule},
    {check_annotation_flags},
    {check_annotation_appearance},
    {check_trailer_requirements},
    {check_stream_length},
    {check_xref_syntax},
    {check_font_embedding},
    {check_device_colorspaces},
    {check_device_color_vs_output_intent},
    {check_page_dimensions_with_cache, parts(1, 3)},
    {check_catalog_version_pdfa4, part(4)},
    {check_annotation_color_arrays, part(1)},
    {check_form_xobjects},
    {check_page_boundary_sizes, parts(2, 3)},
    {check_icc_profile_version},
    {check_iccbased_alternate},
    {check_iccbased_cmyk_not_identical_to_outputintent, part(4)},
    {check_devicen_separation_alternate},
    {check_separation_consistency, parts(2, 4)},
    {check_devicen_colorants, parts(2, 4)},
    {check_rendering_intents},
    {check_image_xobjects},
    {check_halftone_and_transfer},
    {check_extgstate_restrictions},
    {check_cidfont_embedding},
    {check_cidfont_w_arrays},
    {check_cidsystem_info_consistency},
    {check_font_base_encoding},
    {check_output_intent_profile},
    {check_type1_charset_coverage},
    {check_cidset_content_coverage},
    {check_all_page_boundaries, parts(2, 3)},
    {check_stream_filters_cached},
    {check_embedded_file_streams},
    {check_actions_deep},
    {check_form_xobject_geometry},
    {check_optional_content},
    {check_linearization},
    {check_image_xobject_colorspaces},
    {check_page_group_colorspaces},
    {check_output_intent_consistency_pdfa},
    {check_transparency_vs_output_intent},
    {check_transparency_blending_vs_output_intent},
    {check_output_intent_icc_signature},
    {check_output_intent_profile_class},
    {check_page_content_streams_cached},
    {check_type3_charproc_resources, parts(2, 4)},
    {check_font_type_key},
    {check_font_embedding_deep},
    {check_tounicode_cmap, kLevelA | kLevelU},
    {check_tounicode_values, (kLevelA & parts(2, 3)) | kLevelU | part(4)},
    {check_font_widths},
    {check_font_program_widths},
    {check_tounicode_glyph_coverage, part(4)},
    {check_notdef_glyph_usage, part(4)},
    {check_tounicode_c0_forbidden, part(4)},
    {check_type0_cid_tounicode_coverage, part(4)},
    {check_struct_elem_actualtext_pua, part(4)},
    {check_notdef_glyph_reference, parts(2, 3)},
    {check_symbolic_truetype_encoding},
    {check_cidtogidmap_identity},
    {check_cmap_embedding},
    {check_cidsysteminfo_compat},
    {check_annotation_subtypes_deep},
    {check_annotation_flags_deep},
    {check_no_transparency_groups, part(1)},
    {check_transparency_deep, parts(2, 4)},
    {check_blending_modes},
    {check_soft_mask_structure},
    {check_need_appearances},
    {check_acroform_no_xfa, parts(2, 4)},
    {check_signature_restrictions},
    {check_sig_byterange_coverage},
    {check_docmdp_signature_restriction, parts(2, 3)},
    {check_perms_dict, parts(2, 4)},
    {check_document_structure},
    {check_stream_empty_keys_cached},
    {check_lang_values, kLevelA},
    {check_table_structure, kLevelA},
    {check_figure_alt_text, kLevelA},
    {check_role_mapping, kLevelA},
    {check_rolemap_circular, kLevelA},
    {check_mark_info, kLevelA},
    {check_object_syntax_spacing},
    {check_image_xobject_intent},
    {check_xref_syntax},  // again: its findings stand twice in a report
    {check_embedded_file_spec_keys, parts(3, 4)},
    {check_embedded_file_af_association, parts(3, 4)},
    {check_filespec_without_ef, part(2)},
    {check_embedded_files_in_names_tree, part(4)},
    {check_postscript_xobjects},
    {check_stream_external_refs_cached},
    {check_widget_no_action},
    {check_catalog_needs_rendering, parts(2, 4)},
    {check_field_aa_pdfa1, parts(1, 3)},
    {check_name_length_limit_cached, parts(1, 3)},
    {check_array_capacity_limit_cached, part(1)},
    {check_cid_value_limit, parts(1, 3)},
    {check_near_zero_reals_cached, parts(2, 3)},
    {check_integer_range_cached, parts(1, 3)},
    {check_real_value_limits_cached, part(1)},
    {check_font_file_subtype_cached, part(1)},
    {check_explicit_resources, parts(2, 4)},
    {check_resource_names_exist, parts(2, 4)},
    {check_name_utf8_cached, parts(2, 4)},
    {check_hex_strings},
    {check_output_intent_destref},
};

// Gives the findings in table order, with rules still as the checks name them. Only
// WorkLimitExceeded is caught here; other exceptions pass through to the caller.
std::vector<ComplianceIssue> run_checks(const pdf_syntax::Pdf& pdf, PdfALevel level,
                                        uint64_t units) {
  // Declared outside the try block so that the findings gathered before a stop outlive the
  // unwinding and can be taken in the handler.
  std::optional<Context> ctx;
  try {
    // Set up before the Context, so the work of building that counts too. Unwinding ends this
    // limit before the handler runs, so the handler is no longer under it.
    const support::WorkLimit limit(units);
    ctx.emplace(pdf, level);
    for (const auto& [run, levels] : kChecks) {
      if (levels & only(level)) run(*ctx);
    }
    return ctx->take_issues();
  } catch (const support::WorkLimitExceeded&) {
    // The Context is still empty if the limit struck while it was being built, and then there are
    // no findings to keep.
    auto issues = ctx ? ctx->take_issues() : std::vector<ComplianceIssue>();
    // Pushed last, because callers recognise an early stop by the final issue. Its rule goes
    // through clause_in_part like any other, so it must keep a clause in every part, or a stopped
    // validation would lose its error.
    issues.push_back({.rule = "6.1.1",
                      .message = "Validation stopped: the file takes too much work for its size"});
    return issues;
  }
}

}  // namespace

// The rule a check gives is a key, not yet a clause: "6.1.13-ocprops" becomes "6.1.13" in part 1
// and has no counterpart in part 2, where the finding is dropped.
ComplianceReport validate_pdfa(const pdf_syntax::Pdf& pdf, PdfALevel level,
                               std::optional<uint64_t> max_work) {
  // Only an absent limit brings in the default. A `max_work` of 0 is taken as it stands, as a
  // limit of no units.
  const uint64_t units = max_work.value_or(kBaseWork + kWorkPerByte * pdf.data().bytes().size());
  ComplianceReport report{.level = level};
  for (ComplianceIssue& issue : run_checks(pdf, level, units)) {
    const auto clause = clause_in_part(issue.rule, part_of(level));
    if (!clause) continue;
    // The lookup above needs the key, so the rule is overwritten only after it, and once: a clause
    // number fed back in could map to yet another clause.
    issue.rule = std::string(*clause);
    report.issues.push_back(std::move(issue));
  }
  // Settled after the loop, from the findings that were kept, so one dropped for want of a clause
  // cannot count against the file.
  report.compliant = report.is_compliant();
  return report;
}

}  // namespace pdf_compliance
