#pragma once
#include <vector>

class zqTextLine;

/// A large letter or number beside several lines of smaller text, as a dropped capital. It may stand on the
/// level of a later one, but is read before the first.
struct zqInitialOverLines {
  zqTextLine* initial;
  std::vector<zqTextLine*> beside;
};
std::vector<zqInitialOverLines> FindInitialsOverLines(const std::vector<zqTextLine*>& lines);
