/*
 * Reads and edits the structure tree of a tagged PDF through functions that the two tables at the
 * end offer to the host. Elements are dictionaries that hold their kids under "K" and their owner
 * under "P". Marked content and objects are tied in both directions: the element lists them, and a
 * number on the page or object leads through the parent tree back to the element. What adds or
 * removes a kid therefore has to change both sides. `addMark` and `addObject` take new numbers
 * from `takeParentKey`, and the `forget` functions cut the way back on removal.
 */
#include "host/structure.h"

#include <algorithm>
#include <cstring>
#include <unordered_set>

#include "headless/document/objects.h"
#include "headless/document/trees.h"

// The structure tree. Callers edit its dictionaries directly between these calls, so everything is read from
// them each time; only the parent tree and the ID tree are held in memory (trees.cpp).

/// Stands for one piece of marked content that an element names, where its page content was not read.
struct HostMarkRec {
  // The null object where neither the kid nor its element names a page.
  ObxObj page;
  // Is -1 when the kid has no usable number.
  std::int32_t mcid;

  HostMarkRec(ObxObj p, std::int32_t n) : page(p), mcid(n) { all().insert(this); }
  ~HostMarkRec() { all().erase(this); }
  HostMarkRec(const HostMarkRec&) = delete;
  HostMarkRec& operator=(const HostMarkRec&) = delete;

  /// Tells them from the containers of page content.
  static std::unordered_set<const void*>& all() {
    // Made with new and not destroyed, so that records which die at the end of the program can
    // still take themselves out.
    static auto* const living = new std::unordered_set<const void*>;
    return *living;
  }
};

namespace headless {

namespace {

struct Names {
  HostAtom type = atom("Type"), s = atom("S"), p = atom("P"), k = atom("K"), pg = atom("Pg"),
           obj = atom("Obj");
  HostAtom mcid = atom("MCID"), mcr = atom("MCR"), mc = atom("MC"), objr = atom("OBJR"), id = atom("ID");
  HostAtom a = atom("A"), o = atom("O"), c = atom("C"), structElem = atom("StructElem");
  HostAtom structParent = atom("StructParent"), structParents = atom("StructParents");
  HostAtom parentTree = atom("ParentTree"), nextKey = atom("ParentTreeNextKey"), idTree = atom("IDTree");
  HostAtom roleMap = atom("RoleMap"), classMap = atom("ClassMap");
  HostAtom treeRoot = atom("StructTreeRoot");
};

const Names& names() {
  // The atoms are made at the first call, not while the program starts.
  static const Names all;
  return all;
}

bool isDict(ObxObj object) { return kindOf(object) == kHostDict; }

HostAtom nameAt(ObxObj dict, HostAtom key) {
  QPDFObjectHandle& value = peekPlain(dictGet(dict, key));
  // The library's names begin with a slash, which atoms lack: "/Span" becomes "Span".
  return value.isName() ? atom(std::string_view(value.getName()).substr(1)) : kHostNoAtom;
}

bool integerAt(ObxObj dict, HostAtom key, std::int32_t* out) {
  QPDFObjectHandle& value = peekPlain(dictGet(dict, key));
  // The library's integers have 64 bits. One that does not fit counts as missing, and `out` keeps
  // what it had.
  if (!value.isInteger() || value.getIntValue() < INT32_MIN || value.getIntValue() > INT32_MAX) return false;
  *out = static_cast<std::int32_t>(value.getIntValue());
  return true;
}

// For the root, the elements, the maps and the trees. The small references among an element's kids
// are made by `newDirectDict` instead.
ObxObj newDict(HostDoc doc) {
  return newPacked(doc, PackedObject::Kind::dictionary, PackedObject::Form::sealed);
}
ObxObj newDirectDict(HostDoc doc) {
  return newPacked(doc, PackedObject::Kind::dictionary, PackedObject::Form::direct);
}
ObxObj newArray(HostDoc doc) { return newPacked(doc, PackedObject::Kind::array, PackedObject::Form::direct); }
ObxObj newName(HostDoc doc, HostAtom name) { return directName(doc, keyOf(name)); }

// Raises for an object without a document, so that writers can make new values in the result
// without a check of their own.
HostDoc ownerOf(ObxObj object) {
  const HostDoc doc = docOf(object);
  if (doc == nullptr) raise(kErrorArgument, "no such structure element");
  return doc;
}

// The null object, whose `a` is 0, when the catalogue has no dictionary there.
ObxObj treeRoot(HostDoc doc) {
  const ObxObj root = dictGet(catalogueOf(doc), names().treeRoot);
  return isDict(root) ? root : ObxObj{};
}

ObxObj neededRoot(HostDoc doc) {
  const ObxObj root = treeRoot(doc);
  if (root.a == 0) raise(kErrorArgument, "the document has no structure tree");
  return root;
}

// One value itself, several as an array: the form of "K", "A", "C" and of the classes in the class map.

std::int32_t countOf(ObxObj values) {
  // Nothing gives 0, a lone value 1, and an array its length, which may be 0.
  if (values.a == 0) return 0;
  return kindOf(values) == kHostArray ? lengthOf(values) : 1;
}

// A lone value answers to index 0 only, so a loop up to `countOf` works for both forms.
ObxObj valueAt(ObxObj values, std::int32_t index) {
  if (kindOf(values) == kHostArray) return arrayGet(values, index);
  return index == 0 ? values : ObxObj{};
}

/// The array under the key, made from the single value when there is one; null when there is no value.
ObxObj arrayUnder(ObxObj dict, HostAtom key) {
  const ObxObj values = dictGet(dict, key);
  if (values.a == 0 || kindOf(values) == kHostArray) return values;
  const ObxObj array = newArray(docOf(dict));
  arrayInsert(array, 0, values);
  dictPut(dict, key, array);
  return array;
}

// The first value is stored bare and the second makes the array: after x there is x, after y there
// is [x y].
void append(ObxObj dict, HostAtom key, ObxObj value) {
  if (const ObxObj array = arrayUnder(dict, key); array.a != 0)
    arrayInsert(array, kHostArrayEnd, value);
  else
    dictPut(dict, key, value);
}

// Kids.

std::int32_t kidCount(ObxObj owner) { return countOf(dictGet(owner, names().k)); }
// The kid as it stands under "K": a number, a reference dictionary or an element.
ObxObj rawKid(ObxObj owner, std::int32_t index) { return valueAt(dictGet(owner, names().k), index); }

// A bare number and an "MCR" dictionary both are marked content. A dictionary of any other type,
// or of none, passes for an element, since elements may leave out their type.
HostAtom kindOfKid(ObxObj kid) {
  if (kindOf(kid) == kHostInteger) return names().mc;
  if (!isDict(kid)) return kHostNoAtom;
  const HostAtom type = nameAt(kid, names().type);
  if (type == names().mcr) return names().mc;
  return type == names().objr ? names().objr : names().structElem;
}

// The new kid goes behind the one at index `after`; a negative index puts it first, one past the
// end puts it last. With three kids, 0 leads to place 1, and both 2 and 7 lead to place 3. An
// owner without kids gets the bare kid, whatever the index.
void insertKid(ObxObj owner, ObxObj kid, std::int32_t after) {
  const ObxObj array = arrayUnder(owner, names().k);
  if (array.a == 0) {
    dictPut(owner, names().k, kid);
    return;
  }
  const std::int32_t count = lengthOf(array);
  arrayInsert(array, after < 0 ? 0 : after >= count ? count : after + 1, kid);
}

// A lone kid is removed whatever the index says. An array that still holds one kid stays an array.
void removeKid(ObxObj owner, std::int32_t index) {
  const ObxObj kids = dictGet(owner, names().k);
  if (kindOf(kids) == kHostArray) arrayRemoveNth(kids, index);
  if (kindOf(kids) == kHostArray && lengthOf(kids) > 0) return;
  dictRemove(owner, names().k);
  // The page was the default for the kids. Once none is left it goes too, and `addMark` sets it
  // anew from the next mark.
  dictRemove(owner, names().pg);
}

// The kid's own page comes before the element's. A bare number has none of its own, so there the
// element's applies.
ObxObj pageOfKid(ObxObj element, ObxObj kid) {
  const ObxObj own = isDict(kid) ? dictGet(kid, names().pg) : ObxObj{};
  return isDict(own) ? own : dictGet(element, names().pg);
}

// Takes both forms, the bare number and the "MCID" of a reference. Anything but a number from 0 to
// INT32_MAX comes out as -1, save that a reference passes on a negative one as it is.
std::int32_t mcidOfKid(ObxObj kid) {
  std::int32_t mcid = -1;
  if (isDict(kid)) return integerAt(kid, names().mcid, &mcid) ? mcid : -1;
  QPDFObjectHandle& number = peekPlain(kid);
  return number.isInteger() && number.getIntValue() >= 0 && number.getIntValue() <= INT32_MAX
             ? static_cast<std::int32_t>(number.getIntValue())
             : -1;
}

// The document owns one record for each pair of page and number, so asking again for the same mark
// gives the same handle. The handle is the record's address, which `mcidOf` and `removeMark`
// recognise by the set of living records.
HostElem standIn(HostDoc doc, ObxObj page, std::int32_t mcid) {
  auto& mark = doc->marks[{page.b, mcid}];
  if (mark == nullptr) mark = std::make_shared<HostMarkRec>(page, mcid);
  return reinterpret_cast<HostElem>(mark.get());
}

// The handle may be a record from `standIn` or a real container of page content. The set has to be
// asked before the cast, for a container must not be read as a record.
std::int32_t mcidOf(HostElem container) {
  if (HostMarkRec::all().contains(container)) return reinterpret_cast<const HostMarkRec*>(container)->mcid;
  return containerAccess().mcid != nullptr ? containerAccess().mcid(container) : -1;
}

// The parent tree leads from marked content and objects to the elements that hold them.

/// The value under the dictionary's key into the parent tree.
ObxObj parentEntry(ObxObj dict, HostAtom key) {
  // Goes from the number in the dictionary to the entry in the parent tree. Under a page's
  // "StructParents" that is an array with one element for each mcid; under an object's
  // "StructParent" it is the element itself. Callers edit such an array in place, without putting
  // it back.
  std::int32_t number = 0;
  const HostDoc doc = docOf(dict);
  if (doc == nullptr || !integerAt(dict, key, &number)) return {};
  const ObxObj tree = dictGet(treeRoot(doc), names().parentTree);
  if (!isDict(tree)) return {};
  const auto& entries = numbersOf(tree);
  const auto found = entries.find(number);
  return found != entries.end() ? found->second : ObxObj{};
}

// Makes the parent tree when the root has none yet, and replaces an entry that has the same key.
void setParentEntry(HostDoc doc, std::int32_t key, ObxObj value) {
  const ObxObj root = neededRoot(doc);
  if (!isDict(dictGet(root, names().parentTree))) dictPut(root, names().parentTree, newDict(doc));
  changeNumbers(dictGet(root, names().parentTree)).insert_or_assign(key, value);
}

// Takes the larger of the root's stated next key and the highest used key plus one, because the
// stated one may be missing or too low. Stated 4 and highest 9 give 10, and 11 is stated next. The
// key is not entered here. Callers do that before they take another, since in a used-up range the
// search would find the same one again.
std::int32_t takeParentKey(HostDoc doc) {
  const ObxObj root = neededRoot(doc);
  std::int32_t stated = 0;
  if (!integerAt(root, names().nextKey, &stated) || stated < 0) stated = 0;
  // In 64 bits, so that one more than the highest key cannot overflow.
  std::int64_t key = stated;
  if (const ObxObj tree = dictGet(root, names().parentTree); isDict(tree)) {
    const auto& entries = numbersOf(tree);
    if (!entries.empty()) key = std::max<std::int64_t>(key, std::int64_t{entries.rbegin()->first} + 1);
    // INT32_MAX itself is not given out, because the next key, one higher, must fit as well.
    if (key >= INT32_MAX) {  // a file that used up the range: the first number that is free
      key = 0;
      // The entries are in order, so the first gap ends the walk: 0, 1 and 3 give 2. Negative keys
      // are passed over.
      for (auto entry = entries.lower_bound(0); entry != entries.end() && entry->first == key; ++entry) ++key;
    }
  } else if (key >= INT32_MAX) {
    // Without a tree no key is taken yet, so counting can begin anew.
    key = 0;
  }
  if (key >= INT32_MAX) raise(kErrorArgument, "the parent tree is full");
  const auto taken = static_cast<std::int32_t>(key);
  dictPut(root, names().nextKey, directInteger(doc, taken + 1));
  return taken;
}

/// Cuts what leads from the page's marked content to the element, unless another element has taken its place.
void forgetMark(ObxObj element, ObxObj page, std::int32_t mcid) {
  const ObxObj owners = parentEntry(page, names().structParents);
  // The place is emptied and not taken out: its index is the mcid, and the marks behind it would
  // otherwise lead to the wrong elements.
  if (kindOf(owners) == kHostArray && mcid >= 0 && equal(arrayGet(owners, mcid), element) != 0)
    arrayPut(owners, mcid, {});
}

// Does nothing unless the tree leads from the object to this very element, so a reference left
// over in one element does not cut the object's tie to another.
void forgetObject(ObxObj element, ObxObj object) {
  const HostAtom key = names().structParent;
  if (element.a == 0 || equal(parentEntry(object, key), element) == 0) return;
  std::int32_t number = 0;
  // The number has to be read before the key is removed below, for it is the only way to the
  // entry.
  if (integerAt(object, key, &number))
    changeNumbers(dictGet(treeRoot(docOf(object)), names().parentTree)).erase(number);
  dictRemove(object, key);
}

// Takes the element's ID out of the ID tree but leaves it in the element itself. If two elements
// bear the same ID, the entry stays when it leads to the other one.
void forgetId(ObxObj element) {
  QPDFObjectHandle& id = peekPlain(dictGet(element, names().id));
  const HostDoc doc = docOf(element);
  if (!id.isString()) return;
  const ObxObj tree = dictGet(treeRoot(doc), names().idTree);
  if (!isDict(tree)) return;
  const auto found = namesOf(tree).find(id.getStringValue());
  if (found != namesOf(tree).end() && equal(found->second, element) != 0)
    changeNames(tree).erase(id.getStringValue());
}

// Reading.

HostBool getRoot(HostDoc doc, ObxObj* root) {
  if (doc == nullptr) raise(kErrorArgument, "no document");
  const ObxObj found = treeRoot(doc);
  // The caller may pass null to learn only whether there is a tree.
  if (root != nullptr) *root = found;
  return found.a != 0;
}

HostAtom elemType(ObxObj element) { return nameAt(element, names().s); }
void rootKid(ObxObj root, std::int32_t index, ObxObj* kid) { *kid = rawKid(root, index); }

// Whatever is no dictionary counts as absent, and then the result is the null object.
HostBool dictUnder(ObxObj dict, HostAtom key, ObxObj* out) {
  const ObxObj found = dictGet(dict, key);
  *out = isDict(found) ? found : ObxObj{};
  return out->a != 0;
}
HostBool getRoleMap(ObxObj root, ObxObj* out) { return dictUnder(root, names().roleMap, out); }
HostBool getClassMap(ObxObj root, ObxObj* out) { return dictUnder(root, names().classMap, out); }

HostBool findById(ObxObj root, const char* id, std::int32_t length, ObxObj* element) {
  *element = {};
  const ObxObj tree = dictGet(root, names().idTree);
  if (!isDict(tree) || id == nullptr || length < 0) return 0;
  // Made with its length, since an ID is a string of bytes and may have zeros within.
  const auto found = namesOf(tree).find(std::string(id, static_cast<std::size_t>(length)));
  if (found == namesOf(tree).end()) return 0;
  const ObxObj held = found->second;
  // An entry that leads to no dictionary is treated like a missing one.
  if (isDict(held)) *element = held;
  return element->a != 0;
}

// Raises for an element that has not been put anywhere yet, as `createElement` leaves it. Both
// results may be null when they are not wanted.
void parentOf(ObxObj element, ObxObj* parent, HostBool* parentIsRoot) {
  const ObxObj found = dictGet(element, names().p);
  if (!isDict(found)) raise(kErrorArgument, "a structure element without a parent");
  if (parent != nullptr) *parent = found;
  if (parentIsRoot != nullptr) *parentIsRoot = equal(found, treeRoot(docOf(element)));
}

/// The index-th value that is no revision number; the null object behind the last. Counts them in *count.
ObxObj unnumbered(ObxObj values, std::int32_t index, std::int32_t* count) {
  // Attributes and classes may be followed by revision numbers, which are skipped. In [x 0 y],
  // index 1 finds y and the count is 2. The walk goes on after a find, as the count is to cover
  // all values.
  std::int32_t seen = 0;
  ObxObj found;
  found = {};
  for (std::int32_t i = 0, all = countOf(values); i < all; ++i) {
    const ObxObj value = valueAt(values, i);
    if (value.a == 0 || kindOf(value) == kHostInteger) continue;
    if (seen++ == index) found = value;
  }
  if (count != nullptr) *count = seen;
  return found;
}

std::int32_t countAttributes(ObxObj element) {
  std::int32_t count = 0;
  // Index -1 matches no value, so this only counts.
  unnumbered(dictGet(element, names().a), -1, &count);
  return count;
}
void attributeAt(ObxObj element, std::int32_t index, ObxObj* attribute) {
  *attribute = unnumbered(dictGet(element, names().a), index, nullptr);
}
std::int32_t countClasses(ObxObj element) {
  std::int32_t count = 0;
  unnumbered(dictGet(element, names().c), -1, &count);
  return count;
}
HostAtom classAt(ObxObj element, std::int32_t index) {
  QPDFObjectHandle& name = peekPlain(unnumbered(dictGet(element, names().c), index, nullptr));
  return name.isName() ? atom(std::string_view(name.getName()).substr(1)) : kHostNoAtom;
}

HostAtom getKid(ObxObj element, std::int32_t index, ObxObj* kid, HostElem* container, ObxObj* page) {
  const ObxObj raw = rawKid(element, index);
  const HostAtom kind = kindOfKid(raw);
  // Only marked content and objects lie on a page; for an element the page stays the null object.
  const ObxObj onPage = kind == names().mc || kind == names().objr ? pageOfKid(element, raw) : ObxObj{};
  if (kid != nullptr)
    *kid = kind == kHostNoAtom ? ObxObj{} : kind == names().objr ? dictGet(raw, names().obj) : raw;
  if (container != nullptr)
    *container = kind == names().mc ? standIn(docOf(element), onPage, mcidOfKid(raw)) : nullptr;
  if (page != nullptr) *page = onPage;
  return kind;
}

// The buffer must have room for 256 bytes. A longer ID is cut there, no zero is put behind it, and
// the number of bytes copied is returned.
std::int32_t getId(ObxObj element, char* buffer) {
  QPDFObjectHandle& id = peekPlain(dictGet(element, names().id));
  if (!id.isString() || buffer == nullptr) return 0;
  const std::string bytes = id.getStringValue();
  return static_cast<std::int32_t>(bytes.copy(buffer, 256));
}

// Asks the document instead of climbing from parent to parent, so it also works for an element
// that is not in the tree yet.
void rootOfElement(ObxObj element, ObxObj* root) { *root = treeRoot(ownerOf(element)); }
HostAtom attributeOwner(ObxObj attribute) { return nameAt(attribute, names().o); }

// The way back from a mark: its mcid is the index into the array that the page's number leads to.
// Without a container, an mcid or such an array the result is the null object.
void elementOfMark(ObxObj page, HostElem container, ObxObj* element) {
  *element = {};
  const std::int32_t mcid = container != nullptr ? mcidOf(container) : -1;
  const ObxObj owners = parentEntry(page, names().structParents);
  if (mcid < 0 || kindOf(owners) != kHostArray) return;
  if (const ObxObj owner = arrayGet(owners, mcid); isDict(owner)) *element = owner;
}

void elementOfObject(ObxObj object, ObxObj* element) {
  *element = parentEntry(object, names().structParent);
  // The second key can lead to an array, as it does for pages with marked content; that is not an
  // element, and the next line clears it.
  if (!isDict(*element)) *element = parentEntry(object, names().structParents);
  if (!isDict(*element)) *element = {};
}

// Looks up one step. A role that is itself mapped further is not followed.
HostAtom mappedRole(ObxObj roleMap, HostAtom type) { return nameAt(roleMap, type); }
HostBool hasRole(ObxObj roleMap, HostAtom type, HostAtom standardType) {
  // A type that is not in the map gives no atom either, so without the first test it would match a
  // missing standard type.
  return standardType != kHostNoAtom && nameAt(roleMap, type) == standardType;
}

std::int32_t classSize(ObxObj classMap, HostAtom name) {
  const ObxObj attributes = dictGet(classMap, name);
  std::int32_t count = 0;
  unnumbered(attributes, -1, &count);
  // 0 means that the map lacks the class. One that is there counts as at least 1, even if its
  // array is empty.
  return attributes.a == 0 ? 0 : std::max(count, 1);
}

// The object behind a reference; any other kid is handed back as it is.
void referredObject(ObxObj kid, ObxObj* object) {
  *object = kindOfKid(kid) == names().objr ? dictGet(kid, names().obj) : kid;
}

// Writing.

void createRoot(HostDoc doc, ObxObj* root) {
  // The new root takes the place of one that the catalogue may have. It starts with its type
  // alone: `setParentEntry` and `setId` make the two trees when they first need them.
  if (doc == nullptr) raise(kErrorArgument, "no document");
  const ObxObj made = newDict(doc);
  dictPut(made, names().type, newName(doc, names().treeRoot));
  dictPut(catalogueOf(doc), names().treeRoot, made);
  if (root != nullptr) *root = made;
}

void removeRoot(HostDoc doc) {
  if (doc == nullptr) raise(kErrorArgument, "no document");
  // Only the catalogue's entry goes. The numbers on pages and objects stay, but `parentEntry`
  // finds no tree for them any more.
  dictRemove(catalogueOf(doc), names().treeRoot);
}

void createMap(ObxObj root, HostAtom key, ObxObj* out) {
  const ObxObj made = newDict(ownerOf(root));
  // A map that was there before is replaced, not extended.
  dictPut(root, key, made);
  if (out != nullptr) *out = made;
}
void createRoleMap(ObxObj root, ObxObj* out) { createMap(root, names().roleMap, out); }
void createClassMap(ObxObj root, ObxObj* out) { createMap(root, names().classMap, out); }
void removeRoleMap(ObxObj root) { dictRemove(root, names().roleMap); }

// The element belongs to no owner yet; `addElement` gives it one.
void createElement(HostDoc doc, ObxObj* element) {
  if (doc == nullptr || element == nullptr) raise(kErrorArgument, "no document");
  *element = newDict(doc);
  dictPut(*element, names().type, newName(doc, names().structElem));
}

void setType(ObxObj element, HostAtom type) { dictPut(element, names().s, newName(ownerOf(element), type)); }
void addAttribute(ObxObj element, ObxObj attribute) { append(element, names().a, attribute); }
void addClass(ObxObj element, HostAtom name) { append(element, names().c, newName(ownerOf(element), name)); }

// The owner may be the root or an element. A kid that moves has to be removed from its old owner
// by the caller, for this only adds it and sets its new parent.
void addElement(ObxObj owner, ObxObj kid, std::int32_t after) {
  if (!isDict(owner) || !isDict(kid)) raise(kErrorArgument, "not a structure element");
  insertKid(owner, kid, after);
  dictPut(kid, names().p, owner);
}

// Gives the container a new mcid and enters it on both sides, in the page's array of the parent
// tree and among the element's kids.
void addMark(ObxObj element, ObxObj page, HostElem container, std::int32_t after) {
  if (!isDict(element) || !isDict(page)) raise(kErrorArgument, "marked content needs an element and a page");
  if (container == nullptr || HostMarkRec::all().contains(container) || containerAccess().setMcid == nullptr)
    raise(kErrorArgument, "marked content needs a container");
  const HostDoc doc = docOf(element);
  ObxObj owners = parentEntry(page, names().structParents);
  // The page's first mark: an array goes into the parent tree under a new key, and the page gets
  // that key.
  if (kindOf(owners) != kHostArray) {
    const std::int32_t key = takeParentKey(doc);
    owners = newArray(doc);
    setParentEntry(doc, key, owners);
    dictPut(page, names().structParents, directInteger(doc, key));
  }
  // The next index in the page's array is the new mcid. After three entries it is 3, and the
  // element then lands at index 3, where `elementOfMark` looks for it.
  const std::int32_t mcid = lengthOf(owners);
  containerAccess().setMcid(container, mcid);
  arrayInsert(owners, kHostArrayEnd, element);

  // The first page becomes the element's default, so that its marks there can be bare numbers.
  if (!isDict(dictGet(element, names().pg))) dictPut(element, names().pg, page);
  ObxObj kid = directInteger(doc, mcid);
  // A mark on another page must name that page. If the element is on page 1, mcid 3 there becomes
  // just 3, and on page 2 a dictionary with type, page and number.
  if (equal(dictGet(element, names().pg), page) == 0) {
    const ObxObj reference = newDirectDict(doc);
    dictPut(reference, names().type, newName(doc, names().mcr));
    dictPut(reference, names().pg, page);
    dictPut(reference, names().mcid, kid);
    kid = reference;
  }
  insertKid(element, kid, after);
}

void addObject(ObxObj element, ObxObj page, ObxObj object, std::int32_t after) {
  if (!isDict(element) || (!isDict(object) && kindOf(object) != kHostStreamObj))
    raise(kErrorArgument, "an object reference needs an element and an object");
  const HostDoc doc = docOf(element);
  // A reference cannot lead from one document into another.
  if (docOf(object) != doc) raise(kErrorArgument, "an object of another document");
  // Made indirect in place: whatever holds it refers to it from now on.
  if (!isIndirect(object)) doc->pdf->makeIndirectObject(peek(object));

  std::int32_t key = 0;
  // A key that the object already has is used again, and its entry then leads to this element. If
  // the entry is an array it belongs to marked content, and overwriting it would cut all those
  // marks off, so a new key is taken.
  if (!integerAt(object, names().structParent, &key) || key < 0 ||
      kindOf(parentEntry(object, names().structParent)) == kHostArray) {
    key = takeParentKey(doc);
    dictPut(object, names().structParent, directInteger(doc, key));
  }
  setParentEntry(doc, key, element);

  const ObxObj reference = newDirectDict(doc);
  dictPut(reference, names().type, newName(doc, names().objr));
  dictPut(reference, names().obj, object);
  // Without a page of its own, the reference falls back on the element's in `pageOfKid`.
  if (isDict(page)) dictPut(reference, names().pg, page);
  insertKid(element, reference, after);
}

// The kid may be given as it stands under "K" or as the object that a reference leads to. Bare
// numbers are passed over; those are for `removeMark`. Only the first match is removed.
void removeElementOrObject(ObxObj owner, ObxObj kid) {
  if (kid.a == 0) return;
  for (std::int32_t i = 0, count = kidCount(owner); i < count; ++i) {
    const ObxObj raw = rawKid(owner, i);
    if (!isDict(raw)) continue;
    const bool reference = kindOfKid(raw) == names().objr;
    // Fetched before the removal, since `forgetObject` needs it after the reference is gone.
    const ObxObj object = reference ? dictGet(raw, names().obj) : ObxObj{};
    if (equal(raw, kid) == 0 && (!reference || equal(object, kid) == 0)) continue;
    removeKid(owner, i);
    if (reference)
      forgetObject(owner, object);
    else
      forgetId(kid);
    // The count and the indices no longer hold after a removal, so the loop must not go on.
    return;
  }
}

// Removes the first mark that fits. Without a container, that is the element's first mark on the
// page.
void removeMark(ObxObj element, ObxObj page, HostElem container) {
  const std::int32_t wanted = container != nullptr ? mcidOf(container) : -1;
  if (!isDict(page) && HostMarkRec::all().contains(container))
    page = reinterpret_cast<const HostMarkRec*>(container)->page;
  for (std::int32_t i = 0, count = kidCount(element); i < count; ++i) {
    const ObxObj raw = rawKid(element, i);
    if (kindOfKid(raw) != names().mc || equal(pageOfKid(element, raw), page) == 0) continue;
    // Read while the kid is still in place, for the parent tree is then changed by this number.
    const std::int32_t mcid = mcidOfKid(raw);
    if (container != nullptr && mcid != wanted) continue;
    forgetMark(element, page, mcid);
    removeKid(element, i);
    return;
  }
}

void setId(ObxObj element, const char* id, std::int32_t length) {
  const HostDoc doc = ownerOf(element);
  const std::string bytes =
      id != nullptr && length > 0 ? std::string(id, static_cast<std::size_t>(length)) : "";
  // Must come before the new ID is put in, because the old entry is found by the ID that the
  // element still has.
  forgetId(element);
  dictPut(element, names().id, directString(doc, bytes));
  const ObxObj root = treeRoot(doc);
  // Without a root the ID stands in the element alone, and `findById` will not find it.
  if (root.a == 0) return;
  if (!isDict(dictGet(root, names().idTree))) dictPut(root, names().idTree, newDict(doc));
  // If another element has the same ID, the entry now leads to this one, and the other's
  // `forgetId` will leave it alone.
  changeNames(dictGet(root, names().idTree)).insert_or_assign(bytes, element);
}

// Has nothing to do: the elements are read from the document at each call, and nothing is held
// here for one of them.
void leaveElement(ObxObj) {}

void mapRole(ObxObj roleMap, HostAtom type, HostAtom standardType) {
  dictPut(roleMap, type, newName(ownerOf(roleMap), standardType));
}
void unmapRole(ObxObj roleMap, HostAtom type, std::int32_t) {
  // A map that does not exist is no error here, unlike in `mapRole`, which raises.
  if (isDict(roleMap)) dictRemove(roleMap, type);
}
void addClassAttribute(ObxObj classMap, HostAtom name, ObxObj attribute) {
  // The first attribute of a class stands bare, and the second turns the entry into an array.
  append(classMap, name, attribute);
}
void removeClass(ObxObj classMap, HostAtom name) {
  if (isDict(classMap)) dictRemove(classMap, name);
}

// Root and elements both keep their kids under "K", so `kidCount` stands for both.
const TablePart<StructReadTable> reading(0x80000, [](auto& table) {
  table.provide(HostStructTreeGetRoot, guarded<getRoot>)
      .provide(HostStructElemGetType, guarded<elemType>)
      .provide(HostStructTreeRootGetKid, guarded<rootKid>)
      .provide(HostStructTreeRootGetRoleMap, guarded<getRoleMap>)
      .provide(HostStructTreeRootGetClassMap, guarded<getClassMap>)
      .provide(HostStructTreeRootFindByID, guarded<findById>)
      .provide(HostStructTreeRootGetNumKids, guarded<kidCount>)
      .provide(HostStructElemGetParentOrRoot, guarded<parentOf>)
      .provide(HostStructElemGetNumAttrObjs, guarded<countAttributes>)
      .provide(HostStructElemGetAttrObj, guarded<attributeAt>)
      .provide(HostStructElemGetNumClasses, guarded<countClasses>)
      .provide(HostStructElemGetClass, guarded<classAt>)
      .provide(HostStructElemGetNumKids, guarded<kidCount>)
      .provide(HostStructElemGetKid, guarded<getKid>)
      .provide(HostStructElemGetID, guarded<getId>)
      .provide(HostStructElemGetTreeRoot, guarded<rootOfElement>)
      .provide(HostStructAttrGetOwner, guarded<attributeOwner>)
      .provide(HostStructElemOfContainer, guarded<elementOfMark>)
      .provide(HostStructElemGetParent, guarded<elementOfObject>)
      .provide(HostRoleMapGetDirect, guarded<mappedRole>)
      .provide(HostRoleMapHasRole, guarded<hasRole>)
      .provide(HostClassMapCountAttrs, guarded<classSize>)
      .provide(HostStructKidGetReferredObj, guarded<referredObject>);
});

// Functions that can raise are entered through `guarded`; `leaveElement` does nothing and goes in
// bare. As an owner may be the root or an element, `addElement` and `removeElementOrObject` appear
// for both.
const TablePart<StructWriteTable> writing(0x80000, [](auto& table) {
  table.provide(HostStructTreeRootCreate, guarded<createRoot>)
      .provide(HostStructTreeRootRemove, guarded<removeRoot>)
      .provide(HostStructElemInsertKid, guarded<removeElementOrObject>)
      .provide(HostStructTreeRootCreateRoleMap, guarded<createRoleMap>)
      .provide(HostStructElemNew, guarded<createElement>)
      .provide(HostStructElemSetType, guarded<setType>)
      .provide(HostStructElemAddAttrObj, guarded<addAttribute>)
      .provide(HostStructElemAddClass, guarded<addClass>)
      .provide(HostStructElemAddKidMC, guarded<addMark>)
      .provide(HostStructElemAddKidObj, guarded<addObject>)
      .provide(HostStructElemRemoveKid, guarded<removeElementOrObject>)
      .provide(HostStructElemRemoveKidMC, guarded<removeMark>)
      .provide(HostStructElemSetID, guarded<setId>)
      .provide(HostStructElemWillBeReplaced, leaveElement)
      .provide(HostRoleMapMap, guarded<mapRole>)
      .provide(HostRoleMapUnmap, guarded<unmapRole>)
      .provide(HostClassMapAddAttr, guarded<addClassAttribute>)
      .provide(HostClassMapRemoveClass, guarded<removeClass>)
      .provide(HostStructTreeRootInsertKid, guarded<addElement>)
      .provide(HostStructTreeRootRemoveKid, guarded<removeElementOrObject>)
      .provide(HostStructTreeRootRemoveRoleMap, guarded<removeRoleMap>)
      .provide(HostStructTreeRootCreateClassMap, guarded<createClassMap>)
      .provide(HostStructElemAddKid, guarded<addElement>);
});

}  // namespace

}  // namespace headless
