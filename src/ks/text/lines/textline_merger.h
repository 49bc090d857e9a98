#pragma once
#include <optional>
#include <vector>

#include "engine/ks.h"
#include "ks/text/lines/line_obstacles.h"
#include "model/cso_types.h"
#include "model/edges.h"

class zqTextLine;

/// "Merge Textlines" joins the lines of a region that a reader sees as one: pieces between which the page
/// drew something else, wide gaps after bullets and section numbers, raised and lowered signs.
class zqTextlineMergerKS : public zqKS {
 public:
  zqTextlineMergerKS(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Merge Textlines"; }
  bool Initialize(zqCSO* page) override;
  bool Process(zqCSO* region) override;
  bool Finalize(zqCSO* page) override;

 private:
  struct zqTextLineGroup;
  /// The lines that a line could be joined with: the cheapest first, and of equal ones the earliest. An entry
  /// lapses when its partner is joined with anything, so that nobody has to look for it then.
  class Candidates {
   public:
    struct Entry {
      int32_t cost;
      uint32_t serial;
      zqTextLineGroup* partner;
      uint32_t partnerJoins;  ///< as it was when the cost was found
    };
    void Add(int32_t cost, zqTextLineGroup& partner);
    void Remove(const zqTextLineGroup& partner);
    /// Null when there is none.
    const Entry* Best();
    /// All in their order; none is left.
    std::vector<Entry> Take();

   private:
    static bool HasLapsed(const Entry& entry);
    void DropLapsed();

    std::vector<Entry> m_heap;
    uint32_t m_added = 0;
  };
  /// A line while its region is merged. Every line of a row is tried with every other, so what the test asks
  /// of it is kept at hand.
  struct zqTextLineGroup {
    explicit zqTextLineGroup(zqTextLine& ofLine);
    void Measure();

    zqTextLine* line;  ///< null once it is part of another
    float size;        ///< of most of its text
    float largest = 0;  ///< of its letters: small capitals are as large as the capital that they begin with
    zqRect rect;
    zqEdges edges;
    float baseline = 0;
    /// Of the largest letters, though their index may be longer; not known where signs of their size stand on
    /// others.
    std::optional<int32_t> lettersBaseline;
    uint32_t glyphTypes = 0;
    zqWritingMode mode = zqWriteUnknown;
    zqWritingMode modeOfRuns = zqWriteUnknown;  ///< mixed unless all have the same
    const zqCSO* parent = nullptr;
    std::optional<bool> asShortAsASign, caption;  ///< found when first asked for
    uint32_t joins = 0;
    bool isInMargin = false;  ///< words that would break into a sentence of the text beside them
    bool isBehindText = false;  ///< the same at its other side
    bool isWhole = false;     ///< a row of a form, with all that belongs to it
    const zqTextLineGroup* handedOverBy = nullptr;  ///< the last of its partners that went into another line
    Candidates candidates;

    bool IsAsShortAsASign();
    bool IsCaption();
    /// A label behind a title is smaller and has another colour.
    bool IsTitleOrLabelOf(const zqTextLineGroup& other) const;
    bool CanCombine(const zqTextLineGroup& other) const;
  };
  /// They point at each other, so none is added or taken out while lines are merged.
  using Groups = std::vector<zqTextLineGroup>;

  void FindCandidates(Groups& groups);
  bool MergeCandidates(Groups& groups) const;
  /// What it costs to join two lines; kNever when they must not be.
  int32_t MergeTest(zqTextLineGroup& a, zqTextLineGroup& b, bool ordered) const;
  /// Whether a text of the region stands in the gap between two that are level, too far up or down to be a
  /// part of their line. Seen over more than half of its height, it would be read in the midst of them.
  bool AnotherStandsBetween(const zqTextLineGroup& before, const zqTextLineGroup& after) const;
  bool Combine(zqTextLineGroup& kept, zqTextLineGroup& merged) const;

  static constexpr int32_t kNever = 0x7FFFFFFF;

  struct Text {
    float baseline;
    zqRect rect;
  };

  int32_t m_threshold = 0;
  std::vector<Text> m_texts;  ///< of the region as they were found, by their baselines
  zqLineObstacles m_obstacles;
};
