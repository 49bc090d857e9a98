#!/usr/bin/env python3
"""Tags pages that are drawn in layers. What a reader sees at once is heard as one text, all of it.

usage: layers.py HOST"""
import pathlib
import re
import subprocess
import sys
import tempfile

from small_text import pdf_of, structure


def document(*pages):
    """Letter pages with the layers /A and /B, and the hidden layer /Off."""
    kids = " ".join(f"{9 + 2 * i} 0 R" for i in range(len(pages)))
    objects = ["<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[4 0 R 5 0 R 6 0 R]/D<</OFF[6 0 R]>>>>>>", f"<</Type/Pages/Kids[{kids}]/Count {len(pages)}>>",
               "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>", *(f"<</Type/OCG/Name({name})>>" for name in ("A", "B", "Off")),
               "<</A 4 0 R/B 5 0 R/Off 6 0 R>>", "<</F 3 0 R>>"]
    for content in pages:
        objects += [f"<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents {len(objects) + 2} 0 R/Resources<</Font 8 0 R/Properties 7 0 R>>>>",
                    f"<</Length {len(content)}>>stream\n{content}\nendstream"]
    return pdf_of(objects)


def text(x, y, words, size=10):
    return f"BT /F {size} Tf {x} {y} Td ({words}) Tj ET\n"


def layer(name, content):
    return f"/OC /{name} BDC\n{content}EMC\n"


WORDS = "harbour mayor bridge school garden market winter summer ferry timber doctor letter window kitchen river".split()


def paragraph(top, lines, page=0):
    return "".join(text(60, top - 13 * i, " ".join(WORDS[(7 * page + 3 * i + word * (page + 1)) % 15] for word in range(12))) for i in range(lines))


# Boxes that lines connect, and who works there.
PLACES = {"Mayor": (250, 600), "Roads": (70, 520), "Parks": (195, 520), "Schools": (320, 520), "Taxes": (445, 520), "Bridges": (70, 440), "Ferries": (195, 440),
          "Gardens": (320, 440), "Fees": (445, 440)}
BOXES = "".join(f"{x + 47} {y + 36} m {297 if y > 500 else 0.7 * x + 100} {y + 80 if y < 500 else 600} l S\n" for x, y in PLACES.values() if y < 600)
BOXES += "".join(f".85 .9 1 rg {x} {y} 95 36 re B\n" for x, y in PLACES.values()) + "0 g\n"
NAMES = "".join(text(x + 8, y + 21, name, 9) + text(x + 8, y + 8, "Anna Keller", 9) for name, (x, y) in PLACES.items())
STAMP = "0.8 g BT /F 70 Tf 0.7 0.7 -0.7 0.7 200 250 Tm (COPY) Tj ET 0 g\n"
CURVES = "".join(f"{x} 200 m {x + 60} 500 {x + 120} 180 {x + 180} 420 c S\n" for x in range(140, 300, 20))

PAGES = {
    "sentence through layers": (
        document(paragraph(700, 4) + layer("A", text(60, 600, "The postal code is")) + text(143, 600, "33300 in this case,") + layer("B", text(230, 600, "and the town"))
                 + text(290, 600, "is Bordeaux.")), "Thepostalcodeis33300inthiscase,andthetownisBordeaux."),
    "print and values of a form": (
        document(layer("A", paragraph(700, 4) + "".join(text(60, 600 - 24 * i, word) for i, word in enumerate(["Surname:", "Town:", "Phone:"])))
                 + "".join(text(150, 600 - 24 * i, word) for i, word in enumerate(["Keller", "Basel", "061 123 45"]))), "Surname:Keller.*Town:Basel.*Phone:06112345"),
    "names in another layer than their chart": (
        document(paragraph(700, 4) + layer("A", BOXES) + layer("B", NAMES) + paragraph(400, 8)), r"Figure\[\].*\[Mayor.*Roads.*Parks.*Schools"),
    "names in the layer of their chart": (
        document(paragraph(700, 4) + layer("A", BOXES + NAMES) + paragraph(400, 8)), r"Figure\[Mayor[^\]]*Schools"),
    "hidden layer": (
        document(paragraph(700, 4) + layer("A", text(60, 600, "Open on")) + layer("Off", text(100, 600, "Sundays and")) + text(100, 600, "Mondays.")), "OpenonMondays"),
}


def main():
    failed = False
    with tempfile.TemporaryDirectory() as place:
        source, tagged = pathlib.Path(place, "page.pdf"), pathlib.Path(place, "tagged.pdf")

        def heard(file):
            source.write_text(file)
            subprocess.run([sys.argv[1], "tag", source, "-o", tagged, "--force"], check=True, capture_output=True)
            return structure(tagged)

        for name, (file, wanted) in PAGES.items():
            tags = heard(file)
            if not re.search(wanted, re.sub(r"[A-Z]\w*\[\]?|\]", "", tags) if "[" not in wanted else tags):
                print(f"{name}: {tags}")
                failed = True
        # It is told neither with the drawing that it lies on nor by itself.
        stamped = heard(document(*(paragraph(740, 4, page) + CURVES + layer("A", STAMP) + paragraph(150, 4, page + 5) for page in range(5))))
        if "COPY" in stamped:
            print(f"stamp: {stamped}")
            failed = True
    return failed


if __name__ == "__main__":
    sys.exit(main())
