#pragma once
#include <vector>

#include "engine/ks.h"

class zqParagraph;
class zqTextLine;

/// What the knowledge sources share that cut, join and measure paragraphs.
class zqParagraphKS : public zqKS {
 public:
  zqParagraphKS(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {}

  /// Cuts the first lines off into a new paragraph, which stands before this one and has its text types. When
  /// that is all of them, the paragraph itself is the answer, with baseline and bounds of its lines. Null
  /// when it has fewer, or they cannot be moved.
  ///
  /// Who cuts a paragraph into many pieces leaves out measuring what remains until the last cut.
  zqParagraph* CreateNewParagraph(zqParagraph* paragraph, int32_t lines, uint16_t confidence,
                                  bool measureRest = true);
  static std::vector<zqParagraph*> ParagraphsOf(zqCSO& container);
  static std::vector<zqTextLine*> LinesOf(zqParagraph& paragraph);
  /// Whether an item of a list begins with the line. "U.S." begins none, nor does a number or dash with which
  /// a sentence goes on, as in "54.4 million".
  static bool BeginsItem(zqTextLine& line);
  /// "IBAN: NL27 0000 BIC:", a row of names with their values that goes on with that of the last one.
  static bool LeadsToValue(const zqTextLine& line);
  /// Whether a footnote begins with the line. A sentence may go on with a raised number, as that of an
  /// isotope.
  static bool BeginsNote(zqTextLine& line);
  /// "Table 1. Fees"; also where a sentence names the table, and goes on with it in a new line.
  static bool BeginsCaption(const zqTextLine& line);
  /// Whether a rule runs between two lines from end to end of both. One that is as long as the line on it may
  /// underline that, unless the next line is no text that follows.
  static bool IsRuledOff(const std::vector<zqCSO*>& rules, zqTextLine& previous, zqTextLine& line);
  /// The font of most of the text, in about the same size. Text without a font goes with any.
  static bool HaveSameFont(zqParagraph& a, zqParagraph& b);
  /// Whether all lines that do not begin at start begin at about one other place.
  static bool IsSingleIndent(zqParagraph* paragraph, int32_t start);
  /// Makes it body text beside what it was taken for, as a candidate for an artifact at the page's edge.
  static bool CheckForArtifact(zqParagraph* paragraph, zqObjList<zqCSO>* unused = nullptr);
  /// Whether the object's region holds more than one paragraph. For a paragraph its parent is asked.
  static bool InCompoundArea(zqCSO* object);
  /// The script's parameter "Allow Right Justified Text".
  bool AllowRightJust();

 private:
  bool m_allowRightJust = false;
  bool m_allowRightJustRead = false;
};
