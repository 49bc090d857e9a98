#!/usr/bin/env python3
"""Tags small documents with decoration, hidden things and running heads, and looks at what is read afterwards. Each
page must also look as before.

usage: clean_up.py HOST"""
import math
import os
import pathlib
import re
import subprocess
import sys
import tempfile

FONT = "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>"
SENTENCE = "The harbour office keeps the timetable of the ferry and sends it to all who ask"


def write_pdf(path, pages, font=FONT, extra=(), trailer="", widths={}, fonts=""):
    """Object 3 is the font /F; extra objects are numbered from 4. Some pages may have a width of their own."""
    first = 4 + len(extra)
    kids = " ".join(f"{first + 2 * i} 0 R" for i in range(len(pages)))
    objects = ["<< /Type /Catalog /Pages 2 0 R >>", f"<< /Type /Pages /Kids [{kids}] /Count {len(pages)} >>", font, *extra]
    for i, content in enumerate(pages):
        objects += [f"<< /Type /Page /Parent 2 0 R /MediaBox [0 0 {widths.get(i, 612)} 792] /Resources << /Font << /F 3 0 R {fonts} >> >> "
                    f"/Contents {first + 2 * i + 1} 0 R >>", stream(content)]
    parts, table, size = ["%PDF-1.7\n"], ["0000000000 65535 f \n"], 9
    for number, body in enumerate(objects, 1):
        table.append(f"{size:010} 00000 n \n")
        parts.append(f"{number} 0 obj\n{body}\nendobj\n")
        size += len(parts[-1])
    parts.append(f"xref\n0 {len(table)}\n{''.join(table)}trailer\n<< /Root 1 0 R /Size {len(table)} {trailer}>>\n"
                 f"startxref\n{size}\n%%EOF\n")
    path.write_bytes("".join(parts).encode("latin-1"))


def stream(content, entries=""):
    return f"<< {entries} /Length {len(content)} >>\nstream\n{content}\nendstream"


def text(x, y, words, size=11, state=""):
    return f"q BT /F {size} Tf {state} {x} {y} Td ({words}) Tj ET Q\n"


def body(lines=12):
    return "".join(text(106, 680 - 14 * i - 20 * (i // 3), SENTENCE) for i in range(lines))


def running_text(lines, start=0):
    """Lines that go on with each other. No two pages have the same."""
    words = SENTENCE.lower().split()
    return [" ".join(words[(start + 3 * line + i) % len(words)] for i in range(14 + (start + line) % 3))
            for line in range(lines)]


def run(*command, env=None):
    return subprocess.run(command, capture_output=True, check=True, env=env)


class Tagged:
    """A document after tagging: what is read, its content streams, and the report."""

    def __init__(self, host, folder, pages, **more):
        before, after = folder / "before.pdf", folder / "after.pdf"
        write_pdf(before, pages, **more)
        result = run(host, "tag", before, "-o", after, "--force", env={**os.environ, "TMPDIR": str(folder)})
        report = re.search(r"Report: (.*?\.htm)", (result.stdout + result.stderr).decode())
        self.report = pathlib.Path(report[1]).read_text() if report else ""
        self.structure = run("pdfinfo", "-struct-text", after).stdout.decode()
        self.read = " ".join("".join(re.findall(r'^\s*"(.*)"$', self.structure, re.M)).split())
        self.content = run("qpdf", "--qdf", after, "-").stdout.decode("latin-1")
        drawn = [run("pdftoppm", "-gray", "-r", "72", "-l", "2", document).stdout for document in (before, after)]
        # The edges of a box are smoothed a little differently once it is a path of its own.
        assert len(drawn[0]) == len(drawn[1]) and max(abs(a - b) for a, b in zip(*drawn)) <= 32, "the pages look different"

    def is_painted(self, word):
        """Whether the word is written in a rendering mode that leaves ink."""
        modes = re.findall(r"(\d) Tr|\bQ\b", self.content[: self.content.index("(" + word)])
        return modes[-1:] != ["3"]

    def artifacts(self, *marks):
        """How many artifacts have all these marks among their properties."""
        found = re.findall(r"/Artifact\s*(<<.*?>>)\s*BDC", self.content, re.S)
        return sum(all(mark in properties for mark in marks) for properties in found)


def running_heads(tag):
    def page(n):
        return text(262, 750, "Annual Report 2024", 9) + body() + text(292, 40, f"Page {n}", 9)
    # A name that nothing else says is heard at the beginning.
    ten = tag([page(n) for n in range(1, 11)])
    assert ten.read == " ".join(["Annual Report 2024"] + [SENTENCE] * 120), ten.read[:200]
    assert (ten.artifacts("/Pagination", "/Top"), ten.artifacts("/Pagination", "/Bottom")) == (9, 10)
    assert tag([page(n) for n in range(1, 3)]).read == " ".join(["Annual Report 2024"] + [SENTENCE] * 24)
    # So is a sentence at the beginning of each page, whatever runs above it.
    rule = "Answer each question with one of these words:"
    exam = tag([text(106, 750, "Biology") + text(106, 714, rule) + text(292, 40, n, 9)
                + "".join(text(106, 694 - 14 * i, line) for i, line in enumerate(running_text(30, 5 * n))) for n in range(1, 7)])
    assert exam.read.count(rule) == 1, exam.structure
    # Above nothing but tables, too. What stands below may be a note on them.
    grid = "".join(f"100 {y} m 500 {y} l S " for y in range(200, 681, 24)) + "".join(f"{x} 200 m {x} 680 l S " for x in (100, 300, 400, 500))
    prices = tag([text(106, 730, "Prices from May", 9) + grid + text(106, 170, "Without tax", 9)
                  + "".join(text(x + 6, 664 - 24 * row, words) for row, line in enumerate(running_text(20, 7 * n))
                            for x, words in zip((100, 300, 400), (line[:22], 100 + 7 * row + n, 3 * row + n))) for n in range(3)])
    assert [prices.read.count(words) for words in ("Prices from May", "Without tax")] == [1, 3], prices.structure
    # Without numbers that count on, they are copies of one letter.
    letter = text(262, 750, "Harbour Office", 9) + body()
    assert tag([letter] * 2).read.count("Harbour Office") == 2
    # In the size of a title: a name at one side with the number of the page at the other, heard once, and titles.
    for width, heads in ((400, 1), (60, 4)):
        book = tag([f"BT /F 13 Tf 106 740 Td (Harbour) Tj {width} 0 Td ({n}) Tj ET {text(300, 40, '24 Sep 2004', 9)}"
                    + "".join(text(106, 680 - 14 * i, line) for i, line in enumerate(running_text(40, 5 * n)))
                    for n in range(1, 5)])
        assert book.read.count("Harbour") == heads, (width, book.structure)
    # One wide plan makes no slides of a report, whose heads would be their titles.
    works = tag([(text(106, 740, "Harbour Works", 13) if n < 5 else "") + "".join(text(106, 680 - 14 * i, line) for i, line in
                 enumerate(running_text(8, 5 * n))) for n in range(10)], widths={9: 1224})
    assert works.read.count("Harbour Works") == 1, works.structure
    # On a page of another size the foot stands elsewhere.
    draft = tag(["".join(text(106, 680 - 14 * i, line) for i, line in enumerate(running_text(30, 5 * n)))
                 + text(106, 130 if n == 2 else 40, f"Draft of the harbour office, sheet {n} of 5, saved in May", 9) for n in range(1, 6)])
    assert "Draft" not in draft.read.replace("Draft of the harbour office, sheet 5", ""), draft.structure
    # A foot that is heard is no note, though it begins with a number.
    office = tag(["".join(text(106, 680 - 14 * i, line) for i, line in enumerate(running_text(30, 5 * n)))
                  + text(106, 40, "7 Harbour Street, Bergen", 9) for n in range(4)])
    assert office.read.count("7 Harbour Street") == 1 and "Note" not in office.structure, office.structure
    # Nor is the name of a chapter an item. What the heads have in common is heard once, where the text names the chapters.
    chapters = ("II. Boats", "III. Locks", "IV. Tides", "V. Quays")
    manual = tag([text(106, 750, name, 11) + text(292, 750, "Pilot Book", 11) + text(490, 750, n, 11) + (text(106, 700, name, 18) if n > 7 else "")
                  + "".join(text(106, 660 - 14 * i, line) for i, line in enumerate(running_text(30, 5 * n))) for n, name in enumerate(chapters, 7)])
    assert [manual.read.count(words) for words in ("Pilot Book", *chapters)] == [1] * 5 and "LI (block)" not in manual.structure, manual.structure
    # That of an exam has places to fill in beside what all pages say. The document begins with it.
    places = ("Date, Name:", "", "Name:")
    test = tag([text(106, 750, "Geometry, Course 4", 10) + text(300, 750, place, 10) + text(490, 750, f"{n}/3", 10)
                + "".join(text(106, 700 - 14 * i, line) for i, line in enumerate(running_text(30, 5 * n))) for n, place in enumerate(places, 1)])
    assert test.read.startswith("Geometry, Course 4 Date, Name: 1/3"), test.structure
    # The last lines of a page that go on overleaf are no foot, though another page has the same.
    story = [f"{line} and so on" for line in running_text(6, 3)]
    def chapter(number, title):
        return [text(280, 700, title, 16) + "".join(text(106 if i else 120, y - 14 * i, line) for y in (600, 500, 400, 150) for i, line in enumerate(
                    ["The story begins here. " + story[0][:60], *story[1:], "and ends there."][:6 if y == 150 else 7])) + text(300, 40, number, 9),
                "".join(text(106 if i != 7 else 120, 700 - 14 * i, line) for i, line in enumerate((*story, "ends here.", "The next one began at once.")))
                + text(300, 40, number + 1, 9)]
    novel = tag(chapter(1, "The letter") + chapter(3, "A cold morning"))
    assert novel.read.count("The story begins here.") == 8, novel.structure
    # A scan tells the numbers of a few pages only. One far from the others is that of its page if it counts as most of them do.
    for number, others, heard in ((504, {}, 0), (507, {}, 1), (504, {4: 20, 5: 21, 6: 22}, 1)):
        scan = tag(["".join(text(106, 700 - 14 * i, line) for i, line in enumerate(running_text(30, 5 * n)))
                    + text(300, 40, {1: number, 8: 511, 9: 512, **others}.get(n, ""), 9) for n in range(10)])
        assert [scan.read.count(words) for words in (str(number), "511", "512")] == [heard, 0, 0], scan.structure
    roman = tag([text(106, 750, head, 9) + body() for head in ("Contents iii", "iv Contents", "Contents v", "vi Contents")])
    assert "Contents" not in roman.read, roman.structure


def names_in_heads(tag):
    """What only heads say is heard where its part begins."""
    def lines(n, count=30):
        return "".join(text(106, 680 - 14 * i, line) for i, line in enumerate(running_text(count, 5 * n))) + text(300, 40, n, 9)
    # Few chapters, behind a cover and without one.
    for cover in ([], [text(150, 500, "Yearly account", 24)]):
        account = tag(cover + [text(106, 750, name, 9) + text(106, 694, begins) + lines(n, count) + text(106, 260, ends)
                               for n, (name, begins, count, ends) in enumerate(
                                   (("Of ships", "Part 7 begins.", 42, ""), ("Of ships", "", 30, "It ended so."),
                                    ("Of fish", "Part 8 begins.", 42, ""), ("Of fish", "", 30, "It ended so.")), 1 + len(cover))])
        assert re.findall(r"Of \w+|Part \d", account.read) == ["Of ships", "Part 7", "Of fish", "Part 8"], account.structure
    # Each recipe has its author, who may have written another.
    authors = ("Jane Miller", "Tom Baker", "Ann Archer", "Rob Fisher", "Jane Miller", "Tom Baker")
    recipes = tag([text(150, 500, "Family Cookbook", 30)] + [
        text(106, 750, "Family Cookbook", 9) + text(450, 750, author, 9) + text(106, 700, f"{dish} pie", 18) + lines(n)
        for n, (author, dish) in enumerate(zip(authors, ("Apple", "Bean", "Carrot", "Duck", "Egg", "Fish")), 2)])
    assert re.findall("|".join(authors[:4]), recipes.read) == [*authors], recipes.structure
    # The name of a book on its left pages, opposite to those of the chapters, comes not amid the text.
    chapters = ("Old quays", "New quays", "Ferries")
    book = tag([(text(250, 750, chapters[n // 5] if n % 2 == 0 else "Harbours of the North", 9) if n % 5 else text(106, 720, chapters[n // 5], 18))
                + lines(n + 1, 40) for n in range(15)])
    assert book.read.count("Harbours of the North") == 1 and book.read.endswith("Harbours of the North"), book.structure


def head_of_an_exam(tag):
    """The head of the first page, where the name is written, comes before the first question."""
    def page(n, name):
        lines = running_text(30, 5 * n)
        return text(60, 770, "Mathematics 2024, course J11") + text(300, 770, name) + text(500, 770, f"{n}/3") + "".join(
            text(72, 720 - 210 * i, f"{3 * n + i - 2}. {lines[i]}") + text(90, 690 - 210 * i, "Answer:") for i in range(3))
    exam = tag([page(1, "Date, name:"), page(2, ""), page(3, "Name:")])
    assert exam.read.startswith("Mathematics 2024, course J11 Date, name:"), exam.structure


def heads_of_listings(tag):
    """The head above the lines of a program is none of them, though blanks are painted in the empty lines between."""
    lines = ["int depth_{0} = read_depth(&gauge[{0}]);", "if (depth_{0} < draught) {{", "    warn(\"sandbank {0}\");", "}}"]
    pages = [["Harbour tools, second edition", " "] + [line.format(i) for i in range(9 * n, 9 * n + 9) for line in lines] for n in range(5)]
    tagged = tag(["".join(text(72, 750 - 12 * i, re.sub("([()])", r"\\\1", line), 10) for i, line in enumerate(page)) for page in pages],
                 font=FONT.replace("Helvetica", "Courier"))
    assert tagged.structure.count("Harbour tools") == 1 and tagged.structure.count("sandbank") == 45, tagged.structure


def numbers_beside_listings(tag):
    """The number of a slide beside the last line of its program is none of it, though others reach as far."""
    lines = [[f"{name} <- read_gauge[{i}] / {10 * n + i} * height" + " + mean_of_all_depths[day] / height" * (i == 4) for i in range(10)]
             for n, name in enumerate(("tide", "wind", "rain", "sand"), 1)]
    tagged = tag([text(470, 41, n, 7) + "".join(text(72, 148 - 12 * i, line, 10) for i, line in enumerate(page))
                  for n, page in enumerate(lines, 11)], font=FONT.replace("Helvetica", "Courier"))
    read = " ".join(tagged.structure.split())
    assert all(f'"{" ".join(page)} "' in read for page in lines), tagged.structure


def answers_over_pages(tag):
    """What a program answers goes on on the next page as it began. Any other typed table there stays one."""
    typed = "/T 10 Tf"
    rows = [[pier, str(7 * i % 40), str(3 * i % 25)] for i, pier in enumerate(("North", "South", "East", "West", "Old", "New"))]
    table = "".join(text(72 + 90 * j, 740 - 12 * i, cell, state=typed) for i, row in enumerate(rows) for j, cell in enumerate(row))
    below = "".join(text(72, 620 - 14 * i, line) for i, line in enumerate(running_text(9)))
    for prompt in ("> count ships by pier", "All ships are counted by pier"):
        tagged = tag([below + text(72, 84, prompt, state=typed) + text(72, 72, "Ships in the harbour", state=typed), table + below],
                     fonts="/T 4 0 R", extra=[FONT.replace("Helvetica", "Courier")])
        is_whole = f'"{" ".join(" ".join(row) for row in rows)} "' in " ".join(tagged.structure.split())
        assert is_whole == prompt.startswith(">"), tagged.structure


def running_tables(tag):
    """A head in a frame is heard on the first page. What differs from page to page is heard on all."""
    def framed(top, cells):
        rules = "".join(f"{x} {top} m {x} {top - 40} l S " for x in (106, 240, 374, 508)) + "".join(
            f"106 {y} m 508 {y} l S " for y in (top, top - 20, top - 40))
        return rules + "".join(text(112 + 134 * (i % 3), top - 15 - 20 * (i // 3), cell) for i, cell in enumerate(cells))
    lines = [running_text(30, 5 * page) for page in range(5)]
    tagged = tag(["".join(text(106, 660 - 14 * i, line) for i, line in enumerate(page))
                  + framed(760, ["Rules for boats", "Version 1.1", f"Page {n} of 5", "Harbour office", "May 2024", "Valid"])
                  + framed(120, ["Boats", "Barges", "Sum", 10 * n, 7 * n, 17 * n]) for n, page in enumerate(lines, 1)])
    assert tagged.read.count("Rules for boats") == 1 and tagged.artifacts("/Pagination", "/Top") == 4, tagged.structure
    assert [str(17 * n) in tagged.read for n in range(1, 6)] == [True] * 5, tagged.structure
    # Two are enough that say which page they are.
    both = tag(["".join(text(106, 660 - 14 * i, line) for i, line in enumerate(lines[n]))
                + framed(760, ["Rules for boats", "Version 1.1", f"Page {n} of 2", "Harbour office", "May 2024", "Valid"]) for n in (1, 2)])
    assert both.read.count("Rules for boats") == 1, both.structure
    # Some may have been read as lines.
    head = framed(760, ["Rules for boats", "Version 1.1", "Draft", "Harbour office", "May 2024", "Valid"])
    mixed = tag(["".join(text(106, 640 - 14 * i, line) for i, line in enumerate(running_text(30, 5 * n)))
                 + re.sub(".* S " if n not in (3, 4) else "$^", "", head) for n in range(1, 9)])
    assert mixed.read.count("Rules for boats") == 1, mixed.structure
    # What else the feet say is heard behind the text of the last page, though a silent table ended that.
    office = framed(90, ["Harbour office", "Quay 5", "Bergen", "Tel. 5512", "Fax 5513", "Open"])
    feet = tag(["".join(text(106, 700 - 14 * i, line) for i, line in enumerate(running_text(30, 5 * n)))
                + text(106, 110, "Printed on paper of the town") + office for n in range(1, 6)])
    assert feet.read.count("Printed on paper") == feet.read.count("Quay 5") == 1, feet.structure


def running_figures(tag):
    """A logo on each page is decoration. Pictures that differ are none, and a large one is heard on the first page."""
    def picture(step):
        points = [(500 + 20 * math.cos(step * i), 750 + 20 * math.sin(step * i)) for i in range(9)]
        return "0.8 0.2 0.1 rg 0 0.3 0.6 RG 2 w 480 750 m " + " ".join(
            f"{x:.1f} {y + 9:.1f} {x - 7:.1f} {y:.1f} {x:.1f} {y:.1f} c" for x, y in points) + " b 0 g\n"
    assert tag([picture(1) + body()] * 1).structure.count("Figure") == 1
    logo = tag([picture(1) + "".join(text(106, 680 - 14 * i, line) for i, line in enumerate(running_text(40, 5 * n)))
                for n in range(4)])
    assert "Figure" not in logo.structure and logo.artifacts("/Pagination", "/Top") == 4, logo.structure
    moved = tag([f"q 1 0 0 1 {-3.6 * n} 0 cm {picture(1)} Q "
                 + "".join(text(106, 680 - 14 * i, line) for i, line in enumerate(running_text(40, 5 * n))) for n in range(4)])
    assert "Figure" not in moved.structure, moved.structure
    # Of two pages it is heard on the first, and on both where it stands amid the text.
    for down, figures in ((0, 1), (300, 2)):
        letter = tag([f"q 1 0 0 1 0 {-down} cm {picture(1)} Q "
                      + "".join(text(106, 680 - 14 * i, line) for i, line in enumerate(running_text(40, 5 * n))) for n in range(2)])
        assert letter.structure.count("Figure") == figures, letter.structure
    # What only the feet say is heard once, also beside a logo.
    beside = tag([text(106, 40, "Pier Road 5", 9) + "".join(text(106, 680 - 14 * i, line) for i, line in enumerate(running_text(40, 5 * n)))
                  + f"q 1 0 0 1 0 -700 cm {picture(1)} Q " for n in range(4)])
    assert beside.read.count("Pier Road 5") == 1 and "Figure" not in beside.structure, beside.structure
    assert tag([picture(n + 1) + body(24) for n in range(4)]).structure.count("Figure") == 4
    # The curves of charts may fill the same room.
    charts = tag(["1 w 96 90 m 96 510 l S 96 90 m 510 90 l S 3 w 106 100 m " + " ".join(
        f"{106 + 4 * i} {100 + 400 * (i / 100) ** n:.2f} l" for i in range(1, 101)) + " S\n" +
        "".join(text(106, 680 - 14 * i, line) for i, line in enumerate(running_text(9, 5 * n))) for n in range(1, 5)])
    assert charts.structure.count("Figure") == 4, charts.structure
    labels = [f"0.9 0.95 1 rg 290 700 230 70 re f 0 g {picture(1)}{text(300, 730, f'Sample {weight}')}" for weight in (51, 88, 67, 12)]
    samples = tag([label + "".join(text(106, 640 - 14 * i, line) for i, line in enumerate(running_text(30, 5 * n)))
                   for n, label in enumerate(labels)])
    assert re.findall(r"Sample (\d+)", samples.read) == ["51", "88", "67", "12"], samples.structure
    # A small one before each of some texts is their bullet, under whose other lines it may lie.
    sign = f"q 0.2 0 0 0.2 10 {{}} cm {picture(1)} Q "
    warnings = tag([text(72, 700, "The locks open at six in the morning.") + "".join(
        sign.format(y - 146) + text(122, y, "Mind the step at the gate of the harbour, which is wet and") + text(106, y - 14, "slippery in winter.")
        for y in (660, 600, 540))])
    assert "Figure" not in warnings.structure and warnings.structure.count("LBody") == 3, warnings.structure
    assert warnings.read.count("Mind the step") == 3, warnings.read
    large = f"q 6 0 0 6 -2700 -4300 cm {picture(1)} Q "
    below = tag([large + "".join(text(106, 680 - 14 * i, line) for i, line in enumerate(running_text(15, 5 * n)))
                 for n in range(4)])
    assert below.structure.count("Figure") == 1 and below.artifacts("/Layout") == 3, below.structure


def wide_leading(tag):
    """The first line of a page has white below it as all lines have, and belongs to the text."""
    lines = [running_text(16, start=7 * page) for page in range(7)]
    for leading in (16, 24, 34):
        tagged = tag(["".join(text(106, 700 - leading * i, line) for i, line in enumerate(page)) + text(292, 40, n, 9)
                      for n, page in enumerate(lines, 1)])
        assert tagged.read == " ".join(sum(lines, [])), f"{leading}: {tagged.read[:300]}"


def white_text(tag):
    page = tag(["60 720 300 30 re f\n" + text(72, 730, "Results 2024", state="1 g") + text(72, 400, "ghost", state="1 g") +
                body(3)])
    assert page.read == " ".join(["Results 2024"] + [SENTENCE] * 3), page.read
    assert page.is_painted("Results") and not page.is_painted("ghost")


def clipped_text(tag):
    """Each half of an open book may hold the text of both, and show its own."""
    def page(half):
        return body(3) + f"q 0 0 612 792 re W n {half} 0 612 792 re W n\n" + text(560, 702, "under way") + "Q\n"
    hidden, shown = tag([page(612)]), tag([page(500)])
    assert hidden.read == " ".join([SENTENCE] * 3) and hidden.is_painted("under"), hidden.structure
    assert "under way" in shown.read, shown.structure


def covers(tag):
    """Only what paints every spot hides a word; the others leave it on the page, and to be read."""
    def page(cover):
        return text(100, 705, "under") + f"q 1 0 0 rg 1 0 0 RG {cover} Q\n" + body(3)
    assert "under" not in tag([page("90 690 60 40 re f")]).read
    assert "under" not in tag([page("80 680 90 90 re W n 0 0 612 792 re W n 90 690 60 40 re f")]).read
    for cover in ("90 690 m 150 690 l 150 730 l 90 730 l h 92 692 m 92 728 l 148 728 l 148 692 l h f",  # a frame
                  "0 0 612 792 re W n 140 680 90 90 re W n 90 690 60 40 re f",
                  "[2 6] 0 d 30 w 90 710 m 400 710 l S"):
        assert tag([page(cover)]).is_painted("under"), cover


def partly_seen_lines(tag):
    """Half a sentence is worse than a whole one. But what a box hides is not heard, and no line that nobody sees."""
    def letters(y):
        return f"BT /F 11 Tf 72 {y} Td " + " ".join(f"({letter}) Tj" for letter in SENTENCE) + " ET\n"
    picture = "q 150 0 0 {} 280 {} cm BI /W 2 /H 1 /CS /G /BPC 8 ID 0z EI Q\n"
    three = letters(700) + letters(680) + letters(660)
    assert tag([three + picture.format(90, 640)]).read == " ".join([SENTENCE] * 3)
    assert tag(["".join(letters(14 * i - 5) for i in range(30, -1, -1))]).artifacts() == 0  # over the foot of the sheet
    for cover in (picture.format(14, 696), "1 0 0 rg 280 640 150 90 re f\n"):
        assert SENTENCE not in tag([letters(700) + cover]).read, cover
    unseen = letters(400) + "q 3 0 0 1 -800 0 cm " + picture.format(90, 360) + "Q\n"
    assert tag([body(3) + unseen]).read == " ".join([SENTENCE] * 3)


def line_numbers(tag):
    def page(first, ruled=False, gap=0):
        def y(i):
            return 600 - 14 * i - gap * (i > 9)
        return "".join(text(40, y(i), first + i, 10) + text(80, y(i), line, 10) +
                       ruled * f"36 {y(i) - 3.5} m 500 {y(i) - 3.5} l S\n" for i, line in enumerate(running_text(30, first)))

    def numbers(*content):
        return sorted(int(n) for n in re.findall(r"\d+", tag(content).read))
    assert numbers(page(1)) == []
    assert numbers(page(1, gap=20)) == []
    assert numbers(page(1), page(31), page(61)) == []
    # A document may be a part of one, and few lines beside its title.
    assert numbers(page(3)) == []
    title = "".join(text(40, y, n, 10) + text(80, y, line, 10)
                    for n, y, line in ((1, 600, "Harbour"), (2, 586, "A draft"), (3, 300, "North office")))
    assert numbers(title, page(4), text(40, 600, 34, 10) + text(80, 600, "They go.", 10)) == []
    # So are every fifth, where each page begins anew.
    def fifths(lines):
        return "".join(text(80, 600 - 14 * i, line, 10) + text(500, 600 - 14 * i, i + 1, 8) * (i % 5 == 4) for i, line in enumerate(lines))
    assert numbers(fifths(["Harbour and boats", "The north office"] * 6), fifths(running_text(30, 1))) == []
    # A line below each is no rule of a table, and a sign raised from its line is none by itself.
    underlined = "".join(f"40 {598.5 - 14 * i} m 51 {598.5 - 14 * i} l S\n" for i in range(30))
    raised = "".join(text(500, 604 - 14 * i - 20 * (i > 9), "a,b", 6) for i in range(30))
    assert numbers(page(1) + underlined) == numbers(page(1, gap=20) + raised) == []
    items = "".join(text(40, 600 - 14 * i, i, 10) + text(45.6, 600 - 14 * i, ".", 10) +
                    text(60, 600 - 14 * i, SENTENCE, 10) for i in range(1, 10))
    assert numbers(items) == list(range(1, 10))
    entries = "".join(text(40, 600 - 14 * i, i, 10) + text(80, 600 - 14 * i, "Chapter", 10) +
                      text(400, 600 - 14 * i, 100 + i, 10) for i in range(1, 10))
    assert set(numbers(entries)) >= set(range(1, 10))
    assert numbers(page(1, ruled=True)) == list(range(1, 31))
    # A passage may be counted for itself, each line or every fifth, in small raised digits.
    for step in (1, 5):
        lines = [line.replace(" and ", ". And ") for line in running_text(17)]
        passage = "".join(text(80, 500 - 14 * i, line, 10) + ("" if (i + 1) % step else text(60, 503 - 14 * i, i + 1, 6))
                          for i, line in enumerate(lines))
        assert numbers(body(8) + passage + text(72, 200, SENTENCE)) == [], step
    names = "".join(text(72, 500 - 14 * i, i + 1, 10) + text(96, 500 - 14 * i, name, 10)
                    for i, name in enumerate(["red currants", "white onions", "black pepper"] * 3))
    assert numbers(body(8) + names + text(72, 200, SENTENCE)) == list(range(1, 10))
    # So is a program, whose font need not tell that all its letters have one width.
    program = ["open the gate", "if ship is late", "  ring bell", "  wait", "count ships", "close the gate"]
    rows = "".join(text(72, 500 - 14 * i, i + 1, 6) + text(84, 500 - 14 * i, row, 10) for i, row in enumerate(program))
    assert numbers(body(8) + rows) == list(range(1, 7))
    assert "1" not in tag([body(8) + rows], font=FONT.replace("Helvetica", "Courier")).read
    # Those of steps and ranks say something.
    for rows in ([SENTENCE + "."] * 20, ["Harbour", "Ferry", "Market hall", "Old town"] * 5):
        def page_of_steps(first):
            return "".join(text(72, 730 - 26 * i, first + i) + text(96, 730 - 26 * i, row) for i, row in enumerate(rows))
        assert numbers(page_of_steps(1), page_of_steps(21)) == list(range(1, 41)), rows[0]


def stamps(tag):
    """The words of a stamp are one text at a slant, which is not read and parts no text."""
    stamp = "q 0.9 g BT /F 40 Tf 0.7 0.7 -0.7 0.7 130 420 Tm [(Please) -400 (do) -400 (not) -400 (copy) -400 (this)] TJ ET Q\n"
    page = tag([stamp + body(24)])
    assert page.read == " ".join([SENTENCE] * 24), page.structure


def cells_in_one_run(tag):
    """Wide spacing of words or letters, and double blanks, are cut; the parts keep their places."""
    page = tag([text(72, 700, "north south east", state="60 Tw") + text(72, 600, "ABC", state="40 Tc") +
                text(72, 500, "Name:  Smith") + text(72, 400, "w  i  d  e") +
                "0.5 g 100 100 50 50 re 110 110 30 30 re f* 200 100 20 20 re 230 100 20 20 re f\n"])
    assert sorted(re.sub(r"\s", "", page.read)) == sorted("northsoutheastABCName:Smithwide"), page.read
    assert all(piece in page.content for piece in ("(south ", "(B)", "(Smith", "(w  i  d  e"))
    assert len(re.findall(r"re\sf\*", page.content)) == 1
    # Some programs make the blanks of the spacing, and take it back within words.
    page = tag([body(3) + "BT /F 10 Tf 3 Tc 72 300 Td [(E) 300 (a) 300 (tap) 300 (i) 300 (e) 300 (.)] TJ ET\n"])
    assert "Eat a pie." in page.read, page.read
    # Others set it for the last letter of a word and the first of the next alone.
    page = tag([body(3) + "BT /F 10 Tf 72 300 Td (Fo) Tj 2.5 Tc [(rc) 250] TJ 0 Tc (astor oil we went nea) Tj "
                "2.5 Tc [(ras) 250] TJ 0 Tc (ea.) Tj ET\n"])
    assert "For castor oil we went near a sea." in page.read, page.read


def pieces_of_a_path(tag):
    """They are written as one path again: a thin bar by itself is drawn darker."""
    bars = "".join(f"100 {200.3 + 20 * i} 300 0.3 re " for i in range(8))
    page = tag([body(3) + f"0.8 g 90 190 320 170 re f 0 g {bars} f\n"])
    assert re.search(r"(?:(?:[\d.]+ ){4}re\s+){8}f\s", page.content), page.content


def underline(tag):
    page = tag([text(72, 700, "Please read this notice today", 12) + "139.4 698.25 54 0.5 re f\n" + body(3)])
    assert page.read.startswith("Please read this notice today"), page.read
    assert re.findall(r'Span.*\n(?:\s*/.*\n)*?\s*/TextDecorationType /Underline\n(?:\s*/.*\n)*\s*"(.*?) ?"',
                      page.structure) == ["this notice"], page.structure
    assert page.artifacts("/Layout") == 1 and "Figure" not in page.structure


def difficult_pages(tag):
    """Their drawings and photos are figures like those of other pages. Too many rules and boxes are decoration."""
    def rows(count, columns, shape):
        return "".join(shape(72 + i % columns * 400 / columns, 100 + i // columns * 10) for i in range(count))

    def triangle(x, y):
        return f"{x} {y} m {x + 6} {y} l {x + 3} {y + 6} l f\n"

    def stroke(x, y):
        return f"{x} {y} m {x + 2} {y + 4} l S\n"

    def box(x, y):
        return f"{x} {y} 2 4 re f\n"
    photo = "q 200 0 0 150 106 480 cm BI /W 2 /H 1 /CS /G /BPC 8 /F /AHx ID 80DD> EI Q\n"
    for drawing in (rows(1001, 40, triangle), rows(5100, 200, stroke)):
        page = tag([body(1) + photo + drawing])
        assert page.read == SENTENCE and page.structure.count("Figure") == 2, page.structure[:500]
    page = tag([body(1) + rows(5100, 200, box)])
    assert page.read == SENTENCE and page.artifacts("/Background") == 1, page.structure[:500]
    assert "Page 1" in page.report and "Artifacts to check" in page.report, page.report
    assert "too difficult" in page.report
    # An ornament round a page is no figure of its text.
    ornament = "".join(triangle(x, y) for x in range(30, 580, 6) for y in (30, 37, 750, 757)) + "".join(
        triangle(x, y) for y in range(30, 760, 6) for x in (30, 37, 560, 567))
    page = tag([ornament * 2 + text(180, 600, "Certificate", 24) + text(180, 500, "Thirty years of service")])
    assert "Certificate" in page.structure and "Figure" not in page.structure, page.structure


def unreadable_font(tag):
    """Its name comes from the file, and must not become markup of the report."""
    glyph = stream("600 0 0 0 500 700 d1 0 0 500 700 re 100 100 300 500 re f*")
    names = " ".join(f"/q{i}x" for i in range(26))
    font = (f"<< /Type /Font /Subtype /Type3 /Name /#3Cb#3EOdd /BaseFont /#3Cb#3EOdd /FontBBox [0 0 600 700] "
            f"/FontMatrix [.001 0 0 .001 0 0] /FirstChar 1 /LastChar 26 /Widths [{'600 ' * 26}] "
            f"/Encoding << /Differences [1 {names}] >> /CharProcs << {' 4 0 R '.join(names.split())} 4 0 R >> >>")
    page = tag([text(72, 700, "".join(f"\\{i:03o}" for i in range(1, 27)))], font=font, extra=[glyph])
    assert "&lt;b&gt;Odd" in page.report and "<b>Odd" not in page.report, page.report

    # One sign again and again is an ornament, unless the document says what it stands for, as where a font had no letters.
    font = ("<< /Type /Font /Subtype /Type0 /BaseFont /Signs /Encoding /Identity-H /DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 "
            "/BaseFont /Signs /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> /DW 600 "
            "/FontDescriptor << /Type /FontDescriptor /FontName /Signs /Flags 4 /FontBBox [0 0 1000 1000] /ItalicAngle 0 /Ascent 800 "
            "/Descent -200 /CapHeight 700 /StemV 80 >> >>] >>")
    row = "BT /F 11 Tf 72 {} Td <0000000000000000> Tj ET "
    page = tag([row.format(700) + f"/Span << /ActualText (Quay) >> BDC {row.format(660)} EMC"], font=font)
    assert (page.structure.count("P (block)"), page.artifacts("/Layout")) == (1, 1), page.structure


def scanned_word(tag):
    """A word that the recogniser doubted is a picture with hidden text, which becomes what the picture says."""
    picture = "q 40 0 0 12 106 597 cm BI /W 8 /H 1 /IM true /BPC 1 /F /AHx ID 00> EI Q\n"
    content = body(3) + text(106, 600, "suspect", state="3 Tr") + picture + text(150, 600, SENTENCE[:50])

    def says_it(producer):
        page = tag([content], extra=[f"<< /Producer ({producer}) >>"], trailer="/Info 4 0 R ")
        return f"/Alt <feff{'suspect'.encode('utf-16-be').hex()}>" in page.content
    assert says_it("Quorvel  Scanlet 3")
    assert not says_it("Another program")


def scans(tag):
    """The recognised text of a page is read, and stays hidden in its picture, whatever else is drawn. So is hidden text
    over letters that were drawn as shapes."""
    def picture(x, y, width, height):
        return f"q {width} 0 0 {height} {x} {y} cm BI /W 2 /H 1 /CS /G /BPC 8 /F /AHx ID EEDD> EI Q\n"
    scan, white = picture(0, 0, 612, 792), "q 1 g 0 0 612 792 re f Q\n"
    rule, stamp = "50 300 500 2 re f\n", text(40, 20, "Received in May")
    hidden = body(3).replace("Tf ", "Tf 3 Tr ")
    letters = "".join(f"{106 + 6 * n} {680 - 14 * line} 4 6 re f\n" for line in range(3) for n in range(60))
    recognised = [SENTENCE] * 3
    for name, content, expected in (
            ("a white page below", white + scan + hidden, recognised),
            ("text under the picture", hidden + white + scan + rule, recognised),
            ("a stamp", scan + hidden + stamp, recognised + ["Received in May"]),
            ("a stamp on text under the picture", hidden + scan + stamp, recognised + ["Received in May"]),
            ("text that was painted over", body(3) + scan, recognised),
            ("a stamp on text that was painted over", body(3) + scan + stamp, recognised + ["Received in May"]),
            ("a word under a large photo", text(200, 250, "ghost") + picture(0, 0, 612, 450) + body(3), recognised),
            ("drawn letters", letters + hidden, recognised),
            ("a hidden copy of shown text", scan + body(3) + hidden, recognised),
            ("words on a photo", picture(106, 300, 200, 150) + text(120, 400, "EXIT", state="3 Tr") + body(3), recognised)):
        page = tag([content])
        assert page.read == " ".join(expected), f"{name}: {page.read}"
    # This program also makes pictures of single words, and the page is none.
    page = tag([scan + hidden + stamp], extra=["<< /Producer (Quorvel Scanlet 3) >>"], trailer="/Info 4 0 R ")
    assert page.read == " ".join(recognised + ["Received in May"]), page.read


def vertical_writing(tag):
    """Columns are read downwards and from the right, in whatever order their characters were drawn."""
    font = ("<< /Type /Font /Subtype /Type0 /BaseFont /Mincho /Encoding /Identity-V /DescendantFonts [4 0 R] "
            "/ToUnicode 6 0 R >>")
    extra = ["<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Mincho /FontDescriptor 5 0 R /DW 1000 "
             "/CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> >>",
             "<< /Type /FontDescriptor /FontName /Mincho /Flags 4 /FontBBox [0 -120 1000 880] /Ascent 880 /Descent -120 "
             "/CapHeight 700 /ItalicAngle 0 /StemV 80 >>",
             stream("begincmap 1 begincodespacerange <0000> <FFFF> endcodespacerange "
                    "1 beginbfrange <0000> <00FF> <4E00> endbfrange endcmap")]
    columns, rows = 5, 16
    signs = [f"BT /F 12 Tf {520 - 24 * (n // rows)} {700 - 12 * (n % rows)} Td <{n + 1:04X}> Tj ET\n"
             for n in range(columns * rows)]
    by_rows = [sign for row in range(rows) for sign in signs[row::rows]]
    for drawn in (signs, by_rows):
        page = tag(["".join(drawn)], font=font, extra=extra)
        assert page.read.replace(" ", "") == "".join(chr(0x4E01 + n) for n in range(len(signs))), page.read
    title = "".join(f"BT /F 20 Tf 560 {700 - 20 * n} Td <{160 + n:04X}> Tj ET\n" for n in range(4))
    page = tag([title + "".join(signs)], font=font, extra=extra)
    assert re.findall(r"(\w+) \(block\):\n(?: +/.*\n)*? +/WritingMode /TbRl", page.structure) == ["H1", "P"], page.structure


def main():
    failed = False
    for check in (running_heads, names_in_heads, head_of_an_exam, heads_of_listings, numbers_beside_listings, answers_over_pages, running_tables, running_figures, wide_leading, white_text, clipped_text, covers, partly_seen_lines, line_numbers, stamps, cells_in_one_run, pieces_of_a_path, underline,
                  difficult_pages, unreadable_font, scanned_word, scans, vertical_writing):
        with tempfile.TemporaryDirectory() as folder:
            try:
                check(lambda pages, **more: Tagged(sys.argv[1], pathlib.Path(folder), pages, **more))
            except (AssertionError, subprocess.CalledProcessError) as fault:
                print(f"{check.__name__}, line {fault.__traceback__.tb_next.tb_lineno}:", fault, getattr(fault, "stderr", ""))
                failed = True
    return failed


if __name__ == "__main__":
    sys.exit(main())
