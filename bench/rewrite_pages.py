#!/usr/bin/env python3
"""Seconds and memory for rewriting the pages of growing documents, beside a plain rewrite by qpdf.

  bench/rewrite_pages.py [FOLDER WITH THE PROGRAMS]      build/release/bin unless given
"""
import pathlib
import resource
import subprocess
import sys
import tempfile
import time

from long_documents import write

PROGRAMS = pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else "build/release/bin")


def run(*command):
    start = time.perf_counter()
    subprocess.run(command, check=True, stderr=subprocess.DEVNULL)
    return time.perf_counter() - start


with tempfile.TemporaryDirectory() as folder:
    source, target = f"{folder}/in.pdf", f"{folder}/out.pdf"
    print(" pages  rewrite_pages  per page      qpdf  per page")
    for pages in (100, 1000, 5000):
        write(source, pages)
        ours = run(str(PROGRAMS / "rewrite_pages"), source, target)
        plain = run("qpdf", source, target)
        print(f"{pages:6}  {ours:11.2f} s  {1000 * ours / pages:5.2f} ms  {plain:6.2f} s  {1000 * plain / pages:5.2f} ms")
    print(f"most memory: {resource.getrusage(resource.RUSAGE_CHILDREN).ru_maxrss / 1024:.0f} MB")
