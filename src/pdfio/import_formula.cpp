// Word processors set each formula as a form of its own, down to the single letter in a sentence.

#include <algorithm>
#include <cmath>
#include <cwctype>
#include <string_view>

#include "host/atoms.h"
#include "host/content_walk.h"
#include "host/frame.h"
#include "host/made.h"
#include "host/object_read.h"
#include "model/text_run.h"
#include "pdfio/formula_text.h"
#include "pdfio/pdf_data.h"
#include "run/quor_utils.h"

namespace {

constexpr size_t kMostSigns = 300;

float Number(HostFixed value) { return static_cast<float>(value) / kHostFixedOne; }

/// Tall brackets are put together from pieces of a symbol font, of which the uppermost speaks for all. Empty
/// for all other characters.
std::wstring_view PieceOfBracket(wchar_t c) {
  constexpr wchar_t kFirst = 0xF0E6;
  constexpr std::wstring_view kPieces = L"(  [  {     \u222B\u222B  )  ]  }  ";
  constexpr wchar_t kAngle = 0xF0F1;  // which is whole
  if (c < kFirst || c == kAngle || c - kFirst >= static_cast<wchar_t>(kPieces.length())) return {};
  const std::wstring_view piece = kPieces.substr(static_cast<size_t>(c - kFirst), 1);
  return piece == L" " ? kSilentPiece : piece;
}

/// Whether a path is a line as a formula has it: the bar of a fraction, or a stroke beside a value.
bool MakeLine(HostElem path, zqFormulaSign& line) {
  constexpr float kFlat = 4;  // times as long as wide
  HostRect box{};
  HostElemGetBBox(path, &box);
  line.left = Number(box.left);
  line.right = Number(box.right);
  line.bottom = Number(box.bottom);
  line.top = Number(box.top);
  const float width = line.right - line.left, height = line.top - line.bottom;
  if (height > kFlat * width) line.text = L"|";
  return width > kFlat * height || height > kFlat * width;
}

}  // namespace

const std::wstring& zqPDFData::FormulaIn(ObxObj form) {
  const auto [known, isNew] = m_formulas.try_emplace(HostObjGetID(form));
  if (!isNew) return known->second;
  const ObxObj resources = HostDictGet(HostStreamGetDict(form), SL_Atoms::Resources_K);
  if (!hostIs(resources, kHostDict) || !hostIs(HostDictGet(resources, SL_Atoms::Font_K), kHostDict))
    return known->second;  // nothing but drawn
  std::vector<zqFormulaSign> signs;
  bool isFormula = true, hasText = false;
  const auto readText = [&](HostElem text) {
    for (int32_t run = 0; isFormula && run < HostTextElemGetNumRuns(text); ++run) {
      HostMatrix matrix{};
      HostTextElemGetMatrix(text, kHostByRun, run, &matrix);
      zqTextRun read(false);
      isFormula = matrix.a > 0 && matrix.b == 0 && matrix.d > 0 && GetTextScale(&read, text, run) &&
                  GetTextFont(&read, text, run);
      // A character's box reaches to the next one, which may stand behind others.
      HostTextState state{};
      HostTextElemGetTextState(text, kHostByRun, run, &state, sizeof state);
      const float spacing =
          (state.flags & kHostCharSpacing) != 0 ? Number(state.charSpacing) * Number(matrix.a) : 0;
      const int32_t first = HostTextElemGetCharOffset(text, run);
      const int32_t end = first + HostTextElemGetRunNumChars(text, run);
      for (int32_t i = first; isFormula && i < end; ++i) {
        isFormula = signs.size() < kMostSigns && GetTextBuffer(&read, text, i, i);
        zqFormulaSign sign;
        const std::wstring_view piece =
            read.m_unicode.length() == 1 ? PieceOfBracket(read.m_unicode[0]) : std::wstring_view();
        sign.text = piece;
        for (int32_t c = 0; piece.empty() && c < read.m_unicode.length(); ++c)
          if (std::iswspace(static_cast<wint_t>(read.m_unicode[c])) == 0) sign.text += read.m_unicode[c];
        if (sign.text.empty()) continue;
        HostQuad box{};
        HostTextElemGetBBox(text, kHostByChar, i, &box);
        sign.left = Number(box.bottomLeft.h);
        sign.right = Number(box.bottomRight.h) - spacing;
        sign.baseline = Number(matrix.v);
        sign.size = Number(matrix.d);
        sign.bottom = sign.baseline - sign.size / 5;
        sign.top = sign.baseline + sign.size * 7 / 10;
        if (!piece.empty()) {  // they touch each other
          sign.bottom -= sign.size / 4;
          sign.top += sign.size / 4;
        }
        signs.push_back(std::move(sign));
        hasText = true;
      }
    }
  };
  ForgetHandles();
  const bool isRead = HostGuarded([&] {
    const Made content(HostContentFromObj(form, resources));
    hostFindElement(content, [&](HostElem element, int32_t type) {
      if (type == kHostElemText) {
        readText(element);
      } else if (type == kHostElemPath) {
        zqFormulaSign line;
        isFormula = signs.size() < kMostSigns && MakeLine(element, line);
        signs.push_back(std::move(line));
      } else if (type != kHostElemContainer) {
        isFormula = false;
      }
      return !isFormula;
    });
  });
  ForgetHandles();
  if (isRead && isFormula && hasText) known->second = zqReadFormula(std::move(signs));
  return known->second;
}
