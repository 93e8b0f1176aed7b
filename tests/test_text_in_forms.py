"""Edits of text in form XObjects, as other readers see them."""

import fitz
import pytest
from pdfs import HELVETICA, Builder, run, show
from tavorine import TextEditor

FORM = "/Type /XObject /Subtype /Form /BBox [0 0 200 200]"
WITH_FONT = f"{FORM} /Resources << /Font << /F1 {HELVETICA} >> >>"


def edited(file, *args, **options):
    """The saved file and the report."""
    editor = TextEditor.from_bytes(file)
    report = editor.replace_text(*args, **options)
    return editor.to_bytes(), report


def texts(file):
    with fitz.open(stream=file) as document:
        return [page.get_text().split() for page in document]


def decompressed(file, write):
    return run("qpdf", "--qdf", "--object-streams=disable", write(file), "-")


def letterhead(pages=3):
    pdf = Builder()
    form = pdf.add_stream(show("March"), WITH_FONT)
    for i in range(pages):
        pdf.add_page(f"/Fm Do {show(str(i), y=50)}", f"/XObject << /Fm {form} >>")
    return pdf


def test_an_edit_changes_no_other_page(write):
    file, report = edited(letterhead().build(), "March", "April", pages=(2, 2))
    assert texts(file) == [["March", "0"], ["April", "1"], ["March", "2"]]
    (container,) = report["containers_modified"]
    assert container["kind"] == "form_xobject"
    number = container["object"][0]
    assert "April" in run("mutool", "show", "-b", write(file), str(number))


def test_a_letterhead_stays_one_form(write):
    file, report = edited(letterhead(30).build(), "March", "April")
    assert report["pages_modified"] == list(range(1, 31))
    assert len(report["containers_modified"]) == 1
    # Also if the pages are edited one after the other.
    editor = TextEditor.from_bytes(letterhead(30).build())
    for page in range(1, 31):
        editor.replace_text("March", "April", pages=(page, page))
    for saved in (file, editor.to_bytes()):
        text = decompressed(saved, write)
        assert text.count("/Subtype /Form") == 1 and "March" not in text


def test_one_of_several_places_on_a_page(write):
    pdf = Builder()
    inner = pdf.add_stream(show("March"), WITH_FONT)
    outer = pdf.add_stream("/In Do 1 0 0 1 0 20 cm /In Do", f"{FORM} /Resources << /XObject << /In {inner} >> >>")
    # The last one has no resources, so that its names are those of the page.
    bare = pdf.add_stream("/In Do", FORM)
    places = "/Out Do 1 0 0 1 0 40 cm /Out Do 1 0 0 1 0 40 cm /Bare Do"
    pdf.add_page(places, f"/XObject << /Out {outer} /Bare {bare} /In {inner} >>")
    file = pdf.build()
    for chosen in range(5):
        editor = TextEditor.from_bytes(file)
        matches = editor.find_text("March")
        assert [match["editable"] for match in matches] == [True] * 5
        editor.replace_matches([(matches[chosen]["id"], "April")])
        with fitz.open(stream=editor.to_bytes()) as document:
            words = sorted((-word[1], word[4]) for word in document[0].get_text("words"))
        assert [word for _, word in words] == ["April" if i == chosen else "March" for i in range(5)]
        # The others, and then what is new.
        editor.replace_text("March", "June")
        editor.replace_text("April", "July")
        text = decompressed(editor.to_bytes(), write)
        assert "March" not in text and "April" not in text


@pytest.mark.parametrize("has_resources", [True, False])
def test_a_font_for_new_letters_is_where_the_form_finds_it(has_resources):
    few = "<< /Type /Font /Subtype /Type1 /BaseFont /Few /FirstChar 97 /LastChar 99 /Widths [500 500 500] >>"
    resources = f"/Resources << /Font << /Few {few} >> >>"
    pdf = Builder()
    text = "BT /Few 12 Tf 20 100 Td (abc) Tj ET"
    form = pdf.add_stream(text, f"{FORM} {resources if has_resources else ''}")
    page = pdf.add_stream("/Fm Do")
    own = f"/Resources << /Font << /Few {few} >> /XObject << /Fm {form} >> >>"
    pdf.pages.append(pdf.add(f"<< /Type /Page /Parent 2 0 R /Contents {page} {own} >>"))
    file, _ = edited(pdf.build(), "abc", "xyz", font_fallback="inject_standard")
    with fitz.open(stream=file) as document:
        (span,) = document[0].get_texttrace()
    assert "".join(chr(glyph[0]) for glyph in span["chars"]) == "xyz"
    assert "Helvetica" in span["font"]


@pytest.mark.parametrize("box, ends", [("[20 97 55 110]", 140), ("[20 97 40 110]", 40)])
def test_a_form_grows_with_text_that_it_showed_wholly(box, ends):
    pdf = Builder()
    form = pdf.add_stream(show("March"), WITH_FONT.replace("[0 0 200 200]", box))
    pdf.add_page("/Fm Do", f"/XObject << /Fm {form} >>")
    file, _ = edited(pdf.build(), "March", "September and (more)")
    with fitz.open(stream=file) as document:
        picture = document[0].get_pixmap(colorspace="gray")
    inked = [i % picture.width for i, value in enumerate(picture.samples) if value < 128]
    assert abs(max(inked) - ends) < 3


def test_nothing_leads_to_the_old_text(write):
    pdf = Builder()
    form = pdf.add_stream(show("March"), WITH_FONT)
    pdf.tree = f"/Resources << /XObject << /Fm {form} >> /Font << /F1 {HELVETICA} >> >>"
    widget = pdf.add(f"<< /Type /Annot /Subtype /Widget /Rect [0 0 9 9] /AP << /N {form} >> >>")
    tags = f"/StructTreeRoot << /K << /S /Form /K << /Type /OBJR /Obj {form} >> >> >>"
    pdf.catalog = f"{tags} /Private [{form}] /AcroForm << /Fields [{widget}] >>"
    pdf.add_page("/Fm Do")
    pdf.add_page(show("else"))
    file, _ = edited(pdf.build(), "March", "April")
    assert texts(file) == [["April"], ["else"]]
    text = decompressed(file, write)
    assert "March" not in text and text.count("/Subtype /Form") == 1

    # An annotation on another page goes on to show it.
    note = f"<< /Type /Annot /Subtype /Stamp /Rect [0 0 200 200] /AP << /N {form} >> >>"
    pdf.add_page(show("noted"), entries=f"/Annots [{note}]")
    file, _ = edited(pdf.build(), "March", "April")
    assert "March" in decompressed(file, write)


def test_what_a_flattened_page_keeps_of_a_field_does_not_hide_the_edit():
    pdf = Builder()
    form = pdf.add_stream(show("March", 0, 5), WITH_FONT.replace("200 200", "90 20"))
    widget = f"<< /Type /Annot /Subtype /Widget /F 4 /Rect [50 60 140 80] /AP << /N {form} >> >>"
    pdf.add_page("1 0 0 1 50 60 cm /Fm Do", f"/XObject << /Fm {form} >>", f"/Annots [{widget}]")
    file, _ = edited(pdf.build(), "March", "September and October")
    with fitz.open(stream=file) as document:
        with_annotations, without = (document[0].get_pixmap(annots=shown) for shown in (True, False))
        assert {*with_annotations.samples} != {255}
        dark = [[i for i, v in enumerate(p.samples) if v < 99] for p in (with_annotations, without)]
    assert dark[0] == dark[1] != []


def test_pages_with_common_resources(write):
    """They go on to share them, except for the page that still draws an old form."""
    pdf = Builder()
    forms = [pdf.add_stream(show("March"), WITH_FONT) for _ in range(40)]
    names = " ".join(f"/Fm{i} {form}" for i, form in enumerate(forms))
    resources = pdf.add(f"<< /XObject << {names} >> >>")
    for i in range(40):
        content = pdf.add_stream(f"/Fm{i} Do" + " 1 0 0 1 0 30 cm /Fm0 Do" * (i == 5))
        entries = f"/Contents {content} /Resources {resources}"
        pdf.pages.append(pdf.add(f"<< /Type /Page /Parent 2 0 R {entries} >>"))
    editor = TextEditor.from_bytes(pdf.build())
    matches = editor.find_text("March")
    kept = next(match for match in matches if match["page"] == 6 and match["bbox"][1] > 110)
    editor.replace_matches([(match["id"], "April") for match in matches if match != kept])
    file = editor.to_bytes()
    assert texts(file) == [["April"] if i != 5 else ["April", "March"] for i in range(40)]
    assert decompressed(file, write).count("/Fm39 ") <= 3
