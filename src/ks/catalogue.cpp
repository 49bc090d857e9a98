/*
 * Ties the knowledge sources to the names that scripts use, as one constant table of name and
 * maker pairs that zqKSCatalogue hands out. A row stores the address of an instance of zqMakeKS,
 * so building the table makes no source; one comes into being when a maker is called. The script
 * name is a string of its own and need not follow the class: "Mirror Structure" makes
 * zqAssimilate, and "Modify Kerning" makes zqCheckKerning. Renaming a class therefore leaves
 * scripts alone, while changing a string changes what they must write. A new source needs both the
 * include of its header and a row.
 */
#include "ks/catalogue.h"

#include "engine/factory.h"

// One block for each folder, in its own order; the rows below likewise.

#include "ks/cleanup/artifacts/background_graphics.h"
#include "ks/cleanup/artifacts/compress_graphics.h"
#include "ks/cleanup/artifacts/hidden_graphics.h"
#include "ks/cleanup/artifacts/line_numbers.h"
#include "ks/cleanup/artifacts/remove_graphics.h"
#include "ks/cleanup/artifacts/text_artifacts.h"
#include "ks/cleanup/finish/clean_up_objects.h"
#include "ks/cleanup/finish/dot_leaders.h"
#include "ks/cleanup/finish/order_annotations.h"
#include "ks/cleanup/finish/scanned_drawings.h"
#include "ks/cleanup/pagination/apply_doc_artifacts.h"
#include "ks/cleanup/pagination/artifact_eligibility.h"
#include "ks/cleanup/pagination/check_page_artifacts.h"
#include "ks/cleanup/pagination/find_doc_artifacts.h"
#include "ks/cleanup/prepare/break_up_objects.h"
#include "ks/cleanup/prepare/check_difficulty.h"
#include "ks/cleanup/prepare/init_bounds.h"
#include "ks/cleanup/prepare/remove_structure.h"
#include "ks/cleanup/prepare/stored_structure.h"
#include "ks/cleanup/ruling_lines/find_underlines.h"
#include "ks/cleanup/ruling_lines/orthogonal_lines.h"

#include "ks/text/formulas/find_formulas.h"
#include "ks/text/lines/break_lines.h"
#include "ks/text/lines/correct_text_lines.h"
#include "ks/text/lines/find_margin_notes.h"
#include "ks/text/lines/order_text_lines.h"
#include "ks/text/lines/text_separators.h"
#include "ks/text/lines/textline_finder.h"
#include "ks/text/lines/textline_merger.h"
#include "ks/text/listings/find_listings.h"
#include "ks/text/paragraphs/areas.h"
#include "ks/text/paragraphs/combine_paragraphs.h"
#include "ks/text/paragraphs/fix_indentation.h"
#include "ks/text/paragraphs/fixed_format.h"
#include "ks/text/paragraphs/indent_tabs.h"
#include "ks/text/paragraphs/margin_remarks.h"
#include "ks/text/paragraphs/object_spacing.h"
#include "ks/text/paragraphs/paragraph_aspects.h"
#include "ks/text/paragraphs/sort_lines.h"
#include "ks/text/paragraphs/sort_paragraphs.h"
#include "ks/text/paragraphs/split_align_paragraphs.h"
#include "ks/text/paragraphs/split_lead_paragraphs.h"
#include "ks/text/paragraphs/split_lines.h"
#include "ks/text/paragraphs/wrapped_text.h"
#include "ks/text/ruby/find_ruby.h"
#include "ks/text/ruby/store_ruby.h"
#include "ks/text/spy.h"
#include "ks/text/words/average_spacing.h"
#include "ks/text/words/check_kerning.h"
#include "ks/text/words/diacritical_marks.h"
#include "ks/text/words/double_words.h"
#include "ks/text/words/drawn_signs.h"
#include "ks/text/words/initial_capitals.h"
#include "ks/text/words/language.h"
#include "ks/text/words/modify_hyphen.h"
#include "ks/text/words/run_compression.h"
#include "ks/text/words/title_spaces.h"
#include "ks/text/words/word_breaks.h"

#include "ks/links/contents/find_index.h"
#include "ks/links/contents/find_toc.h"
#include "ks/links/find_addresses.h"
#include "ks/links/find_page_numbers.h"
#include "ks/links/link_binder.h"
#include "ks/links/notes/note_defs.h"
#include "ks/links/notes/note_refs.h"

#include "ks/regions/captions/parse_labels.h"
#include "ks/regions/captions/select_labels.h"
#include "ks/regions/find_regions.h"
#include "ks/regions/layout_memory/doc_environment.h"

#include "ks/structure/clip_spans.h"
#include "ks/structure/headings/find_doc_structure.h"
#include "ks/structure/mirror/mirror_structure.h"
#include "ks/structure/order/fix_folioset.h"
#include "ks/structure/order/leaflets.h"
#include "ks/structure/order/margin_notes.h"
#include "ks/structure/order/order_figures.h"
#include "ks/structure/order/order_regions.h"
#include "ks/structure/order/panels_on_drawings.h"
#include "ks/structure/page_data/class_maps.h"
#include "ks/structure/page_data/doc_language.h"
#include "ks/structure/page_data/page_data.h"
#include "ks/structure/sections/resolve_doc_structure.h"
#include "ks/structure/span_link_containers.h"

#include "ks/tables/cells/check_rows_and_cells.h"
#include "ks/tables/cells/dissolve_tables.h"
#include "ks/tables/cells/find_spans.h"
#include "ks/tables/cells/join_tables.h"
#include "ks/tables/cells/make_rows_and_cells.h"
#include "ks/tables/cells/table_attributes.h"
#include "ks/tables/cells/table_combine.h"
#include "ks/tables/heads/cell_types.h"
#include "ks/tables/picker/create_table_from_coords.h"
#include "ks/tables/picker/lift_table.h"
#include "ks/tables/ruled/find_frames.h"
#include "ks/tables/white_space/analysis/create_ws_table.h"
#include "ks/tables/white_space/finder/find_ws_table.h"
#include "ks/tables/white_space/grouping/group_ws_table.h"

#include "ks/forms/recognize/define_form_data.h"
#include "ks/forms/recognize/gather_form_data.h"
#include "ks/forms/tagging/find_data_fields.h"
#include "ks/forms/tagging/find_line_items.h"
#include "ks/forms/tagging/find_sections.h"
#include "ks/forms/tagging/item_info.h"
#include "ks/forms/tagging/place_fields.h"
#include "ks/forms/tagging/print_marks.h"

namespace {

// A row gives a source the name that scripts call it by.
constexpr zqKSMaker kSources[] = {
    // cleanup
    {"Break Up Objects", &zqMakeKS<zqBreakUpObjects>},
    {"Check Difficulty", &zqMakeKS<zqCheckDifficulty>},
    {"Initialize Boundaries", &zqMakeKS<zqInitBounds>},
    {"Remove Structure", &zqMakeKS<zqRemoveStruct>},
    {"Get Orthogonal Lines", &zqMakeKS<zqOrthogonalLines>},
    {"Store Structure Data", &zqMakeKS<zqStoreStructData>},
    {"Retrieve Structure Data", &zqMakeKS<zqRetrieveStructData>},
    {"Remove Background Graphics", &zqMakeKS<zqRmvBkgdGraphics>},
    {"Recover Complex Images", &zqMakeKS<zqRecoverComplexImages>},
    {"Recover Hidden Objects", &zqMakeKS<zqRecoverHiddenObjects>},
    {"Compress Graphics", &zqMakeKS<zqCompressGraphics>},
    {"Initial Expand Graphics", &zqMakeKS<zqInitialExpandGraphics>},
    {"Final Expand Graphics", &zqMakeKS<zqFinalExpandGraphics>},
    {"Compress Images", &zqMakeKS<zqCompressImages>},
    {"Expand Images", &zqMakeKS<zqExpandImages>},
    {"Remove Invisible Graphics", &zqMakeKS<zqRmvInvGraphics>},
    {"Remove White Graphics", &zqMakeKS<zqRmvWhiteGraphics>},
    {"Remove Covered Graphics", &zqMakeKS<zqRmvCoveredGraphics>},
    {"Remove Line Numbers", &zqMakeKS<zqRmvLineNumbers>},
    {"Remove Form Graphics", &zqMakeKS<zqRmvFormGraphics>},
    {"Find Decorative Text", &zqMakeKS<zqDecorativeText>},
    {"Remove Margin Artifacts", &zqMakeKS<zqMarginArtifacts>},
    {"Fix Font Changes", &zqMakeKS<zqFixFontChanges>},
    {"Create Pagination Artifacts", &zqMakeKS<zqCreateDocArtifacts>},
    {"Get Structure from Artifacts", &zqMakeKS<zqStructFromArtifacts>},
    {"Check Artifact Eligibility", &zqMakeKS<zqCheckArtifactEligibility>},
    {"Check Pagination Artifacts", &zqMakeKS<zqCheckPageArtifacts>},
    {"Find Pagination Artifacts", &zqMakeKS<zqFindDocArtifacts>},
    {"Clean Up Objects", &zqMakeKS<zqCleanUpObjects>},
    {"Remove Dot Leaders", &zqMakeKS<zqRemoveDotLeaders>},
    {"Order Annotations", &zqMakeKS<zqOrderAnnotations>},
    {"Find Underlines", &zqMakeKS<zqUnderlineKS>},
    // text
    {"Get Average Spacing", &zqMakeKS<zqAverageSpacing>},
    {"Add Word Breaks", &zqMakeKS<zqAddWordBreaks>},
    {"Remove Extra Spaces", &zqMakeKS<zqRemoveExtraSpaces>},
    {"Remove Title Spaces", &zqMakeKS<zqTitleSpaceRemover>},
    {"Read Drawn Signs", &zqMakeKS<zqReadDrawnSigns>},
    {"Find Standard Textlines", &zqMakeKS<zqStdTLFinderKS>},
    {"Find Formulas", &zqMakeKS<zqFindFormulas>},
    {"Find Program Text", &zqMakeKS<zqFindListings>},
    {"Find Margin Notes", &zqMakeKS<zqFindMarginNotes>},
    {"Make Listings", &zqMakeKS<zqMakeListings>},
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
    {"Show Scanned Drawing", &zqMakeKS<zqShowScannedDrawing>},
    {"Move Margin Remarks", &zqMakeKS<zqMoveMarginRemarks>},
    {"Get Paragraph Spacing", &zqMakeKS<zqGetPgSpacing>},
    {"Get Object Spacing", &zqMakeKS<zqGetAllSpacing>},
    {"Modify Hyphen", &zqMakeKS<zqModifyHyphen>},
    {"Modify Kerning", &zqMakeKS<zqCheckKerning>},
    {"Sort Paragraphs", &zqMakeKS<zqSortParagraphs>},
    {"Order Standard Areas", &zqMakeKS<zqOrderStdAreas>},
    {"Order Form Areas", &zqMakeKS<zqOrderFormAreas>},
    {"Group Areas", &zqMakeKS<zqGroupAreas>},
    {"Compress Text Runs", &zqMakeKS<zqCompressTextRuns>},
    {"Initial Expand Text Runs", &zqMakeKS<zqInitialExpandTextRuns>},
    {"Final Expand Text Runs", &zqMakeKS<zqFinalExpandTextRuns>},
    {"Compress Double Words", &zqMakeKS<zqCompressDoubleWords>},
    {"Expand Double Words", &zqMakeKS<zqExpandDoubleWords>},
    {"Correct Text Lines", &zqMakeKS<zqCorrectTextLine>},
    {"Break Up Textlines", &zqMakeKS<zqBreakLines>},
    {"Find Text Separators", &zqMakeKS<zqFindTextSeparators>},
    {"Remove Diacritical Marks", &zqMakeKS<zqRemoveDiacriticalMarks>},
    {"Restore Blanks", &zqMakeKS<zqRestoreBlanks>},
    {"Restore Diacritical Marks", &zqMakeKS<zqRestoreDiacriticalMarks>},
    {"Find Drop Caps", &zqMakeKS<zqDropCapKS>},
    {"Find Mid Caps", &zqMakeKS<zqMidCapKS>},
    {"Find Raised Caps", &zqMakeKS<zqRaisedCapKS>},
    {"Find Fixed Format", &zqMakeKS<zqFixedFormat>},
    {"Find Reverse Indent Tabs", &zqMakeKS<zqIndentTab>},
    {"Identify Language", &zqMakeKS<zqLanguageKS>},
    {"Find Ruby Warichu", &zqMakeKS<zqFindRubyWarichu>},
    {"Store Ruby Warichu Data", &zqMakeKS<zqSaveRubyWarichu>},
    {"Spy", &zqMakeKS<zqSpyKS>},
    // regions
    {"Evaluate Environment", &zqMakeKS<zqDocEnvironment>},
    {"Find Regions", &zqMakeKS<zqFindRegions>},
    {"Parse Labels", &zqMakeKS<zqParseLabelKS>},
    {"Select Labels", &zqMakeKS<zqSelectLabelKS>},
    {"Modify Labels", &zqMakeKS<zqModifyLabelKS>},
    // structure
    {"Fix Folioset Structure", &zqMakeKS<zqFixFolioset>},
    {"Order Regions", &zqMakeKS<zqOrderRegions>},
    {"Free Panels", &zqMakeKS<zqFreePanels>},
    {"Order Figures", &zqMakeKS<zqOrderFigures>},
    {"Order Margin Notes", &zqMakeKS<zqOrderMarginNotes>},
    {"Store Paragraph Data", &zqMakeKS<zqStoreParagraphData>},
    {"Store Diagram Data", &zqMakeKS<zqStoreDiagramData>},
    {"Store Artifact Data", &zqMakeKS<zqStoreArtifactData>},
    {"Retrieve Paragraph Data", &zqMakeKS<zqRetrieveParagraphData>},
    {"Retrieve Diagram Data", &zqMakeKS<zqRetrieveDiagramData>},
    {"Order Leaflet", &zqMakeKS<zqOrderLeaflet>},
    {"Find Doc Structure", &zqMakeKS<zqFindDocStructKS>},
    {"Resolve Document Structure", &zqMakeKS<zqResolveDocStruct>},
    {"Mirror Structure", &zqMakeKS<zqAssimilate>},
    {"Find Document Language", &zqMakeKS<zqFindDocLanguage>},
    {"Find ClassMaps", &zqMakeKS<zqFindClassMaps>},
    {"Create ClassMaps", &zqMakeKS<zqCreateClassMaps>},
    {"Create Clip Spans", &zqMakeKS<zqCreateClipSpans>},
    {"Find SL and DE Containers", &zqMakeKS<zqFindSLandDEContainers>},
    // tables
    {"Find Frames", &zqMakeKS<zqFindFrames>},
    {"Create Rows and Cells", &zqMakeKS<zqMakeRowsAndCells>},
    {"Check Rows and Cells", &zqMakeKS<zqCheckRowsAndCells>},
    {"Find Spans", &zqMakeKS<zqFindSpans>},
    {"Dissolve Tables", &zqMakeKS<zqDissolveTables>},
    {"Join Tables", &zqMakeKS<zqJoinTables>},
    {"Table Attributes", &zqMakeKS<zqTableAttrKS>},
    {"Get Cell Types", &zqMakeKS<zqGetCellTypes>},
    {"Combine Tables", &zqMakeKS<zqTableCombine>},
    {"Create Table from Coords", &zqMakeKS<zqCreateTableFromCoords>},
    {"Get Table from Coords", &zqMakeKS<zqGetTableFromCoords>},
    {"Set Table from Coords", &zqMakeKS<zqSetTableFromCoords>},
    {"Find White Space Table", &zqMakeKS<zqFindWSTableKS>},
    {"Group White Space Table", &zqMakeKS<zqGroupWSTableKS>},
    {"Analyze White Space Table", &zqMakeKS<zqCreateWSTableKS>},
    // links
    {"Find TOC Links", &zqMakeKS<zqFindTOCKS>},
    {"Find Page Number Links", &zqMakeKS<zqFindPageNumKS>},
    {"Find URL and Email Links", &zqMakeKS<zqFindUrlEmailKS>},
    {"Find Index Links", &zqMakeKS<zqFindIndexKS>},
    {"Find Footnote Defs", &zqMakeKS<zqfindNoteDefKS>},
    {"Find Footnote Refs", &zqMakeKS<zqfindNoteRefKS>},
    {"Combine Links", &zqMakeKS<zqLinkBinderKS>},
    // forms
    {"Gather Form Data", &zqMakeKS<zqGatherFormData>},
    {"Recognize Form Data", &zqMakeKS<zqRecognizeFormData>},
    {"Group Form Data", &zqMakeKS<zqGroupFormData>},
    {"Order Form Data", &zqMakeKS<zqOrderFormData>},
    {"Tag Form Fields", &zqMakeKS<zqTagFormFields>},
    {"Extract Form Artifacts", &zqMakeKS<zqExtractFormArtifacts>},
    {"Find PrintField Forms", &zqMakeKS<zqFindPrintFieldForms>},
    {"Find Sections", &zqMakeKS<zqFindSections>},
    {"Find Line Items", &zqMakeKS<zqFindLineItems>},
    {"Find Data Fields", &zqMakeKS<zqFindDataFields>},
    {"Separate Item Info", &zqMakeKS<zqSeparateItemInfo>},
    {"Create Short Descriptions", &zqMakeKS<zqCreateShortDesc>},
};

}  // namespace

// The span looks straight into kSources and copies nothing. The array has static storage, so a
// caller may keep the span until the program ends and has nothing to free. Its length comes from
// the array type, which means that a new row is counted without a second edit here. The rows are
// constexpr and need no run-time setup, so the call also works while other static objects are
// still being built. The header only declares zqKSMaker; whoever reads the rows needs its full
// definition, as this file gets it from engine/factory.h.
std::span<const zqKSMaker> zqKSCatalogue() { return kSources; }
