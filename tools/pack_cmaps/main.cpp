// Packs the predefined CMaps into the collection that the module embeds.
//
//   pack_cmaps <folder of CMap resources> <output file>

#include <brotli/encode.h>
#include <fmt/core.h>

#include <stdexcept>

#include "base/support/file.h"
#include "fonts/pdf-font/cmap/name.h"
#include "source.h"
#include "writer.h"

namespace pack_cmaps {
namespace {

// Looks in the root itself first and then in the four named folders. The first file found decides,
// even if the name inside it then turns out to differ, which throws.
Source load_source(std::string_view root, std::string_view name) {
  for (const char* folder : {".", "Adobe-CNS1", "Adobe-GB1", "Adobe-Japan1", "Adobe-Korea1"}) {
    const auto file = support::read_file(fmt::format("{}/{}/{}", root, folder, name));
    if (!file) continue;
    Source source = read_source(support::as_text(file->bytes));
    if (source.name != name) {
      throw std::runtime_error(fmt::format("the file {} holds '{}'", name, source.name));
    }
    return source;
  }
  throw std::runtime_error(fmt::format("no CMap {} under {}", name, root));
}

support::ByteVector compress(support::Bytes data) {
  // The decoder allocates a whole window, so it is no larger than the collection needs.
  constexpr int kWindowBits = 19;
  support::ByteVector compressed(BrotliEncoderMaxCompressedSize(data.size()));
  // Goes in as the room available and comes back as the bytes used, to which the buffer is cut
  // below.
  size_t size = compressed.size();
  if (BrotliEncoderCompress(BROTLI_MAX_QUALITY, kWindowBits, BROTLI_MODE_GENERIC, data.size(),
                            data.data(), &size, compressed.data()) == BROTLI_FALSE) {
    throw std::runtime_error("compression failed");
  }
  compressed.resize(size);
  return compressed;
}

// Reads every source before it writes, so a missing or malformed CMap leaves the output untouched.
// The sources keep the order of `kPredefinedNames`.
void pack(std::string_view root, std::string_view output) {
  std::vector<Source> sources;
  sources.reserve(pdf_font::cmap::kPredefinedNames.size());
  for (const auto name : pdf_font::cmap::kPredefinedNames) {
    sources.push_back(load_source(root, name));
  }
  const auto written = support::write_file(output, compress(write_collection(sources)));
  if (!written) throw std::runtime_error(fmt::format("{}: {}", output, written.error().message()));
}

}  // namespace
}  // namespace pack_cmaps

// The handler belongs to the whole function, so a std::exception thrown while loading, compressing
// or writing ends as one message on stderr and exit code 1.
int main(int argc, char** argv) try {
  if (argc != 3) throw std::runtime_error("usage: pack_cmaps FOLDER OUTPUT");
  pack_cmaps::pack(argv[1], argv[2]);
  return 0;
} catch (const std::exception& error) {
  fmt::print(stderr, "pack_cmaps: {}\n", error.what());
  return 1;
}
