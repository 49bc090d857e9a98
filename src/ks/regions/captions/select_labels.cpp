/*
 * Picks the captions among paragraphs near figures and tables, then moves them into the document
 * tree. The two steps share one keeper list of zqLabelInfo candidates: zqSelectLabelKS writes
 * kSelected into the string of each accepted element, and zqModifyLabelKS acts on those elements
 * and purges the list at the end, so selection has to run first. Candidates and tree objects are
 * matched by Place, that is page and exact rectangle. The helpers judge number forms and fonts for
 * the first step, and reading order for the second.
 */
#include "ks/regions/captions/select_labels.h"

#include <map>
#include <string>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "foundation/caption_labels.h"
#include "foundation/letter_case.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/link_text.h"
#include "ks/links/page_number_util.h"
#include "ks/regions/captions/label_info.h"
#include "ks/regions/captions/place_captions.h"
#include "model/diagram.h"
#include "model/paragraph.h"

using namespace links;

namespace {

/// A rectangle on a page, by which a record and an object know each other.
using Place = std::pair<int32_t, zqRect>;

// The first five values are indexes into kPatterns of IsCapNumber and have to stay in the same
// order; kNoNumber is also the size of that table.
enum NumberForm { kNumber, kTwoNumbers, kThreeNumbers, kLetter, kLetterAndNumber, kNoNumber };

NumberForm IsCapNumber(const Text& word) {
  constexpr zqStrGroup number{1, 0, zqPageNumberUtil::kDigits}, capital{1, 1, zqPageNumberUtil::kCapitals};
  constexpr zqStrGroup separator{1, 1, "-."}, anySeparator{0, 1, "-."};
  static const zqStrPattern kPatterns[kNoNumber] = {{{1, 1, "123456789"}, {0, 0, zqPageNumberUtil::kDigits}},
                                                    {number, anySeparator, number},
                                                    {number, separator, number, separator, number},
                                                    {capital},
                                                    {capital, anySeparator, number}};
  const auto matches = [&](const zqStrPattern& p) { return zqMatchesPattern(p, View(word), "()[].:"); };
  // The first pattern that fits wins. "12" could also be read as two numbers without a separator,
  // so the plain number has to stand before that form. When nothing fits, find_if returns the end,
  // whose index is kNoNumber.
  return static_cast<NumberForm>(std::find_if(kPatterns, kPatterns + kNoNumber, matches) - kPatterns);
}

// Only for elements of the label keeper list: they carry a zqLabelInfo as private data and the
// page as their number.
const zqLabelInfo& InfoOf(const zqListElement& e) { return *static_cast<const zqLabelInfo*>(e.Private()); }
int32_t PageOf(const zqListElement& e) { return static_cast<int32_t>(e.Numeric()); }

/// How the paragraphs of the document use their fonts.
class FontUse {
 public:
  explicit FontUse(const zqPgPtrArray& records) {
    for (uint32_t i = 1; i < records.Num(); ++i) {
      const zqPGData* const record = records.Get(i);
      if (record == nullptr) continue;
      const zqFontData& font = record->m_font;
      // m_useAt keeps pointers to these entries. They stay valid while more fonts are added,
      // because a std::map does not move its nodes.
      Use& use = m_uses[{font.fontIndex, font.hSize, font.vSize}];
      ++use.paragraphs;
      use.size = font.vSize;
      use.bold = IsBoldName(View(font.name));
      ++m_paragraphs;
      m_useAt.emplace(Place(record->m_page, record->m_rect), &use);
    }
    const auto most = std::ranges::max_element(m_uses, {}, [](const auto& u) { return u.second.paragraphs; });
    if (most != m_uses.end()) m_usualSize = most->second.size;
  }

  /// Whether the paragraph at this place is set as headings are: bold, or larger than most.
  bool LooksLikeHeading(const Place& place) const {
    const auto own = m_useAt.find(place);
    return own != m_useAt.end() && (own->second->bold || own->second->size > m_usualSize);
  }

  /// Whether the paragraph at this place has a font that is used less than the average.
  bool IsRare(const Place& place) const {
    // The smallest possible rectangle makes this the first known place on the page, or on a later
    // page if this one has none; hence the comparison of pages that follows.
    const auto found = m_useAt.lower_bound({place.first, {INT32_MIN, INT32_MIN, INT32_MIN, INT32_MIN}});
    if (found == m_useAt.end() || found->first.first != place.first)
      return false;  // nothing known of the page
    const auto own = m_useAt.find(place);
    // With 120 paragraphs in 5 fonts the average is 120 / 4 = 30, so a font of 29 paragraphs is
    // rare. A single font is measured against all paragraphs and so is not rare. A place that is
    // not known on a known page counts as 0.
    const int32_t average = m_paragraphs / std::max(static_cast<int32_t>(m_uses.size()) - 1, 1);
    return (own != m_useAt.end() ? own->second->paragraphs : 0) < average;
  }

 private:
  struct Use {
    int32_t paragraphs = 0;
    float size = 0;
    bool bold = false;
  };

  std::map<std::tuple<uint16_t, float, float>, Use> m_uses;
  std::map<Place, const Use*> m_useAt;
  int32_t m_paragraphs = 0;
  float m_usualSize = 0;
};

/// The diagrams that have candidates.
int32_t GetNumFig(const zqList& labels) {
  // Counts the changes of rectangle from one element to the next, so the candidates of one diagram
  // count once as long as they are neighbours in the list.
  int32_t count = 0;
  for (const zqListElement* e = labels.Head(); e != nullptr; e = e->Next())
    count += e->Prev() == nullptr || InfoOf(*e).diagramRect != InfoOf(*e->Prev()).diagramRect;
  return count;
}

/// Takes the object at a place out of the map; null when there is none.
zqCSO* Take(std::map<Place, zqCSO*>& objects, const Place& place) {
  // Extracting the node means that an object can be taken only once. A second caption for the same
  // diagram therefore finds null here.
  const auto node = objects.extract(place);
  return node.empty() ? nullptr : node.mapped();
}

/// What a picture is read with before its caption, which stands further below: its name, as "(b)".
zqCSO* LastNameOf(zqDiagram& picture, const zqParagraph& caption) {
  zqCSO* last = &picture;
  // Every sibling on the way to the caption must be a paragraph within this vertical space.
  // Anything else, or the end of the siblings, makes the picture itself the answer.
  const zqSegm between(picture.m_visRect.bottom, caption.m_visRect.top);
  for (zqCSO* next = picture.Next(); next != &caption; next = next->Next()) {
    if (next == nullptr || !next->IsOfType(zqTypeParagraph) ||
        !segm::Covers(between, next->m_visRect.YProj()))
      return &picture;
    last = next;
  }
  return last;
}

/// Pictures side by side may share a caption: it is read after them all, or before them when it stands above.
/// Of those that almost touch it may stand at one alone. Passed in are the diagrams without one.
void PutPastRow(zqCSO& caption, const Place& first, const std::map<Place, zqCSO*>& others) {
  constexpr int32_t kAlmostTouch = zqUnitsPerInch / 6;
  const zqRect text = caption.FirstKid()->m_visRect;
  const bool below = text.top > first.second.top;
  // The horizontal extent of the picture passed last. It moves along with the caption, so the gap
  // is measured from neighbour to neighbour and not from the first picture.
  zqSegm row = first.second.XProj();
  const auto next = [&](const zqCSO& object) { return below ? object.Next() : object.Prev(); };
  // One text may stand between two pictures, as the name of an arrow from one to the next.
  const auto isBetween = [&](const zqCSO* object) {
    return object->IsOfType(zqTypeParagraph) && segm::Covers(first.second.YProj(), object->m_visRect.YProj());
  };
  while (zqCSO* other = next(caption)) {
    // Going on from the object behind the text lets the caption step over both at once.
    if (isBetween(other) && next(*other) != nullptr) other = next(*other);
    const zqRect& rect = other->m_visRect;
    // The caption moves on only past a figure without a caption on the same page that shares some
    // height with the first picture, and that either lies over or under the text or almost touches
    // the picture passed last.
    if (!other->IsOfType(zqTypeFigure) || !others.contains({first.first, rect}) ||
        !segm::Overlap(rect.YProj(), first.second.YProj()) ||
        (!segm::Overlap(rect.XProj(), text.XProj()) && GapBetween(rect.XProj(), row) > kAlmostTouch) ||
        !(below ? other->InsertAfter(&caption) : other->InsertBefore(&caption)))
      return;
    row = rect.XProj();
  }
}

}  // namespace

zqSelectLabelKS::zqSelectLabelKS(uint32_t onMask, uint32_t exceptMask) : zqDocData(onMask, exceptMask) {
  SetProcessingOption(zqOptionNoLabels);
  m_process = zqProcessEachLayer;
  m_changes[zqModifyContainer] = zqAnyDiagram;
}

bool zqSelectLabelKS::IsLabel(const Text& captionWord, const Text& labelNumber) {
  // The first word needs a letter but must not be a number form itself: "A1" has a letter and is
  // still refused.
  if (!HasLetter(View(FromUTF8(captionWord))) || IsCapNumber(captionWord) != kNoNumber) return false;
  switch (IsCapNumber(labelNumber)) {
    case kNumber:
      // The length counts punctuation too, so "12:" passes with 3 characters while "1998" does
      // not.
      return labelNumber.length() <= 3;  // no year
    case kTwoNumbers:
      // "Fig. 1-2" passes because of its full stop, and "Table 1-2" because of its five letters.
      return captionWord.length() != 4 || Contains(captionWord, ".");  // not June 1-2
    case kLetter:
      // A letter needs some punctuation with it, as in "A:".
      return labelNumber.length() > 1;  // neither "A" nor "I"
    case kNoNumber:
      return false;
    default:
      return true;
  }
}

bool zqSelectLabelKS::Process(zqCSO* document) {
  FindDocKeepers();
  const zqList* const labels = FindKeeperList(*this, zqKeeperDoc, zqLabelInfo::kKeeper);
  if (!document->IsOfType(zqTypeDocument) || labels == nullptr || m_paragraphData == nullptr)
    return SetError(zqStatusNothingToDo);
  const bool onePage = PageIndex() <= 1;  // pages; too few to tell what is usual

  const FontUse fonts(*m_paragraphData);
  std::unordered_map<std::string_view, int32_t> wordUse;
  for (const zqListElement* e = labels->Head(); e != nullptr; e = e->Next())
    ++wordUse[View(InfoOf(*e).item.captionWord)];
  // Twelve diagrams give 12 / 3 = 4, so a word has to begin at least five candidates. With few
  // diagrams the limit of 2 asks for three.
  const int32_t wordThreshold = std::max(GetNumFig(*labels) / 3, 2);

  for (zqListElement* e = labels->Head(); e != nullptr; e = e->Next()) {
    const zqLabelInfo& info = InfoOf(*e);
    const Place place(PageOf(*e), info.captionRect);
    // A candidate that says so itself passes without further tests. The others depend on
    // statistics about words and fonts, which a single page cannot supply.
    if (info.saysSo || (!onePage && IsLabel(info.item.captionWord, info.item.labelNumber) &&
                        (wordUse[View(info.item.captionWord)] > wordThreshold || fonts.IsRare(place)) &&
                        !fonts.LooksLikeHeading(place)))
      e->String(zqLabelInfo::kSelected);
  }
  return true;
}

zqModifyLabelKS::zqModifyLabelKS(uint32_t onMask, uint32_t exceptMask) : zqDocData(onMask, exceptMask) {
  SetProcessingOption(zqOptionNoLabels);
  m_process = zqProcessEachLayer;
  m_changes[zqModifyContainer] = zqAnyDiagram;
}

bool zqModifyLabelKS::Process(zqCSO* document) {
  FindDocKeepers();
  zqList* const labels = FindKeeperList(*this, zqKeeperDoc, zqLabelInfo::kKeeper);
  if (labels == nullptr || m_paragraphData == nullptr || m_diagramData == nullptr) return true;

  const auto byPlace = [&](uint32_t types, uint32_t except) {
    std::map<Place, zqCSO*> objects;
    for (zqCSO* object : zqCollect(*document, types, except)) {
      if (const zqDgmData* record = RecordOf(*object))
        objects.emplace(Place(record->m_page, object->m_visRect), object);
    }
    return objects;
  };
  // Both maps keep the rectangles that the objects have now. Diagrams grow below when they take in
  // a caption, but later candidates still name the old rectangle and find it here.
  auto paragraphs = byPlace(zqTypeParagraph, zqBesideText);
  auto diagrams = byPlace(zqAnyDiagram, zqTypeParagraph);
  std::map<Place, zqContainer*> captions;

  int32_t beside = 0;
  GetParameter("Extract Captions From Figures", beside);
  for (const zqListElement* e = labels->Head(); e != nullptr; e = e->Next()) {
    if (std::string_view(e->String()) != zqLabelInfo::kSelected) continue;
    const zqLabelInfo& info = InfoOf(*e);
    auto* const paragraph = static_cast<zqParagraph*>(Take(paragraphs, {PageOf(*e), info.captionRect}));
    if (paragraph == nullptr) continue;
    std::wstring text;
    // The text has to be copied before the record is deleted; a table's record needs it further
    // down.
    if (const zqPGData* const record = m_paragraphData->Get(static_cast<uint32_t>(paragraph->m_pgDataIndex)))
      text = View(record->m_unicode.Get());
    // Without its record the paragraph is no candidate for a heading or a running foot.
    m_paragraphData->Delete(static_cast<uint32_t>(std::exchange(paragraph->m_pgDataIndex, 0)), 1);
    if (zqIsTagged(*paragraph->Parent(), "Caption")) continue;
    const Place place(PageOf(*e), info.diagramRect);
    auto* const diagram = static_cast<zqDiagram*>(Take(diagrams, place));
    if (diagram == nullptr) {
      // The diagram has been taken by an earlier candidate. Only a paragraph that says so itself
      // may join the caption begun there; any other stays where it is.
      const auto begun = captions.find(place);
      if (!info.saysSo || begun == captions.end()) continue;
      if (!begun->second->Append(paragraph)) return SetError(zqStatusNoMemory);
      if (auto* const table = dynamic_cast<zqTblData*>(RecordOf(*begun->second->Parent())))
        table->m_caption += L' ' + text;
      continue;
    }

    const bool first = info.direction == zqLabelAbove || info.direction == zqLabelLeft;
    // Has to be found before the caption is made: the search walks the siblings until it meets the
    // paragraph, which Append then moves away.
    zqCSO* const name = LastNameOf(*diagram, *paragraph);
    zqContainer* const caption = AddCaption(*diagram, first, beside == 1);
    if (caption == nullptr || !caption->Append(paragraph)) return SetError(zqStatusNoMemory);
    if (name != diagram && caption->Parent() != diagram && !name->InsertAfter(caption))
      return SetError(zqStatusNoMemory);
    captions.emplace(place, caption);
    // A caption beside the diagram leaves the diagram's rectangle and record as they are.
    if (caption->Parent() != diagram) continue;
    diagram->m_visRect.Enclose(info.captionRect);
    diagram->SetModified(true);
    // byPlace took in only objects that have a record, and the write to m_rect below relies on
    // that.
    zqDgmData* const record = RecordOf(*diagram);
    if (auto* const table = dynamic_cast<zqTblData*>(record)) {
      // The number is read first, since the next line moves the text away.
      table->m_captionNumber = CaptionLabelOf(text).number;
      table->m_caption = std::move(text);
      table->m_captionAbove = first;
    }
    record->m_rect = diagram->m_visRect;
  }
  // Has to wait until all candidates are done: only then does the map hold just the diagrams that
  // got no caption.
  for (const auto& [place, caption] : captions) PutPastRow(*caption, place, diagrams);
  labels->Purge();
  return true;
}
