#pragma once
#include <memory>

#include "model/container.h"

/// Content of the page that is none of the document: running heads, page numbers, rules, crop marks,
/// backgrounds. Knowledge sources move such content into an artifact; the bridge writes it outside the
/// structure.
class zqArtifact : public zqContainer {
 public:
  explicit zqArtifact(const char* tag = "Artifact", bool created = true);

  bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) override;
  const char* Nickname() const override { return "Artifact"; }
  bool AllowedKids(uint32_t typeMask) const override {
    return (typeMask & (zqTypeTextLine | zqAnyLeaf)) != 0;
  }
  void TypeName(zqTmpStr<char>& out, zqArtType kind) const;

  zqArtType m_kind = zqArtNone;
  uint32_t m_edges = 0;  ///< the page edges that a pagination artifact lies at, a mask of zqDirection
};

/// An artifact that hangs in no tree yet.
std::unique_ptr<zqArtifact> zqNewArtifact(zqArtType kind);
