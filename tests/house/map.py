#!/usr/bin/env python3
"""The map leads somewhere: holds every path and source that the pages for developers name against the project."""
import pathlib
import re
import sys

top = pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else ".")
sources = top / "src/ks"
catalogue = set(re.findall(r'^    \{"(.*?)"', (sources / "catalogue.cpp").read_text(), re.M))
PATH = r"`((?:\.\./)*[\w./*-]+(?:/|\.(?:cpp|h|py|inc|txt|zqs|md)))`"
faults, count = [], 0


def check(page, text, *places):
    """A path starts at one of these places, or where an earlier one of its paragraph or row lies."""
    global count
    for paragraph in re.split(r"\n\n|\|\n", text):
        near = []
        for name in re.findall(PATH, paragraph):
            if "NAME" in name:
                continue
            count += 1
            found = [path for place in [*places, *near] for path in [*place.glob(name)][:1]]
            if found:
                near += [found[0].parent, found[0]] if name.endswith("/") else [found[0].parent]
            else:
                faults.append(f"{page}: there is no {name}")


page = "CONTRIBUTING.md"
check(page, re.sub(r"^    .*$", "", (top / page).read_text(), flags=re.M), top, top / "src", sources)
page = "docs/a-page-on-its-way.md"
before, table, after = re.fullmatch(r"(.*)\| on the page (.*?)\n\n(.*)", (top / page).read_text(), re.S).groups()
check(page, before + after, top, top / "src")
check(page, table, sources, top)

# The last column of that table names sources.
for row in table.splitlines()[2:]:
    for name in re.split(r"[,;] ", row.rstrip(" |").split(" | ")[-1].replace("*", "")):
        count += 1
        if "…" not in name and not re.match("before|none", name) and name not in catalogue:
            faults.append(f"{page}: no source is called {name}")

print("\n".join(faults) or f"{count} names, all known")
sys.exit(bool(faults) or count == 0)
