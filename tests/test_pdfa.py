import pytest
import tavorine
from pdfs import Builder, run, with_text


def declaring(part, conformance):
    """A conforming file of one empty page."""
    pdf = Builder(trailer="/ID [<0123> <0123>]")
    packet = f"<d pdfaid:part='{part}' pdfaid:conformance='{conformance}'/>"
    pdf.catalog = f"/Metadata {pdf.add_stream(packet, '/Type /Metadata /Subtype /XML')}"
    pdf.pages.append(pdf.add("<< /Type /Page /Parent 2 0 R /Resources << >> >>"))
    return pdf.build()


@pytest.mark.parametrize("part, conformance", [(1, "B"), (3, "U")])
def test_a_file_is_held_to_the_level_it_declares(write, part, conformance):
    report = tavorine.validate_pdfa(path=write(declaring(part, conformance)))
    assert report.pdfa_level == f"PDF/A-{part}{conformance}"
    assert (report.is_compliant, report.issues) == (True, [])
    assert repr(report) == "ComplianceReport(compliant=true, errors=0, warnings=0)"


def test_an_ordinary_file_fails_as_2b(write):
    report = tavorine.validate_pdfa(write(with_text("Hello")))
    assert (report.pdfa_level, report.is_compliant) == ("PDF/A-2B", False)
    severities = [issue.severity for issue in report.issues]
    assert report.error_count == severities.count("error")
    assert report.warning_count == severities.count("warning")

    issue = report.issues.pop(0)
    assert len(report.issues) == len(severities)
    assert (issue.rule, issue.location) == ("6.6.4", None)
    assert repr(issue) == (
        f'ComplianceIssue(severity="error", rule="6.6.4", message="{issue.message}")'
    )


def test_an_encrypted_file_fails_or_does_not_open(write, out):
    plain = write(declaring(2, "B"))
    run("qpdf", "--encrypt", "", "owner", "256", "--", plain, out)
    assert "6.1.3" in [issue.rule for issue in tavorine.validate_pdfa(out).issues]

    run("qpdf", "--encrypt", "user", "owner", "256", "--", plain, out)
    with pytest.raises(tavorine.TavorineParseError, match=r"(?m)^invalid PDF: Decryption\(PasswordProtected\)$"):
        tavorine.validate_pdfa(out)
