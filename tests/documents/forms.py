#!/usr/bin/env python3
"""Finds, orders and tags the fields of small forms, and reads the results with other programs. Places are points
from the lower left corner of the page.

usage: forms.py HOST DATA"""
import json
import pathlib
import re
import subprocess
import sys
import tempfile

HOST, DATA = sys.argv[1], pathlib.Path(sys.argv[2])
COMB, MULTILINE, RADIO = 0x1800000, 0x1000, 0xC000
faults = []


def expect(what, found, wanted):
    if found != wanted:
        faults.append(f"{what}:\n  found  {found}\n  wanted {wanted}")


def output(*command):
    return subprocess.run(command, capture_output=True, check=True).stdout


# --- Making forms

def text(x, y, words, size=12):
    return f"BT /F {size} Tf {x} {y} Td ({words}) Tj ET\n"


def line(x1, y1, x2, y2, width=1):
    return f"{width} w {x1} {y1} m {x2} {y2} l S\n"


def box(x, y, wide, high):
    return f"1 w {x} {y} {wide} {high} re S\n"


def grid(xs, ys):
    return "".join([line(x, ys[0], x, ys[-1]) for x in xs] + [line(xs[0], y, xs[-1], y) for y in ys])


def ticks(left, count, y=600, pitch=15):
    right = left + pitch * count
    return line(left, y, right, y, 0.5) + "".join(line(x, y, x, y + 6, 0.5) for x in range(left, right + 1, pitch))


def document(content, page="", catalog="", objects=()):
    """One page, which is object 3; further objects count from 6."""
    size = "" if "/MediaBox" in page else "/MediaBox[0 0 612 792]"
    fonts = "" if "/Resources" in page else "/Resources<</Font<</F 5 0 R/Signs<</Type/Font/Subtype/Type1/BaseFont/ZapfDingbats>>>>>>"
    objects = [f"<</Type/Catalog/Pages 2 0 R{catalog}>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
               f"<</Type/Page/Parent 2 0 R{size}{page}/Contents 4 0 R{fonts}>>",
               f"<</Length {len(content)}>>stream\n{content}\nendstream",
               "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>", *objects]
    file, table = "%PDF-1.4\n", f"xref\n0 {len(objects) + 1}\n0000000000 65535 f \n"
    for number, body in enumerate(objects, 1):
        table += f"{len(file):010} 00000 n \n"
        file += f"{number} 0 obj\n{body}\nendobj\n"
    return f"{file}{table}trailer<</Size {len(objects) + 1}/Root 1 0 R>>\nstartxref\n{len(file)}\n%%EOF\n".encode("latin-1")


# --- Reading results

class Result:
    """What a command makes of a file. The file must be sound, and look as before."""

    def __init__(self, folder, name, source, command="find-fields"):
        self.name, self.path = name, folder / f"{name}-{command}.pdf"
        if isinstance(source, bytes):
            (folder / f"{name}.pdf").write_bytes(source)
            source = folder / f"{name}.pdf"
        run = subprocess.run([HOST, command, source, "-o", self.path, "--force"], capture_output=True, text=True)
        if run.returncode != 0:
            sys.exit(f"{name}: {command} failed: {run.stderr}")
        self.messages = run.stderr
        output("qpdf", "--check", self.path)
        drawn = [output("pdftoppm", "-gray", "-scale-to", "800", path) for path in (source, self.path)]
        expect(f"{name}: looks as before", drawn[0] == drawn[1], True)
        file = json.loads(output("qpdf", "--json", "--json-key=qpdf", "--json-key=pages", self.path))
        self.objects = file["qpdf"][1]
        self.page = self.get(file["pages"][0]["object"])
        self.annots = [self.get(a) for a in self.get(self.page.get("/Annots", []))]
        self.form = self.get(self.get(self.objects["trailer"]["value"]["/Root"]).get("/AcroForm", {}))

    def get(self, value):
        if isinstance(value, str) and value.endswith(" R") and f"obj:{value}" in self.objects:
            found = self.objects[f"obj:{value}"]
            return found["value"] if "value" in found else found["stream"]["dict"]
        return value

    def names(self, key="/T"):
        names = [a.get(key) or self.get(a.get("/Parent", {})).get(key, "u:") for a in self.annots]
        return [bytes.fromhex(name[2:]).decode("latin-1") if name.startswith("b:") else name[2:] for name in names]

    def has(self, fields):
        """Each is a name, then perhaps a rectangle and some entries. The top of a field depends on the letters above."""
        expect(f"{self.name}: names", self.names(), [field[0] for field in fields])
        for annot, (name, rect, entries) in zip(self.annots, ((*f, None, None)[:3] for f in fields)):
            if rect and any(abs(a - b) > slack for a, b, slack in zip(annot["/Rect"], rect, (1.5, 1.5, 1.5, 3))):
                expect(f"{self.name}: place of {name}", annot["/Rect"], rect)
            expect(f"{self.name}: {name}", {key: annot.get(key) for key in entries or {}}, entries or {})


# --- The cases

NAME = text(72, 700, "Name:") + line(110, 698, 300, 698)
NAME_FIELD = [("Name", (110, 698.5, 300, 727.3))]
LONG = NAME + "".join(text(72, 500 - 20 * i, "Write clearly, and in capital letters only. " * 2) for i in range(5))

FORMS = {
    "beside_its_label": (document(grid([72, 172, 372], [600, 624]) + text(76, 608, "City")),
                         [("City", (173, 600.5, 371, 623))]),
    "under_their_labels": (
        document(grid([72, 228, 384, 540], [670, 700]) + "".join(text(75 + 156 * i, 692, w, 7) for i, w in enumerate(["One", "Two", "Three"]))),
        [("One", (73, 670.5, 227, 691)), ("Two",), ("Three",)]),
    "table": (document(grid([72, 192, 312], [560, 580, 600]) + text(76, 585, "Name", 10)),
              [("Name", (193, 580.5, 311, 599)), ("Name_2", (73, 560.5, 191, 579), {"/Q": 1, "/TU": "u:Name"})]),
    "large_box": (document(box(72, 501, 300, 98) + text(76, 588, "Remarks", 10)),
                  [("Remarks", (73.6, 501.5, 370.4, 587), {"/Ff": MULTILINE})]),
    "open_comb": (document(text(72, 604, "Code") + ticks(120, 6)), [("Code", (120, 600, 210, 620), {"/Ff": COMB, "/MaxLen": 6})]),
    "comb_with_end_caps": (
        document(text(72, 604, "Code") + box(120, 600, 90, 18) + "".join(line(x, 600, x, 606) for x in range(135, 196, 15))),
        [("Code", (120, 600.5, 210, 617.5), {"/MaxLen": 6})]),
    "comb_of_two": (document(text(72, 604, "Age") + box(110, 600, 30, 18) + line(125, 600, 125, 606)),
                    [("Age", (110, 600.5, 140, 617.5), {"/MaxLen": 2})]),
    "spaced_comb": (document(text(72, 604, "Zip") + "".join(box(108 + 18 * i, 600, 14.4, 16) for i in range(5))),
                    [("Zip", (106.2, 600.5, 196.2, 615.5), {"/MaxLen": 5})]),
    "combs_under_one_rule": (document(line(60, 612, 560, 612) + ticks(100, 4) + ticks(300, 1) + ticks(400, 1) + text(72, 700, "Title")),
                             [("Field 1", None, {"/MaxLen": 4}), ("Field 2", None, {"/MaxLen": 1}), ("Field 3", None, {"/MaxLen": 1})]),
    "combs_of_one_date": (
        document(text(72, 604, "Born") + "0.87 G " + "".join(line(x, 600, x, 618, 1.5) for first, count in ((108, 2), (151.2, 2), (194.4, 4)) for x in [first + 14.4 * i for i in range(count + 1)])
                 + "".join(line(x, y, x + 14.4 * count, y, 1.5) for x, count in ((108, 2), (151.2, 2), (194.4, 4)) for y in (600, 618)) + text(141, 604, "/") + text(184, 604, "/")),
        [("Born", None, {"/MaxLen": 10})]),
    "check_boxes": (
        document(text(72, 700, "Tick what you like") + "".join(box(80, 670 - 20 * i, 10, 10) + text(96, 671 - 20 * i, w) for i, w in enumerate(["Tea", "Milk", "Rum"]))),
        [("Tea", (79.5, 669.5, 90.5, 680.5), {"/FT": "/Btn", "/Ff": None}), ("Milk",), ("Rum",)]),
    "days": (
        document(text(72, 700, "Open on") + "".join(box(130 + 50 * i, 699, 10, 10) + text(146 + 50 * i, 700, day) for i, day in enumerate("MWF"))),
        [("Open on, M", None, {"/FT": "/Btn", "/Ff": None}), ("Open on, W",), ("Open on, F",)]),
    "boxes_that_are_characters": (
        document("".join(f"BT /Signs 12 Tf 80 {y} Td ({sign}) Tj ET\n" + text(96, y, word) for y, sign, word in ((670, "o", "Square"), (570, "m", "Round"), (470, "n", "Filled")))),
        [("Square", None, {"/FT": "/Btn"}), ("Round", None, {"/FT": "/Btn"})]),
    "boxes_in_a_cell": (
        document(grid([72, 300], [600, 620]) + "".join(box(x, 605, 9, 9) + text(x + 13, 606, word, 9) for x, word in ((80, "Tea"), (140, "Milk")))),
        [("Tea", None, {"/FT": "/Btn"}), ("Milk", None, {"/FT": "/Btn"})]),
    "room_beside_a_box": (
        document(grid([60, 520], [620, 660]) + text(64, 648, "Name of the skipper") + box(420, 626, 9, 9) + text(433, 627, "same as owner")
                 + grid([60, 520], [520, 540]) + text(64, 526, "Sex") + box(120, 525, 9, 9) + text(133, 526, "female")),
        [("Name of the skipper", (61, 620.5, 414, 646), {"/FT": "/Tx"}), ("same as owner", None, {"/FT": "/Btn"}), ("female", None, {"/FT": "/Btn"})]),
    "decimal_points": (document(text(72, 600, "$ 5") + "92.5 600 2 2 re S\n" + text(96, 600, "00")), []),
    "two_in_a_row": (document(text(72, 700, "From") + line(105, 698, 200, 698) + text(205, 700, "to") + line(220, 698, 300, 698)),
                     [("From",), ("to",)]),
    "typed_lines": (document(text(72, 700, "Name ______________ Date ________") + text(72, 600, "Chapter one .............. 12")),
                    [("Name",), ("Date",)]),
    "typed_and_drawn": (document(text(72, 600, "Amount: __________") + line(119, 599.5, 185, 599.5, 0.5)), [("Amount",)]),
    "dots": (document(text(72, 700, "I was born on ................ in the town of ................") + text(72, 600, "Total of all lines ..............") + text(200, 600, "12a")
                      + text(72, 500, "List them: ..............") + text(172, 500, "12b")),
             [("I was born on",), ("in the town of",), ("List them",)]),
    "dots_between_labels": (
        document(text(72, 700, "Born on ................ in ................") + text(72, 650, "1. Street ................ 2. Town ................")
                 + "".join(text(x, 602, label) + f"q [1 2] 0 d {line(x + 90, 600, x + 210, 600)}Q " for x, label in ((72, "\\(1\\) Family name"), (300, "\\(2\\) First name")))),
        [("Born on",), ("in",), ("1 Street",), ("2 Town",), ("(1) Family name",), ("(2) First name",)]),
    "foot_under_a_rule": (
        document(NAME + line(60, 40, 552, 40) + text(60, 28, "Form 17 \\(2024\\)", 8) + text(520, 28, "Page 2", 8)), NAME_FIELD),
    "last_line_of_the_page": (document(NAME + line(60, 40, 552, 40) + text(60, 28, "Signature of the owner", 8)), [*NAME_FIELD, ("Signature of the owner",)]),
    "cells_beside_a_tint": (  # which begins in the middle of their line
        document("0.2 g 299.5 670 60 30 re f 0 g " + "".join(line(x, y, x + wide, y) for y in (670, 700) for x, wide in ((72, 228), (360, 180)))
                 + "".join(line(x, 670, x, 700) for x in (72, 186, 300, 450, 540)) + "".join(text(x, 692, word, 7) for x, word in ((75, "One"), (189, "Two"), (363, "Three"), (453, "Four")))),
        [("One",), ("Two",), ("Three",), ("Four",)]),
    "boxes_by_themselves": (
        document("".join(text(x, 704, word, 8) + box(x, 680, wide, 18) for x, word, wide in ((72, "First name", 150), (260, "Last name", 150)))
                 + text(72, 640, "Members", 10) + text(110, 600, "Town", 8) + text(300, 600, "State", 8) + grid([110, 300, 340], [578, 596]) + box(72, 500, 150, 18)),
        [("First name", (73, 680.5, 221, 697), {"/FT": "/Tx"}), ("Last name",), ("Town",), ("State",)]),
    "boxes_below_the_answers": (
        document(line(70, 655, 300, 655) + line(70, 715, 300, 715) + line(100, 655, 100, 715) + line(130, 655, 130, 715) + "".join(text(x, 700, word, 9) for x, word in ((76, "Yes"), (107, "No")))
                 + "".join(box(x, y, 9, 9) for y in (680, 660) for x in (80, 110)) + text(140, 681, "Do you sail?", 9) + text(140, 661, "Do you row?", 9)
                 + box(72, 600, 9, 9) + text(86, 601, "I agree", 9)),
        [(name, None, {"/FT": "/Btn", "/TU": f"u:{name}"}) for name in ("Do you sail? Yes", "Do you row? Yes", "Do you sail? No", "Do you row? No", "I agree")]),
    "question_beside_its_boxes": (
        document(grid([72, 300, 400], [600, 620, 640]) + "".join(text(76, y, word, 9) + box(310, y - 1, 9, 9) + text(322, y, "Yes", 9) + box(350, y - 1, 9, 9) + text(362, y, "No", 9)
                                                                 for y, word in ((626, "Do you sail?"), (606, "Do you row?")))),
        [("Do you sail", None, {"/TU": "u:Yes"}), ("Do you sail", None, {"/TU": "u:No"}), ("Do you row", None, {"/TU": "u:Yes"}), ("Do you row", None, {"/TU": "u:No"})]),
    "boxes_of_a_picture_font": (
        document("".join(f"BT /W 12 Tf 80 {y} Td <{code}> Tj ET\n" + text(96, y, word) for y, code, word in ((670, "A8", "Sail"), (640, "6F", "Motor"), (610, "46", "Hand"))),
                 "/Resources<</Font<</F 5 0 R/W<</Type/Font/Subtype/TrueType/BaseFont/Wingdings/FirstChar 32/LastChar 255/Widths 6 0 R/Encoding/WinAnsiEncoding>>>>>>",
                 objects=["[" + "890 " * 224 + "]"]),
        [("Sail", None, {"/FT": "/Btn"}), ("Motor", None, {"/FT": "/Btn"})]),
    "typed_lines_to_sign_on": (
        document(text(72, 600, "_" * 30) + text(330, 600, "_" * 30) + text(90, 587, "Place and date") + text(350, 587, "Signature")),
        [("Place and date", (72, 597.5, 272, 626.5)), ("Signature", (330, 597.5, 530, 626.5))]),
    "typed_rule_above_notes": (document(text(72, 100, "_" * 20) + text(72, 88, "1 A copy of the passport, for those who live abroad", 8)), []),
    "boxes_of_a_font_without_a_name": (
        document("".join(f"BT /W 12 Tf 80 {y} Td <{code}> Tj ET\n" + text(96, y, word) for y, code, word in ((670, "0001", "Sail"), (640, "0002", "Motor"))),
                 "/Resources<</Font<</F 5 0 R/W<</Type/Font/Subtype/Type0/BaseFont/CIDFont+F3/Encoding/Identity-H/ToUnicode 6 0 R/DescendantFonts[<</Type/Font"
                 "/Subtype/CIDFontType2/BaseFont/CIDFont+F3/DW 890/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>"
                 "/FontDescriptor<</FontName/CIDFont+F3/Flags 4/FontBBox[0 0 900 900]>>>>]>>>>>>",
                 objects=["<</Length 55>>stream\n2 beginbfchar <0001> <F071> <0002> <F046> endbfchar    \nendstream"]),
        [("Sail", None, {"/FT": "/Btn"})]),
    "amounts": (  # with their currency, with their cents, and with a stroke for them
        document(text(72, 703, "Rent") + box(200, 698, 100, 18) + text(204, 703, "$", 10) + text(72, 663, "Fare") + box(200, 658, 100, 18) + text(282, 663, ".00", 10)
                 + text(72, 623, "Total") + line(200, 620, 300, 620) + line(280, 620, 280, 634)),
        [("Rent", (210, 698.5, 299, 715)), ("Fare", (201, 658.5, 282, 675)), ("Total", (200, 620.5, 280, 636))]),
    "amount_of_the_last_line": (
        document(grid([300, 330, 430], [600, 700]) + text(72, 604, "Subtract line 3 from line 1") + text(310, 604, "4")), [("Subtract line 3 from line 1", (331, 600.5, 429, 618))]),
    "names_in_one_cell": (document(grid([72, 540], [600, 640]) + "".join(text(x, 630, word, 8) for x, word in ((76, "Town"), (260, "State"), (430, "Postcode")))),
                          [("Town", (73, 600.5, 256, 628)), ("State",), ("Postcode",)]),
    "names_high_in_low_rows": (document(grid([72, 540], [600, 620, 640]) + text(76, 628, "Name", 9) + text(76, 608, "Town", 9)), [("Name", (99, 621, 539, 639)), ("Town",)]),
    "table_to_read": (document(grid([72, 192, 262, 332], [640, 660, 680, 700, 720]) + "".join(
        text(76 + [0, 120, 190][i % 3], 705 - 20 * (i // 3), word, 9) for i, word in enumerate(["Country", "1996", "1997", "Austria", "59", "54", "Denmark", "62", "", "France", "51", "48"]))), []),
    "rule_above_a_heading": (document(line(60, 650, 552, 650) + text(60, 630, "Second part", 16) + NAME), [("Name",)]),
    "no_fields": (document(text(72, 700, "These words are underlined here", 10) + line(101, 698.5, 146, 698.5, 0.5) + text(72, 600, "Sum:") + line(105, 598, 122, 598)), []),
    "boxes_without_room": (document("".join(text(72, y, word, 8) + box(140, y + 2, 5, 3) for y, word in ((600, "The next page"), (560, "Others")))), []),
    "captions": (document(line(72, 600, 540, 600) + text(72, 588, "First name", 10) + text(250, 588, "Middle name", 10) + text(420, 588, "Last name", 10) + line(20, 100, 30, 100) + line(580, 100, 590, 100)),
                 [("First name", (72, 600.5, 245, 636.5)), ("Middle name", (250, 600.5, 415, 636.5)), ("Last name", (420, 600.5, 540, 636.5))]),
    "continued_lines": (document(text(72, 600, "Comments:") + "".join(line(140, y, 500, y) for y in (600, 576, 552, 528))),
                        [(f"Comments [{i}", None, {"/TU": f"u:Comments [{i}]"}) for i in (1, 2, 3, 4)]),
    "huge_stamp": (document(NAME + "".join(text(72, 500 - 10 * i, "small print " * 5, 8) for i in range(5)) + text(50, 100, "VOID", 200)), NAME_FIELD),
    "cropped": (document(NAME, "/CropBox[576 756 36 36]"), NAME_FIELD),
    "page_in_a_form": (
        document("/Page Do", "/Resources<</XObject<</Page 6 0 R>>>>",
                 objects=[f"<</Type/XObject/Subtype/Form/BBox[0 0 612 792]/Resources<</Font<</F 5 0 R>>>>/Length {len(LONG)}>>stream\n{LONG}\nendstream"]),
        NAME_FIELD),
    "very_wide": (document("1 0 0 1 1000 0 cm " + NAME, "/MediaBox[0 0 5000 792]"), [("Name", (1110, 698.5, 1300, 756))]),
    "turned": (document("0 1 -1 0 612 0 cm " + text(72, 500, "Name:") + line(110, 498, 300, 498), "/Rotate 90"),
               [("Name", (84.7, 110, 113.5, 300), {"/MK": {"/R": 90}})]),
    "taken_names": (
        document(NAME + text(72, 600, "Größe:") + line(115, 598, 300, 598) + text(72, 500, "Town:") + line(110, 498, 300, 498),
                 catalog="/AcroForm<</Fields[6 0 R 8 0 R 9 0 R]>>",
                 objects=["<</T(Name)/Kids[7 0 R]>>", "<</T(First)/FT/Tx/Parent 6 0 R>>", "<</T(Größe)/FT/Tx>>", "<</T<FEFF0054006F0077006E>/FT/Tx>>"]),
        [("Name_2",), ("Größe_2",), ("Town_2",)]),
}


def small_forms(folder):
    for name, (source, fields) in FORMS.items():
        result = Result(folder, name, source)
        result.has(fields)
        if "comb" in name or name in ("table", "check_boxes"):
            expect(f"{name}: a second run", Result(folder, f"{name}-again", result.path).names(), result.names())


def whole_form(folder):
    result = Result(folder, "form", DATA / "form.pdf")
    lines = ["Name of the boat", "Owner", "Street and number", "Town", "Telephone"]
    seasons = ["Spring", "Summer", "Autumn", "Winter"]
    result.has([*((name, (190, 732.4 - 26 * i, 490, 757.4 - 26 * i), {"/FT": "/Tx"}) for i, name in enumerate(lines)),
                ("Date of birth", (190, 600.4, 318, 615.6), {"/Ff": COMB, "/MaxLen": 8, "/DA": "u:/Cour  0 Tf 0 g"}),
                *((name, (189.5 + 90 * i, 570.5, 200.5 + 90 * i, 581.5), {"/AS": "/Off"}) for i, name in enumerate(["Sail", "Motor", "Rowing"])),
                *((f"{season}, {column}", (x, 493.5 - 20 * i, x + 148, 512 - 20 * i), {"/Q": 1})
                  for i, season in enumerate(seasons) for column, x in (("Length of the boat", 203), ("Fee paid", 353))),
                ("Signature", (130, 380.4, 330, 405.4), {"/FT": "/Sig"}), ("Date", (380, 380.4, 490, 405.4))])
    expect("signatures", result.form.get("/SigFlags"), 1)
    expect("the form's fonts", sorted(result.get(result.get(result.form["/DR"])["/Font"])), ["/Cour", "/Helv"])
    again = Result(folder, "form-again", result.path)
    expect("a second run", (again.names(), "No new form field" in again.messages), (result.names(), True))

    old = ["Name of the boat", "Owner", "Street and number", "Town", "Telephone", "Sail", "Motor", "Rowing"]
    names = Result(folder, "fields", DATA / "fields.pdf").names("/TU")
    expect("old fields among new ones", ([name for name in names if name in old], len(names)), (old, 19))


def tagged_before(folder):
    """A page that stands in a group is taken out of it to be tagged, but for its lines, which look otherwise outside. They
    are still there to write on."""
    source = document("/Page Do", "/Resources<</XObject<</Page 6 0 R>>>>",
                      objects=[f"<</Type/XObject/Subtype/Form/Group<</S/Transparency>>/BBox[0 0 612 792]/Resources<</Font<</F 5 0 R>>>>/Length {len(LONG)}>>"
                               f"stream\n{LONG}\nendstream"])
    tagged = Result(folder, "page_in_a_group", source, "tag")
    Result(folder, "page_tagged_before", tagged.path).has(NAME_FIELD)


def radio_groups(folder):
    questions = ["Do you sail?", "Do you row?", "Do you swim?", "Do you dive?", "Do you fish?"]
    content = "".join(text(72, y, question) + "".join(box(x, y - 2, 10, 10) + text(x + 15, y, word) for x, word in ((190, "Yes"), (250, "No")))
                      for y, question in zip(range(500, 350, -30), questions))
    result = Result(folder, "radio", document(content))
    fields = [result.get(field) for field in result.get(result.form["/Fields"])]
    expect("a field for each question", [(field["/TU"], field["/Ff"], len(field["/Kids"])) for field in fields], [(f"u:{question[:-1]}", RADIO, 2) for question in questions])
    expect("answers", result.names("/TU"), ["Yes", "No"] * len(questions))
    expect("states", [sorted(a["/AP"]["/N"]) for a in result.annots], [["/Off", "/On"], ["/Off", "/On2"]] * len(questions))


def order(folder):
    places = {"c": (72, 500), "b": (300, 600), "a": (72, 600)}
    widgets = [f"<</Type/Annot/Subtype/Widget/FT/Tx/T({name})/Rect[{x} {y} {x + 100} {y + 20}]>>" for name, (x, y) in places.items()]
    link = "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/Border[0 0 0]>>"
    labels = text(72, 630, "First") + text(300, 630, "Second") + text(72, 530, "Third")
    source = document(labels, "/Annots[6 0 R 9 0 R 7 0 R 8 0 R 6 0 R]", "/AcroForm<</Fields[6 0 R 7 0 R 8 0 R]>>", [*widgets, link])
    expect("order, with a widget listed twice", Result(folder, "order", source, "order-fields").names(), ["", "a", "b", "c", "c"])
    expect("the tab key goes by the tags", Result(folder, "order", source, "tag").names(), ["a", "", "b", "c", "c"])


def authors_order(folder):
    """Fields stand at the texts that name them, and the tab key goes from one to the next."""
    rows = "".join(text(72, 700 - 30 * i, word) for i, word in enumerate(["One", "Two", "Three", "Four", "Five"]))
    beside = [(130, 698 - 30 * i) for i in range(5)]
    table = grid([72, 172, 282, 392], [610, 640, 670, 700]) + "".join(
        text(76 + 110 * (i % 3), 680 - 30 * (i // 3), word) for i, word in enumerate(["Season", "Sail", "Motor", "Spring", "", "", "Summer"]) if word)
    cells = [(x, y) for x in (177, 287) for y in (643, 613)]
    # The rows of a tax form, which its program wrote column by column: numbers, words, numbers, and the rules.
    levels = range(700, 580, -20)
    tax = "".join(text(x, y, word, 9) for column, x in ((["7a", "8a", "b", "9a", "10a", "11a"], 60), (["Wages", "Interest", "Dividends", "Fares", "Rents", "Total"], 90),
                                                        (["7a", "8a", "8b", "9a", "10a", "11a"], 360)) for word, y in zip(column, levels)) + grid([350, 380, 500], [y - 5 for y in levels])
    streets = [(72, 680), (252, 680), (72, 640), (252, 640)]
    below = "".join(text(x, y - 9, word, 7) for (x, y), word in zip(streets, ["Name", "Surname", "Number", "Street"]))
    # A program has put the fields into rows, across halves that have rows of their own.
    halves = line(72, 720, 540, 720) + line(72, 500, 540, 500) + line(300, 500, 300, 720)
    halves += "".join(text(80, 700 - 30 * i, word) for i, word in enumerate(["Salary", "Interest", "Pension", "Bonus", "Rent"]))
    halves += "".join(text(310, 690 - 30 * i, word) for i, word in enumerate(["Employer", "Address", "Telephone", "Signature"]))
    across = [place for i in range(5) for place in [(180, 698 - 30 * i), (400, 688 - 30 * i)]][:9]
    in_halves = "Salary 1 Interest 3 Pension 5 Bonus 7 Rent 9 Employer 2 Address 4 Telephone 6 Signature 8"
    # Somebody has added the boxes of the second question later, and then a field to write in behind the first.
    questions = "".join(text(72, y, question) + text(215, y, "Yes") + text(275, y, "No") for y, question in ((700, "Sailing"), (670, "Rowing"), (640, "Diving"), (610, "Fishing")))
    added = [(x, y, 10) for y in (698, 638, 608, 668) for x in (200, 260)] + [(330, 698)]
    cases = {
        "boxes_at_their_answers": (questions, added, "Sailing 1 Yes 2 No 9 Rowing 7 Yes 8 No Diving 3 Yes 4 No Fishing 5 Yes 6 No"),
        "names_below": (below, streets, "Name 1 Surname 2 Number 3 Street 4"),
        "halves_side_by_side": (halves, across, in_halves),
        "in_order": (rows, beside, "One 1 Two 2 Three 3 Four 4 Five 5"),
        "one_too_early": (rows, [beside[i] for i in (0, 3, 1, 2, 4)], "One 1 Two 3 Three 4 Four 2 Five 5"),
        "up_the_page": (rows, beside[::-1], "One 5 Two 4 Three 3 Four 2 Five 1"),
        "rows_of_a_tax_form": (tax, [(385, y - 3) for y in levels], "7a Wages 7a 1 8a Interest 8a 2 b Dividends 8b 3 9a Fares 9a 4 10a Rents 10a 5 11a Total 11a 6"),
        "beside_a_rule": (text(72, 700, "Postcode") + line(176, 660, 176, 720) + text(180, 699, "Tick here to") + text(180, 685, "go on"), [(72, 680)], "Postcode 1 Tick here to go on"),
        "below_words_in_pieces": (text(72, 700, "Eggs for d") + text(126.8, 700, "ealers", 11), [(72, 675)], "Eggs for dealers 1"),
        "down_the_columns_of_a_table": (table, cells, "Season Sail Motor Spring 1 3 Summer 2 4"),
    }
    for name, (content, places, wanted) in cases.items():
        widgets = [f"<</Type/Annot/Subtype/Widget/FT/{'Btn' if box_ else 'Tx'}/T({i})/Rect[{x} {y} {x + (box_[0] if box_ else 100)} {y + (box_[0] if box_ else 14)}]>>"
                   for i, (x, y, *box_) in enumerate(places, 1)]
        numbers = " ".join(f"{6 + i} 0 R" for i in range(len(places)))
        result = Result(folder, name, document(content, f"/Annots[{numbers}]", f"/AcroForm<</Fields[{numbers}]>>", widgets), "tag")
        heard = []
        for line_ in output("pdfinfo", "-struct-text", result.path).decode().splitlines():
            if '"' in line_:
                heard += line_.replace('"', " ").split()
            elif "Object" in line_:
                heard.append(result.objects[f"obj:{line_.split()[1]} 0 R"]["value"]["/T"][2:])
        expect(name, " ".join(heard), wanted)
        expect(f"{name}: the tab key", result.names(), [word for word in heard if word.isdigit()])


def frame_round_a_form(folder):
    """A curve round the boxes to fill in makes no picture of them, and the field under a title takes it no rank."""
    def rounded(left, low, right, high, r):
        return (f"2 w {left + r} {low} m {right - r} {low} l {right} {low} {right} {low} {right} {low + r} c {right} {high - r} l {right} {high} {right} {high} {right - r} {high} c "
                f"{left + r} {high} l {left} {high} {left} {high} {left} {high - r} c {left} {low + r} l {left} {low} {left} {low} {left + r} {low} c S\n")

    levels, names = [700, 676, 652, 628], [["First name", "Last name"], ["Street", "Town"], ["Born on", "Born in"]]
    boxes = [(x, y) for y in levels[1:] for x in (70, 270)]
    content = rounded(60, 624, 480, 704, 8) + grid([70, 270, 470], levels) + "".join(text(x + 2, y + 17, name, 6) for (x, y), name in zip(boxes, sum(names, [])))
    widgets = [f"<</Type/Annot/Subtype/Widget/FT/Tx/T({i})/Rect[{x + 2} {y + 2} {x + 190} {y + 15}]>>" for i, (x, y) in enumerate(boxes, 1)]
    numbers = " ".join(f"{6 + i} 0 R" for i in range(len(boxes)))
    result = Result(folder, "frame", document(content, f"/Annots[{numbers}]", f"/AcroForm<</Fields[{numbers}]>>", widgets), "tag")
    tags = output("pdfinfo", "-struct-text", result.path).decode().split()
    expect("a form in a frame", (tags.count("Table"), tags.count("Figure"), tags.count("Form")), (1, 0, 6))


def boxes_on_a_map(folder):
    """An island whose parts are ticked is a picture."""
    island = "0.8 g 150 300 m 200 450 l 260 430 l 300 520 l 420 500 l 460 380 l 400 350 l 410 250 l 300 280 l 250 220 l h f 0 g\n"
    widgets = [f"<</Type/Annot/Subtype/Widget/FT/Btn/T({x})/Rect[{x} {y} {x + 10} {y + 10}]>>" for x, y in ((220, 350), (300, 410), (380, 410))]
    numbers = " ".join(f"{6 + i} 0 R" for i in range(len(widgets)))
    result = Result(folder, "map", document(text(72, 700, "Choose a part of the island") + island, f"/Annots[{numbers}]", f"/AcroForm<</Fields[{numbers}]>>", widgets), "tag")
    tags = output("pdfinfo", "-struct-text", result.path).decode()
    expect("boxes on a map", (tags.count("Figure"), tags.count("Form")), (1, 3))


def titles_between_fields(folder):
    """The fields above and below a title are no part of it, nor do they part its number from its words."""
    lines = ["Who wants to moor a boat in the harbour applies for a berth, and tells how long the boat is and how deep", "it goes. The harbour master answers within a week, and the berth is paid for when the boat comes in."]
    content = text(72, 690, "Application for a Berth", 20) + "".join(text(72, y - 13 * i, words, 10) for y in (660, 510, 385) for i, words in enumerate(lines))
    content += text(72, 540, "1", 14) + text(100, 540, "The boat and its owner", 14) + text(72, 430, "2", 14) + text(100, 430, "The time of the stay", 14)
    places = [(100, 712), (90, 562), (72, 411)]
    widgets = [f"<</Type/Annot/Subtype/Widget/FT/Tx/T({i})/TU(Field {i})/Rect[{x} {y} {x + 150} {y + 14}]>>" for i, (x, y) in enumerate(places, 1)]
    numbers = " ".join(f"{6 + i} 0 R" for i in range(len(places)))
    result = Result(folder, "titles", document(content, f"/Annots[{numbers}]", f"/AcroForm<</Fields[{numbers}]>>", widgets), "tag")
    heard = re.findall(r"Object (\d)|^ *(H\d)|(P) \(block|\"(\w+)", output("pdfinfo", "-struct-text", result.path).decode(), re.M)
    expect("titles between fields", " ".join("".join(found) for found in heard), "2 H1 Application P Who 3 H2 1 P Who H2 2 4 P Who")


def fields_within_lines(folder):
    """A line that goes on with its number behind a field is filled in, and no title, however it is set."""
    lines = ["Who wants to moor a boat in the harbour applies for a berth, and tells how long the boat is and how deep", "it goes. The harbour master answers within a week, and the berth is paid for when the boat comes in."]
    content = text(72, 720, "Rules of the Harbour", 20)
    places = (630, 560, 490)
    for number, (y, name) in enumerate(zip(places, ("Length of the boat", "Depth of the boat", "Days of the stay")), 1):
        content += "".join(text(72, y + 50 - 13 * i, words, 10) for i, words in enumerate(lines)) + text(72, y, name, 14) + text(330, y, number, 14)
    widgets = [f"<</Type/Annot/Subtype/Widget/FT/Tx/T({y})/TU(Answer)/Rect[210 {y - 4} 322 {y + 14}]>>" for y in places]
    numbers = " ".join(f"{6 + i} 0 R" for i in range(len(places)))
    result = Result(folder, "within", document(content, f"/Annots[{numbers}]", f"/AcroForm<</Fields[{numbers}]>>", widgets), "tag")
    heard = re.findall(r"Object (\d)|^ *(H\d)|(P) \(block|\"(\w+)", output("pdfinfo", "-struct-text", result.path).decode(), re.M)
    expect("fields within lines", " ".join("".join(found) for found in heard), "H1 Rules P Who P Length 2 1 P Who P Depth 3 2 P Who P Days 4 3")


def lines_to_sign_on(folder):
    """Two forms of one file end alike. What stands below their lines to sign on is heard on both, the address only once."""
    texts = {"Membership": ["Each member pays a fee, which is due in the first week", "of the year, and may keep a boat in the harbour.", "The harbour master tells where."],
             "Direct debit": ["I allow the club to take its fees from my account, and", "ask my bank to pay them. Within eight weeks I may ask", "for the money again."]}
    for i, (title, lines) in enumerate(texts.items()):
        content = text(72, 700, title, 20) + "".join(text(72, 660 - 16 * k, words) for k, words in enumerate(lines))
        content += line(72, 130, 250, 130) + line(300, 130, 500, 130) + text(72, 116, "Place, date") + text(300, 116, "Signature")
        content += text(72, 72, "Friends of the Harbour", 9) + text(300, 72, "Court of Dresden", 9) + text(72, 60, "27 Brook Street", 9) + text(300, 60, "Register number 11793", 9)
        field = f"<</Type/Annot/Subtype/Widget/FT/Tx/T(date {i})/TU(Place, date)/Rect[72 131 250 147]>>"
        (folder / f"sign{i}.pdf").write_bytes(document(content, "/Annots[6 0 R]", "/AcroForm<</Fields[6 0 R]>>", [field]))
    output("qpdf", "--empty", "--pages", folder / "sign0.pdf", folder / "sign1.pdf", "--", folder / "sign.pdf")
    heard = output("pdfinfo", "-struct-text", Result(folder, "signatures", folder / "sign.pdf", "tag").path).decode()
    expect("what is heard below two forms", [heard.count(words) for words in ("Place, date", "Signature", "Register")], [2, 2, 1])


def tagged(folder):
    def tags(result):
        return output("pdfinfo", "-struct-text", result.path).decode().split()

    def words(result):
        return "".join(word for word in tags(result) if '"' in word).replace('"', "")

    before = Result(folder, "tagged", document(NAME + text(72, 600, "Town: ______________")), "tag")
    found = Result(folder, "tagged-found", before.path)
    found.has([*NAME_FIELD, ("Town",)])
    expect("each widget has its element", (tags(found).count("Form"), tags(found).count("Object")), (2, 2))
    expect("the text in the tags", words(found).replace("_", ""), "Name:Town:")
    for command in ("order-fields", "tag-fields"):
        again = Result(folder, "tagged-again", found.path, command)
        expect(f"{command} adds no element", (tags(again).count("Form"), words(again)), (2, words(found)))


def partly_tagged(folder):
    catalog = "/MarkInfo<</Marked true>>/StructTreeRoot 6 0 R"
    Result(folder, "empty_tree", document(NAME, catalog=catalog, objects=["<</Type/StructTreeRoot>>"])).has(NAME_FIELD)
    content = (f"/P<</MCID 0>>BDC {NAME} EMC /Span<</Lang(en)>>BDC {text(72, 600, '_' * 14)} EMC "
               f"/Span<</ActualText(one)>>BDC {text(72, 500, '1')} EMC {text(72, 400, 'Loose')}")
    tree = ["<</Type/StructTreeRoot/K 7 0 R/ParentTree<</Nums[0[7 0 R]]>>/ParentTreeNextKey 1>>", "<</S/P/P 6 0 R/Pg 3 0 R/K 0>>"]
    result = Result(folder, "marked_content", document(content, "/StructParents 0", catalog, tree))
    result.has([*NAME_FIELD, ("Field 2",)])
    expect("text around marked content", output("pdftotext", result.path, "-").split()[-2:], [b"one", b"Loose"])


def tags_stay(folder):
    """A text beside elements that hold only elements, a word printed twice, an empty cell."""
    words = ["Fruit", "Apples", "Pears", "Total", "Total"]
    content = "".join(f"/P<</MCID {i}>>BDC {text(72, 700 - 30 * min(i, 3), word)} EMC\n" for i, word in enumerate(words)) + line(72, 500, 300, 500)
    tree = ["<</Type/StructTreeRoot/K[7 0 R 13 0 R 14 0 R]/ParentTree<</Nums[0[7 0 R 10 0 R 12 0 R 13 0 R 13 0 R]]>>/ParentTreeNextKey 1>>",
            "<</S/P/P 6 0 R/Pg 3 0 R/K[0 8 0 R]>>", "<</S/L/P 7 0 R/K[9 0 R 11 0 R]>>", "<</S/LI/P 8 0 R/K 10 0 R>>", "<</S/LBody/P 9 0 R/Pg 3 0 R/K 1>>",
            "<</S/LI/P 8 0 R/K 12 0 R>>", "<</S/LBody/P 11 0 R/Pg 3 0 R/K 2>>", "<</S/P/P 6 0 R/Pg 3 0 R/K[3 4]>>",
            "<</S/Table/P 6 0 R/K 15 0 R>>", "<</S/TR/P 14 0 R/K 16 0 R>>", "<</S/TD/P 15 0 R/ActualText(none)>>"]
    source = document(content, "/StructParents 0", "/MarkInfo<</Marked true>>/StructTreeRoot 6 0 R", tree)
    (folder / "tags.pdf").write_bytes(source)
    before = output("pdfinfo", "-struct-text", folder / "tags.pdf").decode().split()
    for command in ("find-fields", "order-fields"):
        after = output("pdfinfo", "-struct-text", Result(folder, "tags_stay", source, command).path).decode().split()
        expect(f"{command} leaves the tags", [word for word in after if word not in ("Form", "Object")], before)


def names_in_groups(folder):
    """No field has its name to itself, as in many official forms."""
    catalog = "/MarkInfo<</Marked true>>/StructTreeRoot 6 0 R/AcroForm<</Fields[8 0 R]>>"
    objects = ["<</Type/StructTreeRoot/K 7 0 R/ParentTree<</Nums[0[7 0 R]]>>/ParentTreeNextKey 1>>", "<</S/P/P 6 0 R/Pg 3 0 R/K 0>>",
               "<</T(form)/Kids[9 0 R]>>", "<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/Parent 8 0 R/Rect[110 698 300 715]>>"]
    source = document(f"/P<</MCID 0>>BDC {text(72, 700, 'Name:')} EMC", "/StructParents 0/Annots[9 0 R]", catalog, objects)
    result = Result(folder, "names_in_groups", source, "tag-fields")
    tags = output("pdfinfo", "-struct-text", result.path).decode().split()
    expect("the field has its element, and the tab key follows the tags", (tags.count("Object"), result.page.get("/Tabs")), (1, "/S"))
    (folder / "empty.pdf").write_bytes(source.replace(b"/Annots[9 0 R]", b""))
    refused = subprocess.run([HOST, "tag-fields", folder / "empty.pdf"], capture_output=True, text=True)
    expect("a form without any field", (refused.returncode, "it has no form fields to add" in refused.stderr), (1, True))


def field_under_a_heading(folder):
    """Whoever goes from heading to heading hears no field among them."""
    objects = ["<</Type/StructTreeRoot/K 7 0 R/ParentTree<</Nums[0[7 0 R]]>>/ParentTreeNextKey 1>>", "<</S/H1/P 6 0 R/Pg 3 0 R/K 0>>",
               "<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/Rect[72 670 300 692]>>"]
    source = document(f"/H1<</MCID 0>>BDC {text(72, 700, 'Name of the boat')} EMC", "/StructParents 0/Annots[8 0 R]",
                      "/MarkInfo<</Marked true>>/StructTreeRoot 6 0 R/AcroForm<</Fields[8 0 R]>>", objects)
    for command in ("tag-fields", "order-fields"):
        tags = output("pdfinfo", "-struct-text", Result(folder, "heading", source, command).path).decode()
        expect(f"{command} under a heading", re.findall(r"^(\w+)", tags, re.M), ["H1", "Form"])


def marks(folder):
    """A stamp on a field, and a line that somebody drew, on a page without text."""
    objects = ["<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/Rect[180 350 400 370]>>", "<</Type/Annot/Subtype/Stamp/Rect[200 345 300 375]>>",
               "<</Type/Annot/Subtype/Line/L[80 700 300 700]/Rect[78 698 302 702]>>"]
    source = document("", "/Annots[6 0 R 7 0 R 8 0 R]", "/AcroForm<</Fields[6 0 R]>>", objects)
    tags = output("pdfinfo", "-struct-text", Result(folder, "marks", source, "tag").path).decode()
    expect("marks beside a field", (re.findall(r"^  (\w+)", tags, re.M), tags.count("Object")), (["Annot", "Form"], 3))


with tempfile.TemporaryDirectory() as scratch:
    for case in (small_forms, whole_form, tagged_before, radio_groups, order, authors_order, frame_round_a_form, boxes_on_a_map, titles_between_fields, fields_within_lines, lines_to_sign_on, tagged, partly_tagged, tags_stay, names_in_groups, field_under_a_heading, marks):
        case(pathlib.Path(scratch))
print("\n".join(faults))
sys.exit(bool(faults))
