#include "ks/forms/tagging/find_sections.h"

#include <algorithm>

#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "ks/forms/order/form_layout.h"
#include "model/annot.h"
#include "model/form_containers.h"

namespace {

constexpr uint64_t kMost = 75;  // per cent: of the page's width, and of the strongest rule

zqCSO* GetSectionStart(zqCSO& page) { return FirstKidButArtifacts(page); }

/// Around all text and widgets.
zqRect GatherPageRect(zqCSO& page) {
  zqRect area;
  for (const zqCSO* object : zqCollect(page, zqTypeTextRun | zqTypeAnnot)) {
    if (object->IsOfType(zqTypeTextRun) || static_cast<const zqAnnot*>(object)->IsWidget())
      area.Enclose(object->m_visRect);
  }
  return area;
}

/// From the top.
std::vector<zqRect> FindSeparatorLines(zqCSO& page, const zqRect& area) {
  std::vector<zqRect> lines;
  for (const zqCSO* line : zqCollect(page, zqTypeHorizontalLine)) {
    zqRect r = line->m_visRect;
    const int32_t y = r.Center().y;
    r.ClipTo(area);
    if (y >= area.top && y <= area.bottom &&
        100 * static_cast<uint64_t>(r.Width()) >= kMost * static_cast<uint64_t>(area.Width()))
      lines.push_back(r);
  }
  std::ranges::stable_sort(lines, {}, [](const zqRect& r) { return r.Center().y; });
  return lines;
}

void FilterLineListByOverlap(std::vector<zqRect>& lines) {
  for (auto line = lines.begin(); line != lines.end(); ++line) {
    for (auto other = line + 1; other != lines.end();) {
      const bool same = RectsOverlap(*line, *other);
      if (same) line->Enclose(*other);
      other = same ? lines.erase(other) : other + 1;
    }
  }
}

void FilterLineListByArea(std::vector<zqRect>& lines) {
  uint64_t strongest = 0;
  for (const zqRect& line : lines) strongest = std::max(strongest, line.Area());
  std::erase_if(lines, [&](const zqRect& line) { return 100 * line.Area() < kMost * strongest; });
}

/// A section for each band that has something in it.
bool CreateSections(zqCSO& start, const std::vector<int32_t>& bottoms) {
  std::vector<zqSection*> sections;
  for (size_t i = 0; i < bottoms.size(); ++i) {
    if (sections.emplace_back(zqPlace(std::make_unique<zqSection>(), start, &zqCSO::InsertBefore)) == nullptr)
      return false;
  }
  for (zqCSO *kid = &start, *next = nullptr; kid != nullptr; kid = next) {
    next = kid->Next();
    const auto band = std::ranges::find_if(
        bottoms, [y = kid->m_visRect.Center().y](int32_t bottom) { return bottom >= y; });
    if (band != bottoms.end() && !sections[static_cast<size_t>(band - bottoms.begin())]->Append(kid))
      return false;
  }
  for (zqSection* section : sections) {
    if (section->NumKids(true) != 0) {
      section->CalculateBounds(false, zqDefaultShift);
    } else if (!zqCSO::Delete(section, true)) {
      return false;
    }
  }
  return true;
}

}  // namespace

zqFindSections::zqFindSections(uint32_t on, uint32_t except) : zqKS(on, except) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeSection;
}

bool zqFindSections::Process(zqCSO* page) {
  zqCSO* const start = GetSectionStart(*page);
  if (start == nullptr) return true;
  const zqRect area = GatherPageRect(*page);
  std::vector<int32_t> bottoms;
  if (area.IsValid()) {
    std::vector<zqRect> lines = FindSeparatorLines(*page, area);
    FilterLineListByOverlap(lines);
    FilterLineListByArea(lines);
    for (const zqRect& line : lines) bottoms.push_back(line.Center().y);
  }
  bottoms.push_back(area.IsValid() ? area.bottom : INT32_MAX);
  return CreateSections(*start, bottoms) || SetError(zqStatusNoMemory);
}
