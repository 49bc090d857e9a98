#pragma once

class zqCSO;

/// Puts each region of a finished page that was made from a figure's text into a "Caption" of the figure next
/// to it, inside the figure or beside it. False is a failure.
bool PlaceCaptions(zqCSO& page, bool beside);
