#include "ks/structure/lists/item_groups.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

#include "foundation/contents_titles.h"
#include "foundation/histogram.h"
#include "host/atoms.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/headings/numbering.h"
#include "model/paragraph.h"
#include "run/keeper_names.h"

namespace {

constexpr uint32_t kRegrouped = zqTypeParagraph | zqTypeContainer;  // figures and tables stay where they are
constexpr uint16_t kSure = 100;
using Kids = std::vector<zqCSO*>;

Kids KidsOf(const zqCSO& container) {
  Kids kids = zqAllKids(container);
  std::erase_if(kids, [](const zqCSO* kid) { return !kid->IsOfType(kRegrouped); });
  return kids;
}

bool IsParagraph(const zqCSO* object, zqTextType type) {
  return object->m_type == zqTypeParagraph && static_cast<const zqParagraph*>(object)->Type() == type;
}

std::vector<zqContainer*> ContainersTagged(zqCSO& document, const char* tag) {
  std::vector<zqContainer*> found;
  for (zqCSO* container : zqCollect(document, zqTypeContainer)) {
    if (zqIsTagged(*container, tag)) found.push_back(static_cast<zqContainer*>(container));
  }
  return found;
}

/// The kid at an index and those after it, up to the next item.
std::span<zqCSO* const> WithFollowingKids(const Kids& kids, size_t index, zqTextType itemType) {
  size_t end = index + 1;
  while (end < kids.size() && !IsParagraph(kids[end], itemType)) ++end;
  return std::span(kids).subspan(index, end - index);
}

// --- Lists

/// The container of what an item says. Null when the tree refuses one.
zqContainer* BodyOf(zqKS& source, zqCSO& item) {
  Kids content = zqAllKids(item);
  const auto body =
      std::find_if(content.begin(), content.end(), [](zqCSO* kid) { return zqIsTagged(*kid, "LI_Title"); });
  if (body != content.end()) return static_cast<zqContainer*>(*body);
  std::erase_if(content, [](zqCSO* kid) { return zqIsTagged(*kid, "LI_Label"); });
  zqContainer* const made = zqPlace(zqNewContainer("LI_Title"), item, &zqCSO::Append);
  if (made == nullptr) return nullptr;
  source.SetConfidence(*made, kSure);
  const bool moved =
      std::all_of(content.begin(), content.end(), [made](zqCSO* kid) { return made->Append(kid); });
  return moved ? made : nullptr;
}

/// Whether its page did not know the item, so that nothing parts its label from its text.
bool HasNoParts(const zqCSO& item) {
  const Kids content = zqAllKids(item);
  return !content.empty() && std::none_of(content.begin(), content.end(), [](zqCSO* kid) {
    return zqIsTagged(*kid, {"LI_Label", "LI_Title"});
  });
}

/// A link around label and text goes into the body of the item, with both.
bool TakeInLinks(zqKS& source, zqCSO& item) {
  for (zqCSO* link : zqAllKids(item)) {
    if (!zqIsTagged(*link, "Link")) continue;
    zqContainer* const body = DissolveItemParts(*link) ? BodyOf(source, item) : nullptr;
    if (body == nullptr || (!link->IsInTree(body) && !body->Prepend(link))) return false;
  }
  return true;
}

/// A place on which most items of a list agree.
class Majority {
 public:
  static constexpr int32_t kTolerance = 5;

  void Vote(int32_t from) {
    m_votes += zqSegm(from, zqClampCoord(int64_t{from} + kTolerance));
    ++m_count;
  }
  std::optional<zqSegm> Winner() const {
    zqSegm range;
    return 2 * m_votes.RangeOfMax(&range) > m_count ? std::optional(range) : std::nullopt;
  }

 private:
  zqHistogram m_votes;
  int32_t m_count = 0;
};

void AlignItems(const zqDocSurvey& doc, const zqContainer& list) {
  Kids items = KidsOf(list);
  std::erase_if(items, [](const zqCSO* kid) { return !IsParagraph(kid, zqTextListItem); });
  Majority labels, titles, lefts, rights;
  int32_t justifiedLead = 0;
  for (zqCSO* object : items) {
    const auto& item = static_cast<zqParagraph&>(*object);
    const zqLIData* const place = FindItemPlace(doc, &item);
    if (place == nullptr) continue;
    labels.Vote(place->m_labelStart);
    titles.Vote(place->m_bodyStart);
    lefts.Vote(zqClampCoord(item.m_leftMargin));
    rights.Vote(zqClampCoord(std::trunc(double{item.m_rightMargin}) - Majority::kTolerance));
    justifiedLead += item.m_horzAlign == zqAlignJustify ? 1 : -1;
  }

  const auto label = labels.Winner(), title = titles.Winner(), left = lefts.Winner(), right = rights.Winner();
  const auto apply = [&](zqPlacementData& layout) {
    layout.SetHorzAlign(justifiedLead > 0 ? zqAlignJustify : zqAlignStart, true);
    if (left) layout.SetLeftMargin(static_cast<float>(left->start), true);
    if (label && title) layout.SetIndent(static_cast<float>(int64_t{label->start} - title->start), true);
    layout.SetRightMargin(right ? static_cast<float>(right->end) : 0, true);
  };
  for (zqCSO* item : items) {
    apply(static_cast<zqParagraph&>(*item));
    if (zqPGData* record = doc.index.RecordOf(*item)) apply(record->m_placement);
  }
}

// --- Contents

/// Everything from the first entry to the last becomes one table of contents, if an entry is still loose. One
/// entry makes none, and neither do a few among more lines of another kind: they become plain paragraphs. A
/// running foot with its page number, which has no record, is none.
bool WrapLooseEntries(const zqDocSurvey& doc, std::span<zqCSO* const> kids) {
  const auto isLoose = [&doc](zqCSO* kid) {
    return IsParagraph(kid, zqTextTocItem) && doc.index.RecordOf(*kid) != nullptr;
  };
  const auto belongs = [&](zqCSO* kid) { return isLoose(kid) || zqIsTagged(*kid, "TOC"); };
  if (std::none_of(kids.begin(), kids.end(), isLoose)) return true;
  const auto first = std::find_if(kids.begin(), kids.end(), belongs);
  const auto end = std::find_if(kids.rbegin(), kids.rend(), belongs).base();
  const auto entries = std::count_if(first, end, belongs);
  const auto others =
      std::count_if(first, end, [&](zqCSO* kid) { return kid->m_type == zqTypeParagraph && !isLoose(kid); });
  if (end - first == 1 || others > entries) {
    for (zqCSO* kid : kids) {
      if (isLoose(kid)) static_cast<zqParagraph*>(kid)->SetType(zqTextBody, true);
    }
    return true;
  }
  zqContainer* const toc = zqWrap(**first, "TOC");
  return toc != nullptr && std::all_of(first + 1, end, [toc](zqCSO* kid) { return toc->Append(kid); });
}

/// Text of several lines is no part of the contents: the document begins with it on the same page. Nor is the
/// title of another list.
bool WrapLooseEntriesBetweenText(const zqDocSurvey& doc, const Kids& kids) {
  const auto isText = [&doc](const zqCSO* kid) {
    const zqPGData* const record = IsParagraph(kid, zqTextBody) ? doc.index.RecordOf(*kid) : nullptr;
    return record != nullptr && (record->m_lineCount > 1 || doc.index.NamesNextList(doc.index.SlotOf(*kid)));
  };
  for (auto at = kids.begin(); at != kids.end();) {
    const auto text = std::find_if(at, kids.end(), isText);
    if (!WrapLooseEntries(doc, {at, text})) return false;
    at = std::find_if_not(text, kids.end(), isText);
  }
  return true;
}

/// What has got between the entries is listed with them: the title of a part, a line that goes on. A link
/// around several entries is one.
bool MakeAllKidsEntries(const zqContainer& toc) {
  for (zqCSO* kid : KidsOf(toc)) {
    if (kid->m_type == zqTypeParagraph && !IsParagraph(kid, zqTextTocItem))
      static_cast<zqParagraph*>(kid)->SetType(zqTextTocItem, true);
    const Kids linked = zqIsTagged(*kid, "Link") ? zqKids(*kid, zqTypeParagraph) : Kids();
    if (linked.size() < 2) continue;
    for (zqCSO* entry : linked) static_cast<zqParagraph*>(entry)->SetType(zqTextBody, true);
    if (zqWrap(*kid, "TOCI") == nullptr) return false;
  }
  return true;
}

/// The document's kids on contents pages, each unbroken run of such pages by itself: a stray entry far behind
/// must not draw the book into its table of contents.
std::vector<Kids> KidsOnContentsPages(const zqDocSurvey& doc) {
  std::vector<Kids> runs;
  int32_t page = -1;  // an object without a record counts with the one before it
  for (zqCSO* kid : KidsOf(doc.document)) {
    const zqCSO* const paragraph =
        kid->m_type == zqTypeParagraph ? kid : kid->FirstDescendentOfType(zqTypeParagraph);
    const zqPGData* const record = paragraph != nullptr ? doc.index.RecordOf(*paragraph) : nullptr;
    const int32_t before = page;
    if (record != nullptr) page = record->m_page;
    if (!doc.index.IsItOnTocIndexPage(page)) continue;
    bool unbroken = !runs.empty();
    for (int32_t at = std::min(before, page); unbroken && at <= std::max(before, page); ++at)
      unbroken = doc.index.IsItOnTocIndexPage(at);
    if (!unbroken) runs.emplace_back();
    runs.back().push_back(kid);
  }
  return runs;
}

}  // namespace

bool DissolveItemParts(zqCSO& object) {
  for (zqCSO* part : zqCollect(object, zqTypeContainer)) {
    if (!zqIsTagged(*part, {"LI_Label", "LI_Title"})) continue;
    for (zqCSO* kid : zqAllKids(*part)) kid->SetRenameType(SL_Atoms::Span_K);
    if (!zqDissolve(part, false)) return false;
  }
  return true;
}

void MakePlainParagraph(zqParagraph* item) {
  if (item == nullptr) return;
  if (item->Type() != zqTextBody) item->SetType(zqTextBody, true);
  DissolveItemParts(*item);
}

bool GroupListItems(zqDocSurvey& doc) {
  for (const zqContainer* list : ContainersTagged(doc.document, "L")) {
    const Kids kids = zqAllKids(*list);
    for (size_t i = 0; i < kids.size(); ++i) {
      if (!IsParagraph(kids[i], zqTextListItem)) continue;
      if (!TakeInLinks(doc.source, *kids[i])) return false;
      const auto below = WithFollowingKids(kids, i, zqTextListItem).subspan(1);
      if (below.empty() && !HasNoParts(*kids[i])) continue;
      zqContainer* const body = BodyOf(doc.source, *kids[i]);
      if (body == nullptr ||
          !std::all_of(below.begin(), below.end(), [body](zqCSO* part) { return body->Append(part); }))
        return false;
      i += below.size();
    }
  }
  return true;
}

const zqLIData* FindItemPlace(const zqDocSurvey& doc, const zqParagraph* item) {
  const auto* const places =
      static_cast<const zqLiPtrArray*>(doc.source.GetKeeper(zqKeeperDoc, kListItemDataKeeper));
  return places != nullptr && item != nullptr ? places->Get(static_cast<uint32_t>(item->m_liDataIndex))
                                              : nullptr;
}

void CorrectListItemAlignement(zqDocSurvey& doc) {
  for (const zqContainer* list : ContainersTagged(doc.document, "L")) AlignItems(doc, *list);
}

bool GroupTOCItems(zqDocSurvey& doc) {
  for (const Kids& run : KidsOnContentsPages(doc)) {
    if (!WrapLooseEntriesBetweenText(doc, run)) return false;
  }
  const std::vector<zqContainer*> tocs = ContainersTagged(doc.document, "TOC");
  return std::all_of(tocs.begin(), tocs.end(),
                     [](const zqContainer* toc) { return MakeAllKidsEntries(*toc); });
}

bool CombineConsecutiveTOCs(zqCSO& document) {
  const Kids kids = KidsOf(document);
  const auto pair = std::adjacent_find(kids.begin(), kids.end(), [](zqCSO* a, zqCSO* b) {
    return zqIsTagged(*a, "TOC") && zqIsTagged(*b, "TOC");
  });
  return pair == kids.end() || (zqMoveKids(*pair[1], *pair[0]) && zqCSO::Delete(pair[1], false));
}

bool FindTOCCaption(zqDocSurvey& doc, const zqFontStat& body) {
  constexpr float kClearlyLarger = 1.5f;  // points
  constexpr uint16_t kConfidence = 80;
  const std::vector<zqContainer*> tocs = ContainersTagged(doc.document, "TOC");
  if (tocs.empty()) return true;
  zqContainer& toc = *tocs.front();
  const zqCSO* const entry = toc.FirstDescendentOfType(zqTypeParagraph);
  zqCSO* const line = toc.Prev();
  if (entry == nullptr || line == nullptr || doc.headings.contains(doc.index.SlotOf(*line))) return true;
  const zqPGData *const first = doc.index.RecordOf(*entry), *const title = doc.index.RecordOf(*line);
  if (first == nullptr || title == nullptr || title->m_page != first->m_page) return true;
  const bool standsOut = IsBoldFont(title->m_font) && title->m_font.vSize > body.size + kClearlyLarger;
  if (!standsOut && !IsTitleOfContents(View(title->m_unicode.Get()))) return true;

  zqContainer* const caption = zqPlace(zqNewContainer("Caption"), toc, &zqCSO::Prepend);
  if (caption == nullptr || !caption->Append(line)) return false;
  doc.source.SetConfidence(*caption, kConfidence);
  return true;
}
