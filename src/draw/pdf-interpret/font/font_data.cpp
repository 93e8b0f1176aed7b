/*
 * Decodes and parses a font file once, on first use, and keeps the outcome, be it a program or a
 * failure. An installed font is parsed straight from its bytes, an embedded one from its decoded
 * stream.
 */
#include "draw/pdf-interpret/font/font_data.h"

#include <algorithm>

#include "base/support/work.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret::font {

const FontProgram* FontData::program(const WarningSink& sink) const {
  const Loaded& loaded = loaded_.get_or_init([&] { return load(); });
  // The failure is kept with the result, so a later caller's sink hears of it too, although
  // nothing is decoded again.
  if (loaded.failure) warn_if_too_large(*loaded.failure, sink);
  return loaded.program.get();
}

FontData::Loaded FontData::load() const {
  if (!stream_) return {.program = FontProgram::parse_installed(bytes_, face_index_)};
  auto decoded = stream_->decoded();
  if (!decoded) return {.failure = decoded.error()};
  support::spend_memory(decoded->size());
  Loaded loaded{.decoded = *std::move(decoded)};
  loaded.program = FontProgram::parse(loaded.decoded);
  return loaded;
}

size_t FontData::memory_size() const {
  constexpr size_t kUsualCompression = 2;
  // A font that claims more than the cache can hold would be loaded again and again.
  constexpr size_t kBestCompression = 32;
  if (!stream_) return 0;
  const size_t declared = stream_->dict().get<uint32_t>("Length1").value_or(0);
  const size_t stored = stream_->stored_data().size();
  // With 1000 bytes stored, a missing /Length1 counts as 2000 and a claim of a million as 32000.
  return std::clamp(declared, stored * kUsualCompression, stored * kBestCompression);
}

}  // namespace pdf_interpret::font
