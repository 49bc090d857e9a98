#include <cstdio>
#include <exception>

#include "headless/store.h"

// resave IN.pdf OUT.pdf: opens a document and writes it anew, with nothing changed.
int main(int count, char** arguments) {
  if (count != 3) {
    std::fprintf(stderr, "usage: resave IN.pdf OUT.pdf\n");
    return 2;
  }
  try {
    const HostDoc doc = headless::openDocument(arguments[1]);
    headless::saveDocument(doc, arguments[2]);
    headless::closeDocument(doc);
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s: %s\n", arguments[1], error.what());
    return 1;
  }
}
