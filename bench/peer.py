"""Time Tavorine beside python3-fitz, and check how its time and memory grow with a document.

    PYTHONPATH=build/release/python python3 bench/peer.py [ratios] [growth] [single] [memory]
"""

import io
import os
import random
import subprocess
import sys
import tempfile
import time
import zlib
from pathlib import Path

import tavorine

DPI = 150
PREVIEW_DPI = 30
ROUNDS = 5
WORDS = "the of and a to in is that report value figure quarterly measured against between".split()


def stream(data, entries=b""):
    return b"<<%s /Length %d>>\nstream\n%s\nendstream" % (entries, len(data), data)


def document(contents, image=None):
    """A page for each content stream. Given an `image` stream, each page has a copy of its own."""
    objects = [b"<</Type/Catalog /Pages 2 0 R>>", None,
               b"<</Type/Font /Subtype/Type1 /BaseFont/Times-Roman /Encoding/WinAnsiEncoding>>"]
    kids = []
    for content in contents:
        resources = b"/Font<</F 3 0 R>>"
        if image:
            objects.append(image)
            resources += b"/XObject<</I %d 0 R>>" % len(objects)
        objects.append(stream(zlib.compress(content), b"/Filter/FlateDecode"))
        objects.append(b"<</Type/Page /Parent 2 0 R /MediaBox[0 0 612 792] /Resources<<%s>> "
                       b"/Contents %d 0 R>>" % (resources, len(objects)))
        kids.append(b"%d 0 R" % len(objects))
    objects[1] = b"<</Type/Pages /Count %d /Kids[%s]>>" % (len(kids), b" ".join(kids))

    file, table = bytearray(b"%PDF-1.7\n"), [b"0000000000 65535 f \n"]
    for number, body in enumerate(objects, 1):
        table.append(b"%010d 00000 n \n" % len(file))
        file += b"%d 0 obj\n%s\nendobj\n" % (number, body)
    return file + (b"xref\n0 %d\n%strailer\n<</Size %d /Root 1 0 R>>\nstartxref\n%d\n%%%%EOF\n"
                   % (len(table), b"".join(table), len(table), len(file)))


def prose(pages, lines=50):
    def page(rng):
        text = ["secret"] + [" ".join(rng.choices(WORDS, k=14)) for _ in range(lines)]
        return f"BT /F 11 Tf 13 TL 60 740 Td {' '.join(f'({t}) Tj T*' for t in text)} ET".encode()

    return document(page(random.Random(seed)) for seed in range(pages))


def drawings(pages, shapes=500):
    def shape(rng):
        x, y = rng.uniform(0, 550), rng.uniform(0, 730)
        points = [f"{x + rng.uniform(0, 60):.2f} {y + rng.uniform(0, 60):.2f}" for _ in range(4)]
        return f"{rng.random():.2f} .5 .5 rg {points[0]} m {' '.join(points[1:])} c b\n"

    rng = random.Random(0)
    return document(["".join(shape(rng) for _ in range(shapes)).encode()] * pages)


def photographs(pages, width=1700, height=2200):
    from PIL import Image

    jpeg = io.BytesIO()
    coarse = Image.frombytes("RGB", (17, 22), random.Random(0).randbytes(17 * 22 * 3))
    coarse.resize((width, height), Image.BICUBIC).save(jpeg, "JPEG")
    image = stream(jpeg.getvalue(), b"/Subtype/Image /Width %d /Height %d /BitsPerComponent 8 "
                                    b"/ColorSpace/DeviceRGB /Filter/DCTDecode" % (width, height))
    return document([b"612 0 0 792 0 0 cm /I Do"] * pages, image)


def render(path, out, dpi=DPI):
    for page in tavorine.Document(path):
        page.render(dpi=dpi).pixels


def preview(path, out):
    render(path, out, PREVIEW_DPI)


def text(path, out):
    for page in tavorine.Document(path):
        page.extract_text()


def save(path, out):
    pdf = tavorine.Document(path)
    pdf.add_annotation(0, "highlight", (20, 20, 60, 40))
    pdf.save(out)


def peer_render(fitz, path, out, dpi=DPI):
    fitz.TOOLS.store_shrink(100)  # its cache of images outlives the document
    for page in fitz.open(path):
        page.get_pixmap(dpi=dpi, alpha=True).samples


def peer_preview(fitz, path, out):
    peer_render(fitz, path, out, PREVIEW_DPI)


def peer_text(fitz, path, out):
    for page in fitz.open(path):
        page.get_text()


def peer_save(fitz, path, out):
    pdf = fitz.open(path)
    page = pdf[0]
    page.add_highlight_annot(fitz.Rect(20, 20, 60, 40))
    pdf.save(out)


def python(*arguments):
    return subprocess.run([sys.executable, *arguments], check=True, stdout=subprocess.PIPE).stdout


def best(call, *arguments):
    """The shortest of several runs, in milliseconds."""
    times = []
    for _ in range(ROUNDS):
        start = time.perf_counter()
        call(*arguments)
        times.append(time.perf_counter() - start)
    return 1000 * min(times)


def ratios(write, out):
    import fitz

    def row(name, ours, theirs):
        print(f"{name:32}{ours:9.2f}{theirs:9.2f}{ours / theirs:7.2f}")

    print(f"{'milliseconds':32}{'ours':>9}{'fitz':>9}{'ratio':>7}")
    for name, ours, theirs, pdf in [
        ("render a note", render, peer_render, prose(1, lines=3)),
        ("render 12 pages of prose", render, peer_render, prose(12)),
        ("render 12 drawings", render, peer_render, drawings(12)),
        ("render 4 photographs", render, peer_render, photographs(4)),
        ("preview 12 pages of prose", preview, peer_preview, prose(12)),
        ("preview 4 photographs", preview, peer_preview, photographs(4)),
        ("text of a note", text, peer_text, prose(1, lines=3)),
        ("text of 100 pages", text, peer_text, prose(100)),
        ("annotate and save a note", save, peer_save, prose(1, lines=3)),
        ("annotate and save 1000 pages", save, peer_save, prose(1000)),
    ]:
        path = write(pdf)
        row(name, best(ours, path, out), best(theirs, fitz, path, out))
    path = write(prose(3000, lines=1))
    row("open 3000 pages", *(best(lambda: len(load(path))) for load in (tavorine.Document, fitz.open)))
    bare = best(python, "-c", "")
    row("import", *(best(python, "-c", f"import {name}") - bare for name in ("tavorine", "fitz")))


def growth(write, out):
    short, long = write(prose(200)), write(prose(2000))
    print(f"{'milliseconds for pages':32}{200:9}{2000:9}{'ratio':>7}")
    for name, call in [
        ("open", tavorine.Document),
        ("text", lambda path: text(path, out)),
        ("search", lambda path: tavorine.Document(path).search("secret")),
        ("replace", lambda path: tavorine.TextEditor(path).replace_text("secret", "public")),
        ("redact", lambda path: tavorine.Document(path).redact_text("secret")),
        ("annotate and save", lambda path: save(path, out)),
        ("validate", tavorine.validate_pdfa),
    ]:
        few, many = best(call, short), best(call, long)
        print(f"{name:32}{few:9.2f}{many:9.2f}{many / few:7.1f}")


def single(write, out):
    """Calls on one page, each time another one."""
    files = [write(prose(pages, lines=5)) for pages in (50, 10000)]
    print(f"{'milliseconds for a page of':32}{50:9}{10000:9}{'ratio':>7}")
    for name, opened, call in [
        ("find", tavorine.TextEditor, lambda e, i: e.find_text("secret", pages=(i + 1, i + 1))),
        ("replace", tavorine.TextEditor, lambda e, i: e.replace_text("secret", "public", pages=(i + 1, i + 1))),
        ("redact, without a match", tavorine.Document, lambda d, i: d.redact_text("absent", page=i)),
        ("redact", tavorine.Document, lambda d, i: d.redact_text("secret", page=i)),
        ("annotate", tavorine.Document, lambda d, i: d.add_annotation(i, "highlight", (20, 20, 60, 40))),
    ]:
        times = []
        for path in files:
            document = opened(path)
            call(document, 0)  # which loads it for editing
            pages = iter(range(1, 1 + ROUNDS))
            times.append(best(lambda: call(document, next(pages))))
        print(f"{name:32}{times[0]:9.3f}{times[1]:9.3f}{times[1] / times[0]:7.1f}")


def print_peaks(path):
    """Runs in a process of its own, whose peak no earlier work has raised."""
    for page in tavorine.Document(path):
        page.render(dpi=DPI).pixels
        page.extract_text()
        if page.index + 1 in (200, 2000):
            peak = Path("/proc/self/status").read_text().split("VmHWM:")[1].split()[0]
            print(f"{int(peak) >> 10:9}", end="")


def memory(write, out):
    print(f"{'peak MiB after pages':32}{200:9}{2000:9}")
    for name, pdf in [("prose", prose(2000)), ("drawings", drawings(2000, shapes=200)),
                      ("photographs", photographs(2000, 600, 800))]:
        print(f"{name:32}{python(__file__, '--peaks', write(pdf)).decode()}")


def main(arguments):
    if arguments[:1] == ["--peaks"]:
        return print_peaks(arguments[1])
    with tempfile.TemporaryDirectory() as folder:
        def write(pdf):
            with tempfile.NamedTemporaryFile(dir=folder, delete=False) as file:
                file.write(pdf)
            return file.name

        for section in (ratios, growth, single, memory):
            if not arguments or section.__name__ in arguments:
                section(write, os.path.join(folder, "out.pdf"))
                print(flush=True)


if __name__ == "__main__":
    main(sys.argv[1:])
