from pdfs import Builder
from tavorine import Document

BLUE_PAGE = """<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><template><subform layout="tb">
  <pageSet><pageArea><medium short="30pt" long="40pt"/></pageArea></pageSet>
  <draw w="30pt" h="40pt"><value><text>.</text></value>
    <border><fill><color value="0,0,255"/></fill></border></draw>
</subform></template></xdp:xdp>"""


def form(xdp):
    """A dynamic form whose stored page is red."""
    pdf = Builder()
    pdf.add_page("1 0 0 rg 0 0 200 200 re f")
    pdf.catalog = f"/NeedsRendering true /AcroForm << /XFA {pdf.add_stream(xdp)} >>"
    return Document(pdf.build())


def look(image):
    return image.width, image.to_pil().getpixel((20, 20))[:3]


def test_only_render_shows_the_form():
    document = form(BLUE_PAGE)
    assert look(document[0].render(72)) == look(document[0].render(72)) == (30, (0, 0, 255))
    assert look(document.render_all(72)[0]) == look(document[0].thumbnail(200)) == (200, (255, 0, 0))


def test_a_broken_form_shows_its_stored_page_and_says_why(capfd):
    assert look(form(BLUE_PAGE.replace("</value>", "</valve>"))[0].render(72)) == (200, (255, 0, 0))
    assert capfd.readouterr().err.startswith('XFA flatten failed: ParseFailed("template XML parse error')
