#pragma once

/// Makes a module's resources current for one scope, and those before current again at its end. Contexts
/// nest.
class StWdgResourceContext {
 public:
  /// Null: the language library's, or the plug-in's own.
  explicit StWdgResourceContext(void* handle);
  virtual ~StWdgResourceContext();
  StWdgResourceContext(const StWdgResourceContext&) = delete;
  StWdgResourceContext& operator=(const StWdgResourceContext&) = delete;

 private:
  void* handle_;
  void* before_ = nullptr;
};
