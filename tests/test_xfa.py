import pytest
from pdfs import Builder, show
from tavorine import Document, TavorinePageRangeError

BLUE_PAGE = """<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><template><subform layout="tb">
  <pageSet><pageArea><medium short="30pt" long="40pt"/></pageArea></pageSet>
  <draw w="30pt" h="40pt"><value><text>.</text></value>
    <border><fill><color value="0,0,255"/></fill></border></draw>
</subform></template></xdp:xdp>"""


RED = "1 0 0 rg 0 0 200 200 re f"
GREEN = "0 1 0 rg 0 0 200 200 re f"


def form(xdp, entries="/NeedsRendering true", pages=(RED,), page_entries=""):
    """A dynamic form, by default, whose stored page is red."""
    pdf = Builder()
    for content in pages:
        pdf.add_page(content, entries=page_entries)
    pdf.catalog = f"{entries} /AcroForm << /XFA {pdf.add_stream(xdp)} >>"
    return Document(pdf.build())


def look(image):
    return image.width, image.to_pil().getpixel((20, 20))[:3]


def test_only_render_shows_the_form():
    document = form(BLUE_PAGE)
    assert look(document[0].render(72)) == look(document[0].render(72)) == (30, (0, 0, 255))
    assert look(document.render_all(72)[0]) == look(document[0].thumbnail(200)) == (200, (255, 0, 0))


def test_a_form_that_needs_a_password_is_drawn(tmp_path):
    path = str(tmp_path / "locked.pdf")
    form(BLUE_PAGE).encrypt(path, "secret")
    assert look(Document(path, "secret")[0].render(72)) == (30, (0, 0, 255))


NOTICE = show("Please wait...")
REQUIRED = "<dynamicRender>required</dynamicRender>"
CLIENT = "<renderPolicy>client</renderPolicy>"


def with_config(config):
    return BLUE_PAGE.replace("<template>", f"<config><present>{config}</present></config><template>")


@pytest.mark.parametrize("entries, config, page, width", [
    ("/NeedsRendering true", "", RED, 30),
    ("", REQUIRED, NOTICE, 30),
    ("", "<dynamicRender>forbidden</dynamicRender>", NOTICE, 200),
    ("", CLIENT, NOTICE, 30),
    ("/NeedsRendering false", CLIENT, NOTICE, 200),
])
def test_a_form_is_drawn_anew_only_if_its_file_says_so(entries, config, page, width):
    assert form(with_config(config), entries, [page])[0].render(72).width == width


@pytest.mark.parametrize("pages, fields, width", [
    ([NOTICE], "[0 0 0 0]", 30),
    ([NOTICE], "[9 9 50 20]", 200),
    ([NOTICE, NOTICE, ""], "", 30),
    ([NOTICE, show("Page 2")], "", 200),
    ([NOTICE + "20 90 m 180 90 l S"], "", 200),
    ([NOTICE + "BI /W 1 /H 1 /BPC 8 /CS /G ID x EI"], "", 200),
    ([""], "", 200),
])
def test_stored_pages_show_themselves_unless_they_are_a_notice(pages, fields, width):
    widget = f"/Annots [<< /Subtype /Widget /FT /Tx /Rect {fields} >>]" if fields else ""
    assert form(with_config(REQUIRED), "", pages, widget)[0].render(72).width == width


def test_a_redacted_page_shows_itself(tmp_path):
    document = form(with_config(REQUIRED), "", [NOTICE])
    document.redact_text("wait")
    document.save(str(tmp_path / "redacted.pdf"))
    assert Document(str(tmp_path / "redacted.pdf"))[0].render(72).width == 200


def test_a_page_of_another_file_shows_itself():
    box = BLUE_PAGE[BLUE_PAGE.index("<draw"):BLUE_PAGE.index("</subform>")]
    document = form(BLUE_PAGE.replace(box, 4 * box), pages=[RED, RED, GREEN, "", GREEN, ""])
    assert [document[i].render(72).width for i in range(5)] == [30, 30, 200, 30, 200]
    with pytest.raises(TavorinePageRangeError):
        document[5].render(72)


def test_a_broken_form_shows_its_stored_page_and_says_why(capfd):
    assert look(form(BLUE_PAGE.replace("</value>", "</valve>"))[0].render(72)) == (200, (255, 0, 0))
    assert capfd.readouterr().err.startswith('XFA flatten failed: ParseFailed("template XML parse error')
