#include "ks/text/words/drawn_signs.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <set>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/placed.h"
#include "foundation/rect_index.h"
#include "ks/common/drawn_signs.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/row_tints.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/words/gaps.h"
#include "ks/text/words/stand_ins.h"
#include "model/form_xobj.h"
#include "model/graphic.h"
#include "model/image.h"
#include "model/page.h"
#include "model/text_run.h"

namespace {

using PlacedDrawings = zqPlaced<zqCSO*>;
using Texts = zqPlaced<zqTextRun*>;

template <class T>
zqPlaced<T*> ByPlace(const std::vector<T*>& objects) {
  zqPlaced<T*> placed;
  for (T* object : objects) placed.Add(object, object->m_visRect);
  return placed;
}

struct Sign : zqDrawnSign {
  zqTextRun* label = nullptr;  ///< the nearest text before it in its row
  bool isAnswers = false;      ///< it is a box to be ticked, and the label tells what for
};

constexpr int32_t kLargest = zqUnitsPerInch / 4;
/// A sentence goes on behind it as behind a word. It is no numeral, with which a line of contents would end.
constexpr wchar_t kPicture = L'w';
constexpr size_t kMostParts = 16;

/// Whether signs may stand on a drawing as on paper: a panel, whatever its corners, or a picture.
bool IsPanel(const zqCSO& drawing) {
  return drawing.IsOfType(zqTypeRect | zqAnyPicture) ||
         (drawing.IsOfType(zqAnyPath) && GoesRoundItsBox(static_cast<const zqGraphic&>(drawing)));
}

/// The drawings that touch each other, as long as all are small. The ground of a row says nothing, nor does
/// what is white as the paper; where any other line comes near, it is no sign.
Sign SignAt(const PlacedDrawings& drawings, const zqCSO& first, std::set<const zqCSO*>& seen) {
  Sign sign;
  sign.place = first.m_visRect;
  bool isAlone = true;
  const auto isSmall = [&] { return LongerSide(sign.place) <= kLargest && sign.parts.size() <= kMostParts; };
  for (size_t before = SIZE_MAX; before != sign.parts.size() && isAlone && isSmall();) {
    before = sign.parts.size();
    const zqRect around = Inflated(sign.place, 1);
    for (zqCSO* const other : drawings.Near(around)) {
      const zqRect& rect = other->m_visRect;
      if (!RectsOverlap(rect, around) || std::ranges::find(sign.parts, other) != sign.parts.end()) continue;
      if (LongerSide(rect) > kLargest) {
        isAlone &= other->IsWhite(zqPaper, true) || (IsPanel(*other) && rect.Contains(sign.place, 100));
        continue;
      }
      seen.insert(other);
      sign.parts.push_back(other);
      sign.place.Enclose(rect);
    }
  }
  if (isAlone && isSmall()) sign.character = SignOf({sign.parts.begin(), sign.parts.end()});
  return sign;
}

/// Whether a sign is as large as its label's letters.
bool FitsLabel(const Sign& sign) {
  const int32_t em = EmOf(*sign.label);
  return 2 * sign.place.Height() <= 3 * em && sign.place.Width() <= 2 * em &&
         4 * LongerSide(sign.place) >= em;
}

/// Whether text stands right beside a box, and not in it, as its answer does. A ring is a round
/// box; the bullet of an item is smaller.
bool HasAnswer(const Texts& text, Sign& sign) {
  const wchar_t round = TickBoxOf(sign.character);
  if (!IsTickBox(sign.character) && round == 0) return false;
  const zqRect& place = sign.place;
  int64_t least = INT64_MAX;
  bool isFree = true;
  for (zqTextRun* run : text.Near(Inflated(place, kLargest, 0))) {
    const zqRect& rect = run->m_visRect;
    const int64_t gap = GapBetween(rect.XProj(), place.XProj());
    isFree &= !RectsOverlap(rect, place);
    if (gap >= least || 2 * gap > 3 * EmOf(*run) || !rect.YProj().IsValInside(place.Center().y)) continue;
    sign.label = run;
    least = gap;
  }
  if (!isFree || sign.label == nullptr || !FitsLabel(sign) || 2 * place.Height() < EmOf(*sign.label))
    return false;
  if (round == 0) return true;
  if (!HasLetter(View(sign.label->m_unicode))) return false;
  sign.character = round;
  return true;
}

/// Whether a sign stands in a row of text, and neither on a word nor right before one, as a bullet does.
bool StandsInRow(const Texts& text, const zqRect& page, Sign& sign) {
  const zqRect& place = sign.place;
  zqRect row = place;
  row.left = page.left;
  sign.label = nullptr;
  for (zqTextRun* run : text.Near(row)) {
    if (run->m_visRect.right <= place.left && zqYProjOverlap(run->m_visRect, place) > 0 &&
        (sign.label == nullptr || run->m_visRect.right > sign.label->m_visRect.right))
      sign.label = run;
  }
  if (sign.label == nullptr || !FitsLabel(sign)) return false;
  const int32_t em = EmOf(*sign.label);
  zqRect around = Inflated(place, em / 4, em / 2);
  around.right = zqClampCoord(int64_t{place.right} + 2 * em);
  return !text.Any(around, [&](const zqTextRun* run) { return RectsOverlap(run->m_visRect, around); });
}

/// Whether signs below each other fill a column: one to a row, and at the height of their rows. A label of
/// two lines has its sign between them. The marks of a scale are closer to each other than lines can be.
bool AreColumn(std::vector<Sign*> signs) {
  constexpr size_t kFewest = 3;
  const auto height = [](const Sign* sign) { return sign->place.Center().y; };
  std::ranges::sort(signs, {}, height);
  size_t level = 0;
  for (size_t i = 0; i < signs.size(); ++i) {
    const int32_t em = EmOf(*signs[i]->label);
    if (i > 0 && height(signs[i]) - height(signs[i - 1]) < em) return false;
    if (3 * std::abs(int64_t{signs[i]->label->m_visRect.Center().y} - height(signs[i])) <= em) ++level;
  }
  return level >= kFewest && 3 * level >= 2 * signs.size();
}

/// Buttons that are drawn with letters, one over the other.
std::vector<Sign> ButtonsOf(zqCSO& page) {
  constexpr size_t kFewest = 5, kMost = 6;
  const std::vector<zqTextRun*> runs = zqRunsOf(page, zqTypeArtifact);
  std::vector<Sign> buttons;
  for (size_t from = 0, to = 0; from < runs.size(); from = to) {
    Sign button;
    for (to = from; to < runs.size() && runs[to]->m_visRect.left == runs[from]->m_visRect.left &&
                    runs[to]->m_baseline == runs[from]->m_baseline;
         ++to) {
      button.parts.push_back(runs[to]);
      button.place.Enclose(runs[to]->m_visRect);
    }
    if (button.parts.size() < kFewest || button.parts.size() > kMost) continue;
    button.character = SignOf({button.parts.begin(), button.parts.end()});
    if (button.character != 0) buttons.push_back(std::move(button));
  }
  return buttons;
}

/// All that is drawn like a sign. A field tells by itself whether it is ticked, and boxes side by side are
/// there to be written in, a letter in each.
std::vector<Sign> SignsOf(zqCSO& page) {
  const PlacedDrawings drawings = ByPlace(zqCollect(page, zqAnyDrawing, zqTypeArtifact | zqTypeFigure));
  std::set<const zqCSO*> seen;
  std::vector<Sign> signs;
  zqRectIndex places;
  for (const zqCSO* drawing : drawings.All()) {
    if (seen.contains(drawing) || LongerSide(drawing->m_visRect) > kLargest) continue;
    Sign sign = SignAt(drawings, *drawing, seen);
    if (sign.character == 0) continue;
    places.Add(static_cast<int32_t>(signs.size()), sign.place);
    signs.push_back(std::move(sign));
  }
  for (Sign& button : ButtonsOf(page)) {
    places.Add(static_cast<int32_t>(signs.size()), button.place);
    signs.push_back(std::move(button));
  }
  const PlacedDrawings fields = ByPlace(zqCollect(page, zqTypeAnnot));
  const auto isTaken = [&](const Sign& sign) {
    const auto isLikeIt = [&](int32_t i) {
      const Sign& other = signs[static_cast<size_t>(i)];
      return &other != &sign && other.character == sign.character;
    };
    const auto isKey = [&](int32_t i) { return AreKeys(sign, signs[static_cast<size_t>(i)]); };
    const auto isUnder = [&](const zqCSO* field) { return RectsOverlap(field->m_visRect, sign.place); };
    const bool isOneOfSeveral =
        IsTickBox(sign.character) && (places.Any(Inflated(sign.place, sign.place.Width(), 0), isLikeIt) ||
                                      places.Any(Inflated(sign.place, kNextKey, 0), isKey) ||
                                      places.Any(Inflated(sign.place, 0, kNextKey), isKey));
    return isOneOfSeveral || fields.Any(sign.place, isUnder);
  };
  std::vector<Sign> free;
  std::ranges::remove_copy_if(signs, std::back_inserter(free), isTaken);
  for (Sign& sign : free) {
    for (const zqRect& strip : {Inflated(sign.place, kNextKey, 0), Inflated(sign.place, 0, kNextKey)}) {
      for (const int32_t i : places.Near(strip)) {
        const Sign& other = signs[static_cast<size_t>(i)];
        const wchar_t character = SignBeside(sign, other);
        if (character != sign.character && !isTaken(other)) sign.character = character;
      }
    }
  }
  return free;
}

/// Those that stand in columns. Nothing but dashes may be a scale, or lines to write on.
std::vector<Sign*> InColumns(std::vector<Sign*> signs) {
  std::vector<Sign*> found;
  const auto middle = [](const Sign* sign) { return sign->place.Center().x; };
  std::ranges::stable_sort(signs, {}, middle);
  for (auto from = signs.begin(), to = from; from != signs.end(); from = to) {
    const int32_t last = middle(*from) + EmOf(*(*from)->label) / 4;
    to = std::find_if(from, signs.end(), [&](const Sign* sign) { return middle(sign) > last; });
    if (AreColumn({from, to})) found.insert(found.end(), from, to);
  }
  const auto isDash = [](const Sign* sign) { return sign->character == L'\u2013'; };
  if (std::ranges::all_of(found, isDash)) found.clear();
  return found;
}

/// Those that can be read: no blanks, and nothing hidden.
std::vector<zqTextRun*> UprightRuns(zqCSO& page) {
  std::vector<zqTextRun*> runs = zqRunsOf(page, zqTypeArtifact);
  std::erase_if(
      runs, [](zqTextRun* run) { return !run->IsVisible() || run->m_contentChars == 0 || !IsUpright(*run); });
  return runs;
}

/// A tick that is set in type belongs to the empty box in which it stands alone, as the print of a form has
/// it that was filled in. The letter x is one where another box as large is empty, and none has other text:
/// keys of a keyboard have theirs, too.
void TickBoxes(std::vector<Sign>& signs, std::vector<zqTextRun*>& runs) {
  constexpr int32_t kRounding = 4;  // units
  struct Box {
    Sign* sign;
    std::vector<zqTextRun*> inside;
    wchar_t ticked;
  };
  const Texts text = ByPlace(runs);
  std::vector<Box> boxes;
  for (Sign& sign : signs) {
    if (!IsTickBox(sign.character)) continue;
    Box box{&sign, {}, 0};
    for (zqTextRun* run : text.Near(sign.place))
      if (RectsOverlap(run->m_visRect, sign.place)) box.inside.push_back(run);
    if (box.inside.size() == 1 && sign.place.Contains(box.inside.front()->m_visRect, 50))
      box.ticked = BoxWithMark(sign.character, View(Trimmed(box.inside.front()->m_unicode)));
    boxes.push_back(std::move(box));
  }
  const auto isAmongEmptyOnes = [&](const Box& box) {
    const zqRect& place = box.sign->place;
    bool anyEmpty = false;
    for (const Box& other : boxes) {
      if (std::abs(other.sign->place.Width() - place.Width()) > kRounding ||
          std::abs(other.sign->place.Height() - place.Height()) > kRounding)
        continue;
      if (!other.inside.empty() && other.ticked == 0) return false;
      anyEmpty |= other.inside.empty();
    }
    return anyEmpty;
  };
  std::set<const zqTextRun*> taken;
  for (const Box& box : boxes) {
    if (box.ticked == 0 || (HasLetter(View(box.inside.front()->m_unicode)) && !isAmongEmptyOnes(box)))
      continue;
    box.sign->character = box.ticked;
    box.sign->parts.push_back(box.inside.front());
    taken.insert(box.inside.front());
  }
  std::erase_if(runs, [&](const zqTextRun* run) { return taken.contains(run); });
}

/// Those that are read with the text of the page.
std::vector<Sign*> SignsInText(zqCSO& page, std::vector<Sign>& signs) {
  std::vector<zqTextRun*> runs = UprightRuns(page);
  for (const Sign& sign : signs)
    if (sign.parts.front()->IsOfType(zqTypeTextRun))
      std::erase_if(runs, [&](const zqCSO* run) { return std::ranges::count(sign.parts, run) > 0; });
  TickBoxes(signs, runs);
  const Texts text = ByPlace(runs);
  std::vector<Sign*> boxes, others;
  for (Sign& sign : signs) {
    if (HasAnswer(text, sign))
      boxes.push_back(&sign);
    else if (StandsInRow(text, page.m_visRect, sign))
      others.push_back(&sign);
  }
  // Behind answers of several lengths, boxes stand in a column, and only those of the longest right beside.
  const auto isBelowOthers = [&](const Sign* sign) {
    return IsTickBox(sign->character) && std::ranges::any_of(boxes, [&](const Sign* box) {
             return 4 * std::abs(box->place.Center().x - sign->place.Center().x) <= EmOf(*sign->label);
           });
  };
  const auto below = std::stable_partition(others.begin(), others.end(), std::not_fn(isBelowOthers));
  boxes.insert(boxes.end(), below, others.end());
  others.erase(below, others.end());
  // Several behind one text are the columns of a table.
  for (Sign* box : boxes) box->isAnswers = std::ranges::count(signs, box->label, &Sign::label) == 1;
  const std::vector<Sign*> columns = InColumns(std::move(others));
  boxes.insert(boxes.end(), columns.begin(), columns.end());
  return boxes;
}

/// The text right beside a place in its row, on one side, as the next word would be. Other pictures may stand
/// between. Null where there is none, or lines above each other.
zqTextRun* WordBeside(const Texts& text, const PlacedDrawings& pictures, zqRect place, bool before) {
  constexpr int kMostPictures = 32;  // the letters of a formula
  for (int i = 0; i < kMostPictures; ++i) {
    const auto gapTo = [&](const zqRect& rect) {
      return before ? int64_t{place.left} - rect.right : int64_t{rect.left} - place.right;
    };
    const auto isBeside = [&](const zqRect& rect, int32_t em) {
      return gapTo(rect) > -em / 4 && 2 * gapTo(rect) <= 3 * em &&
             2 * zqYProjOverlap(rect, place) > std::min(rect.Height(), place.Height());
    };
    zqTextRun* word = nullptr;
    bool isOneLine = true;
    for (zqTextRun* run : text.Near(Inflated(place, kLargest, 0))) {
      if (!isBeside(run->m_visRect, EmOf(*run))) continue;
      isOneLine &= word == nullptr || std::abs(run->m_baseline.y - word->m_baseline.y) < EmOf(*run) / 2;
      if (word == nullptr || gapTo(run->m_visRect) < gapTo(word->m_visRect)) word = run;
    }
    if (word != nullptr || !isOneLine) return isOneLine ? word : nullptr;
    const zqCSO* next = nullptr;
    for (const zqCSO* picture : pictures.Near(Inflated(place, kLargest, 0)))
      if (isBeside(picture->m_visRect, kLargest / 3) && picture->m_visRect != place) next = picture;
    if (next == nullptr) return nullptr;
    place.left = next->m_visRect.left;  // but stay in the row: it may be an index
    place.right = next->m_visRect.right;
  }
  return nullptr;
}

bool IsFormula(const zqCSO& picture) {
  return picture.IsOfType(zqTypeFormXObj) && !static_cast<const zqFormXObj&>(picture).m_formula.empty();
}

/// Whether the row goes on in words, or the text stands between two formulas. A number beside one is not read
/// with it.
bool IsInSentence(const Texts& text, const PlacedDrawings& pictures, const zqTextRun& run) {
  const int32_t em = EmOf(run);
  const zqRect around = Inflated(run.m_visRect, 2 * em, 0);
  const auto goesOn = [&](const zqTextRun* other) {
    return std::abs(other->m_baseline.y - run.m_baseline.y) < em / 4 && HasLetter(View(other->m_unicode));
  };
  bool afterOne = false, beforeOne = false;
  for (const zqCSO* picture : pictures.Near(around)) {
    const zqRect& place = picture->m_visRect;
    if (!IsFormula(*picture) || !place.YProj().IsValInside(run.m_visRect.Center().y)) continue;
    (place.Center().x < run.m_visRect.Center().x ? afterOne : beforeOne) = true;
  }
  return text.Any(around, goesOn) || (afterOne && beforeOne);
}

/// Whether a picture is printed as the letters are, in one colour.
bool IsStencil(const zqCSO* picture) {
  return picture->IsOfType(zqTypeImage) && static_cast<const zqImage*>(picture)->m_mask;
}

/// Gives letters their indices, which may stand below the row. They take no part in its height.
void AddIndices(const PlacedDrawings& pictures, std::vector<Sign>& letters) {
  std::set<const zqCSO*> taken;
  for (const Sign& letter : letters) taken.insert(letter.parts.begin(), letter.parts.end());
  for (Sign& letter : letters) {
    if (!IsStencil(letter.parts.front())) continue;
    const int32_t em = EmOf(*letter.label);
    for (size_t before = 0; before != letter.parts.size();) {
      before = letter.parts.size();
      const zqRect around = Inflated(letter.place, em / 6, 0);
      for (zqCSO* const picture : pictures.Near(around)) {
        const zqRect& place = picture->m_visRect;
        if (!IsStencil(picture) || LongerSide(place) > em || !RectsOverlap(place, around) ||
            !taken.insert(picture).second)
          continue;
        letter.parts.push_back(picture);
        letter.place.left = std::min(letter.place.left, place.left);
        letter.place.right = std::max(letter.place.right, place.right);
      }
    }
  }
}

/// Joins the pictures that draw the letters of one word, as those of "k" and its index: no space parts them.
/// Between the stencils of a formula there is some.
void JoinLettersOfWords(std::vector<Sign>& pictures) {
  std::ranges::stable_sort(pictures, {}, [](const Sign& sign) { return sign.place.left; });
  std::vector<Sign> words;
  for (Sign& picture : pictures) {
    const zqCSO* const part = picture.parts.front();
    const int32_t em = EmOf(*picture.label);
    const auto goesOn = [&](const Sign& word) {
      const int32_t gap = IsStencil(part) && IsStencil(word.parts.back()) ? em / 2 : em / 6;
      return !IsFormula(*part) && !IsFormula(*word.parts.back()) && word.label == picture.label &&
             RectsOverlap(Inflated(word.place, gap, 0), picture.place);
    };
    const auto word = std::ranges::find_if(words, goesOn);
    if (word == words.end()) {
      words.push_back(std::move(picture));
    } else {
      word->parts.insert(word->parts.end(), picture.parts.begin(), picture.parts.end());
      word->place.Enclose(picture.place);
    }
  }
  pictures = std::move(words);
}

/// Whether pictures are too thin for a word: the spacer at a blank, or a rule. A stencil may be a small sign,
/// such as "=" or that of degrees.
bool IsTooThin(const Sign& pictures) {
  const int32_t em = EmOf(*pictures.label);
  return 3 * ShorterSide(pictures.place) < em &&
         (LongerSide(pictures.place) > em || !std::ranges::all_of(pictures.parts, IsStencil));
}

/// Pictures that stand in a line as a word does, such as the button that a manual names, or a formula: the
/// sentence goes on right behind them. They are no higher than a few lines, for which these make room.
std::vector<Sign> PicturesInLines(zqCSO& page) {
  constexpr int32_t kHighest = 4, kWidest = 15;  // em
  const Texts text = ByPlace(UprightRuns(page));
  const PlacedDrawings pictures =
      ByPlace(zqCollect(page, zqTypeImage | zqTypeFormXObj, zqTypeArtifact | zqTypeFigure));
  std::vector<Sign> found;
  for (zqCSO* picture : pictures.All()) {
    const zqRect& place = picture->m_visRect;
    zqTextRun* before = WordBeside(text, pictures, place, true);
    const bool isFormula = IsFormula(*picture);
    zqTextRun* after = before != nullptr || isFormula ? WordBeside(text, pictures, place, false) : nullptr;
    if (isFormula) {  // a sentence may begin or end with it
      if (before == nullptr && after != nullptr && IsInSentence(text, pictures, *after)) before = after;
      if (after == nullptr && before != nullptr && IsInSentence(text, pictures, *before)) after = before;
    }
    if (before == nullptr || after == nullptr) continue;
    const int32_t em = EmOf(*before);
    const bool fits = std::abs(before->m_baseline.y - after->m_baseline.y) < em / 4 &&
                      place.Height() <= kHighest * em && place.Width() <= kWidest * em;
    const zqRect inside = Inflated(place, -em / 4);
    const auto isInside = [&](const zqTextRun* run) { return RectsOverlap(run->m_visRect, inside); };
    if (fits && !text.Any(place, isInside)) found.push_back({{kPicture, place, {picture}}, before});
  }
  AddIndices(pictures, found);
  JoinLettersOfWords(found);
  std::erase_if(found, IsTooThin);
  return found;
}

/// Where the letter for a sign stands. That of a box reaches up to its answer, and is no column of its own.
zqRect PlaceOfLetter(const Sign& sign) {
  zqRect place = sign.place;
  const zqRect& label = sign.label->m_visRect;
  if (sign.isAnswers && label.right < place.left)
    place.left = std::min(place.left, label.right + EmOf(*sign.label) / 4);
  if (IsTickBox(sign.character) && label.left > place.right &&
      label.left - place.right < 2 * EmOf(*sign.label))
    place.right = std::max(place.right, label.left - EmOf(*sign.label) / 4);
  return place;
}

/// Lets each underscore that is drawn as a line stand in its word.
bool ReadUnderscores(zqKS& source, zqCSO& page, const std::vector<zqUnderscore>& underscores) {
  if (underscores.empty()) return true;
  const PlacedDrawings paths = ByPlace(zqCollect(page, zqAnyPath, zqTypeArtifact | zqTypeFigure));
  return std::ranges::all_of(underscores, [&](const zqUnderscore& underscore) {
    std::vector<zqCSO*> lines = paths.Near(underscore.place);
    std::erase_if(lines, [&](const zqCSO* path) { return !underscore.place.Contains(path->m_visRect, 100); });
    const zqRect &word = underscore.before->m_visRect, &line = underscore.place;
    const zqRect place(word.top, std::max(word.bottom, line.bottom), line.left, line.right);
    if (lines.empty()) return true;
    zqTextRun* const letter = zqLetStandFor(source, lines, kUnderscore, place, *underscore.before);
    // Lines may be drawn before all text.
    return letter != nullptr && underscore.before->InsertAfter(letter);
  });
}

}  // namespace

zqReadDrawnSigns::zqReadDrawnSigns(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeTextRun | zqTypeFigure;
  m_changes[zqModifyMoved] = zqAnyPath;
}

bool zqReadDrawnSigns::Process(zqCSO* page) {
  if (!ReadUnderscores(*this, *page, zqTellGaps(*page))) return SetError(zqStatusNoMemory);
  std::vector<Sign> signs = SignsOf(*page), pictures = PicturesInLines(*page);
  std::vector<Sign*> all = SignsInText(*page, signs);
  for (Sign& picture : pictures) all.push_back(&picture);
  for (const Sign* sign : all) {
    // Nobody is to hear or copy the letters of a button.
    if (page->IsOfType(zqTypePage) && sign->parts.front()->IsOfType(zqTypeTextRun))
      static_cast<zqPage*>(page)->m_actualTexts[sign->parts.back()->m_origSerial] = {
          sign->parts.front()->m_origSerial, zqTmpStr<wchar_t>(&sign->character, 1)};
  }
  return std::ranges::all_of(all, [&](const Sign* sign) {
    return zqLetStandFor(*this, sign->parts, sign->character, PlaceOfLetter(*sign), *sign->label) !=
               nullptr ||
           SetError(zqStatusNoMemory);
  });
}
