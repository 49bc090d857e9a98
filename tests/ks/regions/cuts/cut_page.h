#pragma once
#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <vector>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/regions/candidates.h"
#include "ks/regions/find_regions.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/page_setup.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/tables_and_frames.h"
#include "model/cso.h"
#include "tests/model/page_text.h"

/// An object of a page as text.
inline std::string At(const std::string& kind, const zqRect& r, const std::string& more = "") {
  using std::to_string;
  return "  " + kind + " y" + to_string(r.top) + ".." + to_string(r.bottom) + " x" + to_string(r.left) +
         ".." + to_string(r.right) + " " + more + "\n";
}
inline std::string Line(const zqRect& r, const std::string& more = "") {
  return At("TextLine \"Text\" font=Times", r, more);
}
/// Lines that are 80 high and 100 apart.
inline std::string Lines(int32_t top, int32_t count, int32_t left = 600, int32_t right = 4500,
                         const std::string& more = "") {
  std::string text;
  for (int32_t y = top; y < top + 100 * count; y += 100) text += Line({y, y + 80, left, right}, more);
  return text;
}

using Counts = std::vector<int32_t>;

/// A page in the hands of region finding, with candidates, rules and graphics just as a test wants them.
struct CutPage {
  explicit CutPage(const std::string& objects, const std::string& size = "")
      : tree("Page " + size + "\n" + objects), page(source, tree.root.get()) {
    for (auto step : {&InitPage, &MakeTextLineArray, &GetPageInfo, &ExtractTables})
      EXPECT_EQ(step(page), zqStatusOK);
  }

  /// A candidate of the lines in a rectangle, or of all that have none yet.
  zqRegCandidate& Candidate(const zqRect& rect = {}, zqList* list = nullptr) {
    zqTxtLnSelector selector;
    selector.rectToCheck = rect;
    selector.checkMode = 50;
    selector.skipRegionLines = list != page.framedList.get();
    zqRegCandidate* made = nullptr;
    MakeRegAndPutInList(page, list != nullptr ? list : page.complexList.get(), selector, &made,
                        selector.skipRegionLines);
    if (made == nullptr) throw std::logic_error("no lines for a candidate");
    return *made;
  }

  /// The element of the object called @name.
  zqGraphicElem& Element(const std::string& name, int32_t type) {
    auto* element = new zqGraphicElem;
    element->cso = tree[name];
    element->csoType = element->cso->m_type;
    element->rect = *element->cso->GetRect(zqPathVisible);
    element->location = element->rect;
    element->area = element->rectArea = static_cast<int64_t>(element->rect.Area());
    element->grType = type;
    element->componentCount = 1;
    element->id = page.nextGraphicId++;
    page.graphicList->Append(0, nullptr, element, zqOwned);
    GraphicsToTextRelation(page, element);
    return *element;
  }

  void RulingLine(const zqRect& rect, int32_t type = zqBeamRuling) {
    auto* beam = new zqBeam;
    beam->rect = rect;
    beam->type = type;
    beam->horizontal = rect.Width() > rect.Height();
    beam->vertical = !beam->horizontal;
    if (page.rulingLines == nullptr) page.rulingLines = std::make_unique<zqList>();
    page.rulingLines->Append(0, nullptr, beam, zqOwned);
  }

  zqColSepar& Separator(const zqSegm& gutter, const zqSegm& extent, int32_t confidence) {
    page.pageSeparators.emplace_back(true, gutter, extent).confidence = confidence;
    return page.pageSeparators.back();
  }

  /// A field of each enabled candidate, by default of the complex list.
  Counts Each(int32_t zqRegCandidate::*field, const zqList* list = nullptr) const {
    Counts values;
    for (const zqRegCandidate& c : zqEnabledCandidates(list != nullptr ? list : page.complexList.get()))
      values.push_back(c.*field);
    return values;
  }
  /// How many lines carry the number of each enabled candidate, which must be as many as it says.
  Counts LinesOfEach(const zqList* list = nullptr) const {
    Counts counts;
    const auto number = list == page.flowList.get() ? &zqTxtLn::flowNumb : &zqTxtLn::regionNumb;
    for (const int32_t n : Each(&zqRegCandidate::number, list))
      counts.push_back(static_cast<int32_t>(std::ranges::count(page.lines, n, number)));
    EXPECT_EQ(counts, Each(&zqRegCandidate::lineCount, list));
    return counts;
  }

  TestPage tree;
  zqFindRegions source{0, 0};
  zqRegionPage page;
};
