/*
 * Decides whether content that belongs to a layer is shown. The first question about a document
 * reads its default configuration into a set of hidden groups, kept with the document.
 * Dictionaries are handed out as membership records, and isVisible works out a record's answer
 * from that set when first asked, then stores it. Later changes to the configuration or the
 * dictionary therefore don't alter an answer already given.
 */
#include <optional>
#include <string>

#include "headless/store.h"
#include "host/doc_model.h"

// Optional content: which layers of a document are shown in its default configuration.

struct HostOCMDRec {
  HostDoc doc;
  ObxObj object;
  std::optional<bool> shown;  ///< Once it was asked for.
};

struct HostLayersRec {
  std::unordered_map<std::uint32_t, HostOCMDRec>
      memberships;                 ///< By place, so that a dictionary has one handle.
  std::unordered_set<int> hidden;  ///< Object numbers of the groups that are off.
};

namespace headless {

namespace {

void mark(std::unordered_set<int>& hidden, QPDFObjectHandle groups, bool hide) {
  if (!groups.isArray()) return;
  for (const auto& group : groups.getArrayAsVector()) {
    if (hide)
      hidden.insert(group.getObjectID());
    else
      hidden.erase(group.getObjectID());
  }
}

HostLayersRec& layersOf(HostDoc doc) {
  if (doc->layers == nullptr) {
    doc->layers = std::make_shared<HostLayersRec>();
    auto& hidden = doc->layers->hidden;
    auto all = doc->pdf->getRoot().getKey("/OCProperties");
    auto shown = all.isDictionary() ? all.getKey("/D") : all;
    if (shown.isDictionary()) {
      auto base = shown.getKey("/BaseState");
      if (base.isName() && base.getName() == "/OFF") {
        // The order counts: everything is hidden first, then "ON" brings groups back, and "OFF"
        // below has the last word on a group in both lists.
        mark(hidden, all.getKey("/OCGs"), true);
        mark(hidden, shown.getKey("/ON"), false);
      }
      mark(hidden, shown.getKey("/OFF"), true);
    }
  }
  return *doc->layers;
}

bool isGroup(QPDFObjectHandle dict) {
  return dict.isDictionary() && !dict.hasKey("/OCGs") && !dict.hasKey("/VE") &&
         !dict.isDictionaryOfType("/OCMD");
}

/// An expression of groups: a group, or an array that begins with "And", "Or" or "Not". Expressions may share
/// their parts, so that there are far more to ask than the file has; beyond the number left, each holds.
bool holds(const std::unordered_set<int>& hidden, QPDFObjectHandle expression, int depth, int& left) {
  if (--left < 0) return true;
  // The leaf of an expression: a dictionary holds unless its group is hidden, and a value of
  // another kind holds as well.
  if (!expression.isArray()) return !expression.isDictionary() || !hidden.contains(expression.getObjectID());
  const int count = expression.getArrayNItems();
  // Expressions that are nested too deeply, have no operand or don't begin with a name count as
  // holding. The depth limit also ends arrays that contain themselves.
  if (depth > 20 || count < 2 || !expression.getArrayItem(0).isName()) return true;
  const std::string word = expression.getArrayItem(0).getName();
  if (word == "/Not") return !holds(hidden, expression.getArrayItem(1), depth + 1, left);
  // The first operand equal to any settles the result. With one group off and one on, "Or" goes on
  // to the second and gives true, while "And" stops at the first with false. Words other than "Or"
  // and "Not" are taken as "And".
  const bool any = word == "/Or";
  for (int i = 1; i < count; ++i)
    if (holds(hidden, expression.getArrayItem(i), depth + 1, left) == any) return any;
  return !any;
}

bool isShown(const std::unordered_set<int>& hidden, QPDFObjectHandle dict) {
  if (isGroup(dict)) return !hidden.contains(dict.getObjectID());
  int mostParts = 100'000;
  // An expression outranks the list of groups and its policy, which are then not looked at.
  if (auto expression = dict.getKey("/VE"); expression.isArray())
    return holds(hidden, expression, 0, mostParts);
  auto groups = dict.getKey("/OCGs");
  auto members = groups.isArray() ? groups.getArrayAsVector() : std::vector<QPDFObjectHandle>{groups};
  std::size_t on = 0, off = 0;
  for (const auto& group : members) {
    // Null and other stray members count neither as on nor as off; if no group remains, the
    // content is shown.
    if (!QPDFObjectHandle(group).isDictionary()) continue;
    ++(hidden.contains(group.getObjectID()) ? off : on);
  }
  if (on + off == 0) return true;
  auto policy = dict.getKey("/P");
  const std::string rule = policy.isName() ? policy.getName() : std::string();
  if (rule == "/AllOn") return off == 0;
  if (rule == "/AnyOff") return off > 0;
  if (rule == "/AllOff") return on == 0;
  // Without a known policy one visible group is enough. One on and one off give true here and for
  // "AnyOff", but false for "AllOn" and "AllOff".
  return on > 0;
}

HostOCMD membershipOf(ObxObj object) {
  QPDFObjectHandle dict = peek(object);
  if (!dict.isDictionary()) return nullptr;
  if (!dict.isDictionaryOfType("/OCG") && !dict.isDictionaryOfType("/OCMD") && !dict.hasKey("/OCGs"))
    return nullptr;
  const HostDoc doc = docOf(object);
  // try_emplace keeps a record that is already there, with its stored answer. Records stay at
  // their address when the map grows, so the handle lasts as long as the document's layers.
  return &layersOf(doc).memberships.try_emplace(object.b, HostOCMDRec{doc, object, {}}).first->second;
}

ObxObj membershipObject(HostOCMD membership) { return membership != nullptr ? membership->object : ObxObj{}; }

HostOCMD annotMembership(ObxObj annot) {
  QPDFObjectHandle dict = peek(annot);
  return dict.isDictionary() ? membershipOf(toHost(docOf(annot), dict.getKey("/OC"))) : nullptr;
}

HostBool isVisible(HostOCMD membership, HostOCContext) {
  if (membership == nullptr) return 1;
  if (!membership->shown)
    membership->shown = isShown(layersOf(membership->doc).hidden, peek(membership->object));
  return *membership->shown;
}

HostOCContext contextOf(HostDoc doc) { return doc; }

const TablePart<DocModelTable> layers(0x80000, [](auto& table) {
  table.provide(HostOCMDGetObj, membershipObject)
      .provide(HostOCMDOfObj, guarded<membershipOf>)
      .provide(HostAnnotGetOC, guarded<annotMembership>)
      .provide(HostOCIsVisible, guarded<isVisible>)
      .provide(HostOCGetContext, contextOf);
});

}  // namespace

}  // namespace headless
