#include <cstdio>
#include <exception>

#include "headless/install.h"
#include "headless/page_rebuild.h"
#include "host/frame.h"

// rewrite_pages IN.pdf OUT.pdf: reads the content of every page as elements, puts it together anew from them,
// and saves. Nothing may change on any page. A page that cannot be read is named and left as it is; without a
// single page rewritten there is no output.
int main(int count, char** arguments) {
  if (count != 3) {
    std::fprintf(stderr, "usage: rewrite_pages IN.pdf OUT.pdf\n");
    return 2;
  }
  headless::installTables();
  try {
    const HostDoc doc = headless::openDocument(arguments[1]);
    const std::int32_t pages = HostDocGetPageCount(doc);
    std::int32_t refused = 0;
    for (std::int32_t index = 0; index < pages; ++index) {
      const HostPage page = HostDocAcquirePage(doc, index);
      if (const std::int32_t code = hostTry([&] { headless::rebuildPage(page); })) {
        std::fprintf(stderr, "page %d is left as it is: %s\n", index + 1,
                     headless::errorMessage(code).c_str());
        ++refused;
      }
      HostPageRelease(page);
    }
    std::fprintf(stderr, "%d of %d pages rewritten\n", pages - refused, pages);
    if (refused == pages && pages > 0) return 1;
    headless::saveDocument(doc, arguments[2]);
    headless::closeDocument(doc);
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s: %s\n", arguments[1], error.what());
    return 1;
  }
}
