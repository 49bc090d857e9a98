/*
 * Loads a number or name tree into a sorted map at first use, answers lookups and edits from that
 * map, and writes it back as one array or a two-level tree. Readers go through numbersOf and
 * namesOf; writers go through changeNumbers and changeNames, which also mark the tree. Maps and
 * marks live in the document's trees, so lookups, edits and settling share them. An edit stands
 * only in the map until settleTrees runs.
 */
#include "headless/document/trees.h"

#include <algorithm>
#include <set>

#include "headless/document/objects.h"
#include "host/doc_model.h"

// Number and name trees. They are held in sorted maps beside their dictionaries, because files have them as
// one array of ten thousand entries, out of order, with wrong limits, or leading back to themselves.

namespace headless {

namespace {

/// Gives every pair of entries below the node to take, in the order of the file.
template <class Take>
void readNodes(const QPDFObjectHandle& root, const std::string& entries, Take&& take) {
  // An explicit stack instead of recursion, so a deeply nested tree can't exhaust the call stack.
  std::vector<QPDFObjectHandle> open{root};
  std::set<QPDFObjGen> seen;
  while (!open.empty()) {
    QPDFObjectHandle node = open.back();
    open.pop_back();
    // Only indirect nodes can lead back to themselves, so only they are remembered; one reached a
    // second time is skipped, which ends a loop.
    if (!node.isDictionary() || (node.isIndirect() && !seen.insert(node.getObjGen()).second)) continue;
    if (auto pairs = node.getKey(entries); pairs.isArray()) {
      // Key and value alternate, and a last key without a value is dropped: five items give two
      // pairs. A direct null value counts as no entry, while a reference is passed on whatever it
      // leads to.
      const auto items = pairs.getArrayAsVector();
      for (std::size_t i = 0; i + 1 < items.size(); i += 2)
        if (QPDFObjectHandle value = items[i + 1]; value.isIndirect() || !value.isNull())
          take(items[i], value);
    }
    if (auto kids = node.getKey("/Kids"); kids.isArray()) {
      auto items = kids.getArrayAsVector();
      // Pushed in reverse so that the first kid is popped first, which keeps the order of the
      // file. The order matters because the callers keep the first of two equal keys.
      open.insert(open.end(), items.rbegin(), items.rend());
    }
  }
}

// Replaces the whole content of the tree with the map. Up to 64 entries stay in the root; more are
// split among kids one level down, so 150 entries become kids of 64, 64 and 22. The map's order
// gives the sorted keys that lookup by limits needs.
template <class Map, class NewKey>
void writeNodes(ObxObj root, HostAtom entries, const Map& map, NewKey&& newKey) {
  using enum PackedObject::Kind;
  using enum PackedObject::Form;
  constexpr std::size_t perNode = 64;
  const HostDoc doc = docOf(root);
  const HostAtom kidsKey = atom("Kids"), limitsKey = atom("Limits");
  // Old kids must go even when the new tree fits in the root: readNodes takes entries and kids of
  // the same node, so removed entries would come back.
  dictRemove(root, kidsKey);
  dictRemove(root, limitsKey);
  const auto pairs = [&](auto from, std::size_t count) {
    const ObxObj items = newPacked(doc, array, direct);
    for (; count > 0; --count, ++from) {
      arrayInsert(items, kHostArrayEnd, newKey(doc, from->first));
      arrayInsert(items, kHostArrayEnd, from->second);
    }
    return items;
  };
  if (map.size() <= perNode) {
    dictPut(root, entries, pairs(map.begin(), map.size()));
    return;
  }
  // The entries now belong to the kids; left here as well, they would be read twice.
  dictRemove(root, entries);
  const ObxObj kids = newPacked(doc, array, direct);
  std::size_t left = map.size();
  for (auto at = map.begin(); left > 0;) {
    const std::size_t count = std::min(left, perNode);
    const auto first = at;
    std::advance(at, static_cast<std::ptrdiff_t>(count));
    const ObxObj kid = newPacked(doc, dictionary, indirect), limits = newPacked(doc, array, direct);
    arrayInsert(limits, kHostArrayEnd, newKey(doc, first->first));
    // The iterator already stands past this group, so the one before it holds the group's highest
    // key.
    arrayInsert(limits, kHostArrayEnd, newKey(doc, std::prev(at)->first));
    dictPut(kid, limitsKey, limits);
    dictPut(kid, entries, pairs(first, count));
    arrayInsert(kids, kHostArrayEnd, kid);
    left -= count;
  }
  dictPut(root, kidsKey, kids);
}

// The record is created at the first call for a dictionary. Its handle is set every time, because
// settleTrees has nothing else to write through.
Tree& treeOf(ObxObj handle) {
  if (kindOf(handle) != kHostDict) raise(kErrorArgument, "not a tree");
  Tree& tree = docOf(handle)->trees[handle.b];
  tree.dict = handle;
  return tree;
}

Tree& numberTree(ObxObj handle) {
  Tree& tree = treeOf(handle);
  if (!tree.numbersRead) {
    readNodes(viewOf(handle), "/Nums", [&](QPDFObjectHandle key, const QPDFObjectHandle& value) {
      if (!key.isInteger()) return;
      const long long number = key.getIntValue();
      // Numbers that don't fit 32 bits are left out rather than wrapped: 2147483648 would
      // otherwise turn into a negative key. With emplace, a repeated key keeps its first value.
      if (number >= INT32_MIN && number <= INT32_MAX)
        tree.numbers.emplace(static_cast<std::int32_t>(number), toHost(docOf(handle), value));
    });
    // Set only after the reading is done, so a reading that raises is tried again at the next
    // call.
    tree.numbersRead = true;
  }
  return tree;
}

Tree& nameTree(ObxObj handle) {
  Tree& tree = treeOf(handle);
  if (!tree.namesRead) {
    readNodes(viewOf(handle), "/Names", [&](QPDFObjectHandle key, const QPDFObjectHandle& value) {
      if (key.isString()) tree.names.emplace(key.getStringValue(), toHost(docOf(handle), value));
    });
    tree.namesRead = true;
  }
  return tree;
}

}  // namespace

std::map<std::int32_t, ObxObj>& numbersOf(ObxObj dict) { return numberTree(dict).numbers; }
std::map<std::string, ObxObj>& namesOf(ObxObj dict) { return nameTree(dict).names; }

// The mark is set before the caller has changed anything. Call this anew for each round of edits:
// settleTrees clears the mark, and changes made later through an old reference would not be
// written.
std::map<std::int32_t, ObxObj>& changeNumbers(ObxObj dict) {
  Tree& tree = numberTree(dict);
  tree.numbersChanged = true;
  return tree.numbers;
}

std::map<std::string, ObxObj>& changeNames(ObxObj dict) {
  Tree& tree = nameTree(dict);
  tree.namesChanged = true;
  return tree.names;
}

void settleTrees(HostDoc doc) {
  settleArrays(doc);
  wakeArrays(doc);
  for (auto& [place, tree] : doc->trees) {
    if (tree.numbersChanged) writeNodes(tree.dict, atom("Nums"), tree.numbers, directInteger);
    if (tree.namesChanged) writeNodes(tree.dict, atom("Names"), tree.names, directString);
    // Cleared after both writes, so a tree whose writing raised stays marked. The maps are kept
    // and go on answering lookups.
    tree.numbersChanged = tree.namesChanged = false;
  }
}

// Trees go first, so that the objects writeNodes creates already exist when unpackShells runs.
void settle(HostDoc doc) {
  settleTrees(doc);
  unpackShells(doc);
}

namespace {

bool isTree(ObxObj handle) { return kindOf(handle) == kHostDict; }

// The length decides, not a terminator, so a name may hold zero bytes. A null pointer or a length
// of zero or less gives the empty name.
std::string nameText(const char* bytes, std::int32_t length) {
  return bytes != nullptr && length > 0 ? std::string(bytes, static_cast<std::size_t>(length))
                                        : std::string();
}

ObxObj sameTree(ObxObj dict) { return isTree(dict) ? dict : ObxObj{}; }
ObxObj treeDict(ObxObj tree) { return tree; }
HostBool treeIsValid(ObxObj tree) { return isTree(tree); }

// A handle that is no dictionary answers 0 with an empty result, where namesOf would raise.
HostBool nameTreeGet(ObxObj tree, const char* name, std::int32_t length, ObxObj* out) {
  *out = {};
  if (!isTree(tree)) return 0;
  const auto& names = namesOf(tree);
  const auto found = names.find(nameText(name, length));
  if (found != names.end()) *out = found->second;
  return out->a != 0;
}

// Looks before it marks: removing an absent name leaves the tree unmarked, so it isn't rewritten
// for nothing.
void nameTreeRemove(ObxObj tree, const char* name, std::int32_t length) {
  if (isTree(tree) && namesOf(tree).contains(nameText(name, length)))
    changeNames(tree).erase(nameText(name, length));
}

// Has no check of its own, so a handle that is no dictionary raises in treeOf. Unlike reading,
// where the first value wins, a put replaces the value already there.
void numTreePut(ObxObj tree, std::int32_t key, ObxObj value) {
  auto& numbers = changeNumbers(tree);
  numbers.insert_or_assign(key, fromWord(docOf(tree), wordOf(docOf(tree), value)));
}

HostBool numTreeGet(ObxObj tree, std::int32_t key, ObxObj* out) {
  *out = {};
  if (!isTree(tree)) return 0;
  const auto& numbers = numbersOf(tree);
  const auto found = numbers.find(key);
  if (found != numbers.end()) *out = found->second;
  return out->a != 0;
}

void numTreeRemove(ObxObj tree, std::int32_t key) {
  if (isTree(tree) && numbersOf(tree).contains(key)) changeNumbers(tree).erase(key);
}

// Goes through the keys in ascending order until the procedure answers 0. Entries it adds or
// removes meanwhile don't alter the round under way.
void numTreeEnum(ObxObj tree, HostObjEnumProc procedure, void* data) {
  if (!isTree(tree)) return;
  const auto numbers = numbersOf(tree);  // a copy: the procedure may call anything
  const HostDoc doc = docOf(tree);
  for (const auto& [key, value] : numbers)
    if (procedure(directInteger(doc, key), value, data) == 0) return;
}

std::int32_t noTreeAnswer(ObxObj) { return 0; }

const TablePart<DocModelTable> trees(0x80000, [](auto& table) {
  table.provide(HostNumTreeFromObj, guarded<sameTree>)
      .provide(HostNumTreeFromObjEx, guarded<sameTree>)
      .provide(HostNumTreeFromRestoreObj, guarded<treeDict>)
      .provide(HostNumTreeIsValid, guarded<treeIsValid>)
      .provide(HostNameTreeGet, guarded<nameTreeGet>)
      .provide(HostNameTreeRemove, guarded<nameTreeRemove>)
      .provide(HostNumTreePut, guarded<numTreePut>)
      .provide(HostNumTreeGet, guarded<numTreeGet>)
      .provide(HostNumTreeRemove, guarded<numTreeRemove>)
      .provide(HostNumTreeEnum, guarded<numTreeEnum>)
      .provide(HostModelOp359, guarded<noTreeAnswer>);
});

}  // namespace

}  // namespace headless
