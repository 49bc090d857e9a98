#!/usr/bin/env python3
"""Tags whole documents and looks at what only all pages together show: headings, sections and lists.

usage: headings.py HOST FOLDER"""
import pathlib
import re
import subprocess
import sys
import tempfile

from small_text import pdf_of


def pdf(contents, sheet="612 792", bold="<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>", encoding="", link=""):
    """A file with a page for each content, in which /B is bold, /I is italic, /F is neither, and /C is typed. A link is a place on each."""
    if link:
        link = f"/Annots[<</Type/Annot/Subtype/Link/Rect[{link}]/Border[0 0 0]/A<</S/URI/URI(https://harbour.example)>>>>]"
    fonts = f"/F<</Type/Font/Subtype/Type1/BaseFont/Helvetica{encoding}>>/B{bold}/I<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Oblique>>/C<</Type/Font/Subtype/Type1/BaseFont/Courier-Bold>>"
    kids = " ".join(f"{3 + 2 * i} 0 R" for i in range(len(contents)))
    objects = ["<</Type/Catalog/Pages 2 0 R>>",
               f"<</Type/Pages/Kids[{kids}]/Count {len(contents)}/MediaBox[0 0 {sheet}]/Resources<</Font<<{fonts}>>>>>>"]
    for i, content in enumerate(contents):
        objects += [f"<</Type/Page/Parent 2 0 R{link}/Contents {4 + 2 * i} 0 R>>",
                    f"<</Length {len(content)}>>stream\n{content}\nendstream"]
    objects += [bold_program(), bold_type1()]
    return pdf_of(objects)


def nameless_font(program, name="QWERTY+TT4A6t00", subtype="TrueType", key="FontFile2"):
    """Its name tells no weight. The program is that object's."""
    widths = " 556" * 95
    return (f"<</Type/Font/Subtype/{subtype}/BaseFont/{name}/Encoding/WinAnsiEncoding/FirstChar 32/LastChar 126/Widths[{widths}]"
            f"/FontDescriptor<</Type/FontDescriptor/FontName/{name}/Flags 32/{key} {program} 0 R>>>>")


def bold_program():
    """A TrueType program with nothing but its "head", which says that the letters are bold."""
    program = "000100000001000000000000" + "68656164000000000000001c00000036" + "00" * 44 + "0001" + "00" * 8
    return f"<</Filter/ASCIIHexDecode/Length {len(program)}>>stream\n{program}\nendstream"


def bold_type1():
    """The clear text of a Type 1 program, which names its weight."""
    program = "%!PS-AdobeFont-1.0: SX1000\n/FontInfo 2 dict dup begin /Weight (Bold) def end def /Encoding StandardEncoding def currentfile eexec "
    return f"<</Length {len(program)}>>stream\n{program}\nendstream"


def chapters(count):
    """Each page has a numbered heading and twelve lines of text."""
    names = "Water Roads Schools Harbour Forests Markets Bridges Health Housing Energy Parks Outlook".split()
    words = "the council reviews each plan for our coming winter and reports on its cost to all districts".split()
    pages = []
    for i in range(count):
        lines = "".join(f"({' '.join(words[n:] + words[:n])}.) '\n" for n in ((i + k) % len(words) for k in range(12)))
        content = f"BT /B 18 Tf 72 600 Td ({i + 1} {names[i]}) Tj /F 11 Tf 14 TL 0 -14 Td\n{lines}ET"
        pages.append(content)
    return pages


def in_small_capitals(page):
    """Its heading, in the type of the text: the letters behind the initial are as small as those of the text.
    Those of an index, as in a formula, stand lower."""
    if "Roads" in page:
        page += "\nBT /F 11 Tf 72 380 Td (I) Tj /F 8 Tf -3 Ts (MAX) Tj /F 11 Tf 0 Ts 0 -30 Td (This is the limit of the fuse.) Tj ET"
    heading = re.search(r"/B 18 Tf (.*) \((\S+ .)(\w+)\) Tj", page)
    return page.replace(heading[0], f"/F 16 Tf {heading[1]} ({heading[2]}) Tj /F 11.2 Tf ({heading[3].upper()}) Tj")


def with_small_headings(page):
    """Below its text come a bold title with a remark, and a date and a number behind bold words."""
    name = re.search(r"\(\d+ (\w+)\) Tj", page)[1]
    text = f"({name} will cost as much as in the last years, and the fees stay as they are.) '"
    return f"""{re.sub(r"[(][0-9]+ ", "(", page)}
BT /B 11 Tf 14 TL 72 380 Td ({name} fees ) Tj /F 11 Tf (\\(yearly\\)) Tj 0 -10 Td {text}
/B 11 Tf 0 -30 Td ({name} review: ) Tj /F 11 Tf (3 May) Tj 0 -10 Td {text}
/B 11 Tf 0 -30 Td ({name} version ) Tj /F 11 Tf (1.6) Tj 0 -10 Td {text} ET"""


def with_agenda(page):
    """Below its text come an address and a quotation in large type, and items with a remark each."""
    quotation = "(\"Nobody will remember these long evenings, ) ' (and everybody will have forgotten the plan.\") '"
    items = "".join(f"/F 11 Tf ({n}. {name}) ' /I 11 Tf (with a word from the {who}) ' 0 -6 Td\n" for n, name, who in
                    ((1, "Welcome", "chair"), (2, "Minutes", "clerk"), (3, "Fences", "farmers")))
    return f"{page}\nBT /B 16 Tf 18 TL 72 400 Td (www.winter-plan.example) ' /I 16 Tf 0 -20 Td {quotation} 14 TL 0 -20 Td {items} ET"


def sisters():
    """Numbered titles in bold type, of which one is a command and one has four lines, and a clause."""
    text = "/F 11 Tf 0 -8 Td (Whoever comes to the harbour shows a paper with the name of a boat, and says how) ' (long it stays.) '"
    long = " ' ".join(f"({line})" for line in ("2.4 Fees for boats that stay at the western pier for more than", "a week in the winter, or for more than a month in the",
                                              "summer, and for those that are mended there by their owners", "or by others"))
    titles = ["(2.1 Boats)", "(2.2 ) Tj /C 11 Tf (\\\\pause)", "(2.3 Lamps)", long,
              "/F 11 Tf (2.5 Each boat has a lamp that burns all night, and a second one for storms, which is) ' (kept below.)"]
    return "BT 14 TL 72 740 Td /B 14 Tf (2 Rules) ' " + " ".join(f"0 -18 Td /B 11 Tf {title} Tj {text}" for title in titles) + " ET"


def marked():
    """Blue titles, of which one is hardly larger than the text; titles above text that names its parts, one of them with
    a colon; bold words with a number that their text goes on behind; and a title with its lines far apart."""
    text = "(Owners: whoever comes to the harbour shows a paper with the name of a boat, and says) ' (how long it stays.) ' "
    titles = "".join(f"0 -16 Td /B 11 Tf ({title}) ' /F 11 Tf {text}" for title in ("Boats", "Plans: Pier", "Fees", "Open: 8 am", "Lamps"))
    blue = f"0 -16 Td 0 0 1 rg /F 12 Tf (At Night) ' 0 g /F 11 Tf {text}"
    numbered = "".join(f"0 -16 Td /F 11 Tf (5.{n} {name}) ' {text} 0 -16 Td /B 11 Tf (5.{n}.1 Masts ) Tj /F 11 Tf (For this pier each mast has a lamp of its own, and a flag for days) Tj (without wind.) ' "
                       for n, name in enumerate(("Ships", "Nets", "Ropes"), 1))
    wide = "0 -20 Td /B 16 Tf (7 Rules for the Use of the Western Pier by Boats and) ' 16 -22 Td (Ferries) ' -16 0 Td /F 11 Tf"
    return f"BT 14 TL 72 770 Td 0 0 1 rg /F 16 Tf (The Harbour) ' 0 g /F 11 Tf {text} {titles} {blue} {numbered} {wide} {text} ET"


def alike():
    """Bold titles, of which two are sentences. Others are only larger than the text, and stand below large formulas."""
    text = "/F 11 Tf (Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) ' 0 -14 Td "
    names = ("Boats", "Nets", "Ropes", "Lamps", "Nobody may light a fire near the boats, or anywhere on the pier.", "Fees",
             "All dogs that come to the pier are kept on a lead near the boats.", "Dogs", "Ice", "Piers", "Masts", "Sails", "Oars")
    counted = " ".join(f"/F 13 Tf ({name}) ' {text} 40 0 Td /F 14 Tf (x = 2 + {n}) ' -40 -14 Td" for n, name in enumerate(("Storms", "Tides", "Winds", "Waves")))
    return [f"BT 14 TL 72 760 Td {' '.join(f'/B 11 Tf ({name}) {chr(39)} {text}' for name in names)} ET", f"BT 14 TL 72 700 Td {counted} ET"]


def records():
    """Bold titles, two of which stand right below a text and a date. Below another is a part that counts."""
    text = "(Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) '"
    titled = lambda title: f"/B 11 Tf 0 -14 Td ({title}) ' /F 11 Tf 0 -10 Td {text} {text}"
    return (f"BT 14 TL 72 740 Td /F 11 Tf {text} (There are three kinds of papers, and we take each in turn:) ' 0 14 Td {titled('Lists of Boats')} "
            f"{titled('Lists of Guests')} /B 11 Tf 0 -14 Td (Other Papers) ' 0 -10 Td 0 14 Td {titled('(i) Letters')} {titled('Keys')} "
            f"/F 12 Tf 0 -14 Td (12.04.2006) ' /B 12 Tf (The Mayor Comes) ' 0 -10 Td /F 11 Tf {text} ET")


def courses():
    """Each has a bold name, and behind it a remark in smaller letters that may be longer. A sentence may begin so, too."""
    text = "/F 11 Tf (Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) '"
    parts = [f"/B 12 Tf 0 -16 Td ({name} ) ' /I 10 Tf (- lasts for {hours} hours, with a test) Tj {text}"
             for hours, name in enumerate(("Nets and Ropes of the North", "Lamps", "Boats in a Winter Storm", "Ice"), 5)]
    return [f"BT 14 TL 72 700 Td {' '.join(parts)} /B 12 Tf 0 -16 Td (Proof ) ' /F 10 Tf (for all that was said before this,) Tj {text} ET"]


def contract():
    """Bold titles, each above its clauses: the number of a title follows that of the clause before it."""
    clause = "The tenant keeps this flat clean and tells the owner of any damage that has to be mended"
    lines = "".join(f"/B 11 Tf 0 -10 Td ({n}. {name}) ' /F 11 Tf 0 -6 Td ({n}.1 {clause} soon.) ' 0 -6 Td ({n}.2 {clause} later.) '\n"
                    for n, name in ((1, "The Flat"), (2, "Term and Rent"), (3, "Damage")))
    return f"BT 14 TL 72 700 Td {lines} ET"


def with_contents(pages):
    """Their table of contents goes to the first of them, above its text. Each gets its number at the foot."""
    names = [re.search(r"\(([^)]*)\) Tj", page)[1] for page in pages]
    entries = "".join(f"({name} {'. ' * 60}{number}) '\n" for number, name in enumerate(names, 1))
    above = f"BT /B 16 Tf 72 700 Td (Contents) Tj /F 11 Tf 16 TL\n{entries}ET\n"
    pages = [f"{page}\nBT /F 9 Tf 300 40 Td ({number}) Tj ET" for number, page in enumerate(pages, 1)]
    return [above + pages[0].replace("72 600", "72 400"), *pages[1:]]


def with_bold_contents(pages):
    """Its entries look like the titles amid the text of the pages, which have no space around them."""
    first, *others = with_contents(pages)
    titled = [re.sub(r"( (\w+)\) Tj(?:.*\n){6})", r"\1/B 11 Tf (More on \2) ' /F 11 Tf\n", page, count=1) for page in others]
    return [first.replace("/F 11 Tf 16 TL", "/B 11 Tf 16 TL", 1), *titled]


def with_tasks(pages):
    """Below the text of each is a task, every other one above a picture."""
    names = ("Boats", "Lamps", "Nets + / - Ropes", "Fish", "Dogs", "Ice", "Crabs", "Oil")
    picture = "1 0 0 rg 80 260 90 90 re f 0 0 1 rg 110 270 m 220 270 l 165 340 l h f 0 g"
    return [f"{page}\n{picture if n % 2 == 0 else ''} BT /F 13 Tf 72 360 Td (Task {n}: {name}) Tj /F 11 Tf 14 TL 0 {-112 if n % 2 == 0 else -4} Td "
            f"(Page {name} tells what each of them is for, and what it costs in a year.) ' ET" for n, (page, name) in enumerate(zip(pages, names), 1)]


def policy():
    """Chapters in bold, the second with parts of the same look, and with blue titles in these. Examples and a command look like titles."""
    text = "/F 11 Tf 0 g (Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) ' 0 -10 Td"
    bold, blue, typed = (f"/{font} 12 Tf {colour} ({{}}) ' ".format for font, colour in (("B", "0 g"), ("F", "0 0 1 rg"), ("C", "0 g")))
    items = "/F 11 Tf 0 g (\\267 a boat) ' (\\267 a crew of two) ' 0 -10 Td "
    first = (bold("1. Purpose"), text, bold("2. Rules"), text, bold("Visits"), blue("Searches"), text, blue("CCTV"), text, blue("Dogs"), text,
             typed("$ open --all"), text, bold("Bans"), items, bold("Appeals"), items, text)
    second = (bold("3. Papers"), text, *(blue(label) + text for label in ("Examples:", "Examples:", "Examples:", "Example:")), bold("4. Fees"), text)
    return [f"BT 14 TL 72 740 Td {' '.join(parts)} ET" for parts in (first, second)]


def recipes():
    """Each page has its chapter's number above the name, and two small titles at places of their own, one in bold and one underlined."""
    text = "Take all of it and stir until nothing is left to be seen, then wait for an hour or two"
    pages = []
    for number, name in enumerate(("Soup", "Bread", "Cake"), 1):
        parts = f"/B 11 Tf 14 TL 0 -20 Td (Ingredients) ' /F 11 Tf ({text}.) ' ({text} more.) ' 0 -10 Td (Method) ' 0 -6 Td ({text}.) ' ({text} more.) '"
        pages.append(f"BT 20 TL 72 720 Td /B 16 Tf (Chapter {number}) ' /B 20 Tf 0 -10 Td ({name}) ' {parts} ET\n72 582.5 m 107 582.5 l S")
    return pages


def programme():
    """Each page has the name of a day, and a small title above a table, which is all else on it."""
    talks = ("Boats of the North", "Nets and Their Makers", "The Price of Salt", "Lamps for the Pier", "Who Owns the Sea")
    pages = []
    for number, day in enumerate(("Monday", "Tuesday", "Wednesday", "Thursday")):
        rows = "".join(f"BT /F 11 Tf 72 {620 - 24 * row} Td ({9 + row}.00 - {9 + row}.30) Tj 110 0 Td ({name}) Tj 120 0 Td ({talks[(row + number) % 5]}) Tj ET\n"
                       for row, name in enumerate(("Anna Lee", "Ben Rosen", "Carla Chen", "Dora Miller")))
        pages.append(f"BT /B 18 Tf 72 700 Td ({day}) Tj /B 11 Tf 0 -52 Td (Morning session) Tj ET\n{rows}")
    return pages


def key_cards():
    """Three columns of ruled tables, each below its title, and nothing else. Some have two rows."""
    columns = {21: {"Help": 5, "Bugs": 2, "Nets": 9}, 301: {"Shell Commands": 14, "Files": 3}, 581: {"Boats": 8, "Harbour": 9}}
    content = ""
    for left, tables in columns.items():
        top = 570
        for title, rows in tables.items():
            content += f"BT /B 9 Tf {left + 110} {top} Td ({title}) Tj ET {left + 100} {top - 3} m {left + 100} {top - 3 - 15 * rows} l S\n"
            for row in range(1, rows + 1):
                top -= 15
                content += f"{left} {top + 12} m {left + 241} {top + 12} l S BT /F 9 Tf {left + 6} {top + 1} Td ({title[:4]} {row}) Tj 100 0 Td (Shows the {row} next ones of all.) Tj ET\n"
            top -= 45
    return content


def shrunk_titles():
    """Slides whose long titles were set smaller, and so was the last."""
    titles = (("Boats",), ("Nets",), ("Every Lamp of the Pier and of the Harbour Road",), ("Salt",),
              ("What We Know of Ice, Storms and Waves", "after Three Winters at Sea"), ("Storms",))
    words = "the master of our harbour tells what each costs and who pays when winter is over".split()
    slides = ["BT /B 40 Tf 60 300 Td (The Harbour in Winter) Tj /F 16 Tf 0 -60 Td (Anna Lee) Tj ET"]
    for n, title in enumerate(titles):
        text = " ".join(f"({' '.join(words[k:] + words[:k])}.) '" for k in range(n, n + 5))
        slides.append(f"BT 30 TL 60 400 Td /B {28 if len(title[0]) < 6 else 22} Tf {' '.join(f'({line}) {chr(39)}' for line in title)} /F 16 Tf 20 TL 0 -40 Td {text} ET")
    return slides


def charted_slides():
    """Five titles, of which the third touches the frame of a chart, with nothing else on its page. Below the last stand the
    steps of a flow chart, each as large as a title, over what is said of the last."""
    text = " ".join(f"({line}) '" for line in ("Boats bring fish, and fish brings guests.", "Guests come for the harbour, not for the fish."))
    slides = [f"BT /F 40 Tf 60 460 Td ({name}) Tj /F 20 Tf 26 TL 0 -80 Td {text} ET" for name in ("Boats and Guests", "What Comes Next", "Who Pays for It")]
    chart = "0 0 1 RG 140 80 m 140 455 l S 30 455 m 400 455 l S 0 G 140 360 m 140 80 l 600 80 l S\n"
    for n in range(5):
        chart += f"0.2 0.3 0.7 rg {150 + 90 * n} 80 40 {60 + 40 * n} re f 0 g\n"
        chart += f"BT /F 14 Tf {150 + 90 * n} 62 Td ({2001 + 5 * n}) Tj ET BT /F 14 Tf 100 {80 + 60 * n} Td ({n * 500}) Tj ET\n"
    slides.insert(2, f"BT /F 40 Tf 60 460 Td (Growth of the Harbour) Tj ET\n{chart}")
    steps = "".join(f"0.8 g {x} {y} 160 80 re B 0 g BT /F 24 Tf {x + 20} {y + 25} Td ({step}) Tj ET\n"
                    for x, y, step in ((40, 300, "Boat"), (280, 200, "Pier"), (520, 100, "Shop")))
    slides.append(f"BT /F 40 Tf 60 460 Td (From Net to Plate) Tj ET\n{steps}200 340 m 280 240 l S 440 240 m 520 140 l S\n"
                  "BT /F 14 Tf 520 70 Td (It sells all fish.) Tj ET")
    return slides


def invoices():
    """Each has the same title, below who sends it and who gets it."""
    guests = [("Anna Lee", "4 Pier Road"), ("Ben Short", "7 Mill Lane"), ("Cara Hill", "12 High Street"), ("Dan Moor", "3 Low Street")]
    text = "(Thank you for your order. The boats that you asked for wait at the pier,) Tj (where they stay until the end of the month. Please pay within ten days.) '"
    return [f"BT /F 10 Tf 12 TL 72 750 Td (Harbour Boats Ltd) Tj (1 Quay Street) ' 0 -40 Td ({name}) Tj ({street}) ' /B 18 Tf 0 -50 Td (INVOICE) Tj "
            f"/F 10 Tf 0 -30 Td (Number: {number}) Tj 0 -30 Td {text} ET" for number, (name, street) in enumerate(guests, 200)]


def red_slides():
    """The red of their titles has two values. The second slide has nothing but the name of a part."""
    text = "(Boats bring fish, and fish brings guests.) ' (Guests come for the harbour, not for the fish.) '"
    one, other = "0.753 0 0", "0.757 0.004 0.004"
    titles = [("Who We Are", one), ("OVERVIEW OF THE HARBOUR", "0 0 0"), ("Nets", other), ("Boats", one), ("Lamps", other), ("Piers", one)]
    return [f"BT /B 36 Tf {red} rg 60 460 Td ({name}) Tj 0 g /F 20 Tf 26 TL 0 -80 Td {text if name != name.upper() else ''} ET" for name, red in titles]


def unlike_slides():
    """No two titles are set alike. A part of the second slide has one of its own."""
    titles = [("F 44", "Boats", "0 0 0"), ("B 28", "Nets", "0.8 0 0"), ("I 36", "Lamps", "0 0 0.8"), ("B 60", "Piers", "0 0 0.8")]
    slides = ["BT /B 50 Tf 60 320 Td (The Harbour) Tj ET"]
    for font, name, colour in titles:
        text = f"({name} bring fish, and fish brings guests.) ' (Guests come for {name.lower()}, not for the fish.) '"
        slides.append(f"BT /{font} Tf {colour} rg 60 460 Td ({name}) Tj 0 g /F 18 Tf 26 TL 0 -80 Td {text} ET")
        if name == "Nets":
            slides[-1] += f" BT /B 22 Tf 60 280 Td (Hooks) Tj /F 18 Tf 26 TL 0 -10 Td {text} ET"
    return slides


def telling_slides():
    """The titles of two are whole sentences, and the last word stands alone. One has none, and goes on with a list."""
    def body(name):
        return f"0 g /F 18 Tf 26 TL 0 -80 Td ({name} bring fish, and fish brings guests.) ' (Guests come for {name.lower()}, not for the fish.) '"
    slides = [f"BT /F 32 Tf 0 0 0.8 rg 60 460 Td ({name}) Tj {body(name)} ET" for name in ("Boats", "Nets", "Lamps", "Piers", "Hooks")]
    said = [("Masters should know by name all guests who come more than", "once, and should greet them on the pier."),
            ("Guests should know what a harbour costs in winter, when no", "boat comes in, and should give.")]
    slides += [f"BT /F 22 Tf 0.3 g 26 TL 60 490 Td {' '.join(f'({line}) {chr(39)}' for line in lines)} {body(lines[0][:6])} ET" for lines in said]
    items = " ".join(f"({n}. A master who has no {what} may ask for ours.) '" for n, what in enumerate(("boat", "net", "lamp"), 4))
    return [*slides, f"BT /F 22 Tf 30 TL 60 500 Td {items} ET", "BT /F 32 Tf 250 260 Td (Questions) Tj ET"]


def statutes(label):
    """Articles in the type of their text, and so is the title above them. One paragraph speaks of them."""
    texts = [f"{label(n)} {what} belong to the harbour, and its master lets them to all who ask him for one." for n, what in
             enumerate(("Boats", "Nets", "Lamps", "Piers", "Hooks", "Rafts"), 1)]
    texts[3:3] = ["Art. 2 and Art. 3 do not hold for guests."]
    pages = ["BT /F 11 Tf 14 TL 72 720 Td " + " ".join(f"({text[:60]}) ' ({text[60:]}) ' 0 -10 Td" for text in part) + " ET" for part in (texts[:4], texts[4:])]
    return ["BT /F 11 Tf 170 750 Td (Rules of the Harbour) Tj ET " + pages[0], pages[1]]


def bylaws():
    """Articles in the type of their text, and bold titles as large above some: one of them is the first, right below the name of all."""
    text = "(Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays, and then) ' (pays what the office asks for.) '"
    titles = {1: "Aims and Place", 3: "Boats and Rafts", 5: "Fees"}
    parts = [(f"/B 12 Tf 0 -24 Td ({titles[n]}) ' " if n in titles else "") + f"/F 12 Tf 0 -10 Td (Art. {n}) ' {text * 2}" for n in range(1, 7)]
    return [f"BT 14 TL 72 740 Td /B 24 Tf (Rules) ' /B 14 Tf 0 -14 Td (of the free community) ' /B 16 Tf 0 -6 Td (Old Harbour) ' {' '.join(parts)} ET"]


def menu():
    """Its name, and meals with their courses, each in a size of its own. A few dishes stand below the first course."""
    dishes = {"Upon Arrival": {"Drinks": "Tea Coffee Juice"}, "Lunch": {"Starter": "Soup Salad", "Dessert": "Cake Fruit"}, "Supper": {"Warm": "Fish Rice"}}
    meals = [f"/F 20 Tf 0 -16 Td ({meal}) ' " + " ".join(f"/F 15 Tf 0 -6 Td ({course}) ' /F 10 Tf " + " ".join(f"0 -6 Td ({dish}) '" for dish in names.split())
                                                       for course, names in courses.items()) for meal, courses in dishes.items()]
    served = "/F 10 Tf 0 -6 Td (All meals are served with bread, and with as much water from the harbour as our guests) ' (like to drink.) '"
    return [f"BT 14 TL 72 770 Td /F 40 Tf (Food) ' {meals[0]} {served} {' '.join(meals[1:])} ET"]


def lists_of_a_thesis():
    """Behind its contents comes the list of its figures, whose pages begin anew. The last entries of the contents are on pages with letters."""
    dots = ". " * 50
    contents = " ".join(f"({number} {name} {dots}{page}) '" for number, (name, page) in enumerate((("Boats", 4), ("Nets", 9), ("Lamps", 15), ("Papers", 21)), 1))
    figures = " ".join(f"(Figure {number} - {name} {dots}{page}) '" for number, (name, page) in enumerate((("A hull", 5), ("A sail", 6), ("A rope", 10), ("A wick", 16)), 1))
    return [f"BT 20 TL 72 740 Td /B 24 Tf (Table of Contents) ' /F 11 Tf 0 -14 Td {contents} (4.1 Paper for a Boat) ' (4.2 Paper for a Net) ' ET",
            f"BT 20 TL 72 740 Td /B 24 Tf (List of Figures) ' /F 11 Tf 0 -14 Td {figures} ET"]


def sentences_to_compare():
    """Examples, each of which has a sentence A and a sentence B in the type of the text."""
    text = "(Whoever comes to the harbour shows a paper with the name of a boat, and says how long it) ' (stays, and then pays what the office asks for.) '"
    shown = " ".join(f"40 0 Td ({first} A: the man went to the pier) ' (Sentence B: {b}) ' 60 0 Td (Label: {label}) ' -100 0 Td"
                     for first, b, label in (("e.g.: Sentence", "he bought a boat there", "next"), ("Sentence", "herrings are silver", "other")))
    return [f"BT /B 16 Tf 22 TL 72 740 Td (Reading) ' /F 11 Tf {text} {shown} {text * 2} ET"]


def code():
    """Articles with bold numbers, and one that has paragraphs with plain ones."""
    def said(what, by):
        return f"{what} by {by}, and the master of the harbour) Tj T* (lets them to all who ask him for one.) Tj 0 -24 Td"
    parts = [f"/B 11 Tf (Art. {n}) Tj /F 11 Tf ( {said(what, 'the council')}" for n, what in enumerate(("Boats are kept", "Nets are mended", "Lamps are lit", "Piers are built"), 1)]
    parts[2:2] = [f"(\\247 {n}. {said(what, 'those who use them')}" for n, what in enumerate(("Ropes are bought", "Hooks are cleaned", "Rafts are moved"), 1)]
    return [f"BT 14 TL 72 720 Td {' '.join(parts)} ET"]


def charter():
    """A dash stands between the numbers of its articles and their names. One of these rises above its number."""
    text = "(Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays, and then) ' (pays what the office asks for.) '"
    parts = [f"/B 12 Tf 0 -24 Td (Article {n} - ) ' /B {14 if n == 2 else 12} Tf ({name}) Tj /F 11 Tf 0 -10 Td {text} 0 -10 Td {text}"
             for n, name in enumerate(("Boats", "\\311clairs", "Nets", "Lamps", "Piers", "Hooks"), 1)]
    return [f"BT 14 TL 72 740 Td {' '.join(part)} ET" for part in (parts[:3], parts[3:])]


REMARK = "/F 11 Tf 0 -8 Td (Whoever comes to the harbour shows a paper with the name of a boat, and says how) ' (long it stays.) ' 0 -14 Td /B 11 Tf"


def regulation():
    """Chapters, of which some have parts, and more warnings that look like them."""
    warnings = " (Nobody may leave the pier at night without a lamp, and without the word of) ' (the master.) ' 0 -14 Td" * 3
    parts = [f"({title}) ' {'' if title[:2] in ('3.', '4.') and title[2] == ' ' else REMARK + warnings}" for title in
             ("1. Purpose", "2. Words", "3. Services", "3.1 Boats", "3.2 Nets", "4. Order", "4.1 Fees", "4.2 Lamps", "5. Appeals")]
    return ["BT /B 18 Tf 72 760 Td (Rules of the Harbour) Tj ET " + bold_lines(parts[:5]), bold_lines(parts[5:])]


def numbers_of_paragraphs(label):
    """Alone in the middle, in the type of their text. The third stands as close to a short one as the lines of that."""
    parts = [f"/F 11 Tf 220 0 Td ({label(n)}) ' -220 0 Td {REMARK}" for n in range(1, 9)]
    parts[2] = f"/F 11 Tf ({label(3)}) ' (Boats that stay for the winter show these papers:) ' 0 -8 Td (a. the name of the boat,) ' (b. the name of its master.) ' 0 -14 Td"
    return [bold_lines([f"(Chapter {n} {what}) '", *part]) for n, what, part in (("I", "Boats", parts[:4]), ("II", "Nets", parts[4:]))]


def schedules():
    """Hardly larger initials, and a remark between number and name. Above them are articles whose numbers stand close to hanging items."""
    item = "(a) the name of the boat, that of its master, and how long it stays in the harbour of our) ' 14 0 Td (town, with all who are on board.) ' -14 0 Td"
    articles = " ".join(f"214 0 Td (\\247 {n}.) ' -214 0 Td (Whoever comes to the harbour shows a paper with) ' ({item}" for n in range(1, 7))
    annexes = " ".join(f"214 0 Td /F 10 Tf ({number[0]}) Tj /F 9 Tf ({number[1:]} ) Tj /F 10 Tf (S) Tj /F 9 Tf (CHEDULE) Tj /F 10 Tf 4 -18 Td ([Section {n}]) Tj "
                       f"-8 -18 Td ({name}) Tj -210 -18 Td (First day of the year) Tj 0 -18 Td (Day of the fishers) Tj 0 -30 Td"
                       for n, (number, name) in enumerate((("FIRST", "OPEN DAYS"), ("SECOND", "FREE DAYS")), 3))
    return [f"BT 14 TL 72 740 Td /F 12 Tf {articles} ET", f"BT 14 TL 72 740 Td {annexes} ET"]


def sheet_to_fill_in():
    """No type has more lines than that of the titles, of which the second is grey."""
    fields = " ".join(f"/{'FBI'[n % 3]} {10 + n / 4} Tf ({name} by post) ' 0 -8 Td" for n, name in enumerate(("Name", "Street", "Town", "Boat", "Length", "Telephone")))
    return [f"BT 14 TL 190 760 Td /B 14 Tf (LIST OF THE SEASON : 2026 / 2027) ' 0.3 g 40 -12 Td (CLUB : HARBOUR) ' 0 g -158 -14 Td "
            f"/F 11 Tf (Fill in all fields in capitals, and bring the sheet to the office.) ' 0 -14 Td {fields} ET"]


def wide_titles():
    """As far apart as paragraphs, though the first leaves no room for the next word."""
    text = "/F 11 Tf (Whoever comes to the harbour shows a paper with the name of a boat, and says how long it) ' (stays.) ' 0 -8 Td"
    titles = (f"/B 11 Tf ({n}. The {what} of the Harbour in the Years of the Great Storm and After It \\(2020\\)) ' 0 -8 Td (Circumstances) ' 0 -8 Td {text}"
              for n, what in enumerate(("Boats", "Lamps", "Ropes"), 1))
    return ["BT 14 TL 72 740 Td " + " ".join(titles) + " ET"]


def linked_pages():
    """Below each title stand two links as a browser prints them: it draws no line through a letter that reaches below."""
    return [f"BT /B 14 Tf 72 750 Td ({name}) Tj 0 0 1 rg /F 11 Tf 14 TL 0 -16 Td (Method) ' (Pages on {name.lower()}) ' 0 g 0 -14 Td {REMARK} ET "
            "0 0 1 RG 72 718.5 m 107 718.5 l S" for name in ("Boats", "Nets", "Lamps", "Piers")]


def price_lists(number, date):
    """Three pages with nothing but a table below the title, which each of them has."""
    rows = "".join(f"BT /F 10 Tf 76 {686 - 20 * row} Td ({name}) Tj 160 0 Td ({7 + 3 * row}) Tj 120 0 Td ({17 + 5 * row}) Tj ET "
                   for row, name in enumerate(("Boats", "Nets", "Lamps", "Piers", "Hooks")))
    rules = "".join(f"72 {700 - 20 * row} m 440 {700 - 20 * row} l S " for row in range(6)) + "".join(f"{x} 700 m {x} 600 l S " for x in (72, 230, 350, 440))
    return [f"BT /B 14 Tf 72 740 Td (PRICES OF THE HARBOUR) Tj 0 -18 Td ({date}) Tj ET BT /F 8 Tf 400 740 Td ({number(n)}) Tj ET {rows}{rules}" for n in (1, 2, 3)]


def council_report():
    """Its title has blanks between the letters, and one of the others is a sentence."""
    titles = f"{REMARK} (Fees) ' {REMARK} (Boats) ' {REMARK} (The harbour stays open in the winter.) ' {REMARK} (Nets) ' {REMARK}"
    return [f"BT /B 11 Tf 14 TL 272 720 Td (R E P O R T) ' -200 -10 Td {titles} ET"]


def bold_lines(parts):
    return f"BT 14 TL 72 740 Td /B 11 Tf {' '.join(parts)} ET"


def setup_guide():
    """Below each title stands a line that ends in bold type, a text that stresses most of its words, and a command."""
    text = "(The master of the harbour sees to it that each of the boats has) ' (a lamp and a net, and that nobody leaves the pier at night.) '"
    parts = ((f"{name}", f"Simple and short {name.lower()}", command) for name, command in
             (("Boats", "# boats start"), ("Nets", "# nets mend all"), ("Lamps", "/usr/bin/lamps on")))
    return ["BT 14 TL 72 720 Td " + " ".join(
        f"/B 14 Tf 0 -14 Td ({name}) ' /F 11 Tf {text} 0 -8 Td T* ({line[:7]}) Tj /B 11 Tf ({line[7:]}) Tj /F 11 Tf 0 -4 Td {text} "
        f"0 -14 Td (Run by ) ' /B 11 Tf (the Trust of the {name}) Tj /F 11 Tf ( on pier four) Tj /B 11 Tf (under the number 1135) ' /F 11 Tf 0 -14 Td {text} "
        f"/C 11 Tf 0 -8 Td ({command}) ' /F 11 Tf 0 -4 Td {text}" for name, line, command in parts) + " ET"]


def examples():
    """Each page has a number in bold above what it shows, and a table. A blank moves some from the middle. The pages were shrunk to fit."""
    pages = []
    for n, scale in enumerate((1, 0.96, 1.04, 0.94, 0.82, 1.02), 1):
        rows = "".join(f"BT /F 9 Tf 180 {600 - 16 * row} Td ({row * 1000}) Tj 120 0 Td ({row * n}) Tj 120 0 Td ({row + n}) Tj ET\n" for row in range(1, 9))
        rules = "".join(f"170 {595 - 16 * row} m 500 {595 - 16 * row} l S\n" for row in range(9)) + "".join(f"{x} 595 m {x} 467 l S\n" for x in (170, 290, 410, 500))
        pages.append(f"{scale} 0 0 {scale} 0 0 cm BT /B 12.8 Tf 302 660 Td (EXAMPLE {n}) Tj /F 12.8 Tf {-26 + 3 * (n % 2)} -20 Td (Boat with a crew of {n + 1}) Tj ET\n{rows}{rules}")
    return pages


def in_capitals():
    """Titles in capitals stand right above others of their type, and once below one."""
    text = "/F 11 Tf 0 -6 Td (Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) ' 0 -14 Td"
    names = [["Notes by Anna Lee", "BOATS", "Costs"], ["Crews"], ["NETS", "Ropes"], ["Hooks"], ["LAMPS", "Oil"], ["Wicks"]]
    return f"BT 14 TL 72 740 Td {' '.join('/B 11 Tf ' + ' 0 -14 Td '.join(f'({name}) {chr(39)}' for name in group) + text for group in names)} ET"


def counted_titles(names):
    """In bold, each above a text."""
    text = "/F 11 Tf (Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) ' 0 -12 Td"
    return f"BT 14 TL 72 740 Td {' '.join(f'/B 12 Tf ({name}) {chr(39)} {text}' for name in names)} ET"


def appendices():
    """Letters stand apart from their titles, of which the first has no text."""
    text = "(Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) '"
    return " ".join(f"BT /B 18 Tf 72 {y} Td ({letter}) Tj 30 0 Td ({name}) Tj /F 11 Tf 14 TL -30 0 Td {below} ET"
                    for y, letter, name, below in ((740, "A", "Boats", ""), (694, "B", "Nets", text), (634, "C", "Ropes", text)))


def entries():
    """Some entries of a programme, and some definitions, stand alone on their lines, in bold."""
    said = "tells who comes to the harbour with a paper, and how) ' (long each of the boats may stay."
    talks = ["9h30 Opening", f"10h Anna Lee {said}", f"10h45 Ben Miller {said}", f"11h30 Carla Hall {said}", "12h15 Closing"]
    words = ["Definition 1.1 (Boats)", f"Definition 1.2 (Nets) This {said}", f"Definition 1.3 (Ropes) This {said}", f"Definition 1.4 (Lamps) This {said}"]
    lines = " ".join(f"0 -8 Td /{'F' if said in line else 'B'} 11 Tf ({line}) '" for line in talks + words)
    return f"BT /B 18 Tf 14 TL 72 740 Td (Programme) ' {lines} ET"


def planned():
    """A course whose first page lists twice what its parts are about."""
    weeks = [f"Week {i + 1}: {name}" for i, name in enumerate(("Boats", "Nets", "Ropes", "Lamps"))]
    text = "(Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) '"
    plan = " ".join(f"({week}{more}) ' 0 -8 Td" for more in ("", " and a pencil") for week in weeks)
    parts = " ".join(f"/B 15 Tf 0 -12 Td ({week}) ' /F 11 Tf {text}" for week in weeks)
    return f"BT /F 11 Tf 14 TL 72 740 Td {text} 0 -8 Td {plan} {parts} ET", weeks


def sessions():
    """What is said of each session stands above its talks, which are blue, in a grey that is read as black."""
    page = "BT /B 18 Tf 72 740 Td (Programme) Tj ET\n"
    for i, chair in enumerate(("Anna Lee", "Ben Miller", "Carla Hall")):
        top = 690 - 170 * i
        page += f"BT /F 12 Tf 0.07 g 72 {top} Td (Session chair: {chair}) Tj ET\n"
        for row, talk in enumerate(("Boats in Winter", "Nets and Ropes", "Lamps on Piers", "Hooks for All")):
            page += f"BT /F 11 Tf 0.1 0.3 0.56 rg 72 {top - 30 - 24 * row} Td ({9 + row}.30) Tj 80 0 Td (Dora Berg) Tj 120 0 Td ({talk}) Tj ET\n"
    return page


def sizes():
    """Bold names with a number, each above a table; the first table is long."""
    y, page = 740, ""
    for size, rows in ((1, 12), (2, 3), (4, 3), (14, 2)):
        page += f"BT /B 11.5 Tf 72 {y} Td (Size {size} Feet) Tj ET\n"
        top = y - 8
        for row in range(rows):
            page += f"BT /F 11 Tf 76 {top - 13 - 18 * row} Td (Boat {row + size}) Tj 150 0 Td (from {row} to {size * 25}) Tj ET\n"
        page += "".join(f"72 {top - 18 * row} m 372 {top - 18 * row} l S\n" for row in range(rows + 1))
        page += "".join(f"{x} {top} m {x} {top - 18 * rows} l S\n" for x in (72, 222, 372))
        y = top - 18 * rows - 30
    return f"{page}BT /F 11 Tf 72 {y} Td (The mayor measures all of them when winter is over.) Tj ET"


def visits():
    """Twelve questions in bold, one of them longer than most sentences."""
    text = "/F 11 Tf (Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) ' 0 -10 Td"
    asked = [f"May {who} come on board" for who in "dogs cats guests pilots cooks tailors painters singers nurses judges clerks".split()]
    asked.insert(5, "May a guest who has no paper and knows nobody on the boat stay there until noon?")
    return [f"BT 14 TL 72 740 Td {' '.join(f'/B 11 Tf ({title}) {chr(39)} {text}' for title in asked)} ET"]


def letter():
    """All in bold but for its last lines."""
    bold = "(The harbour will be closed from the first of May until somebody has mended the pier, ) ' (and nobody can say when that will be.) ' 0 -14 Td"
    return f"BT 14 TL 72 700 Td /B 11 Tf {bold * 5} (Anna Lee, Harbour Master) ' /F 11 Tf (Pier Road 5 is open on all days of the week but Sunday, and closed at noon.) ' ET"


def letterhead():
    """Its lines are larger than the title below it. Above a title stands a notice of two sentences, in large letters, too.
    Another title has a number, and a telephone's in its text."""
    head = " ".join(f"/B {size} Tf ({line}) '" for size, line in ((28, "HARBOUR BOATS LTD"), (22, "3 Pier Road"), (18, "Old Town 3051 Harbour"),
                                                                  (11, "TEL: 00357 25 384427")))
    text = "/F 11 Tf (Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) ' 0 -10 Td"
    notice = "/B 13 Tf (Please bring all boats that are named in this form. We cannot mend) ' (them before they are here.) ' 0 -10 Td"
    hours = "/B 13 Tf (24-hour Repairs) ' /F 11 Tf (Call us on 0800 123 4567 when the harbour is closed, and we come.) '"
    return f"BT 26 TL 72 760 Td {head} /B 16 Tf 0 -10 Td (Repairs) ' 14 TL 0 -10 Td {text} {notice} /B 13 Tf (Fees) ' {text} {text} {hours} ET"


def pictures():
    """Each has its name below it, in the middle of the column and in the size of the text."""
    long = "(Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) '"
    text = f"/F 11 Tf {long} (It pays for each day.) ' {long} ET\n"
    page = ""
    for top, name in ((740, "Boats at the old pier"), (500, "Nets that dry in the sun"), (260, "Lamps on a winter day")):
        lines = "".join(f"{206 + 40 * n} {top - 130} m 306 {top - 50} l {246 + 30 * n} {top - 100} l S\n" for n in range(6))
        page += f"BT 14 TL 72 {top} Td {text}{lines}BT /I 11 Tf {312 - 2.3 * len(name)} {top - 150} Td ({name}) Tj ET BT 14 TL 72 {top - 160} Td {text}"
    return page


def single_titles():
    """An advertisement whose title is a sentence, two sheets that begin with the same title, and rules for a page of the
    web, which its title names, and a line below them, too."""
    text = "/F 11 Tf (Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) ' " * 3
    title = "(The best boats for rivers) ' (and lakes may now) ' (be bought) ' (in our harbour.) '"
    sheets = [f"BT 14 TL 72 740 Td /B 14 Tf (Boats for Sale) ' 0 -14 Td {text} /B 11 Tf 0 -14 Td ({name}) ' {text} ET" for name in ("Ferries", "Rafts")]
    page = "www.harbour.example"
    rules = f"BT 14 TL 72 740 Td /B 18 Tf (Rules for the use of {page}) ' 0 -14 Td {text} /B 14 Tf 0 -14 Td (Boats) ' {text} /B 18 Tf 0 -20 Td (There is more of this at {page}) ' 0 -14 Td {text} ET"
    return [[f"BT 30 TL 72 740 Td /F 26 Tf {title} 14 TL 0 -30 Td {text} 0 -14 Td {text} ET"], sheets, [rules]]


def bill():
    """Who sends it and who pays it stand above their addresses, of which some lines are large, too."""
    text = "/F 9 Tf (Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) '" * 3
    return (f"BT 14 TL 72 760 Td /B 18 Tf (Harbour Boats) ' /F 9 Tf (3 Pier Road) ' (3051 OLD TOWN) ' ET BT /B 26 Tf 300 700 Td (INVOICE) Tj ET "
            f"BT 14 TL 360 660 Td /B 13 Tf (ANNA LEE) ' /F 12 Tf (Box 532) ' /F 9 Tf (93619 NEW TOWN) ' ET BT 14 TL 72 560 Td {text} ET")


def complaint():
    """The names and the countries in its addresses are set in capitals."""
    addresses = ((650, ("ANNA LEE", "Harbour Boats", "5000 Pier Drive", "Old Town, Virginia", "USA")), (560, ("B. MILLER", "22 Mill Road", "New Town, Quebec", "CANADA")))
    lines = "".join(f"BT /F 12 Tf 14 TL 72 {y} Td {' '.join(f'({line}) {chr(39)}' for line in block)} ET " for y, block in addresses)
    text = "(I was told that your boats come to our pier at night, and that their lamps are not lit.) ' (We ask you to light them.) ' 0 -14 Td " * 3
    return f"BT /F 12 Tf 450 700 Td (May 25, 2013) Tj ET {lines} BT /F 12 Tf 14 TL 72 480 Td (Dear Anna,) ' 0 -14 Td {text} (Yours,) ' ET"


def presented_paper():
    """The cover has a title above the authors, where the paper was read, and who paid for it. The college is named as large."""
    return ("BT /F 24 Tf 120 620 Td (Old Town College) Tj /B 24 Tf 0 -120 Td (How Boats Find Their Harbour) Tj /B 14 Tf 0 -26 Td (Anna Lee, Old Town College; Ben Miller, Pier Works) Tj "
            "/F 12 Tf 0 -20 Td (https://harbour.example/papers/boats) Tj /B 18 Tf 22 TL 0 -100 Td (This paper was read at the) ' (Ninth Meeting of Harbour Masters.) ' "
            "/B 14 Tf 17 TL 150 -120 Td (The meeting was paid) ' (for by the old town.) ' ET")


def notices():
    """Below a month and a title stand dates in bold, and below another title a text whose last words are bold."""
    dates = " ".join(f"0 -14 Td (June {day}: {who} tells of the boats)'" for day, who in ((4, "Anna"), (11, "Ben"), (18, "Carla"), (25, "Dora")))
    text = "(Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) '"
    return f"BT 14 TL 72 740 Td /B 12 Tf (June 2026) ' 0 -14 Td (Evenings) ' /B 11 Tf {dates} /B 12 Tf 0 -14 Td (Visits) ' /F 11 Tf {text} /B 11 Tf (Dogs are allowed) ' /F 11 Tf 0 -40 Td {text} {text} /B 11 Tf 0 -30 Td (SECTION III) ' (Fees and Dues) ' /F 11 Tf 0 -20 Td {text} {text} ET"


def cover_in_two_lines():
    """The first is but a name, in capitals."""
    return ("BT /B 17 Tf 270 560 Td (HARBOUR:) Tj -70 -22 Td (A framework for quiet boats) Tj /F 11 Tf 65 -40 Td (Anna Lee) Tj "
            "0 -24 Td (Ben Hall) Tj ET")


def cover():
    """Its author and month stand in one type above a text in small letters, and the number of the issue in red."""
    text = "(Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) '"
    return f"BT 14 TL 250 730 Td /F 17 Tf 0.8 0 0 rg (Volume 4, Issue 2, 2026-06-04) ' 0 g 0 -24 Td (Harbour Tales) ' /F 13 Tf 20 -24 Td (Anna Lee) ' 0 -24 Td (June 2026) ' /F 9 Tf -198 -24 Td {text * 3} ET"


def titles_of_lines():
    """Titles whose lines stand so far apart that each is a paragraph, with one that has a subtitle."""
    text = "/F 11 Tf 0 -20 Td (Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) Tj"
    titles = [[(18, "General Rules"), (18, "&"), (18, "Dues")], [(18, "Pier Built"), (18, "2005")], [(18, "Standard 7-"), (16, "2011")],
              [(22, "Boats"), (16, "A Guide for Guests")]]
    lines = " ".join(" ".join(f"/B {size} Tf 0 -30 Td ({line}) Tj" for size, line in title) + f" {text} 0 -30 Td" for title in titles)
    return f"BT 72 760 Td {lines} ET"


def tale(owner):
    """Below its title stand an author and an owner, and above the texts chapters that count, in italics of the same size, and steps to count."""
    text = "(Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) ' " * 4
    parts = " ".join(f"/I 11 Tf 0 -14 Td (Chapter {n} : {name}) ' /F 11 Tf 0 -8 Td {text}" for n, name in enumerate(("The Reef", "Pros and Cons", "As Master Wishes"), 1))
    parts += " ".join(f" /I 11 Tf 0 -14 Td ({row}) ' /F 11 Tf 0 -8 Td {text}" for row in ("Line 21 minus line 22", "Line 20 minus line 24"))
    return (f"BT 14 TL 72 740 Td /B 24 Tf (Harbour Tales) ' /B 17 Tf 0 -24 Td (Anna Lee) ' /B 12 Tf 0 -14 Td ({owner}) ' /F 11 Tf 0 -24 Td {text} {parts} ET")


WARES = "Boats Nets Ropes Lamps Masts Sails Hooks Oars Buoys Flags Salt Ice Tar Paint Nails Maps".split()


def accounts():
    """Bold titles, with their parts in italics of the same size. One in small print stands over the middle of its text."""
    text = "/F 11 Tf 0 -4 Td (Whoever comes to the harbour shows a paper with the name of a boat, and says how) ' (long it stays.) '"
    small = ["Whoever comes to the harbour shows a paper with the name of a boat, and says how it",
             "will be kept from the storms of the winter, and for how long it stays at the pier."]
    summary = f"BT /B 9 Tf 288 700 Td (Summary) Tj /F 9 Tf 11 TL -156 -4 Td ({small[0]}) ' ({small[1]}) ' ET"
    part = f"/I 11 Tf 0 -8 Td (What they cost) ' {text}"
    titles = [f"/B 11 Tf 0 -12 Td ({name}) ' {text} {part if n % 4 == 0 else ''}" for n, name in enumerate(WARES)]
    return [f"BT /B 18 Tf 72 740 Td (The Harbour in Winter) Tj ET {summary} BT 14 TL 72 670 Td {' '.join(titles[:8])} ET",
            f"BT 14 TL 72 740 Td {' '.join(titles[8:])} ET"]


def trials():
    """Bold titles, of which two have a colon and a table below them, and one begins with the name of a function. The last stands below the winners."""
    text = "/F 11 Tf (Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) '"
    page = f"BT 14 TL 72 740 Td /B 11 Tf (Costs) ' {text} 0 -14 Td /B 11 Tf (Results) ' {text} 0 -14 Td /B 11 Tf (onLoad instead of onDraw) ' {text} ET\n"
    for top, name in ((600, "Pier Test 1: No Load"), (480, "Pier Test 2: Ten Boats")):
        page += f"BT /B 11 Tf 72 {top + 8} Td ({name}) Tj ET\n"
        page += "".join(f"BT /F 11 Tf 76 {top - 13 - 18 * row} Td (Boat {row}) Tj 150 0 Td ({row * 7} tons) Tj ET\n" for row in range(4))
        page += "".join(f"72 {top - 18 * row} m 372 {top - 18 * row} l S\n" for row in range(5))
        page += "".join(f"{x} {top} m {x} {top - 72} l S\n" for x in (72, 222, 372))
    winners = "/F 12 Tf 0 -20 Td (Second Prize: Ropes of Straw, by Anna Lee) ' 0 -6 Td (First Prize: The Old Pier, by Ben Hall) '"
    return f"{page}BT 14 TL 72 370 Td /B 11 Tf (Outlook) ' {text} {winners} /B 11 Tf 0 -14 Td (First Prize: \"The Old Pier\") ' {text} ET"


def opening_hours():
    """A title above a table, in the bold type that most of the text has in another colour."""
    text = "0.3 g (Whoever comes to the harbour shows a paper with the name of a boat,) ' (and says how long it stays.) ' 0 g 0 -14 Td " * 4
    rows = "".join(f"BT /F 9 Tf 76 {487 - 18 * row} Td (Boat {row}) Tj 150 0 Td (at {row + 7} in the morning) Tj ET\n" for row in range(4))
    rules = "".join(f"72 {500 - 18 * row} m 372 {500 - 18 * row} l S\n" for row in range(5)) + "".join(f"{x} 500 m {x} 428 l S\n" for x in (72, 222, 372))
    return f"BT 14 TL 72 740 Td /B 18 Tf (Harbour Notes) ' /B 11 Tf 0 -14 Td {text} ET BT /B 11 Tf 72 512 Td (Who Leaves When) Tj ET {rows}{rules} BT 14 TL 72 400 Td /B 11 Tf {text} ET"


def under(lines, below):
    """Bold lines in the middle, below a date at the right, and above a text no smaller."""
    title = " ".join(f"1 0 0 1 {306 - 3.2 * len(line)} {700 - 14 * n} Tm ({line}) Tj" for n, line in enumerate(lines))
    return f"BT /F 11 Tf 1 0 0 1 470 740 Tm (May 2026) Tj /B 11 Tf {title} /F 11 Tf 14 TL 1 0 0 1 72 600 Tm {below} ET"


def thesis():
    """Its titles are larger than the text, and nothing else; the least are not even that. All stand in its contents, but for
    the bold one at its end. The title of the contents is the largest, and heads no chapter."""
    text = "/F 11 Tf (Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) ' "
    parts = (("Start", ("The Problem", "Aims", "-Words", "-Signs")), ("Methods", ("Ethics", "Boats", "Nets")), ("Results", ("Size", "Price")),
             ("Discussion", ()), ("Outlook", ()), ("Appendix", ("Methods", "-Codes")))
    pages, entries = [], ""
    for number, (name, sections) in enumerate(parts, 2):
        content, entry = f"/F 14 Tf ({name}) ' ", f"{{}} {'. ' * 60}{number}"
        entries += f"({entry.format(name)}) ' "
        for section in sections:
            least = section.startswith("-")
            content += f"/F {11 if least else 12} Tf 0 -14 Td ({section.strip('-')}) ' 0 -6 Td {text * 4}"
            entries += f"{24 if least else 12} 0 Td ({entry.format(section.strip('-'))}) ' {-24 if least else -12} 0 Td "
        pages.append(f"BT 14 TL 72 740 Td {content}{'' if sections else text * 5} ET BT /F 9 Tf 300 40 Td ({number}) Tj ET")
    pages[-1] = pages[-1].replace(" ET", f" /B 12 Tf 0 -14 Td (Thanks) ' {text * 4} ET", 1)
    return [f"BT 16 TL 72 740 Td /F 20 Tf (Contents) ' /F 11 Tf {entries} ET BT /F 9 Tf 300 40 Td (1) Tj ET", *pages]


def law():
    """Its sections have titles on the first lines of their texts, as the steps in its annex have. What ends a title may be set plain."""
    text = "(Whoever comes to the harbour shows a paper with the name of a boat, and says how) ' (long it stays.) '"
    pages = ["BT 14 TL 72 740 Td /B 18 Tf (Harbour Act) ' /F 14 Tf 0 -20 Td (CHAPTER I) '"]
    for number, name in enumerate(("Short title.", "Boats and rafts.", "Fees.", "Lamps on boats that stay in the outer harbour."), 1):
        if number == 3: pages.append("BT 14 TL 72 740 Td /F 14 Tf (CHAPTER II) '")
        title = f"/B 11 Tf 0 -20 Td ({number}. {name} ) Tj /F 11 Tf" if number % 2 else f"/B 11 Tf 0 -20 Td ({number}. {name[:-1]}) Tj /F 11 Tf (.- ) Tj"
        pages[-1] += f" {title} (This holds for all.) Tj 0 -8 Td {text}"
    steps = " ".join(f"/B 11 Tf 0 -8 Td ({n}. {name} ) Tj /F 11 Tf (Do this before you come to the pier.) Tj 0 -14 Td" for n, name in enumerate(("Call us.", "Wait.", "Land."), 1))
    return [f"{page} ET" for page in (*pages, f"BT 14 TL 72 740 Td /F 14 Tf (ANNEX) ' {steps}")]


def in_parts(name, *parts):
    """A law whose parts and sections have bold titles of one size."""
    text = "/F 11 Tf (Whoever comes to the harbour shows a paper with the name of a boat, and says how) ' (long it stays.) ' 0 -12 Td "
    titles = "".join(f"/B 12 Tf ({title}) ' {text if title[0].isdigit() else ''}" for part in parts for title in part)
    return [f"BT 14 TL 72 740 Td /B 20 Tf ({name}) ' 0 -20 Td {titles} ET"]


def in_columns():
    """With a bold title amid the text of the second."""
    text = "(The council reviews each plan for) ' (our winter, and tells the districts) ' (what it costs and who pays for it.) ' 0 -14 Td "
    return f"BT /F 11 Tf 14 TL 72 700 Td {text * 8} ET BT /F 11 Tf 14 TL 320 700 Td {text * 3} /B 11.5 Tf (Lost Nets) ' /F 11 Tf {text * 4} ET"


def signed_column():
    """A name in bold ends the first column."""
    text = "(The council reviews each plan for) ' (our winter, and tells the districts) ' (what it costs and who pays for it.) ' 0 -14 Td "
    return f"BT /F 11 Tf 14 TL 72 700 Td {text * 3} /B 13 Tf (Anna Lee, Master) ' ET BT /F 11 Tf 14 TL 320 700 Td {text * 6} ET"


def newsletter():
    """The text of a title at the foot of the first column stands at the head of the second."""
    text = "/F 11 Tf (The council reviews each plan for) ' (our winter, and tells the districts) ' (what it costs and who pays for it.) ' 0 -14 Td"
    return (f"BT 14 TL 72 700 Td /B 13 Tf (New Nets) ' {text} /B 13 Tf (Old Boats) ' ET "
            f"BT 14 TL 320 714 Td {text} /B 13 Tf (Lost Lamps) ' {text} ET")


def play():
    """Who speaks is named in bold above the words, and on each page at the same place, the last."""
    speeches = " ".join(f"/B 11 Tf ({name}) ' /F 11 Tf (I see a boat that comes to our harbour.) ' 0 -8 Td" for name in ("ANNA", "BEN") * 4)
    return [f"BT 14 TL 72 740 Td /F 11 Tf ({words}) ' 0 -8 Td {speeches} /B 11 Tf (ANNA) ' ET"
            for words in ("It is night.", "What does it bring to us?", "Nobody knows that.", "Who is on board?", "Let us go and see.")]


def letter_with_prices():
    """A letter, and in smaller type tables that have most of its words."""
    def prices(top):
        rows = ((what, 3 + 7 * i % 40, top - 11 * i) for i, what in enumerate("ropes lamps nets anchors buoys paddles sails tents".split() * 3))
        return " ".join(f"BT /F 8 Tf 72 {y} Td (Strong {what} for boats of all kinds) Tj 330 0 Td ({price}.50) Tj ET" for what, price, y in rows)
    letter = "(Dear Mrs Lee,) ' 0 -8 Td (thank you for your letter. We are glad to send you our offer for the summer, which holds until) ' (the end of May. All prices are in pounds.) ' 0 -8 Td (Our prices for the summer:) '"
    end = ("(Payment within 30 days without deduction) ' 0 -8 Td (Please ring us if you need more than ten pieces of a kind, as we then have to order them first) ' "
           "(from the maker, which takes two weeks.) ' 0 -8 Td (With kind regards) ' 0 -20 Td (Ben Miller) '")
    return [f"BT /F 11 Tf 14 TL 72 740 Td {letter} ET {prices(640)} BT /F 11 Tf 14 TL 72 360 Td (Our prices from June on:) ' ET {prices(325)}",
            f"BT /F 11 Tf 14 TL 72 740 Td (What else we have in stock:) ' ET {prices(705)} BT /F 11 Tf 14 TL 72 400 Td {end} ET"]


def advertisements():
    """Their lines end in the numbers of telephones, as those of an index do in pages."""
    sold = [(f"{thing} near the pier.", f"Call 055 {n}1 {n}2 {n}3") for n, thing in enumerate(("Boat", "Nets", "Lamps", "Ropes", "Sails", "Tents"), 2)]
    lines = " ".join(f"(Old {what}) ' ({call}) ' 0 -8 Td" for what, call in sold)
    columns = (f"BT 14 TL {left} 680 Td /B 11 Tf ({name}) ' /F 10 Tf {lines} ET" for left, name in ((72, "For Sale"), (240, "Wanted"), (408, "Lost")))
    return f"BT /B 22 Tf 72 720 Td (Harbour Notes) Tj ET {' '.join(columns)}"


def posts():
    """What somebody did, in bold on two lines, with its date at the right of the first, and a text below."""
    post = "/B 11 Tf ({}) Tj /F 11 Tf 380 0 Td ({}) Tj /B 11 Tf -380 0 Td ({}) ' /F 11 Tf 0 -8 Td (Looks after the boats of the town and the people who know where they are, in summer and winter.) ' 0 -30 Td "
    return "BT 14 TL 72 700 Td " + "".join(post.format(*one) for one in (
        ("Head of the Harbour for Ferries, Old Boats", "2015 - today", "and Lighthouses"), ("Assistant at the Pier of the County, Office", "2009 - 2015", "of the master"),
        ("Trainee in the Museum of Nets, Ropes and", "2007 - 2009", "all other gear"))) + "ET"


def career():
    """The names of its sections stand in the margin, each beside the first title of its section."""
    entry = "/B 16 Tf ({0}) Tj /F 10 Tf 0 -16 Td (Some years with the boats and nets of the {0}, and with all who know) Tj 0 -13 Td (where they are.) Tj 0 -36 Td "
    sections = {"Work": ("Fish Market", "Old Pier"), "School": ("Harbour College", "Lake School"), "Prizes": ("Golden Herring",), "Courses": ("Knots and Ropes", "First Aid")}
    return "BT 200 730 Td /B 26 Tf (Anna Lee) Tj /F 10 Tf 0 -20 Td (Knows all about boats, and sells what they bring in at night.) Tj 0 -50 Td " + "".join(f"/F 20 Tf -130 0 Td ({name}) Tj 130 0 Td " + "".join(map(entry.format, titles)) for name, titles in sections.items()) + "ET"


def people():
    """Below each name stands in italics what somebody does."""
    cards = (("Ann Miller", "Head of office"), ("Bob Stone", "Master of the pier"), ("Carl Reed", "Gardener"), ("Dora Hill", "Captain"))
    text = "(Knows all about boats, and sells what they bring in at night to all who come to the pier early.) ' 0 -20 Td"
    return "BT 16 TL 72 740 Td /B 22 Tf (People) ' 0 -20 Td " + "".join(f"/B 11 Tf ({name}) ' /I 10 Tf ({role}) ' /F 10 Tf {text} " for name, role in cards) + "ET"


def over_the_page():
    """A large line that goes on on the next page, and a name far above a title."""
    first, second = chapters(2)
    return [first + "\nBT /F 16 Tf 90 60 Td (- a letter to the owners of the boats that may leave the) Tj ET",
            "BT /F 16 Tf 120 740 Td (harbour in the spring) Tj 0 -60 Td (Baker S.) Tj /B 22 Tf 0 -40 Td (Offices) Tj ET\n" + second]


def achievements():
    """Large numbers, each with its label below it."""
    labels = {42: "Harbours", 315: "Boats", 17: "Lighthouses"}
    return "BT 72 700 Td" + "".join(f" /F 60 Tf 0 -90 Td ({n}) Tj /F 18 Tf 0 -30 Td ({label}) Tj" for n, label in labels.items()) + " ET"


def keys():
    """Names in colour, as in the key to a chart. A remark follows the last of each."""
    names = ("Nets", "Boats", "Harbours", "Lighthouses", "Ferries")
    key = "1 0 0 rg " + " ".join(f"0 -8 Td ({name}) '" for name in names) + " 0 g 0 -8 Td (Whoever comes to the harbour shows a paper with) ' (the name of a boat.) '"
    return f"BT /F 11 Tf 14 TL 72 700 Td {key} 0 -60 Td {key} ET"


def pledges():
    """Larger titles on the first lines of their texts, which have joined letters, and one on a line of its own. No title looks like the blue words."""
    text = "0 g /F 11 Tf ({} boats of the harbour get what they need for the winter,) Tj 0 -14 Td (and their owners pay for it \\256rst.) Tj 0 -24 Td"
    begin = "/B 12 Tf {} rg ({} ) Tj " + text
    red, blue = "0.6 0 0.4", "0 0 0.8"
    begins = [(red, "TAKE A BOAT", "All"), (red, "NETS FOR ALL", "Most"), (blue, "On Sunday", "Ten"), (red, "LAMPS AND OIL", "Some"), (blue, "Old", "Few")]
    return ("BT 72 700 Td /B 22 Tf (Harbour Pledges) Tj 0 -30 Td " + " ".join(begin.format(*one) for one in begins) +
            f" /B 12 Tf {red} rg (ROPES AND SAILS FOR ALL WHO COME TO THE HARBOUR) Tj 0 -14 Td {text.format('No')} ET")


def sheet_of_goods():
    """Bold titles with hardly any text, of which one begins with a small letter."""
    about = {"Name": "anti-fouling paint", "Number": "YK 204", "Use": "Keeps weeds off boats that stay in the water.", "Colour": "Dark red"}
    return "BT 14 TL 72 700 Td /B 22 Tf (Paint for Boats) Tj 0 -30 Td " + " ".join(f"/B 11 Tf ({name}) ' /F 11 Tf ({words}) ' 0 -12 Td" for name, words in about.items()) + " ET"


def leaflet(size, above=""):
    """The outer and the inner side of a sheet that is folded into three. The last panel of the first has its title in this size."""
    text = " ".join(f"({line}) '" for line in ("We meet at the old pier and walk", "along the water to the first lamp,", "where the boats come in at night."))
    panel = lambda left, top, name, size: f"BT 13 TL {left} {top} Td /B {size} Tf ({name}) Tj /F 11 Tf 0 -6 Td {text} ET\n"
    above = f"BT /F 11 Tf 13 TL 600 540 Td ({above}) Tj ET\n" if above else ""
    outer = panel(40, 540, "Partners", 16) + panel(320, 540, "Contact", 16) + above + panel(600, 500, "Harbour Walks", size)
    return [outer, "".join(panel(left, 540, name, 16) for left, name in ((40, "Sundays"), (320, "Boats"), (600, "Fees")))]


def elements(host, document, place):
    """[depth, type, text] of each element of the tagged document; the text is all below it."""
    result = place / "tagged.pdf"
    subprocess.run([host, "tag", document, "-o", result, "--force"], capture_output=True, check=True)
    lines = subprocess.run(["pdfinfo", "-struct-text", result], capture_output=True, text=True, check=True).stdout
    found, above = [], []
    for indent, tag, words in re.findall(r'^( *)(?:(\w+)|"([^"]*)")', lines, re.M):
        del above[len(indent) // 2:]
        if tag:
            found.append([len(above), tag, ""])
            above.append(found[-1])
        for element in above:
            element[2] += words
    return found


def numbered_headings(found):
    """(depth below the first, type, number) of the headings that open a section."""
    headings = [(depth, tag, re.match(r"[\d.]+", text)[0]) for (_, before, _), (depth, tag, text) in zip(found, found[1:])
                if before in ("Part", "Sect") and re.fullmatch(r"H\d", tag) and re.match(r"\d", text)]
    return [(depth - headings[0][0], tag, number) for depth, tag, number in headings]


def main():
    host, folder = sys.argv[1], pathlib.Path(sys.argv[2])
    with tempfile.TemporaryDirectory() as name:
        place = pathlib.Path(name)
        report = elements(host, folder / "report.pdf", place)
        (place / "chapters.pdf").write_text(pdf(chapters(12)))
        book = elements(host, place / "chapters.pdf", place)
        (place / "small.pdf").write_text(pdf([in_small_capitals(page) for page in chapters(4)]))
        small = elements(host, place / "small.pdf", place)
        (place / "leads.pdf").write_text(pdf([with_small_headings(page) for page in chapters(4)]))
        leads = [text.strip() for _, tag, text in elements(host, place / "leads.pdf", place) if re.fullmatch(r"H\d", tag)]
        # Bold by their drawing: the letters of the text, stroked in their own colour.
        stroked = [re.sub(r"/B (\d+) Tf", r"2 Tr 0.3 w /F \1 Tf", page.replace("/F 11 Tf", "0 Tr /F 11 Tf"))
                   for page in map(with_small_headings, chapters(4))]
        (place / "stroked.pdf").write_text(pdf(stroked))
        drawn = [text.strip() for _, tag, text in elements(host, place / "stroked.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "numbered.pdf").write_text(pdf([*map(with_small_headings, chapters(4))], bold=nameless_font(11)))
        numbered = [text.strip() for _, tag, text in elements(host, place / "numbered.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "regular.pdf").write_text(pdf([*map(with_small_headings, chapters(4))], bold=nameless_font(11, "QWERTY+Sans-Regular")))
        regular = [text.strip() for _, tag, text in elements(host, place / "regular.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "stated.pdf").write_text(pdf([*map(with_small_headings, chapters(4))], bold=nameless_font(12, "QWERTY+SX1000", "Type1", "FontFile")))
        stated = [text.strip() for _, tag, text in elements(host, place / "stated.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "courses.pdf").write_text(pdf(courses()))
        taught = [text.split()[0] for _, tag, text in elements(host, place / "courses.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "contract.pdf").write_text(pdf([contract()]))
        clauses = elements(host, place / "contract.pdf", place)
        rules = " ' ".join(f"/{'B' if n == 3 else 'F'} 11 Tf ({n}. {rule})" for n, rule in enumerate(
            ("Boats wait outside until the master waves.", "Nets are dried on the west pier.", "Nobody lights a fire near the boats.",
             "Dogs stay on board.", "Who leaves last puts out the lamp."), 1))
        (place / "rules.pdf").write_text(pdf([f"BT 14 TL 72 700 Td {rules} ' ET"]))
        listed = [tag for _, tag, _ in elements(host, place / "rules.pdf", place) if tag in ("L", "LI")]
        water, roads = chapters(2)
        (place / "agenda.pdf").write_text(pdf([with_agenda(water), roads]))
        agenda = elements(host, place / "agenda.pdf", place)
        minutes = "-Rosen opens the meeting.) ' (-Chen reads the minutes of the last one, and nobody has anything to add to what) ' (they say.) ' (-Rosen closes it."
        (place / "minutes.pdf").write_text(pdf([f"BT /F 11 Tf 14 TL 72 700 Td ({minutes}) ' ET"]))
        said = [text.split()[0] for _, tag, text in elements(host, place / "minutes.pdf", place) if tag == "P"]
        part = "BT /B 11.5 Tf 72 400 Td (2.1Nets and Ropes.) Tj /F 11 Tf 0 -16 Td (The council mends them.) Tj ET"
        (place / "head.pdf").write_text(pdf([f"BT /B 13 Tf 72 740 Td (Harbour Notes) Tj ET {page} {part if 'Roads' in page else ''}" for page in chapters(4)]))
        headed = [(tag, text.strip()) for _, tag, text in elements(host, place / "head.pdf", place) if re.fullmatch(r"H\d", tag) or text.strip() == "Harbour Notes"]
        formula = "/B 14 Tf (= 2 + n/2) ' 0 -40 Td"
        points = ["I. Opening", "II. Fees of the Harbour", "III. New Boats", "IV. Other Matters", "V. Closing"]
        text = "(-Rosen speaks for as long as in the last years.) ' (-Chen asks what it costs, and nobody knows.) '"
        said_below = " ".join(f"0 -28 Td ({point}) ' {text if point != points[3] else ''}" for point in points)
        (place / "points.pdf").write_text(pdf([f"BT 18 TL 72 740 Td {formula} /F 11 Tf 14 TL {said_below} ET"]))
        pointed = [text.strip() for _, tag, text in elements(host, place / "points.pdf", place) if re.fullmatch(r"H\d", tag)]
        checked = " ".join(f"0 -10 Td ({what} is written down with the hour.) '" for what in ("The level", "The time", "The weather", "Any noise"))
        (place / "steps.pdf").write_text(pdf([
            f"BT /F 11 Tf 14 TL 72 700 Td (1. Fill the tank up to the mark.) ' {checked} 0 -10 Td (2. Start the pump, and wait until the needle of the dial stands) ' ET",
            "BT /F 11 Tf 14 TL 72 740 Td (at rest for as long as a minute.) ' 0 -10 Td (3. Close the valve.) ' ET"]))
        steps = [text[:2] for _, tag, text in elements(host, place / "steps.pdf", place) if tag == "LI"]
        # All but the last line stands on the first page.
        notice = " ".join(f"/F 14 Tf 0 -14 Td ({name}) ' /F 11 Tf (The council reviews this plan for the coming winter, and reports on its cost.) '"
                          for name in ("Repairs", "Costs", "Results"))
        (place / "notice.pdf").write_text(pdf([f"BT 14 TL 72 700 Td {notice} ET", "BT /F 11 Tf 72 700 Td (as it has done in all years) Tj ET"]))
        noticed = [text.strip() for _, tag, text in elements(host, place / "notice.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "recipes.pdf").write_text(pdf(recipes()))
        cooked = [" ".join(text.split()) for _, tag, text in elements(host, place / "recipes.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "programme.pdf").write_text(pdf(programme()))
        (place / "cards.pdf").write_text(pdf([key_cards()], "842 595"))
        cards = [text.split()[0] for _, tag, text in elements(host, place / "cards.pdf", place) if re.fullmatch(r"H\d|Table", tag)]
        held = [text.strip() for _, tag, text in elements(host, place / "programme.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "shrunk.pdf").write_text(pdf(shrunk_titles(), "720 480"))
        shrunk = [f"{tag} {text.split()[0]}" for _, tag, text in elements(host, place / "shrunk.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "charted.pdf").write_text(pdf(charted_slides(), "720 540"))
        charted = [text.strip() for _, tag, text in elements(host, place / "charted.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "invoices.pdf").write_text(pdf(invoices()))
        billed = [text.strip() for _, tag, text in elements(host, place / "invoices.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "red.pdf").write_text(pdf(red_slides(), "720 540"))
        red = [f"{tag} {text.split()[0]}" for _, tag, text in elements(host, place / "red.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "unlike.pdf").write_text(pdf(unlike_slides(), "720 540"))
        unlike = [f"{tag} {text.split()[0]}" for _, tag, text in elements(host, place / "unlike.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "telling.pdf").write_text(pdf(telling_slides(), "720 540"))
        telling = [f"{tag} {' '.join(text.split()[:2])}" for _, tag, text in elements(host, place / "telling.pdf", place) if re.fullmatch(r"H\d", tag)]
        ruled_by = []
        for label in (lambda n: f"Art. {n}.", lambda n: ("PRIMERO", "SEGUNDO", "TERCERO", "CUARTO", "QUINTO", "SEXTO")[n - 1] + ".-"):
            (place / "statutes.pdf").write_text(pdf(statutes(label)))
            ruled_by.append([text.strip() for _, tag, text in elements(host, place / "statutes.pdf", place) if re.fullmatch(r"H\d", tag)])
        (place / "code.pdf").write_text(pdf(code()))
        coded = [text.strip() for _, tag, text in elements(host, place / "code.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "charter.pdf").write_text(pdf(charter(), bold="<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold/Encoding/WinAnsiEncoding>>"))
        chartered = [text.strip() for _, tag, text in elements(host, place / "charter.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "regulation.pdf").write_text(pdf(regulation()))
        regulated = [f"{tag} {text.strip()}" for _, tag, text in elements(host, place / "regulation.pdf", place) if re.fullmatch(r"H\d", tag)]
        alone = []
        for label in (lambda n: f"\\247 {n}.", lambda n: f"Art{'i' if n % 2 else chr(92) + '355'}culo {n}"):
            (place / "numbers.pdf").write_text(pdf(numbers_of_paragraphs(label), encoding="/Encoding/WinAnsiEncoding"))
            alone.append([f"{tag} {text.strip()}" for _, tag, text in elements(host, place / "numbers.pdf", place) if re.fullmatch(r"H\d", tag)])
        (place / "schedules.pdf").write_text(pdf(schedules(), encoding="/Encoding/WinAnsiEncoding"))
        scheduled = [f"{tag} {text.strip()}" for _, tag, text in elements(host, place / "schedules.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "sheet.pdf").write_text(pdf(sheet_to_fill_in()))
        filled_in = [text.split()[0] for _, tag, text in elements(host, place / "sheet.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "wide.pdf").write_text(pdf(wide_titles()))
        wide = [" ".join(text.split()[:3]) for _, tag, text in elements(host, place / "wide.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "linked.pdf").write_text(pdf(linked_pages()))
        linked = [text.strip() for _, tag, text in elements(host, place / "linked.pdf", place) if re.fullmatch(r"H\d", tag)]
        priced = []
        for number, date, behind in ((lambda n: "", "", []), (lambda n: f"Page {n}", "", []), (lambda n: "", "Prices of 11/05/2026", chapters(2))):
            (place / "prices.pdf").write_text(pdf([*price_lists(number, date), *behind]))
            priced.append(next(text.strip() for _, tag, text in elements(host, place / "prices.pdf", place) if re.fullmatch(r"H\d", tag)))
        (place / "report.pdf").write_text(pdf(council_report()))
        reported = [text.strip() for _, tag, text in elements(host, place / "report.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "setup.pdf").write_text(pdf(setup_guide()))
        set_up = [text.strip() for _, tag, text in elements(host, place / "setup.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "examples.pdf").write_text(pdf(examples()))
        shown_by = [f"{tag} {' '.join(text.split())}" for _, tag, text in elements(host, place / "examples.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "bylaws.pdf").write_text(pdf(bylaws()))
        agreed = [text.strip() for _, tag, text in elements(host, place / "bylaws.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "menu.pdf").write_text(pdf(menu()))
        offered = [text.strip() for _, tag, text in elements(host, place / "menu.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "lists.pdf").write_text(pdf(lists_of_a_thesis()))
        with_lists = [text.strip() for _, tag, text in elements(host, place / "lists.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "compared.pdf").write_text(pdf([*sentences_to_compare(), *chapters(2)]))
        compared = [text.strip() for _, tag, text in elements(host, place / "compared.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "capitals.pdf").write_text(pdf([in_capitals()]))
        capitals = [f"{tag} {text.split()[0]}" for _, tag, text in elements(host, place / "capitals.pdf", place) if re.fullmatch(r"H\d", tag)]
        letters = []
        for names in (["III. The Harbour", *(f"{letter}. Part of It" for letter in "ABCDEFGHI")],
                      ["A. Boats", "A-1. Who mends them?", "A-2. Who pays for them?", "B. Nets", "B-1. Who dries them?", "B-2. Who needs them?"]):
            (place / "lettered.pdf").write_text(pdf([counted_titles(names)]))
            letters.append([f"{tag} {text.split()[0]}" for _, tag, text in elements(host, place / "lettered.pdf", place) if re.fullmatch(r"H\d", tag)])
        (place / "sizes.pdf").write_text(pdf([*chapters(2), sizes()]))
        sized = [text.strip() for _, tag, text in elements(host, place / "sizes.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "visits.pdf").write_text(pdf(visits()))
        visited = [text.split()[0] for _, tag, text in elements(host, place / "visits.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "letter.pdf").write_text(pdf([letter(), *chapters(2)]))
        signed = [text.strip() for _, tag, text in elements(host, place / "letter.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "letterhead.pdf").write_text(pdf([letterhead(), *chapters(2)]))
        headed_letter = [text.strip() for _, tag, text in elements(host, place / "letterhead.pdf", place) if re.fullmatch(r"H\d", tag)]
        at_foot = []
        for house in ("harbour", "lake"):
            (place / "foot.pdf").write_text(pdf([f"{chapters(1)[0]} BT /I 14 Tf 240 90 Td (Harbour Boats and Sons) Tj /F 7 Tf -80 -12 Td "
                                                 f"(Pier Road 3 - 75006 Old Town - Tel. 01 42 22 61 22 - info@{house}.example) Tj ET", chapters(2)[1]]))
            at_foot.append([text.strip() for _, tag, text in elements(host, place / "foot.pdf", place) if re.fullmatch(r"H\d", tag)])
        researched = []
        for pages in (thesis(), thesis()[1:]):
            (place / "thesis.pdf").write_text(pdf(pages))
            researched.append([f"{tag} {text.strip()}" for _, tag, text in elements(host, place / "thesis.pdf", place) if re.fullmatch(r"H\d", tag)])
        named_in_contents = ["H1 Start", "H2 The Problem", "H2 Aims", "H3 Words", "H3 Signs", "H1 Methods", "H2 Ethics", "H2 Boats", "H2 Nets", "H1 Results",
                             "H2 Size", "H2 Price", "H1 Discussion", "H1 Outlook", "H1 Appendix", "H2 Methods", "H3 Codes"]
        (place / "people.pdf").write_text(pdf([people()]))
        introduced = [text.strip() for _, tag, text in elements(host, place / "people.pdf", place) if re.fullmatch(r"H\d", tag)]
        parted = []
        exercises = ["Exercise 1 Boats", "1. Hulls", "2. Sails", "Exercise 2 Nets", "1. Ropes", "Exercise 3 Lamps", "Exercise 4 Fees"]
        laws = (("Harbour Act", ("CHAPTER I BOATS", "1. Papers", "2. Crews"), ("CHAPTER II NETS", "3. Ropes"), ("CHAPTER III LAMPS", "4. Oil")),
                ("Harbour Act", ("1. Papers", "2. Crews", "3. Ropes"), ("Rules", "1. Dogs", "2. Fires")),
                ("", ("Boats", "1. Hulls", "2. Sails"), ("Harbour", "1. Quay", "2. Crane")))
        for pages in ([counted_titles(exercises)], *(in_parts(*parts) for parts in laws)):
            (place / "parts.pdf").write_text(pdf(pages))
            parted.append([f"{tag} {text.strip()}" for _, tag, text in elements(host, place / "parts.pdf", place) if re.fullmatch(r"H\d", tag)])
        (place / "law.pdf").write_text(pdf(law()))
        enacted = [f"{tag} {text.strip()}" for _, tag, text in elements(host, place / "law.pdf", place) if re.fullmatch(r"H\d|LI", tag)]
        (place / "notices.pdf").write_text(pdf([notices(), *chapters(2)]))
        noted = [text.strip() for _, tag, text in elements(host, place / "notices.pdf", place) if re.fullmatch(r"H\d", tag)]
        lines = ["OFFICE OF THE HARBOUR", "SCHOOL OF BOATS", "COURSE ON NETS", "PLAN OF THE WEEKS"]
        told = "(Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays.) ' " * 3
        (place / "hours.pdf").write_text(pdf([opening_hours()]))
        opened = [text.strip() for _, tag, text in elements(host, place / "hours.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "under.pdf").write_text(pdf([under(lines, told)]))
        named = [" ".join(text.split()) for _, tag, text in elements(host, place / "under.pdf", place) if re.fullmatch(r"H\d", tag)]
        text = "/F 11 Tf 0 -8 Td (Whoever comes to the harbour shows a paper with the name of a boat, and says how) ' (long it stays.) ' 0 -14 Td /B 12 Tf"
        (place / "below.pdf").write_text(pdf([f"BT 14 TL 72 740 Td /B 12 Tf (Ideas) ' 0 -8 Td (Sources) ' {text} (Rules for Boats) ' (and Ships) ' {text} (Fees) ' (Art. 13) ' {text} (Art. 14) ' {text} ET",
                                               f"BT 14 TL 72 740 Td /B 12 Tf (PART II - Boats) ' 0 0 0.4 rg (Art. 15 - Rafts and Ferries) ' 0 g {text} ET"]))
        (place / "authors.pdf").write_text(pdf([f"BT 14 TL 72 740 Td /B 18 Tf (Boats) ' /B 12 Tf 0 -8 Td (Anna Lee, Ben Miller) ' /F 11 Tf (Old Town College) ' /B 12 Tf 0 -8 Td (Abstract) ' {text} (Nets) ' {text} ET"]))
        written_by = [text.strip() for _, tag, text in elements(host, place / "authors.pdf", place) if re.fullmatch(r"H\d", tag)]
        below = [text.strip() for _, tag, text in elements(host, place / "below.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "sisters.pdf").write_text(pdf([sisters(), *chapters(2)]))
        counted = [f"{tag} {text.split()[0]}" for _, tag, text in elements(host, place / "sisters.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "alike.pdf").write_text(pdf([*alike(), *chapters(2)]))
        same = [text.strip() for _, tag, text in elements(host, place / "alike.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "records.pdf").write_text(pdf([records(), *chapters(2)]))
        recorded = [text.strip() for _, tag, text in elements(host, place / "records.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "sessions.pdf").write_text(pdf([sessions(), *chapters(2)]))
        (place / "appendices.pdf").write_text(pdf([*chapters(3), appendices()]))
        added = [" ".join(text.split()) for _, tag, text in elements(host, place / "appendices.pdf", place) if re.fullmatch(r"H\d", tag)]
        names = " BT /B 12 Tf 20 TL 72 500 Td (Anna Lee) ' (Ben Hall) ' (Carla Stone) ' ET"
        (place / "order.pdf").write_text(pdf([counted_titles(("Boats", "Nets", "Ropes")) + names]))
        ordered = [text.strip() for _, tag, text in elements(host, place / "order.pdf", place) if re.fullmatch(r"H\d", tag)]
        days = " ".join(f"({day} May, nine in the morning: boats leave, and nets are mended on the old pier) '" for day in ("Monday 11", "Monday 18", "Tuesday 12", "Tuesday 19"))
        (place / "days.pdf").write_text(pdf([counted_titles(("Monday 4 May", "Tuesday 5 May")) + f" BT /F 11 Tf 24 TL 72 500 Td {days} ET"]))
        dated_by_day = [text.strip() for _, tag, text in elements(host, place / "days.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "entries.pdf").write_text(pdf([entries(), *chapters(2)]))
        entered = [text.strip() for _, tag, text in elements(host, place / "entries.pdf", place) if re.fullmatch(r"H\d", tag)]
        plan, weeks = planned()
        (place / "weeks.pdf").write_text(pdf([plan]))
        lectured = [text.strip() for _, tag, text in elements(host, place / "weeks.pdf", place) if re.fullmatch(r"H\d", tag)]
        chaired = [text.strip() for _, tag, text in elements(host, place / "sessions.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "lines.pdf").write_text(pdf([cover_in_two_lines(), *chapters(2)]))
        in_two = [" ".join(text.split()) for _, tag, text in elements(host, place / "lines.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "cover.pdf").write_text(pdf([cover(), *chapters(2)]))
        covered = [text.strip() for _, tag, text in elements(host, place / "cover.pdf", place) if re.fullmatch(r"H\d", tag)]
        owned = []
        for owner in ("Copyright 2026 Harbour Trust", "Harbour Trust, Pier Road 4, www.harbour.example"):
            (place / "tale.pdf").write_text(pdf([tale(owner)]))
            owned.append([text.strip() for _, tag, text in elements(host, place / "tale.pdf", place) if re.fullmatch(r"H\d", tag)])
        (place / "accounts.pdf").write_text(pdf(accounts()))
        accounted = [f"{tag} {text.strip()}" for _, tag, text in elements(host, place / "accounts.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "trials.pdf").write_text(pdf([trials()]))
        tried = [text.strip() for _, tag, text in elements(host, place / "trials.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "marked.pdf").write_text(pdf([marked(), *chapters(2)]))
        marks = [text.strip() for _, tag, text in elements(host, place / "marked.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "columns.pdf").write_text(pdf([*map(with_small_headings, chapters(8)), in_columns()]))
        in_second = [text.strip() for _, tag, text in elements(host, place / "columns.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "achievements.pdf").write_text(pdf([achievements(), *chapters(2)]))
        achieved = [text.strip() for _, tag, text in elements(host, place / "achievements.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "keys.pdf").write_text(pdf([*chapters(2), keys()]))
        coloured = [text.strip() for _, tag, text in elements(host, place / "keys.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "over.pdf").write_text(pdf(over_the_page()))
        over = [text.strip() for _, tag, text in elements(host, place / "over.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "posts.pdf").write_text(pdf([*chapters(2), posts()]))
        (place / "career.pdf").write_text(pdf([career()]))
        (place / "pledges.pdf").write_text(pdf([pledges(), sheet_of_goods()]))
        pledged = [text.strip() for _, tag, text in elements(host, place / "pledges.pdf", place) if re.fullmatch(r"H\d", tag)]
        career_heads = [f"{tag} {text.strip()}" for _, tag, text in elements(host, place / "career.pdf", place) if re.fullmatch(r"H\d", tag)]
        posted = [text.strip() for _, tag, text in elements(host, place / "posts.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "names.pdf").write_text(pdf([*chapters(2), signed_column()]))
        last = [text.strip() for _, tag, text in elements(host, place / "names.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "newsletter.pdf").write_text(pdf([newsletter()]))
        news = [text.strip() for _, tag, text in elements(host, place / "newsletter.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "pictures.pdf").write_text(pdf([pictures(), *chapters(2)]))
        pictured = [text.strip() for _, tag, text in elements(host, place / "pictures.pdf", place) if re.fullmatch(r"H\d", tag)]
        single = []
        for pages in single_titles():
            (place / "single.pdf").write_text(pdf(pages))
            single.append([text.strip() for _, tag, text in elements(host, place / "single.pdf", place) if re.fullmatch(r"H\d", tag)])
        (place / "bill.pdf").write_text(pdf([bill()]))
        text = "/F 11 Tf (Whoever comes to the harbour shows a paper with the name of a boat, and says how long it stays, and) ' (then pays what the office asks for.) ' 0 -14 Td"
        (place / "abstract.pdf").write_text(pdf([f"BT 14 TL 72 740 Td {text} {' '.join(f'/B 12 Tf ({name}) {chr(39)} {text}' for name in ('ABSTRACT', 'Boats', 'Nets', 'Lamps'))} ET"]))
        below_text = [f"{tag} {text.strip()}" for _, tag, text in elements(host, place / "abstract.pdf", place) if re.fullmatch(r"H\d", tag)]
        plain = []
        for title, size, names in (("How to Find Us", 14, ("By Train", "By Car", "By Boat")), ("Harbour News", 8.5, ("OLD BOATS", "NEW BOATS", "NETS")),
                                   ("Harbour News", 14, ("By Anna Lee",))):
            ways = " ".join(f"/B {size} Tf 0 -8 Td ({name}) ' {text}" for name in names)
            (place / "plain.pdf").write_text(pdf([f"BT 14 TL 72 740 Td /B 20 Tf ({title}) Tj {ways} {text} ET"]))
            plain.append([text.strip() for _, tag, text in elements(host, place / "plain.pdf", place) if re.fullmatch(r"H\d", tag)])
        payable = [text.strip() for _, tag, text in elements(host, place / "bill.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "complaint.pdf").write_text(pdf([complaint()]))
        written = [text.strip() for _, tag, text in elements(host, place / "complaint.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "presented.pdf").write_text(pdf([presented_paper(), *chapters(3)]))
        presented = [text.strip() for _, tag, text in elements(host, place / "presented.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "letter_with_prices.pdf").write_text(pdf(letter_with_prices()))
        with_prices = [text.strip() for _, tag, text in elements(host, place / "letter_with_prices.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "advertisements.pdf").write_text(pdf([advertisements()]))
        advertised = [text.strip() for _, tag, text in elements(host, place / "advertisements.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "play.pdf").write_text(pdf(play()))
        speakers = [text.strip() for _, tag, text in elements(host, place / "play.pdf", place) if re.fullmatch(r"H\d", tag)]
        title = "BT /B 24 Tf 72 740 Td (A Plan for the Winter) Tj ET\n"
        release = "BT /F 14 Tf 72 500 Td (Version 1.7) Tj 0 -40 Td (21 April 2004) Tj 0 -300 Td (1) Tj ET\n"
        told = []
        for scale, sheet in ((1, "612 792"), (4, "2448 3168")):
            (place / "poster.pdf").write_text(pdf([f"{scale} 0 0 {scale} 0 0 cm {title}{with_small_headings(water)}"], sheet))
            told.append(elements(host, place / "poster.pdf", place))
        # As in a deck with little else to read: the titles have more lines than any other type, and some wrap.
        questions = [("Can we mend the old pier", "before the winter?"), ("What is it for?",), ("Who pays for the new one", "and who may use it?"),
                     ("Thank you",)]
        shown = ["The pier in the autumn", "Boats at their places", "The mayor with a plan", "All who helped"]
        slides = [f"BT /F 40 Tf 44 TL 60 700 Td {' '.join(f'({line}) {chr(39)}' for line in lines)} /F 18 Tf 0 -90 Td ({seen}) ' ET"
                  for lines, seen in zip(questions, shown)]
        (place / "slides.pdf").write_text(pdf(slides))
        asked = [text.strip() for _, tag, text in elements(host, place / "slides.pdf", place) if re.fullmatch(r"H\d", tag)]
        first, *others = with_contents(chapters(8))
        titled = []
        part = "BT /B 22 Tf 72 640 Td (The Second Half) Tj ET\n"
        dated = ("BT /B 24 Tf 72 765 Td (A Plan for the Winter) Tj /F 16 Tf 0 -20 Td (June 2004) Tj "
                 "/F 11 Tf 0 -14 Td (The council tells what it wants to do, and what that costs in a year.) Tj ET\n")
        for pages in ([dated + first, *others[:3], part + others[3], *others[4:]], [title + release, first, *others]):
            (place / "titled.pdf").write_text(pdf(pages))
            titled.append([text.strip() for _, tag, text in elements(host, place / "titled.pdf", place) if re.fullmatch(r"H\d", tag)])
        (place / "amid.pdf").write_text(pdf(with_bold_contents(chapters(8))))
        amid = [text.strip() for _, tag, text in elements(host, place / "amid.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "tasks.pdf").write_text(pdf(with_tasks(chapters(8))))
        tasks = [text.strip() for _, tag, text in elements(host, place / "tasks.pdf", place) if re.fullmatch(r"H\d", tag)]
        (place / "policy.pdf").write_text(pdf(policy()))
        ruled = [(tag, text.strip()) for _, tag, text in elements(host, place / "policy.pdf", place) if re.fullmatch(r"H\d|L", tag)]
        (place / "lines.pdf").write_text(pdf([titles_of_lines(), *chapters(2)]))
        wrapped = [" ".join(text.split()) for _, tag, text in elements(host, place / "lines.pdf", place) if re.fullmatch(r"H\d", tag)]
        walks = {}
        for what, pages in {"folded": leaflet(26), "below a name": leaflet(26, "The Harbour Trust"), "amid a column": leaflet(26, "They leave in the morning."),
                            "like others": leaflet(18), "one side": leaflet(26)[:1]}.items():
            (place / "leaflet.pdf").write_text(pdf(pages, "842 595"))
            walks[what] = [text.split()[0] for _, tag, text in elements(host, place / "leaflet.pdf", place) if re.fullmatch(r"H\d", tag)]
    first_list = next(i for i, element in enumerate(report) if element[1] == "L")
    checks = {
        "headings of the report": (
            numbered_headings(report),
            [h for n in "1234" for h in ((0, "H2", n), (1, "H3", n + ".1"), (1, "H3", n + ".2"))]),
        "items of its first list": (
            [text[:2] for _, tag, text in report[first_list:] if tag == "LI"][:5], ["1.", "2.", "a)", "b)", "3."]),
        "twelve chapters": (numbered_headings(book), [(0, "H1", str(n)) for n in range(1, 13)]),
        "in small capitals": (
            [text.strip() for _, tag, text in small if re.fullmatch(r"H\d", tag)], ["1 WATER", "2 ROADS", "3 SCHOOLS", "4 HARBOUR"]),
        "bold titles, and bold words before others": (leads[:4], ["Water", "Water fees (yearly)", "Roads", "Roads fees (yearly)"]),
        "bold by their drawing": (drawn, leads),
        "bold by the program of a font without a name": (numbered, leads),
        "bold by the weight that the program of a font names": (stated, leads),
        "regular by its name, whatever the program says": ([title for title in regular if title in leads and "fees" in title], []),
        "names before a longer remark": (taught, ["Nets", "Lamps", "Boats", "Ice"]),
        "titles between clauses": ([text[:2] for _, tag, text in clauses if re.fullmatch(r"H\d", tag)], ["1.", "2.", "3."]),
        "one rule in bold": (listed, ["L"] + ["LI"] * 5),
        "an address and a quotation in large type": ([text.strip() for _, tag, text in agenda if re.fullmatch(r"H\d", tag)], ["1 Water", "2 Roads"]),
        "items with remarks": ([text[:2] for _, tag, text in agenda if tag == "LI"], ["1.", "2.", "3."]),
        "below a running head, and one that its number touches": (
            headed, [("P", "Harbour Notes"), ("H1", "1 Water"), ("H1", "2 Roads"), ("H2", "2.1Nets and Ropes."), ("H1", "3 Schools"), ("H1", "4 Harbour")]),
        "dashes without a blank": (said, ["-Rosen", "-Chen", "-Rosen"]),
        "above and below the contents": (titled[0][:3], ["A Plan for the Winter", "Contents", "1 Water"]),
        "a part that the contents do not name": (titled[0][6:8], ["The Second Half", "5 Forests"]),
        "titles that look like the entries of the contents": (
            [title for title in amid if title.startswith("More")][:3], ["More on Roads", "More on Schools", "More on Harbour"]),
        "tasks above pictures, and one with signs of formulas": (
            [title[:6] for title in tasks if title.startswith("Task")], [f"Task {n}" for n in range(1, 9)]),
        "parts of a chapter that look like it": (
            [f"{tag} {text}" if tag != "L" else tag for tag, text in ruled],
            ["H1 1. Purpose", "H1 2. Rules", "H2 Visits", "H3 Searches", "H3 CCTV", "H3 Dogs", "H2 Bans", "L", "H2 Appeals", "L", "H1 3. Papers", "H1 4. Fees"]),
        "a poster, as a page of a book": (told[1], told[0]),
        "points of minutes in the type of the text, below a bold formula": (pointed, points),
        "steps with much below them, on two pages": (steps, ["1.", "2.", "3."]),
        "a notice whose last line stands on the next page": (noticed, ["Repairs", "Costs", "Results"]),
        "a number above its name, and small titles that recur": (
            cooked, [title for n, name in enumerate(("Soup", "Bread", "Cake"), 1) for title in (f"Chapter {n} {name}", "Ingredients", "Method")]),
        "a small title that recurs, with nothing but a table below it": (
            held, [title for day in ("Monday", "Tuesday", "Wednesday", "Thursday") for title in (day, "Morning session")]),
        "titles of tables in columns, and a table of two rows": (
            cards, [word for title in ("Help", "Bugs", "Nets", "Shell", "Files", "Boats", "Harbour") for word in (title, title[:4])]),
        "titles of slides, two of them shrunk": (shrunk, ["H1 The", "H1 Boats", "H1 Nets", "H1 Every", "H1 Salt", "H1 What", "H1 Storms"]),
        "the titles of slides over a chart and over a flow chart": (charted, ["Boats and Guests", "What Comes Next", "Growth of the Harbour", "Who Pays for It", "From Net to Plate"]),
        "titles below others in capitals": (
            capitals, ["H1 Notes", "H1 BOATS", "H2 Costs", "H2 Crews", "H1 NETS", "H2 Ropes", "H2 Hooks", "H1 LAMPS", "H2 Oil", "H2 Wicks"]),
        "the title of each sheet, below smaller lines": (billed, ["INVOICE"] * 4),
        "titles of slides that are set unlike": (unlike, ["H1 The", "H1 Boats", "H1 Nets", "H2 Hooks", "H1 Lamps", "H1 Piers"]),
        "titles of slides that are statements, and one that stands alone": (
            telling, ["H1 Boats", "H1 Nets", "H1 Lamps", "H1 Piers", "H1 Hooks", "H1 Masters should", "H1 Guests should", "H1 Questions"]),
        "articles in the type of their text": (
            ruled_by, [["Rules of the Harbour", *(f"Art. {n}." for n in range(1, 7))], ["Rules of the Harbour", "PRIMERO.-", "SEGUNDO.-", "TERCERO.-", "CUARTO.-", "QUINTO.-", "SEXTO.-"]]),
        "articles with bold numbers, and no paragraphs of theirs": (coded, [f"Art. {n}" for n in range(1, 5)]),
        "articles with a dash before their names": (
            chartered, [f"Article {n} - {name}" for n, name in enumerate(("Boats", "\u00c9clairs", "Nets", "Lamps", "Piers", "Hooks"), 1)]),
        "chapters that look like warnings, but hold numbered parts": (
            regulated, ["H1 Rules of the Harbour", "H2 1. Purpose", "H2 2. Words", "H2 3. Services", "H3 3.1 Boats", "H3 3.2 Nets",
                        "H2 4. Order", "H3 4.1 Fees", "H3 4.2 Lamps", "H2 5. Appeals"]),
        "numbers of paragraphs, each alone above its text, and the same with and without accents": (
            alone, [["H1 Chapter I Boats", *(f"H2 {label(n)}" for n in range(1, 5)), "H1 Chapter II Nets", *(f"H2 {label(n)}" for n in range(5, 9))]
                    for label in (lambda n: f"\u00a7 {n}.", lambda n: f"Art{'i' if n % 2 else chr(237)}culo {n}")]),
        "articles below hanging items, and schedules that count in words": (
            scheduled, [*(f"H1 \u00a7 {n}." for n in range(1, 7)), "H2 FIRST SCHEDULE", "H2 OPEN DAYS", "H2 SECOND SCHEDULE", "H2 FREE DAYS"]),
        "the titles of a sheet with hardly any text": (filled_in[:2], ["LIST", "CLUB"]),
        "titles as far apart as paragraphs": (wide, [title for n, what in enumerate(("Boats", "Lamps", "Ropes"), 1) for title in (f"{n}. The {what}", "Circumstances")]),
        "links below titles, of which some are underlined": (linked, ["Boats", "Nets", "Lamps", "Piers"]),
        "the title of each page, above nothing but a table": (
            priced, ["PRICES OF THE HARBOUR", "PRICES OF THE HARBOUR Page 1", "PRICES OF THE HARBOUR Prices of 11/05/2026"]),
        "a title with blanks between its letters, and one that is a sentence": (
            reported, ["R E P O R T", "Fees", "Boats", "The harbour stays open in the winter.", "Nets"]),
        "commands, and lines that end in bold type": (set_up, ["Boats", "Nets", "Lamps"]),
        "numbers of examples, and what they show": (shown_by, [f"H1 EXAMPLE {n} Boat with a crew of {n + 1}" for n in range(1, 7)]),
        "slides with one red of two values": (red, ["H1 Who", "H1 OVERVIEW", "H1 Nets", "H1 Boats", "H1 Lamps", "H1 Piers"]),
        "letters below a Roman number, and above their parts": (
            letters, [["H1 III.", *(f"H2 {letter}." for letter in "ABCDEFGHI")], ["H1 A.", "H2 A-1.", "H2 A-2.", "H1 B.", "H2 B-1.", "H2 B-2."]]),
        "names that count, each above a table": (sized[2:], [f"Size {n} Feet" for n in (1, 2, 4, 14)]),
        "a long title among many": (visited, ["May"] * 12),
        "titles below each other, and one over two lines": (
            below, ["Ideas", "Sources", "Rules for Boats and Ships", "Fees", "Art. 13", "Art. 14", "PART II - Boats", "Art. 15 - Rafts and Ferries"]),
        "bold dates below each other, and bold words at the end of a text": (noted[:-2], ["June 2026", "Evenings", "Visits", "SECTION III Fees and Dues"]),
        "titles that are only larger, right below others": (
            researched[1], [title for title in named_in_contents if title[3:] not in ("Words", "Signs", "Codes")] + ["H2 Thanks"]),
        "all that their contents name, these, and one more": (researched[0], ["H1 Contents", *named_in_contents, "H2 Thanks"]),
        "larger titles on the lines of their texts, and above a text that begins with a small letter": (
            pledged, ["Harbour Pledges", "TAKE A BOAT", "NETS FOR ALL", "LAMPS AND OIL", "ROPES AND SAILS FOR ALL WHO COME TO THE HARBOUR", "Paint for Boats", "Name", "Number", "Use", "Colour"]),
        "titles of sections on the lines of their texts": (
            enacted, ["H1 Harbour Act", "H2 CHAPTER I", "H3 1. Short title.", "H3 2. Boats and rafts.-", "H2 CHAPTER II", "H3 3. Fees.",
                      "H3 4. Lamps on boats that stay in the outer harbour.-", "H2 ANNEX",
                      *(f"LI {step} Do this before you come to the pier." for step in ("1. Call us.", "2. Wait.", "3. Land."))]),
        "the title of the first part, right below that of all": (
            agreed, ["Rules", "Aims and Place", "Art. 1", "Art. 2", "Boats and Rafts", "Art. 3", "Art. 4", "Fees", "Art. 5", "Art. 6"]),
        "the first course of the first meal": (offered, ["Food", "Upon Arrival", "Drinks", "Lunch", "Starter", "Dessert", "Supper", "Warm"]),
        "the list of figures behind the contents": (with_lists, ["Table of Contents", "List of Figures"]),
        "no sentences of examples": (compared, ["Reading", "1 Water", "2 Roads"]),
        "a title and its parts, and no authors in their type": (written_by, ["Boats", "Abstract", "Nets"]),
        "names, but not what these people do": (introduced, ["People", "Ann Miller", "Bob Stone", "Carl Reed", "Dora Hill"]),
        "sections that count on below chapters, and some that count anew": (
            parted, [["H1 Exercise 1 Boats", "H2 1. Hulls", "H2 2. Sails", "H1 Exercise 2 Nets", "H2 1. Ropes", "H1 Exercise 3 Lamps", "H1 Exercise 4 Fees"],
                     ["H1 Harbour Act", "H2 CHAPTER I BOATS", "H3 1. Papers", "H3 2. Crews", "H2 CHAPTER II NETS", "H3 3. Ropes", "H2 CHAPTER III LAMPS", "H3 4. Oil"],
                     ["H1 Harbour Act", "H2 1. Papers", "H2 2. Crews", "H2 3. Ropes", "H2 Rules", "H3 1. Dogs", "H3 2. Fires"],
                     ["H1 Boats", "H2 1. Hulls", "H2 2. Sails", "H1 Harbour", "H2 1. Quay", "H2 2. Crane"]]),
        "the parts of a course, though its plan has more lines that begin so": (lectured, weeks),
        "titles with letters, right below each other": (added[3:], ["A Boats", "B Nets", "C Ropes"]),
        "names of all who signed, in the type of the titles": (ordered, ["Boats", "Nets", "Ropes"]),
        "days above their texts, and later ones in a list": (dated_by_day, ["Monday 4 May", "Tuesday 5 May"]),
        "bold entries among others": (entered, ["Programme", "1 Water", "2 Roads"]),
        "a remark above a table whose text has another colour": (chaired, ["Programme", "1 Water", "2 Roads"]),
        "a title on two lines, of which the first is a name": (in_two, ["HARBOUR: A framework for quiet boats", "1 Water", "2 Roads"]),
        "a title, and its author and month above a text": (covered, ["Harbour Tales", "1 Water", "2 Roads"]),
        "chapters in the size of the text, and no author, owner, address or step": (
            owned, [["Harbour Tales", "Chapter 1 : The Reef", "Chapter 2 : Pros and Cons", "Chapter 3 : As Master Wishes"]] * 2),
        "parts in italics, and a small title over the middle of its text": (
            accounted, ["H1 The Harbour in Winter", "H2 Summary",
                        *(title for n, name in enumerate(WARES) for title in ([f"H2 {name}", "H3 What they cost"] if n % 4 == 0 else [f"H2 {name}"]))]),
        "titles with a colon above tables, and one that begins with a name": (
            tried, ["Costs", "Results", "onLoad instead of onDraw", "Pier Test 1: No Load", "Pier Test 2: Ten Boats", "Outlook", "First Prize:"]),
        "a title above a table, as bold as the text": (opened, ["Harbour Notes", "Who Leaves When"]),
        "a title of four lines": (named, [" ".join(lines)]),
        "titles that count, whatever is in them, and a clause": (counted[:6], ["H1 2", "H2 2.1", "H2 2.2", "H2 2.3", "H2 2.4", "H1 1"]),
        "sentences among titles, and titles below formulas": (
            same, ["Boats", "Nets", "Ropes", "Lamps", "Nobody may light a fire near the boats, or anywhere on the pier.", "Fees",
                   "All dogs that come to the pier are kept on a lead near the boats.", "Dogs", "Ice", "Piers", "Masts", "Sails", "Oars",
                   "Storms", "Tides", "Winds", "Waves", "1 Water", "2 Roads"]),
        "titles right below a text and a date": (
            recorded, ["Lists of Boats", "Lists of Guests", "Other Papers", "(i) Letters", "Keys", "The Mayor Comes", "1 Water", "2 Roads"]),
        "titles with a colon, in blue, and far apart, and bold words before their text": (
            marks[:-2], ["The Harbour", "Boats", "Plans: Pier", "Fees", "Lamps", "At Night", "5.1 Ships", "5.2 Nets", "5.3 Ropes",
                         "7 Rules for the Use of the Western Pier by Boats and Ferries"]),
        "a title in the only second column of the document": (in_second[-2:], ["Health fees (yearly)", "Lost Nets"]),
        "the last label of large numbers": (achieved, ["1 Water", "2 Roads"]),
        "a bold name at the end of a column": (last, ["1 Water", "2 Roads"]),
        "a title at the end of a column, which looks like those above their texts": (news, ["New Nets", "Old Boats", "Lost Lamps"]),
        "speakers, also at the end of a page": (speakers[:-8], [*["ANNA", "BEN"] * 4, "ANNA"] * 4),
        "names below pictures": (pictured, ["1 Water", "2 Roads"]),
        "a sentence in display type, and the title that two sheets have in common": (
            single, [["The best boats for rivers and lakes may now be bought in our harbour."], ["Boats for Sale", "Ferries", "Rafts"],
                     ["Rules for the use of www.harbour.example", "Boats"]]),
        "a heading in capitals below running text is no title of all": (below_text, ["H1 ABSTRACT", "H1 Boats", "H1 Nets", "H1 Lamps"]),
        "ways that begin as a byline does, small titles in capitals, and a byline": (
            plain, [["How to Find Us", "By Train", "By Car", "By Boat"], ["Harbour News", "OLD BOATS", "NEW BOATS", "NETS"], ["Harbour News"]]),
        "names and numbers of addresses, beside a larger title": (payable, ["INVOICE"]),
        "the second name and the countries in capitals": (written[1:], []),
        "what a cover says beside its title": (presented, ["How Boats Find Their Harbour", "1 Water", "2 Roads", "3 Schools"]),
        "short lines of a letter with large tables in smaller type": (with_prices, []),
        "titles over telephone numbers in columns": (advertised, ["Harbour Notes", "For Sale", "Wanted", "Lost"]),
        "names in the key to a chart": (coloured, ["1 Water", "2 Roads"]),
        "a large line over the end of a page, and a title below a name": (over, ["1 Water", "Baker S.", "Offices", "2 Roads"]),
        "titles on two lines with a date beside the first": (
            posted[2:], ["Head of the Harbour for Ferries, Old Boats and Lighthouses", "Assistant at the Pier of the County, Office of the master",
                         "Trainee in the Museum of Nets, Ropes and all other gear"]),
        "names of sections in the margin, before the titles beside them": (
            career_heads, ["H1 Anna Lee", "H2 Work", "H3 Fish Market", "H3 Old Pier", "H2 School", "H3 Harbour College", "H3 Lake School",
                           "H2 Prizes", "H3 Golden Herring", "H2 Courses", "H3 Knots and Ropes", "H3 First Aid"]),
        "a bold line under bold text": (signed, ["1 Water", "2 Roads"]),
        "below the lines of a letterhead, and without a notice of two sentences": (
            headed_letter, ["HARBOUR BOATS LTD", "Repairs", "Fees", "24-hour Repairs", "1 Water", "2 Roads"]),
        "the name of a house at the foot of its letter, and one above the address of another": (
            at_foot, [["1 Water", "2 Roads"], ["1 Water", "Harbour Boats and Sons", "2 Roads"]]),
        "questions above pictures": (asked[:3], [" ".join(lines) for lines in questions[:3]]),
        "titles with a sign or a year on a line of its own, and one with a subtitle": (
            wrapped[:-2], ["General Rules & Dues", "Pier Built 2005", "Standard 7-2011", "Boats", "A Guide for Guests"]),
        "a leaflet from its cover on, and sheets that are none": (
            walks, {"folded": ["Harbour", "Sundays", "Boats", "Fees", "Partners", "Contact"],
                    "below a name": ["Harbour", "Sundays", "Boats", "Fees", "Partners", "Contact"],
                    "amid a column": ["Partners", "Contact", "Harbour", "Sundays", "Boats", "Fees"],
                    "like others": ["Partners", "Contact", "Harbour", "Sundays", "Boats", "Fees"],
                    "one side": ["Partners", "Contact", "Harbour"]}),
        "behind a title page": (titled[1][0], "A Plan for the Winter"),
        "their parts": ([tag for depth, tag, _ in book if depth == 1], ["Part"] * 12),
    }
    wrong = {what: pair for what, pair in checks.items() if pair[0] != pair[1]}
    for what, (found, expected) in wrong.items():
        print(f"{what}: {found}\n  expected {expected}")
    return bool(wrong)


if __name__ == "__main__":
    sys.exit(main())
