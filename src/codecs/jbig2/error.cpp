#include "codecs/jbig2/error.h"

namespace tavorine_jbig2 {

std::string_view DecodeError::message() const {
  static constexpr std::string_view kNames[][5] = {
      {"UnexpectedEof"},
      {"MissingPageInfo", "UnknownPageHeight"},
      {"UnknownType", "InvalidReferredCount", "InvalidReference", "MissingEndMarker",
       "MissingPatternDictionary"},
      {"InvalidCode", "InvalidSelection", "MissingTables", "UnexpectedOob", "MalformedTable"},
      {"InvalidCombinationOperator", "InvalidDimension"},
      {"InvalidAtPixel"},
      {"NoSymbols", "TooManySymbols", "OutOfRange", "UnexpectedOob", "Invalid"},
      {"Overflow"},
  };
  return kNames[static_cast<size_t>(kind_)][reason_];
}

}  // namespace tavorine_jbig2
