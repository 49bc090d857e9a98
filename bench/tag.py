#!/usr/bin/env python3
"""What tagging costs: processor seconds and most memory for documents of tests/data, as they are and repeated to
growing lengths, beside reading the words with their places (pdftotext -bbox-layout) and a plain rewrite (qpdf) of
the same file in the same run; and what many files cost in one call, beside a call for each.

  bench/tag.py [FOLDER WITH THE PROGRAMS [PAGES...]]      build/release/bin, 100 and 1000 unless given
"""
import os
import pathlib
import resource
import shutil
import subprocess
import sys
import tempfile
import time

TOP = pathlib.Path(__file__).resolve().parent.parent
PROGRAMS = pathlib.Path(sys.argv[1]) if len(sys.argv) > 1 else TOP / "build/release/bin"
LENGTHS = [int(pages) for pages in sys.argv[2:]] or [100, 1000]
DOCUMENTS = ["report", "article", "book", "statement", "slides", "japanese"]


def run(*command):
    """Processor seconds and megabytes of one command."""
    with subprocess.Popen(command, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL) as child:
        _, status, usage = os.wait4(child.pid, 0)
        child.returncode = os.waitstatus_to_exitcode(status)
    if child.returncode != 0:
        sys.exit(f"{command[0]} failed")
    return usage.ru_utime + usage.ru_stime, usage.ru_maxrss / 1024


def page_count(path):
    return int(subprocess.check_output(["qpdf", "--show-npages", path]))


def lengthened(path, pages, folder):
    """At least that many pages. Every copy is a file of its own, or all would share their fonts and streams."""
    copies = [shutil.copyfile(path, f"{folder}/{i}.pdf") for i in range(-(-pages // page_count(path)))]
    subprocess.check_call(["qpdf", "--keep-files-open=n", "--empty", "--pages", *copies, "--", f"{folder}/long.pdf"])
    return f"{folder}/long.pdf"


def measure(name, source, folder):
    pages = page_count(source)
    figures = [run(PROGRAMS / "tagwright_host", "tag", source, "-o", f"{folder}/out.pdf", "--force"),
               run("pdftotext", "-bbox-layout", source, f"{folder}/words.html"),
               run("qpdf", source, f"{folder}/plain.pdf")]
    # The system counts what this script had when it started the command, so less cannot be told.
    least = resource.getrusage(resource.RUSAGE_SELF).ru_maxrss / 1024
    memory = [f"{mb:.0f}" if mb > least else f"<{least:.0f}" for _, mb in figures]
    row = "".join(f"{s:8.2f} s {1000 * s / pages:7.2f} ms {mb:>5} MB" for (s, _), mb in zip(figures, memory))
    print(f"{name:10} {pages:5}  {row}   {figures[0][0] / (figures[1][0] + figures[2][0]):.2f}", flush=True)


def measure_batch(copies):
    """The same files in one call and one after another: seconds until all are done, and of processors."""
    with tempfile.TemporaryDirectory() as folder:
        files = [shutil.copyfile(TOP / f"tests/data/{name}.pdf", f"{folder}/{name}{i}.pdf")
                 for i in range(copies) for name in DOCUMENTS]
        tag = PROGRAMS / "tagwright_host", "tag", "--force"
        rows = []
        for calls in [[file] for file in files], [files]:
            start = time.monotonic()
            used = sum(run(*tag, *call)[0] for call in calls)
            rows.append((time.monotonic() - start, used))
    for name, (wall, used) in zip(("one by one", "in one call"), rows):
        print(f"{len(files)} files {name:12}{wall:7.2f} s, processors {used:.2f} s")
    print(f"{'':21}ratio {rows[1][0] / rows[0][0]:.2f}, processors {rows[1][1] / rows[0][1]:.2f}")


heads = "".join(f"{name:>10}   per page   memory" for name in ("tag", "pdftotext", "qpdf"))
print(f"{'':10} pages  {heads}   tag / (others)")
for name in DOCUMENTS:
    document = TOP / f"tests/data/{name}.pdf"
    with tempfile.TemporaryDirectory() as folder:
        measure(name, document, folder)
        for length in LENGTHS:
            measure(name, lengthened(document, length, folder), folder)
measure_batch(7)
