"""Look whether a redacted file still shows some terms.

    check_redaction.py ORIGINAL REDACTED TERM...

Needs Pillow. A redacted page often has no text left to search, whatever it shows. So this finds each term
in the original, and looks whether the redacted page is black there.
"""

import functools
import os
import sys
import tempfile

import tavorine


def is_inside(box, line):
    return line[0] <= box[0] and line[1] <= box[1] and box[2] <= line[2] and box[3] <= line[3]


def find(path, term):
    """The words of all matches, in capitals or not, by page. What stands between two words need not go."""
    with tempfile.TemporaryDirectory() as folder:
        # A TextEditor refuses a file that forbids changes, so it gets a copy.
        copy = os.path.join(folder, "decrypted.pdf")
        tavorine.decrypt_pdf(path, copy, "")
        editor = tavorine.TextEditor(copy)

    def pieces(text, pages=None):
        for match in editor.find_text(text, case_insensitive=True, pages=pages):
            for span in match["spans"]:  # a match can run over lines
                yield match["page"], span["text"], (span["bbox"], match["transform"])

    @functools.cache  # a common word is on a page many times
    def places(word, page):
        return [place for _, _, place in pieces(word, (page, page))]

    words = {}
    for page, text, line in pieces(term):
        for word in text.split():
            found = [place for place in places(word, page) if is_inside(place[0], line[0])]
            # In "111 Elm", the 11 of "11 Elm" is not the one found, so the whole line has to be black.
            words.setdefault(page, []).extend(found or [line])
    return words


def top_left(geometry):
    """The corner of what a page shows: what both boxes hold, or the media box if they do not meet."""
    media, crop = geometry.media_box, geometry.crop_box
    left, bottom = map(max, media[:2], crop[:2])
    right, top = map(min, media[2:], crop[2:])
    return (left, top) if left < right and bottom < top else (media[0], media[3])


def is_black(picture, corner, box, transform):
    """Whether the middle of a word is, from its first letter to its last. Of a slanted one that is only
    the very middle, as the edge of the black is stepped there."""
    left, top = corner
    x0, y0, x1, y1 = box
    width, height = x1 - x0, y1 - y0
    dx, dy = width * 5 / 12, height * 5 / 12
    right, up = map(abs, transform[:2])
    if up < right / 100:
        dx = min(width, height) / 4  # A lone "I" is black in its middle anyway.
    elif right < up / 100:
        dy = min(width, height) / 4
    middle = (x0 + dx - left, top - y1 + dy, x1 - dx - left + 1, top - y0 - dy + 1)
    return picture.crop(tuple(map(int, middle))).getbbox() is None


def check(original, redacted, term):
    """Says what became of a term, and returns whether it is gone."""
    words = find(original, term)
    shown = []
    for page in tavorine.Document(redacted):
        own = words.get(page.index + 1)
        if own:
            corner = top_left(page.geometry)
            picture = page.render(dpi=72).to_pil().convert("L").rotate(page.rotation, expand=True)
            if not all(is_black(picture, corner, *word) for word in own):
                shown.append(str(page.index + 1))
    if not words:
        print(f"  {term}: not found in {original}, so look for it yourself")
    else:
        print(f"  {term}: {'still on page ' + ', '.join(shown) if shown else 'gone'}")
    return bool(words) and not shown


def main():
    original, redacted, *terms = sys.argv[1:]
    sys.exit(not all([check(original, redacted, term) for term in terms]))


if __name__ == "__main__":
    main()
