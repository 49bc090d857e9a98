/*
 * Decides from single lines and their neighbours where items, notes and captions begin, cuts lines
 * off paragraphs, and compares paragraphs by font and indent. For items, LabelOf extracts a label,
 * small tests ask whether the same characters could be ordinary text, and BeginsItem settles
 * doubtful ones by neighbouring labels that count on. CreateNewParagraph is the one that changes
 * the object tree. The only state kept between calls is the script parameter in AllowRightJust.
 */
#include "ks/text/paragraphs/paragraph_ks.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <memory>

#include "foundation/caption_labels.h"
#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "ks/common/contacts.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/hanging_number.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/lines/rows_to_fill_in.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "model/paragraph.h"
#include "model/struct_data_records.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// The first word of what could be an item, such as "54.4" or "-", without text that stands right behind a
/// number, as in "1.Stretch"; else nothing, also for the telephone number "05.56.31.32.33."
std::string LabelOf(zqTextLine& line) {
  if (!zqKS::CheckListItem(&line, false)) return {};
  const zqTmpStr<wchar_t> wide = Trimmed(WideTextOf(line));
  if (HasTelephoneNumber(View(wide).substr(0, View(wide).find(L' ')))) return {};
  const zqTmpStr<char> text = Trimmed(NarrowTextOf(line));
  const std::string_view word = View(text).substr(0, IsPointer(text[0]) ? 1 : View(text).find(' '));
  // Counts the leading digits: in "1.Stretch" sign is 1, with a full stop there and two letters
  // behind it, so the label is "1.". With one letter, as in "1.a", the word stays whole.
  const size_t sign = std::min(word.find_first_not_of("0123456789"), word.size());
  const bool isTextBehind = sign > 0 && sign + 2 < word.size() && !IsLetter(word[sign]) &&
                            IsLetter(word[sign + 1]) && IsLetter(word[sign + 2]);
  return std::string(word.substr(0, isTextBehind ? sign + 1 : word.npos));
}

/// Items of one list have the same sign, or numbers of which the last part counts on, as in 2.3 and 2.4.
bool IsNextOfList(std::string_view label, std::string_view next) {
  if (label.find_first_of("0123456789") == label.npos && label == next) return !label.empty();
  // The search skips the last character, so "2.3." is split before its 3 and "1." not at all;
  // where no full stop is found, npos + 1 wraps to 0.
  const size_t part = label.size() > 1 ? label.rfind('.', label.size() - 2) + 1 : 0;
  // Only a sign makes a label of a number.
  const auto last = [part](std::string_view all) { return std::string(all.substr(part)) + '.'; };
  // Equal fronts must be tested first: they prove that next has at least part characters, without
  // which its substr would throw.
  return label.substr(0, part) == next.substr(0, part) && IsNextLabel(last(label), last(next));
}

/// Such as "U.S." or "p.m."; but "I.B." may follow "I.A.".
bool MayBeAbbreviation(std::string_view label) {
  constexpr size_t kShortest = 4;
  for (size_t i = 0; i < label.size(); ++i) {
    if (i % 2 == 0 ? !IsLetter(static_cast<unsigned char>(label[i])) : label[i] != '.') return false;
  }
  return label.size() >= kShortest;
}

/// Whether an "o" is a word, as in Spanish or Italian. A hollow bullet has a font of its own.
bool IsWord(std::string_view label, const zqTextLine& line) {
  const auto* const run = static_cast<const zqTextRun*>(line.FirstDescendentOfType(zqTypeTextRun));
  // A bullet in its own font makes a run of one character; an "o" that shares its run with more
  // text is a word.
  return label == "o" && run != nullptr && Trimmed(run->m_unicode).length() > 1;
}

/// Sentences go on with words, numbers, brackets, dashes, arrows and quotation marks, but with no other sign.
bool IsOfSentences(std::string_view label) {
  constexpr std::string_view kOfSentences = "-\xAD\x96\x97\xB7\xBB";
  return FindListSign(label[0]) == nullptr || IsPointer(label[0]) ||
         kOfSentences.find(label[0]) != kOfSentences.npos;
}

/// "[6]" before a small letter: what a sentence refers to. Those of two lines may count on by chance.
bool IsReference(std::string_view label, const zqTextLine& line) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  // The index steps over the label and one character behind it: for "[6] shows" that is 4, the s.
  // The size test keeps it in range.
  return label.front() == '[' && label.back() == ']' && View(text).size() > label.size() + 1 &&
         IsSmallLetter(View(text)[label.size() + 1]);
}

}  // namespace

// Clear cases leave early. What remains is doubtful if it looks like an abbreviation, or if it
// could belong to a sentence and MayGoOnFromAbove holds. There "54.4 million" needs a neighbour
// whose label counts on; elsewhere the same number is an item at once.
bool zqParagraphKS::BeginsItem(zqTextLine& line) {
  const std::string label = LabelOf(line);
  if (label.empty()) return zqIsCountedItem(line);
  if (zqIsRowOfChoices(line)) return false;
  // Of far-east text a word cannot be told from a label.
  if (line.HasGlyphType(zqGlyphsFarEast) && !IsPointer(label[0])) return true;
  if (LengthOfMarkBeforeLabel(View(Trimmed(NarrowTextOf(line)))) != 0) return true;
  const bool isText =
      MayBeAbbreviation(label) || ((IsOfSentences(label) || IsWord(label, line)) && MayGoOnFromAbove(line));
  if (isText && IsReference(label, line)) return false;
  return !isText || IsOneOfCountedItems(line, LabelOf, IsNextOfList);
}

bool zqParagraphKS::LeadsToValue(const zqTextLine& line) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  return View(text).ends_with(L':') && View(text).find(L": ") != std::wstring_view::npos;
}

bool zqParagraphKS::BeginsNote(zqTextLine& line) {
  if (!BeginsWithNoteMark(line)) return false;
  zqTextLine* const above = LineAbove(line);
  // A mark on the line above as well makes a series of notes, which outweighs the doubt whether a
  // sentence goes on.
  return (above != nullptr && BeginsWithNoteMark(*above)) || !MayGoOnFromAbove(line);
}

zqParagraph* zqParagraphKS::CreateNewParagraph(zqParagraph* paragraph, int32_t lines, uint16_t confidence,
                                               bool measureRest) {
  zqObjBag_It<zqCSO> walk(*paragraph, zqTypeTextLine, zqTypeTextRun);
  if (!walk) return lines == 0 ? paragraph : nullptr;
  const float baseline = static_cast<zqTextLine*>(walk.current())->BaseLine(false);

  // Gathers the lines before any is moved: the walk is not disturbed by changes to the tree, and a
  // paragraph with too few lines stays as it was.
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
  // Once inserted it belongs to the tree, also where moving the lines failed; the unique_ptr must
  // let go before the return, or it would delete a paragraph still in use.
  zqParagraph* piece = made->Parent() != nullptr ? made.release() : nullptr;
  if (!moved) return nullptr;
  // Renews the bounds of the rest, but not its m_baseline. A caller that passes false can finish
  // with a cut of exactly the lines left, which sets both in the branch above.
  if (measureRest) paragraph->CalculateBounds(false, zqDefaultShift);
  piece->CalculateBounds(false, zqDefaultShift);
  return piece;
}

std::vector<zqParagraph*> zqParagraphKS::ParagraphsOf(zqCSO& container) {
  return zqCollect<zqParagraph>(container, zqTypeParagraph, zqTypeTextLine);
}

std::vector<zqTextLine*> zqParagraphKS::LinesOf(zqParagraph& paragraph) { return zqLinesOf(paragraph); }

bool zqParagraphKS::BeginsCaption(const zqTextLine& line) {
  return CaptionOf(View(WideTextOf(line))) != zqCaptionOf::kNothing;
}

bool zqParagraphKS::IsRuledOff(const std::vector<zqCSO*>& rules, zqTextLine& previous, zqTextLine& line) {
  if (line.Orientation(false) != zqOrientUpright) return false;
  const int32_t slack = line.Block() / 4;
  const zqRect &upper = previous.m_visRect, &lower = line.m_visRect;
  const auto isAsLong = [slack](const zqRect& rule, const zqRect& text) {
    return std::abs(rule.left - text.left) <= 2 * slack && std::abs(rule.right - text.right) <= 2 * slack;
  };
  const auto underlinesNext = [&](const zqCSO* rule) {
    return std::abs(rule->m_visRect.top - lower.bottom) <= slack && isAsLong(rule->m_visRect, lower);
  };
  const auto parts = [&](const zqCSO* rule) {
    const zqRect& place = rule->m_visRect;
    return place.top >= upper.bottom - slack && place.bottom <= lower.top + slack &&
           place.left <= std::min(upper.left, lower.left) + slack &&
           place.right >= std::max(upper.right, lower.right) - slack &&
           (!isAsLong(place, upper) || !StandsBelow(previous, line));
  };
  // A single rule that underlines the next line vetoes the others, as the one above it may then be
  // an underline too.
  return std::ranges::any_of(rules, parts) && std::ranges::none_of(rules, underlinesNext);
}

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
    // Lines within a 25th of their own block size from start are left out. The difference is taken
    // in 64 bits, as two distant int32_t places could overflow.
    if (std::abs(int64_t{s} - start) < paragraph->Block(&line->m_visRect) / 25) continue;
    ++indented;
    sum += s;
    sumOfSquares += double(s) * s;
  }
  double mean = 0, spread = 0;
  // Block divided by lines is about the line pitch, and the starts must scatter by less than a
  // fifth of it: ten lines in a block of 500 allow a deviation below 10.
  return GetAvgSD(indented, sum, sumOfSquares, mean, spread) && spread < paragraph->Block() / (5.0 * lines);
}

bool zqParagraphKS::CheckForArtifact(zqParagraph* paragraph, zqObjList<zqCSO>*) {
  // Read before SetType replaces it, so that the former type can stay as a rival with confidence
  // 100.
  const zqTextType type = paragraph->Type();
  paragraph->SetType(zqTextBody, true);
  paragraph->SetTypeConfidence(type, 100, false);
  return true;
}

bool zqParagraphKS::InCompoundArea(zqCSO* object) {
  if (object != nullptr && object->IsOfType(zqTypeParagraph)) object = object->Parent();
  // Counting starts at 0, so index 1 asks for a second paragraph. Null and other kinds of object
  // give false.
  return object != nullptr && object->IsOfType(zqTypeRegion | zqTypeSection) &&
         object->NthDescendentOfType(zqTypeParagraph, 1) != nullptr;
}

bool zqParagraphKS::AllowRightJust() {
  // Read at first use and kept for the life of this object; later changes of the parameter do not
  // reach it.
  if (!m_allowRightJustRead) {
    GetParameter("Allow Right Justified Text", m_allowRightJust);
    m_allowRightJustRead = true;
  }
  return m_allowRightJust;
}
