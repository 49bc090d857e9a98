#pragma once
#include <vector>

class zqTextLine;

/// The words that stand in the margin before a text, such as the names of what it explains, where one of them
/// would break into a sentence; else none. These are no beginning of the line beside them: they are read
/// before the text, each apart from its lines.
std::vector<zqTextLine*> MarginWordsAmidSentences(const std::vector<zqTextLine*>& linesOfRegion);
