#pragma once

#include <dlfcn.h>

#include <stdexcept>
#include <string>

#include "framework/os/Folders.h"

// A plug-in module of this build, open as long as it lives.
class ModuleFile {
 public:
  explicit ModuleFile(const std::string& path)
      : mLibrary(dlopen((iplug::ModuleFolder() + "/../" + path).c_str(), RTLD_NOW | RTLD_LOCAL)) {
    if (!mLibrary) throw std::runtime_error(dlerror());
  }
  ~ModuleFile() { dlclose(mLibrary); }
  ModuleFile(const ModuleFile&) = delete;
  ModuleFile& operator=(const ModuleFile&) = delete;

  template <typename Function>
  Function* Find(const char* name) const {
    void* found = dlsym(mLibrary, name);
    if (!found) throw std::runtime_error(std::string("no ") + name);
    return reinterpret_cast<Function*>(found);
  }
  void* Library() const { return mLibrary; }

 private:
  void* const mLibrary;
};
