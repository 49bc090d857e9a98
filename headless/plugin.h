#pragma once
#include <string>

#include "host/plugin.h"

/// A plug-in's identity.
struct HostExtensionRec {
  std::string path;
  void* module = nullptr;
};

namespace headless {

/// A plug-in, loaded as a shared object and started; one at a time. Its end closes all views and unloads it.
class Plugin {
 public:
  /// Throws std::runtime_error with the step that failed.
  explicit Plugin(const std::string& path);
  ~Plugin();
  Plugin(const Plugin&) = delete;
  Plugin& operator=(const Plugin&) = delete;

  /// How it calls itself.
  const std::string& name() const { return name_; }

 private:
  void start();
  void end();

  HostExtensionRec extension_;
  HostSetupData setup_{};
  HostHandshake handshake_{};
  std::string name_;
};

/// What dlopen answered for the plug-in; null while there is none.
void* loadedModule();

}  // namespace headless
