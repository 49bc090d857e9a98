#pragma once
#include <set>

#include "ks/structure/headings/doc_survey.h"

/// What people say to each other in novels, interviews and minutes. In many languages each turn begins with a
/// dash, as items of a list do; but it stands like the other paragraphs, in whole sentences, and some ask, or
/// name the speaker: "- Come in, - he said." The slots of such lines.
std::set<uint32_t> FindSpokenLines(const zqDocSurvey& doc);
