#!/usr/bin/python3
"""How close do the tags come to those that authors made? Takes tagged documents, tags them anew from the bare pages,
and compares.

  bench/quality.py FOLDER                   all tagged documents below the folder, beside the last run over it
  bench/quality.py FOLDER --save A.json     keeps the figures of a build,
  bench/quality.py FOLDER --beside A.json   and a later one stands beside them
  bench/quality.py FOLDER --documents       also a line for each document, and for each folder below

Use documents that a word processor or layout program has exported with tags, and look at a page before you believe a low
figure: authors err, too. Some sixty documents of different origin tell a better rule from a lucky one.

Figures run from 0 to 1, which is best, and are means over the documents that have such things. Where something is found
or not, they weigh what is missed and what is found wrongly alike (F1), counted in words.

  reading order    of two words that follow each other in the original, how often they do so in ours
  paragraphs       words that begin a paragraph, heading, list item, cell or the like
  headings ...     words inside such an element; figures: the images inside one
  heading levels   pairs of headings of which the same one is the higher, or neither
  table grid       pairs of neighbouring cells, sideways and down
  running heads    words that are decoration, for authors seldom hide others
  words lost       tagged by the author, and neither tagged nor decoration in ours: 0 is best; words hidden: decoration
  broken tags      documents whose tags, content and index of tags contradict each other

Needs the release build, and Debian's python3-pikepdf and python3-pdfminer.
"""
import argparse
import collections
import concurrent.futures
import decimal
import functools
import itertools
import json
import logging
import math
import pathlib
import re
import subprocess
import sys
import tempfile

try:
    import pikepdf
    from pdfminer.pdffont import PDFUnicodeNotDefined
    from pdfminer.pdfinterp import PDFResourceManager
    from pdfminer.pdftypes import PDFStream
    from pdfminer.psparser import LIT
    from pdfminer.utils import MATRIX_IDENTITY, apply_matrix_pt, mult_matrix, translate_matrix
except ImportError as missing:
    sys.exit(f"{missing}: install Debian's python3-pikepdf and python3-pdfminer, and run this with /usr/bin/python3")

TOP = pathlib.Path(__file__).resolve().parent.parent
PROGRAM = TOP / "build/release/bin/tagwright_host"
LIMIT = 600  # seconds for a document

HEADINGS = {"Title", "H", *(f"H{level}" for level in range(1, 10))}
CELLS = {"TD", "TH"}
CONTENTS = {"TOC", "TOCI"}
INLINE = set("Span Link Reference Quote Code Em Strong Sub NonStruct Annot Formula Ruby RB RT RP Warichu WT WP Lbl LBody".split())
KNOWN = INLINE | HEADINGS | CELLS | CONTENTS | set("Document Part Art Sect Div BlockQuote Index P L LI Note FENote Caption "
                                                   "Table TR THead TBody TFoot Figure Form Artifact".split())
WORDS_INSIDE = {"headings": HEADINGS, "list items": {"LI"}, "table cells": CELLS, "contents entries": CONTENTS,
                "notes": {"Note", "FENote"}, "captions": {"Caption"}, "links": {"Link"}}
FIGURES = ["reading order", "paragraphs", "headings", "heading levels", "list items", "table cells", "table grid", "figures",
           "captions", "notes", "contents entries", "links", "running heads", "words lost", "words hidden", "broken tags"]

NO_SPACES = re.compile("[\u3040-\u30ff\u3400-\u9fff]")  # Chinese and Japanese: each character counts as a word
FROM_THE_RIGHT = re.compile("[\u0590-\u08ff\ufb1d-\ufefc]")
UNREADABLE = "\ufffd"


# --- The tags of a file

class Element:
    """An element of the structure tree."""

    def __init__(self, role, parent, place=None, rows=1, columns=1):
        self.role, self.parent, self.place, self.rows, self.columns = role, parent, place, rows, columns


class Mark:
    """What the tree says of a piece of content: its place in the order of reading, and its element, if any."""

    def __init__(self, rank, element):
        self.rank, self.element = rank, element

    def upwards(self):
        element = self.element
        while element:
            yield element
            element = element.parent

    def inside(self, roles):
        return next((element for element in self.upwards() if element.role in roles), None)

    def block(self):
        return next((element for element in self.upwards() if element.role not in INLINE), None)


UNTAGGED, DECORATION = Mark(-1, None), Mark(-2, None)


def items_of(value):
    return list(value) if isinstance(value, pikepdf.Array) else [] if value is None else [value]


class Tags:
    """The tree of a file: what it says of each piece of content, and the cells of its tables."""

    def __init__(self, pdf):
        self.root = pdf.Root.get("/StructTreeRoot", {})
        self.marks = {}  # by (page or form, number); (object, None) for an annotation or image that has its own tag
        self.cells = []  # (table, row, cell)
        self.seen = set()
        for top in items_of(self.root.get("/K")):
            self.walk(top, None, None)

    def role(self, node):
        name, mapped = node.S, self.root.get("/RoleMap", {})
        for _ in range(10):
            role = name.unparse()[1:].decode()
            if "caption" in role.lower():  # an author's style, which many programs map to P
                return "Caption"
            if role in KNOWN or name not in mapped:
                return role
            name = mapped[name]
        return role

    def span(self, node, key):
        classes = self.root.get("/ClassMap", {})
        names = [name for name in items_of(node.get("/C")) if isinstance(name, pikepdf.Name)]
        owners = itertools.chain(items_of(node.get("/A")), *(items_of(classes.get(name)) for name in names))
        return next((int(owner[key]) for owner in owners if isinstance(owner, pikepdf.Dictionary) and key in owner), 1)

    def walk(self, node, page, above):
        if isinstance(node, int):
            self.claim((page, node), above)
        if not isinstance(node, pikepdf.Dictionary) or node.is_indirect and node.objgen in self.seen:
            return
        self.seen.add(node.objgen)
        page = node.Pg.objgen if "/Pg" in node else page
        if "/MCID" in node:
            self.claim((node.Stm.objgen if "/Stm" in node else page, node.MCID), above)
        elif "/Obj" in node:
            self.claim((node.Obj.objgen, None), above)
        elif isinstance(node.get("/S"), pikepdf.Name):
            element = Element(self.role(node), above, node.objgen, self.span(node, "/RowSpan"), self.span(node, "/ColSpan"))
            if element.role in CELLS:
                up = Mark(0, above)
                self.cells.append((up.inside({"Table"}), up.inside({"TR"}), element))
            for kid in items_of(node.get("/K")):
                self.walk(kid, page, element)

    def claim(self, content, element):
        hidden = element is not None and element.role == "Artifact"
        self.marks.setdefault(content, DECORATION if hidden else Mark(len(self.marks), element))

    def fits(self, pdf, drawn):
        """Whether all numbers in the content have an element, all elements their content, and the index knows both."""
        if {content for content in self.marks if content[1] is not None} != drawn:
            return False
        index = pikepdf.NumberTree(self.root.ParentTree) if "/ParentTree" in self.root else {}
        for page in pdf.pages:
            numbers = [number for owner, number in drawn if owner == page.obj.objgen]
            key = int(page.obj.get("/StructParents", -1))
            elements = items_of(index[key]) if key in index else []
            for number in numbers:
                mark = self.marks[page.obj.objgen, number]
                if number >= len(elements) or mark.element and getattr(elements[number], "objgen", None) != mark.element.place:
                    return False
        return True


# --- The content of a file

Drawn = collections.namedtuple("Drawn", "page at end size text mark serial")  # a glyph or an image


def as_miner_takes_it(value):
    """A font dictionary without the outlines."""
    if isinstance(value, pikepdf.Stream):
        return PDFStream(as_miner_takes_it(value.stream_dict), value.read_bytes())
    if isinstance(value, pikepdf.Dictionary):
        return {key[1:]: as_miner_takes_it(inner) for key, inner in value.items()
                if not re.match("/(FontFile|CharProcs|Resources|Filter|DecodeParms)", key)}
    if isinstance(value, pikepdf.Array):
        return [as_miner_takes_it(item) for item in value]
    if isinstance(value, pikepdf.Name):
        return LIT(value.unparse()[1:].decode())
    return bytes(value) if isinstance(value, pikepdf.String) else float(value) if isinstance(value, decimal.Decimal) else value


def properties(operands, resources):
    """The property list of marked content, written in place or named."""
    given = operands[1] if len(operands) > 1 else {}
    return resources.get("/Properties", {}).get(given, {}) if isinstance(given, pikepdf.Name) else given


class Content:
    """The glyphs and images of a file in the order of drawing, each with what the tags say of it."""

    OPERATORS = "q Q cm BT Tf Tc Tw Tz TL Ts Td TD Tm T* Tj TJ ' \" BMC BDC EMC Do BI ID EI"

    def __init__(self, path):
        self.glyphs, self.images, self.fonts, self.numbers = [], [], {}, set()
        with pikepdf.open(path) as pdf:
            self.tags = Tags(pdf)
            self.owners = {owner for owner, number in self.tags.marks if number is not None}
            for self.page, page in enumerate(pdf.pages):
                start = {"cm": MATRIX_IDENTITY, "Tc": 0, "Tw": 0, "Tz": 100, "TL": 0, "Ts": 0}
                self.play(page, page.obj.objgen, page.obj.get("/Resources", {}), start, UNTAGGED)
            self.fits = self.tags.fits(pdf, self.numbers)

    def font(self, name, resources):
        font = resources.get("/Font", {}).get(name, pikepdf.Dictionary())
        key = font.unparse()
        if key not in self.fonts:
            self.fonts[key] = PDFResourceManager().get_font(None, as_miner_takes_it(font))
        return self.fonts[key]

    def show(self, items, state, matrix, mark):
        """Notes the glyphs of one operator, and answers the text matrix after it."""
        font, size, stretch = state["font"], state["size"], state["Tz"] / 100
        device, offset, vertical = mult_matrix(matrix, state["cm"]), 0, font.is_vertical()
        height = abs(size) * math.hypot(*device[2:4])

        def point():
            return apply_matrix_pt(device, (0, offset) if vertical else (offset * stretch, state["Ts"]))

        for item in items:
            if not isinstance(item, pikepdf.String):
                offset -= float(item) * size / 1000
                continue
            for code in font.decode(bytes(item)):
                try:
                    text = font.to_unichr(code)
                except PDFUnicodeNotDefined:
                    text = UNREADABLE
                at = point()
                between_words = state["Tw"] if code == 32 and not font.is_multibyte() else 0
                offset += font.char_width(code) * size + state["Tc"] + between_words
                self.glyphs.append(Drawn(self.page, at, point(), height, text, mark, len(self.glyphs)))
        return translate_matrix(matrix, (0, offset) if vertical else (offset * stretch, 0))

    def opened(self, operands, resources, owner, outer):
        """What is said of marked content that begins here."""
        number = properties(operands, resources).get("/MCID")
        if operands[0] == "/Artifact":
            return DECORATION
        if number is None:
            return outer
        self.numbers.add((owner, int(number)))
        return self.tags.marks.get((owner, number), outer)

    def paint(self, name, owner, resources, state, outer, depth):
        """An image, or a form with content of its own."""
        target = resources.get("/XObject", {}).get(name) if name is not None else None
        mark = outer if target is None else self.tags.marks.get((target.objgen, None), outer)
        if target is None or target.get("/Subtype") != "/Form":
            self.images.append(Drawn(self.page, apply_matrix_pt(state["cm"], (0.5, 0.5)), None, 0, "", mark, len(self.images)))
        elif depth < 20:
            inner = dict(state, cm=mult_matrix(tuple(map(float, target.get("/Matrix", MATRIX_IDENTITY))), state["cm"]))
            own = target.objgen if target.objgen in self.owners else owner
            self.play(target, own, target.get("/Resources", resources), inner, mark, depth + 1)

    def play(self, content, owner, resources, state, outer, depth=0):
        saved, marks, line, matrix = [], [outer], MATRIX_IDENTITY, MATRIX_IDENTITY
        for operands, operator in pikepdf.parse_content_stream(content, self.OPERATORS):
            op = str(operator)
            if op == "q":
                saved.append(dict(state))
            elif op == "Q" and saved:
                state = saved.pop()
            elif op == "cm":
                state["cm"] = mult_matrix(tuple(map(float, operands)), state["cm"])
            elif op in ("Tc", "Tw", "Tz", "TL", "Ts"):
                state[op] = float(operands[0])
            elif op == "Tf" and len(operands) == 2:
                state.update(font=self.font(operands[0], resources), size=float(operands[1]))
            elif op in ("BT", "Tm"):
                line = matrix = tuple(map(float, operands)) or MATRIX_IDENTITY
            elif op in ("Td", "TD", "T*", "'", '"'):
                if op == "TD":
                    state["TL"] = -float(operands[1])
                elif op == '"':
                    state.update(Tw=float(operands[0]), Tc=float(operands[1]))
                step = tuple(map(float, operands)) if op in ("Td", "TD") else (0, -state["TL"])
                line = matrix = translate_matrix(line, step)
            elif op in ("BMC", "BDC"):
                marks.append(self.opened(operands, resources, owner, marks[-1]))
            elif op == "EMC" and len(marks) > 1:
                marks.pop()
            elif op in ("Do", "INLINE IMAGE"):
                self.paint(operands[0] if op == "Do" else None, owner, resources, state, marks[-1], depth)
            if op in ("Tj", "TJ", "'", '"') and "font" in state:
                matrix = self.show(items_of(operands[-1]), state, matrix, marks[-1])


# --- Comparing two files

def split_words(glyphs):
    """The words, each as the list of its letters and digits. Blanks, gaps, leaders and a change of block part them."""
    words = [[]]
    for last, glyph in zip(glyphs[:1] + glyphs, glyphs):
        apart = (glyph.text.isspace() or glyph.text == last.text == "." or NO_SPACES.search(last.text + glyph.text)
                 or glyph.page != last.page or math.dist(glyph.at, last.end) > 0.2 * glyph.size
                 or glyph.mark is not last.mark and glyph.mark.block() is not last.mark.block())
        if words[-1] and apart:
            words.append([])
        if glyph.text.isalnum() or glyph.text == UNREADABLE:
            words[-1].append(glyph)
    return [word for word in words if word]


class Twins:
    """Finds what we draw within a point of something that the original draws; each thing once."""

    def __init__(self, drawn):
        self.grid = collections.defaultdict(list)
        for thing in drawn:
            if not thing.text.isspace():
                self.grid[self.square(thing.page, *thing.at)].append(thing)

    @staticmethod
    def square(page, x, y):
        return page, x // 2, y // 2

    def of(self, wanted):
        x, y = wanted.at
        near = [thing for dx in (-1, 1) for dy in (-1, 1) for thing in self.grid.get(self.square(wanted.page, x + dx, y + dy), ())
                if math.dist(thing.at, wanted.at) <= 1]
        if not near:
            return wanted._replace(mark=UNTAGGED)
        best = min(near, key=lambda t: (t.text != wanted.text, round(math.dist(t.at, wanted.at), 1), t.serial))
        self.grid[self.square(best.page, *best.at)].remove(best)
        return best


def order_of(words):
    """The places of the tagged words in the order of the tree. Hebrew and Arabic are read from the right, however drawn."""
    tagged = sorted((i for i, word in enumerate(words) if word.mark.element), key=lambda i: (words[i].mark.rank, words[i].serial))

    def run(i):
        return FROM_THE_RIGHT.match(words[i].text) and (words[i].mark.rank, round(words[i].at[1]))

    runs = itertools.groupby(tagged, run)
    return [i for backwards, part in runs for i in (sorted(part, key=lambda i: -words[i].at[0]) if backwards else part)]


def block_starts(words, order):
    """The first word of each block; a label and what follows it are one."""
    first = {}
    for last, i in zip([None, *order], order):
        labelled = last is not None and words[last].mark.inside({"Lbl"}) and words[last].mark.block() in words[i].mark.upwards()
        first.setdefault(words[i].mark.block(), None if labelled else i)
    return set(first.values()) - {None}


def level(word):
    role = word.mark.inside(HEADINGS).role
    return 0 if role == "Title" else int(role[1:] or max(1, sum(element.role == "Sect" for element in word.mark.upwards())))


def neighbours(cells, words):
    """(cell, direction, next cell that has words) in all tables; a cell is known by its words."""
    content, tables, found = collections.defaultdict(set), collections.defaultdict(dict), set()
    for i, word in enumerate(words):
        content[word.mark.inside(CELLS)].add(i)
    for table, row, cell in cells:
        tables[table].setdefault(row, []).append(cell)
    for rows in tables.values():
        grid = {}
        for y, row in enumerate(rows.values()):
            for cell in row:
                x = next(x for x in itertools.count() if (y, x) not in grid)
                places = itertools.product(range(y, y + cell.rows), range(x, x + cell.columns))
                grid.update(dict.fromkeys(places, frozenset(content[cell])))
        for axis, direction in enumerate(("right", "below")):
            filled = sorted((place[axis], place[1 - axis], cell) for place, cell in grid.items() if cell)
            found |= {(a[2], direction, b[2]) for a, b in zip(filled, filled[1:]) if a[0] == b[0] and a[2] != b[2]}
    return found


def share(facts):
    return sum(facts) / len(facts) if facts else None


def f1(found, wanted):
    return 2 * len(found & wanted) / (len(found) + len(wanted)) if wanted else None


def compare(result, original):
    """All figures of one document; None where the original has no such thing."""
    our_file, true_file = Content(result), Content(original)
    words, twins = split_words(true_file.glyphs), Twins(our_file.glyphs)
    theirs = [word[0] for word in words]
    # A word goes with its first letter, unless one of its letters has no tag.
    ours = [min([twins.of(letter) for letter in word if bool(letter.mark.element) == bool(word[0].mark.element)],
                key=lambda glyph: bool(glyph.mark.element)) for word in words]
    order, true_order = order_of(ours), order_of(theirs)
    pairs = set(zip(order, order[1:]))
    starts = block_starts(theirs, true_order)

    def where(test, *sides):
        return f1(*({i for i, drawn in enumerate(side) if test(drawn.mark)} for side in sides))

    def is_inside(mark, kind):
        # Numbered headings and entries of the contents are often exported inside lists: they are no list items for that.
        return mark.inside(WORDS_INSIDE[kind]) and not (kind == "list items" and mark.inside(HEADINGS | CONTENTS))

    headings = [i for i in starts if theirs[i].mark.inside(HEADINGS)]
    levels = [(level(ours[i]), level(theirs[i])) for i in headings if ours[i].mark.inside(HEADINGS)]
    alike = [(a < c, a > c) == (b < d, b > d) for (a, b), (c, d) in itertools.combinations(levels, 2)]
    images = Twins(our_file.images)
    return {
        "reading order": share([pair in pairs for pair in zip(true_order, true_order[1:])]),
        "paragraphs": f1(block_starts(ours, [i for i in order if theirs[i].mark.element]), starts),
        **{kind: where(functools.partial(is_inside, kind=kind), ours, theirs) for kind in WORDS_INSIDE},
        "heading levels": share(alike or [False]) if len({level(theirs[i]) for i in headings}) > 1 else None,
        "table grid": f1(neighbours(our_file.tags.cells, ours), neighbours(true_file.tags.cells, theirs)),
        "figures": where(lambda mark: mark.inside({"Figure"}), list(map(images.of, true_file.images)), true_file.images),
        "running heads": where(lambda mark: not mark.element, ours, theirs),
        "words lost": share([ours[i].mark is UNTAGGED for i in true_order]),
        "words hidden": share([ours[i].mark is DECORATION for i in true_order]),
        "broken tags": float(not our_file.fits),
    }


# --- One document

def strip(source, target):
    """Writes the document without its tags. Replacement texts, layers and annotations stay."""
    def unmarked(content, resources):
        kept, dropped = [], []
        for instruction in pikepdf.parse_content_stream(content):
            op, operands = str(instruction.operator), instruction.operands
            if op in ("BMC", "BDC"):
                given = properties(operands, resources)
                is_tag = operands[0] == "/Artifact" or "/MCID" in given
                dropped.append(is_tag and "/ActualText" not in given)
                if dropped[-1]:
                    continue
                if is_tag:
                    instruction = ([pikepdf.Name.Span, pikepdf.Dictionary(ActualText=given.ActualText)], instruction.operator)
            elif op == "EMC" and (not dropped or dropped.pop()):
                continue
            kept.append(instruction)
        return pikepdf.unparse_content_stream(kept)

    def unlink(item):
        """Bookmarks (SE) and destinations (SD) can point into the tree as well, and would keep it in the file."""
        keys = item.keys() if isinstance(item, (pikepdf.Dictionary, pikepdf.Stream)) else set()
        for key in keys & {"/StructTreeRoot", "/MarkInfo", "/StructParents", "/StructParent", "/SE", "/SD"}:
            del item[key]
        for inner in item if isinstance(item, pikepdf.Array) else map(item.get, keys) if keys else ():
            if isinstance(inner, pikepdf.Object) and not inner.is_indirect:
                unlink(inner)

    with pikepdf.open(source) as pdf:
        for page in pdf.pages:
            page.obj.Contents = pdf.make_stream(unmarked(page, page.obj.get("/Resources", {})))
        for item in list(pdf.objects):
            if isinstance(item, pikepdf.Stream) and item.get("/Subtype") == "/Form":
                item.write(unmarked(item, item.get("/Resources", {})))
            unlink(item)
        pdf.save(target)


def measure(program, original):
    """(figures, what went wrong). A document without a result counts as it went in, without tags."""
    logging.disable(logging.WARNING)
    with tempfile.TemporaryDirectory() as folder:
        bare, result = f"{folder}/bare.pdf", f"{folder}/result.pdf"
        try:
            strip(original, bare)
            command = [program, "tag", bare, "-o", result]
            done = subprocess.run(command, capture_output=True, text=True, timeout=LIMIT)
            if done.returncode in (0, 3):  # 3: written, with pages left out
                return compare(result, original), ""
            trouble = done.stderr.strip().splitlines()[-1:]
            return compare(bare, original), "".join(trouble) or f"exit code {done.returncode}"
        except Exception as error:  # one document must not end the run
            return None, f"{type(error).__name__}: {error}"


def is_tagged(path):
    try:
        with pikepdf.open(path) as pdf:
            return "/StructTreeRoot" in pdf.Root
    except (pikepdf.PdfError, pikepdf.PasswordError):
        return False


# --- All of them

def mean(documents, name):
    values = [figures[name] for figures in documents if figures[name] is not None]
    return sum(values) / len(values) if values else None


def shown(value):
    return "  -  " if value is None else f"{value:.3f}"


def print_figures(now, before):
    """One line for each figure. Beside it stands the earlier one of the same documents, and whose changed most."""
    both = [name for name in now if name in before]
    print(f"{f'{len(now)} documents':20}   now", "before  changed most" if both else "")
    for figure in FIGURES:
        line = f"{figure:20} {shown(mean(now.values(), figure))}"
        if both:
            changes = [(now[name][figure] - before[name][figure], name) for name in both
                       if None not in (now[name][figure], before[name].get(figure))]
            most = sorted((change for change in changes if abs(change[0]) >= 0.0005), key=lambda c: -abs(c[0]))[:3]
            line += f"  {shown(mean([before[name] for name in both], figure))}  "
            line += ", ".join(f"{name} {change:+.3f}" for change, name in most)
        print(line.rstrip())


def print_documents(now):
    """A line for each document, and the means of each folder."""
    width = max(map(len, now))
    heads = [figure.split() for figure in FIGURES]
    for row in (0, 1):
        print(" " * width, *(f"{words[row] if row < len(words) else '':>9}" for words in heads))

    def line(title, documents):
        print(title.ljust(width), *(f"{shown(mean(documents, figure)):>9}" for figure in FIGURES))

    for folder, names in itertools.groupby(now, lambda name: str(pathlib.PurePath(name).parent)):
        names = list(names)
        for name in names:
            line(name, [now[name]])
        if folder != ".":
            line(f"{folder}/", [now[name] for name in names])


def main():
    options = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    options.add_argument("folder", type=pathlib.Path)
    options.add_argument("--beside", type=pathlib.Path, metavar="FILE")
    options.add_argument("--save", type=pathlib.Path, metavar="FILE")
    options.add_argument("--documents", action="store_true")
    options.add_argument("--program", type=pathlib.Path, default=PROGRAM, help="build/release/bin/tagwright_host unless given")
    options.add_argument("-j", "--jobs", type=int, help="documents at a time; as many as there are processors unless given")
    options = options.parse_args()
    if not options.program.exists():
        sys.exit(f"{options.program} is missing: cmake --build --preset release --target program")
    files = {str(path.relative_to(options.folder)): path for path in sorted(options.folder.rglob("*.pdf")) if is_tagged(path)}
    if not files:
        sys.exit(f"no tagged documents in {options.folder}")

    last = TOP / "build/quality" / f"{'-'.join(options.folder.resolve().parts[1:])}.json"
    earlier = options.beside or last
    before = json.loads(earlier.read_text()) if options.beside or last.exists() else {}
    now = {}
    with concurrent.futures.ProcessPoolExecutor(options.jobs) as pool:
        for name, (figures, trouble) in zip(files, pool.map(functools.partial(measure, options.program), files.values())):
            if trouble:
                print(f"{name}: {trouble}", file=sys.stderr)
            if figures:
                now[name] = figures

    if not now:
        sys.exit("no document could be compared")
    if options.documents:
        print_documents(now)
    print_figures(now, before)
    for place in filter(None, (last, options.save)):
        place.parent.mkdir(parents=True, exist_ok=True)
        place.write_text(json.dumps(now, indent=1))


if __name__ == "__main__":
    main()
