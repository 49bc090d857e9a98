#pragma once
#include "engine/ks.h"

class zqFigure;
class zqImage;
class zqParagraph;

/// "Clean Up Objects" brings a page whose layout is known into the shape that the bridge writes. List items
/// get a label and a title, artifacts are gathered by kind, figures are flattened and get their captions,
/// objects that overlap are put into the order in which they were painted, annotations get their elements,
/// and text lines give way to spans. What "Remove Structure" set aside comes back.
///
/// After it the page has no text lines any more; a paragraph remembers how many it had.
class zqCleanUpObjects : public zqKS {
 public:
  zqCleanUpObjects(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Clean Up Objects"; }
  bool Process(zqCSO* page) override;

  // The steps, in their order. False is a failure. Some do nothing in runs over a table or a form.
  bool DoListItems(zqCSO* page);
  /// What a table holds beside its rows, its rules and shades, becomes an artifact.
  bool CleanUpTables(zqCSO* page);
  /// A dropped capital goes back into its word, and what is drawn behind it becomes an artifact: as a figure
  /// it would be read apart from its word.
  bool CleanUpInitialCapitals(zqCSO* page);
  /// Blanks that were drawn by themselves, and set aside for the analysis, go back between their words. An
  /// added one is needed there no more, and nothing of another kind stands between the words.
  bool PutBlanksBack(zqCSO* page);
  /// One artifact of each kind at the front of the page, and one for running feet at its end. A page of
  /// nothing but artifacts is a picture.
  bool CleanUpArtifacts(zqCSO* page);
  /// The drawings that "Read Drawn Signs" has read as letters come back, each as a figure with its name.
  bool PutSignsBack(zqCSO* page);
  bool CleanUpFigures(zqCSO* page);
  bool CleanUpCaptions(zqCSO* page);
  bool EnsureZOrder(zqCSO* page);
  bool CleanUpBounds(zqCSO* page);
  bool CleanUpAnnotations(zqCSO* page);
  /// Shifts the rectangles of all links by the same distance, to where they cover most text.
  bool CleanUpLinkAnnots(zqCSO* page);
  bool CleanUpTextLines(zqCSO* page);
  /// What somebody has typed onto the page is heard where it stands, as an answer behind its name.
  bool PutTypedTextsBack(zqCSO* page);
  /// Images get their old descriptions back.
  bool CleanUpImages(zqCSO* page);
  /// The text behind the picture of a scanned page is hidden again.
  bool CleanUpScanletIpT(zqCSO* page);
  /// The picture of a word that was not recognised for sure becomes a figure, named after the word.
  bool CleanUpScanletNormal(zqCSO* page);
  bool ReadBulletsAsText(zqCSO* page);
  /// No group is left by now: "Initial Expand Graphics" has taken them apart.
  static bool ExpandGraphicGroups(zqCSO*) { return true; }

  /// Leaves a figure with its leaves only, in the order in which they were painted.
  static bool OrderBySerialNum(zqCSO* figure);
  /// Gathers neighbouring runs that are stored backwards, and in a paragraph also those of one style.
  bool CreateTextSpans(zqCSO& root, uint32_t except = 0);
  /// The room that a run needs which is higher than the rest of its line; 0 for any other.
  static float GetLineHeight(zqCSO* line, zqCSO* run);

 private:
  struct ArtifactGroup;
  /// Whether the run is about one table, or about one form, and not about the page.
  bool IsTableRun() const;
  bool IsTableOrFormRun() const;
  /// Whether the order in which the page was painted is this source's business.
  bool KeepsZOrder() const;
  /// Tells the bridge when it can write the tree as it stands.
  void NoteZOrder(zqCSO& page) const;

  bool ShapeListItem(zqParagraph& item, bool farEast);
  zqContainer* WrapSurely(zqCSO& object, const char* tag);
  bool MakePageFigure(zqCSO& page, zqFigure& figure, ArtifactGroup& group);
  bool MergeArtifacts(zqCSO& page, ArtifactGroup& group);
  bool Silence(zqCSO& page, zqFigure& figure);
  /// Names a small drawing that stands for a word; false for any other.
  bool NameSign(zqCSO& page, zqFigure& figure);
  bool ReplaceByPicture(zqTextRun& word, zqImage& picture);
  /// The pictures of words that have found no other place go into an artifact: they are all that shows.
  bool KeepWordPictures(zqCSO& page);
};
