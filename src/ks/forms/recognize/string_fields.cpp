#include "ks/forms/recognize/string_fields.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>

#include "ks/common/geometry.h"
#include "ks/forms/recognize/cell_content.h"
#include "ks/forms/recognize/text_marks.h"
#include "ks/forms/recognize/toggles.h"
#include "model/forms/form_iter.h"

namespace {

/// A cell's own text labels it only when no other cell has taken that text, so those cells come last.
enum Pass { kLinesAndTables, kBoxesBesideLabels, kBoxesWithLabels };

/// Whether a dotted line only leads the eye, from a text that asks for nothing here to the number of the
/// line.
bool IsLeader(zqRecFormField& rec, const zqFormCell& cell) {
  const zqOrthLine& line = *cell.m_lines[zqHeadingBottom];
  if (line.m_lineType != zqLineType::kDotted) return false;
  const int32_t size = rec.textSize, top = line.m_rect.top - size / 3;
  const auto texts = [&](int32_t left, int32_t right, const std::function<bool(const zqStaticText&)>& test) {
    const zqRect area(cell.m_rect.top, top, left, right);
    return std::ranges::any_of(rec.LinesAndTexts().Near(area), [&](const zqFormObject* object) {
      return object->IsOfType(zqFormStaticText) && RectsOverlap(object->m_rect, area) &&
             test(*static_cast<const zqStaticText*>(object));
    });
  };
  const auto goesOn = [&](const zqStaticText& text) {
    const int32_t right = text.m_rect.right;
    const zqRect behind(top, line.m_rect.bottom + size / 3, right, right + 2 * size);
    return std::ranges::any_of(rec.horzOrths.Near(behind), [&](const zqFormBand& other) {
      return other.line != &line && other.line->m_lineType == zqLineType::kDotted &&
             RectsOverlap(other.rect, behind);
    });
  };
  return texts(cell.m_rect.left - 2 * size, cell.m_rect.left + size / 8,
               [](const zqStaticText& text) { return !EndsWithColon(std::string(text.m_text)); }) &&
         texts(cell.m_rect.right - size / 8, cell.m_rect.right + 3 * size, [&](const zqStaticText& text) {
           return IsNumberLedTo(std::string(text.m_text), goesOn(text));
         });
}

/// Where the field of a cell lies. Much room makes it a field of several lines.
zqRect FieldArea(zqRecFormField& rec, const zqFormCell& cell, zqFormType& kind) {
  const int32_t highestLine = 2 * rec.page.m_resolution / 5;
  zqRect area = cell.IsEmpty() ? RoomForAmount(rec, cell) : cell.m_rect;
  // Under a label in the corner is room for a line, too.
  if (cell.m_fill == zqCellLabelTop || cell.m_fill == zqCellLabelTopLeft) area.top = cell.m_limits.bottom;
  if (cell.m_fill == zqCellLabelLeft) area.left = cell.m_limits.right;
  // The strokes at the ends of a line do not say how high one writes.
  if (cell.IsEmpty() && !cell.HasLine(zqHeadingTop))
    area.top = std::min(area.top, area.bottom - 3 * rec.textSize / 2);
  if (const zqFormCell* const number = cell.IsEmpty() ? LineNumberOf(cell) : nullptr;
      number != nullptr && area.Height() > highestLine) {
    // The amount of one line of the form, which other lines above it have left this room.
    kind = zqFormFillInSL;
    area.top = std::max(area.top, number->m_limits.top - rec.textSize / 2);
  } else if (area.Height() > 2 * highestLine) {
    kind = zqFormFillInML;
  } else if (area.Height() > highestLine && kind == zqFormFillInTbl) {
    const int32_t middle = area.Center().y;
    area.top = middle - highestLine / 2;
    area.bottom = middle + highestLine / 2;
  } else if (area.Height() > highestLine) {
    area.top = area.bottom - highestLine;
  }
  return area;
}

/// The old field of the cell, else a new one; null when none may be made.
zqFormField* CreateString(zqRecFormField& rec, zqFormCell& cell, zqFormType kind) {
  if (cell.IsFillInLine()) kind = zqFormFillInUL;
  if (zqFormField* old = LocateObject(rec, cell)) {
    if (kind == zqFormFillInUL && old->IsOfType(zqFormStrings)) old->m_type = kind;
    return old;
  }
  if (!rec.createFields) return nullptr;
  cell.m_owner = &SetFormField<zqStringField>(rec, kind, zqRecFill, cell.m_rect);
  cell.InsertAfter(*cell.m_owner);
  return cell.m_owner;
}

void GroupWithTextsIn(zqRecFormField& rec, zqFormField& field, const zqRect& area) {
  std::vector<zqFormObject*> texts = rec.LinesAndTexts().Near(area);
  std::erase_if(texts, [&](const zqFormObject* o) {
    return !o->IsOfType(zqFormStaticText) || !area.Contains(o->m_rect, 100);
  });
  std::ranges::sort(texts, [](const zqFormObject* a, const zqFormObject* b) { return a->Compare(*b) < 0; });
  for (zqFormObject* text : texts) AddLogicalGroup(field, *text);
}

/// The boxes to tick in a cell.
std::vector<zqFormObject*> TogglesIn(const zqFormCell& cell, const std::vector<zqFormObject*>& toggles) {
  std::vector<zqFormObject*> inside;
  std::ranges::copy_if(toggles, std::back_inserter(inside),
                       [&](const zqFormObject* toggle) { return cell.m_rect.Contains(toggle->m_rect, 100); });
  return inside;
}

/// Whether the words in a cell are a question that boxes beside them answer, or those before a line one that
/// boxes behind it do: "Do you sail?   [ ] Yes  [ ] No".
bool IsAnsweredByBoxes(zqRecFormField& rec, const zqFormCell& cell,
                       const std::vector<zqFormObject*>& toggles) {
  constexpr int32_t kBoxes = 2, kLongestNote = 4;  // as "(1)"
  const zqRect& r = cell.m_rect;
  const auto boxes = std::ranges::count_if(toggles, [&](const zqFormObject* toggle) {
    const zqPoint at = toggle->m_rect.Center();
    return (at.x > r.right || (at.x < r.left && !cell.IsEmpty())) && r.top < at.y && at.y < r.bottom;
  });
  const zqRect words(r.top, r.bottom, r.left - rec.textSize, r.right);
  return boxes >= kBoxes &&
         std::ranges::any_of(rec.LinesAndTexts().Near(words), [&](const zqFormObject* text) {
           if (!text->IsOfType(zqFormStaticText) || !RectsOverlap(text->m_rect, words)) return false;
           const std::wstring question(static_cast<const zqStaticText*>(text)->m_wtext);
           const size_t mark = question.rfind(L'?');
           return mark != question.npos && question.size() - mark <= kLongestNote;
         });
}

/// A cell with a box to tick is answered by that, unless a label of its own leaves room in front of the box:
/// "Name of the owner            [ ] as above".
void FillBesideToggle(zqRecFormField& rec, zqFormCell& cell, const zqFormObject& toggle) {
  const zqRect &c = cell.m_rect, &box = toggle.m_rect;
  zqRect room(c.top, c.bottom, c.left, box.left);
  const zqStaticText* label = nullptr;
  for (const zqFormObject* object : rec.LinesAndTexts().Near(room)) {
    if (!object->IsOfType(zqFormStaticText) || !c.Contains(object->m_rect, 90) ||
        object->m_rect.left > box.left)
      continue;
    if (label != nullptr) return;
    label = static_cast<const zqStaticText*>(object);
  }
  if (label == nullptr) return;
  const bool under = c.bottom - label->m_rect.bottom >= MinCellSize(rec);
  (under ? room.top : room.left) = under ? label->m_rect.bottom : label->m_rect.right;
  if (room.Width() < std::max(rec.Inch(1), c.Width() / 4) || !HasAnswerBehind(rec, box)) return;
  zqFormField* const field = CreateString(rec, cell, zqFormFillInSL);
  if (field == nullptr) return;
  room.right -= rec.Inch(16);
  field->SetRect(room);
  field->SetDescription(label->m_wtext);
}

/// The labels that share the top of a cell, each over its own part of the room; fewer than two when there is
/// only one question.
std::vector<zqFormObject*> LabelsAbove(zqRecFormField& rec, const zqFormCell& cell) {
  std::vector<zqFormObject*> texts = rec.LinesAndTexts().Near(cell.m_rect);
  std::erase_if(texts, [&](const zqFormObject* o) {
    return !o->IsOfType(zqFormStaticText) || !cell.m_rect.Contains(o->m_rect, 80);
  });
  std::ranges::sort(texts, {}, [](const zqFormObject* text) { return text->m_rect.left; });
  const auto joins = [&](const zqFormObject* a, const zqFormObject* b) {
    return std::abs(a->m_rect.bottom - b->m_rect.bottom) > rec.textSize / 2 ||
           b->m_rect.left - a->m_rect.right < 2 * rec.textSize;
  };
  return std::ranges::adjacent_find(texts, joins) == texts.end() ? texts : std::vector<zqFormObject*>();
}

void FillUnderEach(zqRecFormField& rec, zqFormCell& cell, const zqRect& room,
                   const std::vector<zqFormObject*>& labels) {
  for (size_t i = 0; i < labels.size(); ++i) {
    const zqRect share(room.top, room.bottom, i == 0 ? room.left : labels[i]->m_rect.left,
                       i + 1 < labels.size() ? labels[i + 1]->m_rect.left - rec.textSize / 2 : room.right);
    zqFormField* field = rec.matchFields ? LocateObject(rec, share, true) : nullptr;
    if (field == nullptr && rec.createFields)
      field = &SetFormField<zqStringField>(rec, zqFormFillInSL, zqRecFill, share);
    if (field == nullptr) continue;
    if (cell.m_owner == nullptr) cell.m_owner = field;
    field->SetDescription(static_cast<zqStaticText*>(labels[i])->m_wtext);
    AddLogicalGroup(*field, *labels[i]);
  }
}

void FillCell(zqRecFormField& rec, zqFormCell& cell, Pass pass) {
  zqTmpStr<wchar_t> label;
  zqFormType kind = GetStringType(rec, cell, label);
  if (kind == zqFormNone ||
      (kind == zqFormFillInSL && pass != (cell.IsEmpty() ? kBoxesBesideLabels : kBoxesWithLabels)))
    return;
  if (kind == zqFormFillInUL && (!cell.HasLine(zqHeadingBottom) || IsLeader(rec, cell))) return;
  const zqRect area = FieldArea(rec, cell, kind);
  if (!cell.IsEmpty() && area.Width() < rec.Inch(8)) return;
  // Between double lines, and in the signs of a program, is no room for a character.
  if (kind != zqFormFillInUL && std::min(area.Width(), area.Height()) < MinCellSize(rec)) return;

  if (cell.m_fill == zqCellLabelTop) {
    if (const std::vector<zqFormObject*> labels = LabelsAbove(rec, cell); labels.size() > 1)
      return FillUnderEach(rec, cell, area, labels);
  }

  zqFormField* const field = CreateString(rec, cell, kind);
  if (field == nullptr) return;
  field->SetRect(area);
  if (!rec.matchFields) return;
  AddLogicalGroup(*field, cell);
  field->SetDescription(label);
  if (kind == zqFormFillInSL && !cell.IsEmpty() && label.length() > 0)
    GroupWithTextsIn(rec, *field, cell.m_rect);
}

std::vector<zqStringField*> LineFieldsByHeight(const zqRecFormField& rec) {
  std::vector<zqStringField*> fields = zqFormObjects<zqStringField>(rec.page, zqFormStrings);
  std::erase_if(fields, [](const zqStringField* field) { return !field->m_underline; });
  std::ranges::stable_sort(fields, {}, [](const zqStringField* field) { return field->m_rect.Height(); });
  return fields;
}

/// The height up to which a field is far too low for this page. Where the heights scatter so much that none
/// could be, there is no limit.
int32_t CrampedHeight(const zqRecFormField& rec, const std::vector<zqStringField*>& fields) {
  double count = 0, sum = 0, squares = 0;
  for (const zqStringField* field : fields) {
    const int32_t height = field->m_rect.Height();
    if (height >= 3 * (rec.textSize + rec.textDev) / 2) continue;
    ++count;
    sum += height;
    squares += static_cast<double>(height) * height;
  }
  const double mean = count > 0 ? sum / count : 0;
  const double deviation =
      count > 1 ? std::sqrt(std::max(squares - count * mean * mean, 0.0) / (count - 1)) : 0;
  const int32_t limit = zqClampCoord(mean - 3 * deviation + 0.5);
  return limit < 0 ? INT32_MAX : limit;
}

}  // namespace

void CreateStrings(zqRecFormField& rec) {
  for (zqFormCell* cell : zqFormObjects<zqFormCell>(rec.page, zqFormFormCell))
    cell->SetTempBool(false, kServesAsLabel);
  const std::vector<zqFormObject*> toggles = zqFormObjects(rec.page, zqFormToggles);
  for (const Pass pass : {kLinesAndTables, kBoxesBesideLabels, kBoxesWithLabels}) {
    for (zqFormCell* cell : zqFormObjects<zqFormCell>(rec.page, zqFormFormCell)) {
      if (cell->m_owner != nullptr || FieldGroupOf(*cell) != nullptr ||
          (pass == kBoxesWithLabels && cell->TempBool(kServesAsLabel)))
        continue;
      const std::vector<zqFormObject*> own = TogglesIn(*cell, toggles);
      if (own.empty() && !IsAnsweredByBoxes(rec, *cell, toggles)) FillCell(rec, *cell, pass);
      if (own.size() == 1 && pass == kBoxesWithLabels) FillBesideToggle(rec, *cell, *own.front());
    }
  }
}

/// Whether the text under a line opens what follows: it is larger than a caption, or has its own place to
/// fill in.
bool OpensNextPart(const zqRecFormField& rec, const zqStaticText& text, const zqFormField& line,
                   const zqFormIndex& places) {
  const zqRect& r = text.m_rect;
  if (r.Center().y < line.m_rect.bottom) return false;
  const zqRect under(r.bottom, r.bottom + rec.textSize, r.left, r.right);
  return rec.TextSize(text) > rec.textSize ||
         std::ranges::any_of(places.Near(under), [&](const zqFormObject* place) {
           return place != &line && !line.HasSibling(*place) && RectsOverlap(place->m_rect, under);
         });
}

/// Whether what stands under a line is the foot of the page, as "Form 17 (2024)" and "Page 2" are.
bool HasFootUnder(const zqRecFormField& rec, const zqFormGroup& group, const zqOrthLine& line,
                  const zqRect& printed) {
  const std::vector<zqStaticText*> texts = zqFormObjects<zqStaticText>(group, zqFormStaticText);
  return !texts.empty() && std::ranges::all_of(texts, [&](const zqStaticText* text) {
    return text->m_rect.Center().y > line.m_rect.bottom &&
           text->m_rect.bottom >= printed.bottom - rec.textSize / 2 &&
           std::string(text->m_text).find_first_of("0123456789") != std::string::npos;
  });
}

void FilterFalseFields(zqRecFormField& rec) {
  zqRect printed;
  for (const zqFormObject* mark : zqFormObjects(rec.page, zqFormMarks)) printed.Enclose(mark->m_rect);
  const int32_t margin = printed.Width() / 10;
  const auto isAcross = [&](const zqRect& r) {
    return r.left <= printed.left + margin && r.right >= printed.right - margin;
  };
  for (zqFormCell* cell : zqFormObjects<zqFormCell>(rec.page, zqFormFormCell)) {
    const zqOrthLine* const line = cell->m_lines[zqHeadingBottom];
    zqFormGroup* const group = cell->IsFillInLine() && isAcross(line->m_rect) ? FieldGroupOf(*cell) : nullptr;
    if (group != nullptr && HasFootUnder(rec, *group, *line, printed)) Discard(rec, *group);
  }
  const zqFormIndex cells(rec, zqFormFormCell);
  const auto isSeparator = [&](const zqStringField* field) {
    const zqRect& r = field->m_rect;
    if (field->m_multiLine || !isAcross(r)) return false;
    const zqFormNode* const own = field->SibNodeOfType(zqFormFormCell);
    return std::ranges::none_of(cells.Near(r), [&](const zqFormObject* cell) {
      return cell != own && RectsOverlap(cell->m_rect, r);
    });
  };
  std::vector<zqStringField*> fields = LineFieldsByHeight(rec);
  const int32_t cramped = CrampedHeight(rec, fields);
  std::erase_if(fields, std::not_fn(isSeparator));
  const zqFormIndex places(rec, zqFormFields | zqFormFormCell);
  for (zqStringField* field : fields) {
    const bool gone = !rec.page.HasDesc(*field, zqFormNode::kAnyDepth);
    if (gone) continue;
    const auto* const label = static_cast<const zqStaticText*>(field->SibNodeOfType(zqFormStaticText));
    if (label != nullptr && field->m_rect.Height() > cramped && !OpensNextPart(rec, *label, *field, places))
      continue;
    zqFormObject* const group = FieldGroupOf(*field);
    Discard(rec, group != nullptr ? *group : *field);
  }
}

void FixStringBorders(zqRecFormField& rec) {
  for (zqStringField* field : zqFormObjects<zqStringField>(rec.page, zqFormStrings & ~zqFormCombs)) {
    if (!field->m_permitted || field->m_underline) continue;
    zqRect& r = field->m_rect;
    const int32_t inset =
        std::min((field->IsOfType(zqFormFillInML) ? r.Width() : r.Height()) / 32, rec.Inch(64));
    r = {r.top + inset, r.bottom, r.left + inset, r.right - inset};
  }
  // None stays higher than the lowest quarter of them.
  std::vector<zqStringField*> onLines = LineFieldsByHeight(rec);
  std::erase_if(onLines, [](const zqStringField* field) { return !field->m_permitted; });
  const size_t low = std::max<size_t>((onLines.size() + 2) / 4, 1);
  for (size_t i = low; i < onLines.size(); ++i)
    onLines[i]->m_rect.top = onLines[i]->m_rect.bottom - onLines[low - 1]->m_rect.Height();
}
