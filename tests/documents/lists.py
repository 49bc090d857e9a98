#!/usr/bin/env python3
"""Tags pages with items side by side and looks whether each is an item of its own, in the order in which a person
reads.

usage: lists.py HOST"""
import math
import pathlib
import subprocess
import sys
import tempfile

from headings import pdf
from small_text import document, structure

SENTENCE = "the members of the club meet on the first day of every month and read the minutes"
CLUBS = (["Swimming", "Cycling", "Chess"], ["Piano", "Violin", "Choir"])
SURVEY = (("How often do you read?", ["Each day", "Each week", "Now and then"]),
          ("Where do you read?", ["At home", "On the train", "In the library"]))

ADVICE = {"Bring with you": ["Passport", "Contract", "Photos"], "Remember": ["Call before you come", "Pay in cash", "Keep the receipt"],
          "Open": ["Monday", "Tuesday", "Friday"]}

DOT = "3 1.5 m 3 2.3 2.3 3 1.5 3 c .7 3 0 2.3 0 1.5 c 0 .7 .7 0 1.5 0 c 2.3 0 3 .7 3 1.5 c h"


def clubs(sign):
    """Two lists between paragraphs. They are written across, row by row."""
    lines = [(72, 700 + 12 * i, 8, SENTENCE) for i in range(4)] + [(72, 560 - 12 * i, 8, SENTENCE) for i in range(4)]
    boxes = ""
    for row in range(3):
        for column, texts in enumerate(CLUBS):
            x, y = 90 + 220 * column, 650 - 20 * row
            if sign == "box":
                boxes += f"0.7 w {x} {y - 1} 8 8 re S\n"
            else:
                lines.append((x, y, 8, sign or f"{3 * column + row + 1}."))
            lines.append((x + 16, y, 8, texts[row]))
    return document(lines, boxes)


def survey():
    """Some programs draw a check box as four lines. Here the next question parts them."""
    lines, boxes, y = [], "", 700
    for question, answers in SURVEY:
        lines.append((72, y, 10, question))
        for answer in answers:
            y -= 15
            lines.append((92, y, 10, answer))
            for side in ("0 0 10 .5", "0 9.5 10 .5", "0 0 .5 10", "9.5 0 .5 10"):
                boxes += f"1 0 0 1 76 {y - 2} cm {side} re f 1 0 0 1 -76 {2 - y} cm\n"
        y -= 25
    return document(lines, boxes)


def side_boxes():
    """Tinted, with drawn bullets. Only one of the lists has more than single words."""
    lines, boxes, y = [(72, 700 - 14 * i, 10, SENTENCE[:50]) for i in range(30)], "", 700
    for title, texts in ADVICE.items():
        boxes += f".87 .91 .96 rg 420 {y - 65} 140 85 re f 0 g\n"
        lines.append((430, y, 11, title))
        for i, text in enumerate(texts, 1):
            boxes += f"1 0 0 1 440 {y - 16 * i + 2} cm {DOT} f 1 0 0 1 -440 {16 * i - y - 2} cm\n"
            lines.append((450, y - 16 * i, 9, text))
        y -= 110
    return document(lines, boxes)


def names(beside):
    """No list, and no table: the one column was written after the other."""
    lines = [(72, 700 + 12 * i, 8, SENTENCE) for i in range(4)]
    return document(lines + [(90 + 220 * column, 650 - 12 * row, 8, text + beside)
                             for column, texts in enumerate(CLUBS) for row, text in enumerate(texts)])


def prices():
    return document([(72, 700 - 16 * i, 10, f"{name} {'.' * (40 - len(name))} {i + 2}.50")
                     for i, name in enumerate(["Coffee", "Tea", "Apple juice"])])


def exam(remark=""):
    """A remark may stand in another column, between the questions."""
    lines, y = [(420, 664, 10, remark)] * bool(remark), 700
    for number, (question, choices) in enumerate([("Which town is the capital?", ["Paris", "Rome", "London", "Oslo"]),
                                                  ("Which planet is the largest?", ["Mars", "Venus", "Saturn", "Jupiter"])]):
        lines.append((72, y, 10, f"{number + 1}. {question}"))
        lines += [(90 + 200 * (i % 2), y - 16 - 16 * (i // 2), 10, f"{'abcd'[i]}) {choice}") for i, choice in enumerate(choices)]
        y -= 72 if remark else 60
    return document(lines)


def formulas():
    """The lower line of the first reaches into the next row."""
    lines = [(90 + 200 * (i % 2), 700 - 12 * (i // 2), 10, f"{'abcd'[i]}) {choice}") for i, choice in enumerate(["x", "y", "z", "w"])]
    return document(lines + [(140, 693, 10, "dx")])


def sums():
    """The items of one place below each other could be rows of a table, too."""
    lines = []
    for i in range(18):
        x, y = 90 + 160 * (i % 3), 700 - 20 * (i // 3)
        lines += [(x, y, 10, f"({i + 1})"), (x + 40, y, 10, f"{i + 2} +"), (x + 90, y, 10, f"= {9 - i % 4}")]
    return document(lines)


def proof():
    """The text refers to these formulas."""
    lines, y = [], 700
    for number, formula in enumerate(["a = b + c", "b = c + d", "c = d + e"], 1):
        lines += [(72, y, 10, SENTENCE), (72, y - 12, 10, SENTENCE + "."), (72, y - 36, 10, f"({number})"), (120, y - 36, 10, formula)]
        y -= 60
    return document(lines)


GEAR = ["Oar", "Two jackets", "Map", "A long rope", "Tea", "Warm clothes"]


def small_numbers():
    """Some have more characters than what they count."""
    return pdf(["BT 1 0 0 1 72 700 Tm " + "".join(f"/C 7 Tf (\\({i + 10}\\) ) Tj /F 11 Tf ({text}) Tj 0 -20 Td "
                                                  for i, text in enumerate(GEAR)) + "ET"])


CLAUSES = {"Rights of the board": ["- The chair signs for the club, together with one of the others.", "- The treasurer pays what it owes."],
           "Duties of the board": ["The board looks after the boats, the pier and the hall, and it", "calls the members together once a year."],
           "Elections": ["- The members elect the board for three years.", "- Who was elected once may be so again."],
           "Costs": ["Whoever sits on the board is paid nothing for that, but for what", "was spent on journeys."],
           "Meetings of the members": ["- They take place in the hall.", "- All members may speak."]}


def clauses():
    """All have titles in larger type, those above lists and those right above their texts."""
    lines, y = [], 740
    for number, (title, texts) in enumerate(CLAUSES.items(), 1):
        y -= 24
        lines += [(84, y, 11, f"{number}."), (102, y, 11, title)] + [(102, y - 13 * i, 10, text) for i, text in enumerate(texts, 1)]
        y -= 13 * len(texts)
    lines += [(72, y - 30 - 12 * i, 10, SENTENCE) for i in range(9)]
    return pdf(["".join(f"BT /F {size} Tf {x} {y} Td ({text}) Tj ET\n" for x, y, size, text in lines)])


def groups():
    """The second one is named between its item and that of the first."""
    return document([line for i, name in enumerate(("First", "Second")) for line in (
        (90, 700 - 72 * i, 10, f"{name} group:"), (90, 676 - 72 * i, 10, f"• {SENTENCE[:70]}"), (102, 664 - 72 * i, 10, SENTENCE[70:]))])


def posts():
    """Each is named closer to its own items than to those of the one before."""
    lines, y = [], 700
    for post, tasks in (("Harbour master, 2020 to today", ["He looks after the boats", "He rings the bell"]),
                        ("Member of the club, 2012 to 2020", ["He painted the hall"]), ("Ferryman, 2008 to 2012", ["He rowed", "He sang"])):
        lines += [(92, y, 10, post)] + [(90, y - 12 * i, 10, f"• {task}") for i, task in enumerate(tasks, 1)]
        y -= 12 * len(tasks) + 22
    return document(lines)


def wide_numbers():
    """Behind the wide ones there is no room for a blank."""
    lines = []
    for row, (number, text) in enumerate(zip(("VI.", "VII.", "VIII.", "IX."), ("Boats", "Piers", "Locks", "Bridges"))):
        lines += [(72, 700 - 20 * row, 10, number), (72 + max(24, 6 * len(number)), 700 - 20 * row, 10, f"{text} of the town")]
    return document(lines)


def far_apart():
    """Questions with room between them, whose numbers have no sign."""
    lines = []
    for i, text in enumerate(["Where does the river rise?", "Who built the bridge?", "When was the town founded?"]):
        lines += [(72, 700 - 33 * i, 10, str(i + 1)), (96, 700 - 33 * i, 10, text)]
    return document(lines)


def close_numbers():
    """No blank parts them from their texts."""
    return document([(72, 700 - 20 * i, 10, f"{99 + i}.{text}") for i, text in enumerate(["Boats of the town", "A pier", "The locks"])])


def table():
    """Its heads count on as well."""
    lines = [(200 + 90 * i, 700, 10, f"{i + 1}. quarter") for i in range(4)]
    for row, name in enumerate(["Sales", "Costs", "Wages", "Taxes"]):
        lines.append((72, 680 - 16 * row, 10, name))
        lines += [(200 + 90 * i, 680 - 16 * row, 10, str(1200 + 37 * row + 11 * i)) for i in range(4)]
    return document(lines)


def inner_list():
    """It stands no further in than the outer one."""
    texts = ["1. The club has", "a) a hall of its own,", "b) two boats.", "2. All members may use them, but they bring:",
             "- a towel", "- warm clothes", "Nobody pays for that."]
    return document([(72, 700 - 20 * i, 10, text) for i, text in enumerate(texts)])


def agenda():
    """One of its points has a list of one."""
    lines = [(72, "• The minutes of the last meeting"), (90, "1. They were read and signed."), (72, "• The report of the treasurer"),
             (90, "1. The hall is paid for."), (90, "2. The boats are not."), (72, "• Any other business")]
    return document([(x, 700 - 20 * i, 10, text) for i, (x, text) in enumerate(lines)])


def offers(label):
    """Each has a second paragraph, and the labels may hang in the margin."""
    lines, y = [], 700
    for x, text in ((72, SENTENCE), (label, "• The hall is open on all days of the year, and"), (label + 12, "Who comes late finds the keys at the pier, and"),
                    (label, "• The boats lie at the pier from May to October, and"), (label + 12, "In winter they lie in the hall, and"), (72, SENTENCE)):
        lines += [(x, y, 8, text), (label + 12 if x == label else x, y - 10, 8, f"{SENTENCE}.")]
        y -= 32
    return document(lines)


def plans():
    """Their dashes are minus signs."""
    return document([(x, 700 - 20 * i, 10, text) for i, (x, text) in enumerate(
        [(72, "\u2212 Opening words"), (72, "\u2212 The new hall"), (90, "o Costs"), (90, "o Keys"), (72, "\u2212 Questions")])])


def conditions():
    """Most of one is a small formula. The first lines of others begin further in than the word between them."""
    lines = [(72, 700, "F 11", "a) All who come to the feast pay for it:"), (90, 680, "F 11", "1) Name the number of all guests."),
             (90, 660, "F 11", "2) Pay"), (130, 660, "I 7", "12 x guests + 7 x boats"), (72, 640, "F 11", "b) The guests of the feast:"),
             (110, 620, "F 11", "i) those who are members of the club and have paid for this year;"), (90, 600, "F 11", "or"),
             (110, 580, "F 11", "ii) those who are not, when a member of the club has asked them to come"),
             (90, 566, "F 11", "and to bring what they like to eat."), (72, 546, "F 11", "c) The end of the feast is at midnight.")]
    return pdf(["".join(f"BT /{font} Tf {x} {y} Td ({text.replace(')', chr(92) + ')')}) Tj ET\n" for x, y, font, text in lines)])


def slide():
    """What is said of its points stands further in, without a bullet. Some words are stressed, and fill whole lines."""
    lines = [("F", "o", "The wind was never the same on any of the three days"), ("F", " ", "It blew from the north"), ("F", " ", "It turned"),
             ("F", " ", "It was gone at noon"), ("F", " ", "Nobody knows why"), ("F", "o", "We could not sail"), ("F", " ", "But we rowed"),
             ("F", "o", "Each of us looks after one of the"), ("B", "", "Harbour Boats and their Sails"), ("F", "", "for a year")]
    return pdf(["".join(f"BT /F 18 Tf 72 {650 - 28 * i} Td ({label.strip()}) Tj /{font} {15 if label == ' ' else 18} Tf "
                        f"{60 if label == ' ' else 18} 0 Td ({text}) Tj ET\n" for i, (font, label, text) in enumerate(lines))])


TALK = ["Come in, - he said.", "Does the boat lie at the pier?", "It does, and the hall is open.", "Then we begin."]


def said(dash, texts):
    """In a novel, what people say begins as its other paragraphs do."""
    lines, y = [], 700
    for text in texts:
        lines += [(90, y, 8, SENTENCE[:88]), (72, y - 12, 8, f"{SENTENCE}."), (90, y - 24, 8, f"{dash} {text}")]
        y -= 36
    return document(lines)


def named_chapters():
    """The first of them is called as the item is."""
    entries = ["1. Boats", "2. The hall and its keys", "3. Fees of the members", "4. Summer feasts", "5. The committee"]
    areas = ["1. Boats of the club", "2. Use of the hall", "3. What members pay"]
    return pdf([f"BT /B 14 Tf 14 TL 72 700 Td (Contents) Tj /F 11 Tf "
                + " ".join(f"0 -18 Td ({entry} {'.' * (60 - len(entry))} {i + 2}) Tj" for i, entry in enumerate(entries)) + " ET",
                f"BT /F 11 Tf 14 TL 72 700 Td (The rules of the club speak of three areas, each of which is told below:) Tj 18 0 Td "
                + " ".join(f"0 -18 Td ({area}) Tj" for area in areas) + " ET"])


COLUMN = ["Ships", "Piers", "Locks", "Bells", "Tides"]
REFERENCES = [["A. Baker, E. Miller, F. Smith, K. Taylor, J. Fox,", "S. Montgomery. Boats, piers and bridges. Volume 7,", "2008."],
              ["E. Miller. The locks of the town and their keys. In", "Harbours of the north and of the south. Volume 12,", "2009."],
              ["E. Miller. How the old bridge was built. Vol. 40,", "no. 2, pp. 91-102, April 2010, doi:", "10.1109/TKDE.2010.66."],
              ["F. Smith. The bells of the harbour and their names.", "Notes on the old harbour. Vol. 15. London. No. 109.", "\u2013 P. 205-211."]]


def references():
    """Their lines begin with what could be labels, or have no small letters."""
    rows = [(92, line) for text in REFERENCES for line in text]
    lines = [(x, 700 - 10 * i, 8, line) for i, (x, line) in enumerate(rows)]
    return document(lines + [(72, 700 - 30 * i, 8, f"[{i + 1}]") for i in range(len(REFERENCES))])


def second_column():
    """It begins with the rest of a reference, and the numbers of the others stand far from their texts."""
    rest = ["Boats of the town and of the river,", "in three parts."]
    texts = [[f"{name} and the harbour of the town:", "a book for all who live there and", "for those who come by boat."] for name in COLUMN]
    rows = rest + [line for text in texts for line in text]
    lines = [(40, 700 - 12 * i, 8, SENTENCE[:42]) for i in range(len(rows))]
    lines += [(290, 700 - 12 * i, 8, line) for i, line in enumerate(rows)]
    return document(lines + [(250, 676 - 36 * i, 8, f"[{i + 8}]") for i in range(len(texts))])


def questions():
    """The first part of a question stands on its line."""
    lines = [(72, "1. (a) i. Name a river."), (120, "ii. Name a town on it."), (90, "(b) i. Name a lake."), (120, "ii. How deep is it?"),
             (72, "2. Name a hill.")]
    return document([(x, 700 - 20 * i, 10, text) for i, (x, text) in enumerate(lines)])


def clauses_of_sections():
    """Each section counts its own, and one has a single clause."""
    texts = ["1.1 The hall is open on all days.", "1.2 The keys hang in the office.", "1.3 Who comes late rings the bell.",
             "2.1 The boats lie at the pier.", "2.2 The oars hang in the hall.", "3.1 Nobody pays for the oars."]
    return document([(72, 740, 10, SENTENCE)] + [(72, 700 - 20 * i, 10, text) for i, text in enumerate(texts)] + [(72, 570, 10, SENTENCE)])


def letter_bullets(sign="l", texts=GEAR[1:4], room=18, font="I 8"):
    """The font that has bullets at the places of these letters was not at hand."""
    return pdf([f"BT /F 10 Tf 72 720 Td ({SENTENCE}) Tj ET\n" + "".join(
        f"BT /{font} Tf 90 {690 - 18 * i} Td ({sign[i % len(sign)]}) Tj /F 10 Tf {room} 0 Td ({text}) Tj ET\n" for i, text in enumerate(texts))])


def articles_of_a_law():
    """The innermost ones count with doubled letters."""
    lines = [(72, "1. The club has two tasks:"), (90, "a) It looks after the boats,"), (108, "aa) in winter in the hall,"),
             (108, "bb) in summer at the pier."), (90, "b) It teaches rowing."), (72, "2. It has members.")]
    return document([(x, 700 - 20 * i, 10, text) for i, (x, text) in enumerate(lines)])


def steps():
    """Those of the second way begin anew, and its name stands between."""
    texts = ["The first way:", "① 箱を開けて、鍵を取り出す。", "② 扉を閉める。", "（A点方式）", "① 橋まで歩いて、船を待つ。", "② 船に乗る。"]
    return document([(72 if i == 0 else 90, 700 - 20 * i, 10, text) for i, text in enumerate(texts)])


def notice():
    """What to bring has bullets, the next part has numbers, and its name begins where the blanks before the bullets do."""
    texts = ["５　持ち物", "　・雨具、ハンカチ、ティッシュ", "　・歩きなれたくつ", "６　その他", "（１）雨天の場合は延期します。", "（２）欠席する場合は、ご連絡ください。"]
    return document([(72, 700 - 20 * i, 10, text) for i, text in enumerate(texts)])


def damages():
    """Between two lists there is a text that begins where their bullets do."""
    texts = ["• The oars hang on the wall.", "• The jackets lie in the box.", "Who finds that one of them is missing writes down", "• the day,", "• the boat."]
    return document([(72, 724, 10, SENTENCE)] + [(72, 700 - 16 * i, 10, text) for i, text in enumerate(texts)])


def decision():
    """What was decided stands below the list of those who spoke, apart from it and further in."""
    lines = [(72, 724, 10, "Two members spoke of the hall:"), (90, 700, 10, "• Anna Bell, who thinks that it is too small;"),
             (90, 686, 10, "• Tom Reed, who likes it as it is."), (120, 660, 10, "Decision: the club keeps the hall"), (120, 648, 10, "for one more year, and is painted in May.")]
    return document([*lines, (72, 620, 10, SENTENCE)])


def lodges():
    """Below the name of each there is a text that begins where its bullet does."""
    names = ["Harbour lodge", "Forest hut", "Old mill", "Light house"]
    return document([(72, 740, 10, SENTENCE)] + [line for i, name in enumerate(names) for line in [
        (72, 710 - 36 * i, 10, f"• {name}"), (72, 697 - 36 * i, 10, f"It has {i + 2} rooms and a stove.")]])


def committees():
    """The second one stands alone above the first heading of its page."""
    text = f"({SENTENCE}) Tj T* ({SENTENCE}.) Tj"
    return pdf([f"BT /F 11 Tf 14 TL 72 700 Td {text} 0 -540 Td (The club has two parts, which are:) Tj 18 -20 Td (\\267 a board) Tj ET",
                f"BT /F 11 Tf 14 TL 90 700 Td (\\267 a committee) Tj /B 12 Tf -18 -50 Td (Fees) Tj /F 11 Tf 0 -28 Td {text} ET"])


def claims():
    """Only their first lines stand in, and all lines of their parts do. The letters of a scan vary in size."""
    lines, y = [(72, 724, 8, f"{SENTENCE}:")], 700
    for number, size in enumerate((8.2, 7.6, 8.2), 1):
        lines += [(84, y, size, f"{number}. A boat for the river, in which the members of the club sit and"), (72, y - 10, size, "row, comprising:"),
                  (84, y - 24, 8.2, "an oar that is as long as the boat and lies at the pier, and that is"), (96, y - 34, 8.2, "made of wood.")]
        y -= 50
    return document([*lines, (72, y, 8, SENTENCE), (72, y - 10, 8, f"{SENTENCE}.")])


def notes_alone():
    """The marks of notes stand below the values that they belong to."""
    lines = [(72, "Others 0,01 (1)"), (76, "(3)"), (72, "Pears and quinces"), (72, "Others 0,02 (1)"), (76, "(3)"), (72, "(b) Cucumbers of all kinds")]
    return document([(x, 700 - 14 * i, 10, text) for i, (x, text) in enumerate(lines)])


def tasks():
    """The number of each is that of a section."""
    lines = [(72, "2.1 a) Draw a line through both of the points."), (93, "b) Measure it."), (72, "2.2 a) Draw a circle around the line."),
             (93, "b) Measure that, too.")]
    return document([(x, 700 - 24 * i, 10, text) for i, (x, text) in enumerate(lines)])


def articles():
    """The first item of the second is the last line of its page."""
    boats = "(Who borrows a boat brings it back before the dark, and cleans it with care.)"
    return pdf([f"BT /B 12 Tf 14 TL 72 300 Td (Boats) Tj /F 11 Tf 0 -28 Td (1. {boats[1:]} Tj 0 -14 Td (2. {boats[1:]} Tj "
                f"/B 12 Tf 0 -28 Td (The Hall) Tj /F 11 Tf 0 -28 Td (1. Everybody may use the hall.) Tj ET",
                f"BT /F 11 Tf 14 TL 72 700 Td (2. The keys of the hall hang in the office.) Tj /B 12 Tf 0 -28 Td (Fees) Tj "
                f"/F 11 Tf 0 -28 Td {boats} Tj ET"])


def named_pictures():
    """Of pictures side by side, each has its name below."""
    pictures = "".join(f"q 200 0 0 120 {x} 560 cm BI /W 1 /H 1 /CS /G /BPC 8 ID Z EI Q\n" for x in (80, 330))
    return document([(130, 545, 10, "(a) one boat"), (380, 545, 10, "(b) two boats")], pictures)


def lettered_pictures():
    """Of pictures below each other, each has its letter below, and both have one caption."""
    pictures = "".join(f"q 240 0 0 120 186 {y} cm BI /W 1 /H 1 /CS /G /BPC 8 ID Z EI Q\n" for y in (560, 400))
    return document([(72, 720 - 14 * i, 10, "The boats of the harbour lie here.") for i in range(2)] +
                    [(291, 545, 10, "(a)"), (291, 385, 10, "(b)"), (126, 365, 10, "Figure 2. a) One boat; b) two boats")], pictures)


def two_columns(foot=()):
    """The last item goes on at the top of the second one."""
    left = ["The club has a hall which", "everybody may use who is", "a member of it. Two rules", "are to be kept:",
            "1. Whoever leaves puts out", "all the lights.", "2. The keys of the hall go", "back to the office after"]
    right = ["each meeting, or on the", "next morning.", "Who has lost a key writes", "to the harbour master and",
             "pays for a new one. There", "is no other way to get in", "and it takes a month till", "the new one is made."]
    return document([(x, 700 - 12 * i, 8, text) for x, texts in ((72, left), (320, right)) for i, text in enumerate(texts)] + [*foot])


def way(*goals):
    """Its line breaks before an arrow, or it leads to several places."""
    return document([(72, 700 - 12 * i, 8, text) for i, text in enumerate([SENTENCE, f"and go from the harbour → to the bridge → {SENTENCE[:40]}",
                                                                          *[f"→ {goal}" for goal in goals]])])


def paper():
    """Its contents stand between a summary and the first chapter, which has a list."""
    entries = [("Boats", 1), ("Piers of the north", 1), ("Locks", 2)]
    contents = [line for i, (name, page) in enumerate(entries)
                for line in ((72, 620 - 14 * i, 10, name), (400, 620 - 14 * i, 10, str(page)))]
    text = [(72, y, 10, SENTENCE) for top in (720, 560, 460) for y in range(top, top - 72, -12)]
    club = [(90, 380 - 14 * i, 10, f"• {name}") for i, name in enumerate(CLUBS[0])]
    return document([*text[:6], (72, 640, 14, "Contents"), *contents, *text[6:], *club])


STEPS = [["Pull the boat up to the pier and tie", "it to one of the rings, but leave it", "some rope, as the tide comes in twice", "a day."],
         ["Carry the oars and the sail to the", "hall and hang them up, or lay them", "on the long shelf behind the door."],
         ["Wash your hands with warm water and", "soap, and write into the book on the", "table how long you were out."]]


ANSWERS = ["an oar", "a bell", "a boat"]


def disc(x, y):
    """As web browsers draw it, in many pieces."""
    points = [(x + 11 * math.cos(i * math.pi / 48), y + 11 * math.sin(i * math.pi / 48)) for i in range(97)]
    return f"{points[0][0]:.2f} {points[0][1]:.2f} m " + " ".join(
        " ".join(f"{a:.2f} {b:.2f}" for a, b in points[i:i + 3]) + " c" for i in range(1, 97, 3)) + " f\n"


def large_numbers(size, drop, sign="", below=72, draw=lambda x, y: ""):
    """Each has two lines of its text beside it, and what follows begins at the margin, or where these do. Without a drop
    they stand in the middle of their texts."""
    lines, drawing, y = [], "", 700
    for number, text in enumerate(STEPS, 1):
        lines += [(76, y - (drop or 6 * len(text) - 8 + size / 3), size, f"{number}{sign}")] + [(110 if i < 2 else below, y - 12 * i, 10, line) for i, line in enumerate(text)]
        drawing += f".2 .5 .3 rg {draw(80, y - 2)} 0 g "
        y -= 12 * len(text) + 6
    return document(lines, drawing)


def choices():
    """Their letters stand in boxes."""
    lines = [(90, 700 - 16 * i, 10, "ABC"[i]) for i in range(3)] + [(108, 700 - 16 * i, 10, text) for i, text in enumerate(GEAR[1:4])]
    return document([(72, 720, 10, "What does nobody need in a boat?"), *lines],
                    "".join(f".5 w 87 {697 - 16 * i} 12 12 re S\n" for i in range(3)))


def told_answers():
    """A sign in the margin marks the answer of each question."""
    lines, y = [], 700
    for question, sign, answer in (("What rings on a ship?", "▶", 1), ("What lies at the pier?", "✓", 2)):
        lines.append((72, y, 10, question))
        lines.append((62, y - 16 * (answer + 1), 10, sign))
        lines += [(90, y - 16 * (i + 1), 10, f"({'abc'[i]}) {text}") for i, text in enumerate(ANSWERS)]
        y -= 84
    return document(lines)


def parts_of_exam():
    """Its titles stand over two columns, whose lines are short, and so not in the middle of the text."""
    lines, y = [(57, 690, 8, "Read all questions first. Only one answer is right.")], 668
    questions = iter(["Which is a harbour?", "What is rowed with?", "Who steers?", "Where are sails made?", "What rings at noon?",
                      "Who tends the pier?", "What keeps a boat at its place?", "Which knot holds?"])
    for part in range(2):
        lines.append((290, y, 13, f"Part {'AB'[part]}"))
        for column in range(2):
            for row in range(2):
                top = y - 26 - 58 * row
                lines.append((57 + 263 * column, top, 8, f"{4 * part + 2 * column + row + 1}. {next(questions)}"))
                lines += [(75 + 263 * column, top - 10 * (i + 1), 8, f"({'abcd'[i]}) {text}")
                          for i, text in enumerate(["the old tower", "a lamp", "the cook", "a bell"])]
        y -= 156
    return document(lines)


def dictionary():
    """Its entries hang as the notes below them may, and begin where the dashes of these do."""
    texts = ["oar noun a long piece of wood with", "  which a boat is rowed.", "\u2013 from Old English.", "quay noun a place for boats to lie",
             "  at while they are loaded.", "\u2013 from Old French.", "sail noun a large piece of cloth that", "  catches the wind."]
    return document([(72 + 12 * text.startswith(" "), 700 - 10 * i, 8, text.strip()) for i, text in enumerate(texts)])


RULES = [["The boats lie at the pier.", "Nobody ties them to it.", "They may float away."],
         ["The oars are green.", "Each has its number.", "Mine is a seven."],
         ["The hall is open.", "All may come in.", "The key is in the door."]]


def rules(x, y):
    """Their numbers stand in the margin, and the last one may begin the second column. Below it text goes on."""
    text = ["Whoever comes to the hall", "keeps to these rules, as", "do all who are in the club", "and all of their guests:"]
    lines = [(left, top - 10 * i, 8, line) for left, top in ((90, 700), (x, y - 60)) for i, line in enumerate(text)]
    for number, (place, rule) in enumerate(zip(((90, 650), (90, 610), (x, y)), RULES), 1):
        lines += [(place[0] - 18, place[1], 8, f"{number}.")] + [(place[0], place[1] - 10 * i, 8, line) for i, line in enumerate(rule)]
    return document(lines)


def items(texts, labels):
    return "".join(f"LI[Lbl[{label}]LBody[{text}]]" for label, text in zip(labels, texts))


WHOLE_STEPS = ["".join(text).replace(" ", "") for text in STEPS]
LARGE = ["Span[1]", "Span[2]", "Span[3]"]
LAST_RULE = "LBody[Thehallisopen.P[Allmaycomein.]P[Thekeyisinthedoor.]]]]P["
KEYS = "LBody[ThekeysofthehallgobacktotheofficeafterSpan[eachmeeting,oronthenextmorning.]]"
CASES = {
    "check boxes": (clubs("box"), "".join(f"L[{items(club, ['Figure[]'] * 3)}]" for club in CLUBS)),
    "survey": (survey(), "".join(
        f"P[{question}]L[{items(answers, ['Figure[]'] * 3)}]"
        for question, answers in SURVEY).replace(" ", "")),
    "bullets": (clubs("•"), "".join(f"L[{items(club, '•••')}]" for club in CLUBS)),
    "numbers": (clubs(""), "".join(f"L[{items(club, [f'{3 * i + k}.' for k in (1, 2, 3)])}]" for i, club in enumerate(CLUBS))),
    "names": (names(" for all"), "".join(f"P[{''.join(text + 'forall' for text in club)}]" for club in CLUBS)),
    "prices": (prices(), "P[Coffee2.50]P[Tea3.50]P[Applejuice4.50]"),
    "choices": (exam(), f"L[{items(['Paris', 'Rome', 'London', 'Oslo'], ['a)', 'b)', 'c)', 'd)'])}]"),
    "second question": (exam(), "LI[Lbl[2.]LBody[Whichplanetisthelargest?L[LI[Lbl[a)]"),
    "remark": (exam("4 points"), "P[4points]L[LI[Lbl[2.]LBody[Whichplanetisthelargest?L[LI[Lbl[a)]"),
    "formulas": (formulas(), "P[a)xb)ydx]P[c)zd)w]"),
    "sums": (sums(), f"L[{items([f'{i + 2}+={9 - i % 4}' for i in range(18)], [f'({i + 1})' for i in range(18)])}]"),
    "numbered formulas": (proof(), "]P[(2)b=c+d]P["),
    "small numbers": (small_numbers(), f"L[{items([text.replace(' ', '') for text in GEAR], [f'({i + 10})' for i in range(6)])}]"),
    "clauses": (clauses(), "".join(f"Part[H1[{number}.{title}]" + (f"L[{items([text[2:] for text in texts], '--')}]" if texts[0][0] == "-" else f"P[{''.join(texts)}]") + "]"
                                   for number, (title, texts) in enumerate(list(CLAUSES.items())[:-1], 1)).replace(" ", "")),
    "groups": (groups(), "andreadtheminutes]]]P[Secondgroup:]L["),
    "posts": (posts(), f"P[Memberoftheclub,2012to2020]L[{items(['Hepaintedthehall'], '•')}]P[Ferryman,2008to2012]L["),
    "wide numbers": (wide_numbers(), "P[VI.Boatsofthetown]P[VII.Piersofthetown]P[VIII.Locksofthetown]P[IX.Bridgesofthetown]"),
    "far apart": (far_apart(), "LI[Lbl[1]LBody[Wheredoestheriverrise?]]LI[Lbl[2]"),
    "close numbers": (close_numbers(), f"L[{items(['Boatsofthetown', 'Apier', 'Thelocks'], ['99.', '100.', '101.'])}]"),
    "table": (table(), "TD[1200]"),
    "inner list": (inner_list(), f"L[LI[Lbl[1.]LBody[TheclubhasL[{items(['ahallofitsown,', 'twoboats.'], ['a)', 'b)'])}]]]"
                   f"LI[Lbl[2.]LBody[Allmembersmayusethem,buttheybring:L[{items(['atowel', 'warmclothes'], '--')}]]]]P["),
    "agenda": (agenda(), "LI[Lbl[•]LBody[TheminutesofthelastmeetingL[LI[Lbl[1.]LBody[Theywerereadandsigned.]]]]]"),
    "offers": (offers(90), "andreadtheminutes.P[Inwintertheylieinthehall,and"),
    "offers in the margin": (offers(60), "andreadtheminutes.]]]P[Inwintertheylieinthehall,and"),
    "committees": (committees(), f"L[{items(['aboard', 'acommittee'], '••')}]"),
    "claims": (claims(), "comprising:P[anoarthatisaslongastheboatandliesatthepier,andthatismadeofwood.]]]]P[themembers"),
    "one list of claims": (claims(), "madeofwood.]]]LI[Lbl[3.]"),
    "notes alone": (notes_alone(), "P[(3)]P[(b)"),
    "steps": (steps(), "]P[（A点方式）]L["),
    "notice": (notice(), "歩きなれたくつ]]]P[６その他]L["),
    "damages": (damages(), "Thejacketslieinthebox.]]]P[Whofindsthatoneofthemismissingwritesdown]L["),
    "lodges": (lodges(), "ForesthutP[Ithas3roomsandastove.]]]LI["),
    "decision": (decision(), "Tom Reed, who likes it as it is.]]]P[Decision:".replace(" ", "")),
    "clauses of sections": (clauses_of_sections(), f"L[{items(['Thehallisopenonalldays.', 'Thekeyshangintheoffice.', 'Whocomeslateringsthebell.'], ['1.1', '1.2', '1.3'])}]"
                f"L[{items(['Theboatslieatthepier.', 'Theoarshanginthehall.'], ['2.1', '2.2'])}]"),
    "letters for bullets": (letter_bullets(), f"L[{items([text.replace(' ', '') for text in GEAR[1:4]], '•••')}]"),
    "large stops for bullets": (letter_bullets(".", font="F 36"), f"L[{items([text.replace(' ', '') for text in GEAR[1:4]], '•••')}]"),
    "typed circles to tick": (letter_bullets("O", room=15, font="F 10"), f"L[{items([text.replace(' ', '') for text in GEAR[1:4]], '○○○')}]"),
    "blood groups": (letter_bullets("OOAO", ["Anna Reed", "Tom Hill", "Clara Wood", "Ben Marsh"], 15, "F 10"), "P[OAnnaReed]"),
    "stops as large as the text": (letter_bullets(".", font="F 10"), ".Twojackets"),
    "letters that name answers": (letter_bullets("b"), "TH[b]TD[Twojackets]"),
    "letters of equations": (letter_bullets("x", ["= 7", "= 12", "= 30"], 6), "x=7"),
    "articles of a law": (articles_of_a_law(), f"Itlooksaftertheboats,L[{items(['inwinterinthehall,', 'insummeratthepier.'], ['aa)', 'bb)'])}]"),
    "plans": (plans(), f"L[LI[Lbl[\u2212]LBody[Openingwords]]LI[Lbl[\u2212]LBody[ThenewhallL[{items(['Costs', 'Keys'], 'oo')}]]]"
              "LI[Lbl[\u2212]LBody[Questions]]]"),
    "conditions": (conditions(), "LI[Lbl[2)]LBody[Span[Pay]12xguests+7xboats]]]]]LI[Lbl[b)]LBody[Theguestsofthefeast:L[LI[Lbl[i)]"
                   "LBody[thosewhoaremembersoftheclubandhavepaidforthisyear;P[or]]]LI[Lbl[ii)]"),
    "slide": (slide(), "L[LI[Lbl[o]LBody[ThewindwasneverthesameonanyofthethreedaysP[Itblewfromthenorth]P[Itturned]P[Itwasgoneatnoon]P[Nobodyknowswhy]]]"
              "LI[Lbl[o]LBody[WecouldnotsailP[Butwerowed]]]LI[Lbl[o]LBody[EachofuslooksafteroneoftheHarbourBoatsandtheirSailsforayear]]]"),
    "talk": (said("-", TALK), "P[-Comein,-hesaid.]"),
    "talk without a teller": (said("—", TALK[1:]), "P[—Itdoes,andthehallisopen.]"),
    "a question among points": (document([(90, 700 - 20 * i, 8, f"- {text}") for i, text in enumerate(["the boats", "Who pays?", "the pier"])]),
                                f"L[{items(['theboats', 'Whopays?', 'thepier'], '---')}]"),
    "a question among sentences": (document([(90, 700 - 20 * i, 8, f"- {text}") for i, text in enumerate(TALK[1:])]),
                                   f"L[{items([text.replace(' ', '') for text in TALK[1:]], '---')}]"),
    "questions to all": (document([(90, 700 - 20 * i, 8, f"- {text}?") for i, text in enumerate(CLUBS[0])]),
                         f"L[{items([f'{text}?' for text in CLUBS[0]], '---')}]"),
    "named chapters": (named_chapters(), f"L[{items(['Boatsoftheclub', 'Useofthehall', 'Whatmemberspay'], ['1.', '2.', '3.'])}]"),
    "references": (references(), f"L[{items([''.join(text).replace(' ', '') for text in REFERENCES], ['[1]', '[2]', '[3]', '[4]'])}]"),
    "second column": (second_column(), "LI[Lbl[[9]]LBody[Piersandtheharbourofthetown:abookforallwholivethereandforthosewhocomebyboat.]]"),
    "questions": (questions(), "L[LI[Lbl[1.]LBody[(a)i.Nameariver.L[LI[Lbl[ii.]LBody[Nameatownonit.]]]L[LI[Lbl[(b)]LBody[i.Namealake."
                  "L[LI[Lbl[ii.]LBody[Howdeepisit?]]]]]]]]LI[Lbl[2.]"),
    "tasks": (tasks(), "L[LI[Lbl[b)]LBody[Measureit.]]]"),
    "articles": (articles(), "LI[Lbl[1.]LBody[Everybodymayusethehall.]]LI[Lbl[2.]"),
    "arrow in a sentence": (way("the hall"), "→thehall]]"),
    "arrows": (way("the hall", "the pier"), f"L[{items(['thehall', 'thepier'], '→→')}]"),
    "contents amid text": (paper(), "Part[H1[Contents]TOC[TOCI["),
    "list below contents": (paper(), f"L[{items(CLUBS[0], '•••')}]"),
    "named pictures": (named_pictures(), "Figure[]P[(a)oneboat]Figure[]P[(b)twoboats]"),
    "large numbers": (large_numbers(26, 12), f"L[{items(WHOLE_STEPS, LARGE)}]"),
    "large numbers with signs": (large_numbers(22, 10, "."), f"L[{items(WHOLE_STEPS, [f'Span[{i}.]' for i in (1, 2, 3)])}]"),
    "large numbers beside all of their texts": (large_numbers(36, 24, below=110), f"L[{items(WHOLE_STEPS, LARGE)}]"),
    "large numbers in the middle of their texts": (large_numbers(24, 0, below=110), f"L[{items(WHOLE_STEPS, LARGE)}]"),
    "numbers on discs": (large_numbers(12, 6, draw=disc), f"L[{items(WHOLE_STEPS, LARGE)}]"),
    "letters in boxes": (choices(), f"L[{items([text.replace(' ', '') for text in GEAR[1:4]], 'ABC')}]"),
    "answer with an arrow": (told_answers(), f"L[{items([text.replace(' ', '') for text in ANSWERS], ['(a)', '▶(b)', '(c)'])}]"),
    "answer with a tick": (told_answers(), f"L[{items([text.replace(' ', '') for text in ANSWERS], ['(a)', '(b)', '✓(c)'])}]"),
    "parts of an exam": (parts_of_exam(), "Part[H1[PartB]L[LI[Lbl[5.]"),
    "dictionary": (dictionary(), "]P[quaynounaplaceforboatstolieatwhiletheyareloaded.]"),
    "boxes at the side": (side_boxes(), "[Open]L[LI[Lbl[Span[]]LBody[Monday]]"),
    "last rule": (rules(90, 570), LAST_RULE),
    "last rule in the second column": (rules(340, 700), LAST_RULE),
    "lettered pictures": (lettered_pictures(), "Figure[]P[(a)]Figure[]P[(b)]Caption[P[Figure2.a)Oneboat;b)twoboats]]"),
    "two columns": (two_columns(), KEYS),
    "two columns above small print": (two_columns([(72, 580, 6, "Printed by the harbour club.")]), KEYS),
}


def main():
    host, failed = sys.argv[1], False
    with tempfile.TemporaryDirectory() as place:
        source, tagged = pathlib.Path(place, "made.pdf"), str(pathlib.Path(place, "tagged.pdf"))
        for name, (made, expected) in CASES.items():
            source.write_text(made)
            subprocess.run([host, "tag", source, "-o", tagged, "--force"], check=True)
            found = structure(tagged)
            if expected not in found:
                print(f"{name}: no {expected} in {found}")
                failed = True
    return failed


if __name__ == "__main__":
    sys.exit(main())
