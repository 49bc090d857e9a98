#pragma once
#include "bridge/struct_writer.h"

/// Writes the page's structure through the callbacks of a caller who wants it in memory, as for a single
/// table. The document keeps its own.
bool CreateTempPageStructureForNodes(const _t_CreateStruct& record);

/// The structure writer behind it: elements, attributes and marked content go to the caller's procedures.
class VylPageGenerator : public VylStructWriter {
 public:
  explicit VylPageGenerator(const _t_CreateStruct& record);

  ObxObj createElementNode(VylNode* node, ObxObj parent) override;
  bool createOBJNode(VylNode* node, ObxObj* object) override;
  void moveAttributes(VylNode* node, ObxObj element) override;
  bool moveClasses(VylNode* node, ObxObj element) override;
  bool validatePDSElement(ObxObj object) override;

 protected:
  HostElem openContainer(VylNode* elementNode, VylNode* node, HostContent content) override;
  void adoptContainer(VylNode* elementNode, VylNode* node, HostElem container, bool named) override;

 private:
  zqStructLibProcessCallbacks m_callbacks;
};
