/*
 * Rates pairs of a page object and a master quark, so that the caller can link those that fit
 * best. The caller takes a lookup height and a template text from either side once, keeps them,
 * and hands the texts to MatchScore for each pair it tries. There type, orientation and writing
 * mode decide first, then size and place, and last the checks for text lines, paths or
 * annotations. Both sides follow the same rules for heights and texts, since the caller subtracts
 * and compares the results.
 */
#include "ks/structure/mirror/matching.h"

#include <array>
#include <bit>
#include <cmath>
#include <optional>

#include "ks/common/texts.h"
#include "model/annot.h"
#include "model/graphic.h"
#include "model/quark.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

constexpr uint32_t kAllAttributes = 0x3F;  // of which the upper four are a zqMatchType
constexpr int32_t kAttributeCount = 6;

// Halves go up on either side of zero: 2.5 gives 3, and -2.5 gives -2.
int32_t Rounded(float baseline) { return zqClampCoord(std::floor(double{baseline} + 0.5)); }

template <class Object>
std::string TemplateString(const Object& object) {
  zqTmpStr<char> text;
  if (object.m_type == zqTypeTextLine) object.GetTextString(text);
  std::string general;
  // Only the first digit of a run writes a "#", so "Page 9 of 12" and "Page 10 of 340" both become
  // "Page # of #".
  for (int32_t i = 0; i < text.length(); ++i) {
    if (!text.CharIsOfType(i, zqCharDigit)) {
      general += *(text + i);
    } else if (i == 0 || !text.CharIsOfType(i - 1, zqCharDigit)) {
      general += '#';
    }
  }
  return general;
}

bool OneHoldsTheOther(const std::string& a, const std::string& b) {
  return a.find(b) != a.npos || b.find(a) != b.npos;
}

/// They differ by less than this share of their mean.
bool Similar(double a, double b, int32_t percent) { return std::abs(a - b) * 200 < (a + b) * percent; }

// A bit for each attribute that agrees; no answer when the two cannot be compared.

std::optional<uint32_t> MatchLine(zqCSO& line, const std::string& text, const zqCSQ& quark,
                                  const std::string& quarkText, int32_t offsetX) {
  constexpr int64_t kSameOrigin = 17;
  // The first run stands for the whole line. Visibility and angles must agree, whereas another
  // size or origin only costs a point.
  const auto* const run = static_cast<const zqTextRun*>(line.FirstDescendentOfType(zqTypeTextRun));
  const auto* const model = static_cast<const zqTextRunQ*>(quark.FirstDescendentOfType(zqTypeTextRun, -1));
  if (run == nullptr || model == nullptr || run->IsVisible() != model->IsVisible() ||
      run->m_angle != model->m_angle || run->m_angleSum != model->m_angleSum)
    return std::nullopt;
  const zqMatchType texts = MatchText(text, quarkText);
  if (texts == zqTextsDiffer) return std::nullopt;
  const bool size =
      std::abs(run->m_hSize - model->m_hSize) < 1 && std::abs(run->m_vSize - model->m_vSize) < 1;
  const bool origin = std::abs(int64_t{run->m_baseline.x} - model->m_baseline.x - offsetX) <= kSameOrigin;
  // The match type leaves the two lowest bits free for these. Equal texts of the same size at
  // another origin give 0x3D, five points of six.
  return texts | uint32_t{size} | uint32_t{origin} << 1;
}

std::optional<uint32_t> MatchGraphic(zqGraphic& graphic, const zqGraphicQ& model) {
  constexpr float kSameWidth = 4;
  constexpr int32_t kSameAreaPercent = 10;
  if (graphic.m_filled != model.m_filled || graphic.m_stroked != model.m_stroked ||
      graphic.m_evenOdd != model.m_evenOdd)
    return std::nullopt;
  zqOutline shape;
  // The quark holds only path data, so its outline is worked out here to have an area to compare.
  shape.CalculateFromData(static_cast<int32_t>(model.m_data.size()), model.m_data.data(), model.m_filled,
                          model.m_lineWidth, model.m_evenOdd, model.m_buttCap);
  const bool width = std::abs(graphic.m_lineWidth - model.m_lineWidth) < kSameWidth;
  const bool style = graphic.m_dashStyle == model.m_dashStyle;
  const bool area = Similar(static_cast<double>(graphic.GetOutline(zqPathVisible)->Area()),
                            static_cast<double>(shape.Area()), kSameAreaPercent);
  // Full marks need all three. With one missing, a drawing gets at most two points of six.
  return width && style && area ? kAllAttributes
                                : uint32_t{width} | uint32_t{style} << 1 | uint32_t{area} << 2;
}

bool IsSameKind(const zqAnnot& annot, const zqAnnotQ& model) {
  const bool multiLine = annot.m_kind == zqAnnotTextField && annot.m_maxLength == zqAnnot::kMultiLine;
  // A model length of 0 fits any field of the kind. Otherwise the sign of the field's length is
  // ignored, and a multi-line field counts as 0 and so does not fit.
  return annot.m_hidden == model.m_hidden && annot.m_kind == model.m_kind &&
         (model.m_maxLength == 0 ||
          model.m_maxLength == (multiLine ? 0 : std::abs(int64_t{annot.m_maxLength})));
}

/// In per cent, in fifteen steps.
int32_t Closeness(int32_t own, int32_t model, int32_t offset) {
  constexpr int64_t kLevels = 15;
  const int64_t room = zqMatchReach - std::abs(int64_t{own} - model - offset);
  // Rounded up to the next step: less than 20 units off still gives 100, 30 off gives 93, and 299
  // off gives 6. So 0 means out of reach.
  return room > 0 ? static_cast<int32_t>(((kLevels * room - 1) / zqMatchReach + 1) * 100 / kLevels) : 0;
}

}  // namespace

int32_t GetLookup(zqCSO& object) {
  return object.m_type == zqTypeTextLine ? Rounded(static_cast<zqTextLine&>(object).BaseLine(false))
                                         : object.m_visRect.Center().y;
}

int32_t GetLookup(const zqCSQ& quark) {
  return quark.m_type == zqTypeTextLine ? Rounded(static_cast<const zqTextLineQ&>(quark).m_baseline)
                                        : quark.m_rect.Center().y;
}

std::string GetTemplateString(const zqCSO& object) { return TemplateString(object); }
std::string GetTemplateString(const zqCSQ& quark) { return TemplateString(quark); }

zqMatchType MatchText(const std::string& a, const std::string& b) {
  if (a == b) return zqTextsEqual;
  if (OneHoldsTheOther(a, b)) return zqTextContained;
  std::array letters{a, b};
  for (std::string& text : letters)
    std::erase_if(text, [](char c) { return IsOfCharClass(c, zqCharSpace | zqCharPunct); });
  // The empty string is found in every text, so a line of mere punctuation would otherwise seem
  // contained in any other.
  if (letters[0].empty() || letters[1].empty()) return zqTextsDiffer;
  if (letters[0] == letters[1]) return zqLettersEqual;
  return OneHoldsTheOther(letters[0], letters[1]) ? zqLettersContained : zqTextsDiffer;
}

int32_t MatchScore(zqCSO& object, const std::string& text, const zqCSQ& quark, const std::string& quarkText,
                   const zqPoint& offset) {
  constexpr int32_t kSimilarWidthPercent = 25, kSimilarHeightPercent = 50;
  // Equal types are also what makes the casts of the quark further down valid.
  if (object.m_type != quark.m_type || object.Orientation(false) != quark.m_orientation ||
      object.WritingMode() != quark.m_writingMode)
    return 0;

  const zqRect &a = object.m_visRect, &b = quark.m_rect;
  const int32_t sizes = 100 * (Similar(a.Width(), b.Width(), kSimilarWidthPercent) +
                               Similar(a.Height(), b.Height(), kSimilarHeightPercent));
  // Three places are rated, so a text of another length still scores when it keeps only one edge.
  const int32_t across = Closeness(a.left, b.left, offset.x) +
                         Closeness(a.Center().x, b.Center().x, offset.x) +
                         Closeness(a.right, b.right, offset.x);
  const int32_t down = Closeness(a.top, b.top, offset.y) + Closeness(a.Center().y, b.Center().y, offset.y) +
                       Closeness(a.bottom, b.bottom, offset.y);
  if (sizes == 0 || across == 0 || down == 0) return 0;

  // Objects without a check of their own keep all six points and are told apart by geometry alone.
  std::optional<uint32_t> attributes = kAllAttributes;
  if (object.IsOfType(zqTypeTextLine)) {
    attributes = MatchLine(object, text, quark, quarkText, offset.x);
  } else if (object.IsOfType(zqAnyPath)) {
    attributes = MatchGraphic(static_cast<zqGraphic&>(object), static_cast<const zqGraphicQ&>(quark));
  } else if (object.IsOfType(zqTypeAnnot) &&
             !IsSameKind(static_cast<zqAnnot&>(object), static_cast<const zqAnnotQ&>(quark))) {
    return 0;
  }
  // No answer rules the pair out, but an answer of 0 does not: a drawing may still match by its
  // geometry.
  if (!attributes) return 0;
  constexpr int32_t kFullGeometry = 8 * 100;  // two sizes and six places
  // Four points and a geometry of 779 give 33 + 49 = 82. Geometry is at least 112 here, which
  // gives 7, so a pair that gets this far never scores 0.
  return 50 * std::popcount(*attributes) / kAttributeCount +
         (50 * (sizes + across + down) + kFullGeometry / 2) / kFullGeometry;
}
