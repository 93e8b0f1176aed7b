"""Write NAME.h and NAME.cpp, which give the bytes of FILE as `generated::NAME()`."""

import sys
from pathlib import Path

HEADER = """#pragma once
#include "base/support/bytes.h"
namespace generated {{
support::Bytes {name}();
}}
"""

# A string literal compiles many times faster than a list of numbers.
SOURCE = """#include "generated/{name}.h"
support::Bytes generated::{name}() {{
  alignas(8) static constexpr unsigned char kData[] =
{literal};
  return {{kData, sizeof kData - 1}};
}}
"""


def literal(data):
    rows = (data[start : start + 32] for start in range(0, max(len(data), 1), 32))
    return "\n".join('"' + "".join(f"\\{byte:o}" for byte in row) + '"' for row in rows)


if __name__ == "__main__":
    name, file = sys.argv[1:]
    Path(f"{name}.h").write_text(HEADER.format(name=name))
    Path(f"{name}.cpp").write_text(SOURCE.format(name=name, literal=literal(Path(file).read_bytes())))
