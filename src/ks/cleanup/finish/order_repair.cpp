// "Clean Up Objects": content is written in the order of the tree, so objects that overlap have to stand in
// the order in which they were painted.

#include <algorithm>
#include <list>

#include "bridge/form_text.h"
#include "foundation/rect_index.h"
#include "ks/cleanup/artifacts/page_artifacts.h"
#include "ks/cleanup/finish/clean_up_objects.h"
#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "model/image.h"
#include "model/obj_list.h"
#include "model/text_run.h"
#include "run/session.h"

namespace {

constexpr uint32_t kPictures = zqTypeFigure | zqTypeArtifact;

/// Which objects a pass moves, by what they lie in, and what their partners must lie in.
struct Pass {
  uint32_t own;
  uint32_t partner;
};
constexpr Pass kPasses[] = {{zqTypeParagraph, zqTypeParagraph},
                            {zqTypeParagraph, zqTypeParagraph},
                            {kPictures, zqTypeParagraph},
                            {kPictures, kPictures}};

/// The objects that stand on the wrong side of their upper partners, or of their lower ones. A pass takes
/// those with the most such partners first.
class Misplaced {
 public:
  Misplaced(const zqCSO& page, const std::vector<zqCSO*>& objects, bool list) : m_page(page), m_list(list) {
    for (zqCSO* object : objects) {
      uint32_t wrong = 0;
      for (uint32_t i = 0; i < object->SizeZOrderList(false, list); ++i) {
        const zqCSO* const partner = object->GetZOrderObject(i, list);
        wrong += IsWrong(*object, *partner) && partner->IsInTree(&page);
      }
      if (wrong > 0) m_entries.push_front({object, wrong});
    }
    m_entries.sort([](const Entry& a, const Entry& b) { return a.wrong > b.wrong; });
  }

  void Restart() { m_at = m_entries.begin(); }
  bool AtEnd() const { return m_at == m_entries.end(); }
  uint32_t NumWrong() const { return m_at->wrong; }

  /// Goes on to an object that can move beside its first partner without passing another one.
  bool FindCandidate(const Pass& pass) {
    while (!AtEnd()) {
      const zqCSO& object = *m_at->object;
      if (object.GetMy(pass.own) == nullptr) {
        ++m_at;
        continue;
      }
      m_partner = FirstPartner(object);
      if (m_partner == nullptr || !IsWrong(object, *m_partner)) {
        m_at = m_entries.erase(m_at);
        continue;
      }
      if (m_partner->GetMy(pass.partner) != nullptr && !FallsSilent(*m_at->object, pass) &&
          (m_list == zqUpperPartners ? m_partner->InsertBeforeZOrderOK(&object, false, false)
                                     : m_partner->InsertAfterZOrderOK(&object, false, false)))
        return true;
      ++m_at;
    }
    return false;
  }

  bool MoveCandidate(const Pass& pass) {
    zqCSO* const object = m_at->object;
    m_at = m_entries.erase(m_at);
    const auto beside = m_list == zqUpperPartners ? &zqCSO::InsertBefore : &zqCSO::InsertAfter;
    if (pass.partner == kPictures) return (m_partner->*beside)(object);

    // Text is not torn from its paragraph, and a piece of a picture goes as an artifact of its own.
    zqCSO* moved = object->GetMy(pass.own);
    if (pass.own == kPictures && moved->NumKids() > 1) {
      moved = zqPlace(zqNewArtifact(zqArtLayout), *object, &zqCSO::InsertBefore);
      if (moved == nullptr || !moved->Append(object)) return false;
      moved->CalculateBounds(false, zqDefaultShift);
    }
    zqCSO* const target = m_partner->GetMy(pass.partner);
    if (moved == target) return (m_partner->*beside)(object);
    return target->IsInTree(moved) || (target->*beside)(moved);
  }

 private:
  /// Text and pictures of a figure are heard, and in an artifact they would not be; nor is text in a drawing
  /// in its own line. The bridge then keeps the order of painting.
  bool FallsSilent(const zqCSO& object, const Pass& pass) const {
    if (pass.own == zqTypeParagraph) {
      const zqCSO* const drawing = m_partner->GetMy(zqTypeFigure);
      return object.IsOfType(zqTypeTextRun) && drawing != nullptr && !object.IsInTree(drawing) &&
             object.GetMy(pass.own) == m_partner->GetMy(pass.partner);
    }
    const zqCSO* const figure = pass.own == kPictures ? object.GetMy(kPictures) : nullptr;
    if (figure == nullptr || !figure->IsOfType(zqTypeFigure)) return false;
    const bool intoArtifact = pass.partner == kPictures
                                  ? m_partner->GetMy(kPictures)->IsOfType(zqTypeArtifact)
                                  : figure->NumKids() > 1;
    return intoArtifact && (!object.IsOfType(zqAnyPath) || figure->NumKids() == 1);
  }

  struct Entry {
    zqCSO* object;
    uint32_t wrong;
  };

  bool IsWrong(const zqCSO& object, const zqCSO& partner) const {
    return m_list == zqUpperPartners ? partner.Compare(object) < 0 : object.Compare(partner) < 0;
  }
  zqCSO* FirstPartner(const zqCSO& object) const {
    zqCSO* first = nullptr;
    for (uint32_t i = 0; i < object.SizeZOrderList(false, m_list); ++i) {
      zqCSO* const partner = object.GetZOrderObject(i, m_list);
      if ((first == nullptr || partner->Compare(*first) < 0) && partner->IsInTree(&m_page)) first = partner;
    }
    return first;
  }

  const zqCSO& m_page;
  const bool m_list;
  std::list<Entry> m_entries;
  std::list<Entry>::iterator m_at;
  zqCSO* m_partner = nullptr;  ///< of the candidate
};

std::vector<zqCSO*> ObjectsWithPartners(zqCSO& page) {
  std::vector<zqCSO*> objects = zqCollect(page, zqAnyLeaf);
  std::erase_if(objects, [](const zqCSO* object) {
    return object->SizeZOrderList(false, zqUpperPartners) + object->SizeZOrderList(false, zqLowerPartners) ==
           0;
  });
  const auto key = [](const zqCSO* object) {
    return static_cast<uint32_t>(object->m_origSerial) * 256 + static_cast<uint32_t>(object->m_partNum) % 256;
  };
  std::stable_sort(objects.begin(), objects.end(),
                   [&](const zqCSO* a, const zqCSO* b) { return key(a) < key(b); });
  return objects;
}

// --- Whether it has worked

/// Blanks are set aside as if nobody saw them. But a font may call all its letters blanks: true ones are
/// written with one code, of two bytes at most.
bool AreFalseBlanks(const zqTextRun& run) {
  const uint8_t* const codes = run.m_bytes.get();
  return run.m_trailBlanks >= run.Length(false) && run.m_numBytes > 2 &&
         !std::equal(codes + 2, codes + run.m_numBytes, codes);
}

/// Letters at the edge of the page are set aside with the printer's marks, and still painted.
bool AreSetAsideAtEdge(const zqTextRun& run) {
  const auto* const artifact = static_cast<const zqArtifact*>(run.GetMy(zqTypeArtifact));
  return artifact != nullptr && artifact->m_kind == zqArtPrint && run.m_trailBlanks < run.Length(false);
}

/// Where the ink of a leaf lies at most.
zqRect PlaceOf(const zqCSO& leaf) {
  const zqRect place = Enclosing(leaf.m_visRect, leaf.VisOutline().GetRect());
  // Only letters that are larger than their font says reach from there onto the page.
  const bool atEdge = leaf.IsOfType(zqTypeTextRun) && AreSetAsideAtEdge(static_cast<const zqTextRun&>(leaf));
  return atEdge ? Inflated(place, LongerSide(place)) : place;
}

/// The leaves as the page will have them, in the order of the tree: merged images and runs in their parts.
std::vector<const zqCSO*> WrittenLeaves(const zqCSO& page) {
  std::vector<const zqCSO*> leaves;
  for (const zqCSO* leaf : zqCollectAll(page, zqAnyLeaf & ~uint32_t{zqTypeAnnot})) {
    const auto* const run = leaf->IsOfType(zqTypeTextRun) ? static_cast<const zqTextRun*>(leaf) : nullptr;
    const auto* const image = leaf->IsOfType(zqTypeImage) ? static_cast<const zqImage*>(leaf) : nullptr;
    if (run != nullptr && run->m_compressed != nullptr) {
      for (const zqListElement* e = run->m_compressed->Head(); e != nullptr; e = e->Next())
        leaves.push_back(static_cast<const zqTextRun*>(e->Private()));
    } else if (image != nullptr && image->m_pieces != nullptr) {
      for (auto it = image->m_pieces->initIterator(); const zqCSO* piece = it++;) leaves.push_back(piece);
    } else if (leaf->IsVisible() || (run != nullptr && (AreFalseBlanks(*run) || AreSetAsideAtEdge(*run)))) {
      leaves.push_back(leaf);
    }
  }
  return leaves;
}

/// Partners alone do not tell: they leave out the ascenders of text, and the members of a compressed group
/// forget each other. So this goes by rectangles, and errs on the safe side.
bool LooksAsPainted(const zqCSO& page) {
  const std::vector<const zqCSO*> leaves = WrittenLeaves(page);
  const auto sameColor = [&](const zqCSO* leaf) { return leaf->SameDrawColor(*leaves.front()); };
  if (std::all_of(leaves.begin(), leaves.end(), sameColor)) return true;

  zqRectIndex written;
  const zqCSO* latest = leaves.front();
  int32_t number = 0;
  for (const zqCSO* leaf : leaves) {
    const zqRect place = PlaceOf(*leaf);
    if (latest->SerialNumberCompare(*leaf) <= 0) {
      latest = leaf;
    } else {
      for (const int32_t near : written.Near(place)) {
        const zqCSO& before = *leaves[static_cast<size_t>(near)];
        if (leaf->SerialNumberCompare(before) < 0 && !leaf->SameDrawColor(before)) return false;
      }
    }
    written.Add(number++, place);
  }
  return true;
}

}  // namespace

bool zqCleanUpObjects::KeepsZOrder() const {
  return GetZOrderMode() == zqZOrderEnsured && !IsTableOrFormRun();
}

bool zqCleanUpObjects::EnsureZOrder(zqCSO* page) {
  if (!KeepsZOrder()) return true;
  constexpr int32_t kMostRounds = 31;  // moves can undo each other
  const std::vector<zqCSO*> objects = ObjectsWithPartners(*page);
  bool moved = true;
  for (int32_t round = 0; round < kMostRounds && moved; ++round) {
    if (!Ping()) return SetError(zqStatusCancelled);
    moved = false;
    Misplaced late(*page, objects, zqUpperPartners), early(*page, objects, zqLowerPartners);
    for (const Pass& pass : kPasses) {
      late.Restart();
      early.Restart();
      while (!late.AtEnd() && !early.AtEnd()) {
        const bool up = late.FindCandidate(pass), down = early.FindCandidate(pass);
        if (!up && !down) break;
        Misplaced& worse = up && (!down || late.NumWrong() >= early.NumWrong()) ? late : early;
        if (!worse.MoveCandidate(pass)) return false;
        moved = true;
      }
    }
  }
  return zqCSO::CleanUpTree(page, true, true);
}

void zqCleanUpObjects::NoteZOrder(zqCSO& page) const {
  if (zqPageWindow* const window = zqSession::GetPageWindow())
    window->SetPageProperty(zqPageOrderEnsured, KeepsZOrder() && LooksAsPainted(page));
}
