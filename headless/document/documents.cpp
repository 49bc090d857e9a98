#include <qpdf/Pipeline.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFSystemError.hh>
#include <qpdf/QPDFWriter.hh>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <map>
#include <set>
#include <stdexcept>

#include "headless/document/locked_attachments.h"
#include "headless/document/number_signs.h"
#include "headless/document/opened_file.h"
#include "headless/document/packed_structure.h"
#include "headless/document/saving.h"
#include "headless/store.h"

// Opening and saving.

namespace headless {
namespace {

/// Takes data in, and tells how much it was.
class Counter : public Pipeline {
 public:
  explicit Counter(std::size_t most) : Pipeline("object stream", nullptr), left(most) {}
  void write(unsigned char const*, std::size_t size) override {
    left -= std::min(size, left);
    if (left == 0) throw std::runtime_error("enough");
  }
  void finish() override {}

  std::size_t left;
};

/// The library unpacks streams of objects whole and as often as it is asked for another one. Those that are
/// packed several times, or are long, are measured before that.
void checkObjectStreams(QPDF& pdf) {
  constexpr long long kLong = 1 << 16;
  constexpr std::size_t kMost = std::size_t{64} << 20, kMostTimes = 100;  // what they take unpacked
  std::set<int> streams;
  for (const auto& [id, entry] : pdf.getXRefTable())
    if (entry.getType() == 2) streams.insert(entry.getObjStreamNumber());
  const std::vector<QPDFExc> warnings = pdf.getWarnings();
  std::size_t left = kMost;
  for (const int number : streams) {
    auto stream = pdf.getObject(number, 0);
    if (!stream.isStream()) continue;
    auto filters = stream.getDict().getKey("/Filter"), length = stream.getDict().getKey("/Length");
    const long long size = length.isInteger() ? std::max(length.getIntValue(), 0LL) : 0;
    if (size < kLong && !(filters.isArray() && filters.getArrayNItems() > 1)) continue;
    Counter counter(left + kMostTimes * static_cast<std::size_t>(size));
    try {
      stream.pipeStreamData(&counter, nullptr, 0, qpdf_dl_specialized, true);
    } catch (const std::exception&) {  // it is damaged, or holds too much
    }
    if (counter.left == 0) throw FileError("what it holds unpacks to far more than any document");
    left = std::min(left, counter.left);
  }
  pdf.getWarnings();  // told when the objects are read
  for (const QPDFExc& warning : warnings) pdf.warn(warning);
}

/// The library walks the page tree by recursion and gives up where it leads back to itself. Takes such
/// branches out, and pages that the file has lost; true when there were any. A page takes some room in the
/// file, if only as a name in a list; one that is named without end would be worked on each time.
bool mendPageTree(QPDF& pdf, std::size_t fileSize) {
  constexpr std::size_t kAnyFile = 10'000, kBytesOfPage = 50;
  std::size_t pages = 0;
  std::vector<std::pair<QPDFObjectHandle, int>> open{{pdf.getRoot().getKey("/Pages"), 0}};
  std::set<QPDFObjGen> seen{open.front().first.getObjGen()};
  bool cut = false, lost = false;
  std::map<QPDFObjGen, QPDFXRefEntry> objects;  // of the file; the library copies them all each time
  // One that the library cannot read is null, too, and others may show it.
  const auto isLost = [&](QPDFObjectHandle& kid) {
    if (!kid.isNull()) return false;
    if (objects.empty()) objects = pdf.getXRefTable();
    return !kid.isIndirect() || objects.count(kid.getObjGen()) == 0;
  };
  while (!open.empty()) {
    auto [node, depth] = open.back();
    open.pop_back();
    if (depth > 500) throw FileError("its page tree is nested too deeply");
    auto kids = node.isDictionary() ? node.getKey("/Kids") : QPDFObjectHandle::newNull();
    if (!kids.isArray()) continue;
    pages += static_cast<std::size_t>(kids.getArrayNItems());
    if (pages > kAnyFile + fileSize / kBytesOfPage)
      throw FileError("it names " + std::to_string(pages) + " pages, far more than so small a file can hold");
    std::vector<QPDFObjectHandle> kept;
    for (auto& kid : kids.getArrayAsVector()) {
      if (isLost(kid)) {
        lost = true;
        continue;
      }
      const bool branch = kid.isDictionary() && kid.hasKey("/Kids");
      if (branch && kid.isIndirect() && !seen.insert(kid.getObjGen()).second) {
        cut = true;
        continue;
      }
      kept.push_back(kid);
      if (branch) open.emplace_back(kid, depth + 1);
    }
    if (kept.size() == static_cast<std::size_t>(kids.getArrayNItems())) continue;
    node.replaceKey("/Kids", QPDFObjectHandle::newArray(kept));
  }
  if (cut) pdf.warn(qpdf_e_pages, "", 0, kPageTreeWasCut);
  if (lost) pdf.warn(qpdf_e_pages, "", 0, "the page tree names pages that are missing");
  return cut || lost;
}

/// Puts all pages below the root of the page tree, where their number is right.
void flattenPageTree(QPDF& pdf) {
  QPDFPageDocumentHelper(pdf).pushInheritedAttributesToPage();
  const std::vector<QPDFObjectHandle> pages = pdf.getAllPages();
  if (pages.empty()) throw FileError("it has no pages that can be read");
  auto tree = pdf.getRoot().getKey("/Pages");
  for (QPDFObjectHandle page : pages) page.replaceKey("/Parent", tree);
  tree.replaceKey("/Kids", QPDFObjectHandle::newArray(pages));
  tree.replaceKey("/Count", QPDFObjectHandle::newInteger(static_cast<long long>(pages.size())));
  pdf.updateAllPagesCache();
}

HostDoc enter(std::shared_ptr<QPDF> pdf, const std::string& path, std::size_t fileSize) {
  checkObjectStreams(*pdf);
  if (mendPageTree(*pdf, fileSize)) flattenPageTree(*pdf);
  // First of all: this mends the rest of the page tree and may replace pages.
  const auto& pages = pdf->getAllPages();
  auto doc = std::make_unique<HostDocRec>();
  doc->pdf = pdf;
  doc->path = path;
  for (const auto& page : pages) {
    auto record = std::make_unique<HostPageRec>();
    record->doc = doc.get();
    record->object = page;
    record->index = static_cast<std::int32_t>(doc->pages.size());
    doc->pages.push_back(record.get());
    doc->pageByNumber.emplace(page.getObjectID(), record.get());
    doc->pageRecords.push_back(std::move(record));
  }
  OpenDocuments::add(doc.get());
  return doc.release();
}

struct Locked : FileError {
  Locked() : FileError("it is locked with a password") {}
};

template <class Read>
std::shared_ptr<QPDF> readPdf(Read&& read) {
  auto pdf = std::make_shared<QPDF>();
  pdf->setSuppressWarnings(true);
  try {
    read(*pdf);
  } catch (const QPDFExc& error) {
    if (error.getErrorCode() == qpdf_e_password) throw Locked();
    throw;
  }
  return pdf;
}

void writeWith(QPDFWriter& writer, HostDocRec& doc) {
  const EscapedNumberSigns escaped(*doc.pdf, doc.source.get());
  writer.setDecodeLevel(qpdf_dl_none);  // untouched streams stay as they were
  writer.write();
}

/// False when the file is of no use, and the document has to be settled and written again.
bool writeWithPackedStructure(HostDoc doc, const std::string& path, std::FILE* file) {
  PackedStructure structure(doc);
  QPDFWriter writer(*doc->pdf, path.c_str(), file, false);
  writeWith(writer, *doc);
  return structure.append(writer, file);
}

void writeFile(HostDoc doc, const std::string& path, std::FILE* file) {
  settleTrees(doc);
  if (PackedStructure::applies(doc)) {
    if (writeWithPackedStructure(doc, path, file)) return;
    cutFile(file, 0);
  }
  settle(doc);
  QPDFWriter writer(*doc->pdf);
  if (!doc->encryptionHidden) {
    writer.setOutputFile(path.c_str(), file, false);
    writeWith(writer, *doc);
    return;
  }
  writer.setOutputMemory();
  writeWith(writer, *doc);
  const auto written = writer.getBufferSharedPointer();
  std::string bytes(reinterpret_cast<const char*>(written->getBuffer()), written->getSize());
  showEncryption(bytes);
  std::fwrite(bytes.data(), 1, bytes.size(), file);
}

}  // namespace

HostDoc openDocument(const std::string& path, const std::string& password) {
  const auto file = std::make_shared<OpenedFile>(path);
  HostDoc doc = nullptr;
  try {
    doc = enter(readPdf([&](QPDF& pdf) { pdf.processInputSource(file, password.c_str()); }), path,
                file->size());
  } catch (const Locked&) {
    std::string bytes = file->all();
    if (!onlyAttachmentsAreLocked(bytes)) throw;
    hideEncryption(bytes);
    doc = openMemory(std::move(bytes));
    doc->path = path;
    doc->encryptionHidden = true;
  }
  doc->source = file;
  return doc;
}

HostDoc openMemory(std::string bytes, const std::string& password) {
  // The library reads the bytes as long as the document is open.
  auto held = std::make_shared<std::string>(std::move(bytes));
  auto pdf = readPdf(
      [&](QPDF& p) { p.processMemoryFile("document", held->data(), held->size(), password.c_str()); });
  QPDF* library = pdf.get();
  return enter(std::shared_ptr<QPDF>(library, [held, pdf](QPDF*) mutable { pdf.reset(); }), {}, held->size());
}

void closeDocument(HostDoc doc) {
  if (doc == nullptr) return;
  OpenDocuments::remove(doc);
  delete doc;
}

void saveDocument(HostDoc doc, const std::string& path, Existing existing) {
  NewFile file(path, existing, doc->path);
  try {
    writeFile(doc, path, file.stream());
  } catch (const QPDFSystemError& error) {
    throw FileError(path + " cannot be written: " + std::strerror(error.getErrno()));
  }
  file.finish();
}

void saveDocument(HostDoc doc, const std::string& path) { saveDocument(doc, path, Existing::replace); }

// Pages.

QPDFObjectHandle pageEntry(QPDFObjectHandle page, const std::string& key) {
  for (int depth = 0; depth < 600 && page.isDictionary(); ++depth) {
    if (auto value = page.getKey(key); !value.isNull()) return value;
    page = page.getKey("/Parent");
  }
  return QPDFObjectHandle::newNull();
}

HostRect pageBox(QPDFObjectHandle page) {
  HostRect media, crop;
  if (!rectOf(pageEntry(page, "/MediaBox"), &media) || media.left == media.right || media.top == media.bottom)
    media = {0, 792 * kHostFixedOne, 612 * kHostFixedOne, 0};
  if (!rectOf(pageEntry(page, "/CropBox"), &crop)) return media;
  crop = {std::max(crop.left, media.left), std::min(crop.top, media.top), std::min(crop.right, media.right),
          std::max(crop.bottom, media.bottom)};
  return crop.left < crop.right && crop.bottom < crop.top ? crop : media;
}

}  // namespace headless
