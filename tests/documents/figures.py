#!/usr/bin/env python3
"""Tags pages with pictures and drawings. Each must be in one figure or be decoration, with the text round it left
alone, and the report must name the figures.

usage: figures.py HOST"""
import cmath
import os
import pathlib
import re
import subprocess
import sys
import tempfile

from small_text import pdf_of, structure


GRADIENT = "/Shading<</S<</ShadingType 2/ColorSpace/DeviceGray/Coords[0 0 612 0]/Function<</FunctionType 2/Domain[0 1]/C0[0]/C1[1]/N 1>>>>>>"


def document(content, form="", scale=1, group="", more=()):
    """A letter page, or a multiple of one, that knows the font /F, one in which only O takes room as /Z, the image /I,
    one that shines through as /W, one of which only the right quarter is seen as /H, a state /U in which nothing is
    seen, and the form /X, whose content may paint the gradient /S. More pages may follow."""
    content = f"{scale} 0 0 {scale} 0 0 cm\n{content}"
    fonts = "/Font<</F 5 0 R/Z 11 0 R>>"
    objects = ["<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
               f"<</Type/Page/Parent 2 0 R/MediaBox[0 0 {612 * scale} {792 * scale}]/Contents 4 0 R"
               f"/Resources<<{fonts}/ExtGState<</U<</ca 0/CA 0>>>>/XObject<</I 6 0 R/X 7 0 R/W 8 0 R/H 9 0 R>>>>>>",
               f"<</Length {len(content)}>>stream\n{content}\nendstream",
               "<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding/FirstChar 32"
               f"/LastChar 127/Widths[{'600 ' * 96}]>>",
               "<</Subtype/Image/Width 2/Height 2/ColorSpace/DeviceGray/BitsPerComponent 8/Length 4>>stream\n0Az5\nendstream",
               f"<</Subtype/Form{group}/BBox[-20 -20 632 812]/Resources<<{fonts}{GRADIENT}>>/Length {len(form)}>>stream\n{form}\nendstream",
               "<</Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8/SMask 6 0 R/Length 1>>stream\nZ\nendstream",
               "<</Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8/SMask 10 0 R/Length 1>>stream\nZ\nendstream",
               "<</Subtype/Image/Width 4/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8/Filter/ASCIIHexDecode/Length 9>>"
               "stream\n000000FF>\nendstream",
               f"<</Type/Font/Subtype/Type1/BaseFont/Courier/FirstChar 79/LastChar 127/Widths[800 {'0 ' * 48}]>>"]
    for words in more:
        objects[1] = objects[1].replace("]/Count 1", f" {len(objects) + 1} 0 R]/Count 1")
        objects += [objects[2].replace("/Contents 4", f"/Contents {len(objects) + 2}"), f"<</Length {len(words)}>>stream\n{words}\nendstream"]
    objects[1] = objects[1].replace("/Count 1", f"/Count {1 + len(more)}")
    return pdf_of(objects)


# Heights count from the top of the page.
def text(y, words, x=72):
    return f"BT /F 9 Tf {x} {792 - y} Td ({words}) Tj ET\n"


def lines(first, count):
    return "".join(text(first + 12 * i, "line" + " word" * 16 + "s.") for i in range(count))


def image(top, bottom):
    return f"q 468 0 0 {bottom - top} 72 {792 - bottom} cm /I Do Q\n"


def steps_beside_image():
    """A title, and four steps of three lines right of a picture, of which one comes nearer to it."""
    title = "BT /F 14 Tf 72 700 Td (Bread and butter) Tj ET\n"
    steps = [text(150 + 60 * step + 12 * line, (f"Step {step + 1} " if line == 0 else "") + "line" + " word" * 7,
                  260 if step == 2 else 320) for step in range(4) for line in range(3)]
    return title + f"q 160 0 0 300 72 {792 - 440} cm /I Do Q\n" + "".join(steps)


def polygon(x, foot, width, height):
    y = 792 - foot
    return f"{x} {y} m {x + width} {y} l {x + width} {y + height} l {x} {y + height} l h\n"


def zigzag(points):
    return "".join(f"{a} {792 - b} m {c} {792 - d} l S\n" for (a, b), (c, d) in zip(points, points[1:]))


def drawn_at_a_table(sides):
    """A ruled table of five rows, with a drawing to its left and above, and on two sides also to its right."""
    rules = "".join(f"194 {792 - y} m 374 {792 - y} l S\n" for y in range(239, 320, 16)) + "".join(f"{x} 553 m {x} 473 l S\n" for x in range(194, 375, 60))
    cells = "".join(text(250 + 16 * row, "line", 200 + 60 * column) for row in range(5) for column in range(3))
    drawing = [(190 - 30 * (i % 2), 180 + 12 * i) for i in range(22)], [(190 + 20 * i, 180 - 15 * (i % 2)) for i in range(16)], [(380 + 30 * (i % 2), 180 + 12 * i) for i in range(22)]
    return lines(84, 5) + rules + cells + "".join(map(zigzag, drawing[:1 + sides])) + lines(480, 10)


def letters(y, words, x, size, rise=0):
    """Each is written by itself."""
    return "".join(f"BT /F {size} Tf {x + 0.6 * size * i:.1f} {792 - y + rise} Td ({sign}) Tj ET\n" for i, sign in enumerate(words) if sign != " ")


def letter_paper(*places):
    """A white ground that runs off the sheet, a drawing at the right, and words."""
    return "1 g -40 -40 700 900 re f 0 g\n" + "".join(
        f"{400 + 4 * i} 560 m {400 + 4 * i} 620 {450 + i} 600 460 {570 + i} c S\n" for i in range(12)) + "".join(
            text(y, "line word", x) for y, x in places)


def on_corner_picture(x):
    """Names on a picture whose lower left quarter is empty."""
    page = document("q 468 0 0 300 72 380 cm /H Do Q\n" + "".join(text(290 + 40 * i, "line", x) for i in range(3)) + lines(450, 10))
    return page.replace("/Width 4/Height 1/", "/Width 4/Height 4/").replace(
        "/Length 9>>stream\n000000FF>", "/Length 33>>stream\nFFFFFFFFFFFFFFFF0000FFFF0000FFFF>")


def in_gap(drawing):
    return lines(140, 16) + drawing + lines(472, 16)


BARS = "".join(polygon(150 + 40 * i, 445, 25, 30 + 10 * i) for i in range(8)) + "f\n"
BARS_ON_AN_AXIS = "".join(f"0.6 g {150 + 40 * i} 347 25 {30 + 9 * i} re f\n" for i in range(8)) + "0 g 140 347 m 490 347 l S\n"
# Slices that touch, each with a name and a smaller number.
SLICES = "".join(f"0.{shade} g 300 400 m {x} {y} l {x2} {y2} l f\n" for shade, x, y, x2, y2 in (
    (6, 240, 340, 360, 340), (7, 360, 340, 360, 460), (8, 360, 460, 240, 460), (9, 240, 460, 240, 340))) + "0 g\n" + "".join(
    text(792 - y, "name", x) + f"BT /F 6 Tf {x} {y - 8} Td (30) Tj ET\n" for x, y in ((290, 360), (334, 400), (290, 445), (244, 400)))
# Slices that meet in the middle, with values on them and names round them.
PIE = ""
for share, start in ((0.13, 0), (0.31, 0.13), (0.21, 0.44), (0.08, 0.65), (0.27, 0.73)):
    rim = [cmath.rect(100, 2 * cmath.pi * (start + share * step / 8)) + 306 + 490j for step in range(9)]
    PIE += f"{share + 0.5} g 306 490 m " + "".join(f"{at.real:.1f} {at.imag:.1f} l " for at in rim) + "f 0 g\n"
    for words, far in (("line", 115), (f"{100 * share:.0f}", 60)):
        at = cmath.rect(far, 2 * cmath.pi * (start + share / 2)) + 306 + 490j
        PIE += text(795 - at.imag, words, at.real - (24 if far > 100 and at.real < 306 else 0))
# A curve on a grid, with numbers beside it and names below.
CURVE = "0.8 G\n" + "".join(f"200 {y} m 420 {y} l S\n" for y in range(360, 450, 20)) + "0 G 210 370 m 260 430 l 310 400 l 360 425 l 410 380 l S\n" + (
    "".join(text(795 - y, f"{y - 360}", 180) for y in range(360, 450, 20)) + "".join(text(442, "line", x) for x in range(200, 420, 50)))
# Long names find room at a slant.
SLANTED_NAMES = "200 400 m 200 450 l S 200 400 m 440 400 l S 210 410 m 260 430 l 310 405 l 360 425 l 410 410 l S\n" + "".join(
    text(795 - y, f"{y - 400}", 180) for y in range(400, 460, 15)) + "".join(
    f"BT /F 9 Tf 0.7 0.7 -0.7 0.7 {x} 344 Tm (line of one) Tj ET\n" for x in range(170, 400, 25))
# All in one clip: a title over a rule, and turned words round a drawing that comes before them.
WORDS_ROUND_A_DRAWING = "q 0 0 612 792 re W n 72 730 468 2 re f 126 150 m 180 510 l 260 200 l 340 480 l 420 180 l 486 510 l S\nBT /F 24 Tf 72 740 Td (line) Tj ET\n" + "".join(
    f"BT /F 14 Tf 72 {y} Td (line word word) Tj ET\n" for y in (690, 660)) + "".join(
    f"BT /F 10 Tf 0.9 0.4 -0.4 0.9 {x} {y} Tm (word) Tj ET\n" for x in (95, 495) for y in (200, 330, 460)) + "Q\n"
# A few values on a grid that passes for a table, but for the numbers at the ends of its rules.
SCALE_OF_A_GRID = "0.8 G 140 360 m 140 450 l S\n" + "".join(
    f"140 {y} m 480 {y} l S\n" + text(795 - y, f"{y}", 118) for y in range(360, 451, 15)) + "0 G 160 398 m 230 402 l 300 394 l 370 400 l S\n" + "".join(
    text(385, f"{x}.5", x) + text(444, "line", x) for x in range(150, 440, 70))
# The values of a chart, its scale and its names.
VALUES_ON_A_CHART = "".join(text(800 - y, f"{y - 370}", 180) for y in range(370, 450, 20)) + "".join(
    text(436, "line", x) + text(400, f"{x - 190}", x) for x in range(205, 440, 55))
# Thin bars, most of them specks on the axis, so that nearly all strokes are rules.
SPECTRUM = "".join(f"{path} S\n" for path in ("200 500 m 480 500 l", "200 660 m 480 660 l", "200 500 m 200 660 l", "480 500 m 480 660 l")) + "".join(
    f"195 {500 + 27 * i} m 200 {500 + 27 * i} l S\n" + text(295 - 27 * i, f"0.{2 * i:02}", 172) for i in range(7)) + "".join(
    f"{215 + 30 * i} 500 m {215 + 30 * i} 495 l S\n" + text(307, f"{32 * i}", 209 + 30 * i) for i in range(9)) + "".join(
    f"{215 + 0.94 * i:.2f} 500 0.4 {(130, 16, 5, 0.6)[min(i % 32, 3)]} re f\n" for i in range(257))
# Two on grids that pass for ruled tables, with what the curves show written on them.
CURVE_ON_A_GRID = "".join(
    f"{x} 360 200 90 re S\n" + "".join(f"{x + i} {y} 3 3 re f\n" for i in range(0, 200, 45) for y in (355, 452)) + "".join(f"{x} {y} m {x + 200} {y} l S\n" for y in range(369, 450, 9))
    + f"{x} 370 m {x + 60} 430 l {x + 110} 400 l {x + 200} 425 l S\n" + f"{x + 30} 427 6 4 re f\n{x + 30} 417 6 4 re f\n" + text(365, "line one", x + 40) + text(375, "line two", x + 40)
    + "".join(f"BT /F 6 Tf {x - 14} {y - 2} Td ({y - 360}) Tj ET\n" for y in range(360, 451, 18))
    + "".join(f"BT /F 6 Tf {x + i} 346 Td (line) Tj ET\n" for i in range(0, 200, 45)) for x in (90, 330))
# Steps that lead to each other: some are told, and some only named.
STEPS = "".join(f"0.9 g {x} {y} m {x + 150} {y} l {x + 158} {y + 8} l {x + 158} {y + 62} l {x + 150} {y + 70} l {x} {y + 70} l {x - 8} {y + 62} l "
                f"{x - 8} {y + 8} l b 0 g\n" + "".join(text(792 - y - 52 + 12 * i, "line" + " word" * (4 if count > 1 else 1), x + 4) for i in range(count))
                for x, y, count in ((100, 560, 4), (100, 460, 4), (100, 360, 1), (300, 360, 4), (300, 460, 1), (300, 560, 1))) + "".join(
    f"{x} {y} m {x + 4} {y + 12} l {x + 2} {y + 12} l {x + 2} {y + 30} l {x - 2} {y + 30} l {x - 2} {y + 12} l {x - 4} {y + 12} l f\n"
    for x in (170, 370) for y in (430, 530)) + "258 395 m 292 395 l S\n"
# Boxes with a word on each, and arrows as broad as a band between them.
BROAD_ARROWS = "".join(f"{x} 360 80 80 re S\n" + text(395, "line", x + 20) for x in (100, 220, 340)) + "".join(
    f"{x} 395 m {x + 25} 395 l {x + 25} 385 l {x + 40} 400 l {x + 25} 415 l {x + 25} 405 l {x} 405 l h S\n" for x in (180, 300))
DOTS = "".join(polygon(270 + 6 * i, 355 + 6 * row, 4, 4) + ("f\n" if row or i == 9 else "")
               for row in range(15) for i in range(10))
# So many strokes that they are not looked at one by one, with large and small names on them.
MAP = "0.5 G\n" + "".join(f"{100 + 10 * i} {350 + 8 * j} m {107 + 10 * i} {355 + 8 * j} l S\n" for i in range(40) for j in range(40)) + "0 G\n" + "".join(
    f"BT /F {9 + 11 * (i % 2)} Tf {120 + 137 * i % 300} {380 + 23 * i} Td (line) Tj ET\n" for i in range(12))
BARCODE = "1.2 w\n" + "".join(f"{250 + 3 * i} 380 m {250 + 3 * i} 410 l S\n" for i in range(30))
PIXEL = "BI /IM true /W 1 /H 1 ID 0 EI"  # painted with the colour of filled shapes
KNOCKOUT = "/Group<</S/Transparency/K true>>"  # its content would look different outside it
BORDER = "20 20 572 752 re S\n"


def round_box(top, bottom, paint):
    """From x 60 to 552, with corners of 12 points."""
    low, high = 792 - bottom, 792 - top
    return (f"72 {low} m 540 {low} l 546 {low} 552 {low + 6} 552 {low + 12} c 552 {high - 12} l 552 {high - 6} 546 {high} 540 {high} c "
            f"72 {high} l 66 {high} 60 {high - 6} 60 {high - 12} c 60 {low + 12} l 60 {low + 6} 66 {low} 72 {low} c h {paint}\n")


def bar(gray):
    return f"{gray} g 72 380 468 20 re f 0 g\n"


FILL = "0.85 g {} f 0 g\n"
NOTE = "".join(FILL.format(f"66 {y} 480 16.25 re") + text(788 - y, "line" + " word" * 15)
               for y in (493.75, 477.5, 461.25)) + "".join(
    f"{box} re f\n" for box in ("65.5 460.75 481 0.5", "65.5 510 481 0.5", "65.5 461.25 0.5 48.75", "546 461.25 0.5 48.75"))
DRAWN_WORD = "0.9 g\n" + "".join(f"{x} {x + 70} m {x + 140} {x} l {x + 70} {x + 140} l f\n" for x in range(100, 400, 65)) + "0 g\n"
CAPITAL = "0 0.7 0 rg 72 664 42 44 re f 1 g\nBT /F 60 Tf 75 670 Td (T) Tj ET\n0 g\n" + "".join(
    text(91 + 12 * i, ("he " if i == 0 else "") + "line" + " word" * 13 + "s.", 122) for i in range(4)) + lines(139, 16)
# A tinted panel of a form: labels, and white boxes with a border to write in.
PANEL = FILL.format("60 500 492 200 re") + "".join(
    text(112 + 45 * i, "line") + f"1 g 72 {658 - 45 * i} 300 16 re f 0 g 72 {658 - 45 * i} 300 16 re S\n" for i in range(4))
# A frame round a word, just above the frame of a label.
CODE = (lines(84, 20) + text(350, "line word of the first") + "0.8 g 98 436 25 15 re 99 437 23 13 re f* 0 g\n"
        + round_box(355, 396, "S") + text(374, "label", 84) + lines(420, 10))
# A date on shapes that touch.
COVER = "BT /F 24 Tf 150 600 Td (line of words) Tj ET\n" + "".join(f"{shade} g {path} f\n" for shade, path in (
    (0.8, "0 100 m 200 60 l 200 300 l 0 270 l"), (0.7, "200 60 m 400 120 l 400 250 l 200 300 l"),
    (0.8, "400 120 m 612 70 l 612 290 l 400 250 l"))) + "0 g BT /F 36 Tf 420 200 Td (line) Tj 0 -42 Td (2024) Tj ET\n"
GRID = "0.9 G 0.9 g 0 740 612 52 re f\n" + "".join(f"0 {i} m 612 {i} l S\n{i} 0 m {i} 792 l S\n" for i in range(6, 792, 18)) + "0 G 0 g\n"

SQUARE_BULLETS = "".join(f"84 {585 - 15 * i} 4 4 re f\n" + text(209 + 15 * i, "line" + " word" * 4, 100) for i in range(3))
# A box with the lines of a program, that is filled line by line with an image of one pixel each.
FILLED_WITH_PIXELS = "0.8 g\n" + "".join(f"q 468 0 0 12 72 {579 - 12 * i} cm {PIXEL} Q\n" for i in range(6)) + "0 g\n"

# A panel beside the text, with a heading on its bar and a short list.
CONTENTS = (FILL.format("380 500 170 200 re") + "0.3 g 380 680 170 20 re f 1 g\n" + text(107, "line one", 390) + "0 g\n"
            + "".join(text(136 + 15 * i, "line two", 390) for i in range(4)) + lines(320, 10))

def framed_pie(middle):
    """With a title, a name on each slice, and room between these."""
    foot = 792 - middle
    slices = "".join(f"0.{shade} g {300 + x} {foot + y} m {300 + 5 * x - 4 * y} {foot + 5 * y + 4 * x} l "
                     f"{300 + 5 * x + 4 * y} {foot + 5 * y - 4 * x} l f\n" for shade, x, y in ((6, 10, 0), (7, 0, 10), (8, -10, 0), (9, 0, -10)))
    names = "".join(text(middle + y, "name", x) for x, y in ((290, 40), (325, 0), (290, -35), (255, 0)))
    frame = f"0.5 G 150 {foot - 60} 300 150 re S\n"
    return f"{frame}{slices}0 g\nBT /F 14 Tf 180 {foot + 70} Td (The harbour in summer) Tj ET\n{names}{frame}"


# Set in a font of slices, which lie over each other. Were what they say heard, the bracket would end the figure.
SLICES_OF_A_FONT = "BT /Z 110 Tf {} 337 Td (O) Tj " + "".join(f"0.{shade} g (]line) Tj " for shade in range(3, 8)) + "ET 1 g\n"
PIES_OF_A_FONT = "".join(SLICES_OF_A_FONT.format(x) + "".join(
    text(y, "30", x + dx) for dx, y in ((15, 390), (60, 390), (15, 440), (60, 440))) for x in (150, 350)) + "0 g\n"

def cut_charts(drawn, values):
    """Three charts in frames that the edge of the sheet cuts open. A title stands close above each."""
    middles = (190, 340, 490)
    page = "".join(text(middle - 72, "line", 80) for middle in middles)
    for middle in middles:
        page += (f"q 50 60 430 680 re W n 1 0 0 1 0 {792 - middle} cm\n"
                 "0.5 G 300 -60 m 72 -60 l 72 60 l 556 60 l 556 -60 l 300 -60 l h S\n"
                 f"{drawn} 0 g\n" + "".join(text(792 + y, value, x) for x, y, value in values) + "Q\n")
    return document(page + lines(600, 8))


SLICES_IN_A_FRAME = "".join(f"0.{shade} g 270 0 m {path} l f\n" for shade, path in (
    (4, "270 45 l 315 0"), (5, "315 0 l 270 -45"), (6, "270 -45 l 225 0"), (7, "225 0 l 270 45")))
ROUND_SLICES = ((301, 34, "12"), (302, -30, "28"), (218, 34, "40"), (219, -30, "20"))
ROUND_A_PICTURE = ([(180, 20 * i - 44, f"{40 - 20 * i}.00") for i in range(5)] + [(200 + 45 * i, 56, f"{i + 1}/07") for i in range(4)]
                   + [(225 + 45 * i, 9 * i - 20, f"{3 * i + 1}.31") for i in range(3)])

def framed_bars(x, foot):
    """With a scale and their names."""
    return (f"0.8 G {x} {foot} 235 160 re S 0 G\n" + "".join(f"{x + 22} {foot + 22 + 28 * i} m {x + 230} {foot + 22 + 28 * i} l S\n" + text(
        789 - foot - 22 - 28 * i, f"{5 * i}", x + 6) for i in range(5)) + "0.4 g\n" + "".join(
            f"{x + 40 + 50 * i} {foot + 22} 20 {100 - 20 * i} re f\n" for i in range(4)) + "0 g\n" + "".join(
                text(784 - foot, "name", x + 38 + 50 * i) for i in range(4)))


# Two charts of a sheet, in one clip that reaches over the table between them.
CHARTS_OF_A_SHEET = text(40, "line") + "".join(f"72 {y} m 282 {y} l S\n" for y in range(640, 705, 16)) + "".join(
    f"{x} 640 m {x} 704 l S\n" for x in (72, 142, 212, 282)) + "".join(
        text(99 + 16 * row, "line" if row == 0 or x < 80 else f"{7 * row + x}", x) for row in range(4) for x in (76, 146, 216)) + (
            "q 70 468 489 244 re W n\n" + framed_bars(322, 550) + framed_bars(72, 470) + "Q\n")

def screens(told):
    """Two drawn screens with an arrow between them, of three boxes each. Each box has a name and a ring, and one of them
    may have a sentence and a price as well."""
    page = "300 500 m 310 515 l 304 515 l 304 540 l 296 540 l 296 515 l 290 515 l f\n"
    for foot in (540, 300):
        page += f"90 {foot} 430 200 re S\n"
        for x in (100, 240, 380):
            low = foot + 30
            page += (f"{x} {foot + 20} 130 150 re S\n" + text(647 - foot, "line", x + 40) + f"{x + 50} {low} m {x + 50} {low + 15} {x + 70} {low + 15} "
                     f"{x + 70} {low} c {x + 70} {low - 8} {x + 50} {low - 8} {x + 50} {low} c S\n")
            if told and (x, foot) == (100, 540):
                page += text(142, "line of a b c d e f", x + 8) + text(154, "and so on to it", x + 8) + text(202, "line 20", x + 40)
    return page


# A drawing in a frame, and a table of two columns and nine rows at its side.
TABLE_AT_A_FRAME = "".join(f"72 {440 + 16 * i} m 292 {440 + 16 * i} l S\n" for i in range(10)) + "".join(
    f"{x} 440 m {x} 584 l S\n" for x in (72, 182, 292)) + "".join(
        text(347 - 16 * row, "line", x) for row in range(9) for x in (77, 187)) + "296 420 248 180 re S\n" + "".join(
            f"{x} 500 m {x} 560 {x + 40} 560 {x + 40} 500 c {x + 40} 460 {x} 460 {x} 500 c S {x + 20} 450 m {x + 20} 570 l S\n"
            + text(230, "H", x + 15) for x in (330, 390, 450))

HEAD = text(40, "line of a head", 420) + "72 745 468 .5 re f\n"

# The curve of a chart keeps away from the last line of its grid, which stands over names as one to sign on does.
GRID_OVER_NAMES = "q 60 392 400 200 re W n 1.3 w 0.8 G\n" + "".join(
    f"92 {518 - 29 * i} m 383 {518 - 29 * i} l S\n" + text(277 + 29 * i, f"{100 - 25 * i}", 66) for i in range(5)) + (
        "2.3 w 121 501 m 179 478 l 238 458 l 296 488 l 354 477 l S\n") + "".join(
            text(404, name, 105 + 58 * i) for i, name in enumerate(("Aline", "Bline", "Cline", "line", "Eline"))) + (
                "Q\n" + text(445, "Figure 1. What the line paid for"))

# What is read, as the number of lines in each stretch of text and F for a figure; and how many paths and images are
# decoration.
PAGES = {
    "names_below_the_grid_of_a_chart": (document(lines(100, 8) + GRID_OVER_NAMES + lines(470, 8)), "8 F 9", 0),
    "pies_in_frames": (document(lines(84, 4) + framed_pie(240) + framed_pie(410) + lines(500, 16)), "4 F caption F 16", 0),
    "pies_in_cut_frames": (cut_charts(SLICES_IN_A_FRAME, ROUND_SLICES), "1 F 1 F 1 F 8", 0),
    "pictures_of_charts_in_cut_frames": (cut_charts("q 160 0 0 90 210 -48 cm /I Do Q", ROUND_A_PICTURE), "1 F 1 F 1 F 8", 0),
    "pies_of_a_font": (document(in_gap(PIES_OF_A_FONT)), "16 F F 16", 0),
    "chart": (document(in_gap(BARS)), "16 F 16", 0),
    "charts_of_a_sheet": (document(CHARTS_OF_A_SHEET), "7 F F", 11),
    "chart_with_an_axis": (document(in_gap(BARS_ON_AN_AXIS)), "16 F 16", 0),
    "slices_with_two_sizes": (document(in_gap(SLICES)), "16 F 16", 0),
    "names_round_a_pie": (document(lines(84, 8) + PIE + lines(640, 8)), "8 F 8", 0),
    "name_far_from_its_pie": (document(lines(84, 8) + "q 60 360 500 260 re W n\n" + PIE.replace(
        "0.71 g", text(300, "line", 90) + "0.71 g") + "Q\n" + lines(640, 8)), "8 F 8", 0),
    "labels_round_a_curve": (document(in_gap(CURVE)), "16 F 16", 0),
    "words_round_a_drawing": (document(WORDS_ROUND_A_DRAWING), "3 F", 1),
    "scale_of_a_grid": (document(in_gap(SCALE_OF_A_GRID)), "16 F 16", 0),
    "values_on_a_picture_of_bars": (document(in_gap("q 240 0 0 80 200 370 cm /W Do Q\n" + VALUES_ON_A_CHART)), "16 F 16", 0),
    "names_at_a_slant": (document(in_gap(SLANTED_NAMES)), "16 F 16", 0),
    # The mark above the frame touches nothing.
    "labels_round_a_spectrum": (document(SPECTRUM + lines(350, 20)), "F 20", 1),
    "labels_round_a_grid": (document(in_gap(CURVE_ON_A_GRID)), "16 F 16", 20),
    "steps_that_are_told": (document(lines(84, 4) + STEPS + lines(472, 16)), "8 F 5 F F 22", 1),
    # A sentence tells of the name and the price in its box, but not of what stands in others.
    "screens_with_a_sentence": (document(screens(True)), "3 F", 0),
    # The names are all that the page says.
    "screens_with_names": (document(screens(False)), "F 6", 0),
    "table_at_the_frame_of_a_drawing": (document(lines(84, 6) + TABLE_AT_A_FRAME + lines(420, 10)), "24 F 10", 13),
    "steps_with_broad_arrows": (document(in_gap(BROAD_ARROWS)), "16 F 16", 0),
    "area_over_the_foot_of_the_sheet": (document(lines(84, 20) + FILL.format(
        "0 0 m 0 180 l 120 240 l 250 200 l 380 300 l 500 260 l 612 320 l 612 0 l h") + "".join(
            text(772, "line", 40 + 100 * i) for i in range(6))), "20 F", 0),
    "names_on_a_map": (document(lines(84, 4) + MAP + lines(472, 16)), "4 F 16", 0),
    "dots": (document(in_gap(DOTS)), "16 F 16", 0),
    "barcode": (document(in_gap(BARCODE)), "16 F 16", 0),
    "caption": (document(lines(84, 22) + image(350, 510) + text(522, "caption" + " word" * 7) + lines(552, 18)),
                "22 F caption 18", 0),
    "pictures_below_each_other": (document(lines(84, 4) + image(140, 330) + image(340, 530) + lines(560, 10)), "4 F F 10", 0),
    "pictures_beside_each_other": (document(lines(84, 4) + "q 200 0 0 190 72 460 cm /I Do Q q 220 0 0 150 300 500 cm /I Do Q\n" + lines(360, 20)), "4 F F 20", 0),
    "picture_among_many_squares": (document(lines(84, 4) + image(140, 280) + "0.6 g\n" + "".join(
        f"{72 + 5 * i} {350 + 2 * j} 3 1 re f\n" for i in range(90) for j in range(60)) + "0 g\n" + lines(472, 16)), "4 F 16", 5400),
    # Its words are recognised, and name the parts of what is drawn; else a scan is read as text.
    "drawing_on_a_scan": (document("q 612 0 0 792 0 0 cm /I Do Q 3 Tr\n" + text(40, "line of all sheets") + "".join(
        text(150 + 90 * i, "line", 200 + 40 * i) for i in range(5)) + text(620, "Figure 1. The boats of all")), "1 F caption", 0),
    "picture_on_a_scan": (document("q 612 0 0 792 0 0 cm /I Do Q 3 Tr\n" + lines(84, 10) + text(500, "Figure 1. The boats of all") + lines(530, 18)), "10 F caption 18", 0),
    "picture_in_a_column_of_a_scan": (document("q 612 0 0 792 0 0 cm /I Do Q 3 Tr\n" + "".join(
        text(84 + 12 * i, "line" + " word" * 7 + "s.", x) for x in (72, 330) for i in range(50) if x > 72 or i < 12 or i > 34)
        + text(488, "Figure 1. The boats of all")), "12 F caption 65", 0),
    "text_on_a_scan": (document("q 612 0 0 792 0 0 cm /I Do Q 3 Tr\n" + lines(84, 10) + text(220, "Figure 1. The line of it") + lines(236, 30)), "41", 1),
    "steps_beside_a_picture": (document(steps_beside_image()), "F 12", 0),
    "border": (document(BORDER + lines(84, 10) + lines(216, 10) + lines(348, 10)), "30", 1),
    "underline_over_an_edge": (document("0.8 g 150 440 300 200 re f 0 g\n" + lines(84, 40) + "100 550.5 200 0.5 re f\n"),
                               "40", 2),
    # What lies behind running text or round it.
    "watermark": (document(lines(84, 20) + "q 612 0 0 792 0 0 cm /W Do Q\n"), "20", 1),
    "shape_under_the_page": (document(FILL.format("0 0 m 612 0 l 612 700 l 300 792 l 0 792 l h") + lines(84, 40)), "40", 1),
    "note_with_border": (document(lines(84, 14) + NOTE + lines(492, 14)), "31", 7),
    "round_frame": (document(lines(84, 10) + round_box(240, 340, "S") + lines(252, 7) + lines(372, 10)), "27", 1),
    "drawing_in_a_frame": (document(round_box(60, 640, "S") + lines(84, 10) + lines(432, 10) + "".join(
        f"{x} 420 m {x + 60} 620 {x + 120} 380 {x + 180} 540 c S\n" for x in range(140, 300, 20))), "10 F 10", 1),
    "round_panel": (document(lines(84, 10) + FILL.format(round_box(240, 340, "f 0.9 g")) + lines(252, 7) + lines(372, 10)), "27", 1),
    "drawn_word": (document(DRAWN_WORD + lines(84, 2) + "".join(text(228 + 12 * i, "line" + " word" * 6) for i in range(10)) +
                            lines(400, 3) + "".join(text(454 + 12 * i, "line" + " word" * 6) for i in range(15))), "30", 5),
    "accounts_under_a_drawn_word": (document(DRAWN_WORD + "".join(
        text(200 + 14 * i, "line") + text(200 + 14 * i, "1,234", 300) + text(200 + 14 * i, "5,678", 420) for i in range(30))), "30", 5),
    "squared_paper": (document(GRID + lines(84, 40)), "40", 89),
    "capital_on_a_box": (document(CAPITAL), "20", 1),
    # A heading on a bar, with a rule at its foot, in a border, and in light type.
    "heading_over_a_rule": (document(in_gap(bar(0.8) + "72 379.5 468 1 re f\n" + text(403, "line"))), "33", 2),
    "heading_in_a_border": (document(in_gap(bar(0.8) + "72 380 468 20 re S\n" + text(403, "line"))), "33", 2),
    "form_panel": (document(PANEL + lines(320, 10)), "14", 9),
    "contents_on_a_panel": (document(CONTENTS), "15", 2),
    "light_heading": (document(in_gap(bar(0) + "1 g " + text(403, "line") + "0 g\n")), "33", 1),
    "heading_on_a_gradient": (document(in_gap("q 72 380 468 20 re W n /X Do Q\n" + text(403, "line")), "/S sh"), "33", 1),
    "title_on_a_gradient": (document("0 740 612 52 re f q 0 692 612 50 re W n /X Do Q\nBT /F 18 Tf 72 712 Td (line word) Tj ET\n"
                                     + lines(180, 4), "/S sh"), "5", 2),
    "titles_on_pictures": (document("q 310 0 0 342 0 450 cm /I Do Q q 190 0 0 300 300 470 cm /I Do Q\n" + "".join(
        f"BT /F 24 Tf {x} {y} Td (line) Tj ET\n" for x, y in ((340, 500), (60, 700))) + lines(492, 6)), "F 8", 0),
    "picture_over_a_title": (document(text(60, "line") + "q 612 0 0 792 0 0 cm /I Do Q\n"), "F 1", 0),
    "date_on_a_cover": (document(COVER), "1 F 1", 0),
    "texts_in_unseen_boxes": (document(
        "q /U gs 60 560 490 60 re f 60 440 490 130 re f 60 380 490 70 re f Q\n" + text(190, "line") + image(235, 345) + text(370, "line")), "1 F 1", 0),
    "names_on_the_empty_part_of_a_picture": (document("q 468 0 0 300 72 380 cm /H Do Q\n" + "".join(
        text(150 + 40 * i, "line", 90) for i in range(4))), "4 F", 0),
    "names_in_the_empty_corner_of_a_picture": (on_corner_picture(90), "F 13", 0),
    "names_on_what_is_seen_of_a_picture": (on_corner_picture(390), "F 10", 0),
    # Else the boxes that it touches are parts of one picture.
    "picture_that_its_mask_hides": (document("q 200 200 -9 9 160 330 cm /H Do Q\n" + "".join(
        FILL.format(f"72 {y} 468 20 re") + f"72 {y - 140} 468 160 re S\n" + text(788 - y, "line") for y in (570, 390))
        + lines(600, 4)).replace("000000FF>", "00000000>"), "6", 4),
    "table_on_a_picture": (document(lines(84, 10) + image(220, 420) + "".join(
        text(260 + 24 * row, "line", x) for row in range(5) for x in (120, 220, 320)) + lines(450, 10)), "10 F 25", 0),
    "drawing_at_two_sides_of_a_table": (document(drawn_at_a_table(1)), "5 F 25", 10),
    "drawing_round_a_table": (document(drawn_at_a_table(2)), "5 F 10", 0),
    "dotted_underline": (document(lines(84, 40) + "".join(
        f"{x} 561 m {x} 562.3 {x + 1} 562.3 {x + 1} 561 c f\n" for x in range(72, 252, 3))), "40", 60),
    "framed_word": (document(CODE), "31", 1),
    "square_bullets": (document(lines(84, 10) + SQUARE_BULLETS + lines(300, 20)), "33", 0),
    "square_bullets_on_a_panel": (document(lines(84, 10) + FILL.format("60 540 492 60 re") + SQUARE_BULLETS + lines(300, 20)),
                                  "33", 1),
    "strokes_round_a_label": (document(  # on three sides of it, but one of them amid the drawing
        "2 w 100 150 m 100 700 400 700 400 150 c S 100 150 m 112 400 112 500 100 700 c S 340 150 m 328 400 328 500 340 700 c S "
        "100 300 m 150 312 290 312 340 300 c S " + text(358, "line", 210)), "F", 0),
    "check_boxes_in_two_places": (document(lines(84, 10) + "".join(
        f"{x} {582 - 16 * i} 8 8 re S\n" + text(210 + 16 * i, "line" + " word" * 4, x + 16)
        for i in range(3) for x in (80, 300)) + lines(300, 20)), "10 F 1 F 1 F 1 F 1 F 1 F 21", 0),
    "rule_of_one_pixel": (document(lines(84, 20) + f"q 40 0 0 0.5 90 462 cm {PIXEL} Q\n" + lines(348, 20)),
                          "40", 0),
    "box_of_pixels": (document(lines(84, 10) + FILLED_WITH_PIXELS + "".join(
        text(209 + 12 * i, "line", 84) for i in range(6)) + lines(300, 20)), "36", 0),
    "sheet": (document(lines(84, 20) + image(340, 740)), "20 F", 0),
    "large_sheet": (document(lines(84, 20) + image(340, 740), scale=2), "20 F", 0),
    "form_of_text": (document("/X Do\n", lines(84, 40)), "40", 0),
    "form_amid_text": (document(lines(84, 10) + "/X Do\n" + lines(324, 10), lines(204, 10)), "30", 0),
    "form_of_a_formula": (document(lines(84, 10) + "q 0.5 0 0 0.1 100 500 cm /X Do Q\n" + lines(324, 10),
                                   "".join(text(400, sign, 100 + 9 * i) for i, sign in enumerate("x=y+z"))), "10 F 10", 0),
    # Also letters that are written one by one make words, but those of a formula with exponents do not.
    "form_of_single_letters": (document(lines(84, 10) + "q 0.7 0 0 0.7 60 100 cm /X Do Q\n" + lines(750, 2),
                                        letters(400, "line of words", 100, 12) + letters(420, "line 20", 100, 9)), "14", 0),
    "form_of_a_formula_with_an_exponent": (document(
        lines(84, 10) + "q 0.7 0 0 0.7 60 100 cm /X Do Q\n" + lines(750, 2),
        letters(400, "y=a+bx+cx", 100, 12) + letters(400, "2", 166, 9, 4) + letters(400, "+line", 172, 12)), "10 F 2", 0),
    # An address far from the sign of a company is read, also if the form that holds both is as large as the page.
    "form_of_letter_paper": (document("/X Do\n" + lines(300, 10), letter_paper(
        (60, 72), (72, 72), (84, 72), (700, 480), (712, 480), (724, 480))), "3 F 13", 0),
    "form_of_a_drawing_with_labels": (document("/X Do\n" + lines(300, 10), letter_paper(
        (180, 470), (200, 470), (220, 470), (180, 370), (200, 370), (220, 370))), "F 10", 0),
    "form_of_a_turned_word": (document(lines(84, 10) + "q 0 0.5 -0.5 0 500 470 cm /X Do Q\n" + lines(324, 10),
                                       text(400, "l") + text(400, "ine", 77.4)), "21", 0),
    "group_of_text": (document("/X Do\n", lines(84, 40), group=KNOCKOUT), "F", 0),
    "group_of_text_under_a_line": (document("/X Do\n" + lines(700, 1), lines(84, 40), group=KNOCKOUT), "F 1", 0),
    # It is heard on the first page, also where others have tints on it.
    "letterhead": (document("/X Do\n" + lines(300, 10), text(740, "line") + "72 20 40 20 re f\n", group=KNOCKOUT, more=(
        "/X Do\n" + lines(300, 10), "/X Do\n" + lines(300, 8) + "".join(
            f"0.9 g {x} 200 200 60 re f 0 g\n" + text(560, "line", x + 9) for x in (72, 280)))), "F 30", 0),
    # What the pages have in common at their heads is no label of the chart right below.
    "chart_below_a_running_head": (document(
        HEAD + "300 590 m 300 736 l S 300 590 m 440 590 l S 300 590 m 350 700 l 400 620 l 430 725 l S\n" + "".join(
            text(y, label, x) for y, label, x in ((64, "9", 285), (120, "5", 285), (170, "2", 285), (214, "Mon", 305),
                                                  (214, "Tue", 345), (214, "Wed", 385), (214, "Thu", 425)))
        + lines(260, 30), more=3 * (HEAD + lines(80, 45),)), "1 F 165", 1),
    "form_of_a_border": (document("/X Do\n" + lines(84, 30), BORDER), "30", 1),
}


def reading(tags):
    parts = []
    for figure, caption, line in re.findall(r"(Figure\[[^]]*\])|(Caption\[)|(line)", tags):
        if figure or caption:
            parts.append("F" if figure else "caption")
        elif parts and isinstance(parts[-1], int):
            parts[-1] += 1
        else:
            parts.append(1)
    return " ".join(map(str, parts))


def drawings(path):
    """How many paths, images and forms are decoration, and how many are in no marked content at all."""
    pdf = subprocess.run(["qpdf", "--qdf", "--object-streams=disable", path, "-"], capture_output=True).stdout
    content = re.search(r"%% Contents for page 1.*?stream\n(.*?)endstream", pdf.decode("latin-1"), re.S)[1]
    open_tags, decoration, loose = [], 0, 0
    for tag, operator in re.findall(r"(/\w+)\s*(?:<<.*?>>\s*|/\w+\s+)?B[DM]C|(?<!\S)(EMC|f|S|Do)(?!\S)", content):
        if tag:
            open_tags.append(tag)
        elif operator == "EMC":
            open_tags.pop()
        else:
            decoration += "/Artifact" in open_tags
            loose += not open_tags
    return decoration, loose


def main():
    failed = False
    with tempfile.TemporaryDirectory() as place:
        for name, (file, expected, decoration) in PAGES.items():
            path, tagged = pathlib.Path(place, f"{name}.pdf"), pathlib.Path(place, f"{name}.tagged.pdf")
            path.write_text(file)
            run = subprocess.run([sys.argv[1], "tag", path, "-o", tagged], check=True, capture_output=True, text=True,
                                 env=os.environ | {"TMPDIR": place})
            reports = re.findall(r"Report: (.*?\.htm)", run.stdout + run.stderr)  # none when there is nothing to say
            report = "".join(pathlib.Path(page).read_text() for page in reports)
            found = reading(structure(tagged)), drawings(tagged), report.count("Figure missing AltText")
            # A box tells that it is empty, a formula what it says. The report of a page does not know the others.
            nameless = {"check_boxes_in_two_places": 0, "form_of_a_formula": 0, "form_of_a_formula_with_an_exponent": 0, "letterhead": 3}.get(name, expected.count("F"))
            good = found == (expected, (decoration, 0), nameless)
            print(name, "" if good else f"is read as {found}, not as {expected} with {decoration} decorations")
            failed |= not good
    return failed


if __name__ == "__main__":
    sys.exit(main())
