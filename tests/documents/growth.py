#!/usr/bin/env python3
"""What a page costs grows with what is on it, and not with the square of that. Instructions are counted, which are the same
on every machine, however busy it is.

usage: growth.py HOST
It needs valgrind, and a program without sanitizers, so .ci/run calls it and not ctest."""
import concurrent.futures
import os
import pathlib
import re
import subprocess
import sys
import tempfile
import unittest

from no_harm import HELVETICA, file_of, stream

HOST = os.path.abspath(sys.argv.pop(1))
FEW, MANY = 1000, 2000
MOST = 2.8  # times the cost for twice as many; with the square it was four times and more


def word(i, x, y, width, height):
    return f"BT /F1 {height * .7:.3f} Tf {x:.2f} {y:.2f} Td (word{i}) Tj ET "


def box(i, x, y, width, height):
    return word(i, x, y, width, height) + f"{x + width * .5:.2f} {y:.2f} {width * .4:.2f} {height * .7:.2f} re S "


def cell(i, x, y, width, height):
    return word(i, x + width * .1, y + height * .2, width, height) + f"{x:.2f} {y:.2f} {width:.2f} {height:.2f} re S "


def box_to_tick(i, x, y, width, height):
    return f"{x:.2f} {y:.2f} {height * .6:.2f} {height * .6:.2f} re S " + word(i, x + height, y, width, height)


def link(i, x, y, width, height):
    return f"<</Subtype/Link/A 6 0 R/Rect[{x:.2f} {y:.2f} {x + width * .7:.2f} {y + height * .7:.2f}]>>"


def field(i, x, y, width, height):
    return f"<</Subtype/Widget/FT/Tx/T(f{i})/Rect[{x + width * .5:.2f} {y:.2f} {x + width * .9:.2f} {y + height * .7:.2f}]>>"


CASES = {  # the command, what is drawn at each place, and the annotation there
    "words": ("tag", word, None),
    "links": ("tag", word, link),
    "fields": ("tag", word, field),
    "ruled cells": ("tag", cell, None),
    "boxes to tick": ("tag", box_to_tick, None),
    "boxes to fill in": ("find-fields", box, None),
    "fields to order": ("order-fields", word, field),
}


def document(count, drawn, annotation):
    columns = round((count / 8) ** .5)
    width, height = 540 / columns, 720 * columns / count
    places = [(i, 36 + i % columns * width, 750 - i // columns * height, width, height) for i in range(count)]
    annotations = "".join(annotation(*place) for place in places) if annotation else ""
    return file_of(["<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R"
                    f"/Resources<</Font<</F1 5 0 R>>>>/Annots[{annotations}]>>",
                    stream(".2 w " + "".join(drawn(*place) for place in places)), HELVETICA, "<</S/URI/URI(http://a.example/)>>"])


def cost(count, command, drawn, annotation):
    with tempfile.TemporaryDirectory() as folder:
        pathlib.Path(folder, "in.pdf").write_bytes(document(count, drawn, annotation))
        done = subprocess.run(["valgrind", "--tool=callgrind", "--callgrind-out-file=/dev/null", "--trace-children=yes", HOST,
                               command, "in.pdf"], cwd=folder, capture_output=True, text=True, check=True)
    return sum(map(int, re.findall(r"Collected : (\d+)", done.stderr)))


class Growth(unittest.TestCase):
    def test_twice_as_many_cost_about_twice(self):
        with concurrent.futures.ThreadPoolExecutor(os.cpu_count()) as pool:
            costs = {name: [pool.submit(cost, count, *case) for count in (MANY, FEW)] for name, case in CASES.items()}
        for name, (many, few) in costs.items():
            with self.subTest(name):
                self.assertLess(many.result() / few.result(), MOST)


if __name__ == "__main__":
    unittest.main()
