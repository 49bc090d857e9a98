#pragma once
#include <array>

#include "pdfio/pdf_attr.h"

class zqArtifact;
class zqContainer;
class zqDiagram;
class zqDoc;
class zqFigure;
class zqParagraph;
class zqTableCell;
class zqTextLine;
struct zqConvertArtifact;

/// The structure attributes of containers. Loading a tagged document reads them into the content objects;
/// before a page or the document is saved, every container that changed gets them anew.
///
/// What is written here stands in the attribute dictionaries of the nodes, from which the structure bridge
/// takes it. Default values are left out. Writers answer false when the page cannot be saved; reading marks
/// nothing as changed. Host errors pass to the caller's frame.
class zqCSOAttr : public zqPDFAttr {
 public:
  // --- Writing. SetContainerData comes first for every container, then what its kind needs.

  bool SetContainerData(zqContainer* container);
  bool SetParagraphData(zqParagraph* paragraph);
  bool SetPlacementData(zqDiagram* diagram);
  bool SetArtifactData(zqArtifact* artifact);
  bool SetTextLineData(zqTextLine* line);
  /// A figure that begins with an annotation gets an empty span in front of it.
  bool CheckFigureAnnots(zqFigure* figure);
  /// Marks the objects whose writing mode follows from that of their parent. Comes before the writing.
  bool BuildInheritance(zqCSO* root);

  /// The alignment and borders of a table cell. Tables and rows have none.
  bool SetInheritableCellData(zqCSO* object);
  /// Spans, size and background. What else the document says of the cell, "Scope" and "Headers", stays.
  bool SetTableCellData(zqTableCell* cell);
  /// What a header cell heads, unless the document says so.
  bool SetHeaderScope(zqTableCell& cell, HostAtom scope);

  // --- Artifacts that stayed paragraphs until the document is saved: neighbours become one artifact.

  bool MergeArtifacts(zqDoc* document);
  /// One step of the walk; current is null after the last paragraph.
  bool CheckMergeArtifact(zqParagraph* current, zqParagraph* previous, zqContainer*& group,
                          zqConvertArtifact& state);
  void GetArtifactString(const zqConvertArtifact& artifact, zqTmpStr<char>& out) const;

  // --- Reading, from the attribute dictionaries that GetAttrDict finds; the null object where there is none.

  void GetContainerData(zqContainer* container, ObxObj layout, ObxObj list);
  bool GetParagraphData(zqParagraph* paragraph, ObxObj layout);
  void GetPlacementData(zqDiagram* diagram, ObxObj layout);
  /// element is the structure element or the property list of the marked content.
  bool GetArtifactData(zqArtifact* artifact, ObxObj element);
  void GetTableCellData(zqTableCell* cell, ObxObj layout, ObxObj table);
  /// The width or gap of one column: a single number holds for all of them.
  bool GetColumnValue(ObxObj dict, HostAtom key, int32_t index, int32_t& out) const;
  /// The value for one of the four sides: a single one holds for all of them.
  static bool GetBorderObj(ObxObj dict, HostAtom key, int32_t side, HostObjKind kind, ObxObj& out);

 private:
  /// One value for all sides when they are the same, else an array: top, bottom, left, right.
  bool SetBorderAttr(zqCSO& cell, HostAtom key, bool same, const std::array<ObxObj, 4>& sides) const;
};
