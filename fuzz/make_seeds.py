"""make_seeds.py OUTPUT FOLDER...

Takes apart the PDF files under the folders, and gives each fuzzer the pieces that it reads, in the
form that its source describes: OUTPUT/<fuzzer>/seeds/.
"""

import base64
import hashlib
import html
import pathlib
import re
import struct
import subprocess
import sys
import zlib

import fitz

MAX_BYTES = 64 << 10
MAX_PIECES_OF_A_KIND = 12  # from one file

FUZZERS = {
    "file": ["pdf-syntax_open", "morsane_load", "morsane_save", "pdf-interpret_page",
             "pdf-engine_document", "pdf-compliance_validate", "pdf-manip_merge",
             "pdf-manip_replace", "pdf-redact_search"],
    "form": ["pdf-forms_fill"],
    "signed": ["pdf-sign_validate"],
    "cms": ["pdf-sign_cms"],
    "content": ["pdf-syntax_content", "morsane_content", "pdf-compliance_content",
                "pdf-render_content", "pdf-manip_replace"],
    "object": ["pdf-syntax_object"],
    "filtered": ["pdf-syntax_filters"],
    "fax": ["ccitt_decode"],
    "jbig2": ["jbig2_decode"],
    "jpeg": ["pdf-redact_jpeg_notes"],
    "jpeg2000": ["jpeg2000_image"],
    "type1": ["pdf-font_type1"],
    "cff": ["pdf-font_cff"],
    "sfnt": ["sfnt_face"],
    "cmap": ["pdf-font_cmap", "pdf-redact_tounicode"],
    "font": ["pdf-interpret_font"],
    "colour": ["pdf-interpret_shading"],
    "xdp": ["pdf-xfa_flatten"],
    "datasets": ["xfa-dom-resolver_data"],
    "script": ["formcalc-interpreter_script"],
}

FILTERS = ["/ASCIIHexDecode", "/ASCII85Decode", "/LZWDecode", "/FlateDecode", "/RunLengthDecode",
           "/CCITTFaxDecode", "/JBIG2Decode", "/DCTDecode", "/JPXDecode"]


def filtered(name, data, predictor=1):
    return bytes([FILTERS.index(name), 0x30 + predictor, 8, 16]) + data


def inlined(document, number, streams, depth=4):
    """An object with what it refers to written into it. Streams are collected, and become 3 0 R."""

    def replace(reference):
        target = int(reference[1])
        if depth == 0 or not 0 < target < document.xref_length():
            return "null"
        if document.xref_is_stream(target):
            streams.append(target)
            return "3 0 R"
        return inlined(document, target, streams, depth - 1)

    return re.sub(r"(\d+) 0 R", replace, document.xref_object(number, compressed=True))


def pieces_of_stream(document, number, text):
    name = document.xref_get_key(number, "Filter")[1].strip("[ ]")
    stored = document.xref_stream_raw(number)
    if name in FILTERS:
        yield "filtered", filtered(name, stored)
    if name == "/CCITTFaxDecode":
        k = re.search(r"/K (-?\d+)", text)
        mode = 1 if not k or k[1] == "0" else 0 if k[1].startswith("-") else 2
        columns = re.search(r"/Columns (\d+)", text)
        yield "fax", struct.pack(">BH", mode, int(columns[1]) if columns else 1728) + stored
    elif name == "/JBIG2Decode":
        yield "jbig2", stored
    elif name == "/DCTDecode":
        yield "jpeg", stored
    elif name == "/JPXDecode":
        yield "jpeg2000", stored
    if "/Image" in text:
        return

    data = document.xref_stream(number) or b""
    if data.startswith((b"%!PS-AdobeFont", b"%!FontType1")):
        yield "type1", data
    elif data.startswith((b"\0\1\0\0", b"true", b"OTTO", b"ttcf")):
        yield "sfnt", data
    elif "Type1C" in text or "CIDFontType0C" in text:
        yield "cff", data
    elif b"begincmap" in data:
        yield "cmap", data
    elif "/Form" in text or "/PatternType" in text:
        yield "content", data
    elif b"<xfa:datasets" in data[:200]:
        yield "datasets", b"$data..*[*]\n" + data


def pieces_of_object(document, number):
    text = document.xref_object(number, compressed=True)
    is_stream = document.xref_is_stream(number)
    yield "object", text.encode()
    if is_stream:
        yield from pieces_of_stream(document, number, text)
    if re.search(r"/Type/Font\b", text):
        streams = []
        font = inlined(document, number, streams)[2:-2].encode()
        for stream in streams:
            yield "font", font + b"%%" + document.xref_stream(stream)
    elif re.search(r"/FunctionType|/ShadingType|^\[/(Cal|Lab|Indexed|Separation|DeviceN)", text):
        data = document.xref_stream(number) if is_stream else b""
        text = re.sub(r"/Filter ?/\w+", "", inlined(document, number, []))
        yield "colour", text.encode() + data


def pieces_of_xfa(document):
    references = document.xref_get_key(document.pdf_catalog(), "AcroForm/XFA")[1]
    xdp = b"".join(document.xref_stream(int(n)) for n in re.findall(r"(\d+) 0 R", references))
    yield "xdp", xdp
    for script in re.findall(rb"<script[^>]*>(.*?)</script", xdp, re.DOTALL):
        yield "script", html.unescape(script.decode(errors="replace")).encode()


def pieces(path):
    original = path.read_bytes()
    # Mutations do not survive compression.
    plain = subprocess.run(["qpdf", "--stream-data=uncompress", "--object-streams=disable",
                            "--decrypt", path, "-"], capture_output=True, check=False).stdout
    for file in original, plain:
        yield "file", file
        if b"/AcroForm" in file:
            yield "form", file
    if b"/ByteRange" in original:
        yield "signed", original
        for digits in re.findall(rb"/Contents\s*<((?:[0-9A-Fa-f]{2})+)>", original):
            yield "cms", bytes.fromhex(digits.decode()).rstrip(b"\0") + bytes(8)

    document = fitz.open(path)
    for page in document:
        content = page.read_contents()[:16 << 10]
        yield "content", content
        yield "filtered", filtered("/ASCIIHexDecode", content[:99].hex().encode())
        yield "filtered", filtered("/ASCII85Decode", base64.a85encode(content[:99]) + b"~>")
        yield "filtered", filtered("/FlateDecode", zlib.compress(content[:999]), predictor=12)
    yield from pieces_of_xfa(document)
    for number in range(1, document.xref_length()):
        yield from pieces_of_object(document, number)


def write_seeds(output, path):
    counts = dict.fromkeys(FUZZERS, 0)
    for kind, data in pieces(path):
        if not data or len(data) > MAX_BYTES or counts[kind] == MAX_PIECES_OF_A_KIND:
            continue
        counts[kind] += 1
        for fuzzer in FUZZERS[kind]:
            folder = output / f"fuzz_{fuzzer}" / "seeds"
            folder.mkdir(parents=True, exist_ok=True)
            (folder / hashlib.sha1(data).hexdigest()).write_bytes(data)


def main(output, *folders):
    fitz.TOOLS.mupdf_display_errors(False)
    for folder in folders:
        for path in sorted(pathlib.Path(folder).rglob("*.pdf")):
            try:
                write_seeds(pathlib.Path(output), path)
            except (RuntimeError, ValueError, TypeError) as error:
                print(f"{path}: only partly taken apart: {error}", file=sys.stderr)


if __name__ == "__main__":
    main(*sys.argv[1:])
