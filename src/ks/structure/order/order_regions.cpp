#include "ks/structure/order/order_regions.h"

#include <array>

#include "foundation/list.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/texts_below_pictures.h"
#include "ks/common/tree_tools.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"
#include "ks/structure/order/block_parts.h"
#include "ks/structure/order/cut_sentences.h"
#include "ks/structure/order/facing_pages.h"
#include "ks/structure/order/page_parts.h"
#include "ks/structure/order/page_sections.h"
#include "ks/structure/order/panels.h"
#include "ks/structure/order/steps.h"
#include "model/cso.h"
#include "model/obj_iter.h"
#include "model/region.h"
#include "run/keeper_names.h"

namespace {

constexpr const char* kKeepers[] = {kInternRegListKeeper, kInternTblListKeeper, kInternFigListKeeper};

constexpr int32_t kOrientations = 6, kModes = 12;
using Combinations = std::array<int32_t, kOrientations * kModes>;

/// The place in the table of orientations and writing modes; negative when they are not known.
int32_t CombinationIndex(zqCSO& object) {
  const int32_t index = object.Orientation(false) * kModes + object.WritingMode();
  return index < kOrientations * kModes ? index : 0;
}

}  // namespace

zqOrderRegions::zqOrderRegions(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;  // as "Find Regions", whose keepers it reads
  m_changes[zqModifyMoved] = zqTypeRegion | zqAnyDiagram;
}

bool zqOrderRegions::Process(zqCSO* page) {
  return ProcessPage(page) && StructureConformsToSpec(*page, zqAnyDepth);
}

bool zqOrderRegions::ProcessPage(zqCSO* page) {
  InitPage(page);
  m_status = zqStatusOK;
  if (ElemCount() > 0) {
    EvaluatePageOrientAndMode(page);
    m_frame = m_pageFrame = zqOrderFrame(m_dominantMode, m_dominantOrientation);
    SetHeadsAndFeetRight();
    CalcZOrderLevels(page);
    m_panels = FindPanels(*page, m_bands);
    const std::vector<zqCSO*> order = ReadSheet(page, m_elements);
    if (m_status == zqStatusOK) MakeSiblings(order);
  }
  ReleasePage();
  return m_status == zqStatusOK || SetError(m_status);
}

std::vector<zqCSO*> zqOrderRegions::ReadSheet(zqCSO* page, Blocks blocks) {
  const std::vector<zqRect> facing = FindFacingPages(*page);
  if (facing.empty()) return ReadPage(page, std::move(blocks), page->m_visRect);
  if (!PartAtPanels(blocks, facing, m_pageFrame, true)) m_status = zqStatusNoMemory;
  const auto second = std::stable_partition(blocks.begin(), blocks.end(), [&](const zqOrderElem& block) {
    return block.rect.Center().x < facing.front().right;
  });
  std::vector<zqCSO*> order = ReadPage(page, {blocks.begin(), second}, facing.front());
  const std::vector<zqCSO*> more = ReadPage(page, {second, blocks.end()}, facing.back());
  order.insert(order.end(), more.begin(), more.end());
  return order;
}

std::vector<zqCSO*> zqOrderRegions::ReadPage(zqCSO* page, Blocks blocks, const zqRect& sheet) {
  if (blocks.empty()) return {};
  if (!JoinRowsWithFields(blocks, *page, m_pageFrame) || !PartAtTables(blocks, m_pageFrame) ||
      !PartHeadlines(blocks, m_pageFrame) || !JoinRows(blocks, m_pageFrame) ||
      !PartTextsAtPictures(blocks, m_pageFrame) || !PartCaptionsFromTextsBeside(blocks, m_pageFrame))
    m_status = zqStatusNoMemory;
  std::vector<zqCSO*> order = ReadWithPanels(page, blocks, sheet);
  std::vector<int32_t> divides = FindDivides(blocks, m_pageFrame);
  for (const zqRect& band : m_bands) {
    const zqRect place = m_pageFrame.AsRead(band);
    divides.insert(divides.end(), {place.top, place.bottom});
  }
  std::vector<int32_t> readAcross = divides;
  std::erase_if(readAcross, [&](int32_t at) { return !IsReadAcross(order, at, m_pageFrame); });
  if (m_status == zqStatusOK && !readAcross.empty()) {
    auto sections = PartAtDivides(blocks, readAcross, m_pageFrame);
    if (sections) {
      order.clear();
      for (Blocks& section : *sections) {
        const std::vector<zqCSO*> more = ReadWithPanels(page, section, sheet);
        order.insert(order.end(), more.begin(), more.end());
      }
    } else {
      m_status = zqStatusNoMemory;
    }
  }
  const auto improve = [&] {
    if (!ReadAsDrawn(order, m_rules, m_pageFrame) ||
        !ReadInBestOrder(order, m_panels, divides, *page, m_pageFrame))
      return false;
    ReadRoundBoxes(order, m_pageFrame);
    ReadColumnsOn(order, m_pageFrame);
    ReadPastPictures(order, m_pageFrame);
    if (!PutTextsToNames(order, m_pageFrame) || !PutTitlesToTheirs(order, m_pageFrame)) return false;
    PutTextsBelowPictures(order, m_pageFrame);
    return true;
  };
  if (m_status == zqStatusOK && !improve()) m_status = zqStatusNoMemory;
  return order;
}

std::vector<zqCSO*> zqOrderRegions::ReadWithPanels(zqCSO* page, Blocks& blocks, const zqRect& sheet) {
  const auto read = [&](const Blocks& some) { return ReadParts(page, some, sheet); };
  const auto part = [&](bool alsoStacked) {
    if (!PartAtPanels(blocks, m_panels, m_pageFrame, alsoStacked)) m_status = zqStatusNoMemory;
  };
  const size_t count = blocks.size();
  part(false);
  std::vector<zqCSO*> order = read(blocks);
  if (m_status != zqStatusOK || (blocks.size() == count && !TearsPanel(order, m_panels))) return order;
  part(true);
  return ReadPanels(blocks, m_panels, m_pageFrame, read);
}

std::vector<zqCSO*> zqOrderRegions::ReadParts(zqCSO* page, const Blocks& blocks, const zqRect& sheet) {
  std::vector<zqCSO*> order;
  for (Blocks& part : DivideIntoParts(blocks, m_rules, sheet, m_pageFrame)) {
    m_elements = std::move(part);
    CalcYTolerance();
    MakeGroups(page);
    if (m_status == zqStatusOK) m_status = CalcOrder(page);
    if (m_status != zqStatusOK) break;
    for (int32_t i = m_first; i >= 0; i = Elem(i).next) order.push_back(Elem(i).object);
  }
  return order;
}

void zqOrderRegions::InitPage(zqCSO* page) {
  m_elements.clear();
  m_chains.clear();
  m_first = -1;
  m_levelCount = 1;
  m_columnsAssigned = m_spread = false;
  m_dominantMode = m_dominantOrientation = -1;

  const auto add = [this](zqCSO* object, zqOrderElem element) {
    if (object == nullptr) return;
    element.object = object;
    element.type = object->m_type;
    element.rect = object->m_visRect;
    m_elements.push_back(element);
  };
  const auto each = [this](const char* keeper, auto visit) {
    const zqList* list = FindKeeperList(*this, zqKeeperPage, keeper);
    for (auto* e = list != nullptr ? list->Head() : nullptr; e != nullptr; e = e->Next()) visit(e);
  };
  each(kInternRegListKeeper, [&](const zqListElement* e) {
    const zqRegCandidate& region = CandidateOf(e);
    zqOrderElem element;
    if (region.fromFigure) {
      if (!page->HasGlyphType(zqGlyphsFarEast)) {
        element.figureText = region.sourceFigure;
      } else if (region.cso != nullptr && region.cso->IsOfType(zqTypeRegion)) {
        static_cast<zqRegion*>(region.cso)->m_figureText = false;
      }
    }
    element.zone = region.stampLayer < 0   ? zqZoneLeading
                   : region.stampLayer > 0 ? zqZoneTrailing
                                           : SetGroupType(region.headerFooter, region.columnNumb);
    element.column = region.columnNumb;
    element.number = region.number;
    element.lineCount = region.lineCount;
    element.fontHeight = region.maxFontHeight;
    element.standAlone = region.origin == zqRegAroundFlow || region.origin == zqRegLiftedFlow ||
                         region.origin == zqRegFigureText ||
                         (region.origin == zqRegColumn && region.headerFooter != 0) || region.fromFigure;
    add(region.cso, element);
  });
  each(kInternTblListKeeper, [&](const zqListElement* e) {
    const zqRegCandidate& table = CandidateOf(e);
    if (table.IsDisabled()) return;
    zqOrderElem element;
    element.zone = SetGroupType(table.headerFooter, table.columnNumb);
    element.column = table.columnNumb;
    element.number = table.number;
    element.standAlone = false;
    add(table.cso, element);
  });
  each(kInternFigListKeeper, [&](const zqListElement* e) {
    const zqGraphicElem& figure = *zqGraphicElem::Of(e);
    zqOrderElem element;
    element.zone = SetGroupType(figure.headerFooterSide, figure.columnNumber);
    element.column = figure.columnNumber;
    element.number = figure.id;
    element.standAlone = figure.figureOrigin == zqFigCaptioned || figure.figureOrigin == zqFigTextTakenOut;
    add(figure.figureCso, element);
  });
  MakeSeparList(page);
  m_rules.clear();
  zqObjBag_It<zqCSO> lines(*page, zqTypeHorizontalLine | zqTypeVerticalLine, zqAnyDiagram);
  while (const zqCSO* line = lines++) m_rules.push_back(line->m_visRect);
}

int32_t zqOrderRegions::SetGroupType(int32_t headerFooter, int32_t column) {
  if (column >= 0) {
    m_columnsAssigned = true;
    return zqZoneColumn;
  }
  return headerFooter < 0 ? zqZoneHeader : headerFooter > 0 ? zqZoneFooter : zqZoneBody;
}

/// Region finding cuts the page where white runs across it, and may leave a title in the text below the cut.
void zqOrderRegions::SetHeadsAndFeetRight() {
  const auto isBeyond = [&](const zqOrderElem& end, const zqOrderElem& text) {
    const zqRect place = m_pageFrame.AsRead(end.rect), other = m_pageFrame.AsRead(text.rect);
    const int32_t rim = other.Height() / 8;  // of its letters, which may reach into what stands beyond
    return text.type == zqTypeRegion && (text.zone == zqZoneBody || text.zone == zqZoneColumn) &&
           segm::Overlap(place.XProj(), other.XProj()) &&
           (end.zone == zqZoneHeader ? other.bottom - rim <= place.top : other.top + rim >= place.bottom);
  };
  for (bool changed = true; changed;) {
    changed = false;
    for (zqOrderElem& end : m_elements) {
      if ((end.zone != zqZoneHeader && end.zone != zqZoneFooter) ||
          std::ranges::none_of(m_elements, [&](const zqOrderElem& text) { return isBeyond(end, text); }))
        continue;
      end.zone = zqZoneBody;
      changed = true;
    }
  }
  for (zqOrderElem& end : m_elements) {
    if (end.zone == zqZoneFooter) PutCaptionIntoColumn(end);
  }
}

/// The picture below a single column may reach down to where the feet of the page begin, and its caption
/// stands among them.
void zqOrderRegions::PutCaptionIntoColumn(zqOrderElem& foot) {
  if (!IsOwnText(*foot.object)) return;
  const std::vector<zqCSO*> lines = LinesFromTop(*foot.object, m_pageFrame);
  const auto picture = std::ranges::find_if(m_elements, [&](const zqOrderElem& element) {
    return element.type == zqTypeFigure && element.zone == zqZoneBody &&
           m_pageFrame.AsRead(element.rect).XProj().Contains(m_pageFrame.AsRead(foot.rect).XProj(), 90) &&
           IsBelowPicture(*foot.object, *element.object, m_pageFrame);
  });
  if (lines.empty() || !BeginsCaption(*lines.front()) || picture == m_elements.end()) return;
  const zqRect place = m_pageFrame.AsRead(picture->rect);
  const zqOrderElem* above = nullptr;
  for (const zqOrderElem& text : m_elements) {
    const zqRect other = m_pageFrame.AsRead(text.rect);
    if (text.type == zqTypeRegion && segm::Overlap(other.XProj(), place.XProj()) &&
        other.bottom <= place.top &&
        (above == nullptr || other.bottom > m_pageFrame.AsRead(above->rect).bottom))
      above = &text;
  }
  const auto isOtherColumn = [&](const zqOrderElem& text) {
    return text.zone == zqZoneColumn && text.column != above->column &&
           segm::Overlap(m_pageFrame.AsRead(text.rect).XProj(), place.XProj());
  };
  if (above == nullptr || above->zone != zqZoneColumn || std::ranges::any_of(m_elements, isOtherColumn))
    return;
  for (zqOrderElem* part : {&*picture, &foot}) {
    part->zone = zqZoneColumn;
    part->column = above->column;
  }
}

void zqOrderRegions::ReleasePage() {
  m_elements = {};
  m_separators = m_rules = m_panels = m_bands = {};
  m_chains = {};
  for (const char* keeper : kKeepers) FreeKeeper(zqKeeperPage, keeper, false);
}

void zqOrderRegions::EvaluatePageOrientAndMode(zqCSO* page) {
  Combinations counts{};
  std::array<int32_t, 4> orientations{}, linesTurned{};
  std::array<int32_t, zqWriteBtRl + 1> modes{}, linesInMode{};
  for (const zqOrderElem& element : m_elements) {
    const int32_t index = CombinationIndex(*element.object);
    if (index < 0) continue;
    ++counts[static_cast<size_t>(index)];
    const auto orientation = static_cast<size_t>(index / kModes), mode = static_cast<size_t>(index % kModes);
    if (orientation >= orientations.size() || mode >= modes.size()) continue;
    ++orientations[orientation];
    ++modes[mode];
    const auto lines = static_cast<int32_t>(zqCollect(*element.object, zqTypeTextLine).size());
    linesTurned[orientation] += lines;
    linesInMode[mode] += lines;
  }
  // A few names at the side may be more blocks than all the text, but they have fewer lines.
  const auto most = [](const auto& blocks, const auto& lines) {
    const auto found = std::max_element(blocks.begin(), blocks.end()) - blocks.begin();
    return lines[static_cast<size_t>(found)] < lines.front() ? 0 : static_cast<int32_t>(found);
  };
  m_dominantOrientation = most(orientations, linesTurned);
  m_dominantMode = most(modes, linesInMode);

  // The page's own combination is the first, the others follow as they come.
  const int32_t dominant = m_dominantOrientation * kModes + m_dominantMode;
  Combinations numbers{};
  int32_t next = 1;
  numbers[static_cast<size_t>(dominant)] = next;
  for (size_t i = 0; i < counts.size(); ++i) {
    if (counts[i] > 0 && numbers[i] == 0) numbers[i] = ++next;
  }
  for (zqOrderElem& element : m_elements) {
    const int32_t orientation = element.object->Orientation(false), mode = element.object->WritingMode();
    const bool known = IsQuarterTurn(orientation) && IsDirectedMode(mode);
    element.combination = 1;
    if (known && !IsElemDominant(element) && !ForceDominantCombination(element))
      element.combination = numbers[static_cast<size_t>(orientation * kModes + mode)];
  }

  const zqRect& rect = page->m_visRect;
  const int64_t width = rect.Width(), height = rect.Height();
  m_spread = CountsAsLevel(m_dominantOrientation) ? width > 2 * height : height > 2 * width;
}

bool zqOrderRegions::IsElemDominant(const zqOrderElem& element) const {
  return element.object->Orientation(false) == m_dominantOrientation &&
         element.object->WritingMode() == m_dominantMode;
}

/// A block in another direction belongs to the page's text when it touches a block of it, or stands in line
/// with one of about its size.
bool zqOrderRegions::ForceDominantCombination(const zqOrderElem& element) const {
  constexpr int32_t kInside = 75;  // percent
  const auto along = [this](const zqRect& rect) {
    return ExtentAlong(rect, CountsAsLevel(m_dominantOrientation));
  };
  const zqSegm own = along(element.rect);
  return std::any_of(m_elements.begin(), m_elements.end(), [&](const zqOrderElem& other) {
    if (&other == &element || !IsElemDominant(other)) return false;
    if (other.rect.MinOverlap(element.rect) > 0) return true;
    const zqSegm s = along(other.rect);
    return 4 * segm::WideLength(s) > 3 * segm::WideLength(own) && s.Contains(own, kInside);
  });
}

int16_t zqOrderRegions::CalcOrder(zqCSO* page) {
  for (int32_t group = 0; group <= m_groupCount; ++group) {
    if (CountGroupEntries(group) == 1) continue;
    CalcOrientAndMode(group);
    if (!MakeStrongConnections(page, group)) return zqStatusCancelled;
    if (m_chains.size() > 1 && !IsAllGroups(group)) OrderSpecialCases(group);
    if (m_chains.size() > 1) EmergencyOrdering(false);
  }
  EmergencyOrdering(true);
  m_first = m_chains.front();
  return zqStatusOK;
}

int32_t zqOrderRegions::CountGroupEntries(int32_t group) const {
  if (IsAllGroups(group)) return m_groupCount;
  return static_cast<int32_t>(std::count_if(m_elements.begin(), m_elements.end(),
                                            [group](const zqOrderElem& e) { return e.group == group; }));
}

void zqOrderRegions::CalcOrientAndMode(int32_t group) {
  m_orientation = m_dominantOrientation;
  m_mode = m_dominantMode;
  if (!IsAllGroups(group)) {
    const auto first = std::find_if(m_elements.begin(), m_elements.end(),
                                    [&](const zqOrderElem& e) { return IsInCycle(e, group); });
    if (first != m_elements.end() && first->combination != 1) {
      m_orientation = first->object->Orientation(false);
      m_mode = first->object->WritingMode();
    }
  }
  m_frame = zqOrderFrame(m_mode, m_orientation);
}

void zqOrderRegions::MakeSiblings(const std::vector<zqCSO*>& order) {
  for (size_t i = 1; i < order.size(); ++i) {
    zqCSO *a = order[i - 1], *b = order[i];
    if (a->Parent() == b) {
      b->InsertBefore(a);
    } else {
      a->InsertAfter(b);
    }
  }
}
