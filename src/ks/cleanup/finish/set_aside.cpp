// "Clean Up Objects": what "Remove Structure" set aside comes back.

#include <string>
#include <unordered_map>

#include "foundation/list.h"
#include "ks/cleanup/artifacts/page_artifacts.h"
#include "ks/cleanup/finish/clean_up_objects.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/diagram.h"
#include "model/image.h"
#include "model/obj_list.h"
#include "model/text_run.h"
#include "run/keeper_names.h"

namespace {

/// By the serial number that they were loaded with; of the pieces of a cut the first.
using BySerial = std::unordered_map<int32_t, zqCSO*>;

/// A merged image stands for its strips.
BySerial ImagesOf(const zqCSO& page) {
  BySerial images;
  for (zqCSO* image : zqCollectAll(page, zqTypeImage)) {
    // emplace never overwrites, so a later image with the same serial number does not take the
    // place of the first one collected.
    images.emplace(image->m_origSerial, image);
    if (const auto& pieces = static_cast<zqImage*>(image)->m_pieces) {
      for (auto it = pieces->initIterator(); const zqCSO* piece = it++;)
        images.emplace(piece->m_origSerial, image);
    }
  }
  return images;
}

/// What is said for the picture of a word.
std::wstring NameOf(const zqTextRun& word) {
  std::wstring text(View(WideTextOf(word)));
  if (text.ends_with(L' ')) text.pop_back();
  // The space has to go first, or it would hide the hyphen behind it: "inter- " becomes "inter-",
  // then "inter", and ends as "inter" with U+00AD.
  if (word.m_softHyphen) {
    if (text.ends_with(L'-')) text.pop_back();
    text += L'\u00AD';
  }
  return text;
}

}  // namespace

bool zqCleanUpObjects::CleanUpImages(zqCSO* page) {
  if (IsTableRun()) return true;
  // Enclosing descriptions go first. Where an image has one of both lists, the second is then put
  // before the image inside the first, and not outside it.
  for (const bool encloses : {true, false}) {
    const zqList* const descriptions =
        FindKeeperList(*this, zqKeeperPage, encloses ? kPlacedGraphicDescKeeper : kPlacedGraphicNextKeeper);
    if (descriptions == nullptr) continue;
    const BySerial images = ImagesOf(*page);
    for (zqListElement* e = descriptions->Head(); e != nullptr; e = e->Next()) {
      auto* const description = static_cast<zqContainer*>(e->Private());
      const auto found = images.find(description->TempLong());
      // A description whose image is gone stays in the list, which keeps owning it.
      if (found == images.end()) continue;
      zqCSO* const image = found->second;
      // An artifact can hold no structure element.
      if (description->m_nodeKind == VylNodeStruct && image->GetMy(zqTypeArtifact) != nullptr) continue;
      if (!image->InsertBefore(description)) return false;
      // From here on the tree holds the description. The list gives it up before Append can fail,
      // so that it never has two owners.
      e->Private(description, zqNotOwned);
      if (encloses && !description->Append(image)) return false;
    }
  }
  return true;
}

bool zqCleanUpObjects::CleanUpScanletIpT(zqCSO* page) {
  if (IsTableOrFormRun()) return true;
  // This can only hide: a run that was invisible before stays so, recognised or not.
  for (zqTextRun* run : zqRunsOf(*page)) run->m_visible = run->m_visible && !run->m_recognised;
  return true;
}

// Pairs each picture in the list with the word of its serial number. A picture without such a word
// stays in the list, from which KeepWordPictures puts the rest into a layout artifact.
bool zqCleanUpObjects::CleanUpScanletNormal(zqCSO* page) {
  zqList* const pictures = FindKeeperList(*this, zqKeeperPage, kScanletSuspectsKeeper);
  if (IsTableOrFormRun() || pictures == nullptr) return true;
  BySerial words;
  for (zqTextRun* run : zqRunsOf(*page)) {
    // A compressed run holds other words as well.
    if (run->m_compressed == nullptr) words.emplace(run->m_origSerial, run);
  }
  for (zqListElement *e = pictures->Head(), *next = nullptr; e != nullptr; e = next) {
    // Taken now, since e may be deleted below.
    next = e->Next();
    // Taking the word out of the map lets it serve one picture only, and leaves no pointer there
    // to a run that ReplaceByPicture deletes.
    const auto word = words.extract(static_cast<int32_t>(e->Numeric()));
    if (word.empty()) continue;
    auto* const picture = static_cast<zqImage*>(e->Private());
    const bool replaced = ReplaceByPicture(static_cast<zqTextRun&>(*word.mapped()), *picture);
    // The parent tells whether the tree took the picture, even when the replacement failed
    // halfway. Ownership must be given up before the element is deleted.
    if (picture->Parent() != nullptr) e->Private(picture, zqNotOwned);
    pictures->Delete(e);
    if (!replaced) return false;
  }
  return true;
}

// Within an artifact the word stays, hidden, behind its picture, without a figure or a name.
// Elsewhere a figure takes its place, and the word is deleted last because it marks the place and
// supplies the name.
bool zqCleanUpObjects::ReplaceByPicture(zqTextRun& word, zqImage& picture) {
  word.m_visible = false;
  if (word.GetMy(zqTypeArtifact) != nullptr) return word.InsertBefore(&picture);
  zqFigure* const figure = zqPlace(std::make_unique<zqFigure>(), word, &zqCSO::InsertAfter);
  if (figure == nullptr || !figure->Append(&picture)) return false;
  SetConfidence(*figure, 100);
  figure->SetPlacement(zqPlaceInline, true);
  figure->SetRect(picture.m_visRect, zqPathBoth);
  // Not as replacement text: not every viewer passes that on to the screen reader.
  figure->SetDirectKey(zqKeyAlternateText, NameOf(word).c_str(), true);
  return zqCSO::Delete(&word, true);
}

/// Drawn bullets are figures up to here. A reader would hear of a picture at each item.
bool zqCleanUpObjects::ReadBulletsAsText(zqCSO* page) {
  if (IsTableOrFormRun()) return true;
  for (zqCSO* object : zqCollectAll(*page, zqTypeFigure)) {
    auto& figure = static_cast<zqFigure&>(*object);
    if (!figure.HasDirectKey(zqKeyActualText) || figure.GetMy(zqTypeParagraph | zqTypeTableCell) == nullptr)
      continue;
    zqContainer* const span = zqPlace(zqNewContainer("Span"), figure, &zqCSO::InsertBefore);
    if (span == nullptr) return false;
    SetConfidence(*span, 100);
    span->SetDirectKey(zqKeyActualText, figure.GetDirectKey(zqKeyActualText), true);
    PlaceContainer(*span, figure.m_visRect);
    // The figure may go only when its content is in the span and its text has been copied.
    if (!zqMoveKids(figure, *span) || !zqCSO::Delete(&figure, false)) return false;
  }
  return true;
}

bool zqCleanUpObjects::KeepWordPictures(zqCSO& page) {
  zqList* const pictures = FindKeeperList(*this, zqKeeperPage, kScanletSuspectsKeeper);
  // Leaving early here avoids asking for an artifact that would have nothing to hold.
  if (pictures == nullptr || pictures->GetCount() == 0) return true;
  zqArtifact* const artifact = zqLeadingArtifact(page, zqArtLayout);
  if (artifact == nullptr || !zqPutBackAll(*pictures, *artifact)) return false;
  artifact->CalculateBounds(false, zqDefaultShift);
  return true;
}
