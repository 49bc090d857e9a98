#pragma once
#include "engine/ks.h"

/// Vowel signs, points and tone marks are often runs of their own, over or under their letters, where they
/// would break up words and lines. Those that Indic and right-to-left scripts draw next to their letters get
/// a place there. So are the accents of typesetters without accented letters: these letters take them over.
/// High quotation marks that were drawn low come into the line of the word that they open.
/// This takes the others out of the tree; a page keeper owns them until the source below puts them back.
class zqRemoveDiacriticalMarks : public zqKS {
 public:
  zqRemoveDiacriticalMarks(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Remove Diacritical Marks"; }
  bool Process(zqCSO* page) override;
};

/// Puts each mark after the run with its letter, and an accent over a sign that cannot take it before that.
/// What only is drawn, and what stands by no text, goes into an artifact at the end of the page.
class zqRestoreDiacriticalMarks : public zqKS {
 public:
  zqRestoreDiacriticalMarks(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Restore Diacritical Marks"; }
  bool Process(zqCSO* page) override;
};
