#include "ks/structure/span_link_containers.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cwctype>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/letter_case.h"
#include "foundation/list.h"
#include "foundation/placed.h"
#include "foundation/rect_index.h"
#include "foundation/win_ansi.h"
#include "ks/cleanup/page_records.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/payloads.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/annot.h"
#include "model/container.h"
#include "model/link_records.h"
#include "model/paragraph.h"
#include "model/text_run.h"
#include "model/walk.h"
#include "run/keeper_names.h"
#include "run/session.h"

namespace {

/// Pages that keep their own structure may nest it as deep as they like.
constexpr int kMaxDepth = 200;

constexpr uint32_t kNoMatch = zqTypeArtifact | (zqAnyLeaf & ~zqTypeTextRun);

/// Captions and items of lists and contents stay in one piece.
bool IsItem(const zqCSO& object) {
  if (!object.IsOfType(zqTypeParagraph)) return false;
  const zqTextType type = static_cast<const zqParagraph&>(object).Type();
  return type == zqTextCaption || type == zqTextListItem || type == zqTextTocItem;
}

/// Where a remark on the object goes. An item of a list holds its label and its text, and nothing else.
zqCSO& HolderOfRemark(zqCSO& object) {
  if (!IsItem(object)) return object;
  for (zqCSO* part : zqKids(object, zqTypeContainer)) {
    if (zqIsTagged(*part, "LI_Title")) return *part;
  }
  return object;
}

/// Whether a reader gets another text in place of the container's, and so nothing of what is inside.
bool HidesKids(const zqCSO& object) {
  if (object.m_type != zqTypeContainer) return false;
  const auto& container = static_cast<const zqContainer&>(object);
  return container.HasDirectKey(zqKeyAlternateText) || container.HasDirectKey(zqKeyActualText);
}

/// A text of blanks parts words, and has nothing to tell of a picture: in its place it would silence it.
bool SilencesPicture(const zqDirectKeyData& data, const zqCSO& match) {
  const std::wstring_view text = View(data.text);
  return std::all_of(text.begin(), text.end(), [](wchar_t c) { return std::iswspace(c) != 0; }) &&
         (match.IsOfType(zqTypeFigure) || match.FirstDescendentOfType(zqTypeFigure) != nullptr);
}

/// Rectangles that come in the order of a list.
class Places {
 public:
  template <class Data>
  explicit Places(const PayloadsOf<Data>& list) {
    for (const Data& data : list) m_rects.Add(data.rect);
  }
  bool Touch(const zqRect& rect) const {
    return m_rects.Any(rect, [&](const zqRect& own) { return RectsOverlap(own, rect); });
  }
  std::vector<zqRect> Near(const zqRect& rect) const { return m_rects.Near(rect); }

 private:
  zqPlaced<zqRect> m_rects;
};

template <class Action>
bool ForEach(const zqList& list, Action action) {
  for (const zqListElement* e = list.Head(); e != nullptr; e = e->Next()) {
    if (!action(*e)) return false;
  }
  return true;
}

// --- Text runs

/// A position in the whole text of a row of runs, and the run that begins there.
struct Cut {
  int32_t at;
  size_t run;
};

/// Cuts a row of runs at a position, or at the next one in the direction of step where that is possible.
/// Positions behind the cut no longer hold: a blank that was added to a word leaves the text of its run.
Cut CutAt(std::vector<zqTextRun*>& runs, int32_t at, int32_t step, int32_t limit) {
  for (; at != limit; at += step) {
    int32_t begin = 0;
    size_t i = 0;
    while (i < runs.size() && at >= begin + runs[i]->m_text.length()) begin += runs[i++]->m_text.length();
    if (i == runs.size() || at == begin) return {at, i};
    const auto index = static_cast<uint32_t>(at - begin);
    if (!runs[i]->CanSplitRun(index)) continue;
    zqTextRun *first = runs[i], *second = nullptr;
    if (!zqTextRun::SplitRun(index, first, second) || second == nullptr) continue;
    runs[i] = first;
    runs.insert(runs.begin() + static_cast<std::ptrdiff_t>(i) + 1, second);
    return {at, i + 1};
  }
  return {limit, runs.size()};
}

/// Behind the blank that was added after a word, which is no character of the page and stays with the word.
int32_t BehindAddedBlank(const zqTextRun& run, int32_t end) {
  const bool added = end > 0 && end < run.m_text.length() && run.m_text[end] == ' ' &&
                     !run.CanSplitRun(static_cast<uint32_t>(end));
  return added ? end + 1 : end;
}

/// The run without what hangs below its baseline, which often reaches into the next line's rectangle.
zqRect GetTextRunRect(zqTextRun& run) {
  zqRect rect = run.m_visRect;
  const int32_t baseline = run.BaseLine(true);
  if (run.Before(&rect) < baseline && baseline < run.After(&rect)) run.SetAfter(baseline, &rect);
  return rect;
}

/// Whether the characters follow each other up or down the page, as in vertical and in turned text.
bool IsVertical(const zqTextRun& run) {
  zqRect first, last;
  for (int32_t i = 0; i < run.m_numCharRects; ++i) {
    const zqRect& box = run.m_charRects[static_cast<size_t>(i)];
    if (!box.IsValid()) continue;
    if (!first.IsValid()) first = box;
    last = box;
  }
  return first.IsValid() &&
         std::abs(int64_t{last.top} - first.top) > std::abs(int64_t{last.left} - first.left);
}

/// The characters of the run that lie in the rectangle, as a stretch of its text; an empty one when it is not
/// meant at all.
zqSegm CheckTextRun(const zqTextRun& run, const zqRect& rect) {
  if (!run.m_visRect.IsValid() || !rect.IsValid()) return {};
  const bool vertical = IsVertical(run);
  const auto along = [vertical](const zqRect& r) { return ExtentAcross(r, vertical); };
  const auto across = [vertical](const zqRect& r) { return ExtentAlong(r, vertical); };
  if (!across(rect).IsValInside(segm::LowMiddle(across(run.m_visRect)))) return {};
  const int32_t length = run.m_text.length();
  int32_t first = length, last = -1;
  for (int32_t i = 0; i < std::min(length, run.m_numCharRects); ++i) {
    const zqRect& box = run.m_charRects[static_cast<size_t>(i)];
    if (!box.IsValid() || !along(rect).IsValInside(segm::LowMiddle(along(box)))) continue;
    first = std::min(first, i);
    last = i;
  }
  if (last >= 0) return {first, last + 1};
  // A blank, or a rectangle within one character. A neighbour that only touches the rectangle is not meant.
  const bool meant = along(rect).IsValInside(segm::LowMiddle(along(run.m_visRect))) ||
                     along(run.m_visRect).IsValInside(segm::LowMiddle(along(rect)));
  return {0, meant ? std::max(length, 1) : 0};
}

bool IsBlank(const zqCSO& object) {
  return object.IsOfType(zqTypeTextRun) && static_cast<const zqTextRun&>(object).m_contentChars == 0;
}

/// The runs of blanks, by their places. The letters around them often cover them.
std::map<zqRect, zqCSO*> BlanksOf(zqCSO& page) {
  std::map<zqRect, zqCSO*> blanks;
  for (zqTextRun* run : zqRunsOf(page, zqTypeArtifact))
    if (IsBlank(*run)) blanks.emplace(run->m_visRect, run);
  return blanks;
}

/// What is read next after an object. Blanks do not count; they are added to the list.
zqCSO* ReadNext(const zqCSO& object, std::vector<zqCSO*>& blanks) {
  zqCSO* next = object.Next(true);
  for (; next != nullptr && IsBlank(*next); next = next->Next(true)) blanks.push_back(next);
  return next;
}

/// What the page tells of the place of a note depends on its kind.
int64_t Distance(const zqRect& node, const zqRect& note, uint32_t kind) {
  int64_t dx = int64_t{node.left} - note.left, dy = int64_t{node.top} - note.top;
  if (kind == zqAnnotCaret) {
    dx = int64_t{node.right} - segm::LowMiddle(note.XProj());
    dy = int64_t{segm::LowMiddle(node.YProj())} - note.top;
  } else if (kind == zqAnnotCircle) {
    dx = int64_t{segm::LowMiddle(node.XProj())} - segm::LowMiddle(note.XProj());
    dy = int64_t{segm::LowMiddle(node.YProj())} - segm::LowMiddle(note.YProj());
  }
  return static_cast<int64_t>(std::hypot(static_cast<double>(dx), static_cast<double>(dy)));
}

/// A container for all that an object holds, inside of it.
zqContainer* WrapKids(zqCSO& object, const char* tag) {
  zqContainer* const container = zqPlace(zqNewContainer(tag), object, &zqCSO::Prepend);
  if (container == nullptr) return nullptr;
  while (zqCSO* kid = container->Next(true)) {
    if (!container->Append(kid)) return nullptr;
  }
  container->CalculateBounds(false, zqDefaultShift);
  return container;
}

/// The key of a zqAnnotData is its number times this, plus its kind.
constexpr uint32_t kKindsPerKey = 16;

uint32_t AnnotKindOf(uint32_t key) { return key % kKindsPerKey; }

}  // namespace

zqFindSLandDEContainers::zqFindSLandDEContainers(uint32_t onMask, uint32_t exceptMask)
    : zqKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeContainer | zqTypeTextRun;
  SetProcessingOption(zqRunOnUserProperties | zqRunOnDifficult);
}

zqList* zqFindSLandDEContainers::PageList(const char* name) const {
  zqList* list = FindKeeperList(*this, zqKeeperPage, name);
  return list != nullptr && list->GetCount() > 0 ? list : nullptr;
}

bool zqFindSLandDEContainers::Process(zqCSO* page) {
  const zqPageWindow* window = zqSession::GetPageWindow();
  if (page == nullptr || m_session == nullptr || window == nullptr) return SetError(zqStatusNoObject);
  // What was taken out of a difficult page stays out, and goes with its records.
  const bool difficult = (window->m_properties & zqPageDifficult) != 0;
  if (!difficult && !PrepLinkData()) return false;
  const zqList* const notes = PageList(kNoteAnnotsKeeper);
  const zqList* const links = PageList(kLinkAnnotsKeeper);
  const zqList* const texts = PageList(kDirectKeysKeeper);
  if (!difficult) {
    // All cuts come first: they may replace a run that has been found.
    if (links != nullptr && !SplitRuns(*links, *page)) return false;
    if (texts != nullptr && !SplitRuns(*texts, *page)) return false;
    if (notes != nullptr && !IterateList(*notes, *page, Kind::kNote)) return false;
    if (links != nullptr && !IterateList(*links, *page, Kind::kLink)) return false;
    if (texts != nullptr && !IterateList(*texts, *page, Kind::kText)) return false;
    if (notes != nullptr && !SetAnnots(*notes, *page, false)) return false;
    if (links != nullptr && (!SetAnnots(*links, *page, true) || !KeepLooseLinks(*links, *page))) return false;
    if (texts != nullptr && !SetDirectEntries(*texts)) return false;
    if (!SilenceDotLeaders(*page)) return false;
  }
  return CheckFigureLinks(*page) && (difficult || SetLinkSources(*page)) && RemoveUnnecessarySpans(*page);
}

// --- Rows of dots, and addresses

bool zqFindSLandDEContainers::SilenceDotLeaders(zqCSO& page) {
  // Runs of one paragraph or cell on one baseline were a line.
  struct Line {
    const zqCSO* block;
    std::vector<zqTextRun*> runs;
  };
  std::vector<Line> lines;
  int32_t baseline = 0;  // of the last one
  zqTreeWalk walk(&page);
  bool enter = true;
  while (zqCSO* object = walk.Next(enter)) {
    // Dots that end a replaced text belong to it, and not to the row behind them.
    enter = !object->IsOfType(zqTypeFigure | zqTypeArtifact) && !HidesKids(*object);
    if (!object->IsOfType(zqTypeTextRun)) continue;
    const zqCSO* const block = object->GetMy(zqTypeParagraph | zqTypeTableCell);
    if (block == nullptr) continue;
    auto* run = static_cast<zqTextRun*>(object);
    const int64_t before = std::exchange(baseline, run->BaseLine(false));
    if (lines.empty() || lines.back().block != block ||
        std::abs(before - baseline) > run->m_visRect.Height() / 4)
      lines.push_back({block, {}});
    lines.back().runs.push_back(run);
  }
  return std::all_of(lines.begin(), lines.end(),
                     [this](Line& line) { return SilenceDotLeaders(line.runs, *line.block); });
}

bool zqFindSLandDEContainers::SilenceDotLeaders(std::vector<zqTextRun*>& line, const zqCSO& block) {
  std::string text;
  std::vector<size_t> gaps;  // that have got a blank, which is no character of the page
  for (const zqTextRun* run : line) {
    text += View(run->m_text);
    if (run->m_appendSpace) gaps.push_back(text.size());
  }
  const std::string written = text;
  std::ranges::replace_if(
      text, [](char c) { return c != ' ' && IsOneOf(c, zqLeaderSigns); }, '.');
  const bool isEntry = block.IsOfType(zqTypeParagraph) &&
                       static_cast<const zqParagraph&>(block).IsFormattedText(zqFormatFixed);
  // A sentence may break off with three dots and its full stop, and the title of an entry with dots as well.
  const auto isEllipsis = [&](size_t at, size_t behind) {
    constexpr size_t kMostDots = 4;
    const std::string_view row = std::string_view(written).substr(at, behind - at),
                           rest = std::string_view(text).substr(behind);
    const auto dots = static_cast<size_t>(std::ranges::count(row, '.'));
    if (dots > kMostDots || !ConsistsOf(row, ". ")) return false;
    const auto isGap = [&](size_t from, size_t to) {
      return written.substr(from, to - from).find(' ') != written.npos ||
             std::ranges::any_of(gaps, [=](size_t gap) { return from < gap && gap <= to; });
    };
    const bool areClose = !isGap(at, at + dots - 1);
    // An entry may lead to the number of its page, and a cell to the value in the next one.
    if (isEntry) return areClose && rest.find(' ') < rest.find_last_not_of(' ') + 1 && !IsAsciiDigit(rest[0]);
    if (dots < kMostDots) return false;
    if (rest.empty()) return (areClose || (at > 0 && !isGap(at - 1, at))) && !block.IsOfType(zqTypeTableCell);
    return IsLetter(static_cast<uint8_t>(rest[0])) || rest[0] == zqNoNarrowForm;
  };
  const std::ptrdiff_t fewest = isEntry ? 2 : 4;
  std::vector<zqSegm> rows;
  for (size_t at = text.find('.'), behind = 0; at != text.npos; at = text.find('.', behind)) {
    behind = std::min(text.find_first_not_of(". ", at), text.size());
    const std::string_view row = std::string_view(text).substr(at, behind - at);
    if (std::ranges::count(row, '.') < fewest || isEllipsis(at, behind)) continue;
    rows.push_back({static_cast<int32_t>(at), static_cast<int32_t>(text.find_last_of('.', behind - 1) + 1)});
  }
  for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
    // A blank that was added behind the dots stays with them.
    const bool hasBlank = text.substr(static_cast<size_t>(row->end), 1) == " ";
    Cut end = CutAt(line, row->end, 1, row->end + 1 + hasBlank);
    if (end.run == line.size() && end.at > row->end) end = CutAt(line, row->end, -1, row->start);
    const size_t behind = line.size() - end.run;
    const Cut start = CutAt(line, row->start, 1, end.at);
    zqContainer* span = nullptr;
    for (size_t i = start.run; start.at < end.at && i + behind < line.size(); ++i) {
      // The row may begin in the title of an entry and go on in its leader.
      if (span != nullptr && span->Parent() == line[i]->Parent()) {
        if (!span->Append(line[i])) return SetError(zqStatusNoMemory);
        span->CalculateBounds(false, zqDefaultShift);
      } else {
        span = zqWrap(*line[i], "DirectEntrySpan");
        if (span == nullptr) return SetError(zqStatusNoMemory);
        span->SetDirectKey(zqKeyAlternateText, L" ", true);
      }
    }
  }
  return true;
}

bool zqFindSLandDEContainers::PrepLinkData() {
  zqList* addresses = FindGlobalKeeperList(zqKeeperPage, kURLEmailDefKeeper);
  if (addresses == nullptr) return true;
  zqList* const links = OpenKeeperList(*this, zqKeeperPage, kLinkAnnotsKeeper);
  if (links == nullptr) return SetError(zqStatusNoMemory);
  const Places covered{PayloadsOf<zqAnnotData>(links)};
  for (zqListElement *e = addresses->Head(), *next = nullptr; e != nullptr; e = next) {
    next = e->Next();
    auto* link = static_cast<zqMyLink*>(e->Private());
    const bool address =
        link != nullptr &&
        (link->linkType == zqLinkUrl || link->linkType == zqLinkWebAddress || link->linkType == zqLinkEmail);
    if (!address || covered.Touch(link->rect)) {
      addresses->Delete(e);
      continue;
    }
    auto* data = new zqAnnotData;
    data->rect = link->rect;
    data->found = link;
    if (!links->Append((links->GetCount() + 1) * kKindsPerKey + zqAnnotLink, nullptr, data, zqOwnedToo))
      return SetError(zqStatusNoMemory);
  }
  return true;
}

// --- Which object a rectangle means

bool zqFindSLandDEContainers::SplitRuns(const zqList& list, zqCSO& page) {
  const Places places{PayloadsOf<zqRectData>(&list)};
  for (zqTextRun* run : zqRunsOf(page, zqTypeArtifact)) {
    if (!Ping()) return SetError(zqStatusCancelled);
    if (!run->m_visRect.IsValid()) continue;
    std::vector<zqTextRun*> pieces{run};
    for (const zqRect& rect : places.Near(run->m_visRect)) {
      for (size_t i = 0; i < pieces.size(); ++i) {
        zqTextRun& piece = *pieces[i];
        const zqSegm part = RectsOverlap(piece.m_visRect, rect) ? CheckTextRun(piece, rect) : zqSegm();
        if (part.start >= part.end) continue;
        std::vector<zqTextRun*> cut{&piece};
        const int32_t end = CutAt(cut, BehindAddedBlank(piece, part.end), -1, part.start).at;
        CutAt(cut, part.start, 1, end);
        pieces[i] = cut.front();
        pieces.insert(pieces.begin() + static_cast<ptrdiff_t>(i) + 1, cut.begin() + 1, cut.end());
        i += cut.size() - 1;
      }
    }
  }
  return true;
}

static bool CoversAllText(zqCSO& cell, const zqRect& rect) {
  zqObjBag_It<zqCSO> runs(cell, zqTypeTextRun);
  const zqCSO* run = runs++;
  while (run != nullptr && RectsOverlap(run->m_visRect, rect)) run = runs++;
  return run == nullptr;
}

/// The common area, by the share of the picture that lies in the rectangle: a ground that fills the page is
/// not what a link on its text means.
static uint64_t ScoreOfPicture(const zqRect& picture, const zqRect& rect) {
  const auto common = static_cast<double>(picture.CommonArea(rect));
  return static_cast<uint64_t>(common * common / static_cast<double>(picture.Area()));
}

/// Finds the object that a rectangle means: the one that it covers best. For several that follow each other
/// it makes a "Span". It knows where the kids of each object lie, so nobody else may change the tree
/// meanwhile.
class zqFindSLandDEContainers::Lookup {
 public:
  Lookup(zqCSO& page, Kind kind) : m_page(page), m_kind(kind) {}

  /// Null for none. False when a container cannot be made.
  bool Find(const zqRect& rect, zqCSO*& found);
  /// Of a note, which need not cover anything: what it stands nearest to.
  zqCSO* FindNearest(const zqRect& note, uint32_t kind);

 private:
  /// How well an object matches the rectangle.
  struct Match {
    uint64_t score = 0;          ///< the area that they share
    std::vector<zqCSO*> kids{};  ///< those that match it, too
  };
  struct Kids {
    std::vector<zqCSO*> all;  ///< null for those that have moved into a span
    zqRectIndex index;
  };
  /// Kids that follow each other and all match, and the sum of their scores.
  struct Row {
    std::vector<zqCSO*> kids;
    uint64_t score = 0;
  };

  uint64_t Score(zqCSO& node, const zqRect& rect, int depth);
  uint64_t ScoreKids(const zqCSO& node, const zqRect& rect, int depth);
  Row BestRow(const std::vector<zqCSO*>& kids) const;
  zqCSO* DrawingMeant(const std::vector<zqCSO*>& row) const;
  zqContainer* MakeSpan(const std::vector<zqCSO*>& kids);
  Kids& KidsOf(const zqCSO& node);

  zqCSO& m_page;
  Kind m_kind;
  std::unordered_map<const zqCSO*, Kids> m_kids;
  std::unordered_map<const zqCSO*, Match> m_matches;  ///< those with a score above 0
};

zqFindSLandDEContainers::Lookup::Kids& zqFindSLandDEContainers::Lookup::KidsOf(const zqCSO& node) {
  const auto [known, isNew] = m_kids.try_emplace(&node);
  Kids& kids = known->second;
  for (zqCSO* kid = isNew ? node.FirstKid() : nullptr; kid != nullptr; kid = kid->Next()) {
    if (kid->IsOfType(kNoMatch) || !kid->m_visRect.IsValid()) continue;
    kids.index.Add(static_cast<int32_t>(kids.all.size()), kid->m_visRect);
    kids.all.push_back(kid);
  }
  return kids;
}

uint64_t zqFindSLandDEContainers::Lookup::ScoreKids(const zqCSO& node, const zqRect& rect, int depth) {
  Match match;
  const Kids& kids = KidsOf(node);
  for (const int32_t i : kids.index.Near(rect)) {
    zqCSO* const kid = kids.all[static_cast<size_t>(i)];
    const uint64_t score = kid != nullptr ? Score(*kid, rect, depth) : 0;
    if (score == 0) continue;
    match.kids.push_back(kid);
    match.score += score;
  }
  const uint64_t sum = match.score;
  if (sum > 0) m_matches[&node] = std::move(match);
  return sum;
}

uint64_t zqFindSLandDEContainers::Lookup::Score(zqCSO& node, const zqRect& rect, int depth) {
  uint64_t score = 0;
  bool descend = depth < kMaxDepth;
  if (node.IsOfType(zqTypeTextRun)) {
    auto& run = static_cast<zqTextRun&>(node);
    const zqSegm part = CheckTextRun(run, rect);
    if (part.start < part.end) score = GetTextRunRect(run).CommonArea(rect);
    descend = false;
  } else if (m_kind == Kind::kSource && HidesKids(node)) {
    // Mostly a row of dots. It belongs to the link, but would be a poor one by itself.
    score = RectsOverlap(node.m_visRect, rect);
    descend = false;
  } else if (m_kind == Kind::kLink && zqIsTagged(node, "Span") && HidesKids(node)) {
    score = node.m_visRect.CommonArea(rect);
    descend = false;
  } else {
    score = node.m_visRect.CommonArea(rect);
    // A link that reaches over all text of a cell takes the whole cell. A text must not replace more than it
    // did, nor the mark of a note.
    if (node.IsOfType(zqTypeTableCell) && m_kind == Kind::kLink) descend &= !CoversAllText(node, rect);
    descend &= score > 0;
  }
  if (descend) {
    score = ScoreKids(node, rect, depth + 1);
    if (score > 0) return score;
    if (node.IsOfType(zqTypeFigure)) score = std::max<uint64_t>(ScoreOfPicture(node.m_visRect, rect), 1);
  }
  if (score > 0) m_matches[&node].score = score;
  return score;
}

zqFindSLandDEContainers::Lookup::Row zqFindSLandDEContainers::Lookup::BestRow(
    const std::vector<zqCSO*>& kids) const {
  Row best, row;
  for (zqCSO* kid : kids) {
    if (!row.kids.empty()) {
      // Blanks between words may have no place of their own.
      std::vector<zqCSO*> blanks;
      zqCSO* next = row.kids.back()->Next();
      for (; next != kid && IsBlank(*next); next = next->Next()) blanks.push_back(next);
      if (next == kid) {
        row.kids.insert(row.kids.end(), blanks.begin(), blanks.end());
      } else {
        if (row.score > best.score) best = std::move(row);
        row = {};
      }
    }
    row.kids.push_back(kid);
    row.score += m_matches.at(kid).score;
  }
  return row.score > best.score ? row : best;
}

/// Of drawings that lie on each other a link means the one whose text it marks; null for anything else.
zqCSO* zqFindSLandDEContainers::Lookup::DrawingMeant(const std::vector<zqCSO*>& row) const {
  zqCSO* meant = nullptr;
  for (zqCSO* drawing : row) {
    if (!drawing->IsOfType(zqTypeFigure)) return nullptr;
    if (std::ranges::none_of(zqRunsOf(*drawing),
                             [&](const zqTextRun* run) { return m_matches.contains(run); }))
      continue;
    if (meant != nullptr) return nullptr;
    meant = drawing;
  }
  return meant;
}

zqContainer* zqFindSLandDEContainers::Lookup::MakeSpan(const std::vector<zqCSO*>& kids) {
  zqContainer* const span = zqPlace(zqNewContainer("Span"), *kids.front(), &zqCSO::InsertBefore);
  if (span == nullptr) return nullptr;
  zqRect rect;
  for (zqCSO* kid : kids) {
    if (!span->Append(kid)) return nullptr;
    rect.Enclose(kid->m_visRect);
  }
  PlaceContainer(*span, rect);
  // The span takes the place of its first kid.
  Kids& siblings = KidsOf(*span->Parent());
  for (zqCSO* kid : kids) {
    if (!kid->m_visRect.IsValid()) continue;
    for (const int32_t i : siblings.index.Near(kid->m_visRect)) {
      if (siblings.all[static_cast<size_t>(i)] != kid) continue;
      siblings.all[static_cast<size_t>(i)] = kid == kids.front() ? span : nullptr;
      if (kid == kids.front()) siblings.index.Add(i, rect);
    }
  }
  return span;
}

bool zqFindSLandDEContainers::Lookup::Find(const zqRect& rect, zqCSO*& found) {
  // Kids that cover little of their parent give way to the one that has most of their score.
  constexpr int32_t kLittle = 35, kMost = 65;  // percent
  found = nullptr;
  m_matches.clear();
  ScoreKids(m_page, rect, 0);
  zqCSO* node = &m_page;
  for (;;) {
    const auto match = m_matches.find(node);
    if (match == m_matches.end() || match->second.kids.empty()) break;
    const std::vector<zqCSO*>& kids = match->second.kids;
    zqCSO* const single =
        *std::ranges::max_element(kids, {}, [&](const zqCSO* kid) { return m_matches.at(kid).score; });
    const uint64_t singleScore = m_matches.at(single).score;
    const Row best = BestRow(kids);
    if (best.kids.size() == 1) {
      node = best.kids[0];
      continue;
    }

    if (zqCSO* const drawing = m_kind == Kind::kLink ? DrawingMeant(best.kids) : nullptr) {
      node = drawing;
      continue;
    }

    const bool all = best.kids.size() == node->NumKids();
    if ((IsItem(*node) && !all) || node->IsOfType(zqTypeTable | zqTypeTableRow) ||
        zqIsTagged(*node, {"Ruby", "Warichu"})) {
      node = single;
      continue;
    }
    // The rectangle of a source is no author's guess: within a paragraph all that it covers is meant.
    constexpr uint32_t kText = zqTypeParagraph | zqTypeTableCell;
    const bool exact = m_kind == Kind::kSource && (node->IsOfType(kText) || node->GetMy(kText) != nullptr);
    const bool nested = !exact && std::any_of(best.kids.begin(), best.kids.end(),
                                              [](const zqCSO* kid) { return kid->FirstKid() != nullptr; });
    if (nested &&
        static_cast<double>(best.score) * 100 < static_cast<double>(node->m_visRect.Area()) * kLittle &&
        static_cast<double>(singleScore) * 100 > static_cast<double>(best.score) * kMost) {
      node = single;
      continue;
    }
    if (all) break;
    found = MakeSpan(best.kids);
    return found != nullptr;
  }
  if (node != &m_page) found = node;
  return true;
}

zqCSO* zqFindSLandDEContainers::Lookup::FindNearest(const zqRect& note, uint32_t kind) {
  zqCSO* node = &m_page;
  for (int depth = 0; depth <= kMaxDepth; ++depth) {
    const Kids& kids = KidsOf(*node);
    const int32_t nearest = kids.index.Nearest(
        note, [&](int32_t i) { return Distance(kids.all[static_cast<size_t>(i)]->m_visRect, note, kind); });
    if (nearest < 0) break;
    node = kids.all[static_cast<size_t>(nearest)];
    const bool isText = node->IsOfType(zqTypeParagraph | zqTypeTableCell);
    if (node->IsOfType(zqTypeFigure | zqTypeTextRun) || (isText && kind != zqAnnotCaret)) break;
  }
  return node;
}

bool zqFindSLandDEContainers::IterateList(const zqList& list, zqCSO& page, Kind kind) {
  Lookup lookup(page, kind);
  std::map<zqRect, zqCSO*> blanks;
  if (kind == Kind::kText) blanks = BlanksOf(page);
  return ForEach(list, [&](const zqListElement& e) {
    if (!Ping()) return SetError(zqStatusCancelled);
    auto* data = static_cast<zqRectData*>(e.Private());
    if (kind == Kind::kNote) {
      data->match = lookup.FindNearest(data->rect, AnnotKindOf(e.Numeric()));
      return true;
    }
    const auto blank = blanks.find(data->rect);
    if (blank != blanks.end() && static_cast<zqDirectKeyData*>(data)->letters == 0) {
      data->match = blank->second;
      return true;
    }
    return lookup.Find(data->rect, data->match) || SetError(zqStatusNoMemory);
  });
}

// --- Links and notes

bool zqFindSLandDEContainers::PlaceAnnotUnderElement(zqCSO& node) {
  if (node.IsOfType(zqAnyRoot)) return true;
  // The element of a field holds nothing else.
  if (node.IsOfType(zqTypeFigure | zqTypeTable) || zqIsTagged(node, "Form")) return false;
  return node.FirstKid(true) != nullptr || node.IsOfType(zqTypeTableCell) || IsItem(node) ||
         zqIsTagged(node, {"OC", "Caption", "RB", "RT", "WP", "WT", "TOCI_Label", "TOCI_Title", "LI_Label",
                           "LI_Title"});
}

zqContainer* zqFindSLandDEContainers::WrapInLink(zqCSO& node) {
  return PlaceAnnotUnderElement(node) && !HidesKids(node) ? WrapKids(node, "Link") : zqWrap(node, "Link");
}

zqContainer* zqFindSLandDEContainers::MakeLink(zqCSO& node, bool links, bool after) {
  if (links) return WrapInLink(node);
  auto made = zqNewContainer("Annot");
  const bool placed = PlaceAnnotUnderElement(node) ? HolderOfRemark(node).Prepend(made.get())
                      : after                      ? node.InsertAfter(made.get())
                                                   : node.InsertBefore(made.get());
  return placed ? made.release() : nullptr;
}

bool zqFindSLandDEContainers::SetAnnots(const zqList& list, zqCSO& page, bool links) {
  Made made;
  const zqAnnot* previous = nullptr;
  for (const zqListElement* e = list.Tail(); e != nullptr; e = e->Prev()) {
    zqAnnotData& data = PayloadOf<zqAnnotData>(e);
    // A note that gets no container at all goes with its records.
    if (data.match == nullptr) continue;
    zqAnnot* const annot = data.annot != nullptr ? data.annot->Get() : nullptr;
    const bool last = AnnotKindOf(e->Numeric()) == zqAnnotCaret;
    const auto known = made.find(data.match);
    zqContainer* link = known != made.end() ? known->second : nullptr;
    const bool isNew = link == nullptr;
    if (isNew && (link = MakeLink(*data.match, links, last)) == nullptr) return SetError(zqStatusNoMemory);
    // What its author lets lead somewhere is no running head. A printed address in one needs no link.
    if (zqCSO* paragraph = links && data.found == nullptr ? link->GetMy(zqTypeParagraph) : nullptr)
      static_cast<zqParagraph*>(paragraph)->m_artifactLocation = -1;

    if (annot != nullptr && annot == previous) {
      // Another rectangle of the same annotation, which stands in one container only.
      auto* const home = static_cast<zqContainer*>(annot->Parent());
      if (isNew && home != link) {
        std::vector<zqCSO*> before, after;
        if (home == ReadNext(*link, before)) {
          for (zqCSO* blank : before) {
            if (!link->Append(blank)) return SetError(zqStatusNoMemory);
          }
          while (zqCSO* kid = link->LastKid(true)) {
            if (!annot->InsertAfter(kid)) return SetError(zqStatusNoMemory);
          }
        } else if (link == ReadNext(*home, after)) {
          // On a turned page the rectangles do not come in reading order.
          for (zqCSO* blank : after) {
            if (!home->Append(blank)) return SetError(zqStatusNoMemory);
          }
          if (!zqMoveKids(*link, *home)) return SetError(zqStatusNoMemory);
        } else if (!zqMoveKidsBefore(*link)) {
          return SetError(zqStatusNoMemory);
        }
        if (!zqCSO::Delete(link, true)) return SetError(zqStatusNoMemory);
        link = home;
      }
    } else if (annot != nullptr) {
      if (!(last ? link->Append(annot) : link->Prepend(annot))) return SetError(zqStatusNoMemory);
      data.annot->SetReturned();
      previous = annot;
    } else {
      previous = nullptr;
    }
    if (data.match != &page) made[data.match] = link;
    if (data.found != nullptr) static_cast<zqMyLink*>(data.found)->annotObject = link;
    link->CalculateBounds(false, zqDefaultShift);
  }
  return true;
}

/// The link on text that goes on in a strip too low for any, as some programs write two for each word. Null
/// when there is none.
static zqAnnot* LinkOfStrip(const zqPlaced<const zqAnnotData*>& onText, const zqRect& strip) {
  constexpr int32_t kHardlyApart = 2;  // units
  const auto isSame = [](int32_t a, int32_t b) { return std::abs(a - b) <= kHardlyApart; };
  for (const zqAnnotData* data : onText.Near(Inflated(strip, kHardlyApart))) {
    const zqRect& rect = data->rect;
    if (isSame(rect.left, strip.left) && isSame(rect.right, strip.right) &&
        (isSame(rect.bottom, strip.top) || isSame(rect.top, strip.bottom)) &&
        2 * strip.Height() <= rect.Height())
      return data->annot->Get();
  }
  return nullptr;
}

/// The tab key stops at links on decorations and on bare paper too. One stands beside what lies nearest;
/// several side by side are a bar of buttons, and come behind the text of the page.
bool zqFindSLandDEContainers::KeepLooseLinks(const zqList& links, zqCSO& page) {
  zqPlaced<zqCSO*> blocks;
  for (zqCSO* kid : zqAllKids(page))
    if (!kid->IsOfType(kNoMatch) && kid->m_visRect.IsValid()) blocks.Add(kid, kid->m_visRect);
  zqPlaced<const zqAnnotData*> onText;
  zqPlaced<const zqAnnotData*> loose;  // by their heights
  const auto heightOf = [](const zqAnnotData& data) { return zqRect(data.rect.top, data.rect.bottom, 0, 0); };
  for (const zqListElement* e = links.Head(); e != nullptr; e = e->Next()) {
    const auto& data = PayloadOf<zqAnnotData>(e);
    if (data.annot != nullptr && data.annot->IsReturned()) onText.Add(&data, data.rect);
    if (data.annot == nullptr || data.annot->IsReturned() || data.annot->Get()->m_hidden ||
        (!loose.All().empty() && loose.All().back()->annot == data.annot))  // another rectangle of it
      continue;
    loose.Add(&data, heightOf(data));
  }
  std::unordered_map<const zqCSO*, zqCSO*> firstBefore;  // of the links before a block, or of the bars
  for (auto at = loose.All().rbegin(); at != loose.All().rend(); ++at) {
    const zqAnnotData* const data = *at;
    if (zqAnnot* const whole = LinkOfStrip(onText, data->rect)) {
      if (!whole->InsertAfter(data->annot->Get())) return SetError(zqStatusNoMemory);
      data->annot->SetReturned();
      continue;
    }
    const auto gap = [&](const zqCSO* block) {
      const zqRect& rect = block->m_visRect;
      return std::max<int64_t>(GapBetween(rect.XProj(), data->rect.XProj()), 0) +
             std::max<int64_t>(GapBetween(rect.YProj(), data->rect.YProj()), 0);
    };
    const bool isInBar = loose.Any(heightOf(*data), [&](const zqAnnotData* other) {
      return other != data && segm::Overlap(other->rect.YProj(), data->rect.YProj());
    });
    const auto* const nearest = isInBar ? nullptr : blocks.Nearest(data->rect, gap);
    zqCSO* const block = nearest != nullptr ? *nearest : nullptr;
    auto made = zqNewContainer("Link");
    bool placed = false;
    if (block != nullptr && segm::LowMiddle(data->rect.YProj()) > block->m_visRect.top) {
      placed = block->InsertAfter(made.get());
    } else {
      zqCSO*& next = firstBefore.try_emplace(block, block).first->second;
      placed = next != nullptr ? next->InsertBefore(made.get()) : page.Append(made.get());
      next = made.get();
    }
    if (!placed) return SetError(zqStatusNoMemory);
    zqContainer* const link = made.release();
    if (!link->Append(data->annot->Get())) return SetError(zqStatusNoMemory);
    data->annot->SetReturned();
    PlaceContainer(*link, data->rect);
  }
  return true;
}

// --- Links within the document

std::vector<const zqLink*> zqFindSLandDEContainers::LinkSources() const {
  std::vector<const zqLink*> sources;
  const zqProcessSession& run = m_session->m_process;
  if ((run.m_options & zqOptionNoLinks) != 0 || (run.m_status & zqStateProcessCallbacks) != 0) return sources;
  const Places covered{PayloadsOf<zqAnnotData>(PageList(kLinkAnnotsKeeper))};
  for (const char* keeper :
       {kTocLinkDataKeeper, kIndexLinkDataKeeper, kFootNoteRefDataKeeper, kEndNoteRefDataKeeper}) {
    const zqList* const list = FindKeeperList(*this, zqKeeperDoc, keeper);
    for (const zqListElement* e = list != nullptr ? list->Tail() : nullptr; e != nullptr; e = e->Prev()) {
      const auto* const source = static_cast<const zqMyLink*>(e->Private());
      if (source->sourcePage != PageIndex() + 1) break;
      if (!covered.Touch(source->rect)) sources.push_back(source);
    }
  }
  return sources;
}

bool zqFindSLandDEContainers::SetLinkSources(zqCSO& page) {
  const std::vector<const zqLink*> sources = LinkSources();
  if (sources.empty()) return true;
  zqList* kept = nullptr;
  if (!NewGlobalKeeperList(zqKeeperPage, "LinkSources", kept)) return SetError(zqStatusNoMemory);
  zqList places;
  for (const zqLink* source : sources) {
    auto* const copy = new zqMyLink(*source);
    if (!kept->Append(kept->GetCount(), nullptr, copy, zqOwnedToo)) return SetError(zqStatusNoMemory);
    auto* const place = new zqAnnotData;
    place->rect = copy->rect;
    place->found = copy;
    if (!places.Append(places.GetCount(), nullptr, place, zqOwnedToo)) return SetError(zqStatusNoMemory);
  }
  if (!SplitRuns(places, page) || !IterateList(places, page, Kind::kSource)) return false;

  Made made;
  return ForEach(places, [&](const zqListElement& e) {
    const auto& place = *static_cast<const zqAnnotData*>(e.Private());
    if (place.match == nullptr) return true;
    zqContainer*& link = made[place.match];
    if (link == nullptr) link = WrapInLink(*place.match);
    if (link == nullptr) return SetError(zqStatusNoMemory);
    static_cast<zqMyLink*>(place.found)->annotObject = link;
    return true;
  });
}

// --- Texts

bool zqFindSLandDEContainers::SetDirectEntries(const zqList& list) {
  Made made;
  std::vector<zqCSO*> refused;
  const bool placed = ForEach(list, [&](const zqListElement& e) {
    const auto& data = *static_cast<const zqDirectKeyData*>(e.Private());
    if (data.match == nullptr) return true;
    // A text that would replace more than it did hides words from the reader; less, and they are read twice.
    // A language replaces nothing.
    const bool sameText = data.match->IsOfType(zqTypeFigure) || zqCountLetters(*data.match) == data.letters;
    if (data.key != zqKeyLanguage && (!sameText || SilencesPicture(data, *data.match))) {
      if (zqIsTagged(*data.match, "Span") &&
          std::find(refused.begin(), refused.end(), data.match) == refused.end())
        refused.push_back(data.match);
      return true;
    }
    zqContainer*& target = made[data.match];
    if (target == nullptr) {
      target = data.match->IsOfType(zqAnyContainer) ? static_cast<zqContainer*>(data.match)
                                                    : zqWrap(*data.match, "DirectEntrySpan");
      if (target == nullptr) return SetError(zqStatusNoMemory);
    }
    std::wstring text(View(data.text));
    if (target->HasDirectKey(data.key)) {
      if (data.key == zqKeyLanguage) return true;  // there is only one
      text = static_cast<const wchar_t*>(target->GetDirectKey(data.key)) + (L"\n" + text);
    }
    target->SetDirectKey(data.key, text.c_str(), true);
    return true;
  });
  for (zqCSO* span : refused) {
    if (!placed || static_cast<zqContainer*>(span)->HasDirectKey(zqKeyAny)) continue;
    if (!zqDissolve(span, true)) return SetError(zqStatusNoMemory);
  }
  return placed;
}

// --- Afterwards

bool zqFindSLandDEContainers::CheckFigureLinks(zqCSO& page) {
  std::vector<zqCSO*> links;
  zqTreeWalk walk(&page);
  while (zqCSO* object = walk.Next()) {
    if (zqIsTagged(*object, "Link") && object->NumKidsOfType(zqTypeAnnot) >= 2 &&
        object->HasKidsOfType(zqTypeFigure))
      links.push_back(object);
  }
  // The first link on most of the picture keeps it, the others stand behind it. Where all are small, the
  // picture has none, as where it reaches over the buttons at the foot of a slide.
  for (zqCSO* link : links) {
    std::vector<zqCSO*> annots = zqAllKids(*link);
    const auto others = std::stable_partition(annots.begin(), annots.end(), [](const zqCSO* kid) {
      return kid->IsOfType(zqTypeAnnot) && static_cast<const zqAnnot*>(kid)->m_kind == zqAnnotLink;
    });
    const std::vector<zqCSO*> drawn(others, annots.end());
    annots.erase(others, annots.end());
    if (annots.size() < 2) continue;  // the rest are notes or fields
    const auto isOnMost = [&](const zqCSO* annot) {
      return std::ranges::any_of(drawn, [&](const zqCSO* picture) {
        return 2 * picture->m_visRect.CommonArea(annot->m_visRect) > picture->m_visRect.Area();
      });
    };
    const auto keeper = std::ranges::find_if(annots, isOnMost);
    if (keeper == annots.end() &&
        !std::ranges::all_of(drawn, [&](zqCSO* kid) { return link->InsertBefore(kid); }))
      return SetError(zqStatusNoMemory);
    zqCSO* const first = keeper != annots.end() ? *keeper : annots.front();
    zqCSO* last = link;
    for (zqCSO* kid : annots) {
      if (kid == first) continue;
      zqContainer* const own = zqPlace(zqNewContainer("Link"), *last, &zqCSO::InsertAfter);
      if (own == nullptr || !own->Append(kid)) return SetError(zqStatusNoMemory);
      own->CalculateBounds(false, zqDefaultShift);
      last = own;
    }
  }
  return true;
}

bool zqFindSLandDEContainers::RemoveUnnecessarySpans(zqCSO& page) {
  std::vector<zqCSO*> spans;
  zqTreeWalk walk(&page);
  while (zqCSO* object = walk.Next()) {
    if (zqIsTagged(*object, "Span") && object->NumKids(true) <= 1 &&
        !static_cast<zqContainer*>(object)->HasDirectKey(zqKeyAny))
      spans.push_back(object);
  }
  for (zqCSO* span : spans) {
    if (!zqDissolve(span, true)) return SetError(zqStatusNoMemory);
  }
  return true;
}
