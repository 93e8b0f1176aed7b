// Pattern dictionaries (ITU-T T.88, 6.7 and 7.4.4).
#pragma once

#include "codecs/jbig2/bitmap.h"
#include "codecs/jbig2/reader.h"

namespace tavorine_jbig2::pattern {

struct PatternDictionary {
  // By gray value: at least one, and all of one size.
  Buffer<Bitmap> patterns;
};

// From the data of its segment.
Result<PatternDictionary> decode(Reader& reader, Budget& budget);

}  // namespace tavorine_jbig2::pattern
