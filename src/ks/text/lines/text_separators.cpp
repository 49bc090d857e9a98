#include "ks/text/lines/text_separators.h"

#include <string_view>

#include "ks/common/texts.h"
#include "model/artifact.h"

namespace {

/// One sign, several times, with nothing but blanks in between.
bool DrawsARule(const zqTmpStr<char>& text) {
  constexpr std::string_view kSigns = "-_\xAD\x95";
  if (text.length() == 0 || kSigns.find(text[0]) == kSigns.npos) return false;
  const int32_t signs = text.NumOf(text[0]);
  return signs > 1 && signs + text.NumOf(' ') == text.length();
}

}  // namespace

zqFindTextSeparators::zqFindTextSeparators(uint32_t onMask, uint32_t exceptMask)
    : zqParagraphKS(onMask, exceptMask) {
  m_changes[zqModifyDeleted] = zqTypeTextLine;
  m_changes[zqModifyCreated] = zqTypeArtifact;
}

bool zqFindTextSeparators::Process(zqCSO* line) {
  zqTmpStr<char> text = NarrowTextOf(*line);
  if (!DrawsARule(text)) return true;
  zqArtifact* artifact = CreateArtifact(*line, zqArtLayout, true);
  if (artifact == nullptr) return false;
  artifact->CalculateBounds(false, zqDefaultShift);
  return line->NumKids(true) != 0 || zqCSO::Delete(line, false);
}
