#pragma once

class zqCSO;

/// Joins the letters of a value that was filled in one to a box, as many forms want dates and names, to one
/// line: each would be a text of its own, a label of the boxes or a cell. False when a piece cannot be moved.
bool zqJoinLettersInBoxes(zqCSO& page);
