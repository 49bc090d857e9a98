#!/usr/bin/env python3
"""Tags a page whose marked content has texts of its own, and looks whether a listener still gets them. What glyphs stand
for is read in their place, within the text; an alternate text has an element, for the same words, and so has a link over
two lines. A row of dots, which was read as a space, is not heard at all.

usage: marked_texts.py HOST FOLDER"""
import json
import pathlib
import re
import subprocess
import sys
import tempfile

GLYPHS, THEIR_TEXT = "0pen", "open"
EXPECTED = [
    ("/Alt", "timetable", "plan"),
    ("/S", "/Link", "everybodytoread"),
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
    for block in re.findall(r"^    \w+ \(inline\)[^\n]*\n((?:      .*\n)+)", lines, re.M):
        found.append(re.sub(r"\s", "", "".join(re.findall(r'"(.*)"', block))))
    return found


def check(host, document, tagged):
    """Whether the document is tagged as it should be."""
    subprocess.run([host, "tag", document, "-o", tagged], check=True)
    objects = json.loads(subprocess.run(["qpdf", "--json=2", "--json-key=qpdf", tagged], capture_output=True,
                                        check=True).stdout)["qpdf"][1]
    root = objects["obj:" + objects["trailer"]["value"]["/Root"]]["value"]["/StructTreeRoot"]
    spans = [e for e in elements(objects, root, set()) if e.get("/S", "/P") not in ("/Document", "/P")]
    texts = inline_texts(tagged)
    found = [(key, span.get(key, "").removeprefix("u:"), text)
             for (key, _, _), span, text in zip(EXPECTED, spans, texts)]
    heard = subprocess.run(["pdfinfo", "-struct-text", tagged], capture_output=True, text=True, check=True).stdout
    if found == EXPECTED and len(spans) == len(EXPECTED) and THEIR_TEXT in heard and GLYPHS not in heard:
        return True
    print("expected", *EXPECTED, "found", *found, f"in {len(spans)} elements", sep="\n  ")
    return False


def main():
    host, folder = sys.argv[1:]
    with tempfile.TemporaryDirectory() as place:
        upright = str(pathlib.Path(folder) / "marked-texts.pdf")
        turned, tagged = (str(pathlib.Path(place) / name) for name in ("turned.pdf", "tagged.pdf"))
        subprocess.run(["qpdf", "--rotate=+90", upright, turned], check=True)
        return not (check(host, upright, tagged) and check(host, turned, tagged + ".pdf"))


if __name__ == "__main__":
    sys.exit(main())
