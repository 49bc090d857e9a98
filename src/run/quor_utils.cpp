/*
 * Keeps the process-wide error record and a simple account of memory. The first error code stays
 * until ClearQuorvelError, Init or Load removes it, and its message is fetched at the moment of
 * storing. The memory figures rest on one fixed amount, not on a measurement.
 */
#include "run/quor_utils.h"

#include <cstring>

#include "host/support.h"

namespace {
std::int32_t errorCode = 0;
char errorText[512] = "";
constexpr std::uint32_t kErrorTextSize = 256;
}  // namespace

char QuorUtils::cmapPath[512] = "";
char QuorUtils::fontPath[512] = "";
char QuorUtils::tmpPath[512] = "";
bool QuorUtils::bInit = false;
QuorUtils::TermProc QuorUtils::termProc = nullptr;
double QuorUtils::minMemoryLeft = 0;
double QuorUtils::maxMemoryUsed = 0;
double QuorUtils::lstMemoryLeft = 0;

void QuorUtils::SetQuorvelError(std::int32_t code) {
  // Later errors are dropped: after 5, then 7, the record still says 5.
  if (errorCode != 0) return;
  errorCode = code;
  errorText[0] = 0;
  if (HostErrorGetMessage) HostErrorGetMessage(code, errorText, kErrorTextSize);
  // Ends the text at 255 characters at most, which keeps the copy in GetQuorvelErrorCode within
  // 256 bytes.
  errorText[kErrorTextSize - 1] = 0;
}

void QuorUtils::ClearQuorvelError() {
  errorCode = 0;
  errorText[0] = 0;
}

std::int32_t QuorUtils::GetQuorvelErrorCode(char* buffer) {
  if (buffer != nullptr) std::strcpy(buffer, errorText);
  return errorCode;
}

const char* QuorUtils::GetQuorvelErrorString(std::int32_t* code) {
  if (code != nullptr) *code = errorCode;
  // Points into the shared record, so the text changes when the record is cleared or filled again.
  return errorText;
}

bool QuorUtils::Init(const char*, std::uint32_t) {
  ClearQuorvelError();
  return true;
}
bool QuorUtils::SetTempPath(const char*) { return true; }
bool QuorUtils::SetResourceDirectories(const char*) { return true; }
void QuorUtils::SetTermProc(TermProc procedure) { termProc = procedure; }
void QuorUtils::Term(std::uint32_t) {}
bool QuorUtils::Load(bool) {
  ClearQuorvelError();
  return true;
}
void QuorUtils::Unload() {}

double QuorUtils::GetMemoryAvailable() {
  constexpr double free = 4294967296.0;
  // Here 0 means that no low point was taken yet.
  if (minMemoryLeft == 0 || minMemoryLeft > free) minMemoryLeft = free;
  return free;
}

void QuorUtils::CheckMemoryUsed() {
  const double used = lstMemoryLeft - GetMemoryAvailable();
  if (used > maxMemoryUsed) maxMemoryUsed = used;
}

double QuorUtils::GetMemoryLowPoint() {
  // Needed first, since it sets minMemoryLeft by way of GetMemoryAvailable; otherwise an early
  // call would give 0.
  CheckMemoryUsed();
  return minMemoryLeft;
}

std::int32_t QuorUtils::NumberOfDocsLeft() {
  CheckMemoryUsed();
  // No recorded use gives 1, which also avoids dividing by zero.
  return maxMemoryUsed != 0 ? static_cast<std::int32_t>(GetMemoryAvailable() / maxMemoryUsed) : 1;
}

HostDoc QuorUtils::Open(const char*, std::int32_t*) { return nullptr; }
bool QuorUtils::Close(HostDoc& document) { return document == nullptr; }
bool QuorUtils::SaveExt(HostDoc, const char*, std::int8_t, bool, bool, bool, void*, void*, void*, void*) {
  return false;
}
bool QuorUtils::Save(HostDoc document, const char* path, void* progress, void* progressData, void* cancel,
                     void* cancelData) {
  return SaveExt(document, path, 0x25, false, false, false, progress, progressData, cancel, cancelData);
}
