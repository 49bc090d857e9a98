/*
 * Combines, canonicalizes and compares two URLs from the input, then converts the raw bytes for
 * the host and takes the fragment of the second URL as a highlight. The first call to miCombineUrl
 * passes no buffer and yields the length, from which the buffer of the later calls is made.
 */
#include <cstdlib>
#include <string>

#include "shell/report/link_url.h"
#include "shell/support/url/percent.h"
#include "shell/support/url/url_parts.h"
#include "small_host.h"

// Two URLs, a line each. The size that a first call tells must do for the second, and a URL equals itself.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  installSmallHost();
  const std::string input(data, data + size);
  const std::string base = input.substr(0, input.find('\n')), link = input.substr(input.find('\n') + 1);
  std::int32_t length = 0, error = 0;
  miCombineUrl(base.c_str(), link.c_str(), nullptr, &length, &error);
  std::string out(static_cast<std::size_t>(length), '\0');
  if (error == kUrlNoRoom && !miCombineUrl(base.c_str(), link.c_str(), out.data(), &length, &error))
    std::abort();
  // The length is set anew because the calls before wrote to it. The buffer still has the size of
  // the combined URL, whatever this result needs.
  miCanonicalizeUrl(link.c_str(), out.data(), &(length = static_cast<std::int32_t>(out.size())), &error);
  if (miCompareUrl(link.c_str(), link.c_str(), ~0u, &error) != kUrlsEqual && error == kUrlOK) std::abort();
  miCompareUrl(base.c_str(), link.c_str(), kUrlComparePath, &error);

  delete[] ConvertURLToOSHostNewCopy(input.data(), static_cast<std::int32_t>(size), nullptr, false);
  const CURLObj url(link);
  CHighlightInfo target;
  target.SetHighlightRect(url.GetFragmentAfterEqualSign());
  return 0;
}
