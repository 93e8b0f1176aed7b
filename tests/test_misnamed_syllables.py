"""Pages whose fonts give the letters of a syllable to its glyphs in turn, whichever is drawn first."""

import io

import fitz
import pytest
from fontTools.fontBuilder import FontBuilder
from fontTools.pens.ttGlyphPen import TTGlyphPen
from pdfs import Builder
from tavorine import Document, TextEditor

# By glyph: its character in the font program, its width and the text that the document states.
GLYPHS = {
    ".notdef": (None, 500, None),
    "i": (None, 250, "म"),
    "ma": ("म", 600, "ि"),
    "na": ("न", 600, "न"),
    "tta": ("ट", 600, "ट"),
    "ya": ("य", 600, "य"),
    "ra": ("र", 450, "र"),
    "half_na": (None, 400, "न"),
    "ra_above": (None, 0, "म"),
    "ra_below": (None, 0, "र"),
    "ligature": (None, 700, "ष"),
    "tamil_e": ("ெ", 450, "க"),
    "tamil_ka": ("க", 700, "ெ"),
    "tamil_aa": ("ா", 400, "ா"),
}
WITH_PLAIN_I = GLYPHS | {"plain_i": ("ि", 250, "ि")}
NUMBERS = {name: number for number, name in enumerate(WITH_PLAIN_I)}
LINES = {
    "मिनट": "i ma na tta",
    "न्यिट": "i half_na ya tta",
    "नर्मिट": "na i ma ra_above tta",
    "ट्रट": "tta ra_below tta",
    "கொ": "tamil_e tamil_ka tamil_aa",
}


def font_program(glyphs):
    builder = FontBuilder(1000)
    builder.setupGlyphOrder(list(glyphs))
    builder.setupCharacterMap({ord(c): name for name, (c, _, _) in glyphs.items() if c})
    pen = TTGlyphPen(None)
    pen.moveTo((0, 0)), pen.lineTo((0, 500)), pen.lineTo((200, 0)), pen.closePath()
    builder.setupGlyf(dict.fromkeys(glyphs, pen.glyph()))
    builder.setupHorizontalMetrics({name: (width, 0) for name, (_, width, _) in glyphs.items()})
    builder.setupHorizontalHeader(ascent=800, descent=-200)
    builder.setupPost()
    file = io.BytesIO()
    builder.save(file)
    return file.getvalue()


def page(glyphs=GLYPHS):
    pdf = Builder()
    program = pdf.add_stream(font_program(glyphs))
    texts = [(NUMBERS[name], text) for name, (_, _, text) in glyphs.items() if text]
    to_unicode = pdf.add_stream(
        f"begincmap 1 begincodespacerange <0000> <FFFF> endcodespacerange {len(texts)} beginbfchar "
        + " ".join(f"<{code:04x}> <{text.encode('utf-16-be').hex()}>" for code, text in texts)
        + " endbfchar endcmap"
    )
    descendant = pdf.add(
        "<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Sample"
        f" /W [0 [{' '.join(str(width) for _, width, _ in glyphs.values())}]]"
        " /FontDescriptor << /Type /FontDescriptor /FontName /Sample /Flags 4"
        f" /FontFile2 {program} >> >>"
    )
    font = pdf.add(
        "<< /Type /Font /Subtype /Type0 /BaseFont /Sample /Encoding /Identity-H"
        f" /ToUnicode {to_unicode} /DescendantFonts [{descendant}] >>"
    )
    lines = [
        f"<{''.join(f'{NUMBERS[name]:04x}' for name in names.split())}> Tj 0 -20 Td"
        for names in LINES.values()
    ]
    pdf.add_page(f"BT /F2 10 Tf 20 150 Td {' '.join(lines)} ET", f"/Font << /F2 {font} >>")
    return pdf.build()


def test_words_are_read_as_they_are_drawn(write):
    source = page()
    assert Document(source)[0].extract_text().split() == list(LINES)
    editor = TextEditor(write(source))
    for word in LINES:
        assert len(Document(source).search(word)) == 1, word
        assert [match["text"] for match in editor.find_text(word)] == [word]
        assert Document(source).redact_text(word).matches_found == 1, word


def test_signs_are_written_where_they_are_drawn(write, out):
    editor = TextEditor(write(page(WITH_PLAIN_I)))
    editor.replace_text("मिनट", "नटिमि")
    # The font has no glyph for this letter, but a ligature that begins with it.
    with pytest.raises(RuntimeError, match="cannot encode"):
        editor.replace_text("ट्रट", "ष")
    editor.save(out)
    with fitz.open(out) as saved:
        glyphs = [glyph for show in saved[0].get_texttrace() for _, glyph, *_ in show["chars"]]
    assert glyphs[:5] == [NUMBERS[name] for name in ("na", "plain_i", "tta", "plain_i", "ma")]
    assert Document(out)[0].extract_text().split()[0] == "नटिमि"


def test_no_sign_is_written_with_a_glyph_that_may_show_more(write):
    with pytest.raises(RuntimeError, match="cannot encode"):
        TextEditor(write(page())).replace_text("मिनट", "नटि")


def test_the_syllable_before_a_match_stays_whole(out):
    pdf = Document(page())
    pdf.redact_text("नट")
    pdf.save(out)
    with fitz.open(out) as saved:
        glyphs = [glyph for show in saved[0].get_texttrace() for _, glyph, *_ in show["chars"]]
    assert glyphs[:2] == [NUMBERS["i"], NUMBERS["ma"]]
