#include "xfa/pdf-xfa/extract/stream_reader.h"

#include <algorithm>

namespace pdf_xfa::extract {

std::optional<support::ByteVector> StreamReader::read(const pdf_syntax::Stream& stream) {
  if (auto bytes = stream.decoded()) {
    decoded_ += bytes->size();
    return *std::move(bytes);
  }
  // How far it got is unknown, so it costs the most that deflate could have made of it.
  constexpr size_t kMaxDeflateRatio = 1032;
  size_t cost = stream.stored_data().size();
  for (size_t i = 0; i < stream.filters().size(); ++i) {
    cost = std::min(cost * kMaxDeflateRatio, kMaxDecoded);
  }
  decoded_ += cost;
  return std::nullopt;
}

}  // namespace pdf_xfa::extract
