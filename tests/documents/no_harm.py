#!/usr/bin/env python3
"""Small files of kinds that tagging once harmed. Each must look as before and keep its text, as another reader has them.

usage: no_harm.py HOST [unittest's arguments]"""
import os
import pathlib
import re
import subprocess
import sys
import tempfile
import unittest
import zlib

HELVETICA = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"
LINE = "BT /F1 12 Tf 20 170 Td (A line of plain text.) Tj ET "


def stream(data, entries=""):
    return f"<<{entries}/Length {len(data)}>>\nstream\n{data}\nendstream"


def to_unicode(pairs, space="<00> <FF>"):
    return stream(f"/CIDInit /ProcSet findresource begin 12 dict begin begincmap 1 begincodespacerange {space} "
                  f"endcodespacerange {len(pairs)} beginbfchar {' '.join(pairs)} endbfchar endcmap end end")


def file_of(objects, trailer=""):
    """The first object is the catalog."""
    parts, table, size = ["%PDF-1.7\n"], "", 9
    for number, text in enumerate(objects, 1):
        table += f"{size:010} 00000 n \n"
        parts.append(f"{number} 0 obj\n{text}\nendobj\n")
        size += len(parts[-1])
    count = len(objects) + 1
    return ("".join(parts) + f"xref\n0 {count}\n0000000000 65535 f \n{table}"
            f"trailer\n<</Size {count}/Root 1 0 R{trailer}>>\nstartxref\n{size}\n%%EOF\n").encode("latin-1")


def pdf(content, *more, resources="", fonts="", page="", catalog="", trailer=""):
    """One page. /F1 is Helvetica; the further objects count from 6."""
    objects = [f"<</Type/Catalog/Pages 2 0 R{catalog}>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
               "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents 4 0 R"
               f"/Resources<</Font<</F1 5 0 R{fonts}>>{resources}>>{page}>>", stream(content), HELVETICA, *more]
    return file_of(objects, trailer)


def type3(glyphs, more=""):
    """A font whose codes from 32 on show the glyphs: pairs of name and object number."""
    return ("<</Type/Font/Subtype/Type3/FontBBox[0 0 1000 1000]/FontMatrix[.001 0 0 .001 0 0]"
            f"/CharProcs<<{''.join(f'/{name} {number} 0 R' for name, number in glyphs)}>>"
            f"/Encoding<</Differences[32{''.join('/' + name for name, _ in glyphs)}]>>"
            f"/FirstChar 32/LastChar {31 + len(glyphs)}/Widths[{' 600' * len(glyphs)}]{more}>>")


VERTICAL = ("<</Type/Font/Subtype/Type0/BaseFont/Gothic/Encoding/Identity-V/DescendantFonts[<</Type/Font"
            "/Subtype/CIDFontType0/BaseFont/Gothic/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>"
            "/FontDescriptor<</FontName/Gothic/Flags 4/FontBBox[0 -100 1000 900]>>>>]>>")
BLOCK = stream("600 0 0 0 500 700 d1 0 0 500 700 re f")
NOTHING = stream("600 0 0 0 0 0 d1")


def output(*command):
    return subprocess.run(command, capture_output=True, check=False).stdout


class NoHarm(unittest.TestCase):
    def tag(self, document, shows_more=False):
        """Leaves the result's text in self.text and its objects, unpacked, in self.source."""
        with tempfile.TemporaryDirectory() as folder:
            before, after = pathlib.Path(folder, "in.pdf"), pathlib.Path(folder, "out.pdf")
            before.write_bytes(document)
            done = subprocess.run([HOST, "tag", before, "-o", after], capture_output=True, text=True, check=False)
            self.assertTrue(after.exists(), done.stderr)
            self.written = after.read_bytes()
            self.text, self.old_text = (output("pdftotext", "-raw", file, "-").decode() for file in (after, before))
            self.source = output("qpdf", "--qdf", "--normalize-content=n", after, "-").decode("latin-1")
            old, new = (output("pdftoppm", "-r", "100", "-gray", file) for file in (before, after))
        self.assertEqual(len(old), len(new))
        self.assertEqual(any(abs(a - b) > 40 for a, b in zip(old, new)), shows_more, "pixels differ")

    def assert_same_letters(self):
        self.assertEqual(*(sorted(re.sub(r"[\s\u202a-\u202c]", "", text)) for text in (self.text, self.old_text)))

    def test_links_cost_in_step_with_their_number(self):
        def seconds(count):
            links = [f"<</Subtype/Link/Rect[{i % 100 * 3} {i // 100} {i % 100 * 3 + 2} {i // 100 + 1}]/Border[0 0 0]>>"
                     for i in range(count)]
            with tempfile.TemporaryDirectory() as folder:
                file = pathlib.Path(folder, "links.pdf")
                file.write_bytes(pdf(LINE, *links, page=f"/Annots[{' '.join(f'{6 + i} 0 R' for i in range(count))}]"))
                before = sum(os.times()[2:4])
                subprocess.run([HOST, "tag", file], capture_output=True, check=True)
                return sum(os.times()[2:4]) - before
        self.assertLess(seconds(4000), 20 * seconds(500))  # by the square it would be 64 times

    def test_glyphs_drawn_with_a_font_of_the_page(self):
        self.tag(pdf(LINE + "BT /F2 20 Tf 20 100 Td (!!) Tj ET", type3([("space", 7), ("a", 8)]), NOTHING,
                     stream("600 0 d0 BT /F3 900 Tf (a) Tj ET"), fonts=f"/F2 6 0 R/F3 {HELVETICA}"))

    def test_added_blanks_leave_no_ink(self):
        self.tag(pdf("BT /F2 12 Tf 20 100 Td [(!!!) -700 (!!)] TJ ET", type3([("space", 7), ("a", 7)], "/Resources<<>>"),
                     BLOCK, fonts="/F2 6 0 R"))
        self.assertEqual(self.text.split(), ["aaa", "aa"])

    def test_added_blanks_take_no_other_font(self):
        # Browsers end a piece of text where the font changes.
        self.tag(pdf("BT /F2 12 Tf 20 100 Td [(!!!) -700 (!!)] TJ ET", type3([("a", 7), ("b", 7)]), BLOCK, fonts="/F2 6 0 R"))
        self.assertEqual(self.text.split(), ["bbb", "bb"])
        self.assertIn("3 Tr", self.source)
        self.assertEqual(self.source.count(" Tf"), 1)

    def test_a_blank_before_right_to_left_text_moves_nothing(self):
        self.tag(pdf("0 Tc BT /F2 12 Tf 2 Tc 20 100 Td [(!!!) -900 (!!)] TJ ET",
                     type3([("space", 7), ("a", 8)], "/Resources<<>>/ToUnicode 9 0 R"), NOTHING, BLOCK,
                     to_unicode(["<20> <0020>", "<21> <05D0>"]), fonts="/F2 6 0 R"))

    def test_glyphs_that_share_their_text_with_a_blank_stay(self):
        self.tag(pdf('BT /F2 12 Tf 20 100 Td (!!") Tj ("!!) Tj 0 -14 Td ("!) Tj (#) Tj ET',
                     type3([("space", 7), ("a", 8), ("b", 8), ("c", 8)], "/Resources<<>>/ToUnicode 9 0 R"), NOTHING, BLOCK,
                     to_unicode(["<20> <0020>", "<21> <>", "<22> <05D005D10020>", "<23> <002005D2>"]), fonts="/F2 6 0 R"))

    def test_inline_image_with_short_and_long_keys(self):
        self.tag(pdf(LINE + "80 0 0 80 20 20 cm BI /W 1/H 1/BPC 8/CS/G/ColorSpace/Own/F/A85/Filter/AHx ID 20> EI",
                     resources="/ColorSpace<</Own/DeviceGray>>"))
        self.assertRegex(self.source, r"/F \[/AHx /A85 \] /Filter \[/AHx /AHx \]")

    def test_a_group_without_resources_blends_as_before(self):
        self.tag(pdf(LINE + "/X0 Do", stream("/G0 gs 1 1 0 rg 10 160 200 30 re f",
                                             "/Subtype/Form/BBox[0 0 300 200]/Group<</S/Transparency>>"),
                     resources="/XObject<</X0 6 0 R>>/ExtGState<</G0<</BM/Multiply>>>>"))
        self.assertNotIn("/Resources", re.search(r"/BBox \[[^]]*\]\s*/Group.*?stream", self.source, re.S)[0])

    def test_a_form_that_ends_in_a_clip_operator(self):
        self.tag(pdf(LINE + "q /X0 Do 0 0 300 200 re n Q 20 20 30 30 re f 100 20 m 200 90 l 200 20 l f",
                     stream("0 0 300 200 re W", "/Subtype/Form/BBox[0 0 300 200]/Resources<<>>"),
                     resources="/XObject<</X0 6 0 R>>"))

    def test_a_standard_font_gets_no_widths(self):
        self.tag(pdf("BT /F2 12 Tf 14 TL 20 170 Td (A long line of text that ends in a hy-) Tj "
                     "(phen, and a second one that ends in an-) ' (other one.) ' ET",
                     "<</Type/Font/Subtype/Type1/BaseFont/Courier>>", fonts="/F2 6 0 R"))
        self.assertIn("\xad", self.text)
        self.assertNotIn("/Widths", re.search(r"/BaseFont /Courier.*?endobj", self.source, re.S)[0])

    def test_a_narrowed_vertical_font(self):
        self.tag(pdf(LINE + "BT /F2 30 Tf 50 Tz 100 140 Td <002200230024> Tj ET", VERTICAL, fonts="/F2 6 0 R"))
        self.assertIn("50 Tz", self.source)

    def test_a_column_of_latin_letters_below_a_box(self):
        self.tag(pdf(LINE + "BT /F2 20 Tf 100 150 Td <002200230024> Tj ET 1 0 0 rg 80 118 40 35 re f", VERTICAL,
                     fonts="/F2 6 0 R"))

    def test_the_only_hyphen_of_a_subset_is_no_soft_one(self):
        self.tag(pdf("BT /F2 12 Tf 20 100 Td (\\2\\1\\2\\3\\2) Tj ET",
                     "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/FirstChar 1/LastChar 3/Widths[333 556 278]"
                     "/FontDescriptor<</FontName/Helvetica/Flags 32/FontBBox[0 -200 1000 900]>>"
                     "/Encoding<</BaseEncoding/WinAnsiEncoding/Differences[1/hyphen/a/space]>>>>", fonts="/F2 6 0 R"))
        self.assertEqual(self.text.strip(), "a-a a")

    def test_letters_that_claim_to_be_blanks_stay_painted(self):
        self.tag(pdf(LINE + "q 1 0 0 rg 10 90 m 90 80 l 50 150 l f Q BT /F2 12 Tf 30 100 Td (abba) Tj ET",
                     "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode 7 0 R>>",
                     to_unicode(["<61> <00A0>", "<62> <00A0>"]), fonts="/F2 6 0 R"))

    def test_text_that_the_edge_cuts_stays_on_its_ground(self):
        self.tag(pdf(LINE + "q 1 1 0 rg 0 0 300 60 re f Q BT /F2 12 Tf 20 -7 Td (!!) Tj ET",
                     type3([("space", 7), ("a", 8)], "/Resources<<>>"), NOTHING, BLOCK, fonts="/F2 6 0 R"))

    def test_what_a_white_shape_hides_stays_hidden(self):
        """A bar over the edge of a picture, which is no part of the picture, and a box over the dots that lead to a number."""
        self.tag(pdf(f"{LINE} q .5 0 0 .5 0 0 cm .3 .5 .6 rg 558 236 m 558 234 560 233 561 233 c 574 233 l 576 233 577 234 577 236 c "
                     "577 807 l 577 809 576 810 574 810 c 561 810 l 560 810 558 809 558 807 c h f .7 .8 .9 rg 568 246 m "
                     "448 246 352 152 352 37 c 352 -78 448 -171 568 -171 c 687 -171 784 -78 784 37 c 784 152 687 246 568 246 c f "
                     "1 g 0 0 600 18 re f Q"))
        self.tag(pdf(f"{LINE} BT /F1 12 Tf 20 100 Td (Pie) Tj /F1 3 Tf 25 0 Td [(.) {'-2000 (.)' * 25}] TJ ET 1 g 150 95 90 15 re f "
                     "0 g BT /F1 12 Tf 152 100 Td (The book p12) Tj ET"))

    def test_a_rule_on_the_edge_of_its_clip_is_seen(self):
        self.tag(pdf(f"{LINE} q 20 50.1 200 80 re W n 0 w 20 50.1 m 220 50.1 l S 20 130.1 m 220 130.1 l S "
                     "20 50.1 m 20 130.1 l S 220 50.1 m 220 130.1 l S Q"))

    def test_strokes_that_were_drawn_one_by_one_stay_so(self):
        self.tag(pdf(LINE + "0.3 w " + "".join(f"50 20 m {60 + i / 2} 140 l S " for i in range(40))))

    def test_a_drawing_on_a_ground_that_hides_others_stays_on_it(self):
        """On a page of so many strokes, those that lie close together are taken for one picture."""
        flecks = "".join(f"{10 + i % 40 * 7} {10 + i // 40 * 5} m {12 + i % 40 * 7} {15 + i // 40 * 5} {14 + i % 40 * 7} "
                         f"{12 + i // 40 * 5} {15 + i % 40 * 7} {10 + i // 40 * 5} c f " for i in range(1100))
        self.tag(pdf(f"0 0 1 rg {flecks} 1 1 0 rg 0 0 300 200 re f 0 g 50 40 m 70 150 120 150 140 40 c f {LINE}"))

    def test_narrow_bars_keep_their_fill_under_their_frames(self):
        bars = [f"{1700 + 52.6 * i} 360 42.1133 {600 + 100 * i} re" for i in range(6)]
        self.tag(pdf(LINE + f"0.1 0 0 0.1 0 0 cm 5 w 0 0 1 rg {' f '.join(bars)} f {' S '.join(bars)} S"))

    def test_a_raised_accent_stays_in_its_word(self):
        self.tag(pdf("BT /F2 12 Tf 20 100 Td (Die neue) Tj 52.7 2.4 Td (\\250) Tj -2.3 -2.4 Td (Ubung kommt.) Tj ET",
                     "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>", fonts="/F2 6 0 R"))
        self.assertEqual(self.text.split(), ["Die", "neue", "\u00DCbung", "kommt."])
        self.assertEqual(len(re.findall(r"/S /P\b", self.source)), 1)

    def test_words_stay_behind_an_accent_that_stands_alone(self):
        """The font gets a blank in the place of a code that it lists without a glyph."""
        font = ("<</Type/Font/Subtype/Type1/BaseFont/Times-Roman/Encoding<</Type/Encoding"
                f"/Differences[32/space 127/.notdef 128{'/.notdef' * 16} 152/tilde]>>>>")
        page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents {} 0 R/Resources<</Font<</F1 3 0 R/F2 4 0 R>>>>>>"
        self.tag(file_of(["<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[5 0 R 7 0 R]>>", HELVETICA, font,
                          page.format(6), stream("BT /F2 12 Tf 20 100 Td (Some text of the first page) Tj ET"), page.format(8),
                          stream("BT /F2 12 Tf 20 150 Td [(He)-250(said)-250(sue)]TJ 40 0 Td 0 0 Td ET BT /F2 12 Tf 20 100 Td "
                                 "[(A)-250(man)-250(a)]TJ 50.6 0 Td (\\230) Tj -1 0 Td [(no)-250(later)-250(he)-250(came)]TJ ET")]))

    def test_glyph_names_that_only_begin_like_numbers(self):
        self.tag(pdf("BT /F2 12 Tf 20 100 Td (!\"#) Tj ET",
                     type3([("space", 7), ("a", 8), ("unit", 8), ("unitless", 8)], "/Resources<<>>"), NOTHING, BLOCK,
                     fonts="/F2 6 0 R"))
        self.assert_same_letters()

    def test_glyph_names_that_mean_something_else(self):
        """Old fonts of drawings call the letters b, c and d so."""
        self.tag(pdf("BT /F2 12 Tf 20 100 Td (abcd dcb) Tj ET",
                     "<</Type/Font/Subtype/Type3/FontBBox[0 0 1000 1000]/FontMatrix[.001 0 0 .001 0 0]/CharProcs<</a 7 0 R"
                     "/FF 7 0 R/CR 7 0 R/ESC 7 0 R>>/Encoding<</Differences[97/a/FF/CR/ESC]>>/FirstChar 97/LastChar 100"
                     "/Widths[600 600 600 600]>>", BLOCK, fonts="/F2 6 0 R"))
        self.assert_same_letters()

    def test_greek_stays_greek(self):
        self.tag(pdf(LINE + "BT /F2 12 Tf 20 100 Td (abgd SDWP) Tj ET",
                     f"<</Type/Font/Subtype/Type1/BaseFont/Symbol/FirstChar 32/LastChar 126/Widths[{'500 ' * 95}]"
                     "/FontDescriptor<</FontName/Symbol/Flags 4/FontBBox[0 -200 1000 900]>>>>", fonts="/F2 6 0 R"))
        self.assert_same_letters()

    def test_a_text_that_builds_on_a_collection(self):
        glyphs = "<</Type/Font/Subtype/CIDFontType0/BaseFont/Batang/CIDSystemInfo<</Registry(Adobe)/Ordering(Korea1)" \
                 "/Supplement 1>>/FontDescriptor<</FontName/Batang/Flags 4/FontBBox[0 -100 1000 900]>>>>"
        self.tag(pdf(LINE + "BT /F2 12 Tf 20 100 Td [<06E206E3> -900 <06E406E5>] TJ ET",
                     f"<</Type/Font/Subtype/Type0/BaseFont/Batang/Encoding/Identity-H/DescendantFonts[{glyphs}]/ToUnicode 7 0 R>>",
                     stream("begincmap 1 begincodespacerange <0000> <FFFF> endcodespacerange /Adobe-Korea1-UCS2 usecmap endcmap"),
                     fonts="/F2 6 0 R"))
        self.assertIn("/Adobe-Korea1-UCS2 usecmap", self.source)
        self.assert_same_letters()

    def test_one_odd_font_leaves_the_page_its_tags(self):
        self.tag(pdf(LINE + "BT /F2 12 Tf 20 100 Td <00410042> Tj ET",
                     "<</Type/Font/Subtype/Type0/BaseFont/Odd/Encoding/Identity-H/DescendantFonts[null]>>", fonts="/F2 6 0 R"))
        self.assertIn("/S /P", self.source)
        self.assert_same_letters()

    def test_a_word_with_a_ligature_is_found(self):
        self.tag(pdf("BT /F2 12 Tf 20 100 Td (\\1gures and con\\1gurations) Tj ET",
                     "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding<</Differences[1/fi]>>>>", fonts="/F2 6 0 R"))
        self.assertIn("configurations", self.text)

    def test_a_blank_that_stands_for_a_soft_hyphen_stays(self):
        self.tag(pdf("BT /F1 12 Tf 20 100 Td (Some hy) Tj /Span<</ActualText<FEFF00AD>>>BDC ( ) Tj EMC "
                     "[278 (phenated words)] TJ ET"))
        self.assertRegex(self.text, "hy\xad\n?phenated")

    def test_actual_text_can_still_be_copied(self):
        self.tag(pdf("BT /F1 12 Tf 20 100 Td (The flag ) Tj /Span<</ActualText(of Spain)>>BDC (X) Tj EMC ( flies.) Tj ET "
                     "BT /F1 12 Tf 20 80 Td (I) Tj /Span<</ActualText(N)>>BDC (n) Tj EMC [450 (FO)] TJ ET"))
        self.assertRegex(self.text, r"The flag of Spain flies.\s+IN\s?FO")

    def test_an_accent_with_a_glyph_of_its_own_parts_no_word(self):
        """Its letter says it, as the marked content did. What has no accent needs both glyphs."""
        self.tag(pdf("BT /F1 12 Tf 20 100 Td (Ellos est) Tj /Span<</ActualText<FEFF00E1>>>BDC [(a) 473 (*)] TJ EMC "
                     "[-84 (n a)] TJ /Span<</ActualText<FEFF00FA>>>BDC (u) Tj [473 (*)] TJ EMC [-84 (n ) ] TJ "
                     "/Span<</ActualText(W)>>BDC (vv) Tj EMC (eb) Tj ET"))
        self.assertEqual(self.text.split(), ["Ellos", "est\u00e1n", "a\u00fan", "Web"])

    def test_a_letter_of_a_formula_is_told_once(self):
        """Some programs write for a glyph the first letter of its word, twice: "dd" for the second one of "dt"."""
        d, t, v = (letter.encode("utf-16-be").hex() for letter in "\U0001D451\U0001D461\U0001D463")
        self.tag(pdf(f"BT /F1 12 Tf 20 100 Td (Over ) Tj /F2 12 Tf <0001> Tj /Span<</ActualText<FEFF{d}{d}>>>BDC <0002> Tj EMC "
                     f"/F1 12 Tf ( at ) Tj /F2 12 Tf /Span<</ActualText<FEFF{v}{v}>>>BDC <0003> Tj EMC ET",
                     "<</Type/Font/Subtype/Type0/BaseFont/Formulas/Encoding/Identity-H/ToUnicode 7 0 R/DescendantFonts[<</Type/Font"
                     "/Subtype/CIDFontType2/BaseFont/Formulas/DW 600/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>"
                     "/FontDescriptor<</FontName/Formulas/Flags 4/FontBBox[0 -100 1000 900]>>>>]>>",
                     to_unicode([f"<0001> <{d}{d}>", f"<0002> <{t}{t}>", f"<0003> <{d}{d}>"], "<0000> <FFFF>"), fonts="/F2 6 0 R"))
        self.assertEqual(self.text.split(), ["Over", "\U0001D451\U0001D461", "at", "\U0001D463"])

    def test_an_empty_actual_text_says_nothing(self):
        """The first of two glyphs has the text of both."""
        self.tag(pdf("BT /F1 12 Tf 20 100 Td (Eat a ) Tj /Span<</ActualText(fi)>>BDC (f) Tj EMC /Span<</ActualText()>>BDC (i) Tj EMC "
                     "(sh, and no ) Tj /Span<</ActualText<FEFF>>>BDC (*) Tj EMC (more) Tj ET"))
        self.assertEqual(self.text.replace("\xad", "").split(), ["Eat", "a", "fish,", "and", "no", "more"])

    def test_a_vowel_parts_no_word_from_the_right(self):
        """The letter with the mark above it has a text of its own, as browsers write it."""
        self.tag(pdf("BT /F2 12 Tf 20 100 Td (#\") Tj /Span<</ActualText<FEFF05D105B7>>>BDC 14.4 0 Td ($) Tj 0 0 Td (!) Tj EMC "
                     "7.2 0 Td (\"#) Tj ET",
                     type3([("a", 7), ("b", 7), ("c", 7), ("mark", 8)], "/Resources<<>>/ToUnicode 9 0 R"), BLOCK,
                     stream("0 0 100 750 400 800 d1 100 750 300 50 re f"),
                     to_unicode(["<21> <05D1>", "<22> <05D0>", "<23> <05D2>", "<24> <05B7>"]), fonts="/F2 6 0 R"))
        self.assertEqual(self.source.count("/MCID "), 1)
        self.assertNotIn("/ActualText", self.source)

    def test_names_with_a_number_sign(self):
        self.tag(pdf(LINE, catalog="/Private<</#23Sq[/a#23b]>>"))
        self.assertRegex(self.written, rb"/#23Sq \[ /a#23b \]")

    def test_layers_have_a_tag(self):
        self.tag(pdf(LINE + "/OC/L BDC BT /F1 12 Tf 20 100 Td (In a layer) Tj ET 20 20 50 50 re f EMC", "<</Type/OCG/Name(L)>>",
                     resources="/Properties<</L 6 0 R>>", catalog="/OCProperties<</OCGs[6 0 R]/D<<>>>>"))
        self.assertIn("/OC /", self.source)
        self.assertNotRegex(self.source, r"/ +B[MD]C")

    def test_layers_within_layers_show_as_before(self):
        """Each kind of membership, within one that shows and one that does not."""
        kinds = ["/OCGs 6 0 R", "/OCGs 7 0 R", "/VE[/Not 6 0 R]", "/VE[/Not 7 0 R]", "/OCGs[7 0 R]/P/AllOff",
                 *(f"/OCGs[6 0 R 7 0 R]/P/{rule}" for rule in ("AllOn", "AnyOn", "AnyOff", "AllOff"))]
        boxes = "".join(f"/OC/{outer} BDC /OC/M{i} BDC {20 + 30 * i} {y} 20 20 re f EMC EMC "
                        for outer, y in (("On", 20), ("Off", 50), ("M6", 80)) for i in range(len(kinds)))
        self.tag(pdf(LINE + boxes + "/OC/Off BDC /Own Do EMC", "<</Type/OCG/Name(On)>>", "<</Type/OCG/Name(Off)>>",
                     stream("20 120 20 20 re f", "/Subtype/Form/BBox[20 120 40 140]/OC 6 0 R"),
                     *(f"<</Type/OCMD{kind}>>" for kind in kinds),
                     resources="/XObject<</Own 8 0 R>>/Properties<</On 6 0 R/Off 7 0 R" +
                     "".join(f"/M{i} {9 + i} 0 R" for i in range(len(kinds))) + ">>",
                     catalog="/OCProperties<</OCGs[6 0 R 7 0 R]/D<</OFF[7 0 R]>>>>"))

    def test_a_page_drawn_as_one_form_is_read(self):
        """Its clip, its patterns and its marks are those of the form."""
        tile = stream("1 0 0 rg 0 0 3 3 re f", "/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 7 7]/XStep 7/YStep 7"
                                               "/Resources<<>>")
        lines = "".join(f"/P<</MCID {i}>>BDC BT /F1 12 Tf 20 {150 - 14 * i} Td (and line {i} of a paragraph goes on to) Tj ET EMC "
                        for i in range(4))
        self.tag(pdf("q 0.9 0 0 0.9 11 5 cm /X Do Q 0 0 20 20 re f",
                     stream(f"{lines}/Pattern cs /T scn 20 20 300 40 re f q 2 0 0 2 0 0 cm",
                            "/Subtype/Form/BBox[5 5 280 190]/Matrix[1 0 0 1 3 2]"
                            "/Resources<</Font<</F1 5 0 R>>/Pattern<</T 7 0 R>>>>"), tile, resources="/XObject<</X 6 0 R>>"))
        self.assertEqual(re.findall(r"/S /(\w+)", self.source), ["Document", "P"])
        self.assertIn("line 3", self.text)

    def test_old_numbers_leave_forms(self):
        form = "/Subtype/Form/BBox[0 0 300 200]/Resources<</Font<</F1 5 0 R>>/XObject<</Y 7 0 R>>>>"
        self.tag(pdf(LINE + "/X Do", stream("/P<</MCID 70>>BDC BT /F1 12 Tf 20 100 Td (Outer) Tj ET EMC /Y Do", form),
                     stream("/P<</MCID 71>>BDC BT /F1 12 Tf 20 50 Td (Inner) Tj ET EMC", form.split("/XObject")[0] + ">>"),
                     resources="/XObject<</X 6 0 R>>"))
        self.assert_same_letters()
        self.assertNotRegex(self.source, "MCID 7[01]")

    def test_locked_attachments_stay_locked(self):
        secret = "".join(chr(i * 7 % 256) for i in range(48))
        keys = f"/O<{'ab' * 48}>/U<{'cd' * 48}>/OE<{'12' * 32}>/UE<{'34' * 32}>/Perms<{'56' * 16}>"
        document = pdf(LINE, stream(secret, "/Type/EmbeddedFile/Filter[/Crypt]/DecodeParms[<</Name/StdCF>>]"),
                       f"<</Filter/Standard/V 5/R 6/Length 256/P -4{keys}/StmF/Identity/StrF/Identity/EFF/StdCF"
                       "/CF<</StdCF<</AuthEvent/EFOpen/CFM/AESV3/Length 32>>>>>>",
                       catalog="/Names<</EmbeddedFiles<</Names[(a)<</Type/Filespec/F(a)/EF<</F 6 0 R>>>>]>>>>",
                       trailer="/Encrypt 7 0 R/ID[(a)(b)]")
        self.tag(document)
        for kept in (secret, "/Encrypt ", "/Crypt", "/EFF /StdCF", "cd" * 48, "/StructTreeRoot"):
            self.assertIn(kept.encode("latin-1"), self.written)

    def test_text_in_an_ink_of_which_none_is_black_stays_painted(self):
        """As a table says it, and a program."""
        entries = "/Domain[0 1]/Range[0 1 0 1 0 1 0 1]"
        self.tag(pdf("/Table cs 0 scn " + LINE + "/Program cs 0 scn BT /F1 12 Tf 20 100 Td (And another one.) Tj ET",
                     stream("000000ff00000000>", f"/FunctionType 0/Size[2]/BitsPerSample 8/Filter/ASCIIHexDecode{entries}"),
                     stream("{1 exch sub 0 0 0 4 3 roll}", f"/FunctionType 4{entries}"),
                     resources="/ColorSpace<</Table[/Separation/A/DeviceCMYK 6 0 R]/Program[/Separation/B/DeviceCMYK 7 0 R]>>"))

    def test_text_in_a_missing_font_is_read(self):
        """This viewer leaves it out, others take another font."""
        self.tag(pdf(LINE + "BT /Gone 12 Tf 20 100 Td (Lost font) Tj ET"), shows_more=True)
        self.assertIn("Lost font", self.text)

    def test_a_page_that_cannot_be_read_costs_only_itself(self):
        document = pdf(LINE, "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents 7 0 R/Resources<<>>>>",
                       stream("BT 20 100 Td (No font) Tj ET"))
        self.tag(document.replace(b"/Type/Pages/Count 1/Kids[3 0 R]>>\nendobj\n", b"/Count 2/Kids[6 0 R 3 0 R]     >>\nendobj\n"))
        self.assertIn("/MCID", self.source)

    def test_drawn_glyphs_use_what_each_of_their_pages_names(self):
        """On the second page one name means another font, and one is new."""
        page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents 4 0 R/Resources<</Font<</T 5 0 R/F1 6 0 R{}>>>>>>"
        courier = HELVETICA.replace("Helvetica", "Courier")
        self.tag(file_of(["<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 10 0 R]>>",
                          page.format(f"/A {HELVETICA}"), stream("BT /F1 12 Tf 20 170 Td (Some plain text.) Tj /T 40 Tf 0 -90 Td (!\") Tj ET"),
                          type3([("space", 7), ("a", 8), ("b", 9)]), HELVETICA, NOTHING,
                          *(stream(f"600 0 d0 BT /{font} 900 Tf (g) Tj ET") for font in "AB"),
                          page.format(f"/A {courier}/B {courier}")]))

    def test_odd_fonts_keep_their_text(self):
        """A map with one byte for a character, and one that breaks off before its end."""
        packed = zlib.compress(to_unicode([f"<{code:02x}> <{code + 1:04x}>" for code in range(97, 122)]).encode() + b" " * 900)[:-6]
        for more in (to_unicode([f"<{code:02x}> <{code + 1:02x}>" for code in range(97, 122)]),
                     stream(packed.hex() + ">", "/Filter[/ASCIIHexDecode/FlateDecode]")):
            self.tag(pdf("BT /F2 12 Tf 20 100 Td (gdkkn vnqkc) Tj ET", HELVETICA.replace(">>", "/ToUnicode 7 0 R>>"), more, fonts="/F2 6 0 R"))
            self.assertIn("hello world", self.text)
            self.assertIn("/S /P", self.source)

    def test_an_odd_last_byte_costs_nothing_else(self):
        self.tag(pdf(LINE + "BT /F2 20 Tf 100 150 Td <0022002300> Tj ET", VERTICAL, fonts="/F2 6 0 R"))
        self.assertIn("/S /P", self.source)

    def test_a_highlight_without_corners_covers_its_rectangle(self):
        for corners in ("", "/QuadPoints[20 180 130 180 20 165]"):
            self.tag(pdf(LINE, f"<</Type/Annot/Subtype/Underline/Rect[18 160 135 185]{corners}>>", page="/Annots[6 0 R]"))
            self.assertIn("/TextDecorationType /Underline", self.source)

    def test_a_document_that_only_says_that_it_is_tagged(self):
        for tree in ("", "/StructTreeRoot<</Type/StructTreeRoot/K<</S/Document/K[]>>>>"):
            self.tag(pdf(LINE, catalog=f"/MarkInfo<</Marked true>>{tree}"))
            self.assertIn("/S /P", self.source)


if __name__ == "__main__":
    HOST = sys.argv.pop(1)
    unittest.main()
