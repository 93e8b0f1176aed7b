"""Readers for the glyph lists and font metrics from which the built-in font data is made."""

import re
from pathlib import Path
from typing import NamedTuple

# In the order of font_data::StandardFont.
STANDARD_FONTS = """
    Helvetica Helvetica-Bold Helvetica-Oblique Helvetica-BoldOblique
    Courier Courier-Bold Courier-Oblique Courier-BoldOblique
    Times-Roman Times-Bold Times-Italic Times-BoldItalic
    ZapfDingbats Symbol
""".split()


class GlyphMetrics(NamedTuple):
    code: int  # -1 if the font's encoding leaves the glyph out
    width: int
    box: tuple


def read_metrics(folder, font):
    """The GlyphMetrics of a standard font, by glyph name."""
    text = Path(folder, f"{font}.afm").read_text("latin-1")
    rows = re.findall(r"^C (-?\d+) ; WX (\d+) ; N (\S+) ; B (.*?) ;", text, re.MULTILINE)
    return {
        name: GlyphMetrics(int(code), int(width), tuple(map(int, box.split())))
        for code, width, name, box in rows
    }


def read_glyph_list(folder, file):
    """The text of each glyph name."""
    lines = Path(folder, file).read_text("ascii").splitlines()
    rows = (line.split(";") for line in lines if line and not line.startswith("#"))
    return {name: "".join(chr(int(unit, 16)) for unit in units.split()) for name, units in rows}
