#include "ks/links/contents/entry_reading.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/win_ansi.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/contents/entry_ids.h"
#include "ks/links/link_util.h"
#include "ks/text/lines/line_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace links {
namespace {

using Util = zqPageNumberUtil;

constexpr int32_t kWithNumber = 90, kWithoutNumber = 10;  // confidence of an entry

bool GetBodyRect(zqTocPage& page) {
  if (page.lineMatrix.empty()) return false;
  int64_t left = 0, right = 0;
  for (const zqOneTxLine& row : page.lineMatrix) {
    left += row.rect.left;
    right += row.rect.right;
  }
  page.bodyRect = {page.pageRect.top, page.pageRect.bottom, zqClampCoord(left / page.LineCount()),
                   zqClampCoord(right / page.LineCount())};
  return true;
}

/// "Page 3 of 12"
bool PageNumFormat(const Words& words) {
  return words.size() == 4 && words[0].text.IsEqualTo("page", false) && IsAllDigits(words[1].text) &&
         words[2].text.IsEqualTo("of", false) && IsAllDigits(words[3].text);
}

/// Whether a row ends with a price, as on a menu: a number right behind the sign of its money.
bool EndsWithPrice(std::string_view row) {
  constexpr std::string_view kMoney = "$\x80\xA3\xA5", kNumber = "0123456789.,", kBlanks = " \xA0\n";
  row = row.substr(0, row.find_last_not_of(kBlanks) + 1);
  row = row.substr(0, row.find_last_not_of(kNumber) + 1);
  row = row.substr(0, row.find_last_not_of(kBlanks) + 1);
  return !row.empty() && IsOneOf(row.back(), kMoney);
}

/// The distance to the nearest row above or below, when there is one.
std::optional<int64_t> GetLineGap(const zqTocPage& page, const zqOneTxLine& row) {
  const int64_t top = row.rect.top, bottom = row.rect.bottom, middle = (top + bottom) / 2;
  std::optional<int64_t> least;
  for (const zqOneTxLine& other : page.lineMatrix) {
    if (&other == &row || (other.rect.top < middle && middle < other.rect.bottom)) continue;
    const int64_t gap = bottom < other.rect.top ? other.rect.top - bottom : top - other.rect.bottom;
    least = std::min(least.value_or(gap), gap);
  }
  return least;
}

bool IsNearTop(const zqTocPage& page, const zqRect& row) {
  return row.top < page.pageRect.top + 2 * int64_t{row.Height()};
}
bool IsNearBottom(const zqTocPage& page, const zqRect& row) {
  return row.bottom > page.pageRect.bottom - 2 * int64_t{row.Height()};
}

/// Tells the first and last entries from the running head and foot, which stand apart.
bool ValidatePageNumber(const zqTocPage& page, size_t i, int16_t pattern) {
  const zqOneTxLine& row = page.lineMatrix[i];
  const zqRect &rect = row.rect, &text = page.pageRect, &body = page.bodyRect;
  if ((!IsNearTop(page, rect) && !IsNearBottom(page, rect)) || Contains(row.text, "......")) return true;
  const std::optional<int64_t> gap = GetLineGap(page, row);
  if (page.LineCount() <= 2 || !gap) return false;

  const int64_t height = rect.Height();
  if (i == 0)
    return *gap <= 3 * height && !(rect.TopLeft() == text.TopLeft() && 10 * rect.Width() < text.Width());
  const bool afterLeaders = page.dotLeaders && i + 1 == page.lineMatrix.size();
  const bool detached = std::abs(int64_t{body.left} - rect.left) > text.Width() / 3 ||
                        std::abs(int64_t{body.right} - rect.right) > text.Width() / 3 ||
                        rect.Width() < body.Width() / 4;
  if (detached) return *gap <= 2 * height && !(afterLeaders && pattern == zqPatternLowerRoman);
  return !(afterLeaders && *gap > 10 * height && Contains(row.text, "Page"));
}

/// In columns an entry takes in up to three rows above it that have no number, when they are like it.
void EncloseUpperTextRects(const zqTocPage& page, size_t row, size_t stopRow, zqRect& rect) {
  constexpr int32_t kMostIndent = 200;  // units
  for (size_t k = row - 1; k > stopRow && row - k <= 3; --k) {
    zqRect above = page.lineMatrix[k].rect;
    const int64_t width = rect.Width(), widthAbove = above.Width();
    if (rect.top <= above.bottom) return;
    above.bottom = rect.top + 1;
    if (!RectsOverlap(above, rect) || above.left > rect.left + kMostIndent || 2 * width < widthAbove ||
        width > 2 * widthAbove)
      return;
    rect.Enclose(above);
  }
}

/// The font of the first run that has a part of the title, or lacking that of the identifier or page number.
template <class T>
Font GetFontInfo(zqTextLine& line, const zqTmpStr<T>& id, const zqTmpStr<T>& title,
                 const zqTmpStr<T>& pageText) {
  const zqTmpStr<T>& key = !IsEmpty(title) ? title : !IsEmpty(id) ? id : pageText;
  if (IsEmpty(key)) return {};
  for (const zqTextRun* run : zqRunsOf(line)) {
    zqTmpStr<T> text;
    if constexpr (std::is_same_v<T, char>) {
      run->GetTextString(text);
    } else {
      run->GetUnicodeString(text);
    }
    if (Contains(text, key) || Contains(key, text)) return Font(run);
  }
  return Font(FirstRunOf(line));
}

/// The words that a row of dots leads to, as those that name another book; else none.
Text BehindLeader(const Text& row) {
  constexpr std::ptrdiff_t kFewestDots = 6;
  const Text text = Trimmed(row);
  const std::string_view all = View(text);
  const auto isSign = [](char c) { return IsOneOf(c, zqLeaderSigns); };
  for (auto end = all.rbegin(); end != all.rend();) {
    end = std::find_if(end, all.rend(), isSign);
    const auto begin = std::find_if_not(end, all.rend(), isSign);
    if (begin - end - std::count(end, begin, ' ') >= kFewestDots)
      return Part(text, static_cast<int32_t>(all.rend() - end));
    end = begin;
  }
  return {};
}

/// Goes through the rows once, and remembers the last one that had a page number.
class Reader {
 public:
  explicit Reader(zqTocPage& page) : m_page(page) {}

  int32_t Read() {
    for (m_row = 0; m_row < m_page.lineMatrix.size(); ++m_row) ReadRow();
    return m_commaLists;
  }

 private:
  struct Number {
    size_t row;
    int16_t pattern;
    int32_t length;
  };

  const zqOneTxLine& Row() const { return m_page.lineMatrix[m_row]; }

  void ReadRow() {
    m_words = ExtractWords(Row().text);
    if (PageNumFormat(m_words)) return;
    m_prefix.Clear();
    m_lastOtherWord.Clear();
    for (size_t k = 0; k < m_words.size(); ++k) ReadWord(k);
  }

  void ReadWord(size_t k) {
    constexpr int32_t kAtRightEdge = 640;  // units
    Text word = m_words[k].text;
    WideText wide;
    if (m_page.farEastPage) {
      if (!Util::GetTheLastWordCJK(word, wide)) return;
      word = ToNarrow(wide);
    }
    if (IsEmpty(word)) return;
    (m_prefix += word) += ' ';
    if (Contains(word, "c-")) word.ToUpper();  // a small C is hard to tell from a capital
    // What stands in for a number that was never filled in.
    if (Contains(word, "XX") && Row().rect.left < m_page.pageRect.right - kAtRightEdge) return;
    word.StripTrailingCharacters(Text("\n"));

    const bool last = k + 1 == m_words.size();
    int16_t pattern = zqPatternNone;
    if (!Util::IsPageNumber(word, pattern)) {
      m_lastOtherWord = word;
      if (!last) return;
      const Text place = m_page.farEastPage ? Text() : BehindLeader(Row().text);
      IsEmpty(place) ? AddEntryWithoutNumber(word) : AddEntry(place);
      return;
    }
    if (Contains(word, ",") && CheckNextWords(m_words, k) && !IsDate(m_words, k)) ++m_commaLists;
    if (last && !IsFolio(word, pattern) && !MeansNoPage(word, pattern)) AddEntry(word, wide, pattern);
  }

  /// The number of the contents page itself. Far below the text there may be one more line, as the name of
  /// the document.
  bool IsFolio(const Text& word, int16_t pattern) const {
    if (m_words.size() != 1 || m_row == 0) return m_words.size() == 1;
    const auto& rows = m_page.lineMatrix;
    const int32_t gap = Row().rect.top - rows[m_row - 1].rect.bottom;
    const bool atFoot =
        m_row + 1 == rows.size() || (m_row + 2 == rows.size() && gap > 2 * Row().rect.Height());
    return atFoot && pattern == zqPatternArabic && static_cast<int>(word) < zqFrontMatterEnd;
  }

  bool MeansNoPage(const Text& word, int16_t pattern) const {
    constexpr int32_t kPhoneLength = 8;  // characters
    const size_t k = m_words.size() - 1;
    const zqRect& rect = Row().rect;
    const bool phone =
        pattern == zqPatternChapterPage && word.length() >= kPhoneLength && IsPhoneNumber(m_words, k);
    if (IsDate(m_words, k) || phone || FollowPunc(word) || EndsWithPrice(View(Row().text)) ||
        !ValidatePageNumber(m_page, m_row, pattern))
      return true;
    const bool year = pattern == zqPatternArabic && ((word.length() > 3 && IsNearBottom(m_page, rect)) ||
                                                     (word.length() == 4 && m_lastOtherWord == "Midyear"));
    const bool labelOfFigure = m_page.manyFigures && m_words.size() == 2 && !Contains(Row().text, "...") &&
                               8 * int64_t{rect.Width()} < m_page.pageRect.Width();
    const bool leap = m_previous && m_previous->length > 2 && m_previous->pattern == pattern &&
                      word.length() >= m_previous->length + 2;
    return year || labelOfFigure || leap || Contains(word, "...");
  }

  /// A bold "Chapter 2" or "PART II" heads entries: its number is no page.
  bool IsHeading() const {
    const zqRect& rect = Row().rect;
    return m_words.size() == 2 && IsBoldFont(*Row().textLine) &&
           (4 * int64_t{rect.Width()} < int64_t{m_page.bodyRect.right} - rect.right ||
            (m_page.dotLeaders && IsSection(Row().text)));
  }

  void AddEntry(const Text& number, const WideText& wideNumber, int16_t pattern) {
    zqTocStructure entry = NewEntry(kWithNumber);
    const bool heading = IsHeading();
    if (!heading) {
      zqLink& link = m_page.links.emplace_back(zqLinkUtilKS::NewLink(zqLinkContents, number, Row().rect));
      link.textLine = Row().textLine;
      if (number == Trimmed(Row().text)) ++m_page.repeatCount;
      entry.m_pageText = number;
      entry.m_wpageText = wideNumber;
    }
    ReadIdentifier(entry, number);
    // Set before the title is read, which is what the identifier leaves.
    if (heading && !m_page.farEastPage && IsEmpty(entry.m_label) && !IsSection(Row().text))
      entry.m_label = Row().text;
    ReadTitle(entry, number, number);
    if (m_page.columns.size() > 1 && m_previous)
      EncloseUpperTextRects(m_page, m_row, m_previous->row, entry.m_rect);
    m_page.tocEntries.push_back(entry);
    m_previous = Number{m_row, pattern, number.length()};
  }

  /// One that leads to no page of this document.
  void AddEntry(const Text& place) {
    zqTocStructure entry = NewEntry(kWithNumber);
    entry.m_pageText = place;
    ReadIdentifier(entry, place);
    ReadTitle(entry, place, place);
    m_page.tocEntries.push_back(entry);
  }

  void AddEntryWithoutNumber(const Text& lastWord) {
    zqTocStructure entry = NewEntry(kWithoutNumber);
    if (!ReadIdentifier(entry, Text())) return;
    // In a narrow column the last word of a sentence often begins a row.
    if (!m_page.farEastPage && m_page.columns.size() > 1 && entry.m_kind == zqIdNone &&
        IsAllLowerCase(entry.m_label))
      return;
    ReadTitle(entry, m_page.farEastPage ? lastWord : Text(), lastWord);
    m_page.tocEntries.push_back(entry);
  }

  zqTocStructure NewEntry(int32_t confidence) const {
    zqTocStructure entry;
    entry.m_page = zqKS::PageIndex();
    entry.m_rect = Row().rect;
    entry.m_confidence = confidence;
    return entry;
  }

  bool ReadIdentifier(zqTocStructure& entry, const Text& pageText) const {
    if (m_page.farEastPage) {
      const auto id = GetIDWordCJK(FromUTF8(Row().text));
      if (!id) return false;
      entry.m_wlabel = id->text;
      entry.m_label = ToUTF8(id->text);
      entry.m_kind = id->kind;
      return true;
    }
    const auto id = GetID(m_words, *Row().textLine, pageText);
    if (!id) return false;
    entry.m_label = id->text;
    entry.m_wlabel = Part(Trimmed(WideTextOf(*Row().textLine)), 0, id->text.length());
    entry.m_kind = id->kind;
    return true;
  }

  /// The wide title is cut on every page: 8-bit text has no Greek or Cyrillic letters.
  void ReadTitle(zqTocStructure& entry, const Text& pageText, const Text& lastWord) const {
    zqTextLine& line = *Row().textLine;
    Font font;
    if (m_page.farEastPage) {
      entry.m_wtitle = GetTocLabelCJK(FromUTF8(Row().text), entry.m_wlabel, pageText);
      entry.m_title = ToUTF8(entry.m_wtitle);
      font = GetFontInfo(line, entry.m_wlabel, entry.m_wtitle, FromUTF8(lastWord));
    } else {
      entry.m_wtitle = GetTocLabelCJK(Trimmed(WideTextOf(line)), entry.m_wlabel, pageText);
      entry.m_title = GetTocLabel(line, m_prefix, entry.m_label, pageText);
      font = GetFontInfo(line, entry.m_label, entry.m_title, lastWord);
    }
    entry.m_fontName = font.name;
    entry.m_fontSize = font.size;
  }

  zqTocPage& m_page;
  int32_t m_commaLists = 0;
  std::optional<Number> m_previous;
  // Of the row in hand.
  size_t m_row = 0;
  Words m_words;
  Text m_prefix;         ///< the words read so far, each with a blank after it
  Text m_lastOtherWord;  ///< that was no number
};

}  // namespace

int32_t PickUpNumber(zqTocPage& page) { return GetBodyRect(page) ? Reader(page).Read() : 0; }

}  // namespace links
