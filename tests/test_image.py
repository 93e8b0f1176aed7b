import math

import pytest
from pdfs import Builder
from PIL import Image
from tavorine import Document

RED, WHITE = (255, 0, 0, 255), (255, 255, 255, 255)


@pytest.fixture
def page():
    """US Letter, with a red square of one inch in the top left corner."""
    pdf = Builder()
    pdf.add_page("1 0 0 rg 0 720 72 72 re f", entries="/MediaBox [0 0 612 792]")
    return Document(pdf.build())[0]


def test_sizes(page):
    images = [page.render(), page.render(dpi=0), page.render(72, width=100), page.thumbnail()]
    sizes = [(image.width, image.height) for image in images]
    assert sizes == [(1275, 1650), (1, 1), (100, 792), (198, 256)]
    cropped = images[2].to_pil()
    assert (cropped.getpixel((71, 71)), cropped.getpixel((72, 71))) == (RED, WHITE)


@pytest.mark.parametrize("dpi", [-150, math.nan, math.inf, -math.inf, 1e-300, 1e300])
def test_no_resolution_is_refused(dpi, page):
    image = page.render(dpi, width=3, height=2)
    assert (image.width, image.height) == (3, 2)


def test_conversions_agree_with_the_pixels(page, tmp_path):
    image = page.render(dpi=20)
    first, second = image.pixels, image.pixels
    assert first == second and first is not second

    array = image.to_numpy()
    assert array.shape == (220, 170, 4) and not array.flags.writeable
    image.save(str(tmp_path / "page.png"))
    with Image.open(tmp_path / "page.png") as saved:
        assert array.tobytes() == image.to_pil().tobytes() == saved.tobytes() == first


def test_a_translucent_background_keeps_its_colour(page, tmp_path):
    image = page.render(dpi=20, background=[1, 1, 1, 0.5])
    assert tuple(image.pixels[-4:]) == (128, 128, 128, 128)
    assert image.to_pil().getpixel((100, 100)) == (255, 255, 255, 128)

    page.render(dpi=20, background=(0, 0, 0, 0)).save(str(tmp_path / "page.JPG"))
    with Image.open(tmp_path / "page.JPG") as saved:
        assert saved.getpixel((100, 100)) == WHITE[:3]
