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
