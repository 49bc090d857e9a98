/*
 * Ties a node to a page element by holding a reference to the element and by linking the wrappers
 * of one element in both directions. The destructor undoes both.
 */
#include "model/page_element.h"

#include "host/atoms.h"
#include "host/content.h"
#include "host/frame.h"
#include "run/session.h"

VylPDEObj::VylPDEObj(HostElem element) : VylPDEObj(element, -1, -1, VylPDEWhole) {}

VylPDEObj::VylPDEObj(HostElem element, int32_t first, int32_t last, uint32_t flags)
    : m_session(zqSession::GetSessionData()),
      m_window(zqSession::GetPageWindow()),
      m_serial(zqSession::NewSerialNum(zqSerialPageElement)),
      m_element(element),
      m_first(first),
      m_last(last),
      m_flags(flags) {
  // Paired with the release in the destructor; copying is forbidden, so each wrapper releases
  // once.
  HostElemAcquire(m_element);
}

VylPDEObj::~VylPDEObj() {
  try {
    hostTry([&] {
      using SL_Atoms::PDETextRef_K;
      const auto self = reinterpret_cast<std::uintptr_t>(this);
      // Only the wrapper that the client data names may change it; the entry passes to the next
      // one or goes, so it never points to a destroyed wrapper.
      if (m_prevSibling != nullptr || HostElemGetClientData(m_element, hostExtension, PDETextRef_K) != self)
        return;
      if (m_nextSibling != nullptr) {
        HostElemSetClientData(m_element, hostExtension, PDETextRef_K,
                              reinterpret_cast<std::uintptr_t>(m_nextSibling));
      } else {
        HostElemRemoveClientData(m_element, hostExtension, PDETextRef_K);
      }
    });
    if (m_prevSibling != nullptr) m_prevSibling->m_nextSibling = m_nextSibling;
    if (m_nextSibling != nullptr) m_nextSibling->m_prevSibling = m_prevSibling;
    hostTry([&] { HostElemRelease(m_element); });
  } catch (...) {  // nothing may leave a destructor
  }
}

void VylPDEObj::SetPageSibling(VylPDEObj* other) {
  m_nextSibling = other;
  if (other == nullptr) return;
  VylPDEObj* before = other->m_prevSibling;
  other->m_prevSibling = this;
  // With A before C, calling this on B with C gives A, B, C. When this wrapper already stood
  // before other, taking it over would link it to itself.
  if (before != nullptr && before != this) {
    m_prevSibling = before;
    before->m_nextSibling = this;
  }
}
