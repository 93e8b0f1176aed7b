import re
import zlib
from hashlib import md5
from pathlib import Path

import pytest
import tavorine
from pdfs import Builder, run, show, with_text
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


def test_a_damaged_file_does_not_open_with_its_password(write, locked, out):
    whole = Path(locked).read_bytes()
    for file in (b"", whole[:40], whole.replace(b"startxref", b"startxxxx")):
        with pytest.raises(tavorine.TavorineEncryptedError, match="^failed to open with password: "):
            tavorine.decrypt_pdf(write(file), out, "user")


def test_the_copy_of_a_damaged_file_has_all_its_pages(write, out):
    whole = with_text("first", "second")
    for sound, damaged in ((b"/Kids", b"/Kidz"), (b"6 0 obj", b"6 0 obz")):
        tavorine.decrypt_pdf(write(whole.replace(sound, damaged)), out, "")
        assert Document(out).page_count == 2


def test_a_copy_that_would_lose_a_page_is_refused(write, locked, out):
    single, whole = with_text("only"), with_text("first", "second")
    # The copy has its objects in the order of their numbers, and here the first page has a high one.
    run("qpdf", "--linearize", write(whole), out)
    linearized = Path(out).read_bytes()
    # Without the older table, only the dictionary of the page is left.
    page = b"4 0 obj\n<< /Type /Page /Parent 2 0 R /Contents 3 0 R >>\nendobj\n"
    updated = single + page + (
        b"xref\n4 1\n%010d 00000 n \ntrailer\n<< /Size 5 /Root 1 0 R /Prev %d >>\nstartxref\n%d\n%%%%EOF\n"
        % (len(single), single.rindex(b"xref\n0"), len(single + page))
    )
    # With /Encrypt in the trailer, the password is known however damaged the table is.
    locked = Path(locked).read_bytes()
    number = re.search(rb"/Encrypt (\d+ 0) R", locked)[1]
    encryption = locked.split(b"\n" + number + b" obj\n")[1].split(b"\nendobj")[0]
    locked = locked.replace(number + b" R", encryption)
    for file, sound, damaged, password in [
        (linearized, b"/Kids", b"/Kidz", ""),
        (single, b"4 0 obj", b"4 0 obz", ""),
        (updated, b"/Prev", b"/Prex", ""),
        (whole, b"4 0 obj", b"4 1 obj", ""),
        (whole, b"xref\n0 ", b"xref\n1 ", ""),
        (locked, b"xref\n0 ", b"xref\n1 ", "user"),
        (locked, b"xref\n0 ", b"xref\n1 ", "owner"),
    ]:
        path = write(file.replace(sound, damaged))
        with pytest.raises(tavorine.TavorineEncryptedError, match=" has (0|1|none) of "):
            tavorine.decrypt_pdf(path, path, password)
        assert Path(path).read_bytes() == file.replace(sound, damaged)


def test_a_locked_file_is_never_rewritten(locked, out):
    document = Document(locked, "user")
    with pytest.raises(tavorine.TavorineError, match="^failed to load PDF for mutation: "):
        document.encrypt(out, "new")
    document.save(out)
    assert Path(out).read_bytes() == Path(locked).read_bytes()


def rc4(key, data):
    state, j, result = list(range(256)), 0, bytearray()
    for i in range(256):
        j = (j + state[i] + key[i % len(key)]) % 256
        state[i], state[j] = state[j], state[i]
    j = 0
    for count, byte in enumerate(data, 1):
        i = count % 256
        j = (j + state[i]) % 256
        state[i], state[j] = state[j], state[i]
        result.append(byte ^ state[(state[i] + state[j]) % 256])
    return bytes(result)


def rc4_passes(key, data):
    for i in range(20):
        data = rc4(bytes(byte ^ i for byte in key), data)
    return data


PADDING = bytes.fromhex("28bf4e5e4e758a4164004e56fffa01082e2e00b6d0683e802f0ca9fe6453697a")


def short_key(text, passed_on):
    """A key of 5 bytes. Each round hashes that much of what the one before it gave."""
    key = md5(text).digest()
    for _ in range(50):
        key = md5(key[:passed_on]).digest()
    return key[:5]


def lock(user=b"", owner_value=bytes(32)):
    """The key of a file of revision 3 or 4, and what its Encrypt dictionary and trailer hold."""
    text = (user + PADDING)[:32] + owner_value + b"\xfc\xff\xff\xff" + b"id"
    key = short_key(text, 5)
    check = rc4_passes(key, md5(PADDING + b"id").digest())
    entries = f"/Filter /Standard /Length 40 /P -4 /O <{owner_value.hex()}> /U <{check.hex()}{bytes(16).hex()}>"
    return key, f"/ID [(id) (id)] /Encrypt << {entries}"


# The standard has each round hash all 16 bytes.
@pytest.mark.parametrize("passed_on", [5, 16])
def test_the_owner_of_a_file_with_a_short_key_opens_it(passed_on, write, out):
    owner_key = short_key((b"owner" + PADDING)[:32], passed_on)
    key, trailer = lock(b"user", rc4_passes(owner_key, (b"user" + PADDING)[:32]))
    pdf = Builder(trailer=trailer + " /V 2 /R 3 >>")
    # Object 3 is the content of the page.
    pdf.add_page(rc4(md5(key + b"\3" + bytes(4)).digest()[:10], show("confidential").encode()))
    tavorine.decrypt_pdf(write(pdf.build()), out, "owner")
    assert Document(out).extract_text(0) == "confidential\n"


# Writers disagree on the key of an object when that of the file is short.
@pytest.mark.parametrize("is_filled", [False, True])
def test_a_short_key_opens_streams_whether_or_not_it_was_filled(is_filled, write, out):
    key, trailer = lock()

    def encrypt(number, data):
        file_key = key.ljust(16, b"\0") if is_filled else key
        object_key = md5(file_key + number.to_bytes(3, "little") + bytes(2)).digest()
        return rc4(object_key[: len(file_key) + 5], data)

    filters = "/CF << /StdCF << /CFM /V2 >> >> /StmF /StdCF /StrF /StdCF"
    pdf = Builder(trailer=f"{trailer} /V 4 /R 4 {filters} >>")
    # This one is never encrypted, and tells nothing.
    pdf.add_stream(zlib.compress(b""), "/Type /XRef /Filter /FlateDecode")
    # Object 4 is the content of the page.
    pdf.add_page(encrypt(4, zlib.compress(show("confidential").encode())))
    pdf.objects[1] = pdf.objects[1].replace(b"<<", b"<< /Filter /FlateDecode", 1)
    assert Document(pdf.build()).extract_text(0) == "confidential\n"
    tavorine.decrypt_pdf(write(pdf.build()), out, "")
    assert Document(out).extract_text(0) == "confidential\n"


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
