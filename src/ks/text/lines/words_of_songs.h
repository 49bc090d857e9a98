#pragma once

class zqCSO;

/// Joins what stands level above or below a stave to one text line, as it is sung or played: the words lie as
/// far apart as their notes, and those of several verses look like the columns of a table. False when a piece
/// cannot be moved.
bool zqJoinWordsOfSongs(zqCSO& page);
