from pathlib import Path

import fitz
import pytest
from fontTools.fontBuilder import FontBuilder
from fontTools.pens.t2CharStringPen import T2CharStringPen
from pdfs import HELVETICA, Builder, run, with_text
from tavorine import Document, TextEditor

FILE = with_text("Due in March", "march on")


def test_finding_narrows_by_case_page_and_region():
    editor = TextEditor.from_bytes(FILE)
    assert repr(editor) == "TextEditor(pages=2)"

    def pages(**options):
        return [match["page"] for match in editor.find_text("march", **options)]

    assert pages() == [2]
    assert pages(case_insensitive=True, pages=(0, 9)) == [1, 2]
    assert pages(case_insensitive=True, limit=1) == [1]
    assert pages(region=(2, [0, 0, 30, 200])) == [2]
    assert pages(region=(2, [0, 0, 30, 200]), region_relation="contained") == []


def test_a_match_is_described():
    pdf = Builder()
    content = "1 0 0.1 rg 2 0 0 2 0 0 cm BT /C 10 Tf 3 Tr 1 Tc 5 9 Td (a wo) Tj (rd) Tj ET"
    fonts = "/Resources << /Font << /C << /Type /Font /Subtype /Type1 /BaseFont /Courier >> >> >>"
    page = f"<< /Type /Page /Parent 2 0 R /Contents {pdf.add_stream(content)} {fonts} >>"
    pdf.pages.append(pdf.add(page))
    editor = TextEditor.from_bytes(pdf.build())
    (match,) = editor.find_text("word")

    assert list(match) == sorted(match)
    assert match.pop("id").startswith("tavorine-match-v1.")
    assert [warning["code"] for warning in match.pop("warnings")] == ["invisible_text"]
    assert match == {
        "text": "word",
        "page": 1,
        "bbox": [38, 14, 92, 34],
        "spans": [
            {"op_index": 7, "text": "wo", "bbox": [38, 14, 64, 34]},
            {"op_index": 8, "text": "rd", "bbox": [66, 14, 92, 34]},
        ],
        "style": {
            "font_name": "C",
            "font_size": 10,
            "fill_color": [1, 0, 0.1],
            "char_spacing": 1,
            "word_spacing": 0,
            "horiz_scaling": 100,
            "text_rise": 0,
        },
        "transform": [2, 0, 0, 2, 38, 18],
        "writing_direction": "ltr",
        "container": {"kind": "page", "object": [4, 0]},
        "actual_text": None,
        "editable": True,
        "unsupported": None,
    }
    (result,) = editor.replace_text("word", "text")["results"]
    assert [diagnostic["code"] for diagnostic in result["diagnostics"]] == ["invisible_text"]


def test_text_at_opacity_0_gets_a_warning():
    """Another reader tells which pages show it."""
    pdf = Builder()
    states = "/ExtGState << /Fill << /ca 0 >> /Stroke << /CA 0 >> /Faint << /ca .1 /CA .1 >> >>"
    resources = f"{states} /Font << /F1 {HELVETICA} >>"
    word = "BT /F1 12 Tf 9 9 Td (word) Tj ET"
    seen = f"/Faint gs {word}"
    entries = f"/Type /XObject /Subtype /Form /BBox [0 0 99 99] /Resources << {resources} >>"
    plain = pdf.add_stream(seen, entries)
    group = pdf.add_stream(seen, f"{entries} /Group << /S /Transparency >>")
    forms = f"/XObject << /Plain {plain} /Group {group} >>"
    cases = {
        "/Fill gs": False,
        "/Stroke gs": True,
        "/Fill gs 1 Tr": True,
        "/Stroke gs 1 Tr": False,
        "/Fill gs 2 Tr": True,
        "/Fill gs /Stroke gs 2 Tr": False,
        "/Fill gs /Faint gs": True,
        "q /Fill gs Q": True,
        "/Fill gs /Plain Do": True,
        "/Fill gs /Group Do": False,
        f"/Fill gs 7 Tr {word} /Faint gs 0 0 99 99 re f": True,
    }
    for state in cases:
        text = "" if "Do" in state or word in state else word
        pdf.add_page(f"{state} {text}", f"{states} {forms}")
    file = pdf.build()
    shown = [set(page.get_pixmap().samples) != {255} for page in fitz.open(stream=file)]
    assert shown == list(cases.values())
    matches = TextEditor.from_bytes(file).find_text("word")
    warned = [[warning["code"] for warning in match["warnings"]] for match in matches]
    assert warned == [[] if is_seen else ["invisible_text"] for is_seen in shown]


def test_an_id_holds_until_an_edit_is_applied(write, out):
    editor = TextEditor(write(FILE))
    (first,), (second,) = editor.find_text("March"), editor.find_text("on")
    assert editor.replace_text("absent", "x")["next_revision"]["counter"] == 0

    report = editor.replace_matches([(first["id"], "April")])
    assert list(report) == sorted(report)
    assert (report["replacements_applied"], report["pages_modified"]) == (1, [1])
    with pytest.raises(RuntimeError, match=r"^Text edit failed: stale match id \("):
        editor.replace_matches([(second["id"], "off")])

    editor.save(out)
    run("qpdf", "--check", out)
    assert run("pdftotext", out, "-").split() == "Due in April march on".split()
    assert Path(out).read_bytes() == editor.to_bytes()


def test_saving_never_overwrites(write):
    path = write(FILE)
    with pytest.raises(RuntimeError, match="^I/O error on .*: target file exists$"):
        TextEditor(path).save(path)
    assert Path(path).read_bytes() == FILE


@pytest.mark.parametrize(
    "options, exception, message",
    [
        (
            dict(fit="Exact"),
            ValueError,
            "fit must be 'exact', 'shrink_to_fit' or 'reflow', got \"Exact\"",
        ),
        (dict(region=(1, [0] * 4), region_relation="", fit=""), ValueError, "region_relation must"),
        (dict(font_fallback="explicit"), ValueError, "font_fallback='explicit' requires"),
        (dict(font_fallback="embed_unicode", unicode_font=b"x"), ValueError, "unicode_font is not"),
        (dict(pages=[1, 2]), TypeError, "argument 'pages': "),
        (dict(), RuntimeError, "Text edit failed: commit failed: "),
    ],
)
def test_refusals_change_nothing(options, exception, message):
    editor = TextEditor.from_bytes(FILE)
    before = editor.to_bytes()
    with pytest.raises(exception) as raised:
        editor.replace_text("March", "三月", **options)
    assert str(raised.value).startswith(message)
    assert editor.to_bytes() == before


def test_opening_fails_with_built_in_exceptions():
    with pytest.raises(RuntimeError, match="^File not found: /no/file$"):
        TextEditor("/no/file")
    with pytest.raises(RuntimeError, match="^Invalid PDF: Invalid$"):
        TextEditor.from_bytes(b"junk")


def test_brackets_of_a_page_from_the_right_are_told_by_the_ink_at_their_middle(write, out):
    # Each outline ends without the line that leads back to its start, which is the outer edge.
    corners = [(0, 700), (300, 700), (300, 600), (200, 600), (200, 0), (300, 0), (300, -100), (0, -100)]
    outlines = {".notdef": [], "A": corners, "alef": corners, "bracketleft": corners}
    outlines["bracketright"] = [(300 - x, y) for x, y in corners]
    char_strings = {}
    for name, outline in outlines.items():
        pen = T2CharStringPen(400, None)
        if outline:
            pen.moveTo(outline[0])
            for corner in outline[1:]:
                pen.lineTo(corner)
            pen.closePath()
        char_strings[name] = pen.getCharString()
    font = FontBuilder(1000, isTTF=False)
    font.setupGlyphOrder(list(outlines))
    font.setupCFF("Heavy", {}, char_strings, {})

    pdf = Builder()
    file = pdf.add_stream(font.font["CFF "].compile(font.font), "/Subtype /Type1C")
    letters = pdf.add_stream(
        "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <41> <5D> <0041> endbfrange"
        " 1 beginbfchar <61> <05D0> endbfchar"
    )
    heavy = (
        f"<< /Type /Font /Subtype /Type1 /BaseFont /Heavy /FirstChar 65 /LastChar 97 /Widths [{'400 ' * 33}]"
        f" /Encoding << /Differences [97 /alef] >> /ToUnicode {letters} /FontDescriptor"
        f" << /Type /FontDescriptor /FontName /Heavy /Flags 32 /FontFile3 {file} >> >>"
    )
    pdf.add_page("BT /F2 12 Tf 20 100 Td (aaa) Tj 0 20 Td (A) Tj ET", f"/Font << /F2 {heavy} >>")
    editor = TextEditor(write(pdf.build()))
    editor.replace_text("A", "[A]")
    editor.save(out)
    with fitz.open(out) as document:
        drawn = [chr(glyph[0]) for span in document[0].get_texttrace() for glyph in span["chars"]]
    assert "[A]" in "".join(drawn)


def test_a_syllable_starts_at_its_first_glyph_whatever_that_is():
    font = "<< /Type /Font /Subtype /Type1 /BaseFont /Sample /FirstChar 97 /LastChar 98 /Widths [500 0] >>"
    syllable = "/Span << /ActualText (xy) >> BDC [(b) -300 (a)] TJ EMC"
    pdf = Builder()
    pdf.add_page(f"BT /F2 10 Tf 20 100 Td (a) Tj {syllable} ET", f"/Font << /F2 {font} >>")
    assert TextEditor.from_bytes(pdf.build()).find_text("axy")


def test_what_stands_in_for_letters_while_a_line_is_turned_is_on_no_page():
    marks = "\U0001EFFF\U0010FF00\U0010FF31"
    codes = {c: f"<{c.encode('utf-16-be').hex()}>" for c in marks + "א"}
    pdf = Builder()
    letters = pdf.add_stream(
        "1 begincodespacerange <00> <FF> endcodespacerange"
        f" 1 beginbfrange <41> <44> [{' '.join(codes.values())}] endbfrange"
    )
    font = (
        "<< /Type /Font /Subtype /Type1 /BaseFont /Sample /FirstChar 65 /LastChar 68"
        f" /Widths [500 500 500 500] /ToUnicode {letters} >>"
    )
    told = f"/Span << /ActualText <FEFF{marks.encode('utf-16-be').hex()}> >> BDC (D) Tj EMC"
    pdf.add_page(f"BT /F2 10 Tf 20 100 Td (DABCD) Tj 0 20 Td {told} ET", f"/Font << /F2 {font} >>")
    file = pdf.build()
    assert Document(file).extract_text(0).split() == ["\uFFFD" * 3, "א" + "\uFFFD" * 3 + "א"]
    for term in [*marks, "א" + marks[0], marks[1] + "א"]:
        assert Document(file).search(term) == []
        assert TextEditor.from_bytes(file).find_text(term) == []
        assert Document(file).redact_text(term).matches_found == 0
        with pytest.raises(RuntimeError, match="cannot encode"):
            TextEditor.from_bytes(file).replace_text("א", term)
