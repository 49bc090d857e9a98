// "Clean Up Objects": the elements of annotations, and the places of links.

#include <algorithm>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/list.h"
#include "foundation/placed.h"
#include "ks/cleanup/artifacts/page_artifacts.h"
#include "ks/cleanup/finish/clean_up_objects.h"
#include "ks/cleanup/finish/field_order.h"
#include "ks/cleanup/page_records.h"
#include "ks/common/directions.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/forms/naming/field_names.h"
#include "model/annot.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/keeper_names.h"

namespace {

const char* TagFor(const zqAnnot& annot) {
  return annot.IsWidget() ? "Form" : annot.m_kind == zqAnnotLink ? "Link" : "Annot";
}

// --- Fields

zqFieldKind KindOf(const zqAnnot& widget) {
  switch (widget.m_kind) {
    case zqAnnotCheckBox:
    case zqAnnotRadioButton:
      return zqFieldKind::kBox;
    case zqAnnotSignature:
      return zqFieldKind::kSignature;
    case zqAnnotPushButton:
      return zqFieldKind::kPushButton;
    default:
      return zqFieldKind::kText;
  }
}

/// Gives the elements of fields what the fields are called. A name that the form brings stays; where it is
/// but a number, as that of the row, it follows what the page calls the field. Returns what that is.
std::vector<zqFieldName> NameFields(zqCSO& page, const std::vector<zqContainer*>& fields) {
  std::vector<zqFieldToName> places;
  for (const zqContainer* field : fields) {
    const auto& widget = static_cast<const zqAnnot&>(*field->FirstKid(true));
    places.push_back({widget.m_visRect, KindOf(widget), widget.m_kind == zqAnnotRadioButton});
  }
  std::vector<zqFieldName> names = NamesOfFields(page, places, zqQuestions::kReadFirst);
  std::map<zqFieldKind, size_t> count;
  for (size_t i = 0; i < fields.size(); ++i) {
    const size_t number = ++count[places[i].kind];
    const std::wstring own(static_cast<const zqAnnot&>(*fields[i]->FirstKid(true)).m_shortDesc->text);
    std::wstring name = names[i].text;
    if (HasLetter(own) || (name.empty() && !own.empty()))
      name = own;
    else if (name.empty())
      name = KindAndNumber(places[i].kind, std::to_wstring(number));
    else if (!own.empty() && !name.ends_with(own))
      name += L' ' + own;
    fields[i]->SetDirectKey(zqKeyAlternateText, name.c_str(), true);
  }
  return names;
}

bool BeginsText(zqTextRun& run) {
  zqCSO* const paragraph = run.GetMy(zqTypeParagraph);
  if (paragraph == nullptr) return false;
  const std::vector<zqTextRun*> runs = zqRunsOf(*paragraph);
  return runs.size() > 1 && runs.front() == &run;
}

/// The boxes that are printed where a field can be ticked. The field tells by itself whether it is. One that
/// text begins with stays, as it may be the label of an item.
std::vector<zqTextRun*> FindPrintedBoxes(zqCSO& page, const std::vector<zqContainer*>& fields) {
  zqPlaced<zqRect> boxes;
  for (const zqContainer* field : fields) {
    const auto& widget = static_cast<const zqAnnot&>(*field->FirstKid(true));
    if (KindOf(widget) == zqFieldKind::kBox) boxes.Add(widget.m_visRect);
  }
  std::vector<zqTextRun*> found = zqRunsOf(page, zqTypeArtifact);
  std::erase_if(found, [&](zqTextRun* run) {
    const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*run));
    if (text.length() != 1 || IsLetter(text[0]) || IsPlainDigit(text[0]) || BeginsText(*run)) return true;
    return !boxes.Any(run->m_visRect, [&](const zqRect& box) {
      return 2 * box.CommonArea(run->m_visRect) > run->m_visRect.Area();
    });
  });
  return found;
}

/// A cell stays, though it may be empty then.
bool HidePrintedBoxes(zqCSO& page, const std::vector<zqTextRun*>& boxes) {
  zqArtifact* const artifact = boxes.empty() ? nullptr : zqLeadingArtifact(page, zqArtLayout);
  return std::ranges::all_of(boxes, [&](zqTextRun* box) {
    zqCSO* parent = box->Parent();
    if (artifact == nullptr || !artifact->Append(box)) return false;
    while (parent->NumKids(true) == 0 && !parent->IsOfType(zqTypePage | zqTypeTableCell)) {
      zqCSO* const empty = std::exchange(parent, parent->Parent());
      if (!zqCSO::Delete(empty, true)) return false;
    }
    return true;
  });
}

// --- Links. Some programs set all of them a little too high or too low, where they touch the wrong lines.

/// The lines that run across the page, or those that run down it, without what hangs below the baseline.
std::vector<zqRect> LinesToBaseline(zqCSO& page, bool across) {
  std::vector<zqRect> lines;
  for (zqTextLine* line : zqLinesOf(page)) {
    const zqOrientation turned = line->Orientation(false);
    if (across ? !IsLevel(turned) : !IsSideways(turned)) continue;
    zqRect rect = line->m_visRect;
    int32_t &low = across ? rect.top : rect.left, &high = across ? rect.bottom : rect.right;
    const int32_t baseline = zqClampCoord(line->BaseLine(false) + 0.5);
    if (low < baseline && baseline < high) (ReadsForwards(turned) ? high : low) = baseline;
    lines.push_back(rect);
  }
  return lines;
}

/// A link, and a line that it may come to cover.
struct Meeting {
  zqRect link, line;
};

double GetDeltaOverlap(const std::vector<Meeting>& meetings, int32_t delta, bool vertical) {
  double sum = 0;
  for (Meeting meeting : meetings) {
    meeting.link.Offset(vertical ? 0 : delta, vertical ? delta : 0);
    sum += static_cast<double>(meeting.link.CommonArea(meeting.line));
  }
  return sum;
}

void AdjustDeltaOverlap(const std::vector<Meeting>& meetings, int32_t& delta, int32_t step, double& best,
                        bool vertical) {
  const double back = GetDeltaOverlap(meetings, delta - step, vertical);
  const double ahead = GetDeltaOverlap(meetings, delta + step, vertical);
  if (std::max(back, ahead) <= best) return;
  delta += ahead > back ? step : -step;
  best = std::max(back, ahead);
}

/// By how much the links cover the lines best, found in steps that are halved.
int32_t BestShift(const std::vector<zqRect>& lines, const std::vector<zqRect*>& links, bool vertical) {
  constexpr int32_t kLeastFirstStep = 9;
  if (lines.empty()) return 0;
  int32_t lowest = INT32_MAX;
  zqPlaced<zqRect> places;
  for (const zqRect& line : lines) {
    lowest = std::min(lowest, LengthAcross(line, vertical));
    places.Add(line);
  }
  int32_t step = std::max(lowest / 6, kLeastFirstStep);

  std::vector<Meeting> meetings;
  for (const zqRect* link : links) {
    for (const zqRect& line : places.Near(Inflated(*link, 2 * step))) meetings.push_back({*link, line});
  }
  int32_t delta = 0;
  double best = GetDeltaOverlap(meetings, delta, vertical);
  for (; step > 0; step /= 2) AdjustDeltaOverlap(meetings, delta, step, best, vertical);
  return delta;
}

}  // namespace

bool zqCleanUpObjects::CleanUpAnnotations(zqCSO* page) {
  if (RecognitionMode() == zqModeTableCells) return true;
  // These two keep the empty containers that ask to stay.
  const bool tidy = RecognitionMode() != zqModePageByPage && RecognitionMode() != zqModeForm;
  std::vector<zqContainer*> fields;
  for (zqCSO* object : zqCollectAll(*page, zqTypeAnnot)) {
    auto& annot = static_cast<zqAnnot&>(*object);
    if (zqCSO* const artifact = annot.GetMy(zqTypeArtifact)) {
      // It stays on the page, without a tag.
      if (!zqCSO::Delete(&annot, true) || (tidy && !zqCSO::CleanUpTree(artifact, true, true))) return false;
    } else if (zqIsTagged(*annot.Parent(), TagFor(annot))) {
      continue;
    } else if (zqContainer* const element = WrapSurely(annot, TagFor(annot)); element == nullptr) {
      return false;
    } else if (annot.IsWidget()) {
      fields.push_back(element);
    }
  }
  if (RecognitionMode() == zqModeForm || fields.empty()) return true;
  // In the order of the page's annotations, which is that of the tab key.
  std::ranges::sort(fields, {}, [](const zqContainer* field) {
    return static_cast<const zqAnnot*>(field->FirstKid(true))->m_serial;
  });
  PlaceFields(*page, fields, NameFields(*page, fields));
  return HidePrintedBoxes(*page, FindPrintedBoxes(*page, fields));
}

bool zqCleanUpObjects::CleanUpLinkAnnots(zqCSO* page) {
  const zqList* const records = FindKeeperList(*this, zqKeeperPage, kLinkAnnotsKeeper);
  if (records == nullptr) return true;
  std::vector<zqRect*> links;
  for (const zqListElement* e = records->Head(); e != nullptr; e = e->Next()) {
    if (auto* const record = static_cast<zqAnnotData*>(e->Private())) links.push_back(&record->rect);
  }
  const int32_t dy = BestShift(LinesToBaseline(*page, true), links, true);
  const int32_t dx = BestShift(LinesToBaseline(*page, false), links, false);
  for (zqRect* link : links) link->Offset(dx, dy);
  return true;
}
