"""The module inside a server: forked, on many threads and small stacks, and on a full disk."""

import contextlib
import multiprocessing
import os
import re
import resource
import signal
import struct
import subprocess
import sys
import threading
import zlib
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

import nested
import pytest
import tavorine
from pdfs import Builder, show, with_text
from tavorine import Document, TextEditor
from test_xfa import BLUE_PAGE, form

# The frames of a sanitizer's build are several times as large.
SMALL_STACK = (4096 if "libasan" in os.environ.get("LD_PRELOAD", "") else 512) << 10


def megabytes():
    """The memory that this process holds."""
    return int(Path("/proc/self/statm").read_text().split()[1]) * resource.getpagesize() >> 20


def in_child(task):
    """Runs `task` after a fork, so that a crash or a deadlock fails one test only."""
    child = multiprocessing.get_context("fork").Process(target=task)
    child.start()
    child.join(300)
    child.kill()
    assert child.exitcode == 0


def busy_file():
    """Enough objects and enough drawing for loading and rendering to use the worker threads."""
    pdf = Builder()
    curves = (f"0.{i % 7} G 0 {i % 200} m 90 0 110 200 200 {i % 190} c S " for i in range(600))
    drawing = "".join(curves) + show("secret")
    for _ in range(3):
        pdf.add_page(drawing)
    for number in range(20_000):
        pdf.add(str(number))
    return pdf.build()


def work(file, opened):
    editor = TextEditor.from_bytes(file)
    editor.replace_text("secret", "public")
    pictures = [document[0].render(300).pixels for document in (opened, Document(file))]
    pictures += [image.pixels for image in opened.render_all(72)]
    return pictures, opened.search("secret"), editor.to_bytes()


def test_a_forked_child_works_as_its_parent_did():
    file = busy_file()
    opened = Document(file)
    expected = work(file, opened)

    def repeat():
        assert work(file, opened) == expected

    in_child(repeat)
    repeat()


def test_a_script_can_end_while_threads_start():
    """Some of these would crash, each time others."""
    script = f"import tavorine; tavorine.Document({with_text('a')!r})[0].render(dpi=300)"
    command = [sys.executable, "-B", "-c", script]
    environment = os.environ | {"PDF_RENDER_THREADS": "32"}
    with ThreadPoolExecutor(16) as pool:
        ends = list(pool.map(lambda _: subprocess.run(command, env=environment).returncode, range(150)))
    assert set(ends) == {0}


# The main thread ends while a daemon thread is in the call below, which runs `stay` on its way.
ENDING = """
import threading, time
import PIL.Image, tavorine

inside = threading.Event()

def stay(*_):
    inside.set()
    while True:
        time.sleep(0)

class Items(list):
    __iter__ = stay

class Iterator:
    __next__ = lambda self: None
    __del__ = stay

class Finalized(list):
    __iter__ = lambda self: Iterator()

class LastToGo:  # gives the thread time to ask for the lock of an interpreter that is ending
    def __del__(self, sleep=time.sleep):
        sleep(0.2)

last = LastToGo()
image = tavorine.Document({file!r})[0].render()
PIL.Image.Image.save = stay
threading.Thread(target=lambda: {call}, daemon=True).start()
inside.wait()
"""


@pytest.mark.parametrize(
    "call",
    ["image.save('')", "tavorine.Document(Items())", "tavorine.merge_pdfs(Finalized(), '')"],
)
def test_a_program_can_end_while_a_daemon_thread_is_in_a_call(call):
    script = ENDING.format(file=with_text("a"), call=call)
    assert subprocess.run([sys.executable, "-B", "-c", script], timeout=60).returncode == 0


def test_a_program_can_wait_for_a_signal_after_drawing():
    def wait():
        Document(with_text("a"))[0].render(300)
        signal.pthread_sigmask(signal.SIG_BLOCK, {signal.SIGTERM})
        os.kill(os.getpid(), signal.SIGTERM)
        assert signal.sigwait({signal.SIGTERM}) == signal.SIGTERM

    in_child(wait)


def test_search_comes_to_an_end_in_a_run_of_control_characters():
    pdf = Builder()
    pdf.add_page(f"/Span << /ActualText <FEFF{'001F' * 2_000_000}> >> BDC {show('a')} EMC")
    in_child(lambda: Document(pdf.build()).search("b"))


def test_threads_share_a_document():
    file = busy_file()
    opened = Document(file)
    with ThreadPoolExecutor(4) as threads:
        results = list(threads.map(work, [file] * 4, [opened] * 4))
    expected = work(file, Document(file))
    assert all(result == expected for result in results)


@contextlib.contextmanager
def refusal_allowed():
    """A call may refuse a file, but not trip over it."""
    try:
        yield
    except (tavorine.TavorineError, RuntimeError) as error:
        assert "internal fault" not in str(error)


def entry_points(path, out):
    def fill(document):
        for field in document.get_form_fields():
            document.set_form_field(field.name, "b")
        document.add_annotation(0, "highlight", (0, 0, 9, 9))
        document.encrypt(out, "password")
        tavorine.decrypt_pdf(out, out, "password")

    def redact(document):
        document.redact_text("secret")
        document.save(out)

    def replace(editor):
        editor.replace_text("secret", "public", commit_policy="best_effort")
        editor.to_bytes()

    return [
        lambda: Document(path)[0].render(72),
        lambda: Document(path).render_all(36),
        lambda: Document(path)[0].extract_text_blocks(),
        lambda: Document(path).search("secret"),
        lambda: repr(Document(path).bookmarks),
        lambda: Document(path).get_annotations(0),
        lambda: Document(path).validate_signatures(),
        lambda: fill(Document(path)),
        lambda: redact(Document(path)),
        lambda: replace(TextEditor(path)),
        lambda: tavorine.merge_pdfs([path, path], out),
        lambda: tavorine.validate_pdfa(path),
    ]


@pytest.mark.parametrize("name", nested.FILES)
def test_nesting_fits_a_small_stack(name, write, out):
    path = write(nested.build(name))

    def call_all():
        threading.stack_size(SMALL_STACK)
        with ThreadPoolExecutor(1) as thread:
            for call in entry_points(path, out):
                with refusal_allowed():
                    thread.submit(call).result()

    in_child(call_all)


@pytest.mark.skipif("libasan" in os.environ.get("LD_PRELOAD", ""), reason="ASan maps terabytes")
@pytest.mark.parametrize("limit", [resource.RLIMIT_AS, resource.RLIMIT_DATA])
def test_running_out_of_memory_raises(limit, write, out):
    path = write(busy_file())
    figures = Path("/proc/self/status")
    name = {resource.RLIMIT_AS: "VmSize:", resource.RLIMIT_DATA: "VmData:"}[limit]

    def call_with(more, call):
        held = int(figures.read_text().split(name)[1].split()[0]) << 10
        resource.setrlimit(limit, (held + more, resource.RLIM_INFINITY))
        with contextlib.suppress(MemoryError):
            call()

    for call in entry_points(path, out):
        for more in [0, *(1 << shift for shift in range(17, 28, 2))]:
            in_child(lambda: call_with(more, call))


def changed(path):
    document = Document(path)
    document.redact_text("secret")
    return document


# The engine limits the first. The others rely on the binding, as all other calls do.
MULTIPLIED = {
    "extract_text": lambda document: document.extract_text(0),
    "get_annotations": lambda document: document.get_annotations(0),
    "get_form_fields": lambda document: document.get_form_fields(),
}


@pytest.mark.parametrize("name", MULTIPLIED)
def test_a_call_that_multiplies_its_work_is_refused(name):
    pdf = Builder()
    widget = pdf.add(f"<< /Subtype /Widget /FT /Tx /V ({'x' * 500_000}) >>")
    pdf.add_page(entries=f"/Annots [{f'{widget} ' * 20_000}]")
    pdf.add_page(show("sound"))
    options = pdf.add(f"[{'0 ' * 100_000}]")
    fields = [pdf.add(f"<< /FT /Ch /T (f) /Opt {options} >>") for _ in range(200)]
    pdf.catalog = f"/AcroForm << /Fields [{' '.join(fields)}] >>"
    document = Document(pdf.build())
    with pytest.raises(tavorine.TavorineLimitError, match="far more work"):
        MULTIPLIED[name](document)
    assert document[1].extract_text() == "sound\n"


@pytest.mark.parametrize("megabytes", [40, 120])
def test_a_form_is_drawn_or_raises_when_memory_runs_out(megabytes):
    """There is first no room for a thread, and then none for the form."""
    rows = "<subform name='r'><occur min='150000'/></subform><draw w="
    document = form(BLUE_PAGE.replace("<draw w=", rows))

    def limited():
        used = int(Path("/proc/self/statm").read_text().split()[0]) * resource.getpagesize()
        resource.setrlimit(resource.RLIMIT_AS, (used + (megabytes << 20),) * 2)
        with pytest.raises(MemoryError):
            document[0].render(72)

    in_child(limited)


@pytest.mark.skipif("libasan" in os.environ.get("LD_PRELOAD", ""), reason="ASan keeps freed memory")
def test_long_names_of_fields_are_held_once():
    """Hundreds of fields can have a long name in common, of which each holds a copy."""
    pdf = Builder()
    kids = " ".join(pdf.add(f"<< /T ({i}) /FT /Tx /Rect [0 0 9 9] >>") for i in range(200))
    parent = pdf.add(f"<< /T ({'x' * 1_000_000}) /Kids [{kids}] >>")
    pdf.catalog = f"/AcroForm << /Fields [{parent}] >>"
    pdf.add_page()
    document = Document(pdf.build())

    def limited():
        used = int(Path("/proc/self/statm").read_text().split()[0]) * resource.getpagesize()
        resource.setrlimit(resource.RLIMIT_AS, (used + (300 << 20),) * 2)
        assert not document.set_form_field("none", "x")

    in_child(limited)


SAVES = {
    "unchanged": lambda path, target: Document(path).save(target),
    "changed": lambda path, target: changed(path).save(target),
    "encrypt": lambda path, target: Document(path).encrypt(target, "password"),
    "decrypt": lambda path, target: tavorine.decrypt_pdf(path, target, ""),
    "merge": lambda path, target: tavorine.merge_pdfs([path, path], target),
}


def fails_midway(save, exception):
    def limited():
        resource.setrlimit(resource.RLIMIT_FSIZE, (100, 100))
        with pytest.raises(exception, match="File too large"):
            save()

    in_child(limited)


@pytest.mark.parametrize("name", SAVES)
def test_a_save_that_fails_midway_leaves_the_old_file(name, write, tmp_path):
    path, target = write(with_text("secret")), write(b"old")
    fails_midway(lambda: SAVES[name](path, target), tavorine.TavorineError)
    assert Path(target).read_bytes() == b"old"
    assert sorted(map(str, tmp_path.iterdir())) == [path, target]


def with_packed_title(filter_name):
    """Its information dictionary, object 6, lies in an object stream."""
    packed = zlib.compress(b"6 0 << /Title (kept) >>")
    bodies = [
        b"<< /Type /Catalog /Pages 2 0 R >>",
        b"<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
        b"<< /Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] >>",
        b"<< /Type /ObjStm /N 1 /First 4 /Filter /%s /Length %d >>\nstream\n%s\nendstream"
        % (filter_name, len(packed), packed),
    ]
    file, rows = b"%PDF-1.7\n", b"\0\0\0\0"
    for number, body in enumerate(bodies, 1):
        rows += struct.pack(">BHB", 1, len(file), 0)
        file += b"%d 0 obj\n%s\nendobj\n" % (number, body)
    rows += struct.pack(">BHBBHB", 1, len(file), 0, 2, 4, 0)
    entries = b"/Type /XRef /Size 7 /W [1 2 1] /Root 1 0 R /Info 6 0 R /Length 28"
    table = b"5 0 obj\n<< %s >>\nstream\n%s\nendstream\nendobj\n" % (entries, rows)
    return file + table + b"startxref\n%d\n%%%%EOF\n" % len(file)


@pytest.mark.parametrize("name", ["changed", "decrypt", "merge"])
def test_a_save_keeps_what_only_the_read_side_can_find(name, write, out):
    for filter_name in (b"FlateDecode", b"Fl"):  # the second one is for inline images
        SAVES[name](write(with_packed_title(filter_name)), out)
        assert Document(out).metadata.title == "kept"

    sound = with_text("first", "third")
    for entry in re.finditer(rb"\d{10}(?= 00000 n)", sound):
        offset = b"%010d" % (int(entry[0]) + 3)
        SAVES[name](write(sound[: entry.start()] + offset + sound[entry.end() :]), out)
        assert [Document(out).extract_text(page) for page in (0, 1)] == ["first\n", "third\n"]


def test_a_malformed_value_costs_no_page(write, out):
    pdf = Builder()
    for value in ("1e-05", "nan", "0,5", "12px", "none", "-1.#INF"):
        pdf.add_page(show("kept"), entries=f"/Bad {value} /CropBox [0 0 {value} 200]")
    changed(write(pdf.build())).save(out)
    assert [page.extract_text() for page in Document(out)] == ["kept\n"] * 6


def test_an_unreadable_page_keeps_its_place(write, out):
    pdf = Builder()
    for text, entries in ("one", ""), ("two", "/MediaBox [0 0"), ("three", ""):
        pdf.add_page(show(text), entries=entries)
    changed(write(pdf.build())).save(out)
    for path in write(pdf.build()), out:
        assert [page.extract_text() for page in Document(path)] == ["one\n", "", "three\n"]


def test_a_page_that_is_none_costs_no_other_its_content(write, out):
    pdf = Builder()
    pdf.add_page(show("one"))
    contents = pdf.add("[3 0 R]")
    pdf.objects[1] = pdf.objects[1].replace(b"/Contents 3 0 R", f"/Contents {contents}".encode())
    pdf.pages += [contents] * 2
    pdf.add_page(show("four"), entries="/Title (a) parenthesis)")
    changed(write(pdf.build())).save(out)
    for path in write(pdf.build()), out:
        assert [page.extract_text() for page in Document(path)] == ["one\n", "", "", "four\n"]


def test_a_picture_that_fails_midway_leaves_the_old_one(tmp_path):
    target = tmp_path / "page.png"
    target.write_bytes(b"old")
    image = Document(with_text("secret"))[0].render()
    fails_midway(lambda: image.save(str(target)), OSError)
    assert target.read_bytes() == b"old"
    assert list(tmp_path.iterdir()) == [target]


def test_the_editor_leaves_no_half_written_file(out):
    fails_midway(lambda: TextEditor.from_bytes(with_text("secret")).save(out), RuntimeError)
    assert not Path(out).exists()


@pytest.mark.skipif("libasan" in os.environ.get("LD_PRELOAD", ""), reason="ASan keeps freed memory")
def test_large_glyphs_are_not_kept_beyond_the_budget():
    pdf = Builder()
    square = pdf.add_stream("0 0 -2 -2 2 2 d1 -2 -2 4 4 re f")
    font = pdf.add(
        "<< /Type /Font /Subtype /Type3 /FontBBox [-2 -2 2 2] /FontMatrix [1 0 0 1 0 0]"
        f" /Encoding << /Differences [0 {'/a ' * 256}] >> /CharProcs << /a {square} >>"
        f" /FirstChar 0 /LastChar 255 /Widths [{'0 ' * 256}] >>"
    )
    form = pdf.add_stream(
        f"BT /T 190 Tf 100 100 Td <{bytes(range(256)).hex()}> Tj ET",
        f"/Subtype /Form /BBox [0 0 200 200] /Resources << /Font << /T {font} >> >>",
    )
    pdf.add_page("/X Do", f"/XObject << /X {form} >>")

    def draw():
        before = megabytes()
        documents = [Document(pdf.build()) for _ in range(2)]
        assert all(document[0].render(72).pixels[:3] == bytes(3) for document in documents)
        # Each of the 256 glyphs takes half a megabyte.
        assert megabytes() - before < 130

    in_child(draw)


@pytest.mark.skipif("libasan" in os.environ.get("LD_PRELOAD", ""), reason="ASan keeps freed memory")
def test_a_search_keeps_nothing_of_the_widths_that_a_document_gives_to_substitutes():
    codes = bytes(range(256))

    def search(first_width):
        pdf = Builder()
        # A soft hyphen counts only if its glyph shows.
        hyphens = f"256 beginbfchar {' '.join(f'<{c:02X}> <00AD>' for c in codes)} endbfchar"
        to_unicode = pdf.add_stream(f"1 begincodespacerange <00> <FF> endcodespacerange {hyphens}")
        fonts = [
            pdf.add(
                f"<< /Type /Font /Subtype /Type1 /BaseFont /Lost /Encoding /WinAnsiEncoding"
                f" /ToUnicode {to_unicode} /FirstChar 0 /LastChar 255 /Widths [{256 * f'{(first_width + i) / 16} '}] >>"
            )
            for i in range(800)
        ]
        shown = " ".join(f"/G{i} 1 Tf 1 0 0 1 0 {i / 8} Tm <{codes.hex()}> Tj" for i in range(len(fonts)))
        named = " ".join(f"/G{i} {font}" for i, font in enumerate(fonts))
        pdf.add_page(f"BT {shown} ET", f"/Font << {named} >>")
        assert Document(pdf.build()).search("secret") == []

    def search_often():
        search(1000)
        before = megabytes()
        for i in range(1, 4):
            search(1000 + 800 * i)
        assert megabytes() - before < 12  # and not 37

    in_child(search_often)
