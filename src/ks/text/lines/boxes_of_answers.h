#pragma once

class zqCSO;

/// Joins a box to tick that was left alone to the answers right behind it, among which there are more boxes.
/// All boxes of a form may be drawn behind its text, and fill the gaps of that: the first has no text before
/// it, and "\u2610 Yes \u2611 No" would be heard with the tick at "Yes". False when a piece cannot be moved.
bool zqJoinBoxesToAnswers(zqCSO& page);
