#pragma once
#include <map>

#include "model/cso.h"

/// The root of one page's content. The bridge makes it when it loads the page, every pass of the analysis
/// starts from it, and it goes when the page is saved or given up.
class zqPage : public zqCSO {
 public:
  explicit zqPage(bool created);
  zqPage(const zqPage& other);
  zqPage& operator=(const zqPage& other) = default;

  bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) override;
  void GetTextString(zqTmpStr<char>& text) const override;
  void AppendTextString(zqTmpStr<char>& text) const override;
  void GetUnicodeString(zqTmpStr<wchar_t>& text) const override;
  void AppendUnicodeString(zqTmpStr<wchar_t>& text) const override;
  const char* Nickname() const override { return "Page"; }
  bool IsOptionalContentEnabled() const override { return true; }
  bool IsOptionalContentModifiable() const override { return true; }
  bool AllowedKids(uint32_t typeMask) const override { return (typeMask & ~zqAnyRoot) != 0; }

  bool m_tagged = false;          ///< the page had structure when it was loaded
  bool m_runsCompressed = false;  ///< neighbouring text runs are merged at the moment

  /// What marked content said of the text runs in it when the page was loaded.
  struct ActualText {
    int32_t firstRun;
    zqTmpStr<wchar_t> text;
    bool isRead = false;     ///< the runs say it, too, as their letters were found to be other signs
    bool isDrawing = false;  ///< the runs are no text: their letters draw something
  };
  std::map<int32_t, ActualText> m_actualTexts;  ///< by the last run; runs are known by their m_origSerial

  /// What is heard before a run and behind it that nobody typed: brackets, which a bar spares, and an
  /// underscore that is drawn as a line.
  struct Untyped {
    int32_t bracketsBefore = 0, bracketsBehind = 0;
    bool underscore = false;
  };
  std::map<uint32_t, Untyped> m_untyped;  ///< by the m_serial of the run
};

/// The root of the tree that the document pass works on: the structure of all pages, without their content.
class zqDoc : public zqCSO {
 public:
  explicit zqDoc(bool created);
  zqDoc(const zqDoc& other);
  zqDoc& operator=(const zqDoc& other) = default;

  bool GetDebugString(zqTmpStr<char>&, zqTmpStr<wchar_t>&, int32_t, bool) override { return false; }
  const char* Nickname() const override { return "Doc"; }
  bool IsOptionalContentEnabled() const override { return true; }
  bool IsOptionalContentModifiable() const override { return true; }
  bool AllowedKids(uint32_t typeMask) const override { return (typeMask & ~zqAnyRoot) != 0; }
};
