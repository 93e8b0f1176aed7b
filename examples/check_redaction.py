"""Look whether a redacted file still shows some terms.

    check_redaction.py ORIGINAL REDACTED TERM...

Needs Pillow. A redacted page often has no text left to search, whatever it shows. So this finds each term
in the original, and looks whether the redacted page is black there.
"""

import os
import sys
import tempfile

import tavorine


def find(path, term):
    """All matches, in capitals or not. A TextEditor refuses a file that forbids changes, so it gets a copy."""
    with tempfile.TemporaryDirectory() as folder:
        copy = os.path.join(folder, "decrypted.pdf")
        tavorine.decrypt_pdf(path, copy, "")
        editor = tavorine.TextEditor(copy)
    return editor.find_text(term, case_insensitive=True)


def top_left(geometry):
    """The corner of what a page shows: what both boxes hold, or the media box if they do not meet."""
    media, crop = geometry.media_box, geometry.crop_box
    left, bottom = map(max, media[:2], crop[:2])
    right, top = map(min, media[2:], crop[2:])
    return (left, top) if left < right and bottom < top else (media[0], media[3])


def pieces(match):
    """The boxes that have to be black: the ends of each line, as others can stand between words far apart."""
    right, up = map(abs, match["transform"][:2])  # of a slanted text all has to be
    for span in match["spans"]:  # a match can run over lines
        if span["text"].isspace():
            continue
        x0, y0, x1, y1 = span["bbox"]
        width, height = x1 - x0, y1 - y0
        if up < right / 100:
            width = min(width, height / 2)
        elif right < up / 100:
            height = min(height, width / 2)
        yield x0, y0, x0 + width, y0 + height
        if len(span["text"]) > 1:  # a font can give a single letter too much room
            yield x1 - width, y1 - height, x1, y1
            if match["editable"]:  # has no wide gap
                yield x0, y0, x1, y1


def is_black(picture, corner, box):
    """Whether the middle sixth of a piece of text is. The edge of the black is soft, and stepped if it is slanted."""
    left, top = corner
    x0, y0, x1, y1 = box
    width, height = (x1 - x0) * 5 / 12, (y1 - y0) * 5 / 12
    middle = (x0 + width - left, top - y1 + height, x1 - width - left + 1, top - y0 - height + 1)
    return picture.crop(tuple(map(int, middle))).getbbox() is None


def check(original, redacted, term):
    """Says what became of a term, and returns whether it is gone."""
    matches = find(original, term)
    shown = []
    for page in tavorine.Document(redacted):
        boxes = [box for match in matches if match["page"] == page.index + 1 for box in pieces(match)]
        if boxes:
            corner = top_left(page.geometry)
            picture = page.render(dpi=72).to_pil().convert("L").rotate(page.rotation, expand=True)
            if not all(is_black(picture, corner, box) for box in boxes):
                shown.append(str(page.index + 1))
    if not matches:
        print(f"  {term}: not found in {original}, so look for it yourself")
    else:
        print(f"  {term}: {'still on page ' + ', '.join(shown) if shown else 'gone'}")
    return bool(matches) and not shown


def main():
    original, redacted, *terms = sys.argv[1:]
    sys.exit(not all([check(original, redacted, term) for term in terms]))


if __name__ == "__main__":
    main()
