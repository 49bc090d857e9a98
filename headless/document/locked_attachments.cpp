#include "headless/document/locked_attachments.h"

#include <qpdf/QPDF.hh>

#include <cctype>
#include <string_view>

namespace headless {
namespace {

constexpr std::pair<std::string_view, std::string_view> kDisguises[] = {{"/Encrypt", "/eNcRYpT"},
                                                                        {"/Crypt", "/cRYpT"}};

void rename(std::string& bytes, std::string_view from, std::string_view to) {
  for (std::size_t at = 0; (at = bytes.find(from, at)) != std::string::npos; at += from.size()) {
    if (!std::isalnum(static_cast<unsigned char>(bytes[at + from.size()])))
      bytes.replace(at, from.size(), to);
  }
}

}  // namespace

bool onlyAttachmentsAreLocked(const std::string& bytes) try {
  for (const auto& [name, disguise] : kDisguises)
    if (bytes.find(disguise) != std::string::npos) return false;
  QPDF pdf;
  pdf.setSuppressWarnings(true);
  pdf.setPasswordIsHexKey(true);  // any key will do: nothing is decrypted
  pdf.processMemoryFile("document", bytes.data(), bytes.size(), std::string(64, '0').c_str());
  int revision = 0, permissions = 0, version = 0;
  QPDF::encryption_method_e streams{}, strings{}, files{};
  return pdf.isEncrypted(revision, permissions, version, streams, strings, files) && version == 5 &&
         streams == QPDF::e_none && strings == QPDF::e_none && pdf.allowModifyOther();
} catch (const std::exception&) {
  return false;
}

void hideEncryption(std::string& bytes) {
  for (const auto& [name, disguise] : kDisguises) rename(bytes, name, disguise);
}

void showEncryption(std::string& bytes) {
  for (const auto& [name, disguise] : kDisguises) rename(bytes, disguise, name);
}

}  // namespace headless
