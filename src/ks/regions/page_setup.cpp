#include <algorithm>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/regions/columns/page_environment.h"
#include "ks/regions/find_regions.h"
#include "ks/regions/region_candidate.h"
#include "model/artifact.h"
#include "model/cso.h"
#include "run/session.h"

// What the page is like before anybody looks for regions: its lines, their sizes and directions, its ruling
// lines.

namespace {

constexpr int32_t kPingInterval = 10000;

const zqRect& VisibleRect(const zqTxtLn& line) { return *line.cso->GetRect(zqPathVisible); }

size_t OrientationSlot(int32_t orientation) {
  return orientation >= 0 && orientation <= 3 ? static_cast<size_t>(orientation) : 4;
}

}  // namespace

int16_t zqFindRegions::InitPage(zqCSO*) {
  m_done = m_resultsChanged = false;
  m_pageIndex = PageIndex();
  m_docColumnCount = 0;
  m_portrait = m_lightPage = true;
  m_orientationCount = m_writingModeCount = m_pagePartCount = 0;
  m_pageWritingMode = m_pageOrientation = -1;
  m_lightThreshold = 216;
  InitPageParts();

  m_rulingLines.reset();
  for (zqHistogram* histogram : {&m_horzRulesHist, &m_vertRulesHist, &m_dominantTextHist}) histogram->Clear();
  for (OneDSet* set : {&m_horzRulesX, &m_horzRulesY, &m_vertRulesX, &m_vertRulesY, &m_pagewideProjs})
    set->Clear();

  m_lines.clear();
  m_textLineCount = m_annotLineCount = m_tableLineCount = 0;
  m_lineArea = 0;
  m_headerZone = m_footerZone = zqRect();
  m_charBulletCount = m_graphBulletCount = 0;
  m_bulletExtent = zqRect();

  for (Candidates* list : {&m_complexList, &m_regionList, &m_tableList, &m_layerList, &m_framedList,
                           &m_flowList, &m_backgroundList, &m_graphicList, &m_figureList})
    *list = std::make_unique<zqList>();
  m_tablePrototypes.reset();
  m_frameList = static_cast<zqList*>(GetGlobalKeeper(zqKeeperPage, "FrameList"));
  m_lowConfTables = static_cast<zqList*>(GetGlobalKeeper(zqKeeperPage, "LowConfTablesList"));
  m_highConfTables = static_cast<zqList*>(GetGlobalKeeper(zqKeeperPage, "HighConfTablesList"));
  m_nextRegionNumber = m_nextColumnNumber = 0;
  m_highestLevel = -1;

  for (auto* separators :
       {&m_pageSeparators, &m_completeSeparators, &m_internalSeparators, &m_regionSeparators})
    separators->clear();
  m_spanningFigureCount = 0;
  m_nextGraphicId = m_graphicsComplexity = m_inlineGraphicCount = 0;
  m_inlineThreshold = 50;
  // A page that was cancelled or failed must not keep the next ones from being looked at.
  return m_status = zqStatusOK;
}

int16_t zqFindRegions::MakeTextLineArray(zqCSO* page) {
  m_lines = zqPageEnvironment::MakeTextLineArray(page, zqTypeTextLine | zqTypeAnnot, true);
  m_status = EvaluateLineArray();
  if (m_status != zqStatusOK || LineCount() <= 32 || m_writingModeCount < 2) return m_status;

  int32_t classes = 0, others = 0;
  for (const uint32_t glyphs :
       {uint32_t{zqGlyphsLatin}, uint32_t{zqGlyphsFarEast}, uint32_t{zqGlyphRightToLeft}})
    classes += page->HasGlyphType(glyphs);
  for (int32_t mode = 0; mode < 12; ++mode)
    others += mode != m_pageWritingMode ? m_writingModeLines[mode] : 0;
  if (classes >= 2 && others < LineCount() / 8) SmoothExtraneousText();
  return m_status;
}

int16_t zqFindRegions::EvaluateLineArray() {
  m_glyphClassLines.fill(0);
  m_writingModeLines.fill(0);
  m_orientationLines.fill(0);
  m_orientationRects.fill(zqRect());
  m_textRect = zqRect();
  m_lineArea = 0;

  std::vector<zqTxtLn*> free;
  for (zqTxtLn& line : m_lines) {
    m_lineArea += static_cast<int64_t>(VisibleRect(line).Area());
    if (!line.IsFree()) continue;
    free.push_back(&line);
    m_glyphClassLines[0] += line.cso->HasGlyphType(zqGlyphsLatin);
    m_glyphClassLines[1] += line.cso->HasGlyphType(zqGlyphsFarEast);
    m_glyphClassLines[2] += line.cso->HasGlyphType(zqGlyphRightToLeft);
    const int32_t mode = line.cso->WritingMode();
    if (mode >= 0 && mode < 12) ++m_writingModeLines[mode];
  }
  m_pageWritingMode = zqPageEnvironment::IndexOfMost(m_writingModeLines);
  m_writingModeCount = static_cast<int32_t>(
      std::count_if(m_writingModeLines.begin(), m_writingModeLines.end(), [](int32_t n) { return n > 0; }));

  // Lines that overlap: from top to bottom, each looks only at those that begin before it ends.
  std::vector<zqTxtLn*> byTop = free;
  std::stable_sort(byTop.begin(), byTop.end(), [](const zqTxtLn* a, const zqTxtLn* b) {
    return VisibleRect(*a).top < VisibleRect(*b).top;
  });
  uint32_t steps = 0;
  for (size_t j = 0; j < byTop.size(); ++j) {
    const zqRect& rect = VisibleRect(*byTop[j]);
    for (size_t k = j + 1; k < byTop.size() && VisibleRect(*byTop[k]).top < rect.bottom; ++k) {
      if (++steps % kPingInterval == 0 && !Ping()) return zqStatusCancelled;
      if (!RectsOverlap(rect, VisibleRect(*byTop[k]))) continue;
      ++byTop[j]->overlapCount;
      ++byTop[k]->overlapCount;
    }
  }

  m_minLineSize = INT32_MAX;
  m_maxLineSize = m_avgLineSize = 0;
  int64_t sum = 0;
  int32_t sizes = 0;
  for (const zqTxtLn* line : free) {
    if (!line->IsTxtLine()) {
      ++m_annotLineCount;
      continue;
    }
    ++m_textLineCount;
    const size_t slot = OrientationSlot(line->orientation);
    ++m_orientationLines[slot];
    m_orientationRects[slot].Enclose(VisibleRect(*line));
    m_textRect.Enclose(VisibleRect(*line));
    zqSegm along, cross;
    if (!line->EffSizes(along, cross) || cross.end <= cross.start) continue;
    const int32_t size = cross.end - cross.start;
    m_minLineSize = std::min(m_minLineSize, size);
    m_maxLineSize = std::max(m_maxLineSize, size);
    sum += size;
    ++sizes;
  }
  if (sizes > 0) m_avgLineSize = static_cast<int32_t>(sum / sizes);

  for (zqTxtLn* line : free) {
    line->InitCombinedFrame();
    if (!line->IsTxtLine()) line->SetCombinedFrameForTxtAnnot(m_avgLineSize);
  }
  m_partLines = m_orientationLines;
  m_pageOrientationLines = 0;
  return zqStatusOK;
}

int32_t zqFindRegions::SmoothExtraneousText() {
  int32_t changed = 0;
  for (zqTxtLn& line : m_lines) {
    if (line.writingMode == m_pageWritingMode || line.overlapCount > 1) continue;
    const zqRect rect = VisibleRect(line);
    struct {
      int32_t gap = 0x3FFFFFFF;
      const zqTxtLn* line = nullptr;
    } nearest[4];  // above, below, left, right
    bool alone = false;
    for (const zqTxtLn& other : m_lines) {
      if (&other == &line || !other.IsFree()) continue;
      const zqRect& r = VisibleRect(other);
      const bool x = rect.left < r.right && r.left < rect.right,
                 y = rect.top < r.bottom && r.top < rect.bottom;
      if (x && y) {
        if (line.overlapCount != 1 || other.writingMode == m_pageWritingMode) continue;
        alone = true;
        break;
      }
      if (!x && !y) continue;
      const int32_t before = x ? rect.top - r.bottom : rect.left - r.right;
      const int32_t after = x ? r.top - rect.bottom : r.left - rect.right;
      auto& side = nearest[(x ? 0 : 2) + (before >= 0 ? 0 : 1)];
      const int32_t gap = before >= 0 ? before : after;
      if (gap >= 0 && gap < side.gap) side.gap = gap, side.line = &other;
    }
    if (alone) continue;
    const int32_t limit =
        std::max(line.fontHeight, std::min(rect.Width(), rect.Height())) + m_avgLineSize / 2;
    int32_t sides = 0, close = 0;
    bool foreign = false;
    for (const auto& side : nearest) {
      if (side.line == nullptr) continue;
      foreign = foreign || side.line->writingMode != m_pageWritingMode;
      ++sides;
      close += side.gap <= limit;
    }
    if (!foreign && ((sides == 3 && close >= 1) || (sides == 2 && close == 2))) {
      line.writingMode = m_pageWritingMode;
      ++changed;
    }
  }
  return changed;
}

int16_t zqFindRegions::GetPageInfo(zqCSO* page) {
  m_boxRuleCount = 0;
  m_pageRect = *page->GetRect(zqPathVisible);
  uint8_t gray = 0;
  m_lightPage = !page->m_fillColor.GetGray(gray) || gray >= m_lightThreshold;
  m_status = CopyRulingLines();
  if (m_status == zqStatusOK) m_status = MeasureRulingLines();
  if (m_status != zqStatusOK) return m_status;

  m_forceHorizontal =
      m_orientationLines[4] == 0 && std::none_of(m_lines.begin(), m_lines.end(), [](const zqTxtLn& l) {
        return l.IsFree() && l.IsTxtLine() && l.writingMode != 0;
      });
  if (m_annotLineCount > 0) OrientAnnotations();
  ExtractStampLayers(page);
  MakeHomogeneousParts(page);

  const bool upright = m_pageOrientation == 0 || m_pageOrientation == 2;
  m_portrait = !upright || m_pageRect.Width() <= static_cast<int32_t>(int64_t{5} * m_pageRect.Height() / 4);
  m_headerFooterMargin =
      static_cast<int32_t>(int64_t{std::max(m_pageRect.Width(), m_pageRect.Height())} * 15 / 100);
  return m_status;
}

int16_t zqFindRegions::CopyRulingLines() {
  const auto* found = static_cast<const zqList*>(GetGlobalKeeper(zqKeeperPage, "OrthogonalLines"));
  if (found == nullptr || found->GetCount() == 0) return m_status;
  m_rulingLines = std::make_unique<zqList>();
  for (const zqListElement* e = found->Head(); e != nullptr; e = e->Next()) {
    const auto& beam = *static_cast<const zqBeam*>(e->Private());
    if (beam.disabled || beam.ocIndex != zqProcessSession::GetOCIndex()) continue;
    auto copy = std::make_unique<zqBeam>();
    copy->Set(beam);
    if (!m_rulingLines->Append(0, nullptr, copy.release(), zqOwned)) return zqStatusNoMemory;
  }
  return m_status;
}

int16_t zqFindRegions::MeasureRulingLines() {
  if (m_rulingLines == nullptr) return m_status;
  const struct {
    bool vertical, y;
    zqHistogram* histogram;
    OneDSet* set;
  } wanted[] = {{true, true, &m_vertRulesHist, &m_vertRulesY},
                {true, false, nullptr, &m_vertRulesX},
                {false, false, &m_horzRulesHist, &m_horzRulesX},
                {false, true, nullptr, &m_horzRulesY}};
  for (const auto& w : wanted) {
    const int16_t status = zqPageEnvironment::ProjectRulingLines(m_rulingLines.get(), w.vertical, w.y,
                                                                 m_pageRect, w.histogram, w.set);
    if (status != zqStatusOK) return status;
  }
  return m_status;
}

/// Form fields and notes have no text to tell their direction.
void zqFindRegions::OrientAnnotations() {
  const int32_t most =
      m_forceHorizontal ? 0 : std::max(0, zqPageEnvironment::IndexOfMost(m_orientationLines, 4));
  const bool allUpright = m_forceHorizontal && m_orientationLines[0] > 3 * LineCount() / 4;
  for (zqTxtLn& line : m_lines) {
    if (!line.IsFree() || line.IsTxtLine()) continue;
    const zqRect frame = line.CombinedFrame();
    line.orientation = !allUpright && frame.Height() > int64_t{4} * frame.Width() ? most : 0;
  }
}

void zqFindRegions::InitPageParts() {
  for (int32_t mode = -1; mode <= 11; ++mode) {
    for (int32_t orientation = -1; orientation <= 5; ++orientation) {
      zqUniformPart& part = *GetPagePart(mode, orientation);
      part.Clear();
      part.writingMode = mode;
      part.orientation = orientation;
    }
  }
}

zqUniformPart* zqFindRegions::GetPagePart(int32_t writingMode, int32_t orientation) {
  if (writingMode < -1 || writingMode > 11 || orientation < -1 || orientation > 5) return nullptr;
  return &m_pageParts[static_cast<size_t>(writingMode + 1)][static_cast<size_t>(orientation + 1)];
}

zqUniformPart* zqFindRegions::GetPagePart(const zqRegCandidate& candidate) {
  return GetPagePart(candidate.domWritingMode, candidate.domOrientation);
}

int16_t zqFindRegions::MakeHomogeneousParts(zqCSO*) {
  m_pageWritingMode = m_pageOrientation = -1;
  m_pagePartCount = m_writingModeCount = m_orientationCount = 0;
  InitPageParts();
  m_partLines[4] = 0;
  for (zqTxtLn& line : m_lines) {
    if (!line.IsFree() || line.figureNumb >= 0) continue;
    const bool annotation = !line.IsTxtLine();
    const bool plain = annotation && m_forceHorizontal;
    const int32_t orientation = plain                        ? 0
                                : line.frameOrientation >= 0 ? line.frameOrientation
                                                             : line.orientation;
    const int32_t mode = plain ? 0 : line.frameWritingMode >= 0 ? line.frameWritingMode : line.writingMode;
    m_textRect.Enclose(VisibleRect(line));
    if (orientation != -1 && mode != -1) {
      if (zqUniformPart* part = GetPagePart(mode, orientation)) part->AddTxtLine(line);
    }
    if (orientation == zqOrientOther) {
      ++m_partLines[4];
      m_orientationRects[4].Enclose(VisibleRect(line));
    }
    if ((orientation != zqOrientUnknown && orientation != zqOrientMixed) || annotation) continue;
    // Letters strewn over the page are decoration. The record names the artifact from now on, so that nobody
    // meets the line that is gone.
    zqArtifact* artifact = CreateArtifact(*line.cso, zqArtLayout, true);
    if (artifact == nullptr) return m_status = zqStatusNoMemory;
    zqCSO* emptied = line.cso;
    line.cso = line.containerCSO = artifact;
    if (emptied->NumKids(true) == 0 && !zqCSO::Delete(emptied, false)) return m_status = zqStatusNoMemory;
  }

  int32_t most = 0;
  for (int32_t orientation = 0; orientation <= 5; ++orientation) {
    for (int32_t mode = 0; mode <= 11; ++mode) {
      zqUniformPart& part = *GetPagePart(mode, orientation);
      if (part.count == 0) continue;
      ++m_pagePartCount;
      part.CalcAvgHeight();
      if (part.count > most) {
        most = part.count;
        m_pageWritingMode = mode;
        m_pageOrientation = orientation;
      }
      for (zqUniformPart* sum : {GetPagePart(-1, -1), GetPagePart(-1, orientation), GetPagePart(mode, -1)}) {
        sum->count += part.count;
        sum->frame.Enclose(part.frame);
        sum->minSerial = std::min(sum->minSerial, part.minSerial);
        sum->maxSerial = std::max(sum->maxSerial, part.maxSerial);
        sum->firstLine = std::min(sum->firstLine, part.firstLine);
        sum->lastLine = std::max(sum->lastLine, part.lastLine);
        sum->minSize = std::min(sum->minSize, part.minSize);
        sum->maxSize = std::max(sum->maxSize, part.maxSize);
        sum->sizeSum += part.sizeSum;
      }
    }
  }
  GetPagePart(-1, -1)->CalcAvgHeight();
  for (int32_t mode = 0; mode <= 11; ++mode) {
    zqUniformPart& sum = *GetPagePart(mode, -1);
    m_writingModeCount += sum.count > 0;
    sum.CalcAvgHeight();
  }
  for (int32_t orientation = 0; orientation <= 5; ++orientation) {
    zqUniformPart& sum = *GetPagePart(-1, orientation);
    m_orientationCount += sum.count > 0;
    sum.CalcAvgHeight();
    if (orientation > 3 || m_pagePartCount == 0) continue;
    m_partLines[static_cast<size_t>(orientation)] = sum.count;
    if (sum.count > 0) m_orientationRects[static_cast<size_t>(orientation)] = sum.frame;
  }
  m_forceHorizontal = m_pagePartCount == 1 && m_pageWritingMode == 0 && m_pageOrientation == 0;
  m_pageOrientationLines = m_partLines[OrientationSlot(m_pageOrientation)];
  return m_status;
}
