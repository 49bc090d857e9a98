#pragma once
#include "engine/ks.h"

struct zqRect;

/// "Check Difficulty" decides early whether a page is too hard for the analysis: its fonts tell no usable
/// sizes, or it has too many graphics, or their outlines take too long. With such fonts it becomes one
/// figure. Else each of its drawings is folded into one image, and the page is as easy as any.
///
/// With too many rules and boxes as well, all that goes into one artifact and the text is analysed alone. The
/// document keeper "DifficultPages" lists such a page, by index and with its name, for the report and the
/// warning at the end.
///
/// With the parameter "Difficulty Testing" it only measures, and writes a line of statistics for each page.
class zqCheckDifficulty : public zqKS {
 public:
  zqCheckDifficulty(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Check Difficulty"; }
  bool Process(zqCSO* page) override;

  /// Whether most runs have no width of a space, or letters of absurd proportions.
  static bool HasBogusFonts(zqCSO* page);
  // When testing, these measure all and answer false.
  bool HasTooManyObjects(zqCSO* page, bool testing, int32_t& complexCount, int32_t& totalCount);
  bool DrawTakesTooLong(zqCSO* page, bool testing, double& seconds);
  void WriteStats(int32_t complexCount, int32_t totalCount, double seconds);

  // With an area, only what lies wholly in it is moved.
  bool CreateFigure(zqCSO* page, const zqRect* area);
  bool CreateGraphic(zqCSO* page, const zqRect* area);

 private:
  /// The caller wants speed: the limits are a quarter, and a difficult page is not analysed at all.
  bool IsStrict() const;
  int32_t Limit(const char* parameter, int32_t usual) const;
  /// Takes the drawings out of the graphics, each as one picture. The page is easy then, unless there are too
  /// many rules and boxes as well; they only stay among the graphics in that case.
  bool PutDrawingsTogether(zqCSO& page, std::vector<zqCSO*>& graphics, bool& easy);
  bool Fill(zqContainer& container, const std::vector<zqCSO*>& objects);
  bool NoteDifficultPage();
};
