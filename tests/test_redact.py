import io
import re
import zlib
from pathlib import Path

import fitz
import pytest
import tavorine
from pdfs import HELVETICA, Builder, run, show, with_text
from PIL import Image

SECRET = "Secret"
KEPT = show("kept", y=20)
FORM = "/Subtype /Form /BBox [0 0 200 200]"
IMAGE = "/Subtype /Image /Width 3 /Height 2 /BitsPerComponent 8 /ColorSpace /DeviceGray"


def everything_in(path):
    """All objects of a file, reachable or not, with their streams decoded."""
    run("qpdf", "--check", path)
    saved = run("qpdf", "--qdf", "--preserve-unreferenced", "--no-original-object-ids", path, "-")
    return re.sub(r"/ID \[.*?\]", "", saved)  # at random, this holds any number


def glyphs(path, page=0):
    """Character and origin of each glyph that a viewer draws, with y upward."""
    with fitz.open(path) as document:
        trace = document[page].get_texttrace()
    return [(chr(c), x, 200 - y) for span in trace for c, _, (x, y), _ in span["chars"]]


def picture(path, page=0):
    with fitz.open(path) as document:
        return document[page].get_pixmap()


def greys_at(path, *places):
    """What we and two viewers show at each of these places of a page of 200 by 200 points."""
    ours = tavorine.Document(path)[0].render(dpi=72)
    assert (ours.width, ours.height) == (200, 200)
    theirs = picture(path)
    poppler = run("pdftoppm", "-r", "72", "-gray", path)[-200 * 200 :]
    return [
        [ours.pixels[4 * (200 * y + x)], theirs.pixel(x, y)[0], ord(poppler[200 * y + x])] for x, y in places
    ]


def redact(source, out, *terms, page=None):
    document = tavorine.Document(source)
    reports = [document.redact_text(term, page) for term in terms]
    document.save(out)
    return reports[-1]


def to_unicode(pdf, ranges, space="<00> <FF>"):
    return pdf.add_stream(
        f"/CIDInit /ProcSet findresource begin 12 dict begin begincmap 1 begincodespacerange"
        f" {space} endcodespacerange 1 beginbfrange {ranges} endbfrange endcmap end end"
    )


def composite_font(pdf, unicode_map=None):
    """Resources whose /F2 has two-byte codes that only its map explains."""
    unicode_map = unicode_map or to_unicode(pdf, "<0120> <017E> <0020>", "<0000> <FFFF>")
    descendant = (
        "<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Arial /DW 600"
        " /FontDescriptor << /Type /FontDescriptor /FontName /Arial /Flags 32 >>"
        " /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> >>"
    )
    font = pdf.add(
        "<< /Type /Font /Subtype /Type0 /BaseFont /Arial /Encoding /Identity-H /DescendantFonts"
        f" [{descendant}] /ToUnicode {unicode_map} >>"
    )
    return f"/Font << /F1 {HELVETICA} /F2 {font} >>"


def codes(text):
    return "".join(f"01{ord(c):02X}" for c in text)


def show_codes(text, y):
    return f"BT /F2 12 Tf 20 {y} Td <{codes(text)}> Tj ET\n"


def add_bare_page(pdf, entries):
    pdf.pages.append(pdf.add(f"<< /Type /Page /Parent 2 0 R {entries} >>"))


def content(text):
    return lambda pdf: pdf.add_page(KEPT + text)


def composite(pdf):
    stream = pdf.add_stream(KEPT + show_codes(SECRET, 100))
    add_bare_page(pdf, f"/Contents {stream} /Resources << {composite_font(pdf)} >>")


def split_streams(pdf):
    parts = [KEPT + "BT /F1 12 Tf 20 100 Td (Sec) Tj (ret)", "Tj ( end) Tj ET"]
    contents = pdf.add(f"[{' '.join(map(pdf.add_stream, parts))}]")
    add_bare_page(pdf, f"/Contents {contents} /Resources << /Font << /F1 {HELVETICA} >> >>")


def run_length_without_end_marker(pdf):
    """Its length takes in the line end before "endstream"."""
    data = (KEPT + show(SECRET)).encode()
    stream = pdf.add_stream(bytes([len(data) - 1]) + data + b"\n", "/Filter /RunLengthDecode")
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {HELVETICA} >> >>")


def nested_form_in_inherited_resources(pdf):
    inner = pdf.add_stream(show(SECRET, 0, 0), FORM + " /Matrix [2 0 0 2 10 50]")
    outer = pdf.add_stream("1 0 0 1 5 30 cm /Inner Do", FORM)
    node = pdf.next_reference(2)
    page = pdf.add(f"<< /Type /Page /Parent {node} /Contents {pdf.add_stream(KEPT + '/Outer Do')} >>")
    resources = f"/Font << /F1 {HELVETICA} >> /XObject << /Inner {inner} /Outer {outer} >>"
    pdf.pages.append(
        pdf.add(f"<< /Type /Pages /Parent 2 0 R /Count 1 /Kids [{page}] /Resources << {resources} >> >>")
    )


def appearance(pdf, text):
    fonts = f"/Resources << /Font << /F1 {HELVETICA} >> >>"
    return pdf.add_stream(show(text, 2, 5), f"/Subtype /Form /BBox [0 0 50 20] {fonts}")


def widget(pdf):
    normal, down, icon = (appearance(pdf, SECRET) for _ in range(3))
    field, kid = pdf.next_reference(), pdf.next_reference(1)
    pdf.add(f"<< /FT /Tx /T (name) /V ({SECRET}) /DV ({SECRET}) /Kids [{kid}] >>")
    pdf.add(
        f"<< /Type /Annot /Subtype /Widget /Parent {field} /Rect [120 140 20 100]"
        f" /AP << /N {normal} /D {down} >> /MK << /I {icon} >> >>"
    )
    pdf.catalog = f"/AcroForm << /Fields [{field}] >>"
    pdf.add_page(KEPT, entries=f"/Annots [{kid}]")


def widget_that_the_form_does_not_list(pdf):
    listed, shown = (
        pdf.add(
            f"<< /Type /Annot /Subtype /Widget /FT /Tx /T (name) /V ({SECRET}) /Rect [120 100 180 120]"
            f" /AP << /N {normal} >> >>"
        )
        for normal in (appearance(pdf, SECRET), appearance(pdf, SECRET))
    )
    pdf.catalog = f"/AcroForm << /Fields [{listed}] >>"
    pdf.add_page(KEPT, entries=f"/Annots [{shown}]")


def direct_annotation_with_states(pdf):
    states = pdf.add(f"<< /On {appearance(pdf, SECRET)} /Off {appearance(pdf, SECRET)} >>")
    texts = f"/Contents ({SECRET}) /RC ({SECRET}) /T ({SECRET}) /App:Copy << /Text ({SECRET}) >>"
    texts += f" /Popup {pdf.add(f'<< /Subtype /Popup {texts} >>')}"
    stamp = f"<< /Subtype /Stamp /Rect [20 100 70 120] {texts} /AS /On /AP << /N {states} >> >>"
    pdf.add_page(KEPT, entries=f"/Annots [{stamp}]")


def quoting_highlight(pdf):
    comment = f"<< /Subtype /Highlight /Rect [20 95 60 110] /Contents ({SECRET}) >>"
    pdf.add_page(KEPT + show(SECRET), entries=f"/Annots [{comment}]")


def described(pdf):
    header = f"/Artifact << /Type /Pagination /Subtype /Header /Contents ({SECRET}) >> BDC"
    beside = f"/Span << /ActualText (A {SECRET}.) >> BDC EMC"
    page = pdf.add_page(
        f"{KEPT} {beside} /P << /MCID 0 /E ({SECRET}) >> BDC"
        f" /Span /Named BDC {header} {show(SECRET)} EMC EMC EMC",
        f"/Properties << /Named << /Alt ({SECRET}) >> >>",
    )
    properties = f"<< /O /UserProperties /P [<< /N (client) /V ({SECRET}) /F ({SECRET}) >>] >>"
    span = pdf.add(f"<< /S /Span /K [0] /Pg {page} /ActualText ({SECRET}) /A [{properties} 0] >>")
    summary = pdf.add(f"<< /O /Table /Summary (A {SECRET}) >>")
    table = pdf.add(f"<< /S /Table /K {span} /Alt (A {SECRET}) /T ({SECRET}) /A {summary} >>")
    pdf.catalog = f"/StructTreeRoot << /Type /StructTreeRoot /K [{table}] >>"


def deleted_comments(pdf):
    """A pop-up, a reply and the structure still lead to them."""
    texts = f"/Rect [20 40 40 60] /Contents ({SECRET}) /T ({SECRET})"
    noted, answered, tagged = (
        pdf.add(f"<< /Subtype /Text {texts} {more} >>")
        for more in (f"/Popup {pdf.next_reference(3)}", "/Type /Annot", f"/AP << /N {pdf.next_reference(5)} >>")
    )
    popup = pdf.add(f"<< /Type /Annot /Subtype /Popup /Parent {noted} {texts} >>")
    reply = pdf.add(f"<< /Type /Annot /Subtype /Text /Rect [0 0 0 0] /IRT {answered} /Contents (Yes) >>")
    appearance(pdf, SECRET)
    pdf.add_page(KEPT + show(SECRET), entries=f"/Annots [{popup} {reply}]")
    note = pdf.add(f"<< /S /Annot /K << /Type /OBJR /Obj {tagged} >> >>")
    pdf.catalog = f"/StructTreeRoot << /Type /StructTreeRoot /K {note} >>"


def private_data(pdf):
    copy = f"/PieceInfo << /App << /Private {pdf.add_stream(SECRET)} >> >>"
    entries = f"{copy} /Metadata {pdf.add_stream(SECRET)}"
    own = f"/AppCopy << /Text ({SECRET}) >>"
    fonts = f"/Resources << /Font << /F1 {HELVETICA} >> >>"
    form = pdf.add_stream(show(SECRET), f"{FORM} {fonts} {entries} {own}")
    packet = pdf.add_stream(SECRET, "/Type /Metadata /Subtype /XML")
    placed = f"/Properties << /MC0 << /Metadata {packet} >> >> /Subtype {pdf.add_stream(SECRET)}"
    pdf.add_page(
        KEPT + "/PlacedGraphic /MC0 BDC /Fm Do EMC",
        f"/XObject << /Fm {form} >> {placed}",
        f"{entries} {own}",
    )
    footer = pdf.add_stream("0 0 9 9 re f", f"{FORM} {entries} {own}")
    pdf.add_page("/Fm Do", f"/XObject << /Fm {footer} >>", f"{entries} {own}")
    add_bare_page(pdf, "/Resources 2 0 R")  # by mistake the page tree, which has to stay
    part = pdf.add(f"<< /S /Part /P {pdf.next_reference(1)} /Info << /Title ({SECRET}) >> {entries} >>")
    root = pdf.add(f"<< /Type /StructTreeRoot /K {part} >>")
    excerpt = pdf.add(f"<< /S /Part /Info << /Title ({SECRET}) >> {entries} >>")
    bookmark = pdf.add(f"<< /Title (Part) /Parent {pdf.next_reference(1)} /SE {excerpt} >>")
    outlines = f"/Outlines {pdf.add(f'<< /First {bookmark} /Last {bookmark} /Count 1 >>')}"
    customer = f"/DPM << /Name ({SECRET}) >>"
    letter = pdf.add(f"<< {customer} /Parent {pdf.next_reference(1)} /Start {pdf.pages[0]} >>")
    mailing = pdf.add(f"<< {customer} /DParts [[{letter}]] >>")
    pdf.catalog = f"{copy} {own} {outlines} /StructTreeRoot {root} /DPartRoot << /DPartRootNode {mailing} >>"
    pdf.trailer = f"/AdditionalStreams [/application#2Fodt {pdf.add_stream(SECRET)}]"


def captured_from_the_web(pdf):
    page = pdf.add_page(KEPT + show(SECRET))
    source = f"<< /AU ({SECRET}) >>"
    capture = pdf.add(f"<< /S /SPS /ID (id) /O {page} /SI {source} /T ({SECRET}) /TID ({SECRET}) >>")
    names = f"/IDS << /Names [(id) {capture}] >> /URLS << /Names [({SECRET}) {capture}] >>"
    former = "/PA << /S /URI /URI (http://a.example/Sec-ret.html) >>"
    pdf.add_page(entries=f"/Annots [<< /Subtype /Link /Rect [0 0 9 9] /Dest [{page} /Fit] {former} >>]")
    pdf.catalog = f"/Names << {names} >> /SpiderInfo << /V 1.0 /C [<< /URL ({SECRET}) >>] >>"


def excerpt(pdf):
    """A link, two fields and the structure still lead to the page that was cut from it."""
    shared, alone, shown, other = (pdf.next_reference(i) for i in range(4))
    pdf.add(f"<< /FT /Tx /T (shared) /Kids [{shown} {other}] >>")
    look = f"/Type /Annot /Subtype /Widget /Rect [120 100 180 120] /AP << /N {pdf.next_reference(3)} >>"
    pdf.add(f"<< {look} /FT /Tx /T (alone) /V ({SECRET}) >>")
    pdf.add(f"<< /Type /Annot /Subtype /Widget /Rect [120 140 180 160] /Parent {shared} >>")
    pdf.add(f"<< {look} /Parent {shared} >>")
    appearance(pdf, SECRET)
    form = pdf.add_stream(show(SECRET), FORM)
    page = pdf.add_page(KEPT + show(SECRET), entries=f"/Annots [{shown}]")
    mistaken = "<< /Subtype /Widget /Rect [0 0 9 9] /Parent {} >>"
    annotations = f"/Annots [{alone} {other} {mistaken.format(page)} {mistaken.format('1 0 R')}]"
    cut = pdf.add_page(show(SECRET) + "/Fm Do", f"/XObject << /Fm {form} >>", annotations)
    pdf.pages.remove(cut)
    figure = pdf.add_stream(show(SECRET), FORM)
    items = f"<< /Type /MCR /Stm {form} /MCID 0 >> << /Type /OBJR /Obj {figure} >>"
    span = pdf.add(f"<< /S /Span /K [{items}] /Pg {cut} /ActualText ({SECRET}) >>")
    of_lost_page = pdf.add(f"<< /S /Figure /K 0 /Alt ({SECRET}) >>")
    untyped = pdf.next_reference()
    pdf.add(f"<< /Annots [{9 * mistaken.format(untyped)}] /B ({SECRET}) >>")
    pdf.catalog = (
        f"/OpenAction [{cut} /Fit] /Dests << /Lost [{untyped} /Fit] >> /AcroForm << /Fields [{shared} {alone}] >>"
        f" /StructTreeRoot << /Type /StructTreeRoot /K [{span} {of_lost_page}] >>"
    )


def masked_image_in_form(pdf):
    mask, other = pdf.add_stream(SECRET, IMAGE), pdf.add_stream(SECRET, IMAGE)
    image = pdf.add_stream(SECRET, f"{IMAGE} /SMask {mask} /Alternates [<< /Image {other} >>]")
    form = pdf.add_stream(
        "30 0 0 20 30 95 cm /Im Do", f"{FORM} /Resources << /XObject << /Im {image} >> >>"
    )
    pdf.add_page(KEPT + "/Fm Do " + show(SECRET), f"/XObject << /Fm {form} >>")


def image_in_soft_mask(pdf):
    image = pdf.add_stream(SECRET, IMAGE)
    group = pdf.add_stream(
        f"q 10 0 0 10 10 95 cm /Im Do Q {inline_image(SECRET, 12)}",
        f"{FORM} /Group << /S /Transparency /CS /DeviceGray >> /Resources << /XObject << /Im {image} >> >>",
    )
    mask = f"/ExtGState << /G << /SMask << /S /Luminosity /G {group} >> >> >>"
    pdf.add_page(f"{KEPT} q 1 0 0 1 10 0 cm /G gs 0 0 9 9 re f Q {show(SECRET)}", mask)


def inline_image(data, x):
    return f"q 9 0 0 9 {x} 100 cm BI /W 3 /H 2 /BPC 8 /CS /G ID {data}\nEI Q\n"


DEFLATED = f"BI /W 1 /H 1 /BPC 8 /CS /G /F /Fl ID {zlib.compress(b'x').decode('latin-1')}\nEI"


def unshown_streams(pdf):
    fonts = f"/Resources << /Font << /F1 {HELVETICA} >> >>"
    tiling = "/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 9 9] /XStep 9 /YStep 9"
    pattern = pdf.add_stream(show(SECRET), f"{tiling} {fonts}")
    group = pdf.add_stream(show(SECRET), f"{FORM} /Group << /S /Transparency >> {fonts}")
    pdf.add_page(
        KEPT + show(SECRET),
        f"/Pattern << /P {pattern} >> /XObject << /Unused {pdf.add_stream(show(SECRET), FORM)} >>"
        f" /ExtGState << /G << /SMask << /S /Alpha /G {group} >> >> >>",
    )


HIDING_PLACES = {
    "scaled": content("2 0 0 2 0 0 cm 1 0 0 1 5 20 cm BT /F1 1 Tf 9 0 0 9 5 40 Tm 0 -1 Td (Secret) Tj ET"),
    "rotated": content("0 1 -1 0 100 50 cm BT /F1 14 Tf 3 Ts (Secret) Tj ET"),
    "quoted lines": content("BT /F1 12 Tf 20 TL 20 150 Td (one) ' 5 2 (Secret) \" (a b) ' ET"),
    "glyph by glyph": content(
        "BT /F1 12 Tf 20 100 Td (an) Tj " + "".join(f"({c}) Tj " for c in SECRET) + "(end) Tj ET"
    ),
    "kerned": content("BT /F1 12 Tf 80 Tz 20 100 Td [(Se) 30 (cret)] TJ [-400 (end)] TJ ET"),
    "unbalanced": content(f"Q 1 0 0 1 9 9 cm q 1 0 0 1 20 0 cm q {show(f'a {SECRET} b')} 0 0 1 1 re W n"),
    "comments": content(f"% {SECRET}\n0 0 % {SECRET}\n0 rg {show(SECRET)}"),
    "moved one by one": content(
        "BT /F1 12 Tf 10 100 Td (a) Tj " + "".join(f"9 0 TD ({c}) ' " for c in SECRET) + "9 0 Td (end) Tj ET"
    ),
    "within a line": content(
        "BT /F1 12 Tf 3 Tw 20 100 Td [(to a) -20 (Se) 30 (cret) 25 (, or) 40 (a)] TJ ( b) Tj ET"
    ),
    "stray operand": content("BT /F1 12 Tf 20 100 Td (Secret) 5 Tj ET"),
    "inline image": content(inline_image(SECRET, 30) + show(SECRET)),
    "between inline images": content(
        f"q 9 0 0 9 120 100 cm {DEFLATED} Q word {show(SECRET)} q 9 0 0 9 150 100 cm {DEFLATED} Q"
    ),
    **{
        place.__name__: place
        for place in (
            composite,
            split_streams,
            run_length_without_end_marker,
            nested_form_in_inherited_resources,
            widget,
            widget_that_the_form_does_not_list,
            direct_annotation_with_states,
            quoting_highlight,
            described,
            deleted_comments,
            private_data,
            captured_from_the_web,
            excerpt,
            masked_image_in_form,
            image_in_soft_mask,
            unshown_streams,
        )
    },
}


@pytest.mark.parametrize("place", HIDING_PLACES)
def test_the_secret_goes_and_all_else_stays(place, write, out):
    pdf = Builder()
    HIDING_PLACES[place](pdf)
    pdf.trailer += f" /Info {pdf.add(f'<< /Title ({SECRET}) >>')}"
    packet = pdf.add_stream(SECRET, "/Subtype /XML")
    pdf.catalog += f" /Metadata {packet} /Legal << /Copy {packet} >>"
    source = write(pdf.build())
    before = glyphs(source)
    start = "".join(c for c, _, _ in before).index(SECRET)
    secret, kept = before[start : start + 6], before[:start] + before[start + 6 :]

    assert repr(redact(source, out, SECRET)) == "RedactReport(matches=1, redacted=1, pages=1)"

    saved = everything_in(out)
    assert not any(trace in saved for trace in ("Sec", "cret", "(ret)", codes(SECRET).lower()))
    assert [(c, pytest.approx((x, y), abs=0.05)) for c, x, y in kept] == [
        (c, (x, y)) for c, x, y in glyphs(out)
    ]
    pixels = picture(out)
    assert all(pixels.pixel(int(x), int(200 - y)) == (0, 0, 0) for _, x, y in secret)
    assert pixels.pixel(190, 10) == (255, 255, 255)


@pytest.mark.parametrize("entries, stays", [("", False), ("/NeedsRendering true", True)])
def test_only_a_dynamic_form_keeps_its_xfa_data(entries, stays, write, out):
    pdf = Builder()
    widget(pdf)
    packets = f"/XFA [(template) {pdf.add_stream('<a/>')} (datasets) {pdf.add_stream(f'<b>{SECRET}</b>')}]"
    pdf.catalog = pdf.catalog.replace("<<", "<< " + packets) + entries
    redact(write(pdf.build()), out, SECRET)
    saved = everything_in(out)
    assert (SECRET in saved, "/XFA" in saved) == (stays, stays)


def shifted_font(entries):
    """The codes have their high bit set, and only the map tells their text."""

    def build(pdf):
        font = f"<< /Type /Font /BaseFont /Helvetica {entries} /ToUnicode "
        font += to_unicode(pdf, "<A0> <FE> <0020>") + " >>"
        stream = pdf.add_stream(show("".join(chr(ord(c) + 128) for c in SECRET)))
        add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")

    return build


def text_at_one_glyph(shown):
    """The second code has the text of its whole run, and the first none."""

    def build(pdf):
        run_map = pdf.add_stream(
            "1 begincodespacerange <0000> <FFFF> endcodespacerange"
            f" 2 beginbfchar <0141> <> <0142> <{f'a {SECRET}.'.encode('utf-16-be').hex()}> endbfchar"
        )
        stream = pdf.add_stream(f"BT /F2 12 Tf 20 100 Td [{shown}] TJ ET")
        add_bare_page(pdf, f"/Contents {stream} /Resources << {composite_font(pdf, run_map)} >>")

    return build


def text_at_one_byte(pdf):
    run_map = pdf.add_stream(
        "1 begincodespacerange <00> <FF> endcodespacerange"
        f" 2 beginbfchar <41> <{SECRET.encode('utf-16-be').hex()}> <42> <> endbfchar"
    )
    font = HELVETICA.replace(">>", f"/ToUnicode {run_map} >>")
    stream = pdf.add_stream(show("ABB"))
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")


def map_without_codes(pdf):
    empty_map = pdf.add_stream("begincmap 1 begincodespacerange <00> <FF> endcodespacerange endcmap")
    font = HELVETICA.replace(">>", f"/ToUnicode {empty_map} >>")
    stream = pdf.add_stream(show(SECRET))
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")


def resources_above_the_page(pdf):
    form = pdf.add_stream(show_codes(SECRET, 100), FORM)
    pdf.tree = f"/Resources << {composite_font(pdf)} /XObject << /Fm {form} >> >>"
    pdf.add_page("/Fm Do", "/XObject << >>")


def page_without_parent(pdf):
    pdf.tree = f"/Resources << {composite_font(pdf)} >>"
    pdf.pages.append(pdf.add(f"<< /Type /Page /Contents {pdf.add_stream(show_codes(SECRET, 50))} >>"))


def spelt(actual_text, shown):
    span = f"/Span << /ActualText ({actual_text}) >> BDC ({shown}) Tj EMC"
    return lambda pdf: pdf.add_page(f"BT /F1 12 Tf 20 100 Td (Se) Tj {span} (et) Tj ET")


DISGUISES = {
    "no subtype": shifted_font(""),
    "ligature's name": shifted_font("/Subtype /Type1 /Encoding << /Differences [211 /st] >>"),
    "map without codes": map_without_codes,
    "text at one glyph": text_at_one_glyph("<01410141> -300 <01420141>"),
    "text at one byte": text_at_one_byte,
    "resources above the page": resources_above_the_page,
    "page without parent": page_without_parent,
    "each letter struck twice": lambda pdf: pdf.add_page(
        "".join(2 * show(c, 20 + 9 * i) for i, c in enumerate(SECRET))
    ),
    "each letter struck again beside itself": lambda pdf: pdf.add_page(
        "".join(show(c, 20 + 9 * i) + show(c, 21 + 9 * i) for i, c in enumerate(SECRET))
    ),
    "actual text alone": spelt("cr", "@"),
    "actual text and glyphs": spelt("cr", "cr"),
}


@pytest.mark.parametrize("disguise", DISGUISES)
def test_disguised_text_is_found_once(disguise, write, out):
    pdf = Builder()
    DISGUISES[disguise](pdf)
    assert redact(write(pdf.build()), out, SECRET).matches_found == 1
    assert glyphs(out) == []
    with open(out, "rb") as saved:
        assert codes(SECRET).encode() not in saved.read()


def test_a_phrase_is_found_across_gaps_and_lines(write, out):
    pdf = Builder()
    pdf.add_page("BT /F1 12 Tf 20 150 Td [(Jane) -300 (Doe)] TJ ET" + show("Jane", 150, 100))
    pdf.add_page(show("Jane", 150, 100) + show("Doe", 20, 80) + show("kept", 80, 80))
    spaced_out = "(J) -200 (a) -200 (n) -200 (e) -700 (D) -200 (o) -200 (e)"
    pdf.add_page(f"BT /F1 12 Tf 20 150 Td [{spaced_out}] TJ ET" + show("kept"))
    report = redact(write(pdf.build()), out, "Jane Doe")
    assert (report.matches_found, report.areas_redacted, report.pages_affected) == (3, 4, 3)
    left = ["".join(c for c, _, _ in glyphs(out, page)) for page in range(3)]
    assert left == ["Jane", "kept", "kept"]


@pytest.mark.parametrize("order", ["beside their lines", "after their lines", "first"])
def test_a_name_over_the_end_of_a_numbered_line_is_found_by_search_and_redaction(order, write, out):
    lines = ["on behalf of all the people of the State, Jane"] * 9 + ["Doe and"] + ["on behalf of all the people of the Mar-"]
    lines += ["shall of all the people"] + ["on behalf of all the people of the State, and"] * 12
    texts = [f"BT /F1 7 Tf 25 {190 - 8 * i} Td ({line}) Tj ET " for i, line in enumerate(lines)]
    numbers = [f"BT /F1 7 Tf 10 {190 - 8 * i} Td ({i + 1}) Tj ET " for i in range(len(lines))]
    pairs = zip(texts, numbers) if order == "after their lines" else zip(numbers, texts)
    pdf = Builder()
    pdf.add_page("".join(numbers + texts if order == "first" else [part for pair in pairs for part in pair]))
    source = write(pdf.build())
    for text in ("Jane Doe", "Marshall"):
        assert tavorine.Document(source).search(text) == [0]
    report = redact(source, out, "Marshall", "Jane Doe")
    assert (report.matches_found, report.areas_redacted) == (1, 2)
    left = run("pdftotext", "-layout", out, "-").split("\n")
    assert [line.split()[0] for line in left[:24]] == [str(i + 1) for i in range(24)]
    assert [line.split()[1:] for line in left[8:12]] == [
        lines[0].split()[:-1], ["and"], lines[10].split()[:-1], "of all the people".split()
    ]


def test_a_phrase_goes_on_after_what_has_an_empty_actual_text(write, out):
    def untold(text, x, y):
        return f"/Span << /ActualText () >> BDC {show(text, x, y)} EMC "

    pdf = Builder()
    pdf.add_page(show("Jane", 150) + untold("17", 185, 100) + show("Doe", 20, 80))  # the number of a line
    copied = [show(text, x, y) + untold(text, x - 0.5, y) for text, x, y in (("Jane", 150, 100), ("Doe", 20, 80))]
    pdf.add_page("".join(copied))
    assert redact(write(pdf.build()), out, "Jane Doe").matches_found == 2
    assert ["".join(c for c, _, _ in glyphs(out, page)) for page in (0, 1)] == ["17", ""]


def test_what_fills_removed_letters_does_not_fill_the_page(write, out):
    pdf = Builder()
    pdf.add_page(f"{KEPT} q 7 Tr {show(SECRET)} 1 0 0 rg 0 0 200 200 re f Q")
    source = write(pdf.build())
    redact(source, out, SECRET)
    below = (0, 120, 200, 200)
    with fitz.open(source) as before, fitz.open(out) as after:
        assert after[0].get_pixmap(clip=below).samples == before[0].get_pixmap(clip=below).samples


@pytest.mark.parametrize("terms", [("Maria Osterfeld", "7731-0042"), ("7731-0042", "Maria Osterfeld")])
def test_a_text_that_is_clipped_where_the_next_cell_starts_leaves_that_cell(terms, write, out):
    def cell(text, x, width, height=20):
        return f"q {x} 90 {width} {height} re W n {show(text, x=x)} Q\n"

    pdf = Builder()
    pdf.add_page(cell("Maria Osterfeld", 20, 50) + cell("7731-0042", 72, 100) + cell("Maria Osterfeld", 72, 0, 0))
    document = tavorine.Document(write(pdf.build()))
    assert document.redact_text(terms[0]).matches_found == 1 + terms[0].startswith("Maria")
    document.save(out)
    assert terms[1] in "".join(c for c, _, _ in glyphs(out))
    assert document.redact_text(terms[1]).matches_found == 1 + terms[1].startswith("Maria")
    document.save(out)
    assert glyphs(out) == []


def clipped(text, x, box):
    return f"q {box} re W n {show(text, x)} Q\n"


UPPER, LOWER, NOWHERE = "0 104 200 96", "0 0 200 104", "0 0 1 1"


@pytest.mark.parametrize(
    ("term", "content", "left"),
    [
        # A cell that spans two rows, drawn with each or after both.
        ("Ada 7", show("Ada") + clipped("7", 90, UPPER) + show("Eva", y=80) + clipped("7", 90, LOWER), "Eva"),
        ("Ada Quill", show("Ada", y=110) + clipped("Quill", 90, UPPER) + clipped("Quill", 90, LOWER), ""),
        # In Helvetica a V is 8 wide, and "Maria " 33.34.
        ("VCC", show("VCC") + clipped("CC", 28, NOWHERE), ""),
        ("VCC", clipped("CC", 28, NOWHERE) + show("VCC"), ""),
        # A text that is too long for the cell too, so that its end shows nowhere.
        ("Ada Quill", show("Ada") + clipped("Quill", 90, "0 104 99 96") + clipped("Quill", 90, "0 0 99 104"), ""),
        # The row above is drawn with the letters alone that reach into it.
        (
            "Total",
            clipped("Total", 20, "0 90 200 18")
            + "".join(clipped(c, x, "0 108 200 20") for c, x in (("T", 20), ("t", 34), ("l", 44))),
            "",
        ),
        # The hidden end of a long text has one letter in common with the next cell.
        ("Otto", clipped("Maria Osterfeld", 20, "20 90 33 20") + show("Otto", 53.34), "Maria Osterfeld"),
    ],
)
def test_all_copies_of_a_text_go_however_each_is_clipped(term, content, left, write, out):
    pdf = Builder()
    pdf.add_page(content)
    assert redact(write(pdf.build()), out, term).matches_found == 1
    assert "".join(c for c, _, _ in glyphs(out)) == left


@pytest.mark.parametrize(
    ("clip", "entries"),
    [
        ("0 0 1 1 re W 0 0 200 200 re n", ""),
        ("0 0 200 200 re 0 g 0 0 1 1 re W n", ""),
        ("0 0 1 1 re W", ""),  # The path has no end.
        ("", "/BBox [0 0 1 1]"),  # a page has none
        ("0 0 0 0 re W n 3 Tr", ""),  # the text of a scan
    ],
)
def test_a_picture_goes_whatever_seems_to_clip_its_text(clip, entries, write, out):
    pdf = Builder()
    image = pdf.add_stream("pixels", IMAGE)
    pdf.add_page(f"q 200 0 0 200 0 0 cm /Im Do Q {clip} {show(SECRET)}", f"/XObject << /Im {image} >>", entries)
    redact(write(pdf.build()), out, SECRET)
    assert "pixels" not in everything_in(out)


def test_slanted_text_leaves_its_neighbours(write, out):
    pdf = Builder()
    corners = show("kept", 20, 140) + show("kept", 90, 30)
    pdf.add_page(f"q 3 3 -3 3 30 20 cm {show(SECRET, 0, 0)} Q {corners}")
    assert redact(write(pdf.build()), out, SECRET).matches_found == 1
    assert "".join(c for c, _, _ in glyphs(out)) == "keptkept"


# In pixels of which 83 make an em. What turns the letters over is undone by the text matrix.
@pytest.mark.parametrize(
    ("box", "turn"), [("[0 0 1000 1000]", 1), ("[0 0 0 0]", 1), ("[0 0 1000 1000]", -1)]
)
def test_a_bitmap_font_is_measured_by_its_letters(box, turn, write, out):
    pdf = Builder()
    shape = pdf.add_stream("41 0 2 0 39 55 d1 2 0 37 55 re f")
    letters = sorted(set("JaneDoekpt"))
    font = (
        f"/Type /Font /Subtype /Type3 /FontMatrix [.5 0 0 {turn / 2} 0 0] /FontBBox {box}"
        f" /FirstChar 65 /LastChar 122 /Widths [{58 * '41 '}]"
        f" /Encoding << /Differences [{' '.join(f'{ord(c)} /{c}' for c in letters)}] >>"
        f" /CharProcs << {' '.join(f'/{c} {shape}' for c in letters)} >>"
    )
    lines = ["(kept)", "(kept) -14000 (Jane) -14000 (Doe) -14000 (kept)", "(kept)"]
    shown = " ".join(f"1 0 0 {turn} 20 {115 - 15 * i} Tm [{line}] TJ" for i, line in enumerate(lines))
    stream = pdf.add_stream(f"BT /T .29 Tf {shown} ET")
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /T << {font} >> >> >>")
    source = write(pdf.build())

    assert tavorine.Document(source).extract_text(0).split() == "kept kept Jane Doe kept kept".split()
    assert redact(source, out, "Jane Doe").matches_found == 1
    assert "".join(c for c, _, _ in glyphs(out)) == 4 * "kept"
    column = [picture(out).pixel(70, 200 - y) == (0, 0, 0) for y in range(92, 116)]
    assert 8 <= sum(column) <= 17 and all(column[100 - 92 : 108 - 92])


@pytest.mark.parametrize(
    "drawing, left",
    [
        ("22 100 m 25 108 l S 25 108 m 28 100 l S", []),
        ("1 0 0 1 20 100 cm 2 0 m 2 8 10 8 10 0 c h 4 1 4 2 re f*", []),
        ("22 100 m 25 108 l 28 100 l h 80 100 m 90 108 l 99 100 l h B", [(80, 100, 99, 108)]),
        ("q 1 0 0 1 22 50 cm /Letter Do Q 1 0 0 1 22 100 cm /Letter Do", [(22, 50, 28, 58)]),
        # A wire, a frame, a dot as wide as its line, a clip and what lies beside the word.
        ("10 105 m 60 105 l S", [(10, 105, 60, 105)]),
        ("18 95 39 18 re S", [(18, 95, 57, 113)]),
        ("q 1 J 50 w 38 104 m 39 104 l S Q", [(38, 104, 39, 104)]),
        ("22 98 9 9 re W n 0 0 200 200 re f", [(0, 0, 200, 200)]),
        ("55 100 m 55 108 l S", [(55, 100, 55, 108)]),
    ],
)
def test_letters_drawn_as_lines_or_outlines_go_with_their_word(drawing, left, write, out):
    pdf = Builder()
    letter = pdf.add_stream("0 0 m 3 8 l 6 0 l S", FORM)
    pdf.add_page(show(SECRET).replace("Tf", "Tf 3 Tr") + drawing, f"/XObject << /Letter {letter} >>")
    source = write(pdf.build())
    redact(source, out, SECRET)
    with fitz.open(out) as document:
        *rects, box = [path["rect"] for path in document[0].get_drawings()]
    assert [(r.x0, 200 - r.y1, r.x1, 200 - r.y0) for r in rects] == left
    # Nothing changes around the box.
    before, after = fitz.Pixmap(fitz.csRGB, picture(source)), picture(out)
    for pixmap in (before, after):
        pixmap.set_rect(box.irect, (0, 0, 0))
    assert before.samples == after.samples


@pytest.mark.parametrize(
    "drawing, stays",
    [
        ("40 0 0 12 20 97 cm /Im Do", False),  # such as the shadow of a heading
        ("/Fm Do", False),
        ("40 0 0 12 20 97 cm BI /W 3 /H 2 /BPC 8 /CS /G ID pixels\nEI", False),
        ("22 100 m 25 108 l 28 100 l h f", False),
        ("20 0 0 20 55 100 cm /Im Do", True),  # beside the word
        ("40 0 0 12 20 97 cm BI /W 1 /H 1 /BPC 8 /CS /G ID x\nEI", True),
    ],
)
def test_the_description_of_a_picture_goes_with_it(drawing, stays, write, out):
    pdf = Builder()
    image = pdf.add_stream("pixels", IMAGE)
    resources = f"/XObject << /Im {image} /Fm {pdf.next_reference()} >>"
    form = pdf.add_stream("40 0 0 12 20 97 cm /Im Do", f"{FORM} /Resources << {resources} >>")
    parts = [f"q {drawing} Q", show(SECRET), show("word", y=20)]
    told = ["picture", SECRET, "other"]
    shown = [f"/P << /MCID {i} /E ({told[i]}) >> BDC {part} EMC " for i, part in enumerate(parts)]
    page = pdf.add_page("".join(shown), resources)
    elements = [f"<< /S /Span /K {i} /Pg {page} /ActualText ({text}) >>" for i, text in enumerate(told)]
    for item, text in (image, "object"), (form, "form"):
        elements.append(f"<< /S /Figure /K << /Type /OBJR /Obj {item} >> /Pg {page} /Alt ({text}) >>")
    pdf.catalog = f"/StructTreeRoot << /Type /StructTreeRoot /K [{' '.join(elements)}] >>"
    redact(write(pdf.build()), out, SECRET)
    saved = everything_in(out)
    assert [saved.count(f"({text})") for text in told] == [2 * stays, 0, 2]
    assert ("(object)" in saved) == ("pixels" in saved)
    assert ("(form)" in saved) == (drawing != "/Fm Do")


def jpeg(grey):
    file = io.BytesIO()
    Image.new("L", (3, 4), grey).save(file, "JPEG")
    return file.getvalue()


IMAGE_KINDS = {
    "colour": "/ColorSpace /DeviceRGB /BitsPerComponent 8",
    "ink": "/ColorSpace /DeviceCMYK /BitsPerComponent 8",
    "palette": "/ColorSpace [/Indexed /DeviceRGB 1 <FFFFFF000000>] /BitsPerComponent 1",
    "stencil": "/ImageMask true /Decode [1 0]",
    "colour key": "/ColorSpace /DeviceGray /BitsPerComponent 8 /Mask [0 0]",
    "soft mask": "/ColorSpace /DeviceGray /BitsPerComponent 8 /SMask",
}


@pytest.mark.parametrize("kind", IMAGE_KINDS)
def test_text_over_a_blanked_image_stays_readable(kind, write, out):
    pdf = Builder()
    mask = pdf.add_stream("\xff", "/Subtype /Image /Width 1 /Height 1 /ColorSpace /DeviceGray /BitsPerComponent 8")
    entries = IMAGE_KINDS[kind] + (f" {mask}" if kind == "soft mask" else "")
    image = pdf.add_stream("\0\xff" * 32, f"/Type /XObject /Subtype /Image /Width 4 /Height 4 {entries}")
    lines = "".join(f"{grey} g 20 {y} 160 9 re f " for grey, y in [(0, 40), (1, 60)])
    pdf.add_page(f"q 200 0 0 200 0 0 cm /Im Do Q {lines} 0 g {show(SECRET)}", f"/XObject << /Im {image} >>")
    redact(write(pdf.build()), out, SECRET)

    for greys in greys_at(out, (10, 190), (100, 120), (190, 10)):
        assert greys == pytest.approx([0x75] * 3, abs=2)
    assert [picture(out).pixel(100, y)[0] for y in (155, 135)] == [0, 255]


MASKS = {  # each with its data and the opacity that remains
    "watermark": ("/SMask /BitsPerComponent 8", "\0\x64" * 6, 0),
    "inverted": ("/SMask /BitsPerComponent 4 /Decode [1 0]", "\xFF\xF0\xEF\xF0" * 2, 0),
    "even": ("/SMask /BitsPerComponent 8 /Filter /DCTDecode", jpeg(0x14), 0x14),
    "ground of white text": ("/SMask /BitsPerComponent 8", "\0\x80" * 6, 0x80),
    "damaged": ("/SMask /BitsPerComponent 8 /Filter /FlateDecode", "damaged", 0x8A),
    # The last five bits of each byte are no part of it.
    "clear stencil": ("/Mask /ImageMask true", "\xE0" * 4, 0),
    "stencil": ("/Mask /ImageMask true", "\xE0\xE0\xC0\xE0", 0x8A),
}


@pytest.mark.parametrize("kind", MASKS)
def test_a_blanked_image_is_no_more_opaque_than_its_mask(kind, write, out):
    pdf = Builder()
    entries, data, opacity = MASKS[kind]
    key, entries = entries.split(" ", 1)
    size = "/Subtype /Image /Width 3 /Height 4 /ColorSpace /DeviceGray"
    mask = pdf.add_stream(data, f"{size} {entries}")
    image = pdf.add_stream("\0" * 12, f"{size} /BitsPerComponent 8 {key} {mask}")
    pdf.add_page(f"q 200 0 0 200 0 0 cm /Im Do Q {show(SECRET)}", f"/XObject << /Im {image} >>")
    redact(write(pdf.build()), out, SECRET)
    assert greys_at(out, (10, 190)) == [pytest.approx([0xFF - opacity] * 3, abs=1)]


def test_a_mask_without_a_shape_still_serves_other_images(write, out):
    pdf = Builder()
    mask = pdf.add_stream("\xFF" * 6, IMAGE)
    images = [pdf.add_stream("\x40" * 6, f"{IMAGE} /SMask {mask}") for _ in range(2)]
    drawing = "q 90 0 0 90 0 50 cm /Im0 Do Q q 90 0 0 90 100 50 cm /Im1 Do Q"
    pdf.add_page(f"{drawing} {show(SECRET)}", f"/XObject << /Im0 {images[0]} /Im1 {images[1]} >>")
    redact(write(pdf.build()), out, SECRET)
    assert greys_at(out, (10, 140), (150, 140)) == [pytest.approx([grey] * 3, abs=2) for grey in (0x75, 0x40)]


@pytest.mark.parametrize(
    "x, width, height, stays",
    [
        (55, 20, 20, True),  # The word ends at 54.7.
        (54.6, 20, 20, True),
        (54, 20, 20, False),
        (30, 20, 0.05, False),  # a slice of a picture
    ],
)
def test_only_a_picture_under_the_word_itself_goes(x, width, height, stays, write, out):
    pdf = Builder()
    image = pdf.add_stream("pixels", IMAGE)
    drawing = f"{width} 0 0 {height} {x} 100 cm /Im Do BI /W 3 /H 2 /BPC 8 /CS /G ID pixels\nEI"
    pdf.add_page(show(SECRET) + drawing, f"/XObject << /Im {image} >>")
    redact(write(pdf.build()), out, SECRET)
    assert everything_in(out).count("pixels") == 2 * stays


def test_notes_within_a_picture_go_and_it_looks_the_same(write, out):
    jpeg, exif = io.BytesIO(), Image.Exif()
    exif[0x13B] = SECRET  # the artist
    colours = Image.merge("RGB", [Image.linear_gradient("L").rotate(turn) for turn in (0, 90, 180)])
    colours.save(jpeg, "JPEG", exif=exif, comment=SECRET, progressive=True)
    first_scans, mark, last_scan = jpeg.getvalue().rpartition(b"\xFF\xDA")
    note = b"\xFF\xFE\0\2" + SECRET.encode()  # Its length leaves the text out.
    file = first_scans + note + mark + last_scan + jpeg.getvalue()
    pdf = Builder()
    entries = "/Subtype /Image /Width 256 /Height 256 /BitsPerComponent 8 /ColorSpace /DeviceRGB /Filter"
    images = [pdf.add_stream(file, f"{entries} /DCTDecode")]
    # A mere dictionary counts for neither filter.
    for parameters in ("[null << /ColorTransform 0 >>]", "<< /ColorTransform 0 >>"):
        filters = f"[/FlateDecode /DCTDecode] /DecodeParms {parameters}"
        images.append(pdf.add_stream(zlib.compress(file), f"{entries} {filters}"))
    drawing = " ".join(f"q 50 0 0 50 {10 + 60 * i} 20 cm /I{i} Do Q" for i in range(3))
    xobjects = " ".join(f"/I{i} {image}" for i, image in enumerate(images))
    pdf.add_page(show(SECRET) + drawing, f"/XObject << {xobjects} >>")
    source = write(pdf.build())
    redact(source, out, SECRET)
    with fitz.open(source) as before, fitz.open(out) as after:
        old, new = (document[0].get_pixmap(clip=(0, 110, 200, 200)).samples for document in (before, after))
        assert old == new
        for number, *_ in after[0].get_images():
            assert SECRET.encode() not in after.extract_image(number)["image"]


def test_a_ground_drawn_with_one_pixel_stays(write, out):
    pdf = Builder()
    ground = "0 0 1 rg q 200 0 0 -40 0 120 cm BI /IM true /W 1 /H 1 /BPC 1 ID \0\nEI Q"
    pdf.add_page(f"{ground} 1 g {show(SECRET)}")
    redact(write(pdf.build()), out, SECRET)
    assert [picture(out).pixel(x, 95) for x in (25, 190)] == [(0, 0, 0), (0, 0, 255)]


@pytest.mark.parametrize("written", ["Jane\240 Doe", "Jane ) ' ( Doe", "Jane ) Tj /F1 9 Tf (\t  Doe"])
def test_white_space_matches_any_other(written, write, out):
    pdf = Builder()
    pdf.add_page(f"BT /F1 12 Tf 20 TL 20 150 Td (for {written}s) ' ET")
    assert redact(write(pdf.build()), out, "Jane \n Doe").matches_found == 1
    # The font has no character for a tab, so that can stay.
    assert "".join(c for c, _, _ in glyphs(out) if c.isascii()) == "for s"


def test_equal_spellings_are_found_by_every_method(write, out):
    pdf = Builder()
    accents = pdf.add_stream(
        "1 begincodespacerange <00> <FF> endcodespacerange"
        " 4 beginbfchar <61> <0065> <62> <0301> <63> <00E9> <64> <2F2D> endbfchar"
    )
    font = HELVETICA.replace(">>", f"/ToUnicode {accents} >>")
    stream = pdf.add_stream("BT /F1 12 Tf 20 100 Td [(a) 500 (b) 56 (c)] TJ 0 -20 Td (d) Tj ET")
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")
    source = write(pdf.build())
    for text in ("\u00e9\u00e9", "e\u0301e\u0301", "\u5c71", "\u2f2d"):
        assert tavorine.Document(source).search(text) == [0]
        assert len(tavorine.TextEditor(source).find_text(text)) == 1
        assert redact(source, out, text).matches_found == 1


@pytest.mark.parametrize(
    "shown",
    [
        # Each mark before its letter, as browsers and as office programs draw them.
        "/Span << /ActualText <FEFF0645064E0651> >> BDC 4 4 Td (bc) Tj -4 -4 Td (m) Tj EMC"
        " /Span << /ActualText <FEFF0646064E> >> BDC 13 4 Td (b) Tj -7 -4 Td (n) Tj EMC",
        "/Span << /ActualText <FEFF064E0651> >> BDC 4 4 Td (b) Tj 0 2 Td (c) Tj EMC -4 -6 Td (m) Tj 6 4 Td (b) Tj 0 -4 Td (n) Tj",
        # High ones, and one that stands far from the letter before and has no text in the font.
        "4 8 Td (cb) Tj -4 -8 Td (m) Tj 10 8 Td (b) Tj -4 -8 Td (n) Tj",
        "4 4 Td (cb) Tj -4 -4 Td (m) Tj /Span << /ActualText <FEFF064E> >> BDC 10 2 Td <01> Tj EMC -4 -2 Td (n) Tj",
        # The shapes that letters take within words can lack a text of their own.
        "/Span << /ActualText <FEFF0645064E0651> >> BDC 4 4 Td (bc) Tj -4 -4 Td (k) Tj EMC"
        " /Span << /ActualText <FEFF0646064E> >> BDC 13 4 Td (b) Tj -7 -4 Td (l) Tj EMC",
        # In Nastaliq letters climb.
        "/Span << /ActualText <FEFF0645064E0651> >> BDC 4 4 Td (bc) Tj -4 -4 Td (m) Tj EMC"
        " /Span << /ActualText <FEFF0646064E> >> BDC 9 1 Td (b) Tj -3 6 Td (n) Tj EMC",
    ],
)
def test_a_word_with_vowel_marks_is_found_by_every_method(shown, write, out):
    pdf = Builder()
    letters = pdf.add_stream(
        "1 begincodespacerange <00> <FF> endcodespacerange"
        " 6 beginbfchar <62> <064E> <63> <0651> <6B> <0000> <6C> <0000> <6D> <0645> <6E> <0646> endbfchar"
    )
    widths = "/FirstChar 98 /LastChar 110 /Widths [0 0 0 0 0 0 0 0 0 500 500 500 500]"
    font = HELVETICA.replace(">>", f"{widths} /ToUnicode {letters} >>")
    stream = pdf.add_stream(f"BT /F1 12 Tf 20 100 Td {shown} ET")
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")
    source = write(pdf.build())
    for word in ("\u0646\u064e\u0645\u0651\u064e", "\u0646\u064e\u0645\u064e\u0651"):
        assert tavorine.Document(source).search(word) == [0]
        assert len(tavorine.TextEditor(source).find_text(word)) == 1
        assert redact(source, out, word).matches_found == 1
    assert redact(source, out, "\u0646\u0645").matches_found == 1
    assert glyphs(out) == []


@pytest.mark.parametrize(
    "shown, left",
    [
        # A letter that has its mark after it in the /ActualText alone.
        ("/Span << /ActualText <FEFF0645064E> >> BDC 0 4 Td (b) Tj 0 -4 Td (m) Tj EMC 6 0 Td (mn)", 2),
        # A blank, and a mark that reaches over it.
        ("(m ) Tj 9 0 Td (b) Tj .3 0 Td (mn)", 2),
        # The same, but it starts over the letter before the blank.
        ("(m ) Tj 5 0 Td (b) Tj 4.3 0 Td (mn)", 2),
        # One that starts beside the word, and reaches back over the letter before the blank.
        ("(m ) Tj 8 0 Td -100 Tz (b) Tj 100 Tz 1.3 0 Td (mn)", 3),
        # Only the /ActualText tells the marks.
        (
            "/Span << /ActualText <FEFF0645064E> >> BDC (m) Tj EMC"
            " /Span << /ActualText <FEFF064E> >> BDC (c) Tj EMC (n)",
            0,
        ),
    ],
)
def test_a_word_goes_with_its_vowel_marks_alone(shown, left, write, out):
    pdf = Builder()
    letters = pdf.add_stream(
        "1 begincodespacerange <00> <FF> endcodespacerange"
        " 5 beginbfchar <20> <0020> <62> <064E> <63> <> <6D> <0645> <6E> <0646> endbfchar"
    )
    widths = f"/FirstChar 32 /LastChar 110 /Widths [278 {'0 ' * 76} 500 500]"
    font = HELVETICA.replace(">>", f"{widths} /ToUnicode {letters} >>")
    stream = pdf.add_stream(f"BT /F1 12 Tf 20 100 Td {shown} Tj ET")
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")
    assert redact(write(pdf.build()), out, "\u0646\u0645").matches_found == 1
    assert len(glyphs(out)) == left


@pytest.mark.parametrize(
    "codes, widths, shown, phrase",
    [
        # Short lines that are close to each other, the first of which ends in an accent.
        ("<62> <0301>", "500 0 500 500", "(ab) Tj 0 -9 Td (cd) Tj", "a\u0301 cd"),
        # Two words in a font that has no widths.
        (
            "<61> <0646> <62> <0644> <63> <0645> <64> <0633>",
            "0 0 0 0",
            "(ab) Tj 20 0 Td (cd) Tj",
            "\u0633\u0645 \u0644\u0646",
        ),
    ],
)
def test_letters_do_not_pass_for_marks_on_others(codes, widths, shown, phrase, write, out):
    pdf = Builder()
    letters = pdf.add_stream(
        "1 begincodespacerange <00> <FF> endcodespacerange"
        f" {len(codes.split()) // 2} beginbfchar {codes} endbfchar"
    )
    widths = f"/FirstChar 97 /LastChar 100 /Widths [{widths}] /ToUnicode {letters}"
    pdf.add_page(
        f"BT /F2 10 Tf 20 100 Td {shown} ET",
        f"/Font << /F2 {HELVETICA.replace('>>', widths)} >> >>",
    )
    source = write(pdf.build())
    assert len(tavorine.TextEditor(source).find_text(phrase)) == 1
    assert redact(source, out, phrase).matches_found == 1


@pytest.mark.parametrize("kind", ["simple", "composite", "told"])
def test_control_characters_are_blanks_for_every_method(kind, write, out):
    pdf = Builder()
    texts = {"a": "0041", "b": "0009000D002000A0", "c": "0003", "d": "0000", "e": "0009", "f": "0066FFFF"}
    shown = "abaca dfea"
    if kind == "told":
        told = [f"/Span << /ActualText <FEFF{texts.get(c, '0020')}> >> BDC (o) Tj EMC" for c in shown]
        pdf.add_page(f"BT /F1 12 Tf 20 100 Td {' '.join(told)} ET")
    else:
        lead = "00" if kind == "composite" else ""
        entries = " ".join(f"<{lead}{ord(c):02X}> <{text}>" for c, text in texts.items())
        texts = pdf.add_stream(
            f"1 begincodespacerange <{lead}00> <{lead}FF> endcodespacerange"
            f" 7 beginbfchar <{lead}20> <0020> {entries} endbfchar"
        )
        font = HELVETICA.replace("Type1", "TrueType").replace(">>", f"/ToUnicode {texts} >>")
        resources = composite_font(pdf, texts) if lead else f"/Font << /F2 {font} >>"
        string = "".join(f"{lead}{ord(c):02X}" for c in shown)
        stream = pdf.add_stream(f"BT /F2 12 Tf 20 100 Td <{string}> Tj ET")
        add_bare_page(pdf, f"/Contents {stream} /Resources << {resources} >>")
    source = write(pdf.build())
    blank = "\t" if kind == "told" else " "
    assert tavorine.Document(source).extract_text(0) == f"A A A \uFFFDf\uFFFD{blank}A\n"
    assert tavorine.Document(source).search("a a a") == [0]
    assert [match["text"] for match in tavorine.TextEditor(source).find_text("A A A")] == ["A A A"]
    assert redact(source, out, "A A A").matches_found == 1


def test_invisible_characters_hide_no_word_and_no_blank(write, out):
    pdf = Builder()
    invisible = pdf.add_stream(
        "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <41> <5A> <0041> endbfrange"
        " 4 beginbfchar <61> <200B> <62> <200F> <63> <202C> <64> <00AD0064> endbfchar"
    )
    widths = f"/FirstChar 65 /LastChar 100 /Widths [{'600 ' * 32} 0 0 250 600]"
    font = HELVETICA.replace("Type1", "TrueType").replace(">>", f"{widths} /ToUnicode {invisible} >>")
    stream = pdf.add_stream(show("FOabRdcBY"))
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")
    source = write(pdf.build())
    for text in ("FORd BY", "F\u00adO\u200dRd BY"):
        assert tavorine.Document(source).search(text) == [0]
        assert len(tavorine.TextEditor(source).find_text(text)) == 1
        assert redact(source, out, text).matches_found == 1
        assert glyphs(out) == []


@pytest.mark.parametrize(
    "text, pages",
    {
        "1-01": [0],
        "1\u201101": [0],
        "101": [],
        "2-02": [1],
        "2\u00ad02": [1, 2],
        "202": [2],
        "3-03": [2],
        "\u0643\u062a\u0628": [0, 1],
        "\u0643\u0640\u062a\u0628": [0, 1],
    }.items(),
)
def test_words_that_look_alike_are_found_by_every_method(text, pages, write, out):
    pdf = Builder()
    # A non-breaking hyphen, one that the font calls a soft hyphen, one that it calls a minus sign, and
    # an Arabic word that "_" draws out.
    texts = pdf.add_stream(
        "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <30> <39> <0030> endbfrange"
        " 7 beginbfchar <2D> <2011> <AD> <00AD> <2B> <2212> <61> <0643> <62> <062A> <63> <0628> <5F> <0640> endbfchar"
    )
    font = HELVETICA.replace(">>", f"/ToUnicode {texts} >>")
    for lines in ("(1-01) ' (cba) '", "(2\25502) ' (c___b_a) '", "(202) ' (3+03) '"):
        stream = pdf.add_stream(f"BT /F1 12 Tf 14 TL 20 100 Td {lines} ET")
        add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")
    source = write(pdf.build())
    assert tavorine.Document(source).search(text) == pages
    assert [match["page"] - 1 for match in tavorine.TextEditor(source).find_text(text)] == pages
    assert redact(source, out, text).matches_found == len(pages)


def test_a_soft_hyphen_that_is_not_drawn_parts_no_word(write, out):
    pdf = Builder()
    box = pdf.add_stream("500 0 0 0 400 700 d1 0 0 400 700 re f")
    font = (
        "/Type /Font /Subtype /Type3 /FontMatrix [.001 0 0 .001 0 0] /FontBBox [0 0 500 700]"
        " /FirstChar 97 /LastChar 99 /Widths [500 500 500]"
        f" /Encoding << /Differences [97 /a /b /uni00AD] >> /CharProcs << /a {box} /b {box} >>"
    )
    stream = pdf.add_stream("BT /F1 12 Tf 20 100 Td [(ac) 500 (b)] TJ ET")
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 << {font} >> >> >>")
    source = write(pdf.build())
    assert tavorine.Document(source).search("ab") == [0]
    assert len(tavorine.TextEditor(source).find_text("ab")) == 1
    assert redact(source, out, "ab").matches_found == 1


def test_a_number_goes_on_after_a_soft_hyphen_at_a_line_end(write, out):
    pdf = Builder()
    pdf.add_page("BT /F1 12 Tf 14 TL 20 100 Td (12\25534) ' (12\255) ' (34) ' ET")
    assert redact(write(pdf.build()), out, "1234").matches_found == 1
    assert "".join(c for c, _, _ in glyphs(out)) == "12-34"


def test_numbers_that_change_places_among_right_to_left_letters_are_found_by_every_method(write, out, tmp_path):
    pdf = Builder()
    letters = pdf.add_stream(
        "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <20> <39> <0020> endbfrange"
        " 2 beginbfchar <61> <0627> <68> <05D0> endbfchar"
    )
    font = HELVETICA.replace(">>", f"/ToUnicode {letters} >>")
    # As they are seen in lines with an Arabic letter, a Hebrew one and none.
    lines = "(12-03-2024 a) ' (567 234 0501 h) ' (12-03-2024 567 234 0501) '"
    stream = pdf.add_stream(f"BT /F1 12 Tf 20 TL 20 150 Td {lines} ET")
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")
    source = write(pdf.build())
    for text in ("2024-03-12", "0501 234 567"):
        assert tavorine.Document(source).search(text) == [0]
        assert [match["text"] for match in tavorine.TextEditor(source).find_text(text)] == [text]
    assert redact(source, out, "2024-03-12", "0501 234 567").matches_found == 1
    assert sorted({y for _, _, y in glyphs(out)}) == [90, 110, 130]
    assert len(glyphs(out)) == len(" a") + len(" h") + len("12-03-2024 567 234 0501")

    editor = tavorine.TextEditor(source)
    editor.replace_text("2024-03-12", "2025-04-30")
    editor.replace_text("0501 234 567", "0700 1-2 89")
    edited = str(tmp_path / "edited.pdf")
    editor.save(edited)
    assert "".join(c for c, _, _ in glyphs(edited)).startswith("30-04-2025 \u062789 1-2 0700 \u05d0")


@pytest.mark.parametrize(
    "brackets, line, text, replacement",
    [
        # By their meaning, and in a line without letters.
        ("<28> <0029> <29> <0028>", "(ab) ' (12) '", "12", "(12)"),
        # Over what follows.
        ("<28> <0029> <29> <0028>", "(ab) ' (12) Tj 14 0 Td (34) Tj", "12", "(12)"),
        # With letters that are written from the left.
        ("<28> <0029> <29> <0028>", "(ab) ' (12) '", "12", "HOUSE (345)"),
        ("<28> <0029> <29> <0028>", "(ab cd) '", "\u05d3\u05d2", "(HOUSE)"),
        # By their shape, and beside a number.
        ("<28> <0028> <29> <0029>", "(abab        cd 12 abab) '", "\u05d3\u05d2", "<HOUSE>"),
        # None, but too long for its place.
        ("<28> <0028> <29> <0029>", "(abab cd abab) '", "\u05d3\u05d2", "+49 151"),
        # By their shape, beside others whose meaning is told.
        (
            "<28> <0028> <29> <0029>",
            "(cd ) ' /Span << /ActualText (\\)) >> BDC (\\() Tj EMC (ab 1) Tj"
            " /Span << /ActualText (\\() >> BDC (\\)) Tj EMC",
            "\u05d3\u05d2",
            "(\u05d3\u05d2)",
        ),
    ],
)
def test_replacements_are_found_by_every_method_however_a_font_names_brackets(
    brackets, line, text, replacement, write, out, tmp_path
):
    pdf = Builder()
    letters = pdf.add_stream(
        "1 begincodespacerange <00> <FF> endcodespacerange 2 beginbfrange <20> <5A> <0020> <61> <7A> <05D0>"
        f" endbfrange 2 beginbfchar {brackets} endbfchar"
    )
    font = HELVETICA.replace(">>", f"/ToUnicode {letters} >>")
    stream = pdf.add_stream(f"BT /F1 12 Tf 20 TL 20 150 Td {line} ET")
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")
    editor = tavorine.TextEditor(write(pdf.build()))
    editor.replace_text(text, replacement)
    edited = str(tmp_path / "edited.pdf")
    editor.save(edited)
    assert [match["text"] for match in editor.find_text(replacement)] == [replacement]
    assert tavorine.Document(edited).search(replacement) == [0]
    assert redact(edited, out, replacement).matches_found == 1


def test_brackets_after_a_number_are_found_in_a_font_that_names_them_by_their_meaning(write):
    pdf = Builder()
    letters = to_unicode(pdf, "<28> <28> <0029> <29> <29> <0028> <32> <35> <0032> <61> <7A> <05D0>")
    font = HELVETICA.replace(">>", f"/ToUnicode {letters} >>")
    stream = pdf.add_stream(show("a", 20) + show("5(2)", 20, 80))
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")
    assert tavorine.Document(write(pdf.build())).search("(2)") == [0]


def test_a_number_in_turned_brackets_is_redacted_where_it_stands_alone(write, out):
    file = write(with_hebrew_letters(show("ab") + show(r"\)15%\(", y=80) + show("(15%)", y=60)))
    assert redact(file, out, "(15%)").matches_found == 2
    assert {y for _, _, y in glyphs(out)} == {100}


def test_the_ends_of_two_lines_from_the_right_make_no_number(write, out):
    pdf = Builder()
    font = HELVETICA.replace(">>", f"/ToUnicode {to_unicode(pdf, '<61> <7A> <05D0>')} >>")
    stream = pdf.add_stream("BT /F1 12 Tf 20 TL 20 150 Td (ab 12) ' (34 ab) ' ET")
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")
    source = write(pdf.build())
    assert tavorine.Document(source).search("34 12") == []
    assert redact(source, out, "34 12").matches_found == 0


@pytest.mark.parametrize("line, text", [("(03)555(12)", "(555)"), ("<TD>WORD</TD>", "<WORD>")])
def test_what_stands_between_two_brackets_is_not_found_in_them(line, text, write, out):
    pdf = Builder()
    font = HELVETICA.replace(">>", f"/ToUnicode {to_unicode(pdf, '<61> <7A> <05D0>')} >>")
    stream = pdf.add_stream(show("a", 20) + show(line, 20, 80))
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")
    source = write(pdf.build())
    assert tavorine.TextEditor(source).find_text(text) == []
    assert tavorine.Document(source).search(text) == []
    assert redact(source, out, text).matches_found == 0


@pytest.mark.parametrize(
    "text, parts, other",
    [
        # Drawn from the right.
        ("1387/08/14", [("14", 66.7), ("/", 63.4), ("08", 50), ("/", 46.7), ("1387", 20)], "14/08/1387"),
        # With brackets that are named by their shape.
        ("(021) 45", [("45 (021)", 20)], "45 (021)"),
    ],
)
def test_numbers_are_redacted_as_they_are_read_among_arabic_letters(text, parts, other, write, out):
    pdf = Builder()
    font = HELVETICA.replace(">>", f"/ToUnicode {to_unicode(pdf, '<61> <61> <0627>')} >>")
    shown = show("a", 84) + "".join(show(part, x) for part, x in parts) + show(f"is {other} so", y=80)
    add_bare_page(pdf, f"/Contents {pdf.add_stream(shown)} /Resources << /Font << /F1 {font} >> >>")
    assert redact(write(pdf.build()), out, text).matches_found == 1
    assert [x for _, x, y in glyphs(out) if y == 100] == [84]
    assert "".join(c for c, _, y in glyphs(out) if y == 80) == f"is {other} so"


HEBREW_NAME = "\u05de\u05e9\u05d4 \u05db\u05d4\u05df"  # "ezo pel" in the font below, as it is seen


def with_hebrew_letters(shown):
    pdf = Builder()
    letters = to_unicode(pdf, "<3F> <3F> <FFFD> <61> <7A> <05D0>")
    font = HELVETICA.replace(">>", f"/ToUnicode {letters} >>")
    resources = f"/Resources << /Font << /F1 {font} >> >>"
    add_bare_page(pdf, f"/Contents {pdf.add_stream(shown)} {resources}")
    return pdf.build()


def test_a_name_goes_on_in_the_next_line_of_a_hebrew_paragraph_on_an_english_page(write, out):
    paragraph = show("SYLVIA abc", 60, 80) + show(".pel ezo PLATH", 40, 60)
    file = write(with_hebrew_letters(show("AN ENGLISH PAGE") + paragraph))
    assert redact(file, out, "SYLVIA PLATH").matches_found == 1
    entries = show("SYLVIA abc", 20, 80) + show("PLATH AND SONS", 20, 60)
    file = write(with_hebrew_letters(show("AN ENGLISH PAGE") + entries))
    assert redact(file, out, "SYLVIA PLATH").matches_found == 0


def test_latin_texts_beside_each_other_are_found_as_drawn_from_either_side(write, out):
    line = show("ANN LEE ,TOM FOX pel ezo")
    file = write(with_hebrew_letters(line + show("abcdefghijklmnopqrstuvwxyz", y=80)))
    names = "TOM FOX, ANN LEE"

    def words_left():
        return [len(word) for word in "".join(c for c, _, y in glyphs(out) if y == 100).split()]

    assert tavorine.Document(file).extract_text(0).startswith(f"{HEBREW_NAME} {names}\n")
    assert len(tavorine.TextEditor(file).find_text(names)) == 1
    assert redact(file, out, names).matches_found == 1
    assert words_left() == [3, 3]  # the Hebrew name
    assert redact(file, out, f"{HEBREW_NAME} ANN LEE").matches_found == 1
    assert words_left() == [4, 3]  # ",TOM FOX"

    # Its last bracket is the left one as the line is read, and the right one as it is drawn.
    file = write(with_hebrew_letters(show("(A PHP) X pel ezo")))
    assert redact(file, out, "PHP)").matches_found == 1
    # In a paragraph from the right on an English page. The comma stands on the left of "TOM".
    file = write(with_hebrew_letters(show("AN ENGLISH PAGE") + show(".ANN LEE ,TOM FOX ezo", y=80)))
    for text in ("FOX, ANN", "FOX,"):
        assert redact(file, out, text).matches_found == 1


def test_a_name_drawn_from_the_right_is_found_beside_larger_type(write, out):
    # The words of two lines, each from left to right, and then a large letter. The upper one is a name.
    shown = show("ezo", 70) + show("a", 70, 86) + show("pel", 45) + show("b", 45, 86)
    file = write(with_hebrew_letters(f"{shown} BT /F1 30 Tf 100 80 Td (c) Tj ET"))
    assert redact(file, out, HEBREW_NAME).matches_found == 1
    assert [(x, y) for _, x, y in glyphs(out)] == [(70, 86), (45, 86), (100, 80)]


def test_letters_of_a_word_go_from_the_texts_that_its_neighbours_have_by_mistake(write, out):
    # Only the text before these words tells what "A" stands for, and nothing tells that of "?".
    told = [("A", "<FEFF05D9>"), (" ", "( )"), *zip("dcb eA", ["()", "<FEFF05D3>", "()", "()", "<FEFF05D2>", "<FEFF05D1>"])]
    told += [(" ", "()"), ("?", "<FEFF05D5>"), ("?", "<FEFF05D2>")]
    shown = " ".join(f"/Span << /ActualText {text} >> BDC ({glyph}) Tj EMC" for glyph, text in told)
    first, second, third = "\u05d1\u05d2\u05d3", "\u05d9\u05d4", "\u05d2\u05d5"

    def page(tag):
        return write(with_hebrew_letters(f"/P << /MCID 0 >> BDC {tag} BMC BT /F1 12 Tf 20 100 Td {shown} ET EMC EMC"))

    def letters_left():
        return re.findall("(?i)ActualText <feff(05d[123])>", everything_in(out))

    source = page("/ReversedChars")
    for word in (first, second, third):
        assert tavorine.Document(source).search(word) == [0]
        assert len(tavorine.TextEditor(source).find_text(word)) == 1
        assert redact(source, out, word).matches_found == 1
        assert letters_left() == []
    assert redact(source, out, first, second).matches_found == 1

    # Elsewhere they are right, and the next search needs them.
    assert redact(page("/Span"), out, first).matches_found == 1
    assert len(letters_left()) == 3


def test_a_field_keeps_a_word_that_has_the_name_backwards(write, out):
    pdf = Builder()
    font = HELVETICA.replace(">>", f"/ToUnicode {to_unicode(pdf, '<61> <7A> <05D0>')} >>")
    look = pdf.add_stream(show("dcba", 2, 5), f"{FORM} /Resources << /Font << /F1 {font} >> >>")
    value = "/V <FEFF05D005D105D205D3>"
    pdf.add_page(KEPT, entries=f"/Annots [<< /Subtype /Widget /FT /Tx {value} /Rect [0 50 200 250] /AP << /N {look} >> >>]")
    source = write(pdf.build())
    assert redact(source, out, "\u05d2\u05d1\u05d0").matches_found == 0
    assert redact(source, out, "\u05d0\u05d1\u05d2").matches_found == 1


@pytest.mark.parametrize("told, text", [("ezo", "05DE05E905D4"), ("pel", "05DB05D405DF")])
@pytest.mark.parametrize("beside", ["", show("abc", 130) + show("abc", 130, 86)])
def test_a_name_over_a_line_end_goes_whole_if_one_word_has_actual_text(told, text, beside, write, out):
    # It is the left word of the upper line and the right one of the lower.
    lines = show("ezo", 20) + show("abc", 60) + show("abc", 20, 86) + show("pel", 60, 86) + beside
    span = f"/Span << /ActualText <FEFF{text}> >> BDC (xxx) Tj EMC"
    file = write(with_hebrew_letters(lines.replace(f"({told}) Tj", span)))
    assert redact(file, out, HEBREW_NAME).matches_found == 1
    assert {(x, y) for _, x, y in glyphs(out) if x in (20, 60)} == {(60, 100), (20, 86)}


def test_a_name_over_the_end_of_a_line_with_a_raised_letter_is_found_beside_a_column(write, out):
    upper = show("ezo", 20) + "BT /F1 7 Tf 40 105 Td (a) Tj ET " + show("abc", 60)
    lower = show("abc", 20, 86) + show("pel", 60, 86)
    column = show("abc", 130) + show("abc", 130, 86)
    assert redact(write(with_hebrew_letters(upper + lower + column)), out, HEBREW_NAME).matches_found == 1


@pytest.mark.parametrize("turn", ["", "0 1 -1 0 200 0 cm "])
def test_blanks_drawn_after_their_line_take_none_of_its_words(turn, write, out):
    words = show("my", 20) + show("old", 50) + show("Ada", 90)
    blanks = show(" ", 40) + show("  ", 78)
    pdf = Builder()
    pdf.add_page(turn + words + blanks + show("Quill", 20, 86))
    assert redact(write(pdf.build()), out, "Ada Quill").matches_found == 1
    assert "".join(c for c, _, _ in glyphs(out)) == "myold"


@pytest.mark.parametrize("turn", ["", "0 1 -1 0 200 0 cm "])
def test_blanks_at_the_end_of_a_line_take_nothing_beside_it(turn, write, out):
    pdf = Builder()
    image = pdf.add_stream("pixels", IMAGE)
    lines = f"BT /F1 12 Tf 20 100 Td (by Ada Quill{20 * ' '}) Tj 0 -14 Td (Main Street) Tj ET "
    beside = show("KEEP", 100) + "q 20 0 0 10 135 98 cm /Im Do Q"  # The blanks go from 85 to 151.
    pdf.add_page(turn + lines + beside, f"/XObject << /Im {image} >>")
    source = write(pdf.build())
    assert redact(source, out, 20 * " ").areas_redacted == 0
    report = redact(source, out, "Quill Main")
    assert (report.matches_found, report.areas_redacted) == (1, 2)
    assert "".join(c for c, _, _ in glyphs(out)) == "by Ada  StreetKEEP"
    assert "pixels" in everything_in(out)


def test_a_shadow_goes_with_a_letter_that_is_cut_low(write, out):
    pdf = Builder()
    no_text = HELVETICA.replace(">>", f"/ToUnicode {to_unicode(pdf, '<20> <7A> <E020>')} >>")
    cut = f"q 0 98 200 4 re W n {show('l', 41.34)} Q "  # "Quil" is 21.34 wide.
    shown = show("Quil") + cut + show("l", 41.8, 99.5).replace("/F1", "/F2") + show("kept", y=80)
    resources = f"/Resources << /Font << /F1 {HELVETICA} /F2 {no_text} >> >>"
    add_bare_page(pdf, f"/Contents {pdf.add_stream(shown)} {resources}")
    redact(write(pdf.build()), out, "Quill")
    assert "".join(c for c, _, _ in glyphs(out)) == "kept"


@pytest.mark.parametrize("turn", ["", "0 1 -1 0 200 0 cm "])
def test_great_heights_of_a_font_hide_no_other_line(turn, write, out):
    pdf = Builder()
    descriptor = "<< /Type /FontDescriptor /FontName /Courier /Flags 33 /Ascent 1500 /Descent -750 >>"
    font = HELVETICA.replace("Helvetica", "Courier").replace(">>", f"/FontDescriptor {descriptor} >>")
    lines = show("above", y=112) + show(SECRET) + show("below", y=88)
    resources = f"/Resources << /Font << /F1 {font} >> >>"
    add_bare_page(pdf, f"/Contents {pdf.add_stream(turn + lines)} {resources}")
    redact(write(pdf.build()), out, SECRET)
    assert "".join(c for c, _, _ in glyphs(out)) == "abovebelow"
    # Beyond the end of the other lines. The box goes from 0.25 em below its line to 0.85 above it,
    # and a point further.
    shown = picture(out)
    across = [shown.pixel(*((199 - y, 139) if turn else (60, 199 - y)))[0] for y in range(200)]
    assert [y for y in range(200) if across[y] == 0] == list(range(96, 111))


@pytest.mark.parametrize(
    "term, zero, ends",
    [
        ("410", "zero", [41.3]),
        ("41", "zero", [35.4]),
        ("410 22", "zero", [41.3, 35.4]),
        ("410", "space", [42.6]),  # as it may lie over another letter, which is drawn
    ],
)
def test_a_letter_is_hidden_whole_though_its_glyph_has_the_line_end_too(term, zero, ends, write, out):
    pdf = Builder()
    unicode_map = to_unicode(pdf, "<20> <2F> <0020> <30> <30> <0030000A> <31> <7E> <0031>")
    encoding = f"<< /Differences [48 /{zero}] >> /ToUnicode {unicode_map}"
    font = HELVETICA.replace("Helvetica", "Courier").replace("/WinAnsiEncoding", encoding)
    lines = pdf.add_stream("BT 3 Tr /F1 12 Tf 20 100 Td (410) Tj 0 -14 Td (22) Tj ET")
    add_bare_page(pdf, f"/Contents {lines} /Resources << /Font << /F1 {font} >> >>")
    redact(write(pdf.build()), out, term)
    # The ink of a "0" ends 494 units from its start, and the box a point further. The cell has 600.
    with fitz.open(out) as document:
        boxes = [path["rect"].x1 for path in document[0].get_drawings()]
    assert boxes == pytest.approx(ends, abs=0.2)


@pytest.mark.parametrize("turn", ["", "0 1 -1 0 200 0 cm "])
def test_a_box_cuts_into_no_line_around_it(turn, write, out):
    pdf = Builder()
    courier = HELVETICA.replace("Helvetica", "Courier")

    def add_lines(*lines):
        shown = " ".join(f"1 0 0 1 20 {y} Tm ({text}) Tj" for text, y in lines)
        stream = pdf.add_stream(f"{turn} BT /F1 9 Tf {shown} ET")
        add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {courier} >> >>")

    around = ("1,600.00", 107.8), ("fees (3)", 92.2)
    add_lines(*around, ("2,480.75", 100))
    add_lines(*around)
    redact(write(pdf.build()), out, "2,480.75", page=0)
    with fitz.open(out) as document:
        box = document[0].get_drawings()[-1]["rect"]
        inside = box + (0.2, 0.2, -0.2, -0.2)
        assert document[1].get_pixmap(matrix=fitz.Matrix(8, 8), clip=inside).is_unicolor
    assert min(box.width, box.height) > 8


# The whole box goes from 0.25 em below its line to 0.85 above it, and a point further. In Helvetica an H stands on
# its line and is 0.73 em high.
@pytest.mark.parametrize("turn", ["", "0 1 -1 0 200 0 cm "])
@pytest.mark.parametrize(
    "beside, bottom, top",
    [
        (show("H", 30, 109), 96, 109),
        (show("H", 30, 109) + show("H", 40, 108) + show("H", 30, 89), 97.7, 108),
        (show("H", 60, 109), 96, 111.2),  # beside the box, which ends at 55.7
        (show("H", 30, 107), 96, 111.2),  # deeper than a quarter of it
        (show("H", 30, 109).replace("12", "47"), 96, 109),
        (show("H", 30, 109).replace("12", "49"), 96, 111.2),
        (f"q 0 110 200 90 re W n {show('H', 30, 109)} Q", 96, 110),
        (f"q 0 120 200 80 re W n {show('H', 30, 109)} Q", 96, 111.2),
        (show("H", 30, 109).replace("Tf", "Tf 3 Tr"), 96, 111.2),
        ("BT /F1 12 Tf 1 .1 -.1 1 30 109 Tm (H) Tj ET", 96, 111.2),
        ("BT /F1 12 Tf 0 1 -1 0 40 109 Tm (H) Tj ET", 96, 111.2),
        (show(r"\264", 30, 89), 96, 111.2),
        # Read as a vowel sign of Hindi, as a blank, and as an accent and nothing.
        (show("V", 30, 109).replace("F1", "F2"), 96, 109),
        (show("B", 30, 109).replace("F1", "F2"), 96, 111.2),
        (show("MN", 30, 109).replace("F1", "F2"), 96, 111.2),
        # What may be a scan.
        (show("H", 30, 109) + "q 9 0 0 9 55 90 cm /Im Do Q", 96, 111.2),
        (show("H", 30, 109) + show(SECRET).replace("Tf", "Tf 3 Tr"), 96, 111.2),
    ],
)
def test_a_box_draws_back_to_the_letters_above_and_below_alone(beside, bottom, top, turn, write, out):
    pdf = Builder()
    texts = to_unicode(pdf, "<56> <56> <094B> <42> <42> <0020> <4D> <4D> <0301> <4E> <4E> <>")
    fonts = f"/Font << /F1 {HELVETICA} /F2 {HELVETICA.replace('>>', f'/ToUnicode {texts} >>')} >>"
    resources = f"<< {fonts} /XObject << /Im {pdf.add_stream('pixels', IMAGE)} >> >>"
    stream = pdf.add_stream(turn + show(SECRET) + beside)
    add_bare_page(pdf, f"/Contents {stream} /Resources {resources}")
    redact(write(pdf.build()), out, SECRET)
    with fitz.open(out) as document:
        box = document[0].get_drawings()[-1]["rect"]
    edges = (box.x1, box.x0) if turn else (box.y1, box.y0)
    assert [200 - edge for edge in edges] == pytest.approx([bottom, top], abs=0.1)


# The cells of the word go from 20 to 54.7, and the whole box a point further. The ink of a comma or a point
# goes from 1.04 to 2.29.
@pytest.mark.parametrize("turn", ["", "0 1 -1 0 200 0 cm "])
@pytest.mark.parametrize(
    "beside, start, end",
    [
        (show(",", 54.1), 19, 55.1),
        (show(".", 17.1) + show(",", 54.1) + show(",", 54.3), 19.4, 55.1),
        (show(",", 53.2), 19, 54.7),  # reaches into the last cell
        (show(",", 54.1, 85), 19, 55.7),
        (show(",", 54.1) + "q 9 0 0 9 30 90 cm /Im Do Q", 19, 55.7),
    ],
)
def test_a_box_hides_no_sign_beside_it(beside, start, end, turn, write, out):
    pdf = Builder()
    image = pdf.add_stream("pixels", IMAGE)
    pdf.add_page(turn + show(SECRET) + beside, f"/XObject << /Im {image} >>")
    redact(write(pdf.build()), out, SECRET)
    with fitz.open(out) as document:
        box = document[0].get_drawings()[-1]["rect"]
    ends = (200 - box.y1, 200 - box.y0) if turn else (box.x0, box.x1)
    assert ends == pytest.approx((start, end), abs=0.1)


@pytest.mark.parametrize("in_page, in_stamp, corner", [(SECRET, "H", (28, 104)), ("H", SECRET, (18, 95))])
def test_a_box_is_whole_between_a_page_and_its_annotations(in_page, in_stamp, corner, write, out):
    pdf = Builder()
    x, y = corner  # of a stamp whose text starts 2 to the right and 5 above
    stamp = f"/Subtype /Stamp /Rect [{x} {y} {x + 50} {y + 20}] /AP << /N {appearance(pdf, in_stamp)} >>"
    text = show(in_page, 20, 100) if in_page == SECRET else show(in_page, 30, 109)
    pdf.add_page(text, entries=f"/Annots [<< {stamp} >>]")
    redact(write(pdf.build()), out, SECRET)
    with fitz.open(out) as document:
        box = document[0].get_drawings()[-1]["rect"]
    assert [200 - box.y1, 200 - box.y0] == pytest.approx([96, 111.2], abs=0.1)


def test_a_word_goes_with_the_shadows_of_its_parts(write, out):
    # "Anne" is 28 wide, and "-" 4.
    parts = [("Anne", 20), ("-", 48), ("Marie", 52)]
    pdf = Builder()
    pdf.add_page("".join(show(part, x + 1, 99) + show(part, x) for part, x in parts))
    assert redact(write(pdf.build()), out, "ne-Ma").matches_found == 1
    assert "".join(c for c, _, _ in glyphs(out)) == "AnAnrierie"


def test_a_shadow_goes_with_its_word_where_a_font_declares_great_heights(write, out):
    pdf = Builder()
    descriptor = "<< /Type /FontDescriptor /FontName /Helvetica /Flags 33 /Ascent 1500 /Descent -50 >>"
    font = HELVETICA.replace(">>", f"/FontDescriptor {descriptor} >>")
    no_text = font.replace("/FontDescriptor", f"/ToUnicode {to_unicode(pdf, '<20> <7A> <E020>')} /FontDescriptor")
    shadow = show(SECRET, 21, 103).replace("/F1", "/F2")
    lines = shadow + show("above", y=114) + show(SECRET) + show("below", y=86)
    resources = f"/Resources << /Font << /F1 {font} /F2 {no_text} >> >>"
    add_bare_page(pdf, f"/Contents {pdf.add_stream(lines)} {resources}")
    redact(write(pdf.build()), out, SECRET)
    assert "".join(c for c, _, _ in glyphs(out)) == "abovebelow"


@pytest.mark.parametrize("descent", [-600, -2359])
def test_a_sign_that_hangs_into_the_line_below_stays(descent, write, out):
    pdf = Builder()
    descriptor = f"<< /Type /FontDescriptor /FontName /Helvetica /Flags 33 /Ascent 40 /Descent {descent} >>"
    font = HELVETICA.replace(">>", f"/FontDescriptor {descriptor} >>")
    sign = show("E", 30, 95).replace("/F1", "/F2")
    resources = f"/Resources << /Font << /F1 {HELVETICA} /F2 {font} >> >>"
    add_bare_page(pdf, f"/Contents {pdf.add_stream(show(SECRET) + sign)} {resources}")
    redact(write(pdf.build()), out, SECRET)
    assert "".join(c for c, _, _ in glyphs(out)) == "E"


def test_what_stands_between_the_words_of_a_match_stays(write, out):
    pdf = Builder()
    row = "(24/08/2018) Tj 110 0 Td (PAYTM) Tj -45 0 Td (990.00) Tj"
    pdf.add_page(f"BT /F1 12 Tf 20 100 Td {row} ET")
    source = write(pdf.build())
    assert redact(source, out, "24/08/2018 PAYTM").matches_found == 1
    assert "".join(c for c, _, _ in glyphs(out)) == "990.00"
    pixels = picture(out)
    assert [pixels.pixel(x, 95) == (0, 0, 0) for x in (50, 124, 150)] == [True, False, True]


def test_letters_of_a_font_without_widths_take_no_neighbours(write, out):
    """Such letters are placed one by one. The number of a glyph is that of its character less 29."""
    pdf = Builder()
    program = pdf.add_stream(Path("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf").read_bytes())
    name = "/Type /Font /BaseFont /DejaVuSans"
    descendant = (
        f"<< {name} /Subtype /CIDFontType2 /CIDToGIDMap /Identity"
        " /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >>"
        f" /FontDescriptor << /Type /FontDescriptor /FontName /DejaVuSans /Flags 4 /FontFile2 {program} >> >>"
    )

    def font(ranges):
        return (
            f"<< {name} /Subtype /Type0 /Encoding /Identity-H /DescendantFonts [{descendant}]"
            f" /ToUnicode {to_unicode(pdf, ranges, '<0000> <FFFF>')} >>"
        )

    def letter(c, x, y, font="F2"):
        return f"1 0 0 1 {x} {y} Tm /{font} 12 Tf <{ord(c) - 29:04X}> Tj "

    shown = "".join(letter(c, 20 + 4 * i, 150) for i, c in enumerate(".ill,"))
    # Letters without text lie below a blank glyph that reads as "A", below an invisible thin one, and
    # below the end of two that stand for a word.
    shown += letter("a", 20, 120, "F3") + letter(" ", 20, 120)
    shown += letter("a", 20, 90, "F3") + "3 Tr " + letter("!", 20, 90) + "0 Tr "
    word = letter("i", 20, 60) + letter("m", 23, 60)
    shown += letter("m", 23.5, 60, "F3") + f"/Span << /ActualText (Quill) >> BDC {word} EMC"
    fonts = f"/F2 {font('<0003> <0003> <0041> <0004> <005D> <0021>')} /F3 {font('<0003> <005D> <E020>')}"
    stream = pdf.add_stream(f"BT {shown} ET")
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << {fonts} >> >>")
    redact(write(pdf.build()), out, "ill", "A", "!", "Quill")
    assert [(x, y) for _, x, y in glyphs(out)] == [(20, 150), (36, 150)]


def test_two_thin_letters_of_a_turned_line_are_not_one(write, out):
    pdf = Builder()
    pdf.add_page("BT /F1 12 Tf 0 1 -1 0 100 20 Tm (Willy, Wily) Tj ET")
    assert redact(write(pdf.build()), out, "Wily").matches_found == 1
    assert "".join(c for c, _, _ in glyphs(out)) == "Willy, "


def test_thin_letters_beside_slanted_ones_stay(write, out):
    pdf = Builder()
    pdf.add_page("BT /F1 12 Tf 1 0 0.333 1 20 100 Tm (Dual-Band, dual) Tj ET")
    assert redact(write(pdf.build()), out, "-Band").matches_found == 1
    assert "".join(c for c, _, _ in glyphs(out)) == "Dual, dual"


def test_a_blank_under_the_letters_before_takes_none_along(write, out):
    pdf = Builder()
    # "ML" is 16.67 wide.
    pdf.add_page("BT /F1 12 Tf 20 100 Td (ML) Tj 12 0 Td ( ) Tj 4.67 0 Td (-01-006) Tj ET")
    assert redact(write(pdf.build()), out, "-01-").matches_found == 1
    assert "".join(c for c, _, _ in glyphs(out)) == "ML 006"


@pytest.mark.parametrize(
    "shown, text",
    [
        ("(Jane\tDoe) Tj", "Jane Doe"),
        ("(for Rodri-) ' (  guez) '", "Rodriguez"),
        ("(for Rodri- ) ' ( ) ' ( guez) '", "Rodriguez"),
        ("(a se-) ' (quence) '", "sequence"),
        ("(in real-) ' (time) '", "real-time"),
        ("(an Smith-) ' (Jones) '", "Smith-Jones"),
        ("(vor-) ' (und nachmittags) '", "vor- und"),
        ("(file 7731- ) ' (0042) '", "7731-0042"),
        ("(file 7731-) ' (0042) '", "7731- 0042"),
        ("(an A-) ' (12 and a 3-) ' (D film) '", "A-12 and a 3-D"),
        ("(op-) ' (tions and a well-) ' (known) '", "options and a well-known"),
        ("2.4 Tc (HUMA) Tj 0 Tc (N) Tj", "HUMAN"),
        ("-6 Tc [(R) -510 (A) -510 (N)] TJ", "RAN"),
        ("[(O) -200 (N) -200 ( ) -200 (A) -200 ( ) -200 (M) -200 (A) -90 (T)] TJ", "ON A MAT"),
        (
            "/F1 18 Tf 1 0 0 1 20 100 Tm (N) Tj"
            " ET BT /F1 12 Tf 1 0 0 1 20 100 Tm 12.6 0 Td [(O) -300 (T)] TJ"
            " ET BT 1 0 0 1 20 100 Tm 31.8 0 Td ( ) Tj"
            " ET BT 1 0 0 1 20 100 Tm 41.4 0 Td [(M) -300 (E)] TJ",
            "NOT ME",
        ),
        ("-1 Tc (One) Tj 16.96 0 Td (Page) Tj", "OnePage"),
        ("-1 Tc [(One) -160] TJ 1 0 0 rg (Page) Tj", "One Page"),
        ("[(Ratifi) 500 ( ) (ed)] TJ", "Ratified"),
        ("[(Timor) 50 ( ) 500 (-Leste)] TJ", "Timor-Leste"),
        ("(Rati) Tj 24 0 Td ( ) Tj 0 0 Td (fied) Tj", "Ratified"),
        ("(Rati) Tj 24 0 Td ( ) Tj 0 0 Td (fied) Tj", "Rati fied"),
        ("(Rati\255fied) Tj", "Ratified"),
        ("(Rati\255fied) Tj", "Rati-fied"),
        ("(Page \240of) Tj", "Page of"),
    ],
)
def test_words_are_parted_and_joined_alike_by_every_method(shown, text, write, out):
    pdf = Builder()
    widths = 120 * "500 " + 45 * "0 "  # none for the soft hyphen, which is not shown
    placeholder = pdf.add_stream(
        "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <A0> <0000> endbfchar"
    )
    font = HELVETICA.replace("Type1", "TrueType").replace(
        ">>", f"/FirstChar 9 /LastChar 173 /Widths [{widths}] /ToUnicode {placeholder} >>"
    )
    stream = pdf.add_stream(f"BT /F1 12 Tf 14 TL 20 100 Td {shown} ET")
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")
    source = write(pdf.build())
    assert tavorine.Document(source).search(text) == [0]
    assert len(tavorine.TextEditor(source).find_text(text)) == 1
    assert redact(source, out, text).matches_found == 1


@pytest.mark.parametrize(
    "text, shown",
    {
        "Zoë!": "[(Zo)-112(\250)445(e!)] TJ",
        "François": "[(Franc)417(\270)-84(ois)] TJ",
        "KÖLN": "[(K)-222(\250)555(OLN)] TJ",
        "ZÜRICH": "(Z) Tj 9.5 3 Td (\250) Tj -2.3 -3 Td (URICH) Tj",
    }.items(),
)
def test_an_accent_drawn_on_its_own_belongs_to_its_letter(text, shown, write, out):
    pdf = Builder()
    pdf.add_page(f"BT /F1 12 Tf 20 100 Td {shown} ET")
    source = write(pdf.build())
    assert tavorine.Document(source).extract_text(0) == f"{text}\n"
    assert [match["text"] for match in tavorine.TextEditor(source).find_text(text)] == [text]
    assert redact(source, out, text).matches_found == 1
    assert glyphs(out) == []


@pytest.mark.parametrize(
    "shown, is_redacted",
    [
        (f"12 0 Td /F1 12 Tf ({SECRET}) Tj", True),
        (f"8.5 0 Td /F1 12 Tf ({SECRET}) Tj", False),  # where a word may change its font
        ("12 0 Td /F3 12 Tf (S) Tj", False),  # which has the text of the whole word
        (f"40 0 Td ({SECRET}) Tj", False),  # in the font of the icon
    ],
)
def test_a_word_beside_an_icon_is_redacted_if_no_part_of_it_can_be_the_icon(shown, is_redacted, write, out):
    pdf = Builder()
    maps = to_unicode(pdf, "<50> <50> <>"), to_unicode(pdf, f"<53> <53> <{SECRET.encode('utf-16-be').hex()}>")
    icons, whole = (HELVETICA.replace(">>", f"/ToUnicode {texts} >>") for texts in maps)
    pdf.add_page(f"BT 20 100 Td /F2 12 Tf (P) Tj {shown} ET", f"/Font << /F1 {HELVETICA} /F2 {icons} /F3 {whole} >>")
    source = write(pdf.build())
    if is_redacted:
        assert redact(source, out, SECRET).matches_found == 1
        assert [x for _, x, _ in glyphs(out)] == [20]
    else:
        with pytest.raises(tavorine.TavorineError, match="which glyphs a text belongs to"):
            redact(source, out, SECRET)


def test_neighbours_keep_their_data_and_names(write, out):
    pdf = Builder()
    look = "/Subtype /Widget /FT /Tx /T (name)"
    fields = [
        pdf.add(f"<< {look} /V (value) /Rect [20 90 90 120] >>"),
        pdf.add(f"<< {look} /V ({SECRET}) /Rect [20 30 90 60] >>"),
        pdf.add(f"<< /Subtype /Widget /FT /Btn /T (box) /V /Yes /Contents ({SECRET}) /Rect [150 30 180 60] >>"),
        pdf.add("<< /Subtype /Widget /FT /Sig /T (signed) /V << /Type /Sig >> /Rect [0 0 0 0] >>"),
    ]
    popup = pdf.add(f"<< /Type /Annot /Subtype /Popup /Parent {pdf.next_reference(1)} /Contents (pop-up) >>")
    note = pdf.add(f"<< /Subtype /Text /Popup {popup} /Contents (note) /Rect [150 30 180 60] >>")
    unshown = pdf.add(f"<< {look} /V (unshown) /Rect [0 0 0 0] >>")
    listed = f"/Fields [{' '.join(fields)} {unshown}]"
    intent = pdf.add("<< /Type /OutputIntent /S /GTS_PDFX /OutputConditionIdentifier (CMYK) /Info (ink) >>")
    pdf.catalog = f"/AcroForm << {listed} >> /DSS << /Certs [{pdf.add_stream('Bob')}] >> /OutputIntents [{intent}]"
    pdf.add_page(inline_image("beside", 150) + show(SECRET), entries=f"/Annots [{' '.join(fields)} {note}]")
    add_bare_page(pdf, f"/Resources {pdf.add(HELVETICA.replace('Helvetica', 'Mistaken'))}")
    redact(write(pdf.build()), out, SECRET)
    saved = everything_in(out)
    kept = ("beside", "/T (name)", "/V (value)", "/V /Yes", "Bob", "/BaseFont /Mistaken")
    kept += ("(note)", "(pop-up)", "(unshown)", "(ink)")
    assert [text for text in kept if text not in saved] == []
    assert SECRET not in saved


@pytest.mark.parametrize(
    "sound, damaged",
    [
        ("/Pages 2", "/Pages 1"),  # the catalog, which lists the pages too
        (" 11 0 R]", "  3 0 R]"),  # the resources for a page
        ("/Parent 0", "/Parent 3"),  # and for a field
        ("/DPartRootNode 0", "/DPartRootNode 3"),
        ("/DPartRootNode 0", "/DPartRootNode 9"),  # the information dictionary
        ("/Info 9", "/Info 6"),
        ("/Metadata 0", "/Metadata 7"),  # the content of a page
        ("/Fm 4", "/Fm 5"),
        ("/Annots [0", "/Annots [6"),  # a page
        ("/Type /Catalog", "/Type /Page   "),
        ("/Type /Pages", "/Type /Page "),
    ],
)
def test_a_wrong_reference_or_type_costs_no_other_text(sound, damaged, write, out):
    pdf = Builder("/Kids [6 0 R 8 0 R] /Count 2 /Metadata 0 0 R /DPartRoot << /DPartRootNode 0 0 R >>")
    pdf.add(f"<< /Font << /F1 {HELVETICA} >> /XObject << /Fm 4 0 R >> >>")
    pdf.add_stream(show("form", y=50), FORM)
    for text, annotation in (f"a {SECRET} b", 10), ("other", 0):
        contents = pdf.add_stream(show(text) + "/Fm Do")
        add_bare_page(pdf, f"/Contents {contents} /Resources 3 0 R /Annots [{annotation} 0 R]")
    pdf.trailer = f"/Info {pdf.add(f'<< /Title ({SECRET}) >>')}"
    pdf.add(f"<< /Subtype /Widget /FT /Tx /V ({SECRET}) /Rect [150 150 190 170] /Parent 0 0 R >>")
    add_bare_page(pdf, "")
    redact(write(pdf.build().replace(sound.encode(), damaged.encode())), out, SECRET)
    form = [] if sound == "/Fm 4" else ["form"]
    assert run("pdftotext", "-raw", out, "-").split() == ["a", "b", *form, "other", *form]
    saved = run("qpdf", "--qdf", "--preserve-unreferenced", "--warning-exit-0", out, "-")
    assert SECRET not in saved


def test_a_page_split_off_takes_no_old_text_along(write, out, tmp_path):
    pdf = Builder()
    fonts = f"/Resources << /Font << /F1 {HELVETICA} >> >>"
    form = pdf.add_stream(show(SECRET), f"{FORM} {fonts}")
    for _ in range(2):
        pdf.add_page("/Fm Do", f"/XObject << /Fm {form} >>")
    redact(write(pdf.build()), out, SECRET, page=0)
    assert "".join(c for c, _, _ in glyphs(out, 1)) == SECRET
    alone = str(tmp_path / "alone.pdf")
    run("qpdf", out, "--pages", ".", "1", "--", alone)
    assert SECRET not in everything_in(alone)


def test_values_go_that_viewers_draw_themselves(write, out):
    """Poppler draws them anew, and MuPDF what has no appearance."""
    place = iter(range(20, 180, 25))

    def add(entries):
        entries += f" /DA (/F1 9 Tf 0 g) /Rect [20 {(y := next(place))} 120 {y + 20}]"
        return pdf.add(f"<< /Type /Annot {entries} >>")

    pdf = Builder()
    field = "/Subtype /Widget /FT"
    fields = [
        add(f"{field} /Tx /T (text)"),
        add(f"{field} /Ch /T (choice) /Ff 131072 /Opt [[(0) (one)] [(1) (a 7731)]] /V (1) /I [1]"),
        add(f"{field} /Tx /T (other) /V (kept)"),
        add(f"{field} /Ch /T (list) /Opt [(one) (no 7731)]"),
        add(f"{field} /Btn /T (button) /Ff 65536 /MK << /CA (Call 7731) >>"),
    ]
    note = add("/Subtype /FreeText /Contents (No. 7731)")
    without_parent = add("/Subtype /Widget")
    fields.append(pdf.add(f"<< /FT /Tx /T (far) /V (7731) /Kids [{without_parent}] >>"))
    fonts = f"/DR << /Font << /F1 {HELVETICA} >> >>"
    pdf.catalog = f"/AcroForm << /Fields [{' '.join(fields)}] {fonts} >>"
    pdf.add_page(entries=f"/Annots [{' '.join([*fields[:-1], note, without_parent])}]")

    document = tavorine.Document(write(pdf.build()))
    document.set_form_field("text", "山田 7731")
    assert repr(document.redact_text("7731")) == "RedactReport(matches=6, redacted=6, pages=1)"
    document.save(out)
    saved = everything_in(out)
    assert saved.count("7731") == 1  # the option of the combo box
    assert "/I [" not in saved and "/V (kept)" in saved
    assert "kept" in run("pdftotext", out, "-") and "7731" not in run("pdftotext", out, "-")
    pixels = picture(out)
    boxes = [pixels.pixel(110, 200 - y) == (0, 0, 0) for y in range(30, 190, 25)]
    assert boxes == [True, True, False, True, True, True, True]


@pytest.mark.parametrize("value", ["/V /On", "/V /None /Parent << /V /On >>"])
def test_a_button_without_a_state_shows_that_of_its_value(value, write, out):
    pdf = Builder()
    states = f"<< /On {appearance(pdf, SECRET)} /Off {appearance(pdf, 'kept')} >>"
    button = f"/Subtype /Widget /Rect [20 100 70 120] /FT /Btn {value} /AP << /N {states} >>"
    pdf.add_page(entries=f"/Annots [<< {button} >>]")
    source = write(pdf.build())
    assert tavorine.Document(source)[0].extract_text() == SECRET + "\n"
    assert redact(source, out, SECRET).matches_found == 1
    assert "(Sec" not in everything_in(out)
    assert picture(out).pixel(45, 90) == (0, 0, 0)


def test_a_certifying_signature_goes_with_its_certificates(write, out):
    pdf = Builder()
    signature = pdf.add(f"<< /Type /Sig /Filter /App /Reason ({SECRET}) /Location ({SECRET}) >>")
    look = f"/Rect [20 100 70 120] /AP << /N {appearance(pdf, SECRET)} >>"
    field = pdf.add(f"<< /Type /Annot /Subtype /Widget /FT /Sig /T (name) /V {signature} {look} >>")
    certificates = f"/DSS << /Certs [{pdf.add_stream(SECRET)}] >>"
    pdf.catalog = f"/AcroForm << /Fields [{field}] /SigFlags 3 >> /Perms << /DocMDP {signature} >> {certificates}"
    pdf.add_page(entries=f"/Annots [{field}]")
    assert redact(write(pdf.build()), out, SECRET).matches_found == 1
    assert SECRET not in everything_in(out)


def test_comments_that_hold_the_term_go_wherever_they_stand(write, out):
    pdf = Builder()
    utf16 = ("\ufeff" + SECRET).encode("utf-16-be").hex()
    popup = pdf.add(f"<< /Subtype /Popup /Parent {pdf.next_reference(1)} /Contents ({SECRET}) >>")
    comments = [
        f"/Subtype /Text /Contents (A {SECRET}.) /Popup {popup}",
        "/Subtype /Highlight /RC (<p>Sec<b>ret</b></p>)",
        f"/Subtype /Circle /Subj <{utf16}>",
        f"/Subtype /Square /Contents <{utf16.removeprefix('feff')}>",
        f"/Subtype /Text /Contents <{utf16}D83D>",  # cut short within a character
        f"/Subtype /Line /L [20 60 180 60] /Cap true /Contents ({SECRET})",
        f"/Subtype /Text /Contents (A word of hers.) /T (Ann {SECRET})",
        f"/Subtype /Text /Contents (Another.) /T (Bob) /App:Copy << /T (Ann {SECRET}) >>",
    ]
    annotations = [pdf.add(f"<< /Type /Annot {c} /Rect [20 50 180 70] >>") for c in comments]
    annotations.append(pdf.add(f"<< /Type /Page /Subtype /Text /Contents ({SECRET}) >>"))
    pdf.add_page(KEPT, entries=f"/Annots [{' '.join(annotations)} {popup}]")
    pdf.trailer = f"/Info {pdf.add(f'<< /Title ({SECRET}) >>')}"
    source = write(pdf.build())
    assert repr(redact(source, out, SECRET)) == "RedactReport(matches=8, redacted=0, pages=0)"
    saved = everything_in(out)
    assert not any(trace in saved for trace in (SECRET, "<b>ret", utf16.removeprefix("feff")))
    assert all(text in saved for text in ("(A word of hers.)", "(Another.)", "(Bob)"))
    # Some viewers write a line's comment upon it.
    assert glyphs(out) == glyphs(source)[: len("kept")]


def test_descriptions_that_hold_a_term_go_wherever_they_stand(write, out):
    pdf = Builder()
    names = ["Secret", "Zo\u00eb"]
    page = pdf.add_page(show(names[0]) + show("Zo\353", y=50))
    gone = [
        f"/Alt (Photo of {names[0]})",
        f"/E ({names[1].encode().decode('latin-1')} Hart)",  # UTF-8 without its mark
        f"/T <{chr(0xFEFF).encode('utf-16-be').hex()}{names[1].encode('utf-16-be').hex()}>",
        f"/ActualText ({names[0]})",
        f"/A [<< /O /Table /Summary ({names[0]}) >> 0 << /O /UserProperties /P [<< /N (by) /V ({names[0]}) >>] >>]",
    ]
    elements = [f"<< /S /Figure {entry} /ID ({i}) >>" for i, entry in enumerate(gone)]
    elements += ["<< /S /Figure /Alt (Photo of Bob) /T (Another) >>", page]
    pdf.catalog = f"/StructTreeRoot << /Type /StructTreeRoot /K << /S /Sect /K [{' '.join(elements)}] >> >>"
    document = tavorine.Document(write(pdf.build()))
    assert [document.redact_text(name).matches_found for name in names] == [1, 1]
    document.save(out)
    saved = everything_in(out)
    assert not any(trace in saved for trace in ("Secret", "Zo", "005a006f"))
    assert all(text in saved for text in ("(Photo of Bob)", "(Another)", "(by)", "/ID (4)"))


def test_a_link_loses_the_address_that_tells_the_term(write, out):
    pdf = Builder()
    above, over, within, aside = "[18 112 80 125]", "[0 97 200 112]", "[30 99 40 110]", "[18 20 80 35]"
    shared = pdf.add("<< /S /URI /URI (http://home.example) >>")
    to_page, loop = f"/S /GoTo /D [{pdf.next_reference(2)} /Fit]", pdf.next_reference()
    pdf.add(f"<< /S /URI /URI (http://next.example) /Next [{loop}] >>")
    gone = [
        (over, f"/A {shared}"),
        (within, "/A << /S /URI /URI (http://short.example) >>"),
        (within, f"/A << {to_page} /Next {loop} >>"),
        (aside, "/A << /S /URI /URI (mailto:Zo%C3%AB%20Hart@a.example) >>"),
        (aside, "/A << /S /URI /URI (http://a.example/?by=Zo%EB+Hart) >>"),
        (aside, f"/A << /S /URI /URI <{'http://a.example/Zoë Hart'.encode().hex()}> >>"),
    ]
    kept = [
        (above, "/A << /S /URI /URI (http://above.example) >>"),
        (aside, f"/A {shared}"),
        (over, f"/A << {to_page} >> /PA << /S /URI /URI (http://captured.example) >>"),
    ]
    links = [f"<< /Type /Annot /Subtype /Link /Rect {rect} {action} >>" for rect, action in gone + kept]
    pdf.add_page(show("Zo\353 Hart"), entries=f"/Annots [{' '.join(links)}]")
    assert redact(write(pdf.build()), out, "Zoë Hart").matches_found == 1
    with fitz.open(out) as document:
        left = [link.get("uri", "this file") for link in document[0].get_links()]
    assert left == ["http://above.example", "http://home.example", "this file"]
    saved = everything_in(out)
    assert not any(name in saved for name in ("short.", "next.", "a.example", "captured."))


def test_what_is_typed_goes_wherever_it_is_printed_otherwise(write, out):
    printed = "<FEFF" + "Zoë O’Brien–Fox".encode("utf-16-be").hex() + ">"
    pdf = Builder()
    note = f"<< /Type /Annot /Subtype /Text /Rect [20 50 40 70] /Contents {printed} >>"
    link = "<< /Type /Annot /Subtype /Link /Rect [20 20 80 35] /A << /S /URI /URI (http://a.example/Zo%C3%AB%20O%E2%80%99Brien%E2%80%93Fox) >> >>"
    field = f"<< /Type /Annot /Subtype /Widget /FT /Tx /T (name) /V {printed} /Rect [90 20 180 35] >>"
    pdf.add_page(show("by Zo\353 O\222Brien\226Fox"), entries=f"/Annots [{note} {link} {field}]")
    pdf.catalog = bookmark_and_pictures(pdf, printed, printed)
    assert redact(write(pdf.build()), out, "Zoë O'Brien-Fox").matches_found == 3
    saved = everything_in(out)
    assert not any(trace in saved for trace in ("Brien", "Brien".encode("utf-16-be").hex()))
    assert "".join(c for c, _, _ in glyphs(out)).strip() == "by"


@pytest.mark.parametrize("term, copies", [("ada@quill.example", 0), ("Ed", 2)])
def test_a_mail_address_goes_from_links_in_capitals_too(term, copies, write, out):
    pdf = Builder()
    mail, web = [f"/A << /S /URI /URI ({address}) >>" for address in ("mailto:Ada@Quill.Example", "http://a.edu")]
    icons = [f"<< /Type /Annot /Subtype /Link /Rect [20 20 40 40] {action} >>" for action in (mail, web)]
    pdf.add_page(show("Ed has ada@quill.example"), entries=f"/Annots [{' '.join(icons)}]")
    bookmark, outline = pdf.next_reference(), pdf.next_reference(1)
    pdf.add(f"<< /Title (Write) /Parent {outline} {mail} >>")
    pdf.catalog = f"/Outlines {pdf.add(f'<< /First {bookmark} /Last {bookmark} /Count 1 >>')}"
    assert redact(write(pdf.build()), out, term).matches_found == 1
    saved = everything_in(out)
    assert "(http://a.edu)" in saved
    assert saved.count("(mailto:Ada@Quill.Example)") == copies


def test_a_redacted_button_loses_the_address_of_any_event(write, out):
    pdf = Builder()

    def events(address):
        return f"<< /U << /S /JavaScript /JS (check) >> /D << /S /URI /URI (http://{address}.example) >> >>"

    shared = pdf.add(events("home"))
    covered, aside, telling = [
        pdf.add(f"<< /Type /Annot /Subtype /Widget /FT /Btn /Ff 65536 /Rect [20 {y} 60 {y + 15}] /AA {actions} >>")
        for y, actions in [(95, shared), (20, shared), (50, events(SECRET))]
    ]
    pdf.add_page(show(SECRET), entries=f"/Annots [{covered} {aside} {telling}]")
    redact(write(pdf.build()), out, SECRET)
    with fitz.open(out) as document:
        buttons = [xref for xref, *_ in document[0].annot_xrefs()]
        left = [[document.xref_get_key(i, f"AA/{key}")[1] for key in ("U/JS", "D/URI")] for i in buttons]
    assert left == [["check", "null"], ["check", "http://home.example"], ["check", "null"]]


@pytest.mark.parametrize("term, stays", [("ask for Ada", False), ("Quill, now", False), ("for ", True)])
def test_a_link_that_is_redacted_in_part_loses_its_address(term, stays, write, out):
    pdf = Builder()
    # On "Ada Quill", which goes from 59 to 108, and the blank before it.
    action = "/A << /S /URI /URI (mailto:aq@b.example) >>"
    link = f"<< /Type /Annot /Subtype /Link /Rect [57 97 108 110] {action} >>"
    pdf.add_page(show("ask for Ada Quill, now"), entries=f"/Annots [{link}]")
    assert redact(write(pdf.build()), out, term).matches_found == 1
    assert ("b.example" in everything_in(out)) == stays


def test_bookmarks_lose_the_terms_and_nothing_else(write, out):
    terms = ["Ada Quill", "Ελένη", "משה כהן", "मीरा", "山田"]
    letters = sorted(set("".join(terms)))
    pdf = Builder()
    map_ = "".join(f"<{65 + i:02X}> <{ord(c):04X}> " for i, c in enumerate(letters))
    texts = pdf.add_stream(
        "1 begincodespacerange <00> <FF> endcodespacerange"
        f" {len(letters)} beginbfchar {map_} endbfchar"
    )
    font = HELVETICA.replace(">>", f"/ToUnicode {texts} >>")
    shown = " ".join(f"<{''.join(f'{65 + letters.index(c):02X}' for c in t)}> '" for t in terms)
    stream = pdf.add_stream(f"BT /F1 12 Tf 14 TL 20 180 Td {shown} ET")
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")

    titles = [f"1. {t}: {t}," for t in terms] + ["Ada Quill\ud83d", "Ada Qu\u00adill", "Ada", "می\u200cرود 山", "Web"]
    first = len(pdf.objects) + 3
    for i, title in enumerate(titles):
        around = f"/Prev {first + i - 1} 0 R" * (i > 0) + f"/Next {first + i + 1} 0 R" * (i < len(titles) - 1)
        address = f"/A << /S /URI /URI (http://{'a' if i else 'Ada%20Quill'}.example) >>"
        pdf.add(f"<< /Parent {first + len(titles)} 0 R {around} /Title <FEFF{title.encode('utf-16-be', 'surrogatepass').hex()}> {address} >>")
    outline = pdf.add(f"<< /First {first} 0 R /Last {first + len(titles) - 1} 0 R /Count {len(titles)} >>")
    pdf.catalog = f"/Outlines {outline}"

    source = write(pdf.build())
    assert [tavorine.Document(source).redact_text(t).matches_found for t in terms] == [1] * len(terms)
    redact(source, out, *terms)
    with fitz.open(out) as document:
        left = [title for _, title, _ in document.get_toc()]
    assert left == ["1. █: █,"] * len(terms) + ["█\ufffd", "█", *titles[-3:]]
    assert "Quill" not in everything_in(out)
    assert redact(source, out, "Web").matches_found == 0
    assert "Web".encode("utf-16-be").hex() in everything_in(out)


def bookmark_and_pictures(pdf, title, *descriptions):
    """What the catalog has for them."""
    bookmark, outline = pdf.next_reference(), pdf.next_reference(1)
    pdf.add(f"<< /Title {title} /Parent {outline} >>")
    pdf.add(f"<< /First {bookmark} /Last {bookmark} /Count 1 >>")
    elements = " ".join(f"<< /S /Figure /Alt {text} >>" for text in descriptions)
    return f"/Outlines {outline} /StructTreeRoot << /Type /StructTreeRoot /K << /S /Sect /K [{elements}] >> >>"


@pytest.mark.parametrize("drawn, copied", [("ا لأ ح م د", "األحمد"), ("ل لأ ح م د", "لألحمد"), ("ا لآ لا ت", "اآلالت")])
def test_an_arabic_name_goes_everywhere_as_another_reader_copies_it(drawn, copied, write, out):
    """Many readers turn the lam and alef that a font draws as one glyph."""
    letters = drawn.split()
    name = "".join(letters)
    texts = "".join(f"<{65 + i:02X}> <{65 + i:02X}> <{text.encode('utf-16-be').hex()}> " for i, text in enumerate(letters))
    pdf = Builder()
    font = HELVETICA.replace(">>", f"/ToUnicode {to_unicode(pdf, texts)} >>")
    content = pdf.add_stream(show("ABCDE"[: len(letters)][::-1]))
    held, kept = [f"<feff{f'{text}: أولاد'.encode('utf-16-be').hex()}>" for text in (name, "سلام")]
    notes = " ".join(f"<< /Subtype /Text /Contents {text} /Rect [0 0 9 9] >>" for text in (held, kept))
    add_bare_page(pdf, f"/Contents {content} /Resources << /Font << /F1 {font} >> >> /Annots [{notes}]")
    pdf.catalog = bookmark_and_pictures(pdf, held, held, kept)

    assert redact(write(pdf.build()), out, copied).matches_found == 2
    saved = everything_in(out)
    assert name.encode("utf-16-be").hex() not in saved.lower()
    assert saved.count(kept) == 2
    with fitz.open(out) as document:
        assert [title for _, title, _ in document.get_toc()] == ["█: أولاد"]
        assert document[0].get_text().strip() == ""


def test_texts_that_have_their_low_bytes_first_lose_the_term(write, out):
    """The mark of such a text is in no standard, but every viewer reads it."""

    def text(words):
        return f"<{chr(0xFEFF).encode('utf-16-le').hex()}{words.encode('utf-16-le').hex()}>"

    name = "Ελένη"
    held, kept = text(f"Hi {name}!"), text("Hi Ωμ!")
    pdf = Builder()
    fields, notes = [], []
    for y, value in ((40, held), (60, kept)):
        field = f"/Subtype /Widget /FT /Tx /T ({y}) /DA (/Helv 12 Tf) /V {value} /DV {value}"
        note = f"/Subtype /Text /Contents {value} /T {value}"
        fields.append(pdf.add(f"<< {field} /Rect [20 {y} 80 {y + 15}] >>"))
        notes.append(pdf.add(f"<< {note} /Rect [100 {y} 120 {y + 15}] >>"))
    tag = f"/Span << /ActualText {text(name)} >> BDC {show('Helen')} EMC"
    pdf.add_page(KEPT + tag, entries=f"/Annots [{' '.join(fields + notes)}]")
    pdf.catalog = f"/AcroForm << /Fields [{' '.join(fields)}] >> {bookmark_and_pictures(pdf, held, held, kept)}"

    assert redact(write(pdf.build()), out, name).matches_found == 3
    saved = everything_in(out)
    assert not any(name.encode(f"utf-16-{order}").hex() in saved for order in ("le", "be"))
    assert saved.count(kept) == 5
    with fitz.open(out) as document:
        assert [title for _, title, _ in document.get_toc()] == ["Hi █!"]
        assert [field.field_value for field in document[0].widgets()] == ["", "Hi Ωμ!"]
        assert [note.info["content"] for note in document[0].annots()] == ["", "Hi Ωμ!"]
        assert "Helen" not in document[0].get_text()


def test_free_text_goes_even_from_a_font_without_unicode(write, out):
    pdf = Builder()
    font = HELVETICA.replace("/WinAnsiEncoding", "<< /Differences [65 /g1 /g2] >>")
    shown = pdf.add_stream(show("AB", 2, 5), f"{FORM} /Resources << /Font << /F1 {font} >> >>")
    note = f"<< /Subtype /FreeText /Rect [0 50 200 250] /Contents ({SECRET}) /AP << /N {shown} >> >>"
    pdf.add_page(KEPT, entries=f"/Annots [{note}]")
    assert redact(write(pdf.build()), out, SECRET).matches_found == 1
    assert "".join(c for c, _, _ in glyphs(out)) == "kept"


def test_a_field_that_hides_the_end_of_its_value_loses_its_text(write, out):
    """Its appearances break off within the term, where no search finds it."""
    pdf = Builder()
    logo = appearance(pdf, "logo")

    def look(text):
        resources = f"/Resources << /Font << /F1 {HELVETICA} >> /XObject << /Logo {logo} >> >>"
        return pdf.add_stream(f"{show(text, 2, 5)} /Logo Do", f"/Subtype /Form /BBox [0 0 50 20] {resources}")

    def field(y, value, looks, more=""):
        place = f"/Rect [20 {y} 70 {y + 20}]"
        return pdf.add(f"<< /Subtype /Widget /FT /Tx /V ({value}) {place} /AP << {looks} >> {more} >>")

    shared = look("shared")
    twice = f"{SECRET} and {SECRET}"
    fields = [
        field(100, f"paid to {SECRET}", f"/N {look('paid to Sec')} /D {look('to Sec')}"),
        field(70, SECRET, f"/N {shared} /D {shared}"),
        field(40, "other", f"/N {shared}"),
        field(130, f"{SECRET} to {SECRET}", f"/N {look(f'{SECRET} to Sec')} /D {look(f'{SECRET} down')}"),
        field(160, twice, f"/N {look(twice)}", f"/RV (<p>{twice}</p><p>{SECRET}</p>)"),
        field(10, SECRET, f"/N {look(f'{SECRET} hidden')}", "/F 2"),
    ]
    pdf.add_page(KEPT, f"/XObject << /Logo {logo} >>", entries=f"/Annots [{' '.join(fields)}]")
    assert redact(write(pdf.build()), out, SECRET).matches_found == 7
    saved = everything_in(out)
    assert not any(text in saved for text in ("Sec", " to", "down"))
    assert all(text in saved for text in ("(shared)", "(logo)", "( and )", "( hidden)"))


@pytest.mark.parametrize("hidden, matches", [("גבא", 1), ("אבגד", 0)])
def test_a_list_that_shows_the_term_backwards_can_still_hide_it(hidden, matches, write, out):
    pdf = Builder()
    # From the left, "DCBA" shows "אבגד".
    font = HELVETICA.replace(">>", f"/ToUnicode {to_unicode(pdf, '<41> <44> <05D0>')} >>")
    look = pdf.add_stream(show("DCBA", 2, 5), f"{FORM} /Resources << /Font << /F1 {font} >> >>")
    options = " ".join(f"<FEFF{text.encode('utf-16-be').hex()}>" for text in ("אבגד", hidden))
    box = f"/Subtype /Widget /FT /Ch /T (list) /Opt [{options}] /Rect [20 50 80 70]"
    pdf.add_page(KEPT, entries=f"/Annots [<< {box} /AP << /N {look} >> >>]")
    assert redact(write(pdf.build()), out, "גבא").matches_found == matches
    assert ("05d2" in everything_in(out).lower()) == (matches == 0)


@pytest.mark.parametrize(
    "on_page, in_form, terms",
    [
        ("", "one", "one two"),
        ("one", "", "one two"),
        # Each call adds objects, and drops loose ones once there are many.
        ("six", "one", "six one two"),
        ("six ten", "one", "six one two ten"),
    ],
)
def test_terms_of_a_form_go_in_turn(on_page, in_form, terms, write, out):
    pdf = Builder()
    font = HELVETICA.replace(">>", f"/ToUnicode {to_unicode(pdf, '<20> <7E> <0020>')} >>")
    form = pdf.add_stream(show(in_form) + show("two", y=50), f"{FORM} /Resources << /Font << /F1 {font} >> >>")
    page = pdf.add_page(show(on_page, y=150) + "/Fm Do", f"/XObject << /Fm {form} >>")
    item = f"<< /Type /MCR /Pg {page} /Stm {form} /MCID 0 >>"
    pdf.catalog = f"/StructTreeRoot << /Type /StructTreeRoot /K << /S /P /K {item} >> >>"
    redact(write(pdf.build()), out, *terms.split())
    assert not any(text in everything_in(out) for text in ("(one)", "(two)"))


def test_a_form_stays_in_an_icon_until_its_own_text_goes(write, out):
    pdf = Builder()
    font = HELVETICA.replace(">>", f"/ToUnicode {to_unicode(pdf, '<20> <7E> <0020>')} >>")
    form = pdf.add_stream(show("two", y=50), f"{FORM} /Resources << /Font << /F1 {font} >> >>")
    button = f"<< /Subtype /Widget /FT /Btn /T (name) /Rect [0 0 9 9] /MK << /I {form} >> >>"
    pdf.add_page(show("one") + "/Fm Do", f"/XObject << /Fm {form} >>", entries=f"/Annots [{button}]")
    document = tavorine.Document(write(pdf.build()))
    for term, left in [("one", 2), ("two", 0)]:  # on the page and in the icon
        document.redact_text(term)
        document.save(out)
        assert everything_in(out).count("(two)") == left


def test_what_the_trailer_holds_itself_goes_too(write, out):
    pdf = Builder(trailer=f"/Info << /Title ({SECRET}) >>")
    pdf.add_page(show(SECRET))
    redact(write(pdf.build()), out, SECRET)
    assert SECRET not in everything_in(out)


def test_terms_go_in_turn_but_not_from_a_reopened_file(write, out):
    pdf = Builder()
    font = f"<< /Type /Font /Subtype /TrueType /BaseFont /Arial /ToUnicode {to_unicode(pdf, '<20> <7E> <0020>')} >>"
    stream = pdf.add_stream(show("one", y=150) + show("two") + show("six", y=50))
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")
    assert redact(write(pdf.build()), out, "one", "two").matches_found == 1
    assert [y for _, _, y in glyphs(out)] == [50] * 3
    assert "<20> <7E>" not in everything_in(out)
    with pytest.raises(tavorine.TavorineError, match="page 1: an earlier redaction"):
        tavorine.Document(out).redact_text("six")


def unlisted_names(pdf):
    unicode_map = to_unicode(pdf, "<20> <7E> <0020>", "<0000> <FFFF>")
    names = " ".join(f"/uni{c:04X}" for c in range(0x20, 0x7F))
    return (
        "/Font << /F2 << /Type /Font /Subtype /TrueType /BaseFont /Arial"
        f" /Encoding << /Differences [32 {names}] >> /ToUnicode {unicode_map} >> >>"
    )


@pytest.mark.parametrize("font, show_text", [(composite_font, show_codes), (unlisted_names, show)])
def test_letters_that_viewers_find_by_the_map_stay_in_sight(font, show_text, write, out):
    pdf = Builder()
    text = "".join(show_text(t, y=y) for t, y in [(SECRET, 100), ("tiger", 170), ("bet", 150)])
    stream = pdf.add_stream(text.replace("/F1", "/F2"))
    add_bare_page(pdf, f"/Contents {stream} /Resources << {font(pdf)} >>")
    source = write(pdf.build())
    redact(source, out, SECRET)

    def upper_lines(path):
        with fitz.open(path) as document:
            pixels = document[0].get_pixmap(clip=(0, 0, 200, 60)).samples
        return run("pdftoppm", "-r", "72", "-H", "60", path), pixels

    assert upper_lines(out) == upper_lines(source)
    assert sorted(run("pdftotext", out, "-").split()) == ["bet", "tiger"]
    # Of the secret's letters, only those that the page still shows have a text.
    saved = everything_in(out)
    destinations = saved[saved.index("beginbfchar") : saved.index("endbfchar")].split()[2::2]
    assert "".join(chr(int(d.strip("<>"), 16)) for d in destinations) == "begirt"
    assert redact(out, out, "tiger").matches_found == 1
    redact(out, out, "bet")
    assert "/ToUnicode" not in everything_in(out)


def test_each_call_sees_what_the_earlier_ones_left(out):
    box = (20, 50, 180, 70)
    pdf = Builder()
    widget = pdf.add("<< /Subtype /Widget /FT /Tx /T (name) /Rect [20 20 180 40] >>")
    pdf.catalog = f"/AcroForm << /Fields [{widget}] >>"
    pdf.add_page(show(SECRET), entries=f"/Annots {pdf.add('[]')}")
    pdf.add_page(show("second"), entries=f"/Annots [{widget}]")
    document = tavorine.Document(pdf.build())
    # Each step with its result, and what a viewer then shows.
    for step, result, text in [
        (lambda d: d.set_form_field("name", SECRET), True, "Secret second Secret"),
        (lambda d: d.redact_text("absent", 1).matches_found, 0, "Secret second Secret"),
        (lambda d: d.redact_text(SECRET, 1).matches_found, 1, "Secret second"),
        (lambda d: d.add_annotation(0, "freetext", box, "A note"), None, "Secret A note second"),
        (lambda d: d.redact_text(SECRET, 0).matches_found, 1, "A note second"),
        (lambda d: d.set_form_field("name", "A name"), True, "A note second A name"),
        (lambda d: d.redact_text("A n").matches_found, 2, "ote second ame"),
        (lambda d: d.add_annotation(1, "freetext", box, "End"), None, "ote second End ame"),
        (lambda d: d.redact_text("second", 1).matches_found, 1, "ote End ame"),
    ]:
        assert step(document) == result
        document.save(out)
        assert run("pdftotext", out, "-").split() == text.split()


def test_a_reopened_file_is_read_by_its_encoding(write, out):
    pdf = Builder()
    font = HELVETICA.replace(">>", f"/ToUnicode {to_unicode(pdf, '<20> <7E> <0020>')} >>")
    stream = pdf.add_stream(show("one", y=150) + show("two"))
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")
    redact(write(pdf.build()), out, "one")
    assert redact(out, out, "two").matches_found == 1
    assert glyphs(out) == []


def test_a_page_that_shares_everything_is_left_alone(write, out):
    pdf = Builder()
    form = pdf.add_stream(show_codes(SECRET, 50), FORM)
    group = "/Group << /S /Transparency /CS /DeviceGray >>"
    # One operation with a part of the word, where the page shows it, and the whole word beside it.
    masking = f"1 g BT /F1 12 Tf 20 100 Td [(Sec) -3000 (so {SECRET})] TJ ET"
    mask = f"<< /S /Luminosity /G {pdf.add_stream(masking, f'{FORM} {group}')} >>"
    resources = pdf.add(
        f"<< {composite_font(pdf)} /XObject << /Fm {form} >> /ExtGState << /G << /SMask {mask} >> >> >>"
    )
    stream = pdf.add_stream(show(SECRET) + "/Fm Do /G gs 0 90 200 30 re f")
    for _ in range(2):
        add_bare_page(pdf, f"/Contents {stream} /Resources {resources}")
    source = write(pdf.build())

    assert redact(source, out, SECRET, page=0).matches_found == 2
    assert [x for _, x, _ in glyphs(out, 0)] == [x for c, x, _ in glyphs(source, 0) if c in "so "]
    assert glyphs(out, 1) == glyphs(source, 1)
    assert picture(out, 1).samples == picture(source, 1).samples

    assert redact(out, out, SECRET, page=1).matches_found == 2
    saved = everything_in(out)
    assert "(so )" in saved and not any(trace in saved.upper() for trace in ("(SEC", codes(SECRET)))


def test_a_mask_loses_text_only_where_it_is_covered(write, out):
    pdf = Builder()
    letters = pdf.add_stream("1 g " + show("Secure"), f"{FORM} /Resources << /Font << /F1 {HELVETICA} >> >>")
    group = f"{FORM} /Group << /S /Transparency /CS /DeviceGray >> /Resources << /XObject << /Fm {letters} >> >>"
    mask = f"/ExtGState << /G << /SMask << /S /Luminosity /G {pdf.add_stream('/Fm Do', group)} >> >> >>"
    masked = "/G gs 0 0 200 200 re f"
    pdf.add_page(f"q {masked} Q q 1 0 0 1 0 50 cm {masked} Q {show(SECRET)}", mask)
    pdf.add_page(masked, mask)
    source = write(pdf.build())
    assert redact(source, out, SECRET).matches_found == 1
    assert [(c, y) for c, _, y in glyphs(out)] == [(c, 150) for c in "Secure"]
    assert picture(out, 1).samples == picture(source, 1).samples


def test_a_mask_can_name_itself(write, out):
    pdf = Builder()
    mask = f"/ExtGState << /G << /SMask << /S /Luminosity /G {pdf.next_reference()} >> >> >>"
    group = f"{FORM} /Group << /S /Transparency /CS /DeviceGray >>"
    pdf.add_stream("1 g 20 20 50 50 re f /G gs /G gs", f"{group} /Resources << {mask} >>")
    pdf.add_page(f"q /G gs 0 0 200 200 re f Q {show(SECRET)}", mask)
    assert redact(write(pdf.build()), out, SECRET).matches_found == 1


def test_no_other_page_keeps_a_map_that_holds_the_word(write, out):
    pdf = Builder()
    whole = f"a {SECRET}.".encode("utf-16-be").hex()
    fonts = composite_font(
        pdf,
        pdf.add_stream(
            "1 begincodespacerange <0000> <FFFF> endcodespacerange"
            f" 3 beginbfchar <0141> <> <0142> <{whole}> <0143> <006B> endbfchar"
        ),
    )
    for shown in ("<01420141>", "<0143>"):
        stream = pdf.add_stream(f"BT /F2 12 Tf 20 100 Td {shown} Tj ET")
        add_bare_page(pdf, f"/Contents {stream} /Resources << {fonts} >>")
    redact(write(pdf.build()), out, SECRET)
    assert [c for c, _, _ in glyphs(out, 1)] == ["k"]
    assert SECRET.encode("utf-16-be").hex() not in everything_in(out).lower()


def test_a_form_loses_text_only_where_it_is_covered(write, out):
    pdf = Builder()
    form = pdf.add_stream(show("x", 30, 100), FORM)
    pdf.add_page(show(SECRET) + "/Fm Do 1 0 0 1 0 50 cm /Fm Do", f"/XObject << /Fm {form} >>")
    redact(write(pdf.build()), out, SECRET)
    assert glyphs(out) == [("x", 30, 150)]


def cut_short(pdf):
    data = zlib.compress((KEPT + " " * 99 + show(SECRET)).encode(), level=0)
    add_bare_page(pdf, f"/Contents {pdf.add_stream(data[:-80], '/Filter /FlateDecode')}")


def last_run_cut_short(pdf):
    """Some readers show what is there of it."""
    data = b"\1q \x7F" + show(SECRET).encode()
    add_bare_page(pdf, f"/Contents {pdf.add_stream(data, '/Filter /RunLengthDecode')}")


def refused_map(pdf):
    map_ = to_unicode(pdf, "<00000000> <FFFFFFFF> <0000>", "<00000000> <FFFFFFFF>")
    stream = pdf.add_stream(show(SECRET))
    font = HELVETICA.replace(">>", f"/ToUnicode {map_} >>")
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")


def damaged_font(pdf):
    resources = composite_font(pdf)
    pdf.objects[-1] = pdf.objects[-1].replace(b"/DescendantFonts", b"/Lost")
    stream = pdf.add_stream(show_codes(SECRET, 100))
    add_bare_page(pdf, f"/Contents {stream} /Resources << {resources} >>")


def font_with_stray_delimiter(pdf):
    font = pdf.add(f"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /ToUnicode {pdf.next_reference(1)} >>")
    to_unicode(pdf, "<A0> <FE> <0020>")
    pdf.objects[-1] = pdf.objects[-1].replace(b"<<", b"<< /Length1 ]", 1)
    stream = pdf.add_stream(show("".join(chr(ord(c) + 128) for c in SECRET)))
    add_bare_page(pdf, f"/Contents {stream} /Resources << /Font << /F1 {font} >> >>")


def annotations_with_stray_delimiter(pdf):
    add_bare_page(pdf, f"/Annots {pdf.add('[<< /Subtype ] >>]')}")


def nested_contents(pdf):
    add_bare_page(pdf, f"/Contents [[{pdf.add_stream(show(SECRET))}]]")


def image_data_that_hold_text(pdf):
    """Some readers go by the size of an inline image, and others by the first EI."""
    data = f"x EI {show(SECRET)} "
    pdf.add_page(f"BI /W {len(data)} /H 1 /BPC 8 /CS /G ID {data}EI")


def jpx_image(pdf):
    image = pdf.add_stream("", IMAGE + " /Filter [/JPXDecode]")
    pdf.add_page(show(SECRET) + "200 0 0 200 0 0 cm /Im Do", f"/XObject << /Im {image} >>")


@pytest.mark.parametrize(
    "page, message",
    [
        (content("BT ) (Secret) Tj ET"), "cannot read the text of page 2"),
        (cut_short, "cannot read the text of page 2: .* end early"),
        (last_run_cut_short, "cannot read the text of page 2: .* end early"),
        (damaged_font, "cannot read the text of page 2: one of its fonts is damaged"),
        (font_with_stray_delimiter, "cannot read the text of page 2: one of its resources is damaged"),
        (annotations_with_stray_delimiter, "cannot read the text of page 2: one of its annotations is damaged"),
        (nested_contents, "cannot read the text of page 2: .* nested array"),
        (image_data_that_hold_text, "cannot read the text of page 2"),
        (refused_map, r"\(font F1\).*bfrange span exceeds"),
        (text_at_one_glyph("<0142> -5000 <0141>"), "font F2.*which glyphs a text belongs to"),
        (text_at_one_glyph("<014201410142>"), "font F2.*which glyphs a text belongs to"),
        (jpx_image, "^unsupported image filter: JPXDecode$"),
    ],
)
def test_a_failure_changes_nothing(page, message, write, tmp_path):
    pdf = Builder()
    pdf.add_page(show(SECRET))
    page(pdf)
    document = tavorine.Document(write(pdf.build()))
    assert document.redact_text("absent", page=0).matches_found == 0
    document.save(str(tmp_path / "before.pdf"))
    with pytest.raises(tavorine.TavorineError, match=message):
        document.redact_text(SECRET)
    document.save(str(tmp_path / "after.pdf"))
    assert (tmp_path / "after.pdf").read_bytes() == (tmp_path / "before.pdf").read_bytes()


def test_arguments(out):
    document = tavorine.Document(with_text("Invoice a.c", "abc", "Invoice"))
    for page in (9, 2**32):
        with pytest.raises(tavorine.TavorineError) as raised:
            document.redact_text("a", page)
        assert str(raised.value) == f"page {page + 1} out of range (document has 3 pages)"
    found = [document.redact_text(term).matches_found for term in ("", "invoice", "a.c")]
    assert found == [0, 0, 1]

    document.encrypt(out, "password")
    with pytest.raises(tavorine.TavorineError, match="already encrypted"):
        document.redact_text("Invoice")
