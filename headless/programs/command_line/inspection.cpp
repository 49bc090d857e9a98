#include "headless/programs/command_line/inspection.h"

#include <qpdf/BufferInputSource.hh>
#include <qpdf/QPDFTokenizer.hh>

#include <set>
#include <string_view>

#include "headless/calls.h"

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

bool hasStructure(HostDoc doc) {
  return !each(entry(entry(doc->pdf->getRoot(), "/StructTreeRoot"), "/K")).empty();
}

Coverage coverageOf(HostDoc doc) {
  headless::settle(doc);
  Coverage coverage;
  std::unordered_set<int> tagged;  // the pages' object numbers
  Seen seen;
  std::vector<std::pair<QPDFObjectHandle, int>> open{{entry(doc->pdf->getRoot(), "/StructTreeRoot"), 0}};
  while (!open.empty()) {
    auto [node, page] = std::move(open.back());
    open.pop_back();
    if (!node.isInteger() && !seen.first(node)) continue;
    if (QPDFObjectHandle own = entry(node, "/Pg"); own.isIndirect()) page = own.getObjectID();
    if (node.isArray()) {
      for (QPDFObjectHandle& kid : node.getArrayAsVector()) open.emplace_back(kid, page);
    } else if (QPDFObjectHandle kids = entry(node, "/K"); !kids.isNull()) {
      open.emplace_back(kids, page);
    } else if (node.isInteger() || entry(node, "/MCID").isInteger() || entry(node, "/Obj").isStream()) {
      tagged.insert(page);
      coverage.anything = true;
    } else if (!entry(node, "/Obj").isNull()) {
      coverage.anything = true;
    }
  }
  for (const HostPage page : doc->pages)
    if (tagged.count(page->object.getObjectID()) == 0 && needsTags(page->object))
      coverage.pagesLeftOut.push_back(page->index + 1);
  return coverage;
}
