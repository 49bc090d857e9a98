#pragma once
#include "engine/ks.h"

class zqParagraph;

/// How a large first letter stands to its line.
enum zqCapType : int32_t {
  zqCapDrop = 0,    ///< their tops meet
  zqCapMid = 1,     ///< their middles
  zqCapRaised = 2,  ///< their baselines
};

/// Finds the large letter that a paragraph begins with, inside a line or as a line of its own, and puts it
/// before its word: a dropped one in a figure that is read as the letter, others in the line, where they do
/// not count for its height. Then it joins the paragraphs that the letter's indent has cut apart.
///
/// The three kinds run one after another. Bit 0 of the scratch word marks the lines that one of them has
/// settled, and the paragraphs in which the present one has found a capital.
class zqInitCapKS : public zqKS {
 public:
  zqInitCapKS(uint32_t onMask, uint32_t exceptMask, zqCapType capType);
  bool ShouldProcess(zqCSO* region) override;
  bool Process(zqCSO* region) override;

 protected:
  virtual bool CheckWrap(zqCSO* region);

 private:
  void SetFlags(zqCSO* region) const;
  bool CheckTextLine(zqTextLine* line) const;
  /// The capital is all from the first run up to that of the text.
  bool CheckAcrossLine(zqTextRun* first, zqTextRun* text) const;
  /// Looks for capitals that are lines of their own.
  bool CheckFontSizes(zqCSO* region) const;
  /// The line that a capital begins; null when it is none.
  zqTextLine* FindLineOf(zqTextLine& capital, const std::vector<zqTextLine*>& lines) const;
  bool JoinCapital(zqTextLine& capital, zqTextLine& text) const;
  static bool CheckReorder(zqCSO* region);

  bool Continues(zqParagraph& first, zqParagraph& second) const;
  static float CalculateLeading(zqParagraph& a, zqParagraph& b);
  static bool CheckSpacing(zqParagraph& a, zqParagraph& b);

  zqCapType m_capType;
};

class zqDropCapKS : public zqInitCapKS {
 public:
  zqDropCapKS(uint32_t onMask, uint32_t exceptMask) : zqInitCapKS(onMask, exceptMask, zqCapDrop) {}
  const char* Name() override { return "Find Drop Caps"; }
};

class zqMidCapKS : public zqInitCapKS {
 public:
  zqMidCapKS(uint32_t onMask, uint32_t exceptMask) : zqInitCapKS(onMask, exceptMask, zqCapMid) {}
  const char* Name() override { return "Find Mid Caps"; }
};

class zqRaisedCapKS : public zqInitCapKS {
 public:
  zqRaisedCapKS(uint32_t onMask, uint32_t exceptMask) : zqInitCapKS(onMask, exceptMask, zqCapRaised) {}
  const char* Name() override { return "Find Raised Caps"; }

 protected:
  /// No line stands in for it.
  bool CheckWrap(zqCSO*) override { return true; }
};
