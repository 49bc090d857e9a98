#!/usr/bin/env python3
"""Tags documents with tables, ruled or not, and reads their rows and cells from the result.

usage: tables.py HOST FOLDER"""
import pathlib
import re
import subprocess
import sys
import tempfile

import painted_glyphs

from small_text import pdf_of


def document(*pages):
    objects = ["<</Type/Catalog/Pages 2 0 R>>",
               f"<</Type/Pages/Count {len(pages)}/Kids[{' '.join(f'{4 + 2 * i} 0 R' for i in range(len(pages)))}]>>",
               "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>"]
    for content in pages:
        objects += [f"<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents {len(objects) + 2} 0 R"
                    "/Resources<</Font<</F 3 0 R>>>>>>", f"<</Length {len(content)}>>stream\n{content}\nendstream"]
    return pdf_of(objects)


# Places are points from the top left corner.
def text(x, y, words):
    return f"BT /F 10 Tf {x} {792 - y} Td ({words}) Tj ET\n"


def rules(xs, ys, across=None, down=None, width=0.5):
    """A line at each x and at each y, from the first to the last of the others or over the extent given."""
    (left, right), (top, bottom) = across or (xs[0], xs[-1]), down or (ys[0], ys[-1])
    return (f"{width} w\n" + "".join(f"{x} {792 - top} m {x} {792 - bottom} l S\n" for x in xs) +
            "".join(f"{left} {792 - y} m {right} {792 - y} l S\n" for y in ys))


XS = [72, 190, 308, 426, 540]
COLS = [72, 150, 228, 306, 384, 462, 540]
SENTENCE = "The harbour board meets on the first day of every month and reads the minutes."


def body(ys, first=0):
    return "".join(text(x + 6, y, f"{first + row}.{col}" if col else f"Pier{first + row}")
                   for row, y in enumerate(ys) for col, x in enumerate(XS[:-1]))


def prices(top, rows, first=0):
    """Rows without rules."""
    return body([top + 14 * i for i in range(rows)], first)


def ruled(top, rows, first=0):
    ys = [top + 20 * i for i in range(rows + 1)]
    return rules(XS, ys) + body([y + 14 for y in ys[:-1]], first)


def mitred(xs, ys):
    """The same grid in pieces: the borders of each cell, with clips that cut their ends aslant."""
    def corners(left, right, top, bottom, out):
        return [(left - out, 792 - bottom - out), (right + out, 792 - bottom - out), (right + out, 792 - top + out), (left - out, 792 - top + out)]

    def path(first, *others):
        return f"{first[0]} {first[1]} m " + "".join(f"{x} {y} l " for x, y in others)

    drawn = ""
    for cell in [(*x, *y) for y in zip(ys, ys[1:]) for x in zip(xs, xs[1:])]:
        outer, inner, ends = (corners(*cell, out) for out in (3, -3, 0))
        for i in range(4):
            drawn += f"q {path(outer[i], outer[i - 1], inner[i - 1], inner[i])}W* n {path(ends[i], ends[i - 1])}S Q\n"
    return drawn


def in_one_go(xs, ys):
    """The same grid of thin fills: a rule below each row, and all between its cells at once, from the dot in the corner on."""
    def bar(x, y, width, height):
        return f"{x} {792 - y} m {x + width} {792 - y} l {x + width} {792 - y - height} l {x} {792 - y - height} l h\n"

    return "".join(bar(xs[0], y, xs[-1] - xs[0], 0.6) + "f*\n" for y in ys) + "".join(
        bar(xs[-1], top - 0.6, 0.6, 0.6) + "".join(bar(x, top + 0.6, 0.6, bottom - top - 0.6) for x in xs) + "f*\n"
        for top, bottom in zip(ys, ys[1:]))


def filled(xs, cells, grid=rules):
    """A full grid; in each cell stand so many lines of text, or those with the numbers given."""
    ys, content = [100], ""
    for row in cells:
        rows = [range(lines) if isinstance(lines, int) else lines for lines in row]
        content += "".join(text(x + 4, ys[-1] + 12 + 12 * line, f"rope number {line}")
                           for x, lines in zip(xs, rows) for line in lines)
        ys.append(ys[-1] + 12 * max(max(lines, default=0) for lines in rows) + 18)
    return grid(xs, ys) + content


def worded(rows):
    """A full grid with a word in each cell."""
    return rules(XS[:len(rows[0]) + 1], [100 + 20 * row for row in range(len(rows) + 1)]) + "".join(
        text(x + 6, 114 + 20 * row, word) for row, words in enumerate(rows) for x, word in zip(XS, words))


def prose(top, lines):
    return "".join(text(72, top + 13 * i, SENTENCE) for i in range(lines))


def tags_of(path):
    return subprocess.run(["pdfinfo", "-struct-text", path], capture_output=True, text=True, check=True).stdout


def tables_of(path):
    """Each table as its rows, each row as the tags and spans of its cells; and all text in the order of the tags."""
    lines = tags_of(path)
    tables = []
    for tag, span in re.findall(r"^ *(?:(Table|TR|TH|TD)\b|/ColSpan (\d+))", lines, re.M):
        if tag == "Table":
            tables.append([])
        elif tag == "TR":
            tables[-1].append("")
        else:
            tables[-1][-1] += tag[1] if tag else span * (span != "1")
    return tables, re.sub(r"\s", "", "".join(re.findall(r'^ *"(.*?)"$', lines, re.M | re.S)))


HEAD, ROW = "HHHH", "HDDD"


def piece(rows):
    """Among numbers a word is a header, and one in the corner makes the first row a head."""
    return [HEAD] + [ROW] * (rows - 1)


def counted(rows):
    """Among numbers that rise from row to row the first row is like the others. Few rows do not tell."""
    return [ROW] * rows if rows > 3 else piece(rows)


def rows_of_words(top, *rows):
    """A full grid of three columns."""
    return rules([72, 130, 260, 540], [top + 20 * i for i in range(len(rows) + 1)]) + "".join(
        text(x, top + 14 + 20 * i, word) for i, row in enumerate(rows) for x, word in zip([78, 136, 266], row.split("|")))


def rows_at(top, step, *rows):
    """The same without rules."""
    return "".join(text(x, top + step * i, word) for i, row in enumerate(rows) for x, word in zip([78, 136, 266], row.split("|")))


def sheet(xs, *rows):
    """A full grid at the top of a page, with these columns."""
    return rules(xs, [72 + 20 * i for i in range(len(rows) + 1)]) + "".join(
        text(x + 6, 86 + 20 * i, word) for i, row in enumerate(rows) for x, word in zip(xs, row.split("|")))


def red_row(y, words):
    return "1 0 0 rg " + "".join(text(x, y, word) for x, word in zip([78, 136, 266], words.split("|"))) + "0 g\n"


def in_columns(left, right, top=72):
    """Running text in two columns of so many lines."""
    return "".join(text(x, top + 13 * i, f"{SENTENCE[:44]}") for x, lines in [(72, left), (320, right)] for i in range(lines))


def sheet_part(number, top, rows):
    """A page of a printed sheet, whose first column has one cell that goes on from page to page."""
    ys = [top + 24 * i for i in range(rows + 1)]
    return (rules(XS[:1], [], (0, 0), (top, ys[-1])) + rules(XS[1:], ys) + text(72, 752, f"Harbour plan {number} plan.xls") +
            "".join(text(x + 6, y + 14, word) for row, y in enumerate(ys[:-1])
                    for x, word in zip(XS[1:], [f"Mend pier {number}{row}", "Carpenters", f"{row + number}0%"])))


def article(x, title, number, lines):
    """In a column of a poster, with a title in larger letters."""
    return f"BT /F 16 Tf {x} {792 - 120} Td ({title}) Tj ET\n" + "".join(
        text(x, 150 + 13 * i, f"the board reads page {number}{i:02} and") for i in range(lines))


def drawn_title(x, y, letters):
    """A title whose letters are shapes: all that a reader of the file finds is its outline."""
    return "".join(f"{x + 9 * i} {792 - y} m {x + 9 * i} {802 - y} {x + 9 * i + 7} {802 - y} {x + 9 * i + 7} {792 - y} c f\n" for i in range(letters))


FOOT = text(72, 716, "/" * 160) + text(72, 728, "/" * 20) + text(72, 752, "Rules of the harbour")
TICK, DASH = "q 1 0 0 1 {} {} cm 1 w 0 3 m 3 0 l 8 8 l S Q\n", "{} {} 9 2 re f\n"
LOGO = "0 0.2 0.5 rg 290 30 m 300 60 310 60 320 30 c 310 45 300 45 290 30 c f 0 g\n"
PAPER = [100 + i * 2.8 for i in range(151)]
NOTES = [40 + 13 * i for i in range(5)] + [150 + 60 * i for i in range(6)] + [560 + 13 * i for i in range(5)]
TOWNS = [line.split(",") for line in
         ["Town,Bridge,Keeper", "Aldham,Stone arch,Ida Moss", "Ockley,Iron span,Karl Fenn", "Corton,Wooden deck,Una Pell", "Dunwich,Chain,Olga Reed"]]

VALUES = [240, 345, 450, 555]


def values(top, *names):
    return "".join(text(36, top + 11 * i, name) + "".join(text(x, top + 11 * i, f"{i}.{x % 7}") for x in VALUES) for i, name in enumerate(names))


STAFF = [line.split(",") for line in
         ["Department,Responsible person,Building", "Sales,Anna Lee,North", "Stores,Ben Ward,South", "Sails,Cara Holt,East", "Crew,Dan Pike,West"]]
POSTS = [["Master", "Not yet known"], ["Mate", "Anna Lee"], ["Pilot", "Ben Ward"], ["Cook", "Cara Holt"]]
# The pages, the tables, and text that must stand together.
MADE = {
    "only_column_rules_go_on": (
        [prose(72, 6) + ruled(632, 5), rules(XS[1:-1], [], (0, 0), (40, 200)) + body([70, 120, 170], 5) + prose(240, 3)],
        [counted(5) + [ROW] * 3], "Pier77.17.27.3Theharbour"),
    "text_between_pieces": (
        [prose(72, 6) + ruled(632, 5), prose(72, 2) + ruled(110, 3)], [counted(5), counted(3)], ""),
    "three_pieces": (
        [prose(72, 6) + ruled(632, 5), ruled(72, 33), ruled(72, 3) + prose(240, 3)], [counted(5) + counted(33) + counted(3)], ""),
    "a_logo_below_each_piece": (
        [prose(72, 6) + ruled(632, 5) + LOGO, ruled(72, 31) + LOGO, ruled(72, 3) + prose(240, 3) + LOGO], [counted(5) + counted(31) + counted(3)], ""),
    "a_picture_between_pieces": (
        [prose(72, 6) + ruled(600, 5) + LOGO, ruled(72, 3) + prose(240, 3)], [counted(5), counted(3)], ""),
    "captions_of_their_own": (
        [prose(72, 6) + text(72, 622, "Table 1. Ships by pier") + ruled(632, 5), text(72, 72, "Table 2. Crews by pier") + ruled(82, 3) + prose(240, 3)],
        [counted(5), counted(3)], "Table2.CrewsbypierPier0"),
    "the_same_caption_again": (
        [prose(72, 6) + text(72, 622, "Table 1. Ships by pier") + ruled(632, 5), text(72, 72, "Table 1 (continued)") + ruled(82, 3) + prose(240, 3)],
        [counted(5) + counted(3)], ""),
    "one_caption_below_both_pieces": (
        [prose(72, 6) + ruled(632, 5), ruled(72, 3) + text(72, 146, "Table 1. Ships by pier") + prose(240, 3)], [counted(5) + counted(3)], ""),
    # A sentence goes on in the first, the second has no name, and the third is a row of its own.
    "a_row_cut_by_the_page": (
        [prose(72, 6) + rows_of_words(650, "Key|Name|What it does", "H|Horn|It calls all ships"), rows_of_words(72, "||back into the harbour.", "L|Light|It shows the way.") + prose(240, 3)],
        [["HHH", "HDD", "HDD"]], "Itcallsallshipsbackintotheharbour.LLight"),
    # The names of the columns stand below a title and what the sheet tells of itself.
    "a_sheet_on_several_pages": (
        [rules([XS[0], XS[-1]], [60, 80, 100, 120], down=(60, 120)) + rules([XS[1], XS[3]], [], (0, 0), (80, 120)) + rules([XS[2]], [], (0, 0), (100, 120)) +
         text(240, 74, "Aims of the harbour") + text(78, 94, "Last change") + text(196, 94, "9 June 2021") + text(432, 94, "38.87%") +
         "".join(text(x + 6, 114, word) for x, word in zip(XS, ["Aim", "Step", "Crew", "Share"])) + sheet_part(1, 120, 24) + text(78, 300, "Safe piers"),
         sheet_part(2, 60, 26), sheet_part(3, 60, 25), sheet_part(4, 60, 12)],
        [["H4", "HD2D", "HHHH", "HDDD"] + ["DDD"] * 23 + ["DDDD"] + ["DDD"] * 25 + ["DDDD"] + ["DDD"] * 24 + ["DDDD"] + ["DDD"] * 11], "Carpenters240%Mendpier20"),
    "heads_below_empty_rows": (
        [sheet([72, 190, 308, 540], "||", "||", "Place|Code|Route", "||", "Gull Bay|220|CLI", "Gull Bay North|221|CLI", "Heron|962|CLI", "Tern|314|CLI")],
        [["DDD", "DDD", "HHH", "DDD"] + ["HDD"] * 4], ""),
    # The frame of a poster and the rules between its columns make no table; what stands in a column may be one.
    "columns_of_a_poster": (
        [rules([40, 572], [40, 90, 740]) + rules([220, 400], [], (0, 0), (90, 740)) +
         "BT /F 20 Tf 60 716 Td (How the harbour is kept) Tj ET\n" + article(50, "Ships", 1, 40) + article(234, "Piers", 2, 12) +
         rules([232, 290, 340, 390], [320, 340, 360, 380]) + "".join(
             text(x, 334 + 20 * i, word) for i, row in enumerate(["Pier|Tons|Crew", "North|12|7", "South|8|4"])
             for x, word in zip([236, 294, 344], row.split("|"))) +
         "".join(text(234, 400 + 13 * i, f"the crew reads page 3{i:02} and") for i in range(20)) + article(410, "Crews", 4, 42)],
        [["HHH", "HDD", "HDD"]], "page139andPiers"),
    "a_row_without_name": (
        [prose(72, 6) + rows_of_words(650, "Key|Name|What it does", "H|Horn|It calls all ships."), rows_of_words(72, "||Not at night.", "L|Light|It shows the way.") + prose(240, 3)],
        [["HHH", "HDD", "HDD"]], "Itcallsallships.Notatnight.LLight"),
    "a_sum_without_name": (
        [prose(72, 6) + rows_of_words(650, "Key|Name|Tons", "H|Horn|12"), rows_of_words(72, "|All signs|12") + prose(240, 3)],
        [["HHH", "HDD", "DDD"]], "HHorn12Allsigns12"),
    "other_heads_on_the_next_page": (
        [prose(72, 6) + rows_of_words(650, "", "H|Horn|It calls all ships.") + red_row(664, "Key|Name|Aim"),
         rows_of_words(72, "", "Heron|North|Anna Berg") + red_row(86, "Ship|Berth|Owner") + prose(240, 3)],
        [["HHH", "HDD"], ["HHH", "HDD"]], ""),
    "from_the_last_column_to_the_first": (
        [in_columns(40, 18) + rules([320, 420, 540], [650, 670, 690]) + "1 0 0 rg " + text(324, 664, "Ship") + text(424, 664, "Berth") + "0 g\n" +
         text(324, 684, "Heron") + text(424, 684, "North"),
         rules([72, 172, 292], [72, 92, 112]) + "1 0 0 rg " + text(76, 86, "Ship") + text(176, 86, "Berth") + "0 g\n" +
         text(76, 106, "Gull") + text(176, 106, "West") + in_columns(40, 18, 140)],
        [["DD"] * 4], ""),
    # The rows of a wide table go on at the right, on a sheet of its own. Rows that have names again are of another table.
    "sheets_of_a_wide_table": (
        [sheet([72, 190, 308, 540], "Pier|Tons|Ships", "North|12.5|7", "South|8.5|4", "East|6.0|2"),
         sheet([72, 250, 540], "Crews|Cranes", "31|3", "18|2", "9|1")],
        [["HHHHH"] + ["HDDDD"] * 3], "North12.57313South"),
    "tables_with_equal_rows": (
        [sheet([72, 190, 308, 540], "Pier|Tons|Ships", "North|12.5|7", "South|8.5|4", "East|6.0|2"),
         sheet([72, 250, 540], "Crew|Boats", "Heron|3", "Gull|2", "Tern|1")],
        [["HHH"] + ["HDD"] * 3, ["HH"] + ["HD"] * 3], "North12.57South8.54East6.02Crew"),
    "notes_between_pieces": (
        [prose(72, 6) + "BT /F 6 Tf 440 660 Td (1) Tj ET\n" + ruled(600, 5) +
         "BT /F 6 Tf 72 62 Td (1) Tj /F 8 Tf 4 -3 Td (The board of the old harbour.) Tj ET\n", ruled(72, 3) + prose(240, 3)],
        [counted(5) + counted(3)], "Theboardoftheoldharbour."),
    "unruled_rows_go_on": (
        [prose(72, 40) + prices(600, 4) + FOOT, prices(72, 1, 4) + prose(110, 4) + FOOT], [["HDDD"] * 5], "Pier44.1"),
    "an_unruled_table_goes_on": (
        [prose(72, 40) + prices(600, 4) + FOOT, prices(72, 5, 4) + prose(170, 4) + FOOT], [["HDDD"] * 9], "Pier44.1"),
    # No name of the page before goes on below it.
    "a_title_after_unruled_rows": (
        [prose(72, 40) + rows_at(600, 14, "Pier|Tons|Ships", "North pier|3.5|7", "South pier|2.5|4", "East pier|4.5|8", "Old pier|7.5|1") + FOOT,
         text(78, 72, "Harbour").replace("/F 10", "/F 16") + text(78, 90, "at noon") + prose(130, 4) + FOOT], [["HHH"] + ["HDD"] * 4], ""),
    # A name that goes on in the next line, and one of two rows.
    "names_alone_amid_rows_that_go_on": (
        [prose(72, 40) + rules([], [590, 672], (72, 540), (0, 0)) +
         rows_at(604, 20, "Bell|bool|Calls the crews to the ships", "Depth|metres|How deep it is at low water", "Rope|count|Ropes that are left in store", "Light|colour|Shown to ships at night") + FOOT,
         rows_at(72, 20, "Harbour|person|Who is called when a ship comes in") + text(78, 83, "Master") +
         rows_at(103, 20, "Crew", "Pilot|person|Leads the ships past the rocks") + prose(150, 4) + FOOT],
        [["HDD"] * 7], "HarbourMasterpersonWhoiscalledwhenashipcomesinCrewPilot"),
    # Their words do not tell that the cells go on, but the lines are full. The page cuts the last row.
    "running_text_in_unruled_rows": (
        [prose(72, 40) + rows_at(604, 13, "Horn|(1)|Calls all ships; North Pier: Wakes the crews in the sheds;", "||Old Harbour: Wakes the Master; Ferries: Ask the Island for;",
                                 "||Passengers", "Light|(2)|Shows the way", "Gun|(3)|Salutes the Queen; South Pier: Calls the pilots to their;", "||Boats",
                                 "Bell|(4)|Calls the crews; Lighthouse: Tells of fog, North Pier only;") + FOOT,
         rows_at(72, 13, "||Old Harbour: Tells the hour", "Rope|(5)|Holds the ships;", "Flag|(6)|tells of storms") + prose(130, 4) + FOOT],
        [["HDD"] * 6], "only;OldHarbour:TellsthehourRope(5)Holdstheships;Flag(6)tells"),
    "rows_below_common_names": (
        [prose(72, 3) + rows_at(130, 14, "Fruit|3|Apples from the north farm", "||Pears from the south farm", "||Plums from the west farm",
                                "Bread|2|Rolls from the old baker", "||Loaves from the new mill", "Salt|1|Coarse from the island") +
         prose(250, 3)],
        [["DDD"] * 6], ""),
    "answers_below_each_other": (
        [prose(72, 3) + rows_at(130, 14, "Pier|Tons|Open", "North pier|3.5|no", "||yes", "South pier|2.5|no", "East pier|4.5|yes", "||no",
                                "West pier|1.5|yes", "Old pier|7.5|no", "New pier|8.5|yes") + prose(276, 3)],
        [["HHH", "HDD", "DDD", "HDD", "HDD", "DDD"] + ["HDD"] * 3], ""),
    "notes_below_unruled_rows_that_go_on": (
        [prose(72, 38) + "BT /F 6 Tf 440 210 Td (1) Tj ET\n" + prices(600, 4) +
         "BT /F 6 Tf 72 113 Td (1) Tj /F 8 Tf 4 -3 Td (The board of the old harbour, which meets on the first day) Tj 0 -10 Td (of every month.) Tj ET\n" + FOOT,
         prices(72, 1, 4) + prose(110, 4) + FOOT], [["HDDD"] * 5], "Pier44.1"),
    "notes_below_unruled_rows_amid_text": (
        [prose(72, 26) + prices(430, 4) + "BT /F 6 Tf 72 302 Td (1) Tj /F 8 Tf 4 -3 Td (The board of the old harbour.) Tj ET\n" + prose(520, 12) + FOOT,
         prices(72, 1, 4) + prose(110, 4) + FOOT], [["HDDD"] * 4], "Pier44.1"),
    "other_columns_on_the_next_page": (
        [prose(72, 40) + prices(600, 4) + FOOT, "1 0 0 1 45 0 cm\n" + prices(72, 5, 4) + "1 0 0 1 -45 0 cm\n" + prose(170, 4) + FOOT],
        [["HDDD"] * 4, ["HDDD"] * 5], "Pier44.1"),
    "one_row": (
        [prose(72, 4) + rules([72, 160, 540], [130, 150]) + text(78, 144, "Harbour master") + text(166, 144, "Anna Berg") + prose(170, 4)],
        [["HD"]], "HarbourmasterAnnaBerg"),
    "running_foot_in_boxes": (
        [prose(72, 40) + rules([72, 400, 540], [700, 720]) + text(78, 714, "Rules of the harbour") + text(406, 714, "Page 3")], [], "Rulesoftheharbour"),
    # Its sentence goes on below the label, so the row above and the running head are none of a table either.
    "a_text_that_goes_on_below_its_label": (
        [text(226, 72, "MANUAL OF THE HARBOUR") + text(540, 72, "9") + text(72, 92, "Horn [M]") + text(130, 92, "See bell.") +
         text(72, 107, "Bell [M]") + text(130, 107, f"{SENTENCE} Then it asks the") + text(92, 119, f"crews for what they need. {SENTENCE}") +
         text(92, 131, f"{SENTENCE[:60]}.") + prose(152, 30)],
        [], "Thenitasksthecrewsforwhattheyneed."),
    "a_word_beside_a_text": (
        [prose(72, 4) + rules([72, 160, 500], [130, 176]) + text(78, 156, "Important") +
         "".join(text(166, 143 + 13 * i, line) for i, line in enumerate(
             ["Before you leave the harbour, look at the lights on the pier, and wait until", "all of them are green. The master", "of the harbour turns them on."])) +
         prose(200, 4)],
        [["HD"]], "minutes.ImportantBeforeyouleavetheharbour,lookatthelightsonthepier,andwaituntilall"),
    "rows_to_be_filled_in": (
        [prose(72, 4) + rules(XS[:-1], [130, 150, 400]) + "".join(text(x + 6, 144, word) for x, word in zip(XS, ["Date", "Reason", "Amount"])) + prose(420, 4)],
        [["HHH", "DDD"]], "minutes.DateReasonAmountThe"),
    "heads_read_otherwise_than_data": (
        [prose(72, 4) + rows_of_words(140, "Key|Name|What it does", "H|Horn|It calls all ships back.") + prose(200, 2) +
         rows_of_words(230, "H|Horn|It calls all ships back.", "L|Light|It shows the way at night.") + prose(290, 2) +
         rows_of_words(320, "Berth|12a|north of the pier", "Quay|14b|south of the pier") + prose(380, 2) +
         rows_of_words(410, "Berth|12a|north of the pier") + prose(450, 2)],
        [["HHH", "HDD"], ["HDD"] * 2, ["HDD"] * 2, ["DDD"]], ""),
    "a_number_among_the_heads": (
        [prose(72, 4) + rules(COLS, [140, 160, 180, 200, 220]) + "".join(
            text(x + 4, 154 + 20 * row, word) for row, words in enumerate(
                ["Ship|Cargo|Berth|0|to 5 m|over 5 m", "Heron|wood|North|12.5|6.0|1.5", "Gull|salt|West|7.5|8.0|4.5", "Tern|fish|East|9.5|3.0|2.5"])
            for x, word in zip(COLS, words.split("|")))],
        [["HHHHHH"] + ["HDDDDD"] * 3], ""),
    "no_rules_over_a_tint": (
        [prose(72, 4) + "0.8 0.8 1 rg 190 572 118 80 re f 0 g\n" + rules(XS, [140, 220]) + rules([], [160, 180, 200], (72, 190), (0, 0)) +
         rules([], [160, 180, 200], (308, 540), (0, 0)) + body([154, 174, 194, 214])],
        [counted(4)], "Pier00.10.20.3Pier11.11.2"),
    "unruled_rows": (
        [prose(72, 3) + rules(XS, [200, 220, 450]) + body([214] + [234 + 14 * i for i in range(16)])],
        [counted(17)], "Pier99.19.29.3Pier10"),
    "dotted_rules": (["[1 3] 0 d\n" + ruled(100, 3)], [counted(3)], ""),
    "white_rules_on_a_tint": (
        [prose(72, 6) + "0.8 0.9 1 rg 72 472 468 120 re f 0 g 1 G\n" + ruled(200, 6) + "0 G\n" + prose(360, 6)], [counted(6)], ""),
    "text_that_wraps": (
        [filled([72, 165, 258, 351, 444, 537], [[1] * 5, [2, 4, 1, 3, 2], [1, 2, 3, 1, 4], [3, 1, 2, 4, 1], [2, 2, 1, 1, 3]])],
        [["DDDDD"] * 5], ""),
    "remark_in_one_cell": (
        [filled([72, 228, 384, 540], [[0, 0, 7], [3, 4, 9], [4, 4, 4], [3, 4, 0], [4, 4, 0], [3, 4, 0], [3, 4, 0], [2, 2, 0]])],
        [["DDD"] * 8], ""),
    "rules_between_groups_of_rows": (
        [filled(XS, [[1] * 4, [10, 10, [0, 1, 3, 4, 8], [0, 2, 5, 6, 9]], [1] * 4])],
        [["DDDD"] * 12], ""),
    "thick_rule_under_the_head": (
        [rules([72, 200, 310, 430], [100, 142, 166, 190]) + rules([], [118], (72, 430), (0, 0), 2) +
         "".join(text(x, 114 + 22 * row, word) for row, words in enumerate(["Ship Cargo Berth", "Heron wood North", "Gull salt West", "Tern fish East"])
                 for x, word in zip([76, 204, 314], words.split()))],
        [["HHH", "DDD", "DDD", "DDD"]], ""),
    "headings_under_a_heading": (
        [rules([72, 190, 540], [100, 140, 160, 180]) + rules([308, 426], [], (0, 0), (120, 180)) + rules([], [120], (190, 540), (0, 0)) +
         text(78, 124, "Pier") + text(196, 114, "Tons landed by all ships that called at the pier in the year") + text(196, 134, "2019") + text(314, 134, "2020") + text(432, 134, "2021") +
         body([154, 174], 1)],
        [["HH3", "HHH", "HDDD", "HDDD"]], "intheyear201920202021Pier1"),
    # A name spans what the short line under it does. What wraps below it is one cell.
    "names_over_short_rules": (
        [prose(72, 6) + rules([], [160, 212, 312], (72, 540), (0, 0)) + rules([], [176], (186, 350), (0, 0)) +
         rules([], [176], (370, 540), (0, 0)) + text(250, 172, "Exports") + text(440, 172, "Imports") + text(72, 208, "Harbour") +
         "".join(text(x, y, word) for x, y, word in [(190, 192, "Sacks of"), (200, 208, "flour"), (306, 208, "Oil"),
                                                     (372, 192, "Bales of"), (384, 208, "wool"), (505, 208, "Salt")]) +
         "".join(text(72, 226 + 16 * row, f"{name} pier") + "".join(text(x, 226 + 16 * row, f"{row + 2}{x % 7}.{row}") for x in (206, 300, 388, 506))
                 for row, name in enumerate(["North", "South", "East", "West", "Old", "New"])) + prose(340, 6)],
        [["HH2H2", "HHHH"] + ["HDDDD"] * 6], "HarbourExportsImportsSacksofflourOilBalesofwoolSalt"),
    "word_over_the_edge": (
        [rules([72, 200, 310, 430], [100, 120, 160, 180]) + text(76, 114, "Ship") + text(204, 114, "Aim") + text(314, 114, "Berth") +
         text(324, 134, "North") + text(76, 134, "Heron") + text(204, 134, "for") + text(207, 148, "international cooperation") +
         text(76, 174, "Gull") + text(204, 174, "trade") + text(314, 174, "West")],
        [["HDD"] * 3], "internationalcooperationNorth"),
    "text_across_two_columns": (
        [ruled(100, 3) + rules([72, 308, 426, 540], [160, 180]) + text(78, 174, "All piers of the harbour taken together") +
         text(314, 174, "3.2") + text(432, 174, "3.3")],
        [["HHHH", "HDDD", "HDDD", "H2DD"]], "together3.23.3"),
    "white_space_alone": (
        [prose(100, 4) + "".join(text(x, 165 + 12 * row, f"{row}{col},{7 * row % 10}50" if col else f"Pier{row}")
                                 for row in range(6) for col, x in enumerate([72, 140, 200, 260])) + prose(250, 4)],
        [["HDDD"] * 6], "minutes.Pier001,05002,05003,050Pier1"),
    "columns_of_numbers_as_wide_as_the_page": (
        [prose(72, 3) + text(72, 111, "Its members come.") +
         "".join(text(x, 160 + 16 * row, f"{row}{col},{7 * row % 10}50" if col else f"Pier{row}")
                 for row in range(12) for col, x in enumerate([72, 240, 340, 440]))],
        [["HDDD"] * 12], "Itsmemberscome.Pier001,050"),
    "head_on_a_coloured_bar": (
        [prose(72, 4) + f"0.1 0.2 0.3 rg 72 {792 - 156} 400 20 re f 1 g\n" +
         "".join(text(x, 150, word) for x, word in zip([78, 200, 340], ["Pier", "Ship", "Cargo"])) + "0 g\n" +
         "".join(text(x, 170 + 18 * row, f"{word}{row}") for row in range(5)
                 for x, word in zip([78, 200, 340], ["north", "heron", "timber"])) + prose(290, 4)],
        [["HHH"] + ["DDD"] * 5], "minutes.PierShipCargonorth0"),
    "rule_under_the_head_alone": (
        [prose(72, 4) + rules([], [156], (72, 540), (0, 0)) +
         "".join(text(x, 150, word) for x, word in zip([78, 180, 280, 380], ["Module", "Paper", "Date", "Room"])) +
         "".join(text(x, 172 + 16 * row, f"{word}{row}") for row in range(4)
                 for x, word in zip([78, 180, 280, 380], ["Timber", "written", "6 June 202", "North "])) + prose(260, 4)],
        [["HHHH"] + ["HDDD"] * 4], "minutes.ModulePaperDateRoomTimber0"),
    "heads_at_heights_of_their_own": (
        [prose(72, 3) + rules([], [120, 190, 300], (72, 540), (0, 0)) +
         "".join(text(x, y + 12 * i, word) for x, y, words in [(200, 134, "Tons,(Net),Landed,Since,May"), (310, 140, "Ships,(All),From,Abroad"), (420, 182, "Crews")]
                 for i, word in enumerate(words.split(","))) +
         "".join(text(72, 206 + 16 * row, f"{name} pier") + "".join(text(x, 206 + 16 * row, f"{row + 2}{x % 7}.{row}") for x in (206, 316, 426))
                 for row, name in enumerate(["North", "South", "East", "West", "Old", "New"])) + prose(330, 4)],
        [["HHHH"] + ["HDDD"] * 6], "minutes.Tons(Net)LandedSinceMayShips(All)FromAbroadCrewsNorthpier"),
    "rules_filled_in_one_go": (
        [filled(XS, [[1] * 4, [2, 4, 1, 3], [1, 2, 3, 1], [3, 1, 2, 4]], in_one_go)], [["DDDD"] * 4], ""),
    # The table touches one side of the frame, which has other text in it, too.
    "frame_round_a_table_amid_text": (
        [rules([60, 540], [40, 700]) + prose(60, 4) + rules(XS[1:-1], [120, 140, 160, 180, 200], (72, 540), (120, 200)) + body([134, 154, 174, 194]) +
         prose(230, 5)], [["HDDD"] * 4], "minutes.Pier00.1"),
    # As the boxes of a newsletter, with a small table between them.
    "frames_of_two_lists": (
        [rules([60, 540], [60, 176, 182, 202, 222, 228, 344]) + rules([220, 380], [], down=(182, 222)) +
         "".join(text(x, top + step * row, word if step > 16 else f"{word} {row}") for top, step, xs, rows in [
             (80, 16, (72, 200, 300), [("Pier", "ship", "cargo")] * 6), (248, 16, (72, 215, 320), [("Name", "port", "crew")] * 6),
             (196, 20, (66, 226, 386), [("Friday", "Saturday", "Sunday"), ("Coffee", "Tea", "Soup")])]
             for row, words in enumerate(rows) for x, word in zip(xs, words))], [["DDD"] * 6, ["HHH", "DDD"], ["DDD"] * 6], "Pier5ship5cargo5FridaySaturday"),
    # Only the head has rules between its columns, and those of the groups below it differ a little.
    "groups_without_column_rules": (
        [rules([60, 540], [60, 80, 150, 220]) + rules([200, 380], [], down=(60, 80)) +
         "".join(text(x, 74, word) for x, word in zip((66, 206, 386), ("Subject", "What it asks", "What we do"))) +
         "".join(text(x, top + 12 * line, f"{word} {line}") for top, xs in ((94, (66, 206, 386)), (164, (66, 221, 401)))
                 for line in range(4) for x, word in zip(xs, ("the boats", "the harbour", "a meeting")))], [["HHH"] + ["DDD"] * 8], ""),
    "borders_with_mitred_ends": (
        [filled(XS, [[1] * 4, [2, 4, 1, 3], [1, 2, 3, 1], [3, 1, 2, 4]], mitred)], [["DDDD"] * 4], ""),
    # The second page begins with a name itself.
    "common_words_over_names": ([worded(TOWNS) + prose(220, 3), prose(40, 3) + worded(TOWNS[1:])], [["HHH"] + ["DDD"] * 4, ["DDD"] * 4], ""),
    # On the second page the phrase may be the first of the values.
    "phrase_over_names": ([worded(STAFF) + prose(220, 3), prose(40, 3) + worded(POSTS)], [["HHH"] + ["HDD"] * 4, ["HD"] * 4], ""),
    "names_in_boxes": (
        [rules([72, 300], [100, 120, 140, 160, 180]) + rules([320, 540], [100, 120, 140, 160, 180]) +
         "".join(text(x, 114 + 20 * row, f"{side} pier {row}") for x, side in [(78, "West"), (326, "East")] for row in range(4))],
        [], "Westpier3Eastpier0Eastpier1"),
    "rows_in_boxes": (
        [rules([72, 400], [100, 120, 250, 270, 400]) + text(78, 114, SENTENCE[:66]) + text(78, 264, SENTENCE[:66]) +
         "".join(text(x, top + 16 * row, f"{word}{row}") for top in (136, 286) for row in range(7)
                 for x, word in zip([78, 200, 320], ["pier", "ship", "cargo"]))],
        [["DDD"] * 7] * 2, "pier0ship0cargo0pier1ship1"),
    "ruled_rows_beside_their_name": (
        [rules(XS, [100, 120, 180, 240]) + rules(XS[1:], [140, 160, 200, 220], down=(100, 240)) + body([114], 1) +
         text(78, 154, "Harbour") + text(78, 214, "Island") +
         "".join(text(x + 6, 134 + 20 * row, f"{row}.{col}") for row in range(6) for col, x in enumerate(XS[1:-1]))],
        [[HEAD] + [ROW, "DDD", "DDD"] * 2], "Harbour0.00.10.21.0"),
    "text_columns_with_a_hairline": (
        [rules([306], [], (0, 0), (90, 250), 0.2) +
         "".join(text(x, 100 + 12 * i, f"{side} {i} {SENTENCE[:42]}") for x, side in [(72, "West"), (316, "East")]
                 for i in range(12))],
        [], SENTENCE[:42].replace(" ", "") + "West1T"),
    "texts_in_frames_of_their_own": (
        [rules([72, 290], [90, 270]) + rules([297, 540], [90, 270]) +
         "".join(text(x, 106 + 13 * i, f"{side} {i} {SENTENCE[:length]}") for x, side, lines, length in [(78, "West", 11, 30), (303, "East", 12, 46)]
                 for i in range(lines))],
        [], "West1" + SENTENCE[:30].replace(" ", "") + "West2"),
    "squared_paper": (
        [rules(PAPER, PAPER, width=0.1) + "".join(text(110, y, f"Note number {i} on the survey") for i, y in enumerate(NOTES))],
        [], "".join(f"Notenumber{i}onthesurvey" for i in range(16))),
    "close_columns": (
        [prose(72, 3) + "".join(text(x, 120 + 14 * row, word) for row, words in enumerate(
            ["Anna Berg,Director,Yard", "Peter Lind,Treasurer,Quay", "Ruth Okafor,Sails,Hall", "Thomas Hale,Ropes,Shed"])
                                for x, word in zip([72, 141, 193], words.split(","))) + prose(190, 3)],
        [["DDD"] * 4], "minutes.AnnaBergDirectorYardPeterLind"),
    "dates_close_to_names": (
        [text(80, 100, "Order") + text(124.5, 100, "Region") + text(190, 100, "Item") + text(262, 100, "Price") + "".join(
            text(120 - 5.56 * (len(date) - 1), 114 + 14 * row, date) + text(124.5, 114 + 14 * row, region) +
            text(190, 114 + 14 * row, item) + text(270, 114 + 14 * row, f"{3 + row}9.50")
            for row, (date, region, item) in enumerate(
                [("1/6/15", "East", "Ropes"), ("1/23/15", "Central", "Sails"), ("2/9/15", "Central", "Lamps"), ("12/26/15", "West", "Nets"),
                 ("3/15/16", "East", "Oars"), ("4/1/16", "West", "Ropes"), ("4/18/16", "Central", "Buoys")]))],
        [["HHHH"] + ["DDDD"] * 7], "OrderRegionItemPrice1/6/15EastRopes39.50"),
    "numbers_touch_names": (  # the blanks within the cells are written, and none stands between two cells
        [text(72, 100, "Qty") + text(92.3, 100, "Name") + text(190, 100, "Unit") + text(246, 100, "Total") + text(272.3, 100, "Place") + "".join(
            text(90 - 5.56 * len(count), 114 + 14 * row, count) + text(92.3, 114 + 14 * row, name) +
            text(190, 114 + 14 * row, unit) + text(270 - 5.56 * len(total), 114 + 14 * row, total) + text(272.3, 114 + 14 * row, place)
            for row, (count, name, unit, total, place) in enumerate(
                [("4", "Eva Larsen", "kg", "1200", "Old Quay"), ("25", "Finn Berg", "box", "310", "Yard"),
                 ("1", "Karla Dunn", "kg", "88", "New Pier"), ("1", "Greta Lind", "box", "2045", "Hall"),
                 ("10", "Dirk Olsen", "kg", "71", "Old Quay"), ("3", "Leo Hale", "m", "655", "Shed"),
                 ("12", "Ben Okafor", "kg", "1020", "Yard")]))],
        [["HHHHH"] + ["DHDDD"] * 7], "4EvaLarsenkg1200OldQuay"),
    "quantities_count_no_pages": (  # though they stand behind the texts of a whole page, and few of them fall
        ["".join(text(72, 80 + 16 * row, f"568-{134 + 7 * row}") + text(150, 80 + 16 * row, f"Resistor {name} {5 + row} OHM") +
                 text(420 - 5.56 * len(count), 80 + 16 * row, count)
                 for row, (name, count) in enumerate(zip("ABCDEFGHIJKLMNOPQRSTUVWXYZABCDEF",
                                                         "1 1 1 1 1 3 8 10 1 2 2 2 1 2 2 4 1 2 2 7 2 2 1 15 2 4 2 2 2 2 1 1".split())))],
        [["DDD"] * 32], "568-134ResistorA5OHM1568-141"),
    "values_up_to_a_number": (
        ["".join(text(x, 120 + 14 * row, word) for row, words in enumerate(
            ["Boat,Rowing,up to 12", "Tent,Large,up to 14", "Canoe,Double,up to 15", "Raft,Wooden,up to 17", "Yacht,Small,up to 20"])
                 for x, word in zip([72, 172, 272], words.split(",")))],
        [["HDD"] * 5], "BoatRowingupto12"),
    # Of a magazine with so many pages.
    "contents_with_authors": (
        ["".join(text(x, 120 + 14 * row, word) for row, words in enumerate(
            ["Jane Miller,On the nature of rivers 5", "Tom Baker,How bridges are built 17", "Ann Archer,The price of water 29",
             "Rob Fisher,Boats and their owners 41", "Sue Cooper,A town without a harbour 58", "Ned Weaver,What the maps leave out 73"])
                 for x, word in zip([72, 212], words.split(",")))] + [""] * 73,
        [], "JaneMillerOnthenatureofrivers5"),
    # The hours stand at the rules, as the numbers of a scale do, and the lessons on tints, as the bars of a chart.
    "hours_of_a_week": (
        [rules(range(100, 501, 80), range(120, 441, 40)) + "".join(
            f"{1 - 0.1 * (row % 3)} 0.8 0.9 rg {103 + 80 * col} {635 - 40 * row} 74 34 re f 0 g\n" + text(106 + 80 * col, 136 + 40 * row, word)
            for row, col, word in [(0, 0, "Maths"), (0, 2, "Choir"), (1, 0, "History"), (1, 4, "Chemistry"), (2, 1, "Biology"),
                                   (3, 3, "Swimming"), (5, 4, "Meeting")]) +
         "".join(text(82, 123 + 40 * row, f"{8 + row}") for row in range(9)) + "".join(
             text(106 + 80 * col, 110, day) for col, day in enumerate(["Monday", "Tuesday", "Wednesday", "Thursday", "Friday"]))],
        [["HHHHH"] + ["DDDDD"] * 7], "MathsChoirHistoryChemistryBiologySwimmingMeeting"),
    "name_that_wraps_over_its_value": (
        [rules(XS, [100, 160]) + "".join(text(x, y, word) for x, y, word in [
            (82, 116, "Country of ultimate"), (94, 128, "destination:"), (214, 116, "Exporting carrier"), (332, 116, "Total number"), (452, 116, "Gross weight"),
            (112, 150, "Brazil"), (232, 150, "Train"), (358, 150, "1"), (472, 150, "1 lb 1 oz")]) + prose(220, 4)],
        [["HHHH", "HDDD"]], "destination:ExportingcarrierTotalnumberGrossweightBrazil"),
    # What a lesson is called stands in larger type between who gives it and where.
    "lessons_of_three_lines": (
        [rules(XS, [100 + 50 * row for row in range(8)]) + "".join(
            text(x + 6, 100 + 50 * row + y, word).replace("/F 10", f"/F {size}")
            for row in range(7) for x, words in zip(XS, [(f"{row + 1}", f"{8 + row}:00", f"{8 + row}:50"), ("Marta", "History", "Room 2"),
                                                          ("Lucas", "English", "Room 4"), ("Kelly", "Biology", "Garden")])
            for y, size, word in zip((14, 28, 42), (12, 7, 7) if x == XS[0] else (7, 12, 7), words))], [["DDDD"] * 7], "MartaHistoryRoom2LucasEnglishRoom4"),
    # Shapes as close as these, on a sheet of nothing but tables, are no picture that has the tables in it.
    "titles_of_shapes": (
        ["".join(drawn_title(72, 62 + 80 * i, 24) + ruled(70 + 80 * i, 3, 3 * i) for i in range(8))], [piece(3)] * 8, "Pier23"),
    "drawn_signs": (
        [prose(72, 3) + "".join(text(x, 120, word) for x, word in zip([72, 190, 260], ["Dish", "Milk", "Eggs"])) + "".join(
            text(72, 138 + 18 * row, dish) + "".join(TICK.format(x, 654 - 18 * row) if (row + x) % 3 else DASH.format(x, 657 - 18 * row)
                                                    for x in (195, 265))
            for row, dish in enumerate(["Cheese", "Pancakes", "Bread", "Shake", "Cocoa"])) + prose(250, 3)],
        [["HHH"] + ["HDD"] * 5], "minutes.DishMilkEggsCheesePancakesBread"),
}
# What the numbers below are stands between the rows, over all of their columns.
MADE["names_over_all_columns"] = (
    [prose(72, 3) + rules([], [120, 150, 250], (36, 570)) + rules([], [135], (234, 570)) + text(370, 131, "Lead time") + text(36, 146, "Source") +
     "".join(text(x, 146, year) for x, year in zip(VALUES, "1234")) + text(240, 161, "Share of the ships that came late, by the year in which the plan was made") +
     values(172, "Plan of 2017", "Plan of 2018", "Plan of 2019", "Plan of 2020") + text(340, 230, "Mean of all years") + values(241, "Example") + prose(280, 3)],
    [["HH4", "HHHH", "HH4"] + ["HDDDD"] * 4 + ["DDDDD", "HDDDD"]], "")
# A table goes on over the foot that only the first sheet of a letter has, but not over a remark as small.
PIERS = rules(XS, [100 + 20 * row for row in range(7)]) + "1 0 0 rg " + "".join(
    text(x + 6, 114, word) for x, word in zip(XS, ["Pier", "Ships", "Guests", "Fees"])) + "0 g\n" + body([134 + 20 * row for row in range(5)])
for name, foot, rows in [("foot_of_a_letter", ["Harbour Trust", "Pier Road 3, 75006 Old Town, Tel. 01 42 22 61 22, www.harbour.example"], [piece(6) + piece(6)]),
                         ("remark_between_tables", ["Harbour Trust", "All fees are those of the year before, and the next table has the new ones."], [piece(6)] * 2)]:
    MADE[name] = ([PIERS + text(240, 700, foot[0]) + text(150, 712, foot[1]).replace("/F 10", "/F 7"), PIERS + prose(300, 3)],
                  rows, foot[0].replace(" ", "") + foot[1].replace(" ", ""))
# Tables too wide for their page are set on their side, below the head that runs on all pages.
SIGNALS = "".join(text(x, 150 + 18 * i, word) for i, row in enumerate(["Signal|Tons|Crew", "Storm|340|12", "Ice|125|7", "Fog|96|31", "Calm|88|14"])
                  for x, word in zip([78, 300, 640], row.split("|"))) + prose(260, 2)
MADE["set_on_their_side"] = (
    [text(72, 40, "Harbour signals") + text(530, 40, page + 1) + (f"q {turn} cm {SIGNALS} Q" if turn else prose(72, 8))
     for page, turn in enumerate(["", "0 1 -1 0 792 0", "", "0 -1 1 0 -180 792", ""])],
    [["HHH"] + ["HDD"] * 4] * 2, "Calm8814Theharbour")
TOTAL = ["H2DD"]
CONTINUED = piece(2) + piece(8) + TOTAL
# The second table has an empty row under its repeated head, which nothing names.
REPORT = [piece(9) + TOTAL, piece(19) + [HEAD, "DDDD"] + [ROW] * 6 + TOTAL, CONTINUED, CONTINUED]


def main():
    failed = False
    with tempfile.TemporaryDirectory() as place:
        folder = pathlib.Path(place)
        (folder / "tagged").mkdir()
        cases = [(pathlib.Path(sys.argv[2]) / "report.pdf", REPORT, ""),
                 # The line above the table is so short that it fits the first column; it stays with its paragraph.
                 (pathlib.Path(sys.argv[2]) / "statement.pdf", [piece(11)], "Insurance43,72765,83013,322Printing")]
        for name, (pages, *expected) in MADE.items():
            cases.append((folder / f"{name}.pdf", *expected))
            cases[-1][0].write_text(document(*pages))
        for path, tables, words in cases:
            faults, _ = painted_glyphs.check(sys.argv[1], path, folder / "tagged")
            if not faults:
                found, read = tables_of(folder / "tagged" / path.name)
                faults += [f"tables {found}, not {tables}"] * (found != tables) + [f"no {words} in {read}"] * (words not in read)
                if path.stem == "dotted_rules":
                    borders = re.findall(r"/BorderStyle /(\w+)", tags_of(folder / "tagged" / path.name))
                    faults += [f"borders {borders}"] * (borders != ["Dotted"] * 12)
            print(path.name, *faults, sep="\n  ")
            failed |= bool(faults)
    return failed


if __name__ == "__main__":
    sys.exit(main())
