"""Reads what the pages of a file paint: each glyph with its place and look, and the marked content around all of it.

Fast enough for thousands of pages, and it sees what a viewer leaves out: hidden layers, and text beyond the page. It
knows the operators and fonts of odd_documents.py and of what Tagwright writes for them, no others."""
import base64
import collections
import json
import re
import subprocess

TOKEN = re.compile(r"\((?:\\.|[^\\)])*\)|<<|>>|<[^<>]*>|BI\s.*?\sID\s.*?EI|/?[^\s()<>\[\]/]+", re.S)
ESCAPE = re.compile(r"\\([0-7]{1,3}|.)", re.S)
ESCAPED = {"n": "\n", "r": "\r", "t": "\t", "b": "\b", "f": "\f"}
OPERAND = frozenset("(<>/+-.0123456789")
PAINTING = frozenset(["S", "s", "f", "f*", "B", "B*", "b", "b*", "sh"])
TEXT_STATE = {"Tc": "spacing", "Tw": "word_spacing", "Tz": "scaling", "TL": "leading", "Ts": "rise", "Tr": "mode"}
IDENTITY = (1, 0, 0, 1, 0, 0)
HAIR = .25  # points; the analysis measures in units of half that
INVISIBLE = 3  # a mode of text
ARTIFACT = "artifact"

Look = collections.namedtuple("Look", "font matrix colour layers mode")
# Strings are compared whole where they can be: that is what makes the reader fast.
Shown = collections.namedtuple("Shown", "x y codes look spacing word_spacing")  # spacings in ems
Font = collections.namedtuple("Font", "name widths downward blanks")


def times(m, n):
    a, b, c, d, x, y = m
    return (a * n[0] + b * n[2], a * n[1] + b * n[3], c * n[0] + d * n[2], c * n[1] + d * n[3],
            x * n[0] + y * n[2] + n[4], x * n[1] + y * n[3] + n[5])


def area(x, y, w, h, matrix):
    """A rectangle on the page as left, bottom, right and top; None if it lies aslant there."""
    if (matrix[0] or matrix[3]) and (matrix[1] or matrix[2]):
        return None
    xs, ys = zip(*(times((1, 0, 0, 1, *corner), matrix)[4:] for corner in ((x, y), (x + w, y + h))))
    return min(xs), min(ys), max(xs), max(ys)


def narrowed(clip, other):
    """What is certain to lie within both."""
    return (*map(max, clip[:2], other[:2]), *map(min, clip[2:], other[2:])) if other else (0, 0, 0, 0)


def codes_of(token):
    if token[0] == "<":
        return bytes.fromhex(token[1:-1])
    return ESCAPE.sub(lambda found: chr(int(found[1], 8)) if found[1].isdigit() else ESCAPED.get(found[1], found[1]),
                      token[1:-1]).encode("latin-1")


class File:
    """A file's objects, as qpdf reads them. An object's name is its reference, such as "7 0 R"."""

    def __init__(self, path):
        dump = json.loads(subprocess.run(["qpdf", "--json=2", "--json-key=qpdf", "--json-key=pages", "--json-stream-data=inline", path],
                                         capture_output=True, check=True).stdout)
        self.objects = dump["qpdf"][1]
        self.pages = [page["object"] for page in dump["pages"]]
        self.root = self.get(self.objects["trailer"]["value"]["/Root"])
        self.fonts = {}

    def get(self, value, *keys):
        found = self.objects.get(f"obj:{value}") if isinstance(value, str) else None
        value = value if found is None else found["stream"]["dict"] if "stream" in found else found["value"]
        return self.get(value.get(keys[0]), *keys[1:]) if keys and value is not None else value

    def listed(self, value):
        return self.get(value) if isinstance(self.get(value), list) else [] if value is None else [value]

    def claims(self, kid, page=None):
        """All that the tags below a kid name: (page or form, MCID) for content, and annotations."""
        kid = self.get(kid)
        if isinstance(kid, int):
            yield page, kid
        elif "/MCID" in kid:
            yield kid.get("/Stm", kid.get("/Pg", page)), kid["/MCID"]
        elif "/Obj" in kid:
            yield kid["/Obj"]
        else:
            for below in self.listed(kid.get("/K")):
                yield from self.claims(below, kid.get("/Pg", page))

    def font(self, reference):
        if reference not in self.fonts:
            font = self.get(reference)
            downward = font["/Subtype"] == "/Type0"
            widths = dict(enumerate(self.get(font, "/Widths") or [], font.get("/FirstChar", 0)))
            usual = 0 if widths else -1000 if downward else 600
            scale = (self.get(font, "/FontMatrix") or [.001])[0]  # one that is made of drawings has its own
            self.fonts[reference] = Font(font.get("/BaseFont"), [widths.get(code, usual) * scale for code in range(256)], downward,
                                         self.blanks(font))
        return self.fonts[reference]

    def blanks(self, font):
        """The codes that show a blank. A new one may have any that is free."""
        encoding, blanks, code = self.get(font, "/Encoding"), {32}, 0
        for item in (self.get(encoding, "/Differences") if isinstance(encoding, dict) else None) or []:
            if isinstance(item, int):
                code = item
                continue
            if item == "/space":
                blanks.add(code)
            code += 1
        return blanks

    def tokens(self, owner):
        parts = [owner] if "/BBox" in self.get(owner) else self.listed(self.get(owner).get("/Contents"))
        source = b"\n".join(base64.b64decode(self.objects[f"obj:{part}"]["stream"]["data"]) for part in parts)
        return TOKEN.findall(source.decode("latin-1"))


class Page:
    """shown  each string of the page, in the order of painting
    marks  for each kind of painted thing, the chains of marked content around it: ARTIFACT, or (page or form, MCID)"""

    def __init__(self, file, page):
        self.file, self.shown, self.marks = file, [], set()
        self.settings = {}  # each time that a string is shown: its font, its clip, and how many covers came before
        self.in_forms = set()  # the strings that forms show
        self.covers = []  # the areas of filled rectangles and images
        state = {"matrix": IDENTITY, "clip": file.get(page, "/CropBox") or file.get(page, "/MediaBox"), "colour": (0,),
                 "spacing": 0, "word_spacing": 0, "scaling": 100, "leading": 0, "rise": 0, "mode": 0}
        self.read(page, state, [], [])

    def glyphs(self, shown):
        """(x, y, code) for each glyph of a string."""
        font, (x, y) = self.settings[shown][0][0], shown[:2]
        across, up = shown.look.matrix[2:] if font.downward else shown.look.matrix[:2]
        for code in shown.codes:
            yield x, y, code
            step = font.widths[code] + shown.spacing + (shown.word_spacing if code == 32 else 0)
            x, y = x + step * across, y + step * up

    def exposes(self, shown, x, y, code):
        """Whether the middle of a glyph lies well within the page and its clip, and under nothing."""
        (a, b, c, d), font = shown.look.matrix, self.settings[shown][0][0]
        along, up = (0, -.5) if font.downward else (font.widths[code] / 2, .3)
        x, y = x + along * a + up * c, y + along * b + up * d

        def within(rectangle, margin):
            return rectangle[0] + margin < x < rectangle[2] - margin and rectangle[1] + margin < y < rectangle[3] - margin
        return all(within(clip, HAIR) and not any(within(cover, -HAIR) for cover in self.covers[covered:])
                   for _, clip, covered in self.settings[shown])

    def note(self, kind, marks):
        self.marks.add((kind, tuple(mark for mark in marks if mark)))

    def read(self, owner, state, marks, layers):
        file, saved, operands = self.file, [], []
        resources = file.get(owner, "/Resources")
        line, pen, rectangle = IDENTITY, 0, None
        for token in file.tokens(owner):
            if token[0] in OPERAND or token in ("true", "false", "null"):
                operands.append(token)
                continue
            if token in ("Tj", "TJ"):
                pen = self.show(operands, state, times(line, state["matrix"]), pen, marks, layers)
            elif token in ("Td", "TD", "T*"):
                x, y = map(float, operands or (0, -state["leading"]))
                line, pen = times((1, 0, 0, 1, x, y), line), 0
                if token == "TD":
                    state["leading"] = -y
            elif token in ("BT", "Tm"):
                line, pen = tuple(map(float, operands or IDENTITY)), 0
            elif token == "Tf":
                state["font"], state["size"] = file.font(file.get(resources, "/Font")[operands[0]]), float(operands[1])
            elif token in TEXT_STATE:
                state[TEXT_STATE[token]] = float(operands[0])
            elif token in ("g", "rg"):
                state["colour"] = tuple(round(float(operand), 3) for operand in operands)
            elif token == "q":
                saved.append(dict(state))
            elif token == "Q":
                state = saved.pop()
            elif token == "cm":
                state["matrix"] = times(tuple(map(float, operands)), state["matrix"])
            elif token in ("re", "m"):
                rectangle = area(*map(float, operands), state["matrix"]) if token == "re" else None
            elif token in ("W", "W*"):
                state["clip"] = narrowed(state["clip"], rectangle)
            elif token in ("BMC", "BDC"):
                marks.append((owner, int(operands[operands.index("/MCID") + 1])) if "/MCID" in operands else
                             ARTIFACT if operands[0] == "/Artifact" else None)
                layers.append(self.layers_of(file.get(resources, "/Properties", operands[-1])) if operands[0] == "/OC" else ())
            elif token == "EMC":
                marks.pop()
                layers.pop()
            elif token == "Do" and file.get(resources, "/XObject", operands[0], "/Subtype") == "/Form":
                self.read_form(file.get(resources, "/XObject")[operands[0]], dict(state), marks, layers)
            elif token in PAINTING or token == "Do" or token.startswith("BI"):
                self.note("a drawing", marks)
                cover = rectangle if token in PAINTING else area(0, 0, 1, 1, state["matrix"])
                if cover and token not in ("S", "s"):
                    self.covers.append(cover)
            operands = []

    def layers_of(self, membership):
        if membership is None:
            return ("a layer that is none",)
        return tuple(self.file.get(layer, "/Name") for layer in self.file.listed(membership.get("/OCGs", membership)))

    def read_form(self, form, state, marks, layers):
        state["matrix"] = times(self.file.get(form, "/Matrix") or IDENTITY, state["matrix"])
        left, bottom, right, top = self.file.get(form, "/BBox")
        state["clip"] = narrowed(state["clip"], area(left, bottom, right - left, top - bottom, state["matrix"]))
        outside, self.marks, first = self.marks, set(), len(self.shown)
        self.read(form, state, [], layers)
        self.in_forms.update(self.shown[first:])
        inside, self.marks = self.marks, outside
        for kind, chain in inside:
            # A form that is tagged as a whole keeps the artifacts that its author marked in it.
            self.note(kind, marks if any(marks) and set(chain) == {ARTIFACT} else [*marks, *chain])

    def show(self, operands, state, matrix, pen, marks, layers):
        """Returns how far the line has come."""
        font, size, scaling = state["font"], state["size"], state["scaling"] / 100
        a, b, c, d, x, y = times((1, 0, 0, 1, 0, state["rise"]), matrix)
        look = Look(font.name, tuple([round(value * size, 5) for value in (a * scaling, b * scaling, c, d)]), state["colour"],
                    frozenset(sum(layers, ())), state["mode"])
        across, up, em = (c, d, size) if font.downward else (a, b, size * scaling)
        spacing, word_spacing = state["spacing"] / size, 0 if font.downward else state["word_spacing"] / size
        setting = font, state["clip"], len(self.covers)
        for operand in operands:
            if operand[0] not in "(<":
                pen -= float(operand) / 1000 * em
            elif codes := codes_of(operand)[1::2] if font.downward else codes_of(operand):
                shown = Shown(round(x + pen * across, 3), round(y + pen * up, 3), codes, look, spacing, word_spacing)
                self.shown.append(shown)
                self.settings.setdefault(shown, []).append(setting)
                pen += (sum(map(font.widths.__getitem__, codes)) + spacing * len(codes) + word_spacing * codes.count(32)) * em
        if any(len(operand) > 2 and operand[0] in "(<" for operand in operands):
            self.note("text", marks)
        return pen
