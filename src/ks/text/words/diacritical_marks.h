#pragma once
#include "engine/ks.h"

/// Indic and Thai pages often draw vowel signs and tone marks as runs of their own, over or under their
/// letters, where they would break up words and lines; so do Latin pages with some accents. This takes such
/// runs out of the tree; a page keeper owns them until the source below puts them back.
class zqRemoveDiacriticalMarks : public zqKS {
 public:
  zqRemoveDiacriticalMarks(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Remove Diacritical Marks"; }
  bool Process(zqCSO* page) override;
};

/// Puts each mark after the run with its letter, and each accent before it. One that stands by no text goes
/// into an artifact at the end of the page.
class zqRestoreDiacriticalMarks : public zqKS {
 public:
  zqRestoreDiacriticalMarks(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Restore Diacritical Marks"; }
  bool Process(zqCSO* page) override;
};
