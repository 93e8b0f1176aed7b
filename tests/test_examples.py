"""What the documentation shows must run."""

import os
import re
import runpy
import subprocess
import sys
from pathlib import Path

import pytest
import tavorine

ROOT = Path(__file__).resolve().parent.parent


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
    exec("\n".join(recipes), {})


def test_the_tour_writes_what_it_says(folder):
    written = re.findall(r"wrote (\S+)", run_example("tour.py"))
    assert written and all(map(os.path.getsize, written))


def test_a_bad_file_does_not_stop_the_batch(folder):
    Path("bad.pdf").write_bytes(b"junk")
    assert "bad.pdf: invalid PDF" in run_example("batch.py", ".", "out")
    assert sorted(os.listdir("out")) == ["invoice.png", "invoice.txt"]
