#include "headless/document/objects.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <stdexcept>

#include "headless/content/content.h"

// PDF objects. Reading the wrong kind answers nothing; writing to it is an error.

namespace headless {

namespace {

using Kind = PackedObject::Kind;
using Form = PackedObject::Form;

/// Null for an object that is not packed, or of the other kind.
PackedObject* packedAs(Kind kind, ObxObj object) {
  PackedObject* const packed = packedOf(object);
  return packed != nullptr && packed->kind == kind ? packed : nullptr;
}

// Arrays. The library copies the whole array for each element that is inserted or taken out, so a long one is
// kept as a vector beside it while it is being edited.

using Items = std::vector<QPDFObjectHandle>;
constexpr int kLongArray = 1000;
constexpr std::int32_t kWidestGap = 1 << 20;

Items* editedItems(ObxObj array) {
  const HostDoc doc = docOf(array);
  if (doc == nullptr || doc->longArrays.empty()) return nullptr;
  const auto found = doc->longArrays.find(array.b);
  return found != doc->longArrays.end() ? &found->second : nullptr;
}

}  // namespace

std::int32_t lengthOf(ObxObj array) {
  if (const PackedObject* packed = packedOf(array))
    return packed->kind == Kind::array ? static_cast<std::int32_t>(packed->words().size()) : 0;
  if (const Items* items = editedItems(array)) return static_cast<std::int32_t>(items->size());
  QPDFObjectHandle& handle = peek(array);
  return handle.isArray() ? handle.getArrayNItems() : 0;
}

namespace {

/// The items to insert into or take out of, when the array is long.
Items* longItems(ObxObj array) {
  if (Items* items = editedItems(array)) return items;
  QPDFObjectHandle& handle = peek(array);
  if (handle.getArrayNItems() < kLongArray) return nullptr;
  return &docOf(array)->longArrays.emplace(array.b, handle.getArrayAsVector()).first->second;
}

void noteEdit(ObxObj object) {
  const HostDoc doc = docOf(object);
  if (doc->annotLists.contains(object.b)) ++doc->annotEdits;
  if (const auto measured = doc->measured.find(object.b); measured != doc->measured.end())
    measured->second = ++doc->measureEdits;
}

QPDFObjectHandle& writableArray(ObxObj array) {
  QPDFObjectHandle& handle = peekPlain(array);
  if (!handle.isArray()) raise(kErrorArgument, "not an array");
  noteEdit(array);
  return handle;
}

}  // namespace

ObxObj arrayGet(ObxObj array, std::int32_t index) {
  if (index < 0 || index >= lengthOf(array)) return {};
  if (const PackedObject* packed = packedOf(array))
    return fromWord(docOf(array), packed->words()[static_cast<std::size_t>(index)]);
  if (const Items* items = editedItems(array))
    return toHost(docOf(array), (*items)[static_cast<std::size_t>(index)]);
  return toHost(docOf(array), peek(array).getArrayItem(index));
}

void arrayInsert(ObxObj array, std::int32_t index, ObxObj value) {
  if (index < 0) raise(kErrorArgument, "no such place in the array");
  if (PackedObject* packed = packedAs(Kind::array, array))
    return packed->insert(static_cast<std::size_t>(std::min(index, lengthOf(array))),
                          {wordOf(docOf(array), value)});
  QPDFObjectHandle& handle = writableArray(array);
  const auto stored = belongingTo(docOf(array), value);
  const std::int32_t length = lengthOf(array);
  Items* items = index >= length ? editedItems(array) : longItems(array);
  if (items != nullptr)
    items->insert(items->begin() + std::min(index, length), stored);
  else if (index >= length)
    handle.appendItem(stored);
  else
    handle.insertItem(index, stored);
}

void arrayPut(ObxObj array, std::int32_t index, ObxObj value) {
  const std::int32_t length = lengthOf(array);
  if (index < 0 || index - length > kWidestGap) raise(kErrorArgument, "no such place in the array");
  if (PackedObject* packed = packedAs(Kind::array, array)) {
    const std::uint32_t word = wordOf(docOf(array), value);
    for (std::int32_t i = length; i <= index; ++i) packed->insert(static_cast<std::size_t>(i), {0});
    packed->words()[static_cast<std::size_t>(index)] = word;
    return;
  }
  QPDFObjectHandle& handle = writableArray(array);
  const auto stored = belongingTo(docOf(array), value);
  if (Items* items = editedItems(array)) {
    if (index >= length) items->resize(static_cast<std::size_t>(index) + 1, QPDFObjectHandle::newNull());
    (*items)[static_cast<std::size_t>(index)] = stored;
    return;
  }
  if (index < length) {
    handle.setArrayItem(index, stored);
    return;
  }
  for (std::int32_t i = length; i < index; ++i) handle.appendItem(QPDFObjectHandle::newNull());
  handle.appendItem(stored);
}

void arrayRemoveNth(ObxObj array, std::int32_t index) {
  if (PackedObject* packed = packedAs(Kind::array, array)) {
    if (index >= 0 && index < lengthOf(array)) packed->erase(static_cast<std::size_t>(index), 1);
    return;
  }
  QPDFObjectHandle& handle = writableArray(array);
  if (index < 0 || index >= lengthOf(array)) return;
  if (Items* items = longItems(array))
    items->erase(items->begin() + index);
  else
    handle.eraseItem(index);
}

// Kinds and values.

std::int32_t kindOf(ObxObj object) {
  if (const PackedObject* packed = packedOf(object))
    return packed->kind == Kind::array ? kHostArray : kHostDict;
  QPDFObjectHandle& handle = peek(object);
  switch (handle.getTypeCode()) {
    case ::ot_integer:
      return kHostInteger;
    case ::ot_real:
      return kHostReal;
    case ::ot_boolean:
      return kHostBoolean;
    case ::ot_name:
      return kHostName;
    case ::ot_string:
      return kHostString;
    case ::ot_dictionary:
      return kHostDict;
    case ::ot_array:
      return kHostArray;
    case ::ot_stream:
      return kHostStreamObj;
    default:
      return kHostNull;
  }
}

HostBool equal(ObxObj x, ObxObj y) {
  if (x.a == y.a && x.b == y.b) return 1;
  const std::int32_t kind = kindOf(x);
  if (kind != kindOf(y)) return 0;
  QPDFObjectHandle &a = peekPlain(x), &b = peekPlain(y);
  switch (kind) {
    case kHostNull:
      return 1;
    case kHostInteger:
      return a.getIntValue() == b.getIntValue();
    case kHostReal:
      return a.getRealValue() == b.getRealValue() || fixedOf(a) == fixedOf(b);
    case kHostBoolean:
      return a.getBoolValue() == b.getBoolValue();
    case kHostName:
      return a.getName() == b.getName();
    case kHostString:
      return a.getStringValue() == b.getStringValue();
    default:
      return 0;
  }
}

bool isContainer(ObxObj object) {
  const std::int32_t kind = kindOf(object);
  return kind == kHostArray || kind == kHostDict;
}

HostBool isIndirect(ObxObj object) {
  const PackedObject* const packed = packedOf(object);
  return packed != nullptr ? packed->form != Form::direct : peek(object).isIndirect();
}

namespace {

std::int32_t getInteger(ObxObj object) {
  QPDFObjectHandle& handle = peekPlain(object);
  if (handle.isReal()) {
    const double value = std::strtod(handle.getRealValue().c_str(), nullptr);
    return static_cast<std::int32_t>(std::clamp(std::nearbyint(value), -2147483648.0, 2147483647.0));
  }
  if (!handle.isInteger()) return 0;
  return static_cast<std::int32_t>(
      std::clamp<long long>(handle.getIntValue(), std::int64_t{INT32_MIN}, std::int64_t{INT32_MAX}));
}

HostFixed getFixed(ObxObj object) { return fixedOf(peekPlain(object)); }

HostBool getBoolean(ObxObj object) {
  QPDFObjectHandle& handle = peekPlain(object);
  return handle.isBool() && handle.getBoolValue();
}

HostAtom getName(ObxObj object) {
  QPDFObjectHandle& handle = peekPlain(object);
  return handle.isName() ? atom(std::string_view(handle.getName()).substr(1)) : kHostNoAtom;
}

const char* getString(ObxObj object, std::int32_t* length) {
  if (length != nullptr) *length = 0;
  QPDFObjectHandle& handle = peekPlain(object);
  if (!handle.isString()) return nullptr;
  auto& kept = docOf(object)->strings[object.b];
  if (kept == nullptr) kept = std::make_unique<std::string>(handle.getStringValue() + std::string(2, '\0'));
  if (length != nullptr) *length = static_cast<std::int32_t>(kept->size() - 2);
  return kept->data();
}

char* copyString(ObxObj object, std::int32_t* length) {
  std::int32_t size = 0;
  const char* bytes = getString(object, &size);
  if (length != nullptr) *length = size;
  if (bytes == nullptr) return nullptr;
  const auto room = static_cast<std::size_t>(size) + 2;
  auto* copy = static_cast<char*>(std::malloc(room));
  if (copy == nullptr) throw std::bad_alloc();
  std::memcpy(copy, bytes, room);
  return copy;
}

/// Numbers are the library's to give.
std::int32_t getId(ObxObj object) {
  return isIndirect(object) ? belongingTo(docOf(object), object).getObjectID() : 0;
}

HostObjDoc getDoc(ObxObj object) {
  const HostDoc doc = docOf(object);
  return doc != nullptr ? &doc->objects : nullptr;
}

// Dictionaries, and those of streams.

/// Not initialised for any other kind, and for a packed one.
QPDFObjectHandle dictOf(ObxObj object) {
  QPDFObjectHandle& handle = peekPlain(object);
  if (handle.isDictionary()) return handle;
  return handle.isStream() ? handle.getDict() : QPDFObjectHandle();
}

/// Not initialised where there is no dictionary to ask.
QPDFObjectHandle valueUnder(ObxObj object, HostAtom key) {
  if (key == kHostNoAtom) return {};
  QPDFObjectHandle& handle = peekPlain(object);
  if (handle.isDictionary()) return handle.getKey(keyOf(key));
  return handle.isStream() ? handle.getDict().getKey(keyOf(key)) : QPDFObjectHandle();
}

QPDFObjectHandle writableDict(ObxObj object, HostAtom key) {
  static const HostAtom annots = atom("Annots"), subtype = atom("Subtype");
  QPDFObjectHandle dict = dictOf(object);
  if (!dict.isInitialized()) raise(kErrorArgument, "not a dictionary");
  noteEdit(object);
  if (key == annots || (key == subtype && dict.hasKey("/Rect"))) ++docOf(object)->annotEdits;
  return dict;
}

}  // namespace

std::vector<DictEntry> entriesOf(ObxObj object) {
  std::vector<DictEntry> entries;
  const HostDoc doc = docOf(object);
  if (const PackedObject* packed = packedAs(Kind::dictionary, object)) {
    const auto words = packed->words();
    entries.reserve(words.size() / 2);
    for (std::size_t at = 0; at < words.size(); at += 2)
      entries.push_back({keyOf(static_cast<HostAtom>(words[at])), fromWord(doc, words[at + 1])});
  } else if (QPDFObjectHandle dict = dictOf(object); dict.isInitialized()) {
    for (auto& [key, value] : dict.getDictAsMap())
      if (const ObxObj held = toHost(doc, value); held.a != 0) entries.push_back({key, held});
  }
  return entries;
}

ObxObj dictGet(ObxObj object, HostAtom key) {
  const PackedObject* const packed = packedAs(Kind::dictionary, object);
  if (packed == nullptr) return toHost(docOf(object), valueUnder(object, key));
  const std::size_t at = packed->find(key);
  return at < packed->words().size() ? ObxObj{object.a, packed->words()[at + 1]} : ObxObj{};
}

void dictPut(ObxObj object, HostAtom key, ObxObj value) {
  if (value.a == 0) return dictRemove(object, key);
  const std::string& name = keyOf(key);
  PackedObject* const packed = packedAs(Kind::dictionary, object);
  if (packed == nullptr) {
    QPDFObjectHandle dict = writableDict(object, key);
    return dict.replaceKey(name, belongingTo(docOf(object), value));
  }
  const std::uint32_t word = wordOf(docOf(object), value);
  if (word == 0) return dictRemove(object, key);
  const auto words = packed->words();
  if (const std::size_t known = packed->find(key); known < words.size()) {
    words[known + 1] = word;
    return;
  }
  std::size_t at = 0;  // keys stand in the order in which the library has them
  while (at < words.size() && keyOf(static_cast<HostAtom>(words[at])) < name) at += 2;
  packed->insert(at, {key, word});
}

void dictRemove(ObxObj object, HostAtom key) {
  const std::string& name = keyOf(key);
  PackedObject* const packed = packedAs(Kind::dictionary, object);
  if (packed == nullptr) return writableDict(object, key).removeKey(name);
  if (const std::size_t at = packed->find(key); at < packed->words().size()) packed->erase(at, 2);
}

ObxObj shallowCopy(ObxObj container) {
  const HostDoc doc = docOf(container);
  const PackedObject* const packed = packedOf(container);
  if (packed == nullptr) return toHost(doc, toLibrary(container).unsafeShallowCopy());
  const ObxObj copy = newPacked(doc, packed->kind, Form::direct);
  packedOf(copy)->assign(packed->words());
  return copy;
}

namespace {

/// The one object of this value; make gives it at the first call.
template <class Places, class Make>
ObxObj sharedValue(HostDoc doc, Places& places, const typename Places::key_type& value, Make make) {
  std::uint32_t& place = places[value];
  if (place == 0) place = toHost(doc, make(value)).b;
  return {doc->number, place};
}

}  // namespace

ObxObj directName(HostDoc doc, const std::string& key) {
  return sharedValue(doc, doc->names, key, QPDFObjectHandle::newName);
}
ObxObj directInteger(HostDoc doc, std::int32_t value) {
  return sharedValue(doc, doc->integers, value, QPDFObjectHandle::newInteger);
}
ObxObj directString(HostDoc doc, const std::string& bytes) {
  return sharedValue(doc, doc->texts, bytes, QPDFObjectHandle::newString);
}

namespace {

HostBool dictKnown(ObxObj object, HostAtom key) {
  if (packedOf(object) != nullptr) return dictGet(object, key).a != 0;
  QPDFObjectHandle value = valueUnder(object, key);
  return value.isInitialized() && !value.isNull();
}

HostBool enumerate(ObxObj container, HostObjEnumProc procedure, void* data) {
  for (std::int32_t i = 0; i < lengthOf(container); ++i)
    if (procedure({}, arrayGet(container, i), data) == 0) return 0;
  for (const auto& [key, value] : entriesOf(container))
    if (procedure(directName(docOf(container), key), value, data) == 0) return 0;
  return 1;
}

void arrayRemove(ObxObj array, ObxObj value) {
  if (kindOf(array) != kHostArray) raise(kErrorArgument, "not an array");
  for (std::int32_t i = 0, length = lengthOf(array); i < length; ++i) {
    if (equal(arrayGet(array, i), value) == 0) continue;
    arrayRemoveNth(array, i);
    return;
  }
}

// New objects.

HostDoc homeOf(HostObjDoc store) {
  if (store == nullptr) raise(kErrorArgument, "a new object needs a document");
  return store->doc;
}

ObxObj made(HostDoc doc, HostBool indirect, QPDFObjectHandle object) {
  return toHost(doc, indirect != 0 ? doc->pdf->makeIndirectObject(object) : object);
}

ObxObj newNull() { return {}; }
ObxObj newInteger(HostObjDoc store, HostBool indirect, std::int32_t value) {
  if (indirect == 0) return directInteger(homeOf(store), value);
  return made(homeOf(store), indirect, QPDFObjectHandle::newInteger(value));
}
ObxObj newReal(HostObjDoc store, HostBool indirect, HostFixed value) {
  const HostDoc doc = homeOf(store);
  return indirect == 0 ? sharedValue(doc, doc->reals, value, newFixed) : made(doc, indirect, newFixed(value));
}
ObxObj newBoolean(HostObjDoc store, HostBool indirect, HostBool value) {
  return made(homeOf(store), indirect, QPDFObjectHandle::newBool(value != 0));
}
ObxObj newName(HostObjDoc store, HostBool indirect, HostAtom name) {
  if (indirect == 0) return directName(homeOf(store), keyOf(name));
  return made(homeOf(store), indirect, QPDFObjectHandle::newName(keyOf(name)));
}
ObxObj newString(HostObjDoc store, HostBool indirect, const char* bytes, std::int32_t length) {
  const std::string text =
      bytes != nullptr && length > 0 ? std::string(bytes, static_cast<std::size_t>(length)) : std::string();
  if (indirect == 0) return directString(homeOf(store), text);
  return made(homeOf(store), indirect, QPDFObjectHandle::newString(text));
}
ObxObj newArray(HostObjDoc store, HostBool indirect, std::int32_t) {
  return newPacked(homeOf(store), Kind::array, indirect != 0 ? Form::indirect : Form::direct);
}
ObxObj newDict(HostObjDoc store, HostBool indirect, std::int32_t) {
  return newPacked(homeOf(store), Kind::dictionary, indirect != 0 ? Form::indirect : Form::direct);
}

ObxObj newStreamObject(HostObjDoc store, HostBool, HostStream source, std::int32_t start, HostBool encode,
                       ObxObj attributes, ObxObj parameters, std::int32_t length) {
  if (store == nullptr || source == nullptr) raise(kErrorArgument, "a new stream needs a document and data");
  std::string data;
  char block[8192];
  const std::size_t skip = start > 0 ? static_cast<std::size_t>(start) : 0;
  const std::size_t most = length >= 0 ? skip + static_cast<std::size_t>(length) : SIZE_MAX;
  while (data.size() < most) {
    const std::int32_t got =
        source->read(block, static_cast<std::int32_t>(std::min(sizeof block, most - data.size())));
    if (got <= 0) break;
    data.append(block, static_cast<std::size_t>(got));
  }
  data.erase(0, skip);

  const HostDoc doc = store->doc;
  QPDFObjectHandle stream = encode != 0 ? newStream(doc, data) : doc->pdf->newStream(data);
  QPDFObjectHandle dict = stream.getDict();
  if (packedOf(attributes) != nullptr) unpack(attributes);
  if (QPDFObjectHandle from = dictOf(attributes); from.isInitialized()) {
    if (docOf(attributes) != doc) from = copyTo(doc, docOf(attributes), from);
    for (const auto& [key, value] : from.getDictAsMap()) {
      const bool coding = key == "/Filter" || key == "/DecodeParms" || key == "/F" || key == "/FFilter";
      if (key != "/Length" && !(coding && encode != 0)) dict.replaceKey(key, value);
    }
  }
  if (encode == 0 && parameters.a != 0) dict.replaceKey("/DecodeParms", belongingTo(doc, parameters));
  return toHost(doc, stream);
}

void destroy(ObxObj) {}  // saving leaves out what nothing refers to

/// With copies of all direct objects in it. Numbers, names and strings never change: they are their own
/// copies.
ObxObj deepCopy(ObxObj object, int depth) {
  constexpr int kDeepest = 500;
  if (depth > kDeepest) raise(kErrorArgument, "an object is nested too deeply to be copied");
  if (!isContainer(object))
    return isIndirect(object) ? toHost(docOf(object), peek(object).shallowCopy()) : object;
  const ObxObj copy = shallowCopy(object);
  for (std::int32_t i = 0, length = lengthOf(copy); i < length; ++i)
    if (const ObxObj item = arrayGet(copy, i); !isIndirect(item) && isContainer(item))
      arrayPut(copy, i, deepCopy(item, depth + 1));
  for (const auto& [key, value] : entriesOf(copy))
    if (!isIndirect(value) && isContainer(value))
      dictPut(copy, atom(std::string_view(key).substr(1)), deepCopy(value, depth + 1));
  return copy;
}

ObxObj copy(ObxObj object, HostObjDoc target, HostBool deep) {
  if (target == nullptr) raise(kErrorArgument, "a copy needs a document");
  const HostDoc doc = target->doc, source = docOf(object);
  if (source == nullptr) return {};
  if (source->trees.contains(object.b)) settleTrees(source);
  const std::int32_t kind = kindOf(object);
  if (source == doc) {
    if (kind == kHostStreamObj) return toHost(doc, toLibrary(object).copyStream());
    return deep == 0 && isContainer(object) ? shallowCopy(object) : deepCopy(object, 0);
  }
  // The object itself becomes direct; what it refers to is copied once.
  QPDFObjectHandle value = toLibrary(object);
  if (value.isIndirect() && kind != kHostStreamObj)
    value = isContainer(object) ? value.unsafeShallowCopy() : value.shallowCopy();
  return toHost(doc, copyTo(doc, source, value));
}

// Streams and documents.

ObxObj streamDict(ObxObj object) {
  QPDFObjectHandle& handle = peekPlain(object);
  return handle.isStream() ? toHost(docOf(object), handle.getDict()) : ObxObj{};
}

HostStream openDecoded(ObxObj object, std::int32_t) {
  // Whoever asks looks at each byte, and many fonts can share one program or map.
  Effort& effort = DocContent::of(docOf(object)).effort;
  if (!effort.spend(1)) raise(kErrorDamaged, "streams are read too often");
  auto data = std::make_unique<DecodedBytes>(peekPlain(object));
  effort.spend(data->bytes.size() / 8);
  return data.release();
}

ObxObj root(HostObjDoc store) {
  if (store == nullptr) raise(kErrorArgument, "no document");
  return catalogueOf(store->doc);
}

ObxObj objectByNumber(HostObjDoc store, std::int32_t number) {
  if (store == nullptr) raise(kErrorArgument, "no document");
  if (number <= 0) return {};
  const HostDoc doc = store->doc;
  if (auto object = doc->pdf->getObject(number, 0); !object.isNull()) return toHost(doc, object);
  if (doc->generations.empty()) {
    doc->generations.emplace(0, 0);
    for (const auto& [id, entry] : doc->pdf->getXRefTable())
      if (id.getGen() != 0) doc->generations.emplace(id.getObj(), id.getGen());
  }
  const auto found = doc->generations.find(number);
  return found != doc->generations.end() ? toHost(doc, doc->pdf->getObject(number, found->second)) : ObxObj{};
}

const TablePart<ObxTable> objects(0x60000, [](auto& table) {
  table.provide(HostObjEqual, guarded<equal>)
      .provide(HostObjGetType, guarded<kindOf>)
      .provide(HostObjIsIndirect, guarded<isIndirect>)
      .provide(HostObjEnum, guarded<enumerate>)
      .provide(HostObjGetDoc, guarded<getDoc>)
      .provide(HostObjNewNull, newNull)
      .provide(HostObjNewInteger, guarded<newInteger>)
      .provide(HostObjNewFixed, guarded<newReal>)
      .provide(HostObjNewBoolean, guarded<newBoolean>)
      .provide(HostObjNewName, guarded<newName>)
      .provide(HostObjNewString, guarded<newString>)
      .provide(HostObjNewArray, guarded<newArray>)
      .provide(HostObjNewDict, guarded<newDict>)
      .provide(HostObjNewStream, guarded<newStreamObject>)
      .provide(HostObjDestroy, destroy)
      .provide(HostObjGetInteger, guarded<getInteger>)
      .provide(HostObjGetFixed, guarded<getFixed>)
      .provide(HostObjGetBoolean, guarded<getBoolean>)
      .provide(HostObjGetName, guarded<getName>)
      .provide(HostObjGetString, guarded<getString>)
      .provide(HostDictGet, guarded<dictGet>)
      .provide(HostDictPut, guarded<dictPut>)
      .provide(HostDictRemove, guarded<dictRemove>)
      .provide(HostDictKnown, guarded<dictKnown>)
      .provide(HostArrayGet, guarded<arrayGet>)
      .provide(HostArrayPut, guarded<arrayPut>)
      .provide(HostArrayInsert, guarded<arrayInsert>)
      .provide(HostArrayRemove, guarded<arrayRemove>)
      .provide(HostArrayGetLength, guarded<lengthOf>)
      .provide(HostStreamGetDict, guarded<streamDict>)
      .provide(HostStreamOpenDecoded, guarded<openDecoded>)
      .provide(HostObjDocGetRoot, guarded<root>)
      .provide(HostObjGetID, guarded<getId>)
      .provide(HostObjDocGetObjByID, guarded<objectByNumber>)
      .provide(HostObjCopy, guarded<copy>)
      .provide(HostArrayRemoveNth, guarded<arrayRemoveNth>)
      .provide(HostObjCopyString, guarded<copyString>);
});

}  // namespace

}  // namespace headless
