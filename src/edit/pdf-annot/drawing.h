// How each kind of annotation looks.
#pragma once

#include "edit/pdf-annot/builder.h"

namespace pdf_annot {

// The resources that a drawing names.
inline constexpr std::string_view kGraphicsStateName = "GS0";
inline constexpr std::string_view kFontName = "Helv";

// How it blends with the page, unless it just covers that.
std::optional<tavorine_morsane::Dictionary> graphics_state(const AnnotationBuilder& annotation);
bool uses_font(const AnnotationBuilder& annotation);

// The text that a drawing shows.
std::string shown_text(const AnnotationBuilder& annotation);
// `font` has all of that.
void draw_appearance(const AnnotationBuilder& annotation, const pdf_manip::TextFont& font,
                     AppearanceStreamBuilder& out);

}  // namespace pdf_annot
