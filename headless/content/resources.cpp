#include "headless/content/content.h"
#include "headless/content/lexer.h"

// Forms and the like that use names of the page they are drawn on. Many viewers look a name up in the page's
// resources when the form's own lack it; those are replaced when a page is written, so the form gets the
// entry.

namespace headless {
namespace {

constexpr int kMostNesting = 20;
constexpr std::size_t kMostFormData = std::size_t{16} << 20;

struct Use {
  const char* kind;
  std::string name;
};

/// The resources that a stream names.
std::vector<Use> usesOf(std::string_view data) {
  std::vector<Use> uses;
  ContentLexer lexer(data);
  while (lexer.next()) {
    const std::string_view op = lexer.op();
    const auto& operands = lexer.operands();
    const std::size_t fromEnd = op == "Tf" ? 2 : 1;
    if (op == "BI") {
      while (lexer.next() && lexer.op() != "EI") {
      }
      continue;
    }
    const char* kind = op == "Do"                   ? "/XObject"
                       : op == "Tf"                 ? "/Font"
                       : op == "gs"                 ? "/ExtGState"
                       : op == "cs" || op == "CS"   ? "/ColorSpace"
                       : op == "scn" || op == "SCN" ? "/Pattern"
                       : op == "sh"                 ? "/Shading"
                       : op == "BDC" || op == "DP"  ? "/Properties"
                                                    : nullptr;
    if (kind == nullptr || operands.size() < fromEnd) continue;
    const Operand& operand = operands[operands.size() - fromEnd];
    if (operand.kind == Operand::name) uses.push_back({kind, "/" + std::string(lexer.text(operand))});
  }
  return uses;
}

}  // namespace

void DocContent::complete(QPDFObjectHandle stream, std::vector<QPDFObjectHandle> outer) {
  if (!stream.isStream() || outer.size() > kMostNesting || !complete_.insert(toHost(doc_, stream).b).second)
    return;
  auto dict = stream.getDict();
  auto own = dict.getKey("/Resources");
  if (!own.isDictionary()) {
    auto& given = outer.back();
    if (!given.isIndirect()) given = doc_->pdf->makeIndirectObject(given);
    dict.replaceKey("/Resources", given);
    return;
  }
  auto length = dict.getKey("/Length");
  if (length.isInteger() && length.getIntValue() > static_cast<long long>(kMostFormData)) return;
  std::string data;
  try {
    data = decodedData(stream);
  } catch (...) {
    return;  // Nobody can draw it.
  }
  if (data.size() > kMostFormData) return;
  std::vector<QPDFObjectHandle> nested;
  for (const Use& use : usesOf(data)) {
    auto entries = own.getKey(use.kind);
    if (entries.isDictionary() && entries.hasKey(use.name)) {
      auto object = entries.getKey(use.name);
      if (object.isStream()) nested.push_back(object);
      continue;
    }
    for (auto resources = outer.rbegin(); resources != outer.rend(); ++resources) {
      auto theirs = resources->getKey(use.kind);
      if (!theirs.isDictionary() || !theirs.hasKey(use.name)) continue;
      if (!entries.isDictionary()) own.replaceKey(use.kind, entries = QPDFObjectHandle::newDictionary());
      entries.replaceKey(use.name, theirs.getKey(use.name));
      break;
    }
  }
  outer.push_back(own);
  for (auto& form : nested) {
    auto subtype = form.getDict().getKey("/Subtype");
    if (!subtype.isName() || subtype.getName() != "/Image") complete(form, outer);
  }
}

void DocContent::completeAnnotations() {
  for (const HostPage page : doc_->pages) {
    auto annots = page->object.getKey("/Annots");
    if (!annots.isArray()) continue;
    QPDFObjectHandle resources;
    for (auto& annot : annots.getArrayAsVector()) {
      auto looks = annot.isDictionary() ? annot.getKey("/AP") : QPDFObjectHandle::newNull();
      if (!looks.isDictionary()) continue;
      for (auto& [state, look] : looks.getDictAsMap()) {
        std::vector<QPDFObjectHandle> streams{look};
        if (look.isDictionary())
          for (auto& [name, stream] : look.getDictAsMap()) streams.push_back(stream);
        for (auto& stream : streams) {
          if (!stream.isStream() || stream.getDict().getKey("/Resources").isDictionary()) continue;
          if (!resources.isInitialized()) {
            resources = pageEntry(page->object, "/Resources");
            if (resources.isDictionary() && !resources.isIndirect())
              resources = doc_->pdf->makeIndirectObject(resources);
          }
          if (resources.isDictionary()) stream.getDict().replaceKey("/Resources", resources);
        }
      }
    }
  }
}

}  // namespace headless
