import hashlib
import subprocess

import pytest
import tavorine
from pdfs import Builder, run, show

ROOM = 8000
BLANK_RANGE = b"[" + b" " * 60 + b"]"
RSA_ENCRYPTION = bytes.fromhex("06092A864886F70D010101")
MESSAGE_DIGEST = bytes.fromhex("06092A864886F70D010904")
SHA256 = bytes.fromhex("0609608648016503040201")
SHA512 = SHA256[:-1] + b"\x03"
MODIFIED = "byte range digest mismatch — document modified"
FAILED = "cryptographic signature verification failed"
CRYPTO = "crypto verification error: "


class Signer:
    """Signs a small file with `openssl cms`. Each key's certificate bears its name."""

    KEYS = {"rsa": "rsa:2048", "rsab": "rsa:2048"} | {
        name: f"ec -pkeyopt ec_paramgen_curve:P-{name[1:4]}" for name in ("p256", "p256b", "p384")
    }

    def __init__(self, folder):
        self.folder = folder
        for name, kind in self.KEYS.items():
            self.openssl(
                f"req -x509 -newkey {kind} -nodes -subj /CN={name} -set_serial 7"
                f" -keyout {name}.key -out {name}.pem"
            )

    def openssl(self, arguments, data=b""):
        command = ["openssl", *arguments.split()]
        done = subprocess.run(command, input=data, cwd=self.folder, check=True, capture_output=True)
        return done.stdout

    def public_key(self, name):
        return self.openssl(f"pkey -in {name}.key -pubout -outform DER")

    def sign(self, key="p256", options="", kind="adbe.pkcs7.detached", edit=bytes, ranges=None):
        """`edit` changes the CMS, and `ranges` the four numbers that are signed."""
        pdf = Builder(catalog="/AcroForm << /SigFlags 3 /Fields [null 3 0 R] >>")
        pdf.add("<< /T (Seal) /FT /Sig /Kids [4 0 R] >>")
        pdf.add("<< /T (1) /Parent 3 0 R /Subtype /Widget /Rect [0 0 0 0] /V 5 0 R >>")
        pdf.add(
            f"<< /Type /Sig /Filter /Adobe.PPKLite /SubFilter /{kind} /Name (Ada) /M (D:2024)"
            f" /ByteRange {BLANK_RANGE.decode()} /Contents <{'0' * ROOM}> >>"
        )
        pdf.add_page(show("Pay 10"), entries="/Annots [4 0 R]")
        file = pdf.build()
        start = file.index(b"<0000")
        numbers = (0, start, start + ROOM + 2, len(file) - start - ROOM - 2)
        numbers = ranges(*numbers) if ranges else numbers
        file = file.replace(BLANK_RANGE, (b"[%d %d %d %d]" % numbers).ljust(len(BLANK_RANGE)))

        message = file[: numbers[1]] + file[numbers[2] :]
        if kind == "adbe.pkcs7.sha1":
            message = hashlib.sha1(message).digest()
        command = f"cms -sign -binary -outform DER -signer {key}.pem -inkey {key}.key {options}"
        digits = edit(self.openssl(command, message)).hex().encode().ljust(ROOM, b"0")
        return file[: start + 1] + digits + file[start + 1 + ROOM :]


@pytest.fixture(scope="module")
def signer(tmp_path_factory):
    return Signer(tmp_path_factory.mktemp("keys"))


def verdict(file):
    (result,) = tavorine.Document(file).validate_signatures()
    return result.status, result.reason


def name_the_digest(cms):
    """Turns the signer's rsaEncryption into sha256WithRSAEncryption."""
    before, _, after = cms.rpartition(RSA_ENCRYPTION)
    return before + RSA_ENCRYPTION[:-1] + b"\x0b" + after


# What is forged with one kind of key is tried with the other too.
each_key = pytest.mark.parametrize("key, other", [("p256", "p256b"), ("rsa", "rsab")])
PSS = "-keyopt rsa_padding_mode:pss"


@pytest.mark.parametrize(
    "how",
    [
        dict(key="p256", kind="ETSI.CAdES.detached"),
        dict(key="p384", options="-md sha384"),
        dict(key="rsa"),
        dict(key="rsa", options="-md sha512"),
        dict(key="rsa", options="-nodetach", kind="adbe.pkcs7.sha1"),
        dict(key="rsa", edit=name_the_digest),
        dict(key="rsa", options=PSS),
        dict(key="rsa", options=f"-md sha512 {PSS} -keyopt rsa_pss_saltlen:20"),
        dict(key="rsa", options=f"{PSS} -keyopt rsa_mgf1_md:sha1"),
        # The certificates are sorted by size, so the signer's comes second.
        dict(key="rsa", options=f"{PSS} -certfile p256.pem"),
        dict(key="rsa", options=f"{PSS} -certfile p256.pem -keyid"),
        dict(key="p256", options="-nodetach -stream", kind="adbe.pkcs7.sha1"),
    ],
)
def test_good_signatures(signer, how):
    (result,) = tavorine.Document(signer.sign(**how) + b"\r\n").verify_signatures()
    assert (result.status, result.reason, result.signer) == ("valid", None, how["key"])


@pytest.mark.parametrize("edit", [bytes, name_the_digest])
def test_pdfsig_agrees(signer, write, edit):
    file = signer.sign("rsa", edit=edit)
    assert "Signature is Valid" in run("pdfsig", "-nocert", write(file))
    changed = file.replace(b"Pay 10", b"Pay 99")
    assert "Digest Mismatch" in run("pdfsig", "-nocert", write(changed))
    assert verdict(changed) == ("invalid", MODIFIED)


@each_key
@pytest.mark.parametrize(
    "how, status, reason",
    [
        (dict(key="rsa", options=f"-md sha1 {PSS}"), "unknown", CRYPTO + "unknown signature"),
        (dict(key="p384"), "unknown", CRYPTO + "P-256 key parse: "),
        (dict(kind="ETSI.RFC3161"), "unknown", "unsupported SubFilter"),
        (dict(options="-noattr"), "unknown", "no signed attributes for verification"),
        (dict(options="-nocerts"), "invalid", "no certificates in CMS"),
        (dict(options="-md sha224"), "unknown", "unknown digest algorithm"),
        (dict(edit=lambda cms: cms.replace(SHA256, SHA512)), "invalid", MODIFIED),
        (dict(edit=lambda cms: cms[:-1] + bytes([cms[-1] ^ 1])), "invalid", FAILED),
        (dict(edit=lambda cms: cms[4:]), "invalid", "cannot parse CMS SignedData"),
        (dict(ranges=lambda a, b, c, d: (a, b - 9, c, d)), "invalid", "byte range gap is not"),
        (dict(ranges=lambda a, b, c, d: (a, b, c + 3, d - 3)), "invalid", "byte range gap is not"),
        (dict(ranges=lambda a, b, c, d: (a, b, c, 2**63 - 1)), "invalid", "byte range exceeds"),
        (dict(ranges=lambda a, b, c, d: (1, b, c, d)), "invalid", "byte range does not start"),
        (dict(ranges=lambda a, b, c, d: (a, c, b, d)), "invalid", "overlapping byte ranges"),
        (dict(ranges=lambda a, b, c, d: (a, b, c, -1)), "invalid", "missing /ByteRange"),
    ],
)
def test_doubtful_signatures(signer, key, other, how, status, reason):
    found_status, found_reason = verdict(signer.sign(**{"key": key} | how))
    assert (found_status, found_reason[: len(reason)]) == (status, reason)


def test_an_appended_update_is_not_covered(signer):
    file = signer.sign() + b"6 0 obj\nnull\nendobj\n"
    assert verdict(file) == ("unknown", "document has changes after the signed revision")


@each_key
def test_another_key_does_not_pass(signer, key, other):
    keys = signer.public_key(key), signer.public_key(other)
    assert verdict(signer.sign(key, edit=lambda cms: cms.replace(*keys))) == ("invalid", FAILED)

    (signer.folder / "others.pem").write_bytes(
        b"".join((signer.folder / f"{name}.pem").read_bytes() for name in (other, "p384"))
    )
    document = tavorine.Document(signer.sign(key, options="-nocerts -certfile others.pem"))
    (result,) = document.validate_signatures()
    assert (result.reason, result.signer) == ("signer certificate not found", None)


@each_key
def test_unsigned_content_cannot_supply_the_digest(signer, key, other):
    def hide_attribute(cms):
        return cms.replace(MESSAGE_DIGEST, MESSAGE_DIGEST[:-1] + b"\x7f")

    file = signer.sign(key, "-nodetach", "adbe.pkcs7.sha1", hide_attribute)
    assert verdict(file) == ("invalid", "no message digest in CMS")

    def digest_of(file):
        start = file.index(b"/Contents <") + len("/Contents ")
        return hashlib.sha1(file[:start] + file[start + ROOM + 2 :]).hexdigest().encode()

    file = signer.sign(key, "-nodetach", "adbe.pkcs7.sha1")
    forged = file.replace(b"Pay 10", b"Pay 99")
    assert digest_of(file) in forged
    assert verdict(forged.replace(digest_of(file), digest_of(forged))) == ("invalid", MODIFIED)


def test_listing_checks_nothing(signer):
    file = signer.sign()
    (listed,) = tavorine.Document(file).signatures()
    assert (listed.reason, listed.timestamp) == (None, "D:2024")
    assert repr(listed) == 'SignatureResult(status="unknown", field_name="Seal.1", signer=Some("Ada"))'
    (stray,) = tavorine.Document(file.replace(b"/FT /Sig", b"/FT /Tx ")).signatures()
    assert stray.field_name == "Signature1"
    assert tavorine.Document(file.replace(b"/Fields", b"/Others")).validate_signatures() == []
