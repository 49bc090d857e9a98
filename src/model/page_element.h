#pragma once
#include <cstdint>

#include "host/types.h"

class zqPageWindow;
class zqSessionData;

enum VylPDEObjFlags : uint32_t {
  VylPDERefuseEdits = 0x1,
  VylPDERuns = 0x2,           ///< stands for some runs of a text element
  VylPDEWhole = 0x10,         ///< stands for a whole element
  VylPDEEmptied = 0x0F000000  ///< all its runs are gone
};

/// A node's hold on the page element that it covers: all of it, or a range of the runs of a text.
///
/// It keeps the element alive. The wrappers of one element form a chain, in the order of their runs; the
/// element's client data names the first, so that an edit can renumber the runs of all others.
class VylPDEObj {
 public:
  explicit VylPDEObj(HostElem element);
  VylPDEObj(HostElem element, int32_t first, int32_t last, uint32_t flags);
  VylPDEObj(const VylPDEObj&) = delete;
  VylPDEObj& operator=(const VylPDEObj&) = delete;
  virtual ~VylPDEObj();

  bool IsIndexed() const { return m_first != -1 || m_last != -1; }
  /// Makes other follow in the chain; what stood before other now stands before this one.
  void SetPageSibling(VylPDEObj* other);

  zqSessionData* m_session;
  zqPageWindow* m_window;
  uint32_t m_serial;
  HostElem m_element;
  int32_t m_first = -1;  ///< run indexes; -1 for a whole element
  int32_t m_last = -1;
  uint32_t m_flags = VylPDEWhole;
  VylPDEObj* m_nextSibling = nullptr;
  VylPDEObj* m_prevSibling = nullptr;
};
