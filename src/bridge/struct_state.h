#pragma once
#include <map>

#include "host/content.h"

/// What the structure writer knows about the page it writes: among it the containers that it made, by their
/// MCID. Of an element's kids, only those found here lie in the content being written.
class PDEStructState {
 public:
  using Containers = std::map<std::int32_t, HostElem>;

  /// Null for a container that this writer did not make.
  HostElem GetPDSMC(std::int32_t mcid) const;
  /// False for a container without a number. The first one under a number stays.
  bool AddPDSMC(HostElem container);

  bool m_recordArtifacts = false;
  std::uint32_t m_mode = 0;               ///< VylWriteMode
  HostContent m_loadedContent = nullptr;  ///< the page's content as it was loaded
  HostPage m_page = nullptr;

 private:
  Containers m_containers;
};

/// Does nothing without a map or for a negative number.
bool AddPDSMCForMCID(HostElem container, std::int32_t mcid, PDEStructState::Containers* containers);
