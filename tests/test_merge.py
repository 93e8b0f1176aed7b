import os

import fitz
import pytest
import tavorine
from pdfs import HELVETICA, Builder, run, show, with_text


def pictures(*paths):
    return [page.get_pixmap().tobytes("ppm") for path in paths for page in fitz.open(path)]


def with_layers(names, configuration):
    """Two layers, 3 0 R and 4 0 R, with a word in each."""
    pdf = Builder(f"/OCProperties << /OCGs [3 0 R 4 0 R] /D << {configuration} >> >>")
    for name in names:
        pdf.add(f"<< /Type /OCG /Name ({name}) >>")
    pdf.add_page(
        f"/OC /A BDC {show('first')} EMC /OC /B BDC {show('second', y=50)} EMC",
        "/Properties << /A 3 0 R /B 4 0 R >>",
    )
    return pdf.build()


def inheriting(attributes):
    pdf = Builder(tree=f"/Resources << /Font << /F1 {HELVETICA} >> >> {attributes}")
    contents = pdf.add_stream(show("heir"))
    pdf.pages.append(pdf.add(f"<< /Type /Page /Parent 2 0 R /Contents {contents} >>"))
    return pdf.build()


def test_pages_look_like_their_sources(write, out):
    paths = [
        write(inheriting("/Rotate 180 /CropBox [0 0 120 120]")),
        write(inheriting("/Rotate 90 /CropBox [10 20 150 180]")),
        write(with_layers("AB", "/OFF [3 0 R]")),
        write(with_text("one", "two")),
        write(with_layers("CD", "/BaseState /OFF /ON [3 0 R]")),
    ]
    for order in (paths, paths[::-1]):
        tavorine.merge_pdfs(order, out)
        run("qpdf", "--check", out)
        assert pictures(out) == pictures(*order)


def test_a_missing_object_is_not_replaced_by_a_new_one(write, out):
    pdf = Builder()
    missing = [pdf.next_reference(ahead) for ahead in range(2, 12)]
    pdf.add_page(entries=f"/Contents [{' '.join(missing)}]")
    tavorine.merge_pdfs([write(pdf.build()), write(with_text("second"))], out)
    assert [page.extract_text() for page in tavorine.Document(out)] == ["", "second\n"]


def test_links_lead_to_the_copies_and_nothing_else_comes_along(write, out):
    pdf = Builder(
        "/Names << /Dests << /Kids [<< /Names [(end) << /D [6 0 R /Fit] >>] >>] >> >>"
        " /Dests << /start [4 0 R /Fit] >> /Lang (left behind)"
    )
    link = "<< /Subtype /Link /Rect [0 0 9 9] /StructParent 7 /Owner 1 0 R %s >>"
    targets = ["/Dest (end)", "/A << /S /GoTo /D /start >>", "/Dest [6 0 R /Fit]"]
    pdf.add_page(entries=f"/StructParents 0 /Annots [{' '.join(link % t for t in targets)}]")
    pdf.add_page()
    tavorine.merge_pdfs([write(with_text("base")), write(pdf.build())], out)

    with fitz.open(out) as merged:
        first, second = (merged.page_xref(index) for index in (1, 2))
        text = "".join(merged.xref_object(n, compressed=True) for n in range(1, merged.xref_length()))
    assert text.count(f"/Dest[{second} 0 R/Fit]") == 2 and f"/D[{first} 0 R/Fit]" in text
    assert "StructParent" not in text and "left behind" not in text


def test_links_that_give_the_number_of_a_page_lead_to_it(write, out):
    """As Word 2007 and Qt write them."""
    pdf = Builder(
        "/Names << /Dests << /Names [(end) << /D [1 /Fit] >>] >> >>"
        " /Outlines << /First 3 0 R /Last 3 0 R >>"
    )
    pdf.add("<< /Title (end) /Parent << >> /Dest [1 /Fit] >>")
    targets = {
        "/Dest [1 /XYZ 0 99 0]": "/Dest[{} 0 R/XYZ 0 99 0]",
        "/Dest (end)": "/Dest[{} 0 R/Fit]",
        "/A << /S /GoTo /D [1 /FitH 5] >>": "/D[{} 0 R/FitH 5]",
        "/A << /S /GoToR /D [1 /FitV 5] /F (other.pdf) >>": "/D[1/FitV 5]",
        "/Dest [2 /FitB]": "",
        "/Dest [-1 /FitB]": "",
    }
    links = " ".join(f"<< /Subtype /Link /Rect [0 0 9 9] {target} >>" for target in targets)
    pdf.add_page(entries=f"/Annots [{links}]")
    pdf.add_page()
    path = write(pdf.build())
    tavorine.merge_pdfs([path, path], out)

    with fitz.open(out) as merged:
        assert merged.get_toc() == [[1, "end", 2]]
        text = merged.xref_object(merged.page_xref(2), compressed=True)
        for expected in targets.values():
            assert expected.format(merged.page_xref(3)) in text
        assert "/FitB" not in text


def test_pages_keep_their_labels(write, out):
    def labelled(pages, tree):
        pdf = Builder(f"/PageLabels {tree}")
        for _ in range(pages):
            pdf.add_page()
        return write(pdf.build())

    roman = labelled(3, "<< /Nums [0 << /S /r >> 2 << /S /D /P (A-) >>] >>")
    appendix = labelled(2, "<< /Kids [<< /Nums [0 << /S /D /P (B-) /St 7 >> 9 << >>] >>] >>")
    plain = write(with_text("", ""))
    for paths, labels in [
        ([roman, appendix, plain], ["i", "ii", "A-1", "B-7", "B-8", "1", "2"]),
        ([plain, roman], ["1", "2", "i", "ii", "A-1"]),
        ([plain, plain], [""] * 4),
    ]:
        tavorine.merge_pdfs(paths, out)
        with fitz.open(out) as merged:
            assert [page.get_label() for page in merged] == labels


def test_attached_files_stay_attached(write, out, tmp_path):
    def invoice(number):
        pdf = Builder()
        data = pdf.add_stream(f"invoice {number}", "/Type /EmbeddedFile")
        file = pdf.add(f"<< /Type /Filespec /F (data.xml) /UF (data.xml) /EF << /F {data} >> >>")
        names = f"<< /Kids [<< /Names [(data.xml) {file}] >>] >>"
        pdf.catalog = f"/AF [{file}] /Names << /EmbeddedFiles {names} >>"
        pdf.add_page(entries=f"/AF [{file}]")
        return write(pdf.build())

    tavorine.merge_pdfs([invoice(1), write(with_text("plain")), invoice(2), invoice(3)], out)
    run("qpdf", "--check", out)
    run("pdfdetach", "-saveall", "-o", str(tmp_path), out)
    for number, name in enumerate(["data.xml", "data (2).xml", "data (3).xml"], 1):
        assert (tmp_path / name).read_text() == f"invoice {number}"

    with fitz.open(out) as merged:
        of_pages = [merged.xref_get_key(merged.page_xref(n), "AF")[1].strip("[]") for n in (0, 2, 3)]
        assert merged.xref_get_key(merged.pdf_catalog(), "AF")[1] == f"[{' '.join(of_pages)}]"


def test_each_form_keeps_its_values_to_itself(write, out):
    def form(value, entries=""):
        pdf = Builder()
        field = pdf.add(f"<< /Subtype /Widget /F 4 /FT /Tx /T (name) /V ({value}) /Rect [10 100 190 120] >>")
        pdf.add_page(entries=f"/Annots [{field}]")
        pdf.catalog = f"/AcroForm << /DA (/Helv 12 Tf 0 g) /Fields [{field}] {entries} >>"
        return write(pdf.build())

    for value in "", "same":
        tavorine.merge_pdfs([form(value), form(value), form("other")], out)
        document = tavorine.Document(out)
        assert document.set_form_field("name", "new")
        document.save(out)
        shown = [run("pdftotext", "-f", page, "-l", page, out, "-").strip() for page in "123"]
        assert shown == ["new", value, "other"]

    # A form that asks its viewer for new appearances asks for them on all pages.
    tavorine.merge_pdfs([form("first", "/NeedAppearances true"), form(r"\376\377\001A\000u")], out)
    assert run("pdftotext", out, "-").encode("latin-1").decode().split() == ["first", "Łu"]

    # Viewers do not draw a field whose style stayed behind with its form.
    tavorine.merge_pdfs([write(with_text("cover")), form("other")], out)
    assert run("pdftotext", out, "-").split() == ["cover", "other"]
    # One may still know the letters that the module cannot draw.
    tavorine.merge_pdfs([write(with_text("cover")), form(r"\376\377\134\161\000A")], out)
    assert run("pdftotext", out, "-").strip().endswith("A")


def test_fields_of_later_files_are_filled_if_no_other_has_their_name(write, out):
    def form(*names):
        pdf = Builder()
        fields = [
            pdf.add(f"<< /Subtype /Widget /F 4 /FT /Tx /T ({name}) /Rect [10 {y} 190 {y + 20}] >>")
            for name, y in zip(names, (100, 50))
        ]
        pdf.add_page(entries=f"/Annots [{' '.join(fields)}]")
        pdf.catalog = f"/AcroForm << /Fields [{' '.join(fields)}] >>"
        return write(pdf.build())

    tavorine.merge_pdfs([form("name"), form("name", "town"), form("street"), form("street")], out)
    document = tavorine.Document(out)
    assert [(field.name, field.page) for field in document.get_form_fields()] == [("name", 0), ("town", 1)]
    assert document.set_form_field("name", "Ada") and document.set_form_field("town", "Oslo")
    assert not document.set_form_field("street", "x")
    document.save(out)
    assert [run("pdftotext", "-f", page, "-l", page, out, "-").strip() for page in "1234"] == ["Ada", "Oslo", "", ""]
    assert {field.name: field.value for field in tavorine.Document(out).get_form_fields()} == {"name": "Ada", "town": "Oslo"}

    tavorine.merge_pdfs([write(with_text("cover")), form("name")], out)
    document = tavorine.Document(out)
    assert document.get_form_fields() == [] and not document.set_form_field("name", "x")


def test_no_page_is_repeated_or_dropped_without_a_word(write, out):
    pdf = Builder()
    first = pdf.add("<< /Type /Page /Parent 2 0 R >>")
    second = pdf.add("<< /Type /Page /Parent 9 0 R >>")
    # The tree names itself, or a node of it is lost while the count suits the rest.
    for pdf.pages in [first, "2 0 R", second], [first, "9 0 R"]:
        damaged = pdf.build().replace(b"/Count %d" % len(pdf.pages), b"/Count 1")
        with pytest.raises(tavorine.TavorineError, match="^PDF error: the damaged page tree has "):
            tavorine.merge_pdfs([write(with_text("good")), write(damaged)], out)

    # No save keeps an object with the number 0.
    pdf.pages = [first, second]
    whole = pdf.build()
    entry = b"%010d 00000 n" % whole.index(b"3 0 obj")
    damaged = whole.replace(b"3 0 obj", b"0 0 obj").replace(b"[3 0 R", b"[0 0 R")
    with pytest.raises(tavorine.TavorineError, match="(?m)has 1 of 2 pages$"):
        tavorine.merge_pdfs([write(damaged.replace(b"0000000000 65535 f", entry)), write(whole)], out)

    # Not every reader follows a second reference, and the structure is what another page shows.
    pdf = Builder("/StructTreeRoot 5 0 R")
    pages = pdf.add_page(show("kept")), pdf.add_page(show("too"))
    pdf.pages = [pages[0], pdf.add(pages[1])]
    outlines = pdf.next_reference()
    pdf.add(f"<< /First {pdf.next_reference(1)} /Last {pdf.next_reference(1)} >>")
    pdf.add(f"<< /Title (mark) /Parent {outlines} /Dest [{pdf.pages[1]} /Fit] >>")
    pdf.catalog += f" /Outlines {outlines}"
    paths = [write(with_text("good")), write(pdf.build())]
    for order, words in (paths, ["good", "kept", "too"]), (paths[::-1], ["kept", "too", "good"]):
        tavorine.merge_pdfs(order, out)
        run("qpdf", "--check", out)
        assert run("pdftotext", out, "-").split() == words
    with fitz.open(out) as merged:
        assert merged.get_toc() == [[1, "mark", 2]]


def test_failures_write_nothing(write, out, tmp_path):
    good, locked = write(with_text("good")), str(tmp_path / "locked.pdf")
    run("qpdf", "--encrypt", "user", "owner", "256", "--", good, locked)
    unreachable = write(with_text("lost").replace(b"/Kids", b"/Kidz"))
    unreadable = write(with_text("lost").replace(b"4 0 obj", b"4 0 obz"))
    book = write(with_text(*[""] * 25001))
    for paths, error, message in [
        ([], tavorine.TavorineValidationError, "input_paths must not be empty"),
        ([good, good + ".missing"], tavorine.TavorineError, "^IO error: No such file"),
        ([good, write(b"no PDF")], tavorine.TavorineError, "^PDF error: "),
        ([good, locked], tavorine.TavorineError, "^PDF error: invalid password"),
        ([good, unreachable], tavorine.TavorineError, "(?m)^PDF error: .* has 0 of 1 pages$"),
        ([good, unreadable], tavorine.TavorineError, "(?m)^PDF error: .* has none of its pages$"),
        ([book, book], tavorine.TavorineLimitError, "too large: 50002 pages exceeds limit of 50000"),
        (good, TypeError, None),
    ]:
        with pytest.raises(error, match=message):
            tavorine.merge_pdfs(paths, out)
        assert not os.path.exists(out)
