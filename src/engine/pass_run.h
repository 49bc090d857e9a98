#pragma once
#include <cstdint>

#include "engine/script.h"

class zqCSO;
template <class T>
class zqObjList;
template <>
class zqObjList<zqCSO>;

/// Runs a pass of the script over a page or the document: its groups and knowledge sources in order, each
/// group on the objects that its line selects. The engine derives from it for progress, timing and messages.
class zqPassRun {
 public:
  virtual ~zqPassRun() = default;

  /// False when a knowledge source failed or the run was stopped. Then, as after success, the results that
  /// live as long as a pass are gone, and objects are no longer new, except after the initial passes: the
  /// interactive pass that follows them works on what they made.
  bool RunPass(zqScriptFGD_tag& group, zqKSPassType pass, zqCSO& root);
  bool RunRef(const zqScriptRef_tag& ref, zqCSO& root, zqObjList<zqCSO>& objects);

 protected:
  /// Whether the line asks for new objects of kinds of which none were made.
  static bool NothingNew(const zqScriptRef_tag& ref);
  /// Before a knowledge source runs; false stops the run.
  virtual bool Starting(zqKS& source) { return true; }
  virtual void Ended(zqKS& source) {}
  /// What went wrong is in the source's GetError.
  virtual void Failed(zqKS& source) {}
  /// The script names something that does not exist.
  virtual void BadScript() {}
};
