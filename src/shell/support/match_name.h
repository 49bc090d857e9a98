#pragma once

/// Whether a name fits a pattern in which "*" stands for any run of characters. ignoreCase: of A to Z.
bool MatchName(const char* name, const char* pattern, bool ignoreCase);
