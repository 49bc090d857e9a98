#!/usr/bin/env python3
"""Tags documents of running text and looks whether each paragraph is one element with its whole text, in the order
in which a person reads.

usage: paragraphs.py HOST FOLDER"""
import pathlib
import re
import subprocess
import sys
import tempfile

from small_text import document
from tables import document as pages, text

# Two columns under a common title; the page number stands in the gutter.
ARTICLE = [
    ("Flow in shallow wells", "Flow in shallow wells"),
    ("Abstract", "Abstract"),
    ("The archive measures a list", "nobody has to travel at night."),
    ("1 Introduction", "1 Introduction"),
    ("The harbour authority publishes the minutes", "the timetable of the ferry."),  # in both, past a note
    ("2 Method", "2 Method"),
    ("3 Results", "3 Results"),
]

# A text and its translation, written in turn. The one or the other is longer.
PAIRS = [
    (["The members of the club meet", "on the first Monday of each", "month, and everybody who asks", "may come along."],
     ["Les membres du club se voient", "chaque premier lundi du mois, et", "tout le monde est bienvenu."]),
    (["Whoever is late has to bring", "a cake for all of the others."],
     ["Celui qui arrive en retard", "apporte un gateau pour tous les", "autres, et des assiettes."]),
    (["The key of the hall hangs in", "the office, and goes back there", "on the next morning."],
     ["La clef de la salle se trouve", "au bureau, et elle y retourne", "le lendemain matin."]),
]


def translation():
    """Between lines that are as wide as both."""
    wide, top = "The rules of the club hang in the hall, and are sent to all members each year.", 688
    lines = [(72, 700 + 12 * i, 10, wide) for i in range(4)]
    for pair in PAIRS:
        for x, text in zip((72, 312), pair):
            lines += [(x, top - 12 * i, 10, line) for i, line in enumerate(text)]
        top -= 12 * max(map(len, pair))
    return document(lines + [(72, top - 12 * i, 10, wide) for i in range(4)])


# Of a script without capitals: a line below a picture, alone in its column, and the rest of its sentence in the next.
PRICES = ["從南岸開往北岸的村莊要十元", "星期天從那裏回來要八元"]
CUT = ["港口的船每天早上六點從南岸開往北岸的村", "莊，晚上八點再從那裏回來，星期天不開船，", "風大的時候也不開。"]


def below_picture():
    text = ["南岸的村莊晚上六點不開船，從那裏回來要八元"] * 14
    left = [(72, 700 - 18 * i, 10, line) for i, line in enumerate([*text[:5], "風大的時候也不開。"])]
    left += [(72, 570, 10, PRICES[0]), (72, 540, 10, PRICES[1]), (72, 300, 10, CUT[0])]
    right = [(320, 700 - 18 * i, 10, line) for i, line in enumerate([*CUT[1:], *text])]
    return document(left + right, "q 200 0 0 200 72 325 cm BI /W 2 /H 2 /CS /G /BPC 8 ID 0Az5 EI Q\n")


def label_on_next_page():
    """The text before it ends in a full line, as captions do without a stop."""
    lines = ["The boats that go to the north bank", *["and those that come from there, with"] * 8, "all that the towns have sold (left)"]
    below = ["Figure 5.", "", "Boats that wait for the tide on the", "south bank, seen from the harbour."]
    return pages(*["".join(text(72, top + 12 * i, line) for i, line in enumerate(some)) for top, some in ((600, lines), (72, below))])


# Begin and end of paragraphs as they follow each other in the document. Others may stand between them.
EXPECTED = {
    "letter.pdf": [
        ("Harbour Office, 12", "Quay Street"),
        ("We ask for three things:", "We ask for three things:"),
        ("• the minutes of the spring", "before the end of the month"),
        ("• every valve on the eastern", "with the help of volunteers"),
        ("The older bridge measures the cost", "https://harbour.example/plan."),
        ("Yours sincerely,", "Yours sincerely,"),
        ("The harbour master", "The harbour master"),
    ],
    "article.pdf": ARTICLE,
    "translation.pdf": [(text[0], text[-1]) for pair in PAIRS for text in pair],
    "below_picture.pdf": [(PRICES[0], PRICES[0]), (CUT[0], CUT[-1])],
    "label_on_next_page.pdf": [("Figure 5.", "Figure 5.")],
    "rotated.pdf": ARTICLE,
    "book.pdf": [
        ("1.1 History", "1.1 History"),
        ("The regional council publishes the cost", "while the road stays open."),
        ("Each district office records the flow", "the minutes of the spring meeting."),
        ("A second reader repairs the timetable", "has to travel at night."),
        ("Our own measurement reviews a list", "compares the cost of spare parts."),
        ("1. every valve on the eastern line", "the budget has not grown"),
        ("4. the depth of the basin", "with the help of volunteers"),
        ("A second reader reports the cost", "quarter of the former price."),
        ("1.2 Building", "1.2 Building"),
    ],
}
MADE = {"translation.pdf": translation, "below_picture.pdf": below_picture,
        "label_on_next_page.pdf": label_on_next_page}


def bare(text):
    return re.sub(r"\s", "", text)


def paragraphs(document):
    """The texts of all block elements, without blanks: whether words stand apart is another question."""
    found = []
    structure = subprocess.run(["pdfinfo", "-struct-text", document], capture_output=True, text=True, check=True).stdout
    for line in structure.splitlines():
        if re.match(r"\s*(Lbl|LBody) \(block\)", line):
            continue  # the parts of a list item
        if re.match(r"\s*\w+ \(block\)", line):
            found.append("")
        elif found and not re.match(r"\s+/|\s*\w+ \(inline\)|\s*(Part|Sect|TOC|TOCI):?$", line):
            found[-1] += bare(re.sub(r'^\s*"|"$', "", line))
    return found


def main():
    host, folder = sys.argv[1:]
    failed = False
    for name, expected in EXPECTED.items():
        with tempfile.TemporaryDirectory() as place:
            source, tagged = pathlib.Path(folder, name), str(pathlib.Path(place, name))
            if name in MADE:
                source = pathlib.Path(place, "made.pdf")
                source.write_text(MADE[name]())
            subprocess.run([host, "tag", source, "-o", tagged], check=True)
            rest = paragraphs(tagged)
        for begin, end in expected:
            at = next((i for i, text in enumerate(rest) if text.startswith(bare(begin)) and text.endswith(bare(end))), None)
            if at is None:
                near = [text for text in rest if text.startswith(bare(begin)[:12])][:1]
                print(f'{name}: no paragraph here from "{begin}" to "{end}"', *near)
                failed = True
            else:
                del rest[: at + 1]
    return failed


if __name__ == "__main__":
    sys.exit(main())
