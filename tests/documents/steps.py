#!/usr/bin/env python3
"""Asks tools/steps what somebody asks who traces a page.

usage: steps.py STEPS PAGE_STEPS ARTICLE.pdf"""
import pathlib
import re
import subprocess
import sys
import tempfile

command, printer, article = sys.argv[1:]


def ask(*question):
    run = subprocess.run([command, article, "--printer", printer, "--page", "1", *question], capture_output=True, text=True)
    assert run.returncode == 0, run.stderr
    return run


# The source that has the last word on a heading, and both its answers.
for text, answer in {"Office of Wells": "no heading", "1 Introduction": "taken for a heading"}.items():
    told = ask("--text", text).stdout
    assert re.search(rf"=== Find Doc Structure .*\n(?!===).*\n.*# {answer}, .*{text}", told), told

# A source alone, and as a page file in which it does the same.
alone = ask("--source", "merge textlines", "--text", "1 Introduction", "--changes").stdout
assert alone.count("===") == 1 and '+      TextRun "Introduction"' in alone, alone
page_file = ask("--source", "merge textlines", "--cut")
assert page_file.stderr == "", page_file.stderr
before, after = page_file.stdout.split("=== after\n")
assert "\nrun Merge Textlines on new Region\n=== before\nPage\n" in before, before[:500]
assert after.count("TextLine") < before.count("TextLine"), "the source did nothing"

# Text that is no UTF-8, as an emoji in halves, comes out as it went in; a form feed ends no line.
with tempfile.TemporaryDirectory() as folder:
    line = b'  TextRun "\xed\xa0\xbd\xed\xb8\x80\x0c!"'
    other = pathlib.Path(folder, "printer")
    other.write_bytes(b"#!/bin/sh\ncat <<'END'\n=== 0 Add Word Breaks (Standard Initial)\nPage\n" + line + b"\nEND\n")
    other.chmod(0o755)
    told = subprocess.run([command, article, "--printer", other, "--page", "1"], capture_output=True)
    assert line in told.stdout.split(b"\n"), told

    # Signs are looked for, too, where somebody asks for nothing else.
    other.write_bytes(b"#!/bin/sh\ncat <<'END'\n=== 0 Add Word Breaks (Standard Initial)\nPage\n"
                      b'  TextRun "Name:"\n  TextRun "...."\nEND\n')
    told = subprocess.run([command, article, "--printer", other, "--page", "1", "--text", "..."], capture_output=True,
                          text=True, timeout=60)
    assert '"...."' in told.stdout and "Name" not in told.stdout, told.stdout
