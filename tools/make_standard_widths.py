#!/usr/bin/env python3
"""Writes headless/content/standard_widths.inc: glyph widths of the fonts that every PDF reader has.

  make_standard_widths.py FOLDER > headless/content/standard_widths.inc

FOLDER holds the metrics (.afm) of metrically equal free fonts, such as Debian's fonts-urw-base35.
"""
import pathlib
import sys
import unicodedata

folder = pathlib.Path(sys.argv[1])
LATIN = ["NimbusSans-Regular", "NimbusSans-Bold", "NimbusRoman-Regular", "NimbusRoman-Bold", "NimbusRoman-Italic",
         "NimbusRoman-BoldItalic"]

NAMES = {
    " ": "space", "!": "exclam", '"': "quotedbl", "#": "numbersign", "$": "dollar", "%": "percent", "&": "ampersand",
    "'": "quotesingle", "(": "parenleft", ")": "parenright", "*": "asterisk", "+": "plus", ",": "comma",
    "-": "hyphen", ".": "period", "/": "slash", ":": "colon", ";": "semicolon", "<": "less", "=": "equal",
    ">": "greater", "?": "question", "@": "at", "[": "bracketleft", "\\": "backslash", "]": "bracketright",
    "^": "asciicircum", "_": "underscore", "`": "grave", "{": "braceleft", "|": "bar", "}": "braceright",
    "~": "asciitilde", "€": "Euro", "‚": "quotesinglbase", "ƒ": "florin", "„": "quotedblbase", "…": "ellipsis",
    "†": "dagger", "‡": "daggerdbl", "ˆ": "circumflex", "‰": "perthousand", "‹": "guilsinglleft", "Œ": "OE",
    "‘": "quoteleft", "’": "quoteright", "“": "quotedblleft", "”": "quotedblright", "•": "bullet", "–": "endash",
    "—": "emdash", "˜": "tilde", "™": "trademark", "›": "guilsinglright", "œ": "oe", "\xa0": "space",
    "¡": "exclamdown", "¢": "cent", "£": "sterling", "¤": "currency", "¥": "yen", "¦": "brokenbar", "§": "section",
    "¨": "dieresis", "©": "copyright", "ª": "ordfeminine", "«": "guillemotleft", "¬": "logicalnot",
    "\xad": "hyphen", "®": "registered", "¯": "macron", "°": "degree", "±": "plusminus", "²": "twosuperior",
    "³": "threesuperior", "´": "acute", "µ": "mu", "¶": "paragraph", "·": "periodcentered", "¸": "cedilla",
    "¹": "onesuperior", "º": "ordmasculine", "»": "guillemotright", "¼": "onequarter", "½": "onehalf",
    "¾": "threequarters", "¿": "questiondown", "Æ": "AE", "Ð": "Eth", "×": "multiply", "Ø": "Oslash",
    "Þ": "Thorn", "ß": "germandbls", "æ": "ae", "ð": "eth", "÷": "divide", "ø": "oslash", "þ": "thorn",
    "≠": "notequal", "∞": "infinity", "≤": "lessequal", "≥": "greaterequal", "∂": "partialdiff",
    "∑": "summation", "∏": "product", "∫": "integral", "√": "radical", "Δ": "Delta", "∆": "Delta",
    "◊": "lozenge", "⁄": "fraction", "ﬁ": "fi", "ﬂ": "fl", "ı": "dotlessi", "˘": "breve", "˙": "dotaccent",
    "˚": "ring", "˝": "hungarumlaut", "˛": "ogonek", "ˇ": "caron", "−": "minus", "Đ": "Dcroat", "đ": "dcroat",
}
ACCENTS = {"\u0300": "grave", "\u0301": "acute", "\u0302": "circumflex", "\u0303": "tilde", "\u0308": "dieresis",
           "\u030a": "ring", "\u0327": "cedilla", "\u030c": "caron", "\u0304": "macron", "\u0306": "breve",
           "\u0328": "ogonek", "\u0307": "dotaccent", "\u030b": "hungarumlaut", "\u0326": "commaaccent"}
DIGITS = "zero one two three four five six seven eight nine".split()


def glyph_name(character):
    if character in NAMES:
        return NAMES[character]
    if character in "0123456789":
        return DIGITS[int(character)]
    parts = unicodedata.normalize("NFD", character)
    if parts[0].isascii() and parts[0].isalpha():
        return parts[0] + "".join(ACCENTS.get(mark, "?") for mark in parts[1:])
    return ""


def metrics(name):
    """Width by glyph name, and glyph name by built-in code."""
    widths, codes = {}, {}
    for line in (folder / f"{name}.afm").read_text().splitlines():
        if line.startswith("C "):
            fields = dict(part.split(None, 1) for part in line.split(" ;") if len(part.split()) > 1)
            widths[fields["N"]] = round(float(fields["WX"]))
            if int(fields["C"]) >= 0:
                codes[int(fields["C"])] = fields["N"]
    return widths, codes


def strings(title, codes):
    print(f"constexpr const char* {title}[256] = {{")
    for row in range(0, 256, 8):
        print("    " + " ".join(f'"{codes.get(c, "")}",' for c in range(row, row + 8)))
    print("};")


latin = [metrics(name) for name in LATIN]
names = {glyph_name(chr(value)) for value in [*range(32, 0x180), *map(ord, NAMES)]} | set(latin[0][1].values())
names |= {name.replace("cedilla", "commaaccent") for name in names}  # fonts call some of these letters so
names = {name for name in names if all(name in widths for widths, _ in latin)}


def coded(codec):
    codes = {}
    for code in range(32, 256):
        try:
            name = glyph_name(bytes([code]).decode(codec))
        except UnicodeDecodeError:
            name = "bullet"
        codes[code] = name if name in names else ""
    return codes


print("// Made by tools/make_standard_widths.py.")
strings("kStandardNames", latin[0][1])
strings("kWinAnsiNames", coded("cp1252") | {127: "bullet"})
strings("kMacRomanNames", coded("mac_roman"))
print("// Sans, sans bold, serif, serif bold, serif italic, serif bold italic; sorted by name.")
print("constexpr LatinWidths kLatinWidths[] = {")
for name in sorted(names):
    print(f'    {{"{name}", {{{", ".join(str(widths[name]) for widths, _ in latin)}}}}},')
print("};")
for title, name in (("Symbol", "StandardSymbolsPS"), ("Dingbats", "D050000L")):
    widths, codes = metrics(name)
    strings(f"k{title}Names", codes)
    print(f"constexpr GlyphWidth k{title}Widths[] = {{")
    for glyph in sorted(codes.values()):
        print(f'    {{"{glyph}", {widths[glyph]}}},')
    print("};")
