#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "foundation/rect.h"
#include "foundation/tmpstr.h"
#include "host/types.h"
#include "run/callbacks.h"

class zqFormPage;
class zqList;

/// Kinds of form objects that the engine tells apart.
enum zqFormTypeMask : uint32_t {
  zqFormAnyText = 0x7F0000,
  zqFormSignature = 0x400000,
  zqFormAnyButton = 0xF000000,
  zqFormRadioButton = 0xC000000,
  zqFormAnyField = 0x7F7F0000,
};

/// A form object as the engine reports it and ties it into the structure.
struct zqFormObjectInfo {
  uint32_t type = 0;  ///< its kind, one bit
  std::string typeName;
  std::string shape;   ///< of an enclosure; empty for others
  bool isNew = false;  ///< found by this run
  int32_t confidence = 0;
  zqTmpStr<wchar_t> name;
  zqRect rect;
  int32_t widget = 0;  ///< object number of the widget that the writer made of it, 0 for none
};

/// How the fields of a page are to be written.
struct zqFormWriting {
  bool orderOnly = false;  ///< only puts the page's fields in order
  zqAnnotationProc made = nullptr;
  void* data = nullptr;
  zqList* names = nullptr;  ///< names that are taken: key the object number, name in UTF-8
  int32_t fontType = 4;
};

/// What the engine needs of form recognition: a look at the objects of a form page, and the writer that turns
/// them into fields. Null until recognition provides it; runs over form fields then say that they cannot.
struct zqFormSupport {
  std::vector<zqFormObjectInfo> (*objects)(const zqFormPage& page);
  bool (*write)(zqFormPage& page, HostPage hostPage, const zqFormWriting& how);

  static inline const zqFormSupport* current = nullptr;
};
