/*
 * Keeps containers under their MCID, so that the writer can find them again by number.
 */
#include "bridge/struct_state.h"

#include "bridge/struct_kids.h"

HostElem PDEStructState::GetPDSMC(std::int32_t mcid) const {
  const auto found = m_containers.find(mcid);
  return mcid >= 0 && found != m_containers.end() ? found->second : nullptr;
}

bool PDEStructState::AddPDSMC(HostElem container) {
  const std::int32_t mcid = PDSMCGetMCID(container);
  AddPDSMCForMCID(container, mcid, &m_containers);
  // True tells that the container has a number, not that it was stored.
  return mcid >= 0;
}

bool AddPDSMCForMCID(HostElem container, std::int32_t mcid, PDEStructState::Containers* containers) {
  if (mcid >= 0 && containers != nullptr) containers->emplace(mcid, container);
  return true;
}
