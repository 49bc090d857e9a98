/*
 * Answers questions about an open document from its objects: whether it is signed, how damaged it
 * is, whether it has form fields, and how much of it its tags reach. The walks through fields and
 * tags keep their own stack and remember the numbers of the objects they met, so that objects
 * which refer back to each other cannot keep them going for ever. The coverage is found in two
 * rounds: the tag tree tells which pages have tagged content, and then the pages for which that
 * does not settle it are looked at one by one.
 */
#include "headless/programs/command_line/inspection.h"

#include <algorithm>

#include "headless/document/objects.h"
#include "headless/programs/command_line/pdf_objects.h"
#include "headless/programs/command_line/shown_page.h"

namespace {

/// Lets every indirect object pass once.
class Seen {
 public:
  // A direct object has no number to remember and passes each time; it is written inside its
  // parent, so it cannot lead back to it.
  bool first(QPDFObjectHandle object) {
    return !object.isIndirect() || numbers_.insert(object.getObjectID()).second;
  }

 private:
  std::unordered_set<int> numbers_;
};

// Goes from /Fields down through /Kids. A field counts as signed once its value has a /ByteRange,
// so an empty field that waits for a signature does not. Whatever is no array is dropped when it
// is taken from the stack, which is why /Kids is pushed unseen.
bool hasSignedField(QPDFObjectHandle form) {
  Seen seen;
  std::vector<QPDFObjectHandle> open{entry(form, "/Fields")};
  while (!open.empty()) {
    QPDFObjectHandle list = open.back();
    open.pop_back();
    if (!seen.first(list) || !list.isArray()) continue;
    for (QPDFObjectHandle& field : list.getArrayAsVector()) {
      if (!seen.first(field)) continue;
      if (entry(entry(field, "/V"), "/ByteRange").isArray()) return true;
      open.push_back(entry(field, "/Kids"));
    }
  }
  return false;
}

/// Whether something that the page draws has a stray "#" in its name, which the library keeps as a zero byte.
/// Some readers show it, and others leave it out.
bool drawsByStrayNames(HostPage page) {
  QPDFObjectHandle resources = headless::pageEntry(page->object, "/Resources");
  for (const char* const kind : {"/XObject", "/Font"}) {
    QPDFObjectHandle named = entry(resources, kind);
    if (!named.isDictionary()) continue;
    for (const std::string& name : named.getKeys())
      if (name.find('\0') != std::string::npos) return true;
  }
  return false;
}

ObxObj structureRoot(HostDoc doc) {
  return headless::toHost(doc, entry(doc->pdf->getRoot(), "/StructTreeRoot"));
}

}  // namespace

// Certification is asked for first because it is the stricter answer: a document that has it and
// ordinary signatures too must not come out as merely signed.
Signing signingOf(HostDoc doc) {
  const QPDFObjectHandle catalogue = doc->pdf->getRoot();
  const QPDFObjectHandle permissions = entry(catalogue, "/Perms");
  if (entry(permissions, "/DocMDP").isDictionary()) return Signing::certification;
  return entry(permissions, "/UR3").isDictionary() || hasSignedField(entry(catalogue, "/AcroForm"))
             ? Signing::signature
             : Signing::none;
}

Damage damageOf(HostDoc doc) {
  Damage damage = Damage::none;
  // Title, author and the like show on no page. Some programs write one of them twice.
  const QPDFObjectHandle info = doc->pdf->getTrailer().getKey("/Info");
  // The space at the end matters: "object 12 " must not match a warning about object 120.
  const std::string aboutItself = "object " + std::to_string(info.getObjectID()) + " ";
  for (const QPDFExc& warning : doc->pdf->getWarnings()) {
    if (info.isIndirect() && warning.getObject().rfind(aboutItself, 0) == 0) continue;
    const std::string& what = warning.getMessageDetail();
    // Both are compared word for word. Should the library word its warning differently, the damage
    // would count as repaired only.
    if (what == headless::kPageTreeWasCut || what == "stream keyword not followed by proper line terminator")
      return Damage::guessed;
    // No return yet, since a later warning may still turn out to be a guess.
    damage = Damage::repaired;
  }
  // Stray names count only in a file that drew some other warning; alone they leave the answer at
  // none.
  if (damage != Damage::none && std::any_of(doc->pages.begin(), doc->pages.end(), drawsByStrayNames))
    return Damage::guessed;
  // A reference to an object that the file does not list draws no warning; some readers search and find it.
  for (const HostPage page : doc->pages)
    if (QPDFObjectHandle content = entry(page->object, "/Contents"); content.isIndirect() && content.isNull())
      return Damage::repaired;
  return damage;
}

// Goes by the widgets on the pages and not by the form's own list, so a field that is shown on no
// page does not count.
bool hasFields(HostDoc doc) {
  for (const HostPage page : doc->pages)
    for (QPDFObjectHandle& annotation : each(entry(page->object, "/Annots")))
      if (entry(annotation, "/Subtype").isNameAndEquals("/Widget")) return true;
  return false;
}

void followTags(HostDoc doc) {
  for (const HostPage page : doc->pages)
    headless::dictPut(headless::toHost(doc, page->object), headless::atom("Tabs"),
                      headless::directName(doc, "/S"));
}

// The page and whether a figure surrounds it are handed down from each node to its kids. A page in
// "heard" has tagged content outside figures and needs no further look; one that is only in
// "tagged" may still be silent or a mere picture.
Coverage coverageOf(HostDoc doc) {
  using namespace headless;
  const HostAtom pageKey = atom("Pg"), kidsKey = atom("K"), mcidKey = atom("MCID"), objectKey = atom("Obj");
  const HostAtom typeKey = atom("S");
  Coverage coverage;
  // The pages' object numbers. Whatever is tagged but not as part of a figure is text.
  std::unordered_set<int> tagged, heard;
  std::unordered_set<std::uint32_t> seen;
  struct Node {
    ObxObj object;
    int page;
    bool inFigure;
  };
  std::vector<Node> open{{structureRoot(doc), 0, false}};
  while (!open.empty()) {
    auto [node, page, inFigure] = open.back();
    open.pop_back();
    const std::int32_t kind = kindOf(node);
    // A number is content and not a node, so it is counted however often it is met.
    if (kind != kHostInteger && isIndirect(node) && !seen.insert(node.b).second) continue;
    const auto valueAt = [dict = kind == kHostDict ? node : ObxObj{}](HostAtom key) {
      return dictGet(dict, key);
    };
    // A node's own page replaces the one handed down; 0 means that it names none. Under an element
    // with page object 12, the kids 0 and 1 count for 12, but a kid that names 15 counts for 15.
    if (const int own = peekPlain(valueAt(pageKey)).getObjectID(); own != 0) page = own;
    if (kind == kHostArray) {
      for (std::int32_t i = 0, count = lengthOf(node); i < count; ++i)
        open.push_back({arrayGet(node, i), page, inFigure});
    } else if (const ObxObj kids = valueAt(kidsKey); kids.a != 0) {
      open.push_back({kids, page, inFigure || peekPlain(valueAt(typeKey)).isNameAndEquals("/Figure")});
    } else if (kind == kHostInteger || kindOf(valueAt(mcidKey)) == kHostInteger) {
      coverage.anything = true;
      tagged.insert(page);
      if (!inFigure) heard.insert(page);
    } else if (const ObxObj object = valueAt(objectKey); object.a != 0) {
      coverage.anything = true;
      // An annotation in the tags says nothing about what the page itself draws; only a stream
      // does.
      if (kindOf(object) == kHostStreamObj) tagged.insert(page);
    }
  }
  settleArrays(doc);
  std::map<std::pair<int, int>, ShownPage> looks;  // by content and resources, which many pages may share
  for (const HostPage page : doc->pages) {
    const int object = page->object.getObjectID(), number = page->index + 1;
    if (heard.count(object) != 0) continue;
    constexpr double kMostOfThePage = 0.5;
    const int content = page->object.getKey("/Contents").getObjectID(),
              resources = pageEntry(page->object, "/Resources").getObjectID();
    const auto known = looks.find({content, resources});
    const ShownPage shown = known != looks.end() ? known->second : lookAt(page);
    // Direct objects all have the number 0, and pages would be taken for each other if such looks
    // were kept.
    if (content != 0 && resources != 0) looks.emplace(std::pair(content, resources), shown);
    // The order of the cases keeps each page in one list at most. A page without text whose only
    // tags are a figure goes to the pictures if they measure 0.8, and to no list at 0.3.
    if (tagged.count(object) == 0 && (shown.loose || !shown.readable))
      coverage.leftOut.push_back(number);
    else if (shown.taggedText)
      continue;
    else if (shown.untaggedText)
      coverage.silent.push_back(number);
    else if (shown.pictures > kMostOfThePage)
      coverage.pictures.push_back(number);
  }
  return coverage;
}
