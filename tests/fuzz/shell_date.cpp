#include <cstdlib>
#include <cstring>
#include <string>

#include "shell/support/encoded/time_text.h"
#include "small_host.h"

// A date that is read comes back the same from the text that it is written as. Any text serves as a picture.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  installSmallHost();
  const std::string input(data, data + size);
  QXTimeRec time, again;
  const bool read = miTimeStringToTimeRec(input.c_str(), &time);
  const OwnedEStr text(EStrNewImpl(nullptr, kESEPdfDoc));
  EStrSetBytesWithSize(text.get(), input.data(), kESEAutomatic, static_cast<std::int32_t>(size));
  miTimePrintf(text.get(), &time, text.get());
  if (!read || std::abs(time.utcOffset) > 49) return 0;  // "+24'99'" is read, but lies beyond 24 hours
  if (!miTimeStringToTimeRec(OwnedEStr(EStrNewFromTimeRec(&time, kTimePDF))->bytes, &again)) std::abort();
  again.weekday = time.weekday;  // a date without its day has none
  if (std::memcmp(&time, &again, sizeof time) != 0) std::abort();
  return 0;
}
