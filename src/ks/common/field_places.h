#pragma once
#include <cstdint>
#include <map>
#include <vector>

#include "foundation/rect.h"

class zqCSO;
class zqEdges;
class zqTextRun;

// Which text a form field is read with. A listener hears the field in the order of the tags, so its element
// belongs beside the text that tells what to fill in.

/// How a text stands to a field, as it is read.
struct zqFieldText {
  bool follows = true;   ///< the field comes behind the text
  int64_t distance = 0;  ///< weighed by how likely a text on this side means the field
  bool apart = false;    ///< it stands neither in the field's row nor above or below it
};
/// A button has its text rather behind it, and all others have it in front of them.
zqFieldText RelationToField(const zqEdges& edges, const zqRect& text, const zqRect& field, bool button);

/// The likeliest of these runs to be read with the field; null when there is none.
zqTextRun* TextOfField(const std::vector<zqTextRun*>& runs, const zqRect& field, bool button,
                       bool* follows = nullptr);

/// The runs below root that a listener is told of.
std::vector<zqTextRun*> ReadRuns(zqCSO& root);

/// The object beside which a field of this run can stand: the run with the blanks behind it, or the outermost
/// object around it that can hold no field.
zqCSO* PlaceBeside(zqCSO& run, bool follows);

/// Gives the elements of a page's fields their places, one after the other in the order of the fields.
class zqFieldPlaces {
 public:
  /// Hangs the element in beside a run. Fields that follow the same text keep their order.
  bool AddBeside(zqTextRun& run, bool follows, zqCSO& element);
  /// The same beside the likeliest of these runs. False, and nothing done, when there is none.
  bool AddToText(const std::vector<zqTextRun*>& runs, const zqRect& field, bool button, zqCSO& element);

 private:
  std::map<const zqCSO*, zqCSO*> m_last;  ///< of the elements that follow an object
};
