#pragma once
#include "host/atoms.h"

/// The names that the shell itself looks up. RegisterShellAtoms fills them, once.
namespace TGW_Atoms {

inline NameAtom QuorForm_K{"AcroForm"};
inline NameAtom AF_K{"AddFormFieldsToTags"};
inline NameAtom FF_K{"FindsFormFields"};
inline NameAtom Fields_K{"Fields"};
inline NameAtom Font_K{"Font"};
inline NameAtom Kids_K{"Kids"};
inline NameAtom Parent_K{"Parent"};
inline NameAtom RecognitionReport_K{"RecognitionReport"};
inline NameAtom Resources_K{"Resources"};
inline NameAtom S_K{"S"};
inline NameAtom Tabs_K{"Tabs"};
inline NameAtom TGW_K{"Tagwright"};
inline NameAtom XObject_K{"XObject"};

}  // namespace TGW_Atoms

inline void RegisterShellAtoms() { VylQXAtomsInit(); }
