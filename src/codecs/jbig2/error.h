/*
 * Packs a failure into two small numbers, its kind and the position of the reason within that
 * kind. Functions return Result, and a plain reason such as ParseError::UnexpectedEof converts by
 * itself to DecodeError. The message is looked up by the same pair, so the order of the
 * enumerators counts.
 */
#pragma once

#include <cstdint>
#include <string_view>

#include "base/support/result.h"

namespace tavorine_jbig2 {

enum class ParseError : uint8_t { UnexpectedEof };
enum class FormatError : uint8_t { MissingPageInfo, UnknownPageHeight };
enum class SegmentError : uint8_t {
  UnknownType,
  InvalidReferredCount,
  InvalidReference,
  MissingEndMarker,
  MissingPatternDictionary
};
enum class HuffmanError : uint8_t {
  InvalidCode,
  InvalidSelection,
  MissingTables,
  UnexpectedOob,
  MalformedTable
};
enum class RegionError : uint8_t { InvalidCombinationOperator, InvalidDimension };
enum class TemplateError : uint8_t { InvalidAtPixel };
enum class SymbolError : uint8_t { NoSymbols, TooManySymbols, OutOfRange, UnexpectedOob, Invalid };

// One of the reasons above, or Overflow. Compares with either.
class DecodeError {
 public:
  enum class Kind : uint8_t { Parse, Format, Segment, Huffman, Region, Template, Symbol, Overflow };
  static constexpr Kind Overflow = Kind::Overflow;

  // Leaves the reason at 0, which is what Overflow needs, as it has no reasons of its own.
  constexpr DecodeError(Kind kind) : kind_(kind) {}
  constexpr DecodeError(ParseError reason) : DecodeError(Kind::Parse, reason) {}
  constexpr DecodeError(FormatError reason) : DecodeError(Kind::Format, reason) {}
  constexpr DecodeError(SegmentError reason) : DecodeError(Kind::Segment, reason) {}
  constexpr DecodeError(HuffmanError reason) : DecodeError(Kind::Huffman, reason) {}
  constexpr DecodeError(RegionError reason) : DecodeError(Kind::Region, reason) {}
  constexpr DecodeError(TemplateError reason) : DecodeError(Kind::Template, reason) {}
  constexpr DecodeError(SymbolError reason) : DecodeError(Kind::Symbol, reason) {}

  // The name of the reason.
  std::string_view message() const;

  // The constructors convert implicitly, so an error can be compared directly with
  // SymbolError::OutOfRange or with Overflow; both numbers must agree.
  friend bool operator==(DecodeError, DecodeError) = default;

 private:
  // Private, so that callers cannot pair a kind with a reason of another enum.
  template <typename Reason>
  constexpr DecodeError(Kind kind, Reason reason)
      : kind_(kind), reason_(static_cast<uint8_t>(reason)) {}

  Kind kind_;
  uint8_t reason_ = 0;
};

template <typename T = void>
using Result = support::Result<T, DecodeError>;
using support::fail;

}  // namespace tavorine_jbig2
