// From the tree that the knowledge sources leave to one that the bridge can write.

#include <algorithm>
#include <utility>
#include <vector>

#include "bridge/kvl_server.h"
#include "engine/actual_texts.h"
#include "engine/struct_data.h"
#include "host/atoms.h"
#include "model/annot.h"
#include "model/artifact.h"
#include "model/diagram.h"
#include "model/image.h"
#include "model/page.h"
#include "model/paragraph.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "model/walk.h"
#include "run/session.h"

namespace {

constexpr const char* kTimer = "Synchronization (structLib)";

// --- Attributes and node kinds

/// Hands what the objects know to the data that the bridge writes, kids before their parents.
///
/// That can move objects. The new neighbour or parent of one that moved is visited again, in a few more
/// sweeps.
class Attributes {
 public:
  Attributes(zqStructData& engine, VylKvlSrv& bridge, bool isPage)
      : m_engine(engine), m_bridge(bridge), m_isPage(isPage) {}

  bool Run(zqCSO* root) {
    if (!SyncMain(root, true)) return false;
    constexpr int sweeps = 17;
    for (int n = 0; n < sweeps && !m_again.empty(); ++n) {
      std::vector<zqCSO*> objects = std::exchange(m_again, {});
      std::sort(objects.begin(), objects.end(),
                [](const zqCSO* a, const zqCSO* b) { return a != b && a->Compare(*b) < 0; });
      objects.erase(std::unique(objects.begin(), objects.end()), objects.end());
      for (zqCSO* object : objects) {
        if (!SyncMain(object, false)) return false;
      }
    }
    return true;
  }

 private:
  /// The setting for inline elements while one object is written: rows and cells have their own.
  class InlineSetting {
   public:
    InlineSetting(zqStructData& engine, const zqCSO& node)
        : m_engine(engine), m_before(engine.GetInlineElements(true)) {
      if (node.IsOfType(zqTypeTableRow | zqTypeTableCell))
        engine.SetInlineElements(true, engine.GetInlineElements(false));
    }
    ~InlineSetting() { m_engine.SetInlineElements(true, m_before); }
    InlineSetting(const InlineSetting&) = delete;
    InlineSetting& operator=(const InlineSetting&) = delete;

   private:
    zqStructData& m_engine;
    const bool m_before;
  };

  bool SyncMain(zqCSO* node, bool recurse) {
    const zqCSO* const before = node->Prev();
    const zqCSO* const parent = node->Parent();
    if (recurse) {
      for (zqCSO *kid = node->FirstKid(), *next = nullptr; kid != nullptr; kid = next) {
        next = kid->Next();
        if (!SyncMain(kid, true)) return false;
      }
    }
    if (node->m_renameType != kHostNoAtom && !m_bridge.StructNodeRename(node, node->m_renameType))
      return false;
    if (m_isPage && node->IsOfType(zqAnyContainer) && node->NumKids() == 0)
      node->m_flags |= VylNodeNeedsPlace;
    if (!node->NeedToSynchronize()) return true;
    {
      const InlineSetting setting(m_engine, *node);
      if (node->IsOfType(zqAnyContainer) && !m_engine.SetContainerData(static_cast<zqContainer*>(node)))
        return false;
      if (!Write(node)) return false;
      if (node->IsOfType(zqAnyContainer)) ChooseKind(static_cast<zqContainer&>(*node));
    }
    if (node->Parent() != parent) {
      if (node->Parent() != nullptr) m_again.push_back(node->Parent());
    } else if (node->Prev() != before && node->Prev() != nullptr) {
      m_again.push_back(node->Prev());
    }
    return true;
  }

  bool Write(zqCSO* node) {
    zqStructData& e = m_engine;
    switch (node->m_type) {
      case zqTypeFigure:
        return (!m_isPage || e.CheckFigureAnnots(static_cast<zqFigure*>(node))) &&
               e.SetPlacementData(static_cast<zqFigure*>(node));
      case zqTypeTable:
        return e.SetInheritableCellData(node) && e.SetPlacementData(static_cast<zqTable*>(node));
      case zqTypeTableRow:
        return e.SetInheritableCellData(node);
      case zqTypeTableCell:
        return e.SetInheritableCellData(node) && e.SetTableCellData(static_cast<zqTableCell*>(node));
      case zqTypeParagraph:
        return e.SetParagraphData(static_cast<zqParagraph*>(node));
      case zqTypeArtifact:
        return e.SetArtifactData(static_cast<zqArtifact*>(node));
      case zqTypeTextLine:
        return e.SetTextLineData(static_cast<zqTextLine*>(node));
      case zqTypeTextRun:
        return e.SetTextRunData(static_cast<zqTextRun*>(node));
      case zqTypeAnnot:
        return e.SetAnnotData(static_cast<zqAnnot*>(node));
      default:
        return true;
    }
  }

  /// Whether a container becomes a structure element or only marks content.
  void ChooseKind(zqContainer& node) const {
    if (node.IsOfType(zqTypeRegion) || node.m_nodeKind == VylNodePlaceholder) return;
    zqTmpStr<char> tag;
    node.TagName(tag);
    if (node.IsOfType(zqTypeArtifact) || tag == "ClipSpan" || IsInlined(node)) {
      node.m_nodeKind = VylNodeInline;
    } else if (node.m_engineMade) {
      node.m_nodeKind = VylNodeStruct;
    }
  }

  bool IsInlined(const zqCSO& node) const {
    if (!m_engine.GetInlineElements(true)) return false;
    for (const zqCSO* up = node.Parent(); up != nullptr; up = up->Parent()) {
      if (up->m_engineMade && !up->IsOfType(zqTypePage | zqTypeRegion | zqTypeArtifact)) return true;
    }
    return false;
  }

  zqStructData& m_engine;
  VylKvlSrv& m_bridge;
  const bool m_isPage;
  std::vector<zqCSO*> m_again;
};

/// Dissolves what only grouped. False where marked content would hold a structure element, or the document's
/// tree marked content.
bool CheckInlining(zqCSO* node, bool allowStructure, bool allowMarkedContent) {
  // An element that has got into an artifact is read by nobody; it need not cost the document.
  if (!allowStructure && node->m_nodeKind == VylNodeStruct && node->IsOfType(zqAnyContainer) &&
      node->GetMy(zqTypeArtifact) != nullptr)
    node->m_nodeKind = VylNodeGrouping;
  switch (node->m_nodeKind) {
    case VylNodeGrouping:
      while (zqCSO* kid = node->LastKid(true)) {
        if (!node->InsertAfter(kid)) return false;
      }
      break;
    case VylNodeInline:
      if (!allowMarkedContent) return false;
      allowStructure = false;
      break;
    case VylNodeStruct:
      if (!allowStructure) return false;
      break;
    default:
      break;
  }
  for (zqCSO *kid = node->FirstKid(true), *next = nullptr; kid != nullptr; kid = next) {
    if (!CheckInlining(kid, allowStructure, allowMarkedContent)) return false;
    next = kid->Next(true);  // the first of the kids that a group has left
    if (kid->m_nodeKind == VylNodeGrouping && !zqCSO::Delete(kid, true)) return false;
  }
  return true;
}

// --- Layers. The scratch word of an object is the number of its layer's membership.

/// The containers that the layers came in have served: what they hold knows its layer, and gets new ones.
void RetireLayerContainers(zqCSO* root) {
  zqTreeWalk walk(root, zqAnyDepth, true);
  while (zqCSO* node = walk.Next()) {
    // Those that were copied from a template count as made here.
    if (node->m_storedRole == SL_Atoms::OC_K && (node->m_nodeKind == VylNodeInline || node->m_engineMade))
      node->m_nodeKind = VylNodeGrouping;
  }
}

/// Takes the memberships off the objects, and moves them as far up as they hold for all kids. An artifact
/// keeps its own: a layer around it and the text beside it would lie in the tag of that text.
void MarkOCElements(zqCSO* node) {
  for (zqCSO* kid = node->FirstKid(true); kid != nullptr; kid = kid->Next(true)) MarkOCElements(kid);
  const uint32_t id = node->m_ocId;
  node->SetOptionalContent(nullptr, true);
  if (node->IsOfType(zqAnyLeaf)) node->SetTempUnsLong(id);
  const zqCSO* const first = node->FirstKid(true);
  if (node->m_nodeKind == VylNodeStruct || node->IsOfType(zqTypeArtifact) || first == nullptr ||
      first->TempUnsLong() == 0)
    return;
  const uint32_t common = first->TempUnsLong();
  for (const zqCSO* kid = first; kid != nullptr; kid = kid->Next(true)) {
    if (kid->TempUnsLong() != common) return;
  }
  for (zqCSO* kid = node->FirstKid(true); kid != nullptr; kid = kid->Next(true)) kid->SetTempUnsLong(0);
  node->SetTempUnsLong(common);
}

/// Moves a membership down again where there is only one kid.
void SetSingletonOC(zqCSO* root) {
  zqTreeWalk walk(root, zqAnyDepth, true);
  for (zqCSO* node = root; node != nullptr; node = walk.Next()) {
    if (node->TempUnsLong() == 0 || node->NumKids(true) != 1) continue;
    node->FirstKid(true)->SetTempUnsLong(node->TempUnsLong());
    node->SetTempUnsLong(0);
  }
}

/// Puts neighbours of one layer into a container that has its membership.
bool CreateOCContainer(zqCSO* parent, uint32_t id, zqCSO* const* kids, size_t count) {
  const zqPageWindow* const window = parent->m_window;
  if (window == nullptr) return false;
  const HostOCMD membership = window->GetOCMD(id);
  const bool on = window->GetOCOn(id);
  zqCSO* const first = kids[0];
  if (count == 1 && (first->IsOfType(zqTypeFormXObj) ||
                     (first->IsOfType(zqTypeImage) && static_cast<zqImage*>(first)->m_external))) {
    return first->SetOptionalContent(membership, on);
  }
  auto made = std::make_unique<zqContainer>("OC", zqTypeContainer, true);
  made->m_nodeKind = VylNodeInline;
  made->m_storedRole = SL_Atoms::OC_K;
  made->SetOptionalContent(membership, on);
  made->SetConfidence(100, "OC Creator");
  if (!first->InsertBefore(made.get())) return false;
  zqContainer* const container = made.release();
  zqRect bounds;
  for (size_t i = 0; i < count; ++i) {
    if (!container->Append(kids[i])) return false;
    bounds.Enclose(kids[i]->m_visRect);
  }
  container->SetRect(bounds, zqPathBoth);
  return true;
}

bool CreateOCContainers(zqCSO* node) {
  std::vector<zqCSO*> kids;
  for (zqCSO* kid = node->FirstKid(true); kid != nullptr; kid = kid->Next(true)) kids.push_back(kid);
  for (zqCSO* kid : kids) {
    if (!CreateOCContainers(kid)) return false;
  }
  // An image or form that names its layer itself needs no container, but joins one that it stands amid. What
  // comes after it and its like decides, so it is looked for from the end.
  std::vector<uint32_t> ids(kids.size());
  uint32_t after = 0;
  for (size_t i = kids.size(); i-- > 0;) {
    const uint32_t id = kids[i]->TempUnsLong();
    const zqCSO* const next = i + 1 < kids.size() ? kids[i + 1] : nullptr;
    if (next == nullptr || !next->m_ocFromObject || next->TempUnsLong() != id)
      after = next != nullptr ? next->TempUnsLong() : 0;
    const bool amid = i > 0 && kids[i - 1]->TempUnsLong() == id && after == id;
    ids[i] = kids[i]->m_ocFromObject && !amid ? 0 : id;
  }
  for (size_t begin = 0, end = 0; begin < kids.size(); begin = end) {
    while (end < kids.size() && ids[end] == ids[begin]) ++end;
    if (ids[begin] != 0 && !CreateOCContainer(node, ids[begin], &kids[begin], end - begin)) return false;
  }
  return true;
}

bool SyncFinal(zqCSO* root, bool isPage) {
  root->SetTempBool(false, 0, true);
  const bool layered = root->CheckOptionalContent(false);
  if (layered) RetireLayerContainers(root);
  if (!CheckInlining(root, true, isPage)) return false;
  if (!layered) return true;
  root->SetTempUnsLong(0, true);
  MarkOCElements(root);
  SetSingletonOC(root);
  return CreateOCContainers(root);
}

}  // namespace

bool zqStructData::Synchronize(zqCSO* root, char* error, const char* label) {
  if (m_bridge == nullptr) return SetError(error, errCode("IDS_ERR_SYNC_OBJECT"), label);
  SetInlineElements(true, Parameter("Use Inline Elems") != 0);
  SetInlineElements(false, Parameter("Use Inline Table Elems") != 0);
  m_bridge->StartTiming(kTimer);
  bool written = false, finished = false;
  const bool noHostError = HostGuarded([&] {
    auto* const page = root->IsOfType(zqTypePage) ? static_cast<zqPage*>(root) : nullptr;
    if (page != nullptr && !TellActualTextsByGlyphs(*page, *this)) return;
    if (page != nullptr) AddBlanksToActualTexts(*page);
    written = Attributes(*this, *m_bridge, label != nullptr).Run(root) &&
              (page == nullptr || RestoreActualTexts(*page, *this));
    finished = SyncFinal(root, label != nullptr);
  });
  m_bridge->FinishTiming(kTimer);
  return (noHostError && written && finished) || SetError(error, errCode("IDS_ERR_SYNC_OBJECT"), label);
}
