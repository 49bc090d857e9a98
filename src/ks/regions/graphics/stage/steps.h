#pragma once
#include "ks/regions/region_page.h"

// The steps of the graphics stage, one file each, in their order.

/// A page prepared for print has a short horizontal and a short vertical rule beyond each corner of its trim
/// box. They go into print artifacts, and the page's rectangle becomes the trim box. count receives the
/// number of elements taken out.
int16_t RemoveLShapedCropMarks(zqRegionPage& page, int32_t& count);

/// What is drawn behind running text or round it is its ground: panels, frames, watermarks, the lines of
/// ruled paper. A tint still parts the text from its surroundings; all others become decoration.
void SetGroundsAside(zqRegionPage& page);
/// Whether a picture is the ground of the text on it, which takes most of its place then. One with a few
/// words on it is there to be seen.
bool IsGroundOf(const zqRect& text, const zqRect& picture);

/// Makes one drawing of shapes with words on them that lines lead to, one from another, as in a flow chart.
/// The lines merely touch them, and might pass for rules between texts.
int16_t JoinConnectedShapes(zqRegionPage& page);

/// Where dozens of small graphics crowd together without text, they are one drawing.
int16_t DetectGraphicIntensiveSmallFigures(zqRegionPage& page);

// One path may draw several things, and one line may be drawn by several paths.

/// Makes an element of each separate piece of a path. The path itself stays whole.
int16_t SplitDisconnectedGraphics(zqRegionPage& page);
/// Merges into each line what lies on it or continues it.
int16_t ExtendGrLines(zqRegionPage& page);

/// Says what each filled box is: a white underlay or a mere tint, which are artifacts; the dark ground of
/// light text, a background block; or, with other graphics on it, a figure.
int16_t ProcessGrBlocks(zqRegionPage& page);
/// Whether a shape can be seen, as white on a coloured ground can.
bool StandsOutFromGround(const zqCSO& shape);
/// For other callers: merges each text box with the border drawn tight round it. Passes out how many.
int16_t AddFramesToGrBlocks(zqRegionPage& page, int32_t& count);

/// Merges elements of these kinds that overlap or touch into figures: the strokes of a drawing, a picture and
/// what is drawn on it. With loose, intricate drawings need only lie within each other's bounds.
int16_t CombineGraphics(zqRegionPage& page, int32_t grTypes, bool loose);

/// Makes decoration of frames and rules that only set text apart, as in a form or round a notice.
void SetTextFramesAside(zqRegionPage& page);
/// Whether a rule or arrow near a box leads to it, as in a diagram.
bool LeadsTo(const zqGraphicElem& line, const zqRect& box);

/// Marks the small hollow boxes that stand on the text lines of a form.
void DetectCheckboxes(zqRegionPage& page);
