#pragma once
#include "headless/content/content.h"

// Some programs draw a whole page as one form, for instance to put a cover sheet before a paper, or to put
// several pages side by side on a sheet that is to be folded. Such a form is read as if its content stood on
// the page, and so are the forms in it that hold its text. Whoever else draws them still has the forms.

namespace headless {

/// Whether the form may be taken apart: nothing refers to it as a whole, and its content looks the same
/// outside it. The state is the one in force where it is drawn.
bool canBeOpened(QPDFObjectHandle page, QPDFObjectHandle form, const GraphicsState&);

/// Where the form is drawn.
Box placeOf(QPDFObjectHandle form, const Matrix& ctm);
/// Whether what is drawn there covers most of the page, or reaches from edge to edge as a page on a sheet
/// does.
bool fillsPage(QPDFObjectHandle page, const Box& place);

/// How much there is on a page, or in a form.
struct Amount {
  std::size_t letters = 0, shapes = 0;
  /// Whether it is there to be read. A drawing has few words, and many strokes round them.
  bool isText() const;
};
Amount amountOf(const HostContentRec&);

/// A form that could be the page, as it was read, and where its element stands.
struct PageForm {
  Ref<HostContentRec> owner;
  std::size_t index;
  Ref<HostContentRec> content;
  std::size_t letters;
  Box place;
  bool fillsPage;  ///< or is in a form that does
};
/// Puts the forms' content in their places. A page that says far more by itself has them as a background or a
/// stamp, and they stay whole. Smaller ones are pages on a sheet when they have one size and the sheet says
/// next to nothing by itself. The forms stand in the order of the page.
void openForms(HostContentRec& page, const std::vector<PageForm>&);

}  // namespace headless
