#pragma once
#include <string>
#include <vector>

#include "engine/ks.h"
#include "ks/forms/recognize/field_count.h"
#include "model/forms/form_line.h"
#include "model/forms/form_page.h"

struct zqFontData;

/// "Gather Form Data" makes the form page on which all other form sources work, and leaves it in its keeper:
/// the page's texts, its ruling lines and small boxes, drawn or typed, and the fields that it has already.
/// Text lines are cut where a typed line or box begins or ends.
///
/// With the script's parameter "Form Field IO" 1 the form page is read from a file beside the document
/// instead, and with 2 it is also written there.
class zqGatherFormData : public zqKS, private zqFormFieldCount {
 public:
  zqGatherFormData(uint32_t on, uint32_t except);
  const char* Name() override { return "Gather Form Data"; }
  bool Process(zqCSO* page) override;

  /// Whether the run looks for fields at all.
  static bool IsWanted(const zqKS& source);
  /// Of the current page; null when it has none.
  static zqFormPage* FormPage() {
    return static_cast<zqFormPage*>(GetGlobalKeeper(zqKeeperPage, kFormObjectsKeeper));
  }

 private:
  void GetTextLines(zqCSO& page);
  void CreateText(zqTextLine& piece, const zqFontData& font);
  void CreateLine(zqTextLine& piece, zqLineType type, std::vector<zqOrthLine*>& typed);
  void CreateEnclosure(zqTextLine& piece, zqBoxShape shape);
  void GetLines(zqCSO& page);
  void GetAnnots(zqCSO& page);

  zqOrthLine& AddLine(const zqRect& rect, zqLineType type, zqFormColor color);
  void AddEnclosure(const zqRect& rect, zqBoxShape shape, int32_t thickness, zqFormColor color);
  /// Empty when the document has no file.
  std::string FormFileName() const;
  static bool MySpyProc(zqFormObject* object, void* source);

  zqFormPage* m_formPage = nullptr;  // the keeper's
  int32_t m_lineCount = 0;
};
