import inspect
import os
import pickle
import subprocess
import sys

import pytest
import tavorine
from pdfs import run
from tavorine import _native

EXCEPTIONS = ["Parse", "Validation", "Render", "Encrypted", "PageRange", "Io", "Geometry", "Limit"]
NAMES = ["TavorineError", *(f"Tavorine{name}Error" for name in EXCEPTIONS)] + """
    Document Page RenderedImage TextBlock TextSpan DocumentInfo Bookmark PageGeometry
    ComplianceIssue ComplianceReport FormField Annotation RedactReport SignatureResult
    TextEditor
    open_pdf merge_pdfs validate_pdfa decrypt_pdf""".split()


def test_names_and_their_order():
    assert [name for name in vars(_native) if not name.startswith("__")] == NAMES
    assert all(getattr(tavorine, name) is getattr(_native, name) for name in NAMES)
    assert sorted(tavorine.__all__) == sorted(NAMES)


def test_only_the_entry_point_is_exported():
    assert run("nm", "-D", "--defined-only", "-j", _native.__file__).split() == ["PyInit__native"]


@pytest.mark.parametrize("name", EXCEPTIONS)
def test_exceptions_have_one_base_and_survive_pickling(name):
    exception = getattr(tavorine, f"Tavorine{name}Error")
    assert exception.__bases__ == (tavorine.TavorineError,)
    copy = pickle.loads(pickle.dumps(exception("text")))
    assert (type(copy), str(copy)) == (exception, "text")


def test_classes_are_closed():
    with pytest.raises(TypeError):
        type("Subclass", (tavorine.Document,), {})
    with pytest.raises(TypeError):
        tavorine.Page.extra = 1
    with pytest.raises(TypeError):
        tavorine.Page.render(object())


def test_help_shows_signatures():
    assert str(inspect.signature(tavorine.Document)) == "(source, password=None)"
    assert str(inspect.signature(tavorine.Page.thumbnail)) == "(self, /, max_dimension=256)"
    assert tavorine.Document.__doc__.startswith("A PDF document.\n")


def test_the_type_stubs_are_true(tmp_path):
    folder = os.path.dirname(os.path.dirname(os.path.abspath(tavorine.__file__)))
    checked = subprocess.run(
        [sys.executable, "-B", "-m", "mypy.stubtest", "tavorine._native"],
        env=os.environ | {"PYTHONPATH": folder, "MYPYPATH": folder},
        cwd=tmp_path,
        capture_output=True,
        text=True,
    )
    assert checked.returncode == 0, checked.stdout
