import itertools

import pytest


@pytest.fixture
def write(tmp_path):
    """Puts bytes into a new file, and returns its path as the module wants it."""
    numbers = itertools.count()

    def write(content):
        path = tmp_path / f"input-{next(numbers)}.pdf"
        path.write_bytes(content)
        return str(path)

    return write


@pytest.fixture
def out(tmp_path):
    """A path at which there is no file yet."""
    return str(tmp_path / "out.pdf")
