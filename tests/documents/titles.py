#!/usr/bin/env python3
"""Tags small documents, each with lines that look like titles, and looks at which of them became headings.

usage: titles.py HOST"""
import pathlib
import re
import sys
import tempfile

from headings import elements, pdf

TEXT = ("F 11 Whoever comes to the harbour shows a paper with the name of a boat, and says how",
        "F 11 long it stays. The master writes that down, and asks for the fee of the first day.", "")

ARTICLES = ("Boats", "Nets", "Lamps", "Ropes")


def sheet(*lines):
    """A page of lines below each other: font, size and words, or "" for a gap. "^" centres a line, ">" moves it to the right, "_" makes
    it a link by its colour and the line under it, and "/" slants it a little. Words between stars are bold."""
    page, y = "", 740
    for line in lines:
        if not line:
            y -= 11
            continue
        font, size, words = line.split(" ", 2)
        y, width = y - 1.25 * int(size), len(words) * int(size) * 0.5
        x = 306 - width / 2 if "^" in font else 380 if ">" in font else 72
        slant = "0.98 0.17 -0.17 0.98" if "/" in font else "1 0 0 1"
        colour = "0 0 1 rg" if "_" in font else "0 g"
        shown = " ".join(f"/{'B' if i % 2 else font[0]} {size} Tf ({part}) Tj" for i, part in enumerate(words.split("*")))
        page += f"{colour} BT {slant} {x} {y} Tm {shown} ET\n"
        page += f"{x} {y - 2} {width} 0.5 re f 0 g\n" if "_" in font else ""
    return page


PICTURE = "".join(f"{206 + 40 * n} 560 m 306 660 l {246 + 30 * n} 600 l S\n" for n in range(6))
LARGE = tuple(line.replace("F 11", "F 12") for line in TEXT)
# Rows of names and numbers in small letters.
TABLE = "".join(f"72 {y} m 552 {y} l S\n" for y in range(60, 741, 20)) + "".join(f"{x} 60 m {x} 740 l S\n" for x in range(72, 553, 80)) + "BT /F 7 Tf " + " ".join(
    f"1 0 0 1 {x} {y} Tm ({'Boats and nets' if x < 80 else f'paid in {x * y}'}) Tj" for y in range(66, 740, 20) for x in range(76, 550, 80)) + " ET"
# The colon of far-east text.
WIDE_COLON = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold/Encoding<</Type/Encoding/Differences[128/uniFF1A]>>>>"

# What a document shows, its pages, and its headings. Some have another bold font, or a link.
CASES = {
    "a slanted title, and no stamp across the page": (
        [sheet("B/ 24 Evenings at the Old Pier", "", "", "", *TEXT, "B 14 Fees", *TEXT) + "BT /B 40 Tf 0.7 0.7 -0.7 0.7 200 300 Tm (COPY) Tj ET"],
        ["H1 Evenings at the Old Pier", "H2 Fees"]),
    "a title below the date at the top, above larger titles": (
        [sheet("F> 8 As of 3/5/2026", "B^ 11 Boats of the Old Pier", "", "", "B 12 Small boats", "", *TEXT, "B 12 Ships", "", *TEXT * 2)],
        ["H1 Boats of the Old Pier", "H1 Small boats", "H1 Ships"]),
    "the title of each card on a sheet that is cut up": (
        [sheet(*("B 16 Rowing Club of the Old Pier", "", *TEXT, *("",) * 6) * 4)], ["H1 Rowing Club of the Old Pier"] * 4),
    "a title of several lines that counts on with a sign": (
        [sheet("B 11 Lesson #1 - Boats", "", *TEXT * 2, "B 11 Lesson #2 - for all", "B 11 who work with nets and boats", "B 11 in the harbour or on the sea", "",
               *TEXT * 2, "B 11 Lesson #3 - Lamps", "", *TEXT * 2)],
        ["H1 Lesson #1 - Boats", "H1 Lesson #2 - for all who work with nets and boats in the harbour or on the sea", "H1 Lesson #3 - Lamps"]),
    "a plain line above a text that is a list, unless it leads to that": (
        [sheet("F 11 Notes of the harbour in March", "", "", *(f"F 11 - {words}" for words in ("Boats for the summer", "All lamps are mended", "Nets, on 29 April") * 3))],
        ["H1 Notes of the harbour in March"]),
    "no line that leads to a list": (
        [sheet("F 11 The harbour needs in March:", "", "", *(f"F 11 - {words}" for words in ("Boats for the summer", "New lamps", "Nets of all kinds") * 3))], []),
    "no words that a sentence leads to": (
        [sheet("B 14 Dances", "", "F 11 The first dance of this winter will be held at", "B 11 The Old Pier", "F 11 and is free.", "", *TEXT,
               "B 14 Meals", "", "F 11 Whoever wants to eat with the crews of all the boats can do so on", "B 11 Sunday 7 June", *TEXT)],
        ["H1 Dances", "H1 Meals"]),
    "titles below texts that lack their stop": (
        [sheet(*(line for name in ARTICLES for line in (
            f"B 12 {name}", *TEXT[:-1], f"F 11 Nobody knows what these {'are for' if name == 'Nets' else 'cost.'}", "")))],
        [f"H1 {name}" for name in ARTICLES]),
    "a title in capitals that ends in initials": (
        [sheet("B^ 11 CHANGES TO THE STATUTES OF THE UNITED MASTERS OF THE H.M.A.", "F^ 11 as they were read on 3 May 2026 at the old pier", "", "",
               *(line for part in ("I - DUTIES", "II - FEES") for line in (f"F 11 {part}", "", "C 11 Article 1: Boats", *TEXT, "C 11 Article 2: Nets", *TEXT)))],
        ["H1 CHANGES TO THE STATUTES OF THE UNITED MASTERS OF THE H.M.A.",
         *(title for part in ("I - DUTIES", "II - FEES") for title in (f"H2 {part}", "H3 Article 1: Boats", "H3 Article 2: Nets"))]),
    "no line of an address": (
        [sheet("B 14 Fees", "", *TEXT, "F 11 Nobody pays twice.", "B 11 3 Pier Road", "B 11 Old Town CA 94114", "F 11 Rates are", "F 11 told there.", "", "B 14 Boats", "", *TEXT)],
        ["H1 Fees", "H1 Boats"]),
    "no link among the titles of a programme": (
        [sheet("B^ 16 Harbour Day 2026", "B^ 11 9.00 am on the old pier", "B_^ 14 click here to come", "", "", "B 11 9.00-9.50 Boats", "B 11 9.00-9.10 Opening", *TEXT,
               "B 11 9.10-9.50 Nets", *TEXT, "B 11 9.50-10.30 Lamps", *TEXT)],
        ["H1 Harbour Day 2026", "H2 9.00 am on the old pier", "H2 9.00-9.50 Boats", "H2 9.00-9.10 Opening", "H2 9.10-9.50 Nets", "H2 9.50-10.30 Lamps"],
        {"link": "200 685 410 702"}),
    "nobody who signs, but a title at the right of its text": (
        [sheet("B 14 Fees", "", *TEXT, "", "B> 11 THE HARBOUR MASTER", "B> 12 Anna Lee", "", "F 9 AL/bm"),
         sheet("B 14 Boats", "", *TEXT, "B> 14 Nets", "", *TEXT)], ["H1 Fees", "H1 Boats", "H1 Nets"]),
    "nobody who signs below the last sentence, but a person above what is told of him": (
        [sheet("B 14 Fees", "", *TEXT, "B 14 Boats", "", *TEXT, "B 12 J. M. Miller", "", *TEXT, "", "B 12 A. B. Lee, Master", "F 11 Harbour Office")],
        ["H1 Fees", "H1 Boats", "H2 J. M. Miller"]),
    "nobody who said what stands above, but titles below that": (
        [sheet("B^ 18 Harbour Days", "", "I^ 11 \"We never saw a boat that we did not want to mend.\"", "F^ 12 Anna Lee", "", "", *TEXT * 2,
               "I^ 11 \"Nobody leaves the old pier without a lamp.\"", "B^ 12 Old Lamps", "", *TEXT,
               "I^ 11 \"Whoever has no boat can swim.\"", "", "F^ 14 Summer Nights", "", *TEXT)],
        ["H1 Harbour Days", "H2 Old Lamps", "H2 Summer Nights"]),
    "no address at the head of a letter": (
        [sheet("F^ 12 P. O. Box 10203 - Old Town, PA 15234", "", "", "F 11 To all masters:", "", *TEXT * 3)], []),
    "no greeting, and no long sentence that an article begins with": (
        [sheet("B 18 Harbour News", "", "B 12 Dear masters of all boats,", "", *TEXT, "B 16 New Lamps", "", "B 13 The lamps of the old pier will be lit again from the first night of winter,",
               "B 13 as the council has found a way to pay for the oil.", "", *TEXT, "B 16 Old Nets", "", *TEXT)], ["H1 Harbour News", "H2 New Lamps", "H2 Old Nets"]),
    "the titles before tables that hold most of what is said": (
        [sheet("B_^ 12 T H E   H A R B O U R", "", "B^ 12 REPORT ON ALL BOATS THAT CAME TO THE OLD PIER IN THE", "B^ 12 WINTER AND ON WHAT WAS PAID FOR THEM.", "",
               *LARGE, "B^ 12 R E P O R T", "", *LARGE * 3), sheet(*LARGE * 4), *[TABLE] * 6],
        ["H1 T H E H A R B O U R", "H2 REPORT ON ALL BOATS THAT CAME TO THE OLD PIER IN THE WINTER AND ON WHAT WAS PAID FOR THEM.", "H2 R E P O R T"]),
    "a blue title with a line under it": ([sheet("B_^ 14 Harbour Town Hall", "", "B^ 12 Meeting of 3 May 2026", "", *TEXT, "B 11 Fees", *TEXT)], 
                                           ["H1 Harbour Town Hall", "H2 Meeting of 3 May 2026", "H3 Fees"]),
    "titles above lines that end in bold words": (
        [sheet("B 11 Fees", *TEXT, "", "B 11 Lost Nets", "F 11 All nets that were lost at the old pier can be fetched on *2 June 2026.*", "",
               "B 14 Nobody Leaves the Harbour at Night Without Lamps", "F 11 Those who have *none* can buy some at the *old pier* at noon.")],
        ["H1 Fees", "H1 Lost Nets", "H1 Nobody Leaves the Harbour at Night Without Lamps"]),
    "the bold lines that a document begins with, though they end with a stop": (
        [sheet("B 11 Minutes of the meeting of the masters of all harbours on 3 May 2026 at", "B 11 the old pier in Old Town.", "", "F 11 Begin: 7 pm", "",
               *(line for n, name in enumerate(ARTICLES, 1) for line in (f"B 11 Item {n}: {name}", "", *TEXT)))],
        ["H1 Minutes of the meeting of the masters of all harbours on 3 May 2026 at the old pier in Old Town.",
         *(f"H2 Item {n}: {name}" for n, name in enumerate(ARTICLES, 1))]),
    "no two sentences, though the last lacks its stop": (
        [sheet("B 18 Harbour News", "", *TEXT, "", "B 14 Bring all of your boats to the pier before the ice comes.", "B 14 The master of the harbour looks at each of them", "", *TEXT,
               "", "B 12 What Mr. Miller and Dr. Lee Found When They Looked at the Boats of Us All", "", *TEXT)],
        ["H1 Harbour News", "H2 What Mr. Miller and Dr. Lee Found When They Looked at the Boats of Us All"]),
    "a title above a picture, and one with a wide colon": (
        [sheet("F^ 11 The Old Harbour School", *("",) * 18, *TEXT, "B 11 Fees\\200", "", *TEXT) + PICTURE], ["H1 The Old Harbour School", "H1 Fees\uff1a"], {"bold": WIDE_COLON}),
    "titles of a form, of which one has a remark behind its colon": (
        [sheet("B 14 Come to the Harbour School", "", *TEXT, *(line for title in ("About the Crew: (PLEASE PRINT CLEARLY)", "About the Boat", "What the Master Agrees to")
                                                     for line in (f"B 11 {title}", "", "F 11 Name: ______________________________", "", "F 11 Home: ______________________________", "")))],
        ["H1 Come to the Harbour School", "H2 About the Crew: (PLEASE PRINT CLEARLY)", "H2 About the Boat", "H2 What the Master Agrees to"]),
    "a title that a rule parts from the text right above, and no bold words that end a text": (
        [sheet("B 16 Harbour Days", "", *TEXT[:-1], "B 11 Come to the Old Pier", "", *TEXT, *TEXT[:-1], "B 11 Nobody Pays Twice", "", *TEXT) + "72 676.5 480 0.7 re f"],
        ["H1 Harbour Days", "H2 Come to the Old Pier"]),
    "no report whose bold name is longer than what it says": (
        [sheet("B 14 Reports", "", "F 11 *Old Pier* - nobody came to the pier this winter", "", "F 11 *Report of the Harbour Master* - No report", "",
               "F 11 *Lamps* - The master asks for oil, and for somebody who lights the lamps of the old pier", "F 11 when he is at sea.", "", "B 14 Fees", "", *TEXT)],
        ["H1 Reports", "H1 Fees"]),
}


def main():
    wrong = 0
    with tempfile.TemporaryDirectory() as name:
        place = pathlib.Path(name)
        for what, (pages, expected, *options) in CASES.items():
            (place / "sheet.pdf").write_text(pdf(pages, **dict(*options)))
            found = [f"{tag} {text.strip()}" for _, tag, text in elements(sys.argv[1], place / "sheet.pdf", place) if re.fullmatch(r"H\d", tag)]
            if found != expected:
                print(f"{what}: {found}\n  expected {expected}")
                wrong += 1
    return bool(wrong)


if __name__ == "__main__":
    sys.exit(main())
