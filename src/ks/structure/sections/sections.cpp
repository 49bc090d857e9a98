#include "ks/structure/sections/sections.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include "engine/ks.h"
#include "ks/common/geometry.h"
#include "ks/common/payloads.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/headings/numbering.h"
#include "ks/structure/outline_entries.h"
#include "model/paragraph.h"

namespace {

/// The level goes by the size alone, so a document may begin with any.
zqTextType HeadingType(float points) {
  constexpr float kLeastSizes[] = {21, 16, 13, 11, 9};
  int32_t type = zqTextHeading1;
  for (const float least : kLeastSizes) {
    if (points >= least) break;
    ++type;
  }
  return static_cast<zqTextType>(type);
}

/// Deals out the kids of the document, in their order, to the section that is open.
class SectionBuilder {
 public:
  SectionBuilder(const zqParagraphIndex& index, zqCSO& document)
      : m_document(document), m_objects(zqAllKids(document)), m_open(&document) {
    for (size_t i = 0; i < m_objects.size(); ++i) {
      if (const zqPGData* record = index.RecordOf(*m_objects[i])) m_places.emplace(record, i);
    }
  }

  int16_t Build(const zqDblList& headings) {
    size_t afterHeading = kNowhere;
    if (Place(headings, m_document, afterHeading)) FillUpTo(m_objects.size());
    return m_status;
  }

 private:
  static constexpr size_t kNowhere = SIZE_MAX;

  /// afterHeading is the place that follows the last heading of this rank.
  bool Place(const zqDblList& headings, zqCSO& parent, size_t& afterHeading) {
    for (const zqDocStructData* heading = FirstEntry(headings); heading != nullptr;
         heading = NextEntry(heading)) {
      const auto place = m_places.find(heading->m_pgData);
      if (place == m_places.end() || place->second < m_next) {
        // It stands in a list, say. The headings below it take its rank.
        if (!Place(*heading, parent, afterHeading)) return false;
        continue;
      }
      if (!FillUpTo(place->second)) return false;
      // One that follows a heading of its rank at once is the second line of that one.
      if (m_next != afterHeading && !OpenSection(parent, *heading->m_pgData)) return false;
      afterHeading = m_next + 1;
      size_t afterSubheading = kNowhere;
      if (!FillUpTo(afterHeading) || !Place(*heading, *m_open, afterSubheading)) return false;
    }
    return true;
  }

  bool OpenSection(zqCSO& parent, const zqPGData& heading) {
    m_open = zqPlace(zqNewContainer(&parent == &m_document ? "Part" : "Sect"), parent, &zqCSO::Append);
    if (m_open == nullptr) return Fail(zqStatusNoMemory);
    static_cast<zqParagraph*>(m_objects[m_next])->SetType(HeadingType(heading.m_font.vSize), true);
    return true;
  }

  bool FillUpTo(size_t end) {
    constexpr size_t kObjectsPerPing = 200;
    for (; m_next < end; ++m_next) {
      if ((m_next + 1) % kObjectsPerPing == 0 && !zqKS::Ping()) return Fail(zqStatusCancelled);
      if (m_open != &m_document && !m_open->Append(m_objects[m_next])) return Fail(zqStatusNoMemory);
    }
    return true;
  }

  bool Fail(int16_t status) {
    m_status = status;
    return false;
  }

  zqCSO& m_document;
  const std::vector<zqCSO*> m_objects;
  std::unordered_map<const zqPGData*, size_t> m_places;
  zqCSO* m_open;
  size_t m_next = 0;
  int16_t m_status = zqStatusOK;
};

/// The one that holds most of the note's line or mark, which may reach into the paragraph above.
zqParagraph* FindFootnoteParagraph(const zqParagraphIndex& index, const zqLink& note) {
  const zqParagraphIndex::Page page = index.PageAt(note.sourcePage - 1);
  zqParagraph* found = nullptr;
  uint64_t most = 0;
  for (uint32_t slot = page.first; slot <= page.last; ++slot) {
    zqParagraph* const paragraph = index.ParagraphOf(slot);
    const uint64_t shared = paragraph != nullptr ? paragraph->m_visRect.CommonArea(note.rect) : 0;
    if (shared <= most) continue;
    most = shared;
    found = paragraph;
  }
  return found;
}

/// The last paragraph beside the referring one; for an item the last after its list, or the list itself.
zqCSO& PlaceBeforeFootnote(zqCSO& referring) {
  zqCSO* block = &referring;
  for (zqCSO* up = referring.Parent(); up != nullptr; up = up->Parent()) {
    if (HoldsOnlyItems(*up)) block = up;
  }
  zqCSO* last = block->Parent()->LastKid();
  while (last != block && last->m_type != zqTypeParagraph) last = last->Prev();
  return *last;
}

bool IsRunningText(const zqCSO* object) {
  return object->m_type == zqTypeParagraph &&
         static_cast<const zqParagraph*>(object)->m_convertArtifact != nullptr;
}

}  // namespace

bool HoldsOnlyItems(zqCSO& object) {
  return zqIsTagged(object, "L") || zqIsTagged(object, "TOC") || zqIsTagged(object, "TOCI");
}

void DropEmptySections(zqCSO& document) {
  std::vector<zqCSO*> containers = zqCollect(document, zqTypeContainer);
  std::reverse(containers.begin(), containers.end());  // inner ones first
  for (zqCSO* section : containers) {
    if (!zqIsTagged(*section, "Sect") || (section->m_flags & VylNodeLoaded) != 0) continue;
    const std::vector<zqCSO*> kids = zqAllKids(*section);
    if (std::all_of(kids.begin(), kids.end(), IsRunningText)) zqDissolve(section, false);
  }
}

int16_t PlaceUnderStruct(const zqParagraphIndex& index, const zqDblList& headings, zqCSO& document) {
  return SectionBuilder(index, document).Build(headings);
}

void MoveFootnoteDefParagraph(const zqParagraphIndex& index, const zqList& references,
                              const zqList& definitions) {
  std::map<std::pair<int16_t, std::string_view>, const zqLink*> notes;
  for (const zqLink& note : PayloadsOf<zqMyLink>(&definitions))
    notes.try_emplace({note.sourcePage, View(note.label)}, &note);

  for (const zqLink& reference : PayloadsOf<zqMyLink>(&references)) {
    const auto note = notes.find({reference.sourcePage, View(reference.label)});
    if (note == notes.end()) continue;
    zqParagraph* const referring = FindFootnoteParagraph(index, reference);
    zqParagraph* const text = FindFootnoteParagraph(index, *note->second);
    if (referring == nullptr || text == nullptr || text == referring) continue;
    if (zqCSO& last = PlaceBeforeFootnote(*referring); &last != text) last.InsertAfter(text);
  }
}
