/*
 * Checks the script from three sides: zqScriptText turns text into passes, groups and references
 * or names the mistake with its line; zqScript makes the sources of a pass when it is acquired and
 * drops them when it is released; and a newer Script.zqs on disk replaces the built-in script.
 * Making a source needs its name registered in zqKSFactory, so the Script fixture registers two
 * and holds a Session open around the test. MaskSource counts its living objects, and the fixture
 * expects none to remain at the end.
 */
#include "engine/script.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <utime.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

#include "engine/factory.h"
#include "engine/script_text.h"
#include "ks/catalogue.h"
#include "run/session.h"

namespace {

std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  std::ostringstream text;
  text << file.rdbuf();
  return text.str();
}

/// The passes as empty groups, so that a text is a whole script.
std::string AllPasses() {
  // With 17 passes, as the line numbers expected further down imply, the text has 17 lines.
  std::string text;
  for (int32_t pass = 0; pass < zqPassCount; ++pass)
    text += std::string("start ") + zqScript::PassName(pass) + " pass\n";
  return text;
}

class Session {
 public:
  // Assigned in the body because data is declared first: in an initializer list, NewSession would
  // get m_id and m_before before they are set.
  Session() { data = zqSession::NewSession(m_id, m_before); }
  ~Session() { zqSession::FreeSession(m_id, m_before); }
  zqSessionData* data;

 private:
  uint32_t m_id = 0, m_before = 0;
};

/// Knows the masks that it was made with.
class MaskSource : public zqKS {
 public:
  MaskSource(uint32_t on, uint32_t except) : zqKS(on, except) { ++alive; }
  ~MaskSource() override { --alive; }
  uint32_t On() const { return m_onMask; }
  uint32_t Except() const { return m_exceptMask; }
  static inline int alive = 0;
};

constexpr zqKSMaker kMasks[] = {{"Masks", &zqMakeKS<MaskSource>}, {"Other Masks", &zqMakeKS<MaskSource>}};

class Script : public testing::Test {
 protected:
  Script() { zqKSFactory::Add(kMasks); }
  // Runs after the test's own scripts are gone but before m_session is destroyed, so sources still
  // counted here were left over.
  ~Script() override {
    zqKSFactory::Remove(kMasks);
    EXPECT_EQ(MaskSource::alive, 0);
  }
  Session m_session;
};

TEST(BuiltInScript, NamesWhatTheCatalogueHas) {
  std::set<std::string> known;
  {
    Session session;
    for (const zqKSMaker& maker : zqKSCatalogue()) {
      EXPECT_TRUE(known.insert(maker.name).second) << maker.name << " stands twice in the catalogue";
      EXPECT_STREQ(maker.make(0, 0)->Name(), maker.name);
    }
  }
  std::istringstream script(ReadFile(SOURCE_DIR "/src/resources/Script.zqs"));
  std::string whole;
  for (std::string line; std::getline(script, line);) {
    if (line.rfind("  run ", 0) == 0) {
      size_t end = line.size();
      // In a line with two blanks and then run A B on new Region, the name starts at 6, the
      // nearest clause at 9, and substr(6, 3) is A B. A clause that is absent gives npos, which
      // min passes over.
      for (const char* clause : {" on ", " containing ", " except "}) end = std::min(end, line.find(clause));
      const std::string name = line.substr(6, end - 6);
      EXPECT_TRUE(known.contains(name)) << name << " is not in the catalogue";
    }
    whole += line + "\n";
  }

  zqScriptText text;
  ASSERT_TRUE(text.ReadText(whole, true)) << text.Error();
  // These totals belong to Script.zqs and change with it, whenever a group, source, reference or
  // parameter is added or taken away.
  EXPECT_EQ(text.NumGroups(), 50u);
  EXPECT_EQ(text.NumSources(), 143u);
  EXPECT_EQ(text.NumRefs(), 290u);
  EXPECT_EQ(text.Params().size(), 38u);
}

TEST(ScriptText, LinesSelectObjects) {
  // Names joined by "and" share one mask: TextLines 0x4 and Paragraphs 0x20000 make 0x20004.
  // Members left out of a case are zero or null, so it also checks that clauses not written stay
  // empty. Case and plural make no difference, and "this" stands for no aspect.
  const struct {
    const char* line;
    zqScriptQual_tag want;
  } cases[] = {
      {"run A B on new Region", {.on = 0x800000, .onAspect = "new"}},
      {"run A B on this Region", {.on = 0x800000}},
      {"RUN A B ON ALL REGIONS", {.on = 0x800000}},
      {"run A B on TextLines and Paragraphs", {.on = 0x20004}},
      {"run A B on Containers", {.on = 0x3FFF0000}},
      {"run A B on Text except Diagram and Artifact  // comment", {.on = 0x4, .except = 0x4C0000}},
      {"run A B on Region containing new Paragraph except Table containing TableCell",
       {.on = 0x800000,
        .containing = 0x20000,
        .except = 0x80000,
        .exceptContaining = 0x200000,
        .containingAspect = "new"}},
      {"run A B", {}},
  };
  for (const auto& [line, want] : cases) {
    zqScriptText text;
    ASSERT_TRUE(text.ReadText(std::string("start Form Order pass\n") + line, false)) << line << text.Error();
    const zqScriptRef_tag& ref = text.Passes()[zqPassFormOrder]->refs[0];
    const zqScriptQual_tag& got = ref.selection;
    EXPECT_STRCASEEQ(ref.Source()->name, "A B");
    EXPECT_EQ(got.on, want.on) << line;
    EXPECT_EQ(got.containing, want.containing) << line;
    EXPECT_EQ(got.except, want.except) << line;
    EXPECT_EQ(got.exceptContaining, want.exceptContaining) << line;
    EXPECT_STREQ(got.onAspect, want.onAspect) << line;
    EXPECT_STREQ(got.containingAspect, want.containingAspect) << line;
    EXPECT_EQ(got.exceptAspect, nullptr) << line;
  }
}

TEST(ScriptText, MistakesAreNamedWithTheirLine) {
  std::string manyNames = "functional group G\n";
  for (int i = 0; i < 193; ++i) manyNames += "run S" + std::to_string(i) + "\n";
  std::string manyRefs = "functional group G\n";
  for (int i = 0; i < 513; ++i) manyRefs += "run S\n";
  const std::string group = "functional group G\n";
  // Group names are compared without case, a loop is found on the line that closes it, and a long
  // comment line is no mistake. The last case drops the first of 17 passes, which leaves 16 lines.
  const struct {
    std::string text;
    const char* error;
  } cases[] = {
      {group + "run A on new", "syntax error at line 2"},
      {group + "run A on Region containing Cell", "syntax error at line 2"},
      {group + "run A containing Paragraph on Page", "syntax error at line 2"},
      {group + "run A on Region or Table", "syntax error at line 2"},
      {group + "run A on", "syntax error at line 2"},
      {group + "run on Region", "syntax error at line 2"},
      {"run A", "syntax error at line 1"},
      {group + "start parameters\nrun A", "syntax error at line 3"},
      {group + "run A\nfunctional group g", "syntax error at line 3"},
      {"\n// fine\nset Page Window Size = 5x", "syntax error at line 3"},
      {"set Page Window Size = 3000000000", "syntax error at line 1"},
      {group + "run a b c d e f g h i j k l m n o p q r s t u v w x", "maxWord limit reached at line 2"},
      {group + "run " + std::string(40, 'a') + " " + std::string(40, 'b'), "maxID limit reached at line 2"},
      {manyNames, "maxKSDs limit reached at line 194"},
      {manyRefs, "maxRefs limit reached at line 514"},
      {"functional group A\ndo B\nfunctional group B\ndo A", "group 'A' contains itself at line 4"},
      {"functional group A\n" + std::string(300, '/') + " run this", ""},
      {AllPasses().substr(AllPasses().find('\n') + 1), " at line 16"},
  };
  for (const auto& [text, error] : cases) {
    zqScriptText script;
    const bool complete = text.rfind("start Standard", 0) == 0;
    EXPECT_EQ(script.ReadText(text, complete), *error == '\0') << text;
    EXPECT_EQ(script.Error(), error) << text;
  }
}

TEST_F(Script, SourcesLiveWhileTheirPassIsAcquired) {
  zqScript script("", "");
  const char* error = nullptr;
  ASSERT_TRUE(
      script.SetText("start Standard Initial pass\n run Masks on Region except Table\n do G on Paragraph\n"
                     "functional group G\n run masks\n run Other Masks on TextLine\n"
                     "start Standard Document pass\n run Other Masks\n"
                     "start Form Final pass\n run Masks\n run No Such Source\n",
                     error));
  EXPECT_EQ(script.AcquirePass(static_cast<zqKSPassType>(-1), error), nullptr);
  zqScriptFGD_tag* pass = script.AcquirePass(zqPassStandardInitial, error);
  ASSERT_NE(pass, nullptr);
  EXPECT_EQ(error, nullptr);
  // One object for both lines, made for the last of them; it inherits what the group works on.
  const auto* source = static_cast<MaskSource*>(pass->refs[0].Source()->source);
  EXPECT_EQ(source, pass->refs[1].Group()->refs[0].Source()->source);
  // The masks of the first line, Region except Table, are replaced: the line in G names no object
  // and so takes Paragraph from the line that calls G.
  EXPECT_EQ(source->On(), zqTypeParagraph);
  EXPECT_EQ(source->Except(), 0u);
  EXPECT_EQ(MaskSource::alive, 2);

  // The document's pass works on the document, and takes over the source that it shares.
  zqScriptFGD_tag* document = script.AcquirePass(zqPassStandardDocument, error);
  EXPECT_EQ(static_cast<MaskSource*>(document->refs[0].Source()->source)->On(), zqTypeDocument);
  EXPECT_EQ(MaskSource::alive, 2);
  EXPECT_TRUE(script.ReleasePass(pass));
  EXPECT_TRUE(script.ReleasePass(document));
  EXPECT_EQ(MaskSource::alive, 0);

  // The missing name fails the whole pass, although Masks before it is registered; the fixture
  // then checks that no source is left.
  EXPECT_EQ(script.AcquirePass(zqPassFormFinal, error), nullptr);
  EXPECT_STREQ(error, "cannot allocate KS 'No Such Source'");
}

TEST_F(Script, TwoRunsHaveSourcesOfTheirOwn) {
  zqKSFactory::Add(zqKSCatalogue());
  const char* error = nullptr;
  zqScript first("", ""), second("", "");
  zqScriptFGD_tag* a = first.AcquirePass(zqPassStandardFinal, error);
  zqScriptFGD_tag* b = second.AcquirePass(zqPassStandardFinal, error);
  ASSERT_TRUE(a != nullptr && b != nullptr) << error;
  EXPECT_NE(a->refs[0].target, b->refs[0].target);
}

class ScriptFile : public Script {
 protected:
  ScriptFile() {
    char folder[] = "/tmp/script-XXXXXX";
    m_folder = mkdtemp(folder);
    // The script's date is measured against this file: 999 is too old, 2000 is newer than 1000.
    Write("program", "", 1000);
  }
  ~ScriptFile() override { std::filesystem::remove_all(m_folder); }
  void Write(const std::string& name, const std::string& text, time_t date) {
    std::ofstream(m_folder + "/" + name) << text;
    // The stream is a temporary and closed by now; set any earlier, the date would be lost to the
    // write.
    const utimbuf times = {date, date};
    ASSERT_EQ(utime((m_folder + "/" + name).c_str(), &times), 0);
  }
  /// The value that the loaded script gives the parameter; -1 when loading fails.
  int32_t Load(std::string* reason = nullptr) {
    zqScript script(m_folder.c_str(), "program");
    const char* error = nullptr;
    // -1 is no pass: the call loads the script, which puts its parameters into the session, and
    // yields no sources to release.
    script.AcquirePass(static_cast<zqKSPassType>(-1), error);
    if (reason != nullptr && error != nullptr) *reason = error;
    int32_t value = 0;
    m_session.data->m_process.GetParameter("Page Window Size", value);
    return error == nullptr ? value : -1;
  }
  std::string m_folder;
};

TEST_F(ScriptFile, ReplacesTheBuiltInScriptWhenNewer) {
  const std::string text = AllPasses() + "run Masks\nset Page Window Size = 7";
  const int32_t builtIn = Load();
  ASSERT_NE(builtIn, 7);
  Write("Script.zqs", text, 999);
  EXPECT_EQ(Load(), builtIn);
  EXPECT_FALSE(std::filesystem::exists(m_folder + "/Script.zqc"));

  Write("Script.zqs", text, 2000);
  EXPECT_EQ(Load(), 7);
  EXPECT_NE(ReadFile(m_folder + "/Script.zqc").find("{\"Page Window Size\", 7}"), std::string::npos);
  // A date later than the script's keeps this file from being written anew. The value is still 7
  // although the text is no table, so it does not come from here.
  Write("Script.zqc", "mine", 2001);
  EXPECT_EQ(Load(), 7);
  EXPECT_EQ(ReadFile(m_folder + "/Script.zqc"), "mine");

  std::string reason;
  Write("Script.zqs", text + "\nnonsense", 2000);
  EXPECT_EQ(Load(&reason), -1);
  EXPECT_EQ(reason, "syntax error at line 20");
}

TEST_F(ScriptFile, IsWrittenAsSourceCode) {
  zqScriptText text;
  // The name ends in a quote and a backslash. In the string both are escaped; in the comment the
  // backslash becomes a slash, since at the end of a line comment it would pull the next line into
  // the comment.
  ASSERT_TRUE(
      text.ReadText("start Form Order pass\nrun A\"\\ on new Region and Table except old Page\n"
                    "set P = -1\nset Q = 2",
                    false));
  const std::string path = m_folder + "/tables";
  ASSERT_TRUE(text.Write(path)) << text.Error();
  const std::string code = ReadFile(path);
  // 0x00880000 is Region 0x800000 with Table 0x80000, and 0x2 is Page, the exception.
  for (const char* piece :
       {"STATIC_LOCAL zqScriptKSD KS000 = {\n\t\"A\\\"\\\\\",\n\tNULL\n};\n\n// Form Order\n"
        "STATIC_LOCAL zqScriptRef Ref000[] = {\n\n\t// A\"/\n\t{false, &KS000,\n"
        "\t\t{0x00880000, 0x00000000, 0x00000002, 0x00000000,\n\t\t \"new\", NULL, \"old\", NULL}}\n};\n\n"
        "STATIC_LOCAL zqScriptFGD FG000[] = {\n\t\"Form Order\",\n\t1, &Ref000[0]\n};\n\n",
        "\t0, NULL\n};\n", "\n\t&FG000[0] \t// Form Order\n};\n", "{\n\t{\"P\", -1},\n\t{\"Q\", 2}\n};\n"}) {
    EXPECT_NE(code.find(piece), std::string::npos) << piece << "\nnot in\n" << code.substr(0, 900);
  }
  EXPECT_FALSE(text.Write(m_folder + "/none/tables"));
}

}  // namespace
