#include "ks/regions/columns/page_environment.h"

#include <algorithm>
#include <array>

#include "foundation/list.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/regions/columns/axes.h"
#include "ks/regions/columns/separators/profile_separators.h"
#include "ks/regions/region_page.h"
#include "model/cso.h"
#include "model/obj_iter.h"
#include "model/struct_data_records.h"

namespace {

/// Points to engine units. The last half goes up.
int32_t FontHeight(zqCSO& object, int32_t orientation) {
  zqFontData font;
  if (!object.GetDominantFont(&font)) return 0;
  const float size = orientation == 1 || orientation == 3 ? font.hSize : font.vSize;
  return zqClampCoord(double{size} * 600 / 72 + 0.501);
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

}  // namespace

std::vector<zqTxtLn> zqPageEnvironment::MakeTextLineArray(zqCSO* page, uint32_t typeMask, bool withFont) {
  std::vector<zqTxtLn> lines;
  const zqRect& pageRect = *page->GetRect(zqPathVisible);
  zqObjBag_It<zqCSO> objects(*page, typeMask);
  while (zqCSO* object = objects++) {
    const zqCSO* parent = object->Parent();
    if (!parent->IsOfType(zqTypePage | zqTypeTable)) continue;
    const zqRect& rect = *object->GetRect(zqPathVisible);
    if (!rect.IsValid() || !pageRect.Contains(rect, 100)) continue;
    zqTxtLn& line = lines.emplace_back();
    line.index = static_cast<int32_t>(lines.size()) - 1;
    line.cso = object;
    line.orientation = object->Orientation(false);
    line.writingMode = object->WritingMode();
    if (!object->IsOfType(zqTypeTextLine)) {
      if (line.writingMode >= zqWriteHorz) line.writingMode = zqWriteLrTb;
      if (line.orientation >= zqOrientOther) line.orientation = zqOrientUpright;
    }
    if (withFont) line.fontHeight = FontHeight(*object, line.orientation);
    if (parent->IsOfType(zqTypeTable)) line.containerCSO = object->Parent();
  }
  if (!lines.empty()) lines.back().flowBreak = true;
  return lines;
}

int16_t zqPageEnvironment::ProjectRulingLines(const zqList* beams, bool vertical, bool yProjection,
                                              const zqRect& within, zqHistogram* histogram, OneDSet* set) {
  if (histogram != nullptr) histogram->Clear();
  if (set != nullptr) set->Clear();
  for (const zqListElement* e = beams != nullptr ? beams->Head() : nullptr; e != nullptr; e = e->Next()) {
    const auto& beam = *static_cast<const zqBeam*>(e->Private());
    if (beam.disabled || beam.type != zqBeamRuling) continue;
    if (within != zqRect() && !RectsOverlap(beam.rect, within)) continue;
    if (!(vertical ? beam.vertical : beam.horizontal)) continue;
    const zqSegm extent = yProjection ? beam.rect.YProj() : beam.rect.XProj();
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

int16_t zqPageEnvironment::CollectPageInfo(zqCSO* page, pageEnvGroup& group, const zqList* rulingLines) {
  if (page == nullptr) return zqStatusNoObject;
  group.pageRect = *page->GetRect(zqPathVisible);
  EvalTextElems(page, group);
  constexpr size_t kFewLines = 4;
  if (group.lines.size() <= kFewLines || group.dominantOrientation == -1) return zqStatusOK;
  int16_t status = MakeDominantTextHistograms(group);
  if (status == zqStatusOK) status = group.columnProfile.GetSegments(&group.columnBands);
  if (status == zqStatusOK) status = group.lineProfile.GetSegments(&group.lineBands);
  if (status == zqStatusOK) FindPageSeparCandidates(group, rulingLines);
  return status;
}

void zqPageEnvironment::EvalTextElems(zqCSO* page, pageEnvGroup& group) {
  group.ClearText();
  group.textRect = zqRect();
  const std::vector<zqTxtLn> lines =
      MakeTextLineArray(page, zqTypeTextLine | zqTypeTextRun | zqTypeAnnot, false);
  if (lines.empty()) return;
  std::array<int32_t, 4> orientations{};
  std::array<int32_t, 12> modes{};
  int64_t sum = 0;
  group.minLineSize = INT32_MAX;
  for (const zqTxtLn& line : lines) {
    const zqRect& frame = group.lines.emplace_back(line.CombinedFrame());
    int32_t size = std::min(frame.Height(), frame.Width());
    if (line.orientation >= 0 && line.orientation <= 3) {
      ++orientations[static_cast<size_t>(line.orientation)];
      size = line.orientation % 2 == 0 ? frame.Height() : frame.Width();
    }
    if (line.writingMode >= 0 && line.writingMode <= 11) ++modes[static_cast<size_t>(line.writingMode)];
    group.minLineSize = std::min(group.minLineSize, size);
    group.maxLineSize = std::max(group.maxLineSize, size);
    sum += size;
    group.textRect.Enclose(frame);
  }
  group.avgLineSize = static_cast<int32_t>(sum / std::ssize(group.lines));
  group.dominantWritingMode = IndexOfMost(modes);
  group.dominantOrientation = IndexOfMost(orientations);
}

int16_t zqPageEnvironment::MakeDominantTextHistograms(pageEnvGroup& group) {
  const bool upright = group.dominantOrientation % 2 == 0;
  for (const zqRect& frame : group.lines) {
    int16_t status = group.columnProfile += upright ? frame.XProj() : frame.YProj();
    if (status == zqStatusOK) status = group.lineProfile += upright ? frame.YProj() : frame.XProj();
    if (status != zqStatusOK) return status;
  }
  return zqStatusOK;
}

/// Only plain gutters are worth remembering. A page without any keeps those that it had before it got its
/// lines.
void zqPageEnvironment::FindPageSeparCandidates(pageEnvGroup& group, const zqList* rulingLines) {
  constexpr int32_t kMinLines = zqRegionPage::kMinLinesInColumn;
  zqHistogram& profile = group.columnProfile;
  zqSegm range;
  const int32_t peak = profile.MaxAndRange(&range, nullptr, nullptr);
  if (std::ssize(group.lines) < 2 * kMinLines || peak < kMinLines) return;
  const zqValleyCounts counts = SmoothHistogramMins(profile, true);
  if (counts.AnyLow() ? !KeepPlainGutters(profile, peak, range) : counts.remaining == 0) return;

  OneDSet verticalRules;
  ProjectRulingLines(rulingLines, true, true, group.pageRect, nullptr, &verticalRules);
  const zqProfileSetting setting{.minLineSize = group.minLineSize,
                                 .avgLineSize = group.avgLineSize,
                                 .rulingLines = rulingLines,
                                 .hasVertRules = verticalRules.Count() > 0,
                                 .textRect = group.textRect};
  MakePageSeparators(setting, profile, zqAxes::OfOrientation(group.dominantOrientation).horizontal,
                     group.separs);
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
