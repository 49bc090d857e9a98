#include "headless/programs/command_line/inspection.h"

#include <qpdf/BufferInputSource.hh>
#include <qpdf/QPDFTokenizer.hh>

#include <set>
#include <string_view>

#include "headless/calls.h"
#include "headless/document/objects.h"

namespace {

/// The entry, or null for whatever is no dictionary.
QPDFObjectHandle entry(QPDFObjectHandle dict, const char* key) {
  return dict.isDictionary() ? dict.getKey(key) : QPDFObjectHandle::newNull();
}

/// The elements of an array, or the one object that stands in its place.
std::vector<QPDFObjectHandle> each(QPDFObjectHandle list) {
  if (list.isArray()) return list.getArrayAsVector();
  return list.isNull() ? std::vector<QPDFObjectHandle>{} : std::vector{list};
}

/// Lets every indirect object pass once.
class Seen {
 public:
  bool first(QPDFObjectHandle object) {
    return !object.isIndirect() || numbers_.insert(object.getObjectID()).second;
  }

 private:
  std::unordered_set<int> numbers_;
};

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

ObxObj structureRoot(HostDoc doc) {
  return headless::toHost(doc, entry(doc->pdf->getRoot(), "/StructTreeRoot"));
}

bool paints(std::string_view operation) {
  static const std::set<std::string_view> all = {"Tj", "TJ", "'", "\"", "Do", "BI", "sh", "S",
                                                 "s",  "f",  "F", "f*", "B",  "B*", "b",  "b*"};
  return all.count(operation) != 0;
}

/// Whether the content paints anything that it does not declare as decoration, or is no content at all.
bool needsTags(const std::string& content) {
  const auto input = std::make_shared<BufferInputSource>("page", content);
  QPDFTokenizer tokenizer;
  tokenizer.allowEOF();
  std::string tag;                        // the first name since the last operation
  std::size_t depth = 0, decoration = 0;  // of marked content, and where the outermost decoration began
  for (;;) {
    const QPDFTokenizer::Token token = tokenizer.readToken(input, "page", true);
    if (token.getType() == QPDFTokenizer::tt_eof) return false;
    if (token.getType() == QPDFTokenizer::tt_bad) return true;
    if (token.getType() == QPDFTokenizer::tt_name && tag.empty()) tag = token.getValue();
    if (token.getType() != QPDFTokenizer::tt_word) continue;
    const std::string& operation = token.getValue();
    if (operation == "BMC" || operation == "BDC") {
      ++depth;
      if (decoration == 0 && tag == "/Artifact") decoration = depth;
    } else if (operation == "EMC" && depth > 0) {
      if (depth-- == decoration) decoration = 0;
    } else if (operation == "ID") {
      input->seek(1, SEEK_CUR);
      tokenizer.expectInlineImage(input);
    } else if (decoration == 0 && paints(operation)) {
      return true;
    }
    tag.clear();
  }
}

bool needsTags(QPDFObjectHandle page) {
  bool needs = true;  // also when it cannot be read
  headless::intoPlugin("reading a page", [&] {
    std::string content;
    for (QPDFObjectHandle& stream : each(entry(page, "/Contents"))) {
      if (stream.isNull()) continue;
      if (!stream.isStream() || content.size() > headless::mostStreamData()) return;
      content += headless::decodedData(stream) + "\n";
    }
    needs = needsTags(content);
  });
  return needs;
}

}  // namespace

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
  for (const QPDFExc& warning : doc->pdf->getWarnings()) {
    const std::string& what = warning.getMessageDetail();
    if (what == headless::kPageTreeWasCut || what == "stream keyword not followed by proper line terminator")
      return Damage::guessed;
    damage = Damage::repaired;
  }
  // A reference to an object that the file does not list draws no warning; some readers search and find it.
  for (const HostPage page : doc->pages)
    if (QPDFObjectHandle content = entry(page->object, "/Contents"); content.isIndirect() && content.isNull())
      return Damage::repaired;
  return damage;
}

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

bool hasStructure(HostDoc doc) {
  const ObxObj kids = headless::dictGet(structureRoot(doc), headless::atom("K"));
  return headless::kindOf(kids) == kHostArray ? headless::lengthOf(kids) > 0 : kids.a != 0;
}

Coverage coverageOf(HostDoc doc) {
  using namespace headless;
  const HostAtom pageKey = atom("Pg"), kidsKey = atom("K"), mcidKey = atom("MCID"), objectKey = atom("Obj");
  Coverage coverage;
  std::unordered_set<int> tagged;  // the pages' object numbers
  std::unordered_set<std::uint32_t> seen;
  std::vector<std::pair<ObxObj, int>> open{{structureRoot(doc), 0}};
  while (!open.empty()) {
    auto [node, page] = open.back();
    open.pop_back();
    const std::int32_t kind = kindOf(node);
    if (kind != kHostInteger && isIndirect(node) && !seen.insert(node.b).second) continue;
    const auto valueAt = [dict = kind == kHostDict ? node : ObxObj{}](HostAtom key) {
      return dictGet(dict, key);
    };
    if (const int own = peekPlain(valueAt(pageKey)).getObjectID(); own != 0) page = own;
    if (kind == kHostArray) {
      for (std::int32_t i = 0, count = lengthOf(node); i < count; ++i)
        open.emplace_back(arrayGet(node, i), page);
    } else if (const ObxObj kids = valueAt(kidsKey); kids.a != 0) {
      open.emplace_back(kids, page);
    } else if (kind == kHostInteger || kindOf(valueAt(mcidKey)) == kHostInteger ||
               kindOf(valueAt(objectKey)) == kHostStreamObj) {
      tagged.insert(page);
      coverage.anything = true;
    } else if (valueAt(objectKey).a != 0) {
      coverage.anything = true;
    }
  }
  settleArrays(doc);
  for (const HostPage page : doc->pages)
    if (tagged.count(page->object.getObjectID()) == 0 && needsTags(page->object))
      coverage.pagesLeftOut.push_back(page->index + 1);
  return coverage;
}
