#!/usr/bin/env python3
"""Small files that ask for a great deal of work or memory: each ends soon, and what cannot be read is named.

usage: greedy.py TAGWRIGHT_HOST"""
import os
import pathlib
import resource
import subprocess
import sys
import tempfile
import unittest
import zlib

from no_harm import file_of

HOST = os.path.abspath(sys.argv.pop(1))
MOST_SECONDS = 40  # of the processor, with all checks on; before there were limits each took many minutes
LINE = "BT /F1 12 Tf 20 170 Td (A line of plain text to be read.) Tj ET "
FORM = "/Type/XObject/Subtype/Form/BBox[0 0 3 3]/Resources "
BLANKS = " " * (30 << 20)


def stream(data, entries=""):
    packed = zlib.compress(data.encode("latin-1"), 9).decode("latin-1")
    return f"<<{entries}/Filter/FlateDecode/Length {len(packed)}>>\nstream\n{packed}\nendstream"


def pdf(content, *more, resources="", fonts="", catalog="", annotations="", pages="3 0 R 4 0 R"):
    """Two pages: the first has one line of text. /F1 is Helvetica; the further objects count from 8."""
    page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents %d 0 R/Resources 5 0 R/Annots[%s]>>"
    objects = [f"<</Type/Catalog/Pages 2 0 R{catalog}>>", f"<</Type/Pages/Count {pages.count('R')}/Kids[{pages}]>>", page % (6, ""), page % (7, annotations),
               f"<</Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>{fonts}>>{resources}>>", stream(LINE),
               stream(LINE + content), *more]
    return file_of(objects)


def ink(*function):
    """Twenty thousand amounts of an ink that a function makes a colour of."""
    return pdf("/S cs " + "".join(f"{i / 20000} scn {i % 300} {i // 300} 1 1 re f " for i in range(20000)),
               stream(*function), resources="/ColorSpace<</S[/Separation/Ink/DeviceGray 8 0 R]>>")


def drawn_forms(count, used, data):
    """Forms that share the resources of all, drawn three thousand times."""
    names = "".join(f"/X{i} {9 + i} 0 R" for i in range(count))
    return pdf("".join(f"q 1 0 0 1 {i % 75 * 4} {i // 75 * 4} cm /X{i % used} Do Q " for i in range(3000)),
               f"<</XObject<<{names}>>/Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>",
               *[stream(data, FORM + "8 0 R/Group<</S/Transparency>>")] * count, resources=f"/XObject<<{names}>>")


def hatched_bars(count):
    """Forms that all draw one form full of squares, above the number of the page."""
    form = "/Type/XObject/Subtype/Form/BBox[0 0 20 10]/Resources"
    return pdf("".join(f"q 1 0 0 1 10 {20 + 10 * i} cm /B{i} Do Q " for i in range(count)) + "BT /F1 8 Tf 145 4 Td (Page 2) Tj ET",
               stream("".join(f"{i % 20} {i // 20 % 10} .5 .5 re f " for i in range(20000)), f"{form}<<>>"),
               *[stream("/P Do", f"{form}<</XObject<</P 8 0 R>>>>")] * count,
               resources=f"/XObject<<{''.join(f'/B{i} {9 + i} 0 R' for i in range(count))}>>")


def costly_pages():
    """A page with more points than it can have, and forty others that show the same."""
    return pdf("0 0 m " + "10 20 l 30 40 l " * 2000000 + "S",
               *["<</Type/Page/Parent 2 0 R/Contents 7 0 R/MediaBox[0 0 300 200]/Resources 5 0 R>>"] * 40,
               pages=" ".join(f"{number} 0 R" for number in (3, 4, *range(8, 48))))


def endless_pages():
    """One page that the document names again and again."""
    return pdf("", pages="3 0 R " * 30000)


def packed_objects():
    """An object in a stream of 100 MB, packed twice."""
    inner = zlib.compress(b"3 0 <</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>" + b" " * (100 << 20), 9)
    packed = zlib.compress(inner, 9)
    parts = [b"%PDF-1.5\n", b"1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n", b"2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj\n",
             b"4 0 obj <</Type/ObjStm/N 1/First 4/Filter[/FlateDecode/FlateDecode]/Length %d>> stream\n%s\nendstream endobj\n" % (len(packed), packed)]
    places = [sum(map(len, parts[:i])) for i in range(1, 5)]
    table = b"".join(kind.to_bytes(1, "big") + at.to_bytes(4, "big") + b"\0"
                     for kind, at in ((0, 0), (1, places[0]), (1, places[1]), (2, 4), (1, places[2]), (1, places[3])))
    parts.append(b"5 0 obj <</Type/XRef/Size 6/W[1 4 1]/Root 1 0 R/Length %d>> stream\n%s\nendstream endobj\nstartxref\n%d\n%%%%EOF\n"
                 % (len(table), table, places[3]))
    return b"".join(parts)


def marked_again():
    """A page of text with markups, each of which has quadrilaterals for every line, and many for none."""
    heights = range(10, 160, 10)
    quads = " ".join(f"9 {y + 8} 290 {y + 8} 9 {y - 1} 290 {y - 1}" for y in heights)
    return pdf("".join(f"BT /F1 9 Tf 10 {y} Td (a line of plain words that goes on and on and on) Tj ET " for y in heights),
               f"[{'9 5 290 5 9 1 290 1 ' * 1000}{quads}]", annotations="<</Subtype/Highlight/Rect[9 8 290 190]/QuadPoints 8 0 R>>" * 500)


def hidden_layers(count):
    """Words in hidden layers, each in one of its own."""
    return pdf("".join(f"/OC/M{i} BDC BT /F1 4 Tf {i % 60 * 5} {i // 60 * 3} Td (a) Tj ET EMC " for i in range(count)),
               *["<</Type/OCG/Name(a)>>"] * count, resources=f"/Properties<<{''.join(f'/M{i} {8 + i} 0 R' for i in range(count))}>>",
               catalog=f"/OCProperties<</OCGs[{' '.join(f'{8 + i} 0 R' for i in range(count))}]/D<</BaseState/OFF>>>>")


WHOLE = "", 0
PAGE_LEFT = "but page 2 was left without tags", 3
REFUSED = {  # the file, and why
    "a page that is named without end": (endless_pages(), "it names 30000 pages, far more than so small a file can hold"),
    "objects packed twice": (packed_objects(), "what it holds unpacks to far more than any document"),
}
CASES = {  # the file, what is said of it, and the exit code
    "a costly page that others share": (costly_pages(), "but pages 2-42 were left without tags", 3),
    "markups of the same lines": (marked_again(), *WHOLE),
    "glyphs that share a long stream": (
        pdf("BT /F2 12 Tf 20 100 Td (ABC) Tj ET", stream("0 0 0 0 10 10 d1" + BLANKS),
            "<</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]/FontMatrix[.001 0 0 .001 0 0]/FirstChar 65/LastChar 67"
            f"/CharProcs<<{''.join(f'/g{i} 8 0 R' for i in range(500))}>>/Encoding<</Differences[65/g0/g1/g2]>>"
            "/Widths[1000 1000 1000]/Resources<<>>>>", fonts="/F2 9 0 R"), *WHOLE),
    "colours by a long program": (ink("{" + "dup pop " * 500000 + "}", "/FunctionType 4/Domain[0 1]/Range[0 1]"), *WHOLE),
    "forms that could draw each other": (drawn_forms(800, 2, "0 0 1 1 re f"), *WHOLE),
    "bars with one hatching": (hatched_bars(16), *WHOLE),
    "states with many entries": (
        pdf("/G gs 0 0 5 5 re f " * 20000, f"<<{''.join(f'/K{i} {i}' for i in range(20000))}>>",
            resources="/ExtGState<</G 8 0 R>>"), *PAGE_LEFT),
    "layers that share their conditions": (
        pdf("/OC/M BDC 20 20 50 50 re f EMC", "<</Type/OCMD/VE 9 0 R>>",
            *(f"[/Or{f' {10 + i} 0 R' * 10}]" for i in range(18)), "<</Type/OCG/Name(a)>>",
            resources="/Properties<</M 8 0 R>>", catalog="/OCProperties<</D<</OFF[27 0 R]>>>>"),
        *WHOLE),
    "thousands of hidden layers": (hidden_layers(3000), *WHOLE),
    "more words than a page can hold": (pdf("BT /F1 9 Tf 50 100 Td (word) Tj ET " * 500000), *PAGE_LEFT),
    "more points than a line can have": (pdf("0 0 m " + "10 20 l 30 40 l " * 2000000 + "S"), *PAGE_LEFT),
    "a page of blanks": (pdf(BLANKS * 3), *PAGE_LEFT),
    "many texts in one place": (pdf("BT /F1 9 Tf 50 100 Td (word) Tj ET " * 30000), *PAGE_LEFT),
    "many pictures over each other": (
        pdf("q 300 0 0 200 0 0 cm /I Do Q " * 5000,
            "<</Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Length 1>>\nstream\nA\nendstream",
            resources="/XObject<</I 8 0 R>>"), *WHOLE),
    "many texts under many lines": (
        pdf("".join(f"BT /F1 9 Tf {i * 7 % 250} {i * 13 % 90} Td (word) Tj ET {i * 31 % 300} {i * 17 % 90} m 150 50 l S " for i in range(9000))),
        *PAGE_LEFT),
    "a chart of thousands of curves": (
        pdf("".join(f"10 {i * 7 % 60 + 10} m {i * 31 % 90 + 50} {i * 17 % 80 + 5} l 290 {i * 13 % 60 + 10} l S " for i in range(3000))), *WHOLE),
    "more fields than a form can have": (
        pdf("", annotations="".join(f"<</Subtype/Widget/FT/Tx/T(f{i})/Rect[{i % 50 * 5} {i // 50 * .4} {i % 50 * 5 + 4} {i // 50 * .4 + 2}]>>"
                                    for i in range(20000))), *PAGE_LEFT),
    "types that stand for each other": (
        pdf("", f"<</Type/StructTreeRoot/RoleMap<<{''.join(f'/R{i}/R{i + 1}' for i in range(60000))}>>>>",
            catalog="/StructTreeRoot 8 0 R"), *WHOLE),
}


def limit():
    resource.setrlimit(resource.RLIMIT_CPU, (MOST_SECONDS, MOST_SECONDS + 1))


class Greedy(unittest.TestCase):
    def test_what_no_limit_of_a_page_can_hold_is_refused(self):
        for name, (document, reason) in REFUSED.items():
            with self.subTest(name), tempfile.TemporaryDirectory() as folder:
                pathlib.Path(folder, "in.pdf").write_bytes(document)
                done = subprocess.run([HOST, "tag", "in.pdf"], cwd=folder, capture_output=True, text=True, check=False,
                                      preexec_fn=limit)
                self.assertEqual((done.returncode, done.stderr), (1, f"in.pdf: not written: {reason}\n"))

    def test_small_files_cost_little(self):
        for name, (document, said, code) in CASES.items():
            with self.subTest(name), tempfile.TemporaryDirectory() as folder:
                pathlib.Path(folder, "in.pdf").write_bytes(document)
                done = subprocess.run([HOST, "tag", "in.pdf"], cwd=folder, capture_output=True, text=True, check=False,
                                      preexec_fn=limit)
                self.assertEqual(done.returncode, code, done.stderr)
                self.assertIn("in.pdf: written to in-tagged.pdf" + (", " if said else "") + said, done.stderr)
                self.assertNotIn("damaged", done.stderr)


if __name__ == "__main__":
    unittest.main()
