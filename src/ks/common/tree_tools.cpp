#include "ks/common/tree_tools.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <map>
#include <utility>

#include "foundation/list.h"
#include "ks/common/geometry.h"
#include "model/container.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "model/walk.h"
#include "run/text_edits.h"

std::vector<zqTextRun*> zqRunsOf(zqCSO& root, uint32_t except) {
  return zqCollect<zqTextRun>(root, zqTypeTextRun, except);
}

std::vector<zqTextLine*> zqLinesOf(zqCSO& root, uint32_t except) {
  static std::map<std::pair<const zqCSO*, uint32_t>, std::vector<zqTextLine*>> found;
  static uint64_t foundAt = 0;
  if (foundAt != zqTreeEdits) found.clear();
  foundAt = zqTreeEdits;
  const auto [lines, isNew] = found.try_emplace({&root, except});
  if (isNew) lines->second = zqCollect<zqTextLine>(root, zqTypeTextLine, except);
  assert(lines->second == zqCollect<zqTextLine>(root, zqTypeTextLine, except));
  return lines->second;
}

std::vector<zqCSO*> zqCollectAll(const zqCSO& root, uint32_t types) {
  std::vector<zqCSO*> found;
  zqTreeWalk walk(&root, zqAnyDepth, true);
  while (zqCSO* object = walk.Next()) {
    if (object->IsOfType(types)) found.push_back(object);
  }
  return found;
}

std::vector<zqTextRun*> zqAllRunsOf(const zqCSO& root) {
  std::vector<zqTextRun*> runs;
  for (zqCSO* run : zqCollectAll(root, zqTypeTextRun)) runs.push_back(static_cast<zqTextRun*>(run));
  return runs;
}

int32_t EmOf(const zqTextRun& run) {
  constexpr float kUnitsPerPoint = float{zqUnitsPerInch} / zqPointsPerInch;
  return zqClampCoord(double{run.m_vSize * kUnitsPerPoint});
}

bool IsDrawnBefore(const zqTextRun& run, const zqTextRun& next) {
  const zqRect &a = run.m_visRect, &b = next.m_visRect;
  const bool isLeftwards = (run.m_advance & zqAdvanceLeft) != 0;
  // A joiner stands where the letter behind it begins.
  if (isLeftwards ? a.right == b.right : a.left == b.left)
    return run.m_contentChars == 0 && next.m_contentChars > 0;
  return isLeftwards ? a.right > b.right : a.left < b.left;
}

bool GoesOnAsDrawn(const zqTextRun& run, const zqTextRun& next) {
  // Boxes don't tell: a line to write on lies below the letters of its label.
  const bool isLevel = std::abs(std::sin(run.m_angle)) < 0.5f;
  const bool onOneLine = isLevel && 2 * std::abs(int64_t{run.m_baseline.y} - next.m_baseline.y) < EmOf(run);
  return run.m_reversedChars && next.m_reversedChars && !IsDrawnBefore(next, run) && onOneLine;
}

std::vector<zqCSO*> zqKids(const zqCSO& object, uint32_t types) {
  std::vector<zqCSO*> kids;
  for (zqCSO* kid = object.FirstKid(); kid != nullptr; kid = kid->Next()) {
    if (kid->IsOfType(types)) kids.push_back(kid);
  }
  return kids;
}

std::vector<zqCSO*> zqAllKids(const zqCSO& object) {
  std::vector<zqCSO*> kids;
  for (zqCSO* kid = object.FirstKid(true); kid != nullptr; kid = kid->Next(true)) kids.push_back(kid);
  return kids;
}

zqTextLine* FirstLineOf(const zqCSO& object) {
  return static_cast<zqTextLine*>(object.FirstDescendentOfType(zqTypeTextLine));
}

zqTextRun* FirstRunOf(const zqCSO& object) {
  return static_cast<zqTextRun*>(object.FirstDescendentOfType(zqTypeTextRun));
}

zqCSO* FirstKidButArtifacts(const zqCSO& page) {
  zqCSO* kid = page.FirstKid();
  while (kid != nullptr && kid->IsOfType(zqTypeArtifact)) kid = kid->Next();
  return kid;
}

std::vector<zqCSO*> zqPartners(const zqCSO& object, bool list, bool coveringOnly) {
  std::vector<zqCSO*> partners(object.SizeZOrderList(coveringOnly, list));
  for (uint32_t i = 0; i < partners.size(); ++i) partners[i] = object.GetZOrderObject(i, list);
  return partners;
}

bool zqIsTagged(zqCSO& object, std::string_view tag) {
  return object.m_type == zqTypeContainer && static_cast<zqContainer&>(object).GetTag() == tag;
}

bool zqIsTagged(zqCSO& object, std::initializer_list<std::string_view> anyOf) {
  return std::any_of(anyOf.begin(), anyOf.end(), [&](auto tag) { return zqIsTagged(object, tag); });
}

bool IsHeading(const zqCSO* object) {
  if (object == nullptr || object->m_type != zqTypeParagraph) return false;
  const zqTextType type = static_cast<const zqParagraph*>(object)->Type();
  return zqTextHeading <= type && type <= zqTextHeading6;
}

bool IsFootnote(const zqCSO& paragraph) {
  zqCSO* const content = paragraph.FirstKid();
  return content != nullptr && zqIsTagged(*content, "Note");
}

bool zqMoveKidsBefore(zqCSO& object) {
  while (zqCSO* kid = object.FirstKid(true)) {
    if (!object.InsertBefore(kid)) return false;
  }
  return true;
}

bool zqMoveKids(zqCSO& from, zqCSO& to) {
  while (zqCSO* kid = from.FirstKid(true)) {
    if (!to.Append(kid)) return false;
  }
  return true;
}

bool zqDissolve(zqCSO* object, bool quiet) {
  return zqMoveKidsBefore(*object) && zqCSO::Delete(object, quiet);
}

bool zqPutBackAll(zqList& objects, zqCSO& parent) {
  while (zqListElement* e = objects.Head()) {
    if (!parent.Append(static_cast<zqCSO*>(e->Private()))) return false;
    e->Private(nullptr, zqNotOwned);
    objects.Delete(e);
  }
  return true;
}

std::unique_ptr<zqContainer> zqNewContainer(const char* tag) {
  return std::make_unique<zqContainer>(tag, zqTypeContainer, true);
}

zqContainer* zqWrap(zqCSO& object, const char* tag) {
  zqContainer* const container = zqPlace(zqNewContainer(tag), object, &zqCSO::InsertBefore);
  if (container == nullptr || !container->Append(&object)) return nullptr;
  container->CalculateBounds(false, zqDefaultShift);
  return container;
}

void PlaceContainer(zqCSO& container, const zqRect& rect) {
  container.SetRect(rect, zqPathBoth);
  container.SetOutline(rect, zqPathBoth);
}
