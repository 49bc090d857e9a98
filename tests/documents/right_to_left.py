#!/usr/bin/env python3
"""Tags documents in Hebrew and Arabic, with numbers and English words between, and looks whether their elements follow
each other as in English ones.

usage: right_to_left.py HOST FOLDER_OF_DOCUMENTS"""
import pathlib
import re
import subprocess
import sys
import tempfile

# The kinds of the elements, and how their text begins.
EXPECTED = {"hebrew.pdf": """
H1 הדוח השנתי
P כל אדם יש לו הזכות לחיים, לחרות ולבטחון אישי. המשרד נפתח ב-12 במרץ 2021 ועובדים בו 45 עובדים עם Windows 10
L
Lbl •
LBody תיקון השערים הישנים
Lbl •
LBody בניית רציף חדש לסירות
H2 הצעדים הבאים
L
Lbl 1.
LBody איסוף דעות התושבים
Lbl 2.
LBody הכנת התקציב
P הכל שווים לפני החוק
Table
TR
T מקום
T שנה
T סכום
TR
T צפון
T 2020
T 1200
TR
T דרום
T 2021
T 3400
""", "arabic.pdf": """
H1 جمعية الميناء
P فتح المكتب الجديد أبوابه في الربيع، ويعمل فيه 45 موظفا من Harbour Office Ltd على خدمة السكان
H2 الخطوات التالية
L
Lbl
LBody إصالح األبواب
Lbl
LBody بناء رصيف جديد.
Lbl
LBody جمع آراء السكان حول الجسور القديمة
""", "hebrew_items.pdf": """
P הכל שווים לפני החוק
L
Lbl 1
LBody איסוף דעות התושבים
Lbl 2
LBody הכנת התקציב
Lbl 3
LBody תיקון השערים
"""}


def as_read(piece):
    """Text from the right stands in its span as it was drawn, line by line, and so do the two letters of a ligature."""
    return piece[::-1] if re.search("[\u0590-\u06ff]", piece) else piece


def elements(document):
    structure = subprocess.run(["pdfinfo", "-struct-text", document], capture_output=True, text=True, check=True).stdout
    found = []
    for line in structure.splitlines():
        if kind := re.match(r"\s*(H\d|P|L|Lbl|LBody|Table|TR|T(?=[DH]))\b|\s*(T)[DH]\b", line):
            found.append([kind[1] or kind[2], ""])
        elif text := re.fullmatch(r'\s*"(.*)"', line):
            found[-1][1] += as_read(text[1])
    return [" ".join([kind, *text.split()]) for kind, text in found]


def main():
    host, folder = sys.argv[1:]
    failed = False
    for name, text in EXPECTED.items():
        with tempfile.TemporaryDirectory() as place:
            tagged = str(pathlib.Path(place) / "tagged.pdf")
            subprocess.run([host, "tag", pathlib.Path(folder, name), "-o", tagged], check=True)
            found = elements(tagged)
        expected = text.strip().splitlines()
        if len(found) < len(expected) or not all(map(str.startswith, found, expected)):
            print(name, "expected:", *expected, "found:", *found, sep="\n  ")
            failed = True
    return failed


if __name__ == "__main__":
    sys.exit(main())
