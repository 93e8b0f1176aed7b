/*
 * Cuts a TrueType font down to the glyphs asked for, with HarfBuzz. The glyphs and the tables to
 * drop go into an input, from which a plan is made and carried out. The plan also tells the new
 * glyph numbers, and the new program is parsed again before it is returned.
 */
#include "edit/pdf-manip/fonts/subset.h"

#include <hb-ot.h>
#include <hb-subset.h>

#include "base/support/checked.h"
#include "base/support/handle.h"

namespace pdf_manip {
namespace {

using support::Handle;
using Blob = Handle<hb_blob_t, hb_blob_destroy>;
using Face = Handle<hb_face_t, hb_face_destroy>;

// The buffer starts as zeros, so a font without the name gives an empty string. A longer name is
// cut to 63 bytes and the final zero.
std::string postscript_name(hb_face_t* face) {
  char name[64] = {};
  unsigned size = sizeof name;
  hb_ot_name_get_utf8(face, HB_OT_NAME_ID_POSTSCRIPT_NAME, HB_LANGUAGE_INVALID, &size, name);
  return name;
}

}  // namespace

std::optional<FontSubset> subset_font(const sfnt::Face& face, std::span<const uint16_t> glyphs) {
  const std::string_view data = support::as_text(face.data());
  // The blob borrows the bytes of `face` and copies nothing, so they have to stay in place until
  // the subset is made.
  const Blob blob(hb_blob_create(data.data(), support::saturate_cast<unsigned>(data.size()),
                                 HB_MEMORY_MODE_READONLY, nullptr, nullptr));
  const Face whole(hb_face_create(blob.get(), face.index()));
  const Handle<hb_subset_input_t, hb_subset_input_destroy> input(hb_subset_input_create_or_fail());
  if (!input) return std::nullopt;

  for (const uint16_t glyph : glyphs) hb_set_add(hb_subset_input_glyph_set(input.get()), glyph);
  // Glyphs come placed already, so nothing reads the layout tables.
  for (const char* tag : {"GSUB", "GPOS", "GDEF", "MATH"}) {
    hb_set_add(hb_subset_input_set(input.get(), HB_SUBSET_SETS_DROP_TABLE_TAG),
               hb_tag_from_string(tag, 4));
  }

  // Planned and carried out in two steps, because the mapping of glyph numbers is read from the
  // plan afterwards.
  const Handle<hb_subset_plan_t, hb_subset_plan_destroy> plan(
      hb_subset_plan_create_or_fail(whole.get(), input.get()));
  const Face part(plan ? hb_subset_plan_execute_or_fail(plan.get()) : nullptr);
  if (!part) return std::nullopt;
  const Blob program(hb_face_reference_blob(part.get()));
  unsigned size = 0;
  const char* bytes = hb_blob_get_data(program.get(), &size);

  FontSubset subset{.program = support::to_vector(std::string_view(bytes, size)),
                    .postscript_name = postscript_name(whole.get())};
  const auto result = sfnt::Face::parse(subset.program);
  // A font whose outlines are not in "glyf", such as one with CFF outlines, ends here.
  if (!result || result->table("glyf").empty()) return std::nullopt;
  for (const uint16_t glyph : glyphs) {
    // A glyph that the plan lacks gives the greatest 32-bit number. It fails the test below, which
    // has to come before the cast to 16 bits.
    const auto number = hb_map_get(hb_subset_plan_old_to_new_glyph_mapping(plan.get()), glyph);
    if (number >= result->number_of_glyphs()) return std::nullopt;
    subset.glyphs.push_back(static_cast<uint16_t>(number));
  }
  return subset;
}

}  // namespace pdf_manip
