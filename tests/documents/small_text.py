#!/usr/bin/env python3
"""Tags pages with text that the analysis takes out of the tree for a while, or cuts in the middle of a run: words
drawn twice, tone marks, ruby and warichu. Every glyph must be painted afterwards, and read once where it belongs.

usage: small_text.py HOST"""
import pathlib
import re
import subprocess
import sys
import tempfile

import painted_glyphs


def pdf_of(objects):
    """A file with these objects, numbered from 1, of which the first is the catalogue."""
    file, table = "%PDF-1.5\n", f"xref\n0 {len(objects) + 1}\n0000000000 65535 f \n"
    for number, body in enumerate(objects, 1):
        table += f"{len(file):010} 00000 n \n"
        file += f"{number} 0 obj\n{body}\nendobj\n"
    return f"{file}{table}trailer<</Size {len(objects) + 1}/Root 1 0 R>>\nstartxref\n{len(file)}\n%%EOF\n"


def document(texts, drawing="", buttons=()):
    """A page of (x, y, size, text) or (x, y, size, text, spacing), in Courier that is a font size wide. What is not
    ASCII is drawn as some letter, and read as itself. Text with the spacing LYING runs down the page.
    Buttons stand at their x, and are those of one field."""
    others = sorted({c for _, _, _, text, *_ in texts for c in text if ord(c) > 127})
    codes = {c: 0xC0 + i for i, c in enumerate(others)} | {chr(i): i for i in range(32, 127)}
    content = drawing + "".join(
        f"BT /F {size} Tf {spacing[0] if spacing and spacing != [LYING] else 0} Tc "
        f"{'0 -1 1 0' if spacing == [LYING] else '1 0 0 1'} {x} {y} Tm <{bytes(codes[c] for c in text).hex()}> Tj ET\n"
        for x, y, size, text, *spacing in texts)
    meanings = "".join(f"1 beginbfchar <{code:02x}> <{ord(c):04x}> endbfchar\n" for c, code in codes.items())
    widgets = "".join(f"<</Type/Annot/Subtype/Widget/Parent 7 0 R/Rect[{x} 300 {x + 12} 312]/F 4>>" for x in buttons)
    cmap = f"begincmap 1 begincodespacerange <00> <ff> endcodespacerange\n{meanings}endcmap"
    objects = ["<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
               "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>"
               f"/Annots[{widgets}]>>",
               f"<</Length {len(content)}>>stream\n{content}\nendstream",
               "<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding/ToUnicode 6 0 R/FirstChar 32"
               f"/LastChar 255/Widths[{'600 ' * 96}{'1000 ' * 128}]>>", f"<</Length {len(cmap)}>>stream\n{cmap}\nendstream",
               "<</FT/Btn/Ff 49152/T(place)>>"]
    return pdf_of(objects)


def structure(path):
    """The tags as one text without blanks, such as P[Hello Figure[...]]."""
    lines = subprocess.run(["pdfinfo", "-struct-text", path], capture_output=True, text=True, check=True).stdout
    text, depths = "", []
    for indent, tag, words in re.findall(r'^( *)(?:(\w+)|"([^"]*)")', lines, re.M):
        while depths and depths[-1] >= len(indent):
            text += "]"
            depths.pop()
        text += f"{tag}[" if tag else re.sub(r"\s", "", words)
        depths += [len(indent)] * bool(tag)
    return text + "]" * len(depths)


def column(x, top, size, text):
    """Letter by letter. Commas are put where their shape is, which covers the letter that follows."""
    return [(x, top - (i + 0.8 * (c == "，")) * size, size, c) for i, c in enumerate(text)]


def vertical_page():
    """A title, a paragraph, a list and a table in columns, with a page number below them."""
    texts = column(540, 700, 20, "港の報告") + [(300, 30, 9, "12")]
    for n, line in enumerate((LINE + "，" + LINE, LINE + LINE + "ま", "す。")):
        texts += column(500 - 18 * n, 708, 12, line)
    for n, item in enumerate(("古い門を直す", "橋を造る", "人を育てる")):
        texts += [(412 - 18 * n, 690, 12, f"{n + 1}.", LYING)] + column(410 - 18 * n, 666, 12, item)
    edges = [(x, 720, x, 300) for x in (320, 296, 272, 248)] + [(248, y, 320, y) for y in (720, 580, 440, 300)]
    for row, cells in enumerate((("場所", "年号", "金額"), ("北側", "2020", "1200"), ("南側", "2021", "3400"))):
        for place, cell in enumerate(cells):
            x, top = 302 - 24 * row, 700 - 140 * place
            texts += [(x + 2, top + 9, 12, cell, LYING)] if cell.isdigit() else column(x, top, 12, cell)
    return texts, "".join(f"{x0} {y0} m {x1} {y1} l S\n" for x0, y0, x1, y1 in edges)


LYING = "lying"
LINE = "これは日本語の文章でありますから読みます"
PAGES = {
    "overprinted": (
        [(72, 700, 10, "The"), (96, 700, 10, "Total"), (96.3, 700, 10, "Total"), (132, 700, 10, "is due in"),
         (192, 700, 10, "MMM", -7.6), (198, 700, 10, "ay")],
        ["P[TheTotalisdueinMay]"]),
    "tone_marks": (
        [(72, 700, 12, "กา"), (96, 700, 12, "นา"), (120, 700, 12, "มา"), (104, 703, 12, "\u0e48"), (300, 400, 12, "\u0e49")],
        ["กานา\u0e48มา"]),
    "accents_drawn_apart": (  # before or behind the letter; one that stands by itself is a sign like others
        [(72, 700, 10, "A execu¸"), (116, 700, 10, "c˜"), (124, 700, 10, "ao"), (139, 700, 10, "´"), (141, 700, 10, "e feita."),
         (72, 680, 10, "Em Braganc"), (124, 680, 10, "¸"), (132, 680, 10, "a se diz ´a de outro modo.")],
        ["P[Aexecuçãoéfeita.]P[EmBragançasediz´adeoutromodo.]"]),
    "low_quotation_marks": (  # high ones, drawn below the line
        [(72, 700, 10, "He wrote:"), (132, 694.1, 10, "”"), (142, 700, 10, "Come"), (166, 700, 10, "“"), (182, 700, 10, "and"),
         (206, 694.1, 10, "’"), (216, 700, 10, "go."), (72, 688, 10, "She read it twice.")],
        ["P[Hewrote:„Come“and‚go.Shereadittwice.]"]),
    "letter_in_a_circle": (  # the sign for copyright, with a notice that stands above its terms
        [(72, 700, 10, "c"), (70, 700, 10, "◯"), (84, 700, 10, "2005 by the town"),
         (72, 688, 10, "This report may be copied as often as anybody likes, and"), (72, 676, 10, "given to others.")],
        ["P[©2005bythetown]P[Thisreport"]),
    "bar_of_a_fraction": (  # read as a character, as pictures are announced each time
        ([(72, 700, 10, "The share of it ="), (180, 706, 10, "2"), (180, 693, 10, "9"), (192, 700, 10, "of all wells")],
         "0.5 w 179 703 m 187 703 l S\n"),
        ["P[Theshareofit=Span[2/]Span[9]ofallwells]"]),
    "parts_of_a_fraction": (  # in brackets where the bar alone tells what belongs together
        ([(72, 700, 10, "We know that p ="), (192, 706, 10, "a + 1"), (186, 693, 10, "2(a-b)"), (236, 700, 10, "and q ="),
          (299, 706, 10, "m"), (290, 693, 10, "f(n)"), (322, 700, 10, "for all.")],
         "0.5 w 185 703 m 229 703 l S 289 703 m 315 703 l S\n"),
        ["p=Span[(a+1)/]Span[(2(a-b))]andq=Span[m/]Span[f(n)]forall."]),
    "gaps_to_fill_in": (  # heard as underscores are; the last one ends its line
        ([(72, 700, 10, "The"), (160, 700, 10, "is red, and the door is"), (72, 688, 10, "of the"), (72, 650, 10, "1."),
          (150, 650, 10, "+ 2 = 9"), (72, 638, 10, "2."), (88, 638, 10, "Two is half of"), (72, 600, 10, "Name:")],
         "0.5 w 94 699 m 156 699 l S 302 699 m 350 699 l S 88 649 m 146 649 l S 176 637 m 210 637 l S 106 599 m 200 599 l S\n"),
        ["P[The___isred,andthedooris___ofthe]", "1.___+2=9", "Twoishalfof___", "P[Name:___]"]),
    "underscores_drawn_as_lines": (  # a gap as short has blanks beside it
        ([(72, 700, 10, "Set max"), (119, 700, 10, "depth"), (154, 700, 10, "of trees and max"), (72, 688, 10, "width to the same"),
          (180, 688, 10, "before you fill in"), (72, 676, 10, "the last letter: BOA"), (204, 676, 10, "S.")],
         "0.4 w 114 699 m 119 699 l S 149 699 m 154 699 l S 250 699 m 255 699 l S 195 675 m 201 675 l S\n"),
        ["P[Setmax_depth_oftreesandmax_widthtothesamebeforeyoufillinthelastletter:BOA___S.]"]),
    "dots_to_write_on": (  # told once; the texts below still find their records
        [(72, 700, 10, "Address: " + "." * 60), (72, 670, 10, "." * 69), (72, 640, 10, "." * 69), (72, 600, 18, "Your ship"),
         (72, 580, 10, "Tell us about the ship that you are going to bring along, and"), (72, 568, 10, "who is to look after it.")],
        ["P[Address:___]Part[H1[Yourship]P[Tellus"]),
    "limit_below_a_name": (  # that stands amid a text
        [(72, 700, 10, "Here m = max a is known."), (133, 693, 6, "i")],
        ["P[Herem=maxSpan[i]aisknown.]"]),
    "ruby": (
        [(72, 700, 12, LINE), (108, 688, 6, "にほんご"), (72, 676, 12, LINE), (72, 652, 12, LINE), (72, 628, 12, LINE)],
        ["これはRuby[RB[日本"]),
    "warichu": (
        [(72, 700, 12, LINE), (72, 682, 12, "これは本文（"), (144, 687.5, 5, "上の行です"), (144, 681, 5, "下の行です"),
         (169, 682, 12, "）の続きであります"), (72, 664, 12, LINE)],
        ["これは本文Warichu[WP[（]WT[上の行です下の行です]WP[）]]の続き"]),
    "drawn_from_the_left": (
        [(72, 700, 12, "םלועל םולש")],
        ["P[Span["]),
    "other_alphabets": (  # each counts its own way, and "г." is short for a word
        [(72, 712, 10, "Совет решил в"), (72, 700, 10, "г. Москва"), (72, 680, 10, "а)"), (96, 680, 10, "починить двери"),
         (72, 668, 10, "б) строить причал"), (72, 640, 10, "γ) πόρτα"), (72, 628, 10, "δ) γέφυρα")],
        ["P[Советрешилвг.Москва]L[LI[Lbl[а)]LBody[починитьдвери]]LI[Lbl[б)]LBody[строитьпричал]]",
         "LI[Lbl[γ)]LBody[πόρτα]]LI[Lbl[δ)]LBody[γέφυρα]]"]),
    "series_of_the_far_east": (  # the sentence that breaks before "二、" has no series
        [(72, 712, 12, "旧门有两处，一、"), (72, 698, 12, "二、都要修好。"), (72, 672, 12, "一、修理旧门"), (72, 658, 12, "二、建造码头"),
         (72, 632, 12, "가. 문을 고친다"), (72, 618, 12, "나. 길을 만든다")],
        ["P[旧门有两处，一、二、都要修好。]L[LI[Lbl[一、]LBody[修理旧门]]LI[Lbl[二、]LBody[建造码头]]",
         "LI[Lbl[가.]LBody[문을고친다]]LI[Lbl[나.]LBody[길을만든다]]"]),
    "vertical": (
        column(400, 700, 12, LINE[:10]) + column(370, 700, 12, LINE[10:]),
        [LINE]),
    # The page is loaded twice, and the buttons of one field find each other both times.
    "vertical_form": (
        (column(400, 700, 12, LINE), "", (100, 130, 160)),
        [LINE]),
    "box_of_a_field": (  # the other one is only printed
        ([(72, 340, 10, "The harbour is to be built"), (72, 302, 10, "in the north"), (201, 302, 10, "□"),
          (72, 282, 10, "in the south"), (201, 282, 10, "□")], "", (200,)),
        ["inthenorthForm[Object[]]]P[inthesouth□]"]),
    "vertical_page": (
        vertical_page(),
        [f"H1[港の報告]P[{LINE}，{LINE * 3}ます。]L[LI[Lbl[1.]LBody[古い門を直す]]LI[Lbl[2.]LBody[橋を造る]]LI[Lbl[3.]LBody[人を育てる"
         "]]]Table[THead[TR[TH[場所]TH[年号]TH[金額]]]TBody[TR[TH[北側]TD[2020]TD[1200]]TR[TH[南側]TD[2021]TD[3400]]]]P[12"]),
    # It reaches a little into its line.
    "vertical_ruby": (
        [letter for x in (400, 376) for letter in column(x, 700, 12, LINE[:3]) + column(x + 11, 664, 6, "にほんご") +
         column(x, 664, 12, LINE[3:])] + column(352, 700, 12, LINE) + column(328, 700, 12, LINE),
        ["これはRuby[RB[日本語]RT[にほんご]]" + LINE[6:] + "これはRuby[RB[日本語]RT[にほんご]]" + LINE[6:] + LINE]),
}


def main():
    failed = False
    with tempfile.TemporaryDirectory() as place:
        folder = pathlib.Path(place)
        (folder / "tagged").mkdir()
        for name, (texts, expected) in PAGES.items():
            path = folder / f"{name}.pdf"
            path.write_text(document(*texts) if isinstance(texts, tuple) else document(texts))
            faults, _ = painted_glyphs.check(sys.argv[1], path, folder / "tagged")
            tags = structure(folder / "tagged" / path.name) if not faults else ""
            faults += [f"no {part} in {tags}" for part in expected if part not in tags]
            print(name, *faults, sep="\n  ")
            failed |= bool(faults)
    return failed


if __name__ == "__main__":
    sys.exit(main())
