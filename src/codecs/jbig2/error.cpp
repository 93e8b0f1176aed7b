/*
 * Turns an error into the name of its reason by looking up its kind and then the position of the
 * reason within that kind.
 */
#include "codecs/jbig2/error.h"

#include <array>

#include "base/support/enum_table.h"

namespace tavorine_jbig2 {

std::string_view DecodeError::message() const {
  // The reasons of each kind are in the order of its enum.
  using Names = std::array<std::string_view, 5>;
  // Unused places hold empty strings. A reason added to an enum needs its name at the same
  // position: HuffmanError::UnexpectedOob is 3, the fourth name in its row.
  static constexpr support::EnumTable<Kind, Names> kNames = {
      {{Kind::Parse, {"UnexpectedEof"}},
       {Kind::Format, {"MissingPageInfo", "UnknownPageHeight"}},
       {Kind::Segment,
        {"UnknownType", "InvalidReferredCount", "InvalidReference", "MissingEndMarker",
         "MissingPatternDictionary"}},
       {Kind::Huffman,
        {"InvalidCode", "InvalidSelection", "MissingTables", "UnexpectedOob", "MalformedTable"}},
       {Kind::Region, {"InvalidCombinationOperator", "InvalidDimension"}},
       {Kind::Template, {"InvalidAtPixel"}},
       {Kind::Symbol, {"NoSymbols", "TooManySymbols", "OutOfRange", "UnexpectedOob", "Invalid"}},
       {Kind::Overflow, {"Overflow"}}}};
  return kNames[kind_][reason_];
}

}  // namespace tavorine_jbig2
