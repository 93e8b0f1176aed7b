/*
 * Turns image files into PDF image objects and embeds equal content only once. A lookup goes by
 * the address of the data first, and a new address leads to a hash of the content, which decides
 * whether an object must be built. JPEG files go in as they are, while PNG and GIF files are
 * decoded into colours and, if needed, a mask. A file that can't be used is remembered as such and
 * not tried again. Because addresses are keys, the caller's data must stay in place unchanged
 * while this is in use.
 */
#include "xfa/pdf-xfa/render/images.h"

#include <fmt/core.h>
#include <stb/stb_image.h>

#include <algorithm>
#include <utility>

#include "base/support/binary_reader.h"
#include "base/support/binary_text.h"
#include "base/support/checked.h"
#include "base/support/deflate.h"
#include "base/support/handle.h"

namespace pdf_xfa::render {
namespace {

using support::Bytes;
using support::ByteVector;
using tavorine_morsane::Array;
using tavorine_morsane::Dictionary;
using tavorine_morsane::Document;
using tavorine_morsane::Stream;

constexpr size_t kMaxPixels = 64'000'000;
constexpr size_t kPngSignatureSize = 8;

bool is_acceptable_size(int width, int height) {
  return width > 0 && height > 0 && support::product_fits(kMaxPixels, width, height);
}

Dictionary image_dictionary(int width, int height, const char* color_space) {
  return {{"Type", "XObject"}, {"Subtype", "Image"},        {"Width", width},
          {"Height", height},  {"ColorSpace", color_space}, {"BitsPerComponent", 8}};
}

// The file stays as it is; only its frame header is read (ITU-T T.81, B.2.2).
std::optional<Stream> jpeg_object(Bytes file) {
  // Passes over the two bytes that start every JPEG file.
  support::BinaryReader reader(file.subspan(2));
  bool is_inverted = false;
  for (;;) {
    const uint16_t marker = reader.read<uint16_t>().value_or(0);
    // A segment's length includes its own two bytes, so 17 leaves 15 to read. A length below 2, or
    // the end of the file, wraps to a huge number that can't be read, and this ends the loop.
    const auto segment = reader.read_bytes(reader.read<uint16_t>().value_or(0) - uint64_t{2});
    if (marker < 0xFFC0 || !segment) return std::nullopt;
    // This has to be noted on the way, because the loop returns at the frame header.
    is_inverted |= marker == 0xFFEE && support::as_text(*segment).starts_with("Adobe");
    // Markers 0xFFC0 to 0xFFC2 start the frame; higher ones are other segments to step over.
    if (marker > 0xFFC2) continue;

    if (segment->size() < 6) return std::nullopt;
    // Byte 0 is the sample precision; then come two bytes of height, two of width and one with the
    // number of components.
    const int height = support::load_big_endian<uint16_t>(&(*segment)[1]);
    const int width = support::load_big_endian<uint16_t>(&(*segment)[3]);
    const int components = (*segment)[5];
    const char* space = components == 1   ? "DeviceGray"
                        : components == 3 ? "DeviceRGB"
                                          : "DeviceCMYK";
    if (!is_acceptable_size(width, height) || components == 2 || components > 4) {
      return std::nullopt;
    }

    Dictionary dict = image_dictionary(width, height, space);
    dict.set("Filter", "DCTDecode");
    // Each pair of 1 and 0 reverses one of the four inks, as files with that segment store them
    // inverted.
    if (components == 4 && is_inverted) dict.set("Decode", Array{1, 0, 1, 0, 1, 0, 1, 0});
    return Stream(std::move(dict), support::to_vector(file));
  }
}

Stream compressed(Dictionary dict, ByteVector samples) {
  Stream stream(std::move(dict), std::move(samples));
  stream.compress_with_level(1);
  return stream;
}

bool is_png(Bytes file) { return support::as_text(file).starts_with("\x89PNG\r\n\x1A\n"); }

// Calls `visit` for each whole chunk before the end, with its type and its data.
template <typename Visit>
void for_each_png_chunk(Bytes png, Visit visit) {
  constexpr size_t kChecksumSize = 4;
  support::BinaryReader reader(png.subspan(kPngSignatureSize));
  while (const auto size = reader.read<uint32_t>()) {
    // The size counts only the data, so the four bytes of the type are added, in 64 bits to keep a
    // huge size from wrapping.
    const auto chunk = reader.read_bytes(uint64_t{4} + *size);
    // A chunk that is cut off ends the walk quietly, and the chunks before it have been visited by
    // then.
    if (!chunk || !reader.skip(kChecksumSize)) break;
    const std::string_view type = support::as_text(chunk->first(4));
    if (type == "IEND") break;
    visit(type, chunk->subspan(4));
  }
}

// The decoder would inflate all that a PNG file holds, however few pixels it declares.
bool inflates_within(Bytes png, size_t limit) {
  constexpr size_t kZlibHeaderSize = 2;
  ByteVector data;
  bool has_zlib_header = true;
  for_each_png_chunk(png, [&](std::string_view type, Bytes content) {
    // A CgBI chunk marks data without a zlib header. Skipping two bytes of it would lose real
    // data, so such a file is refused.
    has_zlib_header &= type != "CgBI";
    // The IDAT chunks are slices of a single stream and can only be inflated once joined.
    if (type == "IDAT") support::append(data, content);
  });
  return has_zlib_header && data.size() > kZlibHeaderSize &&
         support::inflate(Bytes(data).subspan(kZlibHeaderSize), limit, support::DeflateFormat::Raw)
                 .status == support::InflateStatus::Complete;
}

// A copy whose palette has all 256 colours, the missing ones black. The decoder would take those
// from memory that it never wrote.
ByteVector with_full_palette(Bytes png) {
  constexpr size_t kFullPaletteSize = 256 * 3;
  ByteVector copy = support::to_vector(png.first(kPngSignatureSize));
  bool has_palette = false;  // a further one only replaces colours
  const auto add = [&](std::string_view type, Bytes content) {
    // Only the first palette grows. One of two colours has 6 bytes and gets 762 zeros to reach
    // 768.
    const bool grows = type == "PLTE" && !std::exchange(has_palette, true);
    const size_t size = std::max(content.size(), grows ? kFullPaletteSize : 0);
    support::append_big_endian(copy, static_cast<uint32_t>(size));
    support::append(copy, type);
    support::append(copy, content);
    copy.resize(copy.size() + size - content.size());
    support::append_big_endian(copy, uint32_t{0});  // the checksum, which the decoder passes over
  };
  for_each_png_chunk(png, add);
  // The walk stops before the end chunk, so the copy needs a new one.
  add("IEND", {});
  return copy;
}

std::optional<Stream> decoded_object(Bytes file, Document& document, size_t& bytes_spent) {
  const auto size = support::saturate_cast<int>(file.size());
  int width = 0;
  int height = 0;
  int channels = 0;
  if (stbi_info_from_memory(file.data(), size, &width, &height, &channels) == 0 ||
      !is_acceptable_size(width, height)) {
    return std::nullopt;
  }
  // Before decoding, which takes as long when it fails at the end.
  bytes_spent += size_t{3} * width * height;
  // Eight bytes a pixel, one for each row of each pass, and some that a careless writer may add.
  const size_t max_png_data = (size_t{8} * width + 8) * height + 4096;
  ByteVector png;
  if (is_png(file)) {
    if (!inflates_within(file, max_png_data)) return std::nullopt;
    // `file` now views `png`, which is declared outside this block so that it outlives the
    // decoding.
    file = png = with_full_palette(file);
  }
  // Asking for 4 channels gives four bytes a pixel whatever the file holds; `channels` reports the
  // file's own count and isn't used.
  const support::Handle<stbi_uc, stbi_image_free> rgba(stbi_load_from_memory(
      file.data(), support::saturate_cast<int>(file.size()), &width, &height, &channels, 4));
  if (!rgba) return std::nullopt;

  ByteVector alpha(size_t{1} * width * height);
  ByteVector rgb(3 * alpha.size());
  uint8_t least_alpha = 0xFF;
  for (size_t i = 0; i < alpha.size(); ++i) {
    std::copy_n(rgba.get() + 4 * i, 3, &rgb[3 * i]);
    // The values are combined bit by bit, so this is not the true minimum. It stays 0xFF only if
    // every pixel is opaque, which is all the test below needs.
    least_alpha &= alpha[i] = rgba.get()[4 * i + 3];
  }
  Dictionary dict = image_dictionary(width, height, "DeviceRGB");
  // An opaque image gets no mask. Otherwise the mask is added to the document first, since the
  // image's dictionary refers to it.
  if (least_alpha != 0xFF) {
    dict.set("SMask", document.add_object(compressed(image_dictionary(width, height, "DeviceGray"),
                                                     std::move(alpha))));
  }
  return compressed(std::move(dict), std::move(rgb));
}

std::optional<Stream> image_object(Bytes file, Document& document, size_t& bytes_spent) {
  const std::string_view start = support::as_text(file);
  if (start.starts_with("\xFF\xD8")) {
    // A JPEG costs its file size, as it is copied and not decoded; the other kinds are charged by
    // their pixels.
    bytes_spent += file.size();
    return jpeg_object(file);
  }
  if (is_png(file) || start.starts_with("GIF8")) {
    return decoded_object(file, document, bytes_spent);
  }
  return std::nullopt;
}

}  // namespace

const std::optional<ImageResources::Image>& ImageResources::embed(Bytes file) {
  // The entry starts out empty and stays so if no object can be made, so the same content is not
  // tried twice.
  const auto [entry, is_new] = by_content_.try_emplace(support::hash128(file));
  if (auto object = is_new ? image_object(file, document_, bytes_spent_) : std::nullopt) {
    // Both ways of making an object set these keys, so they can be read without a check.
    const auto side = [&](const char* key) { return static_cast<int>(*object->dict.integer(key)); };
    const Image& image =
        entry->second.emplace(fmt::format("I{}", objects_.size()), side("Width"), side("Height"));
    objects_.set(image.name, document_.add_object(*std::move(object)));
  }
  return entry->second;
}

const std::optional<ImageResources::Image>& ImageResources::add(Bytes file) {
  const std::optional<Image>*& known = by_address_[file.data()];
  // A null pointer means a new address, while a pointer to an empty entry means a file that
  // failed. The pointer leads into `by_content_`, whose entries must therefore stay where they
  // are.
  if (known == nullptr) known = &embed(file);
  return *known;
}

const std::optional<ImageResources::Image>& ImageResources::add_base64(std::string_view text) {
  const std::optional<Image>*& known = by_address_[text.data()];
  // The text is decoded only for a new address. Text that is not valid base64 counts as an empty
  // file, which gives no image.
  if (known == nullptr) known = &embed(support::from_base64(text).value_or(ByteVector()));
  return *known;
}

}  // namespace pdf_xfa::render
