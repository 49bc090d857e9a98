#pragma once
#include "ks/cleanup/artifacts/remove_graphics.h"

/// "Remove Background Graphics" moves into the page's background artifact what lies behind the text: pictures
/// and shades under many words, bands along a side, and boxes that fill the page or one half of it.
///
/// Page keepers:
///  - "Tricky Images": pictures with words in their rectangle but not on them, such as a slanted photo amid
///    text. They are out of the tree until region finding or "Recover Complex Images" takes them back; the
///    key is the confidence of the figure that they get.
///  - "Background Objects": what went into the artifact, by serial number.
class zqRmvBkgdGraphics : public zqRemoveGraphics {
 public:
  zqRmvBkgdGraphics(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Remove Background Graphics"; }
  bool Process(zqCSO* page) override { return FindBackgroundImages(page) && FindFullPageRects(page); }

  bool FindBackgroundImages(zqCSO* page);
  bool FindFullPageRects(zqCSO* page);

 private:
  bool SetAside(zqObjList<zqCSO>& tricky);
  bool MoveToBackground(zqCSO& page, zqObjList<zqCSO>& objects);
};

/// "Recover Complex Images" makes a figure of each tricky image that region finding has left out.
class zqRecoverComplexImages : public zqKS {
 public:
  zqRecoverComplexImages(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Recover Complex Images"; }
  bool Process(zqCSO* page) override;
};

/// "Recover Hidden Objects" ends a search for form fields in a tagged page: what the clean-up had put aside
/// comes back.
class zqRecoverHiddenObjects : public zqKS {
 public:
  zqRecoverHiddenObjects(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Recover Hidden Objects"; }
  bool Process(zqCSO* page) override;
};
