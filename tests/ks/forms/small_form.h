/*
 * Builds a page of form parts in memory at 600 units to the inch; the constructor places them
 * through two helpers, which hand a new object to the page first and then fill it in through the
 * reference they get back.
 */
#pragma once
#include "model/forms/form_cell.h"
#include "model/forms/form_page.h"

/// A letter page with a labelled fill-in line, a rule, a comb of three boxes, and the boxes Yes and No.
class SmallForm : public zqFormPage {
 public:
  explicit SmallForm(Spy spy = nullptr, void* data = nullptr) : zqFormPage(spy, data) {
    m_resolution = 600;
    SetRect({0, 6600, 0, 5100});
    Text(L"Größe:", 600, 1000);
    Line({1010, 1018, 950, 2500});
    Line({2000, 2008, 500, 4600});
    // The strokes meet at the corners, as both directions end at 1368 and 3148. Four uprights 120
    // apart leave three boxes between them.
    for (const int32_t y : {3000, 3140}) Line({y, y + 8, 1000, 1368});
    for (const int32_t x : {1000, 1120, 1240, 1360}) Line({3000, 3148, x, x + 8});
    for (const int32_t x : {1000, 2000}) {
      zqEnclosure& box = Adopt(std::make_unique<zqEnclosure>());
      box.SetRect({4000, 4080, x, x + 80});
      box.m_shape = zqBoxOval;
      Text(x == 1000 ? L"Yes" : L"No", x + 120, 4075);
    }
  }

 private:
  void Line(const zqRect& rect) {
    zqOrthLine& line = Adopt(std::make_unique<zqOrthLine>());
    line.SetRect(rect);
    line.m_id = static_cast<int32_t>(NumKids());
  }
  void Text(const wchar_t* words, int32_t left, int32_t baseline) {
    zqStaticText& text = Adopt(std::make_unique<zqStaticText>());
    SetStrings(text.m_wtext, text.m_text, words);
    text.m_size = 120;
    // The width is 50 units a character, so the strings must be set before this. A baseline at 600
    // gives a box from 528 to 620.
    text.SetRect({baseline - 72, baseline + 20, left, left + 50 * text.m_text.length()});
    text.SetBaseline(baseline);
  }
};
