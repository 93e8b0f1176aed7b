"""Write font_tables.h: glyph lists, base encodings and the widths of the standard fonts.

Usage: font_tables.py GLYPH_LIST_FOLDER METRICS_FOLDER
"""

import sys
from pathlib import Path
from string import ascii_uppercase

from font_sources import STANDARD_FONTS, read_glyph_list, read_metrics

DIGITS = "zero one two three four five six seven eight nine".split()

# ISO 32000-1, D.4, as runs of consecutive codes.
MAC_EXPERT_RUNS = {
    0o040: "space exclamsmall Hungarumlautsmall centoldstyle dollaroldstyle dollarsuperior "
    "ampersandsmall Acutesmall parenleftsuperior parenrightsuperior twodotenleader "
    "onedotenleader comma hyphen period fraction",
    0o060: " ".join(f"{digit}oldstyle" for digit in DIGITS) + " colon semicolon",
    0o075: "threequartersemdash",
    0o077: "questionsmall",
    0o104: "Ethsmall",
    0o107: "onequarter onehalf threequarters oneeighth threeeighths fiveeighths seveneighths "
    "onethird twothirds",
    0o126: "ff fi fl ffi ffl parenleftinferior",
    0o135: "parenrightinferior Circumflexsmall hypheninferior Gravesmall",
    0o141: " ".join(f"{letter}small" for letter in ascii_uppercase),
    0o173: "colonmonetary onefitted rupiah Tildesmall",
    0o201: "asuperior centsuperior",
    0o207: "Aacutesmall Agravesmall Acircumflexsmall Adieresissmall Atildesmall Aringsmall "
    "Ccedillasmall Eacutesmall Egravesmall Ecircumflexsmall Edieresissmall Iacutesmall "
    "Igravesmall Icircumflexsmall Idieresissmall Ntildesmall Oacutesmall Ogravesmall "
    "Ocircumflexsmall Odieresissmall Otildesmall Uacutesmall Ugravesmall Ucircumflexsmall "
    "Udieresissmall",
    0o241: "eightsuperior fourinferior threeinferior sixinferior eightinferior seveninferior "
    "Scaronsmall",
    0o251: "centinferior twoinferior",
    0o254: "Dieresissmall",
    0o256: "Caronsmall osuperior fiveinferior",
    0o262: "commainferior periodinferior Yacutesmall",
    0o266: "dollarinferior",
    0o271: "Thornsmall",
    0o273: "nineinferior zeroinferior Zcaronsmall AEsmall Oslashsmall questiondownsmall "
    "oneinferior Lslashsmall",
    0o311: "Cedillasmall",
    0o317: "OEsmall figuredash hyphensuperior",
    0o326: "exclamdownsmall",
    0o330: "Ydieresissmall",
    0o332: "onesuperior twosuperior threesuperior foursuperior fivesuperior sixsuperior "
    "sevensuperior ninesuperior zerosuperior",
    0o344: "esuperior rsuperior tsuperior",
    0o351: "isuperior ssuperior dsuperior",
    0o361: "lsuperior Ogoneksmall Brevesmall Macronsmall bsuperior nsuperior msuperior "
    "commasuperior periodsuperior Dotaccentsmall Ringsmall",
}

# What Mac OS Roman adds to MacRomanEncoding (ISO 32000-1, table 115).
MAC_OS_ROMAN = {
    0xAD: "notequal", 0xB0: "infinity", 0xB2: "lessequal", 0xB3: "greaterequal",
    0xB6: "partialdiff", 0xB7: "summation", 0xB8: "product", 0xB9: "pi", 0xBA: "integral",
    0xBD: "Omega", 0xC3: "radical", 0xC5: "approxequal", 0xC6: "Delta", 0xD7: "lozenge",
    0xDB: "Euro", 0xF0: "apple",
}  # fmt: skip

# The mathematical fonts of TeX rarely come with a ToUnicode map. Delimiters and operators have a
# glyph for each size.
TEX_DELIMITERS = """parenleft ( parenright ) bracketleft [ bracketright ] braceleft { braceright }
    floorleft ⌊ floorright ⌋ ceilingleft ⌈ ceilingright ⌉ angbracketleft ⟨ angbracketright ⟩
    slash / backslash \\ radical √"""
TEX_OPERATORS = """summation ∑ product ∏ coproduct ∐ integral ∫ contintegral ∮ union ⋃
    intersection ⋂ unionmulti ⨄ unionsq ⨆ logicaland ⋀ logicalor ⋁ circledot ⨀ circleplus ⨁
    circlemultiply ⨂"""
TEX_SYMBOLS = """prime ′ bardbl ‖ negationslash \u0338 mapsto ↦ epsilon1 ϵ pi1 ϖ rho1 ϱ lscript ℓ
    vector \u20d7 star ⋆ flat ♭ natural ♮ sharp ♯ circledot ⊙ circleminus ⊖ circledivide ⊘
    diamondmath ⋄ similarequal ≃ lessmuch ≪ greatermuch ≫ precedesequal ⪯ followsequal ⪰ follows ≻
    owner ∋ triangle △ triangleinv ▽ triangleleft ◁ triangleright ▷ turnstileleft ⊢
    turnstileright ⊣ latticetop ⊤ unionsq ⊔ intersectionsq ⊓ subsetsqequal ⊑ supersetsqequal ⊒
    vextendsingle | vextenddouble ‖ dotlessj ȷ visiblespace ␣ squaresolid ■"""


def pairs(text):
    words = text.split()
    return dict(zip(words[::2], words[1::2]))


def tex_names():
    names = pairs(TEX_SYMBOLS)
    for stems, sizes in (TEX_DELIMITERS, ",big,Big,bigg,Bigg"), (TEX_OPERATORS, "text,display"):
        names |= {stem + size: c for stem, c in pairs(stems).items() for size in sizes.split(",")}
    return names


def built_in_encoding(metrics):
    return {glyph.code: name for name, glyph in metrics.items() if glyph.code >= 0}


def encodings(glyph_list, metrics):
    latin_name = {glyph_list[name]: name for name in metrics["Helvetica"]}

    def from_codec(codec):
        texts = {code: bytes([code]).decode(codec, "replace") for code in range(256)}
        return {code: latin_name[text] for code, text in texts.items() if text in latin_name}

    mac_roman = {code: n for code, n in from_codec("mac_roman").items() if code not in MAC_OS_ROMAN}
    return {
        "STANDARD": built_in_encoding(metrics["Helvetica"]),
        "SYMBOL": built_in_encoding(metrics["Symbol"]),
        "ZAPF_DING_BATS": built_in_encoding(metrics["ZapfDingbats"]),
        "WIN_ANSI": from_codec("cp1252") | {0xA0: "nbspace", 0xAD: "sfthyphen"},
        "MAC_ROMAN": mac_roman | {0xCA: "nbspace", 0xDB: "currency"},
        "MAC_OS_ROMAN": MAC_OS_ROMAN,
        "MAC_EXPERT": {
            code: name
            for first, names in MAC_EXPERT_RUNS.items()
            for code, name in enumerate(names.split(), first)
        },
    }


class Tables:
    """C++ arrays whose names lie in one pool, so that they hold no pointer."""

    def __init__(self):
        self.offsets = {}
        self.pool_size = 0
        self.lines = []

    def name(self, name):
        if name not in self.offsets:
            self.offsets[name] = self.pool_size
            self.pool_size += len(name)
        return f"{{{self.offsets[name]},{len(name)}}}"

    def array(self, element, identifier, items):
        self.lines.append(f"inline constexpr {element} {identifier}[] = {{{','.join(items)}}};")

    def entries(self, identifier, items):
        self.array("NamedValue", identifier, (f"{{{self.name(n)},{v}}}" for n, v in items))

    def characters(self, identifier, texts):
        self.entries(identifier, ((name, ord(text[0])) for name, text in sorted(texts.items())))

    def source(self):
        pool = "\n".join(f'"{name}"' for name in self.offsets)
        lines = "\n".join(self.lines)
        return f"inline constexpr char kNamePool[] =\n{pool};\n{lines}\n"


def main(glyph_list_folder, metrics_folder):
    glyph_list = read_glyph_list(glyph_list_folder, "glyphlist.txt")
    metrics = {font: read_metrics(metrics_folder, font) for font in STANDARD_FONTS}
    tables = Tables()

    # The encodings come first: the names that every document needs then share a page of memory.
    named_codes = encodings(glyph_list, metrics)
    for identifier, names in named_codes.items():
        tables.array("PooledName", identifier, (tables.name(names.get(c, "")) for c in range(256)))
    for identifier in "MAC_ROMAN", "MAC_OS_ROMAN":
        inverse = sorted((name, code) for code, name in named_codes[identifier].items())
        tables.entries(f"{identifier}_INVERSE", inverse)

    widths, starts = [], []
    for font in STANDARD_FONTS:
        starts.append(len(widths))
        widths += sorted((name, glyph.width) for name, glyph in metrics[font].items())
    tables.entries("kWidths", widths)
    tables.array("uint16_t", "kWidthsStart", map(str, [*starts, len(widths)]))

    tables.characters("GLYPH_NAMES", glyph_list)
    tables.characters("kTexNames", tex_names())
    tables.characters("kDingbatNames", read_glyph_list(glyph_list_folder, "zapfdingbats.txt"))
    first_name = {t: n for n, t in sorted(glyph_list.items(), reverse=True) if len(t) == 1}
    tables.entries("REVERSE_GLYPH_NAMES", ((n, ord(t)) for t, n in sorted(first_name.items())))

    Path("font_tables.h").write_text(tables.source())


if __name__ == "__main__":
    main(*sys.argv[1:])
