#pragma once
#include "ks/text/lines/run_combine.h"

/// Folds neighbouring runs that are drawn alike into one, so that the analysis sees words where the page
/// draws single letters. The compressed run holds its parts; the two sources below put them back.
class zqCompressTextRuns : public zqTextrunCombineKS {
 public:
  zqCompressTextRuns(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Compress Text Runs"; }
  bool Process(zqCSO* page) override;

  /// Whether the second goes on from the first, and nothing but their text tells them apart.
  bool ValidMatch(zqTextRun& first, zqTextRun& second);
};

/// Replaces every compressed run of a page by its parts.
class zqExpandTextRuns : public zqKS {
 public:
  zqExpandTextRuns(uint32_t onMask, uint32_t exceptMask);

 protected:
  bool Expand(zqCSO* page, bool initial);
  bool Done(zqCSO* page, bool initial);

 private:
  bool IsDue(bool initial) const;
};

/// Early, and only on a page with double words, whose copies go back beside single runs.
class zqInitialExpandTextRuns : public zqExpandTextRuns {
 public:
  using zqExpandTextRuns::zqExpandTextRuns;
  const char* Name() override { return "Initial Expand Text Runs"; }
  bool Process(zqCSO* page) override { return Expand(page, true); }
  bool Finalize(zqCSO* page) override { return Done(page, true); }
};

/// Before the page is written.
class zqFinalExpandTextRuns : public zqExpandTextRuns {
 public:
  using zqExpandTextRuns::zqExpandTextRuns;
  const char* Name() override { return "Final Expand Text Runs"; }
  bool Process(zqCSO* page) override { return Expand(page, false); }
  bool Finalize(zqCSO* page) override { return Done(page, false); }
};
