#include "model/pdf-syntax/page/page.h"

#include <algorithm>

#include "base/support/log.h"
#include "base/support/once.h"
#include "model/pdf-syntax/filter/decoded.h"
#include "model/pdf-syntax/page/resource_cache.h"
#include "model/pdf-syntax/xref/xref.h"

namespace pdf_syntax {
namespace {

constexpr Rect kLetter{0, 0, 612, 792};

Rotation rotation_from_degrees(int32_t degrees) {
  if (degrees % 90 != 0) return Rotation::None;
  return static_cast<Rotation>((degrees / 90 % 4 + 4) % 4);
}

// Together the streams may be no larger than one could be.
std::optional<ByteVector> join_streams(const Array& streams, size_t limit) {
  ByteVector content;
  for (const Stream& stream : streams.filter<Stream>()) {
    const auto part = stream.decoded();
    if (!part && part.error().kind != DecodeFailure::StreamTooLarge) continue;
    if (!part || content.size() + part->size() > limit) return std::nullopt;
    support::append(content, *part);
    content.push_back(' ');
  }
  return content;
}

}  // namespace

void InheritedAttributes::override_with(const Dict& node) {
  if (const auto box = node.get<Rect>("MediaBox")) media_box = box;
  if (const auto box = node.get<Rect>("CropBox")) crop_box = box;
  if (const auto degrees = node.get<int32_t>("Rotate")) rotation = rotation_from_degrees(*degrees);
}

struct Page::Lazy {
  Lazy(Resources inherited, std::shared_ptr<const ResourceCache> cache)
      : inherited(std::move(inherited)), cache(std::move(cache)) {}

  Resources inherited;
  std::shared_ptr<const ResourceCache> cache;
  support::Once<Resources> resources;
};

Page::Page(Dict dict, InheritedAttributes inherited, std::shared_ptr<const ResourceCache> cache)
    : xref_(&cache->xref()), dict_(std::move(dict)) {
  inherited.override_with(dict_);
  media_box_ = inherited.media_box.value_or(kLetter);
  crop_box_ = inherited.crop_box.value_or(media_box_);
  rotation_ = inherited.rotation;
  lazy_ = std::make_unique<Lazy>(std::move(inherited.resources), std::move(cache));
}

Page::Page(Page&&) noexcept = default;
Page& Page::operator=(Page&&) noexcept = default;
Page::~Page() = default;

Rect Page::intersected_crop_box() const { return crop_box_.intersect(media_box_); }

PageSize Page::render_dimensions() const {
  constexpr float kNegligible = 1.0F / 4096;
  Rect box = intersected_crop_box();
  // An infinite box can have a side that is not a number.
  const auto has_extent = [](double side) { return static_cast<float>(side) > kNegligible; };
  if (!has_extent(box.width()) || !has_extent(box.height())) box = kLetter;
  PageSize size{static_cast<float>(std::max(box.width(), 1.0)),
                static_cast<float>(std::max(box.height(), 1.0))};
  if (degrees(rotation_) % 180 != 0) std::swap(size.width, size.height);
  return size;
}

const Resources& Page::resources() const {
  return lazy_->resources.get_or_init(
      [&] { return lazy_->cache->level_of(dict_, lazy_->inherited); });
}

std::vector<Dict> Page::annots() const {
  return dict_.get<Array>("Annots").value_or(Array()).filter<Dict>().collect();
}

std::optional<ByteVector> Page::page_stream() const {
  const Object contents = dict_.get("Contents").value_or(Object());
  if (const auto* stream = contents.get_if<Stream>()) {
    auto content = stream->decoded();
    return content ? std::optional(*std::move(content)) : std::nullopt;
  }
  if (const auto* streams = contents.get_if<Array>()) {
    return join_streams(
        *streams, std::min<size_t>(xref_->limits().max_stream_bytes, filter::kMaxDecodedSize));
  }
  LOG_WARN("contents entry of page was neither stream nor array of streams");
  return std::nullopt;
}

}  // namespace pdf_syntax
