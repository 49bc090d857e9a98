#!/usr/bin/env python3
"""The map leads somewhere: holds every path and source that the pages for developers name against the project."""
import pathlib
import re
import sys

top = pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else ".")
files = ["/" + str(path.relative_to(top)) for place in ("*", "src/**/*", "headless/**/*", "tests/**/*", "tools/**/*", "bench/**/*")
         for path in top.glob(place) if path.is_file()]
catalogue = set(re.findall(r'^    \{"(.*?)"', (top / "src/ks/catalogue.cpp").read_text(), re.M))
faults, count = [], 0

for page in "CONTRIBUTING.md", "docs/a-page-on-its-way.md":
    text = re.sub(r"^    .*$", "", (top / page).read_text(), flags=re.M)  # commands
    for name in re.findall(r"`((?:\.\./)*[\w./*-]+(?:/|\.(?:cpp|h|py|inc|txt|zqs|md)))`", text):
        if "NAME" in name:
            continue
        count += 1
        path = re.escape("/" + name.replace("../", "")).replace(r"\*", "[^/]*")
        if not any(re.search(path + ("" if name.endswith("/") else "$"), file) for file in files):
            faults.append(f"{page}: there is no {name}")

# The last column of the first table names sources.
table = (top / "docs/a-page-on-its-way.md").read_text().split("| on the page |")[1].split("\n\n")[0]
for row in table.splitlines()[2:]:
    for name in re.split(r"[,;] ", row.rstrip(" |").split(" | ")[-1].replace("*", "")):
        count += 1
        if " … " not in name and not name.endswith(" …") and not re.match("before|none", name) and name not in catalogue:
            faults.append(f"no source is called {name}")

print("\n".join(faults) or f"{count} names, all known")
sys.exit(bool(faults) or count == 0)
