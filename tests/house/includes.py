#!/usr/bin/env python3
"""The stairs go down only: holds every #include of the project against the order of the rooms."""
import pathlib
import re
import sys

ROOMS = ["foundation", "host", "run", "model", "fonts", "pdfio", "bridge", "engine", "ks", "shell"]
APART = {"fonts": {"run", "model"}}  # fonts/ knows no page

top = pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else ".")
faults = []
count = 0


def quoted(path):
    for number, line in enumerate(path.read_text(encoding="utf-8").splitlines(), 1):
        match = re.match(r'\s*#\s*include\s+"([^"]+)"', line)
        if match:
            yield number, match[1]


for path in sorted((top / "src").rglob("*")):
    if path.suffix not in (".h", ".cpp", ".inc"):
        continue
    room = path.relative_to(top / "src").parts[0]
    if room == "resources":
        continue
    for number, name in quoted(path):
        count += 1
        other = name.split("/")[0]
        if other == "resources":
            continue
        if other not in ROOMS:
            faults.append(f"{path}:{number}: {name} is not written from src/")
        elif ROOMS.index(other) > ROOMS.index(room) or other in APART.get(room, ()):
            faults.append(f"{path}:{number}: {room}/ may not include {name}")

for path in sorted((top / "headless").rglob("*")):
    if path.suffix not in (".h", ".cpp"):
        continue
    for number, name in quoted(path):
        count += 1
        if name.split("/")[0] not in ("headless", "host"):
            faults.append(f"{path}:{number}: headless/ may include only host/ and itself, not {name}")

print("\n".join(faults) or f"{count} includes, all in order")
sys.exit(bool(faults) or count == 0)
