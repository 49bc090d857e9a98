#include "model/artifact.h"

#include "model/describe.h"

zqArtifact::zqArtifact(const char* tag, bool created) : zqContainer(tag, zqTypeArtifact, created) {}

std::unique_ptr<zqArtifact> zqNewArtifact(zqArtType kind) {
  auto artifact = std::make_unique<zqArtifact>();
  artifact->m_kind = kind;
  artifact->SetModified(true);
  return artifact;
}

void zqArtifact::TypeName(zqTmpStr<char>& out, zqArtType kind) const {
  switch (kind == zqArtOwn ? m_kind : kind) {
    case zqArtPagination:
      out = "Pagination";
      break;
    case zqArtLayout:
      out = "Layout";
      break;
    case zqArtPrint:
      out = "Print";
      break;
    case zqArtBackground:
      out = "Background";
      break;
    default:
      out = "Unknown";
  }
}

bool zqArtifact::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  if (textOnly) return true;
  zqTmpStr<char> kind;
  TypeName(kind, zqArtOwn);
  const std::string edges = m_kind == zqArtPagination ? "A: [" + zqEdgeLetters(m_edges) + "]   " : "";
  zqDescribe(text, wide, "<%s> %s   Cf:%d   T:%s   %s%s\r\n", GetSerialNumberString().c_str(), Nickname(),
             GetConfidence(false, zqTypeOwn), static_cast<const char*>(kind), edges.c_str(),
             GetRectString().c_str());
  return true;
}
