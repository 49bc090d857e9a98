"""Random documents, for odd_pages.py. A seed always makes the same one.

Their parts look enough like paragraphs, lists, tables, contents, notes and forms for the sources that seek those to take
them on, and then go wrong: they are turned, doubled, clipped, hidden, empty, huge, or thrown on top of each other."""
import random

from no_harm import BLOCK, NOTHING, stream, to_unicode, type3

SCRIPTS = ["これは日本語の文章。、「」（）カナー", "אבגדהוש", "ابتجدرسل", "กานมเ\u0e48\u0e49\u0e34", "한글문서", "Жизнь", "e\u0301ﬁ①■○☐"]
CODES = {c: 0x80 + i for i, c in enumerate(sorted({c for script in SCRIPTS for c in script if ord(c) > 127}))}
WORDS = ("the of and a I page Total Name: Date: Signature Yes No in-  co- operation extraordinarily 12 3.50 1,200 $ % (see "
         "note) end. The Chapter Contents Index * - ... ____ [ ] / http://example.org/a me@example.org").split()
LABELS = ["{}.", "({})", "{})", "1.{}", "[{}]", "{}", "\x95", "-", "*", "a.", "iv.", "Figure {}:", "Table {}.", "Chapter {}"]
SIZES = [(612, 792)] * 8 + [(842, 595), (200, 200), (3, 3), (14400, 14400), (40, 3000), (3000, 40)]
TURNS = ["0 1 -1 0", "-1 0 0 -1", "0 -1 1 0", "-1 0 0 1", "1 0 0 -1", ".8 .6 -.6 .8", "1 .01 -.01 1", "1 0 .3 1",
         ".05 0 0 .05", "9 0 0 9", "1 0 0 .02"]
PROSE = ("the people of a town and their river have been in that place for many years when it was not yet known to be "
         "important information about government").split()
WIDTHS = [278 if chr(code) in " .,:;!/()[]-fijlrtI" else 722 if chr(code).isupper() or chr(code) in "mw" else 556
          for code in range(32, 256)]
PLAIN, BOLD, TYPED, ITALIC, SYMBOLS, DINGBATS, FOREIGN, DOWNWARD, DRAWN = FONTS = range(9)


class Document:
    """The objects of a file in the making. All pages and forms share the resources, object 3."""

    def __init__(self, seed, pages=None, most_blocks=None):
        self.random = random.Random(seed)
        self.objects = [""] * 3
        self.forms = []
        self.widgets = []
        self.most_blocks = most_blocks or 12
        self.disorder = 0  # of the page at hand: the share of its blocks that something is done to
        self.pages = [self.add("") for _ in range(pages or self.random.choice([1, 2, 5, 10, 20]))]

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

    def show(self, x, y, size, text, font=PLAIN):
        if font != DOWNWARD and not CODES.keys().isdisjoint(text):
            font = self.usually(FOREIGN, DOWNWARD)
        codes = bytes(CODES.get(c) or ord(c) for c in text)
        shown = f"<{codes.hex()}> Tj"
        if font == DOWNWARD:
            shown = f"<{''.join(f'{code:04x}' for code in codes if code != 32)}> Tj"
        elif self.chance(.15):
            shown = "[" + "".join(f"<{word.hex()}> {self.usually(-280, 0, 600, -3000)}" for word in codes.split(b" ")) + "] TJ"
        return f"BT /F{font} {size:.2f} Tf {x:.2f} {y:.2f} Td {shown} ET\n"

    def size(self):
        return self.usually(self.random.choice([8, 10, 10, 10, 12]), .05, 1, 4, 24, 90, 900, -10)

    def paragraph(self, x, y, w, h):
        size, font, script = self.size(), self.usually(PLAIN, *FONTS), self.usually(None, *SCRIPTS)
        step = abs(size) * self.usually(1.2, 0, .5, 1, 2.5)
        letters = max(1, min(90, int(w / abs(size) * 2)))
        return "".join(self.show(x + self.usually(0, 18, -9), y - step * (i + 1), size, self.words(20, script)[:letters], font)
                       for i in range(max(1, min(14, int(h / max(step, 4))))))

    def prose(self, x, y, w, h):
        """Lines of one text object that fill their column, perhaps with a large first letter, numbers or underlines."""
        size, trimming = self.random.choice([9, 10]), self.random.choice(["", "", "", "capital", "numbers", "underlines"])
        lines, beside = "", ""
        for i in range(max(1, min(12, int(h / 12)))):
            indent = 24 if trimming == "capital" and i < 2 else self.usually(0, 15)
            room = max(10, min(w, 500) - indent) * self.usually(1, .4)
            text = " ".join(self.random.choices(PROSE, k=30))[:int(room / size * 2)].strip() + self.usually("", "-", ".", " ")
            slack = room - sum(WIDTHS[ord(c) - 32] for c in text) * size / 1000
            lines += f"1 0 0 1 {x + indent:.2f} {y - 12 * (i + 1):.2f} Tm {slack / max(3, text.count(' ')):.2f} Tw ({text}) Tj\n"
            if trimming == "numbers":
                beside += self.show(x - 30, y - 12 * (i + 1), 8, str(i + 1))
            elif trimming == "underlines" and self.chance(.4):
                beside += self.rule(x, y - 12 * (i + 1) + self.usually(-1.5, 3), room / 2, 0)
        if trimming == "capital":
            beside = self.show(x, y - 24, 28, "T")
        return f"{beside}q BT /F0 {size} Tf\n{lines}ET Q\n"

    def far_east(self, x, y, w, h):
        """Lines across or downwards, with readings beside them or two small lines within one."""
        down, content = self.chance(.5), ""

        def put(along, across, size, count):
            at = (x + w - 12 - across, y - along) if down else (x + along, y - 12 - across)
            return self.show(*at, size, "".join(self.random.choices(SCRIPTS[0], k=count)), DOWNWARD if down else FOREIGN)
        for across in range(0, 18 * self.random.randint(1, 5), 18):
            content += put(0, across, 10, 6)
            if self.chance(.4):
                content += put(20, across - (7.5 if down else 9.5), 5, self.random.randint(1, 5))
            content += put(60, across - 4, 5, 4) + put(60, across + 1, 5, 4) if self.chance(.3) else put(60, across, 10, 2)
            content += put(80, across, 10, self.random.randint(1, 8))
        return content

    def heading(self, x, y, w, h):
        label = self.random.choice(LABELS).format(self.random.randint(1, 4))
        return self.show(x, y - 18, self.random.choice([12, 14, 18]), f"{label} {self.words(2)}", BOLD) + \
            self.paragraph(x, y - 26, w, h - 26)

    def items(self, x, y, w, h):
        label, gap = self.random.choice(LABELS), self.random.choice([0, 8, 20, 60])
        return "".join(self.show(x + indent, y - 13 * i, 10, label.format(i), self.usually(PLAIN, SYMBOLS, DINGBATS)) +
                       self.show(x + indent + gap, y - 13 * i, 10, self.words(self.random.randint(0, 5)))
                       for i in range(1, self.random.randint(2, 9)) for indent in [self.usually(0, 20, 40)])

    def contents(self, x, y, w, h):
        leader = self.random.choice([".", ". ", "_", "-", " "])
        return self.show(x, y, 14, "Contents", BOLD) + "".join(
            self.show(x, y - 14 * i, 10, f"{self.usually('', f'{i}. ')}{self.words(2)} {leader * int(min(w, 400) / 8)}") +
            self.show(x + w - 12, y - 14 * i, 10, self.usually(str(i), "iv", "0", "99999999999", ""))
            for i in range(1, self.random.randint(2, 9)))

    def index(self, x, y, w, h):
        pages = len(self.pages) + 1
        return self.show(x, y, 14, self.usually("Index", "Notes"), BOLD) + "".join(
            self.show(x + self.usually(0, 10), y - 12 * i, 9, f"{word}, {self.random.randint(1, pages)}{self.usually('', '-9', ', 2')}")
            for i, word in enumerate(sorted(self.random.sample(PROSE, self.random.randint(1, 9))), 1))

    def note(self, x, y, w, h):
        mark = self.random.choice("12*a")
        return self.show(x, y - 12, 10, "As said", TYPED) + self.show(x + 42, y - 8, 6, mark) + self.rule(x, 74, 90, 0) + \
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
        shaded, numbers = self.chance(.2), self.chance(.5)
        content = self.show(x, y + 6, 9, f"Table 1: {self.words(2)}") if self.chance(.2) else ""
        for row in range(rows + 1):
            for column in range(columns + 1):
                left, top = x + column * wide, y - row * high
                if shaded and row % 2 == 0 and row < rows and column < columns:
                    content += f"q .8 g {left:.2f} {top:.2f} {wide:.2f} {-high:.2f} re f Q\n"
                if column < columns and self.chance(across):
                    content += self.rule(left, top, wide, 0)
                if row < rows and self.chance(down):
                    content += self.rule(left, top, 0, high)
                if row < rows and column < columns and self.chance(filled):
                    text = f"{self.random.uniform(0, 999):.1f}" if numbers and row and column else self.words(self.usually(1, 3, 8))
                    content += self.show(left + 2, top - 11, 8, text, BOLD if row == 0 else PLAIN)
        return content

    def fields(self, x, y, w, h):
        content = ""
        for i in range(1, self.random.randint(2, 6)):
            top, side = y - 22 * i, self.usually(10, 0, 3, 18)
            content += self.show(x, top, 9, self.words(1) + self.usually(":", " ______", " __/__/__", " [ ]")) + self.random.choice([
                self.rule(x + 60, top, w - 60, 0), f"{x + 60:.2f} {top:.2f} {w - 60:.2f} 16 re S\n",
                "".join(f"{x + 60 + side * k:.2f} {top:.2f} {side} {side} re S\n" for k in range(self.usually(1, 4, 9))),
                self.rule(x + 60, top, 90, 0) + "".join(self.rule(x + 60 + 15 * k, top + 6, 0, 6) for k in range(7)),
                self.show(x + 60, top, 10, self.random.choice(["_" * 20, "." * 30, "$ ____.__", "(___) ___-____"])),
                "".join(self.choice(x + 60 + 40 * k, top, word) for k, word in enumerate(("Yes", "No")))])
        return content

    def choice(self, x, y, word):
        ring = "4 0 m 4 2.2 2.2 4 0 4 c -2.2 4 -4 2.2 -4 0 c -4 -2.2 -2.2 -4 0 -4 c 2.2 -4 4 -2.2 4 0 c S"
        return self.usually(f"q 1 0 0 1 {x + 4:.2f} {y + 4:.2f} cm {ring} Q\n", self.show(x, y, 10, "o", DINGBATS),
                            self.show(x, y, 10, "☐"), self.show(x, y, 10, "○")) + self.show(x + 12, y, 9, word)

    def chart(self, x, y, w, h):
        """Bars with their axes and labels, or as close as those of a bar code."""
        step = self.random.choice([1.5, 3, 20])
        return self.rule(x, y, 0, h) + self.rule(x, y - h, w, 0) + "".join(
            f"q {self.usually(0, .5, 1)} g {x + step * i:.2f} {y - h:.2f} {step * self.random.uniform(.2, .8):.2f} "
            f"{self.random.uniform(0, h) if step > 3 else 30:.2f} re f Q\n" +
            (self.show(x + step * i, y - h - 9, 7, str(i)) if step > 3 else "") for i in range(self.random.randint(1, int(60 / step) + 4)))

    def scan(self, x, y, w, h):
        return f"q {w:.2f} 0 0 {h:.2f} {x:.2f} {y - h:.2f} cm /Image Do Q\nq 3 Tr\n{self.prose(x, y, w, h)}Q\n"

    def picture(self, x, y, w, h):
        drawn = self.random.choice(["/Image Do", "/Image Do", "BI /W 1/H 1/BPC 8/CS/G/F/AHx ID 80> EI", "0 0 1 1 re W n /Shade sh",
                                    "0 0 m .2 1 .8 1 1 0 c f", "0 0 m 1 0 l .5 1 l h f"])
        return f"q {w:.2f} 0 0 {h * .8:.2f} {x:.2f} {y - h * .8:.2f} cm {drawn} Q\n" + \
            (self.show(x, y - h * .8 - 12, 9, f"Figure 1: {self.words(3)}") if self.chance(.5) else "")

    def empty(self, x, y, w, h):
        return self.random.choice(["BT ET\n", "q Q\n", "/Span BMC EMC\n", "/Spot MP\n", "BT /F0 9 Tf [] TJ ET\n", f"{x:.2f} {y:.2f} m S\n",
                                   self.show(x, y, 10, ""), self.show(x, y, 10, "   "), f"{x:.2f} {y:.2f} 0 0 re B\n"])

    def block(self, x, y, w, h):
        """Some kind of content, perhaps turned, doubled, in a form or in a layer."""
        kind = self.random.choice([self.paragraph, self.prose, self.table, self.fields] * 2 + [
            self.far_east, self.heading, self.items, self.contents, self.index, self.note, self.scattered, self.rules, self.box,
            self.chart, self.scan, self.picture, self.empty])
        if self.chance(self.disorder / 6):
            x, y, w, h = (self.random.choice([value, value, 0, -value, 32767, -40000, 3e6]) for value in (x, y, w, h))
        content = kind(x, y, w, h)
        while self.chance(self.disorder):
            content = self.wrapped(content, x, y, w, h)
        return content

    def wrapped(self, content, x, y, w, h):
        way = self.random.randrange(7)
        if way == 0:
            return f"q 1 0 0 1 {x:.2f} {y:.2f} cm {self.random.choice(TURNS)} 0 0 cm 1 0 0 1 {-x:.2f} {-y:.2f} cm\n{content}Q\n"
        if way == 1:
            return f"{content}q 1 0 0 1 {self.random.choice([0, .3, 2, 40])} 0 cm\n{content}Q\n"
        if way == 2:
            # Where a group is cut, the reader paints whole pixels; so its box reaches beyond the largest sheet.
            box = "/BBox[-900 -900 9000 9000]"
            entries = self.usually(box, "/BBox[-900 -900 20000 20000]/Group<</S/Transparency>>", f"{box}/Matrix[0 1 -1 0 600 0]")
            self.forms.append(self.add(stream(content, f"/Subtype/Form/Resources 3 0 R{entries}")))
            return f"/X{self.forms[-1]} Do\n"
        if way == 3:
            return f"/OC /{self.usually('Shown', 'Hidden')} BDC\n{content}EMC\n"
        if way == 4:
            return self.random.choice(["/Span BMC", "/Artifact BMC", "/Artifact<</Type/Pagination>>BDC", "/Span<</Lang(de)>>BDC",
                                       "/Span<</ActualText(said)>>BDC", "/P<</MCID 0>>BDC"]) + f"\n{content}EMC\n"
        if way == 5:
            return f"q {x:.2f} {y:.2f} {w:.2f} {-h:.2f} re W n\n{content}Q\n"
        state = self.random.choice(["3 Tc", "-4 Tc", "20 Tw", "30 Tz", "400 Tz", "5 Ts", "3 Tr", "2 Tr", "1 g", "0 0 1 rg", "9 w",
                                    "0 w", "[2 2] 0 d", "/Faint gs"])
        return f"q {state}\n{content}Q\n"

    def annotation(self, width, height):
        x, y = self.random.uniform(0, width), self.random.uniform(0, height)
        w, h = self.usually(90, 0, -50, 1e5), self.usually(14, 0, -50, 300, 1e5)
        kind = self.random.choice([
            "/Link/A<</S/URI/URI(http://example.org)>>", f"/Link/Dest[{self.random.choice(self.pages)} 0 R/Fit]", "/Link",
            "/Link/Dest(nowhere)", "/Text/Contents(A note)", "/Square", "/Popup", "/Stamp/F 2",
            f"/Widget/FT/{self.usually('Tx', 'Btn', 'Ch')}/T({len(self.objects)})",
            "/Highlight/QuadPoints[" + " ".join(f"{v:.2f}" for v in (x, y + h, x + w, y + h, x, y, x + w, y)) + "]"])
        number = self.add(f"<</Type/Annot/Subtype{kind}/Border[0 0 0]/Rect[{x:.2f} {y:.2f} {x + w:.2f} {y + h:.2f}]>>")
        if kind.startswith("/Widget"):
            self.widgets.append(number)
        return number

    def body(self, width, height):
        """Blocks in columns, or thrown on top of each other."""
        self.disorder = self.random.choice([0, .3, .3, .5])
        if self.chance(.3):
            return "".join(self.block(*(self.random.uniform(0, side) for side in (width, height, width * .7, height * .4)))
                           for _ in range(self.random.randint(0, min(8, self.most_blocks))))
        columns, rows = self.random.choice([1, 1, 2, 2, 3]), self.random.randint(1, 3)
        wide, high = width * .8 / columns, height * .8 / rows
        places = [(width * .1 + column * wide, height * .9 - row * high) for column in range(columns) for row in range(rows)]
        return "".join(self.block(x, y, wide * .92, high * .92) for x, y in places[:self.most_blocks])

    def resources(self, layers):
        widths = f"/FirstChar 32/LastChar 255/Widths {self.add(str(WIDTHS).replace(',', ''))} 0 R"
        fonts = [f"<</Type/Font/Subtype/Type1/BaseFont/{name}/Encoding/WinAnsiEncoding{widths if name != 'Courier' else ''}>>"
                 for name in ("Helvetica", "Helvetica-Bold", "Courier", "Times-Italic")]
        fonts += [f"<</Type/Font/Subtype/Type1/BaseFont/{name}{widths}>>" for name in ("Symbol", "ZapfDingbats")]
        # Other scripts are drawn as some letter and read as themselves; the second font writes downwards and has
        # no blank, for which the reader would draw a letter too.
        meanings = sorted((code, ord(c)) for c, code in CODES.items()) + [(32, 32), (101, 101)]
        narrow = self.add(to_unicode([f"<{code:02x}> <{c:04x}>" for code, c in meanings]))
        wide = self.add(to_unicode([f"<{code:04x}> <{c:04x}>" for code, c in meanings if c != 32], "<0000> <FFFF>"))
        fonts += [f"<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding<</Differences[128{'/x' * 128}]>>/ToUnicode {narrow} 0 R"
                  f"/FirstChar 32/LastChar 255/Widths[{'600 ' * 96}{'1000 ' * 128}]>>",
                  f"<</Type/Font/Subtype/Type0/BaseFont/Gothic/Encoding/Identity-V/ToUnicode {wide} 0 R/DescendantFonts[<<"
                  "/Type/Font/Subtype/CIDFontType0/BaseFont/Gothic/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)"
                  "/Supplement 2>>/FontDescriptor<</FontName/Gothic/Flags 4/FontBBox[0 -100 1000 900]>>>>]>>"]
        block, nothing = self.add(BLOCK), self.add(NOTHING)
        fonts.append(type3([("space", nothing)] + [("a", block)] * 223).replace(f"/a {block} 0 R", "", 222))
        image = self.add(stream("@\x80\xc0 ", "/Subtype/Image/Width 2/Height 2/BitsPerComponent 8/ColorSpace/DeviceGray"))
        return (f"<</Font<<{''.join(f'/F{i} {self.add(font)} 0 R' for i, font in enumerate(fonts))}>>"
                f"/XObject<</Image {image} 0 R{''.join(f'/X{form} {form} 0 R' for form in self.forms)}>>"
                f"/Properties<</Shown {layers[0]} 0 R/Hidden {layers[1]} 0 R>>/ExtGState<</Faint<</ca .5/CA .5>>>>"
                "/Shading<</Shade<</ShadingType 2"
                "/ColorSpace/DeviceGray/Coords[0 0 1 0]/Function<</FunctionType 2/Domain[0 1]/N 1>>>>>>>>")

    def page(self, number, content, width=612, height=792, entries=""):
        self.objects[number - 1] = (f"<</Type/Page/Parent 2 0 R/MediaBox[0 0 {width} {height}]/Resources 3 0 R"
                                    f"/Contents {self.add(stream(content))} 0 R{entries}>>")

    def fill(self):
        size, content = self.random.choice(SIZES), ""
        running = self.show(72, size[1] - 36, 9, self.words(3)) + self.rule(72, size[1] - 40, size[0] - 144, 0)
        repeated = self.random.choice(["", running, running, self.block(72, size[1] - 20, size[0] - 144, 40)])
        numbering = self.random.choice(["", "{}", "Page {} of 9", "- {} -"])
        for number, page in enumerate(self.pages, 1):
            width, height = self.usually(size, *SIZES)
            content = self.usually(self.body(width, height), content, "")
            foot = self.show(width / 2, 30, 9, numbering.format(number))
            annotations = " ".join(f"{self.annotation(width, height)} 0 R" for _ in range(self.random.choice([0, 0, 2, 12])))
            odd = self.usually("", "/Rotate 90", "/Rotate 180", "/Rotate 270", "/UserUnit 4",
                               f"/CropBox[1 1 {width / 2} {height / 2}]", f"/CropBox[{width / 4} {height / 4} {width} {height}]")
            self.page(page, repeated + content + foot, width, height, f"/Annots[{annotations}]{odd}")

    def file(self):
        layers = [self.add(f"<</Type/OCG/Name({name})>>") for name in ("Shown", "Hidden")]
        resources = self.resources(layers)
        form = f"/AcroForm<</Fields[{' '.join(f'{widget} 0 R' for widget in self.widgets)}]>>" if self.widgets else ""
        self.objects[:3] = [
            f"<</Type/Catalog/Pages 2 0 R{form}/OCProperties<</OCGs[{layers[0]} 0 R {layers[1]} 0 R]/D<</OFF[{layers[1]} 0 R]>>>>>>",
            f"<</Type/Pages/Count {len(self.pages)}/Kids[{' '.join(f'{page} 0 R' for page in self.pages)}]>>", resources]
        text, count = "%PDF-1.7\n", len(self.objects) + 1
        table = f"xref\n0 {count}\n0000000000 65535 f \n"
        for number, body in enumerate(self.objects, 1):
            table += f"{len(text):010} 00000 n \n"
            text += f"{number} 0 obj\n{body}\nendobj\n"
        return f"{text}{table}trailer<</Size {count}/Root 1 0 R>>\nstartxref\n{len(text)}\n%%EOF\n".encode("latin-1")
