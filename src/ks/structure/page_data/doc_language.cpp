#include "ks/structure/page_data/doc_language.h"

#include <algorithm>

#include "ks/common/tree_tools.h"
#include "ks/text/words/language.h"
#include "model/paragraph.h"
#include "run/session.h"

zqFindDocLanguage::zqFindDocLanguage(uint32_t onMask, uint32_t exceptMask) : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyContainer] = zqTypeDocument;
  SetProcessingOption(zqOptionNoLanguage);
}

zqTmpStr<char> zqFindDocLanguage::CommonestLanguage(const std::vector<zqCSO*>& paragraphs) const {
  struct Tally {
    zqTmpStr<char> language;
    int64_t lines;
  };
  std::vector<Tally> tallies;
  for (const zqCSO* paragraph : paragraphs) {
    zqTmpStr<char> language;
    // A layer may hold a translation, and has no vote.
    if (paragraph->m_ocId != 0) continue;
    const auto* const record = static_cast<const zqPGData*>(RecordOf(*paragraph));
    // Text in a language that nobody knows votes for none: a document is not English for one English line.
    // Numbers and the shortest words are in any language.
    if (!static_cast<const zqParagraph*>(paragraph)->GetLangStr(language) &&
        (record == nullptr || !MayTellLanguage(record->m_unicode.Get()))) {
      continue;
    }
    auto tally =
        std::find_if(tallies.begin(), tallies.end(), [&](const Tally& t) { return t.language == language; });
    if (tally == tallies.end()) tally = tallies.insert(tally, {language, 0});
    tally->lines += record != nullptr ? record->m_lineCount : 1;
  }
  const auto winner = std::max_element(tallies.begin(), tallies.end(),
                                       [](const Tally& a, const Tally& b) { return a.lines < b.lines; });
  return winner != tallies.end() ? winner->language : zqTmpStr<char>();
}

bool zqFindDocLanguage::Process(zqCSO* document) {
  if (m_session == nullptr) return SetError(zqStatusNoObject);
  FindDocKeepers();
  const std::vector<zqCSO*> paragraphs = zqCollect(*document, zqTypeParagraph);
  zqTmpStr<char>& common = m_session->m_doc.m_language;
  if (common.length() == 0 && m_paragraphData != nullptr) common = CommonestLanguage(paragraphs);
  for (zqCSO* object : paragraphs) {
    auto& paragraph = static_cast<zqParagraph&>(*object);
    if (zqTmpStr<char> own; paragraph.GetLangStr(own) && own == common) {
      paragraph.SetLangStr({}, true);
      paragraph.SetModified(true);
    }
  }
  return true;
}
