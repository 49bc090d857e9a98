#include <cstdio>
#include <exception>

#include "headless/content/page_rebuild.h"
#include "headless/install.h"
#include "host/frame.h"

// rewrite_pages IN.pdf OUT.pdf: reads the content of every page as elements, puts it together anew from them,
// and saves. Nothing may change on any page. A page that cannot be read is named and left as it is; without a
// single page rewritten there is no output.

namespace {

/// Closes the document however the program ends.
struct Document {
  explicit Document(const char* path) : doc(headless::openDocument(path)) {}
  ~Document() { headless::closeDocument(doc); }
  Document(const Document&) = delete;
  Document& operator=(const Document&) = delete;
  const HostDoc doc;
};

}  // namespace

int main(int count, char** arguments) {
  if (count != 3) {
    std::fprintf(stderr, "usage: rewrite_pages IN.pdf OUT.pdf\n");
    return 2;
  }
  headless::installTables();
  try {
    const Document document(arguments[1]);
    const std::int32_t pages = HostDocGetPageCount(document.doc);
    std::int32_t refused = 0;
    for (std::int32_t index = 0; index < pages; ++index) {
      const HostPage page = HostDocAcquirePage(document.doc, index);
      if (const std::int32_t code = hostTry([&] { headless::rebuildPage(page); })) {
        std::fprintf(stderr, "page %d is left as it is: %s\n", index + 1,
                     headless::errorMessage(code).c_str());
        ++refused;
      }
      HostPageRelease(page);
    }
    std::fprintf(stderr, "%d of %d pages rewritten\n", pages - refused, pages);
    if (refused == pages) return 1;  // a document without pages has lost them
    headless::saveDocument(document.doc, arguments[2]);
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s: %s\n", arguments[1], error.what());
    return 1;
  }
}
