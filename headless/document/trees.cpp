#include "headless/document/trees.h"

#include <algorithm>
#include <set>

#include "host/doc_model.h"

// Number and name trees. They are held in sorted maps beside their dictionaries, because files have them as
// one array of ten thousand entries, out of order, with wrong limits, or leading back to themselves.

namespace headless {

namespace {

/// Gives every pair of entries below the node to take, in the order of the file.
template <class Take>
void readNodes(const QPDFObjectHandle& root, const std::string& entries, Take&& take) {
  std::vector<QPDFObjectHandle> open{root};
  std::set<QPDFObjGen> seen;
  while (!open.empty()) {
    QPDFObjectHandle node = open.back();
    open.pop_back();
    if (!node.isDictionary() || (node.isIndirect() && !seen.insert(node.getObjGen()).second)) continue;
    if (auto pairs = node.getKey(entries); pairs.isArray()) {
      const auto items = pairs.getArrayAsVector();
      for (std::size_t i = 0; i + 1 < items.size(); i += 2)
        if (QPDFObjectHandle value = items[i + 1]; value.isIndirect() || !value.isNull())
          take(items[i], value);
    }
    if (auto kids = node.getKey("/Kids"); kids.isArray()) {
      auto items = kids.getArrayAsVector();
      open.insert(open.end(), items.rbegin(), items.rend());
    }
  }
}

template <class Map, class NewKey>
void writeNodes(QPDF& pdf, QPDFObjectHandle root, const std::string& entries, const Map& map,
                NewKey&& newKey) {
  constexpr std::size_t perNode = 64;
  root.removeKey("/Kids");
  root.removeKey("/Limits");
  const auto pairs = [&](auto from, std::size_t count) {
    std::vector<QPDFObjectHandle> items;
    for (; count > 0; --count, ++from) {
      items.push_back(newKey(from->first));
      items.push_back(from->second);
    }
    return QPDFObjectHandle::newArray(items);
  };
  if (map.size() <= perNode) {
    root.replaceKey(entries, pairs(map.begin(), map.size()));
    return;
  }
  root.removeKey(entries);
  std::vector<QPDFObjectHandle> kids;
  std::size_t left = map.size();
  for (auto at = map.begin(); left > 0;) {
    const std::size_t count = std::min(left, perNode);
    const auto first = at;
    std::advance(at, static_cast<std::ptrdiff_t>(count));
    auto kid = QPDFObjectHandle::newDictionary();
    kid.replaceKey("/Limits",
                   QPDFObjectHandle::newArray({newKey(first->first), newKey(std::prev(at)->first)}));
    kid.replaceKey(entries, pairs(first, count));
    kids.push_back(pdf.makeIndirectObject(kid));
    left -= count;
  }
  root.replaceKey("/Kids", QPDFObjectHandle::newArray(kids));
}

Tree& treeOf(ObxObj handle) {
  QPDFObjectHandle dict = peek(handle);
  if (!dict.isDictionary()) raise(kErrorArgument, "not a tree");
  Tree& tree = docOf(handle)->trees[handle.b];
  tree.dict = dict;
  return tree;
}

Tree& numberTree(ObxObj handle) {
  Tree& tree = treeOf(handle);
  if (!tree.numbersRead) {
    readNodes(tree.dict, "/Nums", [&](QPDFObjectHandle key, const QPDFObjectHandle& value) {
      if (!key.isInteger()) return;
      const long long number = key.getIntValue();
      if (number >= INT32_MIN && number <= INT32_MAX)
        tree.numbers.emplace(static_cast<std::int32_t>(number), value);
    });
    tree.numbersRead = true;
  }
  return tree;
}

Tree& nameTree(ObxObj handle) {
  Tree& tree = treeOf(handle);
  if (!tree.namesRead) {
    readNodes(tree.dict, "/Names", [&](QPDFObjectHandle key, const QPDFObjectHandle& value) {
      if (key.isString()) tree.names.emplace(key.getStringValue(), value);
    });
    tree.namesRead = true;
  }
  return tree;
}

}  // namespace

std::map<std::int32_t, QPDFObjectHandle>& numbersOf(ObxObj dict) { return numberTree(dict).numbers; }
std::map<std::string, QPDFObjectHandle>& namesOf(ObxObj dict) { return nameTree(dict).names; }

std::map<std::int32_t, QPDFObjectHandle>& changeNumbers(ObxObj dict) {
  Tree& tree = numberTree(dict);
  tree.numbersChanged = true;
  return tree.numbers;
}

std::map<std::string, QPDFObjectHandle>& changeNames(ObxObj dict) {
  Tree& tree = nameTree(dict);
  tree.namesChanged = true;
  return tree.names;
}

void settle(HostDoc doc) {
  settleArrays(doc);
  for (auto& [place, tree] : doc->trees) {
    if (tree.numbersChanged)
      writeNodes(*doc->pdf, tree.dict, "/Nums", tree.numbers,
                 [](std::int32_t key) { return QPDFObjectHandle::newInteger(key); });
    if (tree.namesChanged)
      writeNodes(*doc->pdf, tree.dict, "/Names", tree.names,
                 [](const std::string& key) { return QPDFObjectHandle::newString(key); });
    tree.numbersChanged = tree.namesChanged = false;
  }
}

namespace {

bool isTree(ObxObj handle) { return peek(handle).isDictionary(); }

std::string nameText(const char* bytes, std::int32_t length) {
  return bytes != nullptr && length > 0 ? std::string(bytes, static_cast<std::size_t>(length))
                                        : std::string();
}

ObxObj sameTree(ObxObj dict) { return isTree(dict) ? dict : ObxObj{}; }
ObxObj treeDict(ObxObj tree) { return tree; }
HostBool treeIsValid(ObxObj tree) { return isTree(tree); }

HostBool nameTreeGet(ObxObj tree, const char* name, std::int32_t length, ObxObj* out) {
  *out = {};
  if (!isTree(tree)) return 0;
  const auto& names = namesOf(tree);
  const auto found = names.find(nameText(name, length));
  if (found != names.end()) *out = toHost(docOf(tree), found->second);
  return out->a != 0;
}

void nameTreeRemove(ObxObj tree, const char* name, std::int32_t length) {
  if (isTree(tree) && namesOf(tree).contains(nameText(name, length)))
    changeNames(tree).erase(nameText(name, length));
}

void numTreePut(ObxObj tree, std::int32_t key, ObxObj value) {
  const auto stored = belongingTo(docOf(tree), value);
  changeNumbers(tree).insert_or_assign(key, stored);
}

HostBool numTreeGet(ObxObj tree, std::int32_t key, ObxObj* out) {
  *out = {};
  if (!isTree(tree)) return 0;
  const auto& numbers = numbersOf(tree);
  const auto found = numbers.find(key);
  if (found != numbers.end()) *out = toHost(docOf(tree), found->second);
  return out->a != 0;
}

void numTreeRemove(ObxObj tree, std::int32_t key) {
  if (isTree(tree) && numbersOf(tree).contains(key)) changeNumbers(tree).erase(key);
}

void numTreeEnum(ObxObj tree, HostObjEnumProc procedure, void* data) {
  if (!isTree(tree)) return;
  const auto numbers = numbersOf(tree);  // a copy: the procedure may call anything
  const HostDoc doc = docOf(tree);
  for (const auto& [key, value] : numbers)
    if (procedure(toHost(doc, QPDFObjectHandle::newInteger(key)), toHost(doc, value), data) == 0) return;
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
