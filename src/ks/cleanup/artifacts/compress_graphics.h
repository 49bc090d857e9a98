#pragma once
#include "ks/cleanup/artifacts/remove_graphics.h"

class zqCmprCSO;

// Drawings come in thousands of pieces, and pictures in strips. For the analysis such pieces are folded into
// one object, and unfolded before the page is written.

/// "Compress Graphics" makes one group of filled shapes that follow and touch each other. The groups last
/// while hidden graphics are removed, until "Initial Expand Graphics".
class zqCompressGraphics : public zqKS {
 public:
  zqCompressGraphics(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Compress Graphics"; }
  bool Process(zqCSO* page) override { return CompressTouching(page); }

  bool CompressTouching(zqCSO* page);

  // For other callers.
  /// Long stacks of nearly equal shapes, as make a colour gradient.
  bool CompressBlends(zqCSO* page);
  /// Many small paths within an inch.
  bool CompressLocals(zqCSO* page);

  /// Whether the object paints an opaque area.
  static bool IsFilled(zqCSO* object);
};

/// The base of the two knowledge sources that take compressed groups apart.
class zqExpandGraphics : public zqKS {
 public:
  zqExpandGraphics(uint32_t onMask, uint32_t exceptMask);
  /// Groups of touching shapes go early. No kind of group is left for the end.
  bool Expand(zqCSO* page, bool initial) { return !initial || ExpandGraphics(page, zqCompressTouch); }
};

class zqInitialExpandGraphics : public zqExpandGraphics {
 public:
  using zqExpandGraphics::zqExpandGraphics;
  const char* Name() override { return "Initial Expand Graphics"; }
  bool Process(zqCSO* page) override { return Expand(page, true); }
};

class zqFinalExpandGraphics : public zqExpandGraphics {
 public:
  using zqExpandGraphics::zqExpandGraphics;
  const char* Name() override { return "Final Expand Graphics"; }
  bool Process(zqCSO* page) override { return Expand(page, false); }
};

/// "Compress Images" makes one image of strips that tile each other. It lasts through the whole analysis.
class zqCompressImages : public zqRemoveGraphics {
 public:
  zqCompressImages(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Compress Images"; }
  bool Process(zqCSO* page) override;
};

/// "Expand Images" puts the strips back. A page is never written with a merged image, which paints nothing.
class zqExpandImages : public zqKS {
 public:
  zqExpandImages(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Expand Images"; }
  bool Process(zqCSO* page) override;
};
