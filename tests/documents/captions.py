#!/usr/bin/env python3
"""Tags pages with a table or a picture, and looks which of the lines round it are its caption.

usage: captions.py HOST"""
import pathlib
import re
import subprocess
import sys
import tempfile

from figures import lines, text
from small_text import structure
from tables import document, rules


def table(top):
    """Narrower than the captions."""
    return rules([72, 152, 232], [top + 20 * i for i in range(5)]) + "".join(
        text(top + 14 + 20 * row, f"{word}{row}", x) for row in range(4) for x, word in [(78, "pier"), (158, "berth")])


def picture(top, bottom, left=72, width=468):
    return f"q {width} 0 0 {bottom - top} {left} {792 - bottom} cm BI /W 2 /H 2 /CS /G /BPC 8 ID 0Az5 EI Q\n"


def heading(top, words):
    return f"BT /F 14 Tf 72 {792 - top} Td ({words}) Tj ET\n"


def small(top, words):
    return heading(top, words).replace("/F 14", "/F 8")


MEMBERS = "Table 1. Members of the board and of all its committees by town and by year"
BODY = lines(100, 4), lines(300, 4)
HOURS = rules([72, 152, 232], [160 + 20 * i for i in range(5)]) + "".join(
    text(174 + 20 * row, words, x) for row in range(4) for x, words in [(78, f"at {9 + row}.15"), (158, f"berth{row}")])
LONG = rules([72, 152, 232], [90 + 20 * i for i in range(31)]) + "".join(
    text(104 + 20 * row, f"{word}{row}", x) for row in range(30) for x, word in [(78, "pier"), (158, "berth")])
PAIR = picture(150, 270, 72, 224) + picture(150, 270, 316, 224)
# The pages, and the tables, pictures and captions on them as they follow each other.
DOCUMENTS = {
    "above_a_table": ([BODY[0] + text(170, MEMBERS) + table(180) + BODY[1]], "Table[" + MEMBERS),
    "below_a_table": ([BODY[0] + table(160) + text(254, MEMBERS) + BODY[1]], "Table[ " + MEMBERS),
    "below_a_picture": ([BODY[0] + picture(150, 270) + text(284, "Figure 2. The harbour") + lines(310, 4)], "Figure[ Figure 2. The harbour"),
    "below_two_pictures": ([BODY[0] + PAIR + text(284, "Figure 2. The harbour, and the ships that came to it in the last summer") + lines(310, 4)],
                           "Figure[ Figure[ Figure 2. The harbour, and the ships that came to it in the last summer"),
    "below_one_of_two_that_touch": ([BODY[0] + picture(150, 270, 72, 224) + picture(150, 270, 300, 224) +
                                     text(284, "Figure 2. The harbour in June and in July") + lines(310, 4)],
                                    "Figure[ Figure[ Figure 2. The harbour in June and in July"),
    "below_two_with_a_word_between": ([BODY[0] + picture(150, 270, 72, 180) + text(210, "then", 295) + picture(150, 270, 360, 180) +
                                       text(284, "Figure 2. The harbour, before and after the great storm of the last summer") + lines(310, 4)],
                                      "Figure[ Figure[ Figure 2. The harbour, before and after the great storm of the last summer"),
    "below_each_of_two": ([BODY[0] + PAIR + text(284, "Figure 2. The harbour") + text(284, "Figure 3. The ships", 316) + lines(310, 4)],
                          "Figure[ Figure 2. The harbour Figure[ Figure 3. The ships"),
    "above_two_pictures": ([BODY[0] + text(170, "Figure 2. The harbour, and the ships that came to it in the last summer") +
                            picture(190, 280, 72, 224) + picture(180, 280, 316, 224) + lines(310, 4)],
                           "Figure 2. The harbour, and the ships that came to it in the last summer Figure[ Figure["),
    "each_above_its_own": ([BODY[0] + text(170, "Table 1. Members") + table(180) + text(290, "Table 2. Guests") + table(300)],
                           "Table[Table 1. Members Table[Table 2. Guests"),
    "between_picture_and_table": ([picture(100, 200) + text(214, "Table 1. Members") + table(224) + lines(330, 4)],
                                  "Figure[ Table[Table 1. Members"),
    "title_of_two_lines": ([BODY[0] + text(158, "Table 1. Members by town") + text(170, "in thousands") + table(180) + BODY[1]],
                           "Table[Table 1. Members by town in thousands"),
    "title_of_a_chart": ([BODY[0] + text(160, "Figure 1. Ships by year") + text(192, "Results", 280) + picture(204, 290) + lines(320, 4)],
                         "Figure 1. Ships by year]P[Results Figure["),
    "on_each_page": ([BODY[0] + text(170, "Table 1. Members by town") + table(180), text(60, "Table 1 \\(cont'd\\)") + table(70),
                      text(60, "Table 1 \\(cont'd\\). Towns of the north") + table(70)],
                     "Table[Table 1. Members by town]P[Table 1 (cont'd). Towns of the north"),
    "sentence": ([BODY[0] + text(170, "Table 1 shows the members.") + table(180) + BODY[1]], "Table["),
    "picture_that_is_spoken_of": ([picture(60, 120, 72, 90) + small(134, "Figure 1 shows the harbour in June.") + picture(170, 290) +
                                   small(304, "Figure 1, The harbour") + lines(330, 4), lines(60, 30), lines(60, 30)],
                                  "Figure[ Figure[ Figure 1, The harbour"),
    "date_above_a_list": ([heading(100, "Who brings what?") + text(160, "Saturday 22 June, in the yard") + table(170) + text(290, "If it rains, we meet inside.")], "Table["),
    "hour_below_hours": ([heading(100, "Who comes when?") + HOURS + text(256, "at 14.30 coffee in the yard"), lines(100, 20)], "Table["),
    "feet_below_tables": ([text(70, "Schedule of the ferries") * (page == 1) + LONG + text(735, f"Revised 2024-03-04    page {page}") for page in (1, 2, 3)], "Table["),
    "headings": ([lines(100, 30)] + [heading(100, f"Annex {n}. Fees") + table(120) + lines(230, 20) for n in range(1, 5)], "Table[" * 4),
}


def main():
    failed = False
    with tempfile.TemporaryDirectory() as place:
        for name, (pages, expected) in DOCUMENTS.items():
            path, tagged = pathlib.Path(place, f"{name}.pdf"), pathlib.Path(place, f"{name}.tagged.pdf")
            path.write_text(document(*pages))
            subprocess.run([sys.argv[1], "tag", path, "-o", tagged], check=True, capture_output=True)
            found = "".join(re.findall(r"Table\[|Figure\[|(?<=Caption\[P\[).*?(?=\]\])", structure(tagged)))
            good = found == expected.replace(" ", "")
            print(name, "" if good else f"is read as {found}, not as {expected}")
            failed |= not good
    return failed


if __name__ == "__main__":
    sys.exit(main())
