#pragma once
#include "ks/links/notes/note_ks.h"

/// "Find Footnote Defs": the lines that open a footnote in the lowest third of a page, or else the entries of
/// a page of endnotes. "Combine Links" leads their marks to them, and makes a "Note" of each footnote.
class zqfindNoteDefKS : public zqNoteKS {
 public:
  zqfindNoteDefKS(uint32_t onMask, uint32_t exceptMask) : zqNoteKS(onMask, exceptMask) {}
  const char* Name() override { return "Find Footnote Defs"; }

 private:
  bool SearchPage(zqCSO& page) override;
  void CheckFootNotes(zqCSO& page, bool contentsPage);
  bool IsNumberOfNote(const zqTmpStr<char>& mark);
  void CheckEndNotes(zqCSO& page);
  bool IsEndNotePage() const;
  int32_t CountRows(zqCSO& page) const;

  int32_t m_lineCount = 0;
};
