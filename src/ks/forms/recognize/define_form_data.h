#pragma once
#include "engine/ks.h"

class zqFormPage;

/// The base of the sources that work on the form page which "Gather Form Data" has left. They decide by
/// zqFormObject::m_permitted what the form writer may write or move, within the rectangle or the one
/// annotation that the caller has asked for.
class zqDefineFormData : public zqKS {
 public:
  zqDefineFormData(uint32_t on, uint32_t except);

 protected:
  static void SetPermissions(zqFormPage& formPage, bool permitted);
  bool Recognize(zqFormPage& formPage, bool createFields);
  /// Takes the permission from what the caller has not asked for. In a tagged document the fields that are
  /// left get their places in the structure; and when the caller has asked for everything, so do the old
  /// ones.
  bool Conclude(zqCSO& page, zqFormPage& formPage, bool allowId);
};

/// "Recognize Form Data" finds the fields of a printed form. Only new ones are permitted afterwards.
class zqRecognizeFormData : public zqDefineFormData {
 public:
  using zqDefineFormData::zqDefineFormData;
  const char* Name() override { return "Recognize Form Data"; }
  bool Process(zqCSO* page) override;
};

/// "Group Form Data" groups the fields that the page has with their cells and labels, and makes none.
class zqGroupFormData : public zqDefineFormData {
 public:
  using zqDefineFormData::zqDefineFormData;
  const char* Name() override { return "Group Form Data"; }
  bool Process(zqCSO* page) override;
};

/// "Order Form Data" puts them into reading order.
class zqOrderFormData : public zqDefineFormData {
 public:
  using zqDefineFormData::zqDefineFormData;
  const char* Name() override { return "Order Form Data"; }
  bool Process(zqCSO* page) override;
};
