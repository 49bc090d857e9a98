#include "ks/catalogue.h"

#include "engine/factory.h"

// One block for each folder, in its own order; the rows below likewise.

#include "ks/cleanup/remove_structure.h"

#include "ks/text/average_spacing.h"
#include "ks/text/check_kerning.h"
#include "ks/text/combine_paragraphs.h"
#include "ks/text/fix_indentation.h"
#include "ks/text/modify_hyphen.h"
#include "ks/text/object_spacing.h"
#include "ks/text/order_text_lines.h"
#include "ks/text/paragraph_aspects.h"
#include "ks/text/sort_lines.h"
#include "ks/text/split_align_paragraphs.h"
#include "ks/text/split_lead_paragraphs.h"
#include "ks/text/split_lines.h"
#include "ks/text/spy.h"
#include "ks/text/textline_finder.h"
#include "ks/text/textline_merger.h"
#include "ks/text/title_spaces.h"
#include "ks/text/word_breaks.h"
#include "ks/text/wrapped_text.h"

#include "ks/regions/find_regions.h"

#include "ks/structure/order_regions.h"
#include "ks/structure/span_link_containers.h"

namespace {

// A row gives a source the name that scripts call it by. After adding one, run tools/script_lines.
constexpr zqKSMaker kSources[] = {
    // cleanup
    {"Remove Structure", &zqMakeKS<zqRemoveStruct>},
    // text
    {"Get Average Spacing", &zqMakeKS<zqAverageSpacing>},
    {"Add Word Breaks", &zqMakeKS<zqAddWordBreaks>},
    {"Remove Extra Spaces", &zqMakeKS<zqRemoveExtraSpaces>},
    {"Remove Title Spaces", &zqMakeKS<zqTitleSpaceRemover>},
    {"Find Standard Textlines", &zqMakeKS<zqStdTLFinderKS>},
    {"Find Form Textlines", &zqMakeKS<zqFormTLFinderKS>},
    {"Merge Textlines", &zqMakeKS<zqTextlineMergerKS>},
    {"Order Textlines", &zqMakeKS<zqOrderTextLines>},
    {"Sort Lines", &zqMakeKS<zqSortLines>},
    {"Split Lines", &zqMakeKS<zqSplitLines>},
    {"Split Paragraphs By Leading", &zqMakeKS<zqSplitLeadParagraphs>},
    {"Split Paragraphs By List", &zqMakeKS<zqSplitListParagraphs>},
    {"Split Paragraphs By Left Align", &zqMakeKS<zqSplitAlignLeftParagraphs>},
    {"Split Paragraphs By Other Align", &zqMakeKS<zqSplitAlignOtherParagraphs>},
    {"Get Paragraph Aspects", &zqMakeKS<zqGetParagraphAspects>},
    {"Average Region Aspects", &zqMakeKS<zqAverageRegionAspects>},
    {"Average Margin Aspects", &zqMakeKS<zqAverageMarginAspects>},
    {"Combine Paragraphs", &zqMakeKS<zqCombineParagraphs>},
    {"Fix Paragraph Indentation", &zqMakeKS<zqFixIndentation>},
    {"Fix Wrapped Text", &zqMakeKS<zqWrapText>},
    {"Check If Last Line Done", &zqMakeKS<zqLastLineDone>},
    {"Get Paragraph Spacing", &zqMakeKS<zqGetPgSpacing>},
    {"Get Object Spacing", &zqMakeKS<zqGetAllSpacing>},
    {"Modify Hyphen", &zqMakeKS<zqModifyHyphen>},
    {"Modify Kerning", &zqMakeKS<zqCheckKerning>},
    {"Spy", &zqMakeKS<zqSpyKS>},
    // regions
    {"Find Regions", &zqMakeKS<zqFindRegions>},
    // structure
    {"Order Regions", &zqMakeKS<zqOrderRegions>},
    {"Find SL and DE Containers", &zqMakeKS<zqFindSLandDEContainers>},
};

}  // namespace

std::span<const zqKSMaker> zqKSCatalogue() { return kSources; }
