/*
 * Joins neighbouring paragraphs that are to become artifacts, and turns each group into one
 * artifact with its property list. MergeArtifacts collects the paragraphs and hands them in order
 * to CheckMergeArtifact, which carries the open group and its state from call to call. A last call
 * without a paragraph closes the group still open.
 */
#include <memory>
#include <vector>

#include "host/atoms.h"
#include "model/page.h"
#include "model/paragraph.h"
#include "model/walk.h"
#include "pdfio/cso_attr.h"
#include "pdfio/fixed.h"
#include "pdfio/struct_service.h"
#include "run/quor_utils.h"

using namespace SL_Atoms;

namespace {

/// Keeps a running head apart from a running foot. Those of vertical text lie at the sides of the page.
/// Slanted text is never joined.
bool CanLieAt(uint32_t edges, zqOrientation orientation) {
  switch (orientation) {
    case zqOrientUpright:
    case zqOrient180:
      return edges != (zqDirTop | zqDirBottom);
    case zqOrientCCW:
    case zqOrientCW:
      return edges != (zqDirLeft | zqDirRight);
    default:
      return false;
  }
}

// The edges of both are put together for the test: top with top can join, top with bottom cannot.
bool Joins(const zqConvertArtifact& state, const zqConvertArtifact& next) {
  return state.orientation == next.orientation && state.writingMode == next.writingMode &&
         state.kind == next.kind && state.page == next.page &&
         CanLieAt(state.edges | next.edges, state.orientation);
}

}  // namespace

bool zqCSOAttr::MergeArtifacts(zqDoc* document) {
  // The groups move paragraphs about, so the walk comes first. What an artifact holds goes with it.
  std::vector<zqParagraph*> paragraphs;
  zqTreeWalk walk(document);
  for (zqCSO* object = walk.Next(); object != nullptr;) {
    bool goIn = !object->IsOfType(zqAnyDiagram | zqTypeArtifact);
    if (object->IsOfType(zqTypeParagraph)) {
      paragraphs.push_back(static_cast<zqParagraph*>(object));
      // A paragraph that becomes an artifact is not entered, so paragraphs inside it are not
      // converted a second time.
      goIn = paragraphs.back()->m_convertArtifact == nullptr;
    }
    object = walk.Next(goIn);
  }
  zqContainer* group = nullptr;
  zqConvertArtifact state;
  zqParagraph* previous = nullptr;
  for (zqParagraph* const paragraph : paragraphs) {
    if (!CheckMergeArtifact(paragraph, previous, group, state)) return false;
    previous = paragraph;
  }
  return CheckMergeArtifact(nullptr, previous, group, state);
}

bool zqCSOAttr::CheckMergeArtifact(zqParagraph* current, zqParagraph* previous, zqContainer*& group,
                                   zqConvertArtifact& state) {
  const auto convert = [&] {
    if (group == nullptr) return true;
    // Must come before GetArtifactString, which converts the box into the coordinates of this
    // page.
    SetPageAspects(state.page, true);
    zqTmpStr<char> properties;
    GetArtifactString(state, properties);
    bool done = false;
    HostGuarded([&] { done = m_service != nullptr && m_service->StructNodeToArtifact(group, properties); });
    if (done) group = nullptr;
    return done;
  };

  const zqConvertArtifact* const next = current != nullptr ? current->m_convertArtifact.get() : nullptr;
  if (next == nullptr) return convert();
  // Neighbours are told by the place that the paragraphs had before they were moved.
  current->SetTempPtr(current->Next());
  if (group != nullptr && previous != nullptr && previous->TempPtr() == current && Joins(state, *next)) {
    // The group keeps the edges that its members share: top and left joined with top leaves top.
    // The box grows to hold them all.
    state.edges &= next->edges;
    state.rect.Enclose(next->rect);
    return group->Append(current);
  }

  auto made = std::make_unique<zqContainer>("ArtifactSpan", zqTypeContainer, true);
  if (!current->InsertBefore(made.get())) return false;
  // Ownership is given up only once the tree has taken the container; until then a failure deletes
  // it.
  zqContainer* const span = made.release();
  span->m_storedRole = ArtifactSpan_K;
  span->m_mappedRole = Span_K;
  // The group before is closed while state still describes it; the next line overwrites that.
  if (!convert()) return false;
  state = *next;
  group = span;
  return group->Append(current);
}

void zqCSOAttr::GetArtifactString(const zqConvertArtifact& artifact, zqTmpStr<char>& out) const {
  const HostRect r = CSCtoPDF(artifact.rect);
  out += "/BBox [";
  out += ZQFixedWhole(r.left);
  out += " ";
  out += ZQFixedWhole(r.bottom);
  out += " ";
  out += ZQFixedWhole(r.right);
  out += " ";
  out += ZQFixedWhole(r.top);
  out += "]";

  // Indexed by the kind, so the order must match the enumeration. The empty first place is kept
  // from use by the test below.
  constexpr const char* kinds[] = {nullptr, "Pagination", "Layout", "Page", "Background"};
  if (artifact.kind > zqArtNone && artifact.kind <= zqArtBackground) {
    out += " /Type /";
    out += kinds[artifact.kind];
  }
  const uint32_t sides = ShownSides(artifact.edges, artifact.rect);
  if (sides == 0) return;
  constexpr const char* edges[] = {"/Top", "/Bottom", "/Left", "/Right"};
  // Holds the key and bracket for the first edge and a space for later ones: top and left give
  // "/Attached [/Top /Left]".
  const char* before = " /Attached [";
  for (size_t i = 0; i < std::size(edges); ++i) {
    if ((sides >> i & 1) == 0) continue;
    out += before;
    out += edges[i];
    before = " ";
  }
  out += "]";
}
