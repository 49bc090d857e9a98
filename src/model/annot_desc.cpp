// The names of form fields for screen readers, made from the labels around their widgets.

#include <algorithm>
#include <string>
#include <unordered_set>
#include <vector>

#include "model/annot.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/walk.h"

bool zqAnnot::GenerateShortDesc(int32_t depth) {
  zqCSO* holder = GetMy(zqTypeTableCell | zqTypeField);
  if (holder == nullptr) return true;
  zqTmpStr<wchar_t> text;
  const bool found =
      holder->IsOfType(zqTypeTableCell) ? GenerateTableCellSD(text, depth) : GenerateFieldSD(text, depth);
  if (found) SetAnnotsShortDesc(static_cast<zqContainer*>(holder), text);
  return found;
}

void zqAnnot::SetParentShortDesc(zqCSO* object, zqTmpStr<wchar_t>& text, int32_t depth) {
  text.Clear();
  for (; depth > 0 && object != nullptr && object->IsOfType(zqAnyContainer);
       --depth, object = object->Parent()) {
    const zqTmpStr<wchar_t>& title = static_cast<zqContainer*>(object)->GetDirectKey(zqKeyTitle);
    if (title.length() == 0) return;
    zqTmpStr<wchar_t> longer(title);
    longer += L";";
    longer += text;
    text = longer;
  }
}

void zqAnnot::AppendHeaderDesc(zqTmpStr<wchar_t>& text, zqTableCell* cell, const wchar_t* label,
                               int32_t index) {
  zqTmpStr<wchar_t> header;
  if (cell != nullptr && cell->m_header && !cell->HasDescendentsOfType(zqTypeAnnot))
    cell->GetUnicodeString(header);
  if (header.length() == 0) {
    header = label;
    header += index;
  }
  text += header;
}

bool zqAnnot::GenerateTableCellSD(zqTmpStr<wchar_t>& text, int32_t depth) {
  auto* cell = static_cast<zqTableCell*>(GetMy(zqTypeTableCell));
  auto* table = static_cast<zqTable*>(GetMy(zqTypeTable));
  if (cell == nullptr || table == nullptr) return false;
  SetParentShortDesc(table->Parent(), text, depth);
  zqTmpStr<wchar_t> own;
  cell->GetUnicodeString(own);
  text += own;
  if (own.length() != 0 || !table->m_regular) return true;

  const auto* row = static_cast<zqTableRow*>(GetMy(zqTypeTableRow));
  const int32_t rowIndex = row != nullptr ? row->IndexInTable() : -1;
  if (rowIndex < 0) return false;
  AppendHeaderDesc(text, static_cast<zqTableCell*>(row->FirstKidOfType(zqTypeTableCell)), L"row ", rowIndex);
  text += L"; ";

  const zqCSO* firstRow = table->FirstKidOfType(zqTypeTableRow);
  const int32_t column = cell->IndexInRow();
  if (firstRow == nullptr || column < 0) return false;
  zqCSO* top = firstRow->NthKidOfType(zqTypeTableCell, static_cast<uint32_t>(column));
  AppendHeaderDesc(text, static_cast<zqTableCell*>(top), L"column ", column);
  return true;
}

bool zqAnnot::GenerateFieldSD(zqTmpStr<wchar_t>& text, int32_t depth) {
  zqCSO* base = Parent();
  if (base == nullptr || !base->IsOfType(zqTypeField)) return true;
  if (m_fieldGroup != 0) {
    // The buttons of one question are named by the question, when nothing else stands with them.
    base = base->GetMy(zqTypeFieldGroup);
    if (base == nullptr) return true;
    zqTreeWalk walk(base);
    while (const zqCSO* object = walk.Next()) {
      if (object->IsOfType(zqTypeAnnot) &&
          static_cast<const zqAnnot*>(object)->m_fieldGroup != m_fieldGroup) {
        return true;
      }
    }
  }
  SetParentShortDesc(base, text, depth);

  zqTmpStr<wchar_t> name, label;
  for (const zqCSO* kid = base->FirstKid(); kid != nullptr; kid = kid->Next()) {
    if (kid->IsOfType(zqTypeArtifact)) {
      const zqCSO* before = kid->Prev();
      if (before != nullptr && before->IsOfType(zqTypeName)) kid->GetUnicodeString(label);
    } else if (kid->IsOfType(zqTypeID | zqTypeName)) {
      kid->AppendUnicodeString(name);
      name += L" ";
    }
  }
  // The "b" of item "12b" can stand alone in front of its text, with the whole number beside it.
  const wchar_t* n = name;
  const wchar_t* l = label;
  if (name.length() >= 2 && n[0] >= L'a' && n[0] <= L'z' && n[1] == L' ' && label.length() > 0 &&
      l[0] >= L'1' && l[0] <= L'9' && l[label.length() - 1] == n[0]) {
    label += n + 1;
    name = label;
  }
  text += name;
  return true;
}

void zqAnnot::SetAnnotsShortDesc(zqContainer* container, const zqTmpStr<wchar_t>& text) {
  // Widgets of one field have one description, so each is described, and counted, once.
  std::vector<zqAnnot*> annots, all;
  std::unordered_set<const ShortDesc*> seen;
  zqTreeWalk walk(container);
  while (zqCSO* object = walk.Next()) {
    if (!object->IsOfType(zqTypeAnnot)) continue;
    auto* annot = static_cast<zqAnnot*>(object);
    all.push_back(annot);
    if (seen.insert(annot->m_shortDesc.get()).second) annots.push_back(annot);
  }

  const auto consistsOf = [&](std::initializer_list<int32_t> combs) {  // 0: a comb of any length
    if (annots.size() % combs.size() != 0) return false;
    for (size_t i = 0; i < annots.size(); ++i) {
      const int32_t cells = combs.begin()[i % combs.size()];
      const int32_t length = annots[i]->m_maxLength;
      if (annots[i]->m_kind != zqAnnotTextField || length >= 0 || (cells != 0 && length != -cells))
        return false;
    }
    return true;
  };
  const size_t size = consistsOf({3, 2, 4}) ? 3 : consistsOf({0, 2}) ? 2 : 1;
  const size_t groups = annots.size() / size;

  for (size_t i = 0; i < annots.size(); ++i) {
    const size_t group = i / size, place = i % size;
    zqTmpStr<wchar_t> name;
    if (place == 0) {
      if (group == 0) name = text;
      if (groups > 1) {
        name += group == 0 ? L" (part " : L"(part ";
        name += static_cast<uint32_t>(group + 1);
        name += L")";
      }
      if (size > 1) name += size == 3 ? L" (first three digits)" : L" (dollars)";
    } else {
      name = size == 2 ? L"(cents)" : place == 1 ? L"(second two digits)" : L"(last four digits)";
    }
    if (!annots[i]->m_shortDesc->fromDocument) annots[i]->m_shortDesc->text = name;
  }
  for (zqAnnot* annot : all) {
    if (!annot->m_shortDesc->fromDocument) annot->SetModified(true);
  }
}
