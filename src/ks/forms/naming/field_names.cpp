/*
 * Gathers the evidence for naming form fields: the words printed on a page and the ruled lines
 * drawn on it. Both go to the NamesOfFields overload that takes words and lines, which does the
 * matching. A separate helper builds a plain label from a field's kind and number.
 */
#include "ks/forms/naming/field_names.h"

#include <algorithm>
#include <string_view>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/text_run.h"

std::vector<zqFieldName> NamesOfFields(zqCSO& page, const std::vector<zqFieldToName>& fields,
                                       zqQuestions questions) {
  if (fields.empty()) return {};
  std::vector<zqPrintedWord> words;
  for (zqTextRun* run : zqRunsOf(page)) {
    if (!IsLevel(run->Orientation(false))) continue;
    const zqTmpStr<wchar_t> text = WideTextOf(*run);
    const std::wstring_view all = View(text);
    // Worked in tenths of a point to keep fractions: size 12 becomes 120, then 120/720 of an inch
    // in page units.
    const int32_t size = zqScaled(zqClampCoord(10.0 * run->m_vSize), zqUnitsPerInch, 10 * zqPointsPerInch);
    const auto isBlank = [](wchar_t c) { return c <= L' ' || IsWideBlank(c); };
    // Blanks are skipped first, so no word is empty: "ab  cd" gives offsets 0-2, then 4-6.
    for (auto at = all.begin(); (at = std::find_if_not(at, all.end(), isBlank)) != all.end();) {
      const auto end = std::find_if(at, all.end(), isBlank);
      zqRect rect;
      run->CalculateTextBBox(rect, static_cast<int32_t>(at - all.begin()), static_cast<int32_t>(end - at),
                             true);
      words.push_back({rect, run->BaseLine(false), size, std::wstring(at, end)});
      at = end;
    }
  }
  std::vector<zqRect> lines;
  // PageBeams() doesn't take the page, so its beams must already belong to this one.
  for (const zqBeam& beam : BeamsOf(PageBeams())) {
    const bool drawn = (beam.type & (zqBeamVirtual | zqBeamUnderline | zqBeamLineThrough)) == 0;
    // Exactly one direction flag must be set.
    if (!beam.disabled && drawn && beam.horizontal != beam.vertical) lines.push_back(beam.rect);
  }
  return NamesOfFields(std::move(words), lines, fields, questions);
}

std::wstring KindAndNumber(zqFieldKind kind, const std::wstring& number) {
  // Unlisted kinds fall through to "Field "; the trailing space separates the number, as in "Check
  // box 3".
  const wchar_t* const name = kind == zqFieldKind::kBox          ? L"Check box "
                              : kind == zqFieldKind::kChoice     ? L"Choice "
                              : kind == zqFieldKind::kSignature  ? L"Signature "
                              : kind == zqFieldKind::kPushButton ? L"Button "
                                                                 : L"Field ";
  return name + number;
}
