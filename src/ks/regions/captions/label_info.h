#pragma once
#include <cstdint>

#include "foundation/rect.h"
#include "foundation/subclass.h"
#include "foundation/tmpstr.h"

/// Where a caption lies, seen from its figure or table.
enum zqLabelDirection : uint32_t { zqLabelAbove = 0, zqLabelBelow = 1, zqLabelLeft = 2, zqLabelRight = 3 };

/// How a paragraph begins that may be a caption.
struct zqLabelItem {
  int32_t distance = 0;        ///< from the diagram
  zqTmpStr<char> captionWord;  ///< "Figure"
  zqTmpStr<char> labelNumber;  ///< "3.2:"
  zqTmpStr<char> fontName;
};

/// A paragraph that says itself that it is the caption of a figure or table beside it, or a short one that
/// may be. "Parse Labels" appends it to the document keeper "FigTblLabelData", with the index of its page as
/// the key. When all pages are known, "Select Labels" names the items that are captions, and "Modify Labels"
/// uses the list up.
struct zqLabelInfo : zqSubClass {
  static constexpr const char* kKeeper = "FigTblLabelData";
  static constexpr const char* kSelected = "Selected";

  bool saysSo = false;  ///< begins as "Figure 3. The harbour", or goes on with what does
  zqLabelDirection direction = zqLabelAbove;
  zqLabelItem item;
  zqRect diagramRect;
  zqRect captionRect;
};
