#pragma once
#include "ks/text/lines/run_combine.h"
#include "model/cso_types.h"

/// Makes the first text lines of a page out of loose runs. A line is a stretch of runs that follow each other
/// in the page's content, each close to the one before; what is interrupted there is joined later, by merging
/// lines.
///
/// First it settles which way text runs that was drawn one character at a time: vertical text often comes in
/// a horizontal font.
class zqTextlineFinderKS : public zqTextrunCombineKS {
 public:
  zqTextlineFinderKS(uint32_t onMask, uint32_t exceptMask);
  bool Process(zqCSO* page) override;

  // The steps of Process.
  /// Text whose sense is still open gets the usual one, unless the page has text that runs the other way.
  bool CheckVertWrtModes(zqCSO* page);
  /// Turns the single characters of a font when they line up better the other way.
  bool CheckWritingModes(zqCSO* page);
  bool CombineRuns(zqCSO* page);
  /// Whether a recogniser wrote a blank between two words of a line. In a scan these are as wide as the
  /// printer made them, and as exact as it was read.
  bool IsRecognisedBlank(zqTextRun& before, zqTextRun& word);
  /// Whether a word stands as far from the one before as the others of its line, which was spread to fill its
  /// measure. Without tall letters it seems to be too far away.
  bool IsSpreadWord(zqTextRun& before, zqTextRun& word, int32_t gap);

  /// The other way to try for a single character; false for longer runs, and for modes without another way.
  static bool GetTestWritingMode(zqTextRun& run, zqWritingMode& mode);
  /// Turns a run, and moves its baseline; false when it cannot be turned, or was only settled.
  static bool ModifyWritingMode(zqTextRun& run);
  /// Puts the runs into a new line, sorted along it, and empties the list.
  static bool CreateTextLine(zqObjList<zqCSO>& runs);
};

/// The line finder for documents.
class zqStdTLFinderKS : public zqTextlineFinderKS {
 public:
  zqStdTLFinderKS(uint32_t onMask, uint32_t exceptMask) : zqTextlineFinderKS(onMask, exceptMask) {
    m_anyFontKey = true;
  }
  const char* Name() override { return "Find Standard Textlines"; }
};

/// The line finder for forms, where a change of font separates a label from the text beside it.
class zqFormTLFinderKS : public zqTextlineFinderKS {
 public:
  using zqTextlineFinderKS::zqTextlineFinderKS;
  const char* Name() override { return "Find Form Textlines"; }
};
