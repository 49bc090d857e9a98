#pragma once
#include <set>
#include <vector>

#include "ks/cleanup/pagination/page_words.h"
#include "ks/structure/headings/heading_candidates.h"

// The steps from the lines that look like headings to the headings, a file each.

/// What a heading says, with digits of any script, but without blanks. A font may not tell the dots of
/// "Article 7 ...".
inline std::wstring WordsOf(const zqDocStructure& heading) {
  std::wstring words = zqInSmallLetters(View(heading.m_pgData->m_unicode.Get()));
  std::erase_if(words, [](wchar_t c) { return IsWideBlank(c) || IsOneOf(c, L".\u2026\uFFFD"); });
  return words;
}

/// Looks at the candidates as a whole and deletes those that do not fit the document's pattern of headings:
/// numbers out of sequence, stray indents, captions, running titles. The rest get their sequence numbers.
void FilterOutFalseItems(const zqDocSurvey& doc, zqHeadingCandidates& candidates);
/// The other lines that count on from a heading: "4A" and "4C" where "4B" is one.
std::vector<uint32_t> FindSisters(const zqDocSurvey& doc, const zqHeadingCandidates& candidates);
/// The lines of a series that counts titles, as "I." to "XII.", are headings, also those that were set too
/// plain to be found. What the contents or a list say is none.
void AddTitlesOfSeries(zqDocSurvey& doc, const std::vector<uint32_t>& slots, zqHeadingCandidates& candidates);
/// Takes out the headings among lines that begin alike, count on or say the same, where most of these are
/// text: "9h30 Opening" in bold is one entry of a programme, and "Definition 1.4 (Sets)" one of many.
void DropFromTexts(const zqDocSurvey& doc, zqHeadingCandidates& candidates);
/// Between a title and the text, or the first heading of a section, there may stand who wrote it, for whom
/// and when, in type as large and bold as that of headings. Those lines head nothing.
void DropFrontMatter(const zqDocSurvey& doc, zqHeadingCandidates& candidates);
/// Takes out what ends a page or an article, such as "Join us!": nothing stands below that it could be the
/// title of.
void DropClosingLines(const zqDocSurvey& doc, const std::set<const zqPGData*>& slideTitles,
                      zqHeadingCandidates& candidates);
