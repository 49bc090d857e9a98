#pragma once
#include <span>

class zqTextLine;

/// The size of the letter in the middle, were all of them put in a row by their size.
float SizeOfText(std::span<zqTextLine* const> lines);
