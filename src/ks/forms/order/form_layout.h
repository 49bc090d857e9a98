#pragma once
#include <span>
#include <vector>

#include "foundation/placed.h"
#include "model/forms/form_line.h"
#include "model/forms/form_page.h"

/// A ruling line or a white space.
struct zqFormBand {
  zqRect rect;
  int32_t position = 0;        ///< of its middle, across its direction
  zqOrthLine* line = nullptr;  ///< only among the ruling lines
};

/// Parallel bands, from the top or from the left.
class zqFormBands {
 public:
  explicit zqFormBands(bool horizontal) : m_horizontal(horizontal) {}

  /// Behind those at the same position.
  void Add(const zqRect& rect, zqOrthLine* line = nullptr);
  void Clear() { *this = zqFormBands(m_horizontal); }
  bool IsEmpty() const { return m_bands.empty(); }
  auto begin() const { return m_bands.begin(); }
  auto end() const { return m_bands.end(); }
  /// All that may touch the area, and some more.
  std::span<const zqFormBand> Near(const zqRect& area) const;

 private:
  bool m_horizontal;
  int32_t m_thickest = 0;
  std::vector<zqFormBand> m_bands;
};

/// The layout of a form page: what can stand between two of its objects, and how large its text is. The
/// recogniser's first stages fill it, and all others read it. Ordering also works while it is empty.
struct zqOrderFormField {
  explicit zqOrderFormField(zqFormPage& page) : page(page) {}

  /// An inch divided by so much, in the page's units.
  int32_t Inch(int32_t part) const { return page.m_resolution / part; }
  /// The size of the page's smaller text: the mean less its deviation. A few huge letters must not make
  /// nothing of it.
  int32_t TextSpread() const { return textDev < textSize ? textSize - textDev : textSize / 2; }
  int32_t TextSize(const zqStaticText& text) const { return (text.m_size * page.m_resolution + 360) / 720; }

  zqFormPage& page;
  std::vector<zqStaticText*> texts;                 ///< in the order in which they were gathered
  zqFormBands horzOrths{true}, vertOrths{false};    ///< the ruling lines
  zqFormBands horzLines{true}, vertLines{false};    ///< those that meet no other
  zqFormBands horzSpaces{true}, vertSpaces{false};  ///< long empty bands
  int32_t textSize = 0;                             ///< the mean over all characters
  int32_t textDev = 0;
};

/// Empties the lists.
void ClearLists(zqOrderFormField& layout);
// In this order.
void CreateTextLists(zqOrderFormField& layout);
void CreateOrthsLists(zqOrderFormField& layout);  ///< also records the crossings on each line
void CreateLinesLists(zqOrderFormField& layout);
void CreateSpaceLists(zqOrderFormField& layout);

/// The objects of some kinds by their places, for one stage that neither resizes nor destroys them.
class zqFormIndex {
 public:
  zqFormIndex(const zqOrderFormField& layout, uint32_t kinds);

  /// All that may touch the area, in the order that the page had. A text counts down to a size below its
  /// baseline.
  std::vector<zqFormObject*> Near(const zqRect& area) const { return m_objects.Near(area); }

 private:
  zqPlaced<zqFormObject*> m_objects;
};
