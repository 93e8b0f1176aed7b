"""What the documentation shows must run."""

import os
import re
import runpy
import subprocess
import sys
from pathlib import Path

import pytest
import tavorine
from pdfs import Builder, run, show

ROOT = Path(__file__).resolve().parent.parent


def claim(pages):
    """A dynamic XFA form that stores only one page."""
    box = '<draw w="200pt" h="150pt"><value><text>Claim</text></value></draw>'
    xdp = f"""<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><template><subform layout="tb">
      <pageSet><pageArea><medium short="200pt" long="200pt"/></pageArea></pageSet>{pages * box}
    </subform></template></xdp:xdp>"""
    pdf = Builder()
    pdf.add_page()
    pdf.catalog = f"/NeedsRendering true /AcroForm << /XFA {pdf.add_stream(xdp)} >>"
    return pdf.build()


@pytest.fixture
def folder(tmp_path, monkeypatch):
    """The working directory, with the sample invoice in it."""
    monkeypatch.setenv("PYTHONPATH", os.path.dirname(os.path.dirname(os.path.abspath(tavorine.__file__))))
    monkeypatch.chdir(tmp_path)
    Path("invoice.pdf").write_bytes(runpy.run_path(str(ROOT / "examples/sample.py"))["invoice"]())
    return tmp_path


def run_example(name, *arguments):
    command = [sys.executable, "-B", ROOT / "examples" / name, *arguments]
    return subprocess.run(command, check=True, stdout=subprocess.PIPE, text=True).stdout


@pytest.mark.parametrize("page", ["README.md", "docs/guide.md"])
def test_the_code_of_a_page(page, folder):
    recipes = re.findall(r"```python\n(.*?)```", (ROOT / page).read_text(encoding="utf-8"), re.DOTALL)
    assert recipes
    Path("recipes.py").write_text("\n".join(recipes), encoding="utf-8")
    checked = subprocess.run(
        [sys.executable, "-B", "-m", "mypy", "--strict", "--cache-dir", os.devnull, "recipes.py"],
        env=os.environ | {"MYPYPATH": os.environ["PYTHONPATH"]},
        stdout=subprocess.PIPE,
        text=True,
    )
    assert checked.returncode == 0, checked.stdout

    names = {}
    exec("\n".join(recipes), names)
    if page == "docs/guide.md":
        for pages in (1, 3, 33):
            Path("claim.pdf").write_bytes(claim(pages))
            assert len(names["draw_form"]("claim.pdf")) == pages


def test_the_tour_writes_what_it_says(folder):
    written = re.findall(r"wrote (\S+)", run_example("tour.py"))
    assert written and all(map(os.path.getsize, written))


def test_the_check_tells_gone_terms_from_those_in_sight(folder):
    pdf = Builder()
    slanted = "BT /F1 12 Tf .87 .5 -.5 .87 60 110 Tm (Osterfeld) Tj ET"
    apart = "BT /F1 12 Tf 20 80 Td [(Hart) -4000 (7731)] TJ ET "
    level = show("Ada") + show("QUILL", y=60) + show("Maria Grace Hopper", y=160) + show("111 Elm", 90, 60)
    level += show("11 ELM", 90, 100)
    lines = show("by Jane", y=188) + show("I Doe", y=174) + show(f"Otto{20 * ' '}", y=140) + show("Moor", y=126)
    pdf.add_page(level + apart + slanted + lines, entries="/Rotate 90 /CropBox [10 50 150 260]")
    Path("open.pdf").write_bytes(pdf.build())
    run("qpdf", "--encrypt", "", "owner", "256", "--modify=none", "--", "open.pdf", "page.pdf")
    document = tavorine.Document("page.pdf")
    for term in ("Ada", "Osterfeld", "Hart 7731", "Maria", "Hopper", "Jane", "Doe", "Otto Moor", "Elm", "11 ELM"):
        document.redact_text(term)
    document.save("redacted.pdf")
    command = [sys.executable, "-B", ROOT / "examples/check_redaction.py", "page.pdf", "redacted.pdf"]
    for terms, is_clean, told in [
        (["Ada"], True, "Ada: gone"),
        (["Osterfeld"], True, "Osterfeld: gone"),
        (["Hart 7731"], True, "Hart 7731: gone"),
        (["Ada", "Quill"], False, "Quill: still on page 1"),
        (["Maria Grace Hopper"], False, "Hopper: still on page 1"),
        (["Jane I Doe"], False, "Doe: still on page 1"),
        (["Otto Moor"], True, "Otto Moor: gone"),
        (["11 Elm"], False, "11 Elm: still on page 1"),
        (["Eve"], False, "Eve: not found in page.pdf"),
    ]:
        checked = subprocess.run([*command, *terms], stdout=subprocess.PIPE, text=True)
        assert (checked.returncode == 0) == is_clean and told in checked.stdout


def test_a_bad_file_does_not_stop_the_batch(folder):
    Path("bad.PDF").write_bytes(b"junk")
    assert "bad.PDF: invalid PDF" in run_example("batch.py", ".", "out")
    assert sorted(os.listdir("out")) == ["invoice.png", "invoice.txt"]
