"""Files that nest one kind of object as deep as they are asked to. Each page shows a "secret"."""

from pdfs import HELVETICA, Builder, show

FONTS = f"/Font << /F1 {HELVETICA} >>"
FORM = "/Subtype /Form /BBox [0 0 200 200]"
GROUP = "/Group << /S /Transparency /CS /DeviceGray >>"
RAMP = "<< /FunctionType 2 /Domain [0 1] /N 1 >>"
TEXT = show("secret")
FILL = "0 0 9 9 re f\n"

FILES = {}


def nested(*depths):
    """Lists a function that fills a Builder, for depths just inside its limit and far beyond."""

    def enter(fill):
        FILES.update({f"{fill.__name__}-{depth}": (fill, depth) for depth in depths})
        return fill

    return enter


def build(name):
    fill, depth = FILES[name]
    pdf = Builder()
    fill(pdf, depth)
    if not pdf.pages:
        pdf.add_page(TEXT)
    claim_pdfa(pdf)
    return pdf.build()


def chain(pdf, depth, innermost, around):
    """The outermost of `depth` objects, each written by `around` from a reference to the next."""
    reference = pdf.add(innermost)
    for _ in range(depth - 1):
        reference = pdf.add(around(reference))
    return reference


def containers(depth):
    return "[" * depth + "]" * depth, "<< /A " * depth + "0" + " >>" * depth


@nested(250, 20_000)
def objects(pdf, depth):
    array, dictionary = containers(depth)
    pdf.add_page(TEXT, entries=f"/A {pdf.add(array)} /B {pdf.add(dictionary)}")


@nested(250, 20_000)
def page_entries(pdf, depth):
    array, dictionary = containers(depth)
    pdf.add_page(TEXT, f"/Properties {dictionary} /ColorSpace << /C {array} >>")


@nested(60, 250, 20_000)
def operands(pdf, depth):
    array, dictionary = containers(depth)
    image = f"BI /W 1 /H 1 /BPC 8 /CS /G /A {array} ID x EI"
    pdf.add_page(f"{TEXT} /P {dictionary} DP BT {array} TJ ET {image}")


@nested(20_000)
def saved_states(pdf, depth):
    pdf.add_page("q /P BMC 0 0 m 200 9 l 9 200 l W n " * depth + TEXT + "EMC Q " * depth)


@nested(120, 5000)
def references(pdf, depth):
    alias = chain(pdf, depth, "90", lambda inner: inner)
    arrays = chain(pdf, depth, "[]", lambda inner: f"[{inner}]")
    pdf.add_page(TEXT, entries=f"/Rotate {alias} /Annots {arrays}")


def measured(pdf, depth, data, entries=""):
    """A stream whose length is another stream, and so on."""
    length = chain(pdf, depth, "1", lambda inner: f"<< /Length {inner} >>\nstream\nx\nendstream")
    return pdf.add(f"<< {entries} /Length {length} >>\nstream\n{data}\nendstream")


@nested(500, 5000)
def lengths(pdf, depth):
    pdf.add_page(TEXT + "/X Do", f"/XObject << /X {measured(pdf, depth, FILL, FORM)} >>")


def shading(pdf, depth):
    program = "{" + "true {" * 4 * depth + "} if " * 4 * depth + "}"
    calculator = measured(pdf, 500, program, "/FunctionType 4 /Domain [0 1] /Range [0 1]")
    stitching = "/FunctionType 3 /Domain [0 1] /Bounds [] /Encode [0 1]"
    function = chain(pdf, depth, calculator, lambda part: f"<< {stitching} /Functions [{part}] >>")
    axial = f"/ShadingType 2 /ColorSpace /DeviceGray /Coords [0 0 200 0] /Function {function}"
    return f"/Shading << /S << {axial} >> >>"


def core(pdf):
    """Content and resources that take much stack themselves, to be drawn at the deepest level."""
    return f"{TEXT} {FILL} /S sh /P {containers(250)[1]} DP", shading(pdf, 30)


def drawing(pdf, depth, around):
    """`around` wraps content and its resources into an object, and returns those that draw it."""
    content, resources = core(pdf)
    for _ in range(depth):
        content, resources = around(content, resources)
    pdf.add_page(TEXT + content, resources)


def stream(pdf, entries, content, resources):
    return pdf.add_stream(content, f"{entries} /Resources << {FONTS} {resources} >>")


@nested(62, 2000)
def forms(pdf, depth):
    def around(*inner):
        form = stream(pdf, f"{FORM} {GROUP}", *inner)
        return "/G gs /X Do", f"/XObject << /X {form} >> /ExtGState << /G << /ca .99 >> >>"

    drawing(pdf, depth, around)


@nested(62, 2000)
def patterns(pdf, depth):
    tiling = "/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 9 9] /XStep 9 /YStep 9"

    def around(*inner):
        return f"/Pattern cs /P scn {FILL}", f"/Pattern << /P {stream(pdf, tiling, *inner)} >>"

    drawing(pdf, depth, around)


@nested(62, 2000)
def soft_masks(pdf, depth):
    def around(*inner):
        mask = f"<< /S /Alpha /G {stream(pdf, f'{FORM} {GROUP}', *inner)} >>"
        return f"/G gs {FILL}", f"/ExtGState << /G << /SMask {mask} >> >>"

    drawing(pdf, depth, around)


@nested(62, 2000)
def glyphs(pdf, depth):
    def around(content, resources):
        font = pdf.add(
            "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 9 9] /FontMatrix [1 0 0 1 0 0]"
            " /FirstChar 97 /LastChar 97 /Widths [9] /Encoding << /Differences [97 /a] >>"
            f" /CharProcs << /a {pdf.add_stream('9 0 d0 ' + content)} >>"
            f" /Resources << {FONTS} {resources} >> >>"
        )
        return "/G gs BT (a) Tj ET", f"/ExtGState << /G << /Font [{font} 1] >> >>"

    drawing(pdf, depth, around)


@nested(2000)
def image_masks(pdf, depth):
    image = "/Subtype /Image /Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceGray"
    inner = pdf.add_stream("x", image)
    for _ in range(depth):
        inner = pdf.add_stream("x", f"{image} /SMask {inner}")
    pdf.add_page(TEXT + "200 0 0 200 0 0 cm /X Do", f"/XObject << /X {inner} >>")


@nested(30, 2000)
def functions(pdf, depth):
    pdf.add_page("/S sh " + TEXT, shading(pdf, depth))


@nested(30, 2000)
def colour_spaces(pdf, depth):
    spot = indexed = profile = "/DeviceGray"
    for _ in range(depth):
        spot = pdf.add(f"[/Separation /Ink {spot} {RAMP}]")
        indexed = pdf.add(f"[/Indexed {indexed} 0 <00>]")
        profile = pdf.add(f"[/ICCBased {pdf.add_stream('x', f'/N 1 /Alternate {profile}')}]")
    content = "".join(f"/{name} cs 0 scn {FILL}" for name in "ABC")
    pdf.add_page(content + TEXT, f"/ColorSpace << /A {spot} /B {indexed} /C {profile} >>")


def tree(pdf, depth, parent, node):
    """Adds a line of descendants; `node` writes one from its parent and its child."""
    top = pdf.next_reference()
    for _ in range(depth):
        parent = pdf.add(node(parent, pdf.next_reference(1)))
    return top, parent


@nested(250, 5000)
def page_tree(pdf, depth):
    contents = pdf.add_stream(TEXT)
    node = "<< /Type /Pages /Count 1 /Parent {} /Kids [{}] >>"
    top, last = tree(pdf, depth, "2 0 R", node.format)
    pdf.add(f"<< /Type /Page /Parent {last} /Contents {contents} >>")
    pdf.pages, pdf.tree = [top], f"/Resources << {FONTS} >>"


@nested(98, 5000)
def fields(pdf, depth):
    top, last = tree(pdf, depth, "null", lambda up, kid: f"<< /T (a) /Parent {up} /Kids [{kid}] >>")
    widget = pdf.add(f"<< /Subtype /Widget /FT /Tx /Rect [0 0 200 200] /V (a) /Parent {last} >>")
    pdf.add_page(TEXT, entries=f"/Annots [{widget}]")
    pdf.catalog = f"/AcroForm << /Fields [{top}] >>"


@nested(60, 20_000)
def outline(pdf, depth):
    top, _ = tree(pdf, depth, "null", lambda up, kid: f"<< /Title (a) /Parent {up} /First {kid} >>")
    pdf.catalog = f"/Outlines {top}"


@nested(250, 20_000)
def structure(pdf, depth):
    page = pdf.add_page(f"/P << /MCID 0 >> BDC {TEXT} EMC", entries="/StructParents 0")
    top, last = tree(pdf, depth, "null", lambda up, kid: f"<< /S /Div /P {up} /K [{kid}] >>")
    leaf = pdf.add(f"<< /S /P /P {last} /Pg {page} /K 0 /Alt (secret) >>")
    parents = chain(pdf, depth, f"<< /Nums [0 [{leaf}]] >>", lambda kid: f"<< /Kids [{kid}] >>")
    root = pdf.add(f"<< /Type /StructTreeRoot /K {top} /ParentTree {parents} >>")
    pdf.catalog = f"/MarkInfo << /Marked true >> /StructTreeRoot {root}"


@nested(60, 5000)
def catalog_entries(pdf, depth):
    names = chain(pdf, depth, "<< /Names [] >>", lambda kid: f"<< /Kids [{kid}] >>")
    action = chain(pdf, depth, "<< /S /GoTo >>", lambda then: f"<< /S /GoTo /Next {then} >>")
    layer = pdf.add("<< /Type /OCG /Name (a) >>")
    condition = chain(pdf, depth, layer, lambda inner: f"[/Not {inner}]")
    membership = f"<< /Type /OCMD /VE {condition} >>"
    pdf.add_page(f"/OC /L BDC {TEXT} EMC", f"/Properties << /L {membership} >>")
    pdf.catalog = (
        f"/Names << /Dests {names} /EmbeddedFiles {names} >> /PageLabels {names}"
        f" /OpenAction {action} /OCProperties << /OCGs [{layer}] /D << /Order {condition} >> >>"
    )


@nested(240, 20_000)
def xfa(pdf, depth):
    script = "<script>" + "(" * depth + "1" + ")" * depth + "</script>"
    field = f'<field name="a" w="9pt" h="9pt"><calculate>{script}</calculate></field>'
    body = '<subform name="a" layout="tb">' * depth + field + "</subform>" * depth
    data = "<a>" * depth + "1" + "</a>" * depth
    xdp = f"""<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><template><subform layout="tb">
      <pageSet><pageArea><medium short="30pt" long="40pt"/></pageArea></pageSet>{body}
      </subform></template><xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/">
      <xfa:data>{data}</xfa:data></xfa:datasets></xdp:xdp>"""
    pdf.catalog = f"/NeedsRendering true /AcroForm << /XFA {pdf.add_stream(xdp)} >>"


def claim_pdfa(pdf):
    """Makes the validator run all its checks, those of tagged files included."""
    xmp = """<x:xmpmeta xmlns:x="adobe:ns:meta/">
      <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description
      xmlns:pdfaid="http://www.aiim.org/pdfa/ns/id/" pdfaid:part="2" pdfaid:conformance="A"/>
      </rdf:RDF></x:xmpmeta>"""
    pdf.catalog += f" /Metadata {pdf.add_stream(xmp, '/Type /Metadata /Subtype /XML')}"
