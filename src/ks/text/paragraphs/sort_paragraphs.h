#pragma once
#include <optional>
#include <vector>

#include "ks/text/paragraphs/paragraph_ks.h"

/// Puts the first paragraphs of a region in the order of their baselines, and guesses which are running heads
/// or feet: those of one or two lines that come first or last on the page.
///
/// All others become body text, list items too, for the splitters cut nothing else.
class zqSortParagraphs : public zqParagraphKS {
 public:
  zqSortParagraphs(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Sort Paragraphs"; }
  bool Initialize(zqCSO* root) override;
  bool Process(zqCSO* region) override;
  bool Finalize(zqCSO* root) override;

  /// Whether a paragraph stands apart as a running foot does, with at most two single lines after it.
  bool IsfooterArtifact(zqParagraph* paragraph);
  static bool IsOneListItemParagraph(zqCSO* paragraph);
  /// The nearest paragraph of the page that lies wholly above.
  bool FindPrevParagraph(zqParagraph* paragraph, zqParagraph*& previous, int32_t& gap);

 private:
  void EstimateType(zqParagraph& paragraph, const std::vector<zqTextLine*>& lines, int64_t linesBefore);

  int64_t m_lineTotal = 0;
  std::vector<zqParagraph*> m_byBottom;  ///< those of the page that one loop over the layers sees
  std::optional<uint32_t> m_byBottomLoop;
};
