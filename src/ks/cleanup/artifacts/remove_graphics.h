#pragma once
#include <unordered_set>
#include <vector>

#include "engine/ks.h"

class zqComplex;
struct zqRect;
template <class T>
class zqObjBag_It;

/// The base of the knowledge sources that take out of a page what would only disturb its analysis: what
/// nobody can see, backgrounds, ornaments, line numbers. Most of it goes into an artifact at the front of the
/// page, so that it is still painted, and no longer read.
///
/// A subclass runs once for each layer and may create artifacts, unless its constructor says otherwise.
class zqRemoveGraphics : public zqKS {
 public:
  zqRemoveGraphics(uint32_t onMask, uint32_t exceptMask);

  /// Moves the objects into the artifact of that kind at the front of the page, which is made when there is
  /// none. With followZOrder the drawings that lie under them go along, and join the list.
  bool CreatePageArtifacts(zqCSO* page, zqObjList<zqCSO>& objects, zqArtType kind, bool followZOrder);

  /// Takes from the iterator the next run of filled objects that tile one another edge to edge, such as the
  /// strips of one picture. The direction is the side on which the run begins, none for a single object.
  /// coveredOnly passes over objects on which nothing is painted. False when no object is left.
  static bool GetImagesRect(zqObjBag_It<zqCSO>& objects, zqRect& rect, zqComplex& area, zqObjList<zqCSO>& run,
                            zqDirection& direction, bool coveredOnly);
  /// False for a rectangle or parallelogram that is only stroked.
  static bool IsFilledObject(zqCSO* object);

 protected:
  /// What leaves ink on the page.
  static constexpr uint32_t kPainted = zqTypeTextRun | zqAnyDrawing;

  /// A parameter of the script; false when it is not set.
  bool IsSet(const char* parameter) const;
  /// The runs of lines that are seen in part, though all of these objects go. Programs paint a line as a
  /// whole, in words or in letters, and half a sentence is worse than a whole one.
  static std::unordered_set<const zqCSO*> LinesPartlySeen(zqCSO& page, const std::vector<zqCSO*>& unseen);
  /// For every object of a long loop, which counts them from 1; asks only now and then. When the user has
  /// cancelled, the error is set and the loop ends with true.
  bool IsCancelled(uint32_t count);

 private:
  bool AddWhatLiesUnder(zqCSO& page, zqObjList<zqCSO>& objects);
};

/// The base of the knowledge sources that put all objects of some kinds aside.
class zqRmvSpecificGraphics : public zqRemoveGraphics {
 public:
  zqRmvSpecificGraphics(uint32_t onMask, uint32_t exceptMask);

  /// Into the page's layout artifact. Of text lines it takes only stamps: large text at a slant.
  bool RemoveDefinedGraphics(zqCSO* page, uint32_t types);
};

/// "Remove Form Graphics": what is drawn on a form is its layout, once the ruling lines have been noted.
class zqRmvFormGraphics : public zqRmvSpecificGraphics {
 public:
  using zqRmvSpecificGraphics::zqRmvSpecificGraphics;
  const char* Name() override { return "Remove Form Graphics"; }
  bool Process(zqCSO* page) override { return RemoveDefinedGraphics(page, zqTypeTextLine | zqAnyDrawing); }
};
