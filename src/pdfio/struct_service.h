#pragma once
#include "host/types.h"

class VylNode;

/// What import and export of page content ask of the structure bridge, which stands above them: classes of
/// attributes, artifacts, and the clocks of a run. The bridge's service object of the run is one.
class VylStructService {
 public:
  virtual ~VylStructService() = default;

  /// The attributes of a class of the document's class map; the null object when there are none yet.
  virtual ObxObj GetClassObj(HostAtom name) = 0;
  /// The same, made when they are missing.
  virtual ObxObj CreateClass(HostAtom name, HostObjDoc document) = 0;
  /// Turns the node's structure element into an artifact with these properties, written as in a content
  /// stream.
  virtual bool StructNodeToArtifact(VylNode* node, const char* properties) = 0;
  // Time between the two counts for the label, when the run keeps time.
  virtual void StartTiming(const char* label) = 0;
  virtual void FinishTiming(const char* label) = 0;
};
