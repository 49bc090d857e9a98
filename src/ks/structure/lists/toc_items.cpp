#include "ks/structure/lists/toc_items.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/lists/item_groups.h"
#include "ks/structure/lists/item_runs.h"
#include "model/paragraph.h"

namespace {

/// The entries of the table of contents, and how they are set.
struct Contents {
  zqListedItems items;
  std::optional<zqFontStat> body;       ///< the largest body font of the contents pages
  std::vector<zqFontStat> largerFonts;  ///< those that rank above it, the largest first
  OneDSet layers;
  bool roman = false;   ///< most entries have Roman numbers; fonts then say nothing of their rank
  bool italic = false;  ///< most entries are
};

zqTmpStr<char> TitleOf(const zqDocSurvey& doc, const zqListedItem& item) {
  if (!doc.farEast) return item.record->m_text;
  zqTmpStr<wchar_t> text = item.record->m_unicode.Get();
  text.StripLeadingSpaces();
  return ToUTF8(text);
}

void ReadLabel(zqListedItem& item) {
  std::string_view word = GetFirstWord(item.record->m_text);
  if (IsSubSecNum(word) || IsFormatSubSec(item.record->m_text)) {
    item.id = TextOf(word);
  } else if (IsRomanIdNumber(word) || IsEmDashRomanIdNumber(word)) {
    item.id = TextOf(word);
    item.idType = zqIdRoman;
  }
}

/// Brings the columns of contents below each other. An entry has its rank by how far it stands in from the
/// edge of its own column.
void AlignColumns(zqListedItems& items) {
  const auto beginsColumn = [](const zqListedItem& before, const zqListedItem& item) {
    const zqRect &above = before.record->AsRead(), &own = item.record->AsRead();
    return before.record->m_page == item.record->m_page && own.left > above.left && own.bottom < above.top;
  };
  const auto isOutside = [](const zqListedItem& a, const zqListedItem& b) { return a.Start() < b.Start(); };
  int32_t edge = 0;  // of the column before
  for (auto first = items.begin(); first != items.end();) {
    const auto last = std::adjacent_find(first, items.end(), beginsColumn);
    const auto end = last == items.end() ? last : last + 1;
    const int32_t own = std::min_element(first, end, isOutside)->Start();
    if (first != items.begin() && beginsColumn(first[-1], *first))
      for (auto item = first; item != end; ++item) item->moved = edge - own;
    else
      edge = own;
    first = end;
  }
}

Contents FindTOCItems(const zqDocSurvey& doc) {
  Contents toc;
  zqFontStats fonts;
  for (int32_t index = 0; index <= doc.index.LastTocPage(); ++index) {
    const zqParagraphIndex::Page page = doc.index.PageAt(index);
    for (uint32_t slot = page.first; page.tocOrIndex && slot <= page.last; ++slot) {
      const zqPGData* const record = doc.index.CurrPGData(slot);
      if (record == nullptr) continue;
      const bool entry = record->m_type == zqTextTocItem;
      if (entry || GetFontType(record->m_font) != zqFontRegular) fonts.CollectFonts(*record);
      if (!entry) continue;
      toc.items.push_back({slot, record});
      doc.farEast ? toc.items.back().ReadLabelCJK() : ReadLabel(toc.items.back());
    }
  }
  AlignColumns(toc.items);
  fonts.CalculateBodyTextFont(true);
  toc.largerFonts = fonts.SortFontList();
  const auto body = std::find_if(toc.largerFonts.begin(), toc.largerFonts.end(),
                                 [](const zqFontStat& font) { return font.body; });
  if (body != toc.largerFonts.end()) toc.body = *body;
  toc.largerFonts.erase(body, toc.largerFonts.end());
  return toc;
}

// --- Layers

/// The indents of the entries in ordinary type; those that lie within width of each other are one.
void GetTOCItemLayers(const zqDocSurvey& doc, Contents& toc, int32_t width) {
  toc.layers.Clear();
  size_t roman = 0, italic = 0;
  for (const zqListedItem& item : toc.items) {
    const zqFontStatType type = GetFontType(item.Font());
    italic += type == zqFontItalic;
    if ((type > zqFontItalic && !doc.farEast) || (toc.body && item.Font().vSize > toc.body->size)) continue;
    toc.layers += zqSegm(item.Start(), item.Start() + width);
    roman += item.idType == zqIdRoman;
  }
  const size_t tenths = roman < 5 ? 9 : roman < 16 ? 8 : 7;
  toc.roman = 10 * roman > tenths * toc.items.size();
  toc.italic = 10 * italic > 8 * toc.items.size();
}

/// The bands around the centres of the entries: one, when they are centred.
OneDSet CentreBands(const Contents& toc, int32_t halfWidth) {
  OneDSet bands;
  for (const zqListedItem& item : toc.items) {
    const zqSegm extent = ExtentAcross(item.record->AsRead(), item.IsVertical());
    const int32_t centre = segm::LowMiddle(extent);
    bands += zqSegm(centre - halfWidth, centre + halfWidth);
  }
  return bands;
}

bool ListsMostlyParts(const zqDocSurvey& doc, const Contents& toc) {
  const auto parts = std::count_if(toc.items.begin(), toc.items.end(), [&doc](const zqListedItem& item) {
    return IsSameWord(WithoutTrailingSpaces(GetFirstWord(TitleOf(doc, item))), "part");
  });
  return 10 * parts > 7 * std::ssize(toc.items);
}

/// Every other entry is no entry, but an indented description in italics of the one before it.
bool ShouldBeOneLayer(const zqListedItems& items) {
  constexpr int32_t kLeastIndent = 70, kMostIndent = 100;  // units
  size_t count = 0;
  for (size_t i = 1; i < items.size(); ++i) {
    const zqListedItem &title = items[i - 1], &text = items[i];
    const int32_t indent = text.record->AsRead().left - title.record->AsRead().left;
    count += !IsItalicFont(title.Font()) && IsItalicFont(text.Font()) &&
             title.Font().vSize < text.Font().vSize + 3 && indent > kLeastIndent && indent < kMostIndent &&
             title.Id().empty() && text.Id().empty() && title.record->m_lineCount == 1 &&
             text.record->m_lineCount == 3;
  }
  return 2 * count + 1 >= items.size();
}

/// Some ways of setting a table of contents show more indents than it has ranks; wider layers join those.
void ChooseLayers(const zqDocSurvey& doc, Contents& toc) {
  constexpr int32_t kManyLayers = 6, kFewEntries = 5;
  constexpr int32_t kSameCentre = 10;     // units
  constexpr int32_t kShortContents = 10;  // entries
  constexpr int32_t kExact = 15, kRomanNumbers = 50, kDescriptions = 100, kCentred = 1000;
  GetTOCItemLayers(doc, toc, kExact);
  if (toc.layers.Count() >= kManyLayers && toc.roman) {
    GetTOCItemLayers(doc, toc, kRomanNumbers);
  } else if (toc.layers.Count() == 2 && !toc.roman && ShouldBeOneLayer(toc.items)) {
    GetTOCItemLayers(doc, toc, kDescriptions);
  }
  if (toc.layers.Count() == 3 && toc.items.size() <= kFewEntries &&
      CentreBands(toc, kSameCentre).Count() == 1 && ListsMostlyParts(doc, toc))
    GetTOCItemLayers(doc, toc, kCentred);
  if (toc.layers.Count() != 1 || toc.items.size() > kShortContents) return;
  if (const OneDSet bands = CentreBands(toc, 1); bands.Count() == 1) {
    toc.layers = bands;
    toc.layers += zqSegm(0, bands.End() + kCentred);
    toc.roman = true;
  }
}

// --- Runs

/// The outermost table of contents around an object, with nothing but links in between.
zqCSO* FindTopTOCContainer(const zqCSO& object) {
  zqCSO* top = nullptr;
  for (zqCSO* up = object.Parent(); up != nullptr; up = up->Parent()) {
    if (zqIsTagged(*up, "TOC")) {
      top = up;
    } else if (!zqIsTagged(*up, "Link")) {
      break;
    }
  }
  return top;
}

bool InsideTOCContainer(const zqCSO& object) {
  for (zqCSO* up = object.Parent(); up != nullptr && up->m_type == zqTypeContainer; up = up->Parent()) {
    if (zqIsTagged(*up, "TOC")) return true;
  }
  return false;
}

/// An entry moves with the link around it.
zqCSO& WithLink(zqCSO& entry) { return zqIsTagged(*entry.Parent(), "Link") ? *entry.Parent() : entry; }

/// Whether a short paragraph amid the entries is part of one, whose number stands on a line of its own.
/// Behind them it would be heard after all.
bool IsRestOfEntry(const zqDocSurvey& doc, const zqPGData& record, uint32_t slot, const zqListedItem& last) {
  constexpr int32_t kMostLines = 3;
  return slot < last.slot && record.m_type == zqTextBody && record.m_lineCount <= kMostLines &&
         doc.index.IsItOnTocIndexPage(record.m_page) && doc.index.IsInContents(slot) &&
         !doc.index.NamesNextList(slot) && !doc.headings.contains(slot);
}

/// Puts a run of entries into a container, with the inner ones between and after them. Other paragraphs stay.
bool MakeTOC(const zqDocSurvey& doc, const zqListedItem& first, const zqListedItem& last,
             uint16_t linkConfidence) {
  constexpr uint16_t kOneEntry = 100, kSeveralEntries = 80;
  zqParagraph* const start = doc.index.ParagraphOf(first.slot);
  if (start == nullptr) return true;
  const bool linked = &WithLink(*start) != start;
  if (linked ? InsideTOCContainer(*start) : zqIsTagged(*start->Parent(), "TOC")) return true;
  zqContainer* const toc = zqWrap(WithLink(*start), "TOC");
  if (toc == nullptr) return false;
  doc.source.SetConfidence(*toc, linked ? linkConfidence : kOneEntry);

  const zqCSO* inner = toc;
  bool reached = first.slot == last.slot;
  for (uint32_t slot = doc.index.NextSlot(first.slot); slot != 0; slot = doc.index.NextSlot(slot)) {
    // A run that never meets its last entry must not fetch entries from the body of the book.
    const zqPGData& record = *doc.index.CurrPGData(slot);
    if (slot > last.slot && !doc.index.IsItOnTocIndexPage(record.m_page)) break;
    zqParagraph* const paragraph = doc.index.ParagraphOf(slot);
    if (paragraph == nullptr) continue;
    if (paragraph->IsInTree(inner)) {
      if (slot == last.slot) break;
    } else if (zqCSO* top = FindTopTOCContainer(*paragraph)) {
      inner = top;
      if (top != toc && !toc->Append(top)) return false;
    } else if (reached) {
      break;
    } else if (record.m_type == zqTextTocItem || IsRestOfEntry(doc, record, slot, last)) {
      if (!toc->Append(&WithLink(*paragraph))) return false;
      doc.source.SetConfidence(*toc, kSeveralEntries);
      reached = slot == last.slot;
    }
  }
  return true;
}

bool OrganizeTOCItemsByLayer(const zqDocSurvey& doc, Contents& toc, const zqSegm& layer) {
  constexpr uint16_t kLinkConfidence = 90;
  for (size_t i = 0; i < toc.items.size(); ++i) {
    zqListedItem& item = toc.items[i];
    if (item.taken || !item.IsIn(layer)) continue;
    if (!doc.farEast && GetFontType(item.Font()) > (toc.italic ? zqFontItalic : zqFontRegular)) continue;
    const size_t last =
        FindLastItemByLayer(doc, toc.items, i, layer, {.contents = true, .ignoreFont = toc.roman});
    item.taken = true;
    if ((last != i || doc.farEast) && !MakeTOC(doc, item, toc.items[last], kLinkConfidence)) return false;
    i = last;
  }
  return true;
}

size_t FindLastItemByFont(const zqDocSurvey& doc, zqListedItems& items, size_t start) {
  constexpr int32_t kSameThickness = 2, kAligned = 10;
  const zqListedItem& first = items[start];
  const bool numbered = CheckFigNum(first.Id());
  size_t last = start;
  for (size_t i = start + 1; i < items.size(); ++i) {
    zqListedItem& item = items[i];
    if (item.taken) continue;
    if (item.Font().fontIndex != first.Font().fontIndex && item.Font().vSize != first.Font().vSize &&
        std::abs(first.Thickness() - item.Thickness()) > kSameThickness)
      break;
    const bool appendix = item.Id().empty() && BeginWithAppendix(item.record->m_text) &&
                          std::abs(item.Start() - first.Start()) <= kAligned;
    const std::string_view previous = last != start ? items[last].Id() : "";
    const bool labelFits = numbered
                               ? appendix || (CheckFigNum(item.Id()) && HasNextNumber(items, i, previous))
                               : item.Id() == first.Id() || IsAlphabeticalID(item.Id());
    if (!labelFits || !FollowsItemBefore(doc, items, i, numbered, false)) break;
    item.taken = true;
    last = i;
  }
  return last;
}

bool HasFollowingTOCContainer(const zqDocSurvey& doc, const zqListedItem& item) {
  const zqParagraph* const paragraph = doc.index.ParagraphOf(item.slot);
  return paragraph != nullptr && paragraph->Next() != nullptr && zqIsTagged(*paragraph->Next(), "TOC");
}

bool OrganizeTOCItemsByFont(const zqDocSurvey& doc, zqListedItems& items, const zqFontStat& font) {
  constexpr uint16_t kLinkConfidence = 100;
  for (size_t i = 0; i < items.size(); ++i) {
    zqListedItem& item = items[i];
    if (item.taken || FontKey(item.Font()) != font.key) continue;
    const size_t last = FindLastItemByFont(doc, items, i);
    item.taken = true;
    if ((last != i || HasFollowingTOCContainer(doc, item)) &&
        !MakeTOC(doc, item, items[last], kLinkConfidence))
      return false;
    i = last;
  }
  return true;
}

/// From the lowest rank up: the deepest indent first, then the fonts above the body font from the smallest.
bool CheckAllTOCItems(const zqDocSurvey& doc, Contents& toc) {
  for (int32_t i = toc.layers.Count(); i-- > 0;) {
    if (!OrganizeTOCItemsByLayer(doc, toc, toc.layers.GetSegm(i))) return false;
  }
  return doc.farEast ||
         std::all_of(toc.largerFonts.rbegin(), toc.largerFonts.rend(),
                     [&](const zqFontStat& font) { return OrganizeTOCItemsByFont(doc, toc.items, font); });
}

}  // namespace

bool DoTOCItemStructure(zqDocSurvey& doc) {
  Contents toc = FindTOCItems(doc);
  if (toc.items.empty()) return true;
  ChooseLayers(doc, toc);
  return CheckAllTOCItems(doc, toc) && GroupTOCItems(doc) && CombineConsecutiveTOCs(doc.document) &&
         FindTOCCaption(doc, toc.body.value_or(zqFontStat{}));
}
