"""Small PDF files, written without the module, and the independent tools that judge its output."""

import subprocess

HELVETICA = "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>"


class Builder:
    """Object 1 is the catalog and object 2 the page tree. `add` returns a reference."""

    def __init__(self, catalog="", trailer="", tree=""):
        self.catalog, self.trailer, self.tree = catalog, trailer, tree
        self.objects, self.pages = [], []

    def next_reference(self, ahead=0):
        return f"{len(self.objects) + 3 + ahead} 0 R"

    def add(self, text):
        reference = self.next_reference()
        self.objects.append(text.encode("latin-1") if isinstance(text, str) else text)
        return reference

    def add_stream(self, data, entries=""):
        data = data.encode("latin-1") if isinstance(data, str) else data
        head = f"<< {entries} /Length {len(data)} >>\nstream\n".encode("latin-1")
        return self.add(head + data + b"\nendstream")

    def add_page(self, content="", resources="", entries=""):
        """/F1 is Helvetica, and the page is 200 points square unless `entries` say otherwise."""
        contents = self.add_stream(content)
        self.pages.append(
            self.add(
                f"<< /Type /Page /Parent 2 0 R /Contents {contents} {entries}"
                f" /Resources << /Font << /F1 {HELVETICA} >> {resources} >> >>"
            )
        )
        return self.pages[-1]

    def build(self):
        catalog = f"<< /Type /Catalog /Pages 2 0 R {self.catalog} >>"
        tree = (
            f"<< /Type /Pages /MediaBox [0 0 200 200] /Count {len(self.pages)}"
            f" /Kids [{' '.join(self.pages)}] {self.tree} >>"
        )
        objects = [catalog.encode("latin-1"), tree.encode(), *self.objects]
        file = bytearray(b"%PDF-1.7\n%\xe2\xe3\xcf\xd3\n")
        table = [f"xref\n0 {len(objects) + 1}\n0000000000 65535 f \n"]
        for number, body in enumerate(objects, 1):
            table.append(f"{len(file):010} 00000 n \n")
            file += b"%d 0 obj\n%s\nendobj\n" % (number, body)
        table.append(f"trailer\n<< /Size {len(objects) + 1} /Root 1 0 R {self.trailer} >>\n")
        table.append(f"startxref\n{len(file)}\n%%EOF\n")
        return bytes(file) + "".join(table).encode("latin-1")


def show(text, x=20, y=100):
    return f"BT /F1 12 Tf {x} {y} Td ({text}) Tj ET\n"


def with_text(*pages):
    """A file with one line of text on each page."""
    pdf = Builder()
    for text in pages:
        pdf.add_page(show(text))
    return pdf.build()


def run(*command):
    """The output of a tool, which must succeed without warnings."""
    return subprocess.run(command, check=True, capture_output=True, encoding="latin-1").stdout
