import inspect
import os
import pickle
import subprocess
import sys

import pytest
import tavorine
from pdfs import run, with_text
from tavorine import Document, _native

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


def test_notes_tell_what_a_message_does_not(write, out):
    plain, broken, missing = write(with_text("plain")), write(b"no PDF"), "/no/folder/x"
    Document(plain).encrypt(out, "secret")
    no_file = "No such file or directory (os error 2)"
    wrong_password = "invalid password for encrypted PDF"
    decrypt_first = "The file needs a password: decrypt it first, for instance with decrypt_pdf."
    no_password = "The file needs a password: pass it as the second argument."
    wrong = "The password, which is the second argument, is wrong. An owner's may still work in decrypt_pdf."
    locked = "PDF is encrypted: PasswordProtected"
    for call, exception, message, notes in [
        (lambda: Document(plain).save(missing), tavorine.TavorineIoError, no_file, [missing]),
        (lambda: tavorine.validate_pdfa(missing), tavorine.TavorineIoError, no_file, [missing]),
        (lambda: tavorine.validate_pdfa(broken), tavorine.TavorineParseError, "invalid PDF: Invalid", [broken]),
        (
            lambda: tavorine.validate_pdfa(out),
            tavorine.TavorineParseError,
            "invalid PDF: Decryption(PasswordProtected)",
            [out, decrypt_first],
        ),
        (lambda: Document(out), tavorine.TavorineEncryptedError, locked, [no_password]),
        (lambda: tavorine.open_pdf(out, "x"), tavorine.TavorineEncryptedError, locked, [wrong]),
        (lambda: tavorine.merge_pdfs([plain, missing], out), tavorine.TavorineError, f"IO error: {no_file}", [missing]),
        (
            lambda: tavorine.merge_pdfs([plain, out], missing),
            tavorine.TavorineError,
            f"PDF error: {wrong_password}",
            [out, decrypt_first],
        ),
        (
            lambda: Document(out, "secret").redact_text("plain"),
            tavorine.TavorineError,
            f"failed to load PDF for mutation: {wrong_password}",
            [decrypt_first],
        ),
        (lambda: tavorine.TextEditor(out), RuntimeError, "Decryption failed: wrong password", [decrypt_first]),
    ]:
        with pytest.raises(exception) as raised:
            call()
        assert str(raised.value) == message
        assert [note.removeprefix("File: ") for note in raised.value.__notes__] == notes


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
