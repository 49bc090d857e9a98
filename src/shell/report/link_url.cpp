/*
 * Takes apart the links of a report: CURLObj cracks a URL once, in its constructor, and derives
 * decoded text and file paths from the stored original on request, while CHighlightInfo reads the
 * rectangle of a page link into fixed-point edges.
 */
#include "shell/report/link_url.h"

#include "shell/support/memory.h"
#include "shell/support/strings.h"
#include "shell/support/url/percent.h"
#include "shell/support/url/url_parts.h"

namespace {

std::string Decoded(std::string_view url) {
  char* const bytes =
      PercentDecodeURLCopy(url.data(), static_cast<std::int32_t>(url.size()), nullptr, false, false);
  const std::string decoded = bytes != nullptr ? bytes : "";
  QXIfNotNullFree(bytes);
  return decoded;
}

CQXText OfUTF8(const std::string& bytes) {
  CQXText text;
  text.set(bytes.c_str(), CQXText::kUnicode, kHostUtf8);
  return text;
}

}  // namespace

CURLObj::CURLObj(std::string url) : m_url(std::move(url)) {
  miUrlParts parts;
  // The original stays in m_url, so GetDecodedURL and GetDIPath still have it to work on when
  // cracking fails.
  if (miCrackUrl(m_url.c_str(), &parts) != kUrlOK) return;
  m_scheme = parts.scheme;
  if (!parts.fragment.empty()) m_fragment = parts.fragment.substr(1);
  if (const std::size_t point = parts.path.rfind('.'); point != std::string_view::npos)
    m_extension = UrlLowerCase(parts.path.substr(point + 1));
}

std::string CURLObj::GetFragmentAfterEqualSign() const {
  const std::size_t sign = m_fragment.find('=');
  return sign != std::string::npos ? m_fragment.substr(sign + 1) : "";
}

CQXText CURLObj::GetDecodedURL() const { return OfUTF8(Decoded(m_url)); }

CQXText CURLObj::GetDIPath() const {
  constexpr std::string_view kFile = "file://", kLocalHost = "localhost/";
  if (!m_url.starts_with(kFile)) return {};
  // The fragment goes first: a "#" in the file's own name is still an escape.
  std::string path = Decoded(std::string_view(m_url).substr(0, m_url.find('#')).substr(kFile.size()));
  if (UrlLowerCase(path).starts_with(kLocalHost)) path.erase(0, kLocalHost.size());
  path.replace(0, path.find_first_not_of('/'), "/");
  return OfUTF8(path);
}

CQXPathName CURLObj::GetPathName() const { return CQXPathName(GetDIPath().text(), true); }

void CHighlightInfo::SetHighlightRect(std::string_view text) {
  for (const EdgeType edge : {kLeft, kRight, kTop}) {
    const std::size_t comma = text.find(',');
    if (comma == std::string_view::npos) return;
    SetHighlightRect(edge, std::string(text.substr(0, comma)).c_str());
    text.remove_prefix(comma + 1);
  }
  SetHighlightRect(kBottom, std::string(text).c_str());
}

void CHighlightInfo::SetHighlightRect(EdgeType edge, const char* points) {
  // Values beyond this are pinned, not multiplied, since the product could overflow: 32767 is
  // still converted, 32768 becomes INT32_MAX and -32768 becomes INT32_MIN.
  constexpr std::int32_t kMostPoints = 32767;
  const std::int32_t value = miAtoi(points);
  // This follows the order of EdgeType, which is not the left, right, top, bottom order of the
  // text.
  HostFixed* const edges[] = {&rect.left, &rect.top, &rect.right, &rect.bottom};
  *edges[edge] = value < -kMostPoints ? INT32_MIN : value > kMostPoints ? INT32_MAX : value * kHostFixedOne;
}
