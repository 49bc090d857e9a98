#pragma once
#include <list>
#include <string>

#include "host/plugin.h"

/// A plug-in's identity.
struct HostExtensionRec {
  std::string path;
  void* module = nullptr;
};

namespace headless {

/// A plug-in, loaded as a shared object and started, and those that work together with it; one such family at
/// a time. Its end closes all views and unloads them, the last one first.
class Plugin {
 public:
  /// Throws std::runtime_error with the step that failed.
  explicit Plugin(const std::string& path);
  ~Plugin();
  Plugin(const Plugin&) = delete;
  Plugin& operator=(const Plugin&) = delete;

  /// Starts another one, which finds the tables of those before it. Throws likewise.
  void loadBeside(const std::string& path);

  /// How the first calls itself.
  const std::string& name() const { return modules_.front().name; }

 private:
  struct Module {
    HostExtensionRec extension;
    HostSetupData setup{};
    HostHandshake handshake{};
    std::string name;
    bool started = false;

    void start();
  };
  void end();

  std::list<Module> modules_;
};

/// What dlopen answered for the first plug-in; null while there is none.
void* loadedModule();

}  // namespace headless
