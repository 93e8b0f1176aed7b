"""Write substitute_fonts.bin: a bare CFF program for each of the fourteen standard fonts.

Usage: substitute_fonts.py GLYPH_LIST_FOLDER METRICS_FOLDER TEX_GYRE_FOLDER LIBERATION_FOLDER
                           DEJAVU_FOLDER

The file starts with fifteen big-endian 32-bit offsets, between which the programs lie. Their glyphs
have the names and advances of the published metrics.
"""

import struct
import sys
import unicodedata
from concurrent.futures import ProcessPoolExecutor
from functools import partial
from itertools import accumulate
from pathlib import Path

from font_sources import STANDARD_FONTS, read_glyph_list, read_metrics
from fontTools.agl import UV2AGL
from fontTools.fontBuilder import FontBuilder
from fontTools.misc.transform import Transform
from fontTools.pens.boundsPen import BoundsPen
from fontTools.pens.recordingPen import DecomposingRecordingPen
from fontTools.pens.t2CharStringPen import T2CharStringPen
from fontTools.pens.transformPen import TransformPen
from fontTools.ttLib import TTFont
from fontTools.ttLib.standardGlyphOrder import standardGlyphOrder

LATIN_FACES = [
    f"texgyre{family}-{style}.otf"
    for family in ("heros", "cursor", "termes")
    for style in ("regular", "bold", "italic", "bolditalic")
]

# These lend the Latin faces, in the same order, what they lack of the signs below. The second of each
# pair has some that the first one lacks too.
LENDERS = [
    (f"Liberation{family}-{style}.ttf", f"DejaVu{sans}{weight}.ttf")
    for family, sans in (("Sans", "Sans"), ("Mono", "SansMono"), ("Serif", "Serif"))
    for style, weight in zip(("Regular", "Bold", "Italic", "BoldItalic"), ("", "-Bold") * 2)
]


def characters_in(*ranges):
    return {chr(code) for first, last in ranges for code in range(first, last + 1)}


# The letters of today's languages, punctuation and currency signs, and a box for what is lacking.
LENT = characters_in((0x100, 0x2FF), (0x370, 0x52F), (0x1E00, 0x205F), (0x20A0, 0x20CF)) | {"□"}
# Of these the Latin faces have only a few, for formulas.
GREEK_AND_CYRILLIC = characters_in((0x370, 0x52F), (0x1F00, 0x1FFF))

# The stems of these two are 41 units wide where Courier's are 51, and look faint on a screen.
MARGINS = {"texgyrecursor-regular.otf": 5, "texgyrecursor-italic.otf": 5}

# What to draw for the glyphs that the glyph list puts in the private use area or at a deprecated
# code point.
STAND_INS = {
    "commaaccent": "\u0326", "radicalex": "‾", "arrowvertex": "|", "arrowhorizex": "−",
    "angleleft": "⟨", "angleright": "⟩", "integralex": "⎮", "braceex": "⎪",
    "registerserif": "®", "copyrightserif": "©", "trademarkserif": "™",
    "registersans": "®", "copyrightsans": "©", "trademarksans": "™",
    "parenlefttp": "⎛", "parenleftex": "⎜", "parenleftbt": "⎝",
    "parenrighttp": "⎞", "parenrightex": "⎟", "parenrightbt": "⎠",
    "bracketlefttp": "⎡", "bracketleftex": "⎢", "bracketleftbt": "⎣",
    "bracketrighttp": "⎤", "bracketrightex": "⎥", "bracketrightbt": "⎦",
    "bracelefttp": "⎧", "braceleftmid": "⎨", "braceleftbt": "⎩",
    "bracerighttp": "⎫", "bracerightmid": "⎬", "bracerightbt": "⎭",
}  # fmt: skip


class Face:
    def __init__(self, *path):
        self.margin = MARGINS.get(path[-1])
        font = TTFont(Path(*path))
        self.glyphs = font.getGlyphSet()
        self.scale = 1000 / font["head"].unitsPerEm
        self.names = {chr(code): name for code, name in font.getBestCmap().items()}

    def outline(self, name):
        outline = DecomposingRecordingPen(self.glyphs)
        self.glyphs[name].draw(outline)
        if self.margin:
            thicken(outline, self.margin)
        return outline


def thicken(outline, margin):
    """Move every edge of an outline, whose outer contours run anticlockwise, outward."""
    contour = []
    for index, (verb, points) in enumerate(outline.value):
        contour += ((index, complex(*point)) for point in points)
        if verb != "closePath":
            continue
        corners = [point for _, point in contour]
        moved = {}
        for i, (segment, point) in enumerate(contour):
            others = [other - point for other in corners[i:] + corners[:i] if other != point]
            arriving, leaving = -others[-1] / abs(others[-1]), others[0] / abs(others[0])
            # To where the two moved edges meet, but less far at a sharp corner.
            cosine = (leaving / arriving).real
            point += -1j * (arriving + leaving) * margin / max(1 + cosine, 0.5)
            moved.setdefault(segment, []).append((point.real, point.imag))
        for segment, points in moved.items():
            outline.value[segment] = outline.value[segment][0], tuple(points)
        contour = []


def fit(outline, box, keep_height=False):
    """The transform that makes the outline's bounds the box."""
    pen = BoundsPen(None)
    outline.replay(pen)
    if pen.bounds is None:
        return Transform()
    left, bottom, right, top = pen.bounds
    x_scale = (box[2] - box[0]) / (right - left)
    y_scale = 1 if keep_height else (box[3] - box[1]) / (top - bottom)
    y_shift = 0 if keep_height else box[1] - bottom * y_scale
    return Transform(x_scale, 0, 0, y_scale, box[0] - left * x_scale, y_shift)


def charstring(width, outline=None, transform=None):
    pen = T2CharStringPen(width, None)
    if outline:
        outline.replay(TransformPen(pen, transform) if transform else pen)
    return pen.getCharString()


def latin_glyphs(face, lenders, metrics, characters):
    # A composite font that gives no text is drawn by glyph number. The common TrueType faces start
    # in the Macintosh order, so the substitutes do too.
    yield from ((name, charstring(250)) for name in standardGlyphOrder[:3])
    for name in dict.fromkeys([*filter(metrics.get, standardGlyphOrder[3:98]), *metrics]):
        _, width, box = metrics[name]
        source = face.names.get(characters[name], name)
        outline = face.outline(source)
        differs = face.glyphs[source].width != width
        yield name, charstring(width, outline, differs and fit(outline, box, keep_height=True))
    # Further letters serve the fonts that the face stands in for. The last source of each wins.
    liberation, dejavu = lenders
    sources = {}
    for source, share in (
        (dejavu, LENT),
        (liberation, LENT),
        (face, face.names.keys()),
        (liberation, GREEK_AND_CYRILLIC),
    ):
        sources |= dict.fromkeys(source.names.keys() & share, source)
    for c in sorted(sources.keys() - {characters[name] for name in metrics}):
        source = sources[c]
        name = UV2AGL.get(ord(c))
        if name is None or characters[name] != c:
            name = f"uni{ord(c):04X}"
        if unicodedata.category(c)[0] in "LMNPS":
            width = round(source.glyphs[source.names[c]].width * source.scale)
            to_em = Transform().scale(source.scale)
            yield name, charstring(width, source.outline(source.names[c]), to_em)


def symbol_glyphs(faces, metrics, characters):
    for name, (_, width, box) in metrics.items():
        if face := next((face for face in faces if characters[name] in face.names), None):
            outline = face.outline(face.names[characters[name]])
            yield name, charstring(width, outline, fit(outline, box))


def substitute(folders, index):
    glyph_list_folder, metrics_folder, tex_gyre_folder, liberation_folder, dejavu_folder = folders
    font = STANDARD_FONTS[index]
    metrics = read_metrics(metrics_folder, font)
    characters = read_glyph_list(glyph_list_folder, "glyphlist.txt") | STAND_INS
    characters |= read_glyph_list(glyph_list_folder, "zapfdingbats.txt")
    if index < len(LATIN_FACES):
        face = Face(tex_gyre_folder, LATIN_FACES[index])
        folders = liberation_folder, dejavu_folder
        lenders = [Face(folder, file) for folder, file in zip(folders, LENDERS[index])]
        glyphs = latin_glyphs(face, lenders, metrics, characters)
    else:
        styles = ("Serif", "Sans") if font == "Symbol" else ("Sans",)
        faces = [Face(dejavu_folder, f"DejaVu{style}.ttf") for style in styles]
        glyphs = symbol_glyphs(faces, metrics, characters)

    charstrings = {".notdef": charstring(250), **dict(glyphs)}
    builder = FontBuilder(1000, isTTF=False)
    builder.font.recalcBBoxes = False
    builder.setupGlyphOrder(list(charstrings))
    builder.setupCFF(f"TavorineSubstitute{index}", {}, charstrings, {})
    return builder.font.getTableData("CFF ")


def main(*folders):
    with ProcessPoolExecutor(4) as pool:
        programs = list(pool.map(partial(substitute, folders), range(len(STANDARD_FONTS))))
    header = struct.Struct(f">{len(programs) + 1}I")
    offsets = accumulate(map(len, programs), initial=header.size)
    Path("substitute_fonts.bin").write_bytes(header.pack(*offsets) + b"".join(programs))


if __name__ == "__main__":
    main(*sys.argv[1:])
