#include "ks/forms/recognize/multi_line.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>

#include "ks/common/geometry.h"
#include "ks/forms/recognize/labels.h"
#include "model/forms/form_iter.h"

namespace {

/// The field of a fill-in line, with what is grouped with it.
struct LineField {
  zqStringField* field;
  const zqFormCell* cell;
  zqStaticText* label;  ///< may be null

  const zqRect& Line() const { return cell->m_lines[zqHeadingBottom]->m_rect; }
};

std::vector<LineField> LineFields(const zqRecFormField& rec) {
  std::vector<LineField> found;
  for (zqStringField* field : zqFormObjects<zqStringField>(rec.page, zqFormStrings)) {
    const zqFormGroup* const group = field->m_underline ? FieldGroupOf(*field) : nullptr;
    const auto* const cell =
        group != nullptr ? static_cast<zqFormCell*>(group->FirstNodeOfType(zqFormFormCell)) : nullptr;
    if (cell != nullptr && cell->HasLine(zqHeadingBottom))
      found.push_back({field, cell, static_cast<zqStaticText*>(group->FirstNodeOfType(zqFormStaticText))});
  }
  return found;
}

// --- Captions under a line

bool HasCaptionBelow(const zqRecFormField& rec, const LineField& line) {
  constexpr int32_t kLeastDrop = 50, kMostDrop = 150;  // percent of its size
  if (line.label == nullptr || rec.TextSize(*line.label) == 0) return false;
  const int32_t drop =
      (line.label->m_baseline - line.Line().bottom) * 100 / rec.TextSize(*line.label);  // per cent
  return drop >= kLeastDrop && drop <= kMostDrop;
}

/// Gives each caption the line from its own left edge to the next caption.
void Split(zqRecFormField& rec, const LineField& line, std::vector<zqStaticText*> captions) {
  zqFormGroup& group = *FieldGroupOf(*line.field);
  const zqRect& room = line.cell->m_rect;
  captions.push_back(line.label);
  std::ranges::stable_sort(captions, {}, [](const zqStaticText* text) { return text->m_rect.left; });
  std::ranges::reverse(captions);
  int32_t right = room.right;
  for (zqStaticText* caption : captions) {
    const zqRect share(room.top, room.bottom, caption->m_rect.left, right);
    if (!share.IsValid() || share.Width() < rec.TextSpread()) continue;
    zqStringField* field = line.field;
    if (caption != line.label) {
      field = &SetFormField<zqStringField>(rec, zqFormFillInUL, zqRecFill, share);
      field->SetDescription(caption->m_wtext);
    }
    field->SetRect(share);
    right = share.left - rec.TextSpread() / 2;
    group.Prepend(*caption);
    group.Prepend(*field);
  }
}

// --- Stacked lines

/// Where a line has its label; a set of bits.
enum LabelSide : uint32_t { kRight = 0x1, kLeft = 0x2, kBelow = 0x4, kAbove = 0x8, kFromLabel = 0x10 };

/// A place where a block of lines may begin or go on. A line with its label at the left has two: the next
/// lines may begin under the line, or under the label.
struct Start {
  int32_t y, x;  ///< in coarse steps
  uint32_t label;
  LineField line;
  bool taken = false;
};

uint32_t SideOfLabel(const LineField& line) {
  if (line.label == nullptr) return 0;
  const zqPoint c = line.label->m_rect.Center();
  const zqRect& r = line.cell->m_rect;
  return (c.y < r.top ? kAbove : 0u) | (c.y > r.bottom ? kBelow : 0u) | (c.x < r.left ? kLeft : 0u) |
         (c.x > r.right ? kRight : 0u);
}

/// Places are compared in so many steps across the page, at most.
constexpr int32_t kSteps = 4096;
int32_t StepOf(int32_t pageExtent) { return pageExtent > kSteps ? pageExtent / kSteps + 1 : 1; }

std::vector<Start> FindStarts(const zqRecFormField& rec) {
  const int32_t dx = StepOf(rec.page.m_rect.Width()), dy = StepOf(rec.page.m_rect.Height());
  std::vector<Start> starts;
  for (const LineField& line : LineFields(rec)) {
    const uint32_t side = SideOfLabel(line);
    const bool diagonal = (side & (kAbove | kBelow)) != 0 && (side & (kLeft | kRight)) != 0;
    const int32_t y = line.Line().top / dy, x = line.Line().left / dx;
    if (diagonal || y < 0 || y >= kSteps || x < 0 || x >= kSteps) continue;
    starts.push_back({y, x, side, line});
    if (side == kLeft) starts.push_back({y, line.label->m_rect.left / dx, side | kFromLabel, line});
  }
  std::ranges::stable_sort(starts, {}, [](const Start& s) { return std::tuple(s.y, s.x, s.label); });
  return starts;
}

/// Whether a line has a caption of its own at its left, too far off to have become its label. What ends left
/// of the first line's label belongs to another column.
bool HasDistantCaption(zqRecFormField& rec, const LineField& line, const LineField& first) {
  const zqRect row = LabelArea(rec, *line.field, zqHeadingLeft);
  return std::ranges::any_of(rec.LinesAndTexts().Near(row), [&](const zqFormObject* text) {
    return IsFreeText(*text) && RectsOverlap(text->m_rect, row) &&
           (first.label == nullptr || text->m_rect.right >= first.label->m_rect.left);
  });
}

/// The text with which the row of a line begins; null without one.
const zqFormObject* HeadingOfRow(zqRecFormField& rec, const LineField& line) {
  const zqRect row = LabelArea(rec, *line.field, zqHeadingLeft);
  const zqFormObject* heading = nullptr;
  for (const zqFormObject* text : rec.LinesAndTexts().Near(row)) {
    if (text->IsOfType(zqFormStaticText) && RectsOverlap(text->m_rect, row) &&
        (heading == nullptr || text->m_rect.left < heading->m_rect.left))
      heading = text;
  }
  return heading;
}

/// Whether both are rows of a table: each has its own heading, below the other's.
bool AreRowsOfTable(zqRecFormField& rec, const LineField& a, const LineField& b) {
  const zqFormObject *one = HeadingOfRow(rec, a), *other = HeadingOfRow(rec, b);
  return one != nullptr && other != nullptr &&
         std::abs(one->m_rect.left - other->m_rect.left) <= rec.textSize;
}

/// The lines that carry on the first of these.
std::vector<Start*> FindContinuations(zqRecFormField& rec, std::span<Start> starts) {
  const int32_t closest = (rec.textSize + rec.textDev) / (2 * StepOf(rec.page.m_rect.Height())),
                farthest = 5 * closest;
  std::vector<Start*> block;
  const Start* last = &starts.front();
  int32_t pitch = 0;
  for (Start& next : starts.subspan(1)) {
    const int32_t down = next.y - last->y;
    if (next.taken || down < closest) continue;
    if (down > farthest) break;
    if ((pitch != 0 && std::abs(down - pitch) > rec.textSize / 16) ||
        std::abs(next.x - last->x) > rec.textSize / 8 || (next.label & ~kBelow) != 0 ||
        HasDistantCaption(rec, next.line, starts.front().line) ||
        AreRowsOfTable(rec, starts.front().line, next.line))
      continue;
    if (next.line.field->Parent()->NumKidsOfType(zqFormStrings) > 1) break;  // split by its captions
    block.push_back(&next);
    pitch = down;
    last = &next;
    if (next.label == kBelow) break;
  }
  return block;
}

void JoinBlock(zqRecFormField& rec, zqStringField& first, const std::vector<Start*>& others) {
  zqFormGroup& block = *FieldGroupOf(first);
  const std::wstring base(first.m_wdesc);
  int32_t count = 0;
  const auto number = [&](zqStringField& field) {
    field.SetDescription((base + L" [" + std::to_wstring(++count) + L"]").c_str());
    field.m_multiLine = true;
    block.m_rect.Enclose(field.m_rect);
  };
  number(first);
  for (Start* start : others) {
    start->taken = true;
    zqFormGroup& group = *FieldGroupOf(*start->line.field);
    number(*start->line.field);
    while (zqFormNode* kid = group.FirstNodeOfType(zqFormFormCell | zqFormStrings)) block.Append(*kid);
    if (!group.HasDescOfType(zqFormFields)) Discard(rec, group);
  }
}

}  // namespace

void SepMultiFields(zqRecFormField& rec) {
  if (!rec.createFields) return;
  std::multimap<int32_t, zqStaticText*> free;  // by baseline
  for (zqStaticText* text : rec.texts) {
    if (text->Parent() == &rec.page) free.emplace(text->m_baseline, text);
  }
  const int32_t size = rec.TextSpread();
  for (const LineField& line : LineFields(rec)) {
    if (!HasCaptionBelow(rec, line)) continue;
    const zqRect extent = Inflated(FieldGroupOf(*line.field)->m_rect, -size / 2, -size / 2);
    std::vector<zqStaticText*> captions;
    const int32_t baseline = line.label->m_baseline;
    for (auto text = free.lower_bound(baseline - size / 4);
         text != free.end() && text->first <= baseline + size / 4;) {
      const bool under = RectsOverlap(text->second->m_rect, extent);
      if (under) captions.push_back(text->second);
      text = under ? free.erase(text) : std::next(text);
    }
    if (!captions.empty()) Split(rec, line, std::move(captions));
  }
}

void GroupMultiFields(zqRecFormField& rec) {
  std::vector<Start> starts = FindStarts(rec);
  for (auto first = starts.begin(); first != starts.end(); ++first) {
    if (first->taken || (first->label & (kBelow | kRight)) != 0) continue;
    const std::vector<Start*> others = FindContinuations(rec, {first, starts.end()});
    if (!others.empty()) JoinBlock(rec, *first->line.field, others);
  }
}
