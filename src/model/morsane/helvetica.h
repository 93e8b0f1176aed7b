#pragma once

#include "model/morsane/object.h"

namespace tavorine_morsane {

// The font for added text that need not be embedded, since every viewer has it.
inline Dictionary helvetica() {
  return {{"Type", "Font"},
          {"Subtype", "Type1"},
          {"BaseFont", "Helvetica"},
          {"Encoding", "WinAnsiEncoding"}};
}

}  // namespace tavorine_morsane
