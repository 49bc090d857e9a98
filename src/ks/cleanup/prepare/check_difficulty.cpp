#include "ks/cleanup/prepare/check_difficulty.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <string>
#include <unordered_map>

#include "engine/heaped_page.h"
#include "foundation/ping.h"
#include "foundation/rect_index.h"
#include "ks/cleanup/artifacts/page_artifacts.h"
#include "ks/cleanup/prepare/break_up_objects.h"
#include "ks/cleanup/prepare/dense_drawings.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/tree_tools.h"
#include "model/diagram.h"
#include "model/image.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "model/stand_in.h"
#include "model/text_run.h"
#include "run/keeper_names.h"
#include "run/session.h"

namespace {

/// Paths whose outlines are costly.
constexpr uint32_t kComplex = zqTypeGraphic | zqTypeGraphicLine | zqTypeParallelogram;
constexpr int32_t kMostComplex = 1000, kMostInAll = 5000;  ///< objects

bool HasMostlyOddLetters(const zqTextRun& run) {
  constexpr int64_t kOddRatio = 16;
  int32_t balance = 0;
  for (int32_t i = 0; i < run.m_numCharRects; ++i) {
    const zqRect& box = run.m_charRects[static_cast<size_t>(i)];
    if (!box.IsValid()) continue;
    balance += box.Width() * kOddRatio < box.Height() || box.Height() * kOddRatio < box.Width() ? 1 : -1;
  }
  return balance > 0;
}

int32_t CountOutsideArtifacts(zqCSO& page, uint32_t types) {
  return zqObjBag_It<zqCSO>(page, types, zqTypeArtifact).count(true);
}

/// An ornament that leaves the page to the text.
bool IsRoundThePage(const zqDenseDrawing& drawing, const zqCSO& page) {
  const uint64_t within = drawing.shape.BoundArea();
  return 2 * within > page.m_visRect.Area() && 2 * drawing.shape.Area() < within;
}

/// The strokes that are not hidden, each by itself, under something opaque that is painted later.
std::vector<zqCSO*> VisibleStrokes(const std::vector<zqCSO*>& graphics, const std::vector<zqCSO*>& strokes) {
  std::unordered_map<const zqCSO*, int32_t> painted;
  zqRectIndex covers;
  for (const zqCSO* object : graphics) {
    const auto place = static_cast<int32_t>(painted.size());
    painted[object] = place;
    if (!object->IsOfType(kComplex) && object->IsCoveringObject()) covers.Add(place, object->m_visRect);
  }
  std::vector<zqCSO*> visible;
  std::ranges::copy_if(strokes, std::back_inserter(visible), [&](const zqCSO* stroke) {
    return !covers.Any(stroke->m_visRect, [&](int32_t place) {
      return place > painted.at(stroke) &&
             graphics[static_cast<size_t>(place)]->m_visRect.Contains(stroke->m_visRect, 100);
    });
  });
  return visible;
}

std::vector<zqCSO*> SiblingsFrom(zqCSO* first, uint32_t types, const zqRect* area) {
  std::vector<zqCSO*> found;
  for (zqCSO* kid = first; kid != nullptr; kid = kid->Next()) {
    if (kid->IsOfType(types) && (area == nullptr || area->Contains(kid->m_visRect, 100)))
      found.push_back(kid);
  }
  return found;
}

}  // namespace

zqCheckDifficulty::zqCheckDifficulty(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeFigure;
  SetProcessingOption(zqRunOnUserProperties | zqRunOnDifficult);
}

bool zqCheckDifficulty::Process(zqCSO* page) {
  zqPageWindow* const window = zqSession::GetPageWindow();
  if (m_session == nullptr || window == nullptr) return SetError(zqStatusNoObject);
  if ((window->m_properties & zqPageUserProperties) != 0) return CreateFigure(page, nullptr);
  if (HasBogusFonts(page)) {
    window->SetPageProperty(zqPageDifficult, true);
    return CreateFigure(page, nullptr);
  }

  bool testing = false;
  GetParameter("Difficulty Testing", testing);
  int32_t complexCount = 0, totalCount = 0;
  double seconds = 0;
  const bool difficult = (!testing && (window->m_properties & zqPageDifficult) != 0) ||
                         HasTooManyObjects(page, testing, complexCount, totalCount) ||
                         DrawTakesTooLong(page, testing, seconds);
  if (testing) WriteStats(complexCount, totalCount, seconds);
  if (!difficult) return true;
  const bool sinceLoaded = (window->m_properties & zqPageDifficult) != 0;
  window->SetPageProperty(zqPageDifficult, true);
  if (IsStrict()) return CreateFigure(page, nullptr);
  if (!CreateGraphic(page, nullptr)) return false;
  // Such a page was spared this source, and is as easy as any now.
  const bool easy =
      (window->m_properties & (zqPageDifficult | zqPageGraphicsMoved)) == 0 && !zqHasHeapedDrawings(*page);
  return !sinceLoaded || !easy || zqBreakUpObjects(0, 0).Process(page);
}

// --- The tests

bool zqCheckDifficulty::IsStrict() const {
  // The same switch that spares the check of the letter spacing.
  return m_session != nullptr && (m_session->m_process.m_options & zqOptionNoKerningCheck) != 0;
}

int32_t zqCheckDifficulty::Limit(const char* parameter, int32_t usual) const {
  int32_t limit = 0;
  GetParameter(parameter, limit);
  return limit > 0 ? limit : IsStrict() ? usual / 4 : usual;
}

bool zqCheckDifficulty::HasBogusFonts(zqCSO* page) {
  constexpr int32_t kNoSpaceWidth = 2;
  constexpr uint32_t kOddByNature = zqGlyphPunct | zqGlyphSymbol | zqGlyphOther;
  int64_t bogus = 0, total = 0;
  zqObjBag_It<zqCSO> runs(*page, zqTypeTextRun);
  while (auto* run = static_cast<zqTextRun*>(runs++)) {
    const bool noSpace = run->m_spaceWidth <= kNoSpaceWidth;
    if (!noSpace && (run->CalculateGlyphTypes() & kOddByNature) != 0) continue;
    ++total;
    bogus += noSpace || HasMostlyOddLetters(*run);
  }
  return 2 * bogus > total;
}

bool zqCheckDifficulty::HasTooManyObjects(zqCSO* page, bool testing, int32_t& complexCount,
                                          int32_t& totalCount) {
  complexCount = CountOutsideArtifacts(*page, kComplex);
  if (!testing && complexCount > Limit("Maximum Complex Graphic Objects", kMostComplex)) return true;
  totalCount = CountOutsideArtifacts(*page, zqAnyDrawing);
  return !testing && totalCount > Limit("Maximum Total Graphic Objects", kMostInAll);
}

bool zqCheckDifficulty::DrawTakesTooLong(zqCSO* page, bool testing, double& seconds) {
  constexpr int32_t kLongest = 1000;  // milliseconds
  const double limit = Limit("Maximum Time To Draw Graphics", kLongest) / 1000.0;
  const uint32_t start = zqIterCB::TimeInMilliSecs();
  const auto elapsed = [&] { return seconds = (zqIterCB::TimeInMilliSecs() - start) / 1000.0; };
  zqOutline drawn;
  uint32_t count = 0;
  zqObjBag_It<zqCSO> paths(*page, kComplex, zqTypeArtifact);
  while (zqCSO* path = paths++) {
    drawn += *path->GetOutline(zqPathVisible);
    if (!testing && ++count % 10 == 0 && elapsed() > limit) return true;
  }
  elapsed();
  return false;
}

void zqCheckDifficulty::WriteStats(int32_t complexCount, int32_t totalCount, double seconds) {
  constexpr size_t kLongestName = 16;
  if (m_session == nullptr) return;
  std::FILE* const file = std::fopen("c:\\difficulty.dat", "a");
  if (file == nullptr) return;
  std::string name(m_session->m_doc.m_fileName);
  if (name.size() > kLongestName) name = name.substr(0, kLongestName) + "...";
  std::fprintf(file, "%-20s [%3d]        ET:%9.3f        NP:%6d        NT:%6d\n", name.c_str(),
               PageIndex() + 1, seconds, complexCount, totalCount);
  std::fclose(file);
}

// --- What becomes of a difficult page

bool zqCheckDifficulty::Fill(zqContainer& container, const std::vector<zqCSO*>& objects) {
  uint32_t count = 0;
  for (zqCSO* object : objects) {
    if (++count % 100 == 0 && !Ping()) return SetError(zqStatusCancelled);
    if (!container.Append(object)) return false;
  }
  container.CalculateRect(false);
  container.SetOutline(container.m_visRect, zqPathBoth);
  return NoteDifficultPage();
}

bool zqCheckDifficulty::NoteDifficultPage() {
  zqList* const pages = OpenGlobalKeeperList(zqKeeperDoc, kDifficultPagesKeeper);
  const bool noted =
      pages != nullptr && pages->Append(static_cast<uint32_t>(PageIndex()), PageName(), nullptr, zqNotOwned);
  return noted || SetError(zqStatusNoMemory);
}

bool zqCheckDifficulty::CreateFigure(zqCSO* page, const zqRect* area) {
  constexpr int32_t kUndecided = 50;  // confidence
  const zqPageWindow* const window = zqSession::GetPageWindow();
  const bool asItIs = window == nullptr || (window->m_properties & zqPageUserProperties) != 0;
  zqCSO* const first = asItIs ? page->FirstKid() : FirstKidButArtifacts(*page);
  if (first == nullptr) return true;
  zqFigure* const figure = zqPlace(std::make_unique<zqFigure>(), *first, &zqCSO::InsertBefore);
  if (figure == nullptr) return SetError(zqStatusNoMemory);
  figure->SetPlacement(zqPlaceBlock, true);
  figure->SetHorzAlign(zqAlignCenter, true);
  SetConfidence(*figure, kUndecided);
  // The artifacts of a layer stand where that layer begins, and are no part of the figure either.
  return Fill(*figure, SiblingsFrom(first, asItIs ? zqAllTypes : zqAllTypes & ~zqTypeArtifact, area));
}

bool zqCheckDifficulty::CreateGraphic(zqCSO* page, const zqRect* area) {
  constexpr int32_t kOfDifficultPage = 70;  // confidence
  std::vector<zqCSO*> graphics = SiblingsFrom(FirstKidButArtifacts(*page), zqAnyDrawing | zqTypeOther, area);
  // A page without text becomes one picture in the end.
  bool easy = graphics.empty();
  if (!easy && !zqRunsOf(*page, zqTypeArtifact).empty() && !PutDrawingsTogether(*page, graphics, easy))
    return false;
  if (zqPageWindow* const window = zqSession::GetPageWindow()) {
    window->SetPageProperty(zqPageDifficult, false);
    window->SetPageProperty(zqPageGraphicsMoved, !easy);
  }
  if (graphics.empty()) return true;

  zqCSO* const first = FirstKidButArtifacts(*page);
  zqArtifact* artifact = nullptr;
  for (zqCSO* kid = page->FirstKid(); kid != first; kid = kid->Next()) {
    if (static_cast<zqArtifact*>(kid)->m_kind == zqArtLayout) artifact = static_cast<zqArtifact*>(kid);
  }
  if (artifact == nullptr) {
    artifact = zqPlace(zqNewArtifact(zqArtBackground), *first, &zqCSO::InsertBefore);
    if (artifact == nullptr) return SetError(zqStatusNoMemory);
  }
  SetConfidence(*artifact, kOfDifficultPage);  // by this the report names the page
  return Fill(*artifact, graphics);
}

bool zqCheckDifficulty::PutDrawingsTogether(zqCSO& page, std::vector<zqCSO*>& graphics, bool& easy) {
  constexpr int32_t kSmallestPicture = zqUnitsPerInch / 2;  // what is smaller decorates the text
  const std::vector<zqCSO*> asPainted = graphics;
  std::vector<zqCSO*> plain = graphics;
  std::erase_if(plain, [](const zqCSO* object) { return object->IsOfType(kComplex); });
  const bool heaped = zqAreHeaped(plain);
  const auto others = std::stable_partition(graphics.begin(), graphics.end(), [&](const zqCSO* object) {
    return heaped || object->IsOfType(kComplex) ||
           (object->IsOfType(zqTypeOther) && object->m_contentKind == VylCntComplexPath);
  });
  const std::vector<zqCSO*> strokes(graphics.begin(), others);
  easy = graphics.end() - others <= Limit("Maximum Total Graphic Objects", kMostInAll);
  if (easy) graphics.erase(others, graphics.end());
  std::erase_if(graphics, [&](const zqCSO* object) {
    return !heaped && object->IsOfType(zqTypeImage) && ShorterSide(object->m_visRect) >= kSmallestPicture;
  });
  for (const zqDenseDrawing& drawing :
       FindDenseDrawings(heaped ? strokes : VisibleStrokes(asPainted, strokes), page.m_visRect)) {
    if (ShorterSide(drawing.shape.BoundRect()) < kSmallestPicture || IsRoundThePage(drawing, page)) continue;
    if (MakePicture(drawing) == nullptr) return SetError(zqStatusNoMemory);
  }
  std::erase_if(graphics, [](const zqCSO* object) { return object->Parent() == nullptr; });
  return true;
}
