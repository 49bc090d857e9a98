#pragma once
#include "ks/forms/recognize/define_form_data.h"

/// "Tag Form Fields" gives each field of a tagged page that has no tag yet a "Form" element of its own, where
/// a listener expects it: in its table's cell, and there or elsewhere beside its label, else beside the
/// nearest text. The description is read with it. It works on the page's own structure, so that must be whole
/// again.
///
/// The widget of an old field moves into the element. That of a new one follows when it has been written
/// (zqFormField::m_element).
class zqTagFormFields : public zqDefineFormData {
 public:
  using zqDefineFormData::zqDefineFormData;
  const char* Name() override { return "Tag Form Fields"; }
  bool Process(zqCSO* page) override;
};
