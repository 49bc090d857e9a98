#include "model/page_element.h"

#include "bridge/page_content.h"
#include "tests/bridge/tagged_pdf.h"

namespace {

TEST(PageElement, TheFirstWrapperOfATextIsTheOneThatItsMarkNames) {
  const TaggedPdf pdf;
  const HostElem text = HostTextElemNew();
  const auto marked = [&] {
    return reinterpret_cast<VylPDEObj*>(HostElemGetClientData(text, hostExtension, SL_Atoms::PDETextRef_K));
  };
  auto first = std::make_unique<VylPDEObj>(text, 0, 0, VylPDERuns);
  auto last = std::make_unique<VylPDEObj>(text, 2, 2, VylPDERuns);
  auto between = std::make_unique<VylPDEObj>(text, 1, 1, VylPDERuns);
  HostElemSetClientData(text, hostExtension, SL_Atoms::PDETextRef_K,
                        reinterpret_cast<std::uintptr_t>(first.get()));
  HostElemRelease(text);  // the wrappers keep it alive
  first->SetPageSibling(last.get());
  first->SetPageSibling(between.get());
  between->SetPageSibling(last.get());
  EXPECT_EQ(first->m_nextSibling, between.get());
  EXPECT_EQ(last->m_prevSibling, between.get());

  first.reset();
  EXPECT_EQ(marked(), between.get());
  EXPECT_EQ(between->m_prevSibling, nullptr);
  between.reset();
  EXPECT_EQ(marked(), last.get());
  EXPECT_TRUE(last->IsIndexed());
  EXPECT_FALSE(VylPDEObj(text).IsIndexed());
  EXPECT_EQ(marked(), last.get());
}

}  // namespace
