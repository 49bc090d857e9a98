#include "ks/structure/headings/counted_headings.h"

#include <algorithm>
#include <map>
#include <string>
#include <utility>

#include "foundation/list_labels.h"
#include "ks/common/line_count.h"
#include "ks/common/texts.h"
#include "ks/structure/outline_entries.h"

namespace {

struct CountedLine {
  bool CountsTo(const CountedLine& next) const { return IsNextLabel(count + '.', next.count + '.'); }
  bool HasFontOf(const CountedLine& other) const {
    return FontKey(record->m_font) == FontKey(other.record->m_font);
  }

  uint32_t slot;
  zqPGData* record;
  std::string count;
  bool isHeading;
};

/// The lines that count together, in their order: "2.1.1" to "2.1.6", and plain numbers of one type.
using Series = std::pair<std::wstring, zqFontKey>;
using SeriesOfLines = std::map<Series, std::vector<CountedLine>>;

SeriesOfLines FindSeries(const zqDocSurvey& doc, const std::vector<uint32_t>& others,
                         const zqHeadingCandidates& candidates) {
  SeriesOfLines found;
  const auto add = [&found, &doc](uint32_t slot, bool isHeading) {
    zqPGData* const record = doc.index.CurrPGData(slot);
    const zqSeriesLabel label = CountingLabelOf(*record);
    if (label.count.empty()) return;
    const bool isPlain = label.FormOf() == zqSeriesLabel::kPlain;
    found[{label.stem, isPlain ? FontKey(record->m_font) : 0}].push_back(
        {slot, record, label.count, isHeading});
  };
  for (auto* c = FirstEntry<zqDocStructure>(candidates.list); c != nullptr; c = NextEntry(c))
    add(c->m_slot, true);
  for (const uint32_t slot : others) add(slot, false);
  for (auto& [series, lines] : found) std::ranges::sort(lines, {}, &CountedLine::slot);
  return found;
}

/// As the entries of contents do.
bool EndsWithPageNumber(const zqPGData& line) {
  constexpr size_t kMostDigits = 3;
  const std::string_view text = WithoutTrailingSpaces(View(line.m_text));
  const size_t digits = text.size() - 1 - text.find_last_not_of("0123456789");
  return digits > 0 && digits <= kMostDigits && digits < text.size() && text[text.size() - digits - 1] == ' ';
}

/// Whatever it looks like, it is no text with a number before it, and no entry of contents.
bool MayBeSister(const zqDocSurvey& doc, const CountedLine& line, bool ofParts) {
  constexpr int32_t kMostLines = 5;
  const zqPGData& record = *line.record;
  const zqTmpStr<wchar_t> text = record.m_unicode.Get();
  if (LineCount(record) > kMostLines || record.m_hasLead || !HasLongWord(View(text)) ||
      StandsInBrackets(View(text)) || HasFiveDots(record.m_text) ||
      (EndsWithPageNumber(record) && !CountingLabelOf(record).alone))
    return false;
  const zqPGData* const below = doc.index.NextPGData(line.slot);
  if (!ofParts && !doc.index.IsAboveDiagram(line.slot) && below != nullptr &&
      IsNextLabel(line.count + '.', CountingLabelOf(*below).count + '.'))
    return false;  // an item, or a line of a program
  return !IsStatement(record) || (below != nullptr && StandsOutFrom(record, *below));
}

}  // namespace

std::vector<uint32_t> FindSisters(const zqDocSurvey& doc, const std::vector<uint32_t>& others,
                                  const zqHeadingCandidates& candidates) {
  std::vector<uint32_t> sisters;
  for (auto& [series, lines] : FindSeries(doc, others, candidates)) {
    const bool ofParts = series.first.ends_with(L'.');
    const auto isSetAs = [&doc, ofParts](const CountedLine& line, const CountedLine& heading) {
      const zqPGData* const below = doc.index.NextPGData(line.slot);
      return line.HasFontOf(heading) || (ofParts && below != nullptr && StandsOutFrom(*line.record, *below));
    };
    const auto add = [&sisters](CountedLine& line, const CountedLine& heading) {
      if (!line.isHeading) sisters.push_back(line.slot);
      line.isHeading = true;
      line.record->m_font = heading.record->m_font;
    };
    const CountedLine* before = nullptr;  // the last heading
    auto next = lines.begin();            // and the one to come
    for (auto line = lines.begin(); line != lines.end(); ++line) {
      if (next <= line) next = std::ranges::find(line + 1, lines.end(), true, &CountedLine::isHeading);
      if (before != nullptr && before->CountsTo(*line)) {
        const bool isBetween = next != lines.end() && line->CountsTo(*next);
        const bool isSister =
            line->isHeading ? isBetween && before->HasFontOf(*next) : isBetween || isSetAs(*line, *before);
        if (isSister && MayBeSister(doc, *line, ofParts)) add(*line, *before);
      }
      if (line->isHeading) before = &*line;
    }
    // Back from "2.3" to "2.1" and from "Size 2" to "Size 1"; a plain "1." before "2." is more often an item
    // or a line of contents.
    const CountedLine* after = nullptr;
    for (auto line = lines.rbegin(); !series.first.empty() && line != lines.rend(); ++line) {
      if (after != nullptr && !line->isHeading && line->CountsTo(*after) && isSetAs(*line, *after) &&
          MayBeSister(doc, *line, ofParts))
        add(*line, *after);
      if (line->isHeading) after = &*line;
    }
  }
  return sisters;
}
