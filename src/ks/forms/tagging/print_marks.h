#pragma once
#include "engine/ks.h"
#include "foundation/complex.h"

// What becomes, in the tags, of the lines and boxes that a form has printed.

/// "Extract Form Artifacts" wraps runs that only type a fill-in line into a span that is read as one blank.
class zqExtractFormArtifacts : public zqKS {
 public:
  zqExtractFormArtifacts(uint32_t on, uint32_t except);
  const char* Name() override { return "Extract Form Artifacts"; }
  bool Process(zqCSO* page) override;
};

/// "Find PrintField Forms" tags a form that stays a printed one: the drawings of each field that lies in a
/// form's area go into a "Form" container beside its label, and the keeper "PrintFields" says what kind of
/// field that shows. It works only when the script's parameter "Find Print Field Annots" is 1.
class zqFindPrintFieldForms : public zqKS {
 public:
  zqFindPrintFieldForms(uint32_t on, uint32_t except);
  const char* Name() override { return "Find PrintField Forms"; }
  bool Initialize(zqCSO* page) override;
  bool Process(zqCSO* page) override;

 private:
  bool IsWanted() const;

  zqComplex m_forms;  ///< the areas of the page that are forms
};
