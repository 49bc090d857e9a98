#pragma once
#include "engine/ks.h"

/// Makes a figure of a scan that shows a drawing, with the recognised words that name its parts. All else on
/// a scanned page is read from its text, so that the picture of the page is decoration.
///
/// A scan is one picture, whatever it shows: the first drawing with a caption has it. The labels have become
/// paragraphs by now, and the caption is not yet looked for.
class zqShowScannedDrawing : public zqKS {
 public:
  zqShowScannedDrawing(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Show Scanned Drawing"; }
  bool Process(zqCSO* page) override;
};
