#pragma once
#include "ks/regions/region_page.h"

// Text that stands on a panel, within a border or beside a sign is no label of a drawing, though what is
// drawn there was taken for a figure.

/// Whether the figure is only the ground of a text, such as the bar of a heading and the tint below it: rules
/// and shapes alone, each with text on it or round all the others. The boxes of a diagram have labels, and
/// the bars of a chart none; so there is a sentence on boxes, or nothing else is drawn near. Other shapes
/// that touch, with a text on each, are a drawing too.
bool IsPanel(zqRegionPage& page, const zqGraphicElem& figure);
/// Whether the figure is the border of a notice: drawn round its text with some room between, or a band of
/// ornaments above or below it that is longer.
bool IsBorder(zqRegionPage& page, const zqGraphicElem& figure);
/// Marks text beside signs as moved into the figure, so that it leaves again; answers whether there is any.
/// On a panel there may be drawings beside the text, such as the sign of a company or the seal of a
/// certificate. Most labels stand close to what is drawn, and take more room than text leaves to a sign. What
/// is written on a picture may be a label wherever it stands, unless it is a sentence.
bool MarkTextBesideSigns(zqRegionPage& page, const zqGraphicElem& figure);
/// The smallest shape of a figure that a text stands on; null when that is a box, such as the cell of a
/// table, or none.
const zqGraphicElem* BadgeUnder(const zqGraphicElem& figure, const zqRect& text);
