/*
 * Keeps PDF names as objects that carry their text and, later, the host's number for it. While
 * static objects are set up, each NameAtom links itself into one chain that starts at last(), and
 * the host is asked for nothing. VylQXAtomsInit, the friend of the class, stores the atoms in
 * value_. From then on a name stands wherever a HostAtom is expected, through its conversion. The
 * call therefore belongs after static set-up and before the first use of a name, because an
 * unfilled name reads as 0 without complaint.
 */
#pragma once
#include <utility>

#include "host/core.h"

/// The name of a PDF key or value as the host's atom. All of them are filled by VylQXAtomsInit; until then,
/// and for a text that the host could not take, the value is 0.
class NameAtom {
 public:
  // std::exchange puts this object at the head and answers the former head, so the chain runs
  // backwards: with A made first and B next, last() is B and B's next_ is A. The text pointer is
  // kept, not copied, so the text has to outlive the object, as a string literal does.
  explicit NameAtom(const char* text) : text_(text), next_(std::exchange(last(), this)) {}
  // The chain holds the object's address and no destructor unlinks it, so a name needs static
  // lifetime; a local one would leave a dangling pointer behind. Deleting the copies rules out
  // moves as well. It also means that auto x = Type_K does not compile: write HostAtom x instead.
  NameAtom(const NameAtom&) = delete;
  NameAtom& operator=(const NameAtom&) = delete;
  // Reads value_ at the moment of use, so a HostAtom taken from a name before VylQXAtomsInit stays
  // 0 even when the name is filled later. Two unfilled names compare equal, both being 0. The
  // conversion is not constexpr, so a name cannot be a case label.
  operator HostAtom() const { return value_; }

 private:
  // Grants access to last(), next_ and value_, which are all private; the class itself gives
  // value_ nothing but its initial 0.
  friend void VylQXAtomsInit();
  // Answers a reference so that the constructor can replace the head through it. The first call
  // comes during static set-up, so the pointer behind it must be initialised before any name is
  // constructed.
  static NameAtom*& last();

  const char* text_;
  // The head of the chain as it was before this name took its place.
  NameAtom* next_;
  HostAtom value_ = 0;
};

/// Asks the host for the atoms, once in the life of the process. A host error passes through; the next call
/// then begins again.
void VylQXAtomsInit();

/// Several names stand for one text and are equal: P is a parent, a page, a paragraph and a prefix.
namespace SL_Atoms {

// Structure tree, elements and content references.
inline NameAtom Resources_K{"Resources"};
// As inline variables, the names are one object each in the whole program, however many sources
// include the header. Made static instead, every source would link a set of its own into the
// chain.
inline NameAtom Type_K{"Type"};
inline NameAtom Title_K{"T"};
inline NameAtom Clip_K{"Clip"};
inline NameAtom PageParent_K{"Parent"};
inline NameAtom XObject_K{"XObject"};
inline NameAtom PageRoot_K{"PageRoot"};
inline NameAtom TreeRoot_K{"TreeRoot"};
// Not interchangeable with the singular below: in PDF the plural belongs to a page or stream whose
// marked content has many parents, the singular to an object that is one item as a whole.
inline NameAtom StructParents_K{"StructParents"};
inline NameAtom StructParent_K{"StructParent"};
inline NameAtom ParentTree_K{"ParentTree"};
inline NameAtom ParentTreeNextKey_K{"ParentTreeNextKey"};
inline NameAtom Parent_K{"P"};
inline NameAtom MCID_K{"MCID"};
inline NameAtom StructTreeRoot_K{"StructTreeRoot"};
inline NameAtom StructureType_K{"S"};
// Structure elements list their children under K, form fields under the Kids of FieldKids_K.
inline NameAtom PDSKids_K{"K"};
inline NameAtom MCR_K{"MCR"};
inline NameAtom MC_K{"MC"};
// Easily confused: this text is Pg, that of Page_K is P and that of Art_Print_K is Page.
inline NameAtom PDSPage_K{"Pg"};
inline NameAtom OBJR_K{"OBJR"};
inline NameAtom Object_K{"Obj"};
inline NameAtom StructElem_K{"StructElem"};
inline NameAtom Owner_K{"O"};
inline NameAtom LangText_K{"Lang"};
inline NameAtom AltText_K{"Alt"};
inline NameAtom ActualText_K{"ActualText"};
inline NameAtom TitleText_K{"T"};
inline NameAtom Metadata_K{"Metadata"};
inline NameAtom Attributes_K{"A"};
inline NameAtom Revision_K{"R"};
inline NameAtom ID_K{"ID"};
inline NameAtom RoleMap_K{"RoleMap"};
inline NameAtom ClassMap_K{"ClassMap"};
inline NameAtom IDTree_K{"IDTree"};
inline NameAtom Class_K{"C"};
inline NameAtom TabOrder_K{"Tabs"};
// A value for the key Tabs. StructureType_K, SubType_K, S_K and LabelStyle_K have the same text,
// so the atom alone does not tell which is meant; the key or dictionary where it was found does.
inline NameAtom DocStructOrder_K{"S"};
inline NameAtom PlacedGraphic_K{"PlacedGraphic"};
inline NameAtom Artifact_K{"Artifact"};
inline NameAtom ExpandText_K{"E"};
inline NameAtom Contents_K{"Contents"};
inline NameAtom Filter_K{"Filter"};
inline NameAtom StaleContent_K{"StaleContent"};
inline NameAtom OC_K{"OC"};

// Document and page marks.
inline NameAtom PieceInfo_K{"PieceInfo"};
inline NameAtom LastModified_K{"LastModified"};
inline NameAtom MarkInfo_K{"MarkInfo"};
inline NameAtom Marked_K{"Marked"};
inline NameAtom UserProperties_K{"UserProperties"};
inline NameAtom RestoreTree_K{"RestoreTree"};
inline NameAtom UserSupplied_K{"UserSupplied"};
inline NameAtom Private_K{"Private"};
inline NameAtom Tagwright_K{"Tagwright"};

// Fonts.
inline NameAtom Font_K{"Font"};
inline NameAtom Type0_K{"Type0"};
inline NameAtom Type3_K{"Type3"};
inline NameAtom Widths_K{"Widths"};
inline NameAtom Encoding_K{"Encoding"};
inline NameAtom Differences_K{"Differences"};
// This name and the next three are values, not keys, and correspond to the fields name, type,
// charSet and encoding of HostFontAttrs.
inline NameAtom DefaultFontName_K{"Times-Roman"};
inline NameAtom DefaultFontType_K{"Type1"};
inline NameAtom DefaultFontCharSet_K{""};
inline NameAtom DefaultFontEncoding_K{"WinAnsiEncoding"};

// Colour spaces and blend modes.
inline NameAtom DevGray_K{"DeviceGray"};
inline NameAtom DevRGB_K{"DeviceRGB"};
inline NameAtom DevCMYK_K{"DeviceCMYK"};
inline NameAtom CalGray_K{"CalGray"};
inline NameAtom CalRGB_K{"CalRGB"};
inline NameAtom CalCMYK_K{"CalCMYK"};
inline NameAtom Lab_K{"Lab"};
inline NameAtom ICC_K{"ICCBased"};
inline NameAtom N_K{"N"};
inline NameAtom Pattern_K{"Pattern"};
inline NameAtom DeviceN_K{"DeviceN"};
inline NameAtom Indexed_K{"Indexed"};
inline NameAtom Separation_K{"Separation"};
inline NameAtom Shading_K{"Shading"};
inline NameAtom Range_K{"Range"};
// A different atom from BlendNormal_K, so a comparison with one of the two does not match the
// other.
inline NameAtom BlendDefault_K{"Compatible"};
inline NameAtom BlendNormal_K{"Normal"};

// Structure attributes: owners, keys and values.
inline NameAtom Layout_K{"Layout"};
inline NameAtom BBox_K{"BBox"};
inline NameAtom None_K{"None"};
inline NameAtom Attach_K{"Attached"};
inline NameAtom Top_K{"Top"};
inline NameAtom Bot_K{"Bottom"};
inline NameAtom Left_K{"Left"};
inline NameAtom Right_K{"Right"};
inline NameAtom SpaceBefore_K{"SpaceBefore"};
inline NameAtom SpaceAfter_K{"SpaceAfter"};
inline NameAtom FirstMargin_K{"StartIndent"};
inline NameAtom LastMargin_K{"EndIndent"};
inline NameAtom TextAlign_K{"TextAlign"};
// Start and End follow the writing direction, so left and right hold for left-to-right text; under
// RlTb the start edge is the right one.
inline NameAtom LeftAlign_K{"Start"};
inline NameAtom RightAlign_K{"End"};
inline NameAtom CenterAlign_K{"Center"};
inline NameAtom FullAlign_K{"Justify"};
inline NameAtom Indent_K{"TextIndent"};
inline NameAtom Leading_K{"LineHeight"};
inline NameAtom BLShift_K{"BaselineShift"};
inline NameAtom Decoration_K{"TextDecorationType"};
inline NameAtom Underline_K{"Underline"};
inline NameAtom Overline_K{"Overline"};
inline NameAtom LineThrough_K{"LineThrough"};
inline NameAtom Width_K{"Width"};
inline NameAtom Height_K{"Height"};
inline NameAtom Placement_K{"Placement"};
inline NameAtom PlaceBlock_K{"Block"};
inline NameAtom PlaceInline_K{"Inline"};
inline NameAtom PlaceBefore_K{"Before"};
inline NameAtom PlaceAfter_K{"After"};
inline NameAtom PlaceStart_K{"Start"};
inline NameAtom PlaceEnd_K{"End"};
inline NameAtom BlockAlign_K{"BlockAlign"};
// Equal to PlaceBefore_K, as BottomAlign_K is to PlaceAfter_K; whether the value came from
// BlockAlign or Placement tells them apart.
inline NameAtom TopAlign_K{"Before"};
inline NameAtom MiddleAlign_K{"Middle"};
inline NameAtom BottomAlign_K{"After"};
inline NameAtom InlineAlign_K{"InlineAlign"};
inline NameAtom WritingMode_K{"WritingMode"};
inline NameAtom LRTB_K{"LrTb"};
inline NameAtom RLTB_K{"RlTb"};
inline NameAtom TBRL_K{"TbRl"};
inline NameAtom TBLR_K{"TbLr"};
inline NameAtom BackgroundColor_K{"BackgroundColor"};
inline NameAtom BorderColor_K{"BorderColor"};
inline NameAtom BorderThickness_K{"BorderThickness"};
inline NameAtom BorderStyle_K{"BorderStyle"};
inline NameAtom Hidden_K{"Hidden"};
inline NameAtom Dotted_K{"Dotted"};
inline NameAtom Dashed_K{"Dashed"};
inline NameAtom Solid_K{"Solid"};
inline NameAtom Double_K{"Double"};
inline NameAtom Groove_K{"Groove"};
inline NameAtom Ridge_K{"Ridge"};
inline NameAtom Inset_K{"Inset"};
inline NameAtom Outset_K{"Outset"};
inline NameAtom ListAttr_K{"List"};
inline NameAtom ListNumbering_K{"ListNumbering"};
inline NameAtom ListFirstIndex_K{"FirstIndex"};
inline NameAtom Disc_K{"Disc"};
inline NameAtom Circle_K{"Circle"};
inline NameAtom Square_K{"Square"};
inline NameAtom Decimal_K{"Decimal"};
inline NameAtom UpperRoman_K{"UpperRoman"};
inline NameAtom LowerRoman_K{"LowerRoman"};
inline NameAtom UpperAlpha_K{"UpperAlpha"};
inline NameAtom LowerAlpha_K{"LowerAlpha"};
inline NameAtom Art_Print_K{"Page"};
inline NameAtom Art_Pagination_K{"Pagination"};
// Equal to the attribute owner Layout_K.
inline NameAtom Art_Layout_K{"Layout"};
inline NameAtom Art_Background_K{"Background"};
inline NameAtom RowSpan_K{"RowSpan"};
inline NameAtom ColSpan_K{"ColSpan"};
inline NameAtom Scope_K{"Scope"};
inline NameAtom Row_K{"Row"};
inline NameAtom Column_K{"Column"};
inline NameAtom Headers_K{"Headers"};
inline NameAtom GOV_K{"GlyphOrientationVertical"};
inline NameAtom ColumnCount_K{"ColumnCount"};
inline NameAtom ColumnWidths_K{"ColumnWidths"};
inline NameAtom ColumnGap_K{"ColumnGap"};
inline NameAtom PrintField_K{"PrintField"};
inline NameAtom Role_K{"Role"};
inline NameAtom CheckField_K{"cb"};
inline NameAtom RadioField_K{"rb"};
inline NameAtom TextField_K{"tv"};
inline NameAtom Table_K{"Table"};

// Annotations, actions, destinations, form fields and page labels.
inline NameAtom Subtype_K{"Subtype"};
inline NameAtom Highlight_K{"Highlight"};
inline NameAtom Squiggly_K{"Squiggly"};
inline NameAtom StrikeOut_K{"StrikeOut"};
inline NameAtom Line_K{"Line"};
inline NameAtom Caret_K{"Caret"};
inline NameAtom TrapNet_K{"TrapNet"};
inline NameAtom Polyline_K{"PolyLine"};
inline NameAtom PrinterMark_K{"PrinterMark"};
inline NameAtom Watermark_K{"Watermark"};
inline NameAtom QuadPoints_K{"QuadPoints"};
inline NameAtom Annots_K{"Annots"};
inline NameAtom Page_K{"P"};
inline NameAtom Appearance_K{"AP"};
inline NameAtom AppearState_K{"AS"};
// The text is N, as for N_K; the text Normal belongs to BlendNormal_K.
inline NameAtom Normal_K{"N"};
inline NameAtom Rollover_K{"R"};
inline NameAtom Down_K{"D"};
inline NameAtom Value_K{"V"};
inline NameAtom Off_K{"Off"};
inline NameAtom Opt_K{"Opt"};
inline NameAtom Link_K{"Link"};
inline NameAtom Action_K{"A"};
inline NameAtom Flag_K{"F"};
inline NameAtom Dest_K{"Dest"};
inline NameAtom SubType_K{"S"};
inline NameAtom GoTo_K{"GoTo"};
inline NameAtom D_K{"D"};
inline NameAtom Dests_K{"Dests"};
inline NameAtom Names_K{"Names"};
inline NameAtom MediaBox_K{"MediaBox"};
inline NameAtom XYZ_K{"XYZ"};
inline NameAtom Fit_K{"Fit"};
inline NameAtom FitB_K{"FitB"};
inline NameAtom FitBH_K{"FitBH"};
inline NameAtom FitH_K{"FitH"};
inline NameAtom FitV_K{"FitV"};
inline NameAtom FitR_K{"FitR"};
inline NameAtom FitBV_K{"FitBV"};
inline NameAtom Widget_K{"Widget"};
inline NameAtom FreeText_K{"FreeText"};
inline NameAtom Popup_K{"Popup"};
inline NameAtom Polygon_K{"Polygon"};
inline NameAtom Vertices_K{"Vertices"};
inline NameAtom FT_K{"FT"};
inline NameAtom Btn_K{"Btn"};
inline NameAtom Ch_K{"Ch"};
inline NameAtom Tx_K{"Tx"};
inline NameAtom Sig_K{"Sig"};
inline NameAtom Ff_K{"Ff"};
inline NameAtom BS_K{"BS"};
inline NameAtom W_K{"W"};
inline NameAtom S_K{"S"};
inline NameAtom URI_K{"URI"};
inline NameAtom ShortDescription_K{"TU"};
inline NameAtom MaxLen_K{"MaxLen"};
inline NameAtom FieldParent_K{"Parent"};
inline NameAtom FieldKids_K{"Kids"};
inline NameAtom LabelStyle_K{"S"};
inline NameAtom Start_K{"St"};
inline NameAtom Prefix_K{"P"};
// Case alone separates this R from the r of the next name. The list numbering value UpperRoman_K
// is another text and does not fit here.
inline NameAtom UpperRomanLbl_K{"R"};
inline NameAtom LowerRomanLbl_K{"r"};
inline NameAtom NumericLbl_K{"D"};
inline NameAtom Nums_K{"Nums"};
inline NameAtom PageLabels_K{"PageLabels"};

// Structure types.
inline NameAtom TextLine_K{"TL"};
inline NameAtom ArtifactSpan_K{"ArtifactSpan"};
inline NameAtom Division_K{"Div"};
inline NameAtom ExtraCharSpan_K{"ExtraCharSpan"};
inline NameAtom HyphenSpan_K{"HyphenSpan"};
inline NameAtom Label_K{"Lbl"};
inline NameAtom ListBody_K{"LBody"};
inline NameAtom NonStruct_K{"NonStruct"};
inline NameAtom Note_K{"Note"};
inline NameAtom NullSpan_K{"NullSpan"};
inline NameAtom Paragraph_K{"P"};
inline NameAtom Part_K{"Part"};
inline NameAtom Reference_K{"Reference"};
inline NameAtom Section_K{"Sect"};
inline NameAtom Span_K{"Span"};

// Internal content kinds.
inline NameAtom zqTextRun_K{"zqTextRun"};
inline NameAtom zqImage_K{"zqImage"};
inline NameAtom zqShading_K{"zqShading"};
inline NameAtom zqGraphic_K{"zqGraphic"};
inline NameAtom zqContainer_K{"zqContainer"};
// Unlike the zq names above, its text lacks the prefix.
inline NameAtom zqPlaceHolder_K{"PlaceHolder"};
inline NameAtom FormParent_K{"FormParent"};
inline NameAtom ContentOwner_K{"ContentOwner"};
inline NameAtom PDETextRef_K{"PDETextRef"};

}  // namespace SL_Atoms
