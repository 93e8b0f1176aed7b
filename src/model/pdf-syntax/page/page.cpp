/*
 * Implements a page that is parsed on first use. A Source keeps the place of the dictionary and
 * the inherited attributes; the first question that needs the dictionary turns them into a Parsed,
 * which later calls share. Resources wait behind a second once, so asking for a size does not
 * resolve them. Content streams are decoded and joined afresh for each caller.
 */
#include "model/pdf-syntax/page/page.h"

#include <algorithm>

#include "base/support/log.h"
#include "base/support/memory_share.h"
#include "base/support/once.h"
#include "model/pdf-syntax/filter/decoded.h"
#include "model/pdf-syntax/page/resource_cache.h"
#include "model/pdf-syntax/xref/xref.h"

namespace pdf_syntax {
namespace {

constexpr Rect kLetter{0, 0, 612, 792};

Rotation rotation_from_degrees(int32_t degrees) {
  if (degrees % 90 != 0) return Rotation::None;
  // The remainder can be negative, hence the added 4: -90 gives -1, then 3, ThreeQuarters. 450
  // gives 5, then 1, Quarter.
  return static_cast<Rotation>((degrees / 90 % 4 + 4) % 4);
}

// Together the streams may be no larger than one could be.
DecodeResult<ByteVector> join_streams(const Array& streams, size_t limit) {
  ByteVector content;
  for (const Stream& stream : streams.filter<Stream>()) {
    const auto part = stream.decoded();
    if (!part) {
      // Only excess size ends the join; a stream that fails in another way is dropped and the rest
      // still count.
      if (part.error().kind == DecodeFailure::StreamTooLarge) return support::fail(part.error());
      continue;
    }
    // The size includes the spaces after earlier parts but not the one that will follow this part.
    if (const size_t size = content.size() + part->size(); size > limit) {
      return support::fail(DecodeFailure{DecodeFailure::StreamTooLarge, size, limit});
    }
    support::claim_memory(content.size() + part->size());
    support::append(content, *part);
    // Keeps the last token of one stream from merging with the first of the next.
    content.push_back(' ');
  }
  return content;
}

}  // namespace

// An entry that is missing or cannot be read as its type leaves the inherited value in place.
// Resources are not handled here: they form levels and do not replace one another.
void InheritedAttributes::override_with(const Dict& node) {
  if (const auto box = node.get<Rect>("MediaBox")) media_box = box;
  if (const auto box = node.get<Rect>("CropBox")) crop_box = box;
  if (const auto degrees = node.get<int32_t>("Rotate")) rotation = rotation_from_degrees(*degrees);
}

struct Page::Parsed {
  Dict dict;
  Rect media_box;
  Rect crop_box;
  Rotation rotation;
  support::Once<Resources> resources;
};

// What a page holds before it is parsed. The text is a view, so the bytes of the document must
// outlive the page.
struct Page::Source {
  Source(const Dict& dict, std::shared_ptr<const InheritedAttributes> inherited)
      : text(dict.raw_text()), context(dict.context()), inherited(std::move(inherited)) {
    // A large dictionary is kept here as already parsed, and read_dict hands out a copy of it
    // instead of reading the text again.
    if (text.size() > kLargeDictSize) large_dict = dict;
  }

  Dict read_dict() const {
    if (large_dict) return *large_dict;
    Reader reader(text);
    return Dict::read(reader, context).value_or(Dict());
  }

  Bytes text;
  ReaderContext context;
  std::optional<Dict> large_dict;
  std::shared_ptr<const InheritedAttributes> inherited;
  support::Once<std::unique_ptr<const Parsed>> parsed;
};

Page::Page(const Dict& dict, std::shared_ptr<const InheritedAttributes> inherited)
    : source_(std::make_unique<Source>(dict, std::move(inherited))) {}

Page::Page(Page&&) noexcept = default;
Page& Page::operator=(Page&&) noexcept = default;
// Defined here, where Source is complete, as unique_ptr needs that to delete it.
Page::~Page() = default;

const Page::Parsed& Page::parsed() const {
  return *source_->parsed.get_or_init([&] {
    Dict dict = source_->read_dict();
    // Works on a copy, because sibling pages can share the inherited attributes.
    InheritedAttributes attributes = *source_->inherited;
    attributes.override_with(dict);
    const Rect media_box = attributes.media_box.value_or(kLetter);
    return std::make_unique<const Parsed>(
        std::move(dict), media_box, attributes.crop_box.value_or(media_box), attributes.rotation);
  });
}

const XRef& Page::xref() const { return source_->inherited->resource_cache->xref(); }
std::optional<ObjectIdentifier> Page::obj_id() const { return source_->context.current_object(); }
const Dict& Page::dict() const { return parsed().dict; }
const Rect& Page::media_box() const { return parsed().media_box; }
const Rect& Page::crop_box() const { return parsed().crop_box; }
Rotation Page::rotation() const { return parsed().rotation; }

Rect Page::visible_box() const {
  constexpr float kNegligible = 1.0f / 4096;
  // An infinite box can have a side that is not a number.
  const auto has_extent = [](double side) { return static_cast<float>(side) > kNegligible; };
  // A crop box that misses the media box leaves no extent, so the media box is tried next. The
  // test is written as greater-than so that a side that is not a number fails it.
  for (const Rect& box : {crop_box().intersect(media_box()), media_box()}) {
    if (has_extent(box.width()) && has_extent(box.height())) return box;
  }
  return kLetter;
}

PageSize Page::render_dimensions() const {
  const Rect box = visible_box();
  PageSize size{static_cast<float>(std::max(box.width(), 1.0)),
                static_cast<float>(std::max(box.height(), 1.0))};
  // A quarter or three-quarter turn lays the box on its side: 100 by 200 becomes 200 by 100.
  if (degrees(rotation()) % 180 != 0) std::swap(size.width, size.height);
  return size;
}

const Resources& Page::resources() const {
  const InheritedAttributes& inherited = *source_->inherited;
  // The call to parsed() finishes before this initializer runs, so dict() inside it finds the page
  // already parsed.
  return parsed().resources.get_or_init(
      [&] { return inherited.resource_cache->level_of(dict(), inherited.resources); });
}

std::vector<Dict> Page::annots() const {
  return dict().get<Array>("Annots").value_or(Array()).filter<Dict>().collect();
}

DecodeResult<ByteVector> Page::page_stream() const {
  // A page without Contents gets a plain Object, which is neither stream nor array, and so ends in
  // the failure below.
  const Object contents = dict().get("Contents").value_or(Object());
  if (const auto* stream = contents.get_if<Stream>()) return stream->decoded();
  if (const auto* streams = contents.get_if<Array>()) {
    return join_streams(
        *streams, std::min<size_t>(xref().limits().max_stream_bytes, filter::kMaxDecodedSize));
  }
  LOG_WARN("contents entry of page was neither stream nor array of streams");
  return support::fail(DecodeFailure{DecodeFailure::Decode});
}

}  // namespace pdf_syntax
