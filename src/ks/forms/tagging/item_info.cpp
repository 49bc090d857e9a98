#include "ks/forms/tagging/item_info.h"

#include <algorithm>

#include "ks/common/tree_tools.h"
#include "model/annot.h"
#include "model/form_containers.h"
#include "model/table.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

constexpr uint16_t kToBeDescribed = 0;  // scratch flag of a widget

bool IsLine(const zqCSO* object) { return object != nullptr && object->IsOfType(zqTypeTextLine); }

/// Moves the number, with the blanks after it, into a new line before this one. Null when the cut is refused.
zqTextLine* CutOffNumber(zqTextLine& line, const zqItemID& id) {
  std::vector<zqTextRun*> runs;
  int32_t length = 0;
  for (zqCSO* kid : zqCollect(line, zqTypeTextRun)) {
    if (length >= id.end) break;
    zqTextRun *run = static_cast<zqTextRun*>(kid), *rest = nullptr;
    if (length + run->Length(false) > id.textStart &&
        !zqTextRun::SplitRun(static_cast<uint32_t>(id.textStart - length), run, rest))
      return nullptr;
    length += run->Length(false);
    runs.push_back(run);
  }
  zqTextLine* const number = zqPlace(std::make_unique<zqTextLine>(true), line, &zqCSO::InsertBefore);
  if (number == nullptr) return nullptr;
  for (zqTextRun* run : runs) number->Append(run);
  for (zqTextLine* part : {number, &line}) {
    part->CalculateBounds(false, zqDefaultShift);
    part->CalculateBaseLine();
  }
  return number;
}

template <class Container>
bool Wrap(const std::vector<zqCSO*>& lines) {
  if (lines.empty()) return true;
  Container* const container = zqPlace(std::make_unique<Container>(), *lines.front(), &zqCSO::InsertBefore);
  if (container == nullptr ||
      !std::ranges::all_of(lines, [&](zqCSO* line) { return container->Append(line); }))
    return false;
  container->CalculateBounds(false, zqDefaultShift);
  return true;
}

}  // namespace

zqSeparateItemInfo::zqSeparateItemInfo(uint32_t on, uint32_t except) : zqAnalyzeForm(on, except) {
  m_changes[zqModifyCreated] = zqTypeID | zqTypeName | zqTypeInstruction;
}

bool zqSeparateItemInfo::Process(zqCSO* field) {
  zqCSO* kid = field->FirstKid();
  while (kid != nullptr && kid->IsOfType(zqTypeAnnot)) kid = kid->Next();

  // A number goes on in the next line, as "1" does in "a", until a blank ends it.
  std::vector<zqCSO*> number, name;
  for (bool open = true; open && IsLine(kid);) {
    const std::optional<zqItemID> id = IsValidID(*kid);
    zqCSO* const line = !id ? nullptr : id->whole ? kid : CutOffNumber(static_cast<zqTextLine&>(*kid), *id);
    if (line == nullptr) break;
    number.push_back(line);
    kid = line->Next();
    open = id->end == id->textStart;
  }
  for (; IsLine(kid); kid = kid->Next()) name.push_back(kid);
  return (Wrap<zqID>(number) && Wrap<zqName>(name)) || SetError(zqStatusNoMemory);
}

zqCreateShortDesc::zqCreateShortDesc(uint32_t on, uint32_t except) : zqKS(on, except) {
  m_changes[zqModifyContainer] = zqTypeAnnot;
}

bool zqCreateShortDesc::Initialize(zqCSO* root) {
  for (zqCSO* table : zqCollect(*root, zqTypeTable)) static_cast<zqTable*>(table)->CalculateRegular();
  for (zqCSO* annot : zqCollect(*root, zqTypeAnnot)) annot->SetTempBool(false, kToBeDescribed);
  return true;
}

bool zqCreateShortDesc::Process(zqCSO* container) {
  for (zqCSO* annot : zqCollect(*container, zqTypeAnnot)) annot->SetTempBool(true, kToBeDescribed);
  return true;
}

bool zqCreateShortDesc::Finalize(zqCSO* root) {
  constexpr int32_t kEnclosingTitles = 1;
  return std::ranges::all_of(zqCollect(*root, zqTypeAnnot), [](zqCSO* annot) {
    return !annot->TempBool(kToBeDescribed) ||
           static_cast<zqAnnot*>(annot)->GenerateShortDesc(kEnclosingTitles);
  });
}
