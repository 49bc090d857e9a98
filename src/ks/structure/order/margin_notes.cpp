#include "ks/structure/order/margin_notes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <limits>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "foundation/letter_case.h"
#include "ks/common/answers.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/block_parts.h"
#include "model/paragraph.h"
#include "model/struct_data_records.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/keeper_names.h"

namespace {

constexpr size_t kMostTexts = 500;  // more are the labels of a drawing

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

/// Null for a paragraph without lines.
std::optional<Text> TextOf(zqParagraph& paragraph) {
  const std::vector<zqCSO*> lines = zqKids(paragraph, zqTypeTextLine);
  if (lines.empty()) return {};
  Text text{&paragraph, {}, lines.front()->m_visRect, lines.back()->m_visRect};
  for (const zqCSO* line : lines) text.place.Enclose(line->m_visRect);
  const auto step = [&](size_t line) {
    return segm::Middle(lines[line]->m_visRect.YProj()) - segm::Middle(lines[line - 1]->m_visRect.YProj());
  };
  if (lines.size() > 1) {
    text.firstStep = step(1);
    text.lastStep = step(lines.size() - 1);
  }
  return text;
}

Texts TextsOf(const std::vector<zqCSO*>& paragraphs) {
  Texts texts;
  for (zqCSO* paragraph : paragraphs) {
    if (const std::optional<Text> text = TextOf(static_cast<zqParagraph&>(*paragraph)))
      texts.push_back(*text);
  }
  return texts;
}

/// Without the text of figures.
Texts TextsOfRegions(const zqCSO& page) {
  std::vector<zqCSO*> paragraphs;
  for (const zqCSO* region : zqKids(page, zqTypeRegion)) {
    if (!IsOwnText(*region)) continue;
    const std::vector<zqCSO*> own = zqKids(*region, zqTypeParagraph);
    paragraphs.insert(paragraphs.end(), own.begin(), own.end());
  }
  return TextsOf(paragraphs);
}

/// The words of a text that is nothing but an answer to be ticked, as "YesNo"; nothing for another text.
std::optional<std::wstring> AnswerIn(const zqCSO& paragraph) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(paragraph));
  if (!BeginsWithBox(View(text))) return {};
  std::wstring words;
  std::ranges::copy_if(View(text), std::back_inserter(words), IsLetter);
  return words;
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

  /// Notes that were set aside, and the text that they belong to.
  Margin(const Texts& texts, const Texts& notes) : m_text(texts), m_wereAside(true) {
    for (const Text& note : notes) {
      m_notes.push_back({note});
      m_strip.Enclose(note.place);
    }
    // Most of a text has letters of one kind; a single paragraph may be in bold ones, or a program.
    std::map<int32_t, int64_t> filled;
    int64_t most = 0;
    for (const Text& text : m_text) {
      zqFontData font;
      if (text.paragraph->IsFormattedText(zqFormatPitch) || !text.paragraph->GetDominantFont(&font)) continue;
      const int64_t area = filled[font.fontIndex] += static_cast<int64_t>(text.place.Area());
      if (area <= most) continue;
      most = area;
      m_body = text.paragraph;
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
    // "Yes" and "No" at the end of each row answer a question there, and are read after that.
    std::set<std::wstring> said;
    for (const Texts& group : m_notes) said.emplace(View(Trimmed(WideTextOf(*group.front().paragraph))));
    if (2 * said.size() <= m_notes.size()) return false;
    const auto hasWords = [](const Text& note) {
      return HasLongWord(View(WideTextOf(*note.paragraph))) && !AnswerIn(*note.paragraph);
    };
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

  /// Puts each before the paragraph that it begins beside, or else reaches down to; after a title of the
  /// text, or a paragraph that began above. The name of a section comes before the first title in it.
  bool PutBesideText() const {
    // Where the text has titles of its own, the notes are none.
    const auto isBesideTitle = [&](const Texts& group) {
      return std::ranges::any_of(m_text, [&](const Text& text) {
        return IsTitle(text) && text.IsLevelWith(group.front()) && !NamesSection(group.front(), text);
      });
    };
    const bool areRemarks = std::ranges::any_of(m_notes, isBesideTitle);
    const Text* last = nullptr;  // that has a note before it, and the first of its notes
    zqCSO* firstOfLast = nullptr;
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
      if (m_wereAside) beside = &FirstBeside(group.front(), *beside);
      const bool namesSection = NamesSection(group.front(), *beside);
      const bool isBefore = (namesSection || !IsTitle(*beside)) &&
                            (m_wereAside ? !GoesOnFromLastPage(*beside) : beside->IsLevelWith(group.front()));
      zqCSO* at = isBefore && beside == last ? firstOfLast : beside->paragraph;
      if (isBefore) {
        last = beside;
        firstOfLast = group.front().paragraph;
      }
      for (const Text& note : group) {
        if (namesSection) {
          note.paragraph->SetType(zqTextPlain, true);  // and so may be a heading, though it was set aside
        } else if (areRemarks) {
          note.paragraph->SetType(zqTextAsItStands, true);
        }
        zqCSO* const region = note.paragraph->Parent();  // none where the note was set aside
        std::vector<zqCSO*> parts;
        if (region != nullptr) parts = zqKids(*region, zqTypeFigure);
        std::erase_if(parts, [&](const zqCSO* picture) {
          return !RectsOverlap(picture->m_visRect, m_strip) ||
                 !segm::Overlap(picture->m_visRect.YProj(), note.place.YProj());
        });
        parts.insert(parts.begin(), note.paragraph);
        for (zqCSO* part : parts) {
          if (!(isBefore ? at->InsertBefore(part) : at->InsertAfter(part))) return false;
          if (!isBefore) at = part;
        }
        if (region != nullptr && region->FirstKid() == nullptr && !zqCSO::Delete(region, false)) return false;
        // Links look for their words by the places of what holds these.
        zqCSO* const around = beside->paragraph->Parent();
        if (around->IsOfType(zqTypeRegion)) around->CalculateBounds(false, zqDefaultShift);
      }
    }
    return true;
  }

 private:
  static constexpr int32_t kOverhang = zqUnitsPerInch / 20;

  static constexpr float kLarger = 1;  // points

  /// Whether a note is the name of the section that begins with this title: it stands before it, in larger
  /// letters. Behind it stand remarks.
  bool NamesSection(const Text& note, const Text& title) const {
    zqFontData name, other;
    return IsTitle(title) && title.IsLevelWith(note) && note.place.right <= title.place.left &&
           note.paragraph->GetDominantFont(&name) && title.paragraph->GetDominantFont(&other) &&
           name.vSize > other.vSize + kLarger;
  }

  /// Some notes begin a little over their paragraph, beside the white below another: that one has nothing to
  /// do with them.
  const Text& FirstBeside(const Text& note, const Text& above) const {
    const Text* first = &above;
    if (above.place.bottom > note.place.top) return above;
    for (const Text& text : m_text) {
      const bool isBeside = text.place.top >= note.place.top && text.place.top < note.place.bottom &&
                            segm::Overlap(text.place.XProj(), above.place.XProj());
      if (isBeside && (first == &above || text.place.top < first->place.top)) first = &text;
    }
    return *first;
  }

  /// One line in bold or larger letters.
  bool IsTitle(const Text& text) const {
    zqFontData body;
    return text.IsOneLine() && m_body != nullptr && m_body->GetDominantFont(&body) &&
           std::ranges::all_of(zqRunsOf(*text.paragraph), [&](const zqTextRun* run) {
             return run->m_vSize > body.vSize + kLarger ||
                    (run->m_fontIndex != body.fontIndex && IsBoldRun(run));
           });
  }

  /// Whether a paragraph may have begun on the page before.
  bool GoesOnFromLastPage(const Text& text) const {
    const auto isAbove = [&](const Text& other) { return other.place.top < text.place.top; };
    const zqTmpStr<wchar_t> words = Trimmed(WideTextOf(*text.paragraph));
    return words.length() > 0 && IsSmallLetter(words[0]) && std::ranges::none_of(m_text, isAbove);
  }

  std::vector<Texts> m_notes;  ///< those that stand together, from the top
  Texts m_text;
  zqParagraph* m_body = nullptr;  ///< the widest text of several lines
  zqSegm m_width;                 ///< of that
  zqRect m_strip;
  bool m_wereAside = false;  ///< the notes, while the text was put in order
};

/// The text right before an answer that has a line in its row; null when there is none.
zqCSO* QuestionOf(const Text& answer, const Texts& texts) {
  zqCSO* question = nullptr;
  int32_t end = 0;
  for (const Text& text : texts) {
    if (text.place.right > answer.place.left || text.place.right <= end || AnswerIn(*text.paragraph))
      continue;
    for (zqCSO* line : zqKids(*text.paragraph, zqTypeTextLine)) {
      if (!AreInRow(*static_cast<zqTextLine*>(line),
                    *static_cast<zqTextLine*>(answer.paragraph->FirstKidOfType(zqTypeTextLine))))
        continue;
      question = text.paragraph;
      end = text.place.right;
    }
  }
  return question;
}

/// Puts the answers to several questions, such as "\u2610 Yes \u2610 No", each behind its own, where they are
/// a column of the page.
bool PutAnswersToQuestions(const zqCSO& page) {
  const Texts texts = TextsOfRegions(page);
  if (texts.size() > kMostTexts) return true;
  for (zqCSO* region : zqKids(page, zqTypeRegion)) {
    const Texts answers = TextsOf(zqKids(*region, zqTypeParagraph));
    if (answers.size() < 2 || answers.size() != zqAllKids(*region).size()) continue;
    const std::optional<std::wstring> first = AnswerIn(*answers.front().paragraph);
    std::vector<zqCSO*> questions;
    for (const Text& answer : answers) {
      zqCSO* const question =
          first && AnswerIn(*answer.paragraph) == first ? QuestionOf(answer, texts) : nullptr;
      if (question == nullptr) break;
      questions.push_back(question);
    }
    if (questions.size() != answers.size()) continue;
    for (size_t i = answers.size(); i-- > 0;)
      if (!questions[i]->InsertAfter(answers[i].paragraph)) return false;
    for (zqCSO* question : questions) question->Parent()->CalculateBounds(false, zqDefaultShift);
    if (!zqCSO::Delete(region, false)) return false;
  }
  return true;
}

}  // namespace

zqOrderMarginNotes::zqOrderMarginNotes(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyMoved] = zqTypeParagraph | zqTypeFigure;
}

bool zqOrderMarginNotes::BringBack(zqCSO* page) {
  zqList* const aside = FindKeeperList(*this, zqKeeperPage, kMarginNotesKeeper);
  if (aside == nullptr) return true;
  std::vector<zqCSO*> notes;
  for (const zqListElement* e = aside->Head(); e != nullptr; e = e->Next())
    notes.push_back(static_cast<zqCSO*>(e->Private()));
  Margin margin(TextsOf(zqCollect(*page, zqTypeParagraph, zqBesideText)), TextsOf(notes));
  if (!margin.PutBesideText()) return false;
  zqCSO* const first = FirstKidButArtifacts(*page);
  for (zqListElement* e = aside->Head(); e != nullptr; e = e->Next()) {
    auto* const note = static_cast<zqCSO*>(e->Private());
    const bool isAboveText = note->Parent() == nullptr;
    if (isAboveText && !(first != nullptr ? first->InsertBefore(note) : page->Append(note))) return false;
    e->Private(nullptr, zqNotOwned);
  }
  aside->Purge();
  return true;
}

bool zqOrderMarginNotes::Process(zqCSO* page) {
  if (!PutAnswersToQuestions(*page)) return SetError(zqStatusNoMemory);
  for (const bool atEnd : {false, true}) {
    const Texts texts = TextsOfRegions(*page);
    if (texts.size() > kMostTexts) break;
    std::optional<Margin> fullest;
    for (const Text& text : texts) {
      Margin margin(texts, text, atEnd);
      if ((!fullest || margin.Count() > fullest->Count()) && margin.HoldsNotes()) fullest = std::move(margin);
    }
    if (fullest && !fullest->PutBesideText()) return SetError(zqStatusNoMemory);
  }
  return BringBack(page) || SetError(zqStatusNoMemory);
}
