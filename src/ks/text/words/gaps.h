#pragma once

class zqCSO;

/// Lets the text beside a gap to be filled in tell of it, as "___", where it is only drawn: "The ___ is red".
/// False only after a failure.
bool zqTellGaps(zqCSO& page);
