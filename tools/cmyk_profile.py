"""Write the ICC profile through which DeviceCMYK colours are shown.

A mixture of inks is interpolated multilinearly, in sRGB, between the colours of the sixteen
overprints of solid inks. The profile holds that model as a table from CMYK to Lab.
"""

import itertools
import math
import struct
import sys
from pathlib import Path

OVERPRINTS = {
    "": "FFFFFF", "K": "231F20", "Y": "FFF200", "YK": "181A00",
    "M": "EC008C", "MK": "150001", "MY": "ED1C24", "MYK": "160001",
    "C": "00AEEF", "CK": "000524", "CY": "00A650", "CYK": "000500",
    "CM": "2E3092", "CMK": "000000", "CMY": "363639", "CMYK": "000000",
}  # fmt: skip

GRID_POINTS = 6
INPUT_CURVE_POINTS = 48
D50 = (0.9642, 1.0, 0.8249)
# Linear sRGB to XYZ, adapted to D50. Each row sums to the white point.
SRGB_TO_XYZ = (
    (0.436041, 0.385113, 0.143046),
    (0.222485, 0.716905, 0.060610),
    (0.013920, 0.097067, 0.713913),
)


def mix(amounts):
    """The sRGB colour, from 0 to 1, of the given amounts of C, M, Y and K."""
    colour = [0.0, 0.0, 0.0]
    for inks, hexadecimal in OVERPRINTS.items():
        weight = math.prod(a if ink in inks else 1 - a for ink, a in zip("CMYK", amounts))
        for channel, byte in enumerate(bytes.fromhex(hexadecimal)):
            colour[channel] += weight * byte / 255
    return colour


def srgb_to_lab(colour):
    linear = [c / 12.92 if c <= 0.04045 else ((c + 0.055) / 1.055) ** 2.4 for c in colour]
    xyz = (sum(m * c for m, c in zip(row, linear)) / w for row, w in zip(SRGB_TO_XYZ, D50))
    x, y, z = (t ** (1 / 3) if t > (6 / 29) ** 3 else t * 841 / 108 + 4 / 29 for t in xyz)
    return 116 * y - 16, 500 * (x - y), 200 * (y - z)


def words(values):
    return b"".join(struct.pack(">H", round(value)) for value in values)


def fixed(values):
    return b"".join(struct.pack(">i", round(value * 65536)) for value in values)


def table_tag():
    """A lut16Type whose curves and matrix are identities."""
    ramp = words(65535 * i / (INPUT_CURVE_POINTS - 1) for i in range(INPUT_CURVE_POINTS))
    steps = [i / (GRID_POINTS - 1) for i in range(GRID_POINTS)]
    colours = (srgb_to_lab(mix(amounts)) for amounts in itertools.product(steps, repeat=4))
    grid = (words((lightness * 652.8, (a + 128) * 256, (b + 128) * 256)) for lightness, a, b in colours)
    return b"".join(
        (
            struct.pack(">4s4xBBBx", b"mft2", 4, 3, GRID_POINTS),
            fixed((1, 0, 0, 0, 1, 0, 0, 0, 1)),
            words((INPUT_CURVE_POINTS, 2)),
            ramp * 4,
            *grid,
            words((0, 65535)) * 3,
        )
    )


def description_tag(text):
    # The Unicode and ScriptCode descriptions that follow the ASCII one stay empty.
    return struct.pack(">4s4xI", b"desc", len(text) + 1) + text + bytes(1 + 78)


def profile():
    tags = {
        b"desc": description_tag(b"uCMY"),
        b"cprt": b"text" + bytes(4) + b"No copyright\0",
        b"wtpt": b"XYZ " + bytes(4) + fixed(D50),
        b"A2B0": table_tag(),
    }
    directory = struct.pack(">I", len(tags))
    start = 128 + 4 + 12 * len(tags)
    data = b""
    for signature, tag in tags.items():
        directory += struct.pack(">4sII", signature, start + len(data), len(tag))
        data += tag + bytes(-len(tag) % 4)
    header = struct.pack(">I4xI12s12x4s28x", start + len(data), 0x02100000, b"scnrCMYKLab ", b"acsp")
    return (header + fixed(D50)).ljust(128, b"\0") + directory + data


if __name__ == "__main__":
    Path(sys.argv[1]).write_bytes(profile())
