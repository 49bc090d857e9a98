#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "model/cso.h"
#include "model/layout_data.h"

/// How sure a knowledge source was that a container is of a kind.
struct zqConfidence {
  zqCSOType type = zqTypeOwn;
  uint32_t serial = 0;  ///< grows with every setting in the run
  uint16_t value = 0;   ///< 0 to 100
  std::string source;   ///< who set it
};

/// Whatever groups other objects: a plain container, and the base of paragraphs, figures, tables, regions,
/// artifacts and the parts of a form.
///
/// A container comes with the document's structure, or a knowledge source makes one and moves objects into
/// it. It carries the tag under which the bridge writes it, the texts and attributes that go with the tag,
/// and how sure the analysis is of it. One that ends up empty is cleaned away, unless it came to stay.
class zqContainer : public zqCSO, public virtual zqModifiableData {
 public:
  /// created: the engine made it, in this pass; containers from the document pass false.
  zqContainer(const char* tag, zqCSOType type, bool created);
  zqContainer(const zqContainer& other);
  ~zqContainer() override;
  zqContainer& operator=(const zqContainer& other);

  bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) override;
  bool GetDocString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t width, bool textOnly) override;
  void GetTextString(zqTmpStr<char>& text) const override;
  void AppendTextString(zqTmpStr<char>& text) const override;
  void GetUnicodeString(zqTmpStr<wchar_t>& text) const override;
  void AppendUnicodeString(zqTmpStr<wchar_t>& text) const override;
  bool NeedToSynchronize() const override { return WasModified(); }
  const char* Nickname() const override { return "Container"; }
  bool TagName(zqTmpStr<char>& text) const override;
  bool AllowedKids(uint32_t typeMask) const override { return typeMask > zqAnyRoot; }
  bool IsWhite(uint8_t threshold, bool all) const override;
  void CalculateRect(bool deep) override;
  void SetWritingMode(zqWritingMode mode, bool modified) override;
  /// Reports a change of container data on every call, and marks the container when modified.
  void SetModified(bool modified) override;

  /// The tag as the structure gets it.
  virtual const char* GetTag() { return m_tag; }
  /// The confidence for a kind, zqTypeOwn for the container's own; combined weighs it with the parent's.
  virtual uint16_t GetConfidence(bool combined, zqCSOType type) const;

  void SetConfidence(uint16_t value, const char* source, zqCSOType type = zqTypeOwn);
  /// Rounded down to 85, 70, 55, 40, 20 or 0.
  uint16_t GetConfidenceNearest(bool combined, zqCSOType type) const;
  /// The record of a kind, null when nobody has set it.
  const zqConfidence* GetConfElem(zqCSOType type) const;
  const char* GetConfidKS(zqCSOType type) const;
  uint32_t GetConfidID(zqCSOType type) const;
  void SetFormConfidence(uint16_t value) { m_formConfidence = value; }
  /// Whether form recognition is at least this sure; out, if given, receives how sure it is.
  bool IsAForm(uint16_t threshold, uint16_t* out = nullptr) const;

  void SetDirectKey(zqDirectKey key, const wchar_t* text, bool modified);
  /// Empty for no such key.
  const zqTmpStr<wchar_t>& GetDirectKey(zqDirectKey key) const;
  /// The live text; a shared empty one for no such key.
  zqTmpStr<wchar_t>& EditDirectKey(zqDirectKey key);
  bool HasDirectKey(zqDirectKey key) const;  ///< zqKeyAny asks for all of them
  // The language as UTF-8; false when there is none.
  bool GetLangStr(zqTmpStr<char>& text) const;
  void SetLangStr(const zqTmpStr<char>& text, bool modified);

  void SetListNumberingType(zqListNumberingType type, bool modified);
  void SetListNumberingIndex(int32_t index, bool modified);

  // Text columns: n widths, and the gaps between them. grow adds the columns that are missing.
  int32_t NumColumns() const { return static_cast<int32_t>(m_columns.Get().size()); }
  bool SetNumColumns(int32_t n);
  bool ColumnWidth(int32_t i, int32_t& out) const;
  bool SetColumnWidth(int32_t i, int32_t value, bool grow);
  bool ColumnGap(int32_t i, int32_t& out) const;
  bool SetColumnGap(int32_t i, int32_t value, bool grow);
  void FreeColumnData();

  /// The visible rectangle, with all parts of the parent's area that it touches: where the text could flow.
  void GetThreadRect(zqRect& rect);
  /// The next visual line of text: text lines that stand side by side count as one. cursor null begins, and
  /// is null again after the last.
  bool GetNextTextLineRect(zqCSO*& cursor, zqRect& rect);
  /// The spread is the root of the summed squared deviations; it grows with n.
  static bool GetAvgSD(int32_t n, double sum, double sumOfSquares, double& mean, double& spread);
  /// How the visual lines are aligned, and where they begin and end. centred goes in true to allow centring,
  /// and comes out true when the lines share a centre.
  bool GetAlignment(zqAlign& align, bool& centred, bool allowJustify, bool allowEnd, float& start, float& end,
                    float& firstIndent, float& lineAdvance);
  /// The number of the page that this container is the root of, 0 for any other container.
  int32_t IsPage() const;

  zqTmpStr<char> m_tag;
  zqDecoration m_decoration = zqDecorNone;
  int32_t m_glyphOrient = -1;  ///< quarter turns of the glyphs in vertical text, -1 unset
  float m_lineHeight = 0;
  float m_baselineShift = 0;
  uint16_t m_formConfidence = 0;
  uint16_t m_area = 0;  ///< the layout area that the container belongs to, from 1; 0 none
  zqListNumberingType m_listNumbering = zqNumberNone;
  int32_t m_listFirstIndex = 1;

 private:
  struct Column {
    int32_t width = 0;
    int32_t gap = 0;  ///< to the next column
  };
  std::vector<zqConfidence> m_confidences;
  zqOnDemand<std::vector<Column>> m_columns;
  zqOnDemand<std::array<zqOnDemand<zqTmpStr<wchar_t>>, zqNumDirectKeys>> m_directKeys;
};
