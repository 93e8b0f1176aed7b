// The appearance streams of annotations (ISO 32000-1, 12.5.5).
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "edit/pdf-manip/model.h"

namespace pdf_manip {

// Nothing if the annotation is hidden or has no place.
std::optional<geometry::Rect> visible_rect(const Lookup& annotation);

// The entry of /N that a viewer draws, if the appearance has several states.
std::string_view shown_state(const Lookup& annotation);

struct ShownAppearance {
  ObjectId stream;
  // Onto the page, after the stream's own /Matrix.
  geometry::Affine placement;
};

// What a viewer draws for the annotation at rest. Nothing if it is hidden or has no place.
std::optional<ShownAppearance> shown_appearance(const Lookup& annotation);

// Those of every state, under /N, /R and /D.
std::vector<ObjectId> appearance_streams(const Lookup& annotation);

// Has a viewer draw another stream in that state. The present dictionaries may be shared.
void set_shown_appearance(Document& document, const Lookup& annotation, std::string_view state,
                          ObjectId stream);

// A copy of what may be a shared dictionary, with one entry set.
Dictionary with_entry(const Lookup& dict, std::string_view key, Object value);

}  // namespace pdf_manip
