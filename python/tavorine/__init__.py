"""Render, read, edit, redact, fill, encrypt and validate PDFs."""

from ._native import *  # noqa: F401, F403
