/*
 * Takes forms through their whole life: the tree of form objects, the cutting of text into marks,
 * the recognition of fields, the page file, the stage script, the export to PDF and the matching
 * of item numbers. Recognition runs a list of named stages over a page, either the built-in ones
 * or those read from a script. Several tests share SmallForm as their page and compare the outcome
 * through Fields, which writes the fields of a page as one string.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <random>

#include "ks/forms/recognize/rec_form_field.h"
#include "ks/forms/recognize/stages.h"
#include "ks/forms/recognize/text_marks.h"
#include "ks/forms/tagging/analyze_form.h"
#include "model/forms/form_iter.h"
#include "pdfio/forms/form_export.h"
#include "tests/headless/written_pdf.h"
#include "tests/ks/forms/small_form.h"

namespace {

// The last argument decides whether fields are made at all; without it the stages still run and
// succeed. Clearing m_permitted first gives each run the same start.
bool Recognize(zqFormPage& page, const zqFormStages& stages = BuiltInStages(), bool create = true) {
  for (zqFormIter it(page); it; ++it) it.current()->m_permitted = false;
  zqRecFormField rec(page, true, create);
  return ExecuteScript(rec, stages);
}

// Writes type and description of each field in the order of the page. Every entry ends with a
// blank, the last one too, so expected strings need it as well.
std::string Fields(const zqFormPage& page) {
  std::string text;
  for (const zqFormField* field : zqFormObjects<zqFormField>(page, zqFormFields))
    text += std::string(field->GetTypeString()) + ":" + std::string(field->m_desc) + " ";
  return text;
}

TEST(FormTree, KeepsItsOrderThroughRandomEdits) {
  zqFormPage page;
  std::vector<zqFormObject*> nodes;
  // Every third node is a table and the others are groups, so the count further down has tables to
  // leave out. The page owns the nodes, and the list only points to them.
  for (int i = 0; i < 200; ++i)
    nodes.push_back(&page.Adopt(std::make_unique<zqFormGroup>(i % 3 ? zqFormLogicGrp : zqFormTable)));
  // The fixed seed gives the same edits on every run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int i = 0; i < 3000; ++i) {
    zqFormObject &a = *nodes[random() % nodes.size()], &b = *nodes[random() % nodes.size()];
    // The second node is the one that moves. If it were the same as the first or stood above it,
    // the move would hang a branch below itself.
    if (&a == &b || a.HasAsc(b, zqFormNode::kAnyDepth)) continue;
    if (i % 5 == 0) a.Append(b);
    if (i % 5 == 1) a.Prepend(b);
    if (i % 5 == 2) a.InsertBefore(b);
    if (i % 5 == 3) a.InsertAfter(b);
    // Every fifth round moves nothing and comes straight here. Where the move has just made the
    // two siblings, they also change places.
    if (a.HasSibling(b)) a.Parent()->Swap(a, b);
  }
  ASSERT_TRUE(page.IsValid(true));
  const std::vector<zqFormObject*> walk = zqFormObjects(page, zqFormAll);
  ASSERT_EQ(walk.size(), nodes.size());
  for (size_t i = 0; i < walk.size(); ++i) {
    // The expected value is 1, 0 or -1 by the order of the walk: for i = 5 and j = 3 it is 1. All
    // 40,000 pairs are compared.
    for (size_t j = 0; j < walk.size(); ++j) ASSERT_EQ(walk[i]->Compare(*walk[j]), (i > j) - (i < j));
  }
  zqFormIter backwards(page, zqFormAll, 0, false);
  for (size_t i = walk.size(); i-- > 0;) ASSERT_EQ(backwards--, walk[i]);
  EXPECT_FALSE(backwards);
  // Counted by hand as the nodes that are neither tables nor inside one, which is what an iterator
  // that passes over tables has to arrive at.
  const auto shown = std::ranges::count_if(
      walk, [](const zqFormObject* o) { return !o->IsOfType(zqFormTable) && !o->HasAscOfType(zqFormTable); });
  EXPECT_EQ(zqFormIter(page, zqFormAll, zqFormTable).count(true), shown);
  // The iterator steps on before the node it stood on is deleted. Depth 1 keeps it to the direct
  // kids, since those below go with their parents.
  for (zqFormIter kids(page, zqFormAll, 0, true, 1); kids;) delete kids++;
  EXPECT_EQ(page.NumKids(), 0u);
}

TEST(TextMarks, AreCutWhereTheKindChanges) {
  const std::pair<std::string_view, const char*> cases[] = {
      {"Name ______ Date ____", "text5 line7 text5 line4 "},
      {"\x8F Yes", "box2 text3 "},
      {"-.-.-.-.", "line4 line4 "},
      {"see 4.5 ..... 12", "text8 line6 text2 "},
      {"  __\x85\x85.", "line4 line3 "},
      {"a_b-c...", "text8 "},
      {"   ", ""}};
  for (auto [text, wanted] : cases) {
    std::string pieces;
    size_t length = 0;
    // Each round cuts one piece off the front, and the blanks around a piece count in its length:
    // "Name ______ " gives text5 and line7. Text of blanks alone has no kind and ends the loop
    // with nothing written.
    for (bool more = true; more; text.remove_prefix(length)) {
      zqTextMark mark;
      more = ClassifyAsciiArt(text, length, mark);
      if (mark.kind == zqFormNone) break;
      pieces += (mark.kind == zqFormOrthLine    ? "line"
                 : mark.kind == zqFormEnclosure ? "box"
                                                : "text") +
                std::to_string(length) + " ";
    }
    EXPECT_EQ(pieces, wanted);
  }
}

TEST(FormRecognition, MakesFieldsOnlyWhenItMay) {
  SmallForm found, grouped;
  ASSERT_TRUE(Recognize(found));
  // The literal is split before the "e", which would otherwise be read as one more digit of the
  // hex escape.
  EXPECT_EQ(Fields(found),
            "FillInUL:Gr\xF6\xDF"
            "e CloseComb:Field 1 RadioBtn1:Yes RadioBtn1:No ");
  ASSERT_TRUE(Recognize(grouped, BuiltInStages(), false));
  EXPECT_EQ(Fields(grouped), "");
}

TEST(FormPageFile, ComesBackWithItsLinks) {
  SmallForm page;
  ASSERT_TRUE(Recognize(page));
  zqFormObject::SetStrings(page.m_wpageName, page.m_pageName, L"<internal>");
  int32_t number = 0;
  for (zqFormObject* cell : zqFormObjects(page, zqFormFormCell)) cell->m_id = ++number;
  const ScratchFolder folder;
  ASSERT_TRUE(page.Save(folder.file("a.ffo").c_str()));
  zqFormPage read;
  ASSERT_TRUE(read.Load(folder.file("a.ffo").c_str()));
  EXPECT_TRUE(read.IsPlausible());
  EXPECT_EQ(Fields(read), Fields(page));
  std::string again;
  ASSERT_TRUE(read.SaveText(again));
  // Saving the loaded page again must give the same bytes, which also covers what Fields does not
  // show.
  EXPECT_EQ(again, bytesOf(folder.file("a.ffo")));
  const auto* const box = static_cast<zqFormCell*>(read.LastDescNodeOfType(zqFormFormCell));
  // Links must lead to objects of the page that was read. A cell and its left neighbour also share
  // one line object between them, not two equal ones.
  EXPECT_EQ(box->m_owner, read.FirstDescNodeOfType(zqFormCloseComb));
  EXPECT_EQ(box->CellID(zqHeadingLeft)->m_lines[zqHeadingRight], box->m_lines[zqHeadingLeft]);
}

TEST(FormPageFile, IsRefusedWhenBroken) {
  // The first argument is the number of kids that the page announces, so a case can make it
  // disagree with the records that follow.
  const auto file = [](const char* kids, const std::string& records) {
    return "1.0 " + std::string(kids) + "\nname\n600 0 99 0 99 0 0 0\n\n" + records;
  };
  const std::string line = "0 1 0 1 0 9 0 99\n1 0 0 0\n";
  std::string nested;
  // A hundred thousand records one inside the other. Refusing them must be an ordinary false, as
  // running out of stack would end the whole test program.
  for (int i = 0; i < 100'000; ++i) nested += "10 0 0 1 0 9 0 9\na\nb\n1 100\n";
  // The plain file loads, so each refusal below is due to what was changed in it.
  EXPECT_TRUE(zqFormPage().LoadText(file("1", line)));
  for (const std::string& text :
       {file("2000000000", line), file("2", line + line), file("1", line.substr(0, line.size() - 1)),
        file("1", "40" + line.substr(1)), file("1", "8 0 0 1 0 9 0 9\na\nb\n0 100\n"),
        file("1", "1 0 0 1 0 9 0 9\n1 1 7 0 0 0\n"), file("1", nested + line)}) {
    // The message is cut to 90 characters because the nested file has 2.7 million.
    EXPECT_FALSE(zqFormPage().LoadText(text)) << text.substr(0, 90);
  }
}

TEST(FormScript, TakesThePlaceOfTheBuiltInStagesWhileItIsNewer) {
  const ScratchFolder folder;
  const std::string script = folder.file("FormScript.zqs"),
                    place = std::filesystem::path(script).parent_path();
  std::ofstream(folder.file("program")) << "x";
  std::ofstream(script)
      << "  // note\n\n create orths lists\nSpy\nCreate UL Cells\nCreate String Fields\nno line feed";
  const auto built = std::filesystem::last_write_time(folder.file("program"));
  // With equal times the script is not newer, and the built-in stages stay in use. Five seconds
  // more are enough to tip it.
  std::filesystem::last_write_time(script, built);
  EXPECT_EQ(AcquireScript(place, "program"), BuiltInStages());
  std::filesystem::last_write_time(script, built + std::chrono::seconds(5));
  const std::optional<zqFormStages> stages = AcquireScript(place, "program");
  ASSERT_TRUE(stages);
  // The last line of the script has no line feed and is not taken, so the list that is written out
  // ends with the stage before it.
  EXPECT_TRUE(bytesOf(folder.file("FormScript.zqc"))
                  .ends_with("\"Spy\",\n\t\"Create UL Cells\",\n\t\"Create String Fields\"\n};\n"));

  int spied = 0;
  // The callback counts its calls and returns true, so the stages after "Spy" go on.
  SmallForm page([](zqFormObject*, void* count) { return ++*static_cast<int*>(count) > 0; }, &spied);
  EXPECT_TRUE(Recognize(page, *stages));
  EXPECT_EQ(spied, 1);
  EXPECT_EQ(Fields(page), "FillInUL: FillInUL: ");  // nothing has filtered the rule
  // Stage names have to fit exactly: one blank too many and the run fails.
  EXPECT_FALSE(Recognize(page, {"Spy "}));

  std::string many;
  // A script may have 64 stages; with one more it is refused as a whole.
  for (int i = 0; i < 64; ++i) many += "Spy\n";
  EXPECT_TRUE(ReadScript(many));
  EXPECT_FALSE(ReadScript(many + "Spy\n"));
}

TEST(FormExport, WritesPathsInPoints) {
  // Gives the abstract exporter what it needs to be created. The two lists are not used here, as
  // the test calls the path functions directly.
  struct Export : zqExpFormPDF {
    explicit Export(zqFormPage& page) { m_page = &page; }
    bool ProcessList(zqFormPage&, const char*, int32_t) override { return false; }
    bool ProcessList(zqFormPage&, zqFormProcessMode, HostPage) override { return false; }
  };
  SmallForm page;
  Export paths(page);
  paths.PushTransformCoord(0, 100);
  // A unit is 0.12 points: 100 high gives 12 and 91 wide gives 10.92. With the origin pushed to
  // the lower edge at 100, the box starts at 0 0 although page coordinates run downwards.
  EXPECT_EQ(paths.ShapeString({0, 100, 0, 91}, zqBoxSquare, false), "0 0 10.92 12 re\nS\n");
  EXPECT_EQ(paths.ShapeString({0, 100, 0, 100}, zqBoxDiamond, true),
            "6 12 m\n12 6 l\n6 0 l\n0 6 l\n6 12 l\nf\n");
  // Each quarter is a curve whose control points lie 0.56 of the radius from the middle: 6 + 0.56
  // * 6 = 9.36.
  EXPECT_TRUE(paths.OvalString({0, 100, 0, 100})
                  .starts_with("6 12 m\n9.36 12 12 9.36 12 6 c\n12 2.64 9.36 0 6 0 c\n"));
}

TEST(ItemIDs, MatchInFullOrByTheirLetter) {
  const std::tuple<const char*, const char*, bool> cases[] = {
      {"12", " 12 ", true}, {"3b", "b", true}, {"12", "13", false},
      {"3b", "3c", false},  {"0", "0", false}, {"99999999999999", "1", false}};
  for (const auto& [a, b, same] : cases)
    EXPECT_EQ(
        zqAnalyzeForm::IDsMatch(zqAnalyzeForm::IsValidID(a).value(), zqAnalyzeForm::IsValidID(b).value()),
        same)
        << a;
  for (const char* text : {"A", "a1", "12.", "1ab"}) EXPECT_FALSE(zqAnalyzeForm::IsValidID(text)) << text;
}

}  // namespace
