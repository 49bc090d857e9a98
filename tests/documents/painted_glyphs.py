#!/usr/bin/env python3
"""Tags every document of tests/data with the plug-in and looks whether each glyph still stands where it stood.

What the analysis leaves out of the tree, or puts in twice, vanishes from the user's page or appears twice. So this
holds another reader's drawing of the page against the original's, glyph by glyph.

usage: painted_glyphs.py HOST DOCUMENT..."""
import concurrent.futures
import pathlib
import re
import subprocess
import sys
import tempfile

TOLERANCE = 0.5  # points


def run(*command):
    return subprocess.run(command, capture_output=True, text=True, errors="replace", check=False)


def painted(document, page):
    """The places of all glyphs that leave ink on the page, sorted."""
    svg = run("pdftocairo", "-svg", "-f", str(page), "-l", str(page), document, "-").stdout
    blank = set(re.findall(r'<(?:symbol|g)[^>]* id="(glyph[-\d]+)"[^>]*>\s*<path[^>]* d=""/>', svg))
    uses = re.findall(r'<use xlink:href="#(glyph[-\d]+)" x="([-.\d]+)" y="([-.\d]+)"', svg)
    return sorted((float(x), float(y)) for glyph, x, y in uses if glyph not in blank)


def unmatched(before, after):
    """What of the first list has no partner in the second."""
    cells = {}
    for x, y in after:
        cells.setdefault((round(x), round(y)), []).append((x, y))
    missing = []
    for x, y in before:
        near = ((cell, place) for dx in (-1, 0, 1) for dy in (-1, 0, 1)
                for cell in [cells.get((round(x) + dx, round(y) + dy), [])] for place in cell)
        found = min(near, key=lambda c: abs(c[1][0] - x) + abs(c[1][1] - y), default=None)
        if found and abs(found[1][0] - x) <= TOLERANCE and abs(found[1][1] - y) <= TOLERANCE:
            found[0].remove(found[1])
        else:
            missing.append((x, y))
    return missing


def check(host, document, folder):
    """The faults of one document, and how many glyphs it has."""
    tagged = str(folder / document.name)
    result = run(host, "tag", str(document), "-o", tagged)
    if "Tagged:" not in (info := run("pdfinfo", tagged).stdout) or result.returncode != 0:
        return [f"not tagged: {result.stderr.strip()[-500:]}"], 0
    faults = []
    if "Tagged:          yes" not in info:
        faults.append("has no tags")
    if run("qpdf", "--check", tagged).returncode != 0:
        faults.append("is damaged")
    count = 0
    for page in range(1, int(re.search(r"Pages:\s+(\d+)", run("pdfinfo", str(document)).stdout)[1]) + 1):
        before, after = painted(str(document), page), painted(tagged, page)
        count += len(before)
        lost = unmatched(before, after)
        if lost or len(before) != len(after):
            faults.append(f"page {page}: {len(before)} glyphs before, {len(after)} after; missing at {lost[:5]}")
    return faults, count


def main():
    host, *names = sys.argv[1:]
    failed = False
    with tempfile.TemporaryDirectory() as folder, concurrent.futures.ThreadPoolExecutor(4) as pool:
        documents = [pathlib.Path(name) for name in names]
        for document, (faults, count) in zip(documents, pool.map(lambda d: check(host, d, pathlib.Path(folder)), documents)):
            print(f"{document.name}: {count} glyphs", *faults, sep="\n  ")
            failed |= bool(faults)
    return failed or not names


if __name__ == "__main__":
    sys.exit(main())
