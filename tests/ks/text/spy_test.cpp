#include "ks/text/spy.h"

#include <gtest/gtest.h>

#include "model/cso.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

TEST(SpySource, ShowsThePageOfWhatItRunsOn) {
  TestPage page("Page\n Region @region\n  TextRun \"a\"");
  page.session->m_process.SetParameterOverride("Spy Timeout", 0);
  void* seen = nullptr;
  zqProcessSession::SetSpy([](void* data, void* object) { return *static_cast<void**>(data) = object, true; },
                           &seen);
  zqSpyKS spy(0, 0);
  EXPECT_TRUE(spy.NeedToRun());
  for (zqCSO* root : {page.root.get(), page["region"]}) {
    seen = nullptr;
    EXPECT_TRUE(spy.Initialize(root));
    EXPECT_EQ(seen, static_cast<zqDblListNode*>(page.root.get()));
  }
  seen = nullptr;
  page["region"]->Remove();
  EXPECT_FALSE(spy.Initialize(page["region"]));
  EXPECT_EQ(seen, nullptr);
  delete page["region"];
  zqProcessSession::SetSpy(nullptr, nullptr);
}

}  // namespace
