"""A small invoice, written as raw PDF, for the tour to work on."""

import math

ITEMS = [("Survey of the north field", 480), ("Soil samples, 12", 216), ("Report and maps", 350)]


def text(x, y, words, size=11, font="Sans"):
    return f"BT /{font} {size} Tf {x} {y} Td ({words}) Tj ET\n"


def rosette(x, y, radius):
    """Six translucent petals."""
    petals = ""
    for turn in range(6):
        sin, cos = math.sin(turn * math.pi / 3), math.cos(turn * math.pi / 3)
        matrix = " ".join(f"{radius * n:.3f}" for n in (cos, sin, -sin, cos))
        petals += f"q {matrix} {x} {y} cm 0 0 m .7 .3 .5 1 0 1 c -.5 1 -.7 .3 0 0 c f Q\n"
    return f"q /Glass gs 1 g\n{petals}Q\n"


def content():
    page = "q 0 220 420 78 re W n /Dusk sh Q\n" + rosette(368, 259, 28)
    page += "1 g " + text(28, 258, "Invoice 2041", 24, "Bold")
    page += text(28, 238, "Hedgerow Surveying, 14 Mill Lane", 10)
    page += "0.15 g " + text(28, 190, "Billed to Ada Quill, account 7731-0042", 12, "Serif")
    for row, (item, price) in enumerate(ITEMS):
        y = 156 - 22 * row
        page += text(28, y, item) + text(352, y, f"\\200 {price}")
        page += f"0.8 G 0.5 w 28 {y - 7} m 392 {y - 7} l S\n"
    total = sum(price for _, price in ITEMS)
    page += text(28, 86, "Total, due in March", font="Bold")
    page += text(346, 86, f"\\200 {total}", font="Bold")
    return page + text(28, 36, "Approved by", 10) + "0.5 G [2 2] 0 d 94 32 m 260 32 l S\n"


def font(name):
    return f"<< /Type /Font /Subtype /Type1 /BaseFont /{name} /Encoding /WinAnsiEncoding >>"


def invoice():
    """The bytes of the file: one page, with a form field named "approver"."""
    drawing = content()
    fonts = f"/Sans {font('Helvetica')} /Bold {font('Helvetica-Bold')} /Serif {font('Times-Roman')}"
    objects = [
        f"<< /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [5 0 R] /DR << /Font << {fonts} >> >>"
        " >> >>",
        "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
        "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 420 298] /Contents 4 0 R /Annots [5 0 R]"
        f" /Resources << /Font << {fonts} >> /ExtGState << /Glass << /ca 0.45 >> >>"
        " /Shading << /Dusk << /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 420 0] /Function"
        " << /FunctionType 2 /Domain [0 1] /N 1 /C0 [.09 .25 .45] /C1 [.15 .6 .55] >> >> >> >> >>",
        f"<< /Length {len(drawing)} >>\nstream\n{drawing}\nendstream",
        "<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /T (approver) /Rect [94 32 260 48]"
        " /DA (/Sans 11 Tf 0 g) >>",
        "<< /Title (Invoice 2041) /Author (Hedgerow Surveying) >>",
    ]
    file, table = "%PDF-1.7\n", f"xref\n0 {len(objects) + 1}\n0000000000 65535 f \n"
    for number, body in enumerate(objects, 1):
        table += f"{len(file):010} 00000 n \n"
        file += f"{number} 0 obj\n{body}\nendobj\n"
    trailer = f"trailer\n<< /Size {len(objects) + 1} /Root 1 0 R /Info 6 0 R >>\n"
    return f"{file}{table}{trailer}startxref\n{len(file)}\n%%EOF\n".encode("ascii")
