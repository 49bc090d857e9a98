#!/usr/bin/env python3
"""Tags documents with contents, an index, addresses and a footnote, and follows the links with other readers.

usage: links.py HOST FOLDER"""
import json
import pathlib
import re
import subprocess
import sys
import tempfile

from small_text import pdf_of, structure


def run(*command):
    return subprocess.run(command, capture_output=True, text=True, check=True).stdout


def document(*contents, links=""):
    """Pages in which /F is a font, /B a bold one, /H and /V are far-east ones that run across and down, /L is a layer and /I a picture.
    The links are annotations of each page."""
    kids = " ".join(f"{9 + 2 * i} 0 R" for i in range(len(contents)))
    ranges = "".join(f"1 beginbfrange<{high:02X}00><{high:02X}FF><{high:02X}00>endbfrange\n"
                     for high in (0, *range(0x30, 0xA0), 0xFF))
    unicode = f"begincmap 1 begincodespacerange<0000><FFFF>endcodespacerange\n{ranges}endcmap"
    objects = ["<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[4 0 R]/D<<>>>>>>",
               f"<</Type/Pages/Kids[{kids}]/Count {len(contents)}>>",
               "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>", "<</Type/OCG/Name(Text)>>",
               "<</Subtype/Image/Width 2/Height 2/BitsPerComponent 8/ColorSpace/DeviceGray/Length 4>>stream\n0z0z\nendstream",
               f"<</Length {len(unicode)}>>stream\n{unicode}\nendstream"]
    objects += [f"<</Type/Font/Subtype/Type0/BaseFont/Mincho/Encoding/Identity-{way}/ToUnicode 6 0 R/DescendantFonts["
                "<</Type/Font/Subtype/CIDFontType0/BaseFont/Mincho/W[32 126 500]"
                "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>/FontDescriptor<</Type/FontDescriptor"
                "/FontName/Mincho/Flags 4/FontBBox[0 -120 1000 880]/Ascent 880/Descent -120/CapHeight 700>>>>]>>"
                for way in "HV"]
    for content in contents:
        objects += [f"<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[{links}]/Contents {len(objects) + 2} 0 R"
                    "/Resources<</Font<</F 3 0 R/B<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>/H 7 0 R/V 8 0 R>>/Properties<</L 4 0 R>>/XObject<</I 5 0 R>>>>>>",
                    f"<</Length {len(content)}>>stream\n{content}\nendstream"]
    return pdf_of(objects)


def lines(y, size, *texts, x=72):
    return f"BT /F {size} Tf {size * 1.2} TL {x} {y} Td " + " T* ".join(f"({text}) Tj" for text in texts) + " ET\n"


def wide(text):
    return f"<{text.encode('utf-16-be').hex()}> Tj"


def across(y, *texts, x=72):
    return f"BT /H 10 Tf 15 TL {x} {y} Td " + " T* ".join(map(wide, texts)) + " ET\n"


def down(y, *texts):
    return f"BT /V 10 Tf 540 {y} Td " + " -16 0 Td ".join(map(wide, texts)) + " ET\n"


class Tagged:
    def __init__(self, host, source, folder):
        self.path = str(folder / "tagged.pdf")
        run(host, "tag", source, "-o", self.path, "--force")
        dump = json.loads(run("qpdf", "--json=2", "--json-key=pages", "--json-key=qpdf", self.path))
        objects, pages = dump["qpdf"][1], [page["object"] for page in dump["pages"]]

        def get(value):
            return objects["obj:" + value]["value"] if isinstance(value, str) else value

        self.links = []  # page, rectangle, and the page or the address that it leads to
        self.names = []  # what is said of them
        for number, page in enumerate(pages, 1):
            for annotation in map(get, get(get(page).get("/Annots", []))):
                if "/A" not in annotation:
                    continue  # the author's own
                action = get(annotation["/A"])
                self.names.append(annotation.get("/Contents", "")[2:])
                target = action["/URI"][2:] if "/URI" in action else pages.index(get(action["/D"])[0]) + 1
                self.links.append((number, get(annotation["/Rect"]), target))
        self.tags = structure(self.path)

        def kids(element):
            found = element.get("/K", [])
            return [get(kid) for kid in (found if isinstance(found, list) else [found]) if not isinstance(kid, int)]

        def referred(element):
            return [(element.get("/S"), kid["/Obj"]) for kid in kids(element) if "/Obj" in kid] + [
                pair for kid in kids(element) for pair in referred(kid)]

        held = referred(get(get(objects["trailer"]["value"]["/Root"])["/StructTreeRoot"]))
        annotations = [("/Link", name) for page in pages for name in get(get(page).get("/Annots", []))]
        # Annotations that no link of the structure holds, and references to anything else.
        self.unmatched = sorted(set(held) ^ set(annotations))

    def targets(self, page):
        return [target for number, _, target in self.links if number == page]

    def words(self, page, rectangle=(0, 0, 10000, 10000)):
        """Those whose middle lies in the rectangle."""
        text = run("pdftotext", "-bbox", "-f", str(page), "-l", str(page), self.path, "-")
        height = float(re.search(r'height="(.*?)"', text)[1])
        left, bottom, right, top = rectangle
        boxes = re.findall(r'xMin="(.*?)" yMin="(.*?)" xMax="(.*?)" yMax="(.*?)">(.*?)<', text)
        return [(float(y1), float(x1), word) for x0, y0, x1, y1, word in boxes
                if left - 1 <= (float(x0) + float(x1)) / 2 <= right + 1
                and bottom - 1 <= height - (float(y0) + float(y1)) / 2 <= top + 1]

    def linked(self):
        """The texts of the links that a screen reader finds, without dots."""
        texts = []
        for found in re.finditer(r"Link\[", self.tags):
            end = found.end()
            while self.tags.count("[", found.start(), end) > self.tags.count("]", found.start(), end):
                end += 1
            texts.append(re.sub(r"(Link|Object|Lbl|Reference|NonStruct|Span)\[|[].]", "", self.tags[found.start():end]))
        return texts

    def shown(self, page, rectangle):
        return " ".join(word for _, _, word in sorted(self.words(page, rectangle), key=lambda word: word[1]))

    def astray(self):
        """The links whose number is not printed in the first or the last row of the page that they lead to."""
        def printed(page):
            words = self.words(page)
            ends = min(words)[0], max(words)[0]
            return [word for y, _, word in words if min(abs(y - end) for end in ends) < 2]

        return [(page, target) for page, rectangle, target in self.links if isinstance(target, int)
                and re.findall(r"\d+", self.shown(page, rectangle))[-1] not in printed(target)]


LINKED_ITEM = r"TOCI\[Link\[Object\[\]"
TEXT = ["The harbour office reports the depth of the basin and the cost of the spare parts for the"] * 4
NOTED = (lines(700, 10, *TEXT) + lines(200, 10, *TEXT[:3]) +
         "BT /F 10 Tf 72 164 Td (bridge since 1991 to the council) Tj /F 6 Tf 4 Ts (1) Tj /F 10 Tf 0 Ts ( in spring.) Tj ET\n"
         "BT /F 6 Tf 72 120 Td 4 Ts (1) Tj /F 8 Tf 0 Ts ( The council meets twice a year in the old hall of the town,) Tj"
         " 0 -10 Td (and once in the harbour.) Tj ET\n" + lines(50, 8, "7", x=300))
ADDRESSES = lines(700, 10, "Write to office@harbour.example today, or see the plan at https://harbour.example/plan.",
                  r"Also \(www.harbour.example\) and http://a.example/\)/S/Launch/F\(x but not javascript:alert\(1\) here.")
JAPANESE = ["港の事務所は水深と橋の部品の費用について毎年春に議会へ報告することになっている"] * 4
JAPANESE_NOTED = (across(700, *JAPANESE) + across(220, *JAPANESE[:3]) +
                  f"BT /H 10 Tf 72 175 Td {wide('橋は議会へ，報告')} /H 6 Tf 4 Ts {wide('1')} /H 10 Tf 0 Ts {wide('された。')} ET\n"
                  f"BT /H 6 Tf 72 120 Td 4 Ts {wide('1')} /H 8 Tf 0 Ts {wide(' 議会は年に二回開かれる。')} ET\n")


def main():
    host, data = sys.argv[1], pathlib.Path(sys.argv[2])
    failures = []

    def expect(what, found, expected):
        if found != expected:
            failures.append(f"{what}: {found!r}, expected {expected!r}")

    with tempfile.TemporaryDirectory() as name:
        folder = pathlib.Path(name)

        def made(*contents, **more):
            (folder / "made.pdf").write_text(document(*contents, **more))
            return Tagged(host, folder / "made.pdf", folder)

        report = Tagged(host, data / "report.pdf", folder)
        expect("report: contents", report.targets(1), [3, 3, 4, 5, 5, 6, 7, 7, 8, 9, 9, 10])
        expect("report: astray", report.astray(), [])
        expect("report: names", report.names[:2], ["1 Water 3", "1.1 Present state 3"])
        expect("report: items", report.tags.count("TOCI["), 12)
        expect("report: labels", re.findall(LINKED_ITEM + r"Lbl\[(.*?)\]", report.tags),
               [f"{chapter}.{section}" for chapter in "1234" for section in "12"])
        expect("report: parts, without the dots",
               "TOCI[Link[Object[]Lbl[1.1]Reference[Presentstate]Reference[" in report.tags, True)
        expect("report: links in the structure", (report.unmatched, len(report.linked())), ([], 20))

        book = Tagged(host, data / "book.pdf", folder)
        expect("book: contents", book.targets(1), [3, 3, 4, 6, 9, 9, 10, 12, 15, 15, 17, 18])
        expect("book: index", len(book.targets(21)), 48)
        expect("book: basin", book.targets(21)[:9], [4, 5, 7, 10, 11, 13, 16, 17, 19])
        expect("book: links in the structure", (book.unmatched, len(book.linked())), ([], 60))
        expect("book: links on dots, which are read as a blank", re.findall(r"NonStruct\[(?:Span\[)?Link", book.tags), [])
        expect("book: texts of the index", book.linked()[12:16], ["basin,2", "3", "5", "8"])
        expect("book: astray", book.astray(), [])

        expect("letter: links that it had", len(Tagged(host, data / "letter.pdf", folder).links), 2)

        page = made(ADDRESSES)
        expect("addresses", sorted(page.targets(1)), ["http://a.example/)/S/Launch/F(x", "http://www.harbour.example",
                                                      "https://harbour.example/plan", "mailto:office@harbour.example"])
        for _, rectangle, target in page.links:
            expect("words under " + target, target.endswith(page.shown(1, rectangle).strip("().") or "?"), True)

        expect("what is said of them", sorted(page.names), ["http://a.example/)/S/Launch/F(x", "http://www.harbour.example",
                                                            "https://harbour.example/plan", "office@harbour.example"])

        # One link for each, on its longest piece. Whether the hyphen belongs to the name of the last host nobody can tell.
        page = made(lines(700, 10, "The office tells more of it at https://harbour.example/plans/locks-of-the-", "old-town/gates.htm than here, and", "https://www.",
                          "bridge.example/plan has the rest of all that was said in the town of it, or see www.old-", "harbour.org today."))
        expect("addresses over two lines", sorted((target, page.shown(1, rectangle)) for _, rectangle, target in page.links),
               [("https://harbour.example/plans/locks-of-the-old-town/gates.htm", "https://harbour.example/plans/locks-of-the-"),
                ("https://www.bridge.example/plan", "bridge.example/plan")])

        # The gaps between the words are blanks only to the reader; the link covers the number.
        page = made("BT /F 10 Tf 72 700 Td [(Section)-321(1)-321(tells)-321(of)-321(the)-321(lock)]TJ ET\n" + lines(680, 10, *TEXT),
                    links="<</Type/Annot/Subtype/Link/Rect[108 698 115 709]/Dest[9 0 R/Fit]>>")
        expect("a link on one word", (page.unmatched, page.linked()), ([], ["1"]))

        # The second lies between the lines. The third has words of its own, though it is as wide.
        page = made(lines(700, 10, *TEXT) + lines(600, 10, *TEXT), links="".join(
            f"<</Type/Annot/Subtype/Link/Rect[72 {low} 132 {high}]/Dest[9 0 R/Fit]>>" for low, high in ((698, 709), (694, 698), (684, 694))))
        expect("two links that are one", (page.unmatched, page.linked(), page.tags.count("Link[Object[]Object[]Theharbour")),
               ([], ["Theharbour", "Theharbour"], 1))

        page = made(lines(700, 10, *(f"{n}. The locks of the town" for n in (1, 2, 3))) + lines(600, 10, *TEXT),
                    links="<</Type/Annot/Subtype/Link/Rect[70 685 250 697]/Dest[9 0 R/Fit]>>")
        expect("a link on an item", re.findall(r"LI\[\w+\[(?=Link)", page.tags), ["LI[LBody["])

        others = ("Text", "FreeText", "Stamp", "FileAttachment", "Screen", "Caret", "Square")
        page = made(lines(700, 10, *TEXT), links="".join(
            f"<</Type/Annot/Subtype/{kind}/Rect[{100 + 50 * i} 600 {120 + 50 * i} 620]>>" for i, kind in enumerate(others)))
        expect("notes, stamps and films are no links", ("Link[" in page.tags, page.tags.count("Object["), page.tags.count("Annot[") > 0),
               (False, len(others), True))

        # One was typed into, the other was left empty.
        page = made(lines(700, 10, *TEXT), links="".join(
            f"<</Type/Annot/Subtype/FreeText/Rect[{left} 684 {left + 20} 698]{said}>>" for left, said in ((90, ""), (300, "/Contents(Closed)"))))
        expect("an empty text cuts no sentence", [part.count("Theharbour") for part in page.tags.split("Annot[")], [2, 2, 0])

        # Remarks between the columns of a statement, and the answers of a form.
        statement = "".join(lines(700 - 14 * row, 10, text, x=x) for row, texts in enumerate((
            ("Cash", "10,123", "7,079"), ("Investments", "16,023", "12,188"), ("Inventories", "3,644", "2,568"), ("Goodwill", "38,535", "38,304"),
            ("Total assets", "68,325", "60,139"))) for x, text in zip((72, 400, 480), texts))
        def typed(*places):
            return "".join(f"<</Type/Annot/Subtype/FreeText/Contents(typed)/Rect[{x} {y} {x + 50} {y + 12}]>>" for x, y in places)
        plain, remarked = made(statement), made(statement, links=typed((360, 697), (370, 669), (330, 641), (440, 641)))
        expect("remarks part no columns", (plain.tags.count("TR["), remarked.tags.count("Annot["), remarked.tags.replace("Annot[Object[]]", "")),
               (5, 4, plain.tags))
        form = lines(700, 10, "Name:") + lines(700, 10, "Town:", x=300) + lines(670, 10, "Street:")
        page = made(form, links=typed((110, 668), (340, 698), (110, 698)))
        expect("answers are heard behind their names", re.findall(r"\w+:|Object", page.tags), ["Name:", "Object", "Town:", "Object", "Street:", "Object"])

        layered = f"/OC /L BDC\n{NOTED}EMC\n" + lines(400, 30, "DRAFT", x=250)
        joined = NOTED.replace("( The council", "(The council")
        low = NOTED.replace("4 Ts", "2.5 Ts")
        for what, content in (("footnote", NOTED), ("footnote in a layer", layered), ("footnote without a blank", joined),
                              ("footnote with low marks", low)):
            page = made(content)
            expect(what + ": notes", page.tags.count("Note["), 1)
            expect(what + ": text", bool(re.search(r"Note\[.*Thecouncilmeets.*onceintheharbour\.\]", page.tags)), True)
            expect(what + ": link", [(page.shown(1, rectangle).replace(" ", ""), target)
                                     for _, rectangle, target in page.links], [("council1", 1)])
            expect(what + ": link in the structure", (page.unmatched, page.linked()), ([], ["council1"]))
            expect(what + ": stamp", run("pdfinfo", "-struct-text", page.path).count("DRAFT"), content.count("DRAFT"))

        # Few lines that end in numbers, around a picture, are no index.
        page = made(lines(700, 10, TEXT[0], "The bridge was paid for by the harbour and by the council of the old town in the spring of 1987", TEXT[0]) +
                    "BT /F 10 Tf 72 660 Td (The board has measured the depth of the basin since 1991) Tj /F 6 Tf 4 Ts (1) Tj 0 Ts ET\n"
                    "q 200 0 0 400 200 200 cm /I Do Q BT /F 6 Tf 72 120 Td 4 Ts (1) Tj /F 8 Tf 0 Ts ( The council meets twice a year.) Tj ET\n")
        expect("a footnote below a picture", (page.targets(1), "Note[Span[1]Thecouncil" in page.tags), ([1], True))

        note = "The council meets twice a year, once in the hall of the old town and once in the summer"
        page = made("BT /F 10 Tf 72 700 Td (The board has measured the depth of the basin since 1991) Tj /F 6 Tf 4 Ts (1) Tj 0 Ts ET\n" +
                    lines(660, 10, *TEXT) + f"BT /F 6 Tf 72 120 Td 4 Ts (1) Tj /F 10 Tf 0 Ts ( {note}) Tj 0 -12 Td (on board.) Tj ET\n")
        expect("a footnote as large as the text", (page.targets(1), "Note[Span[1]Thecouncil" in page.tags), ([1], True))

        # Its last line is full, and the rest stands at the foot of the next page.
        begun = ("BT /F 12 Tf 72 700 Td (The board has measured the depth of the basin) Tj /F 6 Tf 4 Ts (1) Tj 0 Ts ET\n" +
                 lines(660, 12, *TEXT) + "BT /F 6 Tf 72 80 Td 4 Ts (1) Tj /F 8 Tf 0 Ts ( The council meets twice a year, once in the hall of "
                 "the old town and once in the summer on board of the) Tj 0 -10 Td (largest ship in the harbour, which takes all of "
                 "the members and their guests out to the islands and to the) Tj ET\n")
        rest = "lighthouse, where the depth of the water was measured for the first time.", "The lighthouse is open in summer."
        for what, last, notes in (("a footnote that goes on", rest[0], 1), ("a footnote above small print", rest[1], 0)):
            page = made(begun, lines(700, 12, *TEXT) + lines(70, 8, last))
            found = re.search(r"tothe(Span\[)?" + last.replace(" ", "").replace(".", r"\."), page.tags)
            expect(what, found is not None, notes == 1)

        page = made(lines(700, 12, *TEXT) + lines(240, 10, "1 000").replace("/F", "/B") + "".join(
            lines(200 - 50 * n, 10, f"{n}. Opening hours").replace("/F", "/B") + lines(188 - 50 * n, 8, *TEXT[:2]) for n in (1, 2, 3)))
        expect("amounts and small titles are no footnotes", page.tags.count("Note["), 0)
        page = made(lines(700, 10, *TEXT) + lines(200, 10, *TEXT) + lines(150, 8, "8 Pts", x=480) + lines(130, 10, *TEXT))
        expect("points for an answer are no footnote", page.tags.count("Note["), 0)

        page = made(lines(700, 12, *TEXT) + lines(120, 8, "1. Boats of the town", "2. Piers of the town", "3. Locks of the town"))
        expect("what nobody refers to is a list", (page.tags.count("Note["), page.tags.count("LI[")), (0, 3))

        page = made("BT /F 10 Tf 72 700 Td (The board has measured the depth of the basin since 1991) Tj /F 6 Tf 4 Ts (1) Tj 0 Ts ET\n" +
                    lines(660, 10, *TEXT) + "72 622 50 0.7 re f\n" + lines(600, 10, "1 Ask at the office for the key.", "2 Open the lock.") +
                    "BT /F 6 Tf 72 120 Td 4 Ts (1) Tj /F 8 Tf 0 Ts ( The council meets twice a year.) Tj ET\n")
        expect("steps below an underlined word are no footnotes", page.tags.count("Note["), 1)

        def items(y, letters):
            return "".join(lines(y - 40 * i, 10, f"\\({letter}\\) the depth of the basin is what the office has measured in spring,",
                                 "and the report of the council says so;", x=90) for i, letter in enumerate(letters))

        page = made(lines(740, 12, *TEXT[:2], x=50) +
                    "BT /F 10 Tf 72 680 Td (The rules come into force on such date) Tj /F 6 Tf 4 Ts (1) Tj /F 10 Tf 0 Ts ( as the council names.) Tj ET\n" +
                    lines(650, 10, "In these rules,") + items(620, "abcdefghijkl") + "72 150 144 0.7 re f\n" +
                    lines(135, 8, "*1. The fifth of May, as the council has told in its report on the harbour,", "and for the old town the sixth."),
                    items(740, "mno") + lines(600, 10, *TEXT))
        expect("a note at the foot of a page parts no list",
               (page.tags.count("L["), page.tags.count("LI["), bool(re.search(r"names\.\]P\[Note\[.*?\]\]P\[Intheserules,\]L\[", page.tags))),
               (1, 15, True))

        page = made(lines(700, 10, *(f"1.{n} Locks {'.' * 60} {n}" for n in range(1, 5))) + lines(50, 10, "i", x=300),
                    *(lines(700, 10, *TEXT) + lines(50, 10, n, x=540) for n in (1, 2, 3)))
        expect("entries drawn in one piece",
               re.findall(r"TOCI\[(?:Link\[Object\[\])?Lbl\[(.*?)\]Reference\[(\w*)\]NonStruct", page.tags),
               [(f"1.{n}", "Locks") for n in range(1, 5)])
        expect("no link to a page that is not there", page.targets(1), [2, 3, 4])
        expect("nor in the structure", (page.unmatched, len(page.linked()), "TOCI[Lbl[1.4]" in page.tags), ([], 3, True))

        page = made(lines(700, 10, *(f"1.{n} Look... \\(at a ship\\) {'.' * 40} {n}" for n in range(1, 5))),
                    *(lines(700, 10, *TEXT) + lines(50, 10, n, x=540) for n in (1, 2, 3)))
        expect("the dots of a title are its own", page.tags.count("...(ataship)"), 4)

        first, later = ([f"{n} {name} of the town {'.' * 40} {n}" for n in numbers]
                        for name, numbers in (("Locks", range(1, 7)), ("Bridges", range(7, 13))))
        index = f"Index {'.' * 40} 12"
        chapter = (lines(600, 16, "1 Locks of the town") + lines(570, 10, *TEXT[:2], "bridge.") + lines(520, 10, "It has these parts:"))
        body = [lines(700, 10, *TEXT) + lines(50, 10, n, x=300) for n in range(1, 13)]
        for what, contents, between in (
                ("a running head", [lines(700, 10, *first), lines(740, 10, "4 CONTENTS") + lines(700, 10, *later)], r"TOCI\[4CONTENTS\]"),
                ("the text below", [lines(700, 10, *first) + chapter], r"H1\[1Locksofthetown\]P\[\w+bridge\.\]P\[Ithastheseparts:\]P\[")):
            page = made(*contents[:-1], contents[-1] + lines(500, 10, index, x=100), *body)
            expect(f"contents hold nothing but entries: {what}", len(re.findall(between, page.tags)), 1)
        cut = lines(740, 10, "What the council has to say of all the bridges in the old town, as far", "as anybody has asked for it?", "." * 90 + "7")
        page = made(lines(700, 10, *first), cut + lines(680, 10, *later[1:]) + lines(500, 10, index, x=100), *body)
        expect("an entry whose number has a line of its own", re.findall(r"(Whatthecouncil|8Bridges|Lbl\[8\])", page.tags)[:1], ["Whatthecouncil"])
        page = made(lines(700, 10, *first) + lines(600, 16, "1 Locks of the town") + lines(570, 10, *TEXT[:2], "bridge.", "1. Mind the gate",
                                                                                           "2. Ring the bell"), *body)
        expect("numbered text below the contents", re.findall(r"(\w+)\[(?=1Locksofthetown|Lbl.1\..LBody.Mind|1\.Mind)", page.tags), ["H1", "LI"])

        def entries(y, *texts, size=10):
            return "".join(lines(y - 18 * n, size, text) + lines(y - 18 * n, size, page, x=530)
                           for n, (text, page) in enumerate(texts)).replace("/F", "/B")

        short = [(f"{n} {name} of the town", page) for n, (name, page) in enumerate(zip(("Boats", "Piers", "Locks", "Bridges", "Keys", "Halls"), (1, 2, 2, 3, 4, 6)), 1)]
        page = made(lines(740, 18, "The Harbour") + lines(640, 14, "Contents").replace("/F", "/B") + entries(610, *short) +
                    lines(470, 14, "1 Boats of the town").replace("/F", "/B") + lines(440, 10, *TEXT[:2], "bridge to the council. There are many who say that I"), *body)
        expect("a sentence below the contents that ends as numbers do", (page.tags.count("TOCI["), page.tags.count("H2[1Boatsofthetown]P[The")), (6, 1))
        page = made(lines(740, 18, "The Harbour") + lines(700, 12, *TEXT * 6) + lines(260, 14, "Contents").replace("/F", "/B") + lines(240, 12, "I").replace("/F", "/B") +
                    entries(240, ("", 1), size=12) + lines(240, 12, "The boats and their masters", x=90).replace("/F", "/B") + entries(220, *short), *body)
        expect("the last lines of a page are entries, not notes", (page.tags.count("TOCI["), page.tags.count("Note[")), (7, 0))
        page = made(lines(740, 14, "Contents").replace("/F", "/B") + entries(710, *short) + lines(570, 14, "Plans").replace("/F", "/B") +
                    lines(540, 10, *(f"{name} of the harbour {'.' * 40} {n}" for n, name in enumerate(("Map", "Chart", "View"), 1))), *body)
        expect("a list whose pages count from the first again", (page.tags.count("TOCI["), page.tags.count("H1[Plans]TOC[")), (9, 1))
        page = made(lines(700, 10, *first), *body, links="<</Type/Annot/Subtype/Link/Rect[70 661 350 685]/Dest[9 0 R/Fit]>>")
        expect("a link around two entries", re.findall(r"TOCI\[Link\[Object\[\]P\[Lbl\[(.)\]", page.tags), ["3"])

        # Nobody reads the address in a foot that all pages have, and the link that was made of it would lack an element.
        # One that the author has linked must have its element, and so its text is read.
        foot = "BT /F 8 Tf 72 40 Td (Harbour office, www.harbour.example) Tj ET "
        body = [lines(700, 10, *(f"{word} {line}" for line in TEXT), "Ask at www.berths.example for more.") + foot
                for word in ("Often", "Today", "Later", "Maybe")]
        page = made(*body)
        expect("an address in a running foot", (page.tags.count("www.harbour"), page.unmatched, [page.targets(n) for n in range(1, 5)]),
               (1, [], [["http://www.berths.example"]] * 3 + [["http://www.harbour.example", "http://www.berths.example"]]))
        page = made(*body, links="<</Type/Annot/Subtype/Link/Rect[72 36 250 50]/Dest[9 0 R/Fit]>>")
        expect("a linked running foot", (page.tags.count("www.harbour"), page.unmatched), (4, []))
        page = made(*(text + "BT /F 8 Tf 450 40 Td (Harbour map) Tj ET" for text in body),
                    links="<</Type/Annot/Subtype/Link/Rect[127 36 250 50]/Dest[9 0 R/Fit]>>"
                          "<</Type/Annot/Subtype/Link/Rect[450 36 500 50]/Dest[9 0 R/Fit]>>")
        expect("what is linked in a running foot",
               (page.tags.count("P[Link[Object[]www.harbour.example]Link[Object[]Harbourmap]]"), page.tags.count("Harbouroffice"), page.unmatched),
               (3, 1, []))

        # It comes neither amid a sentence that goes on on the next page, nor between a title and its text.
        page = made(lines(700, 10, *TEXT, "office. Whoever comes late in the evening finds that it and its") + foot,
                    lines(700, 10, "gate are closed until six.", *TEXT) + lines(400, 14, "Berths") + foot,
                    *(lines(700, 10, f"{word} of the berths are free.", *TEXT) + foot for word in ("Forty", "Most")),
                    links="<</Type/Annot/Subtype/Link/Rect[72 36 250 50]/Dest[9 0 R/Fit]>>")
        expect("text around a linked foot", re.findall(r"itandits.*?www|harbour.example[]]+(?:Part|Sect).*?Forty", page.tags),
               ["itandits]Span[gatearecloseduntilsix.]]P[Link[Object[]Harbouroffice,www", "harbour.example]]Part[H1[Berths]P[Forty"])

        # The first row of the foot reads like an entry. It is known for decoration when its page has long been written.
        foot = lines(50, 8, "Harbour office, Quay Street 1", "Call us today", x=220)
        page = made(*(lines(700, 10, *(f"{n} Locks of the town {'.' * 40} {n}" for n in range(start, start + 12))) + foot for start in (1, 13)),
                    *(lines(700, 10, *TEXT) + foot + lines(30, 8, n, x=540) for n in range(1, 25)))
        expect("a foot is no link", (page.targets(1), page.targets(2), page.unmatched), ([*range(3, 15)], [*range(15, 27)], []))

        columns = [lines(700, 10, *(f"Lock {c} and its keeper {n}" for c, n in zip(names, numbers)), x=x)
                   for x, names, numbers in ((72, "abcdefgh", "11111122"), (340, "jklmnopq", "22223333"))]
        page = made("".join(columns), *(lines(700, 10, *TEXT) + lines(50, 10, n, x=300) for n in (1, 2, 3)))
        expect("contents that look like an index", page.targets(1), [2] * 6 + [3] * 6 + [4] * 4)
        expect("each is one link", (page.unmatched, len(page.linked())), ([], 16))
        names = "Anchors Boats Cranes Docks Engines Ferries Gates Hooks".split()
        page = made("".join(lines(700, 10, *(f"{name} {1001 + n % 3}" for n, name in enumerate(names)), x=x) for x in (72, 242)),
                    *(lines(700, 10, *TEXT) + lines(50, 10, n, x=300) for n in (1001, 1002, 1003)))
        expect("the index of a thick book holds no addresses", page.targets(1), [2, 3, 4, 2, 3, 4, 2, 3] * 2)

        page = made(lines(700, 10, *TEXT[:3], "as the survey [2] and the plan [4] have shown, but not [9] of the list.") +
                    "BT /F 10 Tf 72 600 Td (It was opened by the council) Tj /F 6 Tf 4 Ts (3) Tj /F 10 Tf 0 Ts ( in spring.) Tj ET\n",
                    lines(700, 10, *(f"[{n}] The minutes of the council, kept in the old hall." for n in range(1, 6))))
        expect("endnotes", [(number, page.shown(number, rectangle).replace(" ", ""), target)
                            for number, rectangle, target in page.links], [(1, "[2]", 2), (1, "[4]", 2), (1, "council3", 2)])
        expect("a mark without a note is no link", (page.unmatched, page.linked()), ([], ["2", "4", "council3"]))
        expect("and keeps its place", "butnot[9]ofthelist." in page.tags, True)

        body = [across(700, *JAPANESE) + across(50, str(n), x=300) for n in range(1, 7)]
        page = made(across(700, *(f"第{n}章 港の歴史{'・' * 25}{n}" for n in "１２３４５６")), *body)
        expect("far-east contents", page.targets(1), [2, 3, 4, 5, 6, 7])
        expect("far-east contents: parts", re.findall(LINKED_ITEM + r"Lbl\[(.*?)\]Reference\[港の歴史\]NonStruct", page.tags),
               [f"第{n}章" for n in "１２３４５６"])
        page = made(down(720, *(f"1.{n} 港の歴史 {'.' * 35} {n}" for n in range(1, 7))), *body)
        expect("vertical contents", (page.targets(1), page.tags.count("TOCI[")), ([2, 3, 4, 5, 6, 7], 6))
        entries = ["運河　５，　６", "岸壁　１，　４", "桟橋　３，　５", "水門　２，　６", "倉庫　１，　３", "灯台　２，　４"]
        page = made(*body, down(720, *entries) + down(400, *entries))
        expect("vertical index", page.targets(7), [5, 6, 1, 4, 3, 5, 2, 6, 1, 3, 2, 4] * 2)
        page = made(JAPANESE_NOTED)
        expect("far-east footnote", (page.targets(1), "Note[Span[1]議会は年に" in page.tags), ([1], True))

        titles = [("1.1. 港の歴史",), ("1.2. 水深と橋", "1.2.1. 部品の費用"), ("1.2.2. 春の議会",), ("1.3. 運河", "1.3.1. 岸壁と桟橋")]
        chapter = "".join(across(740 - 160 * n - 25 * i, title).replace("/H 10", "/H 14") for n, pair in enumerate(titles) for i, title in enumerate(pair))
        page = made(chapter + "".join(across(690 - 160 * n, *JAPANESE) for n in range(4)))
        expect("numbered titles right below others are no items", re.findall(r"H\d\[([\d.]+)", page.tags), [title.split()[0] for pair in titles for title in pair])

        page = made(*(lines(750, 10, "Harbour board of the town") + lines(690, 10, *TEXT * 10) + lines(40, 10, n, x=300) for n in range(1, 6)),
                    links="<</Type/Annot/Subtype/Stamp/Rect[60 735 200 765]>>")
        expect("stamps on a running head", (page.tags.count("Annot["), page.tags.count("Harbourboard")), (5, 1))
        page = made(*((lines(750, 10, "Application for a berth      Name:") if name != "A" else "") + lines(690, 10,
                      f"Applicant {name} asks the board for a place at the pier behind the lock.", *TEXT * 5) + lines(40, 10, n, x=300)
                      for n, name in enumerate("ABCD", 1)), links="<</Type/Annot/Subtype/Widget/FT/Tx/T(Name)/Rect[340 745 480 760]>>")
        expect("field in a running head, above its page", re.findall(r"Name:|Applicant\w", page.tags),
               ["ApplicantA", "Name:", "ApplicantB", "Name:", "ApplicantC", "Name:", "ApplicantD"])

        picture = "q 300 0 0 200 72 400 cm /I Do Q\n"
        page = made(lines(700, 10, *TEXT), picture, lines(700, 10, "The last page"))
        expect("page without text", bool(re.search(r"harbouroffice.*Figure.*Thelastpage", page.tags)), True)

        page = made(*(lines(700, 10, *TEXT) + picture + lines(370, 8, f"Figure {n} The lock at dawn") +
                      lines(250, 10, *TEXT) for n in (1, 2, 3)))
        expect("captions beside their figures", re.findall(r"Figure\[\]Caption\[(?:P\[)?Figure(\d)Thelockatdawn", page.tags), list("123"))
        text = ["The board keeps the timetable of the ferry and sends it to all who ask for it."] * 3
        page = made(lines(700, 10, *text) + lines(640, 10, *text) + picture + lines(390, 8, "Figure 1: The lock at dawn") +
                    "".join(lines(y, 10, *text) for y in (360, 310, 260, 210)))
        expect("one caption for a figure", re.findall(r"Caption\[[^]]*", page.tags), ["Caption[P[Figure1:Thelockatdawn"])

    print("\n".join(failures))
    return bool(failures)


if __name__ == "__main__":
    sys.exit(main())
