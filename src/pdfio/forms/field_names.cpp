/*
 * Collects the names that fields already have and derives new ones that differ from them. Both
 * collecting functions and the namer work on a zqList, which has to hold the old names before the
 * first new one is made. A new name goes into the list at once, so the next field is compared with
 * it too. Names are built as wide text but compared as UTF-8.
 */
#include "pdfio/forms/field_names.h"

#include "foundation/list.h"
#include "host/object_read.h"
#include "model/forms/form_object.h"
#include "pdfio/field_chain.h"
#include "pdfio/forms/object_maker.h"
#include "pdfio/pdf_base.h"

namespace {

std::string AsUTF8(const zqTmpStr<wchar_t>& text) {
  zqTmpStr<char> bytes;
  UnicodeToUTF8Str(text, bytes);
  return std::string(bytes);
}

std::string OwnName(ObxObj field) {
  zqTmpStr<wchar_t> name;
  zqPDFBase::UniStringValue(zqObjectMaker::GetDictObj(field, "T"), name);
  return AsUTF8(name);
}

bool Enter(zqList& names, ObxObj field, const std::string& name) {
  return names.Add(static_cast<uint32_t>(HostObjGetID(field)), name.c_str(), nullptr, zqNotOwned);
}

zqTmpStr<wchar_t> RootOfName(zqNamedFormObject& object) {
  if (object.m_wname.length() == 0) object.SetName(L"field");
  if (object.m_wdesc.length() == 0) object.SetDescription(object.m_wname);
  zqTmpStr<wchar_t> root = object.m_wdesc;
  root.Remove(L".");  // a point would make the rest the name of a kid
  // Trailing spaces and punctuation go: "Total: " leaves "Total". If nothing is left, or
  // PDFDocEncoding cannot hold the rest, the object's own name serves instead.
  while (root.length() > 0 && !root.CharIsOfType(root.length() - 1, zqCharDigit | zqCharUpper | zqCharLower))
    root.DeleteChar(root.length() - 1);
  zqTmpStr<char> bytes;
  return root.length() > 0 && zqObjectMaker::ToPDFDocEnc(root, bytes) ? root : object.m_wname;
}

}  // namespace

bool EnterWidgetNames(zqList& names, ObxObj annots) {
  const HostAtom widget = HostAtomFromString("Widget");
  for (int32_t i = 0, count = hostArrayLength(annots); i < count; ++i) {
    const ObxObj annot = HostArrayGet(annots, i);
    if (!hostIs(annot, kHostDict) || hostName(zqObjectMaker::GetDictObj(annot, "Subtype")) != widget)
      continue;
    std::string name;
    for (const ObxObj field : FieldChain(annot)) {
      const std::string part = OwnName(field);
      // A point goes only between two parts that are not empty, so "a", "" and "b" give "a.b".
      name += (name.empty() || part.empty() ? "" : ".") + part;
    }
    if (!Enter(names, annot, name)) return false;
  }
  return true;
}

bool EnterTopFieldNames(zqList& names, HostObjDoc document) {
  const ObxObj form = zqObjectMaker::GetDictObj(HostObjDocGetRoot(document), "AcroForm");
  // No form means no names to collect, which is success.
  if (!hostIs(form, kHostDict)) return true;
  const ObxObj fields = zqObjectMaker::GetDictObj(form, "Fields");
  for (int32_t i = 0, count = hostArrayLength(fields); i < count; ++i) {
    const ObxObj field = HostArrayGet(fields, i);
    if (hostIs(field, kHostDict) && !Enter(names, field, OwnName(field))) return false;
  }
  return true;
}

zqTmpStr<wchar_t> zqFieldNamer::UniqueFieldName(ObxObj dict, zqNamedFormObject& object) {
  const std::wstring root(RootOfName(object));
  // The count of a root outlives the call, so a third "Total" starts its search at "Total_3" and
  // does not try the earlier ones again. A new root starts at 0, and the first try, 1, is the bare
  // root.
  int32_t& count = m_lastCount[root];
  zqTmpStr<wchar_t> name;
  do {
    name = (++count == 1 ? root : root + L"_" + std::to_wstring(count)).c_str();
  } while (m_names.Find(AsUTF8(name).c_str()) != nullptr);
  Enter(m_names, dict, AsUTF8(name));
  return name;
}
