#include "ks/forms/tagging/print_marks.h"

#include <algorithm>

#include "host/atoms.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/forms/recognize/gather_form_data.h"
#include "ks/forms/recognize/text_marks.h"
#include "model/container.h"
#include "model/forms/form_iter.h"
#include "model/link_records.h"
#include "run/keeper_names.h"

namespace {

/// Whether the object lies in marked content that is no structure element, and so can hold none.
bool IsInMarkedContent(const zqCSO& object) {
  const zqCSO* above = object.Parent();
  while (above != nullptr && above->m_nodeKind != VylNodeInline) above = above->Parent();
  return above != nullptr;
}

bool IsOneLine(const zqTmpStr<char>& text) {
  size_t length = 0;
  zqTextMark mark;
  return !ClassifyAsciiArt(static_cast<const char*>(text), length, mark) && mark.kind == zqFormOrthLine;
}

/// The field with the lines that mark it out.
zqRect PrintedArea(const zqFormField& field) {
  constexpr int32_t kLine = 9;  // units; the thickest
  zqRect r = field.m_rect;
  // Fields in boxes have been moved in from their lines.
  int32_t inset = 0;
  if (field.IsOfType(zqFormFillInSL | zqFormFillInTbl)) inset = std::min((16 * r.Width() + 8) / 15, kLine);
  if (field.IsOfType(zqFormFillInML)) inset = std::min((32 * r.Height() + 16) / 31, kLine);
  r = {r.top - inset, r.bottom, r.left - inset, r.right + inset};
  if (field.IsOfType(zqFormFillInUL)) {
    r.bottom += kLine;
  } else {
    r.Inflate(field.IsOfType(zqFormCombs) ? 0 : kLine, kLine);
  }
  return r;
}

/// The first or the last run of a label.
zqCSO* RunOf(const zqFormObject& label, const std::vector<zqCSO*>& runs, bool first) {
  constexpr int32_t kInLabel = 65;  // percent
  zqCSO* found = nullptr;
  for (zqCSO* run : runs) {
    if (label.m_rect.Contains(run->m_visRect, kInLabel) && (found == nullptr || !first)) found = run;
  }
  return found;
}

}  // namespace

zqExtractFormArtifacts::zqExtractFormArtifacts(uint32_t on, uint32_t except) : zqKS(on, except) {
  m_changes[zqModifyCreated] = zqTypeArtifact;
  m_changes[zqModifyContainer] = zqTypePage;
}

bool zqExtractFormArtifacts::Process(zqCSO* page) {
  const std::vector<zqCSO*> runs = zqCollect(*page, zqTypeTextRun, zqTypeArtifact);
  for (auto next = runs.begin(); next != runs.end();) {
    zqCSO& first = **next++;
    zqTmpStr<char> text = NarrowTextOf(first);
    if (!IsOneLine(text) || zqIsTagged(*first.Parent(), "ArtifactSpan") || IsInMarkedContent(first)) continue;
    zqContainer* const span = zqWrap(first, "ArtifactSpan");
    if (span == nullptr) return SetError(zqStatusNoMemory);
    span->m_storedRole = SL_Atoms::ArtifactSpan_K;
    span->SetDirectKey(zqKeyActualText, L" ", true);
    while (next != runs.end() && (*next)->Parent() == span->Parent()) {
      zqCSO& run = **next++;
      run.AppendTextString(text);
      if (!IsOneLine(text)) break;
      if (!span->Append(&run)) return SetError(zqStatusNoMemory);
    }
    span->CalculateBounds(false, zqDefaultShift);
  }
  return true;
}

zqFindPrintFieldForms::zqFindPrintFieldForms(uint32_t on, uint32_t except) : zqKS(on, except) {
  m_changes[zqModifyCreated] = zqTypeContainer;
  m_changes[zqModifyContainer] = zqTypePage;
}

bool zqFindPrintFieldForms::IsWanted() const {
  int32_t wanted = 0;
  return GetParameter("Find Print Field Annots", wanted) && wanted == 1;
}

bool zqFindPrintFieldForms::Initialize(zqCSO* page) {
  constexpr uint16_t kLikely = 55;
  m_forms.DeleteAllBlocks();
  if (!IsWanted()) return true;
  for (zqCSO* container : zqCollect(*page, zqAnyContainer)) {
    if (static_cast<zqContainer*>(container)->IsAForm(kLikely)) m_forms += container->m_visRect;
  }
  zqList* list = nullptr;
  return GetGlobalKeeper(zqKeeperPage, kPrintFieldsKeeper) == nullptr &&
         NewGlobalKeeperList(zqKeeperPage, kPrintFieldsKeeper, list);
}

bool zqFindPrintFieldForms::Process(zqCSO* page) {
  const zqFormPage* const formPage = zqGatherFormData::FormPage();
  if (!IsWanted() || formPage == nullptr) return true;
  zqList* const printFields = FindGlobalKeeperList(zqKeeperPage, kPrintFieldsKeeper);
  if (printFields == nullptr) return false;
  const std::vector<zqCSO*> runs = zqCollect(*page, zqTypeTextRun), paths = zqCollect(*page, zqAnyPath);
  for (const zqFormField* field : zqFormObjects<zqFormField>(*formPage, zqFormStrings | zqFormToggles)) {
    const zqFormNode* const group = field->AscNodeOfType(zqFormFieldGrp);
    const auto* const label =
        group != nullptr ? static_cast<zqFormObject*>(group->FirstNodeOfType(zqFormStaticText)) : nullptr;
    if (label == nullptr || !field->m_rect.IsValid() || !(m_forms & field->m_rect)) continue;
    const bool leads = field->Compare(*label) < 0;
    zqCSO* const anchor = RunOf(*label, runs, leads);
    if (anchor == nullptr) continue;

    zqContainer* const form =
        zqPlace(zqNewContainer("Form"), *anchor, leads ? &zqCSO::InsertBefore : &zqCSO::InsertAfter);
    if (form == nullptr) return false;
    const zqRect area = PrintedArea(*field);
    PlaceContainer(*form, area);
    constexpr int32_t kInArea = 80;  // percent
    for (zqCSO* path : paths) {
      if (area.Contains(path->m_visRect, kInArea) && !form->Append(path)) return false;
    }
    if (!printFields->Add(form->m_serial, nullptr, new zqPrintField{field->m_type}, zqOwned)) return false;
  }
  return true;
}
