#include "ks/cleanup/finish/scanned_drawings.h"

#include <algorithm>
#include <vector>

#include "foundation/caption_labels.h"
#include "foundation/letter_case.h"
#include "foundation/onedset.h"
#include "foundation/word_count.h"
#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/artifact.h"
#include "model/diagram.h"
#include "model/text_run.h"

namespace {

/// What holds the picture of the page; null where no scanner made it. Recognised text is hidden, or lies
/// below the picture.
zqCSO* ScanOf(zqCSO& page) {
  const std::vector<zqTextRun*> runs = zqRunsOf(page, zqTypeArtifact);
  const auto isScan = [&](const zqCSO* image) {
    return 2 * image->m_visRect.Area() > page.m_visRect.Area() &&
           std::ranges::all_of(runs, [&](const zqTextRun* run) {
             return run->m_recognised || image->SerialNumberCompare(*run) > 0;
           });
  };
  for (zqCSO* kid : zqKids(page, zqTypeArtifact)) {
    if (static_cast<zqArtifact*>(kid)->m_kind == zqArtBackground &&
        std::ranges::any_of(zqCollectAll(*kid, zqTypeImage), isScan))
      return kid;
  }
  return nullptr;
}

bool IsCaption(const zqCSO& text) {
  return CaptionOf(View(Trimmed(WideTextOf(text)))) == zqCaptionOf::kFigure;
}

/// A sentence is text, but not what a flow chart tells in capitals.
bool IsTold(std::wstring_view text) {
  constexpr int32_t kMostInLabel = 20;
  return CountWords(text) > kMostInLabel ||
         (IsWholeSentence(text) && 2 * std::ranges::count_if(text, IsSmallLetter) > std::ssize(text));
}

/// A word or some that belong to a drawing, and no running head.
bool MayBeLabel(const zqRect& sheet, const zqCSO& text) {
  constexpr int32_t kMargin = 10;  // one part of the sheet in so many
  const int32_t margin = sheet.Height() / kMargin;
  return zqSegm(sheet.top + margin, sheet.bottom - margin).Contains(text.m_visRect.YProj(), 100) &&
         !text.IsOfType(zqTypeTable) && text.GetMy(zqTypeTable) == nullptr && !IsCaption(text) &&
         !IsTold(View(Trimmed(WideTextOf(text))));
}

/// What is free above a caption, or below it, but for labels: up to the next text in its column, and between
/// the columns beside it.
zqRect RoomBeside(const zqRect& caption, bool above, const zqRect& sheet, const std::vector<zqCSO*>& texts) {
  zqRect room = sheet;
  (above ? room.bottom : room.top) = above ? caption.top : caption.bottom;
  const auto limit = [&](bool inColumn) {
    for (const zqCSO* text : texts) {
      const zqRect& place = text->m_visRect;
      if (!RectsOverlap(place, room) || segm::Overlap(place.XProj(), caption.XProj()) != inColumn) continue;
      if (inColumn) {
        (above ? room.top : room.bottom) = above ? place.bottom : place.top;
      } else if (place.left < caption.left) {
        room.left = place.right;
      } else {
        room.right = place.left;
      }
    }
  };
  limit(true);
  limit(false);
  return room;
}

/// Puts the picture into a figure before the caption, with the labels.
bool MakeFigure(zqCSO& scan, zqCSO& caption, const std::vector<zqCSO*>& labels, const zqRect& place) {
  zqFigure* const figure = zqPlace(std::make_unique<zqFigure>(), caption, &zqCSO::InsertBefore);
  if (figure == nullptr || !zqMoveKids(scan, *figure) || !zqCSO::Delete(&scan, true)) return false;
  for (zqCSO* part : zqAllKids(*figure)) {
    // Elsewhere it shows text, which is read as such.
    part->m_visRect.ClipTo(place);
    part->SetOutline(part->m_visRect, zqPathVisible);
    // Hidden text may stand before the picture that it was painted on.
    for (zqCSO* text : zqPartners(*part, zqUpperPartners))
      if (!zqCSO::RemoveZOrderObjects(*text, *part)) return false;
  }
  figure->CalculateBounds(false, zqDefaultShift);
  return std::ranges::all_of(labels, [&](zqCSO* label) { return figure->Append(label); });
}

}  // namespace

zqShowScannedDrawing::zqShowScannedDrawing(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeFigure;
}

bool zqShowScannedDrawing::Process(zqCSO* page) {
  constexpr int32_t kLowest = 6;  // one part of the page in so many
  zqCSO* const scan = ScanOf(*page);
  if (scan == nullptr) return true;
  const zqRect sheet = page->m_visRect;
  std::vector<zqCSO*> texts = zqCollect(*page, zqTypeParagraph | zqTypeTable, zqTypeArtifact);
  const auto firstLabel = std::stable_partition(texts.begin(), texts.end(),
                                                [&](const zqCSO* text) { return !MayBeLabel(sheet, *text); });
  const std::vector<zqCSO*> told(texts.begin(), firstLabel), labels(firstLabel, texts.end());
  for (zqCSO* caption : told) {
    if (!IsCaption(*caption)) continue;
    for (const bool above : {true, false}) {
      const zqRect room = RoomBeside(caption->m_visRect, above, sheet, told);
      if (kLowest * int64_t{room.Height()} < sheet.Height()) continue;
      std::vector<zqCSO*> inRoom;
      OneDSet rows;
      for (zqCSO* label : labels) {
        if (!room.Contains(label->m_visRect, 100)) continue;
        inRoom.push_back(label);
        rows += label->m_visRect.YProj();
      }
      // The lines of a program or a poem stand close to each other.
      if (2 * int64_t{rows.SumLength()} > room.Height()) continue;
      return MakeFigure(*scan, *caption, inRoom, room);
    }
  }
  return true;
}
