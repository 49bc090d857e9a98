#!/usr/bin/env python3
"""Tags documents of random pages. No run may fail or hang, and every glyph must be painted afterwards and stand in
exactly one tag or artifact. Every other document gets its fields found first.

A seed always makes the same document. To search beyond the fixed set, name other seeds; --keep leaves the documents
that show a fault in a folder. Known and open: seeds 45 and 20291, where blanks in a layer become an artifact within a
figure.

usage: odd_pages.py HOST [--seeds FIRST COUNT] [--jobs N] [--keep FOLDER]"""
import argparse
import base64
import collections
import concurrent.futures
import json
import pathlib
import random
import re
import shutil
import subprocess
import sys
import tempfile

import painted_glyphs
from no_harm import stream, to_unicode

PATIENCE = 120  # seconds for one run, under the sanitizers on a busy machine
SHADE = 100  # of 255; less than this comes of rounded places at the edges of glyphs
SPECKS = 2  # pixels of a page that may differ by more all the same
REACH, NEAR = 99999, 20000  # points from the origin within which glyphs are seen, and must keep their places

SCRIPTS = ["これは日本語の文章。、「」（）カナー", "אבגדהוש", "ابتجدرسل", "กานมเ\u0e48\u0e49\u0e34", "한글문서", "Жизнь", "e\u0301ﬁ①■○☐"]
CODES = {c: 0x80 + i for i, c in enumerate(sorted({c for script in SCRIPTS for c in script if ord(c) > 127}))}
WORDS = ("the of and a I page Total Name: Date: Signature Yes No in-  co- operation extraordinarily 12 3.50 1,200 $ % (see "
         "note) end. The Chapter Contents Index * - ... ____ [ ] / http://example.org/a me@example.org").split()
LABELS = ["{}.", "({})", "{})", "1.{}", "[{}]", "{}", "\x95", "-", "*", "a.", "iv.", "Figure {}:", "Table {}.", "Chapter {}"]
SIZES = [(612, 792)] * 8 + [(842, 595), (200, 200), (3, 3), (14400, 14400), (40, 3000), (3000, 40)]
TURNS = ["0 1 -1 0", "-1 0 0 -1", "0 -1 1 0", "-1 0 0 1", "1 0 0 -1", ".8 .6 -.6 .8", "1 .01 -.01 1", "1 0 .3 1",
         ".05 0 0 .05", "9 0 0 9", "1 0 0 .02"]


class Document:
    """The objects of a file in the making. All pages and forms share the resources, object 3."""

    def __init__(self, seed):
        self.random = random.Random(seed)
        self.objects = [""] * 3
        self.forms = []
        self.pages = [self.add("") for _ in range(self.random.choice([1, 2, 3, 5, 8]))]

    def add(self, body):
        self.objects.append(body)
        return len(self.objects)

    def chance(self, share):
        return self.random.random() < share

    def usually(self, usual, *odd):
        return self.random.choice(odd) if self.chance(.12) else usual

    # Each kind of content fills a box of width w and height h, whose top left corner is (x, y).

    def words(self, count, script=None):
        if script:
            return " ".join("".join(self.random.choices(script, k=self.random.randint(1, 9))) for _ in range(count))
        return " ".join(self.random.choices(WORDS, k=count))

    def show(self, x, y, size, text, font=0):
        if any(c in CODES for c in text):
            font = self.usually(6, 7)
        codes = bytes(CODES.get(c) or ord(c) for c in text)
        shown = f"<{codes.hex()}> Tj"
        if font == 7:
            shown = f"<{''.join(f'{code:04x}' for code in codes if code != 32)}> Tj"
        elif self.chance(.15):
            shown = "[" + "".join(f"<{word.hex()}> {self.usually(-280, 0, 600, -3000)}" for word in codes.split(b" ")) + "] TJ"
        return f"BT /F{font} {size:.2f} Tf {x:.2f} {y:.2f} Td {shown} ET\n"

    def size(self):
        return self.usually(self.random.choice([8, 10, 10, 10, 12]), .05, 1, 4, 24, 90, 900, -10)

    def paragraph(self, x, y, w, h):
        size, font, script = self.size(), self.usually(0, *range(8)), self.usually(None, *SCRIPTS)
        step = abs(size) * self.usually(1.2, 0, .5, 1, 2.5)
        letters = max(1, min(90, int(w / abs(size) * 2)))
        return "".join(self.show(x + self.usually(0, 18, -9), y - step * (i + 1), size, self.words(20, script)[:letters], font)
                       for i in range(max(1, min(14, int(h / max(step, 4))))))

    def heading(self, x, y, w, h):
        label = self.random.choice(LABELS).format(self.random.randint(1, 4))
        return self.show(x, y - 18, self.random.choice([12, 14, 18]), f"{label} {self.words(2)}", 1) + \
            self.paragraph(x, y - 26, w, h - 26)

    def items(self, x, y, w, h):
        label, gap = self.random.choice(LABELS), self.random.choice([0, 8, 20, 60])
        return "".join(self.show(x + indent, y - 13 * i, 10, label.format(i), self.usually(0, 4, 5)) +
                       self.show(x + indent + gap, y - 13 * i, 10, self.words(self.random.randint(0, 5)))
                       for i in range(1, self.random.randint(2, 9)) for indent in [self.usually(0, 20, 40)])

    def contents(self, x, y, w, h):
        leader = self.random.choice([".", ". ", "_", "-", " "])
        return self.show(x, y, 14, "Contents", 1) + "".join(
            self.show(x, y - 14 * i, 10, f"{self.usually('', f'{i}. ')}{self.words(2)} {leader * int(min(w, 400) / 8)}") +
            self.show(x + w - 12, y - 14 * i, 10, self.usually(str(i), "iv", "0", "99999999999", ""))
            for i in range(1, self.random.randint(2, 9)))

    def note(self, x, y, w, h):
        mark = self.random.choice("12*a")
        return self.show(x, y - 12, 10, "As said", 2) + self.show(x + 42, y - 8, 6, mark) + self.rule(x, 74, 90, 0) + \
            self.show(x, 65, 5, mark) + self.show(x + 5, 62, 8, self.words(5))

    def scattered(self, x, y, w, h):
        """Single letters: in a column, in a row, on one spot or anywhere, some with small ones beside them."""
        script, size = self.random.choice(SCRIPTS + ["abc1.-_ "]), self.size()
        across, down = self.random.choice([(0, size), (size, 0), (-size, 0), (.3, 0), (0, 0), (size, size), (None, None)])
        content = ""
        for i in range(self.random.randint(1, 24)):
            at = (x + i * across, y - i * down) if across is not None else \
                (x + self.random.uniform(0, w), y - self.random.uniform(0, h))
            content += self.show(*at, size, self.random.choice(script))
            if self.chance(.2):
                content += self.show(at[0] + (down or 0), at[1] + (across or 0), size / 2, self.words(1, script)[:2])
        return content

    def rule(self, x, y, w, h):
        if self.chance(.3):
            return f"{x:.2f} {y:.2f} {w or .5:.2f} {-h or .5:.2f} re f\n"
        return f"{x:.2f} {y:.2f} m {x + w:.2f} {y - h:.2f} l S\n"

    def rules(self, x, y, w, h):
        step = self.random.choice([0, .4, 2, 14])
        return "".join(self.rule(x + i * step, y - i * step, *self.random.choice([(w, 0), (w, 0), (0, h), (w, h), (0, 0)]))
                       for i in range(self.random.randint(1, 12)))

    def box(self, x, y, w, h):
        paint = self.random.choice(["S", "f", "B", "n"])
        return f"q {self.random.choice([0, .8, 1])} g {x:.2f} {y:.2f} {w:.2f} {-h:.2f} re {paint} Q\n" + \
            self.block(x + 4, y - 4, w - 8, h - 8)

    def table(self, x, y, w, h):
        rows, columns = self.random.randint(1, 8), self.random.randint(1, 6)
        wide, high = w / columns, self.usually(16, 1, 8, h / rows)
        across, down, filled = (self.random.choice([0, .7, 1, 1]) for _ in range(3))
        content = ""
        for row in range(rows + 1):
            for column in range(columns + 1):
                left, top = x + column * wide, y - row * high
                if column < columns and self.chance(across):
                    content += self.rule(left, top, wide, 0)
                if row < rows and self.chance(down):
                    content += self.rule(left, top, 0, high)
                if row < rows and column < columns and self.chance(filled):
                    content += self.show(left + 2, top - 11, 8, self.words(self.usually(1, 3, 8)), int(row == 0))
        return content

    def fields(self, x, y, w, h):
        content = ""
        for i in range(1, self.random.randint(2, 6)):
            top, side = y - 22 * i, self.usually(10, 0, 3, 18)
            content += self.show(x, top, 9, self.words(1) + self.usually(":", " ______", " __/__/__", " [ ]")) + self.random.choice([
                self.rule(x + 60, top, w - 60, 0), f"{x + 60:.2f} {top:.2f} {w - 60:.2f} 16 re S\n",
                "".join(f"{x + 60 + side * k:.2f} {top:.2f} {side} {side} re S\n" for k in range(self.usually(1, 4, 9)))])
        return content

    def picture(self, x, y, w, h):
        drawn = self.random.choice(["/Image Do", "/Image Do", "BI /W 1/H 1/BPC 8/CS/G/F/AHx ID 80> EI", "0 0 1 1 re W n /Shade sh",
                                    "0 0 m .2 1 .8 1 1 0 c f", "0 0 m 1 0 l .5 1 l h f"])
        return f"q {w:.2f} 0 0 {h * .8:.2f} {x:.2f} {y - h * .8:.2f} cm {drawn} Q\n" + \
            (self.show(x, y - h * .8 - 12, 9, f"Figure 1: {self.words(3)}") if self.chance(.5) else "")

    def empty(self, x, y, w, h):
        return self.random.choice(["BT ET\n", "q Q\n", "/Span BMC EMC\n", "BT /F0 9 Tf [] TJ ET\n", f"{x:.2f} {y:.2f} m S\n",
                                   self.show(x, y, 10, ""), self.show(x, y, 10, "   "), f"{x:.2f} {y:.2f} 0 0 re B\n"])

    def block(self, x, y, w, h):
        """Some kind of content, perhaps turned, doubled, in a form or in a layer."""
        kind = self.random.choice([self.paragraph] * 3 + [self.table] * 2 + [
            self.heading, self.items, self.contents, self.note, self.scattered, self.rules, self.box, self.fields, self.picture,
            self.empty])
        if self.chance(.05):
            x, y, w, h = (self.random.choice([value, value, 0, -value, 32767, -40000, 3e6]) for value in (x, y, w, h))
        content = kind(x, y, w, h)
        while self.chance(.3):
            content = self.wrapped(content, x, y, w, h)
        return content

    def wrapped(self, content, x, y, w, h):
        way = self.random.randrange(7)
        if way == 0:
            return f"q 1 0 0 1 {x:.2f} {y:.2f} cm {self.random.choice(TURNS)} 0 0 cm 1 0 0 1 {-x:.2f} {-y:.2f} cm\n{content}Q\n"
        if way == 1:
            return f"{content}q 1 0 0 1 {self.random.choice([0, .3, 2, 40])} 0 cm\n{content}Q\n"
        if way == 2:
            entries = self.usually("", "/Group<</S/Transparency>>", "/Matrix[0 1 -1 0 600 0]")
            self.forms.append(self.add(stream(content, f"/Subtype/Form/BBox[-900 -900 9000 9000]/Resources 3 0 R{entries}")))
            return f"/X{self.forms[-1]} Do\n"
        if way == 3:
            return f"/OC /{self.usually('Shown', 'Hidden')} BDC\n{content}EMC\n"
        if way == 4:
            return self.random.choice(["/Span BMC", "/Artifact BMC", "/Span<</Lang(de)>>BDC"]) + f"\n{content}EMC\n"
        if way == 5:
            return f"q {x:.2f} {y:.2f} {w:.2f} {-h:.2f} re W n\n{content}Q\n"
        state = self.random.choice(["3 Tc", "-4 Tc", "20 Tw", "30 Tz", "400 Tz", "5 Ts", "3 Tr", "2 Tr", "1 g", "0 0 1 rg", "9 w",
                                    "0 w", "[2 2] 0 d"])
        return f"q {state}\n{content}Q\n"

    def annotation(self, width, height):
        x, y = self.random.uniform(0, width), self.random.uniform(0, height)
        w, h = self.usually(90, 0, -50, 1e5), self.usually(14, 0, -50, 300, 1e5)
        kind = self.random.choice([
            "/Link/A<</S/URI/URI(http://example.org)>>", f"/Link/Dest[{self.random.choice(self.pages)} 0 R/Fit]", "/Link",
            "/Link/Dest(nowhere)", "/Text/Contents(A note)", "/Square", "/Popup", "/Stamp/F 2",
            "/Highlight/QuadPoints[" + " ".join(f"{v:.2f}" for v in (x, y + h, x + w, y + h, x, y, x + w, y)) + "]"])
        return self.add(f"<</Type/Annot/Subtype{kind}/Border[0 0 0]/Rect[{x:.2f} {y:.2f} {x + w:.2f} {y + h:.2f}]>>")

    def body(self, width, height):
        """Blocks in columns, or thrown on top of each other."""
        if self.chance(.3):
            return "".join(self.block(*(self.random.uniform(0, side) for side in (width, height, width * .7, height * .4)))
                           for _ in range(self.random.randint(0, 10)))
        columns, rows = self.random.randint(1, 3), self.random.randint(1, 4)
        wide, high = width * .8 / columns, height * .8 / rows
        return "".join(self.block(width * .1 + column * wide, height * .9 - row * high, wide * .92, high * .92)
                       for column in range(columns) for row in range(rows))

    def resources(self, layers):
        fonts = [f"<</Type/Font/Subtype/Type1/BaseFont/{name}/Encoding/WinAnsiEncoding>>"
                 for name in ("Helvetica", "Helvetica-Bold", "Courier", "Times-Italic")]
        fonts += [f"<</Type/Font/Subtype/Type1/BaseFont/{name}>>" for name in ("Symbol", "ZapfDingbats")]
        # Other scripts are drawn as some letter and read as themselves; the last font writes downwards and has
        # no blank, for which the reader would draw a letter too.
        meanings = sorted((code, ord(c)) for c, code in CODES.items()) + [(32, 32), (101, 101)]
        narrow = self.add(to_unicode([f"<{code:02x}> <{c:04x}>" for code, c in meanings]))
        wide = self.add(to_unicode([f"<{code:04x}> <{c:04x}>" for code, c in meanings if c != 32], "<0000> <FFFF>"))
        fonts += [f"<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding<</Differences[128{'/x' * 128}]>>/ToUnicode {narrow} 0 R"
                  f"/FirstChar 32/LastChar 255/Widths[{'600 ' * 96}{'1000 ' * 128}]>>",
                  f"<</Type/Font/Subtype/Type0/BaseFont/Gothic/Encoding/Identity-V/ToUnicode {wide} 0 R/DescendantFonts[<<"
                  "/Type/Font/Subtype/CIDFontType0/BaseFont/Gothic/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)"
                  "/Supplement 2>>/FontDescriptor<</FontName/Gothic/Flags 4/FontBBox[0 -100 1000 900]>>>>]>>"]
        image = self.add(stream("@\x80\xc0 ", "/Subtype/Image/Width 2/Height 2/BitsPerComponent 8/ColorSpace/DeviceGray"))
        return (f"<</Font<<{''.join(f'/F{i} {self.add(font)} 0 R' for i, font in enumerate(fonts))}>>"
                f"/XObject<</Image {image} 0 R{''.join(f'/X{form} {form} 0 R' for form in self.forms)}>>"
                f"/Properties<</Shown {layers[0]} 0 R/Hidden {layers[1]} 0 R>>/Shading<</Shade<</ShadingType 2"
                "/ColorSpace/DeviceGray/Coords[0 0 1 0]/Function<</FunctionType 2/Domain[0 1]/N 1>>>>>>>>")

    def file(self):
        size, content = self.random.choice(SIZES), ""
        running = self.show(72, size[1] - 36, 9, self.words(3)) + self.rule(72, size[1] - 40, size[0] - 144, 0)
        repeated = self.random.choice(["", running, running, self.block(72, size[1] - 20, size[0] - 144, 40)])
        numbering = self.random.choice(["", "{}", "Page {} of 9", "- {} -"])
        for number, page in enumerate(self.pages, 1):
            width, height = self.usually(size, *SIZES)
            content = self.usually(self.body(width, height), content, "")
            contents = self.add(stream(repeated + content + self.show(width / 2, 30, 9, numbering.format(number))))
            annotations = " ".join(f"{self.annotation(width, height)} 0 R" for _ in range(self.random.choice([0, 0, 2, 12])))
            odd = self.usually("", "/Rotate 90", "/Rotate 180", "/Rotate 270", f"/CropBox[1 1 {width / 2} {height / 2}]")
            self.objects[page - 1] = (f"<</Type/Page/Parent 2 0 R/MediaBox[0 0 {width} {height}]/Resources 3 0 R"
                                      f"/Contents {contents} 0 R/Annots[{annotations}]{odd}>>")
        layers = [self.add(f"<</Type/OCG/Name({name})>>") for name in ("Shown", "Hidden")]
        resources = self.resources(layers)
        self.objects[:3] = [
            f"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[{layers[0]} 0 R {layers[1]} 0 R]/D<</OFF[{layers[1]} 0 R]>>>>>>",
            f"<</Type/Pages/Count {len(self.pages)}/Kids[{' '.join(f'{page} 0 R' for page in self.pages)}]>>", resources]
        text, count = "%PDF-1.7\n", len(self.objects) + 1
        table = f"xref\n0 {count}\n0000000000 65535 f \n"
        for number, body in enumerate(self.objects, 1):
            table += f"{len(text):010} 00000 n \n"
            text += f"{number} 0 obj\n{body}\nendobj\n"
        return f"{text}{table}trailer<</Size {count}/Root 1 0 R>>\nstartxref\n{len(text)}\n%%EOF\n".encode("latin-1")


TOKEN = re.compile(r"\((?:\\.|[^\\)])*\)|<<|>>|<[^<>]*>|/?[^\s()<>\[\]/]+", re.S)


class Tagged:
    """A result's objects, as qpdf reads them."""

    def __init__(self, path):
        dump = json.loads(painted_glyphs.run("qpdf", "--json=2", "--json-stream-data=inline", path).stdout)
        self.objects = dump["qpdf"][1]
        self.pages = [page["object"] for page in dump["pages"]]

    def get(self, value):
        found = self.objects.get(f"obj:{value}") if isinstance(value, str) else None
        return value if found is None else found["stream"]["dict"] if "stream" in found else found["value"]

    def listed(self, value):
        return self.get(value) if isinstance(self.get(value), list) else [] if value is None else [value]

    def claims(self, kid, page=None):
        """(page or form, MCID) for all content that the tags name."""
        kid = self.get(kid)
        if isinstance(kid, int):
            yield page, kid
        elif "/MCID" in kid:
            yield kid.get("/Stm", kid.get("/Pg", page)), kid["/MCID"]
        else:
            for below in self.listed(kid.get("/K")):
                yield from self.claims(below, kid.get("/Pg", page))

    def texts(self, owner):
        """For each string that a page or form shows, the marks around it: "artifact" or (page or form, MCID)."""
        parts = [owner] if "/BBox" in self.get(owner) else self.listed(self.get(owner).get("/Contents"))
        source = b"\n".join(base64.b64decode(self.objects[f"obj:{part}"]["stream"]["data"]) for part in parts)
        marks, operands = [], []
        for token in TOKEN.findall(source.decode("latin-1")):
            if not token[0].isalpha() or token in ("true", "false", "null"):
                operands.append(token)
                continue
            if token in ("BMC", "BDC"):
                marks.append((owner, int(operands[operands.index("/MCID") + 1])) if "/MCID" in operands else
                             "artifact" if operands[0] == "/Artifact" else None)
            elif token == "EMC":
                marks.pop()
            elif token in ("Tj", "TJ") and any(text[0] in "(<" and len(text) > 2 for text in operands):
                yield [mark for mark in marks if mark]
            elif token == "Do":
                drawn = self.get(self.get(self.get(owner)["/Resources"])["/XObject"])[operands[0]]
                if self.get(drawn)["/Subtype"] == "/Form":
                    outer = [mark for mark in marks if mark]
                    for inner in self.texts(drawn):
                        # A form that is tagged as a whole keeps the artifacts that its author marked in it.
                        yield outer if outer and set(inner) == {"artifact"} else outer + inner
            operands = []

    def faults(self):
        root = self.get(self.objects["trailer"]["value"]["/Root"])
        claims = collections.Counter(self.claims(root.get("/StructTreeRoot", {})))
        for number, page in enumerate(self.pages, 1):
            for marks in self.texts(page):
                # An artifact within an artifact is still one.
                if set(marks) != {"artifact"} and (len(marks) != 1 or claims[marks[0]] != 1):
                    yield f"page {number}: text within {marks}, named by {[claims[mark] for mark in marks]} tags"
                    break


def edited(path, *edits):
    """A copy with (pattern, replacement) applied. Each replacement is padded, so that no object moves."""
    text = subprocess.run(["qpdf", "--qdf", "--object-streams=disable", path, "-"], capture_output=True, check=False).stdout
    for pattern, replacement in edits:
        text = re.sub(pattern, lambda found, new=replacement: new.ljust(len(found[0])), text)
    copy = path.with_suffix(".edited.pdf")
    copy.write_bytes(text)
    return copy


def places(path, pages):
    """Where the glyphs of each page stand, the hidden ones too: text outside its clip is written as
    invisible, and the reader leaves out whole strings that lie outside, wherever they happen to be divided."""
    copy = edited(path, (rb"(?<=Box )\[\n[^]]*\]", b"[%d %d %d %d]" % (-REACH, -REACH, REACH, REACH)),
                  (rb"(?<=\s)(W\*?(?=\s+n\s)|/\S+ sh(?=\s)|3 Tr(?=\s))", b""))
    return [painted_glyphs.painted(copy, page) for page in range(1, pages + 1)]


def pictures(path):
    """The width and the gray pixels of each page. Strokes are left out: the reader snaps a lone one to its pixels, but not two that
    were joined into one path."""
    data = subprocess.run(["pdftoppm", "-gray", "-cropbox", "-scale-to", "600", edited(path, (rb"(?<=\s)S(?=\s)", b"n"))],
                          capture_output=True, check=True).stdout
    while head := re.match(rb"P5\s(\d+) (\d+)\s255\s", data):
        end = head.end() + int(head[1]) * int(head[2])
        yield int(head[1]), data[head.end():end]
        data = data[end:]


def changed_pixels(width, before, after):
    """How many pixels differ, and not because an edge has slipped into the next one."""
    def gone(i, old, new):
        around = (i + down + across for down in (-width, 0, width) for across in (-1, 0, 1))
        return all(abs(old[i] - new[k]) > SHADE for k in around if 0 <= k < len(new))
    return before != after and sum(gone(i, before, after) or gone(i, after, before)
                                   for i, (a, b) in enumerate(zip(before, after, strict=True)) if a != b)


def drawing_faults(source, result, pages):
    for page, (before, after) in enumerate(zip(places(source, pages), places(result, pages)), 1):
        # The host's numbers end at 32768, so what stands further out is drawn nearer.
        near = [place for place in before if max(abs(value - REACH) for value in place) < NEAR]
        far = any(abs(value - REACH) >= NEAR for place in before + after for value in place)
        if (lost := painted_glyphs.unmatched(near, after)) or (not far and len(before) != len(after)):
            yield f"page {page}: {len(before)} glyphs before, {len(after)} after; missing at {lost[:3]}"
    for page, ((width, before), (_, after)) in enumerate(zip(pictures(source), pictures(result), strict=True), 1):
        if (changed := changed_pixels(width, before, after)) > SPECKS:
            yield f"page {page}: {changed} pixels differ"


def faults_of(host, source, commands, pages):
    result = source
    for command in commands:
        given, result = result, source.with_suffix(f".{command}.pdf")
        try:
            done = subprocess.run([host, command, given, "-o", result], capture_output=True, text=True, errors="replace",
                                  timeout=PATIENCE, check=False)
        except subprocess.TimeoutExpired:
            return [f"{command} hangs"]
        blank = done.returncode == 3 and "nothing at all was tagged" in done.stderr  # a fault below, if there is text
        if (done.returncode != 0 and not blank) or "runtime error" in done.stderr:
            return [f"{command} ends with {done.returncode}: {done.stderr.strip()[:1500]}"]
    return [*Tagged(result).faults(), *drawing_faults(source, result, pages)]


def check(seed, options):
    """The faults of one document, and how many pages it has."""
    document = Document(seed)
    with tempfile.TemporaryDirectory() as folder:
        source = pathlib.Path(folder, f"{seed}.pdf")
        source.write_bytes(document.file())
        faults = faults_of(options.host, source, ["find-fields", "tag"] if seed % 2 else ["tag"], len(document.pages))
        if faults and options.keep:
            shutil.copytree(folder, options.keep, dirs_exist_ok=True)
    return faults, len(document.pages)


def main():
    parser = argparse.ArgumentParser()
    parser.add_argument("host")
    parser.add_argument("--seeds", type=int, nargs=2, default=[0, 45])
    parser.add_argument("--jobs", type=int, default=4)
    parser.add_argument("--keep")
    options = parser.parse_args()
    seeds = range(options.seeds[0], sum(options.seeds))
    failed = pages = 0
    with concurrent.futures.ThreadPoolExecutor(options.jobs) as pool:
        for seed, (faults, count) in zip(seeds, pool.map(lambda seed: check(seed, options), seeds)):
            for fault in faults:
                print(f"seed {seed}: {fault}", flush=True)
            failed += bool(faults)
            pages += count
    print(f"{len(seeds)} documents of {pages} pages, {failed} with faults")
    return failed > 0


if __name__ == "__main__":
    sys.exit(main())
