"""The program with the real plug-in: what it says of each file is true, and it leaves only results behind.

usage: command_line.py TAGWRIGHT_HOST
"""
import os
import pathlib
import re
import shutil
import signal
import subprocess
import sys
import tempfile
import time
import unittest

HOST = os.path.abspath(sys.argv.pop(1))
DATA = pathlib.Path(__file__).parent.parent / "data"

TEXT = "", "BT /F1 12 Tf 20 150 Td (Some words on a page.) Tj ET"
PICTURE = "", TEXT[1] + " 100 0 0 80 20 20 cm BI /W 2/H 2/BPC 8/CS/G/F/AHx ID 00FF80C0> EI"
SCAN = "", "300 0 0 200 0 0 cm BI /W 2/H 2/BPC 8/CS/G/F/AHx ID 00FF80C0> EI"
BLANK = "", ""
UNREADABLE = "/Filter/FlateDecode", "these bytes were never packed"
OLD_TAGS = "/StructTreeRoot<</Type/StructTreeRoot/K<</S/P/Pg 3 0 R/K 0>>>>"
SIGNED = "/AcroForm<</Fields[<</T(a)/Kids[<</FT/Sig/T(b)/V<</ByteRange[0 1 2 3]>>>>]>>]>>"


def pdf(*pages, catalogue="", info=""):
    kids = " ".join(f"{3 + 2 * i} 0 R" for i in range(len(pages)))
    objects = [f"<</Type/Catalog/Pages 2 0 R{catalogue}>>", f"<</Type/Pages/Count {len(pages)}/Kids[{kids}]>>"]
    for entries, content in pages:
        objects.append(f"<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents {len(objects) + 2} 0 R"
                       "/Resources<</Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>")
        objects.append(f"<<{entries}/Length {len(content)}>>stream\n{content}\nendstream")
    objects.append(f"<<{info}>>")
    file, table = "%PDF-1.7\n", f"xref\n0 {len(objects) + 1}\n0000000000 65535 f \n"
    for number, body in enumerate(objects, 1):
        table += f"{len(file):010} 00000 n \n"
        file += f"{number} 0 obj\n{body}\nendobj\n"
    return f"{file}{table}trailer<</Size {len(objects) + 1}/Root 1 0 R/Info {len(objects)} 0 R>>\nstartxref\n{len(file)}\n%%EOF\n"


class CommandLine(unittest.TestCase):
    def setUp(self):
        self.folder, self.scratch = (pathlib.Path(self.enterContext(tempfile.TemporaryDirectory())) for _ in "12")

    def put(self, name, text):
        (self.folder / name).write_text(text)

    def run_host(self, *words, **variables):
        done = subprocess.run([HOST, *words], cwd=self.folder, capture_output=True, text=True, check=False,
                              env=os.environ | {"TMPDIR": str(self.scratch)} | variables)
        self.assertEqual(os.listdir(self.scratch), [])
        return done.returncode, done.stderr

    def test_a_folder_of_mixed_files(self):
        cases = {  # the file, and what is said of it
            "blank": (pdf(BLANK), "written to blank-tagged.pdf, but nothing at all was tagged\n"),
            "broken": ("%PDF-1.7 and no more", "not written: it is no PDF document"),
            "certified": (pdf(TEXT, catalogue="/Perms<</DocMDP<<>>>>"), "not written: it is certified"),
            "gaps": (pdf(TEXT, UNREADABLE, BLANK, UNREADABLE, UNREADABLE),
                     "written to gaps-tagged.pdf, but pages 2, 4-5 were left without tags\n"),
            # That an entry about the document stands there twice is no damage worth a word.
            "good": (pdf(TEXT, BLANK, info="/Producer(a)/Producer(b)"), "written to good-tagged.pdf\n"),
            "old": (pdf(TEXT, catalogue=OLD_TAGS), "written to old-tagged.pdf\n  The tags that the file had were replaced"),
            "scan": (pdf(SCAN, SCAN), "written to scan-tagged.pdf, but pages 1-2 are pictures without text; run"),
            "claims": (pdf(BLANK, catalogue="/MarkInfo<</Marked true>>"), "written to claims-tagged.pdf, but nothing at all was tagged\n"),
            "partly": (pdf(TEXT, SCAN), "written to partly-tagged.pdf, but page 2 is a picture without text; run"),
            "signed": (pdf(TEXT, catalogue=SIGNED), "written to signed-tagged.pdf\n  The file is signed"),
            "tagged": (pdf(TEXT, catalogue=OLD_TAGS + "/MarkInfo<</Marked true>>"), "not written: it is tagged already"),
            "unreadable": (pdf(UNREADABLE), "not written: its pages cannot be read: a stream cannot be read to its end\n"),
        }
        for name, (text, _) in cases.items():
            self.put(f"{name}.pdf", text)
        shutil.copy(DATA / "locked.pdf", self.folder)
        cases["locked"] = None, "not written: its owner forbids changes"
        code, said = self.run_host("tag", *(f"{name}.pdf" for name in cases))
        self.assertEqual(code, 1)
        for name, (_, line) in cases.items():
            self.assertIn(f"{name}.pdf: {line}", said)
            self.assertEqual((self.folder / f"{name}-tagged.pdf").exists(), line.startswith("written"), name)
        self.assertNotRegex(said, "inflate|offset|object \\d")
        self.assertTrue(said.endswith("13 files: 1 done, 2 done with remarks, 5 written but not whole, 5 not written\n"), said)

        self.assertEqual(self.run_host("tag", "good.pdf", "gaps.pdf", "--force")[0], 3)
        self.assertEqual(self.run_host("tag", "good.pdf", "signed.pdf", "--force")[0], 0)
        code, said = self.run_host("tag", "gaps.pdf", "--force")
        self.assertEqual(code, 3)
        self.assertIn("pages 2, 4-5 were left without tags", said)

    def test_a_damaged_file_gets_a_result_unless_that_could_be_worse(self):
        cases = [  # the pages, the damage, and what is said
            ([TEXT], ("startxref", "lost"), "written to out.pdf\n  The file is damaged"),
            ([BLANK], ("startxref", "lost"), "not written: it is damaged, and nothing"),
            ([TEXT], ("/Contents 4", "/Contents 9"), "not written: it is damaged, and nothing"),
            ([TEXT, TEXT], ("[3 0 R 5 0 R]", "[3 0 R 2 0 R]"), "not written: it is so damaged"),
            ([TEXT], ("stream\nBT", "stream%BT"), "not written: it is so damaged"),
            ([TEXT], ("/Resources<<", "/Resources<</XObject<</Im#1 4 0 R>>"), "not written: it is so damaged"),
        ]
        for pages, damage, line in cases:
            with self.subTest(damage):
                (self.folder / "out.pdf").unlink(missing_ok=True)
                self.put("in.pdf", pdf(*pages).replace(*damage))
                self.assertIn(line, self.run_host("tag", "in.pdf", "-o", "out.pdf")[1])
                self.assertEqual((self.folder / "out.pdf").exists(), line.startswith("written"))

    def test_a_result_without_tags_is_no_reason_to_think_the_work_done(self):
        self.put("in.pdf", pdf(TEXT))
        self.assertEqual(self.run_host("order-fields", "in.pdf", "-o", "in-tagged.pdf"),
                         (0, "in.pdf: written to in-tagged.pdf\n  There are no form fields in it.\n"))
        self.assertEqual(self.run_host("tag", "in.pdf"),
                         (1, "in.pdf: not written: in-tagged.pdf exists already, but has no tags; "
                             "tag that one, or name a new one with -o\n"))
        self.assertEqual(self.run_host("tag", "in.pdf", "--force")[0], 0)
        self.assertIn("exists already; --force replaces it", self.run_host("tag", "in.pdf")[1])

    def test_finding_fields_costs_no_tags(self):
        shutil.copy(DATA / "form.pdf", self.folder)
        self.assertEqual(self.run_host("tag", "form.pdf")[0], 0)
        tagged = (self.folder / "form-tagged.pdf").read_bytes()
        self.assertIn("form.pdf: written to form-fields.pdf", self.run_host("find-fields", "form.pdf", "--force")[1])
        self.assertIn("form.pdf: written to form-ordered.pdf", self.run_host("order-fields", "form.pdf", "--force")[1])
        self.assertEqual((self.folder / "form-tagged.pdf").read_bytes(), tagged)
        self.assertIn("not written: form-tagged.pdf exists already and has tags, which its new version would not have",
                      self.run_host("find-fields", "form.pdf", "-o", "form-tagged.pdf")[1])

    def test_a_file_is_not_called_in_the_way_of_itself(self):
        self.put("in.pdf", pdf(TEXT))
        self.assertEqual(self.run_host("tag", "in.pdf", "-o", "in.pdf"),
                         (1, "in.pdf: not written: its result would take its place; name another with -o, or allow it with --force\n"))

    def test_results_are_no_input_for_the_next_time(self):
        for name in "ab":
            self.put(f"{name}.pdf", pdf(TEXT))
        self.put("old.pdf", pdf(TEXT, catalogue=OLD_TAGS + "/MarkInfo<</Marked true>>"))
        for _ in range(2):
            files = sorted(file.name for file in self.folder.glob("[ab]*.pdf"))
            self.assertEqual(self.run_host("tag", *files, "--force"),
                             (0, "a.pdf: written to a-tagged.pdf\nb.pdf: written to b-tagged.pdf\n2 files: 2 done\n"))
        self.assertEqual(len(list(self.folder.iterdir())), 5)
        self.assertEqual(self.run_host("tag", "a.pdf", "old.pdf", "--force"),
                         (1, "a.pdf: written to a-tagged.pdf\nold.pdf: not written: it is tagged already\n2 files: 1 done, 1 not written\n"))

    def test_a_batch_without_standard_channels_loses_no_file(self):
        for name in "abc":
            self.put(f"{name}.pdf", pdf(TEXT))
        done = subprocess.run(["sh", "-c", 'exec "$@" 0<&- 1>&- 2>&-', "sh", HOST, "tag", "a.pdf", "b.pdf", "c.pdf"], cwd=self.folder)
        self.assertEqual(done.returncode, 0)
        self.assertEqual(len(list(self.folder.glob("?-tagged.pdf"))), 3)

    def test_a_packed_table_of_objects_has_fields_that_all_readers_take(self):
        self.put("plain.pdf", pdf(TEXT))
        subprocess.run(["qpdf", "--object-streams=generate", "plain.pdf", "in.pdf"], cwd=self.folder, check=True)
        self.assertEqual(self.run_host("tag", "in.pdf", "-o", "out.pdf")[0], 0)
        self.assertRegex((self.folder / "out.pdf").read_bytes(), rb"/W \[( [124]){3} \]")

    def test_every_link_of_a_report_leads_somewhere(self):
        self.assertEqual(self.run_host("find-fields", DATA / "form.pdf", "-o", "out.pdf")[0], 0)
        report = (self.folder / "out.htm").read_text()
        self.assertIn("<H4>", report, "the hints for repair, which end in a link to a tool")
        self.assertLessEqual(set(re.findall(r'HREF="#([^"]*)', report)), set(re.findall(r'(?i)name="([^"]*)', report)))

    def test_the_report_stands_beside_the_result_and_leads_there(self):
        self.put("in.pdf", pdf(PICTURE))
        (self.folder / "in.pdf").chmod(0o600)
        self.assertEqual(self.run_host("tag", "in.pdf", "-o", "a#b c.pdf"),
                         (0, "in.pdf: written to a#b c.pdf\n"
                             "  Report: a#b c.htm (1 picture without alternate text)\n"))
        result, report = self.folder / "a#b c.pdf", self.folder / "a#b c.htm"
        self.assertEqual(set(re.findall(r'HREF="([^"#]+#page=\d+)', report.read_text())), {"a%23b%20c.pdf#page=1"})
        self.assertEqual([file.stat().st_mode & 0o777 for file in (result, report)], [0o600, 0o600])

        # A result without a report takes the old one with it.
        self.put("plain.pdf", pdf(TEXT))
        self.assertEqual(self.run_host("tag", "plain.pdf", "-o", result, "--force")[0], 0)
        self.assertFalse(report.exists())

    def test_a_web_page_of_the_users_own_stays(self):
        self.put("out.htm", "mine")
        for page in PICTURE, TEXT, PICTURE:
            self.put("in.pdf", pdf(page))
            said = self.run_host("tag", "in.pdf", "-o", "out.pdf", "--force")[1]
            self.assertEqual("Report: out.pdf.htm" in said, page == PICTURE)
            self.assertEqual((self.folder / "out.pdf.htm").exists(), page == PICTURE)
            self.assertEqual((self.folder / "out.htm").read_text(), "mine")

    def test_each_of_several_files_gets_the_report_that_it_gets_alone(self):
        for name in "ab":
            self.put(f"{name}.pdf", pdf(PICTURE, PICTURE))
        code, said = self.run_host("tag", "a.pdf", "b.pdf")
        self.assertEqual(code, 0)
        for name in "ab":
            self.assertIn(f"{name}.pdf: written to {name}-tagged.pdf\n"
                          f"  Report: {name}-tagged.htm (2 pictures without alternate text)\n", said)
            self.assertIn(f"{name}-tagged.pdf#page=2", (self.folder / f"{name}-tagged.htm").read_text())
        self.assertTrue(said.endswith("2 files: 0 done, 2 done with remarks\n"), said)

    def test_no_result_of_a_call_replaces_another(self):
        self.put("a.pdf", pdf(TEXT))
        self.put("a.PDF", pdf(BLANK))
        self.assertEqual(self.run_host("tag", "a.pdf", "./a.PDF", "--force"),
                         (1, "a.pdf: written to a-tagged.pdf\n"
                             "./a.PDF: not written: ./a-tagged.pdf is the result of a.pdf\n"
                             "2 files: 1 done, 1 not written\n"))

    def test_a_command_without_a_report_leaves_that_of_its_input(self):
        self.put("in.pdf", pdf(PICTURE))
        report = self.folder / "out.htm"
        self.assertEqual(self.run_host("tag", "in.pdf", "-o", "out.pdf")[0], 0)
        self.assertEqual(self.run_host("order-fields", "out.pdf", "-o", "out.pdf", "--force")[0], 0)
        self.assertTrue(report.exists())
        (self.folder / "out.pdf").unlink()
        self.assertEqual(self.run_host("order-fields", "in.pdf", "-o", "out.pdf")[0], 0)
        self.assertEqual(self.run_host("order-fields", "in.pdf", "-o", "out.pdf", "--force")[0], 0)
        self.assertFalse(report.exists(), "it spoke of another result")

    def test_a_report_that_cannot_be_made_is_missed_aloud(self):
        deep = "/".join(["d" * 200] * 3)
        (self.folder / deep).mkdir(parents=True)
        for name, variables, reason in ((f"{deep}/in.pdf", {}, "the file's path is too long"),
                                        ("in.pdf", {"TMPDIR": "/proc"}, "no temporary files can be made")):
            self.put(name, pdf(PICTURE))
            code, said = self.run_host("tag", name, **variables)
            self.assertEqual(code, 0)
            self.assertIn(f"There is no report: {reason}", said)

    def test_the_folder_of_the_program_can_be_moved(self):
        old, moved = pathlib.Path(HOST).parent.parent, self.folder / "moved"
        for part in "bin/tagwright_host", "lib/libheadless.so", "lib/tagwright.so":
            (moved / part).parent.mkdir(parents=True, exist_ok=True)
            shutil.copy(old / part, moved / part)
        libraries = subprocess.run(["ldd", moved / "bin/tagwright_host"], capture_output=True, text=True, check=True).stdout
        self.assertIn(str(moved), libraries)
        self.assertNotIn(str(old), libraries)

    def test_a_build_for_another_place_is_no_hindrance(self):
        source = DATA.parent.parent
        for home, stays in (source, True), (source / "src", False):
            (self.folder / "CMakeCache.txt").write_text(f"CMAKE_HOME_DIRECTORY:INTERNAL={home}\n")
            done = subprocess.run([source / "tools/drop_foreign_build", self.folder], capture_output=True, text=True, check=True)
            self.assertEqual([(self.folder / "CMakeCache.txt").exists(), done.stderr == ""], [stays, stays])

    def test_names_do_not_steer_the_terminal(self):
        said = self.run_host("tag", "a\x1b[2J\u009b2J\u00e9.pdf")[1]
        self.assertTrue(said.startswith("a [2J  2J\u00e9.pdf: not written"), said)

    def test_a_forced_end_leaves_no_temporary_files(self):
        self.put("in.pdf", pdf(*[PICTURE] * 300))
        host = subprocess.Popen([HOST, "tag", "in.pdf"], cwd=self.folder, stderr=subprocess.DEVNULL,
                                env=os.environ | {"TMPDIR": str(self.scratch)})
        while host.poll() is None and not os.listdir(self.scratch):
            time.sleep(0.01)
        host.send_signal(signal.SIGSTOP)  # so that both come before it can end by itself
        host.send_signal(signal.SIGTERM)
        host.send_signal(signal.SIGINT)
        host.send_signal(signal.SIGCONT)
        self.assertGreater(host.wait(), 128)
        self.assertEqual(os.listdir(self.scratch), [])
        self.assertEqual(os.listdir(self.folder), ["in.pdf"])


if __name__ == "__main__":
    unittest.main()
