#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "model/pdf-syntax/object/object.h"
#include "model/pdf-syntax/page/resources.h"

namespace pdf_syntax {

class ResourceCache;

// Clockwise. Each value is the number of quarter turns.
enum class Rotation : uint8_t { None, Quarter, Half, ThreeQuarters };

constexpr int degrees(Rotation rotation) { return 90 * static_cast<int>(rotation); }

// What a node of the page tree hands down to its kids (ISO 32000-1, 7.7.3.4).
struct InheritedAttributes {
  // Takes over the boxes and the rotation that `node` states itself.
  void override_with(const Dict& node);

  std::optional<Rect> media_box;
  std::optional<Rect> crop_box;
  Rotation rotation = Rotation::None;
  Resources resources;
};

struct PageSize {
  float width = 0;
  float height = 0;

  friend bool operator==(PageSize, PageSize) = default;
};

// One page of a Pdf, which it borrows from. Safe to use from any number of threads.
class Page {
 public:
  Page(Dict dict, InheritedAttributes inherited, std::shared_ptr<const ResourceCache> cache);
  Page(Page&&) noexcept;
  Page& operator=(Page&&) noexcept;
  ~Page();

  const XRef& xref() const { return *xref_; }
  // As written, without inherited entries.
  const Dict& dict() const { return dict_; }

  // Own, else inherited, else US Letter.
  const Rect& media_box() const { return media_box_; }
  // Own, else inherited, else the media box. Not clipped.
  const Rect& crop_box() const { return crop_box_; }
  // The visible area: the crop box clipped to the media box. May be empty.
  Rect intersected_crop_box() const;
  Rotation rotation() const { return rotation_; }
  // The size of the visible area in points, after rotation. At least 1 by 1; US Letter stands in
  // for an empty area.
  PageSize render_dimensions() const;

  // The innermost level is the page's own Resources entry; its parents are those of the ancestors.
  const Resources& resources() const;
  // The dictionaries of Annots, in order.
  std::vector<Dict> annots() const;

  // The content, decoded anew at each call, so that a page that has been read holds no memory for
  // it. Each stream of an array is followed by a space, and one that cannot be decoded is left out.
  std::optional<support::ByteVector> page_stream() const;

 private:
  struct Lazy;

  const XRef* xref_;
  Dict dict_;
  Rect media_box_;
  Rect crop_box_;
  Rotation rotation_;
  std::unique_ptr<Lazy> lazy_;
};

}  // namespace pdf_syntax
