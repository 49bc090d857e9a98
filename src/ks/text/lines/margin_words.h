#pragma once
#include <vector>

class zqTextLine;

/// Whether the words of a line may be a note in the margin: one at least that is read from the left, and
/// neither the label of an item, such as "IV" or "Q5", nor one that leads to what stands beside it, as the
/// name of who speaks does.
bool HasWordsOfNote(zqTextLine& line);

/// The words that stand in the margin before a text, such as the names of what it explains, where one of them
/// would break into a sentence; else none. These are no beginning of the line beside them: they are read
/// before the text, each apart from its lines.
std::vector<zqTextLine*> MarginWordsAmidSentences(const std::vector<zqTextLine*>& linesOfRegion);

/// What stands far behind a line of a text whose sentence goes on below, where nothing stands beside it: the
/// date of what somebody did, the price or the maker of a thing. It is read behind the whole text.
std::vector<zqTextLine*> WordsBehindSentences(const std::vector<zqTextLine*>& linesOfRegion);
