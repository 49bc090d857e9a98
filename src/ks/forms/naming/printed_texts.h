#pragma once
#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

#include "foundation/placed.h"
#include "foundation/rect_index.h"
#include "ks/common/geometry.h"
#include "ks/forms/naming/field_names.h"

namespace naming {

/// Ruling lines within this distance of a field are its own border. Text processors leave 1.5 mm between
/// them.
constexpr int32_t kOwnBorder = zqUnitsPerInch / 16;

bool HasWord(const std::wstring& text);
/// "70 EUR" or "Claim $75"
bool IsAmount(const std::wstring& text);
bool IsSentenceEnd(wchar_t c);
/// Whether two things stand in one row.
bool InRow(const zqRect& a, const zqRect& b);

/// Words of one line that are read in one go.
struct Phrase {
  int32_t Em() const { return std::max(size, 1); }

  zqRect rect;
  int32_t baseline = 0;
  int32_t size = 0;
  std::wstring text;
  bool hasWord = false;
  bool endsSentence = false;  ///< without a word of its own
  bool marked = false;        ///< begins with the number or letter of an item
  bool leads = false;         ///< dots lead on from it
  int32_t reach = 0;          ///< where it ends, dots and all
  zqSegm cell = {};           ///< from side to side
  bool ruled = false;         ///< whether ruling lines bound it there
  size_t note = SIZE_MAX;     ///< that it is a line of, by its number
};

bool OnOneLine(const Phrase& a, const Phrase& b);

/// Rectangles by their places: a page can have thousands.
class Places {
 public:
  void Add(const zqRect& rect) {
    m_rects.Add(rect);
    m_heights.Add(rect, {rect.top, rect.bottom, 0, 0});
  }
  /// Whether one that touches the stretch between these ends passes the test.
  template <class Test>
  bool Any(const zqSegm& x, const zqSegm& y, Test test) const {
    return x.start <= x.end && y.start <= y.end && m_rects.Any({y.start, y.end, x.start, x.end}, test);
  }
  /// The one with the least distance, which is no shorter than the gap to it; null for none.
  template <class Distance>
  const zqRect* Nearest(const zqRect& rect, Distance distance) const {
    return m_rects.Nearest(rect, distance);
  }
  /// What reaches some height.
  std::vector<zqRect> At(int32_t y) const { return m_heights.Near({y, y, 0, 0}); }

 private:
  zqPlaced<zqRect> m_rects, m_heights;
};

/// What is printed on a page with fields: the texts as they are read, and the ruling lines between them. It
/// does not know yet which text speaks of which field (field_namer.cpp).
class PrintedTexts {
 public:
  /// The fields must outlive it.
  PrintedTexts(std::vector<zqPrintedWord> words, const std::vector<zqRect>& lines,
               const std::vector<zqFieldToName>& fields);

 protected:
  bool HasFieldBetween(int32_t left, int32_t right, const zqRect& row, bool boxesToo = true) const;
  bool HasLineBetween(int32_t left, int32_t right, const zqRect& row) const;
  /// Whether an upright meets it that reaches up to top, or goes on below. Ticks at the ends of a line do
  /// not.
  bool MeetsUpright(const zqRect& line, int32_t top = INT32_MAX) const;

  // The texts and fields at some heights or in the row of a rectangle, in the order that they have.
  std::vector<const Phrase*> PhrasesAt(int32_t top, int32_t bottom) const;
  std::vector<const Phrase*> PhrasesInRow(const zqRect& rect) const;
  std::vector<size_t> FieldsAt(int32_t top, int32_t bottom) const;
  std::vector<size_t> FieldsInRow(const zqRect& rect) const;

  /// What is read before it in its row.
  const Phrase* Before(const Phrase& phrase) const;
  /// The text with what follows it in its line.
  std::wstring ToEnd(const Phrase& phrase) const;
  /// Whether it begins an item with a number or letter, be that in a cell of its own.
  bool IsMarked(const Phrase& phrase) const;
  /// The line of the same text above or below; null where it ends.
  const Phrase* NextLine(const Phrase& phrase, bool up) const;
  /// Whether another field stands in the row of a line, which then tells of that one.
  bool HasOwnField(const Phrase& line, const zqRect& field) const;

  const std::vector<zqFieldToName>& m_fields;
  Places m_level, m_upright;  ///< ruling lines
  Places m_cellEnds;          ///< those level ones that meet an upright
  Places m_places;            ///< of the fields
  Places m_textFields;
  std::vector<Phrase> m_phrases;
  std::vector<std::wstring> m_notes;     ///< beside columns of fields
  std::vector<const Phrase*> m_upwards;  ///< those with a word, from the foot of the page
  int32_t m_largest = 0, m_highest = 0;  ///< size and height of a text

 private:
  void MakePhrases(std::vector<zqPrintedWord> words);
  void Judge();
  const zqRect* FieldBehind(const Phrase& phrase) const;
  void TakeOutNotes();
  std::vector<const Phrase*> PhrasesNear(const Phrase& phrase) const;
  zqSegm CellOf(const Phrase& phrase) const;

  static constexpr int32_t kRow = 64;                 // units; rows are hardly lower
  zqRectIndex m_phraseRows{kRow}, m_fieldRows{kRow};  ///< by heights alone
};

}  // namespace naming
