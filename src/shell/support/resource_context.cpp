#include "shell/support/resource_context.h"

#include "host/frame.h"
#include "shell/support/platform.h"

StWdgResourceContext::StWdgResourceContext(void* handle) : handle_(handle) {
  HostResourceGetCurrent(HostResourceGetContext(), &before_);
  if (handle_ == nullptr) handle_ = mdGetLocaleDependentResourceHandle();
  if (handle_ == nullptr) handle_ = gHandle;
  HostResourceSetCurrent(HostResourceGetContext(), handle_);
}

StWdgResourceContext::~StWdgResourceContext() {
  hostTry([this] { HostResourceSetCurrent(HostResourceGetContext(), before_); });
}
