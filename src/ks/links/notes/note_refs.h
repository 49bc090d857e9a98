#pragma once
#include "ks/links/notes/note_ks.h"
#include "ks/links/words.h"

/// The marks by which a raised run of a line refers to notes, each with its place in the run; none when it
/// refers to nothing. One that is no number is an asterisk or a dagger.
links::Words RaisedMarks(zqTextRun& run, zqTextLine& line, bool& numeric);

/// Whether a raised number is the upper one of a fraction: it stands over a bar, or as in "1/4 cup" another
/// follows the slash.
bool IsNumerator(const zqTextRun& run);

/// "Find Footnote Refs": the raised numbers, and those in square brackets, by which the text refers to notes.
/// A raised one means a footnote when its page has some, else an endnote. "Combine Links" makes a link of
/// each whose note it knows.
class zqfindNoteRefKS : public zqNoteKS {
 public:
  zqfindNoteRefKS(uint32_t onMask, uint32_t exceptMask) : zqNoteKS(onMask, exceptMask) {}
  const char* Name() override { return "Find Footnote Refs"; }

 private:
  bool SearchPage(zqCSO& page) override;
  void CheckFootNotes(zqTextLine& line, const std::vector<zqLink*>& defs);
  void CheckEndNotes(zqTextLine& line);
  bool AddNoteRefData(const char* keeper, zqLinkType type);
};
