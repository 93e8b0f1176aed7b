"""Fax and JBIG2 images, from the file to the rendered page."""

import io
import struct

import pytest
from pdfs import Builder
from PIL import Image, ImageDraw
from tavorine import Document

WIDTH, HEIGHT = 61, 40
GRAY = "/ColorSpace /DeviceGray /BitsPerComponent 1"
FAX = f"/Filter /CCITTFaxDecode /DecodeParms << /K -1 /Columns {WIDTH} /BlackIs1 true >>"


@pytest.fixture
def picture():
    picture = Image.new("1", (WIDTH, HEIGHT), 1)
    ImageDraw.Draw(picture).ellipse((3, 2, 70, 30), fill=0)
    return picture


def group4(picture):
    """The pixels that are set become the black runs."""
    file = io.BytesIO()
    picture.save(file, "TIFF", compression="group4")
    tags = Image.open(file).tag_v2
    (offset,), (size,) = tags[273], tags[279]
    return file.getvalue()[offset : offset + size]


def segment(number, kind, data):
    return struct.pack(">IBBBI", number, kind, 0, 1, len(data)) + data


def rendered(pdf, data, entries):
    image = pdf.add_stream(data, f"/Subtype /Image /Width {WIDTH} /Height {HEIGHT} {entries}")
    pdf.add_page(
        f"{WIDTH} 0 0 {HEIGHT} 0 0 cm /I Do",
        f"/XObject << /I {image} >>",
        f"/MediaBox [0 0 {WIDTH} {HEIGHT}]",
    )
    return Document(pdf.build())[0].render(dpi=72).to_pil().convert("L").tobytes()


@pytest.mark.parametrize("kind", [GRAY, "/ImageMask true"])
def test_fax(picture, kind):
    assert rendered(Builder(), group4(picture), f"{kind} {FAX}") == picture.convert("L").tobytes()


@pytest.mark.parametrize(
    "kind",
    [
        GRAY,
        f"{GRAY} /Decode [1 0]",
        "/ImageMask true",
        "/ImageMask true /Decode [1 0]",
        "/ColorSpace [/Indexed /DeviceGray 1 <FF00>] /BitsPerComponent 1",
    ],
)
def test_what_a_cut_fax_lacks_is_white(picture, kind):
    data = group4(picture)
    whole = rendered(Builder(), data, f"{kind} {FAX}")
    cut = rendered(Builder(), data[: len(data) // 2], f"{kind} {FAX}")
    assert cut[: 5 * WIDTH] == whole[: 5 * WIDTH]
    assert set(cut[HEIGHT // 2 * WIDTH :]) == {255}


def test_jbig2_with_globals(picture):
    page = segment(0, 48, struct.pack(">IIIIBH", WIDTH, HEIGHT, 0, 0, 0, 0))
    region = segment(1, 38, struct.pack(">IIIIBB", WIDTH, HEIGHT, 0, 0, 0, 1) + group4(picture))
    jbig2 = "/Filter /JBIG2Decode /DecodeParms << /JBIG2Globals {} >>".format
    expected = picture.convert("L").tobytes()

    pdf = Builder()
    entries = f"{GRAY} /Decode [1 0] " + jbig2(pdf.add_stream(page))
    assert rendered(pdf, region, entries) == expected

    # Globals that name themselves cannot be decoded, and count as absent.
    pdf = Builder()
    entries = f"{GRAY} /Decode [1 0] " + jbig2(pdf.add_stream(b"", jbig2(pdf.next_reference())))
    assert rendered(pdf, page + region, entries) == expected
