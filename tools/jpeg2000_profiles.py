"""Writes the ICC profiles of two enumerated JPEG 2000 colour spaces: CIELab and ROMM-RGB."""

import hashlib
import struct
from pathlib import Path

D50 = (0.9642, 1.0, 0.8249)
COPYRIGHT = "No copyright"
HEADER_SIZE = 128

# Close to the decoding function of ISO 22028-2, at even steps.
ROMM_CURVE = (
    0, 67, 135, 285, 483, 723, 1006, 1327, 1689, 2089, 2525, 2999, 3508, 4052, 4631, 5243, 5890,
    6569, 7281, 8026, 8802, 9611, 10451, 11321, 12223, 13155, 14117, 15110, 16133, 17184, 18266,
    19376, 20516, 21685, 22882, 24108, 25362, 26644, 27955, 29293, 30659, 32052, 33473, 34922,
    36397, 37900, 39429, 40986, 42569, 44178, 45815, 47477, 49166, 50881, 52622, 54390, 56183,
    58001, 59846, 61716, 63611, 65535,
)  # fmt: skip


def fixed(*values):
    return b"".join(struct.pack(">i", round(value * 65536)) for value in values)


def typed(signature, body):
    return signature + bytes(4) + body


def xyz(*values):
    return typed(b"XYZ ", fixed(*values))


def localised(text):
    encoded = text.encode("utf-16-be")
    return typed(b"mluc", struct.pack(">II4sII", 1, 12, b"enUS", len(encoded), 28) + encoded)


def profile(version, device_class, space, connection_space, tags):
    table, data, offsets = struct.pack(">I", len(tags)), b"", {}
    start = HEADER_SIZE + 4 + 12 * len(tags)
    for signature, body in tags.items():
        if body not in offsets:
            offsets[body] = start + len(data)
            data += body + bytes(-len(body) % 4)
        table += struct.pack(">4sII", signature, offsets[body], len(body))
    header = struct.pack(
        ">I4xI4s4s4s6H4s28x12s48x",
        *(start + len(data), version, device_class, space, connection_space),
        *(2000, 1, 1, 0, 0, 0, b"acsp", fixed(*D50)),
    )
    whole = header + table + data
    return whole[:84] + hashlib.md5(whole, usedforsecurity=False).digest() + whole[100:]


def lab_identity():
    linear = typed(b"para", bytes(4) + fixed(1.0))
    tags = {
        b"desc": localised("Lab identity built-in"),
        b"cprt": localised(COPYRIGHT),
        b"wtpt": xyz(0.9642, 1.0, 0.82491),
        b"chad": typed(b"sf32", fixed(1, 0, 0, 0, 1, 0, 0, 0, 1)),
        b"A2B0": typed(b"mAB ", struct.pack(">BB2xI16x", 3, 3, 32) + linear * 3),
    }
    return profile(0x04400000, b"abst", b"Lab ", b"Lab ", tags)


def romm_rgb():
    curve = typed(b"curv", struct.pack(f">I{len(ROMM_CURVE)}H", len(ROMM_CURVE), *ROMM_CURVE))
    tags = {
        b"desc": typed(b"desc", struct.pack(">I5s78x", 5, b"uROM")),
        b"cprt": typed(b"text", COPYRIGHT.encode() + b"\0"),
        b"wtpt": xyz(0.96429, 1.0, 0.8251),
        b"rXYZ": xyz(0.79771, 0.28806, 0.0),
        b"gXYZ": xyz(0.13516, 0.71187, 0.00002),
        b"bXYZ": xyz(0.03133, 0.00008, 0.82489),
        b"rTRC": curve,
        b"gTRC": curve,
        b"bTRC": curve,
    }
    return profile(0x02100000, b"mntr", b"RGB ", b"XYZ ", tags)


if __name__ == "__main__":
    Path("lab_identity.icc").write_bytes(lab_identity())
    Path("romm_rgb.icc").write_bytes(romm_rgb())
