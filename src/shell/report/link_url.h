#pragma once
#include <string>
#include <string_view>

#include "shell/support/host_text.h"
#include "shell/support/path_name.h"

/// A link that the user follows in a report, cracked. The parts of one that is no URL are empty.
class CURLObj {
 public:
  explicit CURLObj(std::string url);

  const std::string& Scheme() const { return m_scheme; }        ///< As it is written.
  const std::string& Fragment() const { return m_fragment; }    ///< Without its "#".
  const std::string& Extension() const { return m_extension; }  ///< In small letters.
  std::string GetFragmentAfterEqualSign() const;

  CQXText GetDecodedURL() const;
  /// The absolute path of a file URL; empty for any other.
  CQXText GetDIPath() const;
  CQXPathName GetPathName() const;

 private:
  std::string m_url, m_scheme, m_fragment, m_extension;
};

/// What a page link points at.
struct CHighlightInfo {
  enum EdgeType { kLeft, kTop, kRight, kBottom };

  void Reset() { *this = CHighlightInfo(); }
  void SetHighlightRect(const HostRect& area) { rect = area; }
  /// As links write it: "left,right,top,bottom", in whole points. Edges that are not there stay.
  void SetHighlightRect(std::string_view text);
  void SetHighlightRect(EdgeType, const char* points);

  CQXPathName path;
  std::int32_t page = 0;  ///< From 0.
  HostRect rect{};
};
