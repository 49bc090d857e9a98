#include "host/doc_model.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <stdexcept>

#include "headless/document/objects.h"
#include "headless/document/trees.h"
#include "headless/files.h"
#include "headless/viewer/viewer.h"

// Documents and pages, annotations, actions, destinations.

namespace headless {

namespace {

QPDFObjectHandle nameOf(HostAtom name) { return QPDFObjectHandle::newName(keyOf(name)); }

/// Copies as much of the text as fits, cut between two characters; answers its length.
std::int32_t copyOut(const std::string& text, char* buffer, std::int32_t size) {
  if (buffer == nullptr || size <= 0) return 0;
  std::size_t length = std::min(text.size(), static_cast<std::size_t>(size) - 1);
  if (length < text.size())
    while (length > 0 && (text[length] & 0xC0) == 0x80) --length;
  std::memcpy(buffer, text.data(), length);
  return static_cast<std::int32_t>(length);
}

HostDocRec& the(HostDoc doc) {
  if (doc == nullptr) raise(kErrorArgument, "no document");
  return *doc;
}

HostPageRec& the(HostPage page) {
  if (page == nullptr) raise(kErrorArgument, "no page");
  return *page;
}

// Documents.

const std::string& textOf(HostPath path) {
  if (path == nullptr) raise(kErrorArgument, "no path");
  return path->text;
}

/// Made at the first question, and closed with the document.
HostFile fileOf(HostDoc doc) {
  if (the(doc).file == nullptr && !doc->path.empty())
    doc->file = std::make_shared<HostFileRec>(std::filesystem::absolute(doc->path).string());
  return doc->file.get();
}

HostDoc docOpen(HostPath path, HostFileSys, std::int32_t* code) {
  if (code != nullptr) *code = 0;
  const std::string& name = textOf(path);
  try {
    return openDocument(name);
  } catch (const std::exception&) {
    if (code != nullptr) *code = kErrorLibrary;
    return nullptr;
  }
}

HostBool docSave(HostDoc doc, const HostSaveParams* params) {
  if (params == nullptr) raise(kErrorArgument, "nowhere to save to");
  if (params->canceled != nullptr && params->canceled(params->canceledData) != 0) return 0;
  saveDocument(&the(doc), textOf(params->path));
  return 1;
}

HostObjDoc docObjects(HostDoc doc) { return &the(doc).objects; }
HostDoc docOfObjects(HostObjDoc store) { return store != nullptr ? store->doc : nullptr; }
std::int32_t docVersion(HostDoc) { return 1; }
std::int32_t pageCount(HostDoc doc) { return static_cast<std::int32_t>(the(doc).pages.size()); }

std::int32_t docInfo(HostDoc doc, const char* key, char* buffer, std::int32_t size) {
  if (key == nullptr) return 0;
  auto info = the(doc).pdf->getTrailer().getKey("/Info");
  auto value = info.isDictionary() ? info.getKey(std::string("/") + key) : QPDFObjectHandle::newNull();
  return value.isString() ? copyOut(value.getUTF8Value(), buffer, size) : 0;
}

bool mayChange(HostDoc doc) {
  QPDF& pdf = *the(doc).pdf;
  return !pdf.isEncrypted() || pdf.ownerPasswordMatched() || pdf.allowModifyOther();
}

std::uint16_t permissions(HostDoc doc) { return mayChange(doc) ? kHostAllPermissions : std::uint16_t{0}; }
std::int32_t permissionRequest(HostDoc doc, std::int32_t, std::int32_t, void*) {
  return mayChange(doc) ? 0 : 1;
}

// Page labels.

std::string letters(long long number, char first) {
  const auto times = static_cast<std::size_t>(std::min<long long>((number - 1) / 26 + 1, 512));
  return std::string(times, static_cast<char>(first + (number - 1) % 26));
}

std::string roman(long long number, bool capital) {
  static constexpr std::pair<int, const char*> parts[] = {
      {1000, "m"}, {900, "cm"}, {500, "d"}, {400, "cd"}, {100, "c"}, {90, "xc"}, {50, "l"},
      {40, "xl"},  {10, "x"},   {9, "ix"},  {5, "v"},    {4, "iv"},  {1, "i"}};
  if (number > 100000) return std::to_string(number);
  std::string text;
  for (const auto& [value, digits] : parts)
    for (; number >= value; number -= value) text += digits;
  if (capital)
    for (char& letter : text) letter = static_cast<char>(letter - 'a' + 'A');
  return text;
}

std::string pageLabel(HostDoc doc, std::int32_t index) {
  const std::string plain = std::to_string(index + 1LL);
  const ObxObj labels = toHost(doc, doc->pdf->getRoot().getKey("/PageLabels"));
  if (kindOf(labels) != kHostDict) return plain;
  const auto& ranges = numbersOf(labels);
  auto range = ranges.upper_bound(index);
  if (range == ranges.begin()) return plain;
  --range;
  QPDFObjectHandle entry = peek(range->second);
  if (!entry.isDictionary()) return plain;
  auto prefix = entry.getKey("/P"), style = entry.getKey("/S"), start = entry.getKey("/St");
  std::string text = prefix.isString() ? prefix.getUTF8Value() : std::string();
  long long number = start.isInteger() ? std::clamp<long long>(start.getIntValue(), 1, INT32_MAX) : 1;
  number += index - static_cast<long long>(range->first);
  const std::string kind = style.isName() ? style.getName() : std::string();
  if (kind == "/D") text += std::to_string(number);
  if (kind == "/R" || kind == "/r") text += roman(number, kind == "/R");
  if (kind == "/A" || kind == "/a") text += letters(number, kind[1]);
  return text;
}

std::int32_t labelText(HostDoc doc, std::int32_t index, char* buffer, std::int32_t size) {
  if (index < 0 || index >= pageCount(doc)) return 0;
  return copyOut(pageLabel(doc, index), buffer, size);
}

// Pages.

HostPage acquirePage(HostDoc doc, std::int32_t index) {
  if (index < 0 || index >= pageCount(doc)) return nullptr;
  HostPage page = doc->pages[static_cast<std::size_t>(index)];
  ++page->references;
  return page;
}

void retainPage(HostPage page) { ++the(page).references; }
void releasePage(HostPage page) {
  if (the(page).references <= 0) raise(kErrorArgument, "a page released more often than acquired");
  --page->references;
}

void deletePages(HostDoc doc, std::int32_t first, std::int32_t last, const void*, void*) {
  const std::int32_t count = pageCount(doc);
  if (first < 0 || last < first || last >= count) raise(kErrorArgument, "no such pages");
  if (last - first + 1 == count) raise(kErrorArgument, "a document needs a page");
  settle(doc);
  // The library makes the page tree flat when it removes one page, and would take the others out one by one.
  const auto from = doc->pages.begin() + first, to = doc->pages.begin() + last + 1;
  doc->pdf->removePage((*from)->object);
  for (auto page = from; page != to; ++page) {
    (*page)->index = -1;
    doc->pageByNumber.erase((*page)->object.getObjectID());
  }
  doc->pages.erase(from, to);
  std::vector<QPDFObjectHandle> kids;
  for (std::size_t i = 0; i < doc->pages.size(); ++i) {
    doc->pages[i]->index = static_cast<std::int32_t>(i);
    kids.push_back(doc->pages[i]->object);
  }
  if (last > first) {
    auto tree = doc->pdf->getRoot().getKey("/Pages");
    tree.replaceKey("/Kids", QPDFObjectHandle::newArray(kids));
    tree.replaceKey("/Count", QPDFObjectHandle::newInteger(static_cast<long long>(kids.size())));
    doc->pdf->updateAllPagesCache();
  }
  notify(kHostDocChanged, doc);
}

std::int32_t pageNumber(HostPage page) { return the(page).index; }
HostDoc pageDoc(HostPage page) { return the(page).doc; }
ObxObj pageObject(HostPage page) { return toHost(the(page).doc, page->object); }

std::int32_t indexOfPage(ObxObj object) {
  const HostDoc doc = docOf(object);
  if (doc == nullptr) return -1;
  const auto found = doc->pageByNumber.find(peekPlain(object).getObjectID());
  return found != doc->pageByNumber.end() ? found->second->index : -1;
}

std::int16_t pageRotation(HostPage page) {
  auto turn = pageEntry(the(page).object, "/Rotate");
  if (!turn.isInteger()) return 0;
  return static_cast<std::int16_t>((turn.getIntValue() % 360 + 360) % 360 / 90 * 90);
}

void pageMediaBox(HostPage page, HostRect* out) {
  if (out == nullptr) raise(kErrorArgument, "nowhere to put the box");
  *out = pageBox(the(page).object);
}

void contentsChanged(HostPage page, std::int32_t) { notify(kHostPageChanged, &the(page)); }

// Annotations.

HostAtom annotSubtype(ObxObj annot) {
  QPDFObjectHandle dict = peek(annot);
  if (!dict.isDictionary()) return kHostNoAtom;
  auto subtype = dict.getKey("/Subtype");
  return subtype.isName() ? atom(std::string_view(subtype.getName()).substr(1)) : kHostNoAtom;
}

HostBool annotIsValid(ObxObj annot) {
  QPDFObjectHandle dict = peek(annot);
  return dict.isDictionary() && dict.getKey("/Subtype").isName() && dict.getKey("/Rect").isArray();
}

/// The page's annotations; other entries of "Annots" are passed over. Read anew after a change to the list.
const std::vector<ObxObj>& annotsOf(HostPage page) {
  HostPageRec& record = the(page);
  if (record.annotsEdit != record.doc->annotEdits) {
    record.annots.clear();
    const ObxObj array = toHost(record.doc, record.object.getKey("/Annots"));
    record.doc->annotLists.insert(array.b);
    for (std::int32_t i = 0, count = lengthOf(array); i < count; ++i)
      if (const ObxObj annot = arrayGet(array, i); annotSubtype(annot) != kHostNoAtom)
        record.annots.push_back(annot);
    record.annotsEdit = record.doc->annotEdits;
  }
  return record.annots;
}

std::int32_t annotCount(HostPage page) { return static_cast<std::int32_t>(annotsOf(page).size()); }

ObxObj pageAnnot(HostPage page, std::int32_t index) {
  const auto& annots = annotsOf(page);
  return index >= 0 && static_cast<std::size_t>(index) < annots.size()
             ? annots[static_cast<std::size_t>(index)]
             : ObxObj{};
}

bool isField(ObxObj annot) {
  return kindOf(annot) == kHostDict && peek(annot).getKey("/Subtype").isNameAndEquals("/Widget");
}

void addAnnot(HostPage page, std::int32_t after, ObxObj annot) {
  HostPageRec& record = the(page);
  if (kindOf(annot) != kHostDict) raise(kErrorArgument, "not an annotation");
  if (!record.object.getKey("/Annots").isArray()) {
    record.object.replaceKey("/Annots", QPDFObjectHandle::newArray());
    ++record.doc->annotEdits;
  }
  QPDFObjectHandle value = belongingTo(record.doc, annot);
  if (!value.isIndirect()) record.doc->pdf->makeIndirectObject(value);
  arrayInsert(toHost(record.doc, record.object.getKey("/Annots")),
              after < -1 || after >= INT32_MAX - 1 ? kHostArrayEnd : after + 1, toHost(record.doc, value));
  if (isField(annot)) notify(kHostPageFieldsChanged, page);
}

ObxObj createAnnot(HostPage page, std::int32_t after, HostAtom subtype, const HostRect* rect) {
  HostPageRec& record = the(page);
  auto dict = QPDFObjectHandle::newDictionary();
  dict.replaceKey("/Type", QPDFObjectHandle::newName("/Annot"));
  dict.replaceKey("/Subtype", nameOf(subtype));
  dict.replaceKey("/Rect", newRect(rect != nullptr ? *rect : HostRect{}));
  const ObxObj annot = toHost(record.doc, record.doc->pdf->makeIndirectObject(dict));
  addAnnot(page, after, annot);
  return annot;
}

std::int32_t removeAnnot(HostPage page, ObxObj annot) {
  HostPageRec& record = the(page);
  const ObxObj array = toHost(record.doc, record.object.getKey("/Annots"));
  for (std::int32_t i = 0, count = lengthOf(array); i < count; ++i) {
    if (annot.a == 0 || equal(arrayGet(array, i), annot) == 0) continue;
    arrayRemoveNth(array, i);
    if (isField(annot)) notify(kHostPageFieldsChanged, page);
    return 0;
  }
  return -1;
}

void annotRect(ObxObj annot, HostRect* out) {
  if (out == nullptr) raise(kErrorArgument, "nowhere to put the box");
  rectOf(QPDFObjectHandle(peek(dictGet(annot, atom("Rect")))), out);
}

void change(ObxObj object, const char* key, const QPDFObjectHandle& value) {
  dictPut(object, atom(key), toHost(docOf(object), value));
}

void annotSetColor(ObxObj annot, const HostAnnotColor* color) {
  if (color == nullptr || color->space < 0 || color->space > 2) raise(kErrorArgument, "not a colour");
  auto parts = QPDFObjectHandle::newArray();
  const int count = color->space == 0 ? 1 : color->space + 2;
  for (int i = 0; i < count; ++i) parts.appendItem(newFixed(color->values[i]));
  change(annot, "C", parts);
}

void linkSetBorder(ObxObj annot, const HostAnnotBorder* border) {
  const HostAnnotBorder parts = border != nullptr ? *border : HostAnnotBorder{};
  change(annot, "Border",
         QPDFObjectHandle::newArray({QPDFObjectHandle::newInteger(parts.horizontalRadius),
                                     QPDFObjectHandle::newInteger(parts.verticalRadius),
                                     QPDFObjectHandle::newInteger(parts.width)}));
}

void linkSetAction(ObxObj annot, ObxObj action) {
  dictPut(annot, atom("A"), action);
  dictRemove(annot, atom("Dest"));
}

ObxObj sameObject(ObxObj object) { return object; }
ObxObj annotFromObject(ObxObj object) { return kindOf(object) == kHostDict ? object : ObxObj{}; }
void annotWillChange(ObxObj, HostAtom) {}
void annotChanged(ObxObj annot, HostAtom, std::int32_t) {
  if (!isField(annot)) return;
  // A field need not name its page. Fields are changed one after the other, so the search goes on where it
  // ended.
  HostDocRec& doc = *docOf(annot);
  for (std::size_t tried = 0; tried < doc.pages.size(); ++tried) {
    const std::size_t place = (doc.lastFieldPage + tried) % doc.pages.size();
    const std::vector<ObxObj>& annots = annotsOf(doc.pages[place]);
    for (std::size_t i = 0; i < annots.size(); ++i) {
      const std::size_t number = (doc.lastField + i) % annots.size();
      if (equal(annots[number], annot) == 0) continue;
      doc.lastFieldPage = place;
      doc.lastField = number;
      return notify(kHostPageFieldChanged, &annot, doc.pages[place]);
    }
  }
}

// Actions and destinations.

ObxObj newAction(HostDoc doc, HostAtom subtype) {
  auto dict = QPDFObjectHandle::newDictionary();
  dict.replaceKey("/S", nameOf(subtype));
  return toHost(doc, the(doc).pdf->makeIndirectObject(dict));
}

ObxObj newDestAction(HostDoc doc, ObxObj destination, HostDoc) {
  const ObxObj action = newAction(doc, atom("GoTo"));
  dictPut(action, atom("D"), destination);
  return action;
}

ObxObj newDestination(HostDoc doc, HostPage page, HostAtom fit, const HostRect* rect, HostFixed zoom,
                      std::int32_t number) {
  if (page == nullptr && number >= 0 && number < pageCount(doc))
    page = doc->pages[static_cast<std::size_t>(number)];
  auto parts = QPDFObjectHandle::newArray({the(page).object, nameOf(fit)});
  const HostRect area = rect != nullptr ? *rect : HostRect{};
  const std::string& kind = atomText(fit);
  const auto add = [&](std::initializer_list<HostFixed> values) {
    for (const HostFixed value : values) parts.appendItem(newFixed(value));
  };
  if (kind == "XYZ") {
    add({area.left, area.top});
    parts.appendItem(zoom == kHostNoZoom ? QPDFObjectHandle::newNull() : newFixed(zoom));
  }
  if (kind == "FitH" || kind == "FitBH") add({area.top});
  if (kind == "FitV" || kind == "FitBV") add({area.left});
  if (kind == "FitR") add({area.left, area.bottom, area.right, area.top});
  return toHost(doc, parts);
}

HostBool destinationIsValid(ObxObj destination) {
  if (kindOf(destination) != kHostArray || lengthOf(destination) < 2) return 0;
  return indexOfPage(arrayGet(destination, 0)) >= 0 && kindOf(arrayGet(destination, 1)) == kHostName;
}

void destroyDestination(ObxObj) {}
HostEncoding hostEncoding() { return encodingNamed("UTF-8"); }

const TablePart<DocModelTable> model(0x80000, [](auto& table) {
  table.provide(HostActionNew, guarded<newAction>)
      .provide(HostActionNewFromDest, guarded<newDestAction>)
      .provide(HostActionGetObj, sameObject)
      .provide(HostAnnotNotifyWillChange, annotWillChange)
      .provide(HostAnnotNotifyChanged, guarded<annotChanged>)
      .provide(HostAnnotGetSubtype, guarded<annotSubtype>)
      .provide(HostAnnotIsValid, guarded<annotIsValid>)
      .provide(HostAnnotGetRect, guarded<annotRect>)
      .provide(HostAnnotSetColor, guarded<annotSetColor>)
      .provide(HostAnnotGetObj, sameObject)
      .provide(HostAnnotFromObj, guarded<annotFromObject>)
      .provide(HostLinkAnnotSetBorder, guarded<linkSetBorder>)
      .provide(HostLinkAnnotSetAction, guarded<linkSetAction>)
      .provide(HostDocOpen, guarded<docOpen>)
      .provide(HostDocClose, guarded<closeDocument>)
      .provide(HostDocGetObjDoc, guarded<docObjects>)
      .provide(HostDocGetFile, guarded<fileOf>)
      .provide(HostDocGetVersion, docVersion)
      .provide(HostDocGetPageCount, guarded<pageCount>)
      .provide(HostDocAcquirePage, guarded<acquirePage>)
      .provide(HostDocDeletePages, guarded<deletePages>)
      .provide(HostDocGetInfo, guarded<docInfo>)
      .provide(HostDocGetPermissions, guarded<permissions>)
      .provide(HostDocSaveWithParams, guarded<docSave>)
      .provide(HostDocPermRequest, guarded<permissionRequest>)
      .provide(HostDocGetPageLabelText, guarded<labelText>)
      .provide(HostPageGetNumber, guarded<pageNumber>)
      .provide(HostPageRelease, guarded<releasePage>)
      .provide(HostPageGetDoc, guarded<pageDoc>)
      .provide(HostPageGetObj, guarded<pageObject>)
      .provide(HostPageIndexOfObj, guarded<indexOfPage>)
      .provide(HostPageGetRotate, guarded<pageRotation>)
      .provide(HostPageGetMediaBox, guarded<pageMediaBox>)
      .provide(HostPageGetAnnot, guarded<pageAnnot>)
      .provide(HostPageCreateAnnot, guarded<createAnnot>)
      .provide(HostPageAddAnnot, guarded<addAnnot>)
      .provide(HostPageRemoveAnnot, guarded<removeAnnot>)
      .provide(HostPageGetAnnotCount, guarded<annotCount>)
      .provide(HostPageNotifyContentsChanged, guarded<contentsChanged>)
      .provide(HostPageAddReference, guarded<retainPage>)
      .provide(HostViewDestNew, guarded<newDestination>)
      .provide(HostViewDestDestroy, destroyDestination)
      .provide(HostViewDestIsValid, guarded<destinationIsValid>)
      .provide(HostEncodingGetHost, guarded<hostEncoding>)
      .provide(HostObjDocGetDoc, docOfObjects);
});

}  // namespace

}  // namespace headless
