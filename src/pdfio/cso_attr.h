#pragma once
#include <array>
#include <memory>
#include <vector>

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
  zqCSOAttr();
  ~zqCSOAttr() override;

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

  // --- Table cells. Sorts the cells of one table by their borders, so that cells with equal borders are
  // written alike;
  // --- the cells remember it in their scratch words until the table is written.

  bool BuildInheritLists(zqCSO* root);
  bool InitInheritance();
  void DoneInheritance();
  /// Alignment and borders; also called for tables and rows, which have none.
  bool SetInheritableCellData(zqCSO* object);
  /// Spans, size and background. What else the document says of the cell, "Scope" and "Headers", stays.
  bool SetTableCellData(zqTableCell* cell);

  // --- Artifacts that stayed paragraphs until the document is saved: neighbours that belong together become
  // one.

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
  /// side counts top, bottom, left, right. array is the null object at first, and holds the sides when they
  /// differ.
  bool SetBorderAttr(zqCSO& object, HostAtom owner, HostAtom key, ObxObj& array, bool same, int32_t side,
                     ObxObj value) const;

  enum BorderKind { kStyle, kWidth, kColor };
  /// For each kind the first cell of each class, by class number from 1. Class 1 has no borders: the
  /// prototype.
  std::array<std::vector<zqTableCell*>, 3> m_borderClasses;
  std::unique_ptr<zqTableCell> m_prototype;
};
