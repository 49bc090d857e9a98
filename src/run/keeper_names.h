#pragma once

// The names of the keepers that one file fills and another reads. A name that a single subject keeps to
// itself stands beside its record.

// Of the document: pages that are not analysed as others are.
inline constexpr char kFailedToLoadPagesKeeper[] = "FailedToLoadPages";
inline constexpr char kDifficultPagesKeeper[] = "DifficultPages";

// Of the page: what goes with its old structure and comes back with the new one (ks/cleanup/page_records.h,
// ks/cleanup/prepare/remove_structure.h, stored_structure.h).
inline constexpr char kLinkAnnotsKeeper[] = "LinkAnnots";
inline constexpr char kNoteAnnotsKeeper[] = "NoteAnnots";
inline constexpr char kDirectKeysKeeper[] = "DirectKeys";
inline constexpr char kPlacedGraphicDescKeeper[] = "PlacedGraphicDesc";
inline constexpr char kPlacedGraphicNextKeeper[] = "PlacedGraphicNext";
inline constexpr char kDrawnSignsKeeper[] = "DrawnSigns";
inline constexpr char kScanletSuspectsKeeper[] = "ScanletSuspects";
inline constexpr char kTaggedAnnotsKeeper[] = "TaggedAnnots";

// Of the page: its notes in the margin, from "Find Margin Notes" to "Order Margin Notes".
inline constexpr char kMarginNotesKeeper[] = "MarginNotes";

// Of the page: what lies behind its text (ks/cleanup/artifacts/background_graphics.h).
inline constexpr char kTrickyImagesKeeper[] = "Tricky Images";
inline constexpr char kBackgroundObjectsKeeper[] = "Background Objects";

// Of the page: from "Find Frames" to "Find Regions" (ks/tables/ruled/find_frames.h), and from that to "Order
// Regions".
inline constexpr char kFrameListKeeper[] = "FrameList";
inline constexpr char kHighConfTablesListKeeper[] = "HighConfTablesList";
inline constexpr char kLowConfTablesListKeeper[] = "LowConfTablesList";
inline constexpr char kInternRegListKeeper[] = "InternRegList";
inline constexpr char kInternTblListKeeper[] = "InternTblList";
inline constexpr char kInternFigListKeeper[] = "InternFigList";

// Of the document: the layout that repeats from page to page (ks/regions/layout_memory/layout_record.h).
inline constexpr char kDocXmlTreeKeeper[] = "DocXmlTree";

// Of the document: what the pages leave for the document pass (ks/structure/page_data/page_data.h), and what
// that finds.
inline constexpr char kParagraphDataKeeper[] = "ParagraphData";
inline constexpr char kListItemDataKeeper[] = "ListItemData";
inline constexpr char kDiagramDataKeeper[] = "DiagramData";
inline constexpr char kRegionDataKeeper[] = "RegionData";
inline constexpr char kDocArtifactDataKeeper[] = "DocArtifactData";
inline constexpr char kArtifactDataKeeper[] = "ArtifactData";
inline constexpr char kDocStructDataKeeper[] = "DocStructData";

// What the link finders leave (ks/links/link_util.h): of the document,
inline constexpr char kTocLinkDataKeeper[] = "TocLinkData";
inline constexpr char kTocStructureRawDataKeeper[] = "TocStructureRawData";
inline constexpr char kTocIndexPageNumbersKeeper[] = "TocIndexPageNumbers";
inline constexpr char kIndexLinkDataKeeper[] = "IndexLinkData";
inline constexpr char kPageNumberDefKeeper[] = "PageNumberDef";
inline constexpr char kFootNoteDefDataKeeper[] = "FootNoteDefData";
inline constexpr char kFootNoteRefDataKeeper[] = "FootNoteRefData";
inline constexpr char kEndNoteDefDataKeeper[] = "EndNoteDefData";
inline constexpr char kEndNoteRefDataKeeper[] = "EndNoteRefData";

// and of the page.
inline constexpr char kTocItemsOnThisPageKeeper[] = "TocItemsOnThisPage";
inline constexpr char kFootNoteDefsOnThisPageKeeper[] = "FootNoteDefsOnThisPage";
inline constexpr char kURLEmailDefKeeper[] = "URLEmailDef";

// Of the document: what "Combine Links" leaves to be written (ks/links/link_binder.h).
inline constexpr char kLinkPairDataKeeper[] = "LinkPairData";
inline constexpr char kPageLabelDataKeeper[] = "PageLabelData";

// Of the page: for forms.
inline constexpr char kEncThicknessKeeper[] = "Enc Thickness";
inline constexpr char kPrintFieldsKeeper[] = "PrintFields";
