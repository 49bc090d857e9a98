#pragma once
#include "bridge/struct_writer.h"

/// Writes the page's structure through the callbacks of a caller who wants it in memory, as for a single
/// table. The document keeps its own.
bool CreateTempPageStructureForNodes(const _t_CreateStruct& record);

class VylPageGenerator : public VylStructWriter {
 public:
  explicit VylPageGenerator(const _t_CreateStruct& record);

  bool createStructureForNodes(VylNode* node, VylNode* previous, ObxObj parent, HostContent content) override;
  ObxObj createElementNode(VylNode* node, ObxObj parent) override;
  bool createOBJNode(VylNode* node, ObxObj* object) override;
  bool getContainerForContent(VylNode* ancestor, VylNode* node, HostContent content,
                              HostElem* container) override;
  bool getNamedContainerForContent(VylNode* ancestor, VylNode* node, HostContent content, HostAtom tag,
                                   HostElem* container) override;
  void moveAttributes(VylNode* node, ObxObj element) override;
  bool moveClasses(VylNode* node, ObxObj element) override;
  bool validatePDSElement(ObxObj object) override;

 private:
  zqStructLibProcessCallbacks m_callbacks;
};
