"""A tour of Tavorine. Given a PDF it renders and reads that; otherwise a sample of its own."""

import sys
from pathlib import Path

import sample
import tavorine
from check_redaction import check

OUT = Path("build/tour")


def out(name):
    print(f"  wrote {OUT / name}")
    return str(OUT / name)


def render_and_read(path):
    print("Render and read")
    with tavorine.Document(path) as document:
        print(f"  {document} {document.metadata}")
        for page in document:
            page.render(dpi=150).save(out(f"page-{page.index + 1}.png"))
            print(page.extract_text())


def fill_and_annotate(path):
    print("Fill the form and annotate")
    document = tavorine.Document(path)
    document.set_form_field("approver", "Zoë Marsh")
    document.add_annotation(0, "highlight", (26, 82, 130, 97), "Mind the date")
    document.add_annotation(0, "freetext", (290, 22, 392, 58), "Paid in full\n€ 1046")
    approved = out("approved.pdf")
    document.save(approved)

    saved = tavorine.Document(approved)
    for item in saved.get_form_fields() + saved.get_annotations(0):
        print(f"  {item}")
    print(f"  signatures: {saved.validate_signatures()}")


def replace_text(path):
    print("Replace text in place")
    editor = tavorine.TextEditor(path)
    report = editor.replace_text("March", "April")
    print(f"  {report['replacements_applied']} of {report['matches_found']} replaced")
    Path(out("replaced.pdf")).write_bytes(editor.to_bytes())


def redact(path):
    print("Redact")
    document = tavorine.Document(path)
    print(f"  {document.redact_text('7731-0042')}")
    redacted = out("redacted.pdf")
    document.save(redacted)
    for term in ("7731-0042", "Ada Quill"):
        check(path, redacted, term)


def validate(path):
    print("Validate against PDF/A")
    report = tavorine.validate_pdfa(path)
    print(f"  {report.pdfa_level}: {report}")
    for issue in report.issues[:3]:
        print(f"  {issue.severity} {issue.rule}: {issue.message}")


def merge(path):
    print("Merge")
    twice = out("twice.pdf")
    tavorine.merge_pdfs([path, path], twice)
    print(f"  {tavorine.Document(twice)}")


def encrypt_and_decrypt(path):
    print("Encrypt and decrypt")
    locked = out("locked.pdf")
    tavorine.Document(path).encrypt(locked, "open sesame")
    tavorine.decrypt_pdf(locked, out("unlocked.pdf"), "open sesame")


def main():
    OUT.mkdir(parents=True, exist_ok=True)
    if len(sys.argv) > 1:
        return render_and_read(sys.argv[1])

    invoice = OUT / "invoice.pdf"
    invoice.write_bytes(sample.invoice())
    render_and_read(str(invoice))
    fill_and_annotate(str(invoice))
    replace_text(str(invoice))
    redact(str(invoice))
    validate(str(invoice))
    merge(str(invoice))
    encrypt_and_decrypt(str(invoice))


if __name__ == "__main__":
    main()
