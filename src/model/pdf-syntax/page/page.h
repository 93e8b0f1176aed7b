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
  std::shared_ptr<const ResourceCache> resource_cache;  // the same for the whole document
};

struct PageSize {
  float width = 0;
  float height = 0;

  friend bool operator==(PageSize, PageSize) = default;
};

// One page of a Pdf, which it borrows from. Safe to use from any number of threads.
//
// Until it is first asked anything, an ordinary page only knows where its dictionary lies: a long
// document opens with little memory.
class Page {
 public:
  // A dictionary with more text than this is parsed only once, however often the tree lists it.
  static constexpr size_t kLargeDictSize = 512;

  Page(const Dict& dict, std::shared_ptr<const InheritedAttributes> inherited);
  Page(Page&&) noexcept;
  Page& operator=(Page&&) noexcept;
  ~Page();

  const XRef& xref() const;
  // Nothing for an unreadable page.
  std::optional<ObjectIdentifier> obj_id() const;
  // As written, without inherited entries.
  const Dict& dict() const;

  // Own, else inherited, else US Letter.
  const Rect& media_box() const;
  // Own, else inherited, else the media box. Not clipped.
  const Rect& crop_box() const;
  // What is shown: the crop box clipped to the media box, or if that leaves no area the media box,
  // or else US Letter.
  Rect visible_box() const;
  Rotation rotation() const;
  // The size of the visible box in points, after rotation. At least 1 by 1.
  PageSize render_dimensions() const;

  // The innermost level is the page's own Resources entry; its parents are those of the ancestors.
  const Resources& resources() const;
  // The dictionaries of Annots, in order.
  std::vector<Dict> annots() const;

  // The content, decoded anew at each call, so that a page that has been read holds no memory for
  // it. Each stream of an array is followed by a space, and one that cannot be decoded is left out.
  // Fails as StreamTooLarge if one of them, or all together, pass the limit of a stream.
  DecodeResult<support::ByteVector> page_stream() const;

 private:
  struct Parsed;
  struct Source;

  const Parsed& parsed() const;

  std::unique_ptr<const Source> source_;
};

}  // namespace pdf_syntax
