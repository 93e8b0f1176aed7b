"""Render, read, edit, redact, fill, encrypt and validate PDFs."""

from ._native import *
