#pragma once
#include "ks/cleanup/artifacts/remove_graphics.h"

/// "Find Decorative Text" makes an artifact of a line of ornaments: a few symbols, or a repeated one, that
/// stand for no character, or a row of one sign in place of a rule.
///
/// On the way it counts the glyphs of each font, and those without a known character, for the report and the
/// warning about unreadable fonts.
class zqDecorativeText : public zqRemoveGraphics {
 public:
  zqDecorativeText(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Decorative Text"; }
  bool Process(zqCSO* line) override;
};

/// "Remove Margin Artifacts" puts what lies at the very edge of the page, or beyond, into a print artifact:
/// crop marks, colour bars, the printer's notes.
class zqMarginArtifacts : public zqRemoveGraphics {
 public:
  zqMarginArtifacts(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Remove Margin Artifacts"; }
  bool Process(zqCSO* page) override;
};

/// "Fix Font Changes" puts runs of nothing but blanks into the layout artifact. Programs leave them wherever
/// the font changes, and they would tie columns together; "Add Word Breaks" puts blanks where they belong.
class zqFixFontChanges : public zqRemoveGraphics {
 public:
  using zqRemoveGraphics::zqRemoveGraphics;
  const char* Name() override { return "Fix Font Changes"; }
  bool Process(zqCSO* page) override;
};

/// "Restore Blanks" puts those back that part two words, in place of new ones: a word that stood between two
/// artifacts would be heard alone. Letters that only draw become artifacts before that.
class zqRestoreBlanks : public zqKS {
 public:
  zqRestoreBlanks(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Restore Blanks"; }
  bool Process(zqCSO* page) override;
};
