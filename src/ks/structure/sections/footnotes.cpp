#include "ks/structure/sections/footnotes.h"

#include <map>
#include <set>
#include <string_view>
#include <vector>

#include "ks/common/payloads.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/sections/sections.h"
#include "model/link_records.h"
#include "model/paragraph.h"

namespace {

/// The paragraph that holds most of a mark, which may reach into the line above.
zqParagraph* FindParagraph(const zqParagraphIndex& index, const zqLink& mark, bool isNote) {
  const zqParagraphIndex::Page page = index.PageAt(mark.sourcePage - 1);
  zqParagraph* found = nullptr;
  uint64_t most = 0;
  for (uint32_t slot = page.first; slot <= page.last; ++slot) {
    zqParagraph* const paragraph = index.ParagraphOf(slot);
    if (paragraph == nullptr || IsFootnote(*paragraph) != isNote) continue;
    const uint64_t shared = paragraph->m_visRect.CommonArea(mark.rect);
    if (shared <= most) continue;
    most = shared;
    found = paragraph;
  }
  return found;
}

/// The paragraph, or the list that it stands in.
zqCSO& BlockOf(zqParagraph& paragraph) {
  zqCSO* block = &paragraph;
  for (zqCSO* up = paragraph.Parent(); up != nullptr; up = up->Parent()) {
    if (HoldsOnlyItems(*up)) block = up;
  }
  return *block;
}

/// The end of a note that became a paragraph of its own: between the note and the next one below it stands no
/// text. Null where there is none.
zqCSO* RestOf(const zqParagraphIndex& index, zqCSO& note) {
  zqCSO* const rest = note.Next();
  zqCSO* const next = rest != nullptr ? rest->Next() : nullptr;
  if (next == nullptr || rest->m_type != zqTypeParagraph || IsFootnote(*rest) || !IsFootnote(note) ||
      !IsFootnote(*next))
    return nullptr;
  const auto isBelow = [&](const zqCSO& lower, const zqCSO& upper) {
    const zqPGData *const a = index.RecordOf(lower), *const b = index.RecordOf(upper);
    return a != nullptr && b != nullptr && a->m_page == b->m_page &&
           segm::Middle(lower.m_visRect.YProj()) > upper.m_visRect.bottom &&
           segm::Overlap(lower.m_visRect.XProj(), upper.m_visRect.XProj());
  };
  return isBelow(*rest, note) && isBelow(*next, *rest) ? rest : nullptr;
}

/// A note with its rest, and with those below it whose marks were not found in the text.
std::vector<zqCSO*> WithFollowing(const zqParagraphIndex& index, zqCSO& note,
                                  const std::set<const zqCSO*>& referredTo) {
  const auto pageOf = [&](const zqCSO& paragraph) {
    const zqPGData* const record = index.RecordOf(paragraph);
    return record != nullptr ? record->m_page : -1;
  };
  std::vector<zqCSO*> all = {&note};
  for (zqCSO* next = note.Next(); next != nullptr; next = next->Next()) {
    const bool isNote = IsFootnote(*next) && !referredTo.contains(next) && pageOf(*next) == pageOf(note);
    if (!isNote && RestOf(index, *all.back()) != next) break;
    all.push_back(next);
  }
  return all;
}

/// Whether it is text of its section, not of one below it, and begins on the page.
bool IsTextOf(const zqParagraphIndex& index, zqCSO& object, int32_t page) {
  if (object.m_type != zqTypeParagraph && !HoldsOnlyItems(object)) return false;
  if (object.m_type == zqTypeParagraph && IsFootnote(object)) return false;
  for (zqCSO* paragraph : zqCollect(object, zqTypeParagraph)) {
    if (const zqPGData* const record = index.RecordOf(*paragraph)) return record->m_page == page;
  }
  const zqPGData* const record = index.RecordOf(object);
  return record != nullptr && record->m_page == page;
}

/// Whether a list that begins on the page goes on on the next.
bool RunsOn(const zqParagraphIndex& index, zqCSO& list, int32_t page) {
  if (list.m_type == zqTypeParagraph) return false;
  const std::vector<zqCSO*> paragraphs = zqCollect(list, zqTypeParagraph);
  const zqPGData* const last = paragraphs.empty() ? nullptr : index.RecordOf(*paragraphs.back());
  return last != nullptr && last->m_page != page;
}

/// The last text on the page of the section that a block belongs to; null where a list behind it goes on on
/// the next page.
zqCSO* EndOfText(const zqParagraphIndex& index, zqCSO& block, int32_t page) {
  zqCSO* end = &block;
  for (zqCSO* next = block.Next(); next != nullptr; next = next->Next()) {
    if (!IsTextOf(index, *next, page) || RestOf(index, *next->Prev()) == next) continue;
    if (RunsOn(index, *next, page)) return nullptr;
    end = next;
  }
  return end;
}

}  // namespace

void PlaceFootnotes(const zqParagraphIndex& index, const zqList& references, const zqList& notes) {
  std::map<std::pair<int16_t, std::string_view>, const zqLink*> known;
  for (const zqLink& note : PayloadsOf<zqMyLink>(&notes))
    known.try_emplace({note.sourcePage, View(note.label)}, &note);

  struct Reference {
    zqParagraph *source, *note;
    int32_t page;
  };
  std::vector<Reference> found;
  std::set<const zqCSO*> referredTo;
  for (const zqLink& reference : PayloadsOf<zqMyLink>(&references)) {
    const auto note = known.find({reference.sourcePage, View(reference.label)});
    if (note == known.end()) continue;
    zqParagraph* const source = FindParagraph(index, reference, false);
    zqParagraph* const paragraph = FindParagraph(index, *note->second, true);
    if (source != nullptr && paragraph != nullptr && referredTo.insert(paragraph).second)
      found.push_back({source, paragraph, reference.sourcePage - 1});
  }

  std::map<std::pair<zqCSO*, int32_t>, zqCSO*> texts;  // the last of a section on a page
  std::map<zqCSO*, zqCSO*> notesBehind;                // the last one behind a text
  for (const auto& [source, note, page] : found) {
    zqCSO& block = BlockOf(*source);
    const auto [last, isNew] = texts.try_emplace({block.Parent(), page});
    if (isNew) last->second = EndOfText(index, block, page);
    zqCSO* const text = last->second != nullptr ? last->second : &block;
    zqCSO*& end = notesBehind.try_emplace(text, text).first->second;
    for (zqCSO* part : WithFollowing(index, *note, referredTo)) {
      if (end->Next() != part) end->InsertAfter(part);
      end = part;
    }
  }
}
