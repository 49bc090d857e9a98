#include "ks/structure/order/steps.h"

#include <algorithm>
#include <cstdlib>

#include "ks/common/geometry.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/block_parts.h"
#include "model/annot.h"
#include "model/text_line.h"

namespace {

using Lines = std::vector<zqTextLine*>;

Lines LinesOf(const zqCSO& block) {
  Lines lines;
  if (!IsOwnText(block)) return lines;
  for (zqCSO* line : zqKids(block, zqTypeTextLine)) lines.push_back(static_cast<zqTextLine*>(line));
  return lines;
}

/// The texts of a form, and the fields between them.
class FormTexts {
 public:
  FormTexts(const std::vector<zqOrderElem>& blocks, zqCSO& page, const zqOrderFrame& frame) : m_frame(frame) {
    for (const auto* annot : zqCollect<zqAnnot>(page, zqTypeAnnot)) {
      if (!annot->IsWidget() || annot->m_kind == zqAnnotPushButton) continue;
      m_fields.push_back(annot->m_visRect);
      if (annot->m_kind == zqAnnotCheckBox || annot->m_kind == zqAnnotRadioButton)
        m_boxes.push_back(annot->m_visRect);
    }
    if (m_fields.empty()) return;
    for (const zqOrderElem& block : blocks) {
      const Lines lines = LinesOf(*block.object);
      m_lines.insert(m_lines.end(), lines.begin(), lines.end());
    }
  }

  bool HaveFields() const { return !m_fields.empty(); }

  /// The text whose rows all of these lines go on with, each behind a field; null when there is none, or when
  /// they stand below each other as a column does. Answers to be ticked do so below questions of their own.
  zqCSO* TextOfRows(const Lines& lines) const {
    const bool isColumn = std::ranges::any_of(lines, [&](zqTextLine* line) {
      return std::ranges::any_of(lines, [&](zqTextLine* other) {
        return !AreInRow(*line, *other) && std::abs(At(*line).left - At(*other).left) < At(*line).Height();
      });
    });
    if (isColumn && m_boxes.empty()) return nullptr;
    zqCSO* text = nullptr;
    Lines amid;  // the lines of a question
    for (zqTextLine* line : lines) {
      zqTextLine* const before = LineBefore(*line);
      if (std::ranges::count(lines, before) > 0) continue;
      if (isColumn && !AreChoicesBehind(before, *line)) return nullptr;
      if (isColumn && before == nullptr) {
        amid.push_back(line);
        continue;
      }
      if (before == nullptr || !IsFieldBetween(*before, *line) ||
          (text != nullptr && text != before->Parent()))
        return nullptr;
      text = before->Parent();
    }
    const auto isBeside = [&](zqTextLine* line) {
      return At(*text).YProj().IsValInside(segm::Middle(At(*line).YProj()));
    };
    return text != nullptr && std::ranges::all_of(amid, isBeside) ? text : nullptr;
  }

 private:
  zqRect At(const zqCSO& object) const { return m_frame.AsRead(object.m_visRect); }

  zqTextLine* LineBefore(zqTextLine& line) const {
    zqTextLine* found = nullptr;
    for (zqTextLine* other : m_lines) {
      if (other != &line && AreInRow(*other, line) && At(*other).right <= At(line).left &&
          (found == nullptr || At(*other).right > At(*found).right))
        found = other;
    }
    return found;
  }

  bool IsFieldBetween(const zqTextLine& before, const zqTextLine& line) const {
    const zqSegm white(At(before).right, At(line).left);
    const int32_t level = segm::Middle(At(line).YProj());
    return std::ranges::any_of(m_fields, [&](const zqRect& field) {
      const zqRect place = m_frame.AsRead(field);
      return place.top < level && level < place.bottom && white.IsValInside(segm::Middle(place.XProj()));
    });
  }

  /// Whether several boxes to be ticked stand in the row of a line, all behind the text before it.
  bool AreChoicesBehind(const zqTextLine* before, const zqTextLine& line) const {
    const int32_t level = segm::Middle(At(line).YProj());
    size_t behind = 0;
    for (const zqRect& box : m_boxes) {
      const zqRect place = m_frame.AsRead(box);
      if (level <= place.top || place.bottom <= level) continue;
      if (before != nullptr && place.left < At(*before).right) return false;
      ++behind;
    }
    return behind > 1;
  }

  const zqOrderFrame& m_frame;
  std::vector<zqRect> m_fields, m_boxes;
  Lines m_lines;
};

}  // namespace

bool JoinRowsWithFields(std::vector<zqOrderElem>& blocks, zqCSO& page, const zqOrderFrame& frame) {
  const FormTexts texts(blocks, page, frame);
  for (size_t i = 0; texts.HaveFields() && i < blocks.size();) {
    zqCSO* const text = texts.TextOfRows(LinesOf(*blocks[i].object));
    const auto whole = std::ranges::find(blocks, text, &zqOrderElem::object);
    if (text == nullptr || whole == blocks.end()) {
      ++i;
      continue;
    }
    if (!zqMoveKids(*blocks[i].object, *text)) return false;
    PlaceRound(*whole, zqKids(*text, zqTypeTextLine));
    if (!zqCSO::Delete(blocks[i].object, false)) return false;
    blocks.erase(blocks.begin() + static_cast<ptrdiff_t>(i));
    i = 0;
  }
  return true;
}
