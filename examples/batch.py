"""Make a thumbnail and a text file of every PDF in a folder, on all processors or on a cluster.

    batch.py FOLDER OUT [--scheduler tcp://HOST:8786]

Needs tqdm and Pillow, and Dask's `distributed` for a cluster, whose workers need tavorine and Pillow.
Files travel as bytes, so the workers need not see the folders.
"""

import argparse
import concurrent.futures
import io
import itertools
from pathlib import Path

import tavorine
from tqdm import tqdm

# Files read and not yet finished: enough to keep the workers busy, whatever the folder's size.
IN_FLIGHT = 64


def digest(pdf):
    """The text of a file, and its first page as a small PNG."""
    document = tavorine.Document(pdf)
    picture = io.BytesIO()
    document[0].thumbnail().to_pil().save(picture, "PNG")
    return "\f".join(page.extract_text() for page in document), picture.getvalue()


def digest_all(executor, paths):
    """Yields each path with its future, as it finishes."""
    waiting, running = iter(paths), {}
    while True:
        for path in itertools.islice(waiting, IN_FLIGHT - len(running)):
            running[executor.submit(digest, path.read_bytes())] = path
        if not running:
            return
        done, _ = concurrent.futures.wait(running, return_when="FIRST_COMPLETED")
        for future in done:
            yield running.pop(future), future


def open_executor(scheduler):
    if scheduler is None:
        return concurrent.futures.ProcessPoolExecutor()
    from distributed import Client

    return Client(scheduler).get_executor(pure=False)


def main():
    parser = argparse.ArgumentParser(description=__doc__.splitlines()[0])
    parser.add_argument("folder", type=Path)
    parser.add_argument("out", type=Path)
    parser.add_argument("--scheduler", help="the address of a Dask scheduler")
    options = parser.parse_args()

    paths = sorted(path for path in options.folder.iterdir() if path.suffix.lower() == ".pdf")
    options.out.mkdir(parents=True, exist_ok=True)
    with open_executor(options.scheduler) as executor:
        for path, future in tqdm(digest_all(executor, paths), total=len(paths), unit="file"):
            try:
                text, picture = future.result()
            except tavorine.TavorineError as error:
                tqdm.write(f"{path.name}: {error}")
                continue
            (options.out / f"{path.stem}.txt").write_text(text, encoding="utf-8")
            (options.out / f"{path.stem}.png").write_bytes(picture)


if __name__ == "__main__":
    main()
