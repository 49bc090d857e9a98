#pragma once
#include "model/struct_data_records.h"

/// Finds the signs that a document puts before some of its texts, such as the triangle before each warning:
/// one small drawing, as high as a line or two, that recurs and always stands where a text begins. Nobody
/// would read it out, and between the paragraphs "picture" tells nothing. Where several signs of one size
/// differ, they may tell the texts apart, and are heard.
void FindSignsBeforeTexts(const zqDgmPtrArray& diagrams, const zqPgPtrArray& paragraphs);
