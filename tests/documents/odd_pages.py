#!/usr/bin/env python3
"""Runs every pass over documents of random pages. No run may fail or hang, and every glyph must be painted
afterwards as it was before, and stand in exactly one tag or artifact. Some documents are drawn as well.

To search beyond the fixed set, name other seeds. --keep leaves the documents that show a fault in a folder. More pages
get through with long documents (--pages), few blocks on a page (--blocks), and little drawing (--draw).

usage: odd_pages.py HOST OTHER_PASSES [--seeds FIRST COUNT] [--pages N] [--blocks MOST] [--draw EVERY] [--jobs N] [--keep FOLDER]"""
import argparse
import collections
import concurrent.futures
import functools
import math
import pathlib
import re
import shutil
import subprocess
import sys
import tempfile

from marked_glyphs import ARTIFACT, INVISIBLE, File, Page
from odd_documents import Document

# What is done to a document, by its seed.
ROUTES = [["tag"], ["find-fields", "tag"], ["tag"], ["tag", "find-fields", "tag-fields"], ["pick-tables", "tag", "make-cells"],
          ["tag"], ["tag", "find-fields", "order-fields"], ["mirror"], ["tag"], ["mirror-form"], ["find-fields", "tag"]]
OTHER_PASSES = ("pick-tables", "make-cells", "mirror", "mirror-form")  # commands of tests/engine/other_passes.cpp
# Documents that once did harm: what is done to them, and their pages, which have the resources of the random ones.
LINE = "BT /F0 10 Tf 72 700 Td (A line of text) Tj ET "
KNOWN = {
    "layer in a layer": (["tag"], f"/OC /Shown BDC {LINE} /OC /Hidden BDC 1 0 0 1 0 -50 cm {LINE} EMC EMC"),
    "layer of a tagged page": (["tag", "find-fields", "tag-fields"], f"/OC /Shown BDC {LINE} 140 698 m 400 698 l S EMC"),
    "layer in a template's artifact": (["mirror-form"], f"0 0 9 9 re W n /OC /Shown BDC {LINE} EMC"),
    "actual text in an artifact": (["mirror-form"], f"{LINE} /Span <</ActualText(said)>> BDC BT 3 Tr /F0 8 Tf 31 489 Td (1) Tj ET EMC"),
    "field on a page without text": (["tag", "find-fields", "tag-fields"], "121.2 690.8 m 211.2 690.8 l S " + "".join(
        f"{x} 696.8 m {x} 690.8 l S " for x in (181.2, 196.2, 211.2)) + "BT /F0 9 Tf -90 668 Td (Gone) Tj ET"),
    "caption below a table that goes on sideways": (
        ["tag"],
        "540 772 m 540 756 l S 72 756 m 540 756 l S 72 756 m 72 740 l S q .8 g 72 740 468 -16 re f Q "
        "BT /F0 8 Tf 74 729 Td (Date:) Tj ET 540 724 m 540 708 l S 72 708 m 540 708 l S",
        "q .8 g 72 772 468 -16 re f Q 540 756 .5 -16 re f q .8 g 72 740 468 -16 re f Q BT /F0 8 Tf 74 713 Td (-) Tj ET "
        "540 724 m 540 708 l S 72 708 m 540 708 l S BT /F1 14 Tf 61.2 694.8 Td (Figure 3: the caption) Tj ET "
        "BT /F0 4 Tf 61.2 677.2 Td (Some small words follow it, and fill more of their line than the caption does.) Tj ET"),
    "dots of two fonts in a layer": (
        ["tag"], "/OC /Shown BDC BT /F0 10 Tf 72 700 Td (Name) Tj 60 0 Td (......................) Tj /F1 10 Tf (............) Tj ET EMC"),
    "layer between strips and between boxes": (
        ["tag"], "q 300 0 0 100 72 500 cm /Image Do Q /OC /Shown BDC BT 1 g /F0 40 Tf 76 485 Td (Over both) Tj ET EMC "
        "q 300 0 0 100 72 400 cm /Image Do Q .8 g 72 200 300 99 re B /OC /Shown BDC BT 0 g /F0 9 Tf 76 210 Td (Seen in part) Tj ET EMC "
        ".8 g 100 200 300 99 re B"),
    "table in a layer": (["pick-tables", "tag"], f"/OC /Shown BDC {LINE} 72 660 m 200 660 l S EMC"),
    "lines without text for the table picker": (["pick-tables", "tag"], "72 700 m 400 700 l S", LINE),
    "field in a running head": (["find-fields", "tag"], *["BT /F0 9 Tf 72 756 Td (Name:) Tj ET 110 754 m 300 754 l S"] * 6),
    "text from far away": (["tag"], "BT /F2 10 Tf -40000 700 Td 3000 Tc (It reaches the page) Tj 0 Tc 0 3000000 Td (Gone) Tj ET"),
    "mirrored text in a clip": (["tag"], "72 300 200 100 re W n BT /F0 14 Tf 1 0 0 -1 72 400 Tm (Upside down) Tj ET"),
    "half a column in a clip": (["tag"], "100 300 100 200 re W n BT /F7 40 Tf 199.9 490 Td <00810082> Tj ET"),
    "blank in a layer of a difficult page": (["tag"], f"{LINE} BT /F0 .05 Tf 9 9 Td [(Far) -900 (too) -900 (small) -900 (text)] TJ ET "
                                                      "/OC /Shown BDC BT /F0 10 Tf 72 600 Td ( ) Tj ET EMC"),
}
PATIENCE = 300  # seconds for one run, under the sanitizers on a busy machine
TOLERANCE = .1  # points
SHADE = 100  # of 255; less than this comes of rounded places at the edges of glyphs
SPECKS = 2  # pixels of a page that may differ by more all the same
HYPHEN = ord("-")
WHITE = (1,)
AROUND = [(across, up) for across in (0, -1, 1) for up in (0, -1, 1)]


def tag_faults(page, claims):
    for kind, chain in page.marks:
        # An artifact within an artifact is still one.
        if set(chain) != {ARTIFACT} and (len(chain) != 1 or claims[chain[0]] != 1):
            yield f"{kind} within {chain}, named by {[claims[mark] for mark in chain]} tags"


@functools.lru_cache(4096)
def looks_the_same(new, old):
    return ((new.font, new.layers, new.mode) == (old.font, old.layers, old.mode) and (new.colour == old.colour or old.mode == INVISIBLE)
            and all(abs(a - b) <= .01 for a, b in zip(new.matrix, old.matrix)))


def glyph_faults(before, after, looks_as_before):
    """Blanks may come and go, and a hyphen may become a soft one. What nobody saw may become invisible, or go with the
    form that it is in."""
    def glyphs(page, other):
        """Those of the strings that the other page does not have just so."""
        return [(shown, *glyph) for shown in (collections.Counter(page.shown) - collections.Counter(other.shown)).elements()
                for glyph in page.glyphs(shown) if glyph[2] not in page.settings[shown][0][0].blanks]
    spots = collections.defaultdict(list)
    for glyph in glyphs(after, before):
        spots[round(glyph[1]), round(glyph[2])].append(glyph)

    def strike_off(glyph, look, any_code):
        _, x, y, code = glyph
        fitting = [(abs(other[1] - x) + abs(other[2] - y), others, other)
                   for across, up in AROUND for others in [spots.get((round(x) + across, round(y) + up), ())] for other in others
                   if (other[3] == code or any_code) and looks_the_same(other[0].look, look)]
        distance, others, other = min(fitting, key=lambda found: found[0], default=(math.inf, None, None))
        if distance <= TOLERANCE:
            others.remove(other)
        return distance <= TOLERANCE
    for glyph in [glyph for glyph in glyphs(before, after) if not strike_off(glyph, glyph[0].look, False)]:
        look, hyphen = glyph[0].look, glyph[3] == HYPHEN
        if hyphen and strike_off(glyph, look, True):
            continue
        put_away = strike_off(glyph, look._replace(mode=INVISIBLE), hyphen) or glyph[0] in before.in_forms
        # Where ink lies is only guessed here; in doubt, the page is drawn.
        if not (put_away and (look.colour == WHITE or not before.exposes(*glyph) or looks_as_before())):
            return [f"lost {glyph[1:]} of {glyph[0]}"]
    return [f"added {glyph[1:]} of {glyph[0]}" for others in spots.values() for glyph in others if glyph[0].look.mode != INVISIBLE][:1]


def drawn(path, page):
    return subprocess.run(["pdftoppm", "-gray", "-cropbox", "-scale-to", "2000", "-f", str(page), "-l", str(page), "-aaVector", "no", path],
                          capture_output=True, check=True).stdout


def content_faults(source, result, tags):
    before, after = File(source), File(result)
    claims = collections.Counter(after.claims(after.root.get("/StructTreeRoot", {})))
    for number, (old, new) in enumerate(zip(before.pages, after.pages, strict=True), 1):
        page = Page(after, new)
        for annotation in after.listed(after.get(new).get("/Annots")) if tags else []:
            if after.get(annotation, "/Subtype") == "/Widget" and claims[annotation] != 1:
                yield f"page {number}: the field at {after.get(annotation, '/Rect')} is named by {claims[annotation]} tags"
        drawn_alike = functools.cache(lambda number=number: drawn(source, number) == drawn(result, number))
        for fault in [*list(tag_faults(page, claims) if tags else [])[:1], *glyph_faults(Page(before, old), page, drawn_alike)]:
            yield f"page {number}: {fault}"


def edited(path, *edits):
    """A copy with (pattern, replacement) applied. Each replacement is padded, so that no object moves."""
    text = subprocess.run(["qpdf", "--qdf", "--object-streams=disable", path, "-"], capture_output=True, check=False).stdout
    for pattern, replacement in edits:
        text = re.sub(pattern, lambda found, new=replacement: new.ljust(len(found[0])), text)
    copy = path.with_suffix(".edited.pdf")
    copy.write_bytes(text)
    return copy


def pictures(path, size):
    """The width and the gray pixels of each page. Prime sizes keep round numbers off the borders between pixels."""
    data = subprocess.run(["pdftoppm", "-gray", "-cropbox", "-scale-to", str(size), path], capture_output=True, check=True).stdout
    while head := re.match(rb"P5\s(\d+) (\d+)\s255\s", data):
        end = head.end() + int(head[1]) * int(head[2])
        yield int(head[1]), data[head.end():end]
        data = data[end:]


def changed_pixels(width, before, after):
    """How many pixels differ, and not because an edge has slipped into the next one."""
    def gone(i, old, new):
        around = (i + down + across for down in (-width, 0, width) for across in (-1, 0, 1))
        shades = [new[k] for k in around if 0 <= k < len(new)]
        return not min(shades) - SHADE <= old[i] <= max(shades) + SHADE
    return before != after and sum(gone(i, before, after) or gone(i, after, before)
                                   for i, (a, b) in enumerate(zip(before, after, strict=True)) if a != b)


def changed_pages(source, result, size):
    """The pages that look different, and by how many pixels."""
    pages = enumerate(zip(pictures(source, size), pictures(result, size), strict=True), 1)
    changes = {page: changed_pixels(width, before, after) for page, ((width, before), (_, after)) in pages}
    return {page: changed for page, changed in changes.items() if changed > SPECKS}


def drawing_faults(source, result):
    """Strokes are left out at first: the reader snaps a lone one to its pixels, but not two that were joined into one path. A second
    look at the whole page, from nearby, clears what lay unseen below a stroke or is smaller than a pixel."""
    if found := changed_pages(*(edited(path, (rb"(?<=\s)S(?=\s)", b"n")) for path in (source, result)), 599):
        seen = changed_pages(source, result, 1999)
        yield from (f"page {page}: {changed} pixels differ" for page, changed in found.items() if page in seen)


def had_nothing_to_do(done, given):
    """Whether a command says so, and is right."""
    if done.returncode == 3:
        return "nothing at all was tagged" in done.stderr  # a fault later on, if there was something
    file = File(given)
    if "no page has fonts" in done.stderr:
        return not any(file.get(page, "/Resources", "/Font") for page in file.pages)
    return "it has no form fields to add" in done.stderr and not file.get(file.root, "/AcroForm", "/Fields")


def faults_of(options, source, commands, draw):
    result = source
    for command in commands:
        written = source.with_suffix(f".{command}.pdf")
        program = options.other_passes if command in OTHER_PASSES else options.host
        try:
            done = subprocess.run([program, command, result, "-o", written], capture_output=True, text=True, errors="replace",
                                  timeout=PATIENCE, check=False)
        except subprocess.TimeoutExpired:
            return [f"{command} hangs"]
        # Random pages paint over all their text now and then, or have but a picture; what a listener then misses, nobody sees either.
        whole = done.returncode == 0 or (done.returncode == 3 and re.search("no text is read on page|pictures? without text", done.stderr))
        if re.search("runtime error|Sanitizer", done.stderr) or not (whole or had_nothing_to_do(done, result)):
            return [f"{command} ends with {done.returncode}: {done.stderr.strip()[:3000]}"]
        if written.exists():
            result = written
    tags = not commands[-1].startswith("mirror")  # what a template does not know, it leaves without tags
    return [*content_faults(source, result, tags), *(drawing_faults(source, result) if draw else [])]


def check(options, case):
    """The faults of one document, given by its seed or its name among the known ones, and how many pages it has."""
    if case in KNOWN:
        (route, *contents), draw = KNOWN[case], True
        document = Document(0, len(contents))
        for page, content in zip(document.pages, contents):
            document.page(page, content)
    else:
        document, route, draw = Document(case, options.pages, options.blocks), ROUTES[case % len(ROUTES)], case % options.draw == 0
        document.fill()
    with tempfile.TemporaryDirectory() as folder:
        source = pathlib.Path(folder, f"{case}.pdf")
        source.write_bytes(document.file())
        try:
            faults = faults_of(options, source, route, draw)
        except (LookupError, TypeError, ValueError, subprocess.CalledProcessError) as error:
            faults = [f"the result cannot be read: {error!r}"]
        if faults and options.keep:
            shutil.copytree(folder, options.keep, dirs_exist_ok=True)
    return faults, len(document.pages)


def main():
    parser = argparse.ArgumentParser()
    parser.add_argument("host")
    parser.add_argument("other_passes")
    parser.add_argument("--seeds", type=int, nargs=2, default=[0, 44])
    parser.add_argument("--pages", type=int)
    parser.add_argument("--blocks", type=int)
    parser.add_argument("--draw", type=int, default=2)
    parser.add_argument("--jobs", type=int, default=4)
    parser.add_argument("--keep")
    options = parser.parse_args()
    cases = [*range(options.seeds[0], sum(options.seeds)), *(KNOWN if options.seeds[0] == 0 else [])]
    failed = pages = 0
    with concurrent.futures.ProcessPoolExecutor(options.jobs) as pool:
        for case, (faults, count) in zip(cases, pool.map(functools.partial(check, options), cases)):
            for fault in faults:
                print(f"{case}: {fault}", flush=True)
            failed += bool(faults)
            pages += count
    print(f"{len(cases)} documents of {pages} pages, {failed} with faults")
    return failed > 0


if __name__ == "__main__":
    sys.exit(main())
