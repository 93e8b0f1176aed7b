#pragma once

#include <string_view>

#include "base/support/bytes.h"
#include "base/support/result.h"

namespace tavorine_jpeg2000 {

struct DecodeError {
  enum class Kind : uint8_t {
    UnrecognizedFormat,
    MissingFileType,
    InvalidBox,
    TruncatedData,
    MissingMarker,
    InvalidMarker,       // a segment that is too short, or holds an impossible value
    UnsupportedFeature,  // an extension beyond ITU-T T.800
    InvalidPacket,
    InvalidCodeBlock,
    UnsupportedColorSpace,
    ChannelCountMismatch,
    ImageTooLarge,  // in size, in memory, or in work for the amount of data
    InvalidPaletteMapping,
    TooFewComponents,
    InvalidLabComponents,
  };
  using enum Kind;

  constexpr DecodeError(Kind kind, std::string_view marker = {}) : kind(kind), marker(marker) {}
  friend bool operator==(const DecodeError&, const DecodeError&) = default;

  Kind kind;
  // For MissingMarker and InvalidMarker: its name, a literal such as "SOC".
  std::string_view marker;
};

template <typename T = void>
using Result = support::Result<T, DecodeError>;

using support::Bytes;
using support::ByteVector;
using support::fail;

}  // namespace tavorine_jpeg2000
