#pragma once
#include "ks/cleanup/pagination/doc_data.h"

class zqParagraph;

/// "Create Pagination Artifacts" marks every paragraph that was found to be decoration. It keeps its place in
/// the tree, and becomes an artifact when the document is saved; its record goes, so that no later step takes
/// it for a heading, and its neighbours forget the room towards it.
class zqCreateDocArtifacts : public zqDocData {
 public:
  zqCreateDocArtifacts(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Create Pagination Artifacts"; }
  bool Process(zqCSO* document) override;

 private:
  /// Whether the paragraph was marked.
  bool CreateTheArtifacts(zqParagraph& paragraph, const zqPGData& record);
  /// Of a running text that its link keeps from being silent, only the link is heard again.
  bool SilenceAroundLinks(zqParagraph& aside, const zqPGData& record);
  /// A running figure gets a paragraph for that, and stands in it; a table leaves it what it holds. Null when
  /// there is no memory left.
  zqCSO* CreateTheArtifact(zqCSO& figure, const zqDgmData& record);
};

/// "Get Structure from Artifacts" reads an outline from running heads that name the chapter: where their text
/// changes, a section begins. The head that changes least often gives the upper level, the next the lower
/// one.
///
/// The outline is a zqDblList of zqDocStructData, under key 2 of the document keeper "DocStructData".
class zqStructFromArtifacts : public zqDocData {
 public:
  zqStructFromArtifacts(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Get Structure from Artifacts"; }
  bool Process(zqCSO* document) override;
};
