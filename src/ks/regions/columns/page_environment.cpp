#include "ks/regions/columns/page_environment.h"

#include <algorithm>

#include "foundation/list.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/regions/columns/separators/profile_separators.h"
#include "ks/regions/region_page.h"
#include "model/cso.h"
#include "model/obj_iter.h"
#include "model/struct_data_records.h"

namespace {

std::vector<zqCSO*> LinesOnPage(zqCSO* page, uint32_t typeMask) {
  std::vector<zqCSO*> lines;
  const zqRect& pageRect = page->m_visRect;
  zqObjBag_It<zqCSO> objects(*page, typeMask);
  while (zqCSO* object = objects++) {
    if (!object->Parent()->IsOfType(zqTypePage | zqTypeTable)) continue;
    const zqRect& rect = object->m_visRect;
    if (rect.IsValid() && pageRect.Contains(rect, 100)) lines.push_back(object);
  }
  return lines;
}

/// Points to engine units. The last half goes up.
int32_t FontHeight(zqCSO& object, int32_t orientation) {
  zqFontData font;
  if (!object.GetDominantFont(&font)) return 0;
  const float size = IsSideways(orientation) ? font.hSize : font.vSize;
  return zqClampCoord(double{size} * zqUnitsPerInch / zqPointsPerInch + 0.501);
}

/// Fills the valleys that are high, shallow or near a side of the profile. Answers whether any is left.
bool KeepPlainGutters(zqHistogram& profile, int32_t peak, const zqSegm& range) {
  int32_t count, lowest;
  std::vector<zqHistSegm> valleys;
  profile.GetLocalMins(count, nullptr, nullptr, &lowest, nullptr, nullptr, &valleys);
  if (peak <= 4 * lowest) return false;
  const int32_t eighth = segm::Length(range) / 8;
  bool any = false;
  for (const zqHistSegm& v : valleys) {
    const bool plain = 4 * v.value <= peak &&
                       segm::Covers({range.start + eighth, range.end - eighth}, {v.start, v.end}) &&
                       std::max(v.leftPeak, v.rightPeak) - v.value >= peak / 4 &&
                       std::min(v.leftPeak, v.rightPeak) - v.value > peak / 8 + 1;
    if (!plain) profile.FillUpMin(v);
    any = any || plain;
  }
  return any;
}

/// Text that is read from the right has numbers, signs and foreign words in its rows, which run the other way
/// and are often drawn by themselves. They are no text apart from it, and paragraphs in another language
/// stand in the same columns. So all level lines count as those of the page.
void LevelLinesRunOneWay(zqCSO& page, std::span<zqTxtLn> lines) {
  const zqWritingMode mode = page.WritingMode();
  if (mode != zqWriteLrTb && mode != zqWriteRlTb) return;
  for (zqTxtLn& line : lines) {
    if (line.writingMode == zqWriteLrTb || line.writingMode == zqWriteRlTb) line.writingMode = mode;
  }
}

}  // namespace

size_t zqPageEnvironment::CountTextLines(zqCSO* page, uint32_t typeMask) {
  return LinesOnPage(page, typeMask).size();
}

int16_t zqPageEnvironment::FillTextLineArray(zqCSO* page, uint32_t typeMask, std::span<zqTxtLn> lines,
                                             bool withFont) {
  const std::vector<zqCSO*> objects = LinesOnPage(page, typeMask);
  if (lines.empty() || lines.size() != objects.size()) return zqStatusRefused;
  for (size_t i = 0; i < lines.size(); ++i) {
    zqCSO* object = objects[i];
    zqTxtLn& line = lines[i];
    line.index = static_cast<int32_t>(i);
    line.cso = object;
    line.orientation = object->Orientation(false);
    line.writingMode = object->WritingMode();
    if (!object->IsOfType(zqTypeTextLine)) {
      if (line.writingMode >= zqWriteHorz) line.writingMode = zqWriteLrTb;
      if (line.orientation >= zqOrientOther) line.orientation = zqOrientUpright;
    }
    if (withFont) line.fontHeight = FontHeight(*object, line.orientation);
    if (object->Parent()->IsOfType(zqTypeTable)) line.containerCSO = object->Parent();
  }
  LevelLinesRunOneWay(*page, lines);
  lines.back().flowBreak = true;
  return zqStatusOK;
}

int16_t zqPageEnvironment::ProjectRulingLines(const zqList* beams, bool vertical, bool yProjection,
                                              const zqRect& within, zqHistogram* histogram, OneDSet* set) {
  if (histogram != nullptr) histogram->Clear();
  if (set != nullptr) set->Clear();
  for (const zqBeam& beam : BeamsOf(beams)) {
    if (beam.disabled || beam.type != zqBeamRuling) continue;
    if (within != zqRect() && !RectsOverlap(beam.rect, within)) continue;
    if (!beam.Runs(!vertical)) continue;
    const zqSegm extent = ExtentAcross(beam.rect, yProjection);
    int16_t status = zqStatusOK;
    if (histogram != nullptr) status = *histogram += extent;
    if (status == zqStatusOK && set != nullptr) status = *set += extent;
    if (status != zqStatusOK) return status;
  }
  return zqStatusOK;
}

void pageEnvGroup::ClearText() {
  lines.clear();
  minLineSize = avgLineSize = maxLineSize = 0;
  dominantWritingMode = dominantOrientation = -1;
  lineProfile.Clear();
  columnProfile.Clear();
  lineBands.Clear();
  columnBands.Clear();
}

void pageEnvGroup::ReleaseMem() {
  lines = std::vector<zqRect>();
  for (zqHistogram* profile : {&lineProfile, &columnProfile}) *profile = zqHistogram();
  for (OneDSet* bands : {&lineBands, &columnBands}) *bands = OneDSet();
}

void zqPageEnvironment::Clear() {
  m_rulingLines = nullptr;
  m_pageRect = m_textRect = zqRect();
  m_minLineSize = m_avgLineSize = m_maxLineSize = 0;
  m_dominantWritingMode = m_dominantOrientation = -1;
  m_writingModeCounts.fill(0);
  m_orientationCounts.fill(0);
}

void zqPageEnvironment::ReleasePage() {
  m_vertRulesHist.Clear();
  Clear();
}

int16_t zqPageEnvironment::CollectPageInfo(zqCSO* page, pageEnvGroup& group) {
  if (page == nullptr) return zqStatusNoObject;
  group.pageRect = m_pageRect = page->m_visRect;
  const int16_t status = EvalTextElems(page, group);
  return status == zqStatusOK ? FindPageSeparCandidates(group) : status;
}

int16_t zqPageEnvironment::EvalTextElems(zqCSO* page, pageEnvGroup& group) {
  constexpr uint32_t kText = zqAnyText | zqTypeAnnot;
  constexpr size_t kFewestForProfile = 5;  // lines
  group.ClearText();
  m_minLineSize = m_avgLineSize = m_maxLineSize = 0;
  std::vector<zqTxtLn> lines(CountTextLines(page, kText));
  if (!lines.empty()) {
    if (const int16_t status = FillTextLineArray(page, kText, lines, false); status != zqStatusOK)
      return status;
    int64_t sum = 0;
    for (const zqTxtLn& line : lines) MeasureLine(line, group.lines.emplace_back(line.CombinedFrame()), sum);
    m_avgLineSize = static_cast<int32_t>(sum / std::ssize(lines));
    m_dominantWritingMode = IndexOfMost(m_writingModeCounts);
    m_dominantOrientation = IndexOfMost(m_orientationCounts);
  }
  if (lines.size() >= kFewestForProfile && m_dominantOrientation >= 0) {
    int16_t status = MakeDominantTextHistograms(group);
    if (status == zqStatusOK) status = group.columnProfile.GetSegments(&group.columnBands);
    if (status == zqStatusOK) status = group.lineProfile.GetSegments(&group.lineBands);
    if (status != zqStatusOK) return status;
  }
  group.minLineSize = m_minLineSize;
  group.avgLineSize = m_avgLineSize;
  group.maxLineSize = m_maxLineSize;
  group.dominantWritingMode = m_dominantWritingMode;
  group.dominantOrientation = m_dominantOrientation;
  group.textRect = m_textRect;
  return zqStatusOK;
}

void zqPageEnvironment::MeasureLine(const zqTxtLn& line, const zqRect& frame, int64_t& sumOfSizes) {
  int32_t size = ShorterSide(frame);
  if (IsQuarterTurn(line.orientation)) {
    ++m_orientationCounts[static_cast<size_t>(line.orientation)];
    size = AxesOf(line.orientation).FlowSize(frame);
  }
  if (line.writingMode >= 0 && line.writingMode <= zqWriteMixed)
    ++m_writingModeCounts[static_cast<size_t>(line.writingMode)];
  m_minLineSize = m_minLineSize > 0 ? std::min(m_minLineSize, size) : size;
  m_maxLineSize = std::max(m_maxLineSize, size);
  sumOfSizes += size;
  m_textRect.Enclose(frame);
}

int16_t zqPageEnvironment::MakeDominantTextHistograms(pageEnvGroup& group) const {
  const bool upright = CountsAsLevel(m_dominantOrientation);
  for (const zqRect& frame : group.lines) {
    int16_t status = group.columnProfile += ExtentAlong(frame, upright);
    if (status == zqStatusOK) status = group.lineProfile += ExtentAcross(frame, upright);
    if (status != zqStatusOK) return status;
  }
  return zqStatusOK;
}

/// Only plain gutters are worth remembering. A page without any keeps those that it had before it got its
/// lines.
int16_t zqPageEnvironment::FindPageSeparCandidates(pageEnvGroup& group) {
  constexpr int32_t kMinLines = zqRegionPage::kMinLinesInColumn;
  const int16_t status = OrthogLinesHistogram(m_rulingLines, true, true, group.pageRect, m_vertRulesHist);
  if (status != zqStatusOK) return status;

  zqHistogram& profile = group.columnProfile;
  if (std::ssize(group.lines) < 2 * kMinLines || profile.Count() == 0) return zqStatusOK;
  zqSegm range;
  const int32_t peak = profile.MaxAndRange(&range, nullptr, nullptr);
  if (peak < kMinLines) return zqStatusOK;
  const zqValleyCounts counts = SmoothHistogramMins(profile, true);
  if (counts.AnyLow() ? !KeepPlainGutters(profile, peak, range) : counts.remaining == 0) return zqStatusOK;

  const zqProfileSetting setting{.minLineSize = m_minLineSize,
                                 .avgLineSize = m_avgLineSize,
                                 .rulingLines = m_rulingLines,
                                 .hasVertRules = m_vertRulesHist.Count() > 0,
                                 .textRect = m_textRect};
  MakePageSeparators(setting, profile, AxesOf(m_dominantOrientation).horizontal, group.separs);
  return zqStatusOK;
}

std::vector<zqColSepar> zqPageEnvironment::GetPageSepars(const pageEnvGroup& group, size_t maxCount) {
  constexpr int32_t kSure = zqColSepar::kStrong;
  const zqColSepar* best = nullptr;
  int32_t next = 0;  // the last one that did not beat those before it
  for (const zqColSepar& s : group.separs) {
    if (s.confidence < kSure) continue;
    if (best == nullptr || s.confidence <= best->confidence) next = s.confidence;
    if (best == nullptr || s.confidence > best->confidence) best = &s;
  }
  std::vector<zqColSepar> picked;
  if (best == nullptr || maxCount == 0) return picked;
  picked.push_back(*best);
  const int32_t most = best->confidence;
  const int32_t enough = most - next > most / 4 ? (most + next) / 2 : kSure;
  for (const zqColSepar& s : group.separs) {
    if (picked.size() == maxCount) break;
    if (&s != best && s.confidence >= enough) picked.push_back(s);
  }
  return picked;
}

int32_t zqPageEnvironment::TextElemsInsideRect(const std::vector<zqRect>& lines, const zqRect& area,
                                               zqRect* out) {
  int32_t count = 0;
  *out = zqRect();
  for (const zqRect& frame : lines) {
    if (!area.Contains(frame, 100)) continue;
    out->Enclose(frame);
    ++count;
  }
  return count;
}
