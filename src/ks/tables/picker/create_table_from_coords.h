#pragma once
#include "engine/ks.h"

class zqTable;
struct zqRect;

/// "Create Table from Coords" makes one table, without rows, of what a caller has picked: the ruled table at
/// a point or in a rectangle, or else the block of text there.
///
/// Where the page is the engine's own copy, all other content is deleted. A page that the user will see again
/// keeps it; when nothing is found there, the source fails, so that the page stays as it was.
class zqCreateTableFromCoords : public zqKS {
 public:
  zqCreateTableFromCoords(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Create Table from Coords"; }
  bool Process(zqCSO* page) override;

 private:
  bool PageIsOwnCopy() const;
  /// table stays null when nothing lies in the rectangle.
  bool ConvertRectToTable(zqCSO& page, const zqRect& rect, zqTable*& table, bool deleteOutside);
};
