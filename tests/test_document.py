import gc
import os
import re
from pathlib import Path

import fitz
import pytest
import tavorine
from pdfs import Builder, run, show, with_text
from tavorine import Document

THREE_PAGES = with_text("first", "second STRASSE", "third \\304rger")


def with_kids(count):
    pdf = Builder()
    pdf.add_page()
    pdf.pages *= count
    return pdf.build()


def test_all_kinds_of_source_agree(write, out):
    path = write(THREE_PAGES)
    sources = [path, THREE_PAGES, bytearray(THREE_PAGES), list(THREE_PAGES)]
    for document in [*map(Document, sources), tavorine.open_pdf(path, password="unneeded")]:
        assert repr(document) == "Document(pages=3)"
        document.save(out)
        assert Path(out).read_bytes() == THREE_PAGES


def test_files_open_and_save_under_names_that_are_not_utf8(tmp_path):
    def name(end):
        return os.fsdecode(os.fsencode(tmp_path) + b"/caf\xe9" + end)

    source = name(b".pdf")
    with open(source, "wb") as file:
        file.write(with_text("first"))
    document = Document(source)
    document.save(name(b"-1"))
    document.encrypt(name(b"-2"), "secret")
    document.decrypt(name(b"-3"), "")
    tavorine.decrypt_pdf(name(b"-2"), name(b"-4"), "secret")
    tavorine.merge_pdfs([source, source], name(b"-5"))
    tavorine.TextEditor(source).save(name(b"-6"))
    assert tavorine.validate_pdfa(source).pdfa_level == "PDF/A-2B"
    for count, end in [(1, b"-1"), (1, b"-3"), (1, b"-4"), (2, b"-5"), (1, b"-6")]:
        assert tavorine.open_pdf(name(end)).page_count == count
    document[0].render().save(name(b".png"))
    with pytest.raises(FileNotFoundError) as failure:
        document[0].render().save(name(b"/picture.png"))
    assert failure.value.filename == name(b"/picture.png")


def test_pages_outlive_their_document():
    with Document(THREE_PAGES) as document:
        last, pages = document[-1], iter(document)
    del document
    gc.collect()
    assert last.extract_text() == "third Ärger\n"
    assert [page.index for page in pages] == [0, 1, 2]


@pytest.mark.parametrize(
    "content, text",
    [
        ("/Span << /ActualText (right) >> BDC (wr) Tj 40 0 Td (ong) Tj EMC ( side) Tj", "right side"),
        ("/Span /Named BDC /Span << /ActualText (inner) >> BDC (x) Tj EMC EMC (x) Tj", "outerx"),
        ("/Span /Named BDC /Span /Named BDC /Reversed Do (x) Tj EMC EMC (x) Tj", "outerx"),
        ("50 Tz (condensed text) Tj", "condensed text"),
        ("(on the page) Tj 200 0 Td (beside it) Tj", "on the page"),
        ("2 Tr (B) Tj 0.3 0 Td (B) Tj 7.7 0 Td (O) Tj 0.3 0 Td (O) Tj", "BO"),
        ("[(Br) -140 (utto) -160 (summe)] TJ", "Brutto summe"),
    ],
)
def test_text_as_drawn(content, text):
    pdf = Builder()
    named = "/Properties << /Named << /ActualText (outer) >> >>"
    form = pdf.add_stream("/ReversedChars BMC EMC () Tj", "/Subtype /Form /BBox [0 0 200 200]")
    resources = f"{named} /XObject << /Reversed {form} >>"
    pdf.add_page(f"BT /F1 12 Tf 20 100 Td {content} ET", resources)
    page = Document(pdf.build())[0]
    assert page.extract_text() == text + "\n"
    assert {span.font_size for block in page.extract_text_blocks() for span in block.spans} == {12}


@pytest.mark.parametrize(
    "letters",
    [
        [("05E8", 40), ("05BC", 47), ("05D1", 47), ("05D0", 54)],
        [("05D0", 54), ("05D1", 47), ("05BC", 49), ("05E8", 40)],
    ],
)
def test_hebrew_drawn_from_either_side(letters):
    pdf = Builder()
    pdf.add_page(
        "".join(
            f"BT /F1 12 Tf {x} 100 Td /Span << /ActualText <FEFF{code}> >> BDC (o) Tj EMC ET\n"
            for code, x in letters
        )
    )
    assert Document(pdf.build()).extract_text(0) == "\u05D0\u05D1\u05BC\u05E8\n"


def test_search_ignores_case():
    document = Document(THREE_PAGES)
    assert [document.search(query) for query in ("strasse", "äRG", "", "none")] == [
        [1], [2], [0, 1, 2], []
    ]


def test_search_takes_any_white_space_for_a_space():
    pdf = Builder()
    pdf.add_page("BT /F1 12 Tf 20 TL 20 100 Td (Northern  Light) Tj T* (Shipping) Tj ET")
    assert Document(pdf.build()).search("northern light shipping") == [0]


def test_geometry_and_information_match_pdfinfo(write):
    pdf = Builder()
    pdf.add_page(entries="/MediaBox [0 0 700 900] /CropBox [10 20 622 812] /Rotate -90")
    pdf.trailer = "/Info " + pdf.add("<< /Title <FEFF00480022> /Author (A \\204 B) >>")
    path = write(pdf.build())
    report = run("pdfinfo", "-box", path).encode("latin-1").decode()
    expected = dict(re.findall(r"(.+?): +(.*)", report))

    document = Document(path)
    info, page = document.metadata, document[0]
    assert (info.title, info.author, info.subject) == (expected["Title"], expected["Author"], None)
    assert page.geometry.crop_box == tuple(map(float, expected["CropBox"].split()))
    assert page.geometry.media_box == tuple(map(float, expected["MediaBox"].split()))
    assert page.rotation == int(expected["Page rot"])
    assert repr(info) == r'DocumentInfo(title="H\"")'
    assert repr(page) == "Page(index=0, width=792.0, height=612.0)"
    assert page.geometry.pixel_dimensions(150) == (1651, 1275)
    assert page.geometry.pixel_dimensions(float("nan")) == (0, 0)


def test_sizes_are_those_of_the_picture():
    pdf = Builder()
    for crop_box in ("[-50 0 9999 100]", "[300 300 400 400]"):  # the second one shows nothing
        pdf.add_page(entries=f"/MediaBox [0 0 200 150] /CropBox {crop_box} /Rotate 90")
    clipped, outside = Document(pdf.build())
    assert (clipped.width, clipped.height) == (100, 200)
    assert (outside.width, outside.height) == (150, 200)
    assert clipped.geometry.crop_box == (-50, 0, 9999, 100)
    for page in (clipped, outside):
        picture = page.render(dpi=144)
        assert page.geometry.pixel_dimensions(144) == (picture.width, picture.height)


def test_bookmarks_form_a_tree():
    pdf = Builder()
    pdf.add_page()
    leaf = pdf.add("<< /Title (Section) >>")
    chapter = pdf.add(f"<< /Title (Chapter) /First {leaf} /Next {pdf.add('<< >>')} >>")
    pdf.catalog = f"/Outlines << /First {chapter} >>"
    first, second = Document(pdf.build()).bookmarks
    assert repr(first.children) == '[Bookmark("Section")]'
    assert (first.title, first.page, second.title, second.children) == ("Chapter", None, "", [])


def test_a_catalog_in_the_trailer_serves_as_any_other(write, out):
    pdf = Builder()
    field = pdf.add("<< /Subtype /Widget /FT /Tx /T (name) /V (old) /Rect [20 20 180 40] >>")
    chapter = pdf.add(f"<< /Title (Chapter) /Parent {pdf.next_reference(1)} >>")
    outlines = pdf.add(f"<< /First {chapter} /Last {chapter} >>")
    page = pdf.add_page(f"/P << /MCID 0 >> BDC {show('Secret')} EMC", entries=f"/Annots [{field}]")
    paragraph = f"<< /S /P /Pg {page} /K 0 /ActualText (Secret) >>"
    pdf.catalog = (
        f"/AcroForm << /Fields [{field}] >> /Outlines {outlines} /AppCopy (Secret)"
        f" /StructTreeRoot << /K {paragraph} >>"
    )
    catalog = f"<< /Type /Catalog /Pages 2 0 R {pdf.catalog} >>".encode()
    file = pdf.build().replace(b"/Root 1 0 R", b"/Root " + catalog)
    source = write(file.replace(catalog, b"null".ljust(len(catalog)), 1))

    def expect_value(path, value):
        document = Document(path)
        assert [bookmark.title for bookmark in document.bookmarks] == ["Chapter"]
        assert [field.value for field in document.get_form_fields()] == [value]
        with fitz.open(path) as other:
            assert [widget.field_value for widget in other[0].widgets()] == [value]

    expect_value(source, "old")
    tavorine.merge_pdfs([source, source], out)
    expect_value(out, "old")
    editor = tavorine.TextEditor(source)
    editor.replace_text("Secret", "Public")
    Path(out).write_bytes(editor.to_bytes())
    expect_value(out, "old")

    document = Document(source)
    assert document.set_form_field("name", "new")
    assert document.redact_text("Secret").matches_found == 1
    document.add_annotation(0, "highlight", (20, 90, 60, 110))
    document.save(out)
    expect_value(out, "new")
    assert "Secret" not in run("qpdf", "--qdf", out, "-")


def test_blocks_hold_positioned_spans():
    pdf = Builder()
    text = show("\\351" * 51, x=10, y=150) + show("Hello", x=30, y=50)
    pdf.add_page(text, entries="/MediaBox [0 0 400 200]")
    long, short = Document(pdf.build())[0].extract_text_blocks()
    assert repr(long) == f'TextBlock("{"é" * 50}...")'
    assert str(short) == short.text == "Hello"
    assert repr(short.spans) == '[TextSpan("Hello", x=30.0, y=50.0, size=12.0)]'
    assert short.spans[0].font_name is None


def test_an_encrypted_file_needs_its_password(write, out):
    run("qpdf", "--encrypt", "secret", "owner", "256", "--", write(THREE_PAGES), out)
    assert Document(out, "secret").extract_text(0) == "first\n"
    with pytest.raises(tavorine.TavorineEncryptedError, match="(?m)^PDF is encrypted: PasswordProtected$"):
        Document(out, "guess")


@pytest.mark.parametrize(
    "call, exception, message",
    [
        (lambda d: Document("/no/file"), tavorine.TavorineIoError, "/no/file: No such file"),
        (lambda d: Document("/dev/null\0"), tavorine.TavorineIoError, "/dev/null\0: Invalid"),
        (lambda d: Document(b"junk"), tavorine.TavorineParseError, "invalid PDF: Invalid"),
        (lambda d: Document(with_kids(50001)), tavorine.TavorineParseError, "invalid PDF: TooLarge(4, 50001)"),
        (lambda d: Document([256]), tavorine.TavorineParseError, "source must be a file path"),
        (lambda d: Document(Path("x")), tavorine.TavorineParseError, "source must be a file path"),
        (lambda d: Document(None, 1), TypeError, "argument 'password': "),
        (lambda d: Document(), TypeError, "Document() missing required argument 'source'"),
        (lambda d: tavorine.open_pdf(Path("x")), TypeError, "argument 'path': "),
        (lambda d: tavorine.Page(), TypeError, "No constructor defined for Page"),
        (lambda d: d[3], tavorine.TavorinePageRangeError, "page index 3 out of range (3 pages)"),
        (lambda d: d[-4], tavorine.TavorinePageRangeError, "page index -4 out of range"),
        (lambda d: d[:1], TypeError, "argument 'index': "),
        (lambda d: d.extract_text(7), tavorine.TavorinePageRangeError, "page 7 out of range (3"),
        (lambda d: d.extract_text(-1), OverflowError, "argument 'page_num': "),
        (lambda d: d.search("a", "b"), TypeError, "search() takes 1 positional arguments but 2"),
        (lambda d: d.search("a", query="b"), TypeError, "search() got multiple values for"),
        (lambda d: d[0].render(dip=1), TypeError, "render() got an unexpected keyword argument"),
        (lambda d: d[0].render(dpi=None), TypeError, "argument 'dpi': "),
        (lambda d: d[0].render(width=70000), OverflowError, "argument 'width': "),
        (
            lambda d: d[0].render(background=(1, 1, 1)),
            ValueError,
            "argument 'background': expected a sequence of length 4 (got 3)",
        ),
        (
            lambda d: d.render_all(dpi=1e9),
            tavorine.TavorineLimitError,
            "processing limit exceeded: Image too large: 65535×65535 (4294 MP, limit: 268 MP)",
        ),
        (lambda d: d[0].thumbnail(60000), tavorine.TavorineLimitError, "processing limit"),
    ],
)
def test_bad_calls(call, exception, message):
    with pytest.raises(exception) as raised:
        call(Document(THREE_PAGES))
    assert type(raised.value) is exception
    assert str(raised.value).startswith(message)
