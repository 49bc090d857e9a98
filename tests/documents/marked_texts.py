#!/usr/bin/env python3
"""Tags a page whose marked content has texts of its own, and looks whether the new structure still has them, each for
the same words. So have a link over two lines, and a row of dots that is read as a space.

usage: marked_texts.py HOST FOLDER"""
import json
import pathlib
import re
import subprocess
import sys
import tempfile

EXPECTED = [
    ("/ActualText", "open", "0pen"),
    ("/Alt", "timetable", "plan"),
    ("/S", "/Link", "everybodytoread"),
    ("/Alt", " ", "..............."),
]


def elements(objects, reference, seen):
    """The elements below one, in reading order."""
    element = objects.get(f"obj:{reference}", {}).get("value") if isinstance(reference, str) else None
    if not isinstance(element, dict) or reference in seen:
        return
    seen.add(reference)
    yield element
    kids = element.get("/K", [])
    for kid in kids if isinstance(kids, list) else [kids]:
        yield from elements(objects, kid, seen)


def inline_texts(document):
    """What the elements within paragraphs enclose, in reading order."""
    lines = subprocess.run(["pdfinfo", "-struct-text", document], capture_output=True, text=True, check=True).stdout
    found = []
    for block in re.findall(r"^  \w+ \(inline\)[^\n]*\n((?:    .*\n)+)", lines, re.M):
        found.append(re.sub(r"\s", "", "".join(re.findall(r'"(.*)"', block))))
    return found


def main():
    host, folder = sys.argv[1:]
    with tempfile.TemporaryDirectory() as place:
        tagged = str(pathlib.Path(place) / "tagged.pdf")
        subprocess.run([host, "tag", str(pathlib.Path(folder) / "marked-texts.pdf"), "-o", tagged], check=True)
        objects = json.loads(subprocess.run(["qpdf", "--json=2", "--json-key=qpdf", tagged], capture_output=True,
                                            check=True).stdout)["qpdf"][1]
        texts = inline_texts(tagged)
    root = objects["obj:" + objects["trailer"]["value"]["/Root"]]["value"]["/StructTreeRoot"]
    spans = [e for e in elements(objects, root, set()) if e.get("/S") != "/P" and "/S" in e]
    found = [(key, spans[i].get(key, "").removeprefix("u:") if i < len(spans) else None, texts[i] if i < len(texts) else None)
             for i, (key, _, _) in enumerate(EXPECTED)]
    if found != EXPECTED or len(spans) != len(EXPECTED):
        print("expected", *EXPECTED, "found", *found, f"in {len(spans)} elements", sep="\n  ")
        return 1
    return 0


if __name__ == "__main__":
    sys.exit(main())
