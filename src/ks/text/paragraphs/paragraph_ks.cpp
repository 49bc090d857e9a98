#include "ks/text/paragraphs/paragraph_ks.h"

#include <cmath>
#include <cstdlib>
#include <memory>

#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "model/paragraph.h"
#include "model/struct_data_records.h"
#include "model/text_line.h"

zqParagraph* zqParagraphKS::CreateNewParagraph(zqParagraph* paragraph, int32_t lines, uint16_t confidence,
                                               bool measureRest) {
  zqObjBag_It<zqCSO> walk(*paragraph, zqTypeTextLine, zqTypeTextRun);
  if (!walk) return lines == 0 ? paragraph : nullptr;
  const float baseline = static_cast<zqTextLine*>(walk.current())->BaseLine(false);

  zqObjList<zqCSO> front;
  while (front.Count() < lines) {
    zqCSO* line = walk++;
    if (line == nullptr) return nullptr;
    front.add(*line);
  }
  if (!walk) {
    paragraph->CalculateBounds(false, zqDefaultShift);
    paragraph->m_baseline = baseline;
    return paragraph;
  }

  auto made = std::make_unique<zqParagraph>("P", true);
  SetConfidence(*made, confidence);
  made->m_baseline = baseline;
  made->m_typeConfidences = paragraph->m_typeConfidences;
  if (paragraph->Parent() != nullptr && !paragraph->InsertBefore(made.get())) return nullptr;
  const bool moved = front.MoveUnder(made.get(), true, false);  // they are calculated below
  zqParagraph* piece = made->Parent() != nullptr ? made.release() : nullptr;
  if (!moved) return nullptr;
  if (measureRest) paragraph->CalculateBounds(false, zqDefaultShift);
  piece->CalculateBounds(false, zqDefaultShift);
  return piece;
}

std::vector<zqParagraph*> zqParagraphKS::ParagraphsOf(zqCSO& container) {
  return zqCollect<zqParagraph>(container, zqTypeParagraph, zqTypeTextLine);
}

std::vector<zqTextLine*> zqParagraphKS::LinesOf(zqParagraph& paragraph) { return zqLinesOf(paragraph); }

bool zqParagraphKS::HaveSameFont(zqParagraph& a, zqParagraph& b) {
  constexpr float kSameSize = 3;  // points
  zqFontData font, other;
  if (!a.GetDominantFont(&font) || !b.GetDominantFont(&other)) return true;
  return font.fontIndex == other.fontIndex && std::fabs(font.vSize - other.vSize) <= kSameSize;
}

bool zqParagraphKS::IsSingleIndent(zqParagraph* paragraph, int32_t start) {
  int32_t lines = 0, indented = 0;
  double sum = 0, sumOfSquares = 0;
  zqObjBag_It<zqCSO> walk(*paragraph, zqTypeTextLine, zqTypeTextRun);
  while (zqCSO* line = walk++) {
    ++lines;
    const int32_t s = paragraph->Start(&line->m_visRect);
    if (std::abs(int64_t{s} - start) < paragraph->Block(&line->m_visRect) / 25) continue;
    ++indented;
    sum += s;
    sumOfSquares += double(s) * s;
  }
  double mean = 0, spread = 0;
  return GetAvgSD(indented, sum, sumOfSquares, mean, spread) && spread < paragraph->Block() / (5.0 * lines);
}

bool zqParagraphKS::CheckForArtifact(zqParagraph* paragraph, zqObjList<zqCSO>*) {
  const zqTextType type = paragraph->Type();
  paragraph->SetType(zqTextBody, true);
  paragraph->SetTypeConfidence(type, 100, false);
  return true;
}

bool zqParagraphKS::InCompoundArea(zqCSO* object) {
  if (object != nullptr && object->IsOfType(zqTypeParagraph)) object = object->Parent();
  return object != nullptr && object->IsOfType(zqTypeRegion | zqTypeSection) &&
         object->NthDescendentOfType(zqTypeParagraph, 1) != nullptr;
}

bool zqParagraphKS::AllowRightJust() {
  if (!m_allowRightJustRead) {
    GetParameter("Allow Right Justified Text", m_allowRightJust);
    m_allowRightJustRead = true;
  }
  return m_allowRightJust;
}
