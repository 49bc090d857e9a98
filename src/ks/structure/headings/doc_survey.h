#pragma once
#include <set>

#include "engine/ks.h"
#include "foundation/onedset.h"
#include "ks/structure/headings/font_stats.h"
#include "ks/structure/headings/label_series.h"
#include "ks/structure/headings/paragraph_index.h"
#include "ks/structure/headings/title_looks.h"

/// What "Find Doc Structure" knows of the document while it looks for lists, headings and contents entries.
struct zqDocSurvey {
  /// Asks now and then whether the user has cancelled, and remembers it.
  bool GoOn() {
    constexpr uint32_t kRecordsPerPing = 100;
    if (++steps % kRecordsPerPing == 0 && !zqKS::Ping(steps, 0)) cancelled = true;
    return !cancelled;
  }

  zqKS& source;
  zqCSO& document;
  zqParagraphIndex index;
  bool farEast = false;          ///< most of its text is
  bool textsStandApart = false;  ///< most that follow another have space above them
  zqFontStats fonts{};
  zqLabelSeries series{};
  zqTitleLooks looks{};
  std::set<uint32_t> headings{};  ///< slots of what may be one, list items among them
  OneDSet sideColumns{};          ///< narrow columns at the left and right end of the text
  uint32_t steps = 0;
  bool cancelled = false;
};
