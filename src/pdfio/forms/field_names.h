#pragma once
#include <cstdint>
#include <map>
#include <string>

#include "foundation/tmpstr.h"
#include "host/types.h"

class zqList;
class zqNamedFormObject;

// Two fields of one name share one value, so every new field needs a name of its own. The names that are
// taken stand in a list by name, in UTF-8, each with the number of its object as the key. Host errors pass to
// the caller's frame.

/// Enters the names of the widgets among a page's annotations, a widget's own part first.
bool EnterWidgetNames(zqList& names, ObxObj annots);
/// Enters those at the top of the document's field tree, where new fields go.
bool EnterTopFieldNames(zqList& names, HostObjDoc document);

/// Names the new fields of one page.
class zqFieldNamer {
 public:
  explicit zqFieldNamer(zqList& names) : m_names(names) {}

  /// Made of the description, with "_2", "_3" when that is taken, and entered in the list. An object without
  /// a description is given its own name.
  zqTmpStr<wchar_t> UniqueFieldName(ObxObj dict, zqNamedFormObject& object);

 private:
  zqList& m_names;
  std::map<std::wstring, int32_t> m_lastCount;  // by root
};
