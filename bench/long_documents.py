"""Documents of any length for the benchmarks: pages of running text, ruled lines and clipped fills."""
import random

WORDS = "harbour council records the depth of basin and cost spare parts in spite heavy rain while road stays open".split()


def page(chance):
    """A page of running text with kerning, a ruled table and a few clipped fills."""
    lines = ["BT /F1 10 Tf 14 TL 72 760 Td"]
    for _ in range(45):
        pieces = "".join(f"({chance.choice(WORDS)[:4]}){chance.randint(-300, 40)}" for _ in range(14))
        lines.append(f"[{pieces}] TJ T*")
    lines.append("ET 0.5 w")
    for row in range(12):
        lines.append(f"q 72 {40 + 8 * row} 400 8 re W n 0.{row:02d} g 72 {40 + 8 * row} {20 * row} 8 re f Q")
        lines.append(f"72 {40 + 8 * row} m 472 {40 + 8 * row} l S")
    return "\n".join(lines).encode()


def write(path, pages):
    chance = random.Random(pages)
    objects = [b"<< /Type /Catalog /Pages 2 0 R >>", b"",
               b"<< /Type /Font /Subtype /Type1 /BaseFont /Times-Roman /Encoding /WinAnsiEncoding >>"]
    kids = []
    for _ in range(pages):
        data = page(chance)
        objects.append(b"<< /Length %d >>\nstream\n%s\nendstream" % (len(data), data))
        objects.append(b"<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents %d 0 R"
                       b" /Resources << /Font << /F1 3 0 R >> >> >>" % len(objects))
        kids.append(b"%d 0 R" % len(objects))
    objects[1] = b"<< /Type /Pages /Count %d /Kids [%s] >>" % (pages, b" ".join(kids))
    with open(path, "wb") as out:
        out.write(b"%PDF-1.7\n")
        places = []
        for number, body in enumerate(objects, 1):
            places.append(out.tell())
            out.write(b"%d 0 obj\n%s\nendobj\n" % (number, body))
        start = out.tell()
        out.write(b"xref\n0 %d\n0000000000 65535 f \n" % (len(objects) + 1))
        out.writelines(b"%010d 00000 n \n" % place for place in places)
        out.write(b"trailer\n<< /Root 1 0 R /Size %d >>\nstartxref\n%d\n%%%%EOF\n" % (len(objects) + 1, start))
