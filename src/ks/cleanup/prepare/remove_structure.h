#pragma once
#include "engine/ks.h"

class zqImage;
class zqList;
class zqTextRun;

/// Strips a page of the structure that it came with, so that the analysis begins with bare content in the
/// order in which it is painted. What the new structure must have again is kept aside: links and notes, and
/// the texts that old elements carried. In the document pass it dissolves the pages, whose content then
/// follows each other.
///
/// Pages that were scanned are prepared, too: their picture becomes a background, and the recognised text
/// behind it becomes visible to the analysis. Where a page shows no text, its hidden text is all that there
/// is to read, whatever else is drawn.
///
/// Page keepers, beside those of page_records.h:
///  - "PlacedGraphicDesc", "PlacedGraphicNext": old containers with the description of an image, which stands
///  in them or after them. Each is out of the tree, and has the image's m_origSerial as its scratch number.
///  - "ScanletSuspects": pictures of single words, by the serial number of the run that has the word as text.
///  They are out of the tree until "Clean Up Objects" or "Recover Hidden Objects" puts them back.
/// The lists own their objects: whoever puts one back says zqNotOwned to its element.
///
/// After the document pass the scratch number of an object tells its page, from 1.
class zqRemoveStruct : public zqKS {
 public:
  zqRemoveStruct(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Remove Structure"; }
  bool Process(zqCSO* root) override;

  // The steps. False is a failure; a cancelled step ends early with true.
  bool DetachAnnots(zqCSO* root);
  bool RemoveHiddenAnnots(zqCSO* root);
  /// Text that was stored backwards says so itself from now on, and takes over the attributes of its style
  /// spans.
  bool RemoveTextLineContainers(zqCSO* root);
  bool GetContainerInformation(zqCSO* root);
  bool RemovePageStructure(zqCSO* root);
  /// Puts what follows each other in the page's content side by side.
  bool RestorePageOrder(zqCSO* root);
  bool RemoveDocStructure(zqCSO* root);
  bool RemovePageContainers(zqCSO* root);
  bool RemoveAnnotContainers(zqCSO* root);
  bool ModifyScanletData(zqCSO* root);
  bool ModifyOtherOCRData(zqCSO* root);

 private:
  zqList* PageList(const char* name);
  bool KeepGraphicDescription(zqCSO* container);
  bool RemoveForTables(zqCSO* root);
  /// The recognised text of a scan, and what else a page has to read when it shows no text.
  bool ReadHiddenText(zqCSO& page);
  /// The picture of the whole page, with all its text behind it.
  bool ModifyScanletIpT(zqCSO* root);
  /// Makes a background of the picture, and hidden text visible to the analysis.
  bool ReadBehind(const std::vector<zqCSO*>& picture, const std::vector<zqTextRun*>& text, zqCSO& page);
  /// Visible text, with pictures of the words that were not recognised for sure.
  bool ModifyScanletNormal(zqCSO* root);
  /// A picture too coarse to be read becomes a background.
  bool CheckForLowResImage(zqImage* image, zqArtifact*& artifact);
};
