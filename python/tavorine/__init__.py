"""Render, read, edit, redact, fill, encrypt and validate PDFs."""

from ._native import *  # noqa: F403

# Without this, help() leaves out the classes.
__all__ = [  # noqa: F405
    "Annotation",
    "Bookmark",
    "ComplianceIssue",
    "ComplianceReport",
    "Document",
    "DocumentInfo",
    "FormField",
    "Page",
    "PageGeometry",
    "RedactReport",
    "RenderedImage",
    "SignatureResult",
    "TavorineEncryptedError",
    "TavorineError",
    "TavorineGeometryError",
    "TavorineIoError",
    "TavorineLimitError",
    "TavorinePageRangeError",
    "TavorineParseError",
    "TavorineRenderError",
    "TavorineValidationError",
    "TextBlock",
    "TextEditor",
    "TextSpan",
    "decrypt_pdf",
    "merge_pdfs",
    "open_pdf",
    "validate_pdfa",
]
