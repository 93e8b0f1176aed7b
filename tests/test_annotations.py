import math
import pathlib

import fitz
import pytest
import tavorine
from pdfs import Builder, run, with_text

BOX = (20, 90, 180, 130)


def test_listing_passes_over_what_is_no_annotation():
    pdf = Builder()
    note = pdf.add(
        "<< /Subtype /Highlight /Rect [200 700 100 650] /T <FEFF0041D800> /Contents (\"\x80\x9f\\n) >>"
    )
    pdf.add_page(entries=f"/Annots [{note} null 99 0 R << /Subtype /3D /T /Name >>]")
    first, second = tavorine.Document(pdf.build()).get_annotations(0)
    assert (first.page, first.rect, first.author) == (0, (100, 650, 200, 700), "A\ufffd")
    assert repr(first) == 'Annotation(page=0, type="Highlight", contents=Some("\\"•\ufffd\\n"))'
    assert (second.annot_type, second.rect, second.author) == ("Unknown", (0, 0, 0, 0), None)
    with pytest.raises(tavorine.TavorinePageRangeError, match=r"^page 1 out of range \(1 pages\)$"):
        tavorine.Document(pdf.build()).get_annotations(1)


def test_added_annotations_read_back_on_their_own_page(out):
    pdf = Builder()
    shared = pdf.add("[]")
    pdf.add_page(entries=f"/Annots {shared}")
    pdf.add_page(entries=f"/Annots {shared}")
    document = tavorine.Document(pdf.build())
    document.add_annotation(1, "HIGHLIGHT", (20, 20, 60, 40), "Zażółć")
    document.add_annotation(1, "free_text", BOX, "Café €5\r\nŁódź, Афіни, Πάτρα")
    assert document.get_annotations(1) == []
    document.save(out)

    run("qpdf", "--check", out)
    saved = fitz.open(out)
    untouched, page = saved
    assert list(untouched.annots()) == []
    assert [(note.type[1], note.info["content"]) for note in page.annots()] == [
        ("Highlight", "Zażółć"),
        ("FreeText", "Café €5\r\nŁódź, Афіни, Πάτρα"),
    ]
    assert page.get_text().splitlines() == ["Café €5", "Łódź, Афіни, Πάτρα"]
    assert page.get_pixmap().pixel(40, 170) == pytest.approx((255, 255, 153), abs=2)


@pytest.mark.parametrize("rotation, rect", [(90, (70, 20, 84, 180)), (180, (20, 70, 180, 84)), (270, (116, 20, 130, 180))])
def test_free_text_is_upright_on_a_turned_page(out, rotation, rect):
    pictures = []
    for page_entries, box in (("", (20, 116, 180, 130)), (f"/Rotate {rotation}", rect)):
        pdf = Builder()
        pdf.add_page(entries=page_entries)
        document = tavorine.Document(pdf.build())
        document.add_annotation(0, "freetext", box, "Ägypten")
        document.save(out)
        saved = fitz.open(out)
        pictures.append(saved[0].get_pixmap(dpi=144))
    upright, turned = pictures
    assert turned.samples == upright.samples


def test_text_that_no_built_in_face_has_is_left_to_the_viewer(out):
    document = tavorine.Document(with_text("Hello"))
    document.add_annotation(0, "freetext", BOX, "山田 Yamada")
    document.save(out)
    assert b"/AP" not in pathlib.Path(out).read_bytes()
    assert "?" not in run("pdftotext", out, "-")


@pytest.mark.parametrize(
    "page, kind, rect, exception, message",
    [
        (0, "Circle", BOX, tavorine.TavorineValidationError, 'annotation type "circle"; use'),
        (0, "freetext", list(BOX), TypeError, "tuple"),
        (0, "freetext", (5, 0, 5, 9), tavorine.TavorineRenderError, "build failed: InvalidRect"),
        (0, "freetext", (0, 0, 1e39, 9), tavorine.TavorineRenderError, "InvalidRect"),
        (0, "freetext", (0, math.nan, 9, 9), tavorine.TavorineRenderError, "InvalidRect"),
        (5, "freetext", BOX, tavorine.TavorineRenderError, r"page failed: PageOutOfRange\(6, 1\)"),
        (2**32, "freetext", BOX, tavorine.TavorineRenderError, r"\(4294967297, 1\)"),
        (2**64 - 1, "freetext", BOX, tavorine.TavorineRenderError, "PageOutOfRange"),
    ],
)
def test_a_refused_annotation_leaves_no_trace(out, page, kind, rect, exception, message):
    document = tavorine.Document(with_text("Hello"))
    with pytest.raises(exception, match=message):
        document.add_annotation(page, kind, rect, "Secret")
    document.save(out)
    assert b"Secret" not in pathlib.Path(out).read_bytes()
