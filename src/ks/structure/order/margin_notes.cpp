#include "ks/structure/order/margin_notes.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <optional>
#include <vector>

#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/block_parts.h"
#include "ks/text/paragraphs/paragraph_ks.h"
#include "model/paragraph.h"

namespace {

struct Text {
  bool IsOneLine() const { return place == firstLine; }
  /// Whether both begin at one height.
  bool IsLevelWith(const Text& other) const {
    const int32_t apart = std::abs(segm::Middle(firstLine.YProj()) - segm::Middle(other.firstLine.YProj()));
    return 2 * apart < std::min(firstLine.Height(), other.firstLine.Height());
  }

  int32_t StepTo(const Text& next) const {
    return segm::Middle(next.firstLine.YProj()) - segm::Middle(lastLine.YProj());
  }
  /// Whether the lines of one stand as far apart as both texts do: so do the names of a list.
  bool GoesOnIn(const Text& next) const {
    return std::ranges::any_of(std::array{lastStep, next.firstStep}, [&](int32_t step) {
      return step != 0 && 2 * std::abs(step - StepTo(next)) < firstLine.Height();
    });
  }

  zqParagraph* paragraph;
  zqRect place, firstLine, lastLine;
  int32_t firstStep = 0, lastStep = 0;  ///< to its second line, and to its last; 0 when it has one
};
using Texts = std::vector<Text>;

Texts TextsOf(const zqCSO& page) {
  Texts texts;
  for (const zqCSO* region : zqKids(page, zqTypeRegion)) {
    if (!IsOwnText(*region)) continue;
    for (zqCSO* paragraph : zqKids(*region, zqTypeParagraph)) {
      const std::vector<zqCSO*> lines = zqKids(*paragraph, zqTypeTextLine);
      if (lines.empty()) continue;
      Text text{static_cast<zqParagraph*>(paragraph), {}, lines.front()->m_visRect, lines.back()->m_visRect};
      for (const zqCSO* line : lines) text.place.Enclose(line->m_visRect);
      const auto step = [&](size_t line) {
        return segm::Middle(lines[line]->m_visRect.YProj()) -
               segm::Middle(lines[line - 1]->m_visRect.YProj());
      };
      if (lines.size() > 1) {
        text.firstStep = step(1);
        text.lastStep = step(lines.size() - 1);
      }
      texts.push_back(text);
    }
  }
  return texts;
}

/// The notes at one side of a page's text.
class Margin {
 public:
  /// All that stands as far out as one of the texts.
  Margin(const Texts& texts, const Text& innermost, bool atEnd) {
    Texts notes;
    for (const Text& text : texts) {
      const bool isOutside = atEnd ? text.place.left >= innermost.place.left - kOverhang
                                   : text.place.right <= innermost.place.right + kOverhang;
      (isOutside ? notes : m_text).push_back(text);
      if (isOutside) m_strip.Enclose(text.place);
    }
    std::ranges::stable_sort(notes, {}, [](const Text& note) { return note.place.top; });
    for (Text& note : notes) {
      const Text* const above = m_notes.empty() ? nullptr : &m_notes.back().back();
      const bool isApart =
          above == nullptr || (2 * (note.place.top - above->place.bottom) > 3 * note.firstLine.Height() &&
                               !above->GoesOnIn(note));
      if (isApart) {
        m_notes.emplace_back();
      } else if (note.IsOneLine()) {
        note.lastStep = above->StepTo(note);
      }
      m_notes.back().push_back(note);
    }
  }

  size_t Count() const { return m_notes.size(); }

  /// Whether these are notes, and no column with a text of its own: they stand far apart beside a single
  /// column of text, leave most of the margin white, and mostly begin level with a paragraph.
  bool HoldsNotes() {
    constexpr int32_t kFewest = 3;
    constexpr int32_t kMostWithinText = 4;  // lines of white between the parts of one text
    zqRect column;
    for (const Text& text : m_text) {
      if (!segm::Overlap(text.place.YProj(), m_strip.YProj())) continue;
      if (segm::Overlap(Inflated(text.place, -kOverhang, 0).XProj(), m_strip.XProj())) return false;
      column.Enclose(text.place);
      if (!text.IsOneLine() && (m_body == nullptr || text.place.Width() > segm::Length(m_width))) {
        m_width = text.place.XProj();
        m_body = text.paragraph;
      }
    }
    std::erase_if(m_text, [&](const Text& text) { return !segm::Overlap(text.place.XProj(), m_width); });
    int64_t filled = 0;
    for (const Texts& group : m_notes) {
      for (const Text& note : group) filled += note.place.Height();
    }
    if (2 * filled >= m_strip.Height() || 2 * m_strip.Width() >= segm::Length(m_width) ||
        4 * segm::Length(m_width) <= 3 * column.Width())
      return false;
    const auto hasWords = [](const Text& note) { return HasLongWord(View(WideTextOf(*note.paragraph))); };
    int32_t apart = 0, level = 0, end = std::numeric_limits<int32_t>::min() / 2;
    for (const Texts& group : m_notes) {
      if (!std::ranges::all_of(group, hasWords)) return false;
      const Text& first = group.front();
      const bool isApart = first.place.top - end > kMostWithinText * first.firstLine.Height();
      end = group.back().place.bottom;
      if (!isApart) continue;
      ++apart;
      level += std::ranges::any_of(m_text, [&](const Text& text) { return text.IsLevelWith(first); });
    }
    return level >= kFewest && 2 * level > apart;
  }

  /// Puts each before the paragraph that it begins beside; after a title, or one that began above.
  bool PutBesideText() const {
    // Where the text has titles of its own, the notes are none.
    const auto isBesideTitle = [&](const Texts& group) {
      return std::ranges::any_of(
          m_text, [&](const Text& text) { return IsTitle(text) && text.IsLevelWith(group.front()); });
    };
    const bool areRemarks = std::ranges::any_of(m_notes, isBesideTitle);
    // From the foot up, for each is put right behind the paragraph, before those further down.
    for (auto notes = m_notes.rbegin(); notes != m_notes.rend(); ++notes) {
      const Texts& group = *notes;
      const Text* beside = nullptr;
      for (const Text& text : m_text) {
        if (text.place.top <= segm::Middle(group.front().firstLine.YProj()) &&
            (beside == nullptr || text.place.top >= beside->place.top))
          beside = &text;
      }
      if (beside == nullptr) continue;
      const bool isBefore = beside->IsLevelWith(group.front()) && !IsTitle(*beside);
      zqCSO* at = beside->paragraph;
      for (const Text& note : group) {
        if (areRemarks) note.paragraph->SetType(zqTextAsItStands, true);
        zqCSO* const region = note.paragraph->Parent();
        std::vector<zqCSO*> parts = zqKids(*region, zqTypeFigure);
        std::erase_if(parts, [&](const zqCSO* picture) {
          return !RectsOverlap(picture->m_visRect, m_strip) ||
                 !segm::Overlap(picture->m_visRect.YProj(), note.place.YProj());
        });
        parts.insert(parts.begin(), note.paragraph);
        for (zqCSO* part : parts) {
          if (!(isBefore ? at->InsertBefore(part) : at->InsertAfter(part))) return false;
          if (!isBefore) at = part;
        }
        if (region->FirstKid() == nullptr && !zqCSO::Delete(region, false)) return false;
      }
    }
    return true;
  }

 private:
  static constexpr int32_t kOverhang = zqUnitsPerInch / 20;

  bool IsTitle(const Text& text) const {
    return text.IsOneLine() && !zqParagraphKS::HaveSameFont(*text.paragraph, *m_body);
  }

  std::vector<Texts> m_notes;  ///< those that stand together, from the top
  Texts m_text;
  zqParagraph* m_body = nullptr;  ///< the widest text of several lines
  zqSegm m_width;                 ///< of that
  zqRect m_strip;
};

}  // namespace

zqOrderMarginNotes::zqOrderMarginNotes(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyMoved] = zqTypeParagraph | zqTypeFigure;
}

bool zqOrderMarginNotes::Process(zqCSO* page) {
  constexpr size_t kMostTexts = 500;  // more are the labels of a drawing
  for (const bool atEnd : {false, true}) {
    const Texts texts = TextsOf(*page);
    if (texts.size() > kMostTexts) break;
    std::optional<Margin> fullest;
    for (const Text& text : texts) {
      Margin margin(texts, text, atEnd);
      if ((!fullest || margin.Count() > fullest->Count()) && margin.HoldsNotes()) fullest = std::move(margin);
    }
    if (fullest && !fullest->PutBesideText()) return SetError(zqStatusNoMemory);
  }
  return true;
}
