#pragma once
#include "ks/cleanup/artifacts/remove_graphics.h"

// What nobody can see is not to be read. Drawings are deleted, unless the script wants them retained; text
// goes into an artifact and is written so that it paints nothing.

/// "Remove Invisible Graphics": what paints nothing, or lies wholly outside its clip. Not on a scanned page,
/// whose text is hidden on purpose.
class zqRmvInvGraphics : public zqRemoveGraphics {
 public:
  zqRmvInvGraphics(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Remove Invisible Graphics"; }
  bool Process(zqCSO* page) override;
};

/// "Remove White Graphics": white on bare paper.
class zqRmvWhiteGraphics : public zqRemoveGraphics {
 public:
  zqRmvWhiteGraphics(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Remove White Graphics"; }
  bool Process(zqCSO* page) override;

 private:
  bool RemoveByPartners(zqCSO& page, bool retain, zqArtifact*& artifact);
  bool RemoveByGrid(zqCSO& page, bool retain, zqArtifact*& artifact);
};

/// "Remove Covered Graphics": what opaque objects, painted later, hide completely. Of a picture they hide in
/// part, the rest stays.
class zqRmvCoveredGraphics : public zqRemoveGraphics {
 public:
  zqRmvCoveredGraphics(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Remove Covered Graphics"; }
  bool Process(zqCSO* page) override;

 private:
  bool IsCoveredByPartners(zqCSO& object);
  bool RemoveByGrid(zqCSO& page, bool retain, zqArtifact*& artifact);
};
