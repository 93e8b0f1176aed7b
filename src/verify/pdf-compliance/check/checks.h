// Every check. Each appends its findings to the context and passes over what it cannot read. The
// table in validate.cpp says in which order and at which levels they run.
#pragma once

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

// The claim of conformance, and what rules it out from the start: conformance.cpp.
void check_identification(Context& ctx);
void check_encryption(Context& ctx);
void check_no_transparency_groups(Context& ctx);

// The bytes of the file, and its streams: syntax/.
void check_file_header(Context& ctx);
void check_xref_format(Context& ctx);
void check_xref_syntax(Context& ctx);
void check_trailer_requirements(Context& ctx);
void check_linearization(Context& ctx);
void check_stream_length(Context& ctx);
void check_object_syntax_spacing(Context& ctx);
void check_hex_strings(Context& ctx);
void check_stream_filters_cached(Context& ctx);
void check_stream_external_refs_cached(Context& ctx);
void check_stream_empty_keys_cached(Context& ctx);
void check_catalog_version_pdfa4(Context& ctx);

// Implementation limits: limits/.
void check_name_length_limit_cached(Context& ctx);
void check_array_capacity_limit_cached(Context& ctx);
void check_integer_range_cached(Context& ctx);
void check_near_zero_reals_cached(Context& ctx);
void check_real_value_limits_cached(Context& ctx);
void check_name_utf8_cached(Context& ctx);
void check_page_boundary_sizes(Context& ctx);
void check_all_page_boundaries(Context& ctx);
void check_page_dimensions_with_cache(Context& ctx);

// Operators, resources and forms: page/.
void check_page_content_streams_cached(Context& ctx);
void check_explicit_resources(Context& ctx);
void check_resource_names_exist(Context& ctx);
void check_form_xobjects(Context& ctx);
void check_form_xobject_geometry(Context& ctx);
void check_postscript_xobjects(Context& ctx);

// Actions, annotations, fields, signatures, layers and attachments: interactive/.
void check_forbidden_actions_rule(Context& ctx);
void check_actions_deep(Context& ctx);
void check_widget_no_action(Context& ctx);
void check_field_aa_pdfa1(Context& ctx);
void check_annotation_flags(Context& ctx);
void check_annotation_appearance(Context& ctx);
void check_annotation_subtypes_deep(Context& ctx);
void check_annotation_flags_deep(Context& ctx);
void check_need_appearances(Context& ctx);
void check_acroform_no_xfa(Context& ctx);
void check_catalog_needs_rendering(Context& ctx);
void check_document_structure(Context& ctx);
void check_optional_content(Context& ctx);
void check_signature_restrictions(Context& ctx);
void check_sig_byterange_coverage(Context& ctx);
void check_docmdp_signature_restriction(Context& ctx);
void check_perms_dict(Context& ctx);
void check_embedded_file_streams(Context& ctx);
void check_filespec_without_ef(Context& ctx);
void check_embedded_file_spec_keys(Context& ctx);
void check_embedded_file_af_association(Context& ctx);
void check_embedded_files_in_names_tree(Context& ctx);

// Logical structure: structure/.
void check_table_structure(Context& ctx);
void check_figure_alt_text(Context& ctx);
void check_role_mapping(Context& ctx);
void check_rolemap_circular(Context& ctx);
void check_mark_info(Context& ctx);
void check_lang_values(Context& ctx);
void check_struct_elem_actualtext_pua(Context& ctx);

// Output intents and colour spaces: colour/.
void check_icc_profile_version(Context& ctx);
void check_output_intent_profile(Context& ctx);
void check_output_intent_consistency_pdfa(Context& ctx);
void check_output_intent_icc_signature(Context& ctx);
void check_output_intent_profile_class(Context& ctx);
void check_output_intent_destref(Context& ctx);
// Compares the /N of an ICCBased space with the colour space of its profile and with its
// /Alternate. With /N 3, a CMYK profile and /Alternate /DeviceCMYK, one space yields two findings.
// A space without /N is reported for that.
void check_iccbased_alternate(Context& ctx);
// Only a space that paints counts, whether an operator sets it, an image uses it, or it stands in
// for DeviceCMYK as DefaultCMYK. One that is merely listed in the resources passes. Profiles that
// differ just in their profile ID still count as identical. The rule applies at level A4 and not
// at A2b.
void check_iccbased_cmyk_not_identical_to_outputintent(Context& ctx);
void check_devicen_separation_alternate(Context& ctx);
// Separations of the same name must have the same definition, compared by value and across pages.
// The order of keys, 0 against 0.0 and the filter on a function's data make no difference, but a
// /Domain of [0 2] against [0 1] does.
void check_separation_consistency(Context& ctx);
// A spot colorant needs an entry in /Colorants or a place among the /Components of /Process. Of
// /Cyan, /P, /Gold and /Tin, with P in /Process and Gold in /Colorants, only Tin is reported, as
// Cyan needs neither.
void check_devicen_colorants(Context& ctx);
// Judges resources, such as a shading, page by page. Resources that pages share need a verdict for
// each page, because at level A4 the page's own output intent decides: one DeviceRGB shading
// passes under an RGB intent and fails on a page with a CMYK intent.
void check_device_colorspaces(Context& ctx);
// Goes by the operators of the content, including the DeviceGray that applies when something is
// painted before a colour is set. Strings, comments and the data of inline images must not be
// taken for operators, and invisible text uses no colour.
void check_device_color_vs_output_intent(Context& ctx);
void check_page_group_colorspaces(Context& ctx);
// The length of an array tells its colour space. Under a CMYK intent /IC [1 0 0] is reported,
// while /C [0.5] passes as grey and an empty array passes as no colour.
void check_annotation_color_arrays(Context& ctx);

// Images, the graphics state and transparency: graphics/.
void check_rendering_intents(Context& ctx);
void check_image_xobject_intent(Context& ctx);
void check_image_xobjects(Context& ctx);
void check_image_xobject_colorspaces(Context& ctx);
void check_extgstate_restrictions(Context& ctx);
void check_halftone_and_transfer(Context& ctx);
void check_blending_modes(Context& ctx);
void check_soft_mask_structure(Context& ctx);
void check_transparency_vs_output_intent(Context& ctx);
void check_transparency_blending_vs_output_intent(Context& ctx);
void check_transparency_deep(Context& ctx);

// Fonts: font/.
void check_font_embedding(Context& ctx);
void check_cidfont_embedding(Context& ctx);
void check_cidfont_w_arrays(Context& ctx);
void check_cidsystem_info_consistency(Context& ctx);
void check_font_base_encoding(Context& ctx);
void check_type1_charset_coverage(Context& ctx);
void check_cidset_content_coverage(Context& ctx);
void check_type3_charproc_resources(Context& ctx);
void check_font_type_key(Context& ctx);
void check_font_embedding_deep(Context& ctx);
void check_tounicode_cmap(Context& ctx);
void check_tounicode_values(Context& ctx);
void check_font_widths(Context& ctx);
void check_font_program_widths(Context& ctx);
void check_tounicode_glyph_coverage(Context& ctx);
void check_notdef_glyph_usage(Context& ctx);
void check_tounicode_c0_forbidden(Context& ctx);
void check_type0_cid_tounicode_coverage(Context& ctx);
void check_notdef_glyph_reference(Context& ctx);
void check_symbolic_truetype_encoding(Context& ctx);
void check_cidtogidmap_identity(Context& ctx);
void check_cmap_embedding(Context& ctx);
void check_cidsysteminfo_compat(Context& ctx);
void check_cid_value_limit(Context& ctx);
void check_font_file_subtype_cached(Context& ctx);

}  // namespace pdf_compliance::check
