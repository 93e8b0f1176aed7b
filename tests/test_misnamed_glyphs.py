"""Pages whose fonts state other letters and digits than they show."""

import fitz
import pytest
import tavorine
from fontTools.ttLib import TTFont
from pdfs import Builder

SANS = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf"


def document(stated, *pages, spacing=0):
    """Shows a line on each page, in a font whose map has `stated` for some characters."""
    font = TTFont(SANS)
    glyphs = {c: font.getGlyphID(font.getBestCmap()[ord(c)]) for c in set("".join(pages))}
    widths = {g: font["hmtx"][font.getGlyphName(g)][0] * 1000 // 2048 for g in glyphs.values()}
    pairs = "".join(f"<{g:04X}> <{ord(stated.get(c, c)):04X}>\n" for c, g in glyphs.items())
    pdf = Builder()
    with open(SANS, "rb") as file:
        program = pdf.add_stream(file.read())
    descendant = (
        "<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Sans /CIDToGIDMap /Identity /W ["
        + "".join(f"{glyph} [{width}] " for glyph, width in sorted(widths.items()))
        + f"] /FontDescriptor << /Type /FontDescriptor /FontName /Sans /Flags 4 /FontFile2 {program} >>"
        " /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> >>"
    )
    unicode_map = pdf.add_stream(
        "begincmap 1 begincodespacerange <0000> <FFFF> endcodespacerange"
        f" {len(glyphs)} beginbfchar\n{pairs}endbfchar endcmap"
    )
    sans = pdf.add(
        "<< /Type /Font /Subtype /Type0 /BaseFont /Sans /Encoding /Identity-H"
        f" /DescendantFonts [{descendant}] /ToUnicode {unicode_map} >>"
    )
    for text in pages:
        # As the letters stand from left to right.
        codes = "".join(f"{glyphs[c]:04X}" for c in text)
        pdf.add_page(f"BT /F2 12 Tf {spacing} Tc 20 100 Td <{codes}> Tj ET", f"/Font << /F2 {sans} >>")
    return pdf.build()


def black_pixels(path, page):
    with fitz.open(path) as pdf:
        pixels = pdf[page].get_pixmap()
        return sum(pixels.pixel(x, y) == (0, 0, 0) for x in range(200) for y in range(85, 105))


def glyphs_shown(path):
    with fitz.open(path) as pdf:
        return sum(len(span["chars"]) for span in pdf[0].get_texttrace())


STATED = {"۵": "۳", "۳": "۵", "۲": "۸", "۱": "۰"}  # "۵۳۲۱" is stated as "۳۵۸۰"


def test_what_the_page_shows_is_read_and_edited(write, out):
    path = write(document(STATED, "۵۳۲۱ هرامش"))
    assert tavorine.Document(path).extract_text(0).strip() == "شماره ۵۳۲۱"
    assert tavorine.Document(path).search("۵۳۲۱")
    editor = tavorine.TextEditor(path)
    assert editor.replace_text("۵۳۲۱", "۱۲۵")["replacements_applied"] == 1
    editor.save(out)
    # The first glyph is now the one that shows "۱", which other readers take for "۰".
    with fitz.open(out) as pdf:
        assert "۰۸۳" in pdf[0].get_text()


@pytest.mark.parametrize(
    "pages, term, is_redacted",
    [
        (["۵۳۲۱ هرامش"], "۵۳۲۱", [True]),
        (["۵۳۲۱ هرامش"], "3580", [True]),  # as another reader copies it
        (["۵۳۲۱ هرامش", "۳۵۸۰ هرامش"], "3580", [False, True]),
        (["۵۳۲۱ هرامش", "۳۵۸۰ هرامش"], "5321", [True, False]),
    ],
)
def test_numbers_are_redacted_as_they_are_shown_or_else_copied(write, out, pages, term, is_redacted):
    pdf = tavorine.Document(write(document(STATED, *pages)))
    assert pdf.redact_text(term).matches_found == 1
    pdf.save(out)
    assert [black_pixels(out, page) > 200 for page in range(len(pages))] == is_redacted


@pytest.mark.parametrize(
    "pages, term, is_redacted",
    [
        # Within a phone number, "2012" is no year that a page shows or that was copied.
        (["۲۰۱۸ لاس", "۰۹۲۰۱۲۳۴ نفلت"], "2012", [True, True]),
        (["۲۰۱۸ لاس", "۰۹۲۰۱۸۳۴ نفلت"], "2012", [True, False]),
        (["۲۰۱۸ لاس", "۲۰۱۲/۰۳ خیرات"], "2012", [False, True]),
        # The slash is stated as a digit, but whoever copies the year does not select it.
        (["۲۰۱۸/۰۳ خیرات", "۰۹۲۰۱۸۳۴ نفلت"], "2012", [True, False]),
        # Short numbers may be parts of others.
        (["۰۱۸ لاس", "۰۹۲۰۱۲۳۴ نفلت"], "012", [False, True]),
        (["۰۱۸ لاس", "۰۹۲۰۱۸۳۴ نفلت"], "012", [True, True]),
    ],
)
def test_long_numbers_are_shown_and_copied_by_themselves(write, out, pages, term, is_redacted):
    pdf = tavorine.Document(write(document({"۸": "۲", "/": "۱"}, *pages)))
    assert pdf.redact_text(term).matches_found == sum(is_redacted)
    pdf.save(out)
    assert [black_pixels(out, page) > 200 for page in range(len(pages))] == is_redacted


def test_a_copied_number_stays_where_another_page_shows_it(write):
    pdf = tavorine.Document(write(document(STATED, "۵۳۲۱ هرامش", "۳۵۸۰ هرامش")))
    matches = [pdf.redact_text("3580", page).matches_found for page in (0, 1, 0, None)]
    assert matches == [0, 1, 0, 0]


def test_a_copied_number_goes_although_a_comment_has_it(write, out):
    with fitz.open(stream=document(STATED, "۵۳۲۱ هرامش")) as pdf:
        pdf[0].add_text_annot((150, 20), "check 3580")
        commented = pdf.tobytes()
    pdf = tavorine.Document(write(commented))
    assert pdf.redact_text("3580").areas_redacted == 1
    pdf.save(out)
    assert black_pixels(out, 0) > 200


def test_words_are_redacted_as_they_are_shown_and_as_they_are_copied(write):
    source = document({"ش": "س"}, "شیر", "سیر")  # both are stated as "ریس"
    for term, matches in [("ریش", 1), ("ریس", 2)]:
        assert tavorine.Document(write(source)).redact_text(term).matches_found == matches, term


@pytest.mark.parametrize("spacing", [0, -1.8])  # of letters that cover the blank between words
def test_names_are_redacted_as_others_copy_them_with_a_letter_for_the_blank(write, out, spacing):
    pdf = tavorine.Document(write(document({" ": "ت"}, "اضر یلع", spacing=spacing)))
    assert pdf.redact_text("علیترضا").matches_found == 1
    pdf.save(out)
    assert black_pixels(out, 0) > 200


@pytest.mark.parametrize("spacing", [0, 0.6])  # of a hamza from its letter, too
def test_a_hamza_counts_once_if_its_letter_states_it_too(write, out, tmp_path, spacing):
    stated = {"ه": "ۀ", "\u0654": " "}
    path = write(document(stated, "\u0654هناخ لا\u0654وس", spacing=spacing))
    pdf, editor = tavorine.Document(path), tavorine.TextEditor(path)
    assert pdf.extract_text(0).strip() == "سو\u0654ال خانۀ"
    assert pdf.search("خانۀ")
    assert editor.replace_text("خانۀ", "نان")["replacements_applied"] == 1
    editor.save(out)
    assert glyphs_shown(out) == len("سو\u0654ال نان")
    assert pdf.redact_text("خانۀ").matches_found == 1
    redacted = str(tmp_path / "redacted.pdf")
    pdf.save(redacted)
    assert glyphs_shown(redacted) == len("سو\u0654ال ")


def test_a_hamza_after_the_letter_that_states_it_counts_once(write):
    path = write(document({"ه": "ۀ", "\u0654": " "}, "ه\u0654ناخ"))
    assert len(tavorine.TextEditor(path).find_text("خانۀ")) == 1


def test_a_hamza_stays_with_the_word_on_its_right(write):
    path = write(document({"\u0654": " "}, "لاأ\u0654هناخ", spacing=2))
    assert len(tavorine.TextEditor(path).find_text("خانه\u0654")) == 1
