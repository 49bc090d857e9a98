#!/usr/bin/env python3
"""What tagging costs: seconds and most memory for growing documents, beside reading the words with their places
(pdftotext -bbox-layout) and a plain rewrite (qpdf) of the same file in the same run.

  bench/tag.py [FOLDER WITH THE PROGRAMS]      build/release/bin unless given
"""
import os
import pathlib
import subprocess
import sys
import tempfile
import time

from long_documents import write

PROGRAMS = pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else "build/release/bin")


def run(*command):
    """Seconds and megabytes of one command."""
    start = time.perf_counter()
    with subprocess.Popen(command, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL) as child:
        _, status, usage = os.wait4(child.pid, 0)
        child.returncode = os.waitstatus_to_exitcode(status)
    if child.returncode != 0:
        sys.exit(f"{command[0]} failed")
    return time.perf_counter() - start, usage.ru_maxrss / 1024


with tempfile.TemporaryDirectory() as folder:
    source, target = f"{folder}/in.pdf", f"{folder}/out.pdf"
    commands = {
        "tag": (str(PROGRAMS / "tagwright_host"), "tag", source, "-o", target, "--force"),
        "pdftotext": ("pdftotext", "-bbox-layout", source, f"{folder}/words.html"),
        "qpdf": ("qpdf", source, f"{folder}/plain.pdf"),
    }
    print("pages  " + "".join(f"{name:>10}   per page   memory" for name in commands) + "   tag / (others)")
    for pages in (100, 1000, 5000):
        write(source, pages)
        figures = [run(*command) for command in commands.values()]
        row = "".join(f"{s:8.2f} s  {1000 * s / pages:6.2f} ms  {mb:4.0f} MB" for s, mb in figures)
        print(f"{pages:5}  {row}   {figures[0][0] / (figures[1][0] + figures[2][0]):.2f}", flush=True)
