#include <cstdio>

#include "engine/script_text.h"

// Makes the tables of the built-in script: script_tables FROM TO.
int main(int argc, char** argv) {
  if (argc != 3) return 2;
  zqScriptText script;
  if (script.Read(argv[1]) && script.Write(argv[2])) return 0;
  std::fprintf(stderr, "%s: %s\n", argv[1], script.Error().c_str());
  return 1;
}
