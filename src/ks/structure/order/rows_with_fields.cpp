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
      if (annot->IsWidget() && annot->m_kind != zqAnnotPushButton) m_fields.push_back(annot->m_visRect);
    }
    if (m_fields.empty()) return;
    for (const zqOrderElem& block : blocks) {
      const Lines lines = LinesOf(*block.object);
      m_lines.insert(m_lines.end(), lines.begin(), lines.end());
    }
  }

  bool HaveFields() const { return !m_fields.empty(); }

  /// The text whose rows all of these lines go on with, each behind a field; null when there is none, or when
  /// they stand below each other as a column does.
  zqCSO* TextOfRows(const Lines& lines) const {
    zqCSO* text = nullptr;
    for (zqTextLine* line : lines) {
      const auto isBelow = [&](zqTextLine* other) {
        return !AreInRow(*line, *other) && std::abs(At(*line).left - At(*other).left) < At(*line).Height();
      };
      if (std::ranges::any_of(lines, isBelow)) return nullptr;
      zqTextLine* const before = LineBefore(*line);
      if (std::ranges::count(lines, before) > 0) continue;
      if (before == nullptr || !IsFieldBetween(*before, *line) ||
          (text != nullptr && text != before->Parent()))
        return nullptr;
      text = before->Parent();
    }
    return text;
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

  const zqOrderFrame& m_frame;
  std::vector<zqRect> m_fields;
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
