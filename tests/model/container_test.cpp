#include "model/container.h"

#include <gtest/gtest.h>

#include <cstring>

#include "host/core.h"
#include "host/objects.h"
#include "model/artifact.h"
#include "model/form_containers.h"
#include "model/paragraph.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

TEST(Container, ConfidenceKnowsItsKindItsSourceAndItsParent) {
  TestPage page(R"(Page
  Container @outer
    Paragraph @paragraph
      Container @inner
)");
  page.session->m_process.m_ksName = "Find Regions";
  auto& outer = page.Get<zqContainer>("outer");
  auto& inner = page.Get<zqContainer>("inner");
  auto& paragraph = page.Get<zqParagraph>("paragraph");
  EXPECT_STREQ(zqContainer("Div", zqTypeContainer, true).GetConfidKS(zqTypeOwn), "[Find Regions]");
  EXPECT_EQ(inner.GetConfidence(false, zqTypeOwn), 100);
  EXPECT_EQ(inner.GetConfidence(false, zqTypeTable), 0);
  EXPECT_STREQ(inner.GetConfidKS(zqTypeTable), "<undefined>");

  inner.SetConfidence(250, "x", zqTypeTable);
  const uint32_t first = inner.GetConfidID(zqTypeTable);
  EXPECT_EQ(inner.GetConfidence(false, zqTypeTable), 100);
  inner.SetConfidence(30, "Find Tables", zqTypeTable);
  EXPECT_GT(inner.GetConfidID(zqTypeTable), first);
  EXPECT_STREQ(inner.GetConfidKS(zqTypeTable), "Find Tables");
  EXPECT_EQ(zqContainer(inner).GetConfidence(false, zqTypeTable), 30) << "copies take the records along";

  outer.SetConfidence(50, "x");
  paragraph.SetConfidence(90, "x");
  paragraph.SetTypeConfidence(zqTextHeading, 50, true);
  inner.SetConfidence(80, "x");
  EXPECT_EQ(paragraph.GetConfidence(false, zqTypeOwn), 45) << "weighed with the text type";
  EXPECT_EQ(inner.GetConfidence(true, zqTypeOwn), 36) << "one level up, and what that one answers";
  EXPECT_EQ(outer.GetConfidence(true, zqTypeOwn), 50) << "a page has no confidence";

  const struct {
    uint16_t value, nearest;
  } steps[] = {{19, 0}, {20, 20}, {39, 20}, {40, 40}, {55, 55}, {84, 70}, {85, 85}, {100, 85}};
  for (const auto& step : steps) {
    outer.SetConfidence(step.value, "x");
    EXPECT_EQ(outer.GetConfidenceNearest(false, zqTypeOwn), step.nearest) << step.value;
  }
}

TEST(Container, ColumnsGrowOnRequestWithinReason) {
  zqContainer container("Div", zqTypeContainer, false);
  int32_t value = 1;
  EXPECT_TRUE(container.SetNumColumns(0));
  EXPECT_TRUE(container.SetNumColumns(3));
  EXPECT_TRUE(container.SetColumnWidth(1, 70, false));
  EXPECT_FALSE(container.ColumnGap(2, value)) << "the last column has no gap";
  EXPECT_EQ(value, 0);
  EXPECT_FALSE(container.SetColumnGap(2, 9, false));
  EXPECT_TRUE(container.SetColumnGap(2, 9, true));
  EXPECT_EQ(container.NumColumns(), 4);
  const zqContainer copy(container);
  EXPECT_TRUE(copy.ColumnWidth(1, value));
  EXPECT_EQ(value, 70);
  for (const int32_t absurd : {-1, 0x7FFFFFFE, INT32_MAX}) {
    EXPECT_FALSE(container.SetNumColumns(absurd)) << absurd;
    EXPECT_FALSE(container.SetColumnWidth(absurd, 1, true)) << absurd;
    EXPECT_FALSE(container.SetColumnGap(absurd, 1, true)) << absurd;
  }
  EXPECT_EQ(container.NumColumns(), 4);
}

TEST(Container, LanguageIsKeptAsUnicode) {
  zqContainer container("Div", zqTypeContainer, false);
  zqTmpStr<char> text("de-AT");
  container.SetLangStr(text, true);
  EXPECT_TRUE(container.WasModified());
  EXPECT_STREQ(container.GetDirectKey(zqKeyLanguage), L"de-AT");
  EXPECT_TRUE(container.GetLangStr(text));
  EXPECT_STREQ(text, "de-AT");
  container.SetLangStr("\xE4", true);
  EXPECT_FALSE(container.GetLangStr(text)) << "a text that is no UTF-8";
  EXPECT_FALSE(container.HasDirectKey(zqKeyAny));
}

TEST(Container, NestsAsDeepAsTheDocumentLikes) {
  TestPage page(R"(Page
  Container @inner
    TextLine "text" y100..200 x100..300 fill=white
)");
  zqCSO* top = page["inner"];
  for (int i = 0; i < 100'000; ++i) {
    auto* around = new zqContainer("Div", zqTypeContainer, false);
    ASSERT_TRUE(page.root->Append(around));
    ASSERT_TRUE(around->Append(top));
    top = around;
  }
  zqTmpStr<char> text("old");
  top->GetTextString(text);
  EXPECT_STREQ(text, "text");
  EXPECT_TRUE(top->IsWhite(255, true));
  EXPECT_FALSE(top->m_rect.IsValid());
  top->CalculateRect(true);
  EXPECT_EQ(top->m_visRect, page["inner"]->FirstKid()->m_visRect);
}

TEST(Container, WhiteAsksForAllPartsOrForSome) {
  TestPage page(R"(Page
  Container @empty
  Container @mixed
    Container
      TextRun "a" fill=white
    TextRun "b"
)");
  for (const bool all : {false, true}) EXPECT_EQ(page["empty"]->IsWhite(200, all), all);
  EXPECT_TRUE(page["mixed"]->IsWhite(200, false));
  EXPECT_FALSE(page["mixed"]->IsWhite(200, true));
}

/// One structure element, a dictionary with an ID.
struct PageRootHost {
  static inline std::string id;
  static inline HostObjKind idKind;
  static HostTable Objects() {
    static const auto table =
        HostTableImpl<ObxTable>()
            .provide(HostObjGetType,
                     [](ObxObj o) {
                       return int32_t{o.a == 1 ? kHostDict : o.a == 2 ? idKind : kHostNull};
                     })
            .provide(HostDictGet,
                     [](ObxObj, HostAtom) {
                       return ObxObj{2, 0};
                     })
            .provide(HostObjGetString, [](ObxObj, int32_t* length) -> const char* {
              *length = static_cast<int32_t>(id.size());
              return id.data();
            });
    return table.slots();
  }
};

TEST(Container, PageRootsAreKnownByTheirId) {
  const HostTableSwap<ObxTable> host{PageRootHost::Objects()};
  const struct {
    const char* tag;
    const char* id;
    int32_t page;
    HostObjKind kind = kHostString;
  } cases[] = {{"pageroot", "sltp_12_34", 34},
               {"PageRoot", "SLTP_rev7000_3", 3},
               {"PageRoot", "SLTP_12_3a", 0},
               {"PageRoot", "SLTP_", 0},
               {"PageRoot", "XLTP_3", 0},
               {"Page", "SLTP_3", 0},
               {"PageRoot", "SLTP_3", 0, kHostName},
               {"PageRoot", "SLTP_99999999999", 0}};
  for (const auto& c : cases) {
    PageRootHost::id = c.id;
    PageRootHost::idKind = c.kind;
    zqContainer container(c.tag, zqTypeContainer, false);
    EXPECT_EQ(container.IsPage(), 0) << "no element";
    container.m_object = {1, 0};
    EXPECT_EQ(container.IsPage(), c.page) << c.tag << " " << c.id;
    container.m_object = {};
  }
}

TEST(Container, DumpsTellWhatItIs) {
  TestPage page(R"(Page
  Artifact @artifact kind=Pagination edges=5 y0..10 x0..20
  Container @container tag=Div area=2 layer=1 y0..10 x0..20
  Field @field
)");
  const auto describe = [](zqCSO& object) {
    zqTmpStr<char> text;
    zqTmpStr<wchar_t> wide;
    EXPECT_TRUE(object.GetDebugString(text, wide, 0, true));
    EXPECT_EQ(text.length() + wide.length(), 0);
    EXPECT_TRUE(object.GetDebugString(text, wide, 0, false));
    EXPECT_EQ(text.length(), wide.length());
    return std::string(std::strchr(text, '>') + 2);
  };
  EXPECT_EQ(describe(*page["artifact"]), "Artifact   Cf:100   T:Pagination   A: [TL]   [0 10 0 20]\r\n");
  page.Get<zqArtifact>("artifact").m_kind = zqArtBackground;
  EXPECT_EQ(describe(*page["artifact"]), "Artifact   Cf:100   T:Background   [0 10 0 20]\r\n");
  EXPECT_EQ(describe(*page["container"]),
            "Container (\"Div\")   T:Struct   Cf:100   I:2   OC:1+   [0 10 0 20]\r\n");
  EXPECT_EQ(describe(*page["field"]), "Field (\"Field\")   T:Struct   Cf:100   I:0   [invalid rect]\r\n");
}

}  // namespace
