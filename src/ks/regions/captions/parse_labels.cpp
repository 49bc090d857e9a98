#include "ks/regions/captions/parse_labels.h"

#include <map>
#include <optional>
#include <utility>

#include "foundation/caption_labels.h"
#include "ks/cleanup/pagination/page_words.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/words.h"
#include "ks/regions/captions/label_info.h"
#include "ks/regions/cuts/measures.h"
#include "model/text_line.h"
#include "model/text_run.h"

using namespace links;

namespace {

constexpr int32_t kLeastHeight = 200, kLeastWidth = 400;  // units, of a diagram with a caption
constexpr uint32_t kMostLines = 5;                        // of a caption
constexpr size_t kLeastWords = 3;                         // of a caption: label, number, and some text

/// What kind of diagram a paragraph names, as its first line tells. A listing is none.
zqCaptionOf NamedAfter(const zqCSO& paragraph) {
  const zqTextLine* const line = FirstLineOf(paragraph);
  const zqCaptionOf named = line != nullptr ? CaptionOf(View(WideTextOf(*line))) : zqCaptionOf::kNothing;
  return named == zqCaptionOf::kListing ? zqCaptionOf::kNothing : named;
}

/// "Figure 1" of each paragraph that says that it is a caption.
std::vector<std::wstring> LabelsOfCaptions(zqCSO& page) {
  std::vector<std::wstring> labels;
  for (const zqCSO* paragraph : zqCollect(page, zqTypeParagraph)) {
    const zqTextLine* const line = FirstLineOf(*paragraph);
    const zqTmpStr<wchar_t> text = line != nullptr ? Trimmed(WideTextOf(*line)) : zqTmpStr<wchar_t>();
    const zqCaptionLabel label = CaptionLabelOf(View(text));
    if (label.names != zqCaptionOf::kNothing)
      labels.emplace_back(View(text).data(), label.number.data() + label.number.size());
  }
  return labels;
}

/// Whether a text speaks of a figure that has its caption on the page: "Figure 1 shows".
bool SpeaksOf(const std::vector<std::wstring>& labels, const zqTextLine& line) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  return std::ranges::any_of(labels,
                             [&](const std::wstring& label) { return View(text).starts_with(label + L' '); });
}

/// What the other paragraphs that are of a caption's size would give, wherever the diagram lies.
std::vector<zqLabelInfo> ShortParagraphs(zqCSO& page) {
  const bool farEast = IsFarEastPage(page);
  const std::vector<std::wstring> labels = LabelsOfCaptions(page);
  std::vector<zqLabelInfo> found;
  for (const zqCSO* paragraph : zqCollect(page, zqTypeParagraph)) {
    if (NamedAfter(*paragraph) != zqCaptionOf::kNothing) continue;
    const uint32_t lines = paragraph->NumDescendentsOfType(zqTypeTextLine);
    if (lines > kMostLines) continue;
    zqLabelInfo info;
    info.captionRect = paragraph->m_visRect;
    if (const zqTextLine* line = FirstLineOf(*paragraph)) {
      if (SpeaksOf(labels, *line)) continue;
      zqLabelItem& item = info.item;
      const Text text = TextOf(*line, farEast);
      if (zqNamesPage(View(WideTextOf(*line)))) continue;  // as the foot below a table does
      if (lines == 1 && Tokens(text, " ").size() < kLeastWords) continue;
      if (farEast) {
        if (!zqParseLabelKS::GetCaptionWordsCJK(WideTextOf(*line), item.captionWord, item.labelNumber))
          continue;
      } else if (!zqParseLabelKS::GetCaptionWords(text, item.captionWord, item.labelNumber)) {
        item = {};
      }
      item.fontName = Font(static_cast<const zqTextRun*>(line->FirstKidOfType(zqTypeTextRun))).name;
    }
    found.push_back(info);
  }
  return found;
}

struct Side {
  zqLabelDirection direction;
  int32_t distance;
};

/// The same of a paragraph that says that it is a caption. It may be wider than the diagram.
std::optional<Side> SideOfNamed(const zqRect& text, const zqRect& diagram) {
  constexpr int32_t kReach = 300;  // units
  if (!segm::Overlap(text.XProj(), diagram.XProj())) return std::nullopt;
  const int32_t reach = std::max(kReach, diagram.Height() / 4);
  const int32_t above = diagram.top - text.bottom, below = text.top - diagram.bottom;
  if (std::max(above, below) > reach || std::max(above, below) < -text.Height() / 3) return std::nullopt;
  return above > below ? Side{zqLabelAbove, above} : Side{zqLabelBelow, below};
}

/// On which side a paragraph lies, when it is within a quarter of the diagram's size.
std::optional<Side> SideOf(const zqRect& text, const zqRect& diagram, const zqRect& page) {
  constexpr int32_t kOverhang = 100;  // units
  const int32_t height = diagram.Height(), width = diagram.Width();
  const zqRect column(std::max(diagram.top - height / 4, 0),
                      std::min(diagram.bottom + height / 4, page.bottom), diagram.left, diagram.right);
  const zqRect row(diagram.top, diagram.bottom, std::max(diagram.left - width / 4, 0),
                   std::min(diagram.right + width / 4, page.right));
  if (RectsOverlap(text, column)) {
    if (text.top >= diagram.bottom) return Side{zqLabelBelow, text.top - diagram.bottom};
    const bool runningText = text.Width() > width + kOverhang && text.Width() > page.Width() / 2;
    if (text.bottom <= diagram.top && !runningText) return Side{zqLabelAbove, diagram.top - text.bottom};
  } else if (RectsOverlap(text, row)) {
    if (text.left >= diagram.right) return Side{zqLabelRight, text.left - diagram.right};
    if (text.right <= diagram.left) return Side{zqLabelLeft, diagram.left - text.right};
  }
  return std::nullopt;
}

/// A figure with its title, which is a line within its width, and not at one of its sides as a heading is.
zqRect WithTitle(const zqCSO& diagram, const std::vector<zqCSO*>& paragraphs) {
  const zqRect& own = diagram.m_visRect;
  for (const zqCSO* paragraph : paragraphs) {
    const zqRect& line = paragraph->m_visRect;
    const int32_t height = line.Height(), gap = own.top - line.bottom;
    if (diagram.IsOfType(zqTypeFigure) && gap >= 0 && gap <= 2 * height &&
        segm::Covers(own.XProj(), Widened(line.XProj(), height)) &&
        paragraph->NumDescendentsOfType(zqTypeTextLine) == 1 &&
        NamedAfter(*paragraph) == zqCaptionOf::kNothing)
      return Enclosing(own, line);
  }
  return own;
}

/// The paragraphs that say that they are captions, each with the nearest diagram that has none yet. A table
/// may be a picture, and a chart be taken for a table; so the other kind will do where there is none of its
/// own.
std::vector<zqLabelInfo> PairCaptions(zqCSO& page, const std::vector<zqCSO*>& diagrams) {
  std::vector<zqLabelInfo> pairs, ofOtherKind, captions;
  const std::vector<zqCSO*> paragraphs = zqCollect(page, zqTypeParagraph, zqBesideText);
  std::vector<std::pair<const zqCSO*, zqRect>> titled;
  for (const zqCSO* diagram : diagrams) titled.emplace_back(diagram, WithTitle(*diagram, paragraphs));
  for (const zqCSO* paragraph : paragraphs) {
    const zqCaptionOf named = NamedAfter(*paragraph);
    if (named == zqCaptionOf::kNothing) continue;
    for (const auto& [diagram, place] : titled) {
      const std::optional<Side> side = SideOfNamed(paragraph->m_visRect, place);
      if (!side) continue;
      const bool ownKind = diagram->IsOfType(zqTypeTable) == (named == zqCaptionOf::kTable);
      zqLabelInfo& pair = (ownKind ? pairs : ofOtherKind).emplace_back();
      pair.saysSo = true;
      pair.direction = side->direction;
      pair.item.distance = side->distance;
      pair.diagramRect = diagram->m_visRect;
      pair.captionRect = paragraph->m_visRect;
    }
  }
  for (std::vector<zqLabelInfo>* some : {&pairs, &ofOtherKind}) {
    // Between two diagrams a caption goes with the one on the side where the others of the page have theirs.
    std::map<zqRect, int32_t> sides;
    for (const zqLabelInfo& pair : *some) ++sides[pair.captionRect];
    int32_t above = 0;
    for (const zqLabelInfo& pair : *some) {
      if (sides[pair.captionRect] == 1) above += pair.direction == zqLabelAbove ? 1 : -1;
    }
    const auto rank = [&](const zqLabelInfo& pair) {
      return std::pair((pair.direction == zqLabelAbove ? -above : above) > 0, pair.item.distance);
    };
    std::ranges::stable_sort(*some, {}, rank);
    for (const zqLabelInfo& pair : *some) {
      const auto sharesOne = [&](const zqLabelInfo& caption) {
        return caption.captionRect == pair.captionRect || caption.diagramRect == pair.diagramRect;
      };
      if (std::ranges::none_of(captions, sharesOne)) captions.push_back(pair);
    }
  }
  return captions;
}

/// A caption above a table or chart takes along what stands between them: its title, the units of the
/// numbers.
void AddLinesBelowCaptions(zqCSO& page, std::vector<zqLabelInfo>& captions) {
  const std::vector<zqCSO*> paragraphs = zqCollect(page, zqTypeParagraph, zqBesideText);
  for (size_t i = 0, count = captions.size(); i < count; ++i) {
    if (captions[i].direction != zqLabelAbove) continue;
    for (const zqCSO* paragraph : paragraphs) {
      const zqRect& rect = paragraph->m_visRect;
      const zqLabelInfo caption = captions[i];
      if (rect.top < caption.captionRect.bottom || rect.bottom > caption.diagramRect.top ||
          !segm::Overlap(rect.XProj(), caption.diagramRect.XProj()))
        continue;
      captions.push_back(caption);
      captions.back().captionRect = rect;
    }
  }
}

/// Whether a row of a table begins with the word that may name a caption, as "at 9.30" does among other
/// hours: then the text is a row, too.
bool BeginsAsRowsDo(const zqLabelInfo& text, zqCSO& table) {
  return std::ranges::any_of(zqCollect(table, zqTypeTableCell), [&](const zqCSO* cell) {
    const zqTextLine* const line = FirstLineOf(*cell);
    Text word, number;
    return line != nullptr && zqParseLabelKS::GetCaptionWords(TextOf(*line, false), word, number) &&
           View(word) == View(text.item.captionWord);
  });
}

/// By direction; those above the diagram the nearest first, the others in document order.
std::vector<zqLabelInfo> FindLabels(const std::vector<zqLabelInfo>& paragraphs, const zqRect& diagram,
                                    const zqRect& page) {
  std::vector<zqLabelInfo> labels;
  for (const zqLabelInfo& paragraph : paragraphs) {
    const std::optional<Side> side = SideOf(paragraph.captionRect, diagram, page);
    if (!side) continue;
    zqLabelInfo& label = labels.emplace_back(paragraph);
    label.direction = side->direction;
    label.item.distance = side->distance;
    label.diagramRect = diagram;
  }
  const auto rank = [](const zqLabelInfo& label) {
    return std::pair(label.direction, label.direction == zqLabelAbove ? label.item.distance : 0);
  };
  std::stable_sort(labels.begin(), labels.end(),
                   [&](const zqLabelInfo& a, const zqLabelInfo& b) { return rank(a) < rank(b); });
  return labels;
}

/// Up to three digits, perhaps a dash and two more, and a full stop with some text after it.
bool GetFormattedLabelNumCJK(const WideText& text, Text& labelNumber) {
  const int32_t last = text.length() - 1;
  int32_t at = 0, dash = 0;
  const auto digits = [&] {
    const int32_t from = at;
    while (at < last && zqKS::IsDigitCJK(&text[at])) ++at;
    return at - from;
  };
  const int32_t first = digits();
  if (first == 0 || first > 3) return false;
  if (at < last && HasDashCJK(Part(text, at, at + 1), dash)) {
    ++at;
    if (digits() > 2) return false;
  }
  if (at >= last || !IsWideStop(text[at])) return false;
  labelNumber = ToUTF8(Part(text, 0, at));
  return true;
}

}  // namespace

zqParseLabelKS::zqParseLabelKS(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  SetProcessingOption(zqOptionNoLabels);
  m_process = zqProcessEachLayer;
  m_changes[zqModifyContainer] = zqAnyDiagram;
}

bool zqParseLabelKS::Process(zqCSO* page) {
  std::vector<zqCSO*> diagrams = zqCollect(*page, zqAnyDiagram, zqTypeParagraph);
  if (diagrams.empty()) return true;
  zqList* const list = OpenKeeperList(*this, zqKeeperDoc, zqLabelInfo::kKeeper);
  if (list == nullptr) return SetError(zqStatusNoObject, "Cannot set doc keeper");

  std::vector<zqLabelInfo> labels = PairCaptions(*page, diagrams);
  AddLinesBelowCaptions(*page, labels);
  std::erase_if(diagrams, [&](const zqCSO* diagram) {
    const zqRect& rect = diagram->m_visRect;
    return rect.Height() < kLeastHeight || rect.Width() < kLeastWidth ||
           std::ranges::count(labels, rect, &zqLabelInfo::diagramRect) > 0;
  });
  const std::vector<zqLabelInfo> paragraphs = ShortParagraphs(*page);
  for (zqCSO* diagram : diagrams) {
    std::ranges::copy_if(FindLabels(paragraphs, diagram->m_visRect, page->m_visRect),
                         std::back_inserter(labels),
                         [&](const zqLabelInfo& text) { return !BeginsAsRowsDo(text, *diagram); });
  }
  for (const zqLabelInfo& label : labels) {
    if (!list->Append(static_cast<uint32_t>(PageIndex()), nullptr, new zqLabelInfo(label), zqOwnedToo))
      return SetError(zqStatusNoMemory);
  }
  return true;
}

bool zqParseLabelKS::GetCaptionWords(const Text& text, Text& captionWord, Text& labelNumber) {
  const Words words = Tokens(text, " ");
  if (words.size() < 2) return false;
  captionWord = words[0].text;
  captionWord.StripTrailingPuncs();
  labelNumber = words[1].text;
  return true;
}

bool zqParseLabelKS::GetCaptionWordsCJK(WideText text, Text& captionWord, Text& labelNumber) {
  const std::wstring_view lower = View(text.ToLower());
  if (lower.starts_with(L"tab") || lower.starts_with(L"fig"))
    return GetCaptionWords(ToUTF8(text), captionWord, labelNumber);
  if (!lower.starts_with(L'\u56F3') && !lower.starts_with(L'\u8868')) return false;
  captionWord = ToUTF8(Part(text, 0, 1));
  return GetFormattedLabelNumCJK(Part(text, 1), labelNumber);
}
