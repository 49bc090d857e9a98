#pragma once

struct zqRulingPage;

/// Makes whole lines of the raw ones: twins go, pieces are glued, close parallels are combined, and check
/// boxes and blots are dropped. They are sorted afterwards.
void ConvertRectsIntoLines(zqRulingPage& page);
/// A combined line is a double rule when paper shows between its parts.
void ReclassifyCombinedLines(zqRulingPage& page);
/// Notes of each line whether one of the other direction touches it.
void MarkIsolatedLines(zqRulingPage& page);
