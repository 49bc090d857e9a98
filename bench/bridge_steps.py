#!/usr/bin/env python3
"""Seconds and memory for loading and writing the structure of growing documents, beside a plain rewrite by qpdf.

  bench/bridge_steps.py [FOLDER WITH THE PROGRAMS]      build/release/bin unless given
"""
import pathlib
import resource
import subprocess
import sys
import tempfile
import time

PROGRAMS = pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else "build/release/bin")
PARAGRAPHS = 20


def write(path, pages):
    """Paragraphs that all hang below one element, and a link on each page."""
    with open(path, "wb") as out:
        places = {}

        def put(number, text):
            places[number] = out.tell()
            out.write(b"%d 0 obj\n%s\nendobj\n" % (number, text.encode()))

        out.write(b"%PDF-1.7\n")
        size = 3 + PARAGRAPHS + 1  # page, content, annotation; then elements, the link's last
        first = [6 + page * size for page in range(pages)]
        elements = [range(at + 3, at + size) for at in first]
        put(1, "<< /Type /Catalog /Pages 2 0 R /StructTreeRoot 3 0 R /MarkInfo << /Marked true >> >>")
        put(2, f"<< /Type /Pages /Count {pages} /MediaBox [0 0 595 842] /Kids ["
            + " ".join(f"{at} 0 R" for at in first)
            + "] /Resources << /Font << /F1 << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >> >> >>")
        put(3, f"<< /Type /StructTreeRoot /K 4 0 R /ParentTree 5 0 R /ParentTreeNextKey {2 * pages} >>")
        put(4, "<< /Type /StructElem /S /Document /P 3 0 R /K ["
            + " ".join(f"{number} 0 R" for page in elements for number in page) + "] >>")
        nums = []
        for page, own in enumerate(elements):
            nums.append(f"{2 * page} [" + " ".join(f"{number} 0 R" for number in own) + "]")
            nums.append(f"{2 * page + 1} {own[-1]} 0 R")
        put(5, "<< /Nums [" + "\n".join(nums) + "] >>")
        for page, at in enumerate(first):
            lines = [f"/{'Link' if i == PARAGRAPHS else 'P'} <</MCID {i}>> BDC BT /F1 10 Tf 72 {780 - 30 * i} Td "
                     f"(Paragraph {i} of page {page} records the depth of the harbour) Tj ET EMC"
                     for i in range(PARAGRAPHS + 1)]
            data = "\n".join(lines)
            put(at, f"<< /Type /Page /Parent 2 0 R /Contents {at + 1} 0 R /StructParents {2 * page}"
                f" /Annots [{at + 2} 0 R] >>")
            put(at + 1, f"<< /Length {len(data)} >>\nstream\n{data}\nendstream")
            put(at + 2, f"<< /Type /Annot /Subtype /Link /Rect [72 180 300 190] /P {at} 0 R"
                f" /StructParent {2 * page + 1} /A << /S /URI /URI (https://example.org) >> >>")
            for i, number in enumerate(elements[page]):
                link = i == PARAGRAPHS
                kids = f"[{i} << /Type /OBJR /Obj {at + 2} 0 R >>]" if link else i
                put(number, f"<< /Type /StructElem /S /{'Link' if link else 'P'} /P 4 0 R /Pg {at} 0 R /K {kids} >>")
        start = out.tell()
        out.write(b"xref\n0 %d\n0000000000 65535 f \n" % (len(places) + 1))
        out.writelines(b"%010d 00000 n \n" % places[number] for number in sorted(places))
        out.write(b"trailer\n<< /Root 1 0 R /Size %d >>\nstartxref\n%d\n%%%%EOF\n" % (len(places) + 1, start))


def run(*command):
    start = time.perf_counter()
    subprocess.run(command, check=True, stderr=subprocess.DEVNULL)
    return time.perf_counter() - start


with tempfile.TemporaryDirectory() as folder:
    source, tagged, target = (f"{folder}/{name}.pdf" for name in ("in", "pages", "out"))
    steps = str(PROGRAMS / "bridge_steps")
    print(" pages        page  growth         doc  growth        qpdf")
    before = None
    for pages in (1250, 2500, 5000):
        write(source, pages)
        seconds = [run(steps, source, tagged, "page"), run(steps, tagged, target, "doc"), run("qpdf", source, target)]
        growth = [f"{now / then:6.2f}" for now, then in zip(seconds, before)] if before else ["      "] * 3
        print(f"{pages:6}  {seconds[0]:8.2f} s  {growth[0]}  {seconds[1]:8.2f} s  {growth[1]}  {seconds[2]:8.2f} s")
        before = seconds
    print(f"most memory: {resource.getrusage(resource.RUSAGE_CHILDREN).ru_maxrss / 1024:.0f} MB")
