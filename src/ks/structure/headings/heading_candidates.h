#pragma once
#include "ks/common/texts.h"
#include "ks/structure/headings/doc_survey.h"
#include "ks/structure/headings/numbering.h"

inline constexpr float kHardlyLarger = 0.4f;  ///< points, than other text
inline constexpr float kSizeOfTitle = 1.15f;  ///< times the size of the text
inline constexpr int64_t kYears = 1000;       ///< and above: such a number counts no section

/// A paragraph that may be a heading.
class zqDocStructure : public zqDocStructData {
 public:
  const zqFontData& Font() const { return m_pgData->m_font; }
  zqRect Rect() const { return m_pgData->AsRead(); }
  std::string_view Id() const { return View(m_label); }

  uint32_t m_slot = 0;  ///< of its paragraph's record
};

/// The paragraphs that may be headings.
struct zqHeadingCandidates {
  zqSubDblList list;             ///< of zqDocStructure, in the order of the document
  std::vector<uint32_t> others;  ///< slots of what is none, by itself
  // How far the text reaches. While the search goes on: the text up to the paragraph in hand.
  int32_t minLeft = INT16_MAX;
  int32_t maxRight = 0;
  int32_t numberedCount = 0;  ///< as found, whatever is deleted later
  bool mostlyNumbered = false;
  std::set<uint32_t>
      entries;  ///< slots of what the contents or a list say, and no title, whatever it counts with
};

/// Adds the paragraph of a slot at its place.
void AddCandidate(const zqDocSurvey& doc, uint32_t slot, zqHeadingCandidates& candidates);

/// Judges each paragraph by those that look like it or count with it, by its type, and by what it says.
void FindCandidates(zqDocSurvey& doc, zqHeadingCandidates& candidates);
