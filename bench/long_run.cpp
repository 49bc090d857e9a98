// links: ks headless
// A run over one long document: whether pages near its end take as long as those near its start, and how
// much the document grows. Pages: the first argument, 5000 when there is none.
#include <malloc.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <string>
#include <vector>

#include "engine/factory.h"
#include "engine/script.h"
#include "engine/struct_data.h"
#include "headless/install.h"
#include "model/page.h"
#include "model/paragraph.h"
#include "run/session.h"

namespace {

std::string Document(int pages) {
  // The object at index i gets number i + 1 in the file: catalog 1, page tree 2, font 3. The page
  // tree stays empty until the kids are known.
  std::vector<std::string> objects{"<< /Type /Catalog /Pages 2 0 R >>", "",
                                   "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>"};
  std::string kids;
  for (int i = 0; i < pages; ++i) {
    // Page i is object 4 + 2 * i and its contents the number after it, so page 10 is 24 and 25.
    // The two push_back calls below must keep that order.
    const int number = 4 + 2 * i;
    kids += std::to_string(number) + " 0 R ";
    // 45 lines at a distance of 14 from 740 down: the last stands at 740 - 44 * 14 = 124, still on
    // the page.
    std::string text = "BT /F1 10 Tf 14 TL 50 740 Td ";
    for (int line = 0; line < 45; ++line)
      text += "(Line " + std::to_string(line) + " of page " + std::to_string(i) +
              ", as long as lines are) Tj T* ";
    text += "ET";
    objects.push_back("<< /Type /Page /Parent 2 0 R /Contents " + std::to_string(number + 1) + " 0 R >>");
    objects.push_back("<< /Length " + std::to_string(text.size()) + " >> stream\n" + text + "\nendstream");
  }
  // Page size and font stand in the page tree, and the pages inherit them.
  objects[1] = "<< /Type /Pages /Kids [" + kids + "] /Count " + std::to_string(pages) +
               " /MediaBox [0 0 612 792] /Resources << /Font << /F1 3 0 R >> >> >>";
  std::string file = "%PDF-1.7\n", table = "0000000000 65535 f \n";
  for (std::size_t i = 0; i < objects.size(); ++i) {
    char entry[32];
    // The offset has to be taken before the object is appended; the first is 9, the length of the
    // header line. An entry must be exactly 20 bytes long, which is why a space precedes the line
    // break.
    std::snprintf(entry, sizeof entry, "%010zu 00000 n \n", file.size());
    table += entry;
    file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
  }
  // Size counts the free entry 0 as well. The start is measured before "xref" is appended and so
  // points at that word.
  const std::string size = std::to_string(objects.size() + 1), start = std::to_string(file.size());
  return file + "xref\n0 " + size + "\n" + table + "trailer\n<< /Root 1 0 R /Size " + size +
         " >>\nstartxref\n" + start + "\n%%EOF\n";
}

// Seconds and kilobytes are running totals; Print takes differences between two pages.
struct Moment {
  double seconds;  ///< of processor time
  double kilobytes;
  std::uint32_t window;  ///< pages in memory
};
// One entry for each page in the order of processing, so that the index serves as the page's
// number.
std::vector<Moment> g_pages;

double Kilobytes() { return static_cast<double>(mallinfo2().uordblks) / 1024; }

/// Makes each line a paragraph, and notes when each page begins.
class Lines : public zqKS {
 public:
  Lines(uint32_t on, uint32_t except) : zqKS(on, except) { m_changes.fill(zqAllTypes); }
  const char* Name() override { return "Lines"; }
  bool Process(zqCSO* root) override {
    // The script runs this source in three passes. Working in the first alone notes a page once
    // and does not wrap its lines again.
    if (PassType() != zqPassStandardInitial) return true;
    g_pages.push_back({static_cast<double>(std::clock()) / CLOCKS_PER_SEC, Kilobytes(),
                       zqSession::GetSessionData()->m_page.GetCount()});
    for (zqCSO* run = root->FirstKid(); run != nullptr;) {
      // The paragraph takes the run's place among the kids and then the run itself. The walk goes
      // on from the paragraph, because the run now has other neighbours.
      auto* const paragraph = new zqParagraph("P", true);
      if (!run->InsertBefore(paragraph)) return false;
      SetConfidence(*paragraph, 90);
      if (!paragraph->Append(run)) return false;
      run = paragraph->Next();
    }
    return true;
  }
};
constexpr zqKSMaker kSources[] = {{"Lines", &zqMakeKS<Lines>}};

class Run : public zqStructData {
 public:
  explicit Run(zqStructLibOptions& options) : zqStructData(&options, zqModeTag) {
    const char* problem = nullptr;
    // The script calls the source by the name under which kSources lists it; the two must agree.
    m_script->SetText(
        "start Standard Initial pass\n run Lines\nstart Standard Interactive pass\n run Lines\n"
        "start Standard Final pass\n run Lines\n",
        problem);
  }
};

void Print(std::size_t page) {
  constexpr std::size_t around = 50;
  // Averages over up to 50 pages on either side: for page 100 from 50 to 150, divided by 100. The
  // upper end is held to the last page noted.
  const std::size_t from = page > around ? page - around : 0,
                    to = std::min(page + around, g_pages.size() - 1);
  const auto n = static_cast<double>(to - from);
  std::printf("around page %zu: %.2f ms a page, the document grows by %.0f KB, %u pages in memory\n", page,
              1000 * (g_pages[to].seconds - g_pages[from].seconds) / n,
              (g_pages[to].kilobytes - g_pages[from].kilobytes) / n, g_pages[page].window);
}

}  // namespace

int main(int count, char** arguments) {
  const int pages = count > 1 ? std::atoi(arguments[1]) : 5000;
  headless::installTables();
  // Comes before the Run is made, whose script names this source.
  zqKSFactory::Add(kSources);
  double held = 0;
  // At least 300 pages, so that the places printed below have neighbours on both sides: with 300
  // they are 100, 150 and 200.
  const HostDoc document = headless::openMemory(Document(std::max(pages, 300)));
  {
    // Declared before run and therefore destroyed after it, as run was given its address.
    zqStructLibOptions options;
    options.optionFlags = 0x209;
    Run run(options);
    char error[kMessageSize] = "", warning[kMessageSize] = "";
    if (!run.InitializeDoc(document, error) || !run.ConvertPage(-1, error, warning)) {
      std::fprintf(stderr, "%s\n", error);
      return 1;
    }
    Print(100);
    Print(g_pages.size() / 2);
    Print(g_pages.size() - 100);
    // Read while run still lives. The block's end destroys it, and the difference printed
    // afterwards is what that gave back.
    held = Kilobytes();
  }
  std::printf("the engine held %.0f KB at the end\n", held - Kilobytes());
  headless::closeDocument(document);
  return 0;
}
