// What "Remove Structure" does with pages that came from a scanner.

#include <algorithm>
#include <vector>

#include "foundation/list.h"
#include "ks/cleanup/artifacts/page_artifacts.h"
#include "ks/cleanup/prepare/remove_structure.h"
#include "ks/common/tree_tools.h"
#include "model/artifact.h"
#include "model/image.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "model/text_run.h"
#include "run/keeper_names.h"
#include "run/session.h"

namespace {

constexpr uint32_t kAllEdges = zqDirTop | zqDirBottom | zqDirLeft | zqDirRight;

/// For the analysis only: the page shows the text as before.
void MakeVisible(zqTextRun& run) {
  run.m_fillColor.SetGray(0);
  run.m_visible = true;
}

/// The clip of a scanned page may be as small as a word, and says nothing about what belongs to the page.
void IgnoreClip(zqCSO& object) {
  object.SetRect(*object.GetRect(zqPathOwn), zqPathVisible);
  object.SetOutline(*object.GetOutline(zqPathOwn), zqPathVisible);
}

std::vector<zqImage*> ImagesOutsideArtifacts(zqCSO& root) {
  return zqCollect<zqImage>(root, zqTypeImage, zqTypeArtifact);
}

}  // namespace

bool zqRemoveStruct::ModifyScanletData(zqCSO* root) {
  if (m_session == nullptr) return SetError(zqStatusNoObject);
  if ((m_session->m_process.m_status & zqStateScanned) == 0 || root->NumKids() == 1) return true;
  uint32_t visible = 0, invisible = 0;
  zqObjBag_It<zqCSO> runs(*root, zqTypeTextRun);
  while (const zqCSO* run = runs++) ++(run->IsVisible() ? visible : invisible);
  if (visible == 0) return invisible == 0 || ModifyScanletIpT(root, true);
  zqArtifact* coarse = nullptr;
  return CheckForLowResImage(static_cast<zqImage*>(root->FirstDescendentOfType(zqTypeImage)), coarse) &&
         (invisible == 0 || ModifyScanletNormal(root));
}

bool zqRemoveStruct::ModifyOtherOCRData(zqCSO* root) {
  if (m_session == nullptr) return SetError(zqStatusNoObject);
  if ((m_session->m_process.m_status & zqStateScanned) != 0) return true;
  // A picture, in strips or layers maybe, and hidden text; whatever else is painted makes it another page.
  std::vector<zqCSO*> images;
  bool text = false;
  for (zqCSO* kid = root->FirstKid(); kid != nullptr; kid = kid->Next()) {
    if (kid->IsOfType(zqTypeImage)) {
      images.push_back(kid);
    } else if (kid->IsOfType(zqTypeTextRun) && !kid->IsVisible()) {
      text = true;
    } else if (!kid->IsOfType(zqTypeAnnot)) {
      return true;
    }
  }
  if (images.empty() || !text) return true;
  for (auto image = images.rbegin(); image != images.rend(); ++image) {
    if (!root->Prepend(*image)) return false;
  }
  return ModifyScanletIpT(root, false);
}

bool zqRemoveStruct::ModifyScanletIpT(zqCSO* root, bool testResolution) {
  std::vector<zqImage*> images = ImagesOutsideArtifacts(*root);
  if (images.empty()) return true;
  zqArtifact* background = nullptr;
  if (testResolution && !CheckForLowResImage(images.front(), background)) return false;
  if (background != nullptr) images.erase(images.begin());

  // Some scanners put an image of a single sample beside the picture.
  const auto dots = std::stable_partition(images.begin(), images.end(), [](const zqImage* image) {
    return image->m_width != 1 || image->m_height != 1;
  });
  std::for_each(dots, images.end(), [](zqImage* image) { IgnoreClip(*image); });
  images.erase(dots, images.end());
  if (!images.empty()) {
    background = zqPlace(zqNewArtifact(zqArtBackground), *images.front(), &zqCSO::InsertBefore);
    if (background == nullptr) return false;
    background->m_edges = kAllEdges;
    SetConfidence(*background, 100);
    for (zqImage* image : images) {
      if (!background->Append(image)) return false;
    }
    background->CalculateBounds(false, zqDefaultShift);
  }

  zqObjBag_It<zqCSO> paths(*root, zqAnyPath);
  while (zqCSO* path = paths++) IgnoreClip(*path);
  zqObjBag_It<zqCSO> runs(*root, zqTypeTextRun);
  while (zqCSO* run = runs++) MakeVisible(static_cast<zqTextRun&>(*run));
  return background == nullptr || SetKeeper(zqKeeperPage, kScanletImageKeeper, background, zqNotOwned);
}

bool zqRemoveStruct::ModifyScanletNormal(zqCSO* root) {
  constexpr uint16_t kTaken = 0;  // a bit of an image's scratch word
  zqList* suspects = PageList(kScanletSuspectsKeeper);
  if (suspects == nullptr) return false;

  std::vector<zqCSO*> objects;
  zqObjBag_It<zqCSO> walk(*root, zqTypeTextRun | zqTypeImage);
  while (zqCSO* object = walk++) {
    object->SetTempBool(false, kTaken);
    objects.push_back(object);
  }
  for (size_t i = 1; i < objects.size(); ++i) {
    zqCSO* run = objects[i];
    if (!run->IsOfType(zqTypeTextRun) || run->IsVisible()) continue;
    zqCSO* patch = nullptr;
    uint64_t most = 0;
    for (zqCSO* near : {objects[i - 1], i + 1 < objects.size() ? objects[i + 1] : nullptr}) {
      if (near == nullptr || !near->IsOfType(zqTypeImage) || near->TempBool(kTaken)) continue;
      const uint64_t area = run->m_visRect.CommonArea(near->m_visRect);
      if (area <= most) continue;
      most = area;
      patch = near;
    }
    if (patch == nullptr) continue;
    patch->SetTempBool(true, kTaken);
    MakeVisible(static_cast<zqTextRun&>(*run));
    if (!patch->Remove()) return false;
    if (!suspects->Append(run->m_serial, nullptr, patch, zqOwned)) return SetError(zqStatusNoMemory);
  }
  return true;
}

bool zqRemoveStruct::CheckForLowResImage(zqImage* image, zqArtifact*& artifact) {
  if (image == nullptr || image->m_shading) return true;
  constexpr int32_t kCoarse = 32;  // units to a sample
  const int32_t x = image->m_visRect.Width() / std::max(image->m_width, 1);
  const int32_t y = image->m_visRect.Height() / std::max(image->m_height, 1);
  if (std::min(x, y) <= kCoarse) return true;
  artifact = CreateArtifact(*image, zqArtBackground, false);
  if (artifact == nullptr) return false;
  artifact->m_edges = kAllEdges;
  artifact->SetModified(true);
  return true;
}
