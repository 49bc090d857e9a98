#include "ks/regions/results/figure_lines.h"

#include <algorithm>

#include "foundation/letter_case.h"
#include "foundation/word_count.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/regions/figures/figure_tools.h"
#include "model/cso.h"

namespace {

/// Lines of text that stand right below each other.
struct Paragraph {
  std::vector<zqTxtLn*> lines;
  ptrdiff_t words = 0;
  bool sentence = false;

  bool GoesOnWith(const zqTxtLn& line) const {
    if (line.orientation != lines.back()->orientation) return false;
    const zqAxes axes = AxesOf(line.orientation);
    const zqRect &above = lines.back()->cso->m_visRect, &below = line.cso->m_visRect;
    return segm::Overlap(axes.Column(above), axes.Column(below)) &&
           GapBetween(axes.Flow(above), axes.Flow(below)) < line.fontHeight;
  }
};

}  // namespace

bool IsPicture(const zqGraphicElem* part) { return part->cso->IsOfType(zqAnyPicture); }

ptrdiff_t WordsIn(const zqTxtLn& line) { return CountWords(View(WideTextOf(*line.cso))); }

bool ReadsLikeSentence(const zqTxtLn& line) {
  constexpr ptrdiff_t kFewestWords = 4;
  return WordsIn(line) >= kFewestWords;
}

bool HasWord(const zqTxtLn* line) {
  return std::ranges::count_if(View(WideTextOf(*line->cso)), IsLetter) >= 2;
}

zqRect DrawnPartOf(const zqGraphicElem& figure) {
  zqRect drawn = figure.cso->m_visRect;
  for (const zqGraphicElem* component : figure.components) drawn.Enclose(component->cso->m_visRect);
  return drawn;
}

bool HasFigureLine(const zqGraphicElem& figure, const zqTxtLn& line) {
  return line.figureNumb == figure.id && line.IsFree() && line.IsTxtLine();
}

std::vector<zqTxtLn*> LinesOf(zqRegionPage& page, const zqGraphicElem& figure) {
  std::vector<zqTxtLn*> lines;
  for (zqTxtLn& line : LinesBetween(page, figure.firstLine, figure.lastLine)) {
    if (HasFigureLine(figure, line)) lines.push_back(&line);
  }
  return lines;
}

std::vector<zqTxtLn*> TextAmongLabels(const std::vector<zqTxtLn*>& lines) {
  constexpr ptrdiff_t kFewestInLine = 6, kFewestToGoOn = 3, kFarMore = 3;
  std::vector<Paragraph> paragraphs;
  ptrdiff_t words = 0, inSentences = 0;
  for (zqTxtLn* line : lines) {
    auto own = std::ranges::find_if(paragraphs, [&](const Paragraph& p) { return p.GoesOnWith(*line); });
    if (own == paragraphs.end()) own = paragraphs.emplace(own);
    const ptrdiff_t inLine = WordsIn(*line);
    const bool goesOn = !own->lines.empty() && inLine >= kFewestToGoOn &&
                        ReadsLikeSentence(*own->lines.back()) &&
                        IsSmallLetter(Trimmed(WideTextOf(*line->cso))[0]);
    own->sentence |= goesOn || inLine >= kFewestInLine;
    own->words += inLine;
    own->lines.push_back(line);
    words += inLine;
  }
  std::vector<zqTxtLn*> text;
  const auto labels = std::ranges::partition(paragraphs, &Paragraph::sentence);
  for (auto paragraph = paragraphs.begin(); paragraph != labels.begin(); ++paragraph) {
    inSentences += paragraph->words;
    text.insert(text.end(), paragraph->lines.begin(), paragraph->lines.end());
  }
  if (2 * inSentences <= words) return {};
  return std::ssize(labels) > kFarMore * (std::ssize(paragraphs) - std::ssize(labels)) ? text : lines;
}
