#include "ks/forms/recognize/gather_form_data.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <map>
#include <optional>
#include <unordered_set>

#include "engine/spied.h"
#include "foundation/outline.h"
#include "foundation/path.h"
#include "foundation/placed.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/forms/order/form_layout.h"
#include "ks/forms/recognize/text_marks.h"
#include "model/annot.h"
#include "model/forms/form_iter.h"
#include "model/graphic.h"
#include "model/struct_data_records.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/keeper_names.h"
#include "run/session.h"

namespace {

enum FormFieldIO : int32_t { kLoadFile = 1, kSaveFile = 2 };

std::optional<zqFormColor> ColorOf(const zqColor& color) {
  zqFormColor rgb;
  return color.GetRGB(rgb.red, rgb.green, rgb.blue) ? std::optional(rgb) : std::nullopt;
}

/// Of the first run; text that is not painted counts as black.
zqFormColor InkOf(const zqTextLine& piece) {
  constexpr zqFormColor kBlack{0, 0, 0};
  const zqCSO* const run = piece.FirstDescendentOfType(zqTypeTextRun);
  return run == nullptr ? kBlack
                        : ColorOf(run->m_fillColor).value_or(ColorOf(run->m_strokeColor).value_or(kBlack));
}

int32_t RoundedSize(double value) { return std::clamp<int32_t>(zqClampCoord(value + 0.5), 0, INT16_MAX); }

// --- Drawn boxes

/// A rectangle, or four like strokes from point to point of the compass: straight for a diamond, bent for an
/// oval.
zqBoxShape ShapeOf(const zqGraphic& graphic) {
  std::vector<zqPathOperation> steps = zqOperationsOf(graphic.m_data);
  const bool closed = !steps.empty() && steps.back().code == zqPathClose;
  if (closed) steps.pop_back();
  if (steps.size() == 1 && steps[0].code == zqPathRect) return zqBoxSquare;
  if (steps.size() < 4 || steps.size() > 5 || steps[0].code != zqPathMove) return zqBoxNone;
  const int32_t code = steps[1].code;
  const zqPoint start = steps[0].End(), second = steps[1].End(), opposite = steps[2].End(),
                fourth = steps[3].End();
  const bool compass =
      (start.x == opposite.x && second.y == fourth.y) || (start.y == opposite.y && second.x == fourth.x);
  if (!compass || steps[2].code != code || steps[3].code != code) return zqBoxNone;
  if (steps.size() == 4) return closed && code == zqPathLine ? zqBoxDiamond : zqBoxNone;
  const auto isShortCurve = [](int32_t c) { return c == zqPathCurveFromHere || c == zqPathCurveToEnd; };
  const zqPathOperation& last = steps[4];
  if (code == zqPathLine) return last.code == code && last.End() == start ? zqBoxDiamond : zqBoxNone;
  return (code == zqPathCurve && last.code == code) || (isShortCurve(code) && isShortCurve(last.code))
             ? zqBoxOval
             : zqBoxNone;
}

bool HasSizeOfCheckBox(zqCSO& graphic) {
  constexpr uint64_t kLargest = 150 * 150;  // a quarter inch square
  const int64_t wide = graphic.Inline(), high = graphic.Block();
  return 2 * wide <= 3 * high && 2 * high <= 5 * wide && graphic.m_visRect.Area() <= kLargest;
}

// --- Ruling lines

/// The lines of a page, so that none is taken twice: what is drawn along another one, or on a typed one, is a
/// part of it.
class KnownLines {
 public:
  void Add(const zqRect& rect, bool horizontal) { m_lines.Add({rect, horizontal}, rect); }
  /// Whether another line touches this one along most of its length.
  bool Have(const zqRect& rect, bool horizontal) const {
    constexpr int32_t kAlong = 80;    // percent
    constexpr int32_t kTouching = 4;  // units
    const zqRect near = Inflated(rect, horizontal ? 0 : kTouching, horizontal ? kTouching : 0);
    return m_lines.Any(near, [&](const Line& line) {
      return line.horizontal == horizontal && RectsOverlap(near, line.rect) &&
             100 * int64_t{OverlapAlong(near, line.rect, horizontal)} >=
                 kAlong * int64_t{LengthAlong(near, horizontal)};
    });
  }

 private:
  struct Line {
    zqRect rect;
    bool horizontal;
  };
  zqPlaced<Line> m_lines;
};

// --- Fields

struct OldField {
  std::unique_ptr<zqFormField> field;
  zqRecType naming;
  zqFormType group = zqFormLogicGrp;  ///< for the widgets of one field
};

OldField FieldOf(const zqAnnot& widget) {
  const auto text = [](zqFormType kind, int32_t length) {
    auto field = std::make_unique<zqStringField>(kind);
    field->m_maxLength = zqClampCoord(std::abs(int64_t{length}));
    return field;
  };
  switch (widget.m_kind) {
    case zqAnnotTextField:
      if (widget.m_maxLength == zqAnnot::kMultiLine) return {text(zqFormFillInML, 0), zqRecFill};
      if (widget.m_maxLength < 0) return {text(zqFormOpenComb, widget.m_maxLength), zqRecComb};
      return {text(zqFormFillInSL, widget.m_maxLength), zqRecFill};
    case zqAnnotSignature:
      return {text(zqFormDigSig, widget.m_maxLength), zqRecSig};
    case zqAnnotCheckBox:
      return {std::make_unique<zqToggleField>(widget.m_fieldGroup != 0 ? zqFormTogGrpBtn : zqFormToggleBtn),
              zqRecToggle, zqFormToggleGrp};
    case zqAnnotRadioButton:
      return {std::make_unique<zqToggleField>(zqFormRadioBtn1), zqRecToggle, zqFormRadioGrp1};
    case zqAnnotListBox:
      return {std::make_unique<zqGenField>(zqFormListBox), zqRecList};
    case zqAnnotComboBox:
      return {std::make_unique<zqGenField>(zqFormComboBox), zqRecCombo};
    default:
      return {std::make_unique<zqGenField>(zqFormGenField), zqRecOther};
  }
}

/// A form object as the trace of a run takes it.
struct SpiedForm final : zqDblListNode, zqSpied {
  explicit SpiedForm(const zqFormObject& object) : object(object) {}
  void GetInfo(zqTmpStr<char>& text, uint32_t mask) override { object.GetInfo(text, mask); }

  const zqFormObject& object;
};

}  // namespace

zqGatherFormData::zqGatherFormData(uint32_t on, uint32_t except) : zqKS(on, except) {
  m_changes[zqModifyChanged] = zqTypeTextRun;
  m_changes[zqModifyContainer] = zqTypePage;
}

bool zqGatherFormData::IsWanted(const zqKS& source) {
  int32_t printFields = 0;
  source.GetParameter("Find Print Field Annots", printFields);
  return source.RecognitionMode() == zqModeFindFields || source.RecognitionMode() == zqModeOrderFields ||
         printFields == 1;
}

bool zqGatherFormData::MySpyProc(zqFormObject* object, void* source) {
  SpiedForm spied(*object);
  return static_cast<zqGatherFormData*>(source)->CallSpy(&spied);
}

std::string zqGatherFormData::FormFileName() const {
  if (m_session == nullptr || m_session->m_doc.m_folder.length() == 0 ||
      m_session->m_doc.m_fileName.length() == 0)
    return {};
  const std::string name(m_session->m_doc.m_fileName);
  return zqJoinPath(std::string(m_session->m_doc.m_folder), name.substr(0, name.size() - 3) + "ffo");
}

bool zqGatherFormData::Process(zqCSO* page) {
  if (!IsWanted(*this)) return true;
  m_formPage = new zqFormPage(&MySpyProc, this);
  if (!SetGlobalKeeper(zqKeeperPage, kFormObjectsKeeper, m_formPage, zqOwned))
    return SetError(zqStatusNoMemory);
  int32_t io = 0;
  GetParameter("Form Field IO", io);
  const std::string file = FormFileName();
  if (io != 0 && file.empty()) return SetError(zqStatusNoObject);
  if (io == kLoadFile) return m_formPage->Load(file.c_str()) && m_formPage->IsPlausible();

  m_formPage->SetRect(page->m_visRect);
  m_formPage->m_resolution = zqUnitsPerInch;
  zqFormObject::SetStrings(m_formPage->m_wpageName, m_formPage->m_pageName, L"<internal>");
  GetTextLines(*page);
  GetLines(*page);
  GetAnnots(*page);
  return io != kSaveFile || m_formPage->Save(file.c_str());
}

zqOrthLine& zqGatherFormData::AddLine(const zqRect& rect, zqLineType type, zqFormColor color) {
  zqOrthLine& line = m_formPage->Adopt(std::make_unique<zqOrthLine>());
  line.SetRect(rect);
  line.m_id = ++m_lineCount;
  line.m_lineType = type;
  line.m_color = color;
  return line;
}

void zqGatherFormData::AddEnclosure(const zqRect& rect, zqBoxShape shape, int32_t thickness,
                                    zqFormColor color) {
  zqEnclosure& box = m_formPage->Adopt(std::make_unique<zqEnclosure>());
  box.SetRect(rect);
  box.m_shape = shape;
  box.m_thickness = thickness;
  box.m_color = color;
}

// --- What is typed

void zqGatherFormData::GetTextLines(zqCSO& page) {
  std::vector<zqOrthLine*> typed;
  for (zqCSO* line : zqCollect(page, zqTypeTextLine)) {
    if (line->Orientation(false) == zqOrientOther || line->Orientation(false) == zqOrientMixed) continue;
    for (const auto& [piece, mark] : ExtractAsciiArt(static_cast<zqTextLine&>(*line))) {
      zqFontData font;
      if (!RectsOverlap(piece->m_visRect, page.m_visRect) || !piece->GetDominantFont(&font)) continue;
      if (mark.kind == zqFormStaticText) CreateText(*piece, font);
      if (mark.kind == zqFormOrthLine) CreateLine(*piece, mark.line, typed);
      if (mark.kind == zqFormEnclosure) CreateEnclosure(*piece, mark.shape);
    }
  }
}

void zqGatherFormData::CreateText(zqTextLine& piece, const zqFontData& font) {
  constexpr uint32_t kStyleFlags = 0x7006F;  // pitch, serifs, script, italics, capitals and weight
  zqStaticText& text = m_formPage->Adopt(std::make_unique<zqStaticText>());
  text.m_source = piece.m_serial;
  text.m_color = InkOf(piece);
  text.m_style = font.flags & kStyleFlags;
  text.m_size = RoundedSize(font.vSize * 10.0);
  text.m_hscale = font.vSize != 0 ? RoundedSize(100.0 * font.hSize / font.vSize) : 100;
  text.SetRect(piece.m_visRect);
  // The baseline of turned text is no height on the page.
  const bool upright =
      piece.EffectiveWritingMode() == zqWriteLrTb || piece.EffectiveWritingMode() == zqWriteRlTb;
  text.SetBaseline(upright ? zqClampCoord(piece.BaseLine(true)) : piece.m_visRect.bottom);
  zqFormObject::SetStrings(text.m_wtext, text.m_text, Trimmed(WideTextOf(piece)));
}

void zqGatherFormData::CreateLine(zqTextLine& piece, zqLineType type, std::vector<zqOrthLine*>& typed) {
  // Two lines to write on may stand side by side with nothing between them, and the blanks behind one reach
  // up to the next word.
  std::vector<zqRect> parts;
  for (const zqTextRun* run : zqRunsOf(piece)) {
    if (run->m_contentChars == 0) continue;
    if (parts.empty() || run->m_visRect.left - parts.back().right > piece.m_visRect.Height())
      parts.emplace_back();
    parts.back().Enclose(run->m_visRect);
  }
  const zqFormColor color = InkOf(piece);
  const int32_t slack = m_formPage->m_resolution / 256;
  for (zqRect r : parts) {
    // One writes above underscores and dots, so their line is laid below them.
    if (type == zqLineType::kSolid || type == zqLineType::kDotted)
      r = {r.bottom, (5 * r.bottom - 2 * r.top + 1) / 3, r.left, r.right};
    const auto same = std::ranges::find_if(typed, [&](const zqOrthLine* line) {
      return RectsOverlap(line->m_rect, r) && std::abs(line->m_rect.top - r.top) <= slack &&
             std::abs(line->m_rect.bottom - r.bottom) <= slack && line->m_lineType == type &&
             line->m_color == color;
    });
    if (same != typed.end()) {
      (*same)->m_rect.Enclose(r);
    } else {
      typed.push_back(&AddLine(r, type, color));
    }
  }
}

void zqGatherFormData::CreateEnclosure(zqTextLine& piece, zqBoxShape shape) {
  int32_t thickness = (piece.m_visRect.Width() + 5) / 10;
  // Where the character's outline has been measured, that is known by its place on the page.
  if (zqList* measured = FindGlobalKeeperList(zqKeeperPage, kEncThicknessKeeper)) {
    const zqPoint at = piece.m_visRect.Center() - m_formPage->m_rect.TopLeft();
    const auto y = static_cast<uint32_t>(at.y), x = static_cast<uint32_t>(at.x);
    const zqListElement* const known = std::max(x, y) <= 0xFFFF ? measured->Find(y << 16 | x) : nullptr;
    if (known != nullptr) thickness = static_cast<int32_t>(reinterpret_cast<uintptr_t>(known->Private()));
  }
  AddEnclosure(piece.m_visRect, shape, thickness, InkOf(piece));
}

// --- What is drawn

void zqGatherFormData::GetLines(zqCSO& page) {
  KnownLines known;
  for (const zqFormObject* line : zqFormObjects(*m_formPage, zqFormOrthLine)) {
    // The characters stand above the room of their line.
    const zqRect& r = line->m_rect;
    known.Add({r.top - 2 * r.Height(), r.bottom, r.left, r.right}, true);
  }
  std::vector<const zqBeam*> beams;
  for (const zqBeam& beam : BeamsOf(PageBeams())) {
    const bool drawn = (beam.type & zqBeamVirtual) == 0 && (beam.type & zqBeamBlockSide) != zqBeamBlockSide;
    if (!beam.disabled && drawn && beam.horizontal != beam.vertical &&
        RectsOverlap(beam.rect, page.m_visRect))
      beams.push_back(&beam);
  }
  std::vector<const zqBeam*> byLength = beams;
  std::ranges::stable_sort(byLength, std::greater(),
                           [](const zqBeam* beam) { return LengthAlong(beam->rect, beam->horizontal); });
  std::unordered_set<const zqBeam*> parts;
  for (const zqBeam* beam : byLength) {
    if (known.Have(beam->rect, beam->horizontal)) {
      parts.insert(beam);
    } else {
      known.Add(beam->rect, beam->horizontal);
    }
  }

  const std::vector<zqCSO*> paths = zqCollectAll(page, zqAnyPath);
  const std::unordered_set<const zqCSO*> inTree(paths.begin(), paths.end());
  for (const zqBeam* beam : beams) {
    if (parts.contains(beam)) continue;
    const std::optional<zqFormColor> color =
        inTree.contains(beam->owner) ? ColorOf(beam->owner->m_strokeColor) : std::nullopt;
    zqRect rect = beam->rect;
    rect.ClipTo(page.m_visRect);
    AddLine(rect,
            beam->lineStyle == zqLineDotted   ? zqLineType::kDotted
            : beam->lineStyle == zqLineDashed ? zqLineType::kDashed
                                              : zqLineType::kSolid,
            color.value_or(zqFormColor()));
  }

  for (zqCSO* object : zqCollect(page, zqTypeGraphic | zqTypeRect | zqTypeParallelogram)) {
    const auto& graphic = static_cast<zqGraphic&>(*object);
    const std::optional<zqFormColor> color = ColorOf(graphic.m_strokeColor);
    const zqRect& r = graphic.m_visRect;
    if (!color || !RectsOverlap(r, page.m_visRect) || !HasSizeOfCheckBox(*object)) continue;
    const zqBoxShape shape = ShapeOf(graphic);
    const int32_t pen = RoundedSize(graphic.m_lineWidth);
    if (shape == zqBoxOval || shape == zqBoxDiamond) AddEnclosure(r, shape, pen, *color);
    if (shape != zqBoxSquare) continue;
    // A square may be part of a comb or a table, so it goes the way of all ruled boxes.
    const auto inward = [&](int32_t side) {
      return zqClampCoord(static_cast<double>(side) - graphic.m_lineWidth + 0.5);
    };
    const auto add = [&](const zqRect& side, bool horizontal) {
      if (!side.IsValid() || known.Have(side, horizontal)) return;
      AddLine(side, zqLineType::kSolid, *color);
    };
    add({r.top, r.top + pen, r.left, r.right}, true);
    add({inward(r.bottom), r.bottom, r.left, r.right}, true);
    add({r.top, r.bottom, r.left, r.left + pen}, false);
    add({r.top, r.bottom, inward(r.right), r.right}, false);
  }
}

// --- What can be filled in already

void zqGatherFormData::GetAnnots(zqCSO& page) {
  std::map<int32_t, zqFormGroup*> parents;
  for (zqCSO* object : zqCollect(page, zqTypeAnnot)) {
    const auto& widget = static_cast<zqAnnot&>(*object);
    if (!widget.IsWidget() || !RectsOverlap(widget.m_rect, page.m_visRect)) continue;
    OldField old = FieldOf(widget);
    SetFormName(*old.field, old.naming);
    old.field->SetDescription(widget.m_shortDesc->text);
    old.field->m_source = static_cast<uint32_t>(widget.m_objectNumber);
    old.field->m_id = NextFieldNumber();
    old.field->SetRect(widget.m_rect);
    zqFormGroup* home = m_formPage;
    if (widget.m_fieldGroup != 0) {
      zqFormGroup*& group = parents[widget.m_fieldGroup];
      if (group == nullptr) {
        group = &m_formPage->Adopt(std::make_unique<zqFormGroup>(old.group));
        group->m_id = NextFieldNumber();
      }
      group->m_rect.Enclose(widget.m_rect);
      home = group;
    }
    home->Adopt(std::move(old.field));
  }
}
