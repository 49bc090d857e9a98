// links: fonts headless
// Documents with many subset fonts, as merging makes them: time and memory must grow in step with their
// number.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <chrono>
#include <string>

#include "fonts/font_lib.h"
#include "headless/install.h"
#include "headless/store.h"

namespace {

// Length counts the data alone; the line breaks after "stream" and before "endstream" are not part
// of it.
std::string stream(const std::string& data) {
  return "<</Length " + std::to_string(data.size()) + ">>\nstream\n" + data + "\nendstream";
}

/// Fonts of 60 glyphs each, every one with widths and a text map of its own.
std::string manyFonts(int count, bool composite) {
  // The text has a trailer but no cross-reference table, so a reader must find the objects by
  // scanning.
  std::string text = "%PDF-1.7\n1 0 obj <</Type/Catalog /Pages<</Type/Pages /Count 0 /Kids[]>> >> endobj\n";
  // Object 1 is the catalog. Fonts begin at 2 and take three numbers each, in both kinds;
  // parseFonts counts on this when it looks up 2 + 3 * i.
  int number = 2;
  const auto add = [&](const std::string& object) {
    text += std::to_string(number++) + " 0 obj " + object + " endobj\n";
  };
  for (int i = 0; i < count; ++i) {
    // Both references are worked out before the font itself is added, so the order of the three
    // add calls below must stay: font, then what "at" names, then the text map. The first font is
    // object 2 and refers to 3 and 4.
    const std::string at = std::to_string(number + 1) + " 0 R";
    const std::string map = std::to_string(number + 2) + " 0 R";
    std::string widths;
    // Widths lie between 400 and 699 and shift with i, so that neighbouring fonts differ: glyph 10
    // has 470 in font 0 and 471 in font 1.
    for (int glyph = 0; glyph < 60; ++glyph) widths += std::to_string(400 + (glyph * 37 + i) % 300) + " ";
    const std::string name = "/BaseFont/AAAAAA+Font" + std::to_string(i);
    if (composite) {
      add("<</Type/Font /Subtype/Type0" + name + " /Encoding/Identity-H /DescendantFonts[" + at +
          "] /ToUnicode " + map + ">>");
      // The 60 widths begin at 3 and so reach 62, which is the range 0003 to 003e of the text map.
      add("<</Subtype/CIDFontType2 /FontDescriptor<</FontBBox[0 -200 1000 800]>> /W[3[" + widths +
          "]] /CIDSystemInfo<</Registry(R) /Ordering(Identity)>> >>");
      add(stream("1 beginbfrange <0003> <003e> <0041> endbfrange"));
    } else {
      // Codes 32 to 91 are 60 in number, the same as 20 to 5b in the text map.
      add("<</Type/Font /Subtype/Type1" + name + " /FirstChar 32 /LastChar 91 /Widths[" + widths +
          "] /FontDescriptor " + at + " /Encoding/WinAnsiEncoding /ToUnicode " + map + ">>");
      add("<</FontBBox[0 -200 1000 800]>>");
      add(stream("1 beginbfrange <20> <5b> <0020> endbfrange"));
    }
  }
  // By now number is one above the last object used, which is what Size has to hold.
  return text + "trailer <</Root 1 0 R /Size " + std::to_string(number) + ">>\n";
}

void parseFonts(benchmark::State& state, bool composite) {
  headless::installTables();
  const int count = static_cast<int>(state.range(0));
  const HostDoc document = headless::openMemory(manyFonts(count, composite));
  double bytes = 0;
  const auto parseAll = [&] {
    _t_FTData* library = nullptr;
    FontedTextDocInitEx(document, &library, "/nowhere");
    // Taken after the library is set up, so its fixed cost is left out of the memory and the time.
    const std::size_t before = mallinfo2().uordblks;
    const auto start = std::chrono::steady_clock::now();
    std::int32_t err = 0;
    // The first refused font ends the loop, and the run is then reported as an error.
    for (int i = 0; i < count && err == 0; ++i) {
      const ObxObj font = headless::toHost(document, document->pdf->getObjectByID(2 + 3 * i, 0));
      FontedTextSetFontEx(document, library, font, kHostNoAtom, &err, nullptr);
    }
    if (err != 0) state.SkipWithError("a font was refused");
    const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
    // Must be read before FontedTextDocFinish, while the fonts are still held.
    bytes = static_cast<double>(mallinfo2().uordblks - before);
    FontedTextDocFinish(document, library);
    return seconds.count();
  };
  parseAll();  // The host reads its objects once; the figures are to be the library's own.
  double seconds = 0;
  // With manual time the benchmark counts just the seconds that parseAll returns, not setting up
  // and finishing the library.
  for (auto _ : state) state.SetIterationTime(seconds = parseAll());
  // Both counters come from the last run and are divided by the number of fonts: growth in step
  // with the number shows as the same figure for 300 and 3000.
  state.counters["KB each"] = bytes / 1024 / count;
  state.counters["us each"] = seconds * 1e6 / count;
  headless::closeDocument(document);
}

BENCHMARK_CAPTURE(parseFonts, composite, true)
    ->Arg(300)
    ->Arg(1000)
    ->Arg(3000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(parseFonts, simple, false)
    ->Arg(300)
    ->Arg(1000)
    ->Arg(3000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
