"""A page looks the same whatever was drawn before it, and on however many threads."""

import io
import multiprocessing
import os
import resource
import zlib
from concurrent.futures import ProcessPoolExecutor
from itertools import permutations

from PIL import Image, ImageChops
from pdfs import Builder, with_text
from tavorine import Document

BLACK, WHITE, RED, BLUE = (0, 0, 0), (255, 255, 255), (255, 0, 0), (0, 0, 255)


def with_borrowed_names():
    """Three pages that share a glyph, a pattern and a soft mask. These have no resources, so what
    they call /G and /C depends on the form that uses them."""
    pdf = Builder()
    glyph = pdf.add_stream("8 0 0 0 8 8 d1 /G Do")
    font = pdf.add(
        "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 8 8] /FontMatrix [.125 0 0 .125 0 0]"
        f" /Encoding << /Differences [97 /a] >> /CharProcs << /a {glyph} >>"
        " /FirstChar 97 /LastChar 97 /Widths [8] >>"
    )
    pattern = pdf.add_stream(
        "/C cs 1 scn 0 0 4 4 re f",
        "/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 4 4] /XStep 4 /YStep 4",
    )
    mask = pdf.add_stream(
        "1 g 10 0 0 10 0 40 cm /G Do",
        "/Subtype /Form /BBox [0 0 200 200] /Group << /S /Transparency /CS /DeviceGray >>",
    )
    forms = []
    for half, colour in (("0 0 4 8", "1 0 0"), ("4 0 4 8", "0 0 1")):
        g = pdf.add_stream(f"{half} re f", "/Subtype /Form /BBox [0 0 8 8]")
        tint = f"<< /FunctionType 2 /Domain [0 1] /C0 [1 1 1] /C1 [{colour}] /N 1 >>"
        forms.append(
            pdf.add_stream(
                "BT /T 80 Tf 0 120 Td (a) Tj ET /Pattern cs /P scn 0 0 80 40 re f"
                " 0 g /M gs 0 40 80 80 re f",
                f"/Subtype /Form /BBox [0 0 200 200] /Resources << /XObject << /G {g} >>"
                f" /ColorSpace << /C [/Separation /Ink /DeviceRGB {tint}] >>"
                f" /Font << /T {font} >> /Pattern << /P {pattern} >>"
                f" /ExtGState << /M << /SMask << /S /Luminosity /G {mask} >> >> >> >>",
            )
        )
    for content in ("/Left Do /Right Do", "/Left Do", "/Right Do"):
        pdf.add_page(content, f"/XObject << /Left {forms[0]} /Right {forms[1]} >>")
    return pdf.build()


def test_names_mean_what_they_do_where_they_are_used():
    def look(page):
        image = page.render(72).to_pil().convert("RGB")
        return [[image.getpixel((x, 200 - y)) for x in (20, 60)] for y in (160, 80, 20)]

    left, right = [BLACK, WHITE], [WHITE, BLACK]
    expected = [
        [[BLACK] * 2, [BLACK] * 2, [BLUE] * 2],
        [left, left, [RED] * 2],
        [right, right, [BLUE] * 2],
    ]
    for order in permutations(range(3)):
        document = Document(with_borrowed_names())
        for number in order:
            assert look(document[number]) == expected[number], (order, number)


def render_in(order):
    document = Document(with_borrowed_names())
    pixels = {number: document[number].render().pixels for number in order}
    in_turn = tuple(pixels[number] for number in sorted(order))
    assert tuple(image.pixels for image in Document(with_borrowed_names()).render_all()) == in_turn
    return in_turn


def on_threads(count, monkeypatch, task, *arguments):
    """PDF_RENDER_THREADS is read once in each process."""
    monkeypatch.setenv("PDF_RENDER_THREADS", str(count))
    with ProcessPoolExecutor(1, multiprocessing.get_context("spawn")) as pool:
        return pool.submit(task, *arguments).result()


def test_order_and_threads_change_no_pixel(monkeypatch):
    orders = enumerate(permutations(range(3)))
    assert len({on_threads(count, monkeypatch, render_in, order) for count, order in orders}) == 1


def threads_started(document):
    before = len(os.listdir("/proc/self/task"))
    Document(document).render_all(300)
    assert Document(document).search("b") == [1]
    return len(os.listdir("/proc/self/task")) - before


def test_a_whole_document_takes_no_more_threads_than_a_page(monkeypatch):
    for count, most in (0, 0), (1, 0), (3, 2):
        assert on_threads(count, monkeypatch, threads_started, with_text(*"abcdefgh")) <= most


def peak_memory_alone_and_at_once(document):
    def peak():
        return resource.getrusage(resource.RUSAGE_SELF).ru_maxrss

    for page in Document(document):
        page.render(9)
    alone = peak()
    Document(document).render_all(9)
    return alone, peak()


def test_pages_with_large_pictures_do_not_add_up_in_memory(monkeypatch):
    pdf = Builder()
    picture = zlib.compress(bytes(100_000_000))
    for _ in range(8):
        image = pdf.add_stream(
            picture,
            "/Subtype /Image /Width 10000 /Height 10000 /BitsPerComponent 8 /ColorSpace /DeviceGray"
            " /Filter /FlateDecode",
        )
        pdf.add_page("200 0 0 200 0 0 cm /I Do", f"/XObject << /I {image} >>")
    alone, at_once = on_threads(8, monkeypatch, peak_memory_alone_and_at_once, pdf.build())
    assert at_once < 1.5 * alone


def with_photograph(is_masked=False):
    """One page, which shows a JPEG with an edge in it in every colour channel."""
    pdf = Builder()
    photograph = Image.new("RGB", (400, 400), (250, 40, 10))
    photograph.paste((0, 0, 0), (0, 0, 180, 400))
    data = io.BytesIO()
    photograph.save(data, "JPEG", quality=95, subsampling=0)
    entries = "/Subtype /Image /Width 400 /Height 400 /BitsPerComponent 8"
    mask = ""
    if is_masked:
        hidden = bytes([0] * 180 + [255] * 220) * 400
        mask = "/SMask " + pdf.add_stream(
            zlib.compress(hidden), f"{entries} /ColorSpace /DeviceGray /Filter /FlateDecode"
        )
    image = pdf.add_stream(
        data.getvalue(), f"{entries} /ColorSpace /DeviceRGB /Filter /DCTDecode {mask}"
    )
    pdf.add_page("200 0 0 200 0 0 cm /I Do", f"/XObject << /I {image} >>")
    return pdf.build(), photograph


def test_a_preview_leaves_the_photograph_sharp():
    file, photograph = with_photograph()
    document = Document(file)
    preview = document[0].render(dpi=18).to_pil().convert("RGB")
    expected = photograph.resize((50, 50), Image.Resampling.BOX)
    assert max(high for _, high in ImageChops.difference(preview, expected).getextrema()) < 12

    full = document[0].render(dpi=144)
    assert full.pixels == Document(file)[0].render(dpi=144).pixels
    assert full.to_pil().getpixel((170, 200)) == (*BLACK, 255)


def test_a_preview_shows_nothing_of_what_a_mask_hides():
    preview = Document(with_photograph(is_masked=True)[0])[0].render(dpi=18).to_pil()
    # The edge lies in the middle of this pixel.
    assert all(preview.getpixel((22, y))[0] > 245 for y in range(50))
