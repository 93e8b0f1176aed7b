from pathlib import Path

import pytest
import tavorine
from pdfs import run, with_text
from tavorine import Document

PLAIN = with_text("confidential")


@pytest.fixture
def locked(write, tmp_path):
    path = str(tmp_path / "locked.pdf")
    run("qpdf", "--encrypt", "user", "owner", "128", "--use-aes=y", "--", write(PLAIN), path)
    return path


def test_other_tools_open_the_copy_with_either_password(out):
    Document(PLAIN).encrypt(out, "üser", "owner")
    assert b"confidential" not in Path(out).read_bytes()
    run("qpdf", "--requires-password", out)
    for password in ("üser", "owner"):
        run("qpdf", "--check", f"--password={password}", out)
    assert "confidential" in run("pdftotext", "-opw", "owner", out, "-")


# The second is one that SASLprep maps to nothing.
@pytest.mark.parametrize("owner", ["", "\u00ad"])
def test_an_empty_owner_password_opens_nothing(owner, out):
    Document(PLAIN).encrypt(out, "secret", owner)
    with pytest.raises(tavorine.TavorineEncryptedError):
        Document(out)
    run("qpdf", "--requires-password", out)


def test_a_document_is_encrypted_once_and_only_on_success(out):
    document = Document(PLAIN)
    with pytest.raises(tavorine.TavorineIoError, match="^No such file"):
        document.encrypt("/no/folder/x", "first")
    document.encrypt(out, "second")
    with pytest.raises(tavorine.TavorineError, match="^encryption failed: .* already encrypted$"):
        document.encrypt(out, "third")
    document.save(out)
    assert Document(out, "second").extract_text(0) == "confidential\n"
    run("qpdf", "--requires-password", out)


def test_decrypting_undoes_qpdf(locked, out):
    with pytest.raises(tavorine.TavorineEncryptedError, match="invalid password for encrypted PDF"):
        tavorine.decrypt_pdf(locked, out, "guess")
    assert not Path(out).exists()

    tavorine.decrypt_pdf(locked, out, "owner")
    assert "File is not encrypted" in run("qpdf", "--check", out)
    Document(locked, "user").decrypt(out, "user")
    assert "confidential" in run("pdftotext", out, "-")


# Two that SASLprep changes, and one whose letter and accent are apart.
@pytest.mark.parametrize("password", ["5 m²", "1½…", "gru\u0308n"])
def test_a_password_that_opens_a_file_decrypts_it(password, write, out):
    prepared, typed = out + ".prepared", out + ".typed"
    Document(PLAIN).encrypt(prepared, password)
    # qpdf prepares no password.
    run("qpdf", "--encrypt", password, password, "256", "--", write(PLAIN), typed)
    for path in (prepared, typed):
        assert Document(path, password).page_count == 1
        tavorine.decrypt_pdf(path, out, password)
        assert Document(out).extract_text(0) == "confidential\n"


def test_only_a_wrong_password_asks_for_another(write, locked, out):
    whole = Path(locked).read_bytes()
    cases = {b"": "invalid PDF: Invalid", whole[:40]: "invalid PDF: Invalid"}
    cases[whole.replace(b"startxref", b"startxxxx")] = "invalid PDF: failed parsing cross reference"
    for file, message in cases.items():
        with pytest.raises(tavorine.TavorineParseError, match="^" + message):
            tavorine.decrypt_pdf(write(file), out, "user")


def test_a_locked_file_is_never_rewritten(locked, out):
    document = Document(locked, "user")
    with pytest.raises(tavorine.TavorineError, match="^failed to load PDF for mutation: invalid"):
        document.encrypt(out, "new")
    document.save(out)
    assert Path(out).read_bytes() == Path(locked).read_bytes()


# Wrong ones: plain, forbidden by SASLprep, beyond Latin-1, not encodable at all, and not text.
@pytest.mark.parametrize("password", ["hunter", "hunter\a", "hunter€", "hunter\ud800", b"hunter"])
def test_a_password_is_never_repeated(password, locked, out, capfd):
    def encrypted():
        document = Document(PLAIN)
        document.encrypt(out, password, password)
        return document, Document(out, password), Document(out, password).metadata

    for call in (
        encrypted,
        lambda: Document(locked, password),
        lambda: Document(PLAIN).encrypt("/no/folder/x", "user", password),
        lambda: tavorine.open_pdf(locked, password=password),
        lambda: tavorine.decrypt_pdf(locked, out, password),
    ):
        try:
            shown = repr(call())
        except Exception as error:
            shown = f"{error} {error!r} {error.__cause__!r} {error.__context__!r}"
        assert "hunter" not in shown
    assert capfd.readouterr() == ("", "")
