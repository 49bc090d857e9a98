#pragma once

class zqCSO;
class zqContainer;
class zqDiagram;

/// An empty "Caption" before or after what a figure or table shows; null is a failure. A table holds its
/// caption. That of a figure can stand beside it: an alternate text speaks for all that a figure holds, so
/// that nobody would hear a caption inside.
zqContainer* AddCaption(zqDiagram& diagram, bool before, bool besideFigure);

/// Puts each region of a finished page that was made from a figure's text into a "Caption" of the figure next
/// to it, inside the figure or beside it. False is a failure.
bool PlaceCaptions(zqCSO& page, bool beside);
